import { dato, fila, filas, sql, transaccion } from '#servidor/db/sql.ts';
import {
  abrirCaja,
  cajaAbierta,
  cerrarCaja,
  dejadoAnterior,
  movimientoCaja,
} from '#servidor/lib/caja/caja.ts';
import { cobrarRecarga, leerRecargas } from '#servidor/lib/caja/cobros.ts';
import { resumenCaja } from '#servidor/lib/caja/resumenCaja.ts';
import { aumentoMasivo } from '#servidor/lib/catalogo/productos/aumento.ts';
import { abrirBolsa } from '#servidor/lib/catalogo/productos/bolsas.ts';
import { crearPrueba, listarPruebas, resolverItem } from '#servidor/lib/catalogo/pruebas.ts';
import { aplicarRecuento, contar, crearRecuento, detalleRecuento } from '#servidor/lib/catalogo/recuentos.ts';
import { agregarLote, ajustarStock, leerStock } from '#servidor/lib/catalogo/stock.ts';
import { nombreVariante, primeraVariante } from '#servidor/lib/catalogo/variantes.ts';
import { registrarPagoCliente } from '#servidor/lib/clientes/cuenta.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { anularVenta } from '#servidor/lib/ventas/anular.ts';
import { cambiarEstadoEncargo, guardarEncargo, listarEncargos } from '#servidor/lib/ventas/encargos.ts';
import { listarVentas } from '#servidor/lib/ventas/ficha.ts';
import { crearPresupuesto, listarPresupuestos } from '#servidor/lib/ventas/presupuestos.ts';
import { cancelarSena, crearSena, extenderSena, listarSenas, pagarSena } from '#servidor/lib/ventas/senas.ts';
import { emitirVale, listarVales } from '#servidor/lib/ventas/vales.ts';
import { dentroDe, haceDias } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { BILLETES } from '#shared/ventas.ts';
import { elegirArticulo, quienPuede, type Tienda } from './tienda.ts';
import { cotizar, leerPrecio, llenarCanasto, registrar, vender } from './venta.ts';

/** What happens besides selling. A new part of the system joins the example's life with a line here. */
interface Suceso {
  hacer: (t: Tienda) => void;
  /** How often: on an average day, for each sale, */
  porDia?: number;
  porVenta?: number;
  /** or for each sale on credit. */
  porFiado?: number;
  /** Only in shops that have it. */
  si?: Funcion;
}

const SUCESOS: readonly Suceso[] = [
  { hacer: recibirMercaderia, porDia: 1.6 },
  { hacer: aumentarPrecios, porDia: 0.3 },
  { hacer: contarEstante, porDia: 0.04 },
  { hacer: abrirBolsas, porDia: 2, si: 'alimento_suelto' },

  { hacer: retirarEfectivo, porDia: 0.6 },
  { hacer: pagarGasto, porDia: 0.4 },
  { hacer: cobrarDeuda, porFiado: 0.6 },
  { hacer: anularVentaDeHoy, porVenta: 0.006 },
  { hacer: recargar, porVenta: 0.05, si: 'recargas_servicios' },

  { hacer: cambiarPrenda, porVenta: 0.05, si: 'cambios_devoluciones' },
  { hacer: regalarVale, porVenta: 0.012, si: 'vales_regalo' },
  { hacer: gastarVale, porVenta: 0.03, si: 'vales_regalo' },
  { hacer: reservarPrendas, porVenta: 0.04, si: 'senas_apartados' },
  { hacer: seguirReserva, porVenta: 0.05, si: 'senas_apartados' },
  { hacer: prestarPrendas, porVenta: 0.03, si: 'a_prueba' },
  { hacer: volverDePrueba, porVenta: 0.03, si: 'a_prueba' },
  { hacer: anotarEncargo, porVenta: 0.02, si: 'encargos' },
  { hacer: seguirEncargo, porVenta: 0.07, si: 'encargos' },
  { hacer: presupuestar, porDia: 0.8, si: 'presupuestos' },
  { hacer: venderPresupuesto, porDia: 0.4, si: 'presupuestos' },
];

export interface Dia {
  abre: number;
  cierra: number;
  /** The hours between the two at which the shop is open. */
  tramos: readonly Tramo[];
  ventas: number;
  /** The day that the example ends in is still going on: its till stays open. */
  sigue: boolean;
}

export interface Tramo {
  desde: number;
  hasta: number;
}

