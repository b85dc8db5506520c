import type { Funcion } from '#shared/funciones.ts';
import type { Modulo } from '#shared/permisos.ts';

/** Features that a business type brings and this version doesn't have yet. Building one takes it off the list. */
// biome-ignore format: one area to a paragraph
const PENDIENTES: ReadonlySet<Funcion> = new Set([
  // Workshops, car washes, bicycles and pets
  'vehiculos', 'ordenes_trabajo', 'aviso_service', 'aprobacion_orden', 'horas_mano_obra', 'garantia_trabajo',
  'turnos_taller', 'siniestros', 'piezas_orden', 'fotos_orden', 'precios_tamano', 'abonos_lavado',
  'fila_lavado', 'lavado_gratis', 'taller_bicis', 'turnos_peluqueria',
  // Dealerships
  'unidades', 'operaciones_unidades', 'financiacion_propia', 'consignaciones', 'interesados', 'gestoria',
  'moneda_dolar',
  // Distribution and works
  'preventistas',
  // The shop network and the online services
  'varias_cajas', 'tiendas_online', 'mercado_pago', 'panel_celular', 'calco_vehiculo',
]);

/** Whether the feature may be promised to a shopkeeper. */
export const estaLista = (funcion: Funcion): boolean => !PENDIENTES.has(funcion);

/** Permissions that guard nothing yet: offering them would let an owner believe that they do. */
export const MODULOS_SIN_USO: ReadonlySet<Modulo> = new Set(['vencimientos', 'cambios']);
