/*
 * Gives the simulated shop its car wash: weighted random steps, and queries over the state they
 * leave. A car enters by its plate, whose bundles and free-wash turn are read first and handed to
 * the entry; orders are then moved, delivered or cancelled, while bundles are sold and returned
 * through ordinary sales. Steps pass state to one another only through the database, where
 * `servicio` finds or makes the products by name. The queries under `invariantes` select the rows
 * that break a rule, so an empty result means that it holds.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { dato, sql, transaccion } from '#servidor/db/sql.ts';
import { guardarAjuste } from '#servidor/lib/nucleo/ajustes.ts';
import { guardarEsteticaProducto } from '#servidor/lib/oficios/estetica.ts';
import { entradaLavado } from '#servidor/lib/oficios/lavadero/entrada.ts';
import { cambiarEtapaLavado, cancelarLavado, retirarLavado } from '#servidor/lib/oficios/lavadero/etapas.ts';
import { datosPatente } from '#servidor/lib/oficios/lavadero/patente.ts';
import { ETAPAS } from '#shared/lavadero.ts';
import { GRATIS } from '#shared/vehiculos.ts';
import { AUTOR, producto, TODAS, unica } from '../../catalogo.ts';
import { vender } from '../../ventas.ts';
import type { Ala } from '../ala.ts';
import { ids, persona, renglonQueSigue, unaDeCada } from '../elegir.ts';
import { PATENTES, unaOrden } from './ordenes.ts';

/**
 * Cancelling and entering both get this set, which lacks the one permission; the spread makes a
 * copy, so `TODAS` keeps it.
 */
const SIN_APROBACION = new Set([...TODAS].filter((f) => f !== 'aprobacion_orden'));

/** Its variant. It is made when it is first needed, a bundle when it has washes. */
function servicio(db: Base, nombre: string, lavados = 0): number {
  // Only an active product counts, so one that was switched off is replaced by a new one of the
  // same name. When one is found, `lavados` is ignored: it matters just at creation.
  const hecho = dato<number>(
    db,
    sql`SELECT v.id FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE p.nombre = ${nombre} AND p.activo = 1`,
  );
  if (hecho !== undefined) return hecho;
  const ficha = producto(db, nombre, { precioCentavos: 20_000, controlaStock: false });
  // A large car pays 30,000 centavos instead of the base 20,000. `lavados` stays 0 for a plain
  // wash and is 2 for the bundle.
  guardarEsteticaProducto(db, ficha.id, { preciosTamano: { grande: 30_000 }, abono: { lavados } }, AUTOR);
  return unica(ficha);
}

/**
 * Sale lines are matched to bundles by sale and product together, as a sale may hold other
 * products too. `vigentes` narrows them to sales that still have an active bundle.
 */
const ABONOS_VENDIDOS = {
  tabla: sql`(SELECT * FROM venta_items WHERE (venta_id, producto_id) IN (SELECT venta_id, producto_id FROM abonos))`,
  vigentes: sql`venta_id IN (SELECT venta_id FROM abonos WHERE activo = 1)`,
  campo: 'devuelveItemId',
};

