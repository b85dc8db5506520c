/*
 * Opens orders and saves changes to them, each in one transaction. Both paths write the header,
 * hand the rest to escribirContenido, update the vehicle's kilometres and end with the log entry.
 * Lines and panels are switched off instead of deleted, which is what allows the log to bring them
 * back.
 */
import { formatearNumero } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { agruparPor } from '#shared/tablas.ts';
import { estaAbierta, menosKm, nombreVehiculo } from '#shared/vehiculos.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar, ejecutar, insertar, sql, transaccion } from '../../../db/sql.ts';
import type { Campos } from '../../nucleo/entrada.ts';
import { idOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { siguienteNumero } from '../../nucleo/numeros.ts';
import { soltarGratisQuitado } from '../lavadero/patente.ts';
import { actualizarKm, cambiarVehiculo, conPatente, obtenerVehiculo, vehiculoActivo } from '../vehiculos.ts';
import { marcarAseguradora } from './aseguradoras.ts';
import {
  datosCabecera,
  leerPiezas,
  leerRenglones,
  leerSiniestro,
  type ParaQuien,
  type RenglonLeido,
} from './datos.ts';
import { type Orden, obtenerOrden, type Pieza, renglonesDe } from './ficha.ts';
import { auditarOrden, fotoOrden } from './historia.ts';
import { verificarFueraDelTaller } from './ocupado.ts';
import { leerRecepcion } from './recepcion.ts';

export function crearOrden(
  db: Base,
  datos: Campos,
  usuarioId: number,
  funciones: ReadonlySet<Funcion>,
): Orden {
  return transaccion(db, () => {
    const vehiculo = vehiculoActivo(db, idOpcional(datos.vehiculoId));
    if (!vehiculo) throw new ErrorUsuario('Elegí el vehículo de la orden.');
    // Stops a second order from being opened for a vehicle that is already in the workshop.
    verificarFueraDelTaller(db, vehiculo.id, 'Abrila y sumale lo que haga falta.');
    const cabecera = datosCabecera(datos);
    const cual = conPatente(nombreVehiculo(vehiculo) || 'vehículo', vehiculo.patente);
    // Holds the reading only when it is lower than the vehicle's last one. With 80,000 on the
    // vehicle, 75,000 is kept here and needs kmCorregidos, while 81,000 gives null and goes on.
    const km = menosKm(cabecera.km, vehiculo.km) ? cabecera.km : null;
    if (km !== null && datos.kmCorregidos !== true) {
      throw new ErrorUsuario(
        `Los kilómetros son menos que la última vez (${formatearNumero(vehiculo.km ?? 0)}).`,
        'Revisalos en el tablero.',
      );
    }

    const ahora = new Date().toISOString();
    // Taken inside the transaction, together with the insert that uses it.
    const numero = siguienteNumero(db, 'ordenes_trabajo');
    // The row has to exist before its contents, because lines and panels are stored with its id.
    const id = insertar(db, 'ordenes_trabajo', {
      ...cabecera,
      numero,
      vehiculo_id: vehiculo.id,
      cliente_id: vehiculo.clienteId,
      estado: funciones.has('aprobacion_orden') ? 'presupuesto' : 'en_taller',
      usuario_id: usuarioId,
      creado: ahora,
      actualizado: ahora,
    });
    escribirContenido(db, datos, { ordenId: id, clienteId: vehiculo.clienteId, tamano: vehiculo.tamano });
    // The confirmed lower reading is written with its own log entry, before actualizarKm receives
    // the same value.
    if (km !== null)
      cambiarVehiculo(db, vehiculo.id, { km }, `Corrigió los kilómetros del ${cual}`, usuarioId);
    actualizarKm(db, vehiculo.id, cabecera.km);
    // Comes after the contents are written, as auditarOrden photographs the order at the moment it
    // is called.
    auditarOrden(db, id, null, `Abrió la orden N.º ${numero} del ${cual}`, usuarioId);
    return obtenerOrden(db, id);
  });
}

/** What is left out is emptied, except for the claim, the panels and the reception sheet. */
export function guardarOrden(db: Base, id: number, datos: Campos, usuarioId: number): Orden {
  return transaccion(db, () => {
    const { numero, estado, ventaId, vehiculoId, clienteId, km } = obtenerOrden(db, id);
    if (!estaAbierta(estado)) {
      throw new ErrorUsuario(`La orden N.º ${numero} ya está ${estado}.`, 'Si hace falta, abrí una nueva.');
    }
    // An order can be charged while still open, so the check on the state is not enough.
    if (ventaId !== null) {
      throw new ErrorUsuario(
        `La orden N.º ${numero} ya se cobró.`,
        'Para cambiarla, anulá la venta en Ventas y volvé a cobrarla.',
      );
    }
    // Must come before the first write, since an undo goes back to exactly this.
    const antes = fotoOrden(db, id);
    const cabecera = datosCabecera(datos);
    actualizar(db, 'ordenes_trabajo', id, { ...cabecera, actualizado: new Date().toISOString() });
    // Prices left out of the request are looked up again for the vehicle's present size, while the
    // customer is the order's own.
    escribirContenido(db, datos, { ordenId: id, clienteId, tamano: obtenerVehiculo(db, vehiculoId).tamano });
    // Waits until the lines are written, so that it works on them as they now stand.
    soltarGratisQuitado(db, id);
    actualizarKm(db, vehiculoId, cabecera.km, km);
    auditarOrden(db, id, antes, `Cambió la orden N.º ${numero}`, usuarioId);
    return obtenerOrden(db, id);
  });
}

/**
 * Lines are replaced on each call. The other parts change only if the request names them:
 * undefined leaves the panels alone, an empty list removes them.
 */
function escribirContenido(db: Base, datos: Campos, para: ParaQuien): void {
  const { ordenId } = para;
  escribirRenglones(db, ordenId, leerRenglones(db, datos.renglones, para));
  if (datos.siniestro !== undefined) {
    const siniestro = leerSiniestro(db, datos.siniestro);
    actualizar(db, 'ordenes_trabajo', ordenId, siniestro);
    if (siniestro.aseguradora_id !== null) marcarAseguradora(db, siniestro.aseguradora_id);
  }
  if (datos.piezas !== undefined) escribirPiezas(db, ordenId, leerPiezas(datos.piezas));
  if (datos.recepcion !== undefined) {
    const recepcion = leerRecepcion(datos.recepcion);
    // The && stores a real null for an empty sheet; JSON.stringify would turn it into the text
    // "null".
    actualizar(db, 'ordenes_trabajo', ordenId, { recepcion: recepcion && JSON.stringify(recepcion) });
  }
}

/**
 * A line that says the same keeps its row, wherever it stands now and whoever does it: a till may be charging it. The
 * others of before stay, switched off, for an undo to bring back.
 */
function escribirRenglones(db: Base, ordenId: number, renglones: readonly RenglonLeido[]): void {
  // Read before the switch-off below, because renglonesDe returns only active lines.
  const deAntes = agruparPor(renglonesDe(db, ordenId), loQueDice);
  ejecutar(db, sql`UPDATE orden_items SET activo = 0 WHERE orden_id = ${ordenId} AND activo = 1`);
  for (const [orden, r] of renglones.entries()) {
    // shift uses up each old row once. With two equal lines before and three now, two keep their
    // rows and the third is inserted.
    const suyo = deAntes.get(loQueDice(r))?.shift();
    if (suyo) {
      // What loQueDice compares is already equal, so only the position, type and mechanic can need
      // writing.
      actualizar(db, 'orden_items', suyo.id, { activo: 1, orden, tipo: r.tipo, mecanico: r.mecanico });
      continue;
    }
    insertar(db, 'orden_items', {
      orden_id: ordenId,
      orden,
      tipo: r.tipo,
      variante_id: r.varianteId,
      descripcion: r.descripcion,
      cantidad: r.cantidad,
      precio_centavos: r.precioCentavos,
      mecanico: r.mecanico,
      del_cliente: Number(r.delCliente),
      abono_id: r.abonoId,
    });
  }
}

/**
 * The key for matching old and new lines. The position, type and mechanic are left out on purpose:
 * a change in them alone must not cost the line its id.
 */
const loQueDice = (r: RenglonLeido) =>
  JSON.stringify([
    ...[r.varianteId, r.descripcion, r.cantidad, r.precioCentavos],
    ...[r.delCliente, r.abonoId],
  ]);

/**
 * Panels are not matched with the earlier ones: each save inserts new rows, and the former ones
 * stay inactive under their old ids.
 */
function escribirPiezas(db: Base, ordenId: number, piezas: readonly Omit<Pieza, 'id'>[]): void {
  ejecutar(db, sql`UPDATE orden_piezas SET activo = 0 WHERE orden_id = ${ordenId} AND activo = 1`);
  for (const [orden, { pieza, accion, pintar }] of piezas.entries()) {
    insertar(db, 'orden_piezas', { orden_id: ordenId, orden, pieza, accion, pintar: Number(pintar) });
  }
}
