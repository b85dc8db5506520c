/*
 * Issues, finds, spends, voids and lists vouchers, each a row of `vales` with a code, an amount
 * and a balance. `emitirVale` and `valeDeCambio` both insert through `crear`, which sets the
 * balance to the amount; `usarVale` lowers it, and a voucher counts as unused only while the two
 * are equal. Voiding needs that, and goes through `activar`, which can switch the collection along
 * with the voucher. Whole vouchers are read by `leerVales`, which works out expiry and uses each
 * time. The ids kept in `antes` of an audit record are what its undoing works from.
 */
import {
  dentroDe,
  fechaLocalISO,
  formatearDia,
  formatearImporte,
  nombrePersona,
  texto,
} from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { NOMBRE_DE_CLIENTE_MAXIMO } from '#shared/limites.ts';
import { estadoDeVale, TIPOS_VALE, type TipoVale } from '#shared/papeles.ts';
import type { Base } from '../../db/conexion.ts';
import { conjunto, dato, ejecutar, filas, filasDeCada, type Sql, sql, transaccion } from '../../db/sql.ts';
import { armarHoja, type Columna, type HojaXlsx, pesosXlsx } from '../archivos/planilla/index.ts';
import { activarCobro, registrarCobro, textoMedio, validarCobro } from '../caja/cobros.ts';
import type { Devolvible } from '../caja/devueltos.ts';
import { codigoAlAzar, enGrupos, normalizarCodigo } from '../nucleo/alfabeto.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import { edita } from '../nucleo/derechos.ts';
import {
  type Campos,
  campos,
  enteroDe,
  idDe,
  leerImporte,
  notaOpcional,
  soloLas,
} from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';

/**
 * Codes that pay at the till: gift cards, which somebody bought, and exchange vouchers, which the shop gives instead of
 * money. Whoever has the code can spend it.
 */

interface UsoVale {
  fecha: string;
  ventaNumero: number;
  importeCentavos: number;
}

export interface Vale {
  id: number;
  codigo: string;
  tipo: TipoVale;
  importeCentavos: number;
  /**
   * What is left to spend. It starts equal to `importeCentavos`.
   */
  saldoCentavos: number;
  cliente: string | null;
  emitido: string;
  /** The last day on which it can be used; null: it never expires. */
  vence: string | null;
  /**
   * Worked out on reading against today's date, not stored.
   */
  vencido: boolean;
  activo: boolean;
  /** The sales in force that it paid. */
  usos: UsoVale[];
  dio: string | null;
}

/**
 * For vouchers that a sale gives; those issued by hand bring their own `meses`.
 */
const MESES_DE_CAMBIO = 6;

/** `datos` is {tipo, importeCentavos, medio, cliente, notas, meses}. */
export function emitirVale(
  db: Base,
  funciones: ReadonlySet<Funcion>,
  datos: Campos,
  autorId: number,
): { vale: Vale; cambioId: number } {
  // Anything but 'cambio' is a gift card, and so has to pass `validarCobro`.
  const tipo = datos.tipo === 'cambio' ? 'cambio' : 'regalo';
  const cliente = nombrePersona(datos.cliente).slice(0, NOMBRE_DE_CLIENTE_MAXIMO) || null;
  const notas = notaOpcional(datos.notas, 200);
  const vence = vencimiento(datos.meses);
  // Only a gift card brings money in. An exchange voucher has no `cobro`, so its amount comes from
  // `importeDeCambio`, which also demands a reason.
  const cobro =
    tipo === 'regalo' ? validarCobro(db, funciones, datos.medio, datos.importeCentavos) : undefined;
  const importe = cobro?.importe ?? importeDeCambio(datos.importeCentavos, notas);

  // The voucher, its collection and the audit record are written together or not at all.
  return transaccion(db, () => {
    const { id, codigo } = crear(db, { tipo, importe, cliente, vence, notas }, autorId);
    const concepto = `Tarjeta de regalo ${codigo}`;
    const cobroId = cobro
      ? registrarCobro(db, { tipo: 'vale', refId: id, concepto, medio: cobro.medio, importe }, autorId)
      : null;
    const plata = formatearImporte(importe);
    // `antes` keeps both ids, so that `deshacerVale` can switch off the voucher and its
    // collection.
    const cambioId = registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'vale',
      entidadId: id,
      descripcion: cobro
        ? `Vendió la tarjeta de regalo ${codigo} de ${plata} (${textoMedio(cobro.medio)})`
        : `Dio el vale de cambio ${codigo} de ${plata} (${notas})`,
      antes: { valeId: id, cobroId },
    });
    return { vale: obtenerVale(db, id), cambioId };
  });
}

