/*
 * Serves pets, the reminders of their doses and the repurchase notices over HTTP. A request passes
 * the `mascotas` gate, then the right to see or change customers, then on some routes a narrower
 * feature, and only then reaches a library function, with its ids and author already read.
 * Handlers return plain values; `creado` and `hecho` shape the answers that aren't simply sent
 * back.
 */
import { texto } from '#shared/formato.ts';
import type { Base } from '../db/conexion.ts';
import { campos, diasPedidos, idDe, idDelCamino } from '../lib/nucleo/entrada.ts';
import { bajaMascota, guardarMascota, listarMascotas, mascotasDe } from '../lib/oficios/mascotas/mascotas.ts';
import { avisoRecompra, recompras } from '../lib/oficios/mascotas/recompra.ts';
import {
  aplicarRecordatorio,
  avisoRecordatorio,
  crearRecordatorio,
  quitarRecordatorio,
  recordatoriosDe,
  recordatoriosProximos,
} from '../lib/oficios/mascotas/recordatorios.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { creado, etapa, hecho, type Peticion, Router } from './router.ts';

/** The customers' pets, their doses and their food. */
export function rutasMascotas(db: Base): Router {
  const r = Router();
  const ver = requiere('clientes', 'ver', 'ver las mascotas');
  const cambiar = requiere('clientes', 'editar', 'cambiar las mascotas');
  const conDosis = requiereFuncion(db, 'recordatorios_sanitarios');
  const conRecompra = requiereFuncion(db, 'aviso_recompra');
  const mascota = (p: Peticion) => idDelCamino(p.params.id, 'esa mascota');
  const recordatorio = (p: Peticion) => idDelCamino(p.params.id, 'ese recordatorio');
  const datos = (p: Peticion) => campos(p.body);
  const autor = (p: Peticion) => usuarioDe(p).id;
  // Falls back to 7 days and stops at the ceiling each route gives: `?dias=90` becomes 60 for the
  // doses.
  const dias = (p: Peticion, hasta: number) => diasPedidos(p.query.dias, 7, hasta);

  r.express.use(etapa(requiereFuncion(db, 'mascotas')));
  r.get('/recordatorios', ver, conDosis, (p) => recordatoriosProximos(db, dias(p, 60)));
  r.post('/recordatorios', cambiar, conDosis, (p) =>
    creado({ id: crearRecordatorio(db, datos(p), autor(p)) }),
  );
  r.post('/recordatorios/:id/aplicado', cambiar, (p) => ({
    id: aplicarRecordatorio(db, recordatorio(p), datos(p), autor(p)),
  }));
  // Marking a notice as given asks only for `ver`, so an employee who can't edit customers can
  // still do it.
  r.post('/recordatorios/:id/avisado', ver, (p) => avisoRecordatorio(db, recordatorio(p)), hecho);
  r.post(
    '/recordatorios/:id/quitar',
    cambiar,
    (p) => quitarRecordatorio(db, recordatorio(p), autor(p)),
    hecho,
  );

  r.get('/recompras', ver, conRecompra, (p) => recompras(db, dias(p, 30)));
  const avisar = (p: Peticion) => avisoRecompra(db, idDe(datos(p).clienteId), idDe(datos(p).productoId));
  r.post('/recompras/avisado', ver, avisar, hecho);

  // A customer id wins over the text: with both, `q` is ignored. An empty `clienteId` counts as
  // none and falls to the search.
  r.get('/', ver, ({ query: { clienteId, q } }) =>
    clienteId ? mascotasDe(db, idDe(clienteId)) : listarMascotas(db, texto(q)),
  );
  // The null id stands for a new pet; the PUT below passes an existing one to the same function.
  r.post('/', cambiar, (p) => creado(guardarMascota(db, null, datos(p), autor(p))));
  r.put('/:id', cambiar, (p) => guardarMascota(db, mascota(p), datos(p), autor(p)));
  r.post('/:id/baja', cambiar, (p) => bajaMascota(db, mascota(p), autor(p)), hecho);
  r.get('/:id/recordatorios', ver, (p) => recordatoriosDe(db, mascota(p)));
  return r;
}
