/*
 * Times workshop and car wash work over a year of orders. `sumarUnAnio` writes that history
 * straight into the tables and then fills the queue through the server's own entry. `delTaller`
 * measures searches and summaries that just read, while `delLavadero` also brings cars in and
 * charges them, using up the plates that `puerta` hands out. The floors read the same rows by
 * plain SQL or copy the rows of a model order or sale.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { columna, dato, insertar, sql, transaccion } from '#servidor/db/sql.ts';
import { funcionesDe } from '#servidor/lib/nucleo/funciones.ts';
import { abonosPorTerminar } from '#servidor/lib/oficios/abonos.ts';
import { entradaLavado } from '#servidor/lib/oficios/lavadero/entrada.ts';
import { cambiarEtapaLavado } from '#servidor/lib/oficios/lavadero/etapas.ts';
import { filaLavadero, resumenLavadero } from '#servidor/lib/oficios/lavadero/fila.ts';
import { datosPatente } from '#servidor/lib/oficios/lavadero/patente.ts';
import { manoDeObraPorMecanico } from '#servidor/lib/oficios/manoDeObra.ts';
import { ordenParaCaja } from '#servidor/lib/oficios/ordenes/cobro.ts';
import { listarOrdenes } from '#servidor/lib/oficios/ordenes/ficha.ts';
import { resumenTaller } from '#servidor/lib/oficios/ordenes/resumen.ts';
import { avisosService } from '#servidor/lib/oficios/service.ts';
import { turnosDeHoy } from '#servidor/lib/oficios/turnos.ts';
import { listarVehiculos } from '#servidor/lib/oficios/vehiculos.ts';
import { registrarVenta } from '#servidor/lib/ventas/registrar.ts';
import { dentroDe, haceDias, nombrePersona } from '#shared/formato.ts';
import { auto, kmPorDia } from '../../autos.ts';
import { crearAzar } from '../../azar.ts';
import { persona } from '../../gente.ts';
import { llenarEjemplo } from '../../index.ts';
import type { Ala, Dueno, Medida, Tarea } from '../ala.ts';
import { copiarFilas, duenoDe, filasDe, salteado } from '../comun.ts';
import { copiarVenta } from './ventas.ts';

/**
 * Together with `VISITAS` it fixes the size of the history: 10,000 cars by 5 visits are 50,000
 * orders.
 */
const VEHICULOS = 10_000;
const VISITAS = 5;
const EN_FILA = 40;

/** One history serves both as a workshop's and as a car wash's. */
export const ORDENES: Ala = {
  local: () => ({
    nombre: `talleres-${VEHICULOS}`,
    descripcion: `Un lavadero con ${VEHICULOS} vehículos y ${VEHICULOS * VISITAS} órdenes`,
    dias: 366,
    // The example must come first: the history points to its first sale and uses its services. The
    // rest goes in one transaction, which spares a commit per row.
    llenar(db) {
      llenarEjemplo(db, { rubro: 'lavadero', ventas: 100 });
      transaccion(db, () => sumarUnAnio(db));
    },
  }),
  tiempos: (db) => [...delTaller(db), ...delLavadero(db)],
  tareas,
};

const LAVADERO = funcionesDe('lavadero');
const ABIERTAS = "estado IN ('presupuesto', 'en_taller', 'esperando', 'terminada')";

