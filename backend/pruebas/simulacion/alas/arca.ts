/*
 * Puts invoicing through the simulation: steps that invoice, correct, discard, credit and undo are
 * mixed with passes of the queue against books that stand in for the agency. Those books live
 * outside the database, one per environment, next to a list of requests that haven't arrived yet;
 * both are found through the database they belong to. A pass registers a service over the book of
 * the configured environment, and that service may fail, answer too late or let other steps happen
 * while the queue waits. At the end the late requests land, each environment gets a pass without
 * mishaps, and the books are compared with the authorised rows.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { ejecutar, sql } from '#servidor/db/sql.ts';
import { procesarPendientes } from '#servidor/lib/arca/cola.ts';
import {
  guardarConfigArca,
  guardarDatosArca,
  leerConfigArca,
  registrarFacturacion,
} from '#servidor/lib/arca/configuracion.ts';
import { descartar } from '#servidor/lib/arca/descartar.ts';
import { corregirReceptor, crearFactura, facturarMarcadas, reintentar } from '#servidor/lib/arca/facturas.ts';
import { pedirNotaCredito } from '#servidor/lib/arca/notas.ts';
import { FACTURA_VIGENTE, NUNCA, obtenerFila } from '#servidor/lib/arca/tabla.ts';
import { RechazoArca, type ServicioArca, sinConexionConArca } from '#servidor/lib/arca/tipos.ts';
import { deshacer } from '#servidor/lib/nucleo/auditoria.ts';
import { guardarComercio } from '#servidor/lib/nucleo/comercio.ts';
import { ErrorUsuario } from '#servidor/lib/nucleo/errores.ts';
import { anularVenta } from '#servidor/lib/ventas/anular.ts';
import { descuadres } from '../../arca/cuadre.ts';
import { EMPRESA, INSCRIPTO, SECRETO } from '../../arca/datos.ts';
import { CUIT_DE_BAJA, LibroArca } from '../../arca/libro.ts';
import { AUTOR } from '../../catalogo.ts';
import { vender } from '../../ventas.ts';
import type { Ala, Paso, Tienda } from '../ala.ts';
import { ids, segunPeso, type Uno, ultimos, unaDeCada, variantes } from '../elegir.ts';
import { VENTAS } from './ventas.ts';

const AMBIENTES = ['produccion', 'homologacion'] as const;

/** The agency's books, and the requests that are still on their way to them. */
interface Afuera {
  libros: Record<(typeof AMBIENTES)[number], LibroArca>;
  /**
   * Functions, not running promises: a request touches the books only when somebody calls its
   * entry.
   */
  demoradas: (() => Promise<unknown>)[];
}

/**
 * Keyed by the database, so that two databases never share books, and weakly, so that the books
 * can go when their database does.
 */
const afueras = new WeakMap<Base, Afuera>();

/**
 * Gives the same object at every call for one database, creating it at the first. Callers may
 * therefore keep its lists, as long as nobody replaces them by others.
 */
function afueraDe(db: Base): Afuera {
  const afuera = afueras.get(db) ?? {
    libros: { produccion: new LibroArca(), homologacion: new LibroArca() },
    demoradas: [],
  };
  afueras.set(db, afuera);
  return afuera;
}

/**
 * The repeated entries are weights: three of the eight say nothing about the buyer and two are the
 * company.
 */
const receptor = (uno: Uno) =>
  uno([
    {},
    {},
    {},
    EMPRESA,
    EMPRESA,
    { docTipo: 96, docNro: '28111222' },
    { condicionIva: 1 },
    { docTipo: 80, docNro: CUIT_DE_BAJA },
  ]);

/**
 * The drawn 0 or 1 goes into the condition. With 1 it holds for every row, so that now and then
 * the step also picks an authorised or discarded one, which the system may refuse.
 */
const sinAutorizar = ({ db, uno }: Tienda) =>
  uno(
    ultimos(
      db,
      sql`comprobantes WHERE estado IN ('pendiente', 'rechazado') OR ${Number(unaDeCada(uno, 6))}`,
      5,
    ),
  );

