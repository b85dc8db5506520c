/*
 * Checks the menu that `armarContexto` builds for one user of one kind of business: which screens
 * it holds, in what order, and with what title and level. Each test starts from `negocio`, which
 * sets up a database, the kind of business and a user, and hands back functions rather than lists.
 * So a test can look at the menu, write to the database and look again.
 */
import { expect, test } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { RUBROS, type Rubro } from '#shared/rubros.ts';
import { ejecutar, sql } from '../../db/sql.ts';
import { guardarAjuste } from './ajustes.ts';
import { armarContexto } from './contexto.ts';
import { crearUsuario } from './usuarios.ts';

function negocio(rubro: Rubro | null, permisos?: Record<string, string>) {
  const db = baseDePrueba();
  if (rubro) guardarAjuste(db, 'rubro', rubro);
  // Leaving `permisos` out makes an owner. An empty object is truthy, so `{}` would make an
  // employee with no levels instead.
  const usuario = crearUsuario(db, { nombre: 'Ana Gómez', pin: '1234', esDueno: !permisos, permisos }, null);
  // Built again at each call, so what a test writes to `db` afterwards shows up. The user stays as
  // created here: its levels are read from this object, not from the database.
  const pantallas = () => armarContexto(db, usuario).pantallas;
  return { db, pantallas, ids: () => pantallas().map((p) => p.id) };
}

// The menu of each business, in its order, as an owner sees it on the first day.
// biome-ignore format: a line each, to be read as a table
const MENUS: Record<Rubro, string> = {
  kiosco: 'inicio vender productos caja ventas presupuestos fiado frecuentes recuento promociones compras proveedores facturas listas gastos etiquetas reportes usuarios actividad configuracion',
  ropa: 'inicio vender productos caja ventas presupuestos a-prueba apartados frecuentes recuento promociones vales compras proveedores facturas listas catalogo gastos etiquetas liquidacion reportes usuarios actividad configuracion',
  ferreteria: 'inicio vender productos caja ventas presupuestos obras encargos calculadora cuenta-corriente recuento compras proveedores facturas listas gastos etiquetas reportes usuarios actividad configuracion',
  petshop: 'inicio vender productos caja ventas presupuestos turnos frecuentes mascotas recuento promociones compras proveedores facturas listas gastos etiquetas reportes usuarios actividad configuracion',
  rodados: 'inicio vender productos unidades operaciones cobranza interesados tramites caja ventas presupuestos cuenta-corriente compras proveedores facturas gastos reportes usuarios actividad configuracion',
  lubricentro: 'inicio vender productos ordenes vehiculos caja ventas presupuestos encargos cuenta-corriente frecuentes recuento compras proveedores facturas listas gastos etiquetas reportes usuarios actividad configuracion',
  taller: 'inicio vender productos agenda ordenes vehiculos caja ventas presupuestos encargos cuenta-corriente frecuentes recuento compras proveedores facturas listas gastos reportes usuarios actividad configuracion',
  chapa: 'inicio vender productos agenda ordenes vehiculos caja ventas presupuestos encargos cuenta-corriente frecuentes recuento compras proveedores facturas listas gastos reportes usuarios actividad configuracion',
  estetica: 'inicio vender productos agenda ordenes vehiculos abonos caja ventas presupuestos cuenta-corriente frecuentes recuento compras proveedores facturas listas gastos reportes usuarios actividad configuracion',
  supermercado: 'inicio vender productos caja ventas presupuestos cuenta-corriente frecuentes recuento promociones compras proveedores facturas listas gastos etiquetas reportes usuarios actividad configuracion',
  distribuidora: 'inicio pedidos reparto vender productos caja ventas presupuestos cuenta-corriente frecuentes cheques recuento compras proveedores facturas listas gastos etiquetas reportes usuarios actividad configuracion',
  lavadero: 'inicio lavadero vender productos vehiculos abonos caja ventas cuenta-corriente frecuentes recuento compras proveedores facturas listas gastos reportes usuarios actividad configuracion',
  bicicleteria: 'inicio vender productos ordenes bicis cuotas caja ventas presupuestos encargos cuenta-corriente frecuentes recuento compras proveedores facturas listas gastos etiquetas reportes usuarios actividad configuracion',
  general: 'inicio vender productos caja ventas presupuestos fiado frecuentes recuento promociones compras proveedores facturas listas gastos etiquetas reportes usuarios actividad configuracion',
};

test.each(Object.keys(RUBROS) as Rubro[])('the screens of a %s', (rubro) => {
  // Joined into one string, so a screen that is missing, added or out of place fails alike.
  // Screens that wait for use must be absent too: `rodados` has no `recuento` in its line because
  // its table starts empty.
  expect(negocio(rubro).ids().join(' ')).toBe(MENUS[rubro]);
});

test('a person sees the screens they have a level for', () => {
  const { pantallas } = negocio('ferreteria', { ventas: 'editar', productos: 'ver' });
  // `editar` can only come from `ventas`, and `ver` from `productos`: each screen takes the level
  // of its module. `caja` and `presupuestos` are in the full menu of a `ferreteria` but drop out
  // here, as this person has no level for them. What is left keeps the menu's order, and
  // `esencial` comes out as a boolean even where a screen lists the businesses it is essential to.
  expect(pantallas().map((p) => [p.id, p.tituloVisible, p.permiso, p.esencial])).toEqual([
    ['vender', 'Vender', 'editar', true],
    ['productos', 'Artículos', 'ver', true],
    ['obras', 'Entregas por partes', 'editar', false],
    ['calculadora', 'Calculadora de materiales', 'ver', false],
    ['recuento', 'Control de stock', 'ver', false],
    ['etiquetas', 'Etiquetas', 'ver', false],
  ]);
});

test('screens with nothing to show wait until there is something', () => {
  const { db, ids, pantallas } = negocio('rodados');
  // An agency's title comes from `TITULOS_AGENCIA`, which wins over the screen's own title put in
  // the words of the trade.
  expect(pantallas().find((p) => p.id === 'ventas')?.tituloVisible).toBe('Ventas de repuestos');
  expect(ids()).not.toContain('recuento');
  // One row is enough, whatever it holds: `ocultasEnAgencia` only asks whether the table has any.
  ejecutar(db, sql`INSERT INTO recuentos (nombre, creado) VALUES ('Marzo', '')`);
  expect(ids()).toContain('recuento');

  const kiosco = negocio('kiosco');
  // Checked before the setting is saved. Otherwise a screen that was there from the start would
  // pass the check below as well.
  expect(kiosco.ids()).not.toContain('ventas-online');
  guardarAjuste(kiosco.db, 'tiendas', { ultimo: { tiendanube: { conectada: true } } });
  expect(kiosco.ids()).toContain('ventas-online');
});
