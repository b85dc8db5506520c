/*
 * Takes a car into the wash queue from its plate and the chosen services. Input is parsed first,
 * without the database; then one transaction finds or creates the vehicle and its owner, checks
 * that the car isn't already in the queue, prices a free wash if one was asked for, and creates
 * the work order. The owner comes from an explicit choice, a phone match, a name or, failing all
 * of them, a shared walk-in customer. The order of steps matters because the free price depends on
 * the size just saved with the vehicle.
 */
import { soloDigitos } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { CLIENTE_DE_PASO, precioDelGratis } from '#shared/lavadero.ts';
import {
  GRATIS,
  LARGO_MINIMO_PATENTE,
  LARGO_RENGLON,
  mostrarPatente,
  normalizarPatente,
  tamanoDe,
} from '#shared/vehiculos.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar, dato, filas, sql, transaccion } from '../../../db/sql.ts';
import { esServicio, nombreVariante } from '../../catalogo/variantes.ts';
import { clienteLlamado } from '../../clientes/busqueda.ts';
import { guardarCliente } from '../../clientes/guardar.ts';
import { guardarAjuste, leerAjuste } from '../../nucleo/ajustes.ts';
import {
  type Campos,
  idDe,
  idOpcional,
  listaDe,
  mayusculasOpcional,
  textoOpcional,
} from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { precioParaVehiculo } from '../estetica.ts';
import { crearOrden } from '../ordenes/guardar.ts';
import { verificarFueraDeLaFila } from '../ordenes/ocupado.ts';
import {
  cambiarVehiculo,
  crearVehiculo,
  faltaTamano,
  nombreDelDueno,
  obtenerVehiculo,
  type Vehiculo,
  vehiculoConPatente,
} from '../vehiculos.ts';
import { leerConfigLavadero } from './config.ts';
import { esDePaso, type Lavado, obtenerLavado } from './fila.ts';
import { fidelidadDe, noLeTocaGratis } from './patente.ts';

/** A car comes in by its plate. Its vehicle and its customer are made on the spot, and a refusal leaves neither. */
export function entradaLavado(
  db: Base,
  datos: Campos,
  usuarioId: number,
  funciones: ReadonlySet<Funcion>,
): Lavado {
  const auto = leerAuto(datos);
  const servicios = leerServicios(datos);
  const gratis = datos.gratis === true;
  return transaccion(db, () => {
    const conocido = vehiculoConPatente(db, auto.patente);
    const vehiculoId = conocido
      ? completarVehiculo(db, conocido, auto, usuarioId)
      : altaDeVehiculo(db, auto, usuarioId, funciones);
    // The vehicle is read again here, so the check sees it as the lines above left it and not as
    // it was before.
    verificarFueraDeLaFila(db, obtenerVehiculo(db, vehiculoId));
    // Has to follow the vehicle step: precioParaVehiculo reads the size from the saved row, and a
    // new car has no row until then.
    const renglones = gratis ? conUnoGratis(db, servicios, vehiculoId) : servicios;
    const observaciones = textoOpcional(datos.notas, 300);
    const { id } = crearOrden(db, { vehiculoId, observaciones, renglones }, usuarioId, funciones);
    if (gratis) actualizar(db, 'ordenes_trabajo', id, { lavado_gratis: 1 });
    return obtenerLavado(db, id);
  });
}

type Auto = ReturnType<typeof leerAuto>;

function leerAuto(datos: Campos) {
  const patente = normalizarPatente(datos.patente) ?? '';
  if (patente.length < LARGO_MINIMO_PATENTE)
    throw new ErrorUsuario('Escribí la patente.', 'Por ejemplo AB 123 CD o ABC 123.');
  return {
    patente,
    tamano: tamanoDe(datos.tamano),
    clienteId: idOpcional(datos.clienteId),
    nombre: mayusculasOpcional(datos.nombre, 80),
    telefono: textoOpcional(datos.telefono, 30),
    marca: textoOpcional(datos.marca, 40) ?? '',
    modelo: textoOpcional(datos.modelo, 60) ?? '',
    color: textoOpcional(datos.color, 30),
  };
}

