/*
 * Checks that somebody with the needed permission can consent with their PIN, and that wrong PINs
 * are counted until they lock the check. The tests build their shop through `comercio()` and drive
 * it with closures over one database: consent, miss, move the clock. The misses live in memory,
 * keyed by the `Base` object, so they survive the rollback that a refusal causes. Within a test,
 * calls therefore build on the ones before, and their order matters.
 */
import { expect, test, vi } from 'vitest';
import { AUTOR, baseConDueno } from '#pruebas/catalogo.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { rechazo } from '#pruebas/ventas.ts';
import { transaccion } from '../../db/sql.ts';
import { quienesAutorizan, verificarAutorizacion } from './autorizacion.ts';
import { crearUsuario, modificarUsuario } from './usuarios.ts';

const PIN = '2580';

/**
 * Zoe and Carla reach `editar`, Beto only `ver`. They share one PIN, so what a test tells apart is
 * the person, not the digits.
 */
function comercio() {
  enElMomento();
  const db = baseConDueno();
  const alta = (nombre: string, nivel: string) =>
    crearUsuario(db, { nombre, pin: PIN, permisos: { cuenta_corriente: nivel } }, AUTOR).id;
  const [zoe, beto] = [alta('Zoe Paz', 'editar'), alta('Beto Ruiz', 'ver')];
  const carla = alta('Carla Paz', 'editar');
  // As a caller does: what is refused takes the whole operation back.
  const autorizar = (usuarioId: unknown, pin: unknown = PIN) =>
    transaccion(db, () => verificarAutorizacion(db, { usuarioId, pin }, 'cuenta_corriente', 'editar'));
  return {
    db,
    zoe,
    beto,
    carla,
    autorizar,
    equivocar: (usuarioId = zoe) => rechazo(() => autorizar(usuarioId, '1111')),
    pasan: (minutos: number) => vi.setSystemTime(Date.now() + minutos * 60_000),
  };
}

const quedan = (cuantos: string) => `El PIN no es correcto. ${cuantos}`;
const BLOQUEA = quedan('Se bloqueó por 5 minutos.');

test('only who has the permission may consent, and a refusal for that counts as no wrong PIN', () => {
  const { db, zoe, beto, carla, autorizar, equivocar } = comercio();
  expect(quienesAutorizan(db, 'cuenta_corriente', 'editar')).toEqual([
    { id: AUTOR, nombre: 'ANA' },
    { id: carla, nombre: 'CARLA PAZ' },
    { id: zoe, nombre: 'ZOE PAZ' },
  ]);
  expect(autorizar(zoe)).toEqual({ id: zoe, nombre: 'ZOE PAZ' });
  // Beto's PIN is wrong too, yet the permission is looked at first and nothing is counted: the
  // miss that ends this test still leaves 4 of 5.
  expect(rechazo(() => autorizar(beto, '1111'))).toBe(
    'BETO RUIZ no tiene permiso para autorizarlo. Tiene que autorizarlo el dueño o alguien con ese permiso.',
  );
  modificarUsuario(db, carla, { activo: false }, AUTOR);
  for (const nadie of [carla, 99, undefined]) {
    expect(rechazo(() => autorizar(nadie))).toBe('Elegí quién autoriza.');
  }
  expect(equivocar()).toBe(quedan('Te quedan 4 intentos.'));
});

test('the fifth wrong PIN in a row locks for everybody', () => {
  const { carla, autorizar, equivocar, pasan } = comercio();
  expect([equivocar(), equivocar(carla), equivocar()]).toEqual(
    [4, 3, 2].map((n) => quedan(`Te quedan ${n} intentos.`)),
  );
  expect([equivocar(), equivocar()]).toEqual([quedan('Te quedan 1 intento.'), BLOQUEA]);
  // Carla's PIN is right here, but the lock is checked before the person is even looked up.
  expect(rechazo(() => autorizar(carla))).toBe('Demasiados PIN equivocados. Probá de nuevo en 5 minutos.');
  pasan(4.2);
  // 5 - 4.2 leaves 0.8 minutes, rounded up to 1.
  expect(rechazo(() => autorizar(carla))).toBe('Demasiados PIN equivocados. Probá de nuevo en 1 minuto.');
  pasan(1);
  // After 5.2 minutes the lock is over but its five misses still count, so a sixth locks again at
  // once.
  expect(equivocar()).toBe(BLOQUEA);
  pasan(5);
  expect(autorizar(carla)).toMatchObject({ id: carla });
});

test('a right PIN clears the misses against that person, and no others', () => {
  const { zoe, carla, autorizar, equivocar, pasan } = comercio();
  // Three misses: Zoe's right PIN drops her two and keeps Carla's one, so the next is the second
  // and leaves 3.
  for (const persona of [carla, zoe, zoe]) equivocar(persona);
  autorizar(zoe);

  // Zoe goes on guessing Carla's, with her own in between.
  const adivinar = () => {
    autorizar(zoe);
    return equivocar(carla);
  };
  expect([adivinar(), adivinar(), adivinar(), adivinar()]).toEqual([
    ...['3 intentos', '2 intentos', '1 intento'].map((n) => quedan(`Te quedan ${n}.`)),
    BLOQUEA,
  ]);
  pasan(5);
  expect(adivinar()).toBe(BLOQUEA);
  pasan(5);
  autorizar(carla);
  expect(equivocar()).toBe(quedan('Te quedan 4 intentos.'));
});

test('an old wrong PIN is forgotten', () => {
  const { equivocar, pasan } = comercio();
  equivocar();
  pasan(9);
  // Misses count until 10 minutes after the latest one: 9 minutes on, the first still does; 11
  // more, and both are dropped.
  expect(equivocar()).toBe(quedan('Te quedan 3 intentos.'));
  pasan(11);
  expect(equivocar()).toBe(quedan('Te quedan 4 intentos.'));
});
