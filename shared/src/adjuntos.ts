import type { Modulo } from './permisos.ts';

/** What files can be attached to, with the module whose permission they ask for. */
export const ENTIDADES_CON_ADJUNTOS = {
  producto: 'productos',
  proveedor: 'proveedores',
  cliente: 'clientes',
  gasto: 'gastos',
  compra: 'proveedores',
  encargo: 'encargos',
  /** The row of a price increase in the activity log. */
  aumento: 'productos',
  /** Its principal image is the logo. */
  comercio: 'configuracion',
  unidad: 'unidades',
  operacion: 'operaciones',
  orden_antes: 'ordenes',
  orden_despues: 'ordenes',
} as const satisfies Record<string, Modulo>;

export type EntidadConAdjuntos = keyof typeof ENTIDADES_CON_ADJUNTOS;

/**
 * The accepted types, with their extensions. Files are shown inside the screens' own origin:
 * nothing that a browser would run (HTML, SVG) may enter here.
 */
export const TIPOS = {
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/webp': 'webp',
  'image/gif': 'gif',
  'application/pdf': 'pdf',
  'text/plain': 'txt',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': 'xlsx',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document': 'docx',
} as const;

export const MAXIMO = 20 * 1024 * 1024;

/** The screens say it too, before sending what no request would hold. */
export const MUY_GRANDE = [
  'El archivo es muy grande.',
  'El máximo es de 20 MB. Si es un PDF escaneado, probá escanearlo con menos calidad.',
] as const;
