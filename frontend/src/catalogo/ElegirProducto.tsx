import { IconSearch } from '@tabler/icons-react';
import { useState } from 'react';
import { flushSync } from 'react-dom';
import type { FichaProducto, ResumenProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import type { ListaProductos } from '#servidor/lib/catalogo/productos/lista.ts';
import { enMayuscula, formatearDinero, juntar } from '#shared/formato.ts';
import { Buscador } from '@/nucleo/componentes/Barra.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Elegir, type Opcion, type PropsDelCampo, useHallados } from '@/nucleo/componentes/Elegir.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { cantidadEnColumna } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { leerAntesDeMandar } from '@/nucleo/teclado/enLectura.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import {
  type Articulo,
  articuloDe,
  decirStock,
  talleYColorEn,
  varianteSegura,
  variantesCon,
  variantesEnUso,
} from './articulos.ts';
import { CargarProducto, type PorCargar, porCargar } from './CargarProducto.tsx';
import { leerFicha, leerProducto } from './leer.ts';
import { conVeces, sacarVeces, type Veces } from './veces.tsx';

interface Props<T> extends PropsDelCampo {
  /** The form waits for what it gives, before it is sent. */
  alElegir(elegido: T, buscado: string, cuantos?: number): unknown;
  /** It goes into a list, where "10*cable" are ten. */
  conCantidad?: boolean;
  elegido?: string;
  alQuitar?(): void;
  /** A scan chooses it too, whatever has the focus. */
  conLector?: boolean;
  /** What to mind when one that isn't there yet is loaded from here. */
  avisoAlCargar?: string | undefined;
  /** What is known of that one, and says more than the word that was searched for. */
  yaSeSabe?: { nombre: string; costoCentavos: number | null };
  /** What else can be made of what was typed. */
  otra?(escrito: string): Omit<Opcion, 'clave'>;
}

/** Finds a whole product by its name or its code. */
export function ElegirProducto(props: Props<ResumenProducto>) {
  return <Buscar {...props} alLeer={props.alElegir} />;
}

/** `alLeer` takes what was scanned, or loaded just now. */
function Buscar({
  alElegir,
  alLeer,
  conCantidad,
  conLector,
  avisoAlCargar = 'Con el nombre y el precio alcanza.',
  yaSeSabe,
  otra,
  ...campo
}: Props<ResumenProducto> & {
  alLeer(producto: FichaProducto, buscado: string, cuantos?: number): unknown;
}) {
  const { decir, puede } = useSesion();
  const [nuevo, cargar] = useState<PorCargar | null>(null);
  const carga = puede('productos', 'editar');
  const [veces, ponerVeces] = useState<Veces>();
  function sacar(): Veces {
    ponerVeces(undefined);
    return veces;
  }
  function leer(codigo: string): void {
    const cuantos = sacar();
    const cargarlo = () => {
      ponerVeces(cuantos);
      cargar({ codigo });
    };
    leerProducto(codigo, (...leido) => alLeer(...leido, cuantos), carga ? cargarlo : undefined);
  }
  useLector(conLector ? leer : null);
  const { q, hallados, vaciar, busqueda } = useHallados<ListaProductos>('/productos', { limite: 20 });
  const opciones = opcionesDeProductos(hallados, (producto) => {
    vaciar();
    alElegir(producto, q, sacar());
  });
  const ofrecer = (clave: string, { elegir, ...opcion }: Omit<Opcion, 'clave'>) =>
    opciones.push({
      clave,
      ...opcion,
      nueva: 'otra',
      elegir() {
        vaciar();
        elegir();
      },
    });
  if (otra && q) ofrecer('otra', otra(enMayuscula(q)));
  if (carga && q) {
    ofrecer('nuevo', {
      titulo: `Cargar «${yaSeSabe?.nombre || q}»`,
      detalle: 'Todavía no está',
      elegir: () => cargar(porCargar(q)),
    });
  }
  return (
    <>
      <Elegir
        aria-label={campo.label ? undefined : decir('Buscar un {producto}')}
        placeholder="Nombre o código"
        opciones={opciones}
        consejo={decir('Probá con otra palabra. Si es nuevo, lo carga quien maneja los {productos}.')}
        {...busqueda}
        {...campo}
        {...conVeces(veces, ponerVeces)}
        alBuscar={(texto) => busqueda.alBuscar(conCantidad ? sacarVeces(texto, ponerVeces) : texto)}
      />
      {nuevo && (
        <CargarProducto
          codigo={nuevo.codigo}
          inicial={{ ...yaSeSabe, nombre: yaSeSabe?.nombre || nuevo.nombre || '' }}
          desde={{
            aviso: avisoAlCargar,
            alCargar(producto) {
              // At once: nothing under an open dialog takes the focus.
              flushSync(() => cargar(null));
              leerAntesDeMandar(Promise.resolve().then(() => alLeer(producto, '', sacar())));
            },
            alCerrar: () => cargar(null),
          }}
        />
      )}
    </>
  );
}

