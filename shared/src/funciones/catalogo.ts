/*
 * Declares each feature a business can switch on, together with the features it depends on and the
 * menu screens and permission modules it brings. The table is plain data, but its keys and literal
 * ids become types in funciones.ts, so `Funcion` grows by itself when an entry is added. There
 * resolverDependencias follows `requiere`, pantallasDe gathers and sorts `pantallas`, and
 * modulosDe puts `modulos` after the core ones. The two interfaces give only the shape of an
 * entry; that the ids it mentions exist is proved when the table is assigned to FUNCIONES.
 * `nucleo` is in each resolved set, and quitarApagadas refuses to take it out.
 */
import type { Rubro } from '../rubros.ts';

/** The ids are plain texts here, since this table is what defines them; FUNCIONES checks them against each other. */
export interface Entrada {
  /**
   * Must be the same text as the key the entry sits under. FUNCIONES asks for an entry whose id is
   * its own key, so `packs: { id: 'pack' }` would not compile. Lookups go by the key, while the
   * sets of active features hold these ids as text, and the two have to agree for `ficha` to find
   * an entry. An id absent from the table is no error at run time: it brings no screens, no
   * modules and no requirements. Renaming one therefore makes a feature vanish quietly wherever
   * the old text is still kept as a plain string.
   */
  readonly id: string;
  /**
   * For people to read; the functions of funciones.ts never look anything up by it, so it can be
   * reworded without touching dependencies, menu or permissions. It needn't match the titles of
   * the screens the feature brings: `clientes_frecuentes` is called "Clientes frecuentes" here,
   * and its screen just "Clientes". The same goes for modules, where `financiacion_propia` is
   * "Financiación propia y cobranza" and its module "Cobranza de cuotas". When a feature is
   * renamed, those other texts have to be looked at one by one, since none is derived from this
   * one.
   */
  readonly nombre: string;
  /** What it does for the business, in the owner's words. */
  readonly descripcion: string;
  /**
   * Direct needs are enough, because resolverDependencias follows the chain: `lavado_gratis` names
   * only `fila_lavado`, which brings `ordenes_trabajo`, then `vehiculos`, then
   * `clientes_frecuentes`. All the ids listed are needed, not just one of them. `siniestros` lists
   * `ordenes_trabajo` and `cuenta_corriente`, and quitarApagadas drops it as soon as either is
   * off. It repeats its pass until nothing more falls, so the loss travels up the same chain. A
   * new requirement also reaches the trades: each has to list it among its features, or the test
   * that compares them with their resolved set fails.
   */
  readonly requiere?: readonly string[];
  /**
   * Leaving this out and giving an empty list come to the same thing for pantallasDe, as with
   * `packs` and `consignaciones`. The rows are gathered into a new list, so sorting it leaves the
   * table as it is. Two features change rows that others bring: `fila_lavado` hides `ordenes`, and
   * `taller_bicis` hides `vehiculos` and shows `ordenes` under the title "Taller", on a copy of
   * the row. So whether a screen is in the menu can't be read from its own entry alone. With
   * `fila_lavado` on, `ordenes_trabajo` stays active and keeps its module, though its screen is
   * gone.
   */
  readonly pantallas?: readonly EntradaPantalla[];
  /**
   * Permissions that exist only while the feature is on, added after those of MODULOS_NUCLEO.
   * `nucleo` has none here for that reason. A feature whose screens use a module declared
   * elsewhere doesn't repeat it: `clientes_frecuentes` shows its screen to whoever has `clientes`.
   * A module needs no screen either, as with `preventa`, `chofer` and `celular`, which are about
   * linking a phone. modulosDe removes no duplicates, so a business with both `turnos_peluqueria`
   * and `turnos_taller` gets two entries with the id `turnos`, and code that indexes modules by id
   * has to expect that. `ayuda` may hold a placeholder too, such as {productos}.
   */
  readonly modulos?: readonly { readonly id: string; readonly nombre: string; readonly ayuda: string }[];
}

/**
 * One row of the menu. `modulo` decides who sees it, `grupo` and `orden` where it goes. Here ids
 * and modules are loose strings; `Pantalla` in funciones.ts narrows them to those that exist, so a
 * misspelt module is caught there and not in this interface. pantallasDe looks only at `id` and
 * `orden`: it checks no permission and doesn't leave out rows with `construida` false, so whoever
 * takes its list still has both to deal with. `nucleo` alone brings one such row, `clientes` at
 * 60, next to which `clientes_frecuentes` puts its own `frecuentes` at 56, also titled "Clientes".
 */
