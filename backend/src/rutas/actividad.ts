import type { Base } from '../db/conexion.ts';
import { deshacer, listarActividad } from '../lib/nucleo/auditoria.ts';
import { enteroEntre, idDe } from '../lib/nucleo/entrada.ts';
import { requiere, usuarioDe } from '../middleware/guardias.ts';
import { Router } from './router.ts';

export function rutasActividad(db: Base): Router {
  const r = Router();
  const ver = requiere('actividad', 'ver', 'ver la actividad');
  const editar = requiere('actividad', 'editar', 'deshacer cambios');

  r.get('/', ver, (p) =>
    listarActividad(db, enteroEntre(p.query.limite, 1, 500, 100), idDe(p.query.antesDe)),
  );
  r.post('/:id/deshacer', editar, (p) => deshacer(db, idDe(p.params.id), usuarioDe(p).id));
  return r;
}
