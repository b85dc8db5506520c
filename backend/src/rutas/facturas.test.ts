import { expect, test } from 'vitest';
import { EMPRESA, INSCRIPTO } from '#pruebas/arca/datos.ts';
import { LibroArca } from '#pruebas/arca/libro.ts';
import { comercioDePrueba, type Persona } from '#pruebas/servidor.ts';
import { registrarFacturacion } from '../lib/arca/configuracion.ts';

async function queFactura() {
  const comercio = await comercioDePrueba();
  const { dueno } = comercio;
  await dueno.patch('/comercio', INSCRIPTO);
  await dueno.put('/arca/datos', { ambiente: 'simulador', puntoVenta: 2 });
  await dueno.post('/productos', { nombre: 'Yerba', precioCentavos: 121_000 });
  // What the caller gives goes last, so it can also turn invoicing off.
  const vender = async (entrada: object = {}) =>
    (await dueno.post('/ventas', { items: [{ varianteId: 1, cantidad: 1 }], facturar: true, ...entrada }))
      .cuerpo;
  // Polling gives up after a while, so a voucher left waiting for the timer makes the test fail.
  const seAutoriza = (id: number) =>
    expect.poll(async () => (await dueno.get(`/facturas/${id}`)).cuerpo.estado).toBe('autorizado');
  return { ...comercio, vender, seAutoriza };
}

test('whatever makes or mends a voucher gets it sent without waiting for the timer', async () => {
  const { dueno, vender, seAutoriza } = await queFactura();
  const venta = await vender();
  await seAutoriza(1);
  // Annulling the invoiced sale creates voucher 2, its credit note, and undoing that creates
  // voucher 3, a new invoice.
  const anulacion = await dueno.post(`/ventas/${venta.id}/anular`);
  await seAutoriza(2);
  await dueno.deshacer(anulacion.cambio);
  await seAutoriza(3);
  expect((await dueno.post('/facturas/3/nota-credito')).estado).toBe(201);
  // Voucher 3 carries number 2 because it is the second invoice: the credit note between them
  // didn't use up a number of that series. The 0002 in front is the point of sale.
  expect((await dueno.get('/actividad')).cuerpo[0]).toMatchObject({
    descripcion: 'Pidió la nota de crédito de la factura b 0002-00000002',
    sePuedeDeshacer: false,
  });
  await seAutoriza(4);
  // Credited in full, it is invoiced again only when somebody asks for that very sale.
  expect((await dueno.post('/facturas/marcadas')).cuerpo).toEqual({ creadas: 0, necesitanDatos: 0 });
  expect((await dueno.post('/facturas', { ventaId: venta.id })).estado).toBe(201);
  await seAutoriza(5);

  // The buyer's tax condition comes without the rest of the details, so voucher 6 stays
  // unauthorised until they are filled in, and has nothing to credit yet.
  await vender({ receptor: { condicionIva: 1 } });
  expect((await dueno.post('/facturas/6/nota-credito')).cuerpo.error.comoSeguir).toBe(
    'Si no se autorizó, descartala.',
  );
  await dueno.put('/facturas/6/receptor', EMPRESA);
  await seAutoriza(6);
  // A sale made without an invoice can get one later.
  const { id: ventaId } = await vender({ facturar: false });
  expect((await dueno.post('/facturas', { ventaId })).estado).toBe(201);
  await seAutoriza(7);
  expect((await dueno.get('/facturas?q=pérez')).cuerpo).toMatchObject({
    total: 1,
    comprobantes: [{ nombre: 'Factura A' }],
  });
  expect((await dueno.get('/facturas/exportar')).encabezados.get('content-disposition')).toContain(
    'Facturas%20',
  );
});

