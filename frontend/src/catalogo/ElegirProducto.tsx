import { IconSearch } from '@tabler/icons-react';
import { useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { FichaProducto, ResumenProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import type { ListaProductos } from '#servidor/lib/catalogo/productos/lista.ts';
import { enMayuscula, formatearDinero, juntar, redondear } from '#shared/formato.ts';
import { cuantoLeyo } from '#shared/productos.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador } from '@/nucleo/componentes/Barra.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Elegir, type Opcion, type PropsDelCampo, useHallados } from '@/nucleo/componentes/Elegir.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { preguntar } from '@/nucleo/componentes/preguntar.ts';
import { cantidadEnColumna } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { hayAdelantadas, trasLasAdelantadas } from '@/nucleo/teclado/adelantadas.ts';
import { leerAntesDeMandar } from '@/nucleo/teclado/enLectura.ts';
import { hayQueLeer } from '@/nucleo/teclado/gesto.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import {
  type Articulo,
  articuloDe,
  articuloEntero,
  articuloLeido,
  decirStock,
  type Leido,
  suyosEntre,
  talleYColorEn,
  type Variante,
  variantesCon,
  variantesEnUso,
} from './articulos.ts';
import { CargarProducto, type PorCargar, porCargar } from './CargarProducto.tsx';
import { leerElegido, leerProducto } from './leer.ts';
import { conVeces, cuantasSon, sacarVeces, type Veces } from './veces.tsx';

interface Props<T, Como extends unknown[]> extends PropsDelCampo {
  /** The form waits for what it gives, before it is sent. */
  alElegir(elegido: T, ...como: Como): unknown;
  /** It goes into a list, where "10*cable" are ten. */
  conCantidad?: boolean;
  elegido?: string;
  alQuitar?(): void;
  /** A scan chooses it too, whatever has the focus. */
  conLector?: boolean;
  /** What to mind when one that isn't there yet is loaded from here. */
  avisoAlCargar?: string | undefined;
  /** What is known of that one, and says more than the word that was searched for. */
  yaSeSabe?: {
    nombre?: string;
    codigo?: string | undefined;
    costoCentavos?: number | null;
    proveedor?: string;
  };
  /** What else can be made of what was typed. */
  otra?(escrito: string): Omit<Opcion, 'clave'>;
}

type ComoSeHallo = [buscado: string, cuantos: number | undefined];

