/*
 * Saves prospects, lists them and pairs them with units in stock, starting from either side.
 * Prospects handed to callers are read through leerInteresados, which leaves out switched-off
 * rows. For matching, aBusqueda and aOferta turn a prospect and a unit into comparable forms, and
 * coincide decides. A save runs in one transaction that merges the changes over the stored data,
 * cleans them, writes the row and logs the earlier one, which deshacerInteresado can later put
 * back.
 */
import {
  ESTADOS_INTERESADO_ABIERTOS,
  type EstadoInteresado,
  NOMBRE_ESTADO_INTERESADO,
  ORIGENES,
  type OrigenInteresado,
  TIPOS_BUSCADOS,
  type TipoBuscado,
  textoBusca,
} from '#shared/agencia.ts';
import { dentroDe, nombrePersona, normalizarBusqueda } from '#shared/formato.ts';
import { IMPORTE_MAXIMO_RODADOS } from '#shared/limites.ts';
import { convertirSiSePuede, LIMITE, type Moneda, nombreUnidad } from '#shared/rodados.ts';
import { esClaveDe } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { actualizar, fila, filas, insertar, lista, type Sql, sql, transaccion } from '../../db/sql.ts';
import { registrar } from '../nucleo/auditoria.ts';
import {
  type Campos,
  enteroDe,
  enteroOpcional,
  idDe,
  mayusculasOpcional,
  textoOpcional,
} from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { referencia } from '../nucleo/referencia.ts';
import { cotizacionDolar } from './config.ts';
import { ahora, conCambios, fechaONada, hoy, moneda } from './entrada.ts';
import { devolverFila } from './instantanea.ts';
import { type FilaUnidad, unidadActiva } from './unidades/fila.ts';

/** Who is looking for what, and when to call them. Matches are worked out on each reading, never stored. */

interface DatosInteresado {
  id: number;
  nombre: string;
  telefono: string | null;
  clienteId: number | null;
  tipo: TipoBuscado | null;
  marca: string | null;
  modelo: string | null;
  anioDesde: number | null;
  /**
   * In the currency of `moneda`. Null or 0 sets no ceiling when matching.
   */
  presupuestoCentavos: number | null;
  moneda: Moneda;
  entregaUsado: boolean;
  usado: string | null;
  origen: OrigenInteresado;
  estado: EstadoInteresado;
  /**
   * Kept as date text that sorts chronologically, since it is compared with today as a string.
   */
  proximoContacto: string | null;
  notas: string | null;
  creado: string;
  actualizado: string;
}

export interface Interesado extends DatosInteresado {
  /** The newest 8 available units that suit an open one. */
  coincidencias: { unidadId: number; nombre: string; precioCentavos: number; moneda: Moneda }[];
}

export interface InteresadoEnUnidad extends Pick<Interesado, 'id' | 'nombre' | 'telefono' | 'estado'> {
  busca: string;
}

/**
 * Goes after the AND in leerInteresados, so it must stay a single condition.
 */
const ABIERTOS = sql`estado IN (${lista(ESTADOS_INTERESADO_ABIERTOS)})`;

/** Whom to call first comes first. */
export function listarInteresados(db: Base, { abiertos = true, q = '' } = {}): Interesado[] {
  // concat_ws skips nulls, so a prospect without a phone or brand can still be found. Both sides
  // are normalised, which lets "ultimo" find "Último".
  const buscado = sql`instr(normalizar(concat_ws(' ', nombre, telefono, marca, modelo)), ${normalizarBusqueda(q)}) > 0`;
  const interesados = leerInteresados(
    db,
    sql`${abiertos ? ABIERTOS : sql`TRUE`} AND ${q ? buscado : sql`TRUE`}
        ORDER BY proximo_contacto NULLS LAST, actualizado DESC, id DESC LIMIT ${LIMITE.interesados}`,
  );
  // Read once for the whole list rather than once per prospect.
  const disponibles = unidadesDisponibles(db);
  return interesados.map((i) => aInteresado(i, disponibles));
}

