/*
 * Checks what each right lets a person read, from both sides. LEEN lists the paths that the
 * screens of each right ask for, and the first test visits them with an employee who holds that
 * right alone, in one shop of each trade. The other tests go the opposite way: costs, the
 * difference of a blind count and the origin of a till expense must stay hidden in each place
 * where they could show up. They compare what two people read from the same record.
 */
import { expect, test } from 'vitest';
import { producto } from '#pruebas/catalogo.ts';
import { agenciaDePrueba } from '#pruebas/rodados.ts';
import { comercioDePrueba, type Persona } from '#pruebas/servidor.ts';
import { modulosDe, TODOS_LOS_MODULOS } from '#shared/funciones.ts';
import type { Modulo } from '#shared/permisos.ts';
import type { Rubro } from '#shared/rubros.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';

/** What a right shows, and what stays hidden wherever it could be read. */

const ARTICULO = '/productos?q=a /productos/leer-codigo?c=1 /productos/1 /productos/catalogos';
/**
 * The paths in these texts are parted by single spaces and split on them later, so a path cannot
 * hold a space itself.
 */
const CLIENTE = '/clientes?q=a';
const VEHICULO = '/vehiculos?q=a /vehiculos/1 /vehiculos/1/ultima-vez /vehiculos/abonos?clienteId=1';
const CUENTAS =
  '/clientes?conDeuda=1 /clientes/1 /clientes/1/historial /clientes/recordatorios /clientes/resumen-mes';
/**
 * For the rights that ask for nothing beyond these general paths.
 */
const NADA_MAS = '/contexto /ventas/membrete /ventas/medios /estado';

/** What the screens that each right opens read, and the forms that they offer. */
// biome-ignore format: one right to a line
const LEEN: Readonly<Record<Modulo, string>> = {
  inicio: '/inicio/revisar /inicio/asistente /reportes/mi-mes',
  ventas: `${ARTICULO} ${CLIENTE} /ventas/config /ventas/espera /ventas/hoy /ventas/mas-vendidos /senas /vales /obras /bicis/vendidas`,
  caja: '/caja',
  productos: `/productos?pocoStock=1 ${ARTICULO} /recuentos /promociones /envases?todos=1 /productos/catalogo`,
  clientes: `/clientes /clientes/1 /clientes/1/historial /clientes/exportar /clientes/cumpleanos /vehiculos /vehiculos/avisos /mascotas ${VEHICULO}`,
  proveedores: `/proveedores /compras /compras/sugerido ${ARTICULO}`,
  gastos: '/gastos /gastos/categorias /gastos/lectura',
  reportes: '/reportes/vendedores/metas /reportes/contador/ajuste /ventas/buscar',
  usuarios: '/usuarios',
  configuracion: '/comercio /comercio/funciones /arca/estado /mercadopago /tiendas',
  actividad: '/actividad',
  vencimientos: NADA_MAS,
  cambios: NADA_MAS,
  temporadas: `/liquidacion ${ARTICULO}`,
  listas_proveedor: `/listas /listas/buscar?q=a ${ARTICULO}`,
  presupuestos: `/presupuestos ${ARTICULO} ${CLIENTE}`,
  cuenta_corriente: CUENTAS,
  fiado: CUENTAS,
  turnos: `/turnos?desde=2026-01-01 /turnos/servicios ${CLIENTE} /vehiculos?q=a`,
  unidades: `/unidades /unidades/1 /rodados/config ${CLIENTE} /productos/catalogos`,
  operaciones: `/operaciones /unidades?q=a /unidades/1 /rodados/config ${CLIENTE}`,
  cobranza: '/financiacion/planes /rodados/config',
  interesados: `/interesados ${CLIENTE}`,
  tramites: '/tramites /tramites/feriados',
  ordenes: `/ordenes /ordenes/valor-hora /ordenes/recepcion /lavadero ${ARTICULO} ${CLIENTE} ${VEHICULO}`,
  cuotas: '/bicis/cuotas /bicis/cuotas/avisos',
  encargos: `/encargos ${ARTICULO} ${CLIENTE}`,
  a_prueba: `/pruebas ${ARTICULO} ${CLIENTE}`,
  facturacion: '/facturas',
  ventas_online: `/tiendas/ventas ${ARTICULO}`,
  pedidos: `/pedidos /pedidos/etapas /pedidos/zonas ${ARTICULO} ${CLIENTE}`,
  cheques: '/cheques /cheques/resumen /productos/catalogos',
  reparto: '/reparto /reparto/sugerencias /pedidos?ver=confirmados',
  chofer: NADA_MAS,
  preventa: NADA_MAS,
  celular: NADA_MAS,
};

/** Between them they have every right. */
const RUBROS: readonly Rubro[] = [
  'ropa',
  'kiosco',
  'ferreteria',
  'taller',
  'distribuidora',
  'rodados',
  'bicicleteria',
  'lavadero',
  'petshop',
];