export function vivirDia(t: Tienda, dia: Dia, ponerReloj: (instante: number) => void): void {
  const agenda = [...repetir(vender, dia.ventas), ...sucesosDeHoy(t, dia.ventas)]
    .map((hacer) => ({ instante: elegirInstante(t, dia), hacer }))
    .sort((a, b) => a.instante - b.instante);

  transaccion(t.db, () => {
    ponerReloj(dia.abre);
    abrirTurno(t);
    for (const { instante, hacer } of agenda) {
      ponerReloj(instante);
      hacer(t);
    }
    ponerReloj(dia.cierra);
    if (!dia.sigue) cerrarTurno(t);
  });
}

function sucesosDeHoy({ azar, funciones, negocio }: Tienda, ventas: number): Suceso['hacer'][] {
  const { cuenta = 0 } = negocio.pagan;
  const fiadas = (ventas * cuenta) / Object.values(negocio.pagan).reduce((suma, peso) => suma + peso, 0);
  return SUCESOS.filter(({ si }) => !si || funciones.has(si)).flatMap(
    ({ hacer, porDia = 0, porVenta = 0, porFiado = 0 }) =>
      repetir(hacer, Math.floor(porDia + porVenta * ventas + porFiado * fiadas + azar.numero())),
  );
}

const repetir = (hacer: Suceso['hacer'], veces: number) => Array<Suceso['hacer']>(veces).fill(hacer);

/** People come all day long, and most of them at certain hours. */
function elegirInstante({ azar, negocio }: Tienda, { abre, tramos }: Dia): number {
  const pico = new Date(abre).setHours(azar.elegir(negocio.picos), 30) + azar.campana() * 3_600_000;
  const estaAbierto = tramos.some(({ desde, hasta }) => pico >= desde && pico < hasta);
  if (estaAbierto && azar.pasa(0.6)) return Math.round(pico);

  let resto = azar.numero() * tramos.reduce((suma, { desde, hasta }) => suma + hasta - desde, 0);
  for (const { desde, hasta } of tramos) {
    if (resto < hasta - desde) return Math.round(desde + resto);
    resto -= hasta - desde;
  }
  return abre;
}

// --- The till ------------------------------------------------------------------------------------

function abrirTurno(t: Tienda): void {
  abrirCaja(t.db, { inicialCentavos: dejadoAnterior(t.db) ?? 2_000_000 }, quienPuede(t, 'caja').id);
}

function cerrarTurno(t: Tienda): void {
  const { azar, db } = t;
  const esperado = Math.max(0, efectivoEnCaja(t));
  const diferencia = azar.pasa(0.7) ? 0 : azar.elegir([-500, -200, -100, 50, 100, 300, -1000, -2500]) * 100;
  const contado = Math.max(0, esperado + diferencia);
  cerrarCaja(
    db,
    {
      ...(azar.pasa(0.7) ? { billetes: enBilletes(contado) } : { contadoCentavos: contado }),
      dejadoCentavos: Math.min(contado, 3_000_000),
      ...(diferencia < -50_000 && { notas: 'Se contó dos veces.' }),
    },
    quienPuede(t, 'caja').id,
  );
}

function efectivoEnCaja({ db }: Tienda): number {
  const caja = cajaAbierta(db);
  return caja ? resumenCaja(db, caja.id).efectivoEsperadoCentavos : 0;
}

function enBilletes(centavos: number): Record<string, number> {
  let queda = centavos;
  const conteo: Record<string, number> = {};
  for (const billete of BILLETES) {
    conteo[billete] = Math.floor(queda / (billete * 100));
    queda %= billete * 100;
  }
  return { ...conteo, monedas: queda };
}

function retirarEfectivo(t: Tienda): void {
  const importeCentavos = Math.floor((efectivoEnCaja(t) * 0.6) / 1_000_000) * 1_000_000;
  if (importeCentavos <= 0) return;
  const motivo = t.azar.elegir(['Retiro del dueño', 'Depósito en el banco', 'A la caja fuerte']);
  movimientoCaja(t.db, { tipo: 'retiro', importeCentavos, motivo }, t.dueno.id);
}

function pagarGasto(t: Tienda): void {
  const importeCentavos = t.azar.entre(3, 30) * 100_000;
  if (importeCentavos > efectivoEnCaja(t)) return;
  const motivo = t.azar.elegir([
    'Artículos de limpieza',
    'Flete',
    'Almuerzo',
    'Librería',
    'Remís',
    'Agua y café',
  ]);
  movimientoCaja(t.db, { tipo: 'gasto', importeCentavos, motivo }, quienPuede(t, 'caja').id);
}

