/*
 * Runs a real online service and drives it from both ends of a link: a test PC that creates links,
 * uploads sealed data and collects messages, and a simulated phone that calls with the link's
 * code, a pass and a PIN verifier. The first phone whose code and PIN are right binds its pass to
 * the link, and from then on the pass tells it from a stranger. What a phone did is then looked at
 * from the PC's side, so the order of the awaited calls matters.
 */
import { randomBytes } from 'node:crypto';
import { expect, test } from 'vitest';
import { servicioEnLineaReal } from '#pruebas/servicioEnLinea.ts';
import { CELULAR_VINCULOS_MAX } from '#shared/celular.ts';
import { CATALOGO_MAX, PREVENTA_VINCULOS_MAX } from '#shared/preventa.ts';
import { hex, llamar, type Pc, pcDePrueba, reemplazar, vincular } from '../pruebas/pc.ts';
import { pasarMinutos } from '../pruebas/reloj.ts';

const sellado = (bytes = 60) => randomBytes(bytes).toString('base64');

const conPc = async () => pcDePrueba((await servicioEnLineaReal()).url);

/**
 * The pass is drawn anew on each call unless one is given, so two calls with the same link make
 * two different phones that know the same code and PIN.
 */
function telefono(
  { url }: Pc,
  { id, codigo, verificador }: { id: number; codigo: string; verificador: string },
  pase = hex(32),
) {
  const pedir = (que: string, cuerpo?: object, pin = verificador) =>
    llamar(
      `${url}/api/v1/telefonos/${id}/${que}`,
      'POST',
      { 'x-tvl-codigo': codigo, 'x-tvl-pase': pase, 'x-tvl-verificador': pin },
      cuerpo,
    );
  return {
    pedir,
    entrar: async (pin?: string) => (await pedir('novedades', undefined, pin)).cuerpo.motivo ?? 'entra',
    mandar: (ref: string, datos = sellado()) => pedir('mensajes', { ref, datos }),
  };
}

test('a link goes to the first phone with its code and its PIN, and only while the code is fresh', async () => {
  const pc = await conPc();
  const [vinculo, olvidado] = [await vincular(pc), await vincular(pc, 'chofer')];
  const suyo = telefono(pc, vinculo);
  // Both failures come before the right phone's first call, which shows that neither the code of
  // another link nor a wrong PIN claims this one.
  expect(await telefono(pc, { ...vinculo, codigo: olvidado.codigo }).entrar()).toBe('desvinculado');
  expect(await telefono(pc, vinculo).entrar(hex(32))).toBe('pin');
  expect((await suyo.pedir('novedades')).cuerpo).toEqual({ sellado: null, tomados: {} });
  expect(await telefono(pc, vinculo).entrar()).toBe('usado');

  // One minute past the 60 that a code lives. That ends only the link nobody claimed: a phone
  // already linked doesn't depend on its code's age any more.
  pasarMinutos(61);
  expect(await telefono(pc, olvidado).entrar()).toBe('vencido');
  expect(await suyo.entrar()).toBe('entra');
  expect((await pc.get('/preventa/vinculos')).cuerpo.vinculos).toMatchObject([
    { id: vinculo.id, vinculado: true, ultimoUso: new Date().toISOString(), bloqueado: false, pendientes: 0 },
    { id: olvidado.id, vinculado: false, ultimoUso: null, creado: expect.any(String) },
  ]);
  expect([(await vinculo.desvincular()).estado, (await vinculo.desvincular()).estado]).toEqual([200, 404]);
  expect(await suyo.entrar()).toBe('desvinculado');
});