function delTaller(db: Base): Medida[] {
  // Prepares now and binds the same values at each run, so dates are fixed when the measures are
  // listed.
  const leer = (consulta: string, ...valores: string[]) => {
    const preparada = db.prepare(consulta);
    return () => preparada.all(...valores);
  };
  // SQLite's LIKE ignores case for ASCII letters alone, so `Í` and `í` are different letters to it
  // and each pattern has to use the right one. The query around it must name the tables `v` and
  // `c`.
  const coincide = "(v.patente LIKE '%RAMIREZ%' OR v.modelo LIKE '%ramírez%' OR c.nombre LIKE '%RAMÍREZ%')";
  // Used by two floors, the service reminders and the workshop summary. The inner join leaves out
  // cars that have no order.
  const conProximo = leer(
    `SELECT v.id, v.proximo_km, v.proxima_fecha, MIN(o.creado), MAX(o.creado), MIN(o.km), MAX(o.km)
     FROM vehiculos v JOIN ordenes_trabajo o ON o.vehiculo_id = v.id WHERE v.proximo_km IS NOT NULL GROUP BY v.id`,
  );
  const abiertas = leer(`SELECT * FROM ordenes_trabajo WHERE ${ABIERTAS}`);
  const ordenes = db.prepare<[], number>(
    `SELECT o.id FROM ordenes_trabajo o JOIN vehiculos v ON v.id = o.vehiculo_id JOIN clientes c ON c.id = o.cliente_id
     WHERE ${coincide} ORDER BY o.creado DESC LIMIT 300`,
  );
  // Readers of rows by a list of ids. The items are looked up by `orden_id`, so the ids of orders
  // serve for both.
  const [orden, renglones] = [filasDe(db, 'ordenes_trabajo'), filasDe(db, 'orden_items', 'orden_id')];
  // A negative number of days goes forward, so the range reaches tomorrow and takes in all of
  // today.
  const [desde, hasta] = [haceDias(366), haceDias(-1)];
  return [
    {
      que: 'Buscar un vehículo',
      veces: 20,
      hacer: () => listarVehiculos(db, 'ramírez'),
      piso: leer(
        `SELECT v.*, c.nombre, (SELECT MAX(creado) FROM ordenes_trabajo WHERE vehiculo_id = v.id) AS vino
         FROM vehiculos v JOIN clientes c ON c.id = v.cliente_id WHERE ${coincide} ORDER BY vino DESC LIMIT 300`,
      ),
    },
    {
      que: 'Buscar una orden entre todas',
      veces: 20,
      hacer: () => listarOrdenes(db, { estado: 'todas', q: 'ramírez', dias: 60 }),
      // Finds up to 300 ids first and then fetches the orders and their items by them, instead of
      // joining everything in one query.
      piso() {
        const ids = ordenes.pluck().all();
        return [orden(ids), renglones(ids)];
      },
    },
    { que: 'A quiénes les toca el service', veces: 10, hacer: () => avisosService(db), piso: conProximo },
    {
      que: 'La mano de obra de un año',
      veces: 5,
      hacer: () => manoDeObraPorMecanico(db, desde, hasta),
      piso: leer(
        `SELECT i.mecanico, COUNT(DISTINCT o.id), SUM(i.precio_centavos * i.cantidad)
         FROM ordenes_trabajo o JOIN orden_items i ON i.orden_id = o.id
         WHERE o.estado = 'entregada' AND o.entregado BETWEEN ? AND ? AND i.tipo = 'trabajo' GROUP BY i.mecanico`,
        desde,
        hasta,
      ),
    },
    {
      que: 'El resumen del taller',
      veces: 10,
      // Asks with a workshop's functions although the shop was filled as a car wash.
      hacer: () => resumenTaller(db, funcionesDe('taller')),
      piso: () => [abiertas(), conProximo()],
    },
    {
      que: 'Los turnos de hoy',
      veces: 50,
      hacer: () => turnosDeHoy(db),
      piso: leer('SELECT * FROM turnos WHERE fecha = ?', dentroDe(0)),
    },
    {
      que: 'Los abonos por terminar',
      veces: 20,
      // The passes that `sumarUnAnio` adds hold four washes, so exactly three uses leave one to
      // go.
      hacer: () => abonosPorTerminar(db),
      piso: leer(
        'SELECT COUNT(*) FROM (SELECT 1 FROM abonos a JOIN abono_usos u ON u.abono_id = a.id GROUP BY a.id HAVING COUNT(*) = 3)',
      ),
    },
  ];
}

