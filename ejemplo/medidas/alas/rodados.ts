/*
 * Builds a large vehicle dealership and measures its lists, its instalment payments and its pages.
 * The data is made through the same library functions that the timings measure or rely on, with
 * the clock moved to each sale's day, so that dates, plans and payments fit together. The list
 * timings compare against reading the same rows by id, and the payment timing against a handful of
 * bare reads and writes. The tasks go through the owner's routes.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { columna, filas, sql, transaccion } from '#servidor/db/sql.ts';
import { guardarCliente } from '#servidor/lib/clientes/guardar.ts';
import { funcionesActivas } from '#servidor/lib/nucleo/funciones.ts';
import { cobrarCuotas } from '#servidor/lib/rodados/financiacion/cobrar.ts';
import { listarPlanes } from '#servidor/lib/rodados/financiacion/ficha.ts';
import { crearPlan } from '#servidor/lib/rodados/financiacion/planes.ts';
import { guardarInteresado } from '#servidor/lib/rodados/interesados.ts';
import { entregarUnidad, firmarBoleto } from '#servidor/lib/rodados/operaciones/avance.ts';
import { listarOperaciones } from '#servidor/lib/rodados/operaciones/lista.ts';
import { registrarPagoOperacion } from '#servidor/lib/rodados/operaciones/pagos.ts';
import { crearOperacion } from '#servidor/lib/rodados/operaciones/reservar.ts';
import { guardarTramite, iniciarTramite } from '#servidor/lib/rodados/tramites.ts';
import { cambiarEstadoUnidad } from '#servidor/lib/rodados/unidades/estado.ts';
import { agregarGasto } from '#servidor/lib/rodados/unidades/gastos.ts';
import { guardarUnidad } from '#servidor/lib/rodados/unidades/guardar.ts';
import { listarUnidades } from '#servidor/lib/rodados/unidades/lista.ts';
import { dentroDe } from '#shared/formato.ts';
import { MODELOS, vehiculo } from '../../alas/rodados/modelos.ts';
import { type Azar, crearAzar } from '../../azar.ts';
import { persona } from '../../gente.ts';
import { llenarEjemplo } from '../../index.ts';
import { conReloj } from '../../reloj.ts';
import type { Ala, Dueno, Medida, Tarea } from '../ala.ts';
import { duenoDe, filasDe, salteado } from '../comun.ts';

/**
 * These split the units by index: 0 to 3999 are sold, 4000 to 4699 are withdrawn and the last 300
 * stay in stock. Plans and pending paperwork fall on the last sales, so neither number may exceed
 * OPERACIONES, and the sales plus the stock must fit in UNIDADES.
 */
const [UNIDADES, EN_STOCK, OPERACIONES, PLANES, INTERESADOS, TRAMITES] = [5000, 300, 4000, 1000, 2000, 500];

export const RODADOS: Ala = {
  local: () => ({
    nombre: `rodados-${UNIDADES}`,
    descripcion: `Una agencia con ${UNIDADES} unidades, ${OPERACIONES} operaciones y ${PLANES} planes en curso`,
    dias: 365,
    llenar,
  }),
  tiempos,
  tareas,
};

