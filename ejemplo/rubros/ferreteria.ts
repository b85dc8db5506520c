/*
 * Describes a hardware shop as one self-contained record: nothing is borrowed from the other
 * shops, and its shelves are written in place. The unit, the earnings and the usual quantity are
 * set once per shelf and not per row, so goods sold by the piece, by weight and by length can't
 * share a shelf. That is why 'Tornillería' and 'Electricidad' each appear twice with the same
 * supplier. Anything that groups by categoria will meet both halves, so the name alone doesn't
 * identify a shelf.
 */
import { encargado, type Negocio, vendedor } from '../negocio.ts';

/**
 * Only a slash with spaces around it parts two variants. In 1/4 x 2" 190 / 5/16 x 3" 340 the tight
 * slashes belong to the sizes, so the row has two variants, at 190 and 340. Dots in prices mark
 * thousands and commas mark decimals in sizes: 1.450 is one thousand four hundred and fifty, 3,5
 * is three and a half. Cable is priced by the metre, with a fourth column for the roll: 100 m at
 * 620 come to 62.000. Prices go down to 22, so rounding to whole hundreds would wipe some out;
 * redondeo is 'peso'.
 */
export const FERRETERIA: Negocio = {
  comercio: 'Ferretería El Progreso',
  domicilio: 'Ruta 205 km 48, Cañuelas',
  dueno: 'Osvaldo Pereyra',
  empleados: [encargado('Hernán Quiroga'), vendedor('Matías Ledesma'), vendedor('Lucía Pereyra')],
  horario: { semana: '8-12:30 15:30-19:30', sabado: '8-13:30' },
  picos: [9, 11, 17],
  ventasPorDia: 48,
  renglones: 2.7,
  pagan: { efectivo: 40, transferencia: 19, qr: 13, debito: 11, credito: 8, cuenta: 9 },
  clientes: 80,
  redondeo: 'peso',
  estantes: [
    {
      categoria: 'Tornillería',
      proveedor: 'Bulonera Pacífico',
      gana: 90,
      sale: 24,
      lleva: 60,
      lista: `
        Tornillo autoperforante T1 |  | punta aguja 25 / punta mecha 28
        Tornillo autoperforante T2 |  | punta aguja 32 / punta mecha 36
        Tornillo fix               |  | 3 x 20 22 / 3,5 x 30 28 / 4 x 40 38 / 4 x 50 46 / 5 x 60 68 / 5 x 80 92 / 6 x 100 140
        Tirafondo                  |  | 1/4 x 2" 190 / 5/16 x 3" 340 / 3/8 x 4" 590
        Bulón hexagonal con tuerca |  | 1/4 x 1" 230 / 5/16 x 2" 390 / 3/8 x 3" 680 / 1/2 x 4" 1.450
        Arandela plana             |  | 1/4 35 / 5/16 48 / 3/8 70 / 1/2 120
        Tarugo con tope            |  | 6 mm 28 / 8 mm 42 / 10 mm 75
        Taco mariposa para hueco   |  | 8 mm 160
        Remache pop                |  | 3,5 x 10 30 / 4 x 12 38
        Gancho para cuadro         |  | 140`,
    },
    {
      categoria: 'Tornillería',
      proveedor: 'Bulonera Pacífico',
      gana: 70,
      sale: 5,
      unidad: 'kg',
      lleva: 2,
      lista: `
        Clavo punta París        |  | 1" 6.900 / 1 1/2" 6.400 / 2" 5.900 / 2 1/2" 5.700 / 4" 5.700
        Clavo de cabeza de plomo |  | 11.800
        Alambre de atar          |  | 5.400
        Alambre galvanizado      |  | N.º 14 6.900 / N.º 17 7.300`,
    },
    {
      categoria: 'Electricidad',
      proveedor: 'Electro Mayorista Liniers',
      gana: 55,
      sale: 6,
      unidad: 'm',
      lleva: 15,
      lista: `
        Cable unipolar    | Conduzco | 1,5 mm² negro 620 / 1,5 mm² celeste 620 / 2,5 mm² negro 980 / 2,5 mm² celeste 980 / 2,5 mm² verde y amarillo 980 / 4 mm² negro 1.550 / 6 mm² negro 2.350 | rollo 100
        Cable tipo taller | Conduzco | 2 x 1 1.350 / 2 x 1,5 1.850 / 3 x 2,5 4.100 | rollo 100
        Cable paralelo    | Conduzco | 2 x 0,75 890 | rollo 100
        Cable coaxil      | Conduzco | RG6 760 | rollo 100
        Caño corrugado    | Tubolar  | 3/4" 430 / 7/8" 560 | rollo 25`,
    },
    {
      categoria: 'Electricidad',
      proveedor: 'Electro Mayorista Liniers',
      gana: 55,
      sale: 16,
      lleva: 4,
      lista: `
        Lámpara LED           | Lumbre, Faroluz | 9 W fría 2.100 / 9 W cálida 2.100 / 12 W fría 2.900 / 15 W fría 3.900
        Tubo LED              | Lumbre          | 18 W 6.900
        Panel LED de embutir  | Lumbre          | 12 W 7.800 / 18 W 10.900
        Reflector LED         | Lumbre          | 20 W 12.900 / 50 W 22.900
        Llave térmica         | Protegia        | 2 x 10 A 13.900 / 2 x 16 A 13.900 / 2 x 20 A 14.500 / 2 x 32 A 16.900
        Disyuntor diferencial | Protegia        | 2 x 25 A 48.900 / 2 x 40 A 54.900
        Módulo tomacorriente  | Toque           | 10 A 2.900 / 20 A 4.400
        Módulo de un punto    | Toque           | 2.600
        Bastidor con tapa     | Toque           | 2.300
        Ficha macho           | Toque           | 10 A 2.400 / 20 A 3.900
        Zapatilla de 4 tomas  | Toque           | 11.900 / con cable 3 m 17.900
        Cinta aisladora       | Pegalisto       | 10 m 1.600 / 20 m 2.800
        Portalámpara          |                 | 1.400
        Caja rectangular      | Tubolar         | 850`,
    },
    {
      categoria: 'Plomería',
      proveedor: 'Sanitarios del Sur',
      gana: 60,
      sale: 15,
      lleva: 3,
      lista: `
        Caño de termofusión 4 m | Fluidor            | 20 mm 9.800 / 25 mm 14.900 / 32 mm 24.800
        Codo de termofusión     | Fluidor            | 20 mm 780 / 25 mm 1.150
        Te de termofusión       | Fluidor            | 20 mm 980 / 25 mm 1.450
        Caño PVC desagüe 4 m    | Tubolar            | 40 mm 9.900 / 63 mm 14.900 / 110 mm 26.900
        Codo PVC                | Tubolar            | 40 mm 1.200 / 63 mm 1.900 / 110 mm 3.900
        Flexible de acero       | Fluidor            | 30 cm 6.900 / 40 cm 7.900
        Canilla para lavatorio  | Cascada, Grifo Sur | 39.900
        Canilla para jardín     | Grifo Sur          | 1/2" 12.900 / 3/4" 15.900
        Monocomando de cocina   | Cascada            | 98.900
        Cuerito                 |                    | 1/2" 250 / 3/4" 300
        Cinta de teflón         | Pegalisto          | 1/2" x 10 m 900 / 3/4" x 20 m 1.900
        Sopapa                  | Grifo Sur          | 5.900
        Sifón doble             | Tubolar            | 9.800
        Flotante para tanque    | Grifo Sur          | 14.900
        Tanque de agua          | Aljibe             | 600 L 189.000 / 1000 L 269.000
        Sellador para roscas    | Pegalisto          | 25 cc 4.900 / 50 cc 7.900`,
    },
    {
      categoria: 'Pinturería',
      proveedor: 'Pinturas La Brocha',
      gana: 48,
      sale: 13,
      lleva: 2,
      lista: `
        Látex interior       | Matizal, Muralia | 4 L 32.900 / 10 L 69.900 / 20 L 124.900
        Látex exterior       | Matizal, Muralia | 4 L 41.900 / 10 L 91.900 / 20 L 169.900
        Esmalte sintético    | Matizal          | blanco 1 L 17.900 / negro 1 L 17.900 / blanco 4 L 61.900
        Convertidor de óxido | Matizal          | 1 L 21.900
        Barniz marino        | Maderol          | 1 L 19.900 / 4 L 68.900
        Membrana líquida     | Muralia          | 10 kg 58.900 / 20 kg 106.900
        Enduido interior     | Muralia          | 4 L 21.900 / 10 L 46.900
        Fijador al agua      | Muralia          | 4 L 23.900
        Aguarrás             | Maderol          | 1 L 5.900
        Thinner              | Maderol          | 1 L 6.400
        Rodillo de lana      | Felpa            | 17 cm 8.900 / 22 cm 11.900
        Pincel de cerda      | Felpa            | N.º 10 3.200 / N.º 20 5.900 / N.º 30 8.900
        Lija al agua         | Granito          | grano 120 900 / grano 220 900 / grano 400 900
        Cinta de enmascarar  | Pegalisto        | 18 mm 2.400 / 36 mm 4.300
        Bandeja para pintar  | Felpa            | 4.900`,
    },
    {
      categoria: 'Herramientas',
      proveedor: 'Herramientas Avenida',
      gana: 50,
      sale: 9,
      lista: `
        Martillo galponero         | Yunque, Faena | 25 mm 18.900 / 27 mm 21.900
        Destornillador             | Yunque        | plano 5 x 100 5.900 / Phillips PH2 5.900 / buscapolo 3.900
        Pinza universal            | Yunque, Faena | 8" 19.900
        Alicate de corte           | Yunque        | 6" 17.900
        Llave francesa             | Yunque        | 8" 22.900 / 10" 28.900
        Juego de llaves combinadas | Yunque        | 8 piezas 58.900
        Cinta métrica              | Faena         | 5 m 7.900 / 8 m 14.900
        Nivel de aluminio          | Faena         | 40 cm 14.900 / 60 cm 18.900
        Serrucho                   | Faena         | 18" 19.900
        Mecha widia                | Punta Firme   | 6 mm 2.400 / 8 mm 2.900 / 10 mm 3.900
        Mecha para metal           | Punta Firme   | 3 mm 1.900 / 5 mm 2.600 / 8 mm 4.900
        Disco de corte             | Punta Firme   | 115 mm 1.700 / 180 mm 3.900 / 230 mm 5.400
        Taladro percutor           | Brío          | 650 W 109.900 / 850 W 148.900
        Amoladora angular          | Brío          | 115 mm 119.900
        Atornillador a batería     | Brío          | 12 V 139.900
        Guantes de trabajo         | Faena         | moteados 3.400 / descarne 9.900`,
    },
    {
      categoria: 'Construcción',
      proveedor: 'Corralón Las Heras',
      gana: 28,
      sale: 7,
      lleva: 6,
      lista: `
        Cemento                  | Cerro Gris | 25 kg 8.400 / 50 kg 14.900
        Cal hidratada            | Cerro Gris | 25 kg 7.900
        Pegamento para cerámicos | Cerro Gris | 30 kg 12.900
        Pastina                  | Cerro Gris | blanca 1 kg 3.400 / gris 1 kg 3.400
        Hierro aletado 12 m      |            | 6 mm 9.400 / 8 mm 15.900 / 10 mm 24.900
        Malla sima               |            | 15 x 15 49.900
        Ladrillo hueco           |            | 12 x 18 x 33 820
        Membrana asfáltica       | Techal     | 4 mm 10 m² 79.900
        Silicona                 | Pegalisto  | transparente 7.900 / blanca 7.900
        Espuma de poliuretano    | Pegalisto  | 500 ml 15.900`,
    },
    {
      categoria: 'Cerrajería y hogar',
      proveedor: 'Herramientas Avenida',
      gana: 65,
      sale: 9,
      lista: `
        Cerradura de seguridad | Pestillo  | 49.900 / doble paleta 68.900
        Candado                | Pestillo  | 30 mm 8.900 / 40 mm 12.900 / 50 mm 17.900
        Bisagra                | Pestillo  | 75 mm 2.400 / 100 mm 3.600
        Copia de llave         |           | común 3.500 / doble paleta 6.500
        Manguera reforzada     | Regadío   | 1/2" 15 m 24.900 / 1/2" 25 m 38.900
        Pico para manguera     | Regadío   | 6.900
        Balde de albañil       |           | 4.900
        Pala de punta          | Faena     | 29.900
        Rastrillo              | Faena     | 16.900
        Burlete autoadhesivo   | Pegalisto | 5 m 4.900
        Pegamento de contacto  | Pegalisto | 250 cc 8.900
        Adhesivo instantáneo   | Pegalisto | 3 g 2.400`,
    },
  ],
};
