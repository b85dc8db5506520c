/*
 * Defines the shelves of a corner kiosk and then the kiosk that stocks them. Four shelves are
 * exported because the wholesaler builds its own versions from them; the other five stay private
 * to this module. For those four, the list text and the expiry flag reach the wholesaler, while
 * sale, gana, lleva and the supplier are replaced there, so retuning these affects the kiosk
 * alone. The shelves are constants read at load time and must stay above the kiosk record, or the
 * module would fail with a ReferenceError.
 */
import type { Estante } from '../lista.ts';
import { encargado, type Negocio, principiante, vendedor } from '../negocio.ts';

/**
 * The optional fourth column belongs to the whole row, not to one size: "pack 6" on the first cola
 * covers the 500 ml, 1,5 L and 2,25 L bottles alike. Six small ones at 1.900 come to 11.400 before
 * any discount. Rows without that column state no pack. Flavours are part of the variant label, so
 * the same size can appear several times in a row, as with the flavoured water, and only the full
 * label tells them apart.
 */
export const BEBIDAS: Estante = {
  categoria: 'Bebidas',
  proveedor: 'Distribuidora Río Manso',
  gana: 38,
  sale: 26,
  lleva: 2,
  vence: true,
  lista: `
    Gaseosa cola            | Burbuja Real, Tamarí    | 500 ml 1.900 / 1,5 L 3.400 / 2,25 L 4.600 | pack 6
    Gaseosa cola sin azúcar | Burbuja Real            | 500 ml 1.900 / 2,25 L 4.600
    Gaseosa lima limón      | Burbuja Real, Tamarí    | 500 ml 1.900 / 2,25 L 4.500
    Gaseosa naranja         | Burbuja Real, Tamarí    | 500 ml 1.850 / 2,25 L 4.400
    Gaseosa pomelo          | Tamarí                  | 1,5 L 3.100 / 2,25 L 4.200
    Agua tónica             | Tamarí                  | 1,5 L 3.200
    Agua mineral sin gas    | Vertiente Clara, Lluvia | 500 ml 1.300 / 1,5 L 2.100 / bidón 6 L 4.300
    Agua mineral con gas    | Vertiente Clara         | 500 ml 1.300 / 1,5 L 2.100
    Agua saborizada         | Vertiente Clara         | manzana 500 ml 1.600 / pomelo 500 ml 1.600 / pera 1,5 L 2.700
    Soda                    | Sifoncito               | 1,5 L 1.900
    Bebida isotónica        | Maratón                 | azul 500 ml 2.300 / roja 500 ml 2.300 / manzana 500 ml 2.300
    Energizante             | Rayo Azul, Pantera      | lata 250 ml 2.600 / lata 473 ml 3.500
    Jugo en cajita          | Frutilín                | naranja 200 ml 850 / manzana 200 ml 850 / multifruta 200 ml 850
    Jugo en polvo           | Frutilín                | naranja 450 / limonada 450 / durazno 450
    Leche chocolatada       | Tambo Viejo             | 200 ml 1.350`,
};

/**
 * Kept apart from the soft drinks, though both use the categoria 'Bebidas', because supplier, gana
 * and lleva differ and are set per shelf. The wholesaler also takes the two separately, with a
 * sale of its own for each. Only the lager has a pack column, so the other beers, the wines and
 * the spirits state none.
 */
export const CERVEZAS: Estante = {
  categoria: 'Bebidas',
  proveedor: 'Cervecera del Delta',
  gana: 32,
  sale: 9,
  lleva: 3,
  vence: true,
  lista: `
    Cerveza rubia       | Barranca, Federala, Tres Islas      | lata 473 ml 2.700 / botella 1 L 4.400 | pack 6
    Cerveza roja        | Barranca                            | lata 473 ml 3.100
    Cerveza negra       | Barranca                            | lata 473 ml 3.100
    Cerveza IPA         | Tres Islas                          | lata 473 ml 3.600
    Cerveza sin alcohol | Federala                            | lata 473 ml 2.900
    Vino tinto          | Finca Tres Acequias, Parral del Tío | 750 ml 5.900
    Vino tinto en caja  | Parral del Tío                      | 1 L 2.600
    Fernet              | Capitel                             | 450 ml 9.800 / 750 ml 15.200
    Aperitivo           | Rubicón                             | 750 ml 8.400`,
};

/**
 * Prices stand for the variant as written, so the loose sweet at 100 is the cheapest row here and
 * has no brand; its column is left blank between the bars. Where a row names several brands, the
 * prices are given once for all of them: a plain alfajor is 1.300 whichever of the three is
 * chosen. A brand with a different price needs a row of its own.
 */