/** What people do about invoices, also while the agency is being waited for. */
const DE_LA_GENTE: readonly Paso[] = [
  {
    // Of one total and buyer, which the agency's books can't tell apart.
    nombre: 'vender lo de siempre con factura',
    peso: 3,
    hacer: ({ db, uno }) =>
      vender(db, {
        items: [{ varianteId: uno(variantes(db)), cantidad: 1, precioUnitarioCentavos: 100_000 }],
        facturar: true,
      }),
  },
  {
    nombre: 'facturar una venta ya cobrada',
    peso: 1,
    hacer: ({ db, uno }) => crearFactura(db, uno(ultimos(db, sql`ventas`)), receptor(uno), AUTOR),
  },
  {
    nombre: 'corregir una factura',
    peso: 2,
    hacer: (t) => corregirReceptor(t.db, sinAutorizar(t), receptor(t.uno), AUTOR),
  },
  { nombre: 'reintentar un comprobante', peso: 1, hacer: (t) => reintentar(t.db, sinAutorizar(t)) },
  {
    nombre: 'descartar un comprobante',
    peso: 2,
    hacer(t) {
      const { id, numero_intentado, proximo_intento } = obtenerFila(t.db, sinAutorizar(t));
      // Back from a copy with its reservation, it says to be retried unless the agency has it under another number.
      if (numero_intentado !== null && proximo_intento === NUNCA) reintentar(t.db, id);
      else descartar(t.db, id, AUTOR);
    },
  },
  {
    nombre: 'pedir una nota de crédito',
    peso: 1,
    hacer: ({ db, uno }) =>
      pedirNotaCredito(db, uno(ultimos(db, sql`comprobantes WHERE estado = 'autorizado'`)), AUTOR),
  },
  {
    nombre: 'anular una venta con comprobantes',
    peso: 2,
    hacer: ({ db, uno }) =>
      anularVenta(
        db,
        uno(
          ultimos(db, sql`ventas WHERE estado = 'cerrada' AND id IN (SELECT venta_id FROM comprobantes)`, 6),
        ),
        '',
        AUTOR,
      ),
  },
  {
    nombre: 'deshacer una factura o su descarte',
    peso: 2,
    hacer({ db, uno }) {
      const entidad = uno(['comprobante', 'comprobante_descartado', 'comprobante_descartado']);
      // Undoings are audited too, and `accion <> 'deshacer'` keeps the step from picking one of
      // them.
      deshacer(
        db,
        uno(ultimos(db, sql`auditoria WHERE entidad = ${entidad} AND accion <> 'deshacer'`, 4)),
        AUTOR,
      );
    },
  },
  {
    nombre: 'cambiar de ambiente o de punto de venta',
    peso: 1,
    // Two of the three choices are the environment and the point of sale that `preparar` set, so
    // the shop tends to come back to them. This may also happen in the middle of a pass, through
    // `mientras`.
    hacer: ({ db, uno }) =>
      guardarDatosArca(
        db,
        { ambiente: uno([...AMBIENTES, 'produccion']), puntoVenta: uno([3, 3, 4]) },
        AUTOR,
      ),
  },
];