function recargar(t: Tienda): void {
  const { azar, db, funciones } = t;
  cobrarRecarga(
    db,
    funciones,
    {
      empresa: azar.elegir(leerRecargas(db).empresas),
      referencia: `11${azar.entre(20_000_000, 69_999_999)}`,
      medio: 'efectivo',
      importeCentavos: azar.elegir([1000, 2000, 3000, 5000, 10_000]) * 100,
    },
    quienPuede(t, 'caja').id,
  );
}

function anularVentaDeHoy(t: Tienda): void {
  const { azar, db } = t;
  const deHoy = listarVentas(db, { cajaId: cajaAbierta(db)?.id, limite: 5 });
  const sueltas = deHoy.filter(
    (v) =>
      v.estado === 'cerrada' &&
      v.pagos.every((p) => p.medio === 'efectivo') &&
      v.renglones.every((r) => !r.devolucion && !r.devueltoCantidad),
  );
  if (sueltas.length === 0) return;
  const motivo = azar.elegir(['Se arrepintió', 'Se marcó otro artículo', 'No le alcanzó la plata']);
  anularVenta(db, azar.elegir(sueltas).id, motivo, quienPuede(t, 'ventas').id);
}

// --- Customers who owe ---------------------------------------------------------------------------

/** All of it, or a round part. */
function cobrarDeuda({ azar, db, funciones, dueno }: Tienda): void {
  const deudores = filas<{ id: number; saldo: number }>(
    db,
    sql`SELECT cliente_id AS id, SUM(importe_centavos) AS saldo FROM cuenta_movimientos
        WHERE activo = 1 GROUP BY cliente_id HAVING saldo > 0`,
  );
  if (deudores.length === 0) return;
  const { id, saldo } = azar.elegir(deudores);
  const parte = Math.ceil((saldo * azar.elegir([0.3, 0.5, 1, 1])) / 100_000) * 100_000;
  const medio = azar.elegir(['efectivo', 'efectivo', 'transferencia']);
  const importeCentavos = Math.min(saldo, parte);
  registrarPagoCliente(db, funciones, id, { medio, importeCentavos }, dueno.id);
}

// --- Goods ---------------------------------------------------------------------------------------

/** The supplier of whom most is running out brings it. */
function recibirMercaderia(t: Tienda): void {
  const { azar, db } = t;
  const faltantes = sql`
    FROM productos p JOIN variantes v ON v.producto_id = p.id JOIN proveedores s ON s.id = p.proveedor_id
    WHERE p.controla_stock = 1 AND v.stock <= p.stock_minimo AND p.suelto_de_variante_id IS NULL`;
  const proveedor = fila<{ id: number; nombre: string }>(
    db,
    sql`SELECT s.id, s.nombre ${faltantes} GROUP BY s.id ORDER BY COUNT(*) DESC, s.id LIMIT 1`,
  );
  if (!proveedor) return;
  const faltan = filas<{ id: number; minimo: number; vence: 0 | 1 }>(
    db,
    sql`SELECT v.id, p.stock_minimo AS minimo, p.controla_vencimiento AS vence ${faltantes} AND s.id = ${proveedor.id}`,
  );
  const { id: quien } = quienPuede(t, 'productos');
  for (const { id, minimo, vence } of faltan) {
    const llega = Math.ceil(minimo * 4) || 1;
    // The expiry day is only written down now and then.
    if (vence && azar.pasa(0.1)) {
      agregarLote(db, id, dentroDe(azar.entre(60, 300)), llega, quien);
    } else {
      const motivo = `Llegó el pedido de ${proveedor.nombre}`;
      ajustarStock(db, id, Math.max(0, leerStock(db, id)) + llega, motivo, quien);
    }
  }
}

function abrirBolsas(t: Tienda): void {
  const vacios = filas<{ id: number }>(
    t.db,
    sql`SELECT p.id FROM productos p
        JOIN variantes v ON v.producto_id = p.id JOIN variantes bolsa ON bolsa.id = p.suelto_de_variante_id
        WHERE v.stock <= p.stock_minimo AND bolsa.stock >= 1`,
  );
  for (const { id } of vacios) abrirBolsa(t.db, id, 1, quienPuede(t, 'productos').id);
}

/** One supplier after another sends a new price list. */
function aumentarPrecios({ azar, db, dueno, negocio }: Tienda): void {
  const proveedorId = dato<number>(
    db,
    sql`SELECT proveedor_id FROM productos WHERE proveedor_id IS NOT NULL
        GROUP BY proveedor_id HAVING MAX(precio_actualizado) < ${haceDias(45)}
        ORDER BY MAX(precio_actualizado) LIMIT 1`,
  );
  if (proveedorId === undefined) return;
  const porcentaje = azar.elegir([2.5, 3, 3.5, 4]);
  const { redondeo = 'cincuenta' } = negocio;
  aumentoMasivo(db, { porcentaje, proveedorId, redondeo, incluirCosto: true }, dueno.id, true);
}

