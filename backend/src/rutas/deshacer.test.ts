/*
 * Holds the rules of undoing for every kind of change at once. HECHOS pairs the name that the log
 * gives each change with a request that makes one, and the first test compares, right by right,
 * who may send that request with who may undo its line. The helpers at the end do that work:
 * losQueHay finds the requests that a trade offers, hacer sends one, and
 * quienesDeshacenSinPoderHacer gathers the differences. The other tests use real changes to check
 * the order of undoing, features that are switched separately and names taken in the meantime.
 */
import { expect, test } from 'vitest';
import { producto } from '#pruebas/catalogo.ts';
import { type Comercio, comercioDePrueba, type Persona } from '#pruebas/servidor.ts';
import { TODOS_LOS_MODULOS } from '#shared/funciones.ts';
import type { Rubro } from '#shared/rubros.ts';
import { ejecutar, sql } from '../db/sql.ts';
import { entidadesConVuelta } from '../lib/nucleo/auditoria.ts';

/** What holds of every change that can be undone, whoever wrote it. */

interface Hecho {
  /**
   * What the log line says was done. Without it the line is written as 'modificar'.
   */
  accion?: 'crear';
  /**
   * The earlier state kept in the log line. It is given where one kind of change covers several
   * cases, such as the import of clients and of suppliers.
   */
  antes?: object;
  /**
   * The body of the request, empty unless the route needs something in it to tell which right
   * applies.
   */
  cuerpo?: object;
}

