/*
 * Times a full start and stop of the service against merely opening its database, reading the
 * settings and closing it. The two requests in `tareas` need the service already running.
 */
import { dirname } from 'node:path';
import Database from 'better-sqlite3';
import { crearServidor } from '#servidor/servidor.ts';
import { PIN_DUENO } from '../../tienda.ts';
import type { Ala } from '../ala.ts';
import { supermercado } from '../comun.ts';

export const NUCLEO: Ala = {
  local: supermercado,

  tiempos: (db) => [
    {
      que: 'Abrir el servicio',
      veces: 5,
      // As in the morning, when nobody else has the file open.
      preparar: () => db.close(),
      async hacer() {
        // Given the folder and not the connection, the service opens the file itself. Waiting for
        // `cerrar` leaves it closed for the next run.
        const servidor = crearServidor({
          carpetaDatos: dirname(db.name),
          urlServicio: null,
          modo: 'desarrollo',
        });
        await servidor.iniciar();
        await servidor.cerrar();
      },
      piso() {
        // Opens the same file anew, since `db` has been closed by then.
        const sola = new Database(db.name);
        sola.pragma('journal_mode = WAL');
        sola.prepare('SELECT * FROM ajustes').all();
        sola.close();
      },
    },
  ],

  tareas: (_db, dueno) => [
    { que: 'Ver la actividad', hacer: () => dueno.get('/actividad?limite=500') },
    {
      que: 'Entrar con el PIN',
      hacer: () => dueno.post('/ingresar', { usuarioId: dueno.id, pin: PIN_DUENO }, 'token'),
    },
  ],
};
