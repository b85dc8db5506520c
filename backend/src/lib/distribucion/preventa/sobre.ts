/*
 * Seals the catalogue and opens orders with a link's key, each direction under its own label
 * constant and with data derived from the link's id passed alongside.
 */
import {
  PREVENTA_ETIQUETA_CIFRAR,
  PREVENTA_ETIQUETA_PEDIDO,
  preventaAadDatos,
  preventaAadPedido,
} from '#shared/preventa.ts';
import { cifrar, descifrar } from '../../nucleo/telefonos/sobre.ts';

export function cifrarCatalogo(clave: Buffer, vinculoId: number, registro: object): string {
  return cifrar(clave, PREVENTA_ETIQUETA_CIFRAR, preventaAadDatos(vinculoId), registro);
}

/** Fails on any damage. */
export function descifrarPedido(clave: Buffer, vinculoId: number, datos: string): unknown {
  return descifrar(clave, PREVENTA_ETIQUETA_PEDIDO, preventaAadPedido(vinculoId), datos);
}
