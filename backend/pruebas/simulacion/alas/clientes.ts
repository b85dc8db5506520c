/*
 * Exercises the customers of a simulated shop: their records, running accounts, points and
 * discounts. Steps add and retire customers and move their balances, while sales charge to an
 * account or use a benefit. The rules check the accounts against the sales and collections behind
 * them. The date a debt goes back to is worked out a second time by `deudasMalFechadas`,
 * independently of the list the server gives.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { filas, sql } from '#servidor/db/sql.ts';
import { ajusteCliente, registrarPagoCliente } from '#servidor/lib/clientes/cuenta.ts';
import { listarClientes } from '#servidor/lib/clientes/ficha.ts';
import { ajustarPuntos } from '#servidor/lib/clientes/frecuentes.ts';
import { bajaCliente, guardarCliente } from '#servidor/lib/clientes/guardar.ts';
import { guardarAjuste } from '#servidor/lib/nucleo/ajustes.ts';
import { agruparPor, sumarPor } from '#shared/tablas.ts';
import { AUTOR, TODAS } from '../../catalogo.ts';
import type { Ala } from '../ala.ts';
import { conVuelta } from '../conVuelta.ts';
import { clientes, clientesActivos, importe, medio, persona } from '../elegir.ts';
import { usadoEn } from '../usado.ts';

export const CLIENTES: Ala = {
  // Points and the fixed discount are switched on at the start because the sales below ask for one
  // or the other.
  preparar(db) {
    guardarAjuste(db, 'clientes_frecuentes', { puntos: { activo: true }, descuentoFijo: { activo: true } });
  },

  pasos: [
    {
      nombre: 'anotar un cliente',
      peso: 1,
      hacer({ db, uno }) {
        // The limits, in centavos, lie far apart and may be missing, so a sale on account may run
        // into one or have none to meet.
        const datos = {
          nombre: persona(uno),
          topeCentavos: uno([null, 50_000, 500_000]),
          descuentoPorcentaje: uno([null, 12.5]),
        };
        guardarCliente(db, null, datos, AUTOR);
      },
    },
    {
      nombre: 'dar de baja un cliente',
      peso: 2,
      hacer: ({ db, uno }) => bajaCliente(db, uno(clientesActivos(db)), AUTOR),
    },
    conVuelta('cobrar una deuda', 1, ({ db, uno }) => {
      const id = uno(clientes(db));
      registrarPagoCliente(db, TODAS, id, { medio: medio(uno), importeCentavos: importe(uno) }, AUTOR);
    }),
    conVuelta('ajustar una cuenta', 1, ({ db, uno }) => {
      const id = uno(clientesActivos(db));
      // The sign is drawn apart, so an adjustment may add to the debt or take from it.
      // `deudasMalFechadas` treats the first as a charge and the second as a payment.
      ajusteCliente(db, id, { importeCentavos: uno([1, -1]) * importe(uno), detalle: 'Cuaderno' }, AUTOR);
    }),
    conVuelta('ajustar los puntos de un cliente', 1, ({ db, uno }) =>
      ajustarPuntos(db, uno(clientes(db)), { puntos: uno([500, -50]), detalle: 'Tarjeta' }, AUTOR),
    ),
  ],

  enLaVenta: {
    campos({ db, uno }) {
      const beneficio = uno([null, null, null, null, { tipo: 'puntos', canjes: 1 }, { tipo: 'fijo' }]);
      // A benefit needs a customer, so when one is drawn the first customer takes the place of
      // null: with three customers, that one holds two places of four. Without a benefit null
      // keeps that place, and a sale may go without a customer. With no customers at all the
      // result is null either way.
      return { beneficio, clienteId: uno([(beneficio && clientes(db)[0]) ?? null, ...clientes(db)]) };
    },
    pagos: [
      {
        peso: 1,
        // The account charged is drawn apart from the sale's own customer, so the two may differ.
        elegir: ({ db, uno }) => ({
          medio: 'cuenta',
          refId: uno(clientes(db)),
          superarTope: uno([true, false]),
        }),
      },
    ],
  },

  hay: {
    cuenta: sql`
      SELECT cliente_id AS id, SUM(importe_centavos) AS cuanto FROM cuenta_movimientos
      WHERE activo = 1 GROUP BY cliente_id`,
    puntos: sql`
      SELECT cliente_id AS id, SUM(puntos) AS cuanto FROM puntos_movimientos
      WHERE activo = 1 GROUP BY cliente_id`,
  },

  invariantes: {
    // No list would show it.
    'ningún cliente dado de baja debe': sql`
      SELECT c.id, SUM(m.importe_centavos) AS debe
      FROM clientes c JOIN cuenta_movimientos m ON m.cliente_id = c.id AND m.activo = 1
      WHERE c.activo = 0 GROUP BY c.id HAVING debe > 0`,
    'una cuenta dice lo que le cargaron las ventas y lo que se cobró por ella': sql`
      SELECT c.id, c.nombre FROM clientes c
      WHERE (SELECT COALESCE(SUM(importe_centavos), 0) FROM cuenta_movimientos
             WHERE cliente_id = c.id AND activo = 1 AND tipo = 'compra') <> ${usadoEn('cuenta', sql`c.id`)}
         OR (SELECT COALESCE(SUM(-importe_centavos), 0) FROM cuenta_movimientos
             WHERE cliente_id = c.id AND activo = 1 AND cobro_id IS NOT NULL)
            <> (SELECT COALESCE(SUM(importe_centavos), 0) FROM cobros
                WHERE ref_id = c.id AND tipo = 'fiado' AND activo = 1)
             - (SELECT TOTAL(importe_centavos) FROM cheques
                WHERE cliente_id = c.id AND estado = 'rechazado' AND activo = 1)`,
    'una deuda es tan vieja como lo más viejo que no se pagó': deudasMalFechadas,
    'los puntos de una venta valen mientras vale la venta': sql`
      SELECT m.id, v.estado FROM puntos_movimientos m JOIN ventas v ON v.id = m.venta_id
      WHERE m.activo <> (v.estado = 'cerrada')`,
    'dos clientes activos no comparten su número': sql`
      SELECT codigo FROM clientes WHERE activo = 1 GROUP BY UPPER(codigo) HAVING COUNT(*) > 1`,
  },
};

/**
 * A positive `importe` adds to the debt and a negative one lowers it. A positive one with a
 * `cobro` is a payment that was taken back, not a new charge.
 */