export const ARCA: Ala = {
  preparar(db) {
    // No service is given yet: `pasarCon` registers one before each pass.
    registrarFacturacion(db, { desarrollo: true, secreto: SECRETO });
    guardarComercio(db, { nombre: 'Almacén Sur', ...INSCRIPTO }, AUTOR);
    guardarConfigArca(db, {
      ambiente: 'produccion',
      puntoVenta: 3,
      clavePem: 'clave',
      certificadoPem: 'certificado',
    });
  },

  recordarAfuera(db) {
    const { libros, demoradas } = afueraDe(db);
    // The lists themselves, not copies, in a fixed order that `antes` shares: the late requests,
    // then the entries of each environment.
    const listas: unknown[][] = [demoradas, ...AMBIENTES.map((ambiente) => libros[ambiente].asientos)];
    // Shallow copies: what comes back is which entries there were and their order, not a change
    // made inside an entry.
    const antes = listas.map((lista) => [...lista]);
    return () => {
      // Refilled in place, because the books and a running service hold these same arrays. `antes`
      // isn't touched, so one copy can be restored several times.
      for (const [i, lista] of listas.entries()) lista.splice(0, lista.length, ...(antes[i] ?? []));
    };
  },

  pasos: [
    ...DE_LA_GENTE,
    { nombre: 'facturar las ventas marcadas', peso: 1, hacer: ({ db }) => facturarMarcadas(db, AUTOR) },
    { nombre: 'mandar las facturas', peso: 8, hacer: mandar },
  ],

  enLaVenta: { campos: ({ uno }) => ({ facturar: unaDeCada(uno, 2), receptor: receptor(uno) }) },

  invariantes: {
    'una venta tiene una sola factura vigente': sql`
      SELECT c.venta_id FROM comprobantes c WHERE ${FACTURA_VIGENTE} GROUP BY c.venta_id HAVING COUNT(*) > 1`,
    'una venta anulada no recibe facturas': sql`
      SELECT c.id FROM comprobantes c JOIN ventas v ON v.id = c.venta_id
      WHERE v.estado = 'anulada' AND c.clase = 'factura' AND c.detalle IS NULL AND c.creado > v.anulada_fecha`,
    'ningún número ni CAE se repite': sql`
      SELECT cae FROM comprobantes WHERE estado = 'autorizado' GROUP BY cae HAVING COUNT(*) > 1 OR cae IS NULL
      UNION ALL
      SELECT numero FROM comprobantes WHERE estado = 'autorizado'
      GROUP BY ambiente, tipo, punto_venta, numero HAVING COUNT(*) > 1 OR numero IS NULL`,
    'una factura se anula una sola vez': sql`
      SELECT f.id FROM comprobantes f JOIN comprobantes n ON n.asociado_id = f.id
      WHERE f.clase = 'factura' AND n.estado <> 'descartado' AND (n.detalle IS NULL OR f.detalle IS NOT NULL)
      GROUP BY f.id HAVING COUNT(*) > 1`,
    // An invoice that was taken back, or followed by another, keeps the notes that were part of it.
    'lo que volvió en un cambio queda acreditado una vez o ninguna': sql`
      WITH RECURSIVE deLaFactura (id) AS (
        SELECT c.id FROM comprobantes c WHERE ${FACTURA_VIGENTE}
        UNION ALL
        SELECT c.id FROM deLaFactura d JOIN comprobantes c ON c.asociado_id = d.id)
      SELECT r.value ->> 'itemId' AS item
      FROM deLaFactura JOIN comprobantes c USING (id),
           json_each(COALESCE(c.detalle, (SELECT detalle FROM comprobantes WHERE id = c.asociado_id))) r
      WHERE c.estado <> 'descartado' GROUP BY item HAVING SUM(IIF(c.clase = 'factura', -1, 1)) NOT IN (0, 1)`,
    // What a replacement invoices again was credited before.
    'las notas de una factura no acreditan más que ella, y si la anulan, justo lo que quedaba': sql`
      SELECT f.id, f.total_centavos AS factura, SUM(n.total_centavos - COALESCE((
               SELECT SUM(r.total_centavos - COALESCE((
                 SELECT SUM(total_centavos) FROM comprobantes WHERE asociado_id = r.id AND estado <> 'descartado'), 0))
               FROM comprobantes r WHERE r.asociado_id = n.id AND r.estado <> 'descartado'), 0))
             AS notas
      FROM comprobantes f JOIN comprobantes n ON n.asociado_id = f.id AND n.estado <> 'descartado'
      WHERE f.clase = 'factura' AND f.detalle IS NULL
      GROUP BY f.id HAVING notas > factura OR (MAX(n.detalle IS NULL) AND notas <> factura)`,
    'un comprobante sale después del que corrige, y en su ambiente': sql`
      SELECT c.id FROM comprobantes c JOIN comprobantes a ON a.id = c.asociado_id
      WHERE (c.estado = 'autorizado' OR c.numero_intentado IS NOT NULL)
        AND (a.estado <> 'autorizado' OR a.ambiente <> c.ambiente)`,
    'una nota lleva la letra y el cliente de su factura': sql`
      SELECT n.id FROM comprobantes n JOIN comprobantes f ON f.id = n.asociado_id
      WHERE n.clase = 'nota_credito' AND n.estado <> 'descartado' AND (n.tipo <> f.tipo + 2 OR n.doc_nro <> f.doc_nro)`,
  },

  alFinal: {
    async 'con la cola vacía, los libros de ARCA son los comprobantes autorizados'(db) {
      const { libros, demoradas } = afueraDe(db);
      // They land before the last passes, so that nothing reaches the books after the comparison.
      // One that the book refuses is no finding, hence `allSettled`.
      await Promise.allSettled(demoradas.map((llegar) => llegar()));
      for (const id of ids(db, sql`comprobantes WHERE estado IN ('pendiente', 'rechazado')`))
        reintentar(db, id);
      for (const ambiente of AMBIENTES) {
        // `pasarCon` reads the environment from the settings, so it has to be set first, and the
        // pass awaited before the next one is set.
        guardarConfigArca(db, { ambiente });
        await pasarCon(db, (libro) => libro);
      }
      // One that corrects another may rightly wait while that other isn't authorised. Without an
      // associated one the subquery gives null, which COALESCE turns into 'autorizado': a lone
      // pending invoice is reported, a pending note of a rejected invoice isn't.
      const colgados = sql`comprobantes c WHERE estado = 'pendiente'
                           AND COALESCE((SELECT estado FROM comprobantes WHERE id = c.asociado_id), 'autorizado') = 'autorizado'`;
      return [
        ...ids(db, colgados).map((id) => `Sigue pendiente el ${id}`),
        ...AMBIENTES.flatMap((ambiente) => descuadres(db, ambiente, libros[ambiente])),
      ];
    },
  },
};

