/*
 * Defines the business types that a shop can be, and for each one its starting functions, its
 * example categories and the words its screens use. The list of ids gives the type Rubro, which in
 * turn obliges the RUBROS table to hold one record per id. Each record points to one of three
 * shared vocabularies, and conVocabulario puts the words of such a vocabulary into texts written
 * with placeholders. Data from outside enters through esRubro, which narrows an unknown value to
 * an id before it is used as a key. Two smaller tables hold the exceptions by type: a lower
 * margin, and the types without an online shop.
 */
import type { Funcion } from './funciones.ts';
import { esClaveDe } from './tablas.ts';

/** The words the screens use for what the shop sells and for its groups. */
export interface Vocabulario {
  /**
   * The property names are also the placeholders: conVocabulario looks up what stands between the
   * braces as a key here. Renaming one without changing the texts would leave "{producto}" showing
   * on the screen.
   */
  readonly producto: string;
  readonly productos: string;
  /**
   * The capitalised forms are words of their own because the replacement never changes case:
   * "{Productos}" and "{productos}" are two different keys.
   */
  readonly Producto: string;
  readonly Productos: string;
  /**
   * Singular, in lower case and without an article. Its last letter decides the gender of the
   * articles that conVocabulario puts before it, so a feminine word has to end in "a" and a
   * masculine one must not.
   */
  readonly categoria: string;
  /**
   * Written out, not derived from the singular. Its article in "{todasCategorias}" still comes
   * from the ending of `categoria`, so both words must have the same gender.
   */
  readonly categorias: string;
}

/**
 * "categoría" ends in "a", so this one gets the feminine articles: "{laCategoria}" becomes "la
 * categoría" and "{todasCategorias}" becomes "todas las categorías".
 */
export const VOC_PRODUCTO: Vocabulario = {
  producto: 'producto',
  productos: 'productos',
  Producto: 'Producto',
  Productos: 'Productos',
  categoria: 'categoría',
  categorias: 'categorías',
};

export const VOC_ARTICULO: Vocabulario = {
  producto: 'artículo',
  productos: 'artículos',
  Producto: 'Artículo',
  Productos: 'Artículos',
  categoria: 'rubro',
  categorias: 'rubros',
};

/**
 * Mixes the two above: "{laCategoria} de {productos}" reads "la categoría de artículos". The two
 * overrides have to come after the spread, since the later key wins; before it, "rubro" would come
 * back. Other modules reach it through the `vocabulario` of a record in RUBROS.
 */
const VOC_ARTICULO_CATEGORIA: Vocabulario = {
  ...VOC_ARTICULO,
  categoria: 'categoría',
  categorias: 'categorías',
};

/** In the order in which a new business is offered them. */
export const RUBROS_DISPONIBLES = [
  'kiosco',
  'ropa',
  'ferreteria',
  'general',
  'petshop',
  'rodados',
  'lubricentro',
  'taller',
  'chapa',
  'estetica',
  'supermercado',
  'distribuidora',
  'lavadero',
  'bicicleteria',
] as const;

/**
 * Taken from the list, so a new id there is at once part of the type, and RUBROS stops compiling
 * until it has a record for it.
 */
export type Rubro = (typeof RUBROS_DISPONIBLES)[number];

/**
 * The shape common to all the records. `readonly` matters because the records are shared module
 * constants: whoever needs a list of functions to modify has to copy it first. It holds at compile
 * time only; nothing is frozen when the program runs.
 */
interface FichaRubro {
  /**
   * Repeats the key in RUBROS, so that a record passed around alone still tells its type. The type
   * of RUBROS ties the two together: a record under `taller` with the id 'chapa' doesn't compile.
   */
  readonly id: Rubro;
  /**
   * For people to read, and free to differ from the id: 'rodados' shows as "Agencia de autos y
   * motos". Comparisons go by the id.
   */
  readonly nombre: string;
  readonly descripcion: string;
  /** What the business starts with. The order decides ties in the menu. */
  readonly funciones: readonly Funcion[];
  /**
   * A reference to one of the three constants above, not a copy: a changed word there reaches each
   * type that uses it. VOC_ARTICULO, for instance, serves 'ferreteria', 'rodados' and
   * 'distribuidora'.
   */
  readonly vocabulario: Vocabulario;
  /**
   * Names only, with no ids, and as many as suit the type: 'general' has a single one and
   * 'supermercado' ten.
   */
  readonly categoriasEjemplo: readonly string[];
}

