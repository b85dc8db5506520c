/*
 * Puts the electronic invoicing library behind HTTP: a route passes its permission guard, then
 * hands the database and its input to a library call. Changes also carry the author's id. Three
 * routes may wake the queue of waiting vouchers: saving data, loading a certificate and a
 * successful probe.
 */
import type { Base } from '../db/conexion.ts';
import { archivoDelPedido, cargarCertificado, pedirCertificado } from '../lib/arca/certificado.ts';
import { avisarNuevaFactura } from '../lib/arca/cola.ts';
import { probarConexion } from '../lib/arca/conexion.ts';
import { estadoArca, guardarDatosArca } from '../lib/arca/configuracion.ts';
import { campos } from '../lib/nucleo/entrada.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { etapa, type Peticion, Respuesta, Router } from './router.ts';

export function rutasArca(db: Base): Router {
  const r = Router();
  const ver = requiere('configuracion', 'ver', 'ver la factura electrónica');
  const editar = requiere('configuracion', 'editar', 'configurar la factura electrónica');
  const autor = (p: Peticion) => usuarioDe(p).id;
  /** The last step of a change that may let the waiting vouchers go. */
  const destrabar = () => {
    // Read after the change, and returned as the answer in place of what the earlier step gave.
    const estado = estadoArca(db);
    if (estado.lista) avisarNuevaFactura(db);
    return estado;
  };

  // Must stay above the routes, so that none is reached while the function is off.
  r.express.use(etapa(requiereFuncion(db, 'factura_electronica')));
  r.get('/estado', ver, () => estadoArca(db));
  r.put('/datos', editar, (p) => guardarDatosArca(db, campos(p.body), autor(p)), destrabar);
  // Only a literal true replaces; 'true' or 1 does not.
  r.post('/pedido', editar, (p) => pedirCertificado(db, campos(p.body).reemplazar === true, autor(p)));
  r.get('/pedido', ver, () => enviarPedido(archivoDelPedido(db)));
  r.post('/certificado', editar, (p) => cargarCertificado(db, campos(p.body).contenido, autor(p)), destrabar);
  r.post('/probar', ver, async () => {
    const prueba = await probarConexion(db);
    if (prueba.bien) avisarNuevaFactura(db);
    return prueba;
  });
  return r;
}

function enviarPedido({ nombre, csr }: { nombre: string; csr: string }): Respuesta {
  return new Respuesta((res) => {
    res.attachment(nombre).setHeader('Content-Type', 'application/pkcs10').end(csr);
  });
}