export const GOLOSINAS: Estante = {
  categoria: 'Golosinas',
  proveedor: 'Mayorista El Caramelo',
  gana: 55,
  sale: 30,
  lleva: 3,
  vence: true,
  lista: `
    Alfajor simple        | Don Braulio, Sol de Tandil, Merengada | negro 1.300 / blanco 1.300
    Alfajor triple        | Don Braulio, Sol de Tandil            | negro 2.100 / blanco 2.100
    Alfajor de maicena    | Sol de Tandil                         | 1.200
    Alfajor de arroz      | Campo Liviano                         | dulce de leche 1.150 / limón 1.150
    Chocolate con leche   | Cacaotal, Merengada                   | 25 g 1.400 / 100 g 4.900
    Chocolate con maní    | Cacaotal                              | 25 g 1.500 / 100 g 5.200
    Chocolate blanco      | Cacaotal                              | 25 g 1.400 / 100 g 4.900
    Chocolatín            | Merengada                             | 650
    Bocadito de chocolate | Merengada                             | dulce de leche 700 / frutilla 700
    Oblea bañada          | Tirolina                              | 900
    Barra de cereal       | Campo Liviano                         | frutilla 1.050 / chocolate 1.050 / maní 1.050
    Turrón de maní        | El Buen Pregón                        | 450
    Postre de maní        | El Buen Pregón                        | 25 g 500 / 110 g 1.900
    Confites de chocolate | Lunitas                               | 40 g 1.500
    Garrapiñada           | El Buen Pregón                        | 80 g 1.400
    Caramelos masticables | Tuttín                                | frutales 850 / menta 850
    Caramelo suelto       |                                       | 100
    Pastillas             | Brisa Fuerte                          | menta 950 / eucalipto 950 / frutilla 950
    Chicle                | Brisa Fuerte, Globín                  | menta 800 / tutti frutti 800
    Chupetín              | Tuttín                                | 350
    Gomitas               | Osito Marino                          | frutales 30 g 900 / ácidas 30 g 900 / eucalipto 30 g 900`,
};

/**
 * The only exported shelf here whose categoria changes at the wholesaler, which files it under
 * 'Golosinas'. Renaming 'Snacks' therefore affects the kiosk alone, while a change to the rows or
 * their prices reaches both. It has the same supplier as the sweets but stays a separate shelf,
 * with a lower gana, 45 against 55, and a smaller lleva.
 */
export const SNACKS: Estante = {
  categoria: 'Snacks',
  proveedor: 'Mayorista El Caramelo',
  gana: 45,
  sale: 11,
  lleva: 2,
  vence: true,
  lista: `
    Papas fritas         | Crocantina, La Rejilla | clásicas 40 g 1.500 / clásicas 140 g 4.300 / jamón serrano 85 g 3.000
    Chizitos             | La Rejilla             | 45 g 1.200 / 180 g 3.400
    Palitos salados      | La Rejilla             | 50 g 950 / 170 g 2.500
    Nachos               | Crocantina             | queso 90 g 2.900
    Maní salado          | El Buen Pregón         | 60 g 1.100 / 200 g 2.900
    Galletitas dulces    | Anita, Merengada       | surtidas 400 g 3.900 / vainilla 150 g 1.500
    Galletitas rellenas  | Anita                  | chocolate 120 g 1.700 / frutilla 120 g 1.700
    Galletitas con chips | Anita                  | 120 g 2.100
    Galletitas de agua   | Molino Chico           | 300 g 1.900
    Bizcochitos de grasa | Molino Chico           | 200 g 1.700
    Magdalenas           | Molino Chico           | 250 g 2.600`,
};

/**
 * Has the lowest gana in the kiosk, 12, alongside its third-highest sale, 19. It sets neither
 * lleva nor vence, both of which a shelf may omit. Take care with labels that are bare numbers: in
 * "10 2.900" the 10 is the size of the pack and 2.900 the price, so the last number is the one to
 * edit when the price changes.
 */
const CIGARRERIA: Estante = {
  categoria: 'Cigarrería',
  proveedor: 'Tabacalera Paraná Distribución',
  gana: 12,
  sale: 19,
  lista: `
    Cigarrillos            | Boulevard, Montaraz, Quince | box 20 5.400 / común 20 5.100 / 10 2.900
    Cigarrillos mentolados | Boulevard                   | box 20 5.600
    Tabaco para armar      | Chacarero                   | 50 g 9.800
    Papel para armar       | Hojita                      | 1.300
    Filtros                | Hojita                      | bolsa 1.500
    Encendedor             | Chispita                    | común 1.200 / electrónico 1.600
    Fósforos               | Chispita                    | caja 350`,
};

/**
 * One of three kiosk shelves with the categoria 'Almacén', and the only one of them marked vence.
 * The flag covers the whole shelf, so a product that doesn't expire would need to go on another
 * one. Different sizes carry their own prices instead of being scaled: 500 g of yerba costs 3.200
 * and 1 kg costs 5.900, less than twice as much.
 */