// biome-ignore format: the lists read better as paragraphs than one word to a line
export const RUBROS: { readonly [R in Rubro]: FichaRubro & { readonly id: R } } = {
  kiosco: {
    id: 'kiosco',
    nombre: 'Kiosco y almacén',
    descripcion: 'Venta rápida con lector, vencimientos y teclas para lo que no tiene código.',
    vocabulario: VOC_PRODUCTO,
    funciones: [
      'listas_proveedor', 'comparar_proveedores', 'presupuestos', 'teclas_rapidas', 'vencimientos',
      'aumentos_proveedor', 'balanza', 'pedido_sugerido', 'fiado', 'promociones', 'packs',
      'recargas_servicios', 'lista_mostrador', 'sin_ventas', 'margen_bajo', 'etiquetas_gondola',
      'recargo_medio_pago', 'cierre_ciego', 'clientes_frecuentes',
    ],
    categoriasEjemplo: ['Bebidas', 'Golosinas', 'Snacks', 'Almacén', 'Cigarrería', 'Varios'],
  },
  ropa: {
    id: 'ropa',
    nombre: 'Ropa y calzado',
    descripcion: 'Talles y colores con stock por cada uno, cambios y etiquetas.',
    vocabulario: VOC_ARTICULO_CATEGORIA,
    funciones: [
      'listas_proveedor', 'comparar_proveedores', 'presupuestos', 'variantes', 'etiquetas',
      'cambios_devoluciones', 'temporadas', 'senas_apartados', 'vales_regalo', 'catalogo_compartible',
      'clientes_frecuentes', 'promociones', 'precio_cuotas', 'cambio_sin_ticket', 'a_prueba', 'foto_en_caja',
      'curva_talles', 'etiquetas_gondola', 'recargo_medio_pago', 'cierre_ciego',
    ],
    categoriasEjemplo: ['Remeras', 'Pantalones', 'Abrigos', 'Calzado', 'Accesorios'],
  },
  ferreteria: {
    id: 'ferreteria',
    nombre: 'Ferretería',
    descripcion: 'Listas de proveedores, venta por metro o kilo, presupuestos y cuenta corriente.',
    vocabulario: VOC_ARTICULO,
    funciones: [
      'listas_proveedor', 'unidades_fraccionadas', 'presupuestos', 'cuenta_corriente', 'aumentos_proveedor',
      'medidas', 'listas_por_cliente', 'presupuesto_obra', 'comparar_proveedores', 'fracciones_kits',
      'encargos', 'remitos', 'calculadora_materiales', 'margen_bajo', 'etiquetas_gondola',
      'recargo_medio_pago', 'cierre_ciego',
    ],
    categoriasEjemplo: ['Tornillería', 'Electricidad', 'Herramientas', 'Pinturería', 'Plomería'],
  },
  petshop: {
    id: 'petshop',
    nombre: 'Pet shop',
    descripcion:
      'Alimento suelto por kilo, mascotas de cada cliente, avisos de recompra y vacunas, y turnos de peluquería.',
    vocabulario: VOC_PRODUCTO,
    funciones: [
      'listas_proveedor', 'comparar_proveedores', 'presupuestos', 'alimento_suelto', 'mascotas',
      'aviso_recompra', 'recordatorios_sanitarios', 'turnos_peluqueria', 'unidades_fraccionadas',
      'clientes_frecuentes', 'vencimientos', 'pedido_sugerido', 'promociones', 'etiquetas_gondola',
      'margen_bajo', 'recargo_medio_pago', 'cierre_ciego',
    ],
    categoriasEjemplo: [
      'Alimento para perros', 'Alimento para gatos', 'Alimento suelto', 'Antiparasitarios', 'Accesorios',
      'Higiene', 'Peluquería',
    ],
  },
  rodados: {
    id: 'rodados',
    nombre: 'Agencia de autos y motos',
    descripcion:
      'Unidades con sus papeles y gastos, toma de usados, reserva con seña, boleto, cuotas propias y cobranza, pesos y dólares. También accesorios y repuestos por mostrador.',
    vocabulario: VOC_ARTICULO,
    funciones: [
      'listas_proveedor', 'comparar_proveedores', 'unidades', 'operaciones_unidades', 'financiacion_propia',
      'moneda_dolar', 'consignaciones', 'interesados', 'gestoria', 'presupuestos', 'cuenta_corriente',
      'margen_bajo', 'recargo_medio_pago', 'cierre_ciego',
    ],
    categoriasEjemplo: ['Cascos', 'Accesorios', 'Repuestos', 'Lubricantes', 'Indumentaria'],
  },
  lubricentro: {
    id: 'lubricentro',
    nombre: 'Lubricentro',
    descripcion:
      'Vehículos de cada cliente, órdenes de trabajo, aceite por litro y aviso del próximo cambio.',
    vocabulario: VOC_ARTICULO_CATEGORIA,
    funciones: [
      'vehiculos', 'calco_vehiculo', 'ordenes_trabajo', 'aviso_service', 'clientes_frecuentes',
      'cuenta_corriente', 'unidades_fraccionadas', 'presupuestos', 'listas_proveedor', 'comparar_proveedores',
      'aumentos_proveedor', 'encargos', 'pedido_sugerido', 'teclas_rapidas', 'margen_bajo',
      'etiquetas_gondola', 'recargo_medio_pago', 'cierre_ciego',
    ],
    categoriasEjemplo: [
      'Aceites', 'Filtros', 'Refrigerantes y aditivos', 'Lámparas y escobillas', 'Baterías', 'Accesorios',
      'Servicios',
    ],
  },
  taller: {
    id: 'taller',
    nombre: 'Taller mecánico',
    descripcion:
      'Órdenes de trabajo con presupuesto aprobado, horas por mecánico, repuestos, garantía, turnos y aviso del próximo service.',
    vocabulario: VOC_ARTICULO_CATEGORIA,
    funciones: [
      'vehiculos', 'calco_vehiculo', 'ordenes_trabajo', 'aprobacion_orden', 'horas_mano_obra',
      'garantia_trabajo', 'turnos_taller', 'aviso_service', 'clientes_frecuentes', 'cuenta_corriente',
      'unidades_fraccionadas', 'presupuestos', 'encargos', 'listas_proveedor', 'comparar_proveedores',
      'aumentos_proveedor', 'pedido_sugerido', 'margen_bajo', 'recargo_medio_pago', 'cierre_ciego',
    ],
    categoriasEjemplo: [
      'Frenos', 'Suspensión y tren delantero', 'Encendido', 'Filtros', 'Aceites', 'Correas y distribución',
      'Servicios',
    ],
  },
  chapa: {
    id: 'chapa',
    nombre: 'Chapa y pintura',
    descripcion:
      'Órdenes con piezas a reparar o pintar, siniestros con aseguradora y franquicia, fotos antes y después, turnos y presupuesto aprobado.',
    vocabulario: VOC_ARTICULO_CATEGORIA,
    funciones: [
      'vehiculos', 'calco_vehiculo', 'ordenes_trabajo', 'aprobacion_orden', 'piezas_orden', 'siniestros',
      'fotos_orden', 'horas_mano_obra', 'garantia_trabajo', 'turnos_taller', 'clientes_frecuentes',
      'cuenta_corriente', 'unidades_fraccionadas', 'presupuestos', 'encargos', 'listas_proveedor',
      'comparar_proveedores', 'aumentos_proveedor', 'pedido_sugerido', 'margen_bajo', 'recargo_medio_pago',
      'cierre_ciego',
    ],
    categoriasEjemplo: [
      'Pinturas', 'Masillas y fondos', 'Abrasivos', 'Repuestos de carrocería', 'Ópticas y faros', 'Insumos',
      'Servicios',
    ],
  },
  estetica: {
    id: 'estetica',
    nombre: 'Estética vehicular',
    descripcion:
      'Lavados, pulidos y tratamientos con precio según el tamaño del vehículo, abonos de lavados, turnos, fotos y aviso de listo.',
    vocabulario: VOC_ARTICULO_CATEGORIA,
    funciones: [
      'vehiculos', 'calco_vehiculo', 'ordenes_trabajo', 'precios_tamano', 'abonos_lavado', 'fotos_orden',
      'turnos_taller', 'horas_mano_obra', 'garantia_trabajo', 'clientes_frecuentes', 'cuenta_corriente',
      'presupuestos', 'listas_proveedor', 'comparar_proveedores', 'aumentos_proveedor', 'pedido_sugerido',
      'teclas_rapidas', 'margen_bajo', 'recargo_medio_pago', 'cierre_ciego',
    ],
    categoriasEjemplo: [
      'Lavados', 'Pulidos y tratamientos', 'Interiores', 'Abonos', 'Productos de limpieza', 'Accesorios',
    ],
  },
  supermercado: {
    id: 'supermercado',
    nombre: 'Supermercado',
    descripcion:
      'Autoservicios, minimercados y supermercados: varias cajas, balanza y venta por kilo, promociones, vencimientos, cuenta corriente y precios por cliente.',
    vocabulario: VOC_PRODUCTO,
    funciones: [
      'listas_proveedor', 'comparar_proveedores', 'presupuestos', 'teclas_rapidas', 'vencimientos',
      'aumentos_proveedor', 'balanza', 'pedido_sugerido', 'cuenta_corriente', 'remitos', 'listas_por_cliente',
      'promociones', 'packs', 'recargas_servicios', 'lista_mostrador', 'sin_ventas', 'margen_bajo',
      'etiquetas_gondola', 'recargo_medio_pago', 'cierre_ciego', 'clientes_frecuentes',
    ],
    categoriasEjemplo: [
      'Almacén', 'Bebidas', 'Lácteos', 'Fiambrería', 'Carnicería', 'Verdulería', 'Limpieza', 'Perfumería',
      'Congelados', 'Panadería',
    ],
  },
  distribuidora: {
    id: 'distribuidora',
    nombre: 'Distribuidora mayorista',
    descripcion:
      'Distribuidoras de alimentos, bebidas, golosinas y limpieza: pedidos, bultos, precios por cliente, cuenta corriente, reparto y cheques.',
    vocabulario: VOC_ARTICULO,
    funciones: [
      'pedidos', 'cheques', 'reparto', 'preventistas', 'envases', 'clientes_frecuentes', 'packs',
      'listas_por_cliente', 'cuenta_corriente', 'remitos', 'presupuestos', 'listas_proveedor',
      'comparar_proveedores', 'aumentos_proveedor', 'pedido_sugerido', 'vencimientos', 'margen_bajo',
      'etiquetas_gondola',
    ],
    categoriasEjemplo: [
      'Almacén', 'Bebidas', 'Golosinas', 'Limpieza', 'Perfumería', 'Lácteos', 'Congelados', 'Descartables',
    ],
  },
  lavadero: {
    id: 'lavadero',
    nombre: 'Lavadero de autos',
    descripcion:
      'Entrada del auto en segundos, fila de espera, lavando y listo con aviso por WhatsApp, precio según el tamaño, abonos, lavado gratis por fidelidad y comisión por lavador.',
    vocabulario: VOC_ARTICULO_CATEGORIA,
    funciones: [
      'fila_lavado', 'lavado_gratis', 'vehiculos', 'ordenes_trabajo', 'precios_tamano', 'abonos_lavado',
      'horas_mano_obra', 'calco_vehiculo', 'clientes_frecuentes', 'cuenta_corriente', 'teclas_rapidas',
      'listas_proveedor', 'comparar_proveedores', 'aumentos_proveedor', 'pedido_sugerido', 'margen_bajo',
      'recargo_medio_pago', 'cierre_ciego',
    ],
    categoriasEjemplo: ['Lavados', 'Adicionales', 'Abonos', 'Productos para el auto', 'Bebidas y snacks'],
  },
  bicicleteria: {
    id: 'bicicleteria',
    nombre: 'Bicicletería',
    descripcion:
      'Venta de bicis con número de cuadro y aviso del service gratis, taller con aviso de lista para retirar, bici usada en parte de pago y cuotas propias.',
    vocabulario: VOC_ARTICULO_CATEGORIA,
    funciones: [
      'bicis', 'taller_bicis', 'vehiculos', 'ordenes_trabajo', 'horas_mano_obra', 'garantia_trabajo',
      'bici_usada', 'cuotas_propias', 'variantes', 'clientes_frecuentes', 'cuenta_corriente', 'presupuestos',
      'encargos', 'listas_proveedor', 'comparar_proveedores', 'aumentos_proveedor', 'pedido_sugerido',
      'etiquetas_gondola', 'margen_bajo', 'recargo_medio_pago', 'cierre_ciego',
    ],
    categoriasEjemplo: [
      'Bicicletas', 'Repuestos', 'Cubiertas y cámaras', 'Accesorios', 'Indumentaria', 'Taller',
    ],
  },
  general: {
    id: 'general',
    nombre: 'Comercio en general',
    descripcion: 'Lo esencial para vender, controlar stock y caja, con clientes, fiado y promociones.',
    vocabulario: VOC_PRODUCTO,
    funciones: [
      'listas_proveedor', 'comparar_proveedores', 'presupuestos', 'clientes_frecuentes', 'fiado',
      'promociones', 'teclas_rapidas', 'etiquetas_gondola', 'margen_bajo', 'recargo_medio_pago',
      'cierre_ciego',
    ],
    categoriasEjemplo: ['General'],
  },
};

