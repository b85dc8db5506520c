import { formatearNumero, juntar } from '#shared/formato.ts';
import { enPalabras, queNombran } from '#shared/palabras.ts';
import type {
  ArticuloDeCatalogo,
  CatalogoPreventista,
  ClienteDeCatalogo,
  ClienteDelCelular,
} from '#shared/preventa.ts';
import { formatearCantidad, UNIDADES, type Unidad, unidadDe } from '#shared/productos.ts';
import { sumarPor } from '#shared/tablas.ts';
import { totalRenglon } from '#shared/ventas.ts';
import { buscadorDe } from '../comun/campos.tsx';
import type { Envio } from '../comun/envios.ts';

export type Catalogo = ReturnType<typeof prepararCatalogo>;

export function prepararCatalogo(recibido: CatalogoPreventista) {
  const { articulos = [], clientes = [], listas = [], iva = [], pedidos = [], nuevos = {} } = recibido;
  const buscar = buscadorDe(articulos, ({ n, c, k }) => juntar(n, c, k));
  return {
    ...recibido,
    ...{ articulos, clientes, listas, iva, pedidos, nuevos },
    categorias: [...new Set(articulos.flatMap(({ k }) => k ?? []))],
    /** "Yerba de 500" is no article's whole name. A customer's "de" is theirs. */
    buscar: (escrito: string) => buscar(queNombran(enPalabras(escrito)).join(' ')),
    /** By its own variant and by its pack's. */
    porVariante: new Map(
      articulos.flatMap((uno) => [uno.v, ...(uno.b ? [uno.b.v] : [])].map((v) => [v, uno] as const)),
    ),
  };
}

// --- Customers -----------------------------------------------------------------------------------

export interface Cliente extends ClienteDeCatalogo {
  /** The shop's id, or the ref of one made on this phone. That ref stays its name here after the shop has it. */
  clave: number | string;
  /** While the shop has no id for it, each order carries it. */
  nuevo?: ClienteDelCelular;
}

/** The shop's, and before them those made on this phone that the shop doesn't list yet. */
export function clientesDe(
  { clientes, nuevos, borrados = [] }: Catalogo,
  envios: Envio[],
  vinculoId: number,
): Cliente[] {
  const refs = new Map(Object.entries(nuevos).map(([ref, id]) => [id, ref]));
  const hechosAca = envios.flatMap(({ mensaje, vinculoId: suVinculo }): Cliente[] => {
    const nuevo = suVinculo === vinculoId && 'cliente' in mensaje && !mensaje.items && mensaje.cliente;
    if (!nuevo || nuevo.ref in nuevos || borrados.includes(nuevo.ref)) return [];
    const { ref, nombre, direccion = null, telefono = null, dias = [] } = nuevo;
    return [
      {
        clave: ref,
        nuevo,
        id: 0,
        n: nombre,
        d: direccion,
        t: telefono,
        dias,
        m: 1,
        cod: null,
        z: null,
        l: null,
        deuda: 0,
        tope: null,
      },
    ];
  });
  return [
    ...hechosAca,
    ...clientes.map((cliente) => ({ ...cliente, clave: refs.get(cliente.id) ?? cliente.id })),
  ];
}

/** Whether the message is an order of theirs. */
export function esPedidoDe({ mensaje }: Envio, { id, clave }: Cliente): boolean {
  return 'items' in mensaje && (mensaje.cliente ? mensaje.cliente.ref === clave : mensaje.clienteId === id);
}

// --- Orders --------------------------------------------------------------------------------------

/** One way to buy an article: loose, or by its pack. */
export interface Presentacion {
  varianteId: number;
  nombre: string;
  /** "Unidad", "Kilo", "Bulto × 12" */
  como: string;
  unidad: Unidad;
  precio: number;
}

export function presentacionesDe(
  { v, n, u, p, pl, b }: ArticuloDeCatalogo,
  lista: number | null,
): Presentacion[] {
  const unidad = unidadDe(u);
  const suelto = {
    varianteId: v,
    nombre: n,
    como: UNIDADES[unidad].nombre,
    unidad,
    precio: pl?.[String(lista)] ?? p,
  };
  if (!b) return [suelto];
  const como = `Bulto × ${formatearNumero(b.n)}`;
  return [
    suelto,
    {
      varianteId: b.v,
      nombre: `${n} (${como.toLowerCase()})`,
      como,
      unidad: 'u',
      precio: b.pl?.[String(lista)] ?? b.p,
    },
  ];
}

export interface Item {
  varianteId: number;
  cantidad: number;
}

export interface BorradorDePedido {
  items: Item[];
  notas: string;
  entrega: string;
}

export const borradorDe = ({ clave }: Cliente) => `pedido:${clave}`;

/** At today's prices for that list. `perdidos` counts the lines whose article the catalogue no longer has. */
export function calcularPedido({ porVariante }: Catalogo, items: Item[], lista: number | null) {
  const pedidos = items.filter(({ cantidad }) => cantidad > 0);
  const renglones = pedidos.flatMap(({ varianteId, cantidad }) => {
    const articulo = porVariante.get(varianteId);
    const cual = articulo && presentacionesDe(articulo, lista).find((una) => una.varianteId === varianteId);
    return cual ? [{ ...cual, cantidad, total: totalRenglon(cual.precio, cantidad) }] : [];
  });
  return {
    renglones,
    total: sumarPor(renglones, ({ total }) => total),
    perdidos: pedidos.length - renglones.length,
  };
}

export const decirRenglon = ({ cantidad, unidad, nombre }: Presentacion & Item) =>
  `${formatearCantidad(cantidad, unidad)} × ${nombre}`;
