/*
 * Offers the agenda over HTTP: listing, booking, moving and marking appointments, and the services
 * they can be booked for. A request passes the check on the functions, then the right to see or to
 * edit, and then goes to the functions in `lib/oficios` with the database and, for most changes,
 * the id of the user.
 */
import type { Base } from '../db/conexion.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import { crearServicio, serviciosPeluqueria } from '../lib/oficios/servicios.ts';
import {
  avisoTurno,
  cambiarEstadoTurno,
  guardarTurno,
  listarTurnos,
  obtenerTurno,
} from '../lib/oficios/turnos.ts';
import { algunaFuncion, requiere, usuarioDe } from '../middleware/guardias.ts';
import { creado, etapa, hecho, type Peticion, Router } from './router.ts';

/** The appointments of a groomer or of a workshop. */
export function rutasTurnos(db: Base): Router {
  const r = Router();
  const ver = requiere('turnos', 'ver', 'ver la agenda');
  const editar = requiere('turnos', 'editar', 'dar turnos');
  const id = (p: Peticion) => idDelCamino(p.params.id, 'ese turno');
  const quien = (p: Peticion) => usuarioDe(p).id;

  // Either function is enough, so groomers and workshops share these routes. It has to come before
  // them to cover them.
  r.express.use(etapa(algunaFuncion(db, 'turnos_peluqueria', 'turnos_taller')));
  // Without `hasta` the range ends where it starts, so `desde=2026-03-31` alone lists that one
  // day.
  r.get('/', ver, ({ query: { desde, hasta = desde } }) => listarTurnos(db, desde, hasta));
  // Has to stand above `/:id`, which would otherwise take the word `servicios` for an id.
  r.get('/servicios', ver, () => serviciosPeluqueria(db, funcionesActivas(db)));
  r.post('/servicios', editar, (p) =>
    creado(crearServicio(db, campos(p.body), quien(p), funcionesActivas(db))),
  );
  r.get('/:id', ver, (p) => obtenerTurno(db, id(p)));
  // A null id makes `guardarTurno` create the appointment; the PUT below passes the id and changes
  // it.
  r.post('/', editar, (p) => creado(guardarTurno(db, null, campos(p.body), quien(p))));
  r.put('/:id', editar, (p) => guardarTurno(db, id(p), campos(p.body), quien(p)));
  r.post('/:id/estado', editar, (p) => cambiarEstadoTurno(db, id(p), campos(p.body).estado, quien(p)));
  // The right to see the agenda is enough to note that the customer was told.
  r.post('/:id/avisado', ver, (p) => avisoTurno(db, id(p)), hecho);
  return r;
}