/** Somebody counts a shelf, and here and there something is missing. */
function contarEstante(t: Tienda): void {
  const { azar, db } = t;
  const { id: categoriaId } = azar.elegir(filas<{ id: number }>(db, sql`SELECT id FROM categorias`));
  const { id: quien } = quienPuede(t, 'productos');
  const { id } = crearRecuento(db, { categoriaId }, quien);
  const aContar = detalleRecuento(db, id).items.slice(0, 40);
  for (const { varianteId, sistema } of aContar) {
    const hay = Math.max(0, sistema - (azar.pasa(0.12) ? azar.entre(1, 2) : 0));
    contar(db, id, { varianteId, cantidad: hay, modo: 'fijar' });
  }
  if (aContar.length > 0) aplicarRecuento(db, id, {}, quien);
}

// --- Clothes: exchanges, vouchers, layaways, garments on trial -----------------------------------

/** One article comes back, and mostly another one goes out; what is left over becomes a voucher. */
function cambiarPrenda(t: Tienda): void {
  const { azar, db } = t;
  const recientes = listarVentas(db, { desde: haceDias(20), limite: 40 }).filter(
    (v) => v.estado === 'cerrada',
  );
  const cambiables = recientes.flatMap((v) =>
    v.renglones.filter((r) => !r.devolucion && !r.devueltoCantidad),
  );
  if (cambiables.length === 0) return;
  const { id, varianteId } = azar.elegir(cambiables);
  const vuelve = { varianteId, cantidad: 1, devuelveItemId: id };
  registrar(t, quienPuede(t, 'ventas'), { items: [vuelve, ...(azar.pasa(0.8) ? llenarCanasto(t, 1) : [])] });
}

function regalarVale(t: Tienda): void {
  const { azar, db, funciones } = t;
  const importeCentavos = azar.elegir([20, 30, 50, 80]) * 100_000;
  const cliente = azar.elegir(t.clientes).nombre;
  emitirVale(
    db,
    funciones,
    { tipo: 'regalo', importeCentavos, medio: 'debito', cliente, meses: 6 },
    t.dueno.id,
  );
}

function gastarVale(t: Tienda): void {
  const vales = listarVales(t.db).filter((v) => !v.vencido);
  if (vales.length === 0) return;
  const { codigo, saldoCentavos } = t.azar.elegir(vales);
  const items = llenarCanasto(t, 1.5);
  const total = cotizar(t, items);
  registrar(t, quienPuede(t, 'ventas'), {
    items,
    pagos: conParte(total, { medio: 'vale', codigo, importeCentavos: saldoCentavos }),
  });
}

/** A payment that covers what it can, and cash for the rest. */
function conParte(total: number, pago: Campos & { importeCentavos: number }): Campos[] {
  const importeCentavos = Math.min(total, pago.importeCentavos);
  const pagos = [
    { ...pago, importeCentavos },
    { medio: 'efectivo', importeCentavos: total - importeCentavos },
  ];
  return pagos.filter((p) => p.importeCentavos > 0);
}

function reservarPrendas(t: Tienda): void {
  const { azar, db, funciones } = t;
  const { nombre: cliente, telefono } = azar.elegir(t.clientes);
  const items = llenarCanasto(t, 1.4);
  const senaCentavos = Math.round((cotizar(t, items) * 0.3) / 100_000) * 100_000 || 100_000;
  const datos = { cliente, telefono, dias: azar.elegir([15, 30]), items, medio: 'efectivo', senaCentavos };
  crearSena(db, funciones, datos, quienPuede(t, 'ventas').id);
}

function seguirReserva(t: Tienda): void {
  const { azar, db, funciones } = t;
  const reservas = listarSenas(db).filter((s) => s.fecha < haceDias(4));
  if (reservas.length === 0) return;
  const { id, items, totalCentavos, pagadoCentavos, faltaCentavos } = azar.elegir(reservas);
  const quien = quienPuede(t, 'ventas');
  const que = azar.segun({ retirar: 60, pagar: 22, extender: 10, cancelar: 8 });
  if (que === 'extender') extenderSena(db, id, 7, quien.id);
  else if (que === 'cancelar') cancelarSena(db, funciones, id, { devolver: azar.pasa(0.5) }, quien.id);
  else if (que === 'pagar' && faltaCentavos > 0) {
    const importeCentavos = Math.ceil(faltaCentavos / 2);
    pagarSena(db, funciones, id, { medio: 'transferencia', importeCentavos }, quien.id);
  } else {
    registrar(t, quien, {
      items: items.map(({ id: senaItemId, varianteId, cantidad }) => ({ varianteId, cantidad, senaItemId })),
      pagos: conParte(totalCentavos, { medio: 'sena', refId: id, importeCentavos: pagadoCentavos }),
    });
  }
}

