/*
 * Defines the stock shelves of an oil-change shop and assembles them into one business record. The
 * shelves are separate constants, so that some can be exported and reused by another trade, while
 * accessories and labour are written directly in the record. The constants must stand above the
 * record, because its array reads them as soon as the module loads.
 */
import type { Estante } from '../lista.ts';
import { encargado, type Negocio, vendedor } from '../negocio.ts';

/**
 * Another business spreads this shelf and replaces only categoria and sale, so a change to
 * proveedor, gana or a row of lista reaches both shops. In a row, the last token of each
 * alternative is the price and the rest is its label: '4 L 34.900' is the label '4 L' at 34.900.
 */
export const ACEITES: Estante = {
  categoria: 'Aceites',
  proveedor: 'Lubricantes del Plata',
  gana: 35,
  sale: 26,
  lista: `
    Aceite mineral 15W40        | Motorín, Pistón Sur | 1 L 9.900 / 4 L 34.900
    Aceite semisintético 10W40  | Motorín, Pistón Sur | 1 L 13.900 / 4 L 49.900
    Aceite sintético 5W30       | Motorín, Viscol     | 1 L 21.900 / 4 L 79.900 / 5 L 96.900
    Aceite sintético 5W40       | Motorín, Viscol     | 1 L 20.900 / 4 L 76.900
    Aceite sintético 0W20       | Viscol              | 1 L 25.900 / 4 L 96.900
    Aceite diésel 15W40         | Pistón Sur, Motorín | 4 L 39.900 / 20 L 169.900
    Aceite para moto 20W50      | Motorín, Pistón Sur | 1 L 11.900
    Aceite para moto 10W40      | Viscol              | 1 L 18.900
    Aceite de caja 75W90        | Viscol              | 1 L 19.900
    Aceite de caja 80W90        | Pistón Sur          | 1 L 12.900
    Fluido para caja automática | Viscol              | 1 L 22.900
    Aceite hidráulico           | Pistón Sur          | 1 L 10.900
    Grasa de litio              | Pistón Sur, Motorín | 500 g 9.900`,
};

/**
 * Shares the category 'Aceites' with the packaged oils but needs its own shelf, since gana (60
 * against 35), unidad and lleva are set per shelf and cannot vary by row. The brand column is
 * blank yet its bars remain, which keeps the price in third position.
 */
const A_GRANEL: Estante = {
  categoria: 'Aceites',
  proveedor: 'Lubricantes del Plata',
  gana: 60,
  sale: 14,
  unidad: 'l',
  lleva: 5,
  lista: `
    Aceite semisintético 10W40 suelto |  | 10.900
    Aceite sintético 5W30 suelto      |  | 16.900
    Aceite mineral 15W40 suelto       |  | 7.900
    Refrigerante suelto               |  | 4.200`,
};

/**
 * Labels may contain numbers with a dot, so the price cannot be taken as the first number: 'para
 * motor 1.4 8.900' means the label 'para motor 1.4' and the price 8.900.
 */
export const FILTROS: Estante = {
  categoria: 'Filtros',
  proveedor: 'Filtros y Repuestos Warnes',
  gana: 55,
  sale: 28,
  lista: `
    Filtro de aceite     | Filtrosur, Filtropur | para motor 1.4 8.900 / para motor 1.6 8.900 / para motor 2.0 10.900 / para pickup diésel 18.900
    Filtro de aire       | Filtrosur, Filtropur | compacto 12.900 / sedán 14.900 / pickup 24.900
    Filtro de habitáculo | Filtrosur, Filtropur | compacto 13.900 / sedán 15.900 / con carbón 21.900
    Filtro de nafta      | Filtrosur, Filtropur | inyección 11.900
    Filtro de gasoil     | Filtrosur            | pickup 32.900 / utilitario 27.900`,
};

/**
 * A label can combine colour and size, as in 'rosa 5 L 36.900', and it can be absent, as in the
 * engine treatment, whose column holds just 15.900.
 */
export const FLUIDOS: Estante = {
  categoria: 'Refrigerantes y aditivos',
  proveedor: 'Lubricantes del Plata',
  gana: 50,
  sale: 12,
  lista: `
    Refrigerante concentrado | Polar, Frío Sur     | verde 1 L 8.900 / rojo 1 L 9.900 / rosa 5 L 36.900
    Agua destilada           | Polar               | 1 L 1.900 / 5 L 6.400
    Líquido de frenos DOT 4  | Frenol              | 200 cc 5.900 / 500 cc 11.900 / 1 L 19.900
    Limpia inyectores        | Aditiva, Pistón Sur | nafta 9.900 / diésel 10.900
    Limpiador de carburador  | Aditiva             | aerosol 12.900
    Tratamiento para motor   | Aditiva             | 15.900
    Urea para diésel         | Polar               | 10 L 24.900
    Limpiaparabrisas         | Polar               | 1 L 3.900 / 5 L 12.900`,
};