interface Movimiento {
  cliente: number;
  fecha: string;
  importe: number;
  venta: number | null;
  cobro: number | null;
  volvioDe: number | null;
}

/** Goes through each account from its beginning, as somebody would with a notebook. */
function deudasMalFechadas(db: Base): unknown[] {
  // The order matters: payments are set against charges from the first on, so these must come
  // oldest first, with the id settling equal dates.
  const movimientos = filas<Movimiento>(
    db,
    sql`SELECT cliente_id AS cliente, fecha, importe_centavos AS importe, venta_id AS venta, cobro_id AS cobro,
               de_venta_id AS volvioDe
        FROM cuenta_movimientos WHERE activo = 1 ORDER BY fecha, id`,
  );
  const dicen = new Map(listarClientes(db, { conDeuda: true }).map((c) => [c.id, c.debeDesde]));
  return [...agruparPor(movimientos, (m) => m.cliente)].flatMap(([cliente, suyos]) => {
    // Copied, because `descontar` lowers the amounts in place and the rows in `suyos` should keep
    // theirs.
    const cargos = suyos.filter((m) => m.importe > 0 && m.cobro === null).map((m) => ({ ...m }));
    const pagosDevueltos = suyos.filter((m) => m.importe > 0 && m.cobro !== null);
    // Uses up an amount on the given charges in turn and returns what is left: 1 200 against 1 000
    // and 500 leaves 0 and 300 on them and returns 0.
    const descontar = (importe: number, de: typeof cargos) =>
      de.reduce((queda, cargo) => {
        const parte = Math.min(queda, cargo.importe);
        cargo.importe -= parte;
        return queda - parte;
      }, importe);
    // Credit that came back from a sale first cancels the charges of that sale. Other payments get
    // an empty list, so their whole amount passes on.
    const pagado = suyos
      .filter((m) => m.importe < 0)
      .map((m) =>
        descontar(-m.importe, m.volvioDe === null ? [] : cargos.filter((c) => c.venta === m.volvioDe)),
      );
    // What remains, less the payments taken back, goes to the oldest charges. With 1 200 paid, 300
    // taken back and charges of 1 000 and 500, 900 is applied and the first charge still owes 100,
    // so the debt dates from it.
    descontar(sumarPor(pagado, (importe) => importe) - sumarPor(pagosDevueltos, (m) => m.importe), cargos);
    const desde = cargos.find((c) => c.importe > 0)?.fecha;
    // When nothing is owed `desde` is undefined, which agrees with a customer missing from the
    // list of debtors.
    return desde === dicen.get(cliente) ? [] : [{ cliente, desde, dice: dicen.get(cliente) }];
  });
}