async function mandar(t: Tienda): Promise<void> {
  // Whether the pauses are over is chosen here, so that the clock decides nothing.
  const hasta = t.uno([null, null, '9000']);
  // Rows at `NUNCA`, or with no next attempt, don't meet the `<` and stay as they are.
  ejecutar(
    t.db,
    sql`UPDATE comprobantes SET proximo_intento = ${hasta} WHERE estado = 'pendiente' AND proximo_intento < ${NUNCA}`,
  );
  // The queue would take a fault of another step for one of the line.
  const defectos: unknown[] = [];
  await pasarCon(t.db, (libro) => conPercances(t, libro, defectos));
  // Thrown once the pass is over, and only the first one.
  if (defectos.length > 0) throw defectos[0];
}

/** A pass against the books of the environment that is configured as it begins. */
function pasarCon(db: Base, linea: (libro: LibroArca) => ServicioArca) {
  const { libros } = afueraDe(db);
  // Chosen once: if a step changes the environment during the pass, its requests still go to this
  // book.
  const libro = leerConfigArca(db).ambiente === 'produccion' ? libros.produccion : libros.homologacion;
  registrarFacturacion(db, { desarrollo: true, secreto: SECRETO, servicio: linea(libro) });
  return procesarPendientes(db);
}

/** The agency over a bad line, in a shop that goes on meanwhile. */
function conPercances(t: Tienda, libro: LibroArca, defectos: unknown[]): ServicioArca {
  const { demoradas } = afueraDe(t.db);

  // What happens while a request is on its way: one time in four the oldest late request arrives,
  // and one in six somebody does something.
  async function mientras(): Promise<void> {
    // With no late request this settles at once on undefined. A refusal is dropped, since its
    // sender was already told that there was no connection.
    if (unaDeCada(t.uno, 4)) await Promise.allSettled([demoradas.shift()?.()]);
    if (!unaDeCada(t.uno, 6)) return;
    try {
      // `mandar` isn't among `DE_LA_GENTE`, so none of those steps begins a pass inside this one.
      await segunPeso(t.uno, t.uno([DE_LA_GENTE, DE_LA_GENTE, VENTAS.pasos])).hacer(t);
    } catch (error) {
      // An `ErrorUsuario` is the system refusing a step, which it may do. Anything else is kept
      // for `mandar` to throw.
      if (!(error instanceof ErrorUsuario)) defectos.push(error);
    }
  }

  // Makes one request, which goes wrong one time in `unaCada` with one of `fallas`. 'no llega'
  // never asks the book, 'llega tarde' leaves the asking for later, and 'sin respuesta' asks it
  // and loses the answer; all three look the same to the queue. 'rechaza' is an answer, and fails
  // as a refusal.
  async function llamar<T>(
    atender: () => Promise<T>,
    unaCada: number,
    fallas: readonly string[],
  ): Promise<T> {
    const falla = unaDeCada(t.uno, unaCada) ? t.uno(fallas) : undefined;
    await mientras();
    // It only joins the list here; two lines below, the queue gets the error of a lost connection.
    if (falla === 'llega tarde') demoradas.push(atender);
    if (falla === 'rechaza') throw new RechazoArca(['Token vencido'], [600]);
    if (falla && falla !== 'sin respuesta') throw sinConexionConArca();
    // Settled instead of awaited, so that a refusal by the book waits too until `mientras` has run
    // again.
    const [respuesta] = await Promise.allSettled([atender()]);
    await mientras();
    // Before looking at the answer: with 'sin respuesta' even a refusal is lost, though the book
    // has already dealt with the request.
    if (falla) throw sinConexionConArca();
    if (respuesta.status === 'rejected') throw respuesta.reason;
    return respuesta.value;
  }

  return {
    probar: () => libro.probar(),
    ultimoAutorizado: (...cual) => llamar(() => libro.ultimoAutorizado(...cual), 15, ['no llega', 'rechaza']),
    consultar: (...cual) => llamar(() => libro.consultar(...cual), 5, ['no llega', 'rechaza']),
    // The one call that can be carried out without the queue knowing, either at once or later.
    // With one failure in four it is also the one that fails most.
    solicitarCae: (solicitud) =>
      llamar(() => libro.solicitarCae(solicitud), 4, ['no llega', 'sin respuesta', 'llega tarde']),
  };
}