/** What the log calls a change, and a request that makes one. */
const HECHOS: readonly (readonly [entidad: string, como: string, hecho?: Hecho])[] = [
  ['comercio', 'PATCH /comercio'],
  ['usuario', 'PATCH /usuarios/2'],
  ['funciones_apagadas', 'PUT /comercio/funciones'],
  ['adjunto', 'POST /adjuntos', { cuerpo: { entidad: 'gasto' } }],
  ['categoria', 'PATCH /catalogos/categorias/1'],
  ['proveedor', 'PATCH /proveedores/1'],
  ['producto', 'PATCH /productos/1'],
  ['aumento_precios', 'POST /productos/aumento'],
  ['apertura_bolsa', 'POST /productos/1/abrir-bolsa'],
  ['retazo', 'POST /productos/1/retazo'],
  ['ajuste_stock', 'POST /productos/variantes/1/ajuste'],
  ['lote', 'POST /productos/variantes/1/lotes'],
  ['recuento', 'POST /recuentos/1/aplicar'],
  ['liquidacion', 'POST /liquidacion/aplicar'],
  ['liquidacion_fin', 'POST /liquidacion/1/terminar'],
  ['liquidacion_suma', 'POST /liquidacion/1/agregar'],
  ['liquidacion_quita', 'POST /liquidacion/1/quitar'],
  ['prueba', 'POST /pruebas'],
  ['prueba_item', 'POST /pruebas/items/1'],
  ['prueba_plazo', 'POST /pruebas/1/extender'],
  ['caja_apertura', 'POST /caja/abrir'],
  ['caja_movimiento', 'POST /caja/movimiento'],
  ['cobro', 'POST /cobros/recarga'],
  ['cobro_devuelto', 'POST /cobros/2/devolucion'],
  ['cliente', 'POST /clientes', { accion: 'crear' }],
  ['cliente', 'PATCH /clientes/1'],
  ['cuenta_pago', 'POST /clientes/1/pago'],
  ['cuenta_ajuste', 'POST /clientes/1/ajuste'],
  ['puntos_ajuste', 'POST /clientes/1/puntos'],
  ['config_frecuentes', 'PUT /clientes/frecuentes/config'],
  ['encargo', 'PATCH /encargos/1'],
  ['promocion', 'PUT /promociones/1'],
  ['venta_anulada', 'POST /ventas/1/anular'],
  ['teclas_rapidas', 'PUT /ventas/teclas'],
  ['presupuesto', 'POST /presupuestos'],
  ['presupuesto_anulado', 'POST /presupuestos/1/anular'],
  ['sena', 'POST /senas'],
  ['sena_plazo', 'POST /senas/1/extender'],
  ['sena_cancelada', 'POST /senas/1/cancelar'],
  ['vale', 'POST /vales'],
  ['vale_anulado', 'POST /vales/1/anular'],
  ['comprobante', 'POST /facturas'],
  ['comprobante_descartado', 'POST /facturas/1/descartar'],
  ['compra_pedido', 'POST /compras/pedidos'],
  ['compra_cancelada', 'POST /compras/pedidos/1/cancelar'],
  ['compra', 'POST /compras'],
  ['compra_factura', 'PUT /compras/1/factura'],
  ['compra_anulada', 'POST /compras/1/anular'],
  ['proveedor_pago', 'POST /compras/cuentas/1/pago'],
  ['proveedor_ajuste', 'POST /compras/cuentas/1/ajuste'],
  ['gasto', 'PUT /gastos/1'],
  ['gasto_categoria', 'PUT /gastos/categorias/1'],
  ['lista_aplicada', 'POST /listas/1/aplicar'],
  ['carga_masiva', 'POST /listas/1/crear'],
  ['importacion', 'POST /importaciones/aplicar'],
  ['importacion_personas', 'POST /importaciones/clientes/aplicar', { antes: { tipo: 'clientes' } }],
  ['importacion_personas', 'POST /importaciones/proveedores/aplicar', { antes: { tipo: 'proveedores' } }],
  ['vehiculo', 'PUT /vehiculos/1'],
  ['orden_trabajo', 'PUT /ordenes/1'],
  ['comisiones_personas', 'PUT /ordenes/comisiones'],
  ['turno', 'POST /turnos'],
  ['turno_cambio', 'PUT /turnos/1'],
  ['turno_estado', 'POST /turnos/1/estado'],
  ['lavado', 'POST /lavadero/1/etapa'],
  ['config_lavadero', 'PUT /lavadero/config'],
  ['mascota', 'PUT /mascotas/1'],
  ['recordatorio', 'POST /mascotas/recordatorios'],
  ['recordatorio_quitado', 'POST /mascotas/recordatorios/1/quitar'],
  ['config_bicis', 'PUT /bicis/config'],
  ['producto_bici', 'PUT /bicis/producto/1'],
  ['bici_cuadro', 'PUT /bicis/vendidas/1/cuadro'],
  ['unidad', 'PUT /unidades/1'],
  ['unidad_estado', 'POST /unidades/1/estado'],
  ['unidad_gasto', 'POST /unidades/1/gastos'],
  ['unidad_gasto_quitado', 'POST /unidades/1/gastos/1/quitar'],
  ['consignacion_contrato', 'PUT /unidades/1/consignacion'],
  ['consignacion_liquidacion', 'POST /unidades/1/liquidacion'],
  ['consignacion_devuelta', 'POST /unidades/1/liquidacion/devolver'],
  ['operacion', 'POST /operaciones'],
  ['operacion_toma', 'POST /operaciones/1/tomas'],
  ['operacion_pago', 'POST /operaciones/1/pagos'],
  ['operacion_reserva', 'POST /operaciones/1/reserva'],
  ['operacion_condiciones', 'PUT /operaciones/1/condiciones'],
  ['operacion_boleto', 'POST /operaciones/1/boleto'],
  ['operacion_entrega', 'POST /operaciones/1/entrega'],
  ['interesado', 'PUT /interesados/1'],
  ['tramite', 'PUT /tramites/1'],
  ['plan_financiacion', 'POST /financiacion/planes'],
  ['plan_anulado', 'POST /financiacion/planes/1/anular'],
  ['plan_garantia', 'PUT /financiacion/planes/1/garantia'],
  ['plan_pago', 'POST /financiacion/planes/1/cobrar'],
  ['envase', 'PUT /envases/1'],
  ['producto_envase', 'PUT /envases/producto/1'],
  ['envases_cliente', 'POST /envases/cliente/1'],
  ['pedido', 'PUT /pedidos/1'],
  ['pedidos_preparados', 'POST /pedidos/preparar'],
  ['hoja_ruta', 'PUT /reparto/1'],
  ['rendicion_parada', 'POST /reparto/1/paradas/1/rendir'],
  ['hoja_rendida', 'POST /reparto/1/rendir'],
  ['cheque', 'POST /cheques/1/estado'],
  ['remito', 'POST /obras/remitos'],
];

