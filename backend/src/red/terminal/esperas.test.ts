/*
 * Takes sales on and off hold at a connected register and at the main PC, cutting the line or
 * losing answers in between, and compares what each side then lists. Each test builds its own shop
 * through `localConCaja`, and acts as `caja.dueno` for the register and `comercio.dueno` for the
 * main PC. What happened during a cut reaches the other side after `linea.reponer()` and
 * `caja.revisar()`, so the order of those calls is part of what is tested.
 */
import { expect, test } from 'vitest';
import { localConCaja } from '#pruebas/cajaConectada.ts';
import { copiaManual, negativa } from '#pruebas/copias.ts';
import { pierde } from '#pruebas/linea.ts';
import type { Persona, Respuesta } from '#pruebas/persona.ts';
import type { VentaEnEspera } from '../../lib/ventas/mostrador.ts';
import { RUTAS } from '../protocolo.ts';

/**
 * By default `datos` repeats the name, so the answer to a later `retomar` shows whose sale came
 * back.
 */
const dejar = async (quien: Persona, nombre: string, datos: object = { de: nombre }): Promise<number> =>
  (await quien.post('/ventas/espera', { nombre, datos })).cuerpo.id;
const retomar = (quien: Persona, id: number): Promise<Respuesta> =>
  quien.post(`/ventas/espera/${id}/retomar`);
const enEspera = async (quien: Persona): Promise<string[]> =>
  (await quien.get('/ventas/espera')).cuerpo.map(({ nombre }: VentaEnEspera) => nombre);

test('what a register put on hold is there without the line, and is taken back once', async () => {
  const { comercio, caja, linea } = await localConCaja();
  const deLaPrincipal = await dejar(comercio.dueno, 'Del mostrador');
  const ana = await dejar(caja.dueno, 'Ana');
  await dejar(caja.dueno, 'Eva');
  await linea.cortar();

  expect(await enEspera(caja.dueno)).toEqual(['Ana', 'Eva']);
  expect((await retomar(caja.dueno, ana)).cuerpo).toEqual({ datos: { de: 'Ana' } });
  // Its row already has `retomada = 1`, so `retomarEspera` finds nothing to update, and the main
  // PC can't be asked.
  expect((await retomar(caja.dueno, ana)).estado).toBe(503);
  expect((await retomar(caja.dueno, deLaPrincipal)).cuerpo.error.mensaje).toContain('cuando vuelva');
  // Without the line the id is `-numero`, for instance -3 for row 3. The same number must still
  // find the sale once the main PC has given it an id.
  const luz = await dejar(caja.dueno, 'Luz');
  expect(await enEspera(caja.dueno)).toEqual(['Eva', 'Luz']);
  // Nobody at the main PC can know yet.
  expect(await enEspera(comercio.dueno)).toEqual(['Del mostrador', 'Ana', 'Eva']);

  await linea.reponer();
  const quedan = ['Del mostrador', 'Eva', 'Luz'];
  await caja.revisar();
  expect(await enEspera(comercio.dueno)).toEqual(quedan);
  expect(await enEspera(caja.dueno)).toEqual(quedan);
  expect((await retomar(caja.dueno, luz)).cuerpo).toEqual({ datos: { de: 'Luz' } });
  expect(await enEspera(comercio.dueno)).toEqual(['Del mostrador', 'Eva']);
});

test('one that another PC took back is not offered again, whatever answers got lost', async () => {
  const { comercio, caja, linea } = await localConCaja();
  await dejar(caja.dueno, 'Ana');
  const bea = await dejar(comercio.dueno, 'Bea');
  // The register never learns Eva's id at the main PC, so its row keeps a null `id` and is sent
  // again at the next check.
  linea.fallar(pierde, { ruta: '/api/ventas/espera', veces: 1 });
  await dejar(caja.dueno, 'Eva');
  for (const { id } of (await comercio.dueno.get('/ventas/espera')).cuerpo) {
    if (id !== bea) await retomar(comercio.dueno, id);
  }
  await caja.revisar();
  // The screen goes on with what it had listed.
  linea.fallar(pierde, { ruta: `/api/ventas/espera/${bea}/retomar`, veces: 1 });
  // The answer was lost but the work was done: Bea is gone from the main PC's list below.
  expect((await retomar(caja.dueno, bea)).estado).toBe(504);

  await caja.revisar();
  expect(await enEspera(comercio.dueno)).toEqual([]);
  await linea.cortar();
  expect(await enEspera(caja.dueno)).toEqual([]);
});

