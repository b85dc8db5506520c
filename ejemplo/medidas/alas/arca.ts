/*
 * Measures invoicing in a supermarket where each sale already has its authorized invoice. Both
 * lists begin with facturarTodo, which replaces whatever invoices the copy of the shop had. The
 * timed list sets the service's functions beside bare SQL prepared beforehand. The list of jobs
 * first connects the shop to the tests' agency with a certificate, and then works through the
 * owner's requests. Those jobs share one database and build on each other: sales are invoiced
 * while there is no point of sale, the login sets one, and only then are the pending invoices
 * sent.
 */
import { dirname } from 'node:path';
import { abrirAgencia } from '#pruebas/arca/agencia.ts';
import type { Base } from '#servidor/db/conexion.ts';
import { ejecutar, sql } from '#servidor/db/sql.ts';
import { cargarCertificado, pedirCertificado } from '#servidor/lib/arca/certificado.ts';
import { retenerPendientes } from '#servidor/lib/arca/cola.ts';
import { listarComprobantes } from '#servidor/lib/arca/comprobantes.ts';
import {
  guardarConfigArca,
  leerConfigArca,
  opcionesFacturacion,
  registrarFacturacion,
} from '#servidor/lib/arca/configuracion.ts';
import { resumenFacturas } from '#servidor/lib/arca/libro.ts';
import { SIN_FACTURA } from '#servidor/lib/arca/tabla.ts';
import { borrarAjuste } from '#servidor/lib/nucleo/ajustes.ts';
import { registrarVentaDeCaja } from '#servidor/lib/ventas/deCaja.ts';
import type { Ala, Dueno, Medida, Tarea } from '../ala.ts';
import { canastos, duenoDe, supermercado } from '../comun.ts';
import { copiarVenta } from './ventas.ts';

/**
 * How many invoices one turn of the two bulk jobs is about; their names and the LIMIT of their
 * preparations both use it.
 */
const MARCADAS = 2000;

/**
 * tiempos and tareas are function declarations, so they can be named here before the lines that
 * define them.
 */
export const ARCA: Ala = { local: supermercado, tiempos, tareas };

/** As if every sale had been invoiced for real; one in five names its buyer, who is one of ten thousand. */
export function facturarTodo(db: Base): void {
  // The net amount is cut to whole cents and the tax is what remains, so both add up to the total:
  // 1000 gives 826 and 174. Document and name both come from id % 10007, so one document keeps one
  // name: sale 10 is for 20000010, ANA PAZ, while sale 11 has document '0' and no name. The
  // invoice number is the sale's id, which cannot repeat.
  db.exec(`
    DELETE FROM comprobantes;
    UPDATE ventas SET facturar = 1;
    INSERT INTO comprobantes
      (venta_id, clase, tipo, punto_venta, numero, fecha, estado, cae, cae_vence, doc_tipo, doc_nro, receptor_nombre,
       neto_centavos, iva_centavos, total_centavos, iva_detalle, ambiente, creado)
    SELECT id, 'factura', 6, 3, id, date(fecha, '-3 hours'), 'autorizado', 76000000000000 + id, date(fecha, '+10 days'),
           IIF(id % 5, 99, 96), IIF(id % 5, '0', 20000000 + id % 10007),
           IIF(id % 5, NULL, json_array('JOSÉ PÉREZ', 'ANA PAZ', 'MARTA NÚÑEZ') ->> (id % 10007 % 3)), neto, total - neto, total,
           json_array(json_object('alicuota', 21, 'netoCentavos', neto, 'ivaCentavos', total - neto)), 'produccion', fecha
    FROM (SELECT id, fecha, total_centavos AS total, CAST(total_centavos / 1.21 AS INTEGER) AS neto FROM ventas)`);
  // Moves the large insert out of the write-ahead log and empties it, so that what is measured
  // next doesn't read through it or pay for it.
  db.pragma('wal_checkpoint(TRUNCATE)');
}