export const LAVADERO: Ala = {
  preparar: (db) => guardarAjuste(db, 'lavadero', { cobro: 'entrar', gratis: { activo: true, cada: 2 } }),

  pasos: [
    {
      nombre: 'entrar un auto al lavadero',
      peso: 4,
      hacer: ({ db, uno }) =>
        transaccion(db, () => {
          const { patente, abonos, fidelidad } = datosPatente(db, uno(PATENTES));
          // A function, so that each wash draws its own payment: two washes in one entry may use
          // the same bundle, different ones or none. With no bundles, null is the only choice.
          const lavado = () => ({
            varianteId: servicio(db, 'Lavado'),
            abonoId: uno([null, ...abonos.map((a) => a.id)]),
          });
          const datos = {
            patente,
            tamano: uno(['chico', 'grande']),
            nombre: uno([null, persona(uno)]),
            servicios: unaDeCada(uno, 4) ? [lavado(), lavado()] : [lavado()],
            gratis: fidelidad?.tocaGratis,
          };
          entradaLavado(db, datos, AUTOR, SIN_APROBACION);
        }),
    },
    {
      nombre: 'mover un auto en la fila',
      peso: 1,
      // The stage is drawn without looking at the present one, so going back or staying put is
      // also asked for.
      hacer: (t) =>
        cambiarEtapaLavado(t.db, unaOrden(t), { etapa: t.uno(ETAPAS), lavador: persona(t.uno) }, AUTOR),
    },
    { nombre: 'entregar un auto', peso: 2, hacer: (t) => retirarLavado(t.db, unaOrden(t), AUTOR) },
    {
      nombre: 'cancelar un lavado',
      peso: 1,
      hacer: (t) => cancelarLavado(t.db, unaOrden(t), AUTOR, SIN_APROBACION),
    },
    {
      nombre: 'vender un abono',
      peso: 1,
      hacer: ({ db, uno }) =>
        transaccion(db, () => {
          // A bundle is used through a plate, so the buyer must have an active vehicle.
          const clienteId = uno(
            ids(db, sql`clientes WHERE id IN (SELECT cliente_id FROM vehiculos WHERE activo = 1)`),
          );
          vender(db, { clienteId, items: [{ varianteId: servicio(db, 'Abono', 2), cantidad: uno([1, 2]) }] });
        }),
    },
    {
      nombre: 'devolver un abono',
      peso: 1,
      // `cantidad` comes after the spread to override it: one unit goes back at a time, even from
      // a line of two.
      hacer: ({ db, uno }) =>
        vender(db, { items: [{ ...renglonQueSigue(db, uno, ABONOS_VENDIDOS), cantidad: 1 }] }),
    },
  ],

  hay: {
    'precio por tamaño': sql`SELECT producto_id AS id, tamano, precio_centavos AS cuanto FROM precios_tamano`,
    lavados: sql`
      SELECT cliente_id AS id,
             SUM(lavados - (SELECT COUNT(*) FROM abono_usos WHERE abono_id = a.id AND activo = 1)) AS cuanto
      FROM abonos a WHERE activo = 1 GROUP BY cliente_id`,
  },

  invariantes: {
    'un abono no se usa más veces que sus lavados, y ninguna si no está vigente': sql`
      SELECT a.id FROM abonos a JOIN abono_usos u ON u.abono_id = a.id AND u.activo = 1
      GROUP BY a.id HAVING COUNT(*) > a.lavados * a.activo`,
    'los lavados usados son los de las órdenes cobradas': sql`
      SELECT o.id FROM ordenes_trabajo o
      WHERE (SELECT COUNT(*) FROM abono_usos WHERE orden_id = o.id AND activo = 1)
         <> (SELECT TOTAL(MAX(1, ROUND(cantidad))) FROM orden_items
             WHERE orden_id = o.id AND activo = 1 AND abono_id IS NOT NULL AND o.venta_id IS NOT NULL)`,
    'una orden gasta el lavado gratis mientras lo tiene': sql`
      SELECT o.id FROM ordenes_trabajo o
      WHERE o.lavado_gratis <> EXISTS (SELECT 1 FROM orden_items
                                       WHERE orden_id = o.id AND activo = 1 AND descripcion LIKE ${`%${GRATIS}`})`,
    // Without connection the money may go back for a bundle that was used: that is noted for the owner.
    'están vigentes los abonos que se pagaron y no se devolvieron': sql`
      SELECT a.venta_id, SUM(a.activo) AS vigentes FROM abonos a JOIN ventas v ON v.id = a.venta_id
      GROUP BY a.venta_id, a.producto_id
      HAVING vigentes <> (v.estado = 'cerrada') * COUNT(*) - (
          SELECT TOTAL(MAX(1, ROUND(-d.cantidad))) ${devolucionesDeA()})
        AND NOT EXISTS (SELECT 1 ${devolucionesDeA()} AND dv.id IN (
          SELECT venta_id FROM diferencias_sin_conexion WHERE detalle LIKE 'Abono:%ya se usó.'))`,
  },
};

/**
 * Must stay a hoisted function declaration: `LAVADERO` calls it while the module loads, before
 * this point is reached. The fragment needs an outer `abonos` row named `a`, and ends in a WHERE
 * so that callers can add an AND. For a closed sale with two bundles and one returned, the rule
 * expects 1 * 2 - 1 = 1 active.
 */
function devolucionesDeA() {
  return sql`FROM venta_items i JOIN venta_items d ON d.devuelve_item_id = i.id
    JOIN ventas dv ON dv.id = d.venta_id AND dv.estado = 'cerrada'
    WHERE i.venta_id = a.venta_id AND i.producto_id = a.producto_id`;
}
