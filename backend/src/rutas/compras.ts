/*
 * Defines the routes for orders, receipts, purchases and supplier accounts, and leaves the rules
 * to the library functions. Each route starts with one of two guards on the same right: ver for
 * what only reads, cargar for what writes. After that the small helpers take the id, the body and
 * the author from the request. Writers return more than the answer needs, so the handlers pick out
 * the purchase or the account.
 */
import type { Base } from '../db/conexion.ts';
import { crearLibro } from '../lib/archivos/planilla/index.ts';
import { anularCompra } from '../lib/compras/anular.ts';
import {
  ajusteProveedor,
  cuentaProveedor,
  cuentasProveedores,
  pagarProveedor,
} from '../lib/compras/cuentas.ts';
import { exportarCompras, exportarCuentasProveedores } from '../lib/compras/exportar.ts';
import { editarFacturaCompra } from '../lib/compras/factura.ts';
import { listarCompras, obtenerCompra } from '../lib/compras/ficha.ts';
import { cancelarPedido, crearPedido } from '../lib/compras/pedidos.ts';
import { recibirCompra } from '../lib/compras/recibir.ts';
import { pedidoSugerido, preciosARevisar } from '../lib/compras/sugerido.ts';
import { quizasYaContadas } from '../lib/compras/yaContadas.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import { requiere, usuarioDe } from '../middleware/guardias.ts';
import { enviarXlsx } from './descargas.ts';
import { creado, listaLarga, type Peticion, Router } from './router.ts';

/** Orders, purchases and the suppliers' accounts. Every business has them; the screens decide what to show. */
export function rutasCompras(db: Base): Router {
  const r = Router();
  const ver = requiere('proveedores', 'ver', 'ver las compras');
  const cargar = requiere('proveedores', 'editar', 'cargar compras');
  const id = (p: Peticion) => idDelCamino(p.params.id);
  const datos = (p: Peticion) => campos(p.body);
  const autor = (p: Peticion) => usuarioDe(p).id;

  r.get('/', ver, (p) => listarCompras(db, p.query));
  r.get('/exportar', ver, async (p) =>
    enviarXlsx('Compras', await crearLibro(await exportarCompras(db, p.query))),
  );
  // The active features are read on every request, so switching the comparison of suppliers on or
  // off shows in the next answer.
  r.get('/sugerido', ver, async (p) => {
    const conOfertas = funcionesActivas(db).has('comparar_proveedores');
    return listaLarga(await pedidoSugerido(db, { proveedorId: p.query.proveedorId, conOfertas }));
  });
  // These two are POST because the lines travel in the body, yet they ask only for the right to
  // look, like the other reads.
  r.post('/revisar-precios', ver, (p) => preciosARevisar(db, datos(p).renglones));
  r.post('/ya-contadas', ver, (p) => quizasYaContadas(db, datos(p).renglones));

  r.get('/cuentas', ver, () => cuentasProveedores(db));
  // Stands before /cuentas/:id, which would also fit this path and take "exportar" for an id.
  r.get('/cuentas/exportar', ver, async (p) =>
    enviarXlsx('A pagar a proveedores', await crearLibro(exportarCuentasProveedores(db, p.query.solo))),
  );
  r.get('/cuentas/:id', ver, (p) => cuentaProveedor(db, id(p)));
  r.post('/cuentas/:id/pago', cargar, (p) => pagarProveedor(db, id(p), datos(p), autor(p)).cuenta);
  r.post('/cuentas/:id/ajuste', cargar, (p) => ajusteProveedor(db, id(p), datos(p), autor(p)).cuenta);

  r.post('/pedidos', cargar, (p) => creado(crearPedido(db, datos(p), autor(p)).compra));
  // The purchase is read again after the cancelling, so the answer shows it in its new state.
  r.post('/pedidos/:id/cancelar', cargar, (p) => {
    cancelarPedido(db, id(p), autor(p));
    return obtenerCompra(db, id(p));
  });

  r.post('/', cargar, (p) => creado(recibirCompra(db, datos(p), autor(p)).compra));
  // Comes after the fixed paths such as /exportar, /sugerido and /cuentas, because :id would fit
  // those too. A new fixed GET path of one part belongs above this line.
  r.get('/:id', ver, (p) => obtenerCompra(db, id(p)));
  r.put('/:id/factura', cargar, (p) => editarFacturaCompra(db, id(p), datos(p), autor(p)).compra);
  r.post('/:id/anular', cargar, (p) => anularCompra(db, id(p), datos(p).motivo, autor(p)).compra);
  return r;
}
