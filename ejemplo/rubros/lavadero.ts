/*
 * Builds one car-wash business record as static data, evaluated once when the module loads. Three
 * service shelves are written in place, and the goods shelves are spread from objects shared with
 * other trades, then given this shop's own categoria and sale. The helper calls turn names into
 * employee entries.
 */
import { encargado, type Negocio, principiante, vendedor } from '../negocio.ts';
import { PARA_EL_AUTO, PERFUMES } from './estetica.ts';
import { BEBIDAS, GOLOSINAS, SNACKS } from './kiosco.ts';

/**
 * In the spread shelves the overrides must come after the spread, because the last property wins.
 * The spread makes a new object, so the shared shelf keeps its own values. Repeated categories are
 * deliberate groupings: 4 and 8 both land under 'Productos para el auto'. The pagan shares add up
 * to 100.
 */
export const LAVADERO: Negocio = {
  comercio: 'Lavadero La Manguera',
  domicilio: 'Av. Mitre 3300, Munro',
  dueno: 'Claudia Rivarola',
  empleados: [encargado('Pablo Rivarola'), vendedor('Brian Acuña'), principiante('Kevin Sosa')],
  horario: { semana: '8:30-19', sabado: '8-20', domingo: '9-14' },
  picos: [10, 16, 18],
  ventasPorDia: 8,
  renglones: 1.5,
  pagan: { efectivo: 39, qr: 24, transferencia: 20, debito: 10, credito: 4, cuenta: 3 },
  clientes: 120,
  estantes: [
    {
      categoria: 'Lavados',
      sale: 0,
      servicio: true,
      lista: `
        Lavado exterior      |  | 17.000
        Lavado completo      |  | 25.000
        Lavado con encerado  |  | 33.000
        Lavado de moto       |  | 12.000
        Lavado de utilitario |  | 36.000`,
    },
    {
      categoria: 'Adicionales',
      sale: 0,
      servicio: true,
      lista: `
        Lavado de motor       |  | 24.000
        Lavado de chasis      |  | 28.000
        Limpieza de tapizados |  | 85.000
        Aspirado              |  | 7.000
        Perfumado             |  | 3.500
        Renovado de cubiertas |  | 5.000
        Sacado de pelos       |  | 9.000
        Limpieza de alfombras |  | 12.000`,
    },
    {
      categoria: 'Abonos',
      sale: 0,
      servicio: true,
      lista: `
        Abono 4 lavados exteriores |  | 52.000
        Abono 4 lavados completos  |  | 80.000`,
    },
    { ...PARA_EL_AUTO, categoria: 'Productos para el auto', sale: 4 },
    { ...PERFUMES, categoria: 'Productos para el auto', sale: 8 },
    { ...BEBIDAS, categoria: 'Bebidas y snacks', sale: 14 },
    { ...SNACKS, categoria: 'Bebidas y snacks', sale: 4 },
    { ...GOLOSINAS, categoria: 'Bebidas y snacks', sale: 4 },
  ],
};
