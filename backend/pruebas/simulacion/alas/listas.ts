/*
 * Exercises supplier lists and spreadsheet imports with small random sheets full of awkward cells.
 * A sheet is analysed first, which yields an id, and that id is then saved or applied; later steps
 * link list lines, apply their costs or create products from them. Most of this work runs with the
 * shop's type switched for a moment, and some of it through a helper that may take it back. State
 * passes between steps through the database, and the invariants select the rows that break a rule.
 */
import assert from 'node:assert/strict';
import type { Base } from '#servidor/db/conexion.ts';
import { columna, sql, transaccion } from '#servidor/db/sql.ts';
import type { Celda, Fila } from '#servidor/lib/archivos/planilla/index.ts';
import { filasExportacion } from '#servidor/lib/catalogo/productos/exportacion.ts';
import { analizarFilas } from '#servidor/lib/compras/importacion/analisis.ts';
import { aplicarImportacion } from '#servidor/lib/compras/importacion/aplicar.ts';
import { analizarFilasCompra } from '#servidor/lib/compras/importacionCompras/analisis.ts';
import { analizarFilasPersonas } from '#servidor/lib/compras/importacionPersonas/analisis.ts';
import { aplicarPersonas } from '#servidor/lib/compras/importacionPersonas/aplicar.ts';
import { aplicarLista, cambiosDeCosto } from '#servidor/lib/compras/listasProveedor/aplicar.ts';
import { crearDesdeLista } from '#servidor/lib/compras/listasProveedor/crear.ts';
import { guardarLista } from '#servidor/lib/compras/listasProveedor/listas.ts';
import { desunirRenglon, unirRenglon } from '#servidor/lib/compras/listasProveedor/renglones.ts';
import { guardarAjuste, leerAjuste } from '#servidor/lib/nucleo/ajustes.ts';
import { deshacer } from '#servidor/lib/nucleo/auditoria.ts';
import { deCorrido } from '#servidor/lib/nucleo/trabajo.ts';
import { obtenerUsuario } from '#servidor/lib/nucleo/usuarios.ts';
import { AUTOR } from '../../catalogo.ts';
import type { Ala, Tienda } from '../ala.ts';
import { aVecesConVuelta } from '../conVuelta.ts';
import { cantidad, ids, persona, type Uno, ultimoId, ultimos, variantes } from '../elegir.ts';

/**
 * The first invariant joins lists to their lines, so a list without lines isn't looked at. An
 * unlinked line must have no `como`, a multiplier of 1 and no `sin_talle`; a linked one must have
 * a `como`.
 */
