import type { Estante } from '../tipicos.ts';

// biome-ignore format: the lists read better as paragraphs than one name to a line
export const KIOSCO: readonly Estante[] = [
  { categoria: 'Bebidas', nombres: [
    'Gaseosa cola 500 ml', 'Gaseosa cola 1,5 L', 'Gaseosa cola 2,25 L',
    'Gaseosa cola sin azúcar 500 ml', 'Gaseosa cola sin azúcar 2,25 L',
    'Gaseosa lima limón 500 ml', 'Gaseosa lima limón 2,25 L', 'Gaseosa naranja 500 ml',
    'Gaseosa naranja 2,25 L', 'Gaseosa pomelo 500 ml', 'Gaseosa pomelo 2,25 L', 'Gaseosa en lata 354 ml',
    'Agua tónica 1,5 L', 'Soda en sifón 1,5 L', 'Agua mineral sin gas 500 ml', 'Agua mineral sin gas 1,5 L',
    'Agua mineral con gas 500 ml', 'Agua mineral con gas 1,5 L', 'Agua en bidón 6 L',
    'Agua saborizada manzana 500 ml', 'Agua saborizada pomelo 500 ml', 'Agua saborizada pomelo 1,5 L',
    'Jugo en cajita 200 ml', 'Jugo de naranja 1 L', 'Jugo en polvo 15 g', 'Bebida isotónica 500 ml',
    'Energizante lata 250 ml', 'Energizante lata 473 ml', 'Cerveza rubia lata 473 ml', 'Cerveza rubia 1 L',
    'Cerveza roja lata 473 ml', 'Cerveza negra lata 473 ml', 'Cerveza sin alcohol lata 473 ml',
    'Vino tinto 750 ml', 'Vino blanco 750 ml', 'Vino tinto en caja 1 L', 'Fernet 450 ml', 'Fernet 750 ml',
    'Aperitivo 750 ml', 'Vodka 750 ml', 'Sidra 720 ml', 'Vino espumante 750 ml',
  ] },
  { categoria: 'Golosinas', nombres: [
    'Alfajor simple negro', 'Alfajor simple blanco', 'Alfajor triple negro', 'Alfajor triple blanco',
    'Alfajor de maicena', 'Alfajor de arroz', 'Chocolate con leche 100 g', 'Chocolate blanco 100 g',
    'Chocolate con maní 100 g', 'Chocolatín', 'Huevo de chocolate con sorpresa', 'Bocadito de chocolate',
    'Oblea bañada en chocolate', 'Barra de cereal', 'Turrón de maní 25 g', 'Postre de maní 110 g',
    'Confites de chocolate 40 g', 'Maní con chocolate 80 g', 'Garrapiñada de maní 80 g',
    'Caramelos masticables', 'Caramelos de miel', 'Caramelos ácidos', 'Pastillas de menta',
    'Chicle de menta', 'Chicle globo', 'Chupetín', 'Gomitas frutales 30 g', 'Gomitas de eucalipto 30 g',
  ] },
  { categoria: 'Galletitas y snacks', nombres: [
    'Galletitas de agua 300 g', 'Galletitas de salvado 200 g', 'Galletitas dulces surtidas 400 g',
    'Galletitas de vainilla 150 g', 'Galletitas rellenas 120 g', 'Galletitas con chips 120 g',
    'Pepas de membrillo 200 g', 'Bizcochitos de grasa 200 g', 'Vainillas 150 g', 'Magdalenas 250 g',
    'Budín de vainilla 200 g', 'Papas fritas 40 g', 'Papas fritas 150 g', 'Papas fritas en tubo 120 g',
    'Palitos salados 70 g', 'Palitos de maíz 75 g', 'Nachos 80 g', 'Maní salado 100 g',
    'Mix de frutos secos 50 g', 'Pochoclo dulce 80 g', 'Tutucas 80 g',
  ] },
  { categoria: 'Cigarrillos', nombres: [
    'Cigarrillos rubios box 20', 'Cigarrillos rubios box 10', 'Cigarrillos rubios comunes 20',
    'Cigarrillos mentolados box 20', 'Cigarrillos convertibles box 20', 'Cigarrillos negros 20',
    'Tabaco para armar 30 g',
  ] },
  { categoria: 'Almacén', nombres: [
    'Yerba mate 500 g', 'Yerba mate 1 kg', 'Azúcar 1 kg', 'Café instantáneo 50 g', 'Café molido 250 g',
    'Té en saquitos x 25', 'Mate cocido en saquitos x 25', 'Fideos tallarines 500 g',
    'Arroz largo fino 1 kg', 'Harina 000 1 kg', 'Aceite de girasol 900 ml', 'Sal fina 500 g',
    'Puré de tomate 520 g', 'Atún al natural 170 g', 'Pan de molde 400 g',
  ] },
  { categoria: 'Lácteos', nombres: [
    'Leche entera 1 L', 'Leche chocolatada 1 L', 'Yogur con cereales 160 g', 'Manteca 100 g',
    'Dulce de leche 400 g',
  ] },
  { categoria: 'Varios', nombres: [
    'Encendedor', 'Fósforos', 'Papel para armar', 'Filtros para armar', 'Pilas AA x 2', 'Pilas AAA x 2',
    'Preservativos x 3', 'Pañuelos descartables x 10', 'Papel higiénico x 4', 'Toallitas femeninas x 8',
    'Alcohol en gel 60 ml', 'Bolsa de hielo 2 kg', 'Bolsa de carbón 4 kg', 'Lapicera azul',
    'Cable USB tipo C',
  ] },
];
