/*
 * Opens an example shop in a database and offers the weighted and filtered draws that its sales
 * rely on. abrirTienda configures the system, creates staff, catalogue and customers, and returns
 * a Tienda, which quienPuede and elegirArticulo then take as their source. That object carries the
 * one Azar used from the first phone number on, so adding or moving a draw shifts what the later
 * steps get.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { guardarCliente } from '#servidor/lib/clientes/guardar.ts';
import { guardarComercio } from '#servidor/lib/nucleo/comercio.ts';
import { funcionesActivas } from '#servidor/lib/nucleo/funciones.ts';
import { configurar } from '#servidor/lib/nucleo/sistema.ts';
import { cambiarMiPin, crearUsuario, type Usuario } from '#servidor/lib/nucleo/usuarios.ts';
import type { Funcion } from '#shared/funciones.ts';
import type { Modulo } from '#shared/permisos.ts';
import type { Rubro } from '#shared/rubros.ts';
import type { Ala } from './ala.ts';
import type { Azar } from './azar.ts';
import { cargarCatalogo, type EnVenta } from './catalogo.ts';
import { comercio, persona, telefono } from './gente.ts';
import type { Negocio } from './negocio.ts';

/** A shop that has opened, as its days see it. */
export interface Tienda {
  db: Base;
  alas: readonly Ala[];
  azar: Azar;
  negocio: Negocio;
  /** The present of the example. */
  hasta: number;
  funciones: ReadonlySet<Funcion>;
  dueno: Usuario;
  empleados: readonly Usuario[];
  clientes: readonly ClienteConocido[];
  articulos: readonly EnVenta[];
  /** For each article, the part of all sales that it and those before it have. */
  acumulado: Float64Array;
}

interface ClienteConocido {
  id: number;
  nombre: string;
  telefono: string;
}

export const PIN_DUENO = '1234';
export const PIN_EMPLEADOS = '4321';
export const PIN_PROVISORIO = '9080';

/** The first day: who works there, what it sells and to whom; then what each wing sets up. */
export function abrirTienda(
  db: Base,
  alas: readonly Ala[],
  rubro: Rubro,
  negocio: Negocio,
  azar: Azar,
  productos: number | undefined,
  hasta: number,
): Tienda {
  // This has to come first: the owner it returns is the author of the address, staff, catalogue
  // and customers saved below.
  const { dueno } = configurar(db, {
    comercio: negocio.comercio,
    rubro,
    dueno: negocio.dueno,
    pin: PIN_DUENO,
  });
  guardarComercio(db, { domicilio: negocio.domicilio, telefono: telefono(azar) }, dueno.id);
  const funciones = funcionesActivas(db);
  // Each employee is created by the owner with the provisional PIN and then changes it under their
  // own id. The list keeps the Usuario that this second call returns.
  const empleados = negocio.empleados.map((empleado) => {
    const { id } = crearUsuario(db, { ...empleado, pin: PIN_PROVISORIO }, dueno.id);
    return cambiarMiPin(db, id, PIN_EMPLEADOS);
  });
  const articulos = cargarCatalogo(db, negocio, productos, dueno.id, funciones, azar);
  let suma = 0;
  const tienda: Tienda = {
    db,
    alas,
    azar,
    negocio,
    hasta,
    funciones,
    dueno,
    empleados,
    clientes: cargarClientes(db, negocio, azar, dueno.id),
    articulos,
    acumulado: Float64Array.from(articulos, ({ peso }) => (suma += peso)),
  };
  // Wings come last because they receive the finished Tienda and may read any of its fields. They
  // run in array order, and one without preparar is skipped.
  for (const ala of alas) ala.preparar?.(tienda);
  return tienda;
}

/** Somebody who may change things of that module. */
export function quienPuede({ azar, dueno, empleados }: Tienda, modulo: Modulo): Usuario {
  return azar.elegir([dueno, ...empleados].filter((u) => u.permisos[modulo] === 'editar'));
}

/** An article, those that sell most more often. */
export function elegirArticulo({ azar, articulos, acumulado }: Tienda): EnVenta {
  // The first article whose running total is above the point wins. Weights 5, 3 and 2 give the
  // totals 5, 8 and 10; a draw of 0.5 makes the point 5, which the first total does not exceed, so
  // the second article is chosen. An article of weight 0 has no stretch of its own for the point
  // to land on.
  const punto = azar.numero() * (acumulado.at(-1) ?? 0);
  let desde = 0;
  let hasta = acumulado.length - 1;
  while (desde < hasta) {
    const medio = (desde + hasta) >> 1;
    if ((acumulado[medio] ?? 0) > punto) hasta = medio;
    else desde = medio + 1;
  }
  return articulos[desde] ?? azar.elegir(articulos);
}

function cargarClientes(db: Base, negocio: Negocio, azar: Azar, autorId: number): ClienteConocido[] {
  return Array.from({ length: negocio.clientes }, (_, i) => {
    const datos = negocio.aComercios ? comercio(azar, i) : persona(azar, i);
    // Businesses get a limit between 3 and 15 million and other customers between 50,000 and
    // 300,000, multiplied by 100 below to give centavos. It is drawn for everybody but kept for
    // about half; otherwise the false is spread, which adds no field.
    const tope = negocio.aComercios ? azar.entre(3, 15) * 1_000_000 : azar.entre(5, 30) * 10_000;
    const { id, nombre } = guardarCliente(
      db,
      null,
      { ...datos, ...(azar.pasa(0.5) && { topeCentavos: tope * 100 }) },
      autorId,
    );
    return { id, nombre, telefono: datos.telefono };
  });
}