/** Finds a whole product by its name or its code. */
export function ElegirProducto(props: Props<ResumenProducto, ComoSeHallo>) {
  return <Buscar {...props} alLeer={({ producto }, ...como) => props.alElegir(producto, ...como)} />;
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
}: Props<ResumenProducto, ComoSeHallo> & { alLeer(leido: Leido, ...como: ComoSeHallo): unknown }) {
  const { decir, puede } = useSesion();
  const [nuevo, cargar] = useState<PorCargar | null>(null);
  const { codigo: suCodigo, ...loQueSeSabe } = yaSeSabe ?? {};
  const carga = puede('productos', 'editar');
  const [veces, ponerVeces] = useState<Veces>();
  function sacar(): Veces {
    ponerVeces(undefined);
    return veces;
  }
  // It goes into a list, where its quantity is written next.
  const trae = !campo.alQuitar;
  function leer(codigo: string): void {
    const cuantos = sacar();
    const cargarlo = () => {
      ponerVeces(cuantos);
      cargar({ codigo });
    };
    const siNoEsta = carga ? cargarlo : undefined;
    const tomar = (leido: Leido) => alLeer(leido, codigo, cuantasSon(cuantos, leido.producto.unidad));
    leerProducto(codigo, tomar, { siNoEsta, trae });
  }
  const leerAhora = useRef(leer);
  useLayoutEffect(() => {
    leerAhora.current = leer;
  });
  const leerEnOrden = (codigo: string) =>
    hayAdelantadas() ? trasLasAdelantadas(() => leerAhora.current(codigo)) : leer(codigo);
  useLector(conLector ? leerEnOrden : null);
  const { q, hallados, vaciar, busqueda } = useHallados<ListaProductos>('/productos', { limite: 20 });
  const opciones = opcionesDeProductos(hallados, (producto) => {
    vaciar();
    alElegir(producto, q, cuantasSon(sacar(), producto.unidad));
  });
  if (otra && q) {
    const { elegir, ...opcion } = otra(enMayuscula(q));
    const elegirla = () => {
      vaciar();
      elegir();
    };
    opciones.push({ clave: 'otra', ...opcion, nueva: 'otra', elegir: elegirla });
  }
  if (carga && q) {
    // What was typed stays until it is there: it may not be the name that it gets.
    opciones.push({
      clave: 'nuevo',
      nueva: 'otra',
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
          codigo={nuevo.codigo ?? suCodigo}
          inicial={{ ...loQueSeSabe, nombre: yaSeSabe?.nombre || nuevo.nombre || '' }}
          desde={{
            aviso: avisoAlCargar,
            alCargar({ id }) {
              // At once: nothing under an open dialog takes the focus.
              flushSync(() => cargar(null));
              vaciar();
              const { codigo = '' } = nuevo;
              leerAntesDeMandar(
                leerElegido(id, codigo).then((leido) =>
                  alLeer(leido, codigo, cuantasSon(sacar(), leido.producto.unidad)),
                ),
                { trae },
              );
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

interface PropsArticulo extends Props<Articulo, [cuantos?: number]> {
  /** Nothing depends on its size, as with a cost. */
  sinTalle?: boolean | undefined;
}

/** Finds one article, with its size and colour. Tells how much of it, where that was typed or a scale weighed it. */
export function ElegirArticulo({ alElegir, sinTalle, ...campo }: PropsArticulo) {
  function tomar(leido: Leido, ...[buscado, veces]: ComoSeHallo): unknown {
    const { producto, balanza } = leido;
    function tomarlo(articulo: Articulo): unknown {
      const pesado = balanza && cuantoLeyo(balanza, producto.unidad, articulo.precioCentavos);
      return alElegir(articulo, pesado ? redondear(pesado * (veces ?? 1)) : veces);
    }
    const articulo = articuloLeido(leido) ?? (sinTalle && articuloEntero(producto));
    if (articulo) return tomarlo(articulo);
    // The form waits for what is being read, and not for this answer.
    preguntarTalle(producto, { buscado }).then(
      (elegido) => elegido && leerAntesDeMandar(Promise.resolve(elegido).then(tomarlo), { trae: true }),
    );
  }
  return (
    <Buscar
      alElegir={({ id }, buscado, veces) =>
        leerAntesDeMandar(
          leerElegido(id, buscado).then((leido) => tomar(leido, buscado, veces)),
          { trae: true },
        )
      }
      alLeer={tomar}
      {...campo}
    />
  );
}

interface Talles {
  /** Unless it may be any that is in use. */
  entre?: readonly Variante[];
  /** What it was found by, which may have said its size. */
  buscado?: string | undefined;
  /** Its size as somebody wrote it: the product may not come in it. */
  dicho?: string | undefined;
}

/** One question after the other. Undefined when nobody said it. */
export const preguntarTalle = (producto: FichaProducto, talles?: Talles) =>
  preguntar<Articulo>((responder) => (
    <ElegirVariante producto={producto} {...talles} alElegir={responder} alCerrar={() => responder()} />
  ));

/** Of these lines, those of the article that was scanned. None when it isn't there; undefined when nobody said its size. */
export async function elegirEntre<T extends { varianteId: number }>(
  leido: Leido,
  renglones: readonly T[],
): Promise<T[] | undefined> {
  const suyos = suyosEntre(leido, renglones);
  const entre = leido.producto.variantes.filter((v) => suyos.some((r) => r.varianteId === v.id));
  if (entre.length <= 1) return suyos;
  const elegido = await preguntarTalle(leido.producto, { entre });
  return elegido && suyos.filter((r) => r.varianteId === elegido.variante.id);
}

interface PropsFalta extends Omit<PropsVariante, 'producto' | 'alCerrar'> {
  productoId: number;
}

/** Asks at once for the size of a product, which is all that is missing. */
export function FaltaTalle({ productoId, alElegir, ...talles }: PropsFalta) {
  const producto = useConsulta<FichaProducto>(`/productos/${productoId}`).data;
  const [cerrada, cerrar] = useState(false);
  if (!producto || cerrada) return null;
  return (
    <ElegirVariante
      {...talles}
      producto={producto}
      alCerrar={() => cerrar(true)}
      alElegir={(articulo) => {
        cerrar(true);
        alElegir(articulo);
      }}
    />
  );
}

interface PropsVariante extends Talles {
  producto: FichaProducto;
  alElegir(articulo: Articulo): void;
  alCerrar(): void;
}

export function ElegirVariante({ producto, entre, alElegir, alCerrar, ...antes }: PropsVariante) {
  const { decir } = useSesion();
  const [buscado, setBuscado] = useState(() => antes.dicho || talleYColorEn(antes.buscado ?? '', producto));
  // An Enter that was on its way would choose the first.
  useLayoutEffect(hayQueLeer, []);
  const variantes = entre ?? variantesEnUso(producto);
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