function prestarPrendas(t: Tienda): void {
  const { azar, db } = t;
  const items = llenarCanasto(t, 2)
    .filter(({ varianteId }) => leerStock(db, varianteId) >= 1)
    .map(({ varianteId }) => ({ varianteId, cantidad: 1 }));
  if (items.length === 0) return;
  const { nombre: cliente, telefono } = azar.elegir(t.clientes);
  crearPrueba(db, { cliente, telefono, horas: 48, items }, quienPuede(t, 'ventas').id);
}

function volverDePrueba(t: Tienda): void {
  const [prueba] = listarPruebas(t.db).abiertas;
  const quien = quienPuede(t, 'ventas');
  for (const { id, varianteId, cantidad } of prueba?.items.filter((i) => i.estado === 'afuera') ?? []) {
    if (t.azar.pasa(0.5)) resolverItem(t.db, id, 'devuelta', quien.id);
    else registrar(t, quien, { items: [{ varianteId, cantidad, pruebaItemId: id }] });
  }
}

// --- Orders and quotes ---------------------------------------------------------------------------

/** Something that the shop has to get, with a deposit or without. */
function anotarEncargo(t: Tienda): void {
  const { azar, db, funciones } = t;
  const { nombre: cliente, telefono } = azar.elegir(t.clientes);
  const { productoId, etiqueta } = nombreVariante(db, elegirArticulo(t).varianteId);
  guardarEncargo(
    db,
    null,
    {
      cliente,
      telefono,
      descripcion: etiqueta,
      cantidad: String(azar.entre(1, 4)),
      producto_id: productoId,
      llega: dentroDe(azar.entre(3, 12)),
      sena_centavos: azar.elegir([0, 0, 500_000, 1_000_000]),
      medio: azar.elegir(['efectivo', 'transferencia']),
    },
    quienPuede(t, 'encargos').id,
    funciones,
  );
}

const SIGUE = { pendiente: 'pedido', pedido: 'llego', llego: 'avisado' } as const;

function seguirEncargo(t: Tienda): void {
  const { azar, db } = t;
  const encargos = listarEncargos(db);
  if (encargos.length === 0) return;
  const { id, estado, productoId, senaCentavos } = azar.elegir(encargos);
  const quien = quienPuede(t, 'encargos');
  const varianteId = productoId === null ? undefined : primeraVariante(db, productoId);
  if (estado === 'pendiente' || estado === 'pedido' || estado === 'llego') {
    cambiarEstadoEncargo(db, id, SIGUE[estado], quien.id);
  } else if (senaCentavos === 0 || varianteId === undefined) {
    cambiarEstadoEncargo(db, id, azar.pasa(0.9) ? 'entregado' : 'cancelado', quien.id);
  } else {
    const items = [{ varianteId, cantidad: 1 }];
    const pagos = conParte(cotizar(t, items), {
      medio: 'sena_encargo',
      refId: id,
      importeCentavos: senaCentavos,
    });
    registrar(t, quien, { items, pagos });
  }
}

function presupuestar(t: Tienda): void {
  const { azar, db } = t;
  const { id: clienteId, nombre: cliente, telefono } = azar.elegir(t.clientes);
  const items = llenarCanasto(t, 5).map((item) => ({
    ...item,
    precioUnitarioCentavos: leerPrecio(db, item.varianteId).precio,
  }));
  crearPresupuesto(db, { clienteId, cliente, telefono, dias: azar.elegir([7, 15]), items }, t.dueno.id, true);
}

function venderPresupuesto(t: Tienda): void {
  const abiertos = listarPresupuestos(t.db).filter((p) => !p.vencido);
  if (abiertos.length === 0) return;
  const { id: presupuestoId, items } = t.azar.elegir(abiertos);
  registrar(t, quienPuede(t, 'ventas'), {
    presupuestoId,
    items: items.map(({ varianteId, cantidad, precioCentavos }) => ({
      varianteId,
      cantidad,
      precioUnitarioCentavos: precioCentavos,
    })),
  });
}
