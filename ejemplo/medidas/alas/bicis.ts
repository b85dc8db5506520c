/*
 * Measures a bicycle shop with a year of sales behind it, half of them paid in instalments. The
 * shop starts as a small example, which brings the owner, the customers and the bikes, and
 * venderUnAnio then adds the sales through the service's own operations. The timed list compares
 * plans, notices and sold bikes with bare SQL over the same tables. The jobs ask for much the same
 * through the owner's requests.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { columna, sql, transaccion } from '#servidor/db/sql.ts';
import { funcionesActivas } from '#servidor/lib/nucleo/funciones.ts';
import { listarBicis, resumenBicis } from '#servidor/lib/oficios/bicis/vendidas.ts';
import { avisosCuotas, resumenCuotasPropias } from '#servidor/lib/oficios/cuotasPropias/avisos.ts';
import { cobrarCuotasPropias } from '#servidor/lib/oficios/cuotasPropias/cobros.ts';
import { listarPlanesPropios } from '#servidor/lib/oficios/cuotasPropias/planes.ts';
import { registrarVenta } from '#servidor/lib/ventas/registrar.ts';
import { dentroDe, haceDias } from '#shared/formato.ts';
import { llenarEjemplo } from '../../index.ts';
import type { Ala, Dueno, Medida, Tarea } from '../ala.ts';
import { duenoDe, filasDe, salteado } from '../comun.ts';

/**
 * Part of the shop's name, so another number gives another shop instead of the one already kept.
 */
const VENDIDAS = 10_000;
/**
 * In cents. It divides evenly by the 12 instalments, 5000000 each; a price that doesn't would put
 * fractions of a cent into the collections.
 */
const PRECIO = 60_000_000;

export const BICIS: Ala = {
  local: () => ({
    nombre: `bicicleteria-${VENDIDAS}`,
    descripcion: `Una bicicletería con ${VENDIDAS} bicis vendidas y ${VENDIDAS / 2} planes de cuotas`,
    dias: 365,
    llenar(db) {
      // Has to come first: venderUnAnio takes its owner, customers and bikes from the database and
      // creates none.
      llenarEjemplo(db, { rubro: 'bicicleteria', ventas: 200 });
      // One transaction for all the sales and collections, instead of a commit for each.
      transaccion(db, () => venderUnAnio(db));
    },
  }),
  tiempos,
  tareas,
};

/** Every other one in twelve instalments, of which a fifth are behind. */
function venderUnAnio(db: Base): void {
  const { id: duenoId, permisos } = duenoDe(db);
  const funciones = funcionesActivas(db);
  const clientes = columna<number>(db, sql`SELECT id FROM clientes WHERE activo = 1`);
  const bicis = columna<number>(
    db,
    sql`SELECT v.id FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE p.bici = 'cuadro' AND p.activo = 1`,
  );
  for (let i = 0; i < VENDIDAS; i++) {
    // Days ago, from the oldest sale to the newest: 360 for i = 0, 180 for i = 5000 and 0 for the
    // last, so ids and dates grow together.
    const hace = Math.floor(360 * (1 - i / VENDIDAS));
    const [varianteId, clienteId] = [salteado(bicis, i), salteado(clientes, i)];
    // The first instalment is due 30 days after the sale, not after today: a sale of 360 days ago
    // gives dentroDe(-330).
    const plan = { cuotas: 12, primerVencimiento: dentroDe(30 - hace) };
    const entrada = {
      clienteId,
      items: [{ varianteId, cantidad: 1, precioUnitarioCentavos: PRECIO }],
      bicis: [{ varianteId, cuadro: `QB ${i}` }],
      pagos: [{ medio: i % 2 ? 'plan' : 'efectivo', importeCentavos: PRECIO, refId: clienteId, plan }],
    };
    const venta = registrarVenta(db, entrada, duenoId, permisos, funciones, { fecha: haceDias(hace) });
    // One instalment for each full 30 days since the sale, less two when i is a multiple of 5.
    // Sale 1, 359 days old, pays 11, or 55000000; sale 5, just as old, pays 9 and stays two
    // behind.
    const importeCentavos = (PRECIO / 12) * (Math.floor(hace / 30) - (i % 5 === 0 ? 2 : 0));
    for (const id of columna<number>(db, sql`SELECT id FROM cuotas_planes WHERE venta_id = ${venta.id}`)) {
      // A sale of less than 30 days gives 0, and a late payer of 45 days gives 1 - 2 = -1
      // instalments: neither has anything to collect.
      if (importeCentavos > 0)
        cobrarCuotasPropias(db, id, { importeCentavos, medio: 'efectivo' }, duenoId, funciones);
    }
  }
}

