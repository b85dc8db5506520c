/*
 * Adds to a bicycle shop what its sales need beyond the plain ticket. Before the first day the
 * bikes get the mode that says how they are sold; afterwards conSusBicis completes each sale that
 * contains one, with frame numbers and perhaps a trade-in or an instalment plan. The daily events
 * live off what those sales left in the database: plans to collect, services to remind of and used
 * bikes to sell again.
 */
import { columna, conjunto, filas, sql } from '#servidor/db/sql.ts';
import { completar, modificarProducto } from '#servidor/lib/catalogo/productos/guardar.ts';
import { type Campos, idDe, listaDe, numeroDe } from '#servidor/lib/nucleo/entrada.ts';
import { guardarConfigBicis } from '#servidor/lib/oficios/bicis/config.ts';
import { guardarModoBici } from '#servidor/lib/oficios/bicis/modo.ts';
import { marcarService } from '#servidor/lib/oficios/bicis/vendidas.ts';
import { marcarAvisosCuotas } from '#servidor/lib/oficios/cuotasPropias/avisos.ts';
import { cobrarCuotasPropias } from '#servidor/lib/oficios/cuotasPropias/cobros.ts';
import { obtenerPlanPropio } from '#servidor/lib/oficios/cuotasPropias/planes.ts';
import { sumarPeriodos } from '#shared/financiacion.ts';
import { dentroDe, haceDias } from '#shared/formato.ts';
import type { Ala } from '../ala.ts';
import type { Azar } from '../azar.ts';
import type { Tienda } from '../tienda.ts';
import { registrar } from '../venta.ts';

const INTERES_MENSUAL = 4;

export const BICIS: Ala = {
  preparar({ db, funciones, dueno }) {
    if (!funciones.has('bicis')) return;
    guardarConfigBicis(db, { cuotas: { interesMensual: INTERES_MENSUAL } }, dueno.id);
    const bicis = filas<{ id: number; nombre: string }>(
      db,
      sql`SELECT id, nombre FROM productos WHERE categoria_id IN (SELECT id FROM categorias WHERE nombre = 'Bicicletas')`,
    );
    for (const { id, nombre } of bicis)
      guardarModoBici(db, id, /infantil/.test(nombre) ? 'si' : 'cuadro', dueno.id);
  },
  sucesos: [
    { hacer: seguirLasCuotas, porDia: 1, si: 'cuotas_propias' },
    { hacer: seguirLosServices, porDia: 1, si: 'bicis' },
    { hacer: venderUnaUsada, porDia: 0.15, si: 'bici_usada' },
  ],
  enLaVenta: conSusBicis,
};

const numeroDeCuadro = (azar: Azar) =>
  `${azar.elegir(['QB', 'CS', 'PV'])}${azar.entre(2_400_000, 2_699_999)}`;

/** A bike is sold to somebody, with its frame number, and often for an old one or in instalments. */
function conSusBicis(t: Tienda, entrada: Campos): Campos {
  // A sale that already names its bikes is left alone, which keeps the real frame number that
  // venderUnaUsada passes.
  if (!t.funciones.has('bicis') || entrada.bicis) return {};
  const { db, azar } = t;
  // Lines that give something back are not bikes going out, so they get no frame number.
  const salen = listaDe(entrada.items).filter((i) => !i.devuelveItemId);
  // One bike in twenty goes without its frame number.
  const bicis = columna<number>(
    db,
    sql`SELECT v.id FROM variantes v JOIN productos p ON p.id = v.producto_id
        WHERE p.bici IS NOT NULL AND v.id IN ${conjunto(salen.map((i) => idDe(i.varianteId)))}`,
  ).map((varianteId) => ({ varianteId, cuadro: azar.pasa(0.95) ? numeroDeCuadro(azar) : null }));
  const [pago, ...otros] = listaDe(entrada.pagos);
  // Only a single plain payment can be split up. With a reference, a code or a second payment, the
  // amounts stay as they are and just the bikes are added.
  if (bicis.length === 0 || !pago || pago.refId || pago.codigo || otros.length > 0) return { bicis };

  const clienteId = entrada.clienteId ?? azar.elegir(t.clientes).id;
  const total = numeroDe(pago.importeCentavos);
  // Rounds down to whole tens of thousands of pesos. Of a total of 45,678,900 centavos, a fifth
  // gives 9,000,000 and seven tenths give 31,000,000.
  const parte = (cuanto: number) => Math.floor((total * cuanto) / 1_000_000) * 1_000_000;
  const usado = { descripcion: azar.elegir(USADAS), cuadro: numeroDeCuadro(azar) };
  const frecuencia = azar.elegir(['mensual', 'mensual', 'mensual', 'quincenal'] as const);
  const plan = {
    cuotas: azar.elegir([2, 3, 6, 6, 12]),
    frecuencia,
    primerVencimiento: sumarPeriodos(dentroDe(0), frecuencia, 1),
    interesMensual: INTERES_MENSUAL,
  };
  // An amount of 0 means that this form of payment isn't used, and the filter drops it; that also
  // happens when a small sale rounds down to nothing.
  const especiales = [
    { medio: 'usado', usado, importeCentavos: azar.pasa(0.15) ? Math.min(parte(0.2), 18_000_000) : 0 },
    { medio: 'plan', plan, refId: clienteId, importeCentavos: azar.pasa(0.4) ? parte(0.7) : 0 },
  ].filter((p) => p.importeCentavos > 0);
  // What is left keeps the original medio, so the payments still add up to the total: 45,678,900
  // less 9,000,000 and 31,000,000 is 5,678,900. The two special ones take at most nine tenths, so
  // something remains to be paid.
  const resto = especiales.reduce((falta, p) => falta - p.importeCentavos, total);
  return { bicis, clienteId, pagos: [...especiales, { medio: pago.medio, importeCentavos: resto }] };
}