/**
 * Prices below a thousand carry no dot: '10 A 400' is the label '10 A' at 400. Fusible has no
 * brand, so its middle column stays empty instead of being dropped.
 */
const ELECTRICA: Estante = {
  categoria: 'Lámparas y escobillas',
  proveedor: 'Filtros y Repuestos Warnes',
  gana: 65,
  sale: 11,
  lleva: 2,
  lista: `
    Lámpara H7          | Faroluz, Lumbre    | 12 V 7.900 / efecto xenón 13.900
    Lámpara H4          | Faroluz, Lumbre    | 12 V 7.400
    Lámpara H1          | Faroluz            | 12 V 6.400
    Lámpara de posición | Faroluz            | 12 V 1.200 / LED 4.900
    Lámpara de stop     | Faroluz            | 1.500
    Escobilla           | Llovizna, Parabris | 16" 9.900 / 18" 10.900 / 20" 11.900 / 22" 12.900 / 24" 13.900
    Fusible             |                    | 10 A 400 / 15 A 400 / 20 A 400`,
};

/**
 * Sizes are alternatives of a single product, so one row yields five prices; '12 x 45 139.900'
 * reads as the label '12 x 45' at 139.900. The list is also reused by another business.
 */
export const BATERIAS: Estante = {
  categoria: 'Baterías',
  proveedor: 'Acumuladores Morón',
  gana: 32,
  sale: 3,
  lista: `
    Batería | Arranque, Chispazo | 12 x 45 139.900 / 12 x 65 164.900 / 12 x 75 189.900 / 12 x 90 238.900 / moto 12 x 7 54.900`,
};

/**
 * The first two shelves join under 'Aceites' through their equal categoria text. The Servicios
 * shelf sets servicio and leaves out proveedor and gana, since its rows are labour rather than
 * bought goods. The pagan shares add up to 100, so raising one means lowering another; the sale
 * figures follow no such total and add up to 99 here.
 */
export const LUBRICENTRO: Negocio = {
  comercio: 'Lubricentro Ruta 8',
  domicilio: 'Ruta 8 km 62, Pilar',
  dueno: 'Gustavo Arrieta',
  empleados: [encargado('Cristian Bogado'), vendedor('Nahuel Ferreyra'), vendedor('Rocío Arrieta')],
  horario: { semana: '8-18', sabado: '8-13' },
  picos: [9, 11, 16],
  ventasPorDia: 14,
  renglones: 3,
  pagan: { efectivo: 27, transferencia: 24, credito: 17, debito: 14, qr: 11, cuenta: 7 },
  clientes: 120,
  estantes: [
    ACEITES,
    A_GRANEL,
    FILTROS,
    FLUIDOS,
    ELECTRICA,
    BATERIAS,
    {
      categoria: 'Accesorios',
      proveedor: 'Autoaccesorios Once',
      gana: 80,
      sale: 5,
      lista: `
        Perfumina           | Aromauto  | pino 2.400 / vainilla 2.400 / auto nuevo 2.400
        Cubrevolante        | Cabina    | 14.900
        Alfombra de goma    | Cabina    | juego x 4 32.900
        Matafuego           | Extinta   | 1 kg 32.900
        Balizas             | Extinta   | par 15.900
        Cables para batería | Arranque  | 200 A 19.900
        Críquet             | Cabina    | botella 2 t 42.900
        Cera líquida        | Brillauto | 500 ml 14.900
        Shampoo para autos  | Brillauto | 1 L 8.900
        Silicona            | Brillauto | aerosol 8.900
        Paño de microfibra  | Felpudo   | 4.900
        Embudo              |           | 2.900
        Inflador de pie     | Extinta   | 32.900
        Parasol             | Cabina    | 12.900`,
    },
    {
      categoria: 'Servicios',
      sale: 0,
      servicio: true,
      lista: `
        Mano de obra cambio de aceite y filtro |  | 18.000
        Cambio de filtro de aire               |  | 5.000
        Cambio de filtro de habitáculo         |  | 8.000
        Cambio de aceite de caja               |  | 25.000
        Cambio de refrigerante                 |  | 22.000
        Colocación de batería                  |  | 9.000
        Colocación de escobillas               |  | 3.000
        Engrase general                        |  | 16.000
        Revisión de 20 puntos                  |  | 15.000`,
    },
  ],
};