export function obtenerInteresado(db: Base, id: number): Interesado {
  return aInteresado(interesadoActivo(db, id), unidadesDisponibles(db));
}

/** Notes a new one when `id` is null. What doesn't come stays. */
export function guardarInteresado(db: Base, id: number | null, cambios: Campos, autorId: number): Interesado {
  return transaccion(db, () => {
    // Throws when the prospect doesn't exist or is switched off, before anything is written. Only
    // null creates: an id of 0 is looked up and not found.
    const guardado = id === null ? undefined : interesadoActivo(db, id);
    // Must be read before the update. It keeps the raw column names, because undoing writes them
    // straight back. With a null id no row matches, and that null is what tells devolverFila to
    // switch the new prospect off.
    const antes = fila(db, sql`SELECT * FROM interesados WHERE id = ${id}`) ?? null;
    // A null name becomes undefined so that the stored one stays; an empty string passes through
    // and leerDatos refuses it.
    const datos = conCambios(guardado ?? {}, { ...cambios, nombre: cambios.nombre ?? undefined });
    const columnas = { ...leerDatos(db, datos), actualizado: ahora() };
    if (id !== null) actualizar(db, 'interesados', id, columnas);
    const suId =
      id ?? insertar(db, 'interesados', { ...columnas, usuario_id: autorId, creado: columnas.actualizado });
    registrar(db, {
      usuarioId: autorId,
      accion: guardado ? 'modificar' : 'crear',
      entidad: 'interesado',
      entidadId: suId,
      descripcion: describir(columnas, guardado?.estado),
      antes: { id: suId, fila: antes },
    });
    return obtenerInteresado(db, suId);
  });
}

/** The 20 open ones changed last that the unit suits, whatever its state. */
export function interesadosParaUnidad(db: Base, unidadId: number): InteresadoEnUnidad[] {
  const unidad = aOferta(unidadActiva(db, unidadId), cotizacionDolar(db)?.valor);
  // The cut to 20 comes after matching. A LIMIT in the query would drop prospects before knowing
  // whether the unit suits them.
  return leerInteresados(db, sql`${ABIERTOS} ORDER BY actualizado DESC, id DESC`)
    .filter((i) => coincide(aBusqueda(i), unidad))
    .slice(0, 20)
    .map((i) => ({
      id: i.id,
      nombre: i.nombre,
      telefono: i.telefono,
      busca: textoBusca(i),
      estado: i.estado,
    }));
}

/**
 * The open prospects are read once and serve both counts. Those to call today include the overdue
 * ones, as any date up to today counts.
 */
export function resumenInteresados(db: Base) {
  const dia = hoy();
  const abiertos = leerInteresados(db, ABIERTOS);
  return {
    interesadosHoy: abiertos.filter((i) => i.proximoContacto !== null && i.proximoContacto <= dia).length,
    coincidenciasNuevas: unidadesBuscadas(db, abiertos).length,
  };
}

/** Those that came in this week, and that some open prospect is looking for. */
export function unidadesBuscadas(db: Base, abiertos = leerInteresados(db, ABIERTOS)): number[] {
  // The limit day itself is included: on 2026-03-02, units that came in from 2026-02-23 on are
  // new.
  const haceUnaSemana = dentroDe(-7);
  const nuevas = unidadesDisponibles(db).filter((u) => u.ingreso >= haceUnaSemana);
  const busquedas = nuevas.length > 0 ? abiertos.map(aBusqueda) : [];
  return nuevas.filter((u) => busquedas.some((b) => coincide(b, u))).map((u) => u.resumen.unidadId);
}

// --- Matching ------------------------------------------------------------------------------------

// Every prospect meets every unit, so each side is put into its search form once.

type Busqueda = ReturnType<typeof aBusqueda>;
type Oferta = ReturnType<typeof aOferta>;

/** People stretch their budget a little for the right one. */
const MARGEN = 1.1;

