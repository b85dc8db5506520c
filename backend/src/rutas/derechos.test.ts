import { expect, test } from 'vitest';
import { producto } from '#pruebas/catalogo.ts';
import { agenciaDePrueba } from '#pruebas/rodados.ts';
import { comercioDePrueba, type Persona } from '#pruebas/servidor.ts';

/** What a right shows, and what stays hidden wherever it could be read. */

test('who picks an article for a form finds its price, and never what it cost or the whole list', async () => {
  const { db, empleado } = await comercioDePrueba('distribuidora');
  producto(db, 'Yerba', { costoCentavos: 700, precioCentavos: 1000 });
  const toma = await empleado({ pedidos: 'editar' }, 'Caro Sosa');
  const repone = await empleado({ productos: 'ver' }, 'Dani Gil');
  const hallada = async (quien: Persona) => (await quien.get('/productos?q=yerba')).cuerpo.productos;

  expect(await hallada(repone)).toMatchObject([{ precioCentavos: 1000, costoCentavos: 700 }]);
  expect(await hallada(toma)).toMatchObject([{ precioCentavos: 1000, costoCentavos: 0 }]);
  expect((await toma.get('/productos/1')).cuerpo).toMatchObject({ precioCentavos: 1000, costoCentavos: 0 });
  for (const lista of ['/productos', '/productos?q=+', '/productos?pocoStock=1', '/productos/exportar']) {
    expect((await toma.get(lista)).estado, lista).toBe(403);
  }
});

test('who counts the drawer blind reads the difference nowhere', async () => {
  const { dueno, empleado } = await comercioDePrueba('kiosco');
  await dueno.post('/caja/abrir', { inicialCentavos: 500 });
  await dueno.post('/caja/cerrar', { contadoCentavos: 300 });
  const cierre = async (quien: Persona) => {
    const { cuerpo } = await quien.get('/actividad');
    return cuerpo.find((c: { entidad: string }) => c.entidad === 'caja_cierre').descripcion;
  };
  const aCiegas = await empleado({ caja: 'editar', actividad: 'ver' }, 'Caro Sosa');
  const conReportes = await empleado({ reportes: 'ver', actividad: 'ver' }, 'Dani Gil');
  expect(await cierre(aCiegas)).toBe('Cerró la caja');
  expect(await cierre(conReportes)).toBe('Cerró la caja: faltaron $ 2,00');
  await dueno.put('/comercio/funciones', { funcion: 'cierre_ciego', usar: false });
  expect(await cierre(aCiegas)).toBe('Cerró la caja: faltaron $ 2,00');
});

test("the till keeps the amount of a unit's expense, and tells whose it was only to who sees costs", async () => {
  const { dueno, empleado, unidad } = await agenciaDePrueba();
  const gasto = { detalle: 'Chapa', importeCentavos: 900, deCaja: true };
  await dueno.post(`/unidades/${await unidad()}/gastos`, gasto);
  await dueno.post('/caja/movimiento', { tipo: 'gasto', importeCentavos: 100, motivo: 'Yerba' });
  const cajero = await empleado({ caja: 'editar' }, 'Caro Sosa');
  const salidas = async (quien: Persona) =>
    (await quien.get('/caja')).cuerpo.movimientos.map((m: { importeCentavos: number; motivo: string }) => [
      m.importeCentavos,
      m.motivo,
    ]);
  expect(await salidas(dueno)).toEqual([
    [100, 'Yerba'],
    [900, expect.stringContaining('Chapa')],
  ]);
  expect(await salidas(cajero)).toEqual([
    [100, 'Yerba'],
    [900, 'De una unidad'],
  ]);
});
