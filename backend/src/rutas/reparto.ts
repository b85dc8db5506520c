/*
 * Serves the delivery route sheets: listing, building, loading, settling stop by stop and closing.
 * The feature switch is checked before any route, then the permission, and then the handler reads
 * its ids and calls the library. Three of the writes also start a send of presale data once their
 * change is made, without holding back the answer.
 */
import type { Base } from '../db/conexion.ts';
import { crearLibro } from '../lib/archivos/planilla/index.ts';
import { enviarPreventa } from '../lib/distribucion/preventa/enviar.ts';
import { alcanzarMensajes } from '../lib/distribucion/preventa/mensajes.ts';
import {
  exportarHojas,
  listarHojas,
  obtenerHoja,
  resumenReparto,
  sugerenciasReparto,
} from '../lib/distribucion/reparto/ficha.ts';
import { anularHoja, cerrarCarga, guardarHoja } from '../lib/distribucion/reparto/hojas.ts';
import {
  cerrarRendicion,
  confirmarInformeChofer,
  rendirParada,
  verCorreccion,
} from '../lib/distribucion/reparto/rendicion.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { enviarXlsx } from './descargas.ts';
import { creado, etapa, type Peticion, Router } from './router.ts';

/** Route sheets, from their building to their settlement. */
export function rutasReparto(db: Base): Router {
  const r = Router();
  const ver = requiere('reparto', 'ver', 'ver el reparto');
  const editar = requiere('reparto', 'editar', 'armar el reparto');
  const id = (p: Peticion) => idDelCamino(p.params.id, 'esa hoja de ruta');
  const parada = (p: Peticion) => idDelCamino(p.params.parada, 'esa parada');
  // Passes a sheet through unchanged and starts a send on the way. Its argument is evaluated
  // first, so the change is already made when the send begins, and a change that throws sends
  // nothing. The promise isn't awaited, so the user doesn't wait for it.
  const alCelular = <Hoja>(hoja: Hoja) => {
    void enviarPreventa(db, true);
    return hoja;
  };

  r.express.use(etapa(requiereFuncion(db, 'reparto')));
  r.get('/', ver, (p) => listarHojas(db, { ver: p.query.ver }));
  // The fixed paths from here to `/sugerencias` must stay above `/:id`, which would otherwise
  // match them.
  r.get('/exportar', ver, async (p) =>
    enviarXlsx('Reparto', await crearLibro([exportarHojas(db, p.query.ver, p.query.solo)])),
  );
  r.get('/resumen', ver, () => resumenReparto(db));
  r.get('/sugerencias', ver, () => sugerenciasReparto(db));
  r.get('/:id', ver, (p) => obtenerHoja(db, id(p)));
  // A null id means a new sheet. The PUT below calls the same function with the id of an existing
  // one.
  r.post('/', editar, (p) => creado(guardarHoja(db, null, campos(p.body), usuarioDe(p).id)));
  r.put('/:id', editar, (p) => guardarHoja(db, id(p), campos(p.body), usuarioDe(p).id));
  r.post('/:id/anular', editar, (p) => anularHoja(db, id(p), usuarioDe(p).id));
  r.post('/:id/salida', editar, (p) => alCelular(cerrarCarga(db, id(p), usuarioDe(p), funcionesActivas(db))));
  r.post('/:id/paradas/:parada/rendir', editar, (p) =>
    alCelular(rendirParada(db, id(p), parada(p), campos(p.body), usuarioDe(p), funcionesActivas(db))),
  );
  r.post('/:id/paradas/:parada/confirmar-celular', editar, async (p) => {
    // This is awaited before confirming, so the confirmation works on whatever it has brought in.
    // If it fails, nothing is confirmed.
    await alcanzarMensajes(db);
    const { fecha } = campos(p.body);
    return alCelular(confirmarInformeChofer(db, id(p), parada(p), usuarioDe(p), funcionesActivas(db), fecha));
  });
  // Marking a correction as seen returns directly, without `alCelular`, so it starts no send.
  r.post('/:id/paradas/:parada/correccion-vista', editar, (p) =>
    verCorreccion(db, id(p), parada(p), campos(p.body).fecha),
  );
  r.post('/:id/rendir', editar, (p) => cerrarRendicion(db, id(p), campos(p.body), usuarioDe(p).id));
  return r;
}
