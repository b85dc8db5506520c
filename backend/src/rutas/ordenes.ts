/*
 * Builds the router through which work orders and the workshop's settings are read and changed. A
 * route passes its permission guard, turns raw path, query or body values into plain arguments
 * with `idDelCamino`, `texto` or `campos`, and hands them with the shared `db` to a library
 * function, so the rules about orders stay out of here. The feature guard comes first, then the
 * fixed paths, then those with `:id`. That order matters, since `/:id` would also match words such
 * as `personas`.
 */
import { texto } from '#shared/formato.ts';
import { veLaLista } from '#shared/permisos.ts';
import type { Base } from '../db/conexion.ts';
import { campos, diasPedidos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import {
  guardarComisionPersona,
  guardarValorHora,
  leerValorHora,
  manoDeObraPorMecanico,
  personasConComision,
} from '../lib/oficios/manoDeObra.ts';
import { crearAseguradora, listarAseguradoras } from '../lib/oficios/ordenes/aseguradoras.ts';
import { ordenParaCaja } from '../lib/oficios/ordenes/cobro.ts';
import { cambiarEstadoOrden, marcarAvisoListo } from '../lib/oficios/ordenes/estados.ts';
import { listarOrdenes, obtenerOrden } from '../lib/oficios/ordenes/ficha.ts';
import { crearOrden, guardarOrden } from '../lib/oficios/ordenes/guardar.ts';
import { guardarConfigRecepcion, leerConfigRecepcion } from '../lib/oficios/ordenes/recepcion.ts';
import {
  guardarServicePorDefecto,
  leerServicePorDefecto,
  serviceAlTerminar,
} from '../lib/oficios/service.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { configurador } from './configurar.ts';
import { creado, etapa, hecho, type Peticion, Router } from './router.ts';

/** Work orders and the workshop's settings. The sale that charges one goes through the sales' routes. */
export function rutasOrdenes(db: Base): Router {
  const r = Router();
  const ver = requiere('ordenes', 'ver', 'ver las órdenes de trabajo');
  const editar = requiere('ordenes', 'editar', 'cambiar las órdenes de trabajo');
  const configurar = configurador(db);
  const id = (p: Peticion) => idDelCamino(p.params.id, 'esa orden');
  const quien = (p: Peticion) => usuarioDe(p).id;

  // Express runs handlers in the order they were registered, so this has to stay above the routes.
  // One placed before it would answer even with `ordenes_trabajo` switched off.
  r.express.use(etapa(requiereFuncion(db, 'ordenes_trabajo')));
  r.get('/service', ver, () => leerServicePorDefecto(db));
  // `configurar` gives back several handlers, hence the spread. The text is the name of the
  // setting, and the callback does the saving.
  r.put(
    '/service',
    ...configurar('el service por defecto', (p) => guardarServicePorDefecto(db, campos(p.body))),
  );
  r.get('/recepcion', ver, () => leerConfigRecepcion(db));
  r.put(
    '/recepcion',
    ...configurar('la planilla de recepción', (p) => guardarConfigRecepcion(db, campos(p.body))),
  );
  r.get('/valor-hora', ver, () => ({ valorHoraCentavos: leerValorHora(db) }));
  r.put(
    '/valor-hora',
    ...configurar('el valor de la hora', (p) => ({
      valorHoraCentavos: guardarValorHora(db, campos(p.body).valorHoraCentavos),
    })),
  );

  r.get('/aseguradoras', ver, () => listarAseguradoras(db));
  // Both guards must pass: editing orders is not enough without also being allowed to edit
  // customers.
  r.post('/aseguradoras', editar, requiere('clientes', 'editar', 'cargar una aseguradora'), (p) =>
    creado(crearAseguradora(db, campos(p.body), quien(p))),
  );
  // Only the names go out here, because seeing orders is enough to ask. The full records from the
  // same function need the reports permission in the route below.
  r.get('/personas', ver, () => personasConComision(db).map((p) => p.nombre));
  r.get('/comisiones', requiere('reportes', 'ver', 'ver las comisiones'), () => personasConComision(db));
  r.put('/comisiones', requiere('usuarios', 'editar', 'cambiar las comisiones'), (p) =>
    guardarComisionPersona(db, campos(p.body), quien(p)),
  );
  r.get('/mecanicos', requiere('reportes', 'ver', 'ver la mano de obra por mecánico'), (p) =>
    manoDeObraPorMecanico(db, texto(p.query.desde), texto(p.query.hasta)),
  );

  // The default covers only a missing `estado`; an empty `?estado=` reaches `listarOrdenes` as an
  // empty string.
  r.get('/', ver, ({ query: { estado = 'abiertas', q, dias } }) =>
    listarOrdenes(db, { estado, q, dias: diasPedidos(dias, 60) }),
  );
  // The active features are read on each request, so switching one on or off takes effect without
  // building the router again.
  r.post('/', editar, (p) => creado(crearOrden(db, campos(p.body), quien(p), funcionesActivas(db))));
  r.get('/:id', ver, (p) => obtenerOrden(db, id(p)));
  r.put('/:id', editar, (p) => guardarOrden(db, id(p), campos(p.body), quien(p)));
  r.post('/:id/estado', editar, (p) =>
    cambiarEstadoOrden(db, id(p), campos(p.body), quien(p), funcionesActivas(db)),
  );
  r.post('/:id/avisado', ver, (p) => marcarAvisoListo(db, id(p)), hecho);
  r.get('/:id/service-sugerido', ver, (p) => serviceAlTerminar(db, obtenerOrden(db, id(p))));
  r.get('/:id/caja', requiere('ventas', 'ver', 'cobrar'), (p) => {
    const orden = ordenParaCaja(db, id(p), quien(p), funcionesActivas(db));
    if (veLaLista('productos', usuarioDe(p).permisos)) return orden;
    // Whoever may not see the product list gets the items without `costo`. The destructuring
    // copies each item, so the object that `ordenParaCaja` returned is left as it was.
    return { ...orden, items: orden.items.map(({ costo: _, ...item }) => item) };
  });
  return r;
}
