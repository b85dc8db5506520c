/*
 * Checks how a receipt's words lead to a category, and how the answer of the reading service
 * becomes a form. The first test calls `categoriaDe` directly on a fresh database. The second goes
 * through a test server with a simulated service, whose answer it replaces to send values that
 * can't be believed, and ends by checking that no expense was saved.
 */
import { expect, test } from 'vitest';
import { AUTOR, baseConDueno } from '#pruebas/catalogo.ts';
import { servicioEnLineaIntervenido } from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { dentroDe, diaArgentino } from '#shared/formato.ts';
import { cambiarCategoria, listarCategorias } from './categorias.ts';
import { categoriaDe } from './lectura.ts';

// The first row shows that a category named by the reading beats the hint in "EDENOR"; the second,
// that a name the shop doesn't have falls back to the hints. "Electricista" must not count as
// electricity.
test.each([
  [{ categoria: 'internet y telefono', aQuien: 'EDENOR' }, 'Internet y teléfono'],
  [{ categoria: 'Servicios', aQuien: 'Cooperativa Eléctrica' }, 'Luz'],
  [{ detalle: 'Garrafa de gas' }, 'Gas'],
  [{ aQuien: 'Aguas del Norte' }, 'Agua'],
  [{ detalle: 'Telefonía móvil' }, 'Internet y teléfono'],
  [{ detalle: 'Expensas del local' }, 'Alquiler'],
  [{ aQuien: 'Municipalidad' }, 'Impuestos y tasas'],
  [{ aQuien: 'OCA', detalle: 'Paquete' }, 'Fletes'],
  [{ detalle: 'Electricista' }, 'Mantenimiento y limpieza'],
  [{ detalle: 'Cargas sociales' }, 'Sueldos'],
  [{ detalle: 'Gastos del local' }, undefined],
])('a receipt that says %j is of %s', (gasto, nombre) => {
  const db = baseConDueno();
  expect(listarCategorias(db).find((c) => c.id === categoriaDe(db, gasto))?.nombre).toBe(nombre);
});

test('a reading fills the form with what can be believed of it, and writes no expense', async () => {
  const servicio = await servicioEnLineaIntervenido({ simular: true });
  const { db, dueno } = await comercioDePrueba('kiosco', { urlServicio: servicio.url });
  await dueno.put('/compras/lectura', { activa: true });
  // Luz goes out of use, so it must be neither offered to the service nor chosen below.
  cambiarCategoria(db, 2, { activa: false }, AUTOR);
  const leer = async (datos: object = { archivo: btoa('%PDF-1.4 boleta'), nombre: 'boleta.pdf' }) =>
    (await dueno.post('/gastos/leer', datos)).cuerpo;

  expect(await leer()).toMatchObject({
    gasto: { fecha: diaArgentino(new Date()), aQuien: 'Proveedor simulado', importe: 18_400 },
    categoriaId: listarCategorias(db)[0]?.id,
    cupo: { usadas: 1 },
  });
  expect(servicio.llamadas.find((l) => l.camino === '/api/v1/lectura')?.cuerpo).toMatchObject({
    tipo: 'gasto',
    categorias: listarCategorias(db).map((c) => c.nombre),
  });

  // Replaces the service's answer until `intervenir` is set again.
  const leerComo = (gasto: unknown) => {
    servicio.intervenir = () => ({ cuerpo: { gasto, cupo: {} } });
    return leer();
  };
  const creible = { detalle: 'Luz y agua', periodo: 'marzo' };
  // Tomorrow's date, a list and a number sent as text each become null, while `periodo` passes
  // through as it came. "Luz y agua" hits the hint for luz first, but that category is out of use,
  // so the one for agua, 4, is taken.
  expect(await leerComo({ ...creible, fecha: dentroDe(1), aQuien: ['x'], importe: '12' })).toMatchObject({
    gasto: { ...creible, fecha: null, aQuien: null, importe: null },
    categoriaId: 4,
  });
  expect(await leerComo({ importe: 12.5 })).toMatchObject({ gasto: { importe: 12.5 }, categoriaId: null });
  // An answer that isn't an object is refused as a whole.
  expect((await leerComo('no sé')).error.mensaje).toBe('No pudimos leer el gasto.');
  servicio.intervenir = () => undefined;
  // Without a file it is refused before the service is asked, so it isn't among the 4 readings
  // counted below: the first one and the three with a replaced answer.
  expect((await leer({ nombre: 'boleta.pdf' })).error.mensaje).toBe('Elegí la foto o el PDF.');
  expect((await dueno.get('/gastos')).cuerpo.gastos).toEqual([]);
  expect((await dueno.get('/gastos/lectura')).cuerpo).toMatchObject({
    activa: true,
    usoMes: { lecturas: 4 },
  });
});