export function opcionesDeProductos(
  lista: ListaProductos | undefined,
  elegir: (producto: ResumenProducto) => void,
): Opcion[] {
  return (lista?.productos ?? []).map((producto) => ({
    clave: String(producto.id),
    titulo: producto.nombre,
    detalle: juntar(producto.marca, producto.controlaStock && decirStock(producto)),
    cifra: producto.precioCentavos > 0 ? formatearDinero(producto.precioCentavos) : 'Sin precio',
    parecida: lista?.parecidos?.includes(producto.id),
    elegir: () => elegir(producto),
  }));
}

/** Finds one article, asking for its size and colour if need be. */
export function ElegirArticulo({ alElegir, ...campo }: Props<Articulo>) {
  const [dudoso, setDudoso] = useState<{
    producto: FichaProducto;
    buscado: string;
    cuantos: Veces;
  } | null>(null);

  function tomar(producto: FichaProducto, buscado: string, cuantos: Veces): unknown {
    const variante = varianteSegura(producto, buscado);
    if (variante) return alElegir(articuloDe(producto, variante), buscado, cuantos);
    return setDudoso({ producto, buscado, cuantos });
  }

  return (
    <>
      <Buscar
        alElegir={({ id }, ...buscado) =>
          leerAntesDeMandar(leerFicha(id).then((ficha) => tomar(ficha, ...buscado)))
        }
        alLeer={tomar}
        {...campo}
      />
      {dudoso && (
        <ElegirVariante
          producto={dudoso.producto}
          buscado={dudoso.buscado}
          alCerrar={() => setDudoso(null)}
          alElegir={(articulo) => {
            setDudoso(null);
            leerAntesDeMandar(Promise.resolve().then(() => alElegir(articulo, '', dudoso.cuantos)));
          }}
        />
      )}
    </>
  );
}

interface PropsVariante {
  producto: FichaProducto;
  /** What it was found by, which may have said its size. */
  buscado?: string;
  alElegir(articulo: Articulo): void;
  alCerrar(): void;
}

export function ElegirVariante({ producto, buscado: antes = '', alElegir, alCerrar }: PropsVariante) {
  const { decir } = useSesion();
  const [buscado, setBuscado] = useState(() => talleYColorEn(antes, producto));
  const variantes = variantesEnUso(producto);
  const conTalle = variantes.some((v) => v.talle);
  const conColor = variantes.some((v) => v.color);
  const partes = [conTalle && 'talle', conColor && 'color'].filter(Boolean);
  return (
    <Dialogo
      titulo={producto.nombre}
      subtitulo={`Elegí el ${partes.join(' y el ')}`}
      ancho={32}
      alCerrar={alCerrar}
    >
      <Lista
        nombre="Talles y colores"
        barra={<Buscador valor={buscado} alCambiar={setBuscado} ayuda={`Buscar por ${partes.join(' o ')}`} />}
        filtro={buscado}
        filas={variantesCon(buscado, variantes).map((v) => articuloDe(producto, v))}
        clave={(a) => a.variante.id}
        columnas={[
          conTalle && { titulo: 'Talle', ancho: 5, celda: (a) => <b>{a.variante.talle ?? 'Sin talle'}</b> },
          conColor && { titulo: 'Color', celda: (a) => a.variante.color ?? 'Sin color' },
          {
            titulo: 'Stock',
            ancho: 5,
            numero: true,
            celda: (a) => cantidadEnColumna(a.variante.stock, producto.unidad),
          },
          {
            titulo: 'Precio',
            ancho: 9.5,
            numero: true,
            celda: (a) => <Dinero centavos={a.precioCentavos} />,
          },
        ]}
        alAbrir={alElegir}
        altoMaximo={19}
        vacio={
          <Vacio
            icono={IconSearch}
            titulo="No hay ese talle o color"
            texto={decir('Se agrega en la ficha del {producto}, con «Cambiar».')}
          />
        }
      />
    </Dialogo>
  );
}
