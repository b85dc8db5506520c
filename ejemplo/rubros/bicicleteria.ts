/*
 * Plain data for a bicycle shop: who works there, when it opens, how it sells and what its shelves
 * hold. Five shelves carry goods; the sixth, the workshop, carries labour, so it is marked
 * `servicio` and has neither `proveedor` nor `gana`. The only calls are those that join a name
 * with its permissions: `encargado` gives the wider set and `vendedor` the employee's usual one.
 * Those sets are shared objects, so changing one in place would change it for everybody who has
 * it; `conPermisos` builds a new one instead.
 */
import { encargado, type Negocio, vendedor } from '../negocio.ts';

/**
 * A row of `lista` reads name | brands | price | sizes · colours. Brands may be blank, but their
 * bars stay, as in the brake cable's row. Dots in a price group thousands. Where an article comes
 * in several kinds, " / " with spaces parts them and the price ends each: "26 x 1.95 29.900" is
 * the kind 26 x 1.95 at 29900, while the bare slash of "6/7 velocidades" belongs to the name. A
 * last cell that opens with "·" has colours and no sizes. The shares in `pagan` add up to 100, and
 * 16 sales of 1.9 lines make about 30 lines a day.
 */
export const BICICLETERIA: Negocio = {
  comercio: 'Bicicletería Pedal Sur',
  domicilio: 'Calle 12 N.º 1480, La Plata',
  dueno: 'Andrés Iriarte',
  empleados: [encargado('Florencia Nievas'), vendedor('Ramiro Escudero')],
  horario: { semana: '9-13 16-20', sabado: '9-14' },
  picos: [11, 18],
  ventasPorDia: 16,
  renglones: 1.9,
  pagan: { efectivo: 29, transferencia: 24, credito: 21, debito: 12, qr: 10, cuenta: 4 },
  clientes: 100,
  estantes: [
    {
      categoria: 'Bicicletas',
      proveedor: 'Rodados Zona Sur',
      gana: 38,
      sale: 4,
      lista: `
        Bicicleta MTB 29 21 velocidades | Quebrada, Cuesta | 689.000 | S M L · negro, azul
        Bicicleta MTB 29 hidráulica     | Quebrada         | 1.190.000 | M L · negro, rojo
        Bicicleta paseo 26              | Costanera        | 489.000 | · celeste, crema, negro
        Bicicleta plegable 20           | Costanera        | 629.000 | · gris, blanco
        Bicicleta de ruta               | Puerto Viento    | 1.890.000 | 52 54 56 · negro
        Bicicleta infantil rodado 12    | Pulguita         | 229.000 | · rosa, azul
        Bicicleta infantil rodado 16    | Pulguita         | 269.000 | · rosa, rojo
        Bicicleta infantil rodado 20    | Quebrada         | 359.000 | · verde, lila
        Bicicleta eléctrica             | Costanera        | 2.490.000 | M L · negro
        Triciclo de carga               | Costanera        | 890.000`,
    },
    {
      categoria: 'Cubiertas y cámaras',
      proveedor: 'Bicipartes Mayorista',
      gana: 55,
      sale: 27,
      lleva: 2,
      lista: `
        Cámara                   | Inflada, Cuesta | rodado 12 6.900 / rodado 16 7.400 / rodado 20 7.900 / rodado 26 8.400 / rodado 28 8.900 / rodado 29 9.400
        Cubierta                 | Ripio, Inflada  | 26 x 1.95 29.900 / 29 x 2.10 38.900 / 20 x 1.75 21.900 / 28 x 700 32.900
        Cubierta MTB competición | Ripio           | 29 x 2.25 79.900
        Parches                  | Inflada         | caja 3.400
        Líquido antipinchaduras  | Inflada         | 250 ml 14.900
        Cinta antipinchaduras    | Inflada         | par 18.900`,
    },
    {
      categoria: 'Repuestos',
      proveedor: 'Bicipartes Mayorista',
      gana: 60,
      sale: 28,
      lista: `
        Cadena                     | Eslabón, Cadenal   | 6/7 velocidades 14.900 / 8 velocidades 18.900 / 9 velocidades 27.900 / 10 velocidades 36.900
        Piñón a rosca              | Eslabón            | 6 velocidades 19.900 / 7 velocidades 21.900
        Cassette                   | Eslabón            | 8 velocidades 42.900 / 9 velocidades 54.900
        Plato y palanca            | Eslabón            | simple 38.900 / triple 49.900
        Descarrilador trasero      | Cambiato           | 7 velocidades 24.900 / 9 velocidades 58.900
        Manija de cambio           | Cambiato           | 3 x 7 29.900
        Patines de freno           | Frenol, Pinza Roja | par 4.900
        Pastillas de freno a disco | Frenol, Pinza Roja | par 11.900
        Disco de freno             | Frenol             | 160 mm 18.900
        Cable de freno             |                    | 1.900
        Cable de cambio            |                    | 1.900
        Forro de cable             |                    | por metro 1.400
        Pedales                    | Cuesta, Pedalín    | plásticos 12.900 / aluminio 24.900
        Asiento                    | Sillín Sur, Cuesta | MTB 24.900 / paseo 29.900 / gel 36.900
        Caño de asiento            | Sillín Sur         | 27,2 mm 17.900
        Puños                      | Cuesta             | 8.900
        Manubrio                   | Cuesta             | recto 21.900
        Rayo                       |                    | 350
        Rueda completa             | Cuesta             | 26 delantera 42.900 / 29 trasera 69.900
        Caja pedalera              | Eslabón            | 16.900
        Stem                       | Cuesta             | 16.900
        Juego de dirección         | Cuesta             | 18.900
        Horquilla con suspensión   | Cuesta             | 119.900
        Maza                       | Cuesta             | delantera 16.900 / trasera 24.900
        Cierre rápido              | Cuesta             | 8.900
        Palanca de freno           | Frenol             | par 14.900
        Caliper a disco            | Frenol             | 32.900
        Zapatas V-brake            | Frenol             | par 6.900`,
    },
    {
      categoria: 'Accesorios',
      proveedor: 'Importadora Dos Ruedas',
      gana: 75,
      sale: 19,
      lista: `
        Casco                     | Cumbral, Pedalín    | 49.900 | M L · negro, blanco, rojo
        Candado                   | Pestillo, Traba Sur | espiral 14.900 / U 39.900 / linga con clave 21.900
        Luz delantera             | Faroluz, Lumbre     | USB 18.900
        Luz trasera               | Faroluz, Lumbre     | USB 12.900
        Inflador                  | Inflada             | de mano 14.900 / de pie 34.900
        Portacaramañola           | Pedalín             | 7.900
        Caramañola                | Pedalín             | 600 ml 9.900
        Bolso bajo asiento        | Pedalín             | 16.900
        Guardabarros              | Pedalín             | par 15.900
        Portaequipaje             | Pedalín             | 32.900
        Silla para niños          | Pulguita            | 89.900
        Rueditas estabilizadoras  | Pulguita            | 14.900
        Timbre                    | Pedalín             | 4.900
        Ciclocomputadora          | Puerto Viento       | 38.900
        Lubricante para cadena    | Eslabón             | 120 ml 11.900
        Juego de llaves Allen     | Faena               | 14.900
        Espejo                    | Pedalín             | 8.900
        Canasto                   | Costanera           | 24.900
        Pie de apoyo              | Pedalín             | 9.900
        Soporte de pared          | Pedalín             | 14.900
        Soporte para celular      | Pedalín             | 12.900
        Portabicicletas para auto | Pedalín             | 98.900
        Reflectantes              | Pedalín             | juego 4.900
        Limpiador desengrasante   | Eslabón             | 500 ml 12.900`,
    },
    {
      categoria: 'Indumentaria',
      proveedor: 'Importadora Dos Ruedas',
      gana: 85,
      sale: 6,
      lista: `
        Calza con badana    | Puerto Viento | 54.900 | S M L XL · negro
        Jersey de ciclismo  | Puerto Viento | 62.900 | S M L XL · rojo, azul, negro
        Guantes cortos      | Pedalín       | 19.900 | S M L XL · negro, gris
        Anteojos deportivos | Pedalín       | 29.900
        Zapatillas de MTB   | Puerto Viento | 189.900 | 39 40 41 42 43 44 · negro`,
    },
    {
      categoria: 'Taller',
      sale: 6,
      servicio: true,
      lista: `
        Service completo      |  | 65.000
        Service básico        |  | 38.000
        Emparchado            |  | 5.500
        Cambio de cámara      |  | 5.000
        Centrado de rueda     |  | 12.000
        Regulación de cambios |  | 12.000
        Regulación de frenos  |  | 9.000
        Armado de bicicleta   |  | 35.000
        Purgado de frenos     |  | 24.000`,
    },
  ],
};
