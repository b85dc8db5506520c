import {
  aCentavos,
  cuitValido,
  formatearCuit,
  leerNumero,
  nombrePersona,
  normalizarEspacios,
  texto,
} from '#shared/formato.ts';
import { CON_CUENTA } from '#shared/funciones.ts';
import { alcanza, moduloDeCuenta } from '#shared/permisos.ts';
import type { Base } from '../../../db/conexion.ts';
import { type Celda, crearXlsx, type Fila } from '../../archivos/planilla/index.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';
import type { Usuario } from '../../nucleo/usuarios.ts';
import { celdaVacia, type Ofrecidos } from '../planillas/revision.ts';

/** The columns of a sheet of customers or of suppliers. */

export type TipoPersonas = 'clientes' | 'proveedores';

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
  cuit?: string;
  contacto?: string;
}

export type CampoPersona = keyof DatosPersona;

// biome-ignore format: the words read better as paragraphs than one to a line
const SINONIMOS_CODIGO = ['codigo', 'cod', 'id', 'legajo', 'codigo cliente', 'codigo de cliente', 'cod cliente',
  'nro cliente', 'nro de cliente', 'numero de cliente', 'n cliente', 'id cliente', 'codigo proveedor',
  'codigo de proveedor', 'cod proveedor', 'nro proveedor', 'nro de proveedor', 'numero de proveedor', 'nro cuenta',
  'numero de cuenta'];
const SINONIMOS_TELEFONO = [
  'telefono',
  'tel',
  'telefonos',
  'celular',
  'cel',
  'whatsapp',
  'movil',
  'telefono celular',
];
const SINONIMOS_NOTAS = ['notas', 'observaciones', 'obs', 'comentario', 'comentarios', 'nota'];

// biome-ignore format: one field to a line
const CAMPOS: Readonly<Record<TipoPersonas, Ofrecidos<CampoPersona>>> = {
  clientes: [
    ['nombre', ['nombre', 'cliente', 'nombre y apellido', 'apellido y nombre', 'razon social', 'denominacion', 'nombre completo'], 'Nombre y apellido'],
    ['codigo', SINONIMOS_CODIGO, 'Número de cliente'],
    ['telefono', SINONIMOS_TELEFONO, 'Teléfono'],
    ['documento', ['documento', 'dni', 'cuit', 'cuil', 'doc', 'nro documento', 'numero de documento', 'nro doc'], 'Documento o CUIT'],
    ['direccion', ['direccion', 'domicilio', 'calle', 'dir', 'direccion completa'], 'Dirección'],
    ['saldo', ['saldo', 'debe', 'deuda', 'saldo deudor', 'adeuda', 'importe adeudado', 'lo que debe', 'cuenta', 'fiado'], 'Lo que debe'],
    ['notas', SINONIMOS_NOTAS, 'Notas'],
  ],
  proveedores: [
    ['nombre', ['nombre', 'proveedor', 'razon social', 'empresa', 'denominacion', 'distribuidor'], 'Nombre'],
    ['codigo', SINONIMOS_CODIGO, 'Número de proveedor'],
    ['cuit', ['cuit', 'cuil', 'nro cuit', 'numero de cuit'], 'CUIT'],
    ['telefono', SINONIMOS_TELEFONO, 'Teléfono'],
    ['contacto', ['contacto', 'vendedor', 'responsable', 'persona de contacto', 'preventista', 'atiende'], 'Contacto'],
    ['notas', SINONIMOS_NOTAS, 'Notas'],
  ],
};

/** Of the model sheets, and of the rows that a reading makes. */
export const TITULOS = {
  clientes: ['Nombre y apellido', 'Teléfono', 'Documento', 'Dirección', 'Debe', 'Notas'],
  proveedores: ['Nombre', 'CUIT', 'Teléfono', 'Contacto', 'Notas'],
} as const;

export function camposDe(db: Base, tipo: TipoPersonas, quien: Usuario): Ofrecidos<CampoPersona> {
  return CAMPOS[tipo].filter(([campo]) => campo !== 'saldo' || ajustaCuentas(db, quien));
}

/** An imported debt is an adjustment of an account. */
function ajustaCuentas(db: Base, { permisos }: Usuario): boolean {
  const funciones = funcionesActivas(db);
  const activa = funciones.has.bind(funciones);
  return CON_CUENTA.some(activa) && alcanza(permisos[moduloDeCuenta(activa)], 'editar');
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
  const sobra = ajustaCuentas(db, quien) ? -1 : TITULOS.clientes.indexOf('Debe');
  const ofrecidas = <T>(columnas: readonly T[]) => columnas.filter((_, i) => i !== sobra);
  const filas: Fila[] = [
    TITULOS.clientes,
    ['María Gómez', '11 5555 1234', '28456789', 'San Martín 1250', 8500, null],
    ['Jorge Benítez', '11 5555 5678', null, null, 0, 'Viene los sábados'],
  ];
  return crearXlsx(filas.map(ofrecidas), 'Clientes', ofrecidas([30, 18, 14, 26, 12, 30]));
}

/** A row with an error keeps what was read before it. */
export function leerDatos(
  tipo: TipoPersonas,
  celdaDe: (campo: CampoPersona, indice: number) => Celda,
  columnas: readonly (readonly [CampoPersona, number])[],
): { d: DatosPersona; error?: string } {
  const d: DatosPersona = {};
  for (const [campo, indice] of columnas) {
    const celda = celdaDe(campo, indice);
    const error = celdaVacia(celda) ? undefined : leerCelda(d, tipo, campo, celda);
    if (error) return { d, error };
  }
  return d.nombre ? { d } : { d, error: 'Falta el nombre.' };
}

/** Into `d`; gives what is wrong with it, if anything. */
function leerCelda(
  d: DatosPersona,
  tipo: TipoPersonas,
  campo: CampoPersona,
  celda: Celda,
): string | undefined {
  if (campo === 'saldo') {
    const pesos = leerNumero(celda);
    if (Number.isNaN(pesos)) return `Lo que debe: "${normalizarEspacios(celda)}" no es un número.`;
    if (Math.abs(pesos) > 1e9) return 'Lo que debe es demasiado grande. Revisá que no esté en centavos.';
    d.saldo = aCentavos(pesos);
    return undefined;
  }
  // A spreadsheet turns phones and documents into numbers.
  const escrito = normalizarEspacios(typeof celda === 'number' ? Math.round(celda) : celda);
  if (campo === 'cuit' && !cuitValido(escrito)) {
    return `El CUIT "${escrito}" no es válido. Son 11 números, por ejemplo 30-71234567-1.`;
  }
  d[campo] = LIMPIAR[campo](campo === 'notas' ? texto(celda).trim() : escrito, tipo) || undefined;
  return undefined;
}

type Limpiar = (escrito: string, tipo: TipoPersonas) => string;

const LIMPIAR: Readonly<Record<Exclude<CampoPersona, 'saldo'>, Limpiar>> = {
  nombre: (escrito, tipo) => (tipo === 'clientes' ? nombrePersona(escrito) : escrito).slice(0, 80),
  codigo: (escrito) =>
    escrito
      .toUpperCase()
      .replace(/[^A-ZÑ0-9 ._/-]/g, '')
      .trim()
      .slice(0, 20),
  telefono: (escrito) => escrito.slice(0, 40),
  documento: (escrito) => escrito.replace(/[^0-9A-Za-z]/g, '').slice(0, 20),
  direccion: (escrito) => escrito.slice(0, 120),
  notas: (escrito) => escrito.slice(0, 500),
  cuit: formatearCuit,
  contacto: (escrito) => nombrePersona(escrito).slice(0, 80),
};