/** Between them they have every feature. */
const RUBROS: readonly Rubro[] = [
  'ropa',
  'kiosco',
  'distribuidora',
  'rodados',
  'taller',
  'lavadero',
  'petshop',
  'bicicleteria',
  'ferreteria',
];

// Each entry is tried in the first trade that has its route and then leaves the set, so later
// trades only handle what is still missing. An entry left at the end has no trade that offers it.
test('undoing something asks for the right that doing it asks for', async () => {
  const faltan = new Set(HECHOS);
  for (const rubro of RUBROS) {
    const comercio = await comercioDePrueba(rubro);
    const hechos = await losQueHay(comercio.dueno, faltan);
    for (const hecho of hechos) faltan.delete(hecho);
    expect(await quienesDeshacenSinPoderHacer(comercio, hechos)).toEqual([]);
  }
  expect([...faltan]).toEqual([]);
  // Ties the list to the kinds that the log can undo. A new kind without an entry here fails, and
  // so does an entry whose kind can no longer be undone. They are compared as sets because some
  // kinds, such as cliente, appear twice.
  expect(new Set(HECHOS.map(([entidad]) => entidad))).toEqual(new Set(entidadesConVuelta()));
});

// Beto first may sell and then keeps only the activity. Undoing the second change would give him
// back the right to sell, and undoing the first would bring back the blind closing, so both have
// to be refused.
test('with the activity alone, nobody gives back what the owner took away', async () => {
  const { dueno, empleado } = await comercioDePrueba('kiosco');
  const beto = await empleado({ ventas: 'editar', actividad: 'editar' });
  const aCiegas = await dueno.put('/comercio/funciones', { funcion: 'cierre_ciego', usar: false });
  const sinVender = await dueno.patch(`/usuarios/${beto.id}`, { permisos: { actividad: 'editar' } });

  for (const { cambio } of [aCiegas, sinVender]) {
    expect(await beto.deshacer(cambio)).toMatchObject({
      estado: 403,
      cuerpo: { error: { mensaje: 'No tenés permiso para deshacer ese cambio.' } },
    });
    // The change arrives with the answer of the request, while the list has numeric ids, hence the
    // conversion.
    const enLaLista = (quien: Persona) =>
      quien
        .get('/actividad')
        .then(({ cuerpo }) => cuerpo.find((c: { id: number }) => c.id === Number(cambio)));
    // The list must agree with the refusal: it tells him that the permission is what is missing,
    // while the owner sees the same line as one that can be undone.
    expect(await enLaLista(beto)).toMatchObject({ sePuedeDeshacer: false, faltaPermiso: true });
    expect(await enLaLista(dueno)).toMatchObject({ sePuedeDeshacer: true, faltaPermiso: false });
  }
});

// Each case gives a name for the title, a path that can be read and written, and two values to
// store in turn: the keys [1] and then [1, 2], or 20,000 and then 50,000 centavos for each point.
test.each([
  ['the quick keys', '/ventas/teclas', [[1], [1, 2]].map((variantes) => ({ variantes }))],
  [
    'the benefits',
    '/clientes/frecuentes/config',
    [20_000, 50_000].map((pesosPorPuntoCentavos) => ({ puntos: { pesosPorPuntoCentavos } })),
  ],
])('an older change of %s is undone only after the newer ones', async (_, camino, [vieja, nueva]) => {
  const { db, dueno } = await comercioDePrueba('kiosco');
  // Two products, so that the variants 1 and 2 used by the quick keys exist.
  for (const nombre of ['Alfajor', 'Chicle']) producto(db, nombre);
  const leer = async () => (await dueno.get(camino)).cuerpo;
  const alPrincipio = await leer();
  const primero = await dueno.put(camino, vieja);
  const segundo = await dueno.put(camino, nueva);
  const alFinal = await leer();

  // The older change is tried first while the newer one still stands. It must be refused with the
  // way to go on, and the next reading shows that the refusal left the setting as it was.
  expect((await dueno.deshacer(primero.cambio)).cuerpo.error?.comoSeguir).toBe(
    'Para volver atrás, deshacé primero los cambios más nuevos de la lista.',
  );
  expect(await leer()).toEqual(alFinal);
  // From the newest to the oldest, one at a time, both can be undone, and the setting ends where
  // it began.
  for (const { cambio } of [segundo, primero]) expect((await dueno.deshacer(cambio)).estado).toBe(200);
  expect(await leer()).toEqual(alPrincipio);
});

