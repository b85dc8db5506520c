/*
 * Opens the screens of a range of trades and collects whatever breaks a rule as lines of text. An
 * empty list means a pass, so a failing test prints what is wrong and on which form. The two tests
 * about forms share loQueNoCumple, which walks the forms and tries REGLAS on each one; the other
 * two get their list from vaciosSinSalida and montosCortados.
 */
import { expect, test } from 'vitest';
import { type Persona, type ServidorDePrueba, servidorDePrueba } from '#pruebas/servidor.ts';
import type { Rubro } from '#shared/rubros.ts';
import { CARPETA_PANTALLA } from '../construir.ts';
import { recorrerFormularios } from './formularios.ts';
import { cargar } from './mostrador.ts';
import { montosCortados, vaciosSinSalida } from './pantallas.ts';
import { comercioConPantallas, puestoDe } from './puesto.ts';
import { corrector, negocio } from './recorrido.ts';
import { REGLAS } from './reglas.ts';

/** Between them they have the screens of all. The first has most: each form is tried once. */
const RUBROS: readonly Rubro[] = [
  'taller',
  'rodados',
  'distribuidora',
  'ropa',
  'petshop',
  'lavadero',
  'bicicleteria',
];

test.each(RUBROS)('%s: every form that the screens can open keeps the rules', async (rubro) => {
  const { servidor, dueno } = await negocio(rubro);
  // Not every trade has an article that is found with what the rules look for.
  await cargar(dueno, 'Martillo', 1000, '7790000000017');
  expect(await loQueNoCumple(servidor, dueno)).toEqual([]);
});

test('nor do those of a new PC, nor those of the way in, break them', async () => {
  const nuevo = await servidorDePrueba({ carpetaPantalla: CARPETA_PANTALLA });
  const configurado = await comercioConPantallas();
  for (const servidor of [nuevo, configurado])
    expect(await loQueNoCumple(servidor, servidor.nadie)).toEqual([]);
});

test.each(RUBROS)('%s: the button of an empty screen fills it', async (rubro) => {
  const comercio = await comercioConPantallas(rubro);
  const { dueno } = comercio;
  await cargar(dueno, 'Martillo', 1000, '7790000000017');
  for (const nombre of ['Mario Paz', 'Marta Ríos']) await dueno.post('/clientes', { nombre });
  // A dealership's; the others refuse it.
  await dueno.post('/unidades', {
    marca: 'Mazda',
    modelo: 'Dos',
    dominio: 'AB123CD',
    precioCentavos: 100_000,
  });
  expect(await vaciosSinSalida(comercio, dueno)).toEqual([]);
});

test.each(RUBROS)('%s: no amount of ten digits is cut on the smallest screen', async (rubro) => {
  const { servidor, dueno } = await negocio(rubro);
  expect(await montosCortados(servidor, dueno)).toEqual([]);
});

async function loQueNoCumple(servidor: ServidorDePrueba, quien: Persona): Promise<string[]> {
  const mal: string[] = [];
  const puesto = await puestoDe(servidor, quien);
  // Without a token the corrector gives way to a function that finds nothing, so the walk needs no
  // second branch.
  const malEscrito = quien.token ? await corrector(puesto.pagina, quien) : async () => [];
  await recorrerFormularios(puesto, servidor.db, async (formulario) => {
    mal.push(...(await malEscrito()).map((renglon) => `${formulario.nombre}: ${renglon}`));
    for (const [i, regla] of REGLAS.entries()) {
      // The rule at index 0 runs on the form as it stands. Later ones go through probar, which
      // opens it anew, so nothing typed for the previous rule is left. If abrir gives false, the
      // rule is passed over.
      const probar = async () => ((await formulario.abrir()) ? regla(formulario) : undefined);
      // Twice: an invoice that is authorised meanwhile takes its form away.
      const que = (await (i > 0 ? probar() : regla(formulario))) && (await probar());
      // What gets reported is the text of the second try, as && yields its last operand.
      if (que) mal.push(`${formulario.nombre}: ${que}`);
    }
  });
  return mal;
}