test('one that two tills took back while the line was cut is charged once, or the owner is told', async () => {
  const { comercio, caja, linea, vender } = await localConCaja();
  const enLaPrincipal = (id: string) => vender(id, {}, comercio.dueno);
  const ids = [await dejar(caja.dueno, 'Ana', { id: 'ana' }), await dejar(caja.dueno, 'Eva', { id: 'eva' })];
  await linea.cortar();
  // Neither side can hear of the other, so both succeed.
  for (const id of ids) {
    expect([await retomar(caja.dueno, id), await retomar(comercio.dueno, id)]).toMatchObject([
      { estado: 200 },
      { estado: 200 },
    ]);
  }
  await enLaPrincipal('ana');
  // Ana is charged on both sides, but Eva only at the register: here she just goes back on hold.
  // So one difference is expected, not two.
  await dejar(comercio.dueno, 'Eva', { id: 'eva' });
  await vender('ana');
  await vender('eva');
  await linea.reponer();
  await caja.revisar();

  expect((await comercio.dueno.get('/inicio/revisar')).cuerpo.diferencias).toMatchObject([
    {
      ventaNumero: 2,
      detalle: expect.stringContaining('en la PC principal, como venta N.º 1'),
      importeCentavos: 1000,
    },
  ]);
  expect(await enEspera(comercio.dueno)).toEqual([]);
  expect(negativa(await enLaPrincipal('eva'))).toBe(
    '400 Esta venta estaba en espera y ya se cobró en Caja 2: es la N.º 3.',
  );
});

test('one that the main PC has no room for stays at its register, with the line as without it', async () => {
  const { comercio, caja, linea } = await localConCaja();
  const [bea, ana] = [await dejar(comercio.dueno, 'Bea'), await dejar(caja.dueno, 'Ana')];
  await linea.cortar();
  await retomar(caja.dueno, ana);
  const eva = await dejar(caja.dueno, 'Eva');
  await linea.reponer();
  // With no `veces`, the refusal isn't limited to one call. Ana's row stays unheard and Eva's has
  // no main id, so `completarEsperas` drops Ana from the main PC's list and adds Eva.
  linea.fallar(({ sellar }) => sellar(507, { error: { mensaje: 'El disco está lleno.' } }), {
    ruta: RUTAS.espera,
  });
  await caja.revisar();
  expect(await enEspera(caja.dueno)).toEqual(['Bea', 'Eva']);
  expect((await retomar(caja.dueno, eva)).cuerpo).toEqual({ datos: { de: 'Eva' } });
  expect((await retomar(caja.dueno, bea)).cuerpo).toEqual({ datos: { de: 'Bea' } });
  await linea.reponer();
  expect([await enEspera(caja.dueno), await enEspera(comercio.dueno)]).toEqual([[], []]);
});

test('a restore of the main PC takes nothing on hold from its registers, nor brings back what they took', async () => {
  const { comercio, caja, linea } = await localConCaja();
  const eva = await dejar(caja.dueno, 'Eva');
  const copia = await copiaManual(comercio.dueno);
  await dejar(comercio.dueno, 'Bea');
  await dejar(caja.dueno, 'Ana');
  await linea.cortar();
  expect((await retomar(caja.dueno, eva)).estado).toBe(200);
  await linea.reponer();
  // The main PC has to hear about Eva before the restore makes it forget; `olvidarLosIds` then
  // clears `avisada` so that it is told again.
  await caja.revisar();
  expect((await comercio.dueno.post('/copias/restaurar', copia)).estado).toBe(200);
  await caja.revisar();
  // Eva was in the backup but had been taken back, Bea was held only at the main PC after it, and
  // Ana is sent again from the register's own row.
  expect(await enEspera(comercio.dueno)).toEqual(['Ana']);
});