test('the till sells while the agency keeps silent, and a retry waits for a pass that saw its voucher', async () => {
  const { db, dueno, vender } = await queFactura();
  const libro = new LibroArca();
  // The promise puts its own resolver here as soon as it is created, so the function is ready long
  // before it is called.
  let contestar = () => {};
  const silencio = new Promise<void>((listo) => (contestar = listo));
  // The original is kept before it is replaced, and called with the book as its this.
  const { ultimoAutorizado } = libro;
  libro.ultimoAutorizado = (...cual) => silencio.then(() => ultimoAutorizado.apply(libro, cual));
  registrarFacturacion(db, { desarrollo: true, servicio: libro });
  await vender();
  await vender({ receptor: { docTipo: 96, docNro: '123' } });
  // Not awaited: the retry can't end until the agency answers, and that happens further down.
  const reintento = dueno.post('/facturas/2/reintentar');
  // The summary answers in the meantime with both vouchers pending, which shows that the silence
  // doesn't hold up other requests.
  await expect.poll(async () => (await dueno.get('/facturas/resumen')).cuerpo.pendientes).toBe(2);
  contestar();
  // Voucher 2 comes back authorised with number 2, after voucher 1 took the first.
  expect((await reintento).cuerpo).toMatchObject({ estado: 'autorizado', numero: 2 });
});

test('each route asks for its own permission and for the feature, and an id of nothing is a 404', async () => {
  const { dueno, empleado } = await queFactura();
  // The order of the keys matters: each module's view entry stands just before its edit entry.
  const RUTAS = {
    'configuracion ver': ['get /arca/estado', 'get /arca/pedido', 'post /arca/probar'],
    'configuracion editar': ['put /arca/datos', 'post /arca/pedido', 'post /arca/certificado'],
    'ventas ver': ['get /facturas/resumen', 'get /facturas/9', 'post /facturas/procesar'],
    'ventas editar': ['post /facturas', 'put /facturas/9/receptor', 'post /facturas/9/reintentar'],
    'facturacion ver': ['get /facturas', 'get /facturas/exportar'],
    'facturacion editar': [
      'post /facturas/9/descartar',
      'post /facturas/9/nota-credito',
      'post /facturas/marcadas',
    ],
  };
  const todas = Object.values(RUTAS).flat();
  const pedir = async (quien: Persona, ruta: string) => {
    const [metodo, camino = ''] = ruta.split(' ');
    return (
      await (metodo === 'get' ? quien.get(camino) : (metodo === 'put' ? quien.put : quien.post)(camino, []))
    ).estado;
  };
  // Editing includes seeing, so an edit entry may also use the routes of the entry before it.
  let anteriores: string[] = [];
  for (const [permiso, suyas] of Object.entries(RUTAS)) {
    const [modulo = '', nivel] = permiso.split(' ');
    const quien = await empleado({ [modulo]: nivel === 'ver' ? 'ver' : 'editar' }, permiso);
    const puede = [...(nivel === 'ver' ? [] : anteriores), ...suyas];
    for (const ruta of todas) {
      const estado = await pedir(quien, ruta);
      // Compared in both directions: a route that should be closed must give a 403, and one that
      // should be open must give something else, even if it is another refusal.
      expect(estado === 403, `${permiso}: ${ruta}`).toBe(!puede.includes(ruta));
      expect(estado).toBeLessThan(500);
    }
    anteriores = suyas;
  }
  // No voucher has id 9, and 1.5 can't be an id; the owner gets a 404 for both.
  for (const ruta of todas.filter((r) => r.includes('9'))) {
    expect([await pedir(dueno, ruta), await pedir(dueno, ruta.replace('9', '1.5'))], ruta).toEqual([
      404, 404,
    ]);
  }
  // Turning the feature off closes the setup routes as well, and the till's settings no longer
  // carry a fiscal part.
  await dueno.put('/comercio/funciones', { funcion: 'factura_electronica', usar: false });
  for (const ruta of todas) expect(await pedir(dueno, ruta)).toBe(404);
  expect((await dueno.get('/ventas/config')).cuerpo.fiscal).toBeNull();
});
