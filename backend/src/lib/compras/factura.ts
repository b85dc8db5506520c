/*
 * Completes or corrects the voucher data of a received purchase and lets that edit be undone.
 * `editarFacturaCompra` reads the purchase, checks the input, saves it and records both states in
 * the audit; `deshacerFactura` writes the earlier one back. Both save through `guardarFactura`.
 */
import { type FacturaCompra, NOMBRE_COMPROBANTE_COMPRA } from '#shared/compras.ts';
import type { Base } from '../../db/conexion.ts';
import { ejecutar, sql, transaccion } from '../../db/sql.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import { type Campos, campos, idDe, textoOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { leerFacturaCompra } from './entrada.ts';
import { type CambioDeCompra, obtenerCompra, resumenDeCompra } from './ficha.ts';

/** The supplier's voucher is information for the accountant: it changes neither the total nor the account. */

export const leerRemito = (valor: unknown) => textoOpcional(valor, 40);

/** `datos` is {factura, remito}; the number stays when it doesn't come. */
export function editarFacturaCompra(db: Base, id: number, datos: Campos, autorId: number): CambioDeCompra {
  return transaccion(db, () => {
    // Read before saving: it gives the number to keep and the earlier state for the undo.
    const antes = resumenDeCompra(db, id);
    if (antes.estado !== 'recibida') {
      throw new ErrorUsuario('Sólo se completan los datos de la factura de una compra recibida.');
    }
    const factura = leerFacturaCompra(datos.factura);
    // Only an absent field keeps the number; one sent blank goes through `leerRemito` and replaces
    // it.
    const remito = datos.remito === undefined ? antes.remito : leerRemito(datos.remito);
    guardarFactura(db, id, remito, factura);

    // Null without a voucher type, and then the description doesn't mention the number either.
    const cual = factura.tipo && [NOMBRE_COMPROBANTE_COMPRA[factura.tipo], remito].filter(Boolean).join(' ');
    const cambioId = registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'compra_factura',
      entidadId: id,
      descripcion: `Completó los datos de la factura de la compra N.º ${antes.numero}${cual ? ` (${cual})` : ''}`,
      antes: { compraId: id, remito: antes.remito, factura: antes.factura },
      despues: { remito, factura },
    });
    return { compra: obtenerCompra(db, id), cambioId };
  });
}

/**
 * Writes all the voucher columns at once, so amounts from an earlier type don't linger. It doesn't
 * check the purchase's state: that is up to the caller.
 */
export function guardarFactura(db: Base, id: number, remito: string | null, factura: FacturaCompra): void {
  ejecutar(
    db,
    sql`UPDATE compras
        SET remito = ${remito}, comprobante_tipo = ${factura.tipo},
            neto21_centavos = ${factura.neto21Centavos}, iva21_centavos = ${factura.iva21Centavos},
            neto105_centavos = ${factura.neto105Centavos}, iva105_centavos = ${factura.iva105Centavos},
            otros_impuestos_centavos = ${factura.otrosCentavos}, exento_centavos = ${factura.exentoCentavos}
        WHERE id = ${id}`,
  );
}

export const deshacerFactura: Deshacedor = (db, { antes }) => {
  // The audit gives back untyped data, so it passes through the same readers as a request.
  const { compraId, remito, factura } = campos(antes);
  guardarFactura(db, idDe(compraId), leerRemito(remito), leerFacturaCompra(factura));
};
