/*
 * Exercises the catalogue of a simulated shop: articles, stock, prices, clearances, garments on
 * trial and stock counts. The steps pick existing rows at random and call the server's functions,
 * with `algunosDatos` supplying partial and often contradictory article data. The helpers
 * `aumentar` and `liquidar` serve both as steps of their own and as parts of a longer round trip.
 * The rules afterwards compare figures that are kept twice, such as stock against its movements, a
 * kit's cost against its parts and the search table against the names.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { filas, sql } from '#servidor/db/sql.ts';
import { crearPrueba, resolverItem } from '#servidor/lib/catalogo/aPrueba.ts';
import { ajustarStock } from '#servidor/lib/catalogo/cuantosHay.ts';
import { aplicarLiquidacion, terminarLiquidacion } from '#servidor/lib/catalogo/liquidacion.ts';
import { aumentoMasivo } from '#servidor/lib/catalogo/productos/aumento.ts';
import { abrirBolsa } from '#servidor/lib/catalogo/productos/bolsas.ts';
import type { DatosProducto } from '#servidor/lib/catalogo/productos/datos.ts';
import { cambiarActivo, crearProducto, modificarProducto } from '#servidor/lib/catalogo/productos/guardar.ts';
import { PRECIO_NORMAL } from '#servidor/lib/catalogo/productos/precios.ts';
import { pasarARetazo } from '#servidor/lib/catalogo/productos/retazos.ts';
import { aplicarRecuento } from '#servidor/lib/catalogo/recuentos/aplicar.ts';
import { contar } from '#servidor/lib/catalogo/recuentos/contar.ts';
import { crearRecuento } from '#servidor/lib/catalogo/recuentos/ficha.ts';
import { movidoDespuesDeContar } from '#servidor/lib/catalogo/recuentos/movido.ts';
import { agregarLote } from '#servidor/lib/catalogo/vencimientos.ts';
import { leerAjuste } from '#servidor/lib/nucleo/ajustes.ts';
import { deshacer } from '#servidor/lib/nucleo/auditoria.ts';
import { enPalabras } from '#shared/palabras.ts';
import { AUTOR, TODAS } from '../../catalogo.ts';
import type { Ala, Tienda } from '../ala.ts';
import {
  type Anteriores,
  cantidad,
  ids,
  importe,
  persona,
  productos,
  renglonQueSigue,
  type Uno,
  ultimoId,
  ultimos,
  unaDeCada,
  variantes,
} from '../elegir.ts';

/**
 * Articles sold loose out of another variant, which the step that opens a bag draws from.
 */
const sueltos = (db: Base) => ids(db, sql`productos WHERE suelto_de_variante_id IS NOT NULL`);
const rollos = (db: Base) => ids(db, sql`productos WHERE rollo_largo IS NOT NULL`);
/**
 * A count that was already applied should not be drawn again, so the steps that count and apply
 * look among the open ones.
 */
const recuentos = (db: Base) => ids(db, sql`recuentos WHERE estado = 'abierto'`);

/** The article that takes a roll's remnants is made for the first, and stays when that is undone. */
const CON_PRECIO = sql`productos p WHERE p.activo = 1
  AND p.id NOT IN (SELECT retazos_producto_id FROM productos WHERE retazos_producto_id IS NOT NULL)`;

/**
 * Tells `renglonQueSigue` where a sale line may come from: trial items that are still out, named
 * on the line by `pruebaItemId`. A rule below checks that such an item is charged in one closed
 * sale at most.
 */
const A_PRUEBA: Anteriores = {
  tabla: sql`prueba_items`,
  vigentes: sql`estado = 'afuera'`,
  campo: 'pruebaItemId',
};

