/*
 * Holds the figures and stock lists of an example supermarket as plain constants; the staff
 * helpers and the object spreads are evaluated once, on import. Five shelves are named and
 * exported, and SUPERMERCADO puts them in its estantes next to adapted copies of four kiosk
 * shelves and five more written in place. Each lista is text with one product per row, so the
 * order of its columns and its separators carry meaning. Given this object, abrirTienda creates
 * the owner, staff and customers and hands it on to cargarCatalogo, and vender later reads its
 * figures to shape each sale.
 */
import type { Estante } from '../lista.ts';
import { encargado, type Negocio, principiante, vendedor } from '../negocio.ts';
import { BEBIDAS, CERVEZAS, GOLOSINAS, SNACKS } from './kiosco.ts';

/**
 * A row has three columns split by pipes: the product, its brands separated by commas, and its
 * presentations separated by slashes, each ending in its price. Yerba mate thus names three brands
 * and two presentations, 500 g at 3.000 and 1 kg at 5.600. A price belongs to a presentation and
 * not to a brand, so a brand that costs something else needs a row of its own. The dot groups
 * thousands and the comma marks decimals, as in 1,5 L 4.800. In x 6 1.500 the pack count comes
 * first and the price is 1.500.
 */
export const SECOS: Estante = {
  categoria: 'Almacén',
  proveedor: 'Distribuidora Don Anselmo',
  gana: 28,
  sale: 24,
  lleva: 3,
  vence: true,
  lista: `
    Yerba mate            | Monte Carayá, La Tranquera, Mateína | 500 g 3.000 / 1 kg 5.600
    Azúcar                | Ingenio Chico, Dulce Norte          | 1 kg 1.500
    Harina 000            | Molino Chico, Trigal Blanco         | 1 kg 1.200
    Harina leudante       | Molino Chico                        | 1 kg 1.500
    Arroz largo fino      | Estero Grande, Doble Espiga         | 500 g 1.200 / 1 kg 2.100
    Fideos                | Molino Chico, Nonna Pina            | tallarín 500 g 1.500 / mostachol 500 g 1.500 / tirabuzón 500 g 1.500
    Polenta               | Maizal                              | 500 g 1.300
    Lentejas              | Doble Espiga                        | 400 g 2.200
    Puré de tomate        | La Quinta de Rosa, Huerta Roja      | 520 g 1.200
    Tomate perita en lata | La Quinta de Rosa                   | 400 g 1.700
    Arvejas               | La Quinta de Rosa                   | 300 g 1.100
    Choclo amarillo       | La Quinta de Rosa                   | 300 g 1.600
    Atún al natural       | Mar de Fondo                        | 170 g 2.900
    Caballa               | Mar de Fondo                        | 380 g 4.200
    Aceite de girasol     | Girasoles del Oeste, Pampa de Oro   | 900 ml 3.100 / 1,5 L 4.800
    Aceite de oliva       | Pampa de Oro                        | 500 ml 11.900
    Vinagre de alcohol    | Salsera                             | 500 ml 1.100
    Mayonesa              | Salsera, Cucharita                  | 250 g 1.700 / 500 g 3.000
    Ketchup               | Salsera                             | 250 g 1.800
    Mostaza               | Salsera                             | 250 g 1.500
    Sal fina              | Salinera                            | 500 g 950
    Caldo de verdura      | Cucharita                           | x 6 1.500
    Café molido           | Aldea Negra                         | 250 g 6.900 / 500 g 12.900
    Té                    | Las Hebras                          | 25 saquitos 1.300 / 50 saquitos 2.400
    Mate cocido           | Mateína                             | 25 saquitos 1.300
    Cacao en polvo        | Merengada                           | 360 g 4.300
    Mermelada             | La Quinta de Rosa                   | durazno 454 g 2.900 / frutilla 454 g 3.200
    Galletitas de agua    | Molino Chico                        | x 3 2.900
    Avena                 | Maizal                              | 400 g 2.100
    Gelatina              | Cucharita                           | frutilla 900 / cereza 900
    Pan rallado           | Trigal Blanco                       | 500 g 1.700`,
};

