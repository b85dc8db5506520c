import type { Ala } from '../ala.ts';
import { ARCA } from './arca.ts';
import { ARTICULOS } from './articulos.ts';
import { BICIS } from './bicis.ts';
import { CAJA } from './caja.ts';
import { CATALOGO } from './catalogo.ts';
import { CLIENTES } from './clientes.ts';
import { COMPRAS } from './compras.ts';
import { COPIAS } from './copias.ts';
import { CUADERNOS } from './cuadernos.ts';
import { DEVOLUCIONES } from './devoluciones.ts';
import { DISTRIBUCION } from './distribucion.ts';
import { LAVADERO } from './lavadero.ts';
import { LISTAS } from './listas.ts';
import { MASCOTAS } from './mascotas.ts';
import { MERCADO_PAGO } from './mercadoPago.ts';
import { NUCLEO } from './nucleo.ts';
import { ORDENES } from './ordenes.ts';
import { PRENDAS } from './prendas.ts';
import { PREVENTA } from './preventa.ts';
import { RECUENTOS } from './recuentos.ts';
import { REPORTES } from './reportes.ts';
import { RODADOS } from './rodados.ts';
import { TIENDAS_ONLINE } from './tiendas.ts';
import { VENTAS } from './ventas.ts';

/** From the bottom up. */
// biome-ignore format: one to a line, so that each wing adds its own
export const ALAS: readonly Ala[] = [
  NUCLEO,
  CATALOGO,
  CAJA,
  CLIENTES,
  VENTAS,
  ARCA,
  COMPRAS,
  ARTICULOS,
  RECUENTOS,
  PRENDAS,
  LISTAS,
  DISTRIBUCION,
  ORDENES,
  LAVADERO,
  PREVENTA,
  MASCOTAS,
  BICIS,
  DEVOLUCIONES,
  CUADERNOS,
  RODADOS,
  TIENDAS_ONLINE,
  MERCADO_PAGO,
  COPIAS,
  REPORTES,
];