// A right is tried only in the trades whose active features include it. One employee is enough for
// each shop, because every PATCH replaces the permissions with a single right.
test('each right alone reads all that its screens and their forms ask for', async () => {
  // Starts with every right and loses those that some trade offers. What remains at the end was
  // never tried, which means that RUBROS no longer covers it.
  const faltan = new Set(TODOS_LOS_MODULOS);
  const rechazos: string[] = [];
  // Starts with every path and loses those that answered 200 at least once, in any trade and under
  // any right. This catches a misspelt path, which would get no 403 and so pass unnoticed.
  const mudos = new Set(Object.values(LEEN).flatMap((caminos) => caminos.split(' ')));
  for (const rubro of RUBROS) {
    const { db, dueno, empleado } = await comercioDePrueba(rubro);
    const beto = await empleado({});
    for (const { id: modulo } of modulosDe(funcionesActivas(db))) {
      faltan.delete(modulo);
      await dueno.patch(`/usuarios/${beto.id}`, { permisos: { [modulo]: 'editar' } });
      for (const camino of LEEN[modulo].split(' ')) {
        const { estado } = await beto.get(camino);
        // Only a 403 counts as a refusal. A new shop has no article or client 1, so those paths
        // may well fail for want of a record.
        if (estado === 403) rechazos.push(`${rubro} ${modulo}: ${camino}`);
        if (estado === 200) mudos.delete(camino);
      }
    }
  }
  expect(rechazos).toEqual([]);
  expect([...faltan]).toEqual([]);
  // An empty shop has none with an id; any other that nobody answered was misspelt.
  expect([...mudos].filter((camino) => !camino.includes('/1'))).toEqual([]);
});

// Taking orders needs the selling price but gives no right to the cost, so the cost comes as 0 and
// the field stays in the answer. Whoever has the right to products reads the real 700.
test('who picks an article for a form finds its price, and never what it cost or the whole list', async () => {
  const { db, empleado } = await comercioDePrueba('distribuidora');
  producto(db, 'Yerba', { costoCentavos: 700, precioCentavos: 1000 });
  const toma = await empleado({ pedidos: 'editar' }, 'Caro Sosa');
  const repone = await empleado({ productos: 'ver' }, 'Dani Gil');
  const hallada = async (quien: Persona) => (await quien.get('/productos?q=yerba')).cuerpo.productos;

  expect(await hallada(repone)).toMatchObject([{ precioCentavos: 1000, costoCentavos: 700 }]);
  expect(await hallada(toma)).toMatchObject([{ precioCentavos: 1000, costoCentavos: 0 }]);
  expect((await toma.get('/productos/1')).cuerpo).toMatchObject({ precioCentavos: 1000, costoCentavos: 0 });
  // The plus sign in a query stands for a space, so that search is blank and would return the
  // whole list; it is refused like the list without a search. The second argument of expect names
  // the path that failed.
  for (const lista of ['/productos', '/productos?q=+', '/productos?pocoStock=1', '/productos/exportar']) {
    expect((await toma.get(lista)).estado, lista).toBe(403);
  }
});

test('who counts the drawer blind reads the difference nowhere', async () => {
  const { dueno, empleado } = await comercioDePrueba('kiosco');
  // The drawer opens with 500 centavos and 300 are counted, so 200 are missing: the $ 2,00 of the
  // texts below.
  await dueno.post('/caja/abrir', { inicialCentavos: 500 });
  await dueno.post('/caja/cerrar', { contadoCentavos: 300 });
  const cierre = async (quien: Persona) => {
    const { cuerpo } = await quien.get('/actividad');
    return cuerpo.find((c: { entidad: string }) => c.entidad === 'caja_cierre').descripcion;
  };
  // Both may read the activity. The one who works the till gets the closing without its
  // difference, and the one with reports gets it whole.
  const aCiegas = await empleado({ caja: 'editar', actividad: 'ver' }, 'Caro Sosa');
  const conReportes = await empleado({ reportes: 'ver', actividad: 'ver' }, 'Dani Gil');
  expect(await cierre(aCiegas)).toBe('Cerró la caja');
  expect(await cierre(conReportes)).toBe('Cerró la caja: faltaron $ 2,00');
  // The closing is not repeated, yet its old line now shows the difference to the same employee.
  // The log therefore keeps the full text, and the hiding is done on each reading, according to
  // the features and rights of that moment.
  await dueno.put('/comercio/funciones', { funcion: 'cierre_ciego', usar: false });
  expect(await cierre(aCiegas)).toBe('Cerró la caja: faltaron $ 2,00');
});

test("the till keeps the amount of a unit's expense, and tells whose it was only to who sees costs", async () => {
  const { dueno, empleado, unidad } = await agenciaDePrueba();
  const gasto = { detalle: 'Chapa', importeCentavos: 900, deCaja: true };
  // With deCaja the expense of the unit is also paid from the drawer, so it appears among the
  // till's movements next to the ordinary one.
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
  // The cashier sees both amounts, but the reason of the unit's expense gives way to a general
  // text. The ordinary expense keeps its own.
  expect(await salidas(cajero)).toEqual([
    [100, 'Yerba'],
    [900, 'De una unidad'],
  ]);
});
