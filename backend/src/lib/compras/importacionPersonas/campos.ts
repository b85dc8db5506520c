/*
 * Knows the columns that a sheet of people can have, and turns one row of cells into a
 * DatosPersona. CAMPOS lists the headings recognised for each field, camposDe decides which fields
 * a user is offered, and planillaPersonas builds a model sheet under the TITULOS that readings
 * also use. leerDatos goes through the mapped columns, sending the debt to leerSaldo and other
 * words to leerCelda, which cleans them with LIMPIAR. Bad cells become notices; only a missing
 * name or a total row becomes an error.
 */
import { aCentavos, cuitValido, formatearCuit, nombrePersona, texto } from '#shared/formato.ts';
import { CON_CUENTA } from '#shared/funciones/grupos.ts';
import { alcanza, moduloDeCuenta } from '#shared/permisos.ts';
import type { Base } from '../../../db/conexion.ts';
import { type Celda, crearXlsx, type Fila } from '../../archivos/planilla/index.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';
import type { Usuario } from '../../nucleo/usuarios.ts';
import {
  celdaVacia,
  citar,
  diceNada,
  ES_TOTAL,
  enDolares,
  esTotal,
  textoDeCelda,
} from '../planillas/celdas.ts';
import type { Cifras } from '../planillas/cifras.ts';
import { MONEDA } from '../planillas/columnas.ts';
import { type Columnas, columnasOfrecidas, type Ofrecidos } from '../planillas/revision.ts';

/** The columns of a sheet of customers or of suppliers. */

export type TipoPersonas = 'clientes' | 'proveedores';

/**
 * An absent field means that nothing usable was read. The plan and the import both take it as
 * "leave the record as it is", which is different from a debt of 0.
 */
export interface DatosPersona {
  nombre?: string;
  /** Its number in the shop. */
  codigo?: string;
  telefono?: string;
  documento?: string;
  direccion?: string;
  /** In centavos; positive is owed. */
  saldo?: number;
  notas?: string;
  /**
   * For suppliers, like `contacto`. A customer's CUIT goes in `documento` instead.
   */
  cuit?: string;
  contacto?: string;
}

/** A surname in a column of its own is part of the name. */
export type CampoPersona = keyof DatosPersona | 'apellido' | 'moneda';

// biome-ignore format: the words read better as paragraphs than one to a line
const SINONIMOS_CODIGO = ['codigo', 'cod', 'id', 'legajo', 'cod cliente', 'nro cliente', 'numero cliente', 'n cliente',
  'id cliente', 'cod proveedor', 'nro proveedor', 'numero proveedor', 'nro cuenta', 'numero cuenta'];
const SINONIMOS_TELEFONO = ['telefono', 'tel', 'celular', 'cel', 'whatsapp', 'movil'];
const SINONIMOS_NOTAS = ['nota', 'observaciones', 'obs', 'comentario'];

// biome-ignore format: one field to a line
export const CAMPOS: Readonly<Record<TipoPersonas, Ofrecidos<CampoPersona>>> = {
  clientes: [
    ['nombre', ['nombre', 'cliente', 'apellido y nombre', 'razon social', 'denominacion'], 'Nombre y apellido'],
    ['apellido', ['apellido'], 'Apellido'],
    ['codigo', SINONIMOS_CODIGO, 'Número de cliente'],
    ['telefono', SINONIMOS_TELEFONO, 'Teléfono'],
    ['documento', ['documento', 'dni', 'cuit', 'cuil', 'doc', 'nro doc', 'numero documento'], 'Documento o CUIT'],
    ['direccion', ['direccion', 'domicilio', 'calle', 'dir'], 'Dirección'],
    ['saldo', ['saldo', 'debe', '=debe', 'deuda', '=deuda', 'adeuda', '=adeuda', 'importe adeudado', 'lo que debe', 'cuenta', '=cuenta', 'fiado', '=fiado',
      '=haber', '=deudor', '=acreedor'], 'Lo que debe'],
    ['moneda', MONEDA, 'Moneda'],
    ['notas', SINONIMOS_NOTAS, 'Notas'],
  ],
  proveedores: [
    ['nombre', ['nombre', 'proveedor', 'razon social', 'empresa', 'denominacion', 'distribuidor'], 'Nombre'],
    ['codigo', SINONIMOS_CODIGO, 'Número de proveedor'],
    ['cuit', ['cuit', 'cuil'], 'CUIT'],
    ['telefono', SINONIMOS_TELEFONO, 'Teléfono'],
    ['contacto', ['contacto', 'vendedor', 'responsable', 'persona contacto', 'preventista', 'atiende'], 'Contacto'],
    ['saldo', ['saldo', 'deuda'], 'Lo que le debés'],
    ['notas', SINONIMOS_NOTAS, 'Notas'],
  ],
};

