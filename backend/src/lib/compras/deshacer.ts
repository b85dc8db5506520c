/*
 * Ties each kind of audited change in purchases, expenses and imports to the right it takes to
 * undo it and the function that does so. `registrarDeshacerCompras` hands the whole table to
 * `registrarVueltas`. Most rights are fixed by `edita`; the constants at the end combine several,
 * or choose by reading the audit row.
 */
import { dato, sql } from '../../db/sql.ts';
import { type Derecho, registrarVueltas, siNoCambio } from '../nucleo/auditoria.ts';
import { alguno, ambos, edita } from '../nucleo/derechos.ts';

import { deshacerAnulacion, deshacerRecepcion } from './anular.ts';
import { deshacerAsiento } from './cuentas.ts';
import { deshacerFactura } from './factura.ts';
import { deshacerCategoria } from './gastos/categorias.ts';
import { deshacerGasto } from './gastos/guardar.ts';
import { deshacerImportacion } from './importacion/aplicar.ts';
import { deshacerImportacionPersonas } from './importacionPersonas/aplicar.ts';
import { deshacerListaAplicada } from './listasProveedor/aplicar.ts';
import { deshacerCargaMasiva } from './listasProveedor/crear.ts';
import { deshacerCancelacion, deshacerPedido } from './pedidos.ts';

/** A supplier's own record is undone with the catalogue, whose table it is. */
export function registrarDeshacerCompras(): void {
  // Each key is the `entidad` that the operation gave to `registrar`; under another name its undo
  // wouldn't be found here. Payments and adjustments share one function, as both are entries of
  // the account. The table uses constants declared further down, so this must run after the module
  // has loaded.
  registrarVueltas({
    compra_pedido: [edita('proveedores'), 'quedan', deshacerPedido],
    compra_cancelada: [edita('proveedores'), 'quedan', deshacerCancelacion],
    compra: [edita('proveedores'), 'quedan', deshacerRecepcion],
    compra_factura: [edita('proveedores'), 'se pierden', deshacerFactura],
    compra_anulada: [edita('proveedores'), 'quedan', deshacerAnulacion],
    proveedor_pago: [edita('proveedores'), 'quedan', deshacerAsiento],
    proveedor_ajuste: [edita('proveedores'), 'quedan', deshacerAsiento],
    gasto: [edita('gastos'), 'se pierden', deshacerGasto],
    gasto_categoria: [edita('gastos'), siNoCambio('La categoría'), deshacerCategoria],
    lista_aplicada: [cambiaPorLista, 'quedan', deshacerListaAplicada],
    carga_masiva: [cambiaPorLista, 'quedan', deshacerCargaMasiva],
    importacion: [edita('productos'), 'quedan', deshacerImportacion],
    importacion_personas: [importaPersonas, 'quedan', deshacerImportacionPersonas],
  });
}

const cambiaPorLista = ambos(edita('listas_proveedor'), edita('productos'));

const importaClientes = alguno(edita('clientes'), edita('fiado'), edita('cuenta_corriente'));

/**
 * One kind of import covers different people, so the right can't be fixed beforehand: `tipo` is
 * read from the JSON that the import left in `antes`. Anything other than 'proveedores', null
 * included, takes the rights for customers.
 */
const importaPersonas: Derecho = (quien, cambio, db) => {
  const tipo = dato(db, sql`SELECT antes ->> 'tipo' FROM auditoria WHERE id = ${cambio.id}`);
  return (tipo === 'proveedores' ? edita('proveedores') : importaClientes)(quien, cambio, db);
};
