import { Text } from '@mantine/core';
import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import type { Creacion, GrupoACrear } from '#servidor/lib/compras/listasProveedor/crear.ts';
import type { ResumenLista } from '#servidor/lib/compras/listasProveedor/listas.ts';
import type { PaginaDeLista } from '#servidor/lib/compras/listasProveedor/renglones.ts';
import { formatearNumero, juntar } from '#shared/formato.ts';
import { MAXIMO_A_CREAR } from '#shared/listas.ts';
import { etiquetaVariante } from '#shared/productos.ts';
import { confirmarSiSonMuchos } from '@/archivos/revision/enCurso.ts';
import { CampoCategoria } from '@/catalogo/CamposCatalogo.tsx';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo, Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCantidad } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

interface Props {
  lista: ResumenLista;
  /** With none, every row that is tied to nothing. */
  marcados: ReadonlySet<number>;
  alCrear(): void;
  alCerrar(): void;
}

export function Crear(props: Props) {
  const [saltados, setSaltados] = useState<Creacion['saltados'] | null>(null);
  if (!saltados) return <Preparar {...props} alSaltar={setSaltados} />;
  return (
    <Dialogo
      titulo={saltados.length === 1 ? 'Uno no se pudo crear' : `${saltados.length} no se pudieron crear`}
      subtitulo="Siguen en la lista, sin unir."
      ancho={44}
      alCerrar={props.alCerrar}
      pie={
        <Boton variant="filled" tecla="Enter" onClick={props.alCerrar}>
          Entendido
        </Boton>
      }
    >
      <Lista
        nombre="No se crearon"
        altoMaximo={20}
        filas={saltados.map((saltado, lugar) => ({ ...saltado, lugar }))}
        clave={(s) => s.lugar}
        columnas={[
          {
            titulo: 'Cuál y por qué',
            celda: (s) => (
              <Doble entero detalle={s.motivo}>
                {s.descripcion}
              </Doble>
            ),
          },
        ]}
        vacio={null}
      />
    </Dialogo>
  );
}

function Preparar({
  lista,
  marcados,
  alCrear,
  alCerrar,
  alSaltar,
}: Props & { alSaltar(s: Creacion['saltados']): void }) {
  const { decir } = useSesion();
  const camino = `/listas/${lista.proveedorId}`;
  const f = useFormulario<Record<'margen' | 'categoriaId', number | null>>({ margen: 40, categoriaId: null });
  const { margen } = f.datos;
  const deMas = marcados.size === 0 && lista.renglones - lista.unidos > MAXIMO_A_CREAR;
  const [elegir] = useState(() => {
    if (marcados.size > 0) return async () => ({ itemIds: [...marcados] });
    let primeros: Promise<object> | undefined;
    return () => (primeros ??= deMas ? primerosSinUnir(camino) : Promise.resolve({ todos: true }));
  });
  const vista = useQuery({
    queryKey: ['crear desde la lista', camino, margen],
    queryFn: async () => api.post<GrupoACrear[]>(`${camino}/crear/vista`, { ...(await elegir()), margen }),
    placeholderData: keepPreviousData,
    gcTime: 0,
  });
  const grupos = vista.error ? undefined : vista.data;
  const nuevos = grupos?.filter((grupo) => !yaExiste(grupo) && !sinPrecio(grupo)).length ?? 0;

  const crear = useAccion(
    async (api) => api.post<Creacion>(`${camino}/crear`, { ...(await elegir()), ...f.datos }),
    {
      aviso: ({ creados, unidos }) =>
        `Creaste ${cuantosProductos(creados)}${unidos > 0 ? ` y uniste ${unidos} que ya tenías` : ''}`,
      deshacer: true,
      enFormulario: true,
      alDeshacer: alCerrar,
      alTerminar({ saltados }) {
        alCrear();
        if (saltados.length > 0) alSaltar(saltados);
        else alCerrar();
      },
    },
  );
  return (
    <Panel
      titulo={decir('Crear {productos} desde la lista')}
      subtitulo={
        deMas
          ? `Van de a ${formatearNumero(MAXIMO_A_CREAR)} renglones: estos son los primeros.`
          : lista.proveedor
      }
      ancho={46}
      alCerrar={alCerrar}
      enviar={{
        ...crear,
        hacer: async () =>
          (await confirmarSiSonMuchos(nuevos, decir('{producto}'), 'Crear')) && crear.hacer(),
        texto: nuevos > 0 ? `Crear ${cuantosProductos(nuevos)}` : 'Unir',
        // Only what is on show is created.
        deshabilitado: !grupos || vista.isPlaceholderData || margen === null,
      }}
    >
      <Columnas>
        <CampoPorcentaje label="Ganancia sobre el costo" required {...f.campo('margen')} />
        <CampoCategoria ninguno={decir('Sin {categoria}')} {...f.campo('categoriaId')} />
      </Columnas>
      <Lista
        nombre="Cómo quedan"
        consulta={vista}
        filas={grupos}
        clave={(g) => g.itemIds.join()}
        columnas={COLUMNAS}
        vacio={null}
      />
    </Panel>
  );
}

async function primerosSinUnir(camino: string): Promise<{ itemIds: number[] }> {
  const itemIds: number[] = [];
  for (let pagina = 1; itemIds.length < MAXIMO_A_CREAR; pagina++) {
    const { renglones } = await api.get<PaginaDeLista>(`${camino}/renglones`, { filtro: 'sin_unir', pagina });
    if (renglones.length === 0) break;
    itemIds.push(...renglones.map(({ id }) => id));
  }
  return { itemIds };
}

const yaExiste = ({ existente }: GrupoACrear) => existente !== null;

const sinPrecio = ({ costoCentavos }: GrupoACrear) => costoCentavos === 0;

function detalleDe(grupo: GrupoACrear): string {
  if (yaExiste(grupo)) return 'Ya lo tenés: sólo se une';
  if (sinPrecio(grupo)) return 'No tiene precio en la lista: no se crea';
  const { multiplicador, unidad, variantes } = grupo;
  return juntar(
    multiplicador !== 1 && `Viene por ${formatearCantidad(multiplicador, unidad)}`,
    variantes
      .map((v) => etiquetaVariante('', v.talle, v.color))
      .filter(Boolean)
      .join(', '),
  );
}

const COLUMNAS: readonly Columna<GrupoACrear>[] = [
  { titulo: 'Nombre', celda: (g) => <Doble detalle={detalleDe(g)}>{g.nombre}</Doble> },
  { titulo: 'Costo', ancho: 8, numero: true, celda: (g) => <Dinero centavos={g.costoCentavos} /> },
  {
    titulo: 'Precio de venta',
    ancho: 9,
    numero: true,
    celda: (g) =>
      yaExiste(g) ? (
        <Text inherit c="dimmed">
          No cambia
        </Text>
      ) : (
        <Dinero centavos={g.precioCentavos} fw={600} />
      ),
  },
];