/**
 * The last figure of a presentation is its price, however many come before it: in 45 x 60 x 30
 * 2.200 the price is 2.200 and the rest describes the bags. A presentation can also be nothing but
 * a price, like the 900 of Esponja beside its x 3 at 2.300. Lavandina has a fourth column, pack 6,
 * which stands for the whole row and not for one of its two sizes, so it must stay behind the
 * third pipe. Unlike SECOS, this shelf leaves vence unset.
 */
export const LIMPIEZA: Estante = {
  categoria: 'Limpieza',
  proveedor: 'Química Hogar SRL',
  gana: 38,
  sale: 10,
  lleva: 2,
  lista: `
    Lavandina               | Blancura, Marejada | 1 L 1.300 / 2 L 2.300 | pack 6
    Detergente              | Burbujín, Marejada | 500 ml 2.100 / 750 ml 2.900
    Jabón líquido para ropa | Blancura, Marejada | 800 ml 4.600 / 3 L 12.900
    Jabón en polvo          | Blancura           | 800 g 4.200
    Suavizante              | Marejada           | 900 ml 2.900
    Limpiador de pisos      | Marejada           | lavanda 900 ml 2.100 / pino 900 ml 2.100 / marina 900 ml 2.100
    Limpiavidrios           | Burbujín           | gatillo 3.200
    Desengrasante           | Burbujín           | gatillo 3.900
    Esponja                 | Fregona            | 900 / x 3 2.300
    Trapo de piso           | Fregona            | 1.900
    Rollo de cocina         | Nubecita, Suavel   | x 3 2.900
    Papel higiénico         | Nubecita, Suavel   | 4 x 30 m 2.900 / 4 x 80 m 6.200
    Bolsas de residuos      | Fregona            | 45 x 60 x 30 2.200 / 60 x 90 x 10 2.600
    Insecticida             | Zancudex           | aerosol 360 ml 5.600
    Espirales               | Zancudex           | x 12 2.900`,
};

/**
 * The proveedor text is the same as in LIMPIEZA, letter for letter, so a new name has to be
 * written in both if they are to go on sharing a supplier. Both vence and lleva are left out here.
 * Words may stand before a size or in place of it: M x 30 is one presentation of Pañales at
 * 13.900, and medio is the sole one of Cepillo de dientes. Shampoo and Acondicionador have equal
 * brands, sizes and prices, but nothing ties the two rows together.
 */
export const PERFUMERIA: Estante = {
  categoria: 'Perfumería',
  proveedor: 'Química Hogar SRL',
  gana: 42,
  sale: 7,
  lista: `
    Shampoo             | Melena, Rizadita | 350 ml 4.900 / 930 ml 8.900
    Acondicionador      | Melena, Rizadita | 350 ml 4.900 / 930 ml 8.900
    Jabón de tocador    | Suavel           | 125 g 1.100 / x 3 2.900
    Desodorante         | Brisa Mar        | aerosol 150 ml 3.900 / a bolilla 2.900
    Crema dental        | Dientitos        | 90 g 2.400 / 180 g 4.200
    Cepillo de dientes  | Dientitos        | medio 2.100
    Toallitas femeninas | Nubecita         | x 8 1.700 / x 16 3.100
    Pañales             | Gateo            | M x 30 13.900 / G x 26 13.900 / XG x 24 13.900
    Toallitas húmedas   | Gateo            | x 50 2.600
    Crema para manos    | Suavel           | 3.900
    Máquina de afeitar  | Filosa           | x 2 2.900
    Algodón             | Nubecita         | 75 g 1.700`,
};

