/*
 * Gathers the pending work of many areas into one object, leaving out what the business or the
 * user has no part in. `paraRevisar` turns the active functions and the user's permissions into
 * conditions, and `si` runs each counter only if its condition holds. The counters run one after
 * the other inside `enUnMomento`, with a pause offered between them. The workshop and the vehicle
 * dealer bring several counters in one summary, so there `soloSuyos` sets to zero those of modules
 * that the user can't see.
 */
import { type Funcion, TODOS_LOS_MODULOS } from '#shared/funciones.ts';
import { alcanza, type Modulo, type Nivel } from '#shared/permisos.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { resumenFacturas } from '../arca/libro.ts';
import { contarSinCerrar } from '../caja/caja.ts';
import { contarVencidas } from '../catalogo/aPrueba.ts';
import { type Liquidacion, liquidacionesActivas, terminadasSolas } from '../catalogo/liquidacion.ts';
import { contarMargenBajo, contarParaCompletar, contarSinVentas } from '../catalogo/productos/lista.ts';
import { rollosConRetazo } from '../catalogo/productos/rollo.ts';
import { clientesCelularSinRevisar } from '../clientes/ficha.ts';
import { cumpleanosProximos } from '../clientes/frecuentes.ts';
import { contarRecordatorios, resumenFiado } from '../clientes/recordatorios.ts';
import { resumenesPendientes } from '../clientes/resumenMes.ts';
import { resumenCompras } from '../compras/resumen.ts';
import { resumenCheques } from '../distribucion/cheques.ts';
import { resumenPedidos } from '../distribucion/pedidos/lista.ts';
import { resumenReparto } from '../distribucion/reparto/ficha.ts';
import { resumenVentasOnline } from '../enLinea/tiendas/ventas.ts';
import { leerAjuste } from '../nucleo/ajustes.ts';
import { funcionesActivas } from '../nucleo/funciones.ts';
import { enUnMomento } from '../nucleo/momento.ts';
import { crearRespiro } from '../nucleo/respiro.ts';
import type { Usuario } from '../nucleo/usuarios.ts';
import { abonosPorTerminar } from '../oficios/abonos.ts';
import { resumenBicis } from '../oficios/bicis/vendidas.ts';
import { resumenCuotasPropias } from '../oficios/cuotasPropias/avisos.ts';
import { resumenLavadero } from '../oficios/lavadero/fila.ts';
import { resumenAvisosMascotas } from '../oficios/mascotas/recompra.ts';
import { resumenTaller } from '../oficios/ordenes/resumen.ts';
import { turnosDeHoy } from '../oficios/turnos.ts';
import { resumenRodados } from '../rodados/resumen.ts';
import { resumenEncargos } from '../ventas/encargos.ts';
import { resumenDia } from '../ventas/mostrador.ts';
import { contarPresupuestosVencidos, contarPresupuestosVigentes } from '../ventas/presupuestos.ts';
import { promocionesVigentes } from '../ventas/promociones.ts';
import { contarSenasVencidas } from '../ventas/senas.ts';
import { diferenciasSinRevisar } from './diferencias.ts';

/** Holds the instant of a failed copy before an update; the owner is warned while it is there. */
export const AJUSTE_SIN_COPIA = 'actualizacion_sin_copia';

/**
 * Taken from the function's own result, so a counter added there enters the type by itself.
 */
export type ParaRevisar = Awaited<ReturnType<typeof paraRevisar>>;

/**
 * The home screen's counters, all of one moment. Each area does its own counting; here stands who gets which. One
 * that the business hasn't, or the person may not see, is undefined, and so absent from the answer.
 */
