import type { Icon } from '@tabler/icons-react';
import { type ComponentType, type ReactNode, useState } from 'react';
import { useLocation, useRoute } from 'wouter';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Buscador, coincide, Exportar, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton, BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Insignia, type NombreEstado } from '@/nucleo/componentes/Insignia.tsx';
import { type Columna, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { type Recortes, useRecorte } from '@/nucleo/componentes/vistas.ts';
import { decirTopeDeLista, formatearCuantos } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import type { PropsNuevo } from './Redaccion.tsx';

export interface PropsFicha {
  /** As the address names it. */
  clave: string;
  alCerrar(): void;
}

interface Vista<Respuesta, T> {
  titulo: string;
  /** The flag that asks the service for it. */
  parametro?: string;
  filas(respuesta: Respuesta): readonly T[];
  vacio: { titulo: string; texto: string };
  /** Under the list, beside the count. */
  resumen?(filas: readonly T[]): ReactNode;
}

/** For a route that answers with the list itself. */
export const todas = <T,>(filas: readonly T[]) => filas;

interface Props<Respuesta, T> {
  pantalla: string;
  icono: Icon;
  /** Of the service's routes. */
  camino: string;
  /** What is under way, and the rest. */
  vistas: readonly [Vista<Respuesta, T>, Vista<Respuesta, T>];
  /** Of the first view. */
  recortes?: Recortes<T>;
  columnas: readonly Columna<T>[];
  estado(fila: T): NombreEstado;
  /** In rem. */
  anchoEstado?: number;
  /** What one of them is called: "vale". */
  que: string;
  busqueda: {
    ayuda: string;
    en(fila: T): (string | number | null)[];
    /** Whoever types it means that one, before any telephone or size that holds the same digits. */
    numero?(fila: T): number;
    /** Whether the text can name a record that the list doesn't hold. */
    esClave?(buscado: string): boolean;
  };
  /** What names a record in the address, when it isn't its id. */
  clave?(fila: T): string;
  Ficha: ComponentType<PropsFicha>;
  /** false for whoever may not make one. */
  nuevo: { texto: string; Formulario: ComponentType<PropsNuevo<T>> } | false;
  sinExportar?: boolean;
  acciones?: ReactNode;
  /** What a scan does, when it is more than a search. */
  alLeer?(codigo: string, lista: { abrir(clave: string | number): void; buscar(texto: string): void }): void;
}

/** The service's lists stop here. */
const MAXIMO = 300;

/** The screen of one kind of paper: its list, with the record that the address names at its side. */
export function Papeles<Respuesta, T extends { id: number }>(props: Props<Respuesta, T>) {
  const { pantalla, camino, vistas, estado, busqueda, Ficha, nuevo, alLeer } = props;
  const titulo = useSesion().tituloDePantalla(pantalla) ?? '';
  const [, ir] = useLocation();
  const [, abierto] = useRoute<{ clave: string }>(`/${pantalla}/:clave`);
  const [cual, setCual] = useState<0 | 1>(0);
  const [buscado, buscar] = useState('');
  const [creando, setCreando] = useState(false);

  const recorte = useRecorte(props.recortes, `${cual} ${buscado}`);

  const vista = vistas[cual];
  const parametros = vista.parametro ? { [vista.parametro]: true } : {};
  const consulta = useConsulta<Respuesta>(camino, parametros, { cada: 60_000 });
  const leidas = consulta.data === undefined ? undefined : vista.filas(consulta.data);
  const esSuNumero = (fila: T) => (String(busqueda.numero?.(fila)) === buscado.trim() ? 1 : 0);
  const filas = recorte
    .recortar(leidas)
    ?.filter((fila) => coincide(buscado, estado(fila), ...busqueda.en(fila)))
    .sort((a, b) => esSuNumero(b) - esSuNumero(a));

  const abrir = (clave: string | number) => ir(`/${pantalla}/${encodeURIComponent(clave)}`);
  const abrirFila = (fila: T) => abrir(props.clave?.(fila) ?? fila.id);
  // Always listening: no code may end up in a form's amount, and its Enter send it.
  useLector((codigo) => {
    if (creando || (abierto && !alLeer)) {
      const detalle = 'Para venderlo, pasá el lector en Vender.';
      avisar(`El código ${codigo} no se agregó.`, { detalle, falla: true });
    } else if (alLeer) alLeer(codigo, { abrir, buscar });
    else buscar(codigo);
  });

  const otra = cual === 0 ? 1 : 0;
  const vacio = buscado ? (
    <SinHallazgos buscado={buscado} texto={`Estás viendo la lista ${vista.titulo}.`}>
      {busqueda.esClave?.(buscado.trim()) ? (
        <Boton tecla="Enter" onClick={() => abrir(buscado.trim())}>
          Consultar el código
        </Boton>
      ) : (
        <Boton tecla="Enter" onClick={() => setCual(otra)}>
          Buscar en {vistas[otra].titulo}
        </Boton>
      )}
    </SinHallazgos>
  ) : (
    <Vacio icono={props.icono} {...vista.vacio}>
      {nuevo && cual === 0 && <Boton onClick={() => setCreando(true)}>{nuevo.texto}</Boton>}
    </Vacio>
  );

  return (
    <Pagina
      titulo={titulo}
      acciones={
        <>
          {props.acciones}
          {nuevo && <BotonNuevo onClick={() => setCreando(true)}>{nuevo.texto}</BotonNuevo>}
        </>
      }
    >
      <Lista
        nombre={titulo}
        consulta={consulta}
        filas={filas}
        recorte={recorte}
        filtro={`${cual} ${buscado}`}
        clave={(fila) => fila.id}
        columnas={[
          ...props.columnas,
          {
            titulo: 'Estado',
            ancho: props.anchoEstado ?? 7.5,
            celda: (f) => <Insignia estado={estado(f)} />,
          },
        ]}
        barra={
          <>
            <Buscador valor={buscado} alCambiar={buscar} ayuda={busqueda.ayuda} />
            <Filtros
              nombre="Mostrar"
              valor={cual}
              alCambiar={setCual}
              opciones={[
                { valor: 0, titulo: vistas[0].titulo },
                { valor: 1, titulo: vistas[1].titulo },
              ]}
            />
          </>
        }
        mas={
          !props.sinExportar && (
            <Exportar
              camino={`${camino}/exportar`}
              parametros={parametros}
              solo={recorte.ids(filas, (f) => f.id, leidas)}
            />
          )
        }
        pie={
          filas && (
            <>
              <span>
                {formatearCuantos(filas.length, props.que)}
                {decirTopeDeLista(leidas?.length, MAXIMO)}
              </span>
              <span>{vista.resumen?.(filas)}</span>
            </>
          )
        }
        alAbrir={abrirFila}
        vacio={vacio}
      />
      {abierto && <Ficha key={abierto.clave} clave={abierto.clave} alCerrar={() => ir(`/${pantalla}`)} />}
      {nuevo && creando && (
        <nuevo.Formulario
          alCerrar={() => setCreando(false)}
          alCrear={(creado) => {
            setCreando(false);
            abrirFila(creado);
          }}
        />
      )}
    </Pagina>
  );
}