export interface EntradaPantalla {
  /**
   * Names the screen, not the feature, and the two often differ: `fila_lavado` brings `lavadero`,
   * and `cuenta_corriente` brings `cuenta-corriente`, with a hyphen. It has to be unique in the
   * whole table, since a business may combine many features and the types would not notice a
   * repeat. That is why the two agendas are `turnos`, titled "Peluquería", and `agenda`, titled
   * "Turnos", though both depend on the module `turnos`. pantallasDe compares against `ordenes`
   * and `vehiculos` by name; if either were renamed here, the compiler would reject those
   * comparisons, because the old text would no longer be a possible id.
   */
  readonly id: string;
  /** May hold vocabulary placeholders. */
  readonly titulo: string;
  /**
   * The name of a drawing, which several screens may share, so it can't serve to tell one screen
   * from another. `clientes` is used by the screens `clientes`, `frecuentes` and `interesados`;
   * `presupuestos` also by `tramites` and `obras`; `vale` by `vales` and `abonos`. It often looks
   * like the screen's id, but isn't tied to it: `liquidacion` uses `temporadas` and
   * `ventas-online` uses `carrito`. Any text is accepted by this type and by `Pantalla`, which
   * narrows only the id and the module, so a misspelt name is not caught when the table is
   * checked.
   */
  readonly icono: string;
  /** Who has at least `ver` on this module sees the screen. */
  readonly modulo: string;
  /**
   * The section of the menu. pantallasDe doesn't read it and sorts by `orden` alone, so the
   * sections stay in one piece only because their numbers don't overlap: in this table `principal`
   * goes from 10 to 57, `gestion` from 58 to 80 and `sistema` from 90 to 100. A `principal` screen
   * given 62 would land between `clientes` at 60 and `recuento` at 65, both of `gestion`. Moving a
   * screen to another section therefore means changing its number as well. `cheques`, at 58, is
   * the first of `gestion`, right after `mascotas` at 57.
   */
  readonly grupo: 'principal' | 'gestion' | 'sistema';
  /**
   * Lower numbers come first, and the gaps leave room for screens of other features: between
   * `inicio` at 10 and `vender` at 20 a car wash gets `lavadero` at 11, and a distributor
   * `pedidos` at 12 and `reparto` at 13. Equal numbers are allowed. The sort is stable, so tied
   * screens keep the order in which their features are in the set, which is that of
   * resolverDependencias: `nucleo` first, then the given list from its end. Reordering the
   * features of a trade can thus swap two tied screens, such as `facturas` and `listas`, both at
   * 72. Where the order matters, give them different numbers.
   */
  readonly orden: number;
  /**
   * The keyboard shortcut, which in this table only `vender` has, with F1. It is optional, so code
   * that reads it must be ready for undefined. pantallasDe passes it on untouched, even in the
   * copy it makes to change a title. The type takes any text and would let two rows claim the same
   * key, so before adding one, compare it with the rows of all features and not only with those of
   * one trade: features from different entries can be active together.
   */
  readonly tecla?: string;
  /** False for a screen that is not offered yet. */
  readonly construida: boolean;
  /** Whether the screen is essential to every business, or to those of some types. */
  readonly esencial?: boolean | readonly Rubro[];
}