function tiempos(db: Base): Medida[] {
  const ids = (todas: readonly { id: number }[]) => todas.map((f) => f.id);
  // Each list runs once beforehand just to learn its ids, so the floors read the same rows without
  // having to search for them.
  const [unidades, operaciones, planes] = [
    listarUnidades(db, {}, true),
    listarOperaciones(db, { estado: 'todas' }, true),
    listarPlanes(db, {}),
  ];
  const [unidad, operacion, cliente] = [
    filasDe(db, 'unidades'),
    filasDe(db, 'operaciones'),
    filasDe(db, 'clientes'),
  ];
  const [gastos, pagos] = [
    filasDe(db, 'unidad_gastos', 'unidad_id'),
    filasDe(db, 'operacion_pagos', 'operacion_id'),
  ];
  const plan = filasDe(db, 'planes_financiacion');
  // The ids travel as one JSON array in a single parameter, so the same prepared statement serves
  // any number of plans.
  const saldos = db.prepare(
    `SELECT plan_id, SUM(importe_centavos - pagado_centavos - quita_centavos) FROM plan_cuotas
     WHERE plan_id IN (SELECT value FROM json_each(?)) GROUP BY plan_id`,
  );
  // Operations without a plan add nothing to the list, instead of leaving an undefined in it.
  const susPlanes = operaciones.flatMap((o) => o.plan?.id ?? []);
  const vendidas = operaciones.map((o) => o.unidadId);
  return [
    {
      que: 'La lista de unidades',
      veces: 50,
      hacer: () => listarUnidades(db, {}, true),
      piso: () => [unidad(ids(unidades)), gastos(ids(unidades))],
    },
    {
      que: 'La lista de operaciones',
      veces: 50,
      hacer: () => listarOperaciones(db, { estado: 'todas' }, true),
      piso: () => [
        operacion(ids(operaciones)),
        unidad(vendidas),
        cliente(operaciones.map((o) => o.clienteId)),
        pagos(ids(operaciones)),
        saldos.all(JSON.stringify(susPlanes)),
      ],
    },
    {
      que: 'La lista de planes',
      veces: 50,
      hacer: () => listarPlanes(db, {}),
      piso: () => [
        plan(ids(planes)),
        cliente(planes.map((p) => p.clienteId)),
        saldos.all(JSON.stringify(ids(planes))),
      ],
    },
    cobrarUnaCuota(db),
  ];
}

/**
 * Charges a different plan from run to run, taking turns through those in force and in pesos. The
 * currency filter keeps the fixed amount meaningful: 5,000,000 centavos are 50,000 pesos.
 */
function cobrarUnaCuota(db: Base): Medida {
  const { id: autorId } = duenoDe(db);
  const funciones = funcionesActivas(db);
  const planes = columna<number>(
    db,
    sql`SELECT id FROM planes_financiacion WHERE estado = 'vigente' AND moneda = 'ARS'`,
  );
  const lecturas = [
    filasDe(db, 'planes_financiacion'),
    filasDe(db, 'plan_cuotas', 'plan_id'),
    filasDe(db, 'plan_pagos', 'plan_id'),
  ];
  // Each statement has exactly one placeholder, and it takes the plan's id, which lets a single
  // loop run them all. The amounts are one centavo, so repeated runs barely move the balances.
  const escrituras = [
    'UPDATE plan_cuotas SET pagado_centavos = pagado_centavos + 1 WHERE id = (SELECT MAX(id) FROM plan_cuotas WHERE plan_id = ?)',
    `INSERT INTO cobros (fecha, caja_id, tipo, ref_id, concepto, medio, importe_centavos)
     VALUES ('', (SELECT MAX(id) FROM cajas), 'cuota', ?, 'Cuota', 'efectivo', 1)`,
    `INSERT INTO plan_pagos (plan_id, numero, fecha, tipo, medio, moneda, importe_centavos, equivalente_centavos, aplicado)
     VALUES (?, 0, '', 'cuota', 'efectivo', 'ARS', 1, 1, '{}')`,
    `INSERT INTO auditoria (fecha, accion, entidad, entidad_id, descripcion) VALUES ('', 'crear', 'plan_pago', ?, 'Cobró')`,
  ].map((sentencia) => db.prepare(sentencia));
  return {
    que: 'Cobrar una cuota de un plan',
    veces: 200,
    hacer: (vez) =>
      cobrarCuotas(
        db,
        salteado(planes, vez),
        { importeCentavos: 5_000_000, moraCentavos: 0 },
        autorId,
        funciones,
      ),
    piso: db.transaction((vez: number) => {
      // Inside a transaction, so the writes share one commit instead of paying for one each.
      const id = salteado(planes, vez);
      for (const leer of lecturas) leer([id]);
      for (const escritura of escrituras) escritura.run(id);
    }),
  };
}