/**
 * For values of unknown origin, such as strings that were stored or received. After a true result
 * TypeScript lets the value index RUBROS without a cast.
 */
export function esRubro(valor: unknown): valor is Rubro {
  // Asks the table and not RUBROS_DISPONIBLES; both hold the same ids, as the type of RUBROS
  // demands. The match is exact: 'Kiosco' with a capital fails, and so do an empty string, null
  // and names like 'toString'.
  return esClaveDe(RUBROS, valor);
}

/** Below this margin, in percent, a price counts as low. */
export const MARGEN_MINIMO_GENERAL = 20;
/**
 * Only the exceptions are listed. Looking up 'kiosco' gives undefined, and the optional type makes
 * the reader deal with that; 'distribuidora' gives 10, half the general figure.
 */
export const MARGEN_MINIMO_RUBRO: { readonly [R in Rubro]?: number } = { distribuidora: 10 };

/**
 * Typed as a list of Rubro, so a misspelt id doesn't compile, and `includes` accepts whichever
 * business type is asked about. Types that aren't listed, also new ones, count as having the
 * online shop.
 */
export const RUBROS_SIN_TIENDA_ONLINE: readonly Rubro[] = [
  'rodados',
  'taller',
  'chapa',
  'estetica',
  'lavadero',
];