test('five wrong PINs in a row lock a link, and a stranger has no tries', async () => {
  const pc = await conPc();
  const vinculo = await vincular(pc, 'dueno');
  const suyo = telefono(pc, vinculo);
  const errar = async (quien: typeof suyo, veces: number) => {
    for (let i = 0; i < veces; i++) await quien.entrar(hex(32));
  };
  await errar(telefono(pc, { ...vinculo, codigo: 'otro' }), 6);
  // Four wrong ones stay one short of the lock, and the right PIN then sets the count back to
  // zero.
  await errar(suyo, 4);
  expect(await suyo.entrar()).toBe('entra');
  // This phone has the code but not the pass that the link is bound to by now, so its six don't
  // count.
  await errar(telefono(pc, vinculo), 6);
  await errar(suyo, 3);
  // Three wrong ones and this one make four of five, so one is left. It goes through another call
  // than the others, as they all share one count.
  expect((await suyo.pedir('datos', undefined, hex(32))).cuerpo.error).toBe(
    'Ese no es tu PIN. Te queda 1 intento.',
  );
  expect([await suyo.entrar(hex(32)), await suyo.entrar()]).toEqual(['bloqueado', 'bloqueado']);
  expect((await pc.get('/celular/vinculos')).cuerpo.vinculos).toMatchObject([{ bloqueado: true }]);
});

test('a PC that was replaced reaches nothing of its shop, and its phones hear that they have to be linked again', async () => {
  const vieja = await conPc();
  const nueva = pcDePrueba(vieja.url);
  const suyo = telefono(vieja, await vincular(vieja));
  await suyo.mandar('antes');
  await reemplazar(vieja, nueva);

  const pedidos = async (pc: Pc) => (await pc.get('/preventa/pedidos')).estado;
  expect([await pedidos(vieja), await pedidos(nueva)]).toEqual([423, 200]);
  for (const camino of [
    ...['/preventa/vinculos', '/preventa/datos', '/preventa/pedidos/tomados', '/celular/vinculos'],
    ...['/celular/datos', '/calcos/datos', '/calcos/borrar', '/mp/cobros', '/tiendas/ventas/tomadas'],
    ...['/copias', '/adjuntos/lista'],
  ]) {
    // The path is part of the comparison so that a failure names it. The bodies are empty: the
    // refusal for being replaced comes ahead of one for missing fields.
    expect([camino, (await vieja.post(camino, {})).estado]).toEqual([camino, 423]);
  }
  expect((await vieja.firmar('/lectura')).estado).toBe(423);
  expect((await vieja.firmar('/reportes', { titulo: 'Falló', detalle: 'algo' })).estado).toBe(200);
  expect([await suyo.entrar(), (await suyo.mandar('después')).cuerpo.motivo]).toEqual([
    'reemplazada',
    'reemplazada',
  ]);

  await vieja.firmar('/copias/retomar');
  expect([await suyo.entrar(), await pedidos(vieja), await pedidos(nueva)]).toEqual(['entra', 200, 423]);
});

test('each kind of link has its own limit', async () => {
  const pc = await conPc();
  const alta = async (familia: string, tipo?: string) =>
    (await pc.post(`/${familia}/vinculos`, { verificador: hex(32), tipo })).estado;
  for (let i = 0; i < CELULAR_VINCULOS_MAX; i++) expect(await alta('celular')).toBe(200);
  for (let i = 0; i < PREVENTA_VINCULOS_MAX; i++) expect(await alta('preventa', 'chofer')).toBe(200);
  // Without a kind the link gets the first of the family, which still has room, whereas 'dueno'
  // isn't a kind of this family at all.
  expect([
    await alta('celular'),
    await alta('preventa', 'chofer'),
    await alta('preventa', 'dueno'),
    await alta('preventa'),
  ]).toEqual([409, 409, 400, 200]);
});

