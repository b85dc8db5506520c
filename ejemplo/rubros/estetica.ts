/*
 * Describes a car detailing business that sells both work and goods. Its services are written
 * inside the business record, while the two shelves of goods are constants of their own that the
 * record takes in at the end of its list. Those constants must stay above the record, because it
 * reads them as soon as the module loads. They are exported and shared by reference, so a change
 * to one shows in every business that stocks it.
 */
import type { Estante } from '../lista.ts';
import { encargado, type Negocio, vendedor } from '../negocio.ts';

/**
 * Rows have the name, the brands separated by commas, and the variants separated by a slash with
 * spaces around it. In each variant the price comes last and anything before it is the label,
 * which may hold numbers too: "secado 60 x 90 15.900" is a 60 x 90 cloth at 15.900, and "x 2
 * 4.900" is a pair at 4.900. A row with a lone price, such as the wash mitt, has no label.
 */
export const PARA_EL_AUTO: Estante = {
  categoria: 'Productos de limpieza',
  proveedor: 'Química del Automotor',
  gana: 60,
  sale: 15,
  lista: `
    Shampoo con cera         | Brillauto, Espejada | 500 ml 8.900 / 1 L 14.900 / 5 L 49.900
    Cera líquida             | Espejada, Brillauto | 500 ml 16.900
    Cera en pasta            | Espejada            | 300 g 24.900
    Silicona para interiores | Brillauto, Espejada | 500 ml 11.900
    Revividor de plásticos   | Brillauto, Espejada | 500 ml 15.900
    Renovador de cubiertas   | Brillauto, Espejada | 500 ml 9.900 / 5 L 42.900
    Limpiavidrios            | Brillauto, Espejada | 500 ml 6.900
    Limpiatapizados          | Brillauto, Espejada | 500 ml 12.900
    Acondicionador de cuero  | Espejada            | 500 ml 21.900
    Descontaminante ferroso  | Espejada            | 500 ml 19.900
    Quitainsectos            | Brillauto, Espejada | 500 ml 9.900
    Paño de microfibra       | Felpudo, Espejada   | 40 x 40 4.900 / secado 60 x 90 15.900
    Guante de lavado         | Felpudo             | 9.900
    Cepillo para llantas     | Felpudo             | 11.900
    Clay bar                 | Espejada            | 100 g 18.900
    Pasta de pulir           | Espejada            | 250 g 22.900
    Sellador sintético       | Espejada            | 500 ml 29.900
    Limpia llantas           | Brillauto           | 500 ml 12.900
    Aplicador de espuma      | Felpudo             | x 2 4.900
    Pincel para detalles     | Felpudo             | 7.900
    Balde con rejilla        | Felpudo             | 24.900
    Pulverizador             | Brillauto           | 6.900`,
};

/**
 * The constant holds more than scents: sunshades, seat covers and a vacuum cleaner are here too,
 * which is why its categoria is the wider 'Accesorios'. A price covers the whole variant, so
 * "juego x 4 34.900" is 34.900 for the set of four mats, not for each mat.
 */
export const PERFUMES: Estante = {
  categoria: 'Accesorios',
  proveedor: 'Autoaccesorios Once',
  gana: 90,
  sale: 10,
  lista: `
    Perfumina colgante   | Aromauto, Pinarcito | pino 2.400 / vainilla 2.400 / auto nuevo 2.400 / coco 2.400
    Perfume en aerosol   | Aromauto, Pinarcito | auto nuevo 7.900 / frutos rojos 7.900
    Difusor para rejilla | Aromauto            | 6.900
    Parasol              | Cabina              | 12.900
    Soporte para celular | Cabina              | 11.900
    Cargador para auto   | Cabina              | 13.900
    Cubreasientos        | Cabina, Rutera      | juego 64.900
    Alfombra             | Cabina, Rutera      | juego x 4 34.900
    Organizador de baúl  | Cabina              | 26.900
    Cubrevolante         | Cabina, Rutera      | 14.900
    Portapatente         | Cabina              | 7.900
    Aspiradora para auto | Cabina              | 59.900
    Funda para auto      | Rutera              | 84.900`,
};

/**
 * The four service shelves have sale 0 and no proveedor or gana, so only the two shelves of goods
 * carry weight there, 15 and 10. Service rows leave the brand column empty but keep both bars;
 * dropping one would move the price into the brand's place. The prices of the wash passes are
 * typed in, not worked out: four exterior washes cost 68.000 against 4 x 22.000 = 88.000 one by
 * one, and four full ones 108.000 against 136.000. Changing a wash price therefore means looking
 * at its pass as well.
 */
export const ESTETICA: Negocio = {
  comercio: 'Espejo Detailing',
  domicilio: 'Av. Fondo de la Legua 1290, Martínez',
  dueno: 'Sebastián Lombardi',
  empleados: [encargado('Camila Robles'), vendedor('Franco Peralta'), vendedor('Iván Sequeira')],
  horario: { semana: '9-18', sabado: '9-15' },
  picos: [10, 13, 17],
  ventasPorDia: 4,
  renglones: 1.6,
  pagan: { transferencia: 34, efectivo: 22, credito: 17, debito: 10, qr: 11, cuenta: 6 },
  clientes: 110,
  estantes: [
    {
      categoria: 'Lavados',
      sale: 0,
      servicio: true,
      lista: `
        Lavado exterior  |  | 22.000
        Lavado completo  |  | 34.000
        Lavado con cera  |  | 44.000
        Lavado de motor  |  | 32.000
        Lavado de chasis |  | 36.000
        Lavado de moto   |  | 18.000`,
    },
    {
      categoria: 'Pulidos y tratamientos',
      sale: 0,
      servicio: true,
      lista: `
        Pulido y abrillantado     |  | 190.000
        Corrección de pintura     |  | 340.000
        Tratamiento acrílico      |  | 220.000
        Tratamiento cerámico      |  | 1 año 390.000 / 3 años 590.000 / 5 años 790.000
        Pulido de ópticas         |  | 49.000
        Descontaminado            |  | 68.000
        Hidrofugado de parabrisas |  | 29.000`,
    },
    {
      categoria: 'Interiores',
      sale: 0,
      servicio: true,
      lista: `
        Limpieza de tapizados |  | 110.000
        Limpieza de butaca    |  | 24.000
        Tratamiento de cuero  |  | 130.000
        Ozono                 |  | 26.000
        Limpieza de techo     |  | 38.000
        Sacado de pelos       |  | 22.000`,
    },
    {
      categoria: 'Abonos',
      sale: 0,
      servicio: true,
      lista: `
        Abono 4 lavados exteriores |  | 68.000
        Abono 4 lavados completos  |  | 108.000`,
    },
    PARA_EL_AUTO,
    PERFUMES,
  ],
};