/**
 * A criterion left out turns into one that units pass: year 0, an infinite ceiling, no list of
 * types. A budget of 500 gives a ceiling of 550.
 */
function aBusqueda(i: DatosInteresado) {
  return {
    tipos: i.tipo && TIPOS_BUSCADOS[i.tipo],
    marca: normalizarBusqueda(i.marca),
    modelo: normalizarBusqueda(i.modelo),
    anioDesde: i.anioDesde ?? 0,
    moneda: i.moneda,
    tope: i.presupuestoCentavos ? i.presupuestoCentavos * MARGEN : Number.POSITIVE_INFINITY,
  };
}

/**
 * The columns that matching needs. The query in unidadesDisponibles must select each of them, as
 * the compiler doesn't check the SQL text.
 */
type FilaOferta = Pick<
  FilaUnidad,
  'id' | 'tipo' | 'marca' | 'modelo' | 'version' | 'anio' | 'precio_centavos' | 'moneda' | 'ingreso'
>;

function aOferta(u: FilaOferta, cotizacion: number | undefined) {
  // A price that can't be converted fits any budget.
  const precioEn = (a: Moneda) => convertirSiSePuede(u.precio_centavos, u.moneda, a, cotizacion) ?? 0;
  // Model and version are joined so that "c3 live" finds a C3 whose version is "Live 1.2". A unit
  // with no year counts as 0: it fails any search with a starting year and passes the rest. The
  // price is worked out in both currencies up front, so coincide only picks one.
  return {
    tipo: u.tipo,
    marca: normalizarBusqueda(u.marca),
    modelo: normalizarBusqueda(`${u.modelo} ${u.version ?? ''}`),
    anio: u.anio ?? 0,
    precio: { ARS: precioEn('ARS'), USD: precioEn('USD') },
    ingreso: u.ingreso,
    resumen: { unidadId: u.id, nombre: nombreUnidad(u), precioCentavos: u.precio_centavos, moneda: u.moneda },
  };
}

/**
 * Brand and model match on any part of the text. The price is compared in the prospect's currency,
 * not the unit's.
 */
function coincide(busca: Busqueda, unidad: Oferta): boolean {
  return (
    (!busca.tipos || busca.tipos.includes(unidad.tipo)) &&
    unidad.marca.includes(busca.marca) &&
    unidad.modelo.includes(busca.modelo) &&
    unidad.anio >= busca.anioDesde &&
    unidad.precio[busca.moneda] <= busca.tope
  );
}

/**
 * Newest arrivals come first, and filtering keeps that order, so it decides which 8 matches a
 * prospect shows.
 */
function unidadesDisponibles(db: Base): Oferta[] {
  const cotizacion = cotizacionDolar(db)?.valor;
  return filas<FilaOferta>(
    db,
    sql`SELECT id, tipo, marca, modelo, version, anio, precio_centavos, moneda, ingreso FROM unidades
        WHERE activo = 1 AND estado = 'disponible' ORDER BY ingreso DESC, id DESC`,
  ).map((u) => aOferta(u, cotizacion));
}

/**
 * A closed prospect gets an empty list without any comparison. The matches carry the unit's own
 * price and currency, not the converted ones.
 */
function aInteresado(datos: DatosInteresado, disponibles: readonly Oferta[]): Interesado {
  const busca = aBusqueda(datos);
  const sirven = ESTADOS_INTERESADO_ABIERTOS.includes(datos.estado)
    ? disponibles.filter((u) => coincide(busca, u))
    : [];
  return { ...datos, coincidencias: sirven.slice(0, 8).map((u) => u.resumen) };
}

// --- Rows ----------------------------------------------------------------------------------------