export const LISTAS: Ala = {
  pasos: [
    { nombre: 'cargar la lista de un proveedor', peso: 2, hacer: cargarLista },
    {
      nombre: 'unir o separar un renglón de una lista',
      peso: 1,
      hacer({ db, uno }) {
        const id = uno(ultimos(db, sql`proveedor_lista_items`));
        // The multiplier goes from 12 down to 1e-9, so that a positive value close to zero is
        // tried as well.
        const union = {
          varianteId: uno(variantes(db)),
          sinTalle: uno([false, true]),
          multiplicador: uno([1, 12, 0.5, 1e-9]),
        };
        // Two draws in three link the line, whether or not it was linked already; the third
        // unlinks it, even if there is nothing to unlink.
        if (uno([true, true, false])) unirRenglon(db, id, union, AUTOR);
        else desunirRenglon(db, id, AUTOR);
      },
    },
    { nombre: 'aplicar una lista', peso: 1, hacer: (tienda) => aVecesDeshacer(tienda, aplicarCambios) },
    {
      nombre: 'crear los productos de una lista',
      peso: 1,
      hacer: (tienda) =>
        aVecesDeshacer(tienda, ({ db, uno }) =>
          deCorrido(crearDesdeLista(db, conLista(db, uno), { todos: true, margen: 40 }, AUTOR)),
        ),
    },
    { nombre: 'importar productos', peso: 1, hacer: importarProductos },
    { nombre: 'importar la propia planilla', peso: 1, hacer: importarLaPropia },
    {
      nombre: 'importar clientes o proveedores',
      peso: 1,
      hacer: (tienda) => aVecesDeshacer(tienda, importarPersonas),
    },
    {
      nombre: 'deshacer una importación o una lista vieja',
      peso: 1,
      hacer({ db, uno }) {
        // The kind is drawn before the entry, so that one with many entries doesn't crowd out the
        // others. Undos themselves and entries already undone are left out, and the choice is
        // among five at most.
        const entidad = uno(['importacion', 'importacion_personas', 'lista_aplicada', 'carga_masiva']);
        deshacer(
          db,
          uno(
            ultimos(
              db,
              sql`auditoria WHERE entidad = ${entidad} AND accion <> 'deshacer' AND deshecha_por IS NULL`,
              5,
            ),
          ),
          AUTOR,
        );
      },
    },
  ],

  invariantes: {
    'una lista tiene los renglones que dice, y cada uno está unido del todo o nada': sql`
      SELECT l.id FROM proveedor_listas l JOIN proveedor_lista_items i ON i.lista_id = l.id
      GROUP BY l.id HAVING COUNT(*) <> l.renglones OR MAX(i.proveedor_id <> l.proveedor_id)
        OR MAX((i.variante_id IS NULL) <> (i.como IS NULL)) OR MAX(i.variante_id IS NULL AND (i.multiplicador <> 1 OR i.sin_talle))`,
    'lo que pide una lista son centavos enteros, dentro de lo que cuesta un artículo': sql`
      SELECT id, costo_centavos FROM proveedor_lista_items
      WHERE TYPEOF(costo_centavos) <> 'integer' OR costo_centavos NOT BETWEEN 0 AND 9999999999`,
  },
};

/** Some that the shop has, and some that it hasn't. */
const nombres = (db: Base) => [
  ...columna<string>(db, sql`SELECT nombre FROM productos ORDER BY id DESC LIMIT 12`),
  ...['Pila x 4', 'Cable rollo x 100 mts', 'Soga', 'Z'],
];

/**
 * 999 is there twice to come up more often. The largest number, taken as pesos, would be
 * 779,007,001,234,500 centavos, far over the 9,999,999,999 that the invariant allows a list line.
 */
const pesos = (uno: Uno) => uno<Celda>([0, 0.01, 12.5, '1.500', 999, 999, 7790070012345, 'consultar', null]);
/**
 * So few codes make repeats likely, both within a sheet and between sheets, and two of the seven
 * choices leave the cell empty.
 */
const codigo = (uno: Uno) => uno<Celda>([null, null, 1, 2, 3, 77900001, 77900002]);

/**
 * `fila` is called once for each of the three rows, so every row has its own draws.
 */
const hoja = (titulos: Fila, fila: () => Fila): Fila[] => [titulos, fila(), fila(), fila()];

const conLista = (db: Base, uno: Uno) =>
  uno(ids(db, sql`proveedores WHERE activo = 1 AND id IN (SELECT proveedor_id FROM proveedor_listas)`));

/** The simulated shop is of no type, and these ask for its features. */
export function comoFerreteria(db: Base, hacer: () => unknown): void {
  // There is no `finally`: if `hacer` throws, the last write is skipped, and it is the
  // transaction's rollback that brings the old type back. `hacer` must finish synchronously, since
  // a promise wouldn't be awaited and the type would be restored too early.
  transaccion(db, () => {
    // An unset type reads as undefined and is written back as null.
    const rubro = leerAjuste(db, 'rubro') ?? null;
    guardarAjuste(db, 'rubro', 'ferreteria');
    hacer();
    guardarAjuste(db, 'rubro', rubro);
  });
}

function aVecesDeshacer(tienda: Tienda, paso: (tienda: Tienda) => unknown): void {
  // The type is switched inside the callback, so it is already restored when `aVecesConVuelta`
  // gets control back.
  aVecesConVuelta(tienda, () => comoFerreteria(tienda.db, () => paso(tienda)));
}

