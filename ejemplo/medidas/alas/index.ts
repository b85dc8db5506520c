import type { Ala } from '../ala.ts';
import { ARCA } from './arca.ts';
import { BICIS } from './bicis.ts';
import { CAJA } from './caja.ts';
import { CALCOS } from './calcos.ts';
import { CATALOGO } from './catalogo.ts';
import { CELULAR } from './celular.ts';
import { CLIENTES } from './clientes.ts';
import { COMPRAS } from './compras.ts';
import { COPIAS } from './copias.ts';
import { DISTRIBUCION } from './distribucion.ts';
import { INICIO } from './inicio.ts';
import { LISTAS } from './listas.ts';
import { MASCOTAS } from './mascotas.ts';
import { MERCADO_PAGO } from './mercadoPago.ts';
import { NUCLEO } from './nucleo.ts';
import { ORDENES } from './ordenes.ts';
import { PREVENTA } from './preventa.ts';
import { RED } from './red.ts';
import { REPORTES } from './reportes.ts';
import { RODADOS } from './rodados.ts';
import { TIENDAS_ONLINE } from './tiendas.ts';
import { VENTAS } from './ventas.ts';

/** Every wing that is measured, under the name that `--ala` takes. */
export const ALAS = {
  compras: COMPRAS,
  listas: LISTAS,
  ventas: VENTAS,
  inicio: INICIO,
  arca: ARCA,
  clientes: CLIENTES,
  caja: CAJA,
  catalogo: CATALOGO,
  nucleo: NUCLEO,
  ordenes: ORDENES,
  mascotas: MASCOTAS,
  bicis: BICIS,
  rodados: RODADOS,
  mercadoPago: MERCADO_PAGO,
  copias: COPIAS,
  red: RED,
  distribucion: DISTRIBUCION,
  preventa: PREVENTA,
  tiendas: TIENDAS_ONLINE,
  celular: CELULAR,
  calcos: CALCOS,
  reportes: REPORTES,
} satisfies Record<string, Ala>;
