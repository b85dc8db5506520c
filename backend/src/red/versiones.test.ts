/*
 * Sets data written by the last version against servers of this one, on both sides of the link
 * between a main PC and its register. The first test swaps the register's copy for an older one
 * while it is closed, then sells offline and lets the sale go up. The second answers the
 * register's requests from an older database, then makes the real main PC look newer. Both start
 * from `actualizados`, and their offline sales go through `vender`, where the price charged shows
 * which copy was used.
 */
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { cajaDePrueba, type PcEnLaRed } from '#pruebas/cajaConectada.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { diferenciasConLaCopia } from '#pruebas/copiaFiel.ts';
import { servidorDePrueba } from '#pruebas/servidor.ts';
import { dejarAnterior } from '#pruebas/versionAnterior/index.ts';
import { abrirBase, type Base } from '../db/conexion.ts';
import { dato, ejecutar, insertar, sql } from '../db/sql.ts';
import { campos } from '../lib/nucleo/entrada.ts';
import { versionBase } from './posicion.ts';
import { leerPedidoDeCopia, siguienteTramo } from './principal/copia.ts';
import { RUTAS } from './protocolo.ts';
import { guardarEnlace, leerEnlace } from './terminal/enlace.ts';

/** The main PC and its register have this version, and the shop's data come from the last one. */
async function actualizados() {
  // The old database must be in the folder before the server starts on it, so that opening it is
  // what brings it up to date.
  const carpetaDatos = carpetaDePrueba();
  dejarAnterior('principal', join(carpetaDatos, 'tvl.db'));
  const principal = await servidorDePrueba({ carpetaDatos });
  const dueno = await principal.entrar(1, '1234');
  const nueva = await cajaDePrueba({ ...principal, dueno });
  // From now on it is the register that those data know.
  const clave = dato<string>(principal.db, sql`SELECT clave FROM puestos WHERE id = 1`) ?? '';
  // The new register takes over the identity of row 1 of `puestos`, id and key together. The
  // restart that follows makes it run with the rewritten link.
  guardarEnlace(nueva.config, { ...leerEnlace(nueva.config), puestoId: 1, clave });
  return { principal, dueno, caja: await nueva.reiniciar() };
}

/**
 * The caller picks the sale's id, which travels in the `tvl-id-venta` header.
 */
async function vender(caja: PcEnLaRed, id: string) {
  const dueno = await caja.entrar(1, '1234');
  return (await dueno.post('/ventas', { items: [{ varianteId: 1, cantidad: 1 }] }, { 'tvl-id-venta': id }))
    .cuerpo;
}

test('a register that was updated sells from the copy that it had, until the main PC sends another', async () => {
  const { principal, dueno, caja } = await actualizados();
  const enLaCopia = join(caja.carpeta, 'copia-de-la-principal', 'tvl.db');
  const copias: Record<string, (copia: Base) => unknown> = {
    'of the last version': () => {},
    'that came whole, as those before it': (copia) => copia.exec('DROP TABLE copia_de'),
  };
  // Each restart hands back another running register, so the next round has to close that one. The
  // line is still handled through the first `caja`.
  let actual: PcEnLaRed = caja;
  for (const [cual, envejecer] of Object.entries(copias)) {
    await caja.linea.cortar();
    await actual.cerrar();
    // The copy is replaced with the line cut and the register closed: otherwise the main PC could
    // send a new one before the sale.
    dejarAnterior('copia', enLaCopia);
    const copia = abrirBase(enLaCopia);
    envejecer(copia);
    copia.close();
    actual = await actual.reiniciar();
    expect(await vender(actual, cual), cual).toMatchObject({ sinConexion: true, totalCentavos: 1000_00 });
    await caja.linea.reponer();
    await expect.poll(async () => (await actual.revisar()).pendientes).toBe(0);
    await actual.revisar();
    expect(diferenciasConLaCopia(principal.db, caja.carpeta), cual).toEqual([]);
  }
  // The loop adds two of these four, one for each copy, so a sale booked twice on its way up would
  // show here.
  expect((await dueno.get('/ventas')).cuerpo).toHaveLength(4);
});

test('a register works with a main PC of the last version, and tells when its own is the older one', async () => {
  const { principal, dueno, caja } = await actualizados();
  const { linea } = caja;
  const archivo = join(carpetaDePrueba(), 'anterior.db');
  dejarAnterior('principal', archivo);
  const anterior = abrirBase(archivo);
  onTestFinished(() => void anterior.close());
  linea.fallar(
    ({ sellar }) =>
      sellar(200, { ok: true, version: versionBase(anterior), nombre: 'Caja 2', comercio: '', esperas: [] }),
    { ruta: RUTAS.ping },
  );
  linea.fallar(
    ({ sellar }) => {
      // The last request on the line is the one being answered: its `c` holds the position from
      // which the old database works out the next stretch.
      const pedido = campos(JSON.parse(linea.pedidos.at(-1)?.c ?? '{}'));
      return sellar(200, siguienteTramo(anterior, leerPedidoDeCopia(pedido)));
    },
    { ruta: RUTAS.copia },
  );
  await caja.revisar();
  // A change that the copy follows, row by row, into tables that are newer.
  ejecutar(anterior, sql`UPDATE productos SET precio_centavos = 70000`);
  ejecutar(
    anterior,
    sql`INSERT INTO auditoria (fecha, accion, entidad, descripcion) VALUES ('', '', '', '')`,
  );
  expect((await caja.revisar()).ultimoError).toBeNull();
  await linea.cortar();
  // The price of 70000 centavos makes 700_00, where the first test charged 1000_00: the total
  // proves that the update reached the copy.
  expect(await vender(caja, 'nueva')).toMatchObject({ sinConexion: true, totalCentavos: 700_00 });

  await linea.reponer();
  await expect.poll(async () => (await caja.revisar()).pendientes).toBe(0);
  // An extra table and a migration that the register doesn't know make the main PC the newer of
  // the two.
  principal.db.exec('CREATE TABLE que_viene (id INTEGER PRIMARY KEY)');
  insertar(principal.db, '_migraciones', { id: 'que-viene', descripcion: '', aplicada: '' });
  await dueno.post('/clientes', { nombre: 'Eva Paz' });
  await expect
    .poll(async () => (await caja.revisar()).ultimoError)
    .toBe(
      'Esta caja tiene una versión anterior de Torvelo. Actualizá esta caja: cerrá Torvelo y abrilo de nuevo con internet.',
    );
});
