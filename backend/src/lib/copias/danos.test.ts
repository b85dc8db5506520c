/*
 * Checks that a shop whose database file is damaged still opens, and that its owner can go back to
 * a copy. `conDano` makes one copy, changes the data after it, closes the server, harms the file
 * and starts another server on the same data folder. The tests then ask `/danos` for the copies,
 * restore one through `/danos/volver` and look at what came back. Rows written before and after
 * the copy tell the two states apart.
 */
import { readdirSync, truncateSync } from 'node:fs';
import { expect, test } from 'vitest';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { copiaManual, leerDe, negativa } from '#pruebas/copias.ts';
import { paginaDe, romperPagina } from '#pruebas/danos.ts';
import { comercioDePrueba, servidorDePrueba } from '#pruebas/servidor.ts';
import type { Base } from '../../db/conexion.ts';

const VENTA = { items: [{ varianteId: 1, cantidad: 1 }] };

/** A shop with its copies on a pendrive, which its next start finds with that page damaged. */
async function conDano(pagina: (db: Base) => number) {
  const antes = await comercioDePrueba();
  const { db, dueno, carpeta, codigoRescate } = antes;
  await dueno.put('/copias/carpeta', { carpeta: carpetaDePrueba() });
  await dueno.post('/productos', { nombre: 'Pan', precioCentavos: 100_00 });
  await copiaManual(dueno);
  // Missing from the copy, so a restore that worked shows Pan and no Leche.
  await dueno.post('/productos', { nombre: 'Leche' });
  db.exec("INSERT INTO puestos (id, nombre, clave, creado, activo) VALUES (1, 'Caja 2', '', '', 1)");
  // The page has to be looked up while the database is still open and whole.
  const rota = pagina(db);
  await antes.cerrar();
  // Pages count from 1, which leaves 0 free to mean the whole file: without a length,
  // `truncateSync` cuts it down to nothing.
  if (rota > 0) romperPagina(db.name, rota);
  else truncateSync(db.name);
  return { ...(await servidorDePrueba({ carpetaDatos: carpeta })), codigoRescate };
}

test.each<[string, (db: Base) => number]>([
  ['the first page', () => 1],
  [
    'a page of the schema',
    (db) =>
      Number(
        db
          .prepare("SELECT pageno FROM dbstat WHERE name = 'sqlite_schema' AND pagetype = 'leaf'")
          .pluck()
          .get(),
      ),
  ],
  ['the settings', (db) => paginaDe(db, 'ajustes')],
  ['the people', (db) => paginaDe(db, 'usuarios')],
  ['the sign-ins', (db) => paginaDe(db, 'sesiones')],
  ['the sales', (db) => paginaDe(db, 'ventas')],
  ['an index', (db) => paginaDe(db, 'ix_ventas_fecha')],
  ['everything', () => 0],
])('with %s damaged the program opens, and an owner of the copy goes back to it', async (_, pagina) => {
  const { db, nadie, entrar, carpeta } = await conDano(pagina);
  await nadie.get('/estado');
  const { cuerpo } = await nadie.post('/ingresar', { usuarioId: 1, pin: '1234' });
  const respuesta = await (await entrar(1, '1234')).post('/ventas', VENTA);
  // Without a token the sale proves nothing, so `true` takes the place of its status. With one, a
  // 201 would mean that a sale went into a damaged database.
  expect([
    cuerpo.token === undefined || respuesta.estado,
    respuesta.encabezados.get('tvl-danos'),
  ]).not.toContain(201);

  const [{ ruta }] = (await nadie.get('/danos')).cuerpo.copias;
  expect(negativa(await nadie.post('/danos/volver', { ruta, clave: '4321' }))).toMatch(/^400 Ese PIN/);
  expect((await nadie.post('/danos/volver', { ruta, clave: '1234' })).cuerpo).toEqual({ ok: true });
  const venta = await (await entrar(1, '1234')).post('/ventas', VENTA);
  expect([venta.estado, venta.encabezados.get('tvl-danos')]).toEqual([201, null]);
  expect(db.pragma('integrity_check', { simple: true })).toBe('ok');
  expect(readdirSync(carpeta).some((nombre) => nombre.startsWith('datos-danados-'))).toBe(true);
  // With the damage gone there is nothing to go back from, and the route answers with a conflict.
  expect((await nadie.get('/danos')).estado).toBe(409);
});

test('the damage outlasts another start, and what the damaged file still tells of this PC stays', async () => {
  const roto = await conDano((db) => paginaDe(db, 'ajustes'));
  await roto.cerrar();
  const { db, nadie } = await servidorDePrueba({ carpetaDatos: roto.carpeta });
  const { sinDatos, copias } = (await nadie.get('/danos')).cuerpo;
  expect([sinDatos, copias.length]).toEqual([true, 1]);
  // The rescue code does in place of the owner's PIN, in small letters too.
  await nadie.post('/danos/volver', { ruta: copias[0].ruta, clave: roto.codigoRescate.toLowerCase() });
  expect(leerDe(db.name, 'SELECT nombre FROM productos')).toEqual(['Pan']);
  // Paired after the copy.
  expect(leerDe(db.name, 'SELECT nombre FROM puestos WHERE activo = 1')).toEqual(['Caja 2']);
});
