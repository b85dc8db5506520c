/** The money of an annulled sale goes back the way it came, once. */
import { formatearDinero } from '#shared/formato.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, ejecutar, fila, sql, transaccion } from '../../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../../nucleo/ajustes.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import { deAUnaPor } from '../../nucleo/deAUna.ts';
import { idsDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { FalloDeTercero } from '../terceros.ts';
import { pedir } from './cliente.ts';
import { esEntero } from './cobros.ts';

export interface Devolucion {
  devueltoCentavos: number;
}

/** Whoever asks while one of the same sale is under way gets that one's answer. */
export const devolverVentaMp = deAUnaPor(devolverVenta);

/** Whether the customer may have that sale's money by now, although nobody has confirmed it. */
export function devolucionEnCamino(db: Base, ventaId: number): boolean {
  const pedidas = sinRespuesta(db);
  return cobrosPorDevolver(db, ventaId).some((id) => pedidas.includes(id));
}

async function devolverVenta(db: Base, ventaId: number, usuarioId: number): Promise<Devolucion> {
  const numero = numeroDeAnulada(db, ventaId);
  const cobros = cobrosPorDevolver(db, ventaId);
  if (cobros.length === 0)
    throw new ErrorUsuario('Esta venta no tiene plata para devolver por Mercado Pago.');

  let devueltoCentavos = 0;
  try {
    for (const cobroId of cobros) devueltoCentavos += await devolverCobro(db, ventaId, cobroId);
  } finally {
    // Also when a later one failed: this money has left.
    if (devueltoCentavos > 0) {
      registrar(db, {
        usuarioId,
        accion: 'modificar',
        entidad: 'venta',
        entidadId: ventaId,
        descripcion: `Devolvió ${formatearDinero(devueltoCentavos)} por Mercado Pago de la venta N.º ${numero}`,
      });
    }
  }
  return { devueltoCentavos };
}

function numeroDeAnulada(db: Base, ventaId: number): number {
  const venta = fila<{ numero: number; estado: string }>(
    db,
    sql`SELECT numero, estado FROM ventas WHERE id = ${ventaId}`,
  );
  if (!venta) throw new ErrorUsuario('Esa venta no existe.', undefined, 404);
  if (venta.estado !== 'anulada') {
    throw new ErrorUsuario(
      'Primero anulá la venta.',
      'La plata se devuelve al anularla, así deja de contar en la caja.',
    );
  }
  return venta.numero;
}

function cobrosPorDevolver(db: Base, ventaId: number): number[] {
  return columna(
    db,
    sql`SELECT mp_cobro_id FROM venta_pagos
        WHERE venta_id = ${ventaId} AND mp_marca = 'pagado' AND mp_cobro_id IS NOT NULL ORDER BY id`,
  );
}

async function devolverCobro(db: Base, ventaId: number, cobroId: number): Promise<number> {
  const yaEnDuda = sinRespuesta(db).includes(cobroId);
  anotarSinRespuesta(db, cobroId, true);
  const devuelto = await pedir(db, `/cobros/${cobroId}/devolver`, {
    metodo: 'POST',
    datos: {},
    leer: ({ devueltoCentavos }) => (esEntero(devueltoCentavos) ? devueltoCentavos : undefined),
  }).catch((error) => {
    // That this call did nothing says nothing of an earlier one.
    if (error instanceof FalloDeTercero && !error.incierto && !yaEnDuda)
      anotarSinRespuesta(db, cobroId, false);
    throw error;
  });
  transaccion(db, () => {
    ejecutar(
      db,
      sql`UPDATE venta_pagos SET mp_marca = 'devuelto' WHERE venta_id = ${ventaId} AND mp_cobro_id = ${cobroId}`,
    );
    ejecutar(
      db,
      sql`UPDATE mp_cobros
          SET estado = 'devuelto', devuelto_centavos = ${devuelto}, actualizado = ${new Date().toISOString()}
          WHERE id = ${cobroId}`,
    );
    anotarSinRespuesta(db, cobroId, false);
  });
  return devuelto;
}

/** The charges whose refund was asked for and not answered. Stored, since the power may go in between. */
const AJUSTE = 'mercado_pago_devoluciones';

const sinRespuesta = (db: Base) => idsDe(leerAjuste(db, AJUSTE));

function anotarSinRespuesta(db: Base, cobroId: number, enDuda: boolean): void {
  const otros = sinRespuesta(db).filter((id) => id !== cobroId);
  guardarAjuste(db, AJUSTE, enDuda ? [...otros, cobroId] : otros);
}