/**
 * `A_PRUEBA` and `CON_PRECIO` are read while this object is built, so they must stay above it; the
 * functions named here are hoisted and may stand below. Stock sums allow a difference of 0.0005
 * because fractional quantities add up with floating-point error. A kit's cost is rounded once,
 * after the sum: two parts at 1 050 and half of one at 333 make 2 266.5, so 2 267. For a trial, 3
 * pieces out need movements of -3, and after 2 come back, 1 out and movements of -1.
 */
export const CATALOGO: Ala = {
  pasos: [
    {
      nombre: 'crear un producto',
      peso: 3,
      hacer({ db, uno }) {
        const nuevo = { nombre: 'Nuevo', stockInicial: cantidad(uno), precioCentavos: importe(uno) };
        // The random fields are spread last, so a drawn name or price replaces the default one,
        // while an article that draws neither still has both.
        crearProducto(db, { ...nuevo, ...algunosDatos(db, uno) }, AUTOR, TODAS);
      },
    },
    {
      nombre: 'modificar un producto',
      peso: 3,
      hacer: ({ db, uno }) => modificarProducto(db, uno(productos(db)), algunosDatos(db, uno), AUTOR, TODAS),
    },
    {
      nombre: 'dar de alta o de baja un producto',
      peso: 1,
      // Two of the three places are true, so taking an article out of use is the rarer draw.
      hacer: ({ db, uno }) => cambiarActivo(db, uno(productos(db)), uno([true, true, false]), AUTOR),
    },
    {
      nombre: 'ajustar un stock',
      peso: 1,
      hacer: ({ db, uno }) => ajustarStock(db, uno(variantes(db)), cantidad(uno), '', AUTOR),
    },
    {
      nombre: 'agregar un lote',
      peso: 1,
      hacer: ({ db, uno }) => agregarLote(db, uno(variantes(db)), '2027-03-31', cantidad(uno), AUTOR),
    },
    {
      nombre: 'abrir una bolsa',
      peso: 1,
      hacer: ({ db, uno }) => abrirBolsa(db, uno(sueltos(db)), 1, AUTOR),
    },
    {
      nombre: 'pasar a retazo el final de un rollo',
      peso: 1,
      // Sending the end of a roll to 'retazos' is what can bring in the remnant article that
      // `CON_PRECIO` leaves out of the comparison.
      hacer: ({ db, uno }) =>
        pasarARetazo(db, uno(rollos(db)), { destino: uno(['baja', 'retazos']) }, AUTOR, TODAS),
    },
    { nombre: 'cambiar todos los precios', peso: 1, hacer: aumentar },
    { nombre: 'empezar una liquidación', peso: 1, hacer: liquidar },
    {
      nombre: 'empezar una liquidación, cambiar los precios y volver atrás',
      peso: 1,
      hacer(t) {
        // Filled in when the clearance starts. The closure that ends it reads the variable and not
        // its value of now, so it sees the real id as long as it runs after the first half.
        let id = 0;
        // Returns a function and does the lookup only when that is called, by which time the entry
        // to undo exists. Filtering by entity finds the right entry even though other actions were
        // recorded after it.
        const deshacerUltimo = (entidad: string) => () =>
          deshacer(t.db, ultimoId(t.db, sql`auditoria WHERE entidad = ${entidad}`), AUTOR);
        // The single price change was made after the general one, so it is undone first; the other
        // way round, the later change would still lie on top of the prices being restored.
        const vueltas: (() => unknown)[] = [deshacerUltimo('producto'), deshacerUltimo('aumento_precios')];
        // Ending the clearance goes before, between or after the two undos. With 1 drawn, the
        // order is the article, the clearance, the general change. Whichever it is, the same state
        // should come back.
        vueltas.splice(t.uno([0, 1, 2]), 0, () => terminarLiquidacion(t.db, id, AUTOR));
        // Chosen before the round trip starts, so the draw does not depend on what the clearance
        // does.
        const productoId = t.uno(productos(t.db));
        t.idaYVuelta(
          () => {
            // The parentheses are needed: a line that begins with a brace would be read as a
            // block, not as an assignment to the outer `id`.
            ({ id } = liquidar(t));
            aumentar(t);
            modificarProducto(t.db, productoId, { precioCentavos: 1_234_567 }, AUTOR, TODAS);
          },
          () => {
            for (const volver of vueltas) volver();
          },
        );
      },
    },
    {
      nombre: 'terminar la liquidación',
      peso: 1,
      // Passes null where the round trip above passes the id of the clearance it started itself.
      hacer: ({ db }) => terminarLiquidacion(db, null, AUTOR),
    },
    {
      nombre: 'dar una prenda a prueba',
      peso: 2,
      hacer({ db, uno }) {
        const cliente = persona(uno);
        const items = [{ varianteId: uno(variantes(db)), cantidad: uno([1, 2]) }];
        crearPrueba(db, { cliente, items }, AUTOR);
      },
    },
    {
      nombre: 'resolver una prenda a prueba',
      peso: 1,
      // Items are drawn whatever their state, so one that was already returned or sold can be
      // asked for again.
      hacer: ({ db, uno }) =>
        resolverItem(db, uno(ultimos(db, sql`prueba_items`)), uno(['devuelta', 'vendida']), AUTOR),
    },
    {
      nombre: 'empezar un recuento',
      peso: 1,
      hacer: ({ db }) => crearRecuento(db, {}, AUTOR),
    },
    {
      nombre: 'contar un artículo',
      peso: 1,
      hacer: ({ db, uno }) =>
        contar(db, uno(recuentos(db)), { varianteId: uno(variantes(db)), cantidad: cantidad(uno) }),
    },
    {
      nombre: 'aplicar un recuento',
      peso: 1,
      hacer({ db, uno }) {
        const id = uno(recuentos(db));
        // Asks which variants moved after they were counted and hands each doubtful figure back
        // unchanged with a random answer, as the person applying the count would. It must be the
        // same count as the one applied below, since the figures belong to it.
        const dudas = Array.from(
          movidoDespuesDeContar(db, id, variantes(db)),
          ([varianteId, { dudoso }]) => ({ varianteId, dudoso, yaEstaba: uno([true, false]) }),
        );
        const como = { sinContarEnCero: unaDeCada(uno, 3), conMovido: uno([true, false]), dudas };
        aplicarRecuento(db, id, como, AUTOR);
      },
    },
  ],

  enLaVenta: {
    renglones: [{ peso: 1, elegir: ({ db, uno }) => renglonQueSigue(db, uno, A_PRUEBA) }],
    // Three nulls keep most sales off a price list while there are few: with one list, it holds
    // one place in four.
    campos: ({ db, uno }) => ({ listaId: uno([null, null, null, ...ids(db, sql`listas_precio`)]) }),
  },

  hay: {
    stock: sql`SELECT id, stock AS cuanto FROM variantes`,
    // On its label, and once no clearance lowers it.
    precio: sql`SELECT p.id, p.precio_centavos AS cuanto FROM ${CON_PRECIO}`,
    'precio normal': sql`SELECT p.id, ${PRECIO_NORMAL} AS cuanto FROM ${CON_PRECIO}`,
    costo: sql`SELECT p.id, p.costo_centavos AS cuanto FROM ${CON_PRECIO}`,
    proveedor: sql`SELECT p.id, p.proveedor_id AS cuanto FROM ${CON_PRECIO}`,
    'a prueba': sql`SELECT id, estado, cantidad AS cuanto FROM prueba_items`,
  },

  invariantes: {
    'el stock es lo que suman sus movimientos, y lo que dejó el último': sql`
      SELECT v.id, v.stock, SUM(m.cantidad) AS anotado
      FROM variantes v LEFT JOIN movimientos_stock m ON m.variante_id = v.id
      GROUP BY v.id HAVING ABS(v.stock - COALESCE(SUM(m.cantidad), 0)) > 0.0005
        OR v.stock <> COALESCE((SELECT stock_resultante FROM movimientos_stock
                                WHERE variante_id = v.id ORDER BY id DESC LIMIT 1), 0)`,
    'nada que esté a la venta trae un artículo borrado': sql`
      SELECT p.id, p.nombre, v.id AS variante
      FROM productos p
      LEFT JOIN kit_componentes k ON k.kit_id = p.id
      JOIN variantes v ON v.id IN (p.pack_variante_id, p.suelto_de_variante_id, k.variante_id)
      JOIN productos adentro ON adentro.id = v.producto_id AND adentro.activo = 0
      WHERE p.activo = 1`,
    'un kit cuesta lo que cuestan sus partes': sql`
      SELECT kit.id, kit.costo_centavos, SUM(k.cantidad * p.costo_centavos) AS suma
      FROM productos kit JOIN kit_componentes k ON k.kit_id = kit.id
      JOIN variantes v ON v.id = k.variante_id JOIN productos p ON p.id = v.producto_id
      WHERE kit.es_kit = 1 GROUP BY kit.id HAVING kit.costo_centavos <> ROUND(suma)`,
    'kits y packs no llevan stock propio, y solo los kits tienen partes': sql`
      SELECT id, es_kit, controla_stock FROM productos p
      WHERE (es_kit = 1 OR pack_variante_id IS NOT NULL) AND controla_stock = 1
         OR es_kit <> EXISTS (SELECT 1 FROM kit_componentes WHERE kit_id = p.id)`,
    'precios y costos son centavos enteros, nunca negativos': sql`
      SELECT id, precio_centavos, costo_centavos FROM productos
      WHERE TYPEOF(precio_centavos) <> 'integer' OR precio_centavos < 0
         OR TYPEOF(costo_centavos) <> 'integer' OR costo_centavos < 0`,
    'la búsqueda tiene los productos activos, con su nombre de hoy': malBuscados,
    'las teclas rápidas son las de los productos activos que piden una': teclasErradas,
    'ningún producto está en dos liquidaciones': sql`
      SELECT producto_id FROM liquidacion_precios lp
      JOIN liquidaciones l ON l.id = lp.liquidacion_id
      WHERE l.fin IS NULL AND lp.quitado IS NULL GROUP BY producto_id HAVING COUNT(*) > 1`,
    'una prenda a prueba se cobra una sola vez, y queda vendida': sql`
      SELECT i.id, i.estado, COUNT(*) AS ventas
      FROM prueba_items i JOIN venta_items vi ON vi.prueba_item_id = i.id
      JOIN ventas v ON v.id = vi.venta_id AND v.estado = 'cerrada'
      GROUP BY i.id HAVING i.estado <> 'vendida' OR COUNT(*) > 1`,
    'lo que está a prueba falta del stock, y la prueba sigue abierta mientras quede algo afuera': sql`
      SELECT p.id, p.cerrada, p.afuera, SUM(m.cantidad) AS movido
      FROM (SELECT p.id, p.cerrada, MAX(i.estado = 'afuera') AS abierta,
                   SUM(CASE WHEN i.estado IN ('afuera', 'vendida') THEN i.cantidad ELSE 0 END) AS afuera
            FROM pruebas p JOIN prueba_items i ON i.prueba_id = p.id GROUP BY p.id) p
      JOIN movimientos_stock m ON m.referencia = 'prueba:' || p.id
      GROUP BY p.id HAVING ABS(p.afuera + SUM(m.cantidad)) > 0.0005 OR p.abierta <> (p.cerrada IS NULL)`,
  },
};

