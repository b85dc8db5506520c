/*
 * Publishes the electronic invoice operations over HTTP, pairing each route with the permission it
 * needs. The check on the `factura_electronica` function is mounted before the routes, so a
 * refusal there stops a request early. Handlers do little themselves: they take the id, body and
 * user from the request and hand them to the library. Those that create or change something to be
 * sent wrap their result in `yAvisar`, which wakes the queue.
 */
import type { Base } from '../db/conexion.ts';
import { avisarNuevaFactura, procesarPendientes } from '../lib/arca/cola.ts';
import { listarComprobantes, obtenerComprobante } from '../lib/arca/comprobantes.ts';
import { descartar } from '../lib/arca/descartar.ts';
import { corregirReceptor, crearFactura, facturarMarcadas, reintentar } from '../lib/arca/facturas.ts';
import { totalFacturable } from '../lib/arca/importes.ts';
import { exportarComprobantes, resumenFacturas } from '../lib/arca/libro.ts';
import { abrirComprobante, pedirNotaCredito } from '../lib/arca/notas.ts';
import { crearLibro } from '../lib/archivos/planilla/index.ts';
import { campos, idDe, idDelCamino } from '../lib/nucleo/entrada.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { enviarXlsx } from './descargas.ts';
import { creado, etapa, hecho, type Peticion, Router } from './router.ts';

export function rutasFacturas(db: Base): Router {
  const r = Router();
  // One voucher, an amount or the summary opens with the sales permission; the full list and its
  // export need `facturacion`.
  const verUna = requiere('ventas', 'ver', 'ver las facturas');
  const verTodas = requiere('facturacion', 'ver', 'ver las facturas');
  const facturar = requiere('ventas', 'editar', 'hacer facturas');
  const manejar = requiere('facturacion', 'editar', 'manejar las facturas');
  const id = (p: Peticion) => idDelCamino(p.params.id);
  const autor = (p: Peticion) => usuarioDe(p).id;
  // The argument is evaluated before the call, so a throw in the wrapped work means that no notice
  // goes out. The result comes back untouched and can be returned directly.
  const yAvisar = <T>(resultado: T): T => {
    avisarNuevaFactura(db);
    return resultado;
  };

  r.express.use(etapa(requiereFuncion(db, 'factura_electronica')));
  // Fixed GET paths go before `/:id`, since Express tries routes in order and would take `resumen`
  // or `exportar` for an id.
  r.get('/resumen', verUna, () => resumenFacturas(db));
  r.get('/', verTodas, ({ query }) => listarComprobantes(db, query, query.pagina));
  r.get('/exportar', verTodas, async ({ query }) =>
    enviarXlsx('Facturas', await crearLibro(await exportarComprobantes(db, query))),
  );
  r.get('/importe/:venta', verUna, ({ params }) => ({
    totalCentavos: totalFacturable(db, idDelCamino(params.venta)),
  }));
  r.get('/:id', verUna, (p) => abrirComprobante(db, id(p)));
  r.post('/', facturar, (p) => {
    const { ventaId, receptor } = campos(p.body);
    return yAvisar(creado(crearFactura(db, idDe(ventaId), receptor, autor(p))));
  });
  r.put('/:id/receptor', facturar, (p) => yAvisar(corregirReceptor(db, id(p), p.body, autor(p))));
  r.post('/:id/reintentar', facturar, async (p) => {
    // An error here does reach the client, and no pass is started. Only the pass has its rejection
    // absorbed, and the voucher is read after it so that the answer shows its outcome.
    reintentar(db, id(p));
    // However the pass ends, the voucher tells how it went.
    await Promise.allSettled([procesarPendientes(db, true)]);
    return obtenerComprobante(db, id(p));
  });
  r.post('/:id/descartar', manejar, (p) => descartar(db, id(p), autor(p)), hecho);
  r.post('/:id/nota-credito', manejar, (p) => yAvisar(creado(pedirNotaCredito(db, id(p), autor(p)))));
  // The `await` has to stay inside the argument: without it the queue would be woken while the
  // marked ones are still being invoiced.
  r.post('/marcadas', manejar, async (p) => yAvisar(await facturarMarcadas(db, autor(p))));
  r.post('/procesar', verUna, () => procesarPendientes(db));
  return r;
}
