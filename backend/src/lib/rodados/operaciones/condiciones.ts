/*
 * Changes the agreed terms of a sale that isn't delivered yet, and undoes such a change. The
 * request is laid over the current operation, validated as a whole and written by
 * `escribirCondiciones`, which the undo uses too, so both are held to the same limit on
 * overpayment. A user without cost visibility is also held to the unit's lowest price.
 */
import { formatearMoneda, type Moneda } from '#shared/rodados.ts';
import type { Base } from '../../../db/conexion.ts';
import { type Columnas, fila, sql, transaccion } from '../../../db/sql.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { type Campos, textoOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { convertirAlDia } from '../config.ts';
import { deshaceConCostos } from '../costos.ts';
import { conCambios, importe, importeOCero } from '../entrada.ts';
import { filaGuardada } from '../instantanea.ts';
import { type FilaUnidad, unidadActiva } from '../unidades/fila.ts';
import {
  escribirOperacion,
  excesoDe,
  type Operacion,
  obtenerOperacion,
  operacionSinEntregar,
} from './ficha.ts';

/** What was agreed: price, transfer costs, outside credit and notes. */

/** What doesn't come stays. */
export function cambiarCondiciones(
  db: Base,
  id: number,
  cambios: Campos,
  autorId: number,
  conCostos: boolean,
): Operacion {
  return transaccion(db, () => {
    const operacion = operacionSinEntregar(db, id);
    const { numero, moneda } = operacion;
    // The operation's fields have the names of the request's, so what is missing is filled in from
    // it and validated again. A seller who sends only notes therefore has the saved price checked
    // too, and is refused if the owner had set it below the floor.
    const datos = conCambios(operacion, cambios);
    const precio = importe(datos.precioCentavos, 'el precio');
    if (!conCostos) verificarPiso(db, unidadActiva(db, operacion.unidadId), precio, moneda);

    // Read before the write: this row, with its id, is what `deshacerCondiciones` writes back.
    const antes = fila(
      db,
      sql`SELECT id, precio_centavos, gastos_transferencia_centavos, gastos_a_cargo, credito_tercero_centavos,
                 credito_tercero_entidad, notas
          FROM operaciones WHERE id = ${id}`,
    );
    escribirCondiciones(db, operacion, { precio_centavos: precio, ...leerCondiciones(datos, 'los gastos') });
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'operacion_condiciones',
      entidadId: id,
      descripcion: `Cambió las condiciones de la operación N.º ${numero} (precio ${formatearMoneda(precio, moneda)})`,
      antes,
    });
    return obtenerOperacion(db, id, conCostos);
  });
}

/** For a seller who sees no costs. Choosing the other currency doesn't get round it. */
export function verificarPiso(
  db: Base,
  unidad: FilaUnidad,
  precio: number,
  moneda: Moneda,
  comoSeguir?: string,
): void {
  const piso = unidad.precio_minimo_centavos;
  // Compared in the unit's currency. With a floor of 900 US cents and a quote of 1000, 899,000
  // centavos make 899 and are refused, while 1,000,000 make 1000 and pass. A floor of null or 0
  // checks nothing.
  if (piso && convertirAlDia(db, precio, moneda, unidad.moneda) < piso) {
    throw new ErrorUsuario('Ese precio está por debajo de lo que autorizó el dueño.', comoSeguir);
  }
}

/** Their columns, but for the price. */
export function leerCondiciones(datos: Campos, queGastos: string): Columnas {
  const gastos = importeOCero(datos.gastosTransferenciaCentavos, queGastos);
  const credito = importeOCero(datos.creditoTerceroCentavos, 'el crédito');
  const entidad = textoOpcional(datos.creditoTerceroEntidad, 60);
  if (credito > 0 && !entidad) throw new ErrorUsuario('Escribí qué banco o financiera da el crédito.');
  // Whatever isn't exactly `agencia` puts the transfer costs on the buyer.
  return {
    gastos_transferencia_centavos: gastos,
    gastos_a_cargo: datos.gastosACargo === 'agencia' ? 'agencia' : 'comprador',
    credito_tercero_centavos: credito,
    credito_tercero_entidad: entidad,
    notas: textoOpcional(datos.notas, 1000),
  };
}

/** A sale that was paid a little over stays so; it only can't get worse. */
function escribirCondiciones(db: Base, antes: Operacion, columnas: Columnas): void {
  // Written first and read back, so that the excess comes from the same sums as everywhere else;
  // the throw then cancels the transaction. With 120,100 paid on 120,000 the excess is 100: a
  // change of notes keeps it there and passes, but a price of 119,999 makes it 101 and is refused.
  escribirOperacion(db, antes.id, columnas);
  if (excesoDe(obtenerOperacion(db, antes.id)) > excesoDe(antes)) {
    throw new ErrorUsuario('Con ese precio, lo que ya entregó el comprador supera el total.');
  }
}

export const deshacerCondiciones: Deshacedor = (db, { antes }, quien) => {
  const { id, columnas } = filaGuardada(antes);
  const operacion = obtenerOperacion(db, id);
  if (operacion.estado !== 'reservada' && operacion.estado !== 'boleto') throw yaAvanzo();
  const precio = Number(columnas.precio_centavos);
  // The floor matters only if the undo lowers the price, and not to someone who may undo with
  // costs in view.
  if (precio < operacion.precioCentavos && !deshaceConCostos(db, quien)) {
    verificarPiso(db, unidadActiva(db, operacion.unidadId), precio, operacion.moneda);
  }
  escribirCondiciones(db, operacion, columnas);
};

export const yaAvanzo = () => new ErrorUsuario('La operación ya avanzó.');
