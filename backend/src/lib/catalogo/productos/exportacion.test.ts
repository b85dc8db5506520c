import { expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto } from '#pruebas/catalogo.ts';
import { leerXlsx } from '../../archivos/planilla/index.ts';
import { guardarAjuste } from '../../nucleo/ajustes.ts';
import { filasExportacion, libroProductos } from './exportacion.ts';
import { cambiarActivo } from './guardar.ts';

test('the catalogue goes into a workbook by category, in pesos and in the words of the business', async () => {
  const db = baseConDueno();
  producto(db, 'queso', {
    marca: 'Sur',
    categoriaNueva: 'Fiambres',
    proveedorNuevo: 'Tambo',
    unidad: 'kg',
    costoCentavos: 123_450,
    precioCentavos: 200_000,
    stockMinimo: 2,
    variantes: [
      { talle: 'Horma', stock: 0.1, codigos: [{ codigo: '777' }] },
      { talle: 'Cuarto', stock: 0.2, codigos: [{ codigo: '778' }] },
    ],
  });
  producto(db, 'Jamón', { categoriaNueva: 'Fiambres' });
  producto(db, 'Envío', { controlaStock: false });
  cambiarActivo(db, producto(db, 'Viejo').id, false, AUTOR);

  const [titulos, ...productos] = filasExportacion(db, 'Rubro', true);
  expect(titulos?.join()).toBe(
    'Código,Nombre,Rubro,Marca,Proveedor,Precio de compra,Precio de venta,Stock,Stock mínimo,Se vende por',
  );
  expect(productos).toEqual([
    [null, 'Envío', null, null, null, 0, 0, null, null, 'Unidad'],
    [null, 'Jamón', 'Fiambres', null, null, 0, 0, 0, null, 'Unidad'],
    ['777', 'queso', 'Fiambres', 'Sur', 'Tambo', 1_234.5, 2_000, 0.3, 2, 'Kilo'],
  ]);

  guardarAjuste(db, 'rubro', 'ferreteria');
  const { nombre, libro } = await libroProductos(db);
  expect(nombre).toBe('Artículos');
  expect((await leerXlsx(libro))[0]?.[2]).toBe('Rubro');
});