/** Of the model sheets, and of the rows that a reading makes. */
export const TITULOS = {
  clientes: ['Nombre y apellido', 'Teléfono', 'Documento', 'Dirección', 'Debe', 'Notas'],
  proveedores: ['Nombre', 'CUIT', 'Teléfono', 'Contacto', 'Notas'],
} as const;

/**
 * The callback answers false to offer a field, or the text that explains why it is withheld. Only
 * the debt is ever withheld, and for suppliers it always is.
 */
export function camposDe(db: Base, tipo: TipoPersonas, quien: Usuario): Columnas<CampoPersona> {
  return columnasOfrecidas(CAMPOS[tipo], (campo) => {
    if (campo !== 'saldo') return false;
    if (tipo === 'proveedores') return 'lo que ya le debías a cada uno se anota en su cuenta, con «Ajustar»';
    return porQueSinCuentas(db, quien);
  });
}

/** An imported debt is an adjustment of an account. */
function porQueSinCuentas(db: Base, { permisos }: Usuario): string | false {
  const funciones = funcionesActivas(db);
  // `has` is passed around as a bare function, so it must stay bound to its set or it would fail
  // when called.
  const activa = funciones.has.bind(funciones);
  if (!CON_CUENTA.some(activa)) return 'tu comercio no lleva la cuenta de lo que debe cada cliente';
  // Gives false, meaning no objection, when the permission reaches editing; otherwise the reason.
  return !alcanza(permisos[moduloDeCuenta(activa)], 'editar') && 'no tenés permiso para cambiar lo que deben';
}

export function planillaPersonas(db: Base, tipo: TipoPersonas, quien: Usuario): Promise<Buffer> {
  if (tipo === 'proveedores') {
    const filas: Fila[] = [
      TITULOS.proveedores,
      ['Distribuidora Ejemplo', '30-71234567-1', '11 5555 1234', 'Carlos Pereyra', 'Pasa los martes'],
      ['Mayorista Ejemplo', null, '11 5555 5678'],
    ];
    return crearXlsx(filas, 'Proveedores', [30, 18, 18, 24, 30]);
  }
  // Without debts the "Debe" column, index 4, is left out. The -1 matches no index, so nothing is
  // removed.
  const sobra = porQueSinCuentas(db, quien) === false ? -1 : TITULOS.clientes.indexOf('Debe');
  // Applied to headings, rows and widths alike, so that the widths still line up once a column is
  // gone.
  const ofrecidas = <T>(columnas: readonly T[]) => columnas.filter((_, i) => i !== sobra);
  const filas: Fila[] = [
    TITULOS.clientes,
    ['María Gómez', '11 5555 1234', '28456789', 'San Martín 1250', 8500, null],
    ['Jorge Benítez', '11 5555 5678', null, null, 0, 'Viene los sábados'],
  ];
  return crearXlsx(filas.map(ofrecidas), 'Clientes', ofrecidas([30, 18, 14, 26, 12, 30]));
}

export interface PersonaLeida {
  d: DatosPersona;
  /** Why the row stays out. */
  error?: string;
  /** What of it can't be read, and so doesn't come in. */
  avisos: string[];
}

/** One bad cell keeps only itself out. */
export function leerDatos(
  tipo: TipoPersonas,
  celdaDe: (campo: CampoPersona, indice: number) => Celda,
  columnas: readonly (readonly [CampoPersona, number])[],
  cifras: Cifras,
): PersonaLeida {
  const d: DatosPersona = {};
  const avisos: string[] = [];
  // The surname and the currency wait until the loop ends, because their columns may come before
  // or after those they affect.
  let apellido = '';
  let moneda: Celda = null;
  for (const [campo, indice] of columnas) {
    const celda = celdaDe(campo, indice);
    // An empty cell leaves its field undefined and raises no notice.
    if (celdaVacia(celda)) continue;
    let aviso: string | undefined;
    if (campo === 'apellido') apellido = textoDeCelda(celda, 80);
    else if (campo === 'moneda') moneda = celda;
    else if (campo === 'saldo') aviso = leerSaldo(d, celda, cifras.leer(indice, celda));
    else aviso = leerCelda(d, tipo, campo, celda);
    if (aviso) avisos.push(aviso);
  }
  // The debt is removed, not set to 0, since 0 would read as "owes nothing" and could cancel an
  // existing balance. A debt of 0 passes, being the same in either currency.
  if (d.saldo && enDolares(moneda)) {
    delete d.saldo;
    avisos.push('Lo que debe está en dólares.');
  }
  if (apellido) {
    // The given name goes first: "María" and "Gómez" make "María Gómez". A part that says nothing
    // is dropped, so a surname can stand alone.
    const partes = [d.nombre ?? '', apellido].filter((parte) => !diceNada(parte));
    d.nombre = LIMPIAR.nombre(partes.join(' '), tipo);
  }
  // Tested after the surname is joined, on the final name. The data is returned even with an
  // error, so the review can still show whose row it is.
  if (esTotal(d.nombre) || esTotal(d.codigo)) return { d, avisos, error: ES_TOTAL };
  return d.nombre ? { d, avisos } : { d, avisos, error: 'Falta el nombre.' };
}