/**
 * Asks the service once, before the timing, which plans and notices it lists, so that the floors
 * can read those same rows by id.
 */
async function tiempos(db: Base): Promise<Medida[]> {
  const planes = await listarPlanesPropios(db, { estado: 'vigente' });
  const [ids, ventas] = [planes.map((p) => p.id), planes.map((p) => p.ventaId)];
  const [plan, cuotas] = [filasDe(db, 'cuotas_planes'), filasDe(db, 'cuotas_plan_cuotas', 'plan_id')];
  const [renglones, cuota] = [filasDe(db, 'venta_items', 'venta_id'), filasDe(db, 'cuotas_plan_cuotas')];
  // What a list of plans needs at the least: the plans, their instalments and the items of their
  // sales. The search for a plan is compared with this too.
  const paginaDePlanes = () => [plan(ids), cuotas(ids), renglones(ventas)];
  const avisadas = (await avisosCuotas(db)).map((a) => a.cuotaId);
  // What is owed, added up by plan: the floor of the summary and part of that of the notices.
  const debido = db.prepare(
    'SELECT SUM(importe_centavos - pagado_centavos) FROM cuotas_plan_cuotas GROUP BY plan_id',
  );
  const ultimas = db.prepare('SELECT * FROM bicis_vendidas ORDER BY fecha DESC LIMIT 300');
  // The floor of the search by frame number: all the bikes with their customers, unfiltered.
  const todas = db.prepare(
    'SELECT b.cuadro, b.articulo, c.nombre, c.telefono FROM bicis_vendidas b LEFT JOIN clientes c ON c.id = b.cliente_id',
  );
  const contadas = db.prepare('SELECT COUNT(cuadro), COUNT(service_avisado), MAX(fecha) FROM bicis_vendidas');
  const medida = (que: string, hacer: () => unknown, piso: () => unknown) => ({
    que,
    veces: 15,
    hacer,
    piso,
  });
  return [
    medida('Los planes de cuotas', () => listarPlanesPropios(db, { estado: 'vigente' }), paginaDePlanes),
    medida('Buscar un plan', () => listarPlanesPropios(db, { q: 'a' }), paginaDePlanes),
    medida(
      'Las cuotas para avisar',
      () => avisosCuotas(db),
      () => [debido.all(), cuota(avisadas)],
    ),
    medida(
      'El resumen de las cuotas',
      () => resumenCuotasPropias(db),
      () => debido.all(),
    ),
    medida(
      'Las bicis vendidas',
      () => listarBicis(db),
      () => ultimas.all(),
    ),
    medida(
      'Los services para avisar',
      () => listarBicis(db, { filtro: 'avisar' }),
      () => ultimas.all(),
    ),
    medida(
      'Buscar un número de cuadro',
      () => listarBicis(db, { q: 'qb9999' }),
      () => todas.all(),
    ),
    medida(
      'El resumen de las bicis',
      () => resumenBicis(db),
      () => contadas.all(),
    ),
  ];
}

/**
 * The database goes unused, as everything is asked through the owner. 'qb9999' looks for the last
 * sale, whose frame was stored as 'QB 9999': the search is written in small letters and without
 * the space.
 */
function tareas(_: Base, dueno: Dueno): Tarea[] {
  return [
    { que: 'Los planes de cuotas', hacer: () => dueno.get('/bicis/cuotas?estado=vigente') },
    { que: 'Buscar un plan', hacer: () => dueno.get('/bicis/cuotas?q=a') },
    { que: 'Las cuotas para avisar', hacer: () => dueno.get('/bicis/cuotas/avisos') },
    { que: 'El resumen de las cuotas', hacer: () => dueno.get('/bicis/cuotas/resumen', 'atrasadas') },
    { que: 'Buscar un número de cuadro', hacer: () => dueno.get('/bicis/vendidas?q=qb9999') },
  ];
}
