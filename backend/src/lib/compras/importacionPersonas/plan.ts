import { formatearDinero, formatearImporte, normalizarBusqueda, soloDigitos } from '#shared/formato.ts';
import type { Base } from '../../../db/conexion.ts';
import { filas, sql } from '../../../db/sql.ts';
import type { Celda } from '../../archivos/planilla/index.ts';
import { SALDO } from '../../clientes/ficha.ts';
import type { Campos } from '../../nucleo/entrada.ts';
import { recorrer, type Trabajo } from '../../nucleo/trabajo.ts';
import { ES_TOTAL, esSubtotal, quizasTotal } from '../planillas/celdas.ts';
import { type Cifras, leerCifras } from '../planillas/cifras.ts';
import { columnasDe, filasConDatos, type Mapeo } from '../planillas/columnas.ts';
import { type Analisis, estadoSegun, type FilaPlaneada, type Plan } from '../planillas/revision.ts';
import { type CampoPersona, type DatosPersona, leerDatos, type TipoPersonas } from './campos.ts';

/** Who each row of a sheet is among those that the shop has, and what it would change of them. */

export interface AnalisisPersonas extends Analisis<CampoPersona> {
  tipo: TipoPersonas;
  /** Of a reading: the rows written under a nickname, and the person's corrections, laid over the rows at each plan. */
  apodos: ReadonlySet<number>;
  correcciones: Map<number, { [Campo in CampoPersona]?: Celda }>;
  /** The one that took its place when a page was added. */
  sucesor?: AnalisisPersonas & { id: string };
}

export interface FilaDelPlan extends FilaPlaneada {
  d: DatosPersona;
  /** The record that it is. */
  id?: number;
  saldoActual?: number;
}

/** `opciones` is {decimales, conTotales, actualizarSaldo}: false leaves the debts of those that the shop has alone. */
export function* planificar(
  db: Base,
  analisis: AnalisisPersonas,
  mapeo: Mapeo<CampoPersona>,
  { decimales, conTotales, actualizarSaldo }: Campos,
): Trabajo<Plan<FilaDelPlan>> {
  const columnas = columnasDe(mapeo);
  const deDinero = columnas.flatMap(([campo, indice]) =>
    campo === 'saldo' ? [{ indice, deDinero: true }] : [],
  );
  const cifras = yield* leerCifras(analisis, deDinero, decimales);
  const filas = yield* leerFilas(analisis, columnas, cifras);
  yield* marcarRepetidas(filas, analisis.lectura !== undefined);
  const { buscar, numeros, nombres } = yield* actuales(db, analisis.tipo);
  const tomados = new Set<number>();
  const quizasTotales: string[] = [];
  for (const fila of filas) {
    yield;
    if (fila.estado === 'error') continue;
    const { d } = fila;
    const actual = buscar(d);
    // Two people never share a record, nor its debt.
    if (actual && !tomados.has(actual.id)) {
      tomados.add(actual.id);
      Object.assign(fila, cambiosDe(actual, actualizarSaldo === false ? { ...d, saldo: undefined } : d));
      continue;
    }
    if (d.nombre && [d.nombre, d.codigo].some(quizasTotal)) {
      quizasTotales.push(d.nombre);
      if (conTotales !== true) {
        Object.assign(fila, { estado: 'error', mensaje: ES_TOTAL });
        continue;
      }
    }
    const nombre = normalizarBusqueda(d.nombre);
    // Customers may share a name, suppliers may not.
    if (analisis.tipo === 'proveedores' && nombres.has(nombre)) {
      Object.assign(fila, {
        estado: 'error',
        mensaje: `Ya hay un proveedor llamado ${nombres.get(nombre)}.`,
      });
      continue;
    }
    nombres.set(nombre, d.nombre ?? '');
    const otro = numeros.get(d.codigo);
    if (otro)
      fila.aviso = `${fila.aviso ?? ''} El número ${d.codigo} ya es de ${otro}: lleva uno nuevo.`.trim();
    else if (d.codigo) numeros.set(d.codigo, d.nombre ?? '');
    if (d.saldo) fila.cambios.push(`${d.saldo > 0 ? 'debe' : 'a favor'} ${formatearImporte(d.saldo)}`);
  }
  return { filas, dudas: cifras.dudas, quizasTotales };
}

/** Every row that can be read starts as a new person. */
function* leerFilas(
  analisis: AnalisisPersonas,
  columnas: readonly (readonly [CampoPersona, number])[],
  cifras: Cifras,
): Trabajo<FilaDelPlan[]> {
  const plan: FilaDelPlan[] = [];
  for (const [fila, celdas] of filasConDatos(analisis)) {
    const corregido = analisis.correcciones.get(fila) ?? {};
    const celdaDe = (campo: CampoPersona, indice: number) =>
      (campo in corregido ? corregido[campo] : celdas[indice]) ?? null;
    const { d, avisos, ...leida } = leerDatos(analisis.tipo, celdaDe, columnas, cifras);
    const error = esSubtotal(celdas) ? ES_TOTAL : leida.error;
    const aviso = avisos.join(' ') || undefined;
    plan.push({ fila, d, estado: error ? 'error' : 'nuevo', cambios: [], mensaje: error, aviso });
    yield;
  }
  return plan;
}