const ALMACEN: Estante = {
  categoria: 'Almacén',
  proveedor: 'Distribuidora Don Anselmo',
  gana: 32,
  sale: 7,
  vence: true,
  lista: `
    Yerba mate        | Monte Carayá, La Tranquera | 500 g 3.200 / 1 kg 5.900
    Azúcar            | Ingenio Chico              | 1 kg 1.600
    Café instantáneo  | Aldea Negra                | 50 g 4.200
    Té                | Las Hebras                 | 25 saquitos 1.400
    Leche entera      | Tambo Viejo                | sachet 1 L 2.000
    Fideos            | Molino Chico               | tallarín 500 g 1.700 / mostachol 500 g 1.700
    Arroz             | Estero Grande              | 500 g 1.300 / 1 kg 2.300
    Puré de tomate    | La Quinta de Rosa          | 520 g 1.300
    Mayonesa          | Salsera                    | 250 g 1.900
    Aceite de girasol | Girasoles del Oeste        | 900 ml 3.400
    Pan lactal        | Horno Alegre               | blanco 3.300
    Dulce de leche    | Tambo Viejo                | 250 g 2.500
    Atún al natural   | Mar de Fondo               | 170 g 3.100`,
};

/**
 * Packs are priced whole: "x 2 2.400" works out at 1.200 a battery and "x 4 4.300" at 1.075.
 * Multiplying such a price by the number in the label would count the pack twice. The shelf has no
 * vence, so anything added here goes without that mark, the painkillers included.
 */
const VARIOS: Estante = {
  categoria: 'Varios',
  proveedor: 'Librería y Bazar Mitre',
  gana: 70,
  sale: 4,
  lista: `
    Pilas AA              | Voltín     | x 2 2.400 / x 4 4.300
    Pilas AAA             | Voltín     | x 2 2.400
    Cable USB             | Conectate  | tipo C 1 m 5.900 / micro 1 m 4.500
    Auriculares           | Conectate  | 6.800
    Lapicera              | Trazo Fino | azul 700 / negra 700
    Preservativos         | Cuidate    | x 3 2.900
    Pañuelos descartables | Nubecita   | 850
    Toallitas femeninas   | Nubecita   | x 8 1.900
    Analgésico            | Alivial    | tira x 10 2.600
    Curitas               | Alivial    | x 10 1.500
    Máquina de afeitar    | Filosa     | descartable 1.400
    Hielo                 |            | bolsa 3 kg 2.800`,
};

/**
 * Marked servicio like the detailing shop's work, but unlike that work it also has a supplier, a
 * gana of 80 and a sale of 8, so the flag doesn't imply that those are missing or zero. The brand
 * column is blank in every row, with both bars kept so that prices stay in the third column.
 */
const AL_PASO: Estante = {
  categoria: 'Almacén',
  proveedor: 'Panadería La Espiga Dorada',
  gana: 80,
  sale: 8,
  lleva: 2,
  servicio: true,
  lista: `
    Café con leche para llevar  |  | 2.400
    Café chico para llevar      |  | 1.800
    Medialuna                   |  | 800
    Sándwich de miga            |  | simple 1.300 / triple 2.400
    Pebete de jamón y queso     |  | 3.600
    Empanada                    |  | 1.900
    Agua caliente para el termo |  | 600`,
};

/**
 * Priced by weight, so the rows give no sizes: 17.900 is the price of a whole kilo of ham, and 250
 * g come to 4.475. Since unidad holds for the entire shelf, something sold by the piece can't be
 * added here without its price being read as per kilo. That is also what keeps these goods apart
 * from the rest of 'Almacén', even though one supplier serves both shelves.
 */
const FIAMBRERIA: Estante = {
  categoria: 'Almacén',
  proveedor: 'Distribuidora Don Anselmo',
  gana: 45,
  sale: 4,
  unidad: 'kg',
  lista: `
    Jamón cocido   | Los Robledales | 17.900
    Queso de barra | Tambo Viejo    | 14.500
    Salame milán   | Los Robledales | 21.500
    Pan francés    |                | 3.200`,
};

/**
 * The shares in pagan add up to 100 and should still do so after an edit. The sale figures add up
 * to 118, so adding a shelf doesn't require trimming the others to reach a fixed total. Hours may
 * have minutes, as in '7:30-22', and this shop also opens on Sundays, a key the other shops leave
 * out. All four peak hours fall within the opening hours of each day; the first, 10, is the very
 * hour the shop opens on Sunday, so a later opening would leave it outside.
 */
export const KIOSCO: Negocio = {
  comercio: 'Kiosco La Esquina',
  domicilio: 'Av. San Martín 1204, Villa Elisa',
  dueno: 'Marta Giménez',
  empleados: [encargado('Ezequiel Ramírez'), vendedor('Sofía Leguizamón'), principiante('Tomás Barreto')],
  horario: { semana: '7:30-22', sabado: '9-23:30', domingo: '10-22' },
  picos: [10, 13, 18, 20],
  ventasPorDia: 85,
  renglones: 1.9,
  pagan: { efectivo: 46, qr: 27, debito: 9, transferencia: 13, credito: 2, cuenta: 3 },
  clientes: 45,
  estantes: [GOLOSINAS, BEBIDAS, CIGARRERIA, SNACKS, CERVEZAS, AL_PASO, ALMACEN, FIAMBRERIA, VARIOS],
};
