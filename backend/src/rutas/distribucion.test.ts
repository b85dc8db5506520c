/*
 * Checks the wholesaler's routes for orders, deliveries, cheques, containers and building sites
 * over HTTP, from three sides. The first test follows the guards in front of the routes, the
 * second the owner's PIN that lets an order through, and the third sends bodies with one value
 * swapped for another of the wrong type. Each test builds its own shop, and the later steps of a
 * test lean on the ids and counts that the earlier ones left.
 */
import { expect, test } from 'vitest';
import { cliente } from '#pruebas/clientes.ts';
import { CHEQUE, mayorista } from '#pruebas/distribucion.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import type { Campos } from '../lib/nucleo/entrada.ts';

test('each route asks for its feature, then for its permission', async () => {
  const { dueno, empleado } = await comercioDePrueba('distribuidora');
  const beto = await empleado({ caja: 'editar', pedidos: 'ver' });
  // Beto may see orders but not change them, so preparing one is refused while '/pedidos/uno' gets
  // past the guard and fails on its id. '/obras' shows the order of the guards: he has no
  // permission there either, yet hears about the feature first.
  const casos = [
    ['post', '/pedidos/preparar', 'No tenés permiso para cargar pedidos.'],
    ['get', '/reparto/exportar', 'No tenés permiso para ver el reparto.'],
    ['post', '/reparto/1/paradas/1/rendir', 'No tenés permiso para armar el reparto.'],
    ['post', '/cheques/1/estado', 'No tenés permiso para cambiar los cheques.'],
    ['get', '/envases', 'No tenés permiso para ver los envases.'],
    ['post', '/envases/cliente/1', 'No tenés permiso para ver los envases de los clientes.'],
    ['post', '/obras/remitos', 'No tenés permiso para hacer entregas y remitos.'],
    ['get', '/obras', 'Esa pantalla no está disponible.'],
    ['get', '/pedidos/uno', 'No encontramos ese pedido.'],
  ] as const;
  for (const [metodo, camino, dice] of casos)
    expect((await beto[metodo](camino)).cuerpo.error.mensaje, camino).toBe(dice);
  for (const [camino, nombre] of [
    ['pedidos', 'Pedidos'],
    ['pedidos/armado', 'Para%20armar'],
    ['reparto', 'Reparto'],
    ['cheques', 'Cheques'],
  ]) {
    // In the encoded form of the header the file name follows two single quotes, and the %20 after
    // it shows that something else comes behind the name.
    expect((await dueno.get(`/${camino}/exportar`)).encabezados.get('content-disposition')).toContain(
      `''${nombre}%20`,
    );
  }
  // The owner gets a 404 and not a 403, and deliveries close together with the orders.
  await dueno.put('/comercio/funciones', { funcion: 'pedidos', usar: false });
  for (const camino of ['/pedidos/autorizan', '/reparto']) expect((await dueno.get(camino)).estado).toBe(404);
});

test("anybody authorises with the owner's PIN, and wrong ones count although nothing is saved", async () => {
  const { db, dueno, empleado } = await comercioDePrueba('distribuidora');
  const { cerveza, pedir } = mayorista(db);
  const clienteId = cliente(db, 'BAR', { tope: 1 });
  const { id } = pedir({ clienteId });
  const [nadie, vendedor] = [await empleado({}), await empleado({ pedidos: 'editar' }, 'Caro Sosa')];
  // Somebody without a single permission can still ask who authorises.
  expect((await nadie.get('/pedidos/autorizan')).cuerpo).toEqual([{ id: dueno.id, nombre: 'ANA GÓMEZ' }]);
  // Ids that make no sense are left out of the answer instead of spoiling it.
  expect((await nadie.get(`/pedidos/comprometido?variantes=x,-1,1.5,${cerveza}`)).cuerpo).toEqual({
    [cerveza]: 10,
  });

  const con = (pin: string) => ({
    clienteId,
    items: [{ varianteId: cerveza, cantidad: 1 }],
    autorizacion: { usuarioId: dueno.id, pin },
  });
  // This first wrong PIN uses up an attempt, and the next refusal counts it: two spent, three
  // left. If the count were rolled back with the refused order, the PIN could be guessed without
  // end.
  await vendedor.post('/pedidos', con('0000'));
  expect((await vendedor.post('/pedidos', con('0000'))).cuerpo.error.comoSeguir).toBe(
    'Te quedan 3 intentos.',
  );
  // The PIN decides here, not the session: the request comes from the employee with no
  // permissions, and the order is marked with the owner's name.
  const { cuerpo, cambio } = await nadie.post(`/pedidos/${id}/autorizar`, con('1234'));
  expect(cuerpo).toMatchObject({ estado: 'armar', autorizado: { usuario: 'ANA GÓMEZ' } });
  expect((await dueno.deshacer(cambio)).cuerpo.descripcion).toContain('(con el PIN de ANA GÓMEZ)');
  // Number 2 follows the order made at the start, so the two refused ones took no number.
  expect(await vendedor.post('/pedidos', con('1234'))).toMatchObject({
    estado: 201,
    cuerpo: { numero: 2, estado: 'armar' },
  });
});

