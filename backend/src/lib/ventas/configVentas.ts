import type { Base } from '../../db/conexion.ts';
import { alfabetico, filas, sql } from '../../db/sql.ts';
import { logoComercio } from '../archivos/adjuntos.ts';
import { leerRecargas } from '../caja/cobros.ts';
import { leerCuotas } from '../caja/cuotas.ts';
import { mediosPago } from '../caja/medios.ts';
import { leerListas } from '../catalogo/catalogos.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { leerComercio } from '../nucleo/comercio.ts';
import { campos } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { funcionesActivas } from '../nucleo/funciones.ts';
import { promocionesVigentes } from './promociones.ts';
import { configTicket } from './ticket.ts';
import { vecinosDe } from './vecinos.ts';

/** What the shop's papers are headed with, and how this work-station prints them. */
export const membrete = (db: Base) => ({
  ticket: configTicket(db),
  comercio: leerComercio(db) ?? null,
  logo: logoComercio(db),
});

/** How the shop takes money, for whoever collects some without selling. */
export function mediosDeCobro(db: Base) {
  const funciones = funcionesActivas(db);
  return {
    medios: mediosPago(db, funciones),
    mercadoPago: funciones.has('mercado_pago') ? vecinosDe(db).mercadoPago.configCobroMp(db) : null,
  };
}

/** All that a screen needs to sell. */
export function configVentas(db: Base) {
  const funciones = funcionesActivas(db);
  return {
    ...membrete(db),
    ...mediosDeCobro(db),
    cuotas: funciones.has('precio_cuotas') ? leerCuotas(db) : [],
    promociones: promocionesVigentes(db, funciones),
    facturacion: funciones.has('factura_electronica') ? modoFacturacion(db) : null,
    listas: funciones.has('listas_por_cliente') ? leerListas(db) : [],
    recargas: funciones.has('recargas_servicios') ? leerRecargas(db) : null,
    fiscal: funciones.has('factura_electronica') ? vecinosDe(db).facturacion.datosFiscales(db) : null,
    vendedores: filas<Vendedor>(
      db,
      sql`SELECT id, nombre FROM usuarios WHERE activo = 1 ORDER BY ${alfabetico(sql`nombre`)}, id`,
    ),
  };
}

export interface Vendedor {
  id: number;
  nombre: string;
}

/** Whoever has registered a sale or has one as its salesperson, also those who don't work here any more. */
export function quienesVendieron(db: Base): Vendedor[] {
  return filas<Vendedor>(
    db,
    sql`SELECT id, nombre FROM usuarios
        WHERE EXISTS (SELECT 1 FROM ventas WHERE usuario_id = usuarios.id)
           OR EXISTS (SELECT 1 FROM ventas WHERE vendedor_id = usuarios.id)
        ORDER BY ${alfabetico(sql`nombre`)}, id`,
  );
}

/** Whether the screens invoice every sale, ask each time, or never do. */
const MODOS_FACTURACION = ['siempre', 'preguntar', 'nunca'] as const;
type ModoFacturacion = (typeof MODOS_FACTURACION)[number];

function modoFacturacion(db: Base): ModoFacturacion {
  return leerModo(campos(leerAjuste(db, 'facturacion')).modo) ?? 'preguntar';
}

export function guardarFacturacion(db: Base, valor: unknown): { modo: ModoFacturacion } {
  const modo = leerModo(valor);
  if (!modo) throw new ErrorUsuario('Elegí cómo querés facturar.');
  guardarAjuste(db, 'facturacion', { modo });
  return { modo };
}

const leerModo = (valor: unknown) => MODOS_FACTURACION.find((modo) => modo === valor);