const USADAS = [
  'playera rodado 26 roja',
  'MTB rodado 26 azul',
  'de paseo con canasto',
  'MTB rodado 29 negra',
];

/** Most pay about the day; every sixth plan lets weeks go by. */
function seguirLasCuotas({ db, azar, funciones, dueno }: Tienda): void {
  // One row for each plan, with its oldest unpaid instalment: SQLite takes ultimo_aviso from the
  // same row that gave the MIN. Instalments count from two days before they are due.
  const porVencer = filas<{ planId: number; cuotaId: number; avisada: string | null }>(
    db,
    sql`SELECT p.id AS planId, MIN(k.id) AS cuotaId, k.ultimo_aviso AS avisada
        FROM cuotas_planes p JOIN cuotas_plan_cuotas k ON k.plan_id = p.id
        WHERE p.estado = 'vigente' AND k.pagado_centavos < k.importe_centavos AND k.vencimiento <= ${dentroDe(2)}
        GROUP BY p.id`,
  );
  for (const { planId, cuotaId, avisada } of porVencer) {
    // A plan whose id is a multiple of six pays on about 3 days in 100, the others on about one in
    // three.
    if (!azar.pasa(planId % 6 === 0 ? 0.03 : 0.35)) {
      // Whoever doesn't pay may get a reminder, but not within a week of the last one. An
      // instalment without any notice compares as an empty string and so qualifies.
      if ((avisada ?? '') < haceDias(7) && azar.pasa(0.5)) marcarAvisosCuotas(db, [cuotaId]);
      continue;
    }
    const { cuadro, diasAtraso, moraCentavos } = obtenerPlanPropio(db, planId);
    const debe = cuadro.find((c) => c.id === cuotaId)?.saldoCentavos ?? 0;
    // One in ten pays half, rounded up to the centavo. Late interest is asked for only after more
    // than five days, in whole hundreds of pesos: 123,456 centavos become 120,000.
    const cobro = {
      importeCentavos: azar.pasa(0.1) ? Math.ceil(debe / 2) : debe,
      moraCentavos: diasAtraso > 5 ? Math.floor(moraCentavos / 10_000) * 10_000 : 0,
      medio: azar.elegir(['efectivo', 'transferencia']),
    };
    cobrarCuotasPropias(db, planId, cobro, dueno.id, funciones);
  }
}

function seguirLosServices({ db, azar }: Tienda): void {
  // Only bikes sold to a known customer between 30 and 90 days ago whose service is still to be
  // done.
  const pendientes = filas<{ id: number; avisado: string | null }>(
    db,
    sql`SELECT id, service_avisado AS avisado FROM bicis_vendidas
        WHERE activo = 1 AND cliente_id IS NOT NULL AND service_hecho IS NULL
          AND fecha BETWEEN ${haceDias(90)} AND ${haceDias(30)}`,
  );
  // It takes two draws on different runs: the first marks the notice, a later one the service as
  // done.
  for (const { id, avisado } of pendientes)
    if (azar.pasa(0.15)) marcarService(db, id, avisado ? 'hecho' : 'avisado');
}

/** Put in order and priced, some weeks after it came in. */
function venderUnaUsada(t: Tienda): void {
  const { db, azar, dueno, funciones } = t;
  // The oldest used bike that has been in the shop for over two weeks and is still in stock, one
  // for each call.
  const [usada] = filas<{ productoId: number; varianteId: number; cuadro: string; valor: number }>(
    db,
    sql`SELECT u.producto_id AS productoId, u.variante_id AS varianteId, u.cuadro, u.valor_centavos AS valor
        FROM bicis_usadas u JOIN variantes v ON v.id = u.variante_id
        WHERE u.activo = 1 AND v.stock > 0 AND u.fecha < ${haceDias(14)} ORDER BY u.id LIMIT 1`,
  );
  if (!usada) return;
  const { productoId, varianteId, cuadro, valor } = usada;
  modificarProducto(db, productoId, { precioCentavos: valor * 1.5 }, dueno.id, funciones);
  completar(db, productoId);
  registrar(t, dueno, {
    items: [{ varianteId, cantidad: 1 }],
    bicis: [{ varianteId, cuadro }],
    clienteId: azar.elegir(t.clientes).id,
  });
}