type Servicio = ReturnType<typeof leerServicios>[number];

/** As lines of an order. The washer is their mechanic. */
function leerServicios({ servicios, lavador }: Campos) {
  // Up to 20 lines of quantity 1 each. Washing the same service twice takes two entries, and one
  // washer is set on all of them.
  const elegidos = listaDe(servicios);
  if (elegidos.length === 0) throw new ErrorUsuario('Elegí el servicio.', 'Por ejemplo "Lavado completo".');
  if (elegidos.length > 20) throw new ErrorUsuario('Son demasiados servicios para un auto.');
  const mecanico = mayusculasOpcional(lavador, 60);
  return elegidos.map((s) => ({
    varianteId: idOpcional(s.varianteId),
    abonoId: idOpcional(s.abonoId),
    cantidad: 1,
    mecanico,
  }));
}

function altaDeVehiculo(db: Base, auto: Auto, usuarioId: number, funciones: ReadonlySet<Funcion>): number {
  const { patente, marca, modelo, color, tamano } = auto;
  // Size is demanded only where prices by size are in use, and only for new vehicles; elsewhere it
  // may stay null.
  if (tamano === null && funciones.has('precios_tamano')) {
    throw faltaTamano();
  }
  const columnas = { cliente_id: clienteDe(db, auto, usuarioId), patente, marca, modelo, color, tamano };
  return crearVehiculo(
    db,
    columnas,
    `Agregó el vehículo ${mostrarPatente(patente)} desde el lavadero`,
    usuarioId,
  );
}

/** What was typed in a hurry fills in what is missing; only the size replaces what was known. */
function completarVehiculo(db: Base, vehiculo: Vehiculo, auto: Auto, usuarioId: number): number {
  const { id, telefono, marca, modelo, color, tamano } = vehiculo;
  let { clienteId } = vehiculo;
  // A car held by the walk-in customer moves to a real one as soon as a customer, name or phone is
  // given. A real owner is never replaced here, and at most gets the phone that was missing.
  if (esDePaso(db, clienteId)) {
    if (auto.clienteId || auto.nombre || auto.telefono) clienteId = clienteDe(db, auto, usuarioId);
  } else if (auto.telefono && !telefono) {
    const actualizado = new Date().toISOString();
    actualizar(db, 'clientes', clienteId, { telefono: auto.telefono, actualizado });
  }
  const antes = { cliente_id: vehiculo.clienteId, marca, modelo, color, tamano };
  // Brand and model fall back on an empty string, color only on null. For the size the order is
  // reversed, so the new one wins when it was given.
  const completo = {
    cliente_id: clienteId,
    marca: marca || auto.marca,
    modelo: modelo || auto.modelo,
    color: color ?? auto.color,
    tamano: auto.tamano ?? tamano,
  };
  // The comparison depends on key order, so both objects must list the same columns in the same
  // sequence. When nothing changed, cambiarVehiculo isn't called at all.
  if (JSON.stringify(completo) !== JSON.stringify(antes)) {
    const descripcion = `Completó los datos del vehículo ${mostrarPatente(auto.patente)} desde el lavadero`;
    cambiarVehiculo(db, id, completo, descripcion, usuarioId);
  }
  return id;
}