function tareas(_db: Base, dueno: Dueno): Tarea[] {
  const ver = (que: string, camino: string, campo?: string): Tarea => ({
    que,
    hacer: () => dueno.get(camino, campo),
  });
  return [
    ver('Las unidades del local', '/unidades'),
    ver('Todas las unidades, por precio', '/unidades?estado=todas&orden=precio'),
    ver('Buscar entre todas las unidades', '/unidades?estado=todas&q=ford%20gris'),
    ver('Exportar las unidades', '/unidades/exportar?estado=todas'),
    ver('Las operaciones', '/operaciones?estado=todas'),
    ver('Buscar entre todas las operaciones', '/operaciones?estado=todas&q=sosa'),
    ver('Exportar las operaciones', '/operaciones/exportar?estado=todas'),
    ver('Los planes de cuotas', '/financiacion/planes'),
    ver('Exportar los planes', '/financiacion/planes/exportar'),
    ver('El tablero de la cobranza', '/financiacion/cobranza', 'atrasadas'),
    ver('La cartera', '/financiacion/cartera', 'porMes'),
    ver('Exportar la cartera', '/financiacion/cartera/exportar'),
    ver('Los interesados', '/interesados'),
    ver('Los interesados en una unidad', '/unidades/1/interesados'),
    ver('Los trámites pendientes', '/tramites'),
    ver('Todos los trámites', '/tramites?todos=1'),
    ver('El resumen de la agencia', '/rodados/resumen', 'disponibles'),
  ];
}

// --- The dealership ------------------------------------------------------------------------------

const DIA = 86_400_000;

/** A small example, and over it a year of sales, the last ones financed. */
function llenar(db: Base): void {
  // Goes first: the owner looked up below has to exist already.
  llenarEjemplo(db, { rubro: 'rodados', ventas: 60 });
  // A fixed seed, so every build draws the same values; only the dates move with today.
  const azar = crearAzar(1);
  const hoy = Date.now();
  const autorId = duenoDe(db).id;
  conReloj((poner) =>
    transaccion(db, () => {
      for (let i = 0; i < UNIDADES; i++) {
        const vendida = i < OPERACIONES;
        // Sales are spread evenly over the year, oldest first: unit 0 goes 365 days back, unit
        // 2000 goes 182.5 and unit 3999 about two hours. Unsold units arrived at some point in the
        // last 90 days. The clock must be set before loading the unit, since everything done to it
        // takes that date.
        poner(hoy - (vendida ? (365 * (OPERACIONES - i)) / OPERACIONES : azar.entre(0, 90)) * DIA);
        const unidadId = cargarUnidad(db, azar, i, autorId);
        if (vendida) vender(db, azar, i, unidadId, autorId);
        else if (i < UNIDADES - EN_STOCK) cambiarEstadoUnidad(db, unidadId, { estado: 'baja' }, autorId);
      }
      // Needs all the plans made, and leaves the clock at today, which the interested people's
      // contact dates count from.
      cobrarHasta(db, hoy, autorId, poner);
      for (let i = 0; i < INTERESADOS; i++) {
        const [tipo, marca, modelo] = azar.elegir(MODELOS);
        // About half of them accept any model of the brand. Budgets go from 5 to 40 million pesos,
        // in centavos.
        const busca = {
          tipo,
          marca,
          modelo: azar.pasa(0.5) ? modelo : null,
          presupuestoCentavos: azar.entre(5, 40) * 100_000_000,
        };
        // Contact dates run from 5 days ago to 20 ahead, so some are already overdue.
        guardarInteresado(
          db,
          null,
          { ...persona(azar, i), ...busca, proximoContacto: dentroDe(azar.entre(-5, 20)) },
          autorId,
        );
      }
    }),
  );
}