// Going back to the whole list as it was before the first change would leave nothing switched off,
// and would bring back vencimientos as well. The expected list still has vencimientos, so each
// undo touches only its own feature.
test('undoing the first of two switched-off features switches on that one alone', async () => {
  const { dueno } = await comercioDePrueba('kiosco');
  const usar = (funcion: string, si: boolean) => dueno.put('/comercio/funciones', { funcion, usar: si });
  const apagadas = async () => (await dueno.get('/comercio/funciones')).cuerpo.apagadas;
  const aCiegas = await usar('cierre_ciego', false);
  const vencimientos = await usar('vencimientos', false);
  await dueno.deshacer(aCiegas.cambio);
  expect(await apagadas()).toEqual(['vencimientos']);

  // Once the feature is on again, there is nothing left to undo in the change that switched it
  // off, so that gets a 400. Undoing the newer change, the one that switched it on, leaves it off
  // once more.
  const otraVez = await usar('vencimientos', true);
  expect((await dueno.deshacer(vencimientos.cambio)).estado).toBe(400);
  await dueno.deshacer(otraVez.cambio);
  expect(await apagadas()).toEqual(['vencimientos']);
});

test('nothing comes back under a name that another one has by now', async () => {
  const { dueno } = await comercioDePrueba('kiosco');
  const crear = async (camino: string, datos: object) => (await dueno.post(camino, datos)).cuerpo.id;
  const categoria = await crear('/catalogos/categorias', { nombre: 'Bebidas' });
  const beto = await crear('/usuarios', { nombre: 'Beto Ruiz', pin: '5678' });
  const luz = await crear('/gastos/categorias', { nombre: 'Faroles' });
  // Three ways of freeing a name: deleting the category, deactivating the person and renaming the
  // expense category. Each answer keeps its change for undoing later.
  const idas = [
    await dueno.post(`/catalogos/categorias/${categoria}/borrar`),
    await dueno.patch(`/usuarios/${beto}`, { activo: false }),
    await dueno.put(`/gastos/categorias/${luz}`, { nombre: 'Lámparas' }),
  ];
  // New records take the three names. Undoing any of the earlier changes would now leave two with
  // the same one.
  await crear('/catalogos/categorias', { nombre: 'Bebidas' });
  await crear('/usuarios', { nombre: 'Beto Ruiz', pin: '5678' });
  await crear('/gastos/categorias', { nombre: 'Faroles' });

  // Promise.all keeps the order of the changes, so each message matches its own case.
  const rechazos = await Promise.all(idas.map(({ cambio }) => dueno.deshacer(cambio)));
  expect(rechazos.map(({ cuerpo }) => cuerpo.error?.mensaje)).toEqual([
    'Ya hay otra categoría llamada Bebidas.',
    'Ya hay una persona llamada BETO RUIZ.',
    'Ya tenés la categoría "Faroles".',
  ]);
});

/**
 * The answer to a route that the trade does not have. It must match the server's text exactly: if
 * it differed, every request would seem to exist in the first trade.
 */
const NO_ESTA = 'Esa pantalla no está disponible.';

/**
 * Sends each request as the owner and keeps those that the trade offers. A refusal for any other
 * reason, such as bad data or a record that does not exist, still shows that the route is there.
 * The result is a separate array, so the caller can remove entries from its set afterwards.
 */
async function losQueHay(dueno: Persona, hechos: Iterable<(typeof HECHOS)[number]>) {
  const hay: (typeof HECHOS)[number][] = [];
  for (const hecho of hechos) {
    if ((await hacer(dueno, hecho)).cuerpo?.error?.mensaje !== NO_ESTA) hay.push(hecho);
  }
  return hay;
}

/**
 * Splits a text such as "PUT /gastos/1" into method and path. Whatever is neither POST nor PUT
 * goes as PATCH, so another method in HECHOS would need a branch of its own.
 */
function hacer(quien: Persona, [, como, { cuerpo = {} } = {}]: (typeof HECHOS)[number]) {
  const [metodo, camino = ''] = como.split(' ');
  if (metodo === 'POST') return quien.post(camino, cuerpo);
  return metodo === 'PUT' ? quien.put(camino, cuerpo) : quien.patch(camino, cuerpo);
}