/** In a sheet the first mention of somebody stands; in a notebook the last, which is the newest. */
function* marcarRepetidas(plan: readonly FilaDelPlan[], esCuaderno: boolean): Trabajo<void> {
  const porDocumento = new Padron<number>();
  const porNombre = new Map<string, number>();
  for (const planeada of esCuaderno ? plan.toReversed() : plan) {
    yield;
    if (planeada.estado === 'error') continue;
    const documento = claveDe(planeada.d);
    const [vistos, clave] = documento
      ? [porDocumento, documento]
      : [porNombre, normalizarBusqueda(planeada.d.nombre)];
    const otra = vistos.get(clave);
    if (otra === undefined) {
      vistos.set(clave, planeada.fila);
      continue;
    }
    planeada.estado = 'error';
    planeada.mensaje = esCuaderno
      ? `Aparece de nuevo más abajo (N° ${otra - 1}): queda esa, que es la más nueva.`
      : `Ya aparece en la fila ${otra}.`;
  }
}

const ETIQUETAS = [
  ['telefono', 'teléfono'],
  ['documento', 'documento'],
  ['direccion', 'dirección'],
  ['cuit', 'CUIT'],
  ['contacto', 'contacto'],
] as const;

function cambiosDe(actual: Actual, leido: DatosPersona): Omit<FilaDelPlan, 'fila'> {
  // A CUIT says more than the DNI inside it.
  const suDni = dniDe(claveDe(actual));
  const d = suDni && suDni === claveDe(leido) ? { ...leido, documento: undefined } : leido;
  const cambia = (campo: Exclude<keyof DatosPersona, 'codigo'>) =>
    d[campo] !== undefined && d[campo] !== actual[campo];
  const cambios = ETIQUETAS.filter(([campo]) => cambia(campo)).map(
    ([campo, etiqueta]) => `${etiqueta} ${d[campo]}`,
  );
  if (cambia('notas')) cambios.push('notas');
  if (cambia('saldo'))
    cambios.push(`debe ${formatearDinero(actual.saldo)} → ${formatearDinero(d.saldo ?? 0)}`);
  return { d, id: actual.id, saldoActual: actual.saldo, estado: estadoSegun(cambios), cambios };
}

// --- Those that the shop has ---------------------------------------------------------------------

type Actual = { id: number; saldo: number } & {
  [Campo in Exclude<keyof DatosPersona, 'saldo'>]?: string | null;
};

const COLUMNAS = {
  clientes: sql`documento, direccion, ${SALDO} AS saldo FROM clientes c`,
  proveedores: sql`cuit, contacto, 0 AS saldo FROM proveedores`,
};

interface Actuales {
  /** Finds a row's record: by its document, or else by its name. */
  buscar(d: DatosPersona): Actual | undefined;
  /** Whose each number and each name is. */
  numeros: Map<string | null | undefined, string>;
  nombres: Map<string, string>;
}

function* actuales(db: Base, tipo: TipoPersonas): Trabajo<Actuales> {
  const numeros = new Map<string | null | undefined, string>();
  const nombres = new Map<string, string>();
  const porDocumento = new Padron<Actual>();
  const porNombre = new Map<string, Actual>();
  yield* recorrer(
    (ultimo, cuantas) =>
      filas<Actual>(
        db,
        sql`SELECT id, codigo, nombre, telefono, notas, ${COLUMNAS[tipo]}
            WHERE id > ${ultimo} AND +activo = 1 ORDER BY id LIMIT ${cuantas}`,
      ),
    (actual) => {
      const clave = claveDe(actual);
      if (clave) porDocumento.set(clave, actual);
      const nombre = normalizarBusqueda(actual.nombre);
      porNombre.set(nombre, actual);
      nombres.set(nombre, actual.nombre ?? '');
      if (actual.codigo) numeros.set(actual.codigo, actual.nombre ?? '');
    },
  );
  const buscar = (d: DatosPersona) => {
    const clave = claveDe(d);
    const homonimo = porNombre.get(normalizarBusqueda(d.nombre));
    if (!clave) return homonimo;
    // A namesake with another document is somebody else.
    return porDocumento.get(clave) ?? (homonimo && !claveDe(homonimo) ? homonimo : undefined);
  };
  return { buscar, numeros, nombres };
}

/** The digits of a document, when they are enough to tell people apart; otherwise nothing. */
function claveDe({ documento, cuit }: Pick<Actual, 'documento' | 'cuit'>): string {
  const digitos = soloDigitos(documento ?? cuit ?? '');
  return digitos.length >= 7 ? digitos.replace(/^0+/, '') : '';
}

/** The DNI inside a person's CUIT. */
const dniDe = (clave: string) => /^2\d(\d{8})\d$/.exec(clave)?.[1]?.replace(/^0+/, '');

/** A table by document, in which a DNI and the CUIT that holds it find each other. Two CUITs never do. */
class Padron<Valor> {
  private readonly porClave = new Map<string | undefined, Valor>();
  private readonly porDniDeSuCuit = new Map<string, Valor>();

  set(clave: string, valor: Valor): void {
    this.porClave.set(clave, valor);
    const dni = dniDe(clave);
    if (dni) this.porDniDeSuCuit.set(dni, valor);
  }

  get(clave: string): Valor | undefined {
    return this.porClave.get(clave) ?? this.porClave.get(dniDe(clave)) ?? this.porDniDeSuCuit.get(clave);
  }
}