export function anularVale(db: Base, id: number, autorId: number): number {
  const vale = obtenerVale(db, id);
  controlarSinUsar(vale);
  return transaccion(db, () => {
    // An exchange voucher has no collection, and null makes `activar` skip that step. The id goes
    // into `antes` so that undoing switches on this same collection.
    const cobroId =
      dato<number>(db, sql`SELECT id FROM cobros WHERE tipo = 'vale' AND ref_id = ${id} AND activo = 1`) ??
      null;
    activar(db, id, cobroId, false);
    return registrar(db, {
      usuarioId: autorId,
      accion: 'borrar',
      entidad: 'vale_anulado',
      entidadId: id,
      descripcion: `Anuló el vale ${vale.codigo} de ${formatearImporte(vale.importeCentavos)}`,
      antes: { valeId: id, cobroId },
    });
  });
}

/** By its id, or by its code as somebody typed it. */
export function obtenerVale(db: Base, cual: number | string): Vale {
  // Voided, spent and expired vouchers are found too; whoever calls has to check for them.
  const [vale] = leerVales(
    db,
    typeof cual === 'number'
      ? sql`WHERE t.id = ${cual}`
      : sql`WHERE t.codigo = ${normalizarCodigoVale(cual)}`,
  );
  if (vale) return vale;
  throw new ErrorUsuario(
    'No encontramos ese vale.',
    'Revisá el código: son 8 letras y números, por ejemplo K7QM-9X2C.',
    404,
  );
}

/**
 * Newest first and at most 300. Voided ones are left out, but expired ones stay; without
 * `conSaldo` the spent ones come too.
 */
export function listarVales(db: Base, conSaldo = true): Vale[] {
  const cuales = conSaldo ? sql`AND t.saldo_centavos > 0` : sql``;
  return leerVales(db, sql`WHERE t.activo = 1 ${cuales} ORDER BY t.id DESC LIMIT 300`);
}

/** The same list as a sheet. */
export function exportarVales(db: Base, conSaldo: boolean, solo?: unknown): HojaXlsx[] {
  // `solo` picks from the list already cut at 300, so an older voucher can't be exported by its
  // id.
  return [
    armarHoja(
      'Vales',
      COLUMNAS,
      soloLas(solo, listarVales(db, conSaldo), (v) => v.id),
    ),
  ];
}

const COLUMNAS: readonly Columna<Vale>[] = [
  ['Código', 'texto', 12, (v) => v.codigo],
  ['Tipo', 'texto', 18, (v) => TIPOS_VALE[v.tipo]],
  ['Cliente', 'texto', 26, (v) => v.cliente],
  ['Emitido', 'fechaHora', 16, (v) => v.emitido],
  ['Vence', 'fecha', 11, (v) => v.vence],
  ['Importe', 'dinero', 13, (v) => pesosXlsx(v.importeCentavos)],
  ['Queda', 'dinero', 13, (v) => pesosXlsx(v.saldoCentavos)],
  ['Usos', 'numero', 7, (v) => v.usos.length],
  ['Estado', 'texto', 11, estadoDeVale],
  ['Lo dio', 'texto', 22, (v) => v.dio],
];

/** K7QM-9X2C, from however it was typed. */
export function normalizarCodigoVale(escrito: unknown): string {
  // Only eight characters are grouped the way `codigoNuevo` stores them. A code of another length
  // stays as it is, and the search by code finds nothing.
  const codigo = normalizarCodigo(escrito);
  return codigo.length === 8 ? enGrupos(codigo) : codigo;
}

