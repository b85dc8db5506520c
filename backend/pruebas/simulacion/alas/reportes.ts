/*
 * Checks that a month's sales add up to the same total wherever they are reported. The main sales
 * report is the yardstick: desacuerdos sets against it the sums by day, hour and person, the
 * indicators, the history, the sellers and the accountant's sheets, and returns one message per
 * mismatch. One step does this for the current month in the middle of a run, and the final check
 * repeats it for each month that has a sale. The other steps set commissions and goals, and change
 * stock only to undo it.
 */
import assert from 'node:assert/strict';
import type { Base } from '#servidor/db/conexion.ts';
import { columna, dato, type Sql, sql } from '#servidor/db/sql.ts';
import { deshacer } from '#servidor/lib/nucleo/auditoria.ts';
import { archivoContador, guardarAjusteContador } from '#servidor/lib/reportes/contador/index.ts';
import { indicadores } from '#servidor/lib/reportes/indicadores/index.ts';
import { periodoMes } from '#servidor/lib/reportes/periodo.ts';
import { reporte } from '#servidor/lib/reportes/reporteVentas.ts';
import { guardarMeta, vendedoresDelPeriodo } from '#servidor/lib/reportes/vendedores.ts';
import { buscarVentas } from '#servidor/lib/ventas/historialVentas.ts';
import { aCentavos, diaArgentino } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { AUTOR, TODAS } from '../../catalogo.ts';
import type { Ala, Tienda } from '../ala.ts';
import { ids, importe, ultimoId } from '../elegir.ts';
import { CATALOGO } from './catalogo.ts';

const personas = (db: Base) => ids(db, sql`usuarios`);

/**
 * Picked from the catalogue wing by the text of their names, so a step renamed there drops out of
 * this list without an error.
 */
const CAMBIAN_EL_STOCK = CATALOGO.pasos.filter(({ nombre }) =>
  /ajustar un stock|un lote|a retazo|aplicar un recuento/.test(nombre),
);

export const REPORTES: Ala = {
  preparar: (db) => guardarAjusteContador(db, { sinFactura: true }),

  pasos: [
    {
      nombre: 'poner una comisión y un objetivo',
      peso: 1,
      hacer: ({ db, uno }) =>
        guardarMeta(db, uno(personas(db)), {
          comisionPorcentaje: uno([0, 2.5, 101]),
          objetivoCentavos: importe(uno),
        }),
    },
    { nombre: 'cambiar un stock y deshacerlo enseguida', peso: 2, hacer: cambiarYDeshacer },
    {
      nombre: 'mirar los reportes del mes',
      peso: 1,
      hacer: async ({ db }) => assert.deepEqual(await desacuerdos(db, mesDe(new Date().toISOString())), []),
    },
  ],

  enLaVenta: { campos: ({ db, uno }) => ({ vendedorId: uno(personas(db)) }) },

  hay: {
    'mercadería perdida': sql`
      SELECT m.variante_id AS id, ROUND(SUM(m.cantidad), 3) AS cuanto
      FROM perdidas p JOIN movimientos_stock m ON m.id = p.movimiento_id
      WHERE p.activo = 1 GROUP BY m.variante_id`,
  },

  alFinal: {
    async 'lo vendido en un mes es lo mismo en todos los reportes'(db) {
      const hallados: string[] = [];
      const fechas = columna<string>(db, sql`SELECT fecha FROM ventas`);
      // The Set leaves each month once, however many sales it has.
      for (const mes of new Set(fechas.map(mesDe))) hallados.push(...(await desacuerdos(db, mes)));
      return hallados;
    },
  },
};

/**
 * The month follows the Argentine day, not the UTC one: 01:00 UTC on 1 March is still 28 February
 * there, or 29 in a leap year.
 */
const mesDe = (instante: string) => diaArgentino(new Date(instante)).slice(0, 7);

function cambiarYDeshacer(tienda: Tienda): void {
  const { db, uno, idaYVuelta } = tienda;
  const ultimoCambio = () => ultimoId(db, sql`auditoria`);
  // Kept from before the step, because a step that logs nothing would otherwise have an older,
  // unrelated change undone in its place.
  const antes = ultimoCambio();
  idaYVuelta(
    () => uno(CAMBIAN_EL_STOCK).hacer(tienda),
    // An adjustment to the stock that there was changes nothing.
    () => ultimoCambio() > antes && deshacer(db, ultimoCambio(), AUTOR),
  );
}

/** Whatever should add up to the month's report, and doesn't. */
async function desacuerdos(db: Base, mes: string): Promise<string[]> {
  const { desde, hasta, primero, ultimo } = periodoMes(mes);
  const { totalCentavos, porDia, porHora, porVendedor } = await reporte(db, desde, hasta, true, true, true);
  const { generales } = await indicadores(db, desde, hasta, TODAS);
  // These sheets are taken by position, the first and the fourth, so reordering the accountant's
  // file breaks the comparison.
  const [resumen, , , conYSinFactura] = (await archivoContador(db, mes)).hojas;
  const suma = (partes: readonly { totalCentavos: number }[]) => sumarPor(partes, (p) => p.totalCentavos);
  const deLasVentas = (cuanto: Sql) =>
    dato<number>(
      db,
      sql`SELECT TOTAL(${cuanto}) FROM ventas WHERE estado = 'cerrada' AND fecha >= ${desde} AND fecha < ${hasta}`,
    ) ?? 0;
  // The sellers' figures are net of surcharges and leave out sales with neither seller nor user,
  // so both are added back from the closed sales. A daily sheet without rows counts as 0, while a
  // summary without its total row gives NaN instead of passing for an empty month.
  const totales = {
    'sus días': suma(porDia),
    'sus horas': suma(porHora),
    'sus personas': suma(porVendedor),
    'los días de la semana': suma(generales.porDiaSemana),
    'el historial': (await buscarVentas(db, { desde: primero, hasta: ultimo })).totalCentavos,
    'los vendedores':
      sumarPor(await vendedoresDelPeriodo(db, desde, hasta), (v) => v.netoCentavos) +
      deLasVentas(sql`recargo_centavos + IIF(COALESCE(vendedor_id, usuario_id) IS NULL, total_centavos, 0)`),
    'el resumen del contador': aCentavos(
      Number(resumen?.filas.find(([que]) => que === 'Vendido en total')?.[1]),
    ),
    'los días del contador': aCentavos(Number(conYSinFactura?.filas.at(-1)?.[1] ?? 0)),
  };
  return Object.entries(totales)
    .filter(([, total]) => total !== totalCentavos)
    .map(([donde, total]) => `${mes}: el reporte da ${totalCentavos} y ${donde}, ${total}`);
}