// biome-ignore format: one screen and one module to a line, so that they can be compared
export const CATALOGO = {
  nucleo: {
    id: 'nucleo',
    nombre: 'Lo esencial',
    descripcion: 'Vendé, cobrá y controlá el stock y la caja: lo que todo comercio necesita.',
    pantallas: [
      { id: 'inicio', titulo: 'Inicio', icono: 'inicio', modulo: 'inicio', grupo: 'principal', orden: 10, construida: true, esencial: true },
      { id: 'vender', titulo: 'Vender', icono: 'vender', modulo: 'ventas', grupo: 'principal', orden: 20, tecla: 'F1', construida: true, esencial: true },
      { id: 'productos', titulo: '{Productos}', icono: 'productos', modulo: 'productos', grupo: 'principal', orden: 30, construida: true, esencial: true },
      { id: 'caja', titulo: 'Caja', icono: 'caja', modulo: 'caja', grupo: 'principal', orden: 40, construida: true, esencial: true },
      { id: 'ventas', titulo: 'Ventas', icono: 'ventas', modulo: 'reportes', grupo: 'principal', orden: 45, construida: true },
      { id: 'clientes', titulo: 'Clientes', icono: 'clientes', modulo: 'clientes', grupo: 'gestion', orden: 60, construida: false },
      { id: 'recuento', titulo: 'Control de stock', icono: 'recuento', modulo: 'productos', grupo: 'gestion', orden: 65, construida: true },
      { id: 'compras', titulo: 'Compras', icono: 'compras', modulo: 'proveedores', grupo: 'gestion', orden: 69, construida: true, esencial: true },
      { id: 'proveedores', titulo: 'Proveedores', icono: 'proveedores', modulo: 'proveedores', grupo: 'gestion', orden: 70, construida: true },
      { id: 'gastos', titulo: 'Gastos', icono: 'gastos', modulo: 'gastos', grupo: 'gestion', orden: 75, construida: true },
      { id: 'reportes', titulo: 'Reportes', icono: 'reportes', modulo: 'reportes', grupo: 'gestion', orden: 80, construida: true },
      { id: 'usuarios', titulo: 'Usuarios', icono: 'usuarios', modulo: 'usuarios', grupo: 'sistema', orden: 90, construida: true },
      { id: 'actividad', titulo: 'Actividad', icono: 'actividad', modulo: 'actividad', grupo: 'sistema', orden: 95, construida: true },
      { id: 'configuracion', titulo: 'Configuración', icono: 'configuracion', modulo: 'configuracion', grupo: 'sistema', orden: 100, construida: true },
    ],
  },
  teclas_rapidas: {
    id: 'teclas_rapidas',
    nombre: 'Teclas rápidas',
    descripcion: 'Poné a un toque lo que más vendés y lo que no tiene código.',
  },
  vencimientos: {
    id: 'vencimientos',
    nombre: 'Control de vencimientos',
    descripcion: 'Enterate de qué está por vencer y sacalo a tiempo, antes de que sea pérdida.',
    pantallas: [
      { id: 'vencimientos', titulo: 'Vencimientos', icono: 'vencimientos', modulo: 'vencimientos', grupo: 'principal', orden: 50, construida: false },
    ],
    modulos: [
      { id: 'vencimientos', nombre: 'Vencimientos', ayuda: 'Ver y cargar fechas de vencimiento.' },
    ],
  },
  aumentos_proveedor: {
    id: 'aumentos_proveedor',
    nombre: 'Aumentos por proveedor',
    descripcion: 'Cuando un proveedor aumenta, actualizá todos sus precios de una sola vez.',
  },
  variantes: {
    id: 'variantes',
    nombre: 'Talles y colores',
    descripcion: 'Cargá cada artículo una sola vez y llevá el stock de cada talle y color.',
  },
  etiquetas: {
    id: 'etiquetas',
    nombre: 'Etiquetas con código',
    descripcion: 'Imprimí etiquetas con código de barras para lo que viene sin código.',
  },
  cambios_devoluciones: {
    id: 'cambios_devoluciones',
    nombre: 'Cambios y devoluciones',
    descripcion: 'Resolvé un cambio o una devolución en la caja, con el stock y la plata siempre al día.',
    pantallas: [
      { id: 'cambios', titulo: 'Cambios y devoluciones', icono: 'cambios', modulo: 'cambios', grupo: 'principal', orden: 50, construida: false },
    ],
    modulos: [
      { id: 'cambios', nombre: 'Cambios y devoluciones', ayuda: 'Hacer cambios y devoluciones.' },
    ],
  },
  temporadas: {
    id: 'temporadas',
    nombre: 'Liquidación de temporada',
    descripcion: 'Bajá muchos precios juntos para liquidar y, cuando termina, volvé a los de antes.',
    requiere: ['variantes'],
    pantallas: [
      { id: 'liquidacion', titulo: 'Liquidación', icono: 'temporadas', modulo: 'temporadas', grupo: 'gestion', orden: 76, construida: true },
    ],
    modulos: [
      { id: 'temporadas', nombre: 'Liquidación', ayuda: 'Ver las liquidaciones de temporada. Con "editar" puede armarlas y terminarlas.' },
    ],
  },
  listas_proveedor: {
    id: 'listas_proveedor',
    nombre: 'Listas de proveedores',
    descripcion: 'Cargá las listas que te mandan los proveedores y actualizá costos y precios sin tipearlos.',
    pantallas: [
      { id: 'listas', titulo: 'Listas de precios', icono: 'listas', modulo: 'listas_proveedor', grupo: 'gestion', orden: 72, construida: true },
    ],
    modulos: [
      { id: 'listas_proveedor', nombre: 'Listas de precios', ayuda: 'Ver las listas de los proveedores. Con "editar" puede importarlas, y aplicarlas si también puede cambiar precios.' },
    ],
  },
  unidades_fraccionadas: {
    id: 'unidades_fraccionadas',
    nombre: 'Venta por metro o kilo',
    descripcion: 'Vendé por metro, por kilo o por litro, con el stock justo.',
  },
  presupuestos: {
    id: 'presupuestos',
    nombre: 'Presupuestos',
    descripcion: 'Armá un presupuesto en el momento y convertilo en venta cuando el cliente acepta.',
    pantallas: [
      { id: 'presupuestos', titulo: 'Presupuestos', icono: 'presupuestos', modulo: 'presupuestos', grupo: 'principal', orden: 50, construida: true, esencial: ['ferreteria'] },
    ],
    modulos: [
      { id: 'presupuestos', nombre: 'Presupuestos', ayuda: 'Ver los presupuestos. Con "editar" puede armarlos. Para cobrarlos hace falta "Vender".' },
    ],
  },
  cuenta_corriente: {
    id: 'cuenta_corriente',
    nombre: 'Cuenta corriente',
    descripcion: 'Vendé a cuenta con un límite para cada cliente y sabé siempre cuánto te debe.',
    pantallas: [
      { id: 'cuenta-corriente', titulo: 'Cuenta corriente', icono: 'cuenta', modulo: 'cuenta_corriente', grupo: 'principal', orden: 55, construida: true, esencial: true },
    ],
    modulos: [
      { id: 'cuenta_corriente', nombre: 'Cuenta corriente', ayuda: 'Ver deudas y vender en cuenta corriente. Con "editar" puede registrar pagos y vender por encima del tope.' },
    ],
  },
  balanza: {
    id: 'balanza',
    nombre: 'Venta con balanza',
    descripcion: 'Pasá por el lector las etiquetas de la balanza y cobrá el peso exacto.',
  },
  pedido_sugerido: {
    id: 'pedido_sugerido',
    nombre: 'Pedido sugerido',
    descripcion: 'Sabé qué reponer y cuánto pedir, según lo que vendiste en las últimas semanas.',
  },
  fiado: {
    id: 'fiado',
    nombre: 'Libreta de fiado',
    descripcion: 'Anotá lo que te quedan debiendo y cada pago, sin cuaderno y sin discusiones.',
    pantallas: [
      { id: 'fiado', titulo: 'Fiado', icono: 'fiado', modulo: 'fiado', grupo: 'principal', orden: 55, construida: true, esencial: true },
    ],
    modulos: [
      { id: 'fiado', nombre: 'Fiado', ayuda: 'Ver deudas y anotar fiado. Con "editar" puede registrar pagos y fiar por encima del tope.' },
    ],
  },
  promociones: {
    id: 'promociones',
    nombre: 'Promociones',
    descripcion: 'Armá ofertas como 2x1, combos o segunda unidad con descuento, y la caja las aplica sola.',
    pantallas: [
      { id: 'promociones', titulo: 'Promociones', icono: 'promo', modulo: 'productos', grupo: 'gestion', orden: 66, construida: true },
    ],
  },
  senas_apartados: {
    id: 'senas_apartados',
    nombre: 'Señas y reservas',
    descripcion: 'Guardale la mercadería a quien te deja una seña y cobrá el resto cuando la retira.',
    pantallas: [
      { id: 'apartados', titulo: 'Reservas', icono: 'apartado', modulo: 'ventas', grupo: 'principal', orden: 52, construida: true, esencial: true },
    ],
  },
  vales_regalo: {
    id: 'vales_regalo',
    nombre: 'Vales y tarjetas de regalo',
    descripcion: 'Vendé vales de regalo y aceptalos como pago cuando vuelven.',
    pantallas: [
      { id: 'vales', titulo: 'Vales y regalos', icono: 'vale', modulo: 'ventas', grupo: 'gestion', orden: 67, construida: true },
    ],
  },
  catalogo_compartible: {
    id: 'catalogo_compartible',
    nombre: 'Catálogo para compartir',
    descripcion: 'Armá un catálogo con fotos y precios para mandarles a tus clientes.',
    pantallas: [
      { id: 'catalogo', titulo: 'Catálogo', icono: 'catalogo', modulo: 'productos', grupo: 'gestion', orden: 74, construida: true },
    ],
  },
  clientes_frecuentes: {
    id: 'clientes_frecuentes',
    nombre: 'Clientes frecuentes',
    descripcion: 'Premiá a los que siempre vuelven, con puntos y descuentos que la caja conoce.',
    pantallas: [
      { id: 'frecuentes', titulo: 'Clientes', icono: 'clientes', modulo: 'clientes', grupo: 'principal', orden: 56, construida: true, esencial: true },
    ],
  },
  alimento_suelto: {
    id: 'alimento_suelto',
    nombre: 'Alimento suelto por kilo',
    descripcion: 'Abrí una bolsa y vendela por kilo, sin perder la cuenta de lo que queda.',
    requiere: ['unidades_fraccionadas'],
  },
  mascotas: {
    id: 'mascotas',
    nombre: 'Mascotas de cada cliente',
    descripcion: 'Guardá las mascotas de cada cliente para atenderlo como si lo conocieras de siempre.',
    requiere: ['clientes_frecuentes'],
    pantallas: [
      { id: 'mascotas', titulo: 'Mascotas', icono: 'mascota', modulo: 'clientes', grupo: 'principal', orden: 57, construida: true },
    ],
  },
  aviso_recompra: {
    id: 'aviso_recompra',
    nombre: 'Aviso de recompra',
    descripcion: 'Sabé a quién se le está por terminar el alimento y avisale antes de que compre en otro lado.',
    requiere: ['mascotas'],
  },
  recordatorios_sanitarios: {
    id: 'recordatorios_sanitarios',
    nombre: 'Antiparasitarios y vacunas',
    descripcion: 'Anotá antiparasitarios y vacunas, y avisale a cada cliente cuando toca la próxima dosis.',
    requiere: ['mascotas'],
  },
  turnos_peluqueria: {
    id: 'turnos_peluqueria',
    nombre: 'Turnos de baño y peluquería',
    descripcion: 'Llevá la agenda de baño y peluquería, y cobrá cada turno en la caja.',
    pantallas: [
      { id: 'turnos', titulo: 'Peluquería', icono: 'turnos', modulo: 'turnos', grupo: 'principal', orden: 52, construida: true, esencial: true },
    ],
    modulos: [
      { id: 'turnos', nombre: 'Peluquería', ayuda: 'Ver la agenda. Con "editar" puede dar, mover y cancelar turnos.' },
    ],
  },
  unidades: {
    id: 'unidades',
    nombre: 'Unidades (autos, camionetas y motos)',
    descripcion: 'Llevá cada auto, camioneta o moto con sus papeles, sus gastos y su precio.',
    pantallas: [
      { id: 'unidades', titulo: 'Unidades', icono: 'unidades', modulo: 'unidades', grupo: 'principal', orden: 31, construida: true, esencial: true },
    ],
    modulos: [
      { id: 'unidades', nombre: 'Unidades', ayuda: 'Ver las unidades y su precio. Con "editar" puede cargarlas, cambiar precios y anotar gastos.' },
    ],
  },
  operaciones_unidades: {
    id: 'operaciones_unidades',
    nombre: 'Venta de unidades con seña y boleto',
    descripcion: 'Seguí cada venta desde la seña hasta la entrega, con el usado que tomás y el boleto para firmar.',
    requiere: ['unidades'],
    pantallas: [
      { id: 'operaciones', titulo: 'Operaciones', icono: 'operaciones', modulo: 'operaciones', grupo: 'principal', orden: 32, construida: true, esencial: true },
    ],
    modulos: [
      { id: 'operaciones', nombre: 'Operaciones', ayuda: 'Ver las ventas de unidades. Con "editar" puede reservar, cobrar, firmar el boleto y entregar.' },
    ],
  },
  financiacion_propia: {
    id: 'financiacion_propia',
    nombre: 'Financiación propia y cobranza',
    descripcion: 'Financiá vos la venta y sabé cada día qué cuotas vencen y quién está atrasado.',
    requiere: ['operaciones_unidades'],
    pantallas: [
      { id: 'cobranza', titulo: 'Cobranza', icono: 'cuotas', modulo: 'cobranza', grupo: 'principal', orden: 33, construida: true, esencial: true },
    ],
    modulos: [
      { id: 'cobranza', nombre: 'Cobranza de cuotas', ayuda: 'Ver las cuotas y la cartera. Con "editar" puede cobrar cuotas, cancelar planes y marcar los avisos.' },
    ],
  },
  consignaciones: {
    id: 'consignaciones',
    nombre: 'Unidades en consignación',
    descripcion: 'Vendé unidades de otros dueños y sabé cuánto hay que pagarle a cada uno.',
    requiere: ['operaciones_unidades'],
    pantallas: [],
    modulos: [],
  },
  interesados: {
    id: 'interesados',
    nombre: 'Interesados',
    descripcion: 'Anotá qué busca cada persona y llamala cuando entra la unidad justa.',
    requiere: ['unidades'],
    pantallas: [
      { id: 'interesados', titulo: 'Interesados', icono: 'clientes', modulo: 'interesados', grupo: 'principal', orden: 34, construida: true, esencial: true },
    ],
    modulos: [
      { id: 'interesados', nombre: 'Interesados', ayuda: 'Ver a quién llamar. Con "editar" puede anotar interesados y cambiar su estado.' },
    ],
  },
  gestoria: {
    id: 'gestoria',
    nombre: 'Trámites de gestoría',
    descripcion: 'Seguí cada trámite paso a paso y enterate antes de que venza un plazo.',
    requiere: ['operaciones_unidades'],
    pantallas: [
      { id: 'tramites', titulo: 'Trámites', icono: 'presupuestos', modulo: 'tramites', grupo: 'principal', orden: 35, construida: true, esencial: true },
    ],
    modulos: [
      { id: 'tramites', nombre: 'Trámites', ayuda: 'Ver los trámites y sus plazos. Con "editar" puede marcar los pasos y cargar el gestor y los gastos.' },
    ],
  },
  vehiculos: {
    id: 'vehiculos',
    nombre: 'Vehículos de cada cliente',
    descripcion: 'Guardá los vehículos de cada cliente, con todo lo que les hiciste.',
    requiere: ['clientes_frecuentes'],
    pantallas: [
      { id: 'vehiculos', titulo: 'Vehículos', icono: 'vehiculo', modulo: 'clientes', grupo: 'principal', orden: 34, construida: true, esencial: true },
    ],
  },
  ordenes_trabajo: {
    id: 'ordenes_trabajo',
    nombre: 'Órdenes de trabajo',
    descripcion: 'Abrí una orden por cada trabajo, con su mano de obra y sus repuestos, y cobrala en la caja.',
    requiere: ['vehiculos'],
    pantallas: [
      { id: 'ordenes', titulo: 'Órdenes de trabajo', icono: 'orden', modulo: 'ordenes', grupo: 'principal', orden: 33, construida: true, esencial: true },
    ],
    modulos: [
      { id: 'ordenes', nombre: 'Órdenes de trabajo', ayuda: 'Ver las órdenes. Con "editar" puede abrirlas, cargar trabajos y repuestos y marcarlas terminadas.' },
    ],
  },
  aviso_service: {
    id: 'aviso_service',
    nombre: 'Aviso del próximo service',
    descripcion: 'Sabé a qué vehículos les toca el service y avisales a sus dueños a tiempo.',
    requiere: ['vehiculos'],
  },
  aprobacion_orden: {
    id: 'aprobacion_orden',
    nombre: 'Presupuesto aprobado antes de empezar',
    descripcion: 'Empezá cada trabajo recién cuando el cliente aprobó el precio.',
    requiere: ['ordenes_trabajo'],
  },
  horas_mano_obra: {
    id: 'horas_mano_obra',
    nombre: 'Horas de mano de obra por mecánico',
    descripcion: 'Anotá las horas de cada mecánico para cobrarlas bien y calcular su comisión.',
    requiere: ['ordenes_trabajo'],
  },
  garantia_trabajo: {
    id: 'garantia_trabajo',
    nombre: 'Garantía del trabajo',
    descripcion: 'Dale a cada trabajo una garantía por días o kilómetros y sabé si sigue vigente.',
    requiere: ['ordenes_trabajo'],
  },
  turnos_taller: {
    id: 'turnos_taller',
    nombre: 'Turnos del taller',
    descripcion: 'Organizá los turnos por día y hora, para que el taller no se llene ni quede vacío.',
    requiere: ['vehiculos'],
    pantallas: [
      { id: 'agenda', titulo: 'Turnos', icono: 'turnos', modulo: 'turnos', grupo: 'principal', orden: 32, construida: true, esencial: true },
    ],
    modulos: [
      { id: 'turnos', nombre: 'Turnos', ayuda: 'Ver la agenda. Con "editar" puede dar, mover y cancelar turnos.' },
    ],
  },
  siniestros: {
    id: 'siniestros',
    nombre: 'Siniestros con aseguradora',
    descripcion: 'Cobrale a la aseguradora su parte y al cliente su franquicia, todo en la misma orden.',
    requiere: ['ordenes_trabajo', 'cuenta_corriente'],
  },
  piezas_orden: {
    id: 'piezas_orden',
    nombre: 'Piezas de la carrocería',
    descripcion: 'Marcá qué piezas de la carrocería hay que reparar, pintar o cambiar.',
    requiere: ['ordenes_trabajo'],
  },
  fotos_orden: {
    id: 'fotos_orden',
    nombre: 'Fotos antes y después',
    descripcion: 'Guardá fotos de cómo llegó el vehículo y cómo se fue, para evitar reclamos.',
    requiere: ['ordenes_trabajo'],
  },
  precios_tamano: {
    id: 'precios_tamano',
    nombre: 'Precio según el tamaño del vehículo',
    descripcion: 'Cobrá cada servicio según el tamaño del vehículo, sin hacer cuentas.',
    requiere: ['vehiculos'],
  },
  abonos_lavado: {
    id: 'abonos_lavado',
    nombre: 'Abonos de lavados',
    descripcion: 'Vendé varios lavados juntos y descontá uno cada vez que el cliente viene.',
    requiere: ['ordenes_trabajo'],
    pantallas: [
      { id: 'abonos', titulo: 'Abonos', icono: 'vale', modulo: 'clientes', grupo: 'principal', orden: 35, construida: true, esencial: true },
    ],
  },
  fila_lavado: {
    id: 'fila_lavado',
    nombre: 'Fila de lavados',
    descripcion: 'Anotá cada auto en segundos y seguilo desde la espera hasta que está listo.',
    requiere: ['ordenes_trabajo'],
    pantallas: [
      { id: 'lavadero', titulo: 'Lavadero', icono: 'lavado', modulo: 'ordenes', grupo: 'principal', orden: 11, construida: true, esencial: true },
    ],
  },
  lavado_gratis: {
    id: 'lavado_gratis',
    nombre: 'Lavado gratis por fidelidad',
    descripcion: 'Regalá un lavado cada tantos, así tus clientes vuelven.',
    requiere: ['fila_lavado'],
  },
  taller_bicis: {
    id: 'taller_bicis',
    nombre: 'Taller de bicis',
    descripcion: 'Recibí bicis para arreglar y avisale a cada cliente cuando la suya está lista.',
    requiere: ['ordenes_trabajo'],
  },
  bicis: {
    id: 'bicis',
    nombre: 'Bicis vendidas y número de cuadro',
    descripcion: 'Guardá el número de cuadro de cada bici que vendés, para la garantía, el service o un robo.',
    pantallas: [
      { id: 'bicis', titulo: 'Bicis vendidas', icono: 'bici', modulo: 'ventas', grupo: 'principal', orden: 35, construida: true, esencial: true },
    ],
  },
  bici_usada: {
    id: 'bici_usada',
    nombre: 'Bici usada en parte de pago',
    descripcion: 'Tomá una bici usada como parte de pago y sumala al stock para venderla.',
  },
  cuotas_propias: {
    id: 'cuotas_propias',
    nombre: 'Cuotas propias',
    descripcion: 'Vendé en cuotas sin tarjeta y sabé qué cliente tiene que pagar y cuándo.',
    pantallas: [
      { id: 'cuotas', titulo: 'Cuotas', icono: 'cuotas', modulo: 'cuotas', grupo: 'principal', orden: 36, construida: true, esencial: true },
    ],
    modulos: [
      { id: 'cuotas', nombre: 'Cuotas propias', ayuda: 'Ver los planes de cuotas. Con "editar" puede cobrar cuotas, deshacer el último cobro y marcar los avisos.' },
    ],
  },
  moneda_dolar: {
    id: 'moneda_dolar',
    nombre: 'Pesos y dólares',
    descripcion: 'Poné precios y cobrá en pesos o en dólares, con la cotización del día.',
  },
  medidas: {
    id: 'medidas',
    nombre: 'Medidas y equivalencias',
    descripcion: 'Encontrá la medida que te piden, en pulgadas o en milímetros.',
  },
  listas_por_cliente: {
    id: 'listas_por_cliente',
    nombre: 'Precios por tipo de cliente',
    descripcion: 'Dale a cada tipo de cliente su precio, y la caja lo aplica sola.',
  },
  presupuesto_obra: {
    id: 'presupuesto_obra',
    nombre: 'Obras con entregas por partes',
    descripcion: 'Vendé los materiales de una obra y entregalos de a poco, sabiendo siempre qué falta.',
    requiere: ['presupuestos', 'remitos'],
    pantallas: [
      { id: 'obras', titulo: 'Entregas por partes', icono: 'presupuestos', modulo: 'ventas', grupo: 'principal', orden: 51, construida: true },
    ],
  },
  comparar_proveedores: {
    id: 'comparar_proveedores',
    nombre: 'Comparar proveedores',
    descripcion: 'Compará las listas de tus proveedores y comprá cada cosa donde está más barata.',
    requiere: ['listas_proveedor'],
  },
  fracciones_kits: {
    id: 'fracciones_kits',
    nombre: 'Rollos y kits',
    descripcion: 'Vendé rollos por metro y armá kits, con el stock de cada parte al día.',
    requiere: ['unidades_fraccionadas'],
  },
  etiquetas_gondola: {
    id: 'etiquetas_gondola',
    nombre: 'Etiquetas de góndola',
    descripcion: 'Imprimí los precios de la góndola y enterate de cuáles quedaron viejos.',
    pantallas: [
      { id: 'etiquetas', titulo: 'Etiquetas', icono: 'etiquetas', modulo: 'productos', grupo: 'gestion', orden: 75, construida: true },
    ],
  },
  packs: {
    id: 'packs',
    nombre: 'Packs y bultos',
    descripcion: 'Comprá por bulto y vendé por pack o por unidad, todo con el mismo stock.',
  },
  recargas_servicios: {
    id: 'recargas_servicios',
    nombre: 'Recargas y pago de servicios',
    descripcion: 'Cobrá recargas y pagos de servicios en la misma caja y sabé cuánto te dejan.',
  },
  precio_cuotas: {
    id: 'precio_cuotas',
    nombre: 'Precio en cuotas',
    descripcion: 'Mostrale al cliente cuánto paga por cuota con tarjeta, con el recargo ya incluido.',
  },
  cambio_sin_ticket: {
    id: 'cambio_sin_ticket',
    nombre: 'Cambio sin ticket',
    descripcion: 'Aceptá cambios aunque el cliente haya perdido el ticket, a un precio que te cuida.',
    requiere: ['cambios_devoluciones'],
  },
  encargos: {
    id: 'encargos',
    nombre: 'Encargos de clientes',
    descripcion: 'Anotá lo que te encargan y avisale al cliente cuando llega.',
    pantallas: [
      { id: 'encargos', titulo: 'Encargos', icono: 'encargos', modulo: 'encargos', grupo: 'principal', orden: 52, construida: true, esencial: ['ferreteria'] },
    ],
    modulos: [
      { id: 'encargos', nombre: 'Encargos', ayuda: 'Ver los encargos de clientes. Con "editar" puede anotarlos y avisarles cuando llegan.' },
    ],
  },
  calculadora_materiales: {
    id: 'calculadora_materiales',
    nombre: 'Calculadora de materiales',
    descripcion: 'Calculá cuánto material lleva un trabajo y vendé la cantidad justa.',
    pantallas: [
      { id: 'calculadora', titulo: 'Calculadora de materiales', icono: 'calculadora', modulo: 'productos', grupo: 'principal', orden: 54, construida: true },
    ],
  },
  lista_mostrador: {
    id: 'lista_mostrador',
    nombre: 'Lista de precios para el mostrador',
    descripcion: 'Imprimí una lista de precios para tener a mano en el mostrador.',
  },
  sin_ventas: {
    id: 'sin_ventas',
    nombre: 'Lo que no se vende',
    descripcion: 'Enterate de qué mercadería está parada, para liquidarla o no volver a comprarla.',
  },
  a_prueba: {
    id: 'a_prueba',
    nombre: 'Prendas a prueba',
    descripcion: 'Dejá que se lleven prendas para probarse en casa y sabé quién las tiene y hasta cuándo.',
    requiere: ['variantes'],
    pantallas: [
      { id: 'a-prueba', titulo: 'A prueba', icono: 'prueba', modulo: 'a_prueba', grupo: 'principal', orden: 51, construida: true },
    ],
    modulos: [
      { id: 'a_prueba', nombre: 'Prendas a prueba', ayuda: 'Ver las prendas que se llevaron a prueba. Con "editar" puede anotarlas y cerrarlas al volver.' },
    ],
  },
  margen_bajo: {
    id: 'margen_bajo',
    nombre: 'Aviso de ganancia baja',
    descripcion: 'Enterate de qué precios te dejan menos ganancia de la que querés.',
  },
  curva_talles: {
    id: 'curva_talles',
    nombre: 'Curva de talles',
    descripcion: 'Mirá qué talles se venden más y comprá los que de verdad salen.',
    requiere: ['variantes'],
  },
  foto_en_caja: {
    id: 'foto_en_caja',
    nombre: 'Foto en la caja',
    descripcion: 'Mirá la foto de cada artículo al venderlo, para no confundir uno con otro.',
  },
  remitos: {
    id: 'remitos',
    nombre: 'Remitos de entrega',
    descripcion: 'Imprimí el remito de cada entrega y dejá anotado quién la recibió.',
  },
  recargo_medio_pago: {
    id: 'recargo_medio_pago',
    nombre: 'Recargo o descuento por medio de pago',
    descripcion: 'Sumá un recargo o hacé un descuento según cómo te pagan, sin calcular nada.',
  },
  cierre_ciego: {
    id: 'cierre_ciego',
    nombre: 'Cierre de caja a ciegas',
    descripcion: 'Hacé que tus empleados cuenten la caja sin ver cuánto debería haber, y mirá vos la diferencia.',
  },
  factura_electronica: {
    id: 'factura_electronica',
    nombre: 'Factura electrónica',
    descripcion: 'Hacé facturas de ARCA desde la misma venta, sin cargar nada dos veces.',
    pantallas: [
      { id: 'facturas', titulo: 'Facturas emitidas', icono: 'factura', modulo: 'facturacion', grupo: 'gestion', orden: 72, construida: true },
    ],
    modulos: [
      { id: 'facturacion', nombre: 'Facturación', ayuda: 'Ver las facturas emitidas. Con "editar" puede hacer notas de crédito y facturar las ventas que quedaron marcadas.' },
    ],
  },
  tiendas_online: {
    id: 'tiendas_online',
    nombre: 'Tiendas online',
    descripcion: 'Vendé en Tiendanube y Mercado Libre con el mismo stock que en el local.',
    pantallas: [
      { id: 'ventas-online', titulo: 'Ventas online', icono: 'carrito', modulo: 'ventas_online', grupo: 'principal', orden: 46, construida: true },
    ],
    modulos: [
      { id: 'ventas_online', nombre: 'Ventas online', ayuda: 'Ver las ventas de las tiendas online. Con "editar" puede prepararlas, despacharlas y cancelarlas, y publicar {productos} si también puede cambiarlos.' },
    ],
  },
  mercado_pago: {
    id: 'mercado_pago',
    nombre: 'Cobro con Mercado Pago',
    descripcion: 'Cobrá con QR o con Point desde la caja y enterate al instante de que el pago entró.',
  },
  varias_cajas: {
    id: 'varias_cajas',
    nombre: 'Varias cajas',
    descripcion: 'Vendé desde varias PC del local, todas con los mismos precios y el mismo stock.',
  },
  lectura_facturas: {
    id: 'lectura_facturas',
    nombre: 'Asistente Torvelo',
    descripcion: 'Sacales una foto a las facturas y listas de tus proveedores, y el asistente las carga por vos.',
  },
  pedidos: {
    id: 'pedidos',
    nombre: 'Pedidos de clientes',
    descripcion: 'Tomá pedidos, preparalos y entregalos, con la mercadería ya reservada.',
    requiere: ['cuenta_corriente'],
    pantallas: [
      { id: 'pedidos', titulo: 'Pedidos', icono: 'pedidos', modulo: 'pedidos', grupo: 'principal', orden: 12, construida: true, esencial: true },
    ],
    modulos: [
      { id: 'pedidos', nombre: 'Pedidos', ayuda: 'Ver los pedidos. Con "editar" puede cargarlos, cambiarlos, entregarlos y cancelarlos.' },
    ],
  },
  cheques: {
    id: 'cheques',
    nombre: 'Cartera de cheques',
    descripcion: 'Sabé qué cheques tenés, cuándo se cobran y a quién se los entregaste.',
    pantallas: [
      { id: 'cheques', titulo: 'Cheques', icono: 'cheque', modulo: 'cheques', grupo: 'gestion', orden: 58, construida: true },
    ],
    modulos: [
      { id: 'cheques', nombre: 'Cheques', ayuda: 'Ver la cartera. Con "editar" puede marcarlos depositados, entregados o rechazados.' },
    ],
  },
  reparto: {
    id: 'reparto',
    nombre: 'Reparto y rendición',
    descripcion: 'Armá el recorrido de cada chofer y controlá al volver lo que entregó y lo que cobró.',
    requiere: ['pedidos'],
    pantallas: [
      { id: 'reparto', titulo: 'Reparto', icono: 'reparto', modulo: 'reparto', grupo: 'principal', orden: 13, construida: true, esencial: true },
    ],
    modulos: [
      { id: 'reparto', nombre: 'Reparto', ayuda: 'Ver las hojas de ruta. Con "editar" puede armarlas, cerrar la carga y rendirlas.' },
      { id: 'chofer', nombre: 'Repartir con el celular', ayuda: 'Vincular su celular para ver su recorrido del día, con la foto y el mapa de cada local, y anotar lo que entregó y cobró.' },
    ],
  },
  envases: {
    id: 'envases',
    nombre: 'Envases retornables',
    descripcion: 'Sabé cuántos cajones, botellas o bidones tuyos tiene cada cliente.',
  },
  preventistas: {
    id: 'preventistas',
    nombre: 'Preventistas con el celular',
    descripcion: 'Recibí al instante los pedidos que tus vendedores toman en la calle con el celular.',
    requiere: ['pedidos'],
    modulos: [
      { id: 'preventa', nombre: 'Tomar pedidos desde el celular', ayuda: 'Vincular su celular para tomar pedidos de sus clientes en la calle.' },
    ],
  },
  calco_vehiculo: {
    id: 'calco_vehiculo',
    nombre: 'Calco con QR del vehículo',
    descripcion: 'Pegá un calco en el vehículo para que el cliente vea su próximo service y te pida turno.',
    requiere: ['vehiculos'],
  },
  panel_celular: {
    id: 'panel_celular',
    nombre: 'Ver tu comercio desde el celular',
    descripcion: 'Mirá cómo va tu comercio desde el celular, estés donde estés.',
    modulos: [
      { id: 'celular', nombre: 'Ver desde el celular', ayuda: 'Vincular su celular para mirar el comercio desde cualquier lado. Ve sólo lo que le dejan sus otros permisos.' },
    ],
  },
} as const satisfies Readonly<Record<string, Entrada>>;