/** Pays a part of the sale that is being registered, and gives the voucher's id. */
export function usarVale(db: Base, codigoEscrito: unknown, importe: number): number {
  // `texto` makes it a string, so that a number sent as the code is never taken for an id.
  const { id, codigo, activo, vence, vencido, saldoCentavos } = obtenerVale(db, texto(codigoEscrito));
  if (!activo) throw new ErrorUsuario(`El vale ${codigo} está anulado.`);
  // An expired voucher always has a `vence`; the empty string is only there for the type.
  if (vencido) throw new ErrorUsuario(`El vale ${codigo} venció el ${formatearDia(vence ?? '')}.`);
  // A part may be spent: with 5000 left, 3000 goes through and leaves 2000, while 6000 is refused
  // whole.
  if (saldoCentavos < importe) {
    throw new ErrorUsuario(
      `Al vale ${codigo} le quedan ${formatearImporte(saldoCentavos)}.`,
      'Cobrá el resto con otro medio.',
    );
  }
  // No transaction is opened here, so taking this back when the sale fails is up to the caller's.
  ejecutar(db, sql`UPDATE vales SET saldo_centavos = saldo_centavos - ${importe} WHERE id = ${id}`);
  return id;
}

/** What the shop owes after an exchange, inside the sale's transaction. The sale's own record tells of it. */
export function valeDeCambio(
  db: Base,
  importe: number,
  ventaId: number,
  numero: number,
  cliente: string | null,
  usuarioId: number,
): { id: number; codigo: string } {
  const notas = `Cambio en la venta N.º ${numero}`;
  const vence = vencimiento(MESES_DE_CAMBIO);
  // `ventaId` ties the voucher to its sale, which `deshacerValeAnulado` looks at before bringing
  // it back.
  return crear(db, { tipo: 'cambio', importe, cliente, vence, notas, ventaId }, usuarioId);
}

interface ValeNuevo {
  tipo: TipoVale;
  importe: number;
  cliente: string | null;
  vence: string | null;
  notas: string | null;
  ventaId?: number;
}

/**
 * Writes no audit record: `emitirVale` adds its own.
 */
function crear(db: Base, vale: ValeNuevo, usuarioId: number): { id: number; codigo: string } {
  const { tipo, importe, cliente, vence, notas, ventaId } = vale;
  const codigo = codigoNuevo(db);
  // `importe` goes in twice, as amount and as balance, which is what marks the voucher as unused.
  const { id } = ejecutar(
    db,
    sql`INSERT INTO vales
          (codigo, tipo, importe_centavos, saldo_centavos, cliente, emitido, vence, venta_id, notas, usuario_id)
        VALUES
          (${codigo}, ${tipo}, ${importe}, ${importe}, ${cliente}, ${new Date().toISOString()}, ${vence},
           ${ventaId ?? null}, ${notas}, ${usuarioId})`,
  );
  return { id, codigo };
}

function codigoNuevo(db: Base): string {
  // Draws again until the code is free. Those of voided vouchers count as taken, since the query
  // doesn't look at `activo`.
  for (;;) {
    const codigo = enGrupos(codigoAlAzar(8));
    if (dato(db, sql`SELECT 1 FROM vales WHERE codigo = ${codigo}`) === undefined) return codigo;
  }
}

/** The last day of so many months from today. What a shorter month lacks runs on into the next one. */
function vencimiento(valor: unknown): string | null {
  // An empty or unreadable result becomes 0, which means no expiry.
  const meses = enteroDe(valor) || 0;
  if (meses < 0 || meses > 60) {
    throw new ErrorUsuario('Revisá el vencimiento.', 'Entre 1 y 60 meses, o sin vencimiento.');
  }
  if (meses === 0) return null;
  const dia = new Date();
  // Six months from 31 August would be 31 February, which `setMonth` turns into 3 March, or 2
  // March in a leap year.
  dia.setMonth(dia.getMonth() + meses);
  return fechaLocalISO(dia);
}

function importeDeCambio(valor: unknown, notas: string | null): number {
  const importe = leerImporte(valor, 1, 'Revisá el importe del vale.');
  // No payment backs an exchange voucher, so the reason is required; it ends up in the audit text.
  if (!notas) {
    throw new ErrorUsuario('Escribí el motivo del vale.', 'Por ejemplo: "Devolvió un pantalón talle 42".');
  }
  return importe;
}

function controlarSinUsar({ activo, saldoCentavos, importeCentavos }: Vale): void {
  if (!activo) throw yaAnulado();
  // Any spending counts, however small: 4999 left of 5000 is already used.
  if (saldoCentavos !== importeCentavos) {
    throw new ErrorUsuario('Ese vale ya se usó.', 'Sólo se puede anular un vale que no se usó.');
  }
}