test('a catalogue of several megabytes reaches its phone, and one too large replaces nothing', async () => {
  const pc = await conPc();
  const vinculo = await vincular(pc);
  const suyo = telefono(pc, vinculo);
  const subir = (datos: string) => pc.post('/preventa/datos', { vinculos: [{ id: vinculo.id, datos }] });
  await subir(sellado());
  // The limit counts base64 characters, four for every three bytes, so this many bytes fill it to
  // the last character.
  const catalogo = sellado((CATALOGO_MAX * 3) / 4);
  expect((await subir(catalogo)).cuerpo).toEqual({ borrados: [], guardados: 1 });
  expect([(await subir(`${catalogo}AAAA`)).estado, (await subir(catalogo + catalogo)).estado]).toEqual([
    413, 413,
  ]);
  // Version 1 was the small one and 2 the full catalogue; the two refused uploads didn't raise it.
  expect((await suyo.pedir('novedades')).cuerpo.sellado.version).toBe(2);
  expect((await suyo.pedir('datos')).cuerpo.toString('base64') === catalogo).toBe(true);
});

test('messages wait, oldest first, until the PC takes them, and a ref counts once', async () => {
  const pc = await conPc();
  const [uno, otro] = [await vincular(pc), await vincular(pc, 'chofer')];
  const [deUno, deOtro] = [telefono(pc, uno), telefono(pc, otro)];
  const datos = sellado();
  await deUno.mandar('z', datos);
  await deOtro.mandar('z');
  // Only one of these three adds a message, even when they arrive together: 'a' twice is one, and
  // 'z' is already there.
  await Promise.all([deUno.mandar('a'), deUno.mandar('a'), deUno.mandar('z')]);
  for (const ref of ['', 'a:b', 'x'.repeat(41)]) expect((await deUno.mandar(ref)).estado).toBe(400);
  expect((await telefono(pc, await vincular(pc, 'dueno')).mandar('a')).estado).toBe(403);

  const enEspera = async () => (await pc.get('/preventa/pedidos')).cuerpo.pedidos;
  const [primero, ...resto] = await enEspera();
  expect([primero, ...resto]).toMatchObject([
    { vinculoId: uno.id, ref: 'z', datos },
    { vinculoId: otro.id, ref: 'z' },
    { vinculoId: uno.id, ref: 'a' },
  ]);
  await pc.post('/preventa/pedidos/tomados', { ids: [primero.id] });
  // Taking a message clears its data but keeps its row, so a phone that repeats the ref is told
  // yes and nothing is queued again.
  expect((await deUno.mandar('z')).estado).toBe(200);
  expect(await enEspera()).toEqual(resto);
  expect(Object.keys((await deUno.pedir('novedades', { refs: ['a', 'z'] })).cuerpo.tomados)).toEqual(['z']);
  expect((await pc.get('/preventa/vinculos')).cuerpo.vinculos).toMatchObject([
    { pendientes: 1 },
    { pendientes: 1 },
  ]);
});

test("an installation reaches neither another's links nor their messages", async () => {
  const pc = await conPc();
  const vinculo = await vincular(pc);
  const suyo = telefono(pc, vinculo);
  await suyo.mandar('a');
  const { pedidos } = (await pc.get('/preventa/pedidos')).cuerpo;

  const ajena = pcDePrueba(pc.url);
  for (const [quien, familia] of [
    [ajena, 'preventa'],
    [ajena, 'celular'],
    [pc, 'celular'],
  ] as const) {
    expect((await quien.get(`/${familia}/vinculos`)).cuerpo).toEqual({ vinculos: [] });
    expect((await quien.delete(`/${familia}/vinculos/${vinculo.id}`)).estado).toBe(404);
    // An upload for a link that isn't the caller's is no error: its id comes back as deleted, and
    // nothing is stored.
    const subida = await quien.post(`/${familia}/datos`, {
      vinculos: [{ id: vinculo.id, datos: sellado() }],
    });
    expect(subida.cuerpo).toEqual({ borrados: [vinculo.id], guardados: 0 });
  }
  expect((await ajena.get('/preventa/pedidos')).cuerpo).toEqual({ pedidos: [] });
  await ajena.post('/preventa/pedidos/tomados', { ids: [pedidos[0].id] });
  expect((await pc.get('/preventa/pedidos')).cuerpo).toEqual({ pedidos });
  expect((await suyo.pedir('datos')).estado).toBe(404);
});