export async function paraRevisar(viva: Base, { esDueno, permisos }: Usuario) {
  const funciones = funcionesActivas(viva);
  // One of the functions is enough; where all are needed, the calls are joined with `&&`.
  const tiene = (...cuales: Funcion[]) => cuales.some((funcion) => funciones.has(funcion));
  const puede = (modulo: Modulo, nivel: Nivel = 'ver') => alcanza(permisos[modulo], nivel);
  // The usual condition for a counter: the business has the function, and the user can at least
  // see the module.
  const ve = (funcion: Funcion, modulo: Modulo) => tiene(funcion) && puede(modulo);
  // The keys of `TALLER` and `AGENCIA` are modules, so seeing one of them is enough to ask for the
  // summary. A module added to those tables therefore also widens who gets it.
  const algunaDe = (contadores: object) => TODOS_LOS_MODULOS.some((m) => m in contadores && puede(m));
  const veDeudas = ve('fiado', 'fiado') || ve('cuenta_corriente', 'cuenta_corriente');
  const vePresupuestos = ve('presupuestos', 'presupuestos');
  const editaClientes = puede('clientes', 'editar') || puede('cuenta_corriente', 'editar');
  const editaVentas = puede('ventas', 'editar');
  // Reading them ends those whose day has passed, which a moment can't write.
  const activas = ve('temporadas', 'temporadas') ? liquidacionesActivas(viva) : undefined;
  // Undefined when the user doesn't get this counter, and null when he does but no sale of the
  // kind is active: an empty list is still truthy and reaches `comoUna`.
  const liquidacion = activas && comoUna(activas);

  // biome-ignore format: one counter to a line
  return enUnMomento(viva, async (db) => {
    // One respite is shared by the whole run, so it can measure the work across counters and not
    // for each alone.
    const respirar = crearRespiro();
    // The counter receives the `db` of the moment. Passing `viva` instead would let its figure
    // come from a later state than the others.
    const si = async <T>(corresponde: boolean, contar: (db: Base) => T | Promise<T>) => {
      // The pause is awaited even when the counter is skipped; since each property awaits its own
      // `si`, no two counters are started together.
      await respirar();
      return corresponde ? contar(db) : undefined;
    };
    return {
      sinVentas: await si(ve('sin_ventas', 'productos'), contarSinVentas),
      pruebasVencidas: await si(ve('a_prueba', 'a_prueba'), contarVencidas),
      encargos: await si(ve('encargos', 'encargos'), resumenEncargos),
      liquidacion,
      terminadasSolas: await si(ve('temporadas', 'temporadas'), terminadasSolas),
      fiado: await si(veDeudas, resumenFiado),
      resumenFiado: await si(veDeudas, resumenesPendientes),
      recordatorios: await si(veDeudas, contarRecordatorios),
      promosBajoCosto: await si(ve('promociones', 'reportes'), promosBajoCosto),
      senasVencidas: await si(ve('senas_apartados', 'ventas'), contarSenasVencidas),
      presupuestos: await si(vePresupuestos, contarPresupuestosVigentes),
      presupuestosVencidos: await si(vePresupuestos, contarPresupuestosVencidos),
      retazos: await si(ve('fracciones_kits', 'productos'), () => rollosConRetazo(db).length),
      margenBajo: await si(ve('margen_bajo', 'productos'), contarMargenBajo),
      paraCompletar: await si(puede('productos', 'editar'), contarParaCompletar),
      compras: await si(puede('proveedores'), resumenCompras),
      cumpleanos: await si(ve('clientes_frecuentes', 'clientes'), () => cumpleanosProximos(db, 3).length),
      turnosHoy: await si(tiene('turnos_peluqueria', 'turnos_taller') && puede('turnos'), turnosDeHoy),
      taller: await si(tiene('ordenes_trabajo') && !tiene('fila_lavado') && algunaDe(TALLER), () => taller(db, funciones, puede)),
      lavadero: await si(ve('fila_lavado', 'ordenes'), resumenLavadero),
      abonosPorTerminar: await si(ve('abonos_lavado', 'clientes'), abonosPorTerminar),
      bicis: await si(ve('bicis', 'ventas'), resumenBicis),
      cuotasPropias: await si(ve('cuotas_propias', 'cuotas'), resumenCuotasPropias),
      rodados: await si(tiene('unidades') && algunaDe(AGENCIA), () => rodados(db, (m) => puede(m) && (m !== 'cobranza' || tiene('financiacion_propia')))),
      pedidos: await si(ve('pedidos', 'pedidos'), resumenPedidos),
      ventasOnline: await si(ve('tiendas_online', 'ventas_online'), resumenVentasOnline),
      clientesCelular: await si(tiene('preventistas') && editaClientes, clientesCelularSinRevisar),
      cheques: await si(ve('cheques', 'cheques'), resumenCheques),
      reparto: await si(ve('reparto', 'reparto'), resumenReparto),
      facturas: await si(tiene('factura_electronica') && (puede('facturacion') || editaVentas), facturas),
      mascotas: await si(ve('mascotas', 'clientes'), resumenAvisosMascotas),
      hoy: await si(puede('ventas'), resumenDia),
      cajasSinCerrar: await si(puede('caja'), () => contarSinCerrar(db, esDueno)),
      diferencias: await si(editaVentas, diferenciasSinRevisar),
      sinCopiaActualizar: await si(esDueno, () => Boolean(leerAjuste(db, AJUSTE_SIN_COPIA))),
    };
  });
}