function tiempos(db: Base): Medida[] {
  facturarTodo(db);
  const dueno = duenoDe(db);
  const canasto = canastos(db);
  // Used in two ways: timed with each turn's basket, and called once with 0 while the list is
  // built, to have an invoiced sale whose id copiarVenta takes.
  const vender = (vez: number) =>
    registrarVentaDeCaja(db, { items: canasto(vez), facturar: true }, dueno, undefined);
  // Prepared once, outside the timing. normalizar is no function of SQLite's own, so the
  // connection has to bring it; the IIF spares it the invoices without a name.
  const [pagina, cuantos, porNombre, porEstado] = [
    `SELECT * FROM comprobantes c LEFT JOIN ventas v ON v.id = c.venta_id ORDER BY c.id DESC LIMIT 50`,
    `SELECT COUNT(*) FROM comprobantes WHERE estado <> 'descartado'`,
    `SELECT id FROM comprobantes WHERE instr(IIF(receptor_nombre IS NULL, NULL, normalizar(receptor_nombre)), 'perez')`,
    `SELECT estado, COUNT(*) FROM comprobantes WHERE estado IN ('pendiente', 'rechazado') GROUP BY estado`,
  ].map((consulta) => db.prepare(consulta));
  // bind fixes the values for good, which is why the get() further down takes none.
  const sinFactura = db
    .prepare(`SELECT COUNT(*) FROM ventas v WHERE ${SIN_FACTURA.texto}`)
    .bind(...SIN_FACTURA.valores);
  return [
    {
      que: 'Registrar una venta con su factura',
      veces: 300,
      hacer: vender,
      piso: copiarVenta(db, vender(0).id),
    },
    {
      que: 'Una página de facturas',
      veces: 30,
      hacer: () => listarComprobantes(db),
      piso: () => [pagina?.all(), cuantos?.get()],
    },
    {
      que: 'Buscar las facturas de un apellido',
      veces: 10,
      // Of the three names only JOSÉ PÉREZ can match, about one invoice in fifteen: sale 15 has it
      // (15 % 3 = 0), sale 10 doesn't. The floor finds the ids and then reads one page.
      hacer: () => listarComprobantes(db, { q: 'perez' }),
      piso: () => [porNombre?.pluck().all(), pagina?.all()],
    },
    {
      que: 'El resumen de la facturación',
      veces: 10,
      hacer: () => resumenFacturas(db),
      piso: () => [porEstado?.all(), sinFactura.get()],
    },
  ];
}

/** Against the tests' agency, which shares the service's thread: its work counts against the scans too. */
async function tareas(db: Base, dueno: Dueno): Promise<Tarea[]> {
  facturarTodo(db);
  // The agency gets the folder where the database file is.
  const agencia = await abrirAgencia(dirname(db.name));
  // Keeps the options in force and changes only the addresses, so that the service talks to the
  // tests' agency.
  registrarFacturacion(db, { ...opcionesFacturacion(db), urls: agencia.urls });
  // The order is fixed: the shop makes its request, the agency certifies that very request, and
  // the shop loads the answer.
  const { csr } = await pedirCertificado(db, true, dueno.id);
  cargarCertificado(db, await agencia.produccion.certificar(csr), dueno.id);
  // Without a point of sale nothing is sent until its turn comes.
  guardarConfigArca(db, { ambiente: 'produccion', puntoVenta: null });
  // Read after the line above has stored the environment, so it carries 'produccion'. It is only
  // kept here; the login job saves it, and with it the point of sale.
  const conectado = { ...leerConfigArca(db), puntoVenta: 9 };
  const ver = (que: string, camino: string): Tarea => ({
    que,
    hacer: () => dueno.get(camino, 'comprobantes'),
  });
  // The order matters: the marked sales are invoiced before the login job saves a point of sale,
  // and sent after it.
  return [
    ver('Las facturas emitidas', '/facturas'),
    ver('Las facturas autorizadas, muy atrás', '/facturas?estado=autorizadas&pagina=200'),
    ver('Las facturas por una letra', '/facturas?q=a'),
    ver('Las facturas por número', '/facturas?q=777'),
    {
      que: `Facturar ${MARCADAS} ventas marcadas`,
      // Takes the invoice away from up to 2000 sales. They keep facturar = 1 from facturarTodo, so
      // each turn has sales to invoice again.
      preparar: () =>
        ejecutar(
          db,
          sql`DELETE FROM comprobantes WHERE id IN (SELECT id FROM comprobantes WHERE estado = 'autorizado' LIMIT ${MARCADAS})`,
        ),
      hacer: () => dueno.post('/facturas/marcadas', {}, 'creadas'),
    },
    { que: 'El resumen de la facturación', hacer: () => dueno.get('/facturas/resumen', 'pendientes') },
    {
      que: 'Generar la clave y el pedido',
      hacer: () => dueno.post('/arca/pedido', { reemplazar: true }, 'csr'),
    },
    {
      que: 'Ingresar a ARCA',
      preparar() {
        // Pending invoices are held back before the point of sale is saved, so that they don't go
        // out during the login. Then the stored access and the agency's tickets are dropped, and
        // each turn has to log in anew.
        retenerPendientes(db);
        guardarConfigArca(db, conectado);
        borrarAjuste(db, 'arca_acceso');
        agencia.produccion.tickets.clear();
      },
      hacer: () => dueno.post('/arca/probar', {}, 'bien'),
    },
    {
      que: `Mandar ${MARCADAS} facturas`,
      // Clears the next attempt of the oldest pending invoices, up to 2000, so that this request
      // finds them without a date to wait for.
      preparar: () =>
        ejecutar(
          db,
          sql`UPDATE comprobantes SET proximo_intento = NULL
              WHERE id IN (SELECT id FROM comprobantes WHERE estado = 'pendiente' ORDER BY id LIMIT ${MARCADAS})`,
        ),
      hacer: () => dueno.post('/facturas/procesar', {}, 'autorizadas'),
    },
    // Last: it leaves the process large, and the tests' agency is slow to start `openssl` from a large one.
    { que: 'El libro de IVA entero', hacer: () => dueno.get('/facturas/exportar') },
  ];
}