/** The body with each of its values in turn, however deep, replaced. */
function conOtroValor(cuerpo: unknown, otro: unknown): unknown[] {
  if (typeof cuerpo !== 'object' || cuerpo === null) return [];
  // With null as the other value, { a: 1, b: [2] } gives three bodies: { a: null, b: [2] }, { a:
  // 1, b: null } and { a: 1, b: [null] }. Each starts from a fresh clone, so one replacement never
  // shows up in the next.
  return Object.entries(cuerpo).flatMap(([clave, valor]) =>
    [otro, ...conOtroValor(valor, otro)].map((nuevo) =>
      Object.assign(structuredClone(cuerpo), { [clave]: nuevo }),
    ),
  );
}

test('a value of any type in any field is read or refused', async () => {
  const { db, dueno } = await comercioDePrueba('distribuidora');
  const { cerveza, almacen, pedir, preparado } = mayorista(db);
  const clienteId = cliente(db, 'BAR', { tope: 1 });
  // The container, the trip that has left and the cheque are what the paths with a 1 in them refer
  // to further down.
  await dueno.post('/envases', { nombre: 'Cajón' });
  await dueno.post('/reparto', { pedidos: [preparado()] });
  await dueno.post('/reparto/1/salida');
  await dueno.post(`/clientes/${almacen}/pago`, { medio: 'cheque', cheque: CHEQUE });
  const pendiente = pedir();
  const renglon = { [pendiente.items[0]?.id ?? 0]: 1 };
  const items = [{ varianteId: cerveza, cantidad: 1, precioCentavos: 1, descuentoCentavos: 0 }];
  const envases = [{ envaseId: 1, cantidad: 1 }];
  const cheque = { ...CHEQUE, numero: '9', tipo: 'echeq', cuit: '', emision: '' };
  const cobros = [{ medio: 'cheque', cheque }, { importeCentavos: 1 }];
  const peticiones: [string, Campos][] = [
    [
      '/pedidos',
      {
        clienteId,
        items,
        listaId: 1,
        entrega: '',
        preventistaId: 1,
        notas: '',
        autorizar: true,
        autorizacion: null,
      },
    ],
    ['/pedidos/preparar', { ids: [pendiente.id], preparado: renglon }],
    [
      `/pedidos/${pendiente.id}/entregar`,
      { cantidades: renglon, pagos: [{ medio: 'efectivo', importeCentavos: 1000 }] },
    ],
    [`/pedidos/${pendiente.id}/etapa`, { a: '' }],
    [`/pedidos/${pendiente.id}/cancelar`, { motivo: '' }],
    ['/reparto', { pedidos: [preparado()], fecha: '', choferId: 0, chofer: '', vehiculo: '', notas: '' }],
    [
      '/reparto/1/paradas/1/rendir',
      {
        resultado: 'parcial',
        vuelven: [{ itemId: 1, cantidad: 1, motivo: 'roto' }],
        cobros,
        envases,
        notas: '',
      },
    ],
    ['/cheques/1/estado', { estado: 'entregado', fecha: '', proveedorId: 0, destino: 'Juan' }],
    ['/cheques/1/estado', { estado: 'rechazado', motivo: '', gastosCentavos: 1 }],
    [`/envases/cliente/${almacen}`, { tipo: 'ajuste', items: envases, detalle: '' }],
    ['/obras/remitos', { ventaId: 1, direccion: '', recibe: '', notas: '' }],
  ];
  for (const [camino, cuerpo] of peticiones) {
    // 1e308 is finite but overflows when multiplied by a hundred, and { toString: 1 } throws when
    // something turns it into text.
    for (const datos of [null, true, 1e308, { toString: 1 }, [[]]].flatMap((raro) =>
      conOtroValor(cuerpo, raro),
    )) {
      // Each one finds the shop as the first did.
      db.exec('SAVEPOINT prueba');
      expect((await dueno.post(camino, datos)).estado, `${camino} ${JSON.stringify(datos)}`).toBeLessThan(
        500,
      );
      // ROLLBACK TO undoes the work but leaves the savepoint open, so RELEASE has to close it
      // before the next round.
      db.exec('ROLLBACK TO prueba; RELEASE prueba');
    }
  }
  // Each parameter goes twice, once as a number and once as a letter, so a list that expects a
  // single text gets several values.
  const consulta = ['ver', 'q', 'desde', 'zona', 'ids', 'preventista', 'estado']
    .map((c) => `${c}=1&${c}=x`)
    .join('&');
  for (const lista of ['pedidos', 'pedidos/armado', 'reparto', 'cheques'])
    expect((await dueno.get(`/${lista}?${consulta}`)).estado).toBe(200);
});
