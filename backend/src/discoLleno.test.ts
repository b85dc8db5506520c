/*
 * Checks what happens when there is no room to write: on the disk of the database, on that of the
 * main PC as a register sees it, and on the console. The first two fill the disk through
 * `llenarDisco`, whose result makes room again. The others provoke the failure by other means, a
 * deferred foreign key and the device /dev/full.
 */
import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { llenarDisco } from '#pruebas/disco.ts';
import { cajaAMano, principalDePrueba } from '#pruebas/red.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { fila, sql } from './db/sql.ts';

test('a change that finds no room says so, leaves nothing, and goes through later', async () => {
  const { db, dueno } = await comercioDePrueba();
  const cargar = () => dueno.post('/productos', { nombre: 'Pan', stockInicial: 5 });
  const liberar = llenarDisco(db);
  expect(await cargar()).toMatchObject({
    estado: 507,
    cuerpo: { error: { mensaje: 'El disco está lleno: esta operación no se guardó.' } },
  });
  // The product must not be there after the refusal, and the same request must then get id 1, as
  // if the first had never been made.
  expect((await dueno.get('/productos')).cuerpo.total).toBe(0);
  liberar();
  expect((await cargar()).cuerpo).toMatchObject({ id: 1, stock: 5 });
});

test("a register says that it is the main PC's disk", async () => {
  const principal = await principalDePrueba();
  const caja = await cajaAMano(principal);
  await caja.entrar();
  const liberar = llenarDisco(principal.db);
  const { error } = (await caja.pedir('POST', '/api/productos', { nombre: 'Pan', stockInicial: 5 })).cuerpo;
  // Room is made before the check, so a failed expectation doesn't leave the disk full.
  liberar();
  expect(error.mensaje).toBe('El disco de la PC principal está lleno: esta operación no se guardó.');
});

// A held sale is taken back this way. A deferred key fails where a full disk does: at the commit.
test("a write that gives a row back doesn't pass for done when its commit fails", () => {
  const db = baseDePrueba();
  db.exec('CREATE TABLE notas (autor REFERENCES usuarios (id) DEFERRABLE INITIALLY DEFERRED)');
  // The insert gives its row before the key is checked, so the error only shows if `fila` runs the
  // statement to its end.
  expect(() => fila(db, sql`INSERT INTO notas VALUES (99) RETURNING autor`)).toThrow('FOREIGN KEY');
});

test.runIf(existsSync('/dev/full'))('the log ends no process whose console has no room either', () => {
  // The three errors are written 10, 20 and 30 ms after the start, so the later ones meet a
  // console that has already failed.
  const guion = `
    import { iniciarRegistro, registro } from '${join(import.meta.dirname, 'lib/nucleo/registro.ts')}';
    iniciarRegistro('${carpetaDePrueba()}');
    for (const espera of [1, 2, 3]) setTimeout(() => registro.error('Sin lugar'), espera * 10);`;
  // With `sh -c` the first argument after the script is `$0`, here the path of Node. It reads the
  // program from its standard input, and its error output goes to a device where every write fails
  // for lack of space.
  const orden = '"$0" --import tsx --input-type=module 2>/dev/full';
  expect(spawnSync('sh', ['-c', orden, process.execPath], { input: guion }).status).toBe(0);
});
