import { dentroDe, fechaLocalISO, haceDias, inicioDiaLocal, texto } from '#shared/formato.ts';
import {
  type Beneficios,
  type ConfigFrecuentes,
  cercaDelCumpleanos,
  esTipoBeneficio,
  FRECUENTES_POR_DEFECTO,
  importeBeneficio,
  type TipoBeneficio,
} from '#shared/frecuentes.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { conjunto, dato, ejecutar, fila, filas, type Sql, sql, transaccion } from '../../db/sql.ts';
import { vueltasDeRenglon } from '../catalogo/vendido.ts';
import { guardarAjuste, leerAjuste, leerJson } from '../nucleo/ajustes.ts';
import { type Accion, type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import { llevaCuentas } from '../nucleo/derechos.ts';
import {
  type Campos,
  campos,
  enteroDe,
  estaVacio,
  idDe,
  leerDiferencia,
  leerEntero,
  textoOpcional,
} from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { obtenerUsuario } from '../nucleo/usuarios.ts';

/**
 * Points, the birthday discount and the fixed discount of regular customers. A customer's points are the sum of its
 * rows that count; they go below zero when a sale whose points were already exchanged is annulled.
 */

const AJUSTE = 'clientes_frecuentes';

export interface Beneficio {
  tipo: TipoBeneficio;
  /** What it takes off the sale. */
  centavos: number;
  /** How many times points are exchanged; none with the other benefits. */
  canjes: number;
}

/** The benefit {tipo, canjes} that the till chose for a sale; `base` is what the sale comes to without it. */
export function validarBeneficio(
  db: Base,
  clienteId: number | null | undefined,
  elegido: unknown,
  base: number,
  yaRebajado = 0,
): Beneficio | undefined {
  const { tipo, canjes } = campos(elegido);
  if (estaVacio(tipo)) return undefined;
  if (!esTipoBeneficio(tipo)) throw new ErrorUsuario('Ese beneficio no existe.');
  if (!clienteId) throw new ErrorUsuario('Para usar un beneficio, elegí el cliente.');

  const beneficios = beneficiosCliente(db, clienteId);
  const cuantos = tipo === 'puntos' ? Math.max(1, enteroDe(canjes ?? 1)) : 0;
  verificarBeneficio(tipo, beneficios, cuantos);
  const centavos = importeBeneficio(tipo, beneficios, base, cuantos, yaRebajado);
  // Nobody spends points, or the discount of the year, on a sale that has nothing to take off.
  return centavos > 0 ? { tipo, centavos, canjes: cuantos } : undefined;
}

interface VentaConPuntos {
  clienteId: number | null | undefined;
  ventaId: number;
  numero: number;
  /** What the customer pays for it. */
  total: number;
  /** What the goods that go out are worth, when others came back for them. */
  seLleva?: number;
  canjes: number;
}

/**
 * Takes the points that the sale exchanged and gives those that it earns, inside its transaction. Goods that came back
 * take along what they had earned; what goes out for them earns it again.
 */
export function puntosDeLaVenta(db: Base, venta: VentaConPuntos, usuarioId: number): void {
  const { clienteId, ventaId, numero, total, seLleva = total, canjes } = venta;
  const { puntos } = configFrecuentes(db);
  if (!puntos.activo) return;

  const fecha = new Date().toISOString();
  const deLaVenta = { ventaId, fecha, usuarioId };
  if (canjes > 0 && clienteId) {
    const gastados = canjes * puntos.puntosParaCanje;
    anotarPuntos(db, {
      ...deLaVenta,
      clienteId,
      tipo: 'canje',
      puntos: -gastados,
      detalle: `Canje en la venta N.º ${numero}`,
    });
  }
  const vueltas = loQueVolvioConPuntos(db, ventaId);
  const conPuntos = Math.min(seLleva, total + sumarPor(vueltas, (v) => v.vuelve));
  const ganados = Math.floor(Math.max(total, conPuntos) / puntos.pesosPorPuntoCentavos);
  if (ganados > 0 && clienteId) {
    anotarPuntos(db, {
      ...deLaVenta,
      clienteId,
      tipo: 'gana',
      puntos: ganados,
      detalle: `Venta N.º ${numero}`,
    });
  }
  for (const vuelta of vueltas) {
    const detalle = `Devolución en la venta N.º ${numero}`;
    const quita = Math.min(puntosDe(vuelta), Math.max(0, sumarPuntos(db, vuelta.clienteId)));
    if (quita > 0) {
      anotarPuntos(db, { ...deLaVenta, clienteId: vuelta.clienteId, tipo: 'gana', puntos: -quita, detalle });
    }
  }
}

/** Of an earlier sale that earned points. */
interface VueltaConPuntos {
  clienteId: number;
  puntos: number;
  /** What its goods were worth, what of that had come back before, and what comes back now. */
  valor: number;
  habiaVuelto: number;
  vuelve: number;
}

function loQueVolvioConPuntos(db: Base, ventaId: number): VueltaConPuntos[] {
  const vueltoDe = (cuales: Sql) => sql`
    (SELECT COALESCE(-SUM(d.total_centavos), 0) FROM venta_items i
     JOIN ${vueltasDeRenglon(sql`i.id`)} WHERE i.venta_id = v.id AND ${cuales})`;
  return filas(
    db,
    sql`SELECT m.cliente_id AS clienteId, SUM(m.puntos) AS puntos,
               (SELECT SUM(total_centavos) FROM venta_items WHERE venta_id = v.id AND cantidad > 0)
                 - v.promo_centavos - v.descuento_centavos AS valor,
               ${vueltoDe(sql`d.venta_id <> ${ventaId}`)} AS habiaVuelto,
               ${vueltoDe(sql`d.venta_id = ${ventaId}`)} AS vuelve
        FROM ventas v JOIN puntos_movimientos m
          ON m.venta_id = v.id AND m.tipo = 'gana' AND m.puntos > 0 AND m.activo = 1
        WHERE v.id IN (SELECT i.venta_id FROM venta_items d JOIN venta_items i ON i.id = d.devuelve_item_id
                       WHERE d.venta_id = ${ventaId})
        GROUP BY v.id, m.cliente_id`,
  );
}

/** All of them once everything is back, whatever was rounded on the way. */
function puntosDe({ puntos, valor, habiaVuelto, vuelve }: VueltaConPuntos): number {
  const leQuedan = (queda: number) => (valor > 0 ? Math.floor((puntos * Math.max(0, queda)) / valor) : 0);
  return leQuedan(valor - habiaVuelto) - leQuedan(valor - habiaVuelto - vuelve);
}

export function beneficiosCliente(db: Base, clienteId: number): Beneficios {
  const { puntos, cumpleanos, descuentoFijo } = configFrecuentes(db);
  const { nacimiento, descuento } = leerCliente(db, clienteId);
  const tiene = puntos.activo ? sumarPuntos(db, clienteId) : 0;
  const cumple =
    cumpleanos.activo &&
    cercaDelCumpleanos(nacimiento, new Date(), cumpleanos.dias) &&
    !usoElCumpleanos(db, clienteId);
  const desdeHoy = cumple && cumpleDesdeHoy(db, clienteId, nacimiento);
  return {
    puntos: tiene,
    canjesPosibles: Math.floor(Math.max(0, tiene) / puntos.puntosParaCanje),
    valorCanjeCentavos: puntos.valorCanjeCentavos,
    puntosParaCanje: puntos.puntosParaCanje,
    cumpleanos: cumple && !desdeHoy ? { porcentaje: cumpleanos.porcentaje } : null,
    ...(desdeHoy && { cumpleDesdeHoy: true }),
    descuentoFijo: descuentoFijo.activo && descuento ? { porcentaje: descuento } : null,
  };
}

/** Corrects a customer's points by hand: `datos` is {puntos, detalle}. Gives the id of the change. */
export function ajustarPuntos(db: Base, clienteId: number, datos: Campos, usuarioId: number): number {
  const puntos = leerDiferencia(
    datos.puntos,
    1_000_000,
    'Revisá los puntos.',
    'Positivo para sumar, con un menos adelante para restar.',
  );
  const detalle = textoOpcional(datos.detalle, 120);
  if (!detalle) {
    throw new ErrorUsuario('Escribí el motivo.', 'Por ejemplo: "Los que tenía en la tarjeta de papel".');
  }
  return transaccion(db, () => {
    const { nombre } = leerCliente(db, clienteId);
    const fecha = new Date().toISOString();
    const id = anotarPuntos(db, { clienteId, fecha, tipo: 'ajuste', puntos, detalle, usuarioId });
    return registrar(db, {
      usuarioId,
      accion: 'crear',
      entidad: 'puntos_ajuste',
      entidadId: id,
      descripcion: `${puntos > 0 ? 'Sumó' : 'Restó'} ${Math.abs(puntos)} puntos a ${nombre} (${detalle})`,
      antes: { id },
    });
  });
}

export interface MovimientoPuntos {
  id: number;
  fecha: string;
  tipo: TipoMovimiento;
  puntos: number;
  detalle: string | null;
  usuario: string;
}

/** Newest first. */
export function movimientosPuntos(db: Base, clienteId: number): MovimientoPuntos[] {
  return filas<MovimientoPuntos>(
    db,
    sql`SELECT m.id, m.fecha, m.tipo, m.puntos, m.detalle, COALESCE(u.nombre, 'AUTOMÁTICO') AS usuario
        FROM puntos_movimientos m LEFT JOIN usuarios u ON u.id = m.usuario_id
        WHERE m.cliente_id = ${clienteId} AND m.activo = 1
        ORDER BY m.id DESC LIMIT 200`,
  );
}

export interface Cumpleanero {
  id: number;
  nombre: string;
  telefono: string | null;
  nacimiento: string;
}

/** Whose birthday is today or within so many days. */
export function cumpleanosProximos(db: Base, dias = 7): Cumpleanero[] {
  const cuales = Array.from({ length: dias + 1 }, (_, en) => dentroDe(en).slice(5));
  return filas<Cumpleanero>(
    db,
    sql`SELECT id, nombre, telefono, nacimiento FROM clientes
        WHERE activo = 1 AND substr(nacimiento, -5) IN ${conjunto(cuales)} ORDER BY id LIMIT 20`,
  );
}

export function configFrecuentes(db: Base): ConfigFrecuentes {
  const guardada = campos(leerAjuste(db, AJUSTE));
  const { puntos, cumpleanos, descuentoFijo } = FRECUENTES_POR_DEFECTO;
  return {
    puntos: { ...puntos, ...campos(guardada.puntos) },
    cumpleanos: { ...cumpleanos, ...campos(guardada.cumpleanos) },
    descuentoFijo: { ...descuentoFijo, ...campos(guardada.descuentoFijo) },
  };
}

/** What `datos` doesn't name stays as it is. */
export function guardarConfigFrecuentes(db: Base, datos: Campos, usuarioId: number): ConfigFrecuentes {
  return transaccion(db, () => {
    const antes = configFrecuentes(db);
    const config = cambiarConfig(antes, datos);
    guardarAjuste(db, AJUSTE, config);
    registrar(db, {
      usuarioId,
      accion: 'modificar',
      entidad: 'config_frecuentes',
      descripcion: 'Cambió los beneficios para clientes frecuentes',
      antes: { config: antes },
    });
    return config;
  });
}

/** The greeting for a birthday, as it is stored. */
export function mensajeValido(valor: unknown): string | null {
  const mensaje = texto(valor).replaceAll('\r\n', '\n').trim();
  if (mensaje === '') return null;
  if (mensaje.length > 700) {
    throw new ErrorUsuario(
      'El saludo es muy largo.',
      'Dejalo en unos pocos renglones, como un mensaje de WhatsApp.',
    );
  }
  if (!mensaje.includes('{nombre}')) {
    throw new ErrorUsuario(
      'Al saludo le falta el nombre del cliente.',
      'Agregá {nombre} donde quieras que vaya, así cada uno recibe el suyo.',
    );
  }
  return mensaje;
}

function verificarBeneficio(tipo: TipoBeneficio, beneficios: Beneficios, canjes: number): void {
  const { puntos, canjesPosibles, puntosParaCanje, cumpleanos, descuentoFijo } = beneficios;
  // Written so that a number of exchanges that is none is refused too.
  if (tipo === 'puntos' && !(canjes <= canjesPosibles)) {
    throw new ErrorUsuario(
      'No le alcanzan los puntos para ese canje.',
      `Tiene ${puntos} puntos y cada canje necesita ${puntosParaCanje}.`,
    );
  }
  if (tipo === 'cumpleanos' && !cumpleanos) {
    throw new ErrorUsuario(
      'El descuento de cumpleaños no corresponde hoy.',
      'Vale cerca de su cumpleaños y una vez por año.',
    );
  }
  if (tipo === 'fijo' && !descuentoFijo) throw new ErrorUsuario('Ese cliente no tiene descuento fijo.');
}

type TipoMovimiento = 'gana' | 'canje' | 'ajuste';

interface PuntosNuevos {
  clienteId: number;
  fecha: string;
  tipo: TipoMovimiento;
  puntos: number;
  ventaId?: number;
  detalle: string;
  usuarioId: number;
}

function anotarPuntos(db: Base, m: PuntosNuevos): number {
  return ejecutar(
    db,
    sql`INSERT INTO puntos_movimientos (cliente_id, fecha, tipo, puntos, venta_id, detalle, usuario_id)
        VALUES (${m.clienteId}, ${m.fecha}, ${m.tipo}, ${m.puntos}, ${m.ventaId ?? null}, ${m.detalle},
                ${m.usuarioId})`,
  ).id;
}

function sumarPuntos(db: Base, clienteId: number): number {
  const suma = sql`SELECT SUM(puntos) FROM puntos_movimientos WHERE cliente_id = ${clienteId} AND activo = 1`;
  return dato<number>(db, suma) ?? 0;
}

interface ClienteFrecuente {
  nombre: string;
  nacimiento: string | null;
  descuento: number | null;
}

function leerCliente(db: Base, id: number): ClienteFrecuente {
  const cliente = fila<ClienteFrecuente>(
    db,
    sql`SELECT nombre, nacimiento, descuento_porcentaje AS descuento FROM clientes WHERE id = ${id}`,
  );
  if (!cliente) throw noEncontrado('ese cliente');
  return cliente;
}

/** Birthdays are a year apart, but the discount may come some days before one and after the next. */
function usoElCumpleanos(db: Base, clienteId: number): boolean {
  const usado = dato<number>(
    db,
    sql`SELECT 1 FROM ventas
        WHERE cliente_id = ${clienteId} AND estado = 'cerrada' AND fecha >= ${haceDias(300)}
          AND beneficio LIKE '%"cumpleanos"%' LIMIT 1`,
  );
  return usado !== undefined;
}

/**
 * Whoever may add a customer at the till, but not change one, could give anybody the discount of the year: today it
 * counts as it was before such people wrote in the record, unless somebody with the right has saved it since.
 */
function cumpleDesdeHoy(db: Base, clienteId: number, nacimiento: string | null): boolean {
  const hoy = inicioDiaLocal(fechaLocalISO(new Date()));
  const cambios = filas<{
    id: number;
    accion: Accion;
    entidadId: number;
    autor: number | null;
    antes: string | null;
  }>(
    db,
    sql`SELECT id, accion, entidad_id AS entidadId, usuario_id AS autor, antes FROM auditoria
        WHERE entidad = 'cliente' AND entidad_id = ${clienteId} AND fecha >= ${hoy} ORDER BY id DESC`,
  );
  const visto = cambios.findIndex((cambio) => {
    const autor = obtenerUsuario(db, cambio.autor ?? 0);
    return !autor || llevaCuentas(autor, cambio, db);
  });
  const sinDerecho = cambios.slice(0, visto < 0 ? cambios.length : visto);
  const primero = sinDerecho.findLast(({ accion, antes }) => accion === 'crear' || antes !== null);
  return primero !== undefined && (campos(leerJson(primero.antes)).nacimiento ?? null) !== nacimiento;
}

/** From, to, and what the refusal calls it. */
const LIMITES = {
  pesosPorPuntoCentavos: [100, 100_000_000, 'cada cuántos pesos se suma un punto'],
  puntosParaCanje: [1, 1_000_000, 'cuántos puntos hacen falta para canjear'],
  valorCanjeCentavos: [100, 100_000_000, 'cuánto descuenta cada canje'],
  porcentaje: [1, 50, 'el descuento de cumpleaños (entre 1 % y 50 %)'],
  dias: [0, 31, 'los días alrededor del cumpleaños'],
} as const;

function cambiarConfig(antes: ConfigFrecuentes, datos: Campos): ConfigFrecuentes {
  const puntos = campos(datos.puntos);
  const cumpleanos = campos(datos.cumpleanos);
  const descuentoFijo = campos(datos.descuentoFijo);
  const activo = (grupo: Campos, antes: { activo: boolean }) => Boolean(grupo.activo ?? antes.activo);
  return {
    puntos: {
      activo: activo(puntos, antes.puntos),
      pesosPorPuntoCentavos: numero('pesosPorPuntoCentavos', puntos, antes.puntos.pesosPorPuntoCentavos),
      puntosParaCanje: numero('puntosParaCanje', puntos, antes.puntos.puntosParaCanje),
      valorCanjeCentavos: numero('valorCanjeCentavos', puntos, antes.puntos.valorCanjeCentavos),
    },
    cumpleanos: {
      activo: activo(cumpleanos, antes.cumpleanos),
      porcentaje: numero('porcentaje', cumpleanos, antes.cumpleanos.porcentaje),
      dias: numero('dias', cumpleanos, antes.cumpleanos.dias),
      mensaje:
        cumpleanos.mensaje === undefined ? antes.cumpleanos.mensaje : mensajeValido(cumpleanos.mensaje),
    },
    descuentoFijo: { activo: activo(descuentoFijo, antes.descuentoFijo) },
  };
}

function numero(clave: keyof typeof LIMITES, nuevos: Campos, antes: number): number {
  const nuevo = nuevos[clave];
  if (nuevo === undefined) return antes;
  const [minimo, maximo, que] = LIMITES[clave];
  return leerEntero(nuevo, [minimo, maximo], `Revisá ${que}.`);
}

export const deshacerAjustePuntos: Deshacedor = (db, { antes }) => {
  ejecutar(db, sql`UPDATE puntos_movimientos SET activo = 0 WHERE id = ${idDe(campos(antes).id)}`);
  return undefined;
};

export const deshacerConfigFrecuentes: Deshacedor = (db, { antes }) => {
  guardarAjuste(db, AJUSTE, campos(antes).config);
  return undefined;
};
