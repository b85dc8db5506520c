import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { servidorDePrueba } from '#pruebas/servidor.ts';
import type { Rubro } from '#shared/rubros.ts';
import { llenarEjemplo } from '../../ejemplo/index.ts';
import { CARPETA_PANTALLA } from '../construir.ts';
import { recorrerFormularios } from './formularios.ts';
import { puestoDe } from './puesto.ts';
import { REGLAS, REGLAS_LARGAS } from './reglas.ts';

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
  const db = baseDePrueba();
  const { personas } = llenarEjemplo(db, { rubro, productos: 40, ventas: 80 });
  const carpetaDatos = carpetaDePrueba();
  writeFileSync(join(carpetaDatos, 'tvl.db'), db.serialize());
  db.close();
  const servidor = await servidorDePrueba({ carpetaDatos, carpetaPantalla: CARPETA_PANTALLA });
  const dueno = await servidor.entrar(1, personas[0]?.pin ?? '');

  const reglas = rubro === RUBROS[0] ? [...REGLAS_LARGAS, ...REGLAS] : REGLAS;
  const mal: string[] = [];
  await recorrerFormularios(await puestoDe(servidor, dueno), servidor.db, async (formulario) => {
    for (const [i, regla] of reglas.entries()) {
      const probar = async () => ((await formulario.abrir()) ? regla(formulario) : undefined);
      // Twice: an invoice that is authorised meanwhile takes its form away.
      const que = (await (i > 0 ? probar() : regla(formulario))) && (await probar());
      if (que) mal.push(`${formulario.nombre}: ${que}`);
    }
  });
  expect(mal).toEqual([]);
});
