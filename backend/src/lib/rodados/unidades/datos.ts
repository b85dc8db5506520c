/*
 * Turns the loose fields of a request into the checked columns of a unit, for new units and edits
 * alike. An edit is first laid over the stored values, so both go through the same rules. Missing
 * essentials and impossible figures throw an error meant for the user, while unknown choices fall
 * back to a default. The plate check also reads the database, and is exported for other paths that
 * put a unit in stock.
 */
import { nombrePersona, texto } from '#shared/formato.ts';
import {
  DIAS_DE_VERIFICACION,
  dominioValido,
  ESTADOS_EN_STOCK,
  formatearDominio,
  NOMBRE_INFORME,
  NOMBRE_ORIGEN,
  normalizarDominio,
  PAPELES_SUELTOS,
  type Papeles,
  sumarDiasHabiles,
  TIPOS_UNIDAD,
} from '#shared/rodados.ts';
import { esClaveDe } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, lista, sql } from '../../../db/sql.ts';
import {
  type Campos,
  campos,
  enteroDe,
  enteroOpcional,
  estaVacio,
  leerEntero,
  mayusculasOpcional,
  textoOpcional,
} from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { referencia } from '../../nucleo/referencia.ts';
import {
  conCambios,
  esFecha,
  fechaONada,
  hoy,
  importe,
  importeOCero,
  kilometros,
  moneda,
} from '../entrada.ts';
import { datosDe } from './ficha.ts';
import type { FilaUnidad, ValoresUnidad } from './fila.ts';

/** The columns of a unit as a request gives it. Of one that is edited, what the request leaves out stays. */
export function validarUnidad(db: Base, cambios: Campos, guardada?: FilaUnidad): ValoresUnidad {
  const datos = guardada ? conCambios(datosDe(guardada), cambios) : cambios;
  const marca = mayusculasOpcional(datos.marca, 40);
  if (!marca) throw new ErrorUsuario('Escribí la marca.', 'Por ejemplo Volkswagen, Toyota o Honda.');
  const modelo = mayusculasOpcional(datos.modelo, 60);
  if (!modelo) throw new ErrorUsuario('Escribí el modelo.', 'Por ejemplo Gol Trend, Hilux o CG 150.');
  // Anything but '0km' counts as used, and this decides whether a plate is required and which
  // origin is the default.
  const esNueva = datos.condicion === '0km';
  const anio = leerAnio(datos.anio);
  const dominio = leerDominio(datos.dominio, esNueva);
  // An edited unit passes its own id so that it doesn't clash with itself.
  verificarDominioLibre(db, dominio, guardada?.id ?? null);

  return {
    tipo: TIPOS_UNIDAD.find((t) => t.id === datos.tipo)?.id ?? 'auto',
    marca,
    modelo,
    condicion: esNueva ? '0km' : 'usada',
    anio,
    dominio,
    chasis: leerNumeroGrabado(datos.chasis),
    motor: leerNumeroGrabado(datos.motor),
    ...leerPrecios(datos),
    ingreso: fechaONada(datos.ingreso) ?? hoy(),
    ...leerOrigen(db, datos, esNueva),
    papeles: JSON.stringify(validarPapeles(campos(datos.papeles))),
    version: mayusculasOpcional(datos.version, 60),
    color: textoOpcional(datos.color, 30),
    km: kilometros(datos.km),
    combustible: textoOpcional(datos.combustible, 20),
    transmision:
      datos.transmision === 'manual' || datos.transmision === 'automatica' ? datos.transmision : null,
    puertas: enteroOpcional(datos.puertas, 'las puertas', 9),
    cilindrada: enteroOpcional(datos.cilindrada, 'la cilindrada', 10_000),
    notas: textoOpcional(datos.notas, 1000),
  };
}

/** Asked by whatever gives a unit a plate, or brings it back into stock. */
export function verificarDominioLibre(db: Base, dominio: string | null, unidadId: number | null): void {
  if (hayOtraConDominio(db, dominio, unidadId)) {
    throw new ErrorUsuario(
      `Ya hay una unidad con el dominio ${formatearDominio(dominio)} en el local.`,
      'Buscala en Unidades.',
    );
  }
}

/** Whether it is on the premises as another unit. */
export function hayOtraConDominio(db: Base, dominio: string | null, unidadId: number | null): boolean {
  // With a null plate `=` matches nothing, so new units without one never clash. `IS NOT` is
  // needed for a null id: there it holds for every row, where `<>` would hold for none. In SQLite,
  // INDEXED BY makes the query fail if that index is gone, so the two must change together.
  const otra = dato(
    db,
    sql`SELECT 1 FROM unidades INDEXED BY ix_unidades_dominio
        WHERE dominio = ${dominio} AND activo = 1 AND estado IN (${lista(ESTADOS_EN_STOCK)}) AND id IS NOT ${unidadId}`,
  );
  return otra !== undefined;
}

