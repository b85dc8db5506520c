import { readdirSync, readFileSync, watch, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { localConCaja, type PcEnLaRed } from '#pruebas/cajaConectada.ts';
import { compuerta } from '#pruebas/copias.ts';
import type { Linea } from '#pruebas/linea.ts';
import type { Persona } from '#pruebas/servidor.ts';
import { RUTAS } from '../protocolo.ts';

const carpetaDe = ({ carpeta }: PcEnLaRed) => join(carpeta, 'copia-de-la-principal');
const restos = (caja: PcEnLaRed) => readdirSync(carpetaDe(caja)).filter((n) => n.startsWith('bajando-'));
const descargas = ({ pedidos }: Linea) => pedidos.filter(({ r }) => r === RUTAS.copia).length;
const cuantasVe = async (quien: Persona) => (await quien.get('/ventas')).cuerpo.length;

test('a copy is fetched when the main PC has changed and after a start', async () => {
  const { caja, linea, vender } = await localConCaja();
  await caja.revisar();
  const antes = descargas(linea);
  await caja.revisar();
  expect(descargas(linea)).toBe(antes);
  await vender('a');
  await caja.revisar();
  writeFileSync(join(carpetaDe(caja), 'bajando-0a1b2c3d.db'), 'a medias');
  await (await caja.reiniciar()).revisar();
  expect([descargas(linea), restos(caja)]).toEqual([antes + 2, []]);
});

test('copies are not fetched one right after another', async () => {
  const tranquila = await localConCaja('kiosco', { terminal: { plazos: { entreCopias: 600_000 } } });
  await tranquila.vender('a');
  await tranquila.caja.revisar();
  expect(descargas(tranquila.linea)).toBe(1);
});

test('a download that is damaged, refused or cut leaves the old copy', async () => {
  const { comercio, caja, linea, vender } = await localConCaja();
  await vender('a');
  const meta = () => readFileSync(join(carpetaDe(caja), 'copia.json'), 'utf8');
  const antes = meta();
  const rota = comercio.db.serialize().fill(0xa5, 20_000, 60_000);
  for (const [estado, cuerpo] of [
    [200, rota],
    [200, Buffer.alloc(0)],
    [500, {}],
  ] as const) {
    linea.fallar(({ sellar }) => sellar(estado, cuerpo), { ruta: RUTAS.copia });
    expect((await caja.revisar()).conectado).toBe(true);
  }
  linea.fallar(
    async ({ pasar }) => {
      const entera = await pasar();
      const encabezados = { ...entera.encabezados, connection: 'close' };
      return { ...entera, encabezados, cuerpo: entera.cuerpo.subarray(0, 5000) };
    },
    { ruta: RUTAS.copia },
  );
  await caja.revisar();
  await linea.cortar();
  expect([meta(), restos(caja), await cuantasVe(caja.dueno)]).toEqual([antes, [], 0]);
});

test('the copy that holds a waiting sale stays, also if it was made while a new one was being checked', async () => {
  const { comercio, caja, linea, vender, esperan } = await localConCaja();
  await comercio.dueno.post('/clientes', { nombre: 'Eva Paz' });
  const bajada = compuerta();
  const vigia = watch(carpetaDe(caja), (_, nombre) => nombre?.startsWith('bajando-') && bajada.abrir());
  const revision = caja.revisar();
  await bajada.abierta;
  vigia.close();
  await linea.cortar();
  await vender('a');
  await revision;
  expect([await cuantasVe(caja.dueno), await esperan(), restos(caja)]).toEqual([1, ['a'], []]);
});

test('the screens go on reading and selling while one copy takes the place of another', async () => {
  const { comercio, caja, linea, vender, recibidas } = await localConCaja('kiosco', {
    terminal: { plazos: { trasUnCorte: 0 } },
  });
  const estados = new Set<number>();
  let sigue = true;
  const mirando = (async () => {
    while (sigue) estados.add((await caja.dueno.get('/caja-conectada/pendientes/x/renglones')).estado);
  })();
  const copias = new Set<string | null>();
  for (let i = 0; i < 5; i++) {
    await comercio.dueno.post('/clientes', { nombre: `Eva Paz ${i}` });
    copias.add((await caja.revisar()).ultimaCopia);
  }
  sigue = false;
  await mirando;
  expect([copias.size, [...estados]]).toEqual([5, [404]]);

  await linea.cortar();
  expect((await vender('a')).estado).toBe(201);
  await linea.reponer();
  await caja.revisar();
  expect(recibidas()).toHaveLength(1);
});
