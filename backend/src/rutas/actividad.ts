/*
 * Lists the activity log and undoes single changes, each time limited to what the person asking
 * may see or do. Listing filters twice: cost changes are left out in the query, and differences
 * are removed from the entries already read.
 */
import { veDiferencias } from '#shared/permisos.ts';
import type { Base } from '../db/conexion.ts';
import { sinDiferencia } from '../lib/caja/caja.ts';
import { controlarDerecho, deshacer, listarActividad } from '../lib/nucleo/auditoria.ts';
import { enteroEntre, idDe, idDelCamino } from '../lib/nucleo/entrada.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import { CAMBIO_DE_COSTOS, costosDelDueno, esCambioDeCostos, verCostos } from '../lib/rodados/costos.ts';
import { requiere, usuarioDe } from '../middleware/guardias.ts';
import { type Guardia, type Peticion, Router } from './router.ts';

export function rutasActividad(db: Base): Router {
  const r = Router();
  const ver = requiere('actividad', 'ver', 'ver la actividad');
  const editar = requiere('actividad', 'editar', 'deshacer cambios');
  const cambio = (p: Peticion) => idDelCamino(p.params.id, 'ese cambio');
  // The list hides cost changes from whoever can't see costs, but their ids can still be sent
  // here, so undoing checks again.
  const costosAparte: Guardia = (p) => {
    if (!verCostos(usuarioDe(p)) && esCambioDeCostos(db, cambio(p))) throw costosDelDueno();
  };
  const loPuedeHacer: Guardia = (p) => controlarDerecho(db, cambio(p), usuarioDe(p));

  r.get('/', ver, (p) => {
    const quien = usuarioDe(p);
    const ocultas = verCostos(quien) ? undefined : CAMBIO_DE_COSTOS;
    const limite = enteroEntre(p.query.limite, 1, 500, 100);
    const cambios = listarActividad(db, limite, idDe(p.query.antesDe), { quien, ocultas });
    const funciones = funcionesActivas(db);
    // The entries stay in the list, each passed through `sinDiferencia`, when this person may not
    // see differences given the functions in use.
    return veDiferencias(quien, (f) => funciones.has(f)) ? cambios : cambios.map(sinDiferencia);
  });
  r.post('/:id/deshacer', editar, costosAparte, loPuedeHacer, (p) =>
    deshacer(db, cambio(p), usuarioDe(p).id),
  );
  return r;
}
