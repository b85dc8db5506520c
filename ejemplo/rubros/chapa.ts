/*
 * Plain data for a body and paint shop that sells materials and parts beside its own labour. Six
 * shelves carry goods, from three suppliers with two shelves each, whose names are spelled alike
 * in both places. The seventh carries the jobs: it is marked `servicio`, names no supplier or
 * `gana`, and has `sale` at 0. Its rows keep the empty brand cell, so that the price stays in the
 * third place as on the other shelves. The two employees made with `vendedor` hold the same
 * permissions object, not a copy each.
 */
import { encargado, type Negocio, vendedor } from '../negocio.ts';

/**
 * Few sales with many lines: 3 a day of 3.4 lines make about 10 lines. The shares in `pagan` add
 * up to 100, with 15 of them on credit. Peak hours have to fall within the opening hours to mean
 * anything: 9, 12 and 17 fit the week's 8 to 17:30, while on Saturday, which ends at 12:30, only
 * the first two do. There is no `domingo`, so it stays closed that day. In the lists a comma marks
 * decimals and a dot thousands: "con catalizador 1,5 L 98.900" is a litre and a half at 98900. The
 * first kind may go without a label, as the mask's 32.900 beside its "repuesto".
 */
export const CHAPA: Negocio = {
  comercio: 'Chapa y Pintura Don Mario',
  domicilio: 'Av. Calchaquí 4410, Quilmes Oeste',
  dueno: 'Mario Santángelo',
  empleados: [encargado('Diego Santángelo'), vendedor('Yanina Cuello'), vendedor('Ariel Montiel')],
  horario: { semana: '8-17:30', sabado: '9-12:30' },
  picos: [9, 12, 17],
  ventasPorDia: 3,
  renglones: 3.4,
  pagan: { transferencia: 42, efectivo: 24, credito: 13, debito: 6, cuenta: 15 },
  clientes: 90,
  estantes: [
    {
      categoria: 'Pinturas',
      proveedor: 'Color Automotor Sur',
      gana: 40,
      sale: 18,
      lista: `
        Base bicapa             | Cromauto, Carrocolor | blanco 1 L 64.900 / gris plata 1 L 69.900 / negro 1 L 64.900 / rojo 1 L 79.900 / azul 1 L 72.900
        Esmalte poliuretánico   | Cromauto             | blanco 1 L 54.900 / negro 1 L 54.900
        Barniz alto sólido      | Cromauto, Carrocolor | con catalizador 1,5 L 98.900 / con catalizador 5 L 298.900
        Diluyente poliuretánico | Carrocolor           | 1 L 13.900 / 5 L 58.900
        Retoque en aerosol      | Cromauto, Carrocolor | blanco 16.900 / negro 16.900 / gris plata 16.900 / barniz 15.900
        Preparación de color    |                      | 100 ml 14.900 / 250 ml 29.900
        Pintura para plásticos  | Carrocolor           | negro texturado 24.900
        Antigravilla            | Carrocolor           | 1 L 26.900`,
    },
    {
      categoria: 'Masillas y fondos',
      proveedor: 'Color Automotor Sur',
      gana: 42,
      sale: 13,
      lista: `
        Masilla poliéster        | Lijafina, Rellenol | 1 kg 17.900 / 4 kg 59.900
        Masilla con fibra        | Rellenol, Lijafina | 1 kg 23.900
        Masilla plástica         | Rellenol           | 500 g 12.900
        Fondo poliuretánico      | Cromauto           | 1 L 44.900 / 4 L 159.900
        Promotor de adherencia   | Carrocolor         | 500 ml 24.900
        Wash primer              | Cromauto           | 1 L 39.900
        Sellador de carrocería   | Rellenol           | cartucho 16.900
        Catalizador para masilla | Rellenol           | 2.900`,
    },
    {
      categoria: 'Abrasivos',
      proveedor: 'Abrasivos Industriales Wilde',
      gana: 60,
      sale: 20,
      lleva: 10,
      lista: `
        Lija al agua            | Lijafina, Granito | grano 220 1.100 / grano 400 1.100 / grano 800 1.200 / grano 1500 1.500 / grano 2000 1.600
        Disco con velcro 150 mm | Lijafina, Granito | grano 80 1.300 / grano 120 1.300 / grano 240 1.300 / grano 400 1.400
        Taco para lijar         | Granito           | 8.900
        Pasta de pulir          | Espejada          | corte 32.900 / terminación 34.900
        Pad de lana             | Espejada          | 18.900
        Pad de espuma           | Espejada          | 14.900`,
    },
    {
      categoria: 'Repuestos de carrocería',
      proveedor: 'Autopartes La Tablada',
      gana: 32,
      sale: 10,
      lista: `
        Paragolpes delantero  | Silueta, Carenar | compacto 149.900 / sedán 189.900 / pickup 289.900
        Paragolpes trasero    | Silueta, Carenar | compacto 139.900 / sedán 179.900
        Guardabarros          | Silueta, Carenar | derecho 98.900 / izquierdo 98.900
        Capot                 | Silueta          | compacto 249.900 / sedán 319.900
        Guardaplast           | Silueta          | delantero 29.900
        Espejo retrovisor     | Silueta, Carenar | manual 59.900 / eléctrico 119.900
        Manija exterior       | Silueta          | 24.900
        Grampas para paneles  |                  | x 10 4.900
        Moldura de puerta     | Silueta          | 21.900
        Rejilla de paragolpes | Silueta          | 24.900
        Soporte de paragolpes | Silueta          | 19.900
        Burlete de puerta     | Silueta          | 32.900
        Emblema               | Silueta          | 14.900`,
    },
    {
      categoria: 'Ópticas y faros',
      proveedor: 'Autopartes La Tablada',
      gana: 35,
      sale: 7,
      lista: `
        Óptica          | Faroluz, Carenar | derecha 149.900 / izquierda 149.900
        Faro trasero    | Faroluz, Carenar | derecho 89.900 / izquierdo 89.900
        Faro antiniebla | Faroluz          | 44.900
        Luz de patente  | Faroluz          | 8.900
        Giro lateral    | Faroluz          | 11.900`,
    },
    {
      categoria: 'Insumos',
      proveedor: 'Abrasivos Industriales Wilde',
      gana: 55,
      sale: 14,
      lleva: 4,
      lista: `
        Cinta de enmascarar   | Pegalisto, Abrasur | 18 mm 2.600 / 24 mm 3.400 / 48 mm 5.900
        Papel para enmascarar |                    | rollo 45 cm 18.900
        Film para enmascarar  |                    | 4 m x 150 m 49.900
        Barbijo con filtro    | Respiral           | 32.900 / repuesto 9.900
        Guantes de nitrilo    | Respiral           | x 100 19.900
        Trapo                 |                    | bolsa 5 kg 17.900
        Vaso medidor          |                    | 600 ml 900
        Desengrasante         | Carrocolor         | 1 L 15.900
        Overol descartable    | Respiral           | 9.900
        Antiparras            | Respiral           | 7.900
        Paleta para masilla   |                    | 1.900
        Tela de polvo         | Espejada           | 3.900
        Alambre de soldar     | Chispón            | 1 kg 29.900
        Electrodos            | Chispón            | 2,5 mm x 1 kg 17.900`,
    },
    {
      categoria: 'Servicios',
      sale: 0,
      servicio: true,
      lista: `
        Pintura de paragolpes     |  | 190.000
        Pintura de puerta         |  | 230.000
        Pintura de guardabarros   |  | 180.000
        Pintura de capot          |  | 290.000
        Pintura de techo          |  | 310.000
        Pintura completa          |  | 2.900.000
        Sacabollos por abolladura |  | chica 45.000 / mediana 80.000
        Reparación de plástico    |  | 90.000
        Pulido de ópticas         |  | 48.000
        Retoque de rayón          |  | 60.000
        Desarme y armado          |  | 55.000`,
    },
  ],
};
