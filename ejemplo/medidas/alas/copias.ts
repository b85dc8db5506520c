/*
 * Times making a copy of the database and compressing and sealing one, and lists the same work as
 * tasks along with closing the envelope. The files go next to the database, and one key made at
 * load serves for all the sealing. The image has to be written before it can be measured or
 * sealed.
 */
import { randomBytes } from 'node:crypto';
import { createReadStream, createWriteStream, rmSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { createGzip } from 'node:zlib';
import Database from 'better-sqlite3';
import { copiarAparte } from '#servidor/db/aparte.ts';
import type { Base } from '#servidor/db/conexion.ts';
import { hacerCopia } from '#servidor/lib/copias/enEstaPc.ts';
import { armarSobre, cifrarArchivo } from '#servidor/lib/copias/nube/cifrado.ts';
import type { Ala, Dueno, Medida, Tarea } from '../ala.ts';
import { supermercado } from '../comun.ts';

export const COPIAS: Ala = { local: supermercado, tiempos, tareas };

const CLAVE = randomBytes(32);

const junto = (db: Base, nombre: string) => join(dirname(db.name), nombre);

async function tiempos(db: Base): Promise<Medida[]> {
  const imagen = junto(db, 'imagen.db');
  // Awaited before the list is built, since a title below reads the size of this file.
  await copiarAparte(db.name, imagen);
  return [
    {
      que: 'Hacer una copia',
      veces: 3,
      hacer: () => hacerCopia(db, 'manual'),
      async piso(vez) {
        // The round is part of the name, so each backup goes to a file of its own.
        const destino = junto(db, `piso-${vez}.db`);
        await db.backup(destino);
        const copia = new Database(destino, { readonly: true });
        // Reads the finished copy through, so that the piso includes a check and not just the
        // writing.
        copia.pragma('quick_check');
        copia.close();
      },
    },
    {
      que: `Comprimir y sellar una copia de ${Math.round(statSync(imagen).size / 2 ** 20)} MB`,
      veces: 3,
      conMemoria: true,
      hacer: () => cifrarArchivo(imagen, `${imagen}.tvl`, CLAVE),
      piso: () =>
        pipeline(createReadStream(imagen), createGzip({ level: 6 }), createWriteStream(`${imagen}.gz`)),
    },
  ];
}

function tareas(db: Base, dueno: Dueno): Tarea[] {
  const imagen = junto(db, 'imagen.db');
  return [
    { que: 'Hacer y revisar una copia', hacer: () => dueno.post('/copias/ahora', {}, 'copias') },
    {
      que: 'Preparar la copia para internet',
      // Removes the image left by an earlier run; force keeps a missing file from raising an
      // error.
      preparar: () => rmSync(imagen, { force: true }),
      async hacer() {
        await copiarAparte(db.name, imagen);
        await cifrarArchivo(imagen, `${imagen}.tvl`, CLAVE);
        // The size is read from the sealed file, so a missing one would raise an error here.
        return () => statSync(`${imagen}.tvl`).size;
      },
    },
    {
      que: 'Cerrar el sobre con el código de rescate',
      async hacer() {
        const { sobre } = await armarSobre(CLAVE, 'ABCD-EFGH-JKLM');
        return () => sobre.length;
      },
    },
  ];
}