/** Somebody who may do everything but one thing, for each thing: and the other way round. */
async function quienesDeshacenSinPoderHacer(
  { db, dueno, empleado }: Comercio,
  hechos: readonly (typeof HECHOS)[number][],
): Promise<string[]> {
  // One employee serves for every combination, and his id is also the record that all the log
  // lines below point to.
  const beto = await empleado({});
  // The attachment and the charge take Beto's id, so that the log lines about them point to rows
  // that exist. The attachment belongs to an expense, like the one in the request of HECHOS.
  ejecutar(
    db,
    sql`INSERT INTO adjuntos (id, entidad, entidad_id, nombre, tipo, tamano, huella, extension, creado)
        VALUES (${beto.id}, 'gasto', 1, '', '', 1, '', '', '')`,
  );
  // The charge needs a till to belong to, so one is created just before it.
  const { id: caja } = ejecutar(db, sql`INSERT INTO cajas (abierta, inicial_centavos) VALUES ('', 0)`);
  ejecutar(
    db,
    sql`INSERT INTO cobros (id, fecha, caja_id, tipo, concepto, medio, importe_centavos)
        VALUES (${beto.id}, '', ${caja}, 'recarga', '', 'efectivo', 1)`,
  );
  // The log lines are written straight into the table, so no request has to succeed for there to
  // be something to undo. Their ids stay in the same positions as hechos, and the comparison below
  // relies on that.
  const cambios = hechos.map(([entidad, , { accion = 'modificar', antes = {} } = {}]) => {
    const { id } = ejecutar(
      db,
      sql`INSERT INTO auditoria (fecha, usuario_id, accion, entidad, entidad_id, descripcion, antes)
          VALUES ('', ${dueno.id}, ${accion}, ${entidad}, ${beto.id}, '', ${JSON.stringify(antes)})`,
    );
    return id;
  });
  const distintos: string[] = [];
  // The activity is left out because Beto needs it to read the list, whatever other right he is
  // missing.
  for (const modulo of TODOS_LOS_MODULOS.filter((m) => m !== 'actividad')) {
    // Tries both having no right at all and having only the right to look, since neither should be
    // enough to change something.
    for (const nivel of [undefined, 'ver']) {
      // Everything at 'editar' except the one under test. When its level is undefined,
      // JSON.stringify leaves the key out, which is the same as not having the right.
      const permisos = {
        ...Object.fromEntries(TODOS_LOS_MODULOS.map((m) => [m, 'editar'])),
        [modulo]: nivel,
      };
      ejecutar(db, sql`UPDATE usuarios SET permisos = ${JSON.stringify(permisos)} WHERE id = ${beto.id}`);
      // A high limit, so that the lines written above do not fall off the end of the list.
      const { cuerpo: lista } = await beto.get('/actividad?limite=500');
      const seDeshacen = new Set(
        lista.filter((c: { sePuedeDeshacer: boolean }) => c.sePuedeDeshacer).map((c: { id: number }) => c.id),
      );
      // The requests go out together because only their status matters, and the results come back
      // in the order of hechos.
      const hechas = await Promise.all(hechos.map((hecho) => hacer(beto, hecho)));
      hechas.forEach(({ estado }, i) => {
        // Anything but a 403 means that the right was enough, even if the data were then refused.
        // A mismatch in either direction counts. With proveedores at 'ver', for example, POST
        // /compras gives 403, so the line of kind compra must not be offered for undoing.
        if ((estado !== 403) !== seDeshacen.has(cambios[i])) {
          // Gives a readable line such as "compra: POST /compras, con proveedores en ver", so that
          // a failing test names the request and the right at once.
          distintos.push(`${hechos[i]?.slice(0, 2).join(': ')}, con ${modulo} en ${nivel ?? 'nada'}`);
        }
      });
    }
  }
  // Last, with the activity and nothing else, each undo is really attempted and not just looked up
  // in the list, and every one must be refused.
  const soloActividad = JSON.stringify({ actividad: 'editar' });
  ejecutar(db, sql`UPDATE usuarios SET permisos = ${soloActividad} WHERE id = ${beto.id}`);
  for (const cambio of cambios) expect((await beto.deshacer(cambio)).estado).toBe(403);
  return distintos;
}