/**
 * One keeps its own name. Several become one entry with their quantities added: two with 4 and 6
 * articles give "2 liquidaciones" and 10.
 */
function comoUna(activas: readonly Liquidacion[]): { nombre: string; cantidad: number } | null {
  const [primera] = activas;
  if (!primera) return null;
  return {
    nombre: activas.length === 1 ? primera.nombre : `${activas.length} liquidaciones`,
    cantidad: sumarPor(activas, (l) => l.cantidad),
  };
}

/**
 * Counts promotions and not articles: one with three articles in `bajoCosto` adds 1.
 */
function promosBajoCosto(db: Base): number {
  return promocionesVigentes(db, funcionesActivas(db)).filter((p) => p.bajoCosto.length > 0).length;
}

/** Whose work each counter is, of those that are counted together. */
type DeQuien<Resumen> = { readonly [M in Modulo]?: readonly (keyof Resumen)[] };

/**
 * A counter that is missing from this table is never set to zero, so whoever gets the summary sees
 * it. A new counter in `resumenTaller` that belongs to one module has to be listed here.
 */
const TALLER: DeQuien<Awaited<ReturnType<typeof resumenTaller>>> = {
  ordenes: ['enTaller', 'paraRetirar', 'faltaAprobar', 'esperando', 'demoradas', 'inspeccionesHoy'],
  clientes: ['servicePorAvisar'],
};

/**
 * The caller adds a condition for `cobranza`: besides the permission, the business needs
 * `financiacion_propia`, or these three counters are zero.
 */
const AGENCIA: DeQuien<Awaited<ReturnType<typeof resumenRodados>>> = {
  unidades: [
    'disponibles',
    'enPreparacion',
    'sinVenderHaceMucho',
    'verificacionesPorVencer',
    'coincidenciasNuevas',
    'liquidacionesPendientes',
    'consignacionesPorVencer',
  ],
  operaciones: ['reservadas', 'porEntregar', 'entregadasSinCobrar', 'reservasVencidas', 'reservasPorVencer'],
  cobranza: ['cuotasAtrasadas', 'avisosCuotas', 'garantiasPorLiberar'],
  interesados: ['interesadosHoy'],
  tramites: ['tramitesVencidos', 'tramitesPorVencer'],
};

/**
 * The summary is worked out whole and trimmed afterwards, so `resumenTaller` need not know about
 * permissions.
 */
const taller = async (db: Base, funciones: ReadonlySet<Funcion>, ve: (modulo: Modulo) => boolean) =>
  soloSuyos(await resumenTaller(db, funciones), TALLER, ve);

const rodados = async (db: Base, ve: (modulo: Modulo) => boolean) =>
  soloSuyos(await resumenRodados(db), AGENCIA, ve);

/**
 * Returns a copy in which the counters of modules the user can't see are 0 and not absent, so the
 * shape stays the same. For someone who sees `clientes` but not `ordenes`, `servicePorAvisar`
 * keeps its number and the six counters of `ordenes` become 0.
 */
function soloSuyos<Resumen extends object>(
  resumen: Resumen,
  deQuien: DeQuien<Resumen>,
  ve: (modulo: Modulo) => boolean,
): Resumen {
  // Modules that the table doesn't mention add nothing, whether the user sees them or not.
  const ajenos = TODOS_LOS_MODULOS.flatMap((modulo) => (ve(modulo) ? [] : (deQuien[modulo] ?? [])));
  // The zeros have to be spread last, since the later value of a key wins.
  return { ...resumen, ...Object.fromEntries(ajenos.map((contador) => [contador, 0])) };
}

/**
 * With nothing pending, rejected or left without an invoice, the whole summary is undefined, just
 * as if the user didn't get it.
 */
async function facturas(db: Base) {
  const resumen = await resumenFacturas(db);
  return resumen.pendientes + resumen.rechazadas + resumen.ventasSinFactura > 0 ? resumen : undefined;
}