/**
 * Cheese packed at a fixed size belongs here, while cheese priced by weight is on a kg shelf of
 * SUPERMERCADO, so check what a price buys before moving a row: 3.900 is for 290 g of Queso crema,
 * 13.500 for a whole kilo of Queso de barra. A flavour can have several words, as in dulce de
 * leche 1.500 under Postrecito, and has nothing to do with the product row Dulce de leche.
 * Presentations in one row need not match in form: of the two of Yogur firme, one has a size.
 */
export const LACTEOS: Estante = {
  categoria: 'Lácteos',
  proveedor: 'Lácteos Tambo Viejo',
  gana: 24,
  sale: 15,
  lleva: 3,
  vence: true,
  lista: `
    Leche entera      | Tambo Viejo, Ordeñe | sachet 1 L 1.900 / larga vida 1 L 2.300
    Leche descremada  | Tambo Viejo         | sachet 1 L 1.900 / larga vida 1 L 2.300
    Yogur bebible     | Tambo Viejo, Ordeñe | frutilla 1 L 3.200 / vainilla 1 L 3.200
    Yogur firme       | Ordeñe              | vainilla 190 g 1.300 / con cereal 1.700
    Postrecito        | Tambo Viejo         | chocolate 1.500 / dulce de leche 1.500
    Manteca           | Tambo Viejo         | 100 g 2.100 / 200 g 3.900
    Crema de leche    | Ordeñe              | 200 ml 2.300
    Queso crema       | Tambo Viejo         | 290 g 3.900
    Queso rallado     | Ordeñe              | 40 g 1.500 / 120 g 3.900
    Dulce de leche    | Tambo Viejo         | 400 g 3.400
    Tapas de empanada | Nonna Pina          | x 12 1.900
    Tapa de tarta     | Nonna Pina          | x 2 2.100
    Ravioles          | Nonna Pina          | ricota 1 plancha 3.900`,
};

/**
 * This shelf sets vence but not lleva, the reverse of LIMPIEZA, so neither field implies the
 * other. A pack count is part of the presentation and no multiplier for the price: x 4 hamburgers
 * cost 6.900 and x 12 cost 18.900, less than three times as much, which would be 20.700.
 */
export const CONGELADOS: Estante = {
  categoria: 'Congelados',
  proveedor: 'Fríos del Puerto',
  gana: 34,
  sale: 4,
  vence: true,
  lista: `
    Hamburguesas        | La Parrillera | x 4 6.900 / x 12 18.900
    Medallones de pollo | La Parrillera | x 4 4.900
    Papas prefritas     | Surco Frío    | 700 g 5.900
    Espinaca congelada  | Surco Frío    | 500 g 3.900
    Pizza               | Nonna Pina    | muzzarella 6.900
    Helado              | Copo Alto     | 1 L 8.900 / palito 1.500
    Filet de merluza    | Mar de Fondo  | 500 g 9.900`,
};

/**
 * The copied kiosk shelves put their new values after the spread because the last one written
 * wins; placed before it, they would give way to whatever the kiosk sets. The imported shelves
 * themselves stay unchanged. The sale figures add up to 120, so they are not percentages of a
 * whole, while the pagan figures add up to 100. Products without a brand keep the empty column, so
 * that the 16.900 of Asado de tira stays in third place. Panadería appears twice because unidad
 * holds for a whole shelf: loose bread goes by the kilo, packed bread does not.
 */
