/*
 * Connects the queue's paths to the functions that read and change it, taking each request through
 * the feature check, then the permission guard, then the handler. Reading needs ver on ordenes,
 * moving cars needs editar there, and changing the settings needs editar on configuracion. Changes
 * are passed the id of the user who asked.
 */
import type { Base } from '../db/conexion.ts';
import { campos, diasPedidos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import { guardarConfigLavadero, leerConfigLavadero } from '../lib/oficios/lavadero/config.ts';
import { entradaLavado } from '../lib/oficios/lavadero/entrada.ts';
import { cambiarEtapaLavado, cancelarLavado, retirarLavado } from '../lib/oficios/lavadero/etapas.ts';
import {
  filaLavadero,
  filaTele,
  lavadosRetirados,
  obtenerLavado,
  serviciosLavadero,
} from '../lib/oficios/lavadero/fila.ts';
import { datosPatente } from '../lib/oficios/lavadero/patente.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { creado, etapa, hecho, type Peticion, Router } from './router.ts';

/** The car wash's queue. A car's lines and its notice go through the routes of work orders. */
export function rutasLavadero(db: Base): Router {
  const r = Router();
  const ver = requiere('ordenes', 'ver', 'ver la fila del lavadero');
  const cargar = requiere('ordenes', 'editar', 'cargar autos en la fila');
  const configurar = requiere('configuracion', 'editar', 'cambiar la configuración del lavadero');
  const id = (p: Peticion) => idDelCamino(p.params.id, 'ese lavado');
  const quien = (p: Peticion) => usuarioDe(p).id;

  // Registered before the routes, so every one of them is behind the feature check.
  r.express.use(etapa(requiereFuncion(db, 'fila_lavado')));
  r.get('/', ver, () => filaLavadero(db));
  // Without dias in the query, one day is asked for.
  r.get('/retirados', ver, (p) => lavadosRetirados(db, diasPedidos(p.query.dias, 1)));
  r.get('/tele', ver, () => ({ fila: filaTele(db) }));
  r.get('/servicios', ver, () => serviciosLavadero(db));
  r.get('/config', ver, () => leerConfigLavadero(db));
  r.put('/config', configurar, (p) => guardarConfigLavadero(db, campos(p.body), quien(p)));
  r.get('/patente/:patente', ver, (p) => datosPatente(db, p.params.patente));
  r.post('/entrada', cargar, (p) =>
    creado(entradaLavado(db, campos(p.body), quien(p), funcionesActivas(db))),
  );
  // This pattern would also match /config or /tele, so the fixed paths have to be registered above
  // it.
  r.get('/:id', ver, (p) => obtenerLavado(db, id(p)));
  r.post('/:id/etapa', cargar, (p) => {
    // The change's id is laid beside the wash's own fields, so the caller gets the new state and
    // what it needs to undo the step in one flat object.
    const { lavado, cambioId } = cambiarEtapaLavado(db, id(p), campos(p.body), quien(p));
    return { ...lavado, cambioId };
  });
  r.post('/:id/retirar', cargar, (p) => retirarLavado(db, id(p), quien(p)));
  // The active functions are read on each request, so switching one takes effect without building
  // the router again.
  r.post('/:id/cancelar', cargar, (p) => cancelarLavado(db, id(p), quien(p), funcionesActivas(db)), hecho);
  return r;
}