function cargarUnidad(db: Base, azar: Azar, i: number, autorId: number): number {
  // The lowest price, 18 million pesos, still covers the cost of 15 million and the two expenses
  // of 90,000 added below.
  const precios = {
    costoCentavos: 1_500_000_000,
    precioCentavos: azar.entre(18, 40) * 100_000_000,
    estado: 'disponible',
  };
  const { id } = guardarUnidad(db, null, { ...vehiculo(azar, 1000 + i).datos, ...precios }, autorId, true);
  for (const detalle of ['Service', 'Pulido'])
    agregarGasto(db, id, { detalle, importeCentavos: 9_000_000 }, autorId);
  return id;
}

/**
 * Takes one unit through the whole sale, in the order the operation advances: customer,
 * reservation with a deposit, the balance by plan or payment, signature, delivery and paperwork.
 */
function vender(db: Base, azar: Azar, i: number, unidadId: number, autorId: number): void {
  const funciones = funcionesActivas(db);
  const clienteId = guardarCliente(
    db,
    null,
    { ...persona(azar, 100 + i), documento: String(20_000_000 + i) },
    autorId,
  ).id;
  const sena = { medio: 'transferencia', importeCentavos: 100_000_000 };
  // What the deposit leaves unpaid comes back in faltaCentavos, and a sale without a plan settles
  // exactly that.
  const { id, faltaCentavos } = crearOperacion(db, { unidadId, clienteId, sena }, autorId, funciones, true);
  // True from index 3000 on, so the oldest financed sale is about 91 days old. With the first
  // instalment 30 days after the sale, a plan has had time for only a few to fall due.
  if (i >= OPERACIONES - PLANES) {
    crearPlan(
      db,
      { operacionId: id, cuotas: 36, tasa: 55, primerVencimiento: dentroDe(30), garantia: 'prenda' },
      autorId,
    );
  } else {
    registrarPagoOperacion(db, id, { ...sena, importeCentavos: faltaCentavos }, autorId, funciones, true);
  }
  firmarBoleto(db, id, {}, autorId, true);
  entregarUnidad(db, id, {}, autorId, true, false);
  const tramite = iniciarTramite(db, id, { firma08: dentroDe(0) }, autorId);
  // Sales up to index 3499 finish their paperwork; the last 500 keep only the first step and stay
  // pending.
  if (i < OPERACIONES - TRAMITES)
    guardarTramite(db, tramite.id, { pasos: { inscripta: dentroDe(0), entregado: dentroDe(0) } }, autorId);
}

/** Each instalment on its day, but for one plan in five, which pays none. */
function cobrarHasta(db: Base, hoy: number, autorId: number, poner: (instante: number) => void): void {
  const funciones = funcionesActivas(db);
  // The loading loop left the clock on some past day, and the query below needs the real today.
  poner(hoy);
  // The 36 instalments pick out the plans made by vender. One due today isn't charged yet. Sorting
  // by due date moves the clock forward only, and each plan pays its oldest instalment first.
  const vencidas = filas<{ planId: number; vencimiento: string; importeCentavos: number }>(
    db,
    sql`SELECT plan_id AS planId, vencimiento, importe_centavos AS importeCentavos
        FROM plan_cuotas q JOIN planes_financiacion p ON p.id = q.plan_id
        WHERE p.cuotas = 36 AND p.id % 5 <> 0 AND vencimiento < ${dentroDe(0)} ORDER BY vencimiento`,
  );
  for (const { planId, vencimiento, importeCentavos } of vencidas) {
    // Noon, local time, keeps the payment on its due day even when the instant is stored a few
    // hours off.
    poner(Date.parse(`${vencimiento}T12:00`));
    cobrarCuotas(db, planId, { medio: 'transferencia', importeCentavos }, autorId, funciones);
  }
  // Back to today, so that what is loaded next doesn't take the date of the last instalment.
  poner(hoy);
}
