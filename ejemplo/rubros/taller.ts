/*
 * Describes an example car workshop as one constant, built on import from staff helpers, shelves
 * written in place and adapted copies of three shelves from lubricentro.ts. Parts and fluids come
 * first and labour last, on a shelf marked servicio that has neither proveedor nor gana. Given
 * this object, abrirTienda creates the owner, three employees and 130 customers, and vender reads
 * renglones, pagan and ventasPorDia from it for each sale. The rows of a lista separate name,
 * brands and presentations with pipes, and presentations with slashes.
 */
import { encargado, type Negocio, vendedor } from '../negocio.ts';
import { ACEITES, FILTROS, FLUIDOS } from './lubricentro.ts';

/**
 * With 4 sales a day, the 8 / ventasPorDia in vender gives 2 and is cut to 0.6, so well over half
 * of the sales name a customer. Weekdays have two spans, and the peak at 12 still falls in the
 * first, which ends at 12:30; Sunday has no entry. In the copied shelves sale follows the spread
 * so that it replaces the original value, and FLUIDOS also changes category. In motor 1.4 119.900
 * the 1.4 belongs to the description and only the last figure is the price. Abrazadera has no
 * brand but keeps the empty column.
 */
export const TALLER: Negocio = {
  comercio: 'Taller Mecánico Hermanos Villalba',
  domicilio: 'Hipólito Yrigoyen 2871, Lanús',
  dueno: 'Rubén Villalba',
  empleados: [encargado('Jorge Villalba'), vendedor('Leandro Coria'), vendedor('Paula Medina')],
  horario: { semana: '8-12:30 14-18', sabado: '8:30-12:30' },
  picos: [9, 12, 17],
  ventasPorDia: 4,
  renglones: 3.6,
  pagan: { transferencia: 34, efectivo: 27, credito: 14, debito: 9, qr: 6, cuenta: 10 },
  clientes: 130,
  estantes: [
    {
      categoria: 'Frenos',
      proveedor: 'Frenos y Embragues Avellaneda',
      gana: 45,
      sale: 15,
      lista: `
        Pastillas de freno delanteras | Frenol, Pinza Roja | compacto 38.900 / sedán 44.900 / pickup 69.900
        Pastillas de freno traseras   | Frenol             | sedán 41.900 / pickup 62.900
        Disco de freno                | Pinza Roja         | macizo 239 mm 49.900 / ventilado 256 mm 64.900 / ventilado 280 mm 89.900
        Cinta de freno                | Frenol             | juego 36.900
        Cilindro de rueda             | Frenol             | 18.900
        Bomba de freno                | Frenol             | 89.900
        Flexible de freno             | Frenol             | 14.900`,
    },
    {
      categoria: 'Suspensión y tren delantero',
      proveedor: 'Tren Delantero Boedo',
      gana: 45,
      sale: 13,
      lista: `
        Amortiguador delantero | Estable, Rebote | compacto 98.900 / sedán 114.900 / pickup 149.900
        Amortiguador trasero   | Estable, Rebote | compacto 79.900 / sedán 89.900 / pickup 119.900
        Rótula                 | Giralda         | 24.900 / reforzada 32.900
        Extremo de dirección   | Giralda         | derecho 19.900 / izquierdo 19.900
        Axial                  | Giralda         | 21.900
        Bieleta                | Giralda         | 17.900
        Buje de parrilla       | Giralda         | 9.900
        Parrilla completa      | Giralda         | derecha 79.900 / izquierda 79.900
        Cazoleta con rulemán   | Estable         | 34.900
        Rulemán de rueda       | Bolilla         | delantero 46.900 / trasero 52.900
        Espiral                | Estable         | delantero 59.900 / trasero 54.900
        Fuelle de homocinética | Giralda         | kit 16.900
        Homocinética           | Giralda         | lado rueda 89.900`,
    },
    {
      categoria: 'Encendido',
      proveedor: 'Filtros y Repuestos Warnes',
      gana: 50,
      sale: 9,
      lleva: 4,
      lista: `
        Bujía               | Chispazo, Ignia | común 7.900 / iridio 21.900
        Cable de bujía      | Ignia           | juego 36.900
        Bobina de encendido | Ignia           | simple 59.900 / doble 82.900
        Sensor de oxígeno   | Ignia           | 98.900
        Sensor de cigüeñal  | Ignia           | 44.900
        Relé universal      | Ignia           | 5.900`,
    },
    { ...FILTROS, sale: 13 },
    { ...ACEITES, sale: 12 },
    { ...FLUIDOS, categoria: 'Aceites', sale: 7 },
    {
      categoria: 'Correas y distribución',
      proveedor: 'Filtros y Repuestos Warnes',
      gana: 42,
      sale: 7,
      lista: `
        Kit de distribución        | Sincro, Dentada | motor 1.4 119.900 / motor 1.6 134.900 / motor 2.0 diésel 219.900
        Correa de distribución     | Sincro          | 39.900
        Correa Poly-V              | Dentada         | 4PK 17.900 / 6PK 26.900
        Tensor de correa           | Sincro          | 44.900
        Bomba de agua              | Caudal          | motor 1.4 62.900 / motor 1.6 68.900
        Termostato                 | Caudal          | 32.900
        Kit de embrague            | Acople          | compacto 239.900 / sedán 289.900 / pickup 459.900
        Junta de tapa de válvulas  | Sincro          | 18.900
        Junta de tapa de cilindros | Sincro          | 49.900
        Radiador                   | Caudal          | 169.900
        Manguera de radiador       | Caudal          | superior 19.900 / inferior 19.900
        Abrazadera                 |                 | 1.200`,
    },
    {
      categoria: 'Servicios',
      sale: 0,
      servicio: true,
      lista: `
        Diagnóstico con escáner          |  | 30.000
        Cambio de pastillas de freno     |  | 35.000
        Cambio de discos y pastillas     |  | 58.000
        Cambio de correa de distribución |  | 140.000
        Cambio de embrague               |  | 220.000
        Cambio de amortiguadores         |  | par delantero 90.000 / par trasero 65.000
        Service completo                 |  | 65.000
        Limpieza de inyectores           |  | 60.000
        Alineación                       |  | 28.000
        Balanceo                         |  | por rueda 6.500
        Purgado de frenos                |  | 26.000
        Revisión precompra               |  | 55.000
        Auxilio en la calle              |  | 50.000`,
    },
  ],
};