/** Fills "{Productos}", "{laCategoria}" and the like. Other words between braces stay. */
export function conVocabulario(texto: string, vocabulario: Vocabulario): string {
  // Without a brace there is nothing to fill, and the words below needn't be built.
  if (!texto.includes('{')) return texto;
  const { categoria, categorias } = vocabulario;
  // The accent in "categoría" is on the "í", so the plain "a" at the end still matches; "rubro"
  // gives false and takes the masculine articles.
  const femenina = categoria.endsWith('a');
  // The vocabulary's own words plus four made with an article. There is no "{Categoria}" or
  // "{LaCategoria}": a text that uses one keeps it with its braces, so a new form has to be added
  // here first.
  const palabras = {
    ...vocabulario,
    unaCategoria: `${femenina ? 'una' : 'un'} ${categoria}`,
    UnaCategoria: `${femenina ? 'Una' : 'Un'} ${categoria}`,
    laCategoria: `${femenina ? 'la' : 'el'} ${categoria}`,
    todasCategorias: `${femenina ? 'todas las' : 'todos los'} ${categorias}`,
  };
  // `\w` covers unaccented letters, digits and the underscore, so "{categoría}" with its accent
  // isn't taken for a placeholder. The key is checked before the lookup because a bare
  // `palabras['constructor']` would find what objects inherit and print a function. It is a single
  // pass: braces inside an inserted word wouldn't be filled again.
  return texto.replace(/\{(\w+)\}/g, (hueco, nombre) =>
    esClaveDe(palabras, nombre) ? palabras[nombre] : hueco,
  );
}