function delLavadero(db: Base): Medida[] {
  const dueno = duenoDe(db);
  const { patentes, entrar } = puerta(db);
  // A fixed picture of the queue. The floor goes on reading these same cars after other measures
  // have let more in.
  const enFila = filaLavadero(db).lavados;
  const [orden, renglones, vehiculo, cliente] = [
    filasDe(db, 'ordenes_trabajo'),
    filasDe(db, 'orden_items', 'orden_id'),
    filasDe(db, 'vehiculos'),
    filasDe(db, 'clientes'),
  ];
  const laFila = () => {
    const ids = enFila.map((l) => l.id);
    return [
      orden(ids),
      renglones(ids),
      vehiculo(enFila.map((l) => l.vehiculoId)),
      cliente(enFila.map((l) => l.clienteId)),
    ];
  };
  const lavadores = db.prepare(
    `SELECT i.mecanico, COUNT(*) FROM ordenes_trabajo o JOIN orden_items i ON i.orden_id = o.id
     WHERE o.estado = 'entregada' AND o.creado > ? GROUP BY i.mecanico`,
  );
  // Gives a row for each item of each order, with the car and the customer repeated in all of
  // them.
  const suHistoria = db.prepare(
    `SELECT * FROM vehiculos v JOIN clientes c ON c.id = v.cliente_id JOIN ordenes_trabajo o ON o.vehiculo_id = v.id
     JOIN orden_items i ON i.orden_id = o.id WHERE v.patente = ?`,
  );

  // Filled by `terminarUna` and read when charging: `lista` is the order that the floor reads and
  // updates, and `enCaja` the sale to register.
  let lista = 0;
  let enCaja = {};
  // Takes a new car through the whole wash up to the till. It uses up one plate per call, and an
  // order can be charged once, hence a call before each charge.
  const terminarUna = () => {
    lista = cambiarEtapaLavado(db, entrar(), { etapa: 'listo' }, dueno.id).lavado.id;
    const { ordenId, clienteId, items } = ordenParaCaja(db, lista, dueno.id, LAVADERO);
    enCaja = { ordenId, clienteId, items };
  };
  const cobrar = () => registrarVenta(db, enCaja, dueno.id, dueno.permisos, LAVADERO);
  // The last car in the queue is the model whose order, items and log entry the floor copies. The
  // queue can't be empty here: the id goes into the SQL text, and `undefined` there would make
  // preparing fail.
  const modelo = enFila.at(-1)?.id;
  const copias = [
    copiarFilas(db, 'ordenes_trabajo', `id = ${modelo}`),
    copiarFilas(db, 'orden_items', `orden_id = ${modelo}`),
    copiarFilas(db, 'auditoria', `entidad = 'orden_trabajo' AND entidad_id = ${modelo} AND accion = 'crear'`),
  ];
  // Carries one order to the till so that the next line can charge it and keep that sale as the
  // model to copy.
  terminarUna();
  const venta = copiarVenta(db, cobrar().id);
  const entregar = db.prepare('UPDATE ordenes_trabajo SET entregado = ? WHERE id = ?');
  return [
    {
      que: `La fila de ${EN_FILA} autos`,
      veces: 20,
      hacer: () => filaLavadero(db),
      piso: () => [laFila(), lavadores.all(haceDias(60))],
    },
    { que: 'El resumen del lavadero', veces: 50, hacer: () => resumenLavadero(db), piso: laFila },
    {
      que: 'Buscar una patente',
      veces: 200,
      // `entrar` takes plates off the end of this same list, so it gets shorter as other measures
      // run. Within one `vez`, function and floor look up the same plate as long as no car enters
      // in between.
      hacer: (vez) => datosPatente(db, salteado(patentes, vez)),
      piso: (vez) => suHistoria.all(salteado(patentes, vez)),
    },
    {
      que: 'Entrar un auto',
      veces: 200,
      hacer: entrar,
      piso: db.transaction(() => copias.map((copiar) => copiar({}))),
    },
    {
      que: 'Cobrar una orden',
      veces: 200,
      preparar: terminarUna,
      hacer: cobrar,
      piso: db.transaction(() => [
        orden([lista]),
        renglones([lista]),
        venta(),
        entregar.run(haceDias(0), lista),
      ]),
    },
  ];
}

function tareas(db: Base, dueno: Dueno): Tarea[] {
  const { patentes, servicios } = puerta(db);
  // Hides the outer function of the same name inside `tareas`. It marks the request with the
  // workshop's `rubro`, which the car wash tasks below leave out.
  const delTaller = (que: string, camino: string): Tarea => ({
    que,
    rubro: 'taller',
    hacer: () => dueno.get(camino),
  });
  return [
    delTaller('Los vehículos', '/vehiculos'),
    delTaller('Los vehículos buscados por una letra', '/vehiculos?q=a'),
    delTaller('Las órdenes entregadas', '/ordenes?estado=entregada'),
    delTaller('Las órdenes buscadas por una letra', '/ordenes?estado=todas&q=a'),
    delTaller('A quiénes les toca el service', '/vehiculos/avisos?dias=60'),
    delTaller('La mano de obra de un año', `/ordenes/mecanicos?desde=${haceDias(366)}&hasta=${haceDias(-1)}`),
    { que: 'La fila del lavadero', hacer: () => dueno.get('/lavadero', 'lavados') },
    { que: 'Los servicios del lavadero', hacer: () => dueno.get('/lavadero/servicios') },
    { que: 'Los autos retirados en dos meses', hacer: () => dueno.get('/lavadero/retirados?dias=60') },
    { que: 'Los abonos', hacer: () => dueno.get('/vehiculos/abonos') },
    {
      que: 'Entrar un auto',
      // The plate is taken at each request, so repeating the task brings in another car and not
      // one that is already in the queue.
      hacer: () => dueno.post('/lavadero/entrada', { patente: patentes.pop(), servicios }, 'id'),
    },
  ];
}

/** Known cars that aren't in the queue, and what lets the next one in. */
function puerta(db: Base) {
  // Cars with an order still open are left out. NOT IN matches no row at all if the inner list
  // holds a null, so open orders need to have a vehicle.
  const patentes = columna<string>(
    db,
    sql`SELECT patente FROM vehiculos
        WHERE id NOT IN (SELECT vehiculo_id FROM ordenes_trabajo WHERE estado <> 'entregada')`,
  );
  const servicios = [
    { varianteId: varianteDe(db, 'Lavado completo') },
    { varianteId: varianteDe(db, 'Aspirado') },
  ];
  // Removing the plate from the list is what keeps a car from entering twice. It returns the id of
  // the new order; once the list is empty the plate is undefined.
  const entrar = () =>
    entradaLavado(db, { patente: patentes.pop(), servicios, lavador: 'Brian' }, 1, LAVADERO).id;
  return { patentes, servicios, entrar };
}

