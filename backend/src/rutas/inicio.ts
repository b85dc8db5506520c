/*
 * Builds a router whose handlers hand each request to the library functions and answer with what
 * those return. Where a guard stands between a path and its handler, it runs first, and a refusal
 * there keeps the handler from running. Routes that depend on who is asking take the user from the
 * request through usuarioDe, not from the body. All handlers share the one db given when the
 * router is built.
 */
import { alcanza, type Modulo, type Nivel } from '#shared/permisos.ts';
import type { ResumenSemanal } from '#shared/semanal.ts';
import type { Base } from '../db/conexion.ts';
import { estadoLectura } from '../lib/archivos/lectura.ts';
import { leerComercio } from '../lib/nucleo/comercio.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../lib/nucleo/errores.ts';
import type { Usuario } from '../lib/nucleo/usuarios.ts';
import { marcarRevisada } from '../lib/reportes/diferencias.ts';
import { paraRevisar } from '../lib/reportes/paraRevisar.ts';
import { cambiarPrimerosPasos, primerosPasos } from '../lib/reportes/primerosPasos.ts';
import { resumenSemanal } from '../lib/reportes/semanal.ts';
import { requiereDueno, usuarioDe } from '../middleware/guardias.ts';
import { type Guardia, Router } from './router.ts';

export function rutasInicio(db: Base): Router {
  const r = Router();
  const verSemana = duenoO('reportes', 'ver', 'Esto lo ve el dueño o quien ve los reportes.');
  const revisar = duenoO('ventas', 'editar', 'Esto lo revisa el dueño.');

  r.get('/asistente', () => estadoLectura(db, { refrescar: false }));
  r.get('/primeros-pasos', requiereDueno('Esto lo ve el dueño.'), () => primerosPasos(db));
  r.put('/primeros-pasos', requiereDueno('Esto lo cambia el dueño.'), (p) =>
    cambiarPrimerosPasos(db, campos(p.body)),
  );
  r.get('/semana', verSemana, (p) => laSemana(db, usuarioDe(p)));
  r.get('/revisar', (p) => paraRevisar(db, usuarioDe(p)));
  r.post('/diferencias/:id/revisada', revisar, (p) =>
    marcarRevisada(db, idDelCamino(p.params.id), usuarioDe(p).id),
  );
  return r;
}

/** All that the chat message is made of. */
export interface Semana {
  comercio: string;
  resumen: ResumenSemanal;
}

/**
 * The permissions also choose the blocks: somebody with reportes alone gets clientes and productos
 * as false, while reportes is true for whoever got past the guard of /semana. Without a stored
 * shop the name is an empty string.
 */
async function laSemana(db: Base, { permisos }: Usuario): Promise<Semana> {
  const ve = (modulo: Modulo) => alcanza(permisos[modulo], 'ver');
  const bloques = { reportes: ve('reportes'), clientes: ve('clientes'), productos: ve('productos') };
  return { comercio: leerComercio(db)?.nombre ?? '', resumen: await resumenSemanal(db, bloques) };
}

/** An owner holds every level. */
function duenoO(modulo: Modulo, nivel: Nivel, mensaje: string): Guardia {
  // The level is looked up on each request, so one guard built at start serves every user.
  return (p) => {
    if (!alcanza(usuarioDe(p).permisos[modulo], nivel)) throw new ErrorUsuario(mensaje, undefined, 403);
  };
}
