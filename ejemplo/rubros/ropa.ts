/*
 * Holds a clothing shop as a single constant record, with garments grouped into shelves by
 * category, supplier and margin. Unlike tables where each size has its own price, a row here has
 * one price and an optional last column that lists sizes and colours, so a garment with many
 * variants stays on one line. A size that costs more therefore needs a row of its own. The shelves
 * are written in place and not shared with another trade, and the staff entries come from helper
 * calls made while the module loads.
 */
import { encargado, type Negocio, vendedor } from '../negocio.ts';

/**
 * In the last column the middle dot separates sizes from colours. Sizes are split by spaces but
 * colours by commas, because a colour may be two words, such as 'azul marino'. 'S M L XL · blanco,
 * negro, gris, azul marino' gives four sizes and four colours, or 16 pairs. Goods without sizes
 * keep the leading dot, as in '· coral, azul'; without it the colours would stand where sizes are
 * expected. Aros, Collar and Pulsera omit the column. Opening hours can hold two spans separated
 * by a space, and the picos 11, 18 and 19 fall inside them.
 */
export const ROPA: Negocio = {
  comercio: 'Aldea Indumentaria',
  domicilio: 'Belgrano 356, Tandil',
  dueno: 'Carolina Etchegaray',
  empleados: [encargado('Micaela Funes'), vendedor('Julieta Andrada'), vendedor('Bruno Salvatierra')],
  horario: { semana: '9:30-13 16:30-20:30', sabado: '10-14 17-21' },
  picos: [11, 18, 19],
  ventasPorDia: 19,
  renglones: 1.6,
  pagan: { efectivo: 24, credito: 30, debito: 16, transferencia: 18, qr: 12 },
  clientes: 90,
  estantes: [
    {
      categoria: 'Remeras',
      proveedor: 'Textil San Justo',
      gana: 110,
      sale: 34,
      lista: `
        Remera básica de algodón | Ladera, Punto Raíz  | 19.900 | S M L XL · blanco, negro, gris, azul marino
        Remera estampada         | Ladera              | 25.900 | S M L XL · negro, crudo, verde
        Remera oversize          | Calle Nueve         | 29.900 | S M L XL · negro, blanco, chocolate
        Remera rayada mujer      | Punto Raíz          | 24.900 | S M L · crudo, azul marino
        Musculosa morley         | Punto Raíz          | 14.900 | S M L · negro, blanco, rosa, lila
        Musculosa deportiva      | Zancada             | 21.900 | S M L XL · negro, gris
        Top corto                | Violeta Mar         | 16.900 | S M L · negro, blanco, fucsia
        Chomba de piqué          | Ladera              | 38.900 | M L XL XXL · azul marino, bordó, blanco
        Camisa de lino           | Ladera              | 54.900 | M L XL · blanco, celeste
        Camisa a cuadros         | Calle Nueve         | 49.900 | M L XL · rojo, azul
        Blusa bordada            | Violeta Mar         | 39.900 | S M L · crudo, coral
        Remera de nene           | Pulguita            | 15.900 | 4 6 8 10 12 · azul, rojo, verde
        Remera escote en V       | Punto Raíz, Ladera  | 21.900 | S M L XL · negro, blanco, bordó
        Remera térmica           | Zancada             | 29.900 | S M L XL · negro
        Remera manga larga       | Ladera, Calle Nueve | 27.900 | S M L XL · negro, gris, blanco
        Camisa de jean           | Tropero             | 58.900 | M L XL · azul
        Camisa lisa entallada    | Ladera, Punto Raíz  | 46.900 | S M L XL · blanco, celeste, negro
        Camisola                 | Violeta Mar         | 42.900 | S M L · crudo, coral
        Body                     | Violeta Mar         | 26.900 | S M L · negro, blanco
        Remera de nena           | Pulguita, Trompito  | 15.900 | 4 6 8 10 12 · rosa, lila, blanco
        Remera de bebé           | Trompito            | 11.900 | 3 6 12 18 · blanco, amarillo
        Camiseta de fútbol       | Zancada             | 49.900 | S M L XL · celeste, roja`,
    },
    {
      categoria: 'Pantalones',
      proveedor: 'Denim del Oeste',
      gana: 105,
      sale: 24,
      lista: `
        Jean recto hombre         | Calle Nueve, Tropero    | 69.900 | 38 40 42 44 46 · azul, negro
        Jean mom                  | Violeta Mar             | 67.900 | 36 38 40 42 44 · azul claro, negro
        Jean wide leg             | Violeta Mar             | 74.900 | 36 38 40 42 44 · azul, crudo
        Pantalón cargo            | Calle Nueve             | 64.900 | 38 40 42 44 · verde, negro, arena
        Pantalón de gabardina     | Ladera                  | 62.900 | 40 42 44 46 48 · arena, azul marino
        Jogger de algodón rústico | Zancada                 | 44.900 | S M L XL · negro, gris
        Calza larga               | Zancada                 | 32.900 | S M L XL · negro, azul marino
        Bermuda de jean           | Tropero                 | 46.900 | 38 40 42 44 46 · azul
        Short deportivo           | Zancada                 | 27.900 | S M L XL · negro, azul
        Short de lino             | Violeta Mar             | 36.900 | S M L · crudo, negro
        Pollera de jean           | Violeta Mar             | 42.900 | S M L · azul
        Pantalón de nena          | Pulguita                | 26.900 | 4 6 8 10 12 · rosa, azul
        Jean elastizado           | Tropero, Violeta Mar    | 64.900 | 36 38 40 42 44 · azul, negro
        Jean de nene              | Pulguita, Trompito      | 34.900 | 4 6 8 10 12 · azul
        Pantalón de vestir        | Ladera, Punto Raíz      | 69.900 | 40 42 44 46 · negro, gris
        Pantalón de lino          | Punto Raíz              | 58.900 | S M L · crudo, verde
        Palazzo                   | Violeta Mar, Punto Raíz | 49.900 | S M L XL · negro, estampado
        Babucha                   | Calle Nueve             | 39.900 | S M L XL · negro, gris
        Calza corta               | Zancada, Pisada         | 21.900 | S M L XL · negro
        Short de jean             | Violeta Mar, Tropero    | 39.900 | 36 38 40 42 44 · azul, blanco
        Jogging escolar           | Pulguita                | 24.900 | 6 8 10 12 14 · azul marino, gris`,
    },
    {
      categoria: 'Abrigos',
      proveedor: 'Textil San Justo',
      gana: 115,
      sale: 8,
      lista: `
        Buzo canguro frisado       | Calle Nueve, Zancada | 58.900 | S M L XL · negro, gris, bordó
        Buzo cuello redondo        | Ladera               | 49.900 | S M L XL · gris, verde
        Campera de jean            | Tropero              | 94.900 | S M L XL · azul, negro
        Campera rompeviento        | Zancada              | 89.900 | M L XL · negro, azul marino
        Campera inflable           | Ladera               | 139.900 | S M L XL · negro, verde
        Sweater de hilo            | Punto Raíz           | 52.900 | S M L · crudo, coral, celeste
        Saco tejido                | Punto Raíz           | 68.900 | S M L · crudo, chocolate
        Chaleco inflable           | Ladera               | 84.900 | M L XL · negro
        Campera de cuero ecológico | Violeta Mar          | 119.900 | S M L · negro
        Trench                     | Punto Raíz           | 129.900 | S M L · beige
        Polar                      | Zancada, Ladera      | 46.900 | S M L XL · negro, azul marino
        Buzo de nene               | Pulguita, Trompito   | 32.900 | 4 6 8 10 12 · azul, rojo
        Campera de nena            | Pulguita             | 64.900 | 4 6 8 10 · rosa
        Cárdigan                   | Violeta Mar          | 48.900 | S M L · crudo, negro`,
    },
    {
      categoria: 'Vestidos',
      proveedor: 'Talleres Flores Sur',
      gana: 120,
      sale: 10,
      lista: `
        Vestido largo estampado | Violeta Mar              | 72.900 | S M L · coral, verde
        Vestido corto de lino   | Violeta Mar              | 64.900 | S M L · crudo, negro
        Vestido de fiesta       | Violeta Mar              | 128.900 | S M L · negro, bordó
        Enterito                | Punto Raíz               | 69.900 | S M L · negro, verde
        Vestido de nena         | Pulguita                 | 34.900 | 4 6 8 10 · rosa, lila
        Malla entera            | Marisma                  | 48.900 | 85 90 95 100 · negro, azul marino
        Bikini triangulito      | Marisma                  | 44.900 | 85 90 95 · fucsia, negro, verde
        Short de baño           | Marisma                  | 39.900 | M L XL XXL · azul, rojo, negro
        Vestido camisero        | Punto Raíz               | 62.900 | S M L · celeste, blanco
        Vestido de morley       | Violeta Mar, Calle Nueve | 38.900 | S M L · negro, chocolate
        Solero                  | Violeta Mar              | 54.900 | S M L · estampado
        Conjunto de short y top | Violeta Mar              | 56.900 | S M L · crudo, fucsia
        Pareo                   | Marisma                  | 19.900 | · coral, azul
        Malla de nena           | Marisma, Pulguita        | 26.900 | 4 6 8 10 · fucsia`,
    },
    {
      categoria: 'Calzado',
      proveedor: 'Calzados Pergamino',
      gana: 90,
      sale: 12,
      lista: `
        Zapatilla urbana        | Trote, Baldosa       | 98.900 | 36 37 38 39 40 41 42 43 44 · blanco, negro
        Zapatilla running       | Zancada              | 129.900 | 38 39 40 41 42 43 44 · negro, azul
        Zapatilla de lona       | Baldosa              | 54.900 | 35 36 37 38 39 40 41 42 · negro, blanco, rojo
        Sandalia con plataforma | Violeta Mar          | 76.900 | 35 36 37 38 39 40 · negro, suela
        Borcego                 | Tropero              | 149.900 | 38 39 40 41 42 43 · negro, marrón
        Alpargata               | Baldosa              | 23.900 | 36 37 38 39 40 41 42 43 · negro, azul, crudo
        Ojota                   | Marisma              | 18.900 | 35 37 39 41 43 · negro, azul
        Mocasín                 | Baldosa              | 84.900 | 39 40 41 42 43 · negro, marrón
        Zapato de vestir        | Baldosa              | 119.900 | 39 40 41 42 43 · negro
        Sandalia baja           | Violeta Mar, Baldosa | 52.900 | 35 36 37 38 39 40 · negro, suela
        Zapatilla de nene       | Trote, Pulguita      | 56.900 | 27 29 31 33 35 · azul, negro
        Botineta                | Violeta Mar          | 109.900 | 35 36 37 38 39 40 · negro
        Pantufla                | Pisada               | 16.900 | 36 38 40 42 · gris`,
    },
    {
      categoria: 'Accesorios',
      proveedor: 'Avellaneda Accesorios',
      gana: 130,
      sale: 16,
      lleva: 2,
      lista: `
        Medias soquete          | Pisada              | 4.900 | · blanco, negro, gris
        Medias de vestir        | Pisada              | 5.900 | · negro, azul marino
        Bóxer de algodón        | Pisada              | 12.900 | M L XL XXL · negro, gris, azul
        Bombacha de algodón     | Pisada              | 8.900 | S M L XL · negro, blanco, nude
        Corpiño triangular      | Pisada              | 22.900 | 85 90 95 100 · negro, blanco, nude
        Cinturón de cuero       | Tropero             | 29.900 | 95 105 115 · negro, suela
        Gorra                   | Calle Nueve         | 19.900 | · negro, beige, verde
        Piluso                  | Calle Nueve         | 17.900 | · negro, crudo
        Cartera bandolera       | Violeta Mar         | 58.900 | · negro, suela, verde
        Mochila urbana          | Calle Nueve         | 64.900 | · negro, gris
        Billetera               | Tropero             | 32.900 | · negro, marrón
        Pañuelo de seda fría    | Violeta Mar         | 13.900 | · coral, verde, azul
        Anteojos de sol         | Marisma             | 27.900 | · negro, carey
        Medias largas de fútbol | Zancada, Pisada     | 8.900 | · azul, blanco, negro
        Medias de bebé          | Trompito            | 3.900 | · blanco, rosa
        Bóxer de nene           | Pisada, Pulguita    | 7.900 | 4 6 8 10 · azul
        Corpiño deportivo       | Zancada, Pisada     | 19.900 | S M L · negro, gris
        Conjunto de lencería    | Pisada              | 34.900 | 85 90 95 · negro, rojo
        Pijama de verano        | Pisada, Violeta Mar | 36.900 | S M L XL · estampado, celeste
        Riñonera                | Calle Nueve         | 24.900 | · negro, verde
        Bolso de viaje          | Calle Nueve         | 79.900 | · negro
        Cinturón de mujer       | Violeta Mar         | 19.900 | · negro, suela
        Gorro de lana           | Ladera              | 14.900 | · negro, gris
        Bufanda                 | Ladera              | 18.900 | · gris, bordó
        Aros                    | Violeta Mar         | 7.900
        Collar                  | Violeta Mar         | 12.900
        Pulsera                 | Violeta Mar         | 6.900`,
    },
  ],
};
