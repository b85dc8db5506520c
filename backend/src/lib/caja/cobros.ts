import { formatearImporte, normalizarEspacios } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { comisionDe, EMPRESAS_MAXIMO, type Medio, NOMBRE_COBRO, NOMBRE_MEDIO } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, ejecutar, fila, filas, type Sql, sql, transaccion, unir } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { type CambioDeshecho, registrar } from '../nucleo/auditoria.ts';
import { type Campos, campos, idDe, leerImporte, leerPorcentaje, textoOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { cajaParaVender } from './caja.ts';
import { mediosPago } from './medios.ts';

/** Money that enters the till, or leaves it again, outside a sale. */

type TipoCobro = keyof typeof NOMBRE_COBRO;
export type MedioCobro = Medio | 'cheque';

/** What somebody pays with, and how much, as a request gives them. */
export function validarCobro(
  db: Base,
  funciones: ReadonlySet<Funcion>,
  medio: unknown,
  importe: unknown,
): { medio: MedioCobro; importe: number } {
  const conCheque = medio === 'cheque' && funciones.has('cheques');
  const elegido = conCheque
    ? 'cheque'
    : mediosPago(db, funciones).find((m) => m.id === medio && m.activo)?.id;
  if (!elegido)
    throw new ErrorUsuario('Elegí cómo te pagan.', 'Efectivo, débito, transferencia o el que uses.');
  const ejemplo = 'Escribí sólo números, por ejemplo 5.000.';
  return { medio: elegido, importe: leerImporte(importe, 1, 'Revisá el importe.', ejemplo) };
}

export interface CobroNuevo {
  tipo: TipoCobro;
  refId?: number;
  concepto: string;
  medio: MedioCobro;
  /** In pesos; negative when the money goes back. */
  importe: number;
  /** The shop's own part of it. */
  ganancia?: number;
  moneda?: 'ARS' | 'USD';
  /** Of what came in dollars: how many cents of them, and how many pesos each dollar counted for. */
  importeMoneda?: number;
  cotizacion?: number;
}

/** Writes what `validarCobro` accepted into the open shift, inside the caller's transaction. */
export function registrarCobro(db: Base, cobro: CobroNuevo, usuarioId: number): number {
  const { tipo, refId, concepto, medio, importe, ganancia } = cobro;
  const enDolares = cobro.moneda === 'USD';
  const texto = normalizarEspacios(concepto).slice(0, 160) || NOMBRE_COBRO[tipo];
  return ejecutar(
    db,
    sql`INSERT INTO cobros
          (fecha, caja_id, tipo, ref_id, concepto, medio, importe_centavos, ganancia_centavos, usuario_id,
           moneda, importe_moneda_centavos, cotizacion)
        VALUES
          (${new Date().toISOString()}, ${cajaParaVender(db, usuarioId)}, ${tipo}, ${refId ?? null}, ${texto},
           ${medio}, ${importe}, ${Math.round(ganancia ?? 0)}, ${usuarioId},
           ${enDolares ? 'USD' : 'ARS'}, ${enDolares ? (cobro.importeMoneda ?? null) : null},
           ${enDolares ? (cobro.cotizacion ?? null) : null})`,
  ).id;
}

export interface Cobro {
  id: number;
  fecha: string;
  tipo: TipoCobro;
  refId: number | null;
  concepto: string;
  medio: MedioCobro;
  importeCentavos: number;
  gananciaCentavos: number;
  usuario: string;
  cajaId: number;
  moneda?: 'USD';
  importeMonedaCentavos?: number;
}

/** The newest 500 that match, without those that were undone. */
export function listarCobros(
  db: Base,
  { cajaId, tipo, refId }: { cajaId?: number; tipo?: TipoCobro; refId?: number },
): Cobro[] {
  return leerCobros(
    db,
    unir(
      [
        sql`c.activo = 1`,
        ...(cajaId === undefined ? [] : [sql`c.caja_id = ${cajaId}`]),
        ...(tipo === undefined ? [] : [sql`c.tipo = ${tipo}`]),
        ...(refId === undefined ? [] : [sql`c.ref_id = ${refId}`]),
      ],
      ' AND ',
    ),
  );
}

function leerCobros(db: Base, cuales: Sql): Cobro[] {
  return filas<Cobro & { enDolares: 0 | 1; importeMoneda: number | null }>(
    db,
    sql`SELECT c.id, c.fecha, c.tipo, c.ref_id AS refId, c.concepto, c.medio,
               c.importe_centavos AS importeCentavos, c.ganancia_centavos AS gananciaCentavos,
               COALESCE(u.nombre, 'AUTOMÁTICO') AS usuario, c.caja_id AS cajaId,
               c.moneda = 'USD' AS enDolares, c.importe_moneda_centavos AS importeMoneda
        FROM cobros c LEFT JOIN usuarios u ON u.id = c.usuario_id
        WHERE ${cuales} ORDER BY c.id DESC LIMIT 500`,
  ).map(({ enDolares, importeMoneda, ...cobro }) => ({
    ...cobro,
    ...(enDolares && { moneda: 'USD', importeMonedaCentavos: importeMoneda ?? 0 }),
  }));
}

/** What was collected can still be given back, out of today's till. */
export class CajaContada extends ErrorUsuario {
  /** The collection; null when it was money that went out, or was taken back before. */
  readonly cobroId: number | null;

  constructor(cobroId: number | null, mensaje: string, comoSeguir: string) {
    super(mensaje, comoSeguir);
    this.cobroId = cobroId;
  }
}

/** The money of a closed shift was counted: whoever would switch one of its collections off or on asks first. */
export function verificarCajaAbierta(db: Base, cobroId: number): void {
  const contado = fila<{ entro: 0 | 1 }>(
    db,
    sql`SELECT c.activo = 1 AND c.importe_centavos > 0 AS entro
        FROM cobros c JOIN cajas caja ON caja.id = c.caja_id WHERE c.id = ${cobroId} AND caja.cerrada IS NOT NULL`,
  );
  if (!contado) return;
  throw new CajaContada(
    contado.entro ? cobroId : null,
    'Ese cobro es de una caja que ya se cerró.',
    contado.entro
      ? 'Para devolver la plata, hacé un retiro en la caja de hoy.'
      : 'Ya se había devuelto. Si te la vuelven a dar, cobrala de nuevo.',
  );
}

/** Takes a collection out of its shift, or puts it back. */
export function activarCobro(db: Base, cobroId: number, activo: boolean): void {
  verificarCajaAbierta(db, cobroId);
  // At another till, while the one that took it was still open.
  if (!activo && estaDevuelto(db, cobroId)) throw yaSeDevolvio();
  ejecutar(db, sql`UPDATE cobros SET activo = ${activo ? 1 : 0} WHERE id = ${cobroId}`);
}

export function estaDevuelto(db: Base, cobroId: number): boolean {
  const devuelto = sql`SELECT 1 FROM auditoria
    WHERE entidad = 'cobro_devuelto' AND entidad_id = ${cobroId} AND accion = 'crear' AND deshecha_por IS NULL`;
  return dato(db, devuelto) !== undefined;
}

export const yaSeDevolvio = () => new ErrorUsuario('De esa plata no queda nada para devolver.');

/** "transferencia", as the activity list writes it. */
export function textoMedio(medio: keyof typeof NOMBRE_MEDIO): string {
  return NOMBRE_MEDIO[medio].toLowerCase();
}

/** `datos` is {empresa, referencia, medio, importeCentavos}: somebody tops up a phone or pays a bill at the shop. */
export function cobrarRecarga(
  db: Base,
  funciones: ReadonlySet<Funcion>,
  datos: Campos,
  autorId: number,
): Cobro {
  const { medio, importe } = validarCobro(db, funciones, datos.medio, datos.importeCentavos);
  const empresa = textoOpcional(datos.empresa, 40);
  if (!empresa) throw new ErrorUsuario('Elegí la empresa o el servicio.');
  const referencia = textoOpcional(datos.referencia, 60);

  return transaccion(db, () => {
    const concepto = referencia ? `${empresa} · ${referencia}` : empresa;
    const ganancia = comisionDe(importe, leerRecargas(db).comision);
    const id = registrarCobro(db, { tipo: 'recarga', concepto, medio, importe, ganancia }, autorId);
    const quien = referencia ? `${empresa} (${referencia})` : empresa;
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'cobro',
      entidadId: id,
      descripcion: `Cobró ${quien}: ${formatearImporte(importe)} en ${textoMedio(medio)}`,
      antes: { cobroId: id },
    });
    const [cobro] = leerCobros(db, sql`c.id = ${id}`);
    if (!cobro) throw new Error(`El cobro ${id} no se guardó`);
    return cobro;
  });
}