export const SUPERMERCADO: Negocio = {
  comercio: 'Supermercado Los Aromos',
  domicilio: 'Av. Italia 890, Luján',
  dueno: 'Ricardo Benavídez',
  empleados: [
    encargado('Silvia Ojeda'),
    vendedor('Daiana Roldán'),
    vendedor('Gonzalo Paz'),
    principiante('Milagros Vera'),
  ],
  cajas: ['Caja 2', 'Caja 3'],
  horario: { semana: '8:30-21', sabado: '8:30-21:30', domingo: '9-13:30' },
  picos: [11, 18, 19],
  ventasPorDia: 110,
  renglones: 4.6,
  pagan: { efectivo: 38, debito: 24, qr: 20, credito: 9, transferencia: 6, cuenta: 3 },
  clientes: 90,
  estantes: [
    SECOS,
    LACTEOS,
    LIMPIEZA,
    PERFUMERIA,
    CONGELADOS,
    { ...BEBIDAS, gana: 30, sale: 13 },
    { ...CERVEZAS, gana: 28, sale: 5 },
    { ...GOLOSINAS, categoria: 'Almacén', gana: 42, sale: 4 },
    { ...SNACKS, categoria: 'Almacén', gana: 36, sale: 5 },
    {
      categoria: 'Fiambrería',
      proveedor: 'Fiambres Los Robledales',
      gana: 38,
      sale: 6,
      unidad: 'kg',
      lista: `
        Jamón cocido     | Los Robledales, La Chacra | 16.900
        Jamón crudo      | Los Robledales            | 34.900
        Queso de barra   | Tambo Viejo               | 13.500
        Queso cremoso    | Tambo Viejo, Ordeñe       | 9.900
        Queso sardo      | Ordeñe                    | 17.900
        Mortadela        | La Chacra                 | 8.900
        Salame milán     | Los Robledales            | 19.900
        Paleta cocida    | La Chacra                 | 9.900
        Aceitunas verdes |                           | 8.400`,
    },
    {
      categoria: 'Carnicería',
      proveedor: 'Frigorífico Cañada Honda',
      gana: 26,
      sale: 7,
      unidad: 'kg',
      lleva: 2,
      lista: `
        Asado de tira     |  | 16.900
        Vacío             |  | 19.500
        Nalga             |  | 18.900
        Bola de lomo      |  | 17.500
        Carne picada      |  | común 10.900 / especial 14.500
        Roast beef        |  | 13.500
        Matambre          |  | 17.900
        Chorizo           |  | 9.900
        Pollo entero      |  | 4.900
        Pata y muslo      |  | 4.500
        Suprema           |  | 10.900
        Bondiola de cerdo |  | 12.900`,
    },
    {
      categoria: 'Verdulería',
      proveedor: 'Puesto 14 del Mercado',
      gana: 60,
      sale: 11,
      unidad: 'kg',
      lleva: 2,
      lista: `
        Papa              |  | 1.200
        Cebolla           |  | 1.300
        Zanahoria         |  | 1.400
        Tomate redondo    |  | 2.900
        Tomate perita     |  | 2.600
        Lechuga           |  | criolla 3.900 / mantecosa 3.700
        Zapallo anco      |  | 1.300
        Morrón rojo       |  | 4.900
        Batata            |  | 1.900
        Acelga            |  | 2.200
        Banana            |  | 2.900
        Manzana           |  | roja 3.200 / verde 3.400
        Naranja para jugo |  | 1.500
        Mandarina         |  | 2.200
        Limón             |  | 2.400
        Durazno           |  | 3.400
        Sandía            |  | 1.100
        Palta             |  | 7.900`,
    },
    {
      categoria: 'Panadería',
      proveedor: 'Panadería La Espiga Dorada',
      gana: 50,
      sale: 6,
      unidad: 'kg',
      lista: `
        Pan francés        |  | 2.900
        Pan miñón          |  | 3.100
        Bizcochos de grasa |  | 6.900
        Facturas           |  | 9.900
        Chipá              |  | 12.900`,
    },
    {
      categoria: 'Panadería',
      proveedor: 'Panadería La Espiga Dorada',
      gana: 38,
      sale: 3,
      vence: true,
      lista: `
        Pan lactal           | Horno Alegre, Trigal Blanco | blanco 3.100 / salvado 3.400
        Pan para hamburguesa | Horno Alegre                | x 4 2.600
        Pan para pancho      | Horno Alegre                | x 6 2.600
        Budín                | Horno Alegre                | vainilla 2.900 / marmolado 2.900
        Pan dulce            | Horno Alegre                | 500 g 6.900 / 1 kg 11.900`,
    },
  ],
};
