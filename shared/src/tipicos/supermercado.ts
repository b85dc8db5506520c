import type { Estante } from '../tipicos.ts';

/** What a supermarket sells besides everything a kiosk does. */
// biome-ignore format: the lists read better as paragraphs than one name to a line
export const SUPERMERCADO_EXTRA: readonly Estante[] = [
  { categoria: 'Almacén', nombres: [
    'Aceite de girasol 1,5 L', 'Aceite de maíz 900 ml', 'Aceite de oliva 500 ml',
    'Vinagre de alcohol 500 ml', 'Aceto balsámico 250 ml', 'Jugo de limón 500 ml', 'Sal gruesa 500 g',
    'Pimienta negra molida 25 g', 'Orégano 25 g', 'Pimentón dulce 25 g', 'Ají molido 25 g',
    'Caldo de verdura x 6', 'Caldo de gallina x 6', 'Sopa instantánea x 5', 'Mayonesa 475 g',
    'Ketchup 250 g', 'Mostaza 250 g', 'Salsa golf 250 g', 'Arroz doble carolina 1 kg',
    'Arroz integral 1 kg', 'Fideos mostacholes 500 g', 'Fideos tirabuzón 500 g', 'Fideos para sopa 500 g',
    'Polenta 500 g', 'Avena arrollada 400 g', 'Lentejas 400 g', 'Porotos alubia 400 g', 'Garbanzos 400 g',
    'Harina 0000 1 kg', 'Harina leudante 1 kg', 'Fécula de maíz 500 g', 'Pan rallado 500 g',
    'Rebozador 500 g', 'Levadura seca 20 g', 'Polvo para hornear 50 g', 'Esencia de vainilla 100 ml',
    'Azúcar impalpable 250 g', 'Edulcorante líquido 250 ml', 'Arvejas en lata 300 g',
    'Choclo en lata 300 g', 'Choclo cremoso en lata 300 g', 'Tomate perita en lata 400 g',
    'Salsa de tomate lista 340 g', 'Atún en aceite 170 g', 'Caballa al natural 380 g',
    'Sardinas en aceite 125 g', 'Paté de foie 90 g', 'Picadillo de carne 90 g', 'Aceitunas verdes 200 g',
    'Duraznos en almíbar 820 g', 'Mermelada de durazno 454 g', 'Mermelada de frutilla 454 g',
    'Dulce de membrillo 500 g', 'Miel 500 g', 'Cacao en polvo 360 g', 'Copos de maíz 300 g',
    'Gelatina de frutilla en polvo', 'Flan de vainilla en polvo', 'Yerba mate compuesta 500 g',
  ] },
  { categoria: 'Lácteos', nombres: [
    'Leche descremada 1 L', 'Leche larga vida 1 L', 'Leche en polvo 400 g', 'Crema de leche 200 ml',
    'Yogur bebible frutilla 1 L', 'Yogur natural 190 g', 'Postre de vainilla 100 g', 'Manteca 200 g',
    'Queso untable 290 g', 'Queso rallado 40 g',
  ] },
  { categoria: 'Fiambrería', unidad: 'kg', nombres: [
    'Queso cremoso', 'Queso en barra', 'Queso sardo', 'Jamón cocido', 'Paleta cocida', 'Salame', 'Mortadela',
  ] },
  { categoria: 'Fiambrería', nombres: ['Salchichas x 6'] },
  { categoria: 'Frescos', nombres: [
    'Tapas para empanadas x 12', 'Tapas para tarta x 2', 'Ravioles de verdura 500 g', 'Ñoquis de papa 500 g',
    'Huevos x 12', 'Maple de huevos x 30',
  ] },
  { categoria: 'Carnicería', unidad: 'kg', nombres: [
    'Asado', 'Vacío', 'Matambre', 'Falda', 'Osobuco', 'Carne picada', 'Nalga', 'Bola de lomo', 'Cuadril',
    'Peceto', 'Roast beef', 'Bife de chorizo', 'Pollo entero', 'Pata y muslo', 'Suprema de pollo',
    'Bondiola de cerdo', 'Chorizo', 'Morcilla',
  ] },
  { categoria: 'Congelados', nombres: [
    'Hamburguesas x 4', 'Bocaditos de pollo 400 g', 'Medallones de merluza x 4',
    'Papas bastón congeladas 700 g', 'Espinaca congelada 500 g', 'Helado 1 L',
  ] },
  { categoria: 'Verdulería', unidad: 'kg', nombres: [
    'Papa', 'Batata', 'Cebolla', 'Zanahoria', 'Tomate', 'Lechuga', 'Zapallo', 'Zapallito', 'Morrón',
    'Manzana', 'Banana', 'Naranja', 'Mandarina', 'Limón', 'Pera',
  ] },
  { categoria: 'Verdulería', nombres: ['Cabeza de ajo'] },
  { categoria: 'Limpieza', nombres: [
    'Lavandina 1 L', 'Lavandina 2 L', 'Detergente 500 ml', 'Alcohol 500 ml', 'Jabón en polvo 800 g',
    'Jabón líquido para ropa 3 L', 'Jabón blanco en pan 200 g', 'Suavizante para ropa 900 ml',
    'Limpiador para pisos 900 ml', 'Limpiador cremoso 500 ml', 'Desengrasante 500 ml',
    'Limpiavidrios 500 ml', 'Desinfectante en aerosol 360 ml', 'Desodorante de ambiente 360 ml',
    'Insecticida en aerosol 360 ml', 'Espirales para mosquitos x 12', 'Esponja de cocina', 'Lana de acero',
    'Trapo de piso', 'Paños multiuso x 3', 'Bolsas de residuos x 10', 'Bolsas de consorcio x 10',
    'Rollo de cocina x 3',
  ] },
  { categoria: 'Perfumería', nombres: [
    'Jabón de tocador 125 g', 'Jabón líquido para manos 300 ml', 'Shampoo 400 ml', 'Acondicionador 400 ml',
    'Pasta dental 90 g', 'Cepillo de dientes', 'Enjuague bucal 250 ml', 'Desodorante en aerosol 150 ml',
    'Desodorante a bolilla 50 ml', 'Afeitadora descartable x 2', 'Crema corporal 400 ml', 'Algodón 100 g',
    'Hisopos x 100', 'Pañales talle M x 30', 'Toallitas húmedas x 50',
  ] },
  { categoria: 'Mascotas', nombres: [
    'Alimento para perros 3 kg', 'Alimento para gatos 1 kg', 'Piedras sanitarias 2 kg',
  ] },
  { categoria: 'Bazar', nombres: [
    'Vasos descartables x 50', 'Platos descartables x 10', 'Servilletas de papel x 50',
    'Papel de aluminio 5 m', 'Film adherente 20 m', 'Velas x 4', 'Lámpara LED 9 W',
  ] },
];
