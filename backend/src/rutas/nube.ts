/*
 * Serves the internet copy, the release notes, the problem reports and the recovery of a business
 * from its copy. The copy's routes chain their steps: session, owner check, action, and last the
 * state, so the answer describes what the action left behind. Reports ask for no session, and
 * recovery is gated instead by the business not being set up yet.
 */
import type { Config } from '../config.ts';
import type { Base } from '../db/conexion.ts';
import { activarCopiaNube, estadoCopiaNube } from '../lib/copias/nube/estado.ts';
import { REEMPLAZADA } from '../lib/copias/nube/llamadas.ts';
import { buscarCopiasNube, exigirSinConfigurar, restaurarDesdeNube } from '../lib/copias/nube/recuperar.ts';
import { sobreSellado } from '../lib/copias/nube/sobre.ts';
import { retomarCopias, subirCopiaNube } from '../lib/copias/nube/subir.ts';
import { crearReporte, ultimoReporte } from '../lib/enLinea/reportesDeError.ts';
import { campos } from '../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../lib/nucleo/errores.ts';
import { configServicio } from '../lib/nucleo/servicioEnLinea.ts';
import type { Sesiones } from '../lib/nucleo/sesiones.ts';
import { marcarNovedadesVistas, novedadesSinVer } from '../lib/reportes/novedades.ts';
import { autenticar } from '../middleware/guardias.ts';
import { soloDueno } from './equipo.ts';
import { hecho, type Peticion, Router } from './router.ts';

/** The copy on the internet, the release notes and the reports of a problem. Each route says who may use it. */
export function rutasNube(db: Base, sesiones: Sesiones, config: Config): Router {
  const r = Router();
  const entrar = autenticar(db, sesiones);
  const sinConfigurar = () => exigirSinConfigurar(db);
  // `sobreSellado` has to finish before the state is read, and a rejection there keeps the state
  // from being read at all.
  const estado = () => sobreSellado(db).then(() => estadoCopiaNube(db));
  const activar = (p: Peticion) => activarCopiaNube(db, campos(p.body).activa);

  r.get('/copia', entrar, soloDueno('ver la copia en la nube'), estado);
  r.put('/copia', entrar, soloDueno('cambiar la copia en la nube'), activar, estado);
  r.post('/copia/ahora', entrar, soloDueno('subir la copia'), () => subirAhora(db), estado);

  r.post('/copia/retomar', entrar, soloDueno('subir la copia'), () => retomarCopias(db), estado);

  r.get('/novedades', entrar, () => novedadesSinVer(db, config.version));
  r.post('/novedades/vistas', entrar, () => marcarNovedadesVistas(db, config.version), hecho);

  r.post('/reporte', (p) => crearReporte(db, config.version, campos(p.body)));
  r.get('/reporte/ultimo', () => ultimoReporte(db));

  // There is no session to ask for before the set-up, so `sinConfigurar` takes the place of
  // `entrar` here, and again on the restore itself.
  r.post('/recuperar/buscar', sinConfigurar, (p) =>
    buscarCopiasNube(configServicio(db), campos(p.body).codigo),
  );
  r.post('/recuperar', sinConfigurar, (p) => {
    const { codigo, copiaId } = campos(p.body);
    return restaurarDesdeNube(db, configServicio(db), codigo, copiaId);
  });
  return r;
}

/**
 * The outcome is judged by the `ultimoError` that the upload leaves in the state: null means
 * success, and the route goes on to answer with `estado`. Otherwise it throws, and the replaced
 * copy is asked about first because its remedy is another one than checking the connection.
 */
async function subirAhora(db: Base): Promise<void> {
  await subirCopiaNube(db, true);
  if (estadoCopiaNube(db).ultimoError === null) return;
  if (estadoCopiaNube(db).reemplazada) {
    throw new ErrorUsuario(`${REEMPLAZADA}.`, 'Si el comercio sigue en esta PC, tocá «Seguir en esta PC».');
  }
  throw new ErrorUsuario(
    'No se pudo subir la copia a internet.',
    'Revisá la conexión. Se vuelve a intentar sola cada hora.',
  );
}
