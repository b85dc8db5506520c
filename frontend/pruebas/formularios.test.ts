import { expect, test } from 'vitest';
import type { Rubro } from '#shared/rubros.ts';
import { recorrerFormularios } from './formularios.ts';
import { puestoDe } from './puesto.ts';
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
  const mal: string[] = [];
  const puesto = await puestoDe(servidor, dueno);
  const malEscrito = await corrector(puesto.pagina, dueno);
  await recorrerFormularios(puesto, servidor.db, async (formulario) => {
    mal.push(...(await malEscrito()).map((renglon) => `${formulario.nombre}: ${renglon}`));
    for (const [i, regla] of REGLAS.entries()) {
      const probar = async () => ((await formulario.abrir()) ? regla(formulario) : undefined);
      // Twice: an invoice that is authorised meanwhile takes its form away.
      const que = (await (i > 0 ? probar() : regla(formulario))) && (await probar());
      if (que) mal.push(`${formulario.nombre}: ${que}`);
    }
  });
  expect(mal).toEqual([]);
});