/**
 * Percentages do not cancel out: 1 000 raised by 10 is 1 100, and lowered by 10 is 990. That is
 * why the round trip above goes back through the audit log and not with the opposite rate.
 */
export function aumentar({ db, uno }: Tienda): void {
  const aumento = {
    porcentaje: uno([10, -10, 7.5]),
    redondeo: uno(['nada', 'diez']),
    incluirCosto: uno([true, false]),
  };
  aumentoMasivo(db, aumento, AUTOR, true);
}

/**
 * Takes 20 % off, so 1 000 becomes 800. The result is returned because the round trip needs the id
 * in it to end this very clearance.
 */
function liquidar({ db }: Tienda) {
  return aplicarLiquidacion(db, { tramos: [{ dias: 0, porcentaje: 20 }] }, AUTOR);
}

/** Most requests name a few fields. */
function algunosDatos(db: Base, uno: Uno): DatosProducto {
  // Every field gets a value here, including ones that do not go together, such as a kit that is
  // also a roll. Eight possible codes and five names make clashes between articles common. The 0
  // among a kit's parts is an id that automatic numbering does not give out, so a kit may name a
  // part that does not exist.
  const todos: DatosProducto = {
    nombre: uno(['Cola', 'Remera', 'Cable', 'Alimento', 'Canasta']),
    marca: uno(['Sur', 'Norte', null]),
    categoriaNueva: uno(['Almacén', 'Ropa', '']),
    unidad: uno(['u', 'u', 'm', 'kg']),
    costoCentavos: importe(uno),
    precioCentavos: importe(uno),
    controlaStock: uno([true, true, false]),
    teclaRapida: uno([true, false]),
    codigos: [{ codigo: String(uno([1, 2, 3, 4, 5, 6, 7, 8])) }],
    variantes: uno([[], [], [{ talle: uno(['S', 'M', 'L']), stock: cantidad(uno) }]]),
    packVarianteId: uno([null, ...variantes(db)]),
    packCantidad: uno([6, 12]),
    sueltoDeVarianteId: uno([null, ...variantes(db)]),
    sueltoCantidad: 15,
    kit: uno([null, null, [{ varianteId: uno([0, ...variantes(db)]), cantidad: cantidad(uno) }]]),
    rollo: uno([null, { largo: 10, retazoMinimo: 4 }]),
  };
  // Each of the 16 fields stays with a chance of one in four, about four a time. They are dropped
  // independently, so a pack may come without its quantity, or a quantity without its pack.
  return Object.fromEntries(Object.entries(todos).filter(() => unaDeCada(uno, 4)));
}

