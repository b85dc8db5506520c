import { dentroDe, esDia } from '#shared/formato.ts';
import { MENSAJE_RENGLONES_MAX } from '#shared/preventa.ts';
import { esRegistro } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, dato, sql } from '../../../db/sql.ts';
import { type Campos, decimalDe, idDe, listaDe, notaOpcional } from '../../nucleo/entrada.ts';
import { registro } from '../../nucleo/registro.ts';
import { decir } from '../../nucleo/rubro.ts';
import { aUsuario } from '../../nucleo/usuarios.ts';
import { anotarPedido, sumarNota } from '../pedidos/guardar.ts';
import { clienteDelCelular } from './clientes.ts';
import { anotarRechazo, esRechazo, type Remitente, referenciaDe } from './remitente.ts';

/**
 * Enters a preseller's order as that person would at a PC, once however often it comes. `mensaje` is a
 * `MensajePedido` with the `ref` that it had at the service. Gives the order's number; 0 when it only brought a
 * customer, and nothing when it was refused.
 */
export function cargarPedidoCelular(db: Base, de: Remitente, mensaje: Campos): number | undefined {
  const refOrigen = referenciaDe(de, mensaje.ref);
  const cargado = numeroDelPedido(db, refOrigen);
  if (cargado !== undefined) return cargado;

  let { clienteId } = mensaje;
  try {
    if (esRegistro(mensaje.cliente)) clienteId = clienteDelCelular(db, de, mensaje.cliente);
  } catch (error) {
    if (!esRechazo(error)) throw error;
    anotarRechazo(db, de, 'cliente', error.message);
    return undefined;
  }
  if (soloTraeCliente(mensaje)) return 0;

  try {
    const datos = { ...leerPedido(db, mensaje), clienteId, preventistaId: de.persona.id };
    anotarPedido(db, null, datos, aUsuario(de.persona), { origen: 'celular', refOrigen });
  } catch (error) {
    if (!esRechazo(error)) throw error;
    rechazarPedidoCelular(db, de, mensaje, error.message);
  }
  return numeroDelPedido(db, refOrigen);
}

/** Says that it wasn't loaded, unless it had been before. */
export function rechazarPedidoCelular(db: Base, de: Remitente, mensaje: Campos, motivo: string): void {
  if (soloTraeCliente(mensaje) || numeroDelPedido(db, referenciaDe(de, mensaje.ref)) !== undefined) return;
  anotarRechazo(db, de, 'pedido', motivo);
  registro.info(`Pedido del celular de ${de.persona.nombre} sin cargar: ${motivo}`);
}

const numeroDelPedido = (db: Base, refOrigen: string) =>
  dato<number>(db, sql`SELECT numero FROM pedidos WHERE ref_origen = ${refOrigen}`);

const soloTraeCliente = (mensaje: Campos) =>
  esRegistro(mensaje.cliente) && listaDe(mensaje.items).length === 0;

/** The phone's catalogue may be old: what is no longer sold is left out, and a day that has passed. */
function leerPedido(db: Base, { items, notas, entrega }: Campos) {
  const pedidos = listaDe(items)
    .slice(0, MENSAJE_RENGLONES_MAX)
    .map((item) => ({ varianteId: idDe(item.varianteId), cantidad: decimalDe(item.cantidad) }));
  const activas = new Set(
    columna<number>(
      db,
      sql`SELECT v.id FROM variantes v JOIN productos p ON p.id = v.producto_id
          WHERE v.id IN ${conjunto(pedidos.map((item) => item.varianteId))} AND +v.activo = 1 AND +p.activo = 1`,
    ),
  );
  const quedan = pedidos.filter((item) => activas.has(item.varianteId) && item.cantidad > 0);
  return {
    items: quedan,
    notas: sumarNota(notaOpcional(notas, 300), avisoDeSacados(db, pedidos.length - quedan.length)),
    entrega: esDia(entrega) && entrega >= dentroDe(0) ? entrega : undefined,
  };
}

function avisoDeSacados(db: Base, cuantos: number): string | null {
  if (cuantos === 0) return null;
  const cuales = decir(db, cuantos === 1 ? '{producto} que ya no está' : '{productos} que ya no están');
  return `Se sacaron ${cuantos} ${cuales} en Torvelo.`;
}