/** `cuales` is the query's end, from one more condition on. */
function leerInteresados(db: Base, cuales: Sql): DatosInteresado[] {
  // The type only describes the stored 0 or 1; the map below makes it a real boolean. An OR in
  // `cuales` would need its own parentheses, or it would let switched-off rows in.
  return filas<Omit<DatosInteresado, 'entregaUsado'> & { entregaUsado: 0 | 1 }>(
    db,
    sql`SELECT id, nombre, telefono, cliente_id AS clienteId, tipo, marca, modelo, anio_desde AS anioDesde,
               presupuesto_centavos AS presupuestoCentavos, moneda, entrega_usado AS entregaUsado, usado, origen,
               estado, proximo_contacto AS proximoContacto, notas, creado, actualizado
        FROM interesados WHERE activo = 1 AND ${cuales}`,
  ).map((i) => ({ ...i, entregaUsado: i.entregaUsado === 1 }));
}

function interesadoActivo(db: Base, id: number): DatosInteresado {
  const [interesado] = leerInteresados(db, sql`id = ${id}`);
  if (!interesado) throw noEncontrado('ese interesado');
  return interesado;
}

/** Only the name, the customer and the budget are ever refused: a note taken on the phone is worth having half right. */
function leerDatos(db: Base, datos: Campos) {
  const nombre = nombrePersona(textoOpcional(datos.nombre, 80));
  if (!nombre) throw new ErrorUsuario('Escribí el nombre.');
  // Years before 1930 are saved as null, which means any year.
  const anio = enteroDe(datos.anioDesde);
  // Works on the merged data, so every column is written on each save. An unknown type becomes
  // null, an unknown origin "otro" and an unknown state "nuevo". A customer id that idDe turns
  // into 0 is dropped, but a usable one goes through referencia, which refuses a customer that
  // isn't there.
  return {
    nombre,
    telefono: textoOpcional(datos.telefono, 30),
    cliente_id: idDe(datos.clienteId) ? referencia(db, 'clientes', datos.clienteId) : null,
    tipo: esClaveDe(TIPOS_BUSCADOS, datos.tipo) ? datos.tipo : null,
    marca: mayusculasOpcional(datos.marca, 40),
    modelo: mayusculasOpcional(datos.modelo, 60),
    anio_desde: anio >= 1930 ? anio : null,
    presupuesto_centavos: enteroOpcional(datos.presupuestoCentavos, 'el presupuesto', IMPORTE_MAXIMO_RODADOS),
    moneda: moneda(datos.moneda),
    entrega_usado: datos.entregaUsado ? 1 : 0,
    usado: textoOpcional(datos.usado, 120),
    origen: ORIGENES.find((o) => o === datos.origen) ?? 'otro',
    estado: esClaveDe(NOMBRE_ESTADO_INTERESADO, datos.estado) ? datos.estado : 'nuevo',
    proximo_contacto: fechaONada(datos.proximoContacto),
    notas: textoOpcional(datos.notas, 400),
  } as const;
}

/**
 * A change of state takes over the whole text, even if other data changed in the same save: "LÍA
 * PAZ: vino a ver".
 */
function describir(
  { nombre, estado }: ReturnType<typeof leerDatos>,
  estadoAntes: EstadoInteresado | undefined,
) {
  if (!estadoAntes) return `Anotó al interesado ${nombre}`;
  return estado === estadoAntes
    ? `Cambió los datos del interesado ${nombre}`
    : `${nombre}: ${NOMBRE_ESTADO_INTERESADO[estado].toLowerCase()}`;
}

/**
 * The columns that undoing an edit writes back; `actualizado` isn't among them. The satisfies
 * check catches a misspelt column but not a forgotten one, so a column added to leerDatos must be
 * added here too, or undoing would leave its new value in place.
 */
export const deshacerInteresado = devolverFila('interesados', [
  'nombre',
  'telefono',
  'cliente_id',
  'tipo',
  'marca',
  'modelo',
  'anio_desde',
  'presupuesto_centavos',
  'moneda',
  'entrega_usado',
  'usado',
  'origen',
  'estado',
  'proximo_contacto',
  'notas',
] satisfies (keyof ReturnType<typeof leerDatos>)[]);