function cargarLista({ db, uno }: Tienda): void {
  // Price and PVP are drawn apart, so the PVP may well be below the price.
  const filas = hoja(['EAN', 'Detalle', 'Precio', 'PVP'], () => [
    codigo(uno),
    uno(nombres(db)),
    pesos(uno),
    pesos(uno),
  ]);
  const proveedorId = uno(ids(db, sql`proveedores WHERE activo = 1`));
  const { id, encabezados } = deCorrido(
    analizarFilasCompra(db, { filas, archivo: 'lista', proveedorId, lista: true }),
  );
  // Spreading an array into an object keys it by position: ['a', 'b'] becomes { 0: 'a', 1: 'b' }.
  // Each column thus keeps the field that the analysis proposed for it.
  const mapeo = { ...encabezados.map(({ campo }) => campo) };
  deCorrido(guardarLista(db, { id, mapeo, sumarIva: uno([true, false]) }, AUTOR));
}

function aplicarCambios({ db, uno }: Tienda): void {
  const proveedorId = conLista(db, uno);
  // Every proposed change is taken, with its cost ticked two times in three. `||` rather than `??`
  // makes a suggested price of 0 fall back to 5000 centavos too, not just a missing one.
  const elegidos = deCorrido(cambiosDeCosto(db, proveedorId)).map(
    ({ productoId, precioSugeridoCentavos }) => ({
      productoId,
      costo: uno([true, true, false]),
      precioCentavos: precioSugeridoCentavos || 5000,
    }),
  );
  aplicarLista(db, proveedorId, elegidos, AUTOR);
}

/** Never there and back: what an undo switches off keeps its stock. */
function importarProductos({ db, uno }: Tienda): void {
  // A price of 15 can meet a cost of 120, so selling below cost is covered. One price choice in
  // five comes from `pesos`, with its texts and huge numbers.
  const filas = hoja(['Código', 'Nombre', 'Costo', 'Precio', 'Stock', 'Unidad', 'Proveedor'], () => [
    codigo(uno),
    uno(nombres(db)),
    uno([null, 7.77, 120]),
    uno([null, 15, 200, 200, pesos(uno)]),
    uno([null, cantidad(uno)]),
    uno([null, null, 'kilo']),
    uno([null, 'Norte']),
  ]);
  comoFerreteria(db, () => {
    const { id } = deCorrido(analizarFilas(db, filas, 'productos'));
    aplicarImportacion(db, { id, actualizarStock: uno([true, true, false]) }, AUTOR);
  });
}

/** The shop's own workbook says what there is, and so it moves nothing. */
function importarLaPropia({ db }: Tienda): void {
  // The last id is compared rather than the stock: +5 and -5 would cancel out in a total, but
  // still leave new rows.
  const movimientos = () => ultimoId(db, sql`movimientos_stock`);
  const antes = movimientos();
  comoFerreteria(db, () => {
    // The export is made inside the switch too, so it is written and read back under the same shop
    // type.
    const { id } = deCorrido(analizarFilas(db, filasExportacion(db, 'Rubro', true), 'Artículos'));
    // Stock updating has to be on here, or the check below would pass without testing anything.
    aplicarImportacion(db, { id, actualizarStock: true }, AUTOR);
  });
  assert.equal(movimientos(), antes, 'La propia planilla movió el stock');
}

function importarPersonas({ db, uno }: Tienda): void {
  // The people import takes the whole user, not just the `AUTOR` that other steps pass.
  const quien = obtenerUsuario(db, AUTOR);
  if (!quien) throw new Error('La simulación no tiene dueño');
  const tipo = uno(['clientes', 'clientes', 'proveedores'] as const);
  // The dashed CUITs carry a correct check digit: for the first, the weighted sum is 148, 148 mod
  // 11 is 5, and 11 - 5 = 6. Changing a digit means working it out again. The bare number has only
  // eight digits, and `Debe` may be negative.
  const filas = hoja(['Nombre', 'Código', 'CUIT', 'Debe'], () => [
    tipo === 'clientes' ? persona(uno) : uno(['Norte', 'OESTE', 'Este']),
    uno([null, null, 7, 1001]),
    uno([null, null, null, 12_345_678, '20-12345678-6', '30-71234567-1']),
    uno([null, 0, 500, -120.5]),
  ]);
  const { id } = deCorrido(analizarFilasPersonas(db, tipo, filas, tipo, quien));
  aplicarPersonas(db, tipo, { id }, quien);
}
