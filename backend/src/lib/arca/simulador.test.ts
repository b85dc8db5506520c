/*
 * Pins down what the simulated agency accepts and refuses, and when the shop may invoice through
 * it. The first test issues one good invoice and then sends a second with something wrong; the
 * other takes a single invoice from a build that can't use the simulator, through two connection
 * failures, to its authorisation and credit note.
 */
import { expect, test } from 'vitest';
import { comercioQueFactura } from '#pruebas/arca/comercio.ts';
import { baseDePrueba } from '#pruebas/base.ts';
import { AUTOR } from '#pruebas/catalogo.ts';
import { guardarAjuste } from '../nucleo/ajustes.ts';
import { estadoArca, guardarConfigArca, registrarFacturacion } from './configuracion.ts';
import { pedirNotaCredito } from './notas.ts';
import { SimuladorArca } from './simulador.ts';
import { obtenerFila } from './tabla.ts';
import type { SolicitudCae } from './tipos.ts';

/**
 * Its amounts agree, 100 + 21 = 121, so each refusal below comes from the changes of its case.
 */
const FACTURA_B: SolicitudCae = {
  puntoVenta: 1,
  tipo: 6,
  numero: 1,
  concepto: 1,
  docTipo: 99,
  docNro: '0',
  fecha: '2027-03-31',
  totalCentavos: 121,
  netoCentavos: 100,
  ivaCentavos: 21,
  exentoCentavos: 0,
  condicionIvaReceptor: 5,
  iva: [{ id: 5, baseCentavos: 100, importeCentavos: 21 }],
};

// Changes go over a valid number 2. Types 1, 8 and 11 restart at 1 because each type has its own
// sequence. On 31 March, the 25th is six days back, one too many, and also earlier than invoice 1.
test.each<[Partial<SolicitudCae>, string[]]>([
  [{ numero: 3 }, ['tiene que ser 2']],
  [{ fecha: '2027-03-25' }, ['más de 5 días', 'anterior a la del último']],
  [{ fecha: '2027-04-01' }, ['de este mes']],
  [{ condicionIvaReceptor: 1, docNro: '7' }, ['a una factura B', 'tiene que ser 0']],
  [{ tipo: 1, numero: 1 }, ['a una factura A', 'necesita el CUIT']],
  [
    { tipo: 11, numero: 1, totalCentavos: 1e9 },
    ['hay que identificar', 'no lleva IVA', 'no coincide con el neto'],
  ],
  [{ iva: [], totalCentavos: 5 }, ['suma del IVA', 'suma de las bases', 'neto más IVA']],
  [{ tipo: 8, numero: 1 }, ['tiene que indicar la factura']],
  [
    { tipo: 8, numero: 1, asociado: { tipo: 6, puntoVenta: 1, numero: 2, fecha: '' } },
    ['asociada no existe'],
  ],
])('the simulator refuses %j', async (cambios, motivos) => {
  // Still March in Argentina.
  const simulador = new SimuladorArca(baseDePrueba(), () => new Date('2027-04-01T02:00Z'));
  expect(await simulador.solicitarCae(FACTURA_B)).toMatchObject({
    cae: expect.stringMatching(/^7\d{13}$/),
    caeVence: '2027-04-10',
  });
  // The array must match in length and order, so an extra reason fails the test too.
  await expect(simulador.solicitarCae({ ...FACTURA_B, numero: 2, ...cambios })).rejects.toMatchObject({
    mensajes: motivos.map((motivo) => expect.stringContaining(motivo)),
  });
  // A refusal uses up no number: the last one of point of sale 1, type 6, is still 1.
  expect(simulador.estado().ultimos).toEqual({ '1-6': 1 });
});

test('a development build invoices through it, failures included; no other build does', async () => {
  const { db, facturar, pasar } = comercioQueFactura();
  guardarConfigArca(db, { ambiente: 'simulador' });
  facturar();
  registrarFacturacion(db, { desarrollo: false });
  expect(await pasar()).toEqual({ autorizadas: 0, pendientes: 1 });
  expect(estadoArca(db)).toMatchObject({ ambiente: 'homologacion', lista: false });

  registrarFacturacion(db, { desarrollo: true });
  for (const [falla, error] of [
    ['caido', 'No hay conexión con ARCA.'],
    ['perder_respuesta', 'Se cortó la conexión con ARCA.'],
  ]) {
    guardarAjuste(db, 'arca_simulador_falla', falla);
    await pasar();
    expect(obtenerFila(db, 1).error).toBe(error);
  }
  // Nobody clears the failure setting, yet this pass works: a failure doesn't outlast the pass it
  // hits. The credit note below needs the invoice authorised here.
  await pasar();
  pedirNotaCredito(db, 1, AUTOR);
  expect(await pasar()).toEqual({ autorizadas: 1, pendientes: 0 });
  // A new simulator over the same database knows what was issued. The last invoice number is 1, so
  // the retries issued no second one.
  expect(new SimuladorArca(db).estado()).toMatchObject({
    ultimos: { '3-6': 1, '3-8': 1 },
    emitidos: { '3-6-1': { cae: obtenerFila(db, 1).cae } },
  });
});
