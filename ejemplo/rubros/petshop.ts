/*
 * Describes a pet shop as one constant record: staff, opening hours, payment mix and shelves whose
 * goods are packed into text tables. Settings placed on a shelf apply to its whole table, so goods
 * that need a different margin, supplier or expiry setting sit on different shelves. The tables
 * are template literals, which means that the opening line break and the indentation are part of
 * the string, and whatever reads them has to trim. The employee helpers run while the module
 * loads; the record takes nothing from another trade, so its shelves can be edited without
 * altering other shops.
 */
import { encargado, type Negocio, vendedor } from '../negocio.ts';

/**
 * Columns are name, brands, prices and, on some rows, a fourth. Three food rows use it for
 * 'suelto' with a number equal to the bag's kilos: 15 beside a 15 kg bag, 10 beside a 10 kg bag;
 * change both together. 'Alimento gato adulto' takes two rows with the same brands, so the name
 * alone does not identify a row, and the split keeps 'suelto 10' away from the 1 kg packs. A comma
 * marks decimals and a dot thousands: '7,5 kg 59.900' is seven and a half kilos at 59900.
 * Alternatives are split by a spaced slash.
 */
export const PETSHOP: Negocio = {
  comercio: 'Patitas Pet Shop',
  domicilio: 'Av. Rivadavia 18450, Morón',
  dueno: 'Natalia Brizuela',
  empleados: [encargado('Federico Ocampo'), vendedor('Agustina Maidana')],
  horario: { semana: '9:30-20', sabado: '9:30-20' },
  picos: [11, 17, 18],
  ventasPorDia: 34,
  renglones: 1.7,
  pagan: { efectivo: 31, debito: 17, qr: 18, transferencia: 19, credito: 15 },
  clientes: 110,
  estantes: [
    {
      categoria: 'Alimento para perros',
      proveedor: 'Nutrición Animal Oeste',
      gana: 26,
      sale: 22,
      vence: true,
      lista: `
        Alimento perro adulto          | Can Feliz, Tobías       | 15 kg 79.900 | suelto 15
        Alimento perro trabajo         | Tobías                  | 20 kg 98.900
        Alimento perro cachorro        | Can Feliz               | 15 kg 94.900 | suelto 15
        Alimento perro raza pequeña    | Can Feliz, Raíces Vivas | 3 kg 27.900 / 7,5 kg 59.900
        Alimento perro premium pollo   | Raíces Vivas            | 3 kg 34.900 / 15 kg 138.900
        Alimento perro senior          | Raíces Vivas            | 3 kg 36.900 / 15 kg 142.900
        Alimento perro piel sensible   | Raíces Vivas            | 12 kg 148.900
        Alimento húmedo perro          | Tobías                  | carne 100 g 1.700 / pollo 100 g 1.700 / lata 340 g 4.300
        Alimento perro cordero y arroz | Raíces Vivas            | 3 kg 37.900 / 15 kg 149.900
        Alimento perro control de peso | Raíces Vivas            | 12 kg 144.900`,
    },
    {
      categoria: 'Alimento para gatos',
      proveedor: 'Nutrición Animal Oeste',
      gana: 28,
      sale: 19,
      vence: true,
      lista: `
        Alimento gato adulto   | Bigotes, Michina | 10 kg 84.900 | suelto 10
        Alimento gato adulto   | Bigotes, Michina | pescado 1 kg 11.900 / carne 1 kg 11.900
        Alimento gato cachorro | Bigotes          | 1 kg 13.900 / 7,5 kg 79.900
        Alimento gato castrado | Raíces Vivas     | 1,5 kg 24.900 / 7,5 kg 98.900
        Alimento gato urinario | Raíces Vivas     | 1,5 kg 28.900 / 7,5 kg 119.900
        Alimento húmedo gato   | Michina          | atún 85 g 1.500 / salmón 85 g 1.500 / pollo 85 g 1.500`,
    },
    {
      categoria: 'Higiene',
      proveedor: 'Mascotería Mayorista Centro',
      gana: 50,
      sale: 18,
      lleva: 2,
      lista: `
        Piedras sanitarias              | Arenal, Michina | 2 kg 2.900 / 3,6 kg 4.900 / 10 kg 12.500
        Piedras aglomerantes            | Arenal          | 4 kg 12.900
        Piedras de sílica               | Arenal          | 3,8 L 15.900
        Shampoo                         | Espumita        | pelo claro 250 ml 8.900 / pelo oscuro 250 ml 8.900 / cachorros 250 ml 8.900 / pulguicida 250 ml 10.900
        Paños absorbentes               | Espumita        | x 10 9.900 / x 30 26.900
        Bolsitas higiénicas             | Espumita        | 3 rollos 3.900
        Cepillo cardina                 | Pelajes         | chico 8.900 / grande 11.900
        Alicate cortaúñas               | Pelajes         | 9.900
        Colonia                         | Espumita        | 120 ml 6.900
        Acondicionador                  | Espumita        | 250 ml 8.900
        Limpiador de orejas             | Espumita        | 100 ml 8.400
        Toallitas húmedas para mascotas | Espumita        | x 50 6.900
        Cepillo de dientes para perros  | Pelajes         | 5.900
        Eliminador de olores            | Espumita        | gatillo 8.900
        Palita sanitaria                | Arenal          | 3.400
        Repelente de muebles            | Espumita        | 7.900`,
    },
    {
      categoria: 'Antiparasitarios',
      proveedor: 'Droguería Veterinaria Sur',
      gana: 38,
      sale: 14,
      vence: true,
      lista: `
        Pipeta perro             | Pulgastop, Defenda | hasta 10 kg 9.900 / 11 a 20 kg 11.900 / 21 a 40 kg 13.900 / más de 40 kg 15.900
        Pipeta gato              | Pulgastop, Defenda | hasta 4 kg 9.400 / más de 4 kg 10.900
        Comprimido contra pulgas | Defenda            | 4 a 10 kg 29.900 / 10 a 25 kg 34.900 / 25 a 50 kg 39.900
        Antiparasitario interno  | Defenda            | perro x 2 6.900 / gato x 2 6.400 / cachorro suspensión 9.900
        Collar antipulgas        | Pulgastop          | perro 15.900 / gato 13.900`,
    },
    {
      categoria: 'Accesorios',
      proveedor: 'Mascotería Mayorista Centro',
      gana: 85,
      sale: 20,
      lista: `
        Collar de nailon          | Paseador, Andariego | chico 5.900 / mediano 7.400 / grande 8.900
        Correa                    | Paseador, Andariego | 1,2 m 8.900 / extensible 5 m 26.900
        Pretal                    | Paseador, Andariego | S 13.900 / M 15.900 / L 17.900
        Comedero de acero         | Morfi               | chico 6.900 / mediano 9.900 / grande 13.900
        Bebedero automático       | Morfi               | 2,5 L 21.900
        Cucha de plástico         | Siesta              | N.º 2 59.900 / N.º 4 98.900
        Cama moisés               | Siesta              | 50 cm 32.900 / 70 cm 45.900 / 90 cm 62.900
        Rascador                  | Garrita             | 45 cm 38.900 / con cueva 79.900
        Transportadora            | Siesta              | N.º 1 44.900 / N.º 3 78.900
        Pelota con sonido         | Saltarín            | 4.900
        Hueso de goma             | Saltarín            | 6.900
        Soga con nudos            | Saltarín            | 7.400
        Ratón con hierba gatera   | Garrita             | 3.900
        Bandeja sanitaria         | Arenal              | 11.900 / con borde 16.900
        Chapita identificatoria   |                     | 5.500
        Buzo polar                | Paseador            | N.º 2 14.900 / N.º 4 17.900 / N.º 6 20.900
        Bozal                     | Paseador            | N.º 1 7.900 / N.º 3 9.900 / N.º 5 11.900
        Impermeable               | Paseador            | N.º 2 17.900 / N.º 4 20.900
        Collar isabelino          | Pelajes             | N.º 2 7.900 / N.º 4 10.900
        Plato de cerámica         | Morfi               | 8.900
        Fuente de agua para gatos | Morfi               | 42.900
        Pecera                    | Pecera Azul         | 20 L 49.900 / 40 L 79.900
        Filtro para pecera        | Pecera Azul         | 24.900
        Jaula para canarios       | Trinos              | 46.900
        Rueda para hámster        | Roedor Feliz        | 12.900
        Puntero láser             | Garrita             | 5.900`,
    },
    {
      categoria: 'Snacks',
      proveedor: 'Nutrición Animal Oeste',
      gana: 60,
      sale: 12,
      lleva: 3,
      vence: true,
      lista: `
        Galletitas perro       | Tobías            | 500 g 5.900 / 1 kg 9.900
        Hueso de cuero         | Roedor Feliz      | chico 2.400 / mediano 3.900 / grande 6.400
        Palitos dentales       | Can Feliz         | x 7 6.900
        Bocaditos gato         | Michina           | 60 g 4.900
        Oreja de cerdo         |                   | 3.200
        Alimento para peces    | Pecera Azul       | escamas 20 g 5.900
        Alimento para hámster  | Roedor Feliz      | 500 g 4.900
        Mezcla para canarios   | Trinos            | 1 kg 4.400
        Palitos de carne       | Tobías, Can Feliz | x 10 4.400
        Heno                   | Roedor Feliz      | 500 g 5.400
        Alimento para tortugas | Pecera Azul       | 50 g 7.400
        Mezcla para cotorras   | Trinos            | 1 kg 4.900`,
    },
    {
      categoria: 'Peluquería',
      sale: 1,
      servicio: true,
      lista: `
        Baño          |  | perro chico 22.000 / perro mediano 27.000 / perro grande 35.000
        Baño y corte  |  | perro chico 32.000 / perro mediano 38.000 / perro grande 48.000
        Corte de uñas |  | 9.000
        Deslanado     |  | 42.000`,
    },
  ],
};