/**
 * Spaces go, so '9bw 12' and '9BW12' are stored alike.
 */
const leerNumeroGrabado = (valor: unknown) => mayusculasOpcional(valor, 30)?.replaceAll(' ', '') ?? null;

function leerAnio(valor: unknown): number | null {
  if (estaVacio(valor)) return null;
  // The ceiling moves with the calendar: during 2026 it accepts up to 2027, for next year's
  // models.
  const proximo = new Date().getFullYear() + 1;
  return leerEntero(valor, [1930, proximo], 'Revisá el año.', `Entre 1930 y ${proximo}.`);
}

function leerDominio(valor: unknown, esNueva: boolean): string | null {
  const dominio = normalizarDominio(texto(valor));
  // The order matters: a badly written plate is refused even on a new unit, and only an empty one
  // is excused there.
  if (dominioValido(dominio)) return dominio;
  if (dominio) {
    throw new ErrorUsuario(
      'Revisá el dominio (la patente).',
      'Por ejemplo AB 123 CD, ABC 123 o, en motos, A 123 BCD.',
    );
  }
  if (esNueva) return null;
  throw new ErrorUsuario(
    'Escribí el dominio (la patente).',
    'Las unidades usadas se identifican por su patente.',
  );
}

function leerPrecios(datos: Campos) {
  const costo = importeOCero(datos.costoCentavos, 'lo que pagaste');
  const precio = importeOCero(datos.precioCentavos, 'el precio de venta');
  const minimo = estaVacio(datos.precioMinimoCentavos)
    ? null
    : importe(datos.precioMinimoCentavos, 'el precio mínimo');
  // A sale price of 0 means not set yet, so any minimum passes with it. With a price of 1000 a
  // minimum of 1200 is refused and 1000 is allowed.
  if (minimo !== null && precio > 0 && minimo > precio) {
    throw new ErrorUsuario('El precio mínimo no puede ser mayor que el de venta.');
  }
  return {
    moneda: moneda(datos.moneda),
    costo_centavos: costo,
    precio_centavos: precio,
    precio_minimo_centavos: minimo,
  };
}

function leerOrigen(db: Base, datos: Campos, esNueva: boolean) {
  const habitual = esNueva ? 'fabrica' : 'compra';
  // An unknown or missing origin becomes the factory for a new unit and a purchase for a used one.
  const origen = esClaveDe(NOMBRE_ORIGEN, datos.origen) ? datos.origen : habitual;
  const quien = textoOpcional(datos.origenNombre, 80);
  return {
    origen,
    origen_nombre: quien && origen !== 'fabrica' ? nombrePersona(quien) : quien,
    origen_documento: textoOpcional(datos.origenDocumento, 20),
    origen_cliente_id: referencia(db, 'clientes', datos.origenClienteId),
    origen_proveedor_id: referencia(db, 'proveedores', datos.origenProveedorId),
  } as const;
}

/**
 * Builds the papers from nothing, so keys it doesn't know never reach the stored JSON. A report or
 * a verification without a valid date is left out whole.
 */
function validarPapeles(datos: Campos): Papeles {
  const papeles: Papeles = {};
  const informe = campos(datos.informeDominio);
  if (esFecha(informe.fecha)) {
    papeles.informeDominio = {
      fecha: informe.fecha,
      resultado: esClaveDe(NOMBRE_INFORME, informe.resultado) ? informe.resultado : 'limpio',
      detalle: textoOpcional(informe.detalle, 200),
    };
  }
  const { fecha, vence } = campos(datos.verificacion);
  // Without a valid expiry, one is counted in business days from the verification's date.
  if (esFecha(fecha)) {
    papeles.verificacion = {
      fecha,
      vence: fechaONada(vence) ?? sumarDiasHabiles(fecha, DIAS_DE_VERIFICACION),
    };
  }
  // Only papers that are present get a key; absence stands for no.
  for (const { id } of PAPELES_SUELTOS) if (datos[id]) papeles[id] = true;
  const llaves = enteroDe(datos.llaves);
  // A count outside 1 to 9, such as 0 or 12, is dropped without an error.
  if (llaves >= 1 && llaves <= 9) papeles.llaves = llaves;
  return papeles;
}