const yaAnulado = () => new ErrorUsuario('Ese vale ya está anulado.');

/** `cuales` is the query's end, from its WHERE on. */
function leerVales(db: Base, cuales: Sql): Vale[] {
  // The last day is still good, because the comparison below is strict: a voucher that expires on
  // the 10th is `vencido` from the 11th.
  const hoy = dentroDe(0);
  const vales = filas<Omit<Vale, 'vencido' | 'activo' | 'usos'> & { activo: 0 | 1 }>(
    db,
    sql`SELECT t.id, t.codigo, t.tipo, t.importe_centavos AS importeCentavos, t.saldo_centavos AS saldoCentavos,
               t.cliente, t.emitido, t.vence, t.activo, u.nombre AS dio
        FROM vales t LEFT JOIN usuarios u ON u.id = t.usuario_id ${cuales}`,
  );
  // One query for all the vouchers, grouped by `de`. The filter on `medio` keeps out payments by
  // other means whose `ref_id` happens to be the same number. Sales that aren't 'cerrada' don't
  // show as uses.
  const usos = filasDeCada<UsoVale>(
    db,
    sql`SELECT p.ref_id AS de, v.fecha, v.numero AS ventaNumero, p.importe_centavos AS importeCentavos
        FROM venta_pagos p JOIN ventas v ON v.id = p.venta_id
        WHERE p.ref_id IN ${conjunto(vales.map((v) => v.id))} AND p.medio = 'vale' AND v.estado = 'cerrada'
        ORDER BY v.id`,
  );
  return vales.map((v) => ({
    ...v,
    vencido: v.vence !== null && v.vence < hoy,
    activo: v.activo === 1,
    usos: usos.get(v.id) ?? [],
  }));
}

/** Switches a voucher, and what was collected for it, off or on. */
function activar(db: Base, id: number, cobroId: number | null, activo: boolean): void {
  // With null only the voucher is switched.
  if (cobroId !== null) activarCobro(db, cobroId, activo);
  ejecutar(db, sql`UPDATE vales SET activo = ${activo ? 1 : 0} WHERE id = ${id}`);
}

/**
 * Both ways pass null to `activar`, so the collection itself isn't touched here. `quitar` reads
 * the voucher afresh and throws, before changing anything, if it was spent or voided.
 */
export const VALE_VENDIDO: Devolvible = {
  tipo: 'vale',
  derecho: edita('ventas'),
  efecto: 'La tarjeta deja de servir para pagar.',
  quitar(db, { refId }) {
    controlarSinUsar(obtenerVale(db, refId));
    activar(db, refId, null, false);
  },
  reponer: (db, { refId }) => activar(db, refId, null, true),
};

/**
 * Undoes an issue by voiding the voucher. It makes its own check of the balance, so that the
 * message speaks of undoing.
 */
export const deshacerVale: Deshacedor = (db, { antes }) => {
  const { id, cobroId } = leerAntes(antes);
  const { activo, saldoCentavos, importeCentavos } = obtenerVale(db, id);
  if (saldoCentavos !== importeCentavos) throw new ErrorUsuario('No se puede deshacer: el vale ya se usó.');
  if (!activo) throw yaAnulado();
  activar(db, id, cobroId, false);
  return undefined;
};

export const deshacerValeAnulado: Deshacedor = (db, { antes }) => {
  const { id, cobroId } = leerAntes(antes);
  // It is worth what came back in its sale.
  const ventaAnulada = sql`SELECT 1 FROM vales t JOIN ventas v ON v.id = t.venta_id
                           WHERE t.id = ${id} AND v.estado = 'anulada'`;
  // A voucher without a sale gives no row in the join, and so passes.
  if (dato(db, ventaAnulada) !== undefined) {
    throw new ErrorUsuario('No se puede deshacer: la venta que dio ese vale se anuló.');
  }
  activar(db, id, cobroId, true);
  return undefined;
};

/**
 * A missing `cobroId` is taken like null: there was nothing collected to switch.
 */
function leerAntes(antes: unknown): { id: number; cobroId: number | null } {
  const { valeId, cobroId } = campos(antes);
  return { id: idDe(valeId), cobroId: cobroId == null ? null : idDe(cobroId) };
}