/**
 * Gives 0 when no product has that name, and a single variant when the product has several.
 */
function varianteDe(db: Base, nombre: string): number {
  return (
    dato<number>(
      db,
      sql`SELECT v.id FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE p.nombre = ${nombre}`,
    ) ?? 0
  );
}

/** Straight into the tables: nobody lives through 50,000 orders. They all point to the example's first sale. */
function sumarUnAnio(db: Base): void {
  // A fixed seed, so that the history comes out the same whenever it is built.
  const azar = crearAzar(1);
  // Customers and cars date from 366 days ago, just before the first order at 365.1.
  const creado = haceDias(366);
  const alta = { creado, actualizado: creado };
  const vehiculos = Array.from({ length: VEHICULOS }, (_, i) => {
    const { nombre, telefono } = persona(azar, 1000 + i);
    const cliente_id = insertar(db, 'clientes', { nombre: nombrePersona(nombre), telefono, ...alta });
    const datos = auto(azar, 1000 + i);
    // Sets the next service beyond a year of driving. A car with 50,000 km that does 30 a day is
    // due at 50,000 + 9,900 + 10,000 = 69,900, and reaches about 60,950 by the end of the history.
    const proximo = {
      proximo_km: datos.km + kmPorDia(i) * 330 + 10_000,
      proxima_fecha: dentroDe(azar.entre(-10, 365)),
    };
    const vehiculo_id = insertar(db, 'vehiculos', { ...datos, ...proximo, ...alta, cliente_id });
    // One car in five gets a pass, 2,000 in all.
    if (i % 5 === 0) {
      const abono_id = insertar(db, 'abonos', {
        cliente_id,
        producto_id: 1,
        lavados: 4,
        venta_id: 1,
        creado,
      });
      // The number of uses is drawn once, as the loop starts, and counted down. Drawing it in the
      // condition would take a new number on every turn.
      for (let usos = azar.entre(0, 4); usos > 0; usos--)
        insertar(db, 'abono_usos', { abono_id, fecha: creado });
    }
    // Half of the cars get an appointment, spread over the last 365 days. Those whose number is a
    // multiple of 730 fall on today: fourteen, from car 0 to car 9490.
    if (i % 2 === 0)
      insertar(db, 'turnos', {
        fecha: dentroDe(-(i % 365)),
        hora: '10:00',
        cliente: nombre,
        servicio: 'Revisión',
        ...alta,
      });
    return { cliente_id, vehiculo_id, km: datos.km };
  });

  const variantes = ['Lavado completo', 'Aspirado', 'Perfumado'].map((nombre) => varianteDe(db, nombre));
  const total = VEHICULOS * VISITAS;
  for (let n = 0; n < total; n++) {
    // The remainder goes through all the cars before starting again, so each gets its five visits
    // spaced over the year. It is always within the list, so the fallback is never drawn. `km` is
    // taken out of the rest because the order has its own.
    const { km, ...suyo } = vehiculos[n % VEHICULOS] ?? azar.elegir(vehiculos);
    // Spreads the orders evenly from oldest to newest. Order 25,000 falls at day 182.5, which is
    // 182.6 days ago; the extra 0.1 keeps the last one in the past.
    const dias = (365 * n) / total;
    const cuando = haceDias(365.1 - dias);
    // The reading grows with the date: a car that began at 50,000 km and does 30 a day shows
    // 55,475 at day 182.5. All four dates of an order are the same moment.
    const orden_id = insertar(db, 'ordenes_trabajo', {
      ...suyo,
      numero: 1000 + n,
      estado: 'entregada',
      km: km + Math.round(dias * kmPorDia(n % VEHICULOS)),
      venta_id: 1,
      ...Object.fromEntries(
        ['creado', 'terminado', 'entregado', 'actualizado'].map((campo) => [campo, cuando]),
      ),
    });
    const mecanico = azar.elegir(['BRIAN', 'KEVIN', 'LAUTARO', 'MAXI']);
    // Takes the first one, two or three services, so the complete wash is in every order.
    for (const variante_id of variantes.slice(0, azar.entre(1, 3))) {
      insertar(db, 'orden_items', {
        orden_id,
        variante_id,
        mecanico,
        tipo: 'trabajo',
        descripcion: 'Lavado',
        precio_centavos: 900_000,
      });
    }
  }
  // Called after the history is written because `puerta` reads the cars at that moment. The loop
  // counts from those already in the queue: with 3 there, it lets in 37.
  const { entrar } = puerta(db);
  for (let hay = filaLavadero(db).lavados.length; hay < EN_FILA; hay++) entrar();
}
