import type { Ala } from '../ala.ts';
import { ARCA } from './arca.ts';
import { BICIS } from './bicis.ts';
import { CAJA } from './caja.ts';
import { CALCOS } from './calcos.ts';
import { CATALOGO } from './catalogo.ts';
import { CLIENTES } from './clientes.ts';
import { COMPRAS } from './compras.ts';
import { DISTRIBUCION } from './distribucion.ts';
import { INICIO } from './inicio.ts';
import { LAVADERO } from './lavadero.ts';
import { LISTAS } from './listas.ts';
import { MASCOTAS } from './mascotas.ts';
import { MERCADO_PAGO } from './mercadoPago.ts';
import { OBRAS } from './obras.ts';
import { ORDENES } from './ordenes.ts';
import { PREVENTA } from './preventa.ts';
import { RED } from './red.ts';
import { REPORTES } from './reportes.ts';
import { RODADOS } from './rodados/index.ts';
import { TIENDAS_ONLINE } from './tiendas.ts';
import { TURNOS } from './turnos.ts';
import { VENTAS } from './ventas.ts';

/** From the bottom up. */
// biome-ignore format: one to a line, so that each wing adds its own
export const ALAS: readonly Ala[] = [
  CATALOGO,
  CAJA,
  RED,
  CLIENTES,
  VENTAS,
  ARCA,
  COMPRAS,
  LISTAS,
  ORDENES,
  LAVADERO,
  MASCOTAS,
  TURNOS,
  BICIS,
  PREVENTA,
  DISTRIBUCION,
  OBRAS,
  RODADOS,
  TIENDAS_ONLINE,
  CALCOS,
  MERCADO_PAGO,
  INICIO,
  REPORTES,
];