/** Whom somebody chose, or the phone tells who it is. A name alone doesn't: a namesake gets the plate added. */
function clienteDe(db: Base, { clienteId, nombre, telefono, patente }: Auto, usuarioId: number): number {
  if (clienteId !== null) {
    nombreDelDueno(db, clienteId);
    return clienteId;
  }
  if (!nombre && !telefono) return clienteDePaso(db, usuarioId);
  // A phone match wins over the typed name, which is then dropped without renaming the customer
  // found.
  const conocido = clienteConTelefono(db, telefono ?? '');
  if (conocido !== undefined) return conocido;
  const deseado = nombre ?? `CLIENTE ${mostrarPatente(patente)}`;
  // If ANA is already taken, a new ANA arriving with plate AB 123 CD becomes "ANA (AB 123 CD)".
  // With only a phone, the wanted name is CLIENTE and the plate.
  const suyo =
    clienteLlamado(db, deseado) === undefined ? deseado : `${deseado} (${mostrarPatente(patente)})`;
  // The name with the plate may exist from an earlier visit; that customer is then reused, so no
  // duplicate is made.
  return clienteLlamado(db, suyo)?.id ?? guardarCliente(db, null, { nombre: suyo, telefono }, usuarioId).id;
}

function clienteDePaso(db: Base, usuarioId: number): number {
  // The id of the walk-in customer is remembered in a setting. If that customer is gone or
  // inactive, it is looked up by name or created, and the setting is updated.
  const anotado = idDe(leerAjuste(db, 'lavadero_cliente_paso'));
  if (dato(db, sql`SELECT 1 FROM clientes WHERE id = ${anotado} AND activo = 1`)) return anotado;
  const alta = { nombre: CLIENTE_DE_PASO, notas: 'Los autos que entran al lavadero sin nombre ni teléfono.' };
  const id = clienteLlamado(db, CLIENTE_DE_PASO)?.id ?? guardarCliente(db, null, alta, usuarioId).id;
  guardarAjuste(db, 'lavadero_cliente_paso', id);
  return id;
}

/** By its last 8 digits, which are the same with or without country, area and mobile prefixes. */
function clienteConTelefono(db: Base, telefono: string): number | undefined {
  // For example, "011 1234-5678" gives "12345678". Fewer than 8 digits would match too many
  // customers, so they identify nobody.
  const finales = soloDigitos(telefono).slice(-8);
  if (finales.length < 8) return undefined;
  // The pattern *1*2*3*4*5*6*7*8* lets spaces and dashes sit between digits, but it also accepts
  // other digits in between. The find that follows keeps only numbers that truly end in those 8,
  // and the lowest id wins.
  return filas<{ id: number; telefono: string }>(
    db,
    sql`SELECT id, telefono FROM clientes
        WHERE activo = 1 AND telefono GLOB ${`*${[...finales].join('*')}*`} ORDER BY id`,
  ).find((c) => soloDigitos(c.telefono).endsWith(finales))?.id;
}

/** The first service that no subscription covers is the free one. */
function conUnoGratis(db: Base, servicios: readonly Servicio[], vehiculoId: number): Campos[] {
  // A vehicle without loyalty data is refused just like one whose free wash isn't due yet.
  if (!fidelidadDe(db, vehiculoId)?.tocaGratis) throw noLeTocaGratis();
  const elegido = servicios.find(
    (s) => s.abonoId === null && s.varianteId !== null && esServicio(db, s.varianteId),
  );
  // Besides the case where no line qualifies, this narrows varianteId to a number for the code
  // below.
  if (!elegido?.varianteId) {
    throw new ErrorUsuario(
      'El lavado gratis tiene que ir en un servicio.',
      'Elegí un lavado, no un {producto} ni un servicio con abono.',
    );
  }
  const { varianteId } = elegido;
  // The product name is cut to leave room for the GRATIS suffix, so the description never exceeds
  // LARGO_RENGLON. With a limit of 60 and a suffix of 10, the name would keep 50 characters. The
  // price weighs today's price for this car against the configured cap.
  const gratis = {
    ...elegido,
    descripcion: nombreVariante(db, varianteId).producto.slice(0, LARGO_RENGLON - GRATIS.length) + GRATIS,
    precioCentavos: precioDelGratis(
      precioParaVehiculo(db, varianteId, vehiculoId),
      leerConfigLavadero(db).gratis.topeCentavos,
    ),
  };
  // Compared by identity, so when the same service is listed twice only the first becomes free.
  return servicios.map((s) => (s === elegido ? gratis : s));
}
