/*
 * Describes a gift and homeware shop as a single record whose shelves are all written in place.
 * Nothing is shared with the other shops, even where the goods match: the pack of four AA
 * batteries costs 4.300 both here and in the kiosk, but as two separate texts, so a new price has
 * to be typed in both. Every shelf is sold by the piece and none sets a unit, an expiry or a
 * service flag. Two shelves share a supplier, so a supplier's name doesn't point to just one of
 * them.
 */
import { encargado, type Negocio, vendedor } from '../negocio.ts';

/**
 * The sale figures happen to add up to exactly 100 here, as the shares in pagan do, but other
 * shops' sale figures don't, so only pagan should be held to that total. A gana of 100 on the
 * decoration shelf can't be a percentage of the selling price, since the goods would then cost
 * nothing. renglones is an average and may be fractional: 29 sales at 1.8 lines make about 52
 * lines a day. The opening hours hold two ranges split by a space, and each peak hour falls inside
 * one of them.
 */
export const GENERAL: Negocio = {
  comercio: 'Bazar y Regalos Colibrí',
  domicilio: 'San Lorenzo 772, Villa María',
  dueno: 'Patricia Aguirre',
  empleados: [encargado('Gabriela Montes'), vendedor('Lautaro Ríos')],
  horario: { semana: '9-13 17-21', sabado: '9-13 17-21' },
  picos: [11, 18, 19],
  ventasPorDia: 29,
  renglones: 1.8,
  pagan: { efectivo: 38, qr: 20, debito: 14, transferencia: 13, credito: 12, cuenta: 3 },
  clientes: 60,
  estantes: [
    {
      categoria: 'Cocina',
      proveedor: 'Bazar Mayorista Córdoba',
      gana: 70,
      sale: 30,
      lleva: 2,
      lista: `
        Vaso de vidrio       | Cristalera, Sobremesa | 300 cc 1.900 / trago largo 2.400
        Copa de vino         | Cristalera            | 3.900
        Plato playo          | Sobremesa             | 22 cm 4.900 / 26 cm 5.900
        Plato hondo          | Sobremesa             | 5.400
        Taza                 | Sobremesa             | lisa 4.900 / con frase 7.900
        Sartén antiadherente | Fogonera              | 20 cm 27.900 / 24 cm 34.900 / 28 cm 42.900
        Cacerola             | Fogonera              | 20 cm 46.900 / 24 cm 59.900
        Pava                 | Fogonera              | 2 L 34.900 / silbadora 42.900
        Juego de cubiertos   | Filosa                | 24 piezas 54.900
        Cuchillo de cocina   | Filosa                | 15 cm 9.900 / 20 cm 12.900
        Tabla de picar       |                       | madera 14.900 / plástico 8.900
        Recipiente hermético | Guardatodo, Sobremesa | 500 ml 3.900 / 1 L 5.400 / 3 L 9.900
        Colador              |                       | 5.900
        Fuente de vidrio     | Cristalera            | 2 L 21.900
        Repasador            | Felpudo               | 3.400
        Molde para budín     | Fogonera              | 8.900
        Ensaladera           | Cristalera, Sobremesa | 14.900
        Jarra                | Cristalera            | 1,5 L 11.900
        Termómetro de cocina | Filosa                | 14.900
        Pelapapas            | Filosa                | 3.900
        Abrelatas            | Filosa                | 5.900
        Destapador           | Filosa                | 4.400
        Cuchara de madera    |                       | 2.400
        Bandeja              | Sobremesa             | 12.900
        Azucarera            | Sobremesa             | 7.900
        Individual           | Felpudo               | 3.900`,
    },
    {
      categoria: 'Mate',
      proveedor: 'Artesanías del Centro',
      gana: 90,
      sale: 14,
      lista: `
        Mate         |              | de calabaza 18.900 / imperial 49.900 / de madera 15.900 / de silicona 8.900
        Bombilla     |              | recta 7.900 / pico de loro 14.900 / alpaca 29.900
        Termo        | Camino Largo | 1 L 69.900 / 1,2 L 84.900 / 750 ml 62.900
        Set matero   | Camino Largo | con bolso 79.900
        Yerbera      | Guardatodo   | 9.900
        Bolso matero | Camino Largo | 34.900`,
    },
    {
      categoria: 'Decoración',
      proveedor: 'Deco Import',
      gana: 100,
      sale: 18,
      lista: `
        Portarretrato        | Marcolindo, Colibrí Deco | 10 x 15 8.900 / 13 x 18 10.900
        Florero              | Cristalera               | chico 9.900 / grande 18.900
        Vela aromática       | Lavandal, Colibrí Deco   | vainilla 8.900 / lavanda 8.900 / coco 8.900
        Difusor con varillas | Lavandal                 | 14.900
        Sahumerio            | Lavandal                 | x 8 1.900
        Maceta               |                          | N.º 12 4.900 / N.º 16 7.900 / colgante 9.900
        Almohadón            | Felpudo                  | 17.900
        Espejo redondo       | Marcolindo               | 40 cm 38.900
        Reloj de pared       | Marcolindo               | 21.900
        Cuadro               | Marcolindo               | 30 x 40 24.900
        Planta artificial    |                          | 12.900
        Guirnalda de luces   | Lumbre                   | 5 m 9.900 / 10 m 15.900
        Farol                | Marcolindo               | 22.900
        Adorno de cerámica   |                          | 11.900
        Alfombra             | Felpudo                  | 60 x 90 24.900 / 120 x 180 69.900
        Cortina              | Felpudo                  | 34.900
        Lámpara de mesa      | Lumbre                   | 36.900
        Caja de madera       | Marcolindo               | 13.900`,
    },
    {
      categoria: 'Juguetería',
      proveedor: 'Juguetes del Litoral',
      gana: 75,
      sale: 16,
      lista: `
        Pelota            | Rebote   | N.º 3 11.900 / N.º 5 17.900
        Muñeca            | Pulguita | 24.900
        Autito            | Carrerín | 4.900 / a fricción 11.900
        Rompecabezas      | Encastre | 60 piezas 9.900 / 500 piezas 19.900
        Juego de mesa     | Encastre | memoria 12.900 / preguntas 28.900
        Cartas españolas  | Encastre | 6.900
        Bloques           | Encastre | x 50 21.900
        Burbujero         | Pulguita | 2.900
        Peluche           | Pulguita | chico 13.900 / grande 32.900
        Plastilina        | Pulguita | x 10 5.900
        Muñeco articulado | Carrerín | 18.900
        Soga para saltar  | Rebote   | 5.900
        Barrilete         | Pulguita | 7.900
        Set de playa      | Pulguita | 9.900
        Pistola de agua   | Carrerín | 8.900
        Dominó            | Encastre | 9.900
        Ajedrez           | Encastre | 24.900
        Trompo            |          | 2.900`,
    },
    {
      categoria: 'Librería',
      proveedor: 'Papelera del Norte',
      gana: 65,
      sale: 14,
      lleva: 3,
      lista: `
        Cuaderno           | Renglón    | tapa blanda 48 hojas 4.900 / tapa dura 84 hojas 9.900
        Lapicera           | Trazo Fino | azul 700 / negra 700 / roja 700
        Lápices de colores | Trazo Fino | x 12 7.900 / x 24 14.900
        Resma A4           | Renglón    | 500 hojas 11.900
        Cinta adhesiva     | Pegalisto  | 1.400
        Papel de regalo    |            | pliego 900
        Moño               |            | 600
        Bolsa de regalo    |            | chica 1.400 / grande 2.400
        Tarjeta            |            | 1.500
        Marcadores         | Trazo Fino | x 10 6.900
        Goma de borrar     | Trazo Fino | 500
        Sacapuntas         | Trazo Fino | 900
        Regla              | Trazo Fino | 20 cm 1.200
        Tijera             | Filosa     | 3.400
        Plasticola         | Pegalisto  | 1.900
        Carpeta            | Renglón    | 6.900
        Cartuchera         | Renglón    | 12.900`,
    },
    {
      categoria: 'Hogar',
      proveedor: 'Bazar Mayorista Córdoba',
      gana: 65,
      sale: 8,
      lista: `
        Toalla                 | Felpudo    | de mano 9.900 / de baño 21.900
        Juego de sábanas       | Felpudo    | 1 plaza 39.900 / 2 plazas 54.900
        Percha                 | Guardatodo | x 6 5.900
        Caja organizadora      | Guardatodo | 10 L 11.900 / 30 L 21.900
        Tender                 |            | 39.900
        Paraguas               | Llovizna   | 16.900
        Pilas AA               | Voltín     | x 4 4.300
        Escoba                 |            | 5.900
        Cesto                  | Guardatodo | 10 L 9.900
        Organizador de placard | Guardatodo | 14.900
        Funda de almohada      | Felpudo    | 8.900
        Manta                  | Felpudo    | 32.900`,
    },
  ],
};