/** Into `d`; gives what is wrong with it, if anything. */
function leerSaldo(d: DatosPersona, celda: Celda, pesos: number): string | undefined {
  // Words that amount to an empty cell pass in silence; other text gets a notice. Either way the
  // debt stays undefined.
  if (Number.isNaN(pesos))
    return diceNada(texto(celda)) ? undefined : `Lo que debe: ${citar(celda)} no es un número.`;
  // The limit holds for balances in favour too, and also stops an infinite value.
  if (Math.abs(pesos) > 1e9) return 'Lo que debe es demasiado grande. Revisá que no esté en centavos.';
  // The 8500 of the model sheet is kept as 850000.
  d.saldo = aCentavos(pesos);
  return undefined;
}

/** The same for the words. */
function leerCelda(
  d: DatosPersona,
  tipo: TipoPersonas,
  campo: CampoEscrito,
  celda: Celda,
): string | undefined {
  // Notes skip the rounding and the empty-word test below, so a note is kept even if it is just a
  // number. The first cut bounds the text to be cleaned; LIMPIAR then leaves 500 characters.
  if (campo === 'notas') {
    d.notas = LIMPIAR.notas(texto(celda).slice(0, 1000).trim(), tipo) || undefined;
    return undefined;
  }
  // A spreadsheet turns phones and documents into numbers.
  const escrito = textoDeCelda(typeof celda === 'number' ? Math.round(celda) : celda, 200);
  // The name is exempt here; leerDatos applies this test to it only when joining a surname.
  if (campo !== 'nombre' && diceNada(escrito)) return undefined;
  // The supplier still comes in, without the CUIT. A customer's `documento` gets no such check.
  if (campo === 'cuit' && !cuitValido(escrito)) {
    return `El CUIT ${citar(celda)} no es válido. Son 11 números, por ejemplo 30-71234567-1.`;
  }
  // Text that cleaning reduces to nothing becomes undefined, so it can't overwrite a stored value
  // with an empty one.
  d[campo] = LIMPIAR[campo](escrito, tipo) || undefined;
  return undefined;
}

type CampoEscrito = Exclude<keyof DatosPersona, 'saldo'>;

type Limpiar = (escrito: string, tipo: TipoPersonas) => string;

/**
 * Typed over every written field, so adding one to DatosPersona won't compile until it has a
 * cleaner here.
 */
const LIMPIAR: Readonly<Record<CampoEscrito, Limpiar>> = {
  // Only customers go through nombrePersona; a supplier's name is kept as written, up to 80
  // characters.
  nombre: (escrito, tipo) => (tipo === 'clientes' ? nombrePersona(escrito) : escrito).slice(0, 80),
  // Upper case comes first because the filter keeps only capitals: "ab-12#" ends as "AB-12",
  // whereas filtering first would lose the letters.
  codigo: (escrito) =>
    escrito
      .toUpperCase()
      .replace(/[^A-ZÑ0-9 ._/-]/g, '')
      .trim()
      .slice(0, 20),
  telefono: (escrito) => escrito.slice(0, 40),
  // Drops separators, so "28.456.789" and "28456789" are stored alike and don't show up as a
  // change.
  documento: (escrito) => escrito.replace(/[^0-9A-Za-z]/g, '').slice(0, 20),
  direccion: (escrito) => escrito.slice(0, 120),
  notas: (escrito) => escrito.slice(0, 500),
  cuit: formatearCuit,
  // A contact goes through nombrePersona even though the supplier's own name doesn't.
  contacto: (escrito) => nombrePersona(escrito).slice(0, 80),
};