function teclasErradas(db: Base): unknown[] {
  // A setting that was never saved counts as an empty list, and then any active article that asks
  // for a key is reported.
  const teclas = JSON.stringify(leerAjuste(db, 'teclas_rapidas') ?? []);
  // Comparing two truth values with <> catches both mistakes: an active article that asks for a
  // key and has none, and a key left on an article that is inactive or no longer asks.
  return filas(
    db,
    sql`SELECT p.id, p.activo, p.tecla_rapida FROM productos p
        WHERE (p.activo = 1 AND p.tecla_rapida = 1) <> EXISTS (
          SELECT 1 FROM variantes v JOIN json_each(${teclas}) t ON t.value = v.id WHERE v.producto_id = p.id)`,
  );
}

/**
 * `texto` is null when the left join finds no row in the search table, which is right for an
 * inactive article and wrong for an active one.
 */
interface EnLaBusqueda {
  nombre: string;
  activo: 0 | 1;
  texto: string | null;
}

/**
 * An active article must have search text that begins with the words of its present name; more may
 * follow, hence a prefix and not equality. With no row, `texto?.` yields undefined and the article
 * is reported. An inactive one is reported if it has any row at all.
 */
function malBuscados(db: Base): unknown[] {
  return filas<EnLaBusqueda>(
    db,
    sql`SELECT p.nombre, p.activo, b.texto FROM productos p LEFT JOIN productos_busqueda b ON b.rowid = p.id`,
  ).filter(({ nombre, activo, texto }) =>
    activo === 1 ? !texto?.startsWith(enPalabras(nombre).join(' ')) : texto !== null,
  );
}