/** What the shop tops up and collects for others. */
export interface Recargas {
  empresas: string[];
  /** The shop's part, in percent. */
  comision: number;
}

export function leerRecargas(db: Base): Recargas {
  const { empresas, comision } = campos(leerAjuste(db, 'recargas'));
  return {
    empresas: Array.isArray(empresas) ? empresas.filter((e) => typeof e === 'string') : [],
    comision: typeof comision === 'number' ? comision : 0,
  };
}

export function guardarRecargas(db: Base, datos: Campos): Recargas {
  const escritas = Array.isArray(datos.empresas) ? datos.empresas : [];
  const empresas = new Set(escritas.map((e) => textoOpcional(e, 40)).filter((e) => e !== null));
  const comision = leerPorcentaje(datos.comision ?? 0, [0, 50], 'Revisá la comisión.', 'Entre 0 % y 50 %.');
  const recargas = { empresas: [...empresas].slice(0, EMPRESAS_MAXIMO), comision };
  guardarAjuste(db, 'recargas', recargas);
  return recargas;
}

/** What is left of a layaway's deposit, which only sales know. */
export type SenaDisponible = (db: Base, senaId: number) => number;

/** Top-ups, and the payments of a layaway. */
export function deshacerCobro(
  db: Base,
  { antes }: CambioDeshecho,
  senaDisponible: SenaDisponible,
): undefined {
  const id = idDe(campos(antes).cobroId);
  activarCobro(db, id, false);
  const senaId = dato<number>(db, sql`SELECT ref_id FROM cobros WHERE id = ${id} AND tipo = 'sena'`);
  if (senaId && senaDisponible(db, senaId) < 0) {
    throw new ErrorUsuario('No se puede deshacer: esa seña ya se usó o se devolvió.');
  }
}
