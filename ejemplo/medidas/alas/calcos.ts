/*
 * Gives darCalco up to 2000 active vehicles and describes two tasks around the same upload. Both
 * await enviarCalcos and hand back a function that counts the calcos with an ultimoHash.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { columna, sql, transaccion } from '#servidor/db/sql.ts';
import { darCalco } from '#servidor/lib/enLinea/calcos/calco.ts';
import { enviarCalcos } from '#servidor/lib/enLinea/calcos/enviar.ts';
import { leerCalcos, olvidarPaginas } from '#servidor/lib/enLinea/calcos/estado.ts';
import type { Ala, Dueno, Tarea } from '../ala.ts';
import { servicioLiviano } from '../banco/servicioLiviano.ts';
import { ORDENES } from './ordenes.ts';

export const CALCOS: Ala = { local: ORDENES.local, tiempos: () => [], tareas };

const CUANTOS = 2000;

async function tareas(db: Base, dueno: Dueno): Promise<Tarea[]> {
  await servicioLiviano(db, {});
  const vehiculos = columna<number>(
    db,
    sql`SELECT id FROM vehiculos WHERE activo = 1 ORDER BY id DESC LIMIT ${CUANTOS}`,
  );
  // The loop over the vehicles shares one transaction, so there is no commit per vehicle.
  transaccion(db, () => {
    for (const id of vehiculos) darCalco(db, id, dueno.id);
  });
  async function hacer() {
    await enviarCalcos(db);
    return () => Object.values(leerCalcos(db).porVehiculo).filter((calco) => calco.ultimoHash).length;
  }
  // Only the first task calls olvidarPaginas beforehand. The second starts from what the first
  // left behind, so their order matters.
  return [
    { que: `Subir las páginas de ${CUANTOS} calcos`, preparar: () => olvidarPaginas(db), hacer },
    { que: `Revisar ${CUANTOS} calcos sin cambios`, hacer },
  ];
}
