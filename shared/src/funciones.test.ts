/*
 * Runs the real catalogue and the real trades through the functions that add dependencies, remove
 * switched-off features and build the menu and the permission modules. Since the data is not
 * invented for the tests, a change to a trade or to an entry of the catalogue can break them
 * without any change in the functions.
 */
import { expect, test } from 'vitest';
import { type Funcion, modulosDe, pantallasDe, quitarApagadas, resolverDependencias } from './funciones.ts';
import { RUBROS, type Rubro } from './rubros.ts';

const delRubro = (rubro: Rubro) => resolverDependencias(RUBROS[rubro].funciones);

test('a feature comes with all it needs, in a fixed order', () => {
  const resolver = (ids: string[]) => [...resolverDependencias(ids)];
  expect(resolver([])).toEqual(['nucleo']);
  // The list is taken from its end: `pedidos` goes first, then the `cuenta_corriente` it needs,
  // and `presupuestos` last.
  expect(resolver(['presupuestos', 'pedidos'])).toEqual([
    'nucleo',
    'pedidos',
    'cuenta_corriente',
    'presupuestos',
  ]);
  expect(resolver(['lavado_gratis'])).toEqual([
    'nucleo',
    'lavado_gratis',
    'fila_lavado',
    'ordenes_trabajo',
    'vehiculos',
    'clientes_frecuentes',
  ]);
});

test.each(Object.values(RUBROS))('$nombre lists all that its features need', ({ id, funciones }) => {
  // Both sides are sorted because only the contents matter. If a trade leaves out something its
  // features need, the resolved side has one id more and the test fails.
  expect([...delRubro(id)].sort()).toEqual(['nucleo', ...funciones].sort());
});

test.each<[Rubro, Funcion, Funcion[]]>([
  ['distribuidora', 'cuenta_corriente', ['pedidos', 'reparto', 'preventistas']],
  [
    'lavadero',
    'vehiculos',
    [
      'calco_vehiculo',
      'ordenes_trabajo',
      'horas_mano_obra',
      'abonos_lavado',
      'precios_tamano',
      'fila_lavado',
      'lavado_gratis',
    ],
  ],
  ['ferreteria', 'remitos', ['presupuesto_obra']],
  ['kiosco', 'fiado', []],
])('a %s without %s also loses %j', (rubro, apagada, ademas) => {
  const todas = delRubro(rubro);
  // Asking to switch off `nucleo` has no effect, so it must not appear among what is lost.
  const quedan = quitarApagadas(todas, [apagada, 'nucleo']);
  // What disappeared is compared, not what remains, so a feature dropped by mistake also fails.
  // Without `remitos` a ferreteria loses `presupuesto_obra`, even though its other requirement,
  // `presupuestos`, is still on.
  expect([...todas].filter((id) => !quedan.has(id)).sort()).toEqual([apagada, ...ademas].sort());
});

test('the menu is in order and fits the trade', () => {
  const general = resolverDependencias([...RUBROS.general.funciones, 'factura_electronica']);
  // The limits are exclusive: they leave out proveedores at 70 and reportes at 80.
  const gestion = pantallasDe(general).filter((p) => p.orden > 70 && p.orden < 80);
  // Two ties are settled here. `facturas` and `listas` share 72, and factura_electronica, added at
  // the end of the list, is resolved first; `gastos` and `etiquetas` share 75, and `nucleo` comes
  // before the rest.
  expect(gestion.map((p) => p.id)).toEqual(['facturas', 'listas', 'gastos', 'etiquetas']);

  const menu = (rubro: Rubro) => pantallasDe(delRubro(rubro)).map((p) => p.titulo);
  expect(menu('lavadero')).toContain('Lavadero');
  expect(menu('lavadero')).not.toContain('Órdenes de trabajo');
  expect(menu('bicicleteria')).toContain('Taller');
  expect(menu('bicicleteria')).not.toContain('Vehículos');
  expect(menu('taller')).toContain('Órdenes de trabajo');
});

test('an id that nobody knows brings nothing', () => {
  // The first two are names that plain objects inherit, so a careless lookup in the table would
  // find something under them.
  const funciones = resolverDependencias(['constructor', '__proto__', 'futura']);
  // An unknown id stays in the set, but has no entry from which to take screens or modules.
  expect(funciones.has('futura')).toBe(true);
  expect(pantallasDe(funciones)).toEqual(pantallasDe(new Set(['nucleo'])));
  // `nucleo` declares no modules in the catalogue, so these 11 are all from MODULOS_NUCLEO.
  expect(modulosDe(funciones)).toHaveLength(11);
});
