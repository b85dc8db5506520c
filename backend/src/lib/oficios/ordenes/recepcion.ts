/*
 * Reads and saves what a vehicle's reception sheet offers, and brings a filled sheet to one shape.
 * A sheet from a request and one stored as JSON both pass through `aRecepcion`, which cuts lists
 * short and drops blank entries instead of refusing them. The request's route then checks the
 * number of keys and turns an empty sheet into null.
 */
import { texto } from '#shared/formato.ts';
import {
  type ConfigRecepcion,
  NIVELES_COMBUSTIBLE,
  RECEPCION_POR_DEFECTO,
  type Recepcion,
  recepcionVacia,
} from '#shared/vehiculos.ts';
import type { Base } from '../../../db/conexion.ts';
import { guardarAjuste, leerAjuste, leerJson } from '../../nucleo/ajustes.ts';
import { type Campos, campos, enteroDe, estaVacio, textoOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';

/** What the reception sheet offers to tick. */
export function leerConfigRecepcion(db: Base): ConfigRecepcion {
  // Each list falls back on its own. A saved empty array stays empty; what isn't an array gets the
  // default.
  const { elementos, zonas } = campos(leerAjuste(db, 'recepcion_vehiculo'));
  return {
    elementos: Array.isArray(elementos) ? elementos.map(texto) : RECEPCION_POR_DEFECTO.elementos,
    zonas: Array.isArray(zonas) ? zonas.map(texto) : RECEPCION_POR_DEFECTO.zonas,
  };
}

export function guardarConfigRecepcion(db: Base, datos: Campos): ConfigRecepcion {
  const leer = (valor: unknown, que: string) => {
    // Repeats go before the count, so 31 rows with two alike pass as 30.
    const distintos = [...new Set(textos(valor, 40))];
    if (distintos.length > 30) throw new ErrorUsuario(`Son demasiados renglones en ${que}.`, 'Hasta 30.');
    return distintos;
  };
  const config = {
    elementos: leer(datos.elementos, 'lo que queda en el vehículo'),
    zonas: leer(datos.zonas, 'las zonas'),
  };
  guardarAjuste(db, 'recepcion_vehiculo', config);
  return config;
}

/** As a request brings it. null: nothing was filled in. */
export function leerRecepcion(valor: unknown): Recepcion | null {
  if (valor == null) return null;
  if (typeof valor !== 'object') throw new ErrorUsuario('Revisá la planilla de recepción.');
  const recepcion = aRecepcion(campos(valor));
  const { llaves } = recepcion;
  // Written as a negated range so that NaN is refused too: `llaves < 0 || llaves > 20` would let
  // it through.
  if (llaves !== null && !(llaves >= 0 && llaves <= 20))
    throw new ErrorUsuario('Revisá cuántas llaves dejó.');
  return recepcionVacia(recepcion) ? null : recepcion;
}

/**
 * The range of keys isn't checked again here, and an empty sheet comes back as a sheet, not as
 * null.
 */
export function recepcionGuardada(json: string | null): Recepcion | null {
  const guardada = leerJson(json);
  return guardada === undefined ? null : aRecepcion(campos(guardada));
}

function aRecepcion(datos: Campos): Recepcion {
  const danios = Object.entries(campos(datos.danios))
    .slice(0, 30)
    .flatMap(([escrita, anotado]) => {
      const zona = textoOpcional(escrita, 40);
      const nota = textoOpcional(anotado, 200);
      // Damage needs both its zone and its note. The cut to 30 came earlier, so incomplete entries
      // use up places.
      return zona && nota ? [[zona, nota] as const] : [];
    });
  // A fuel level outside the list becomes null. For `llaves`, null means not filled in, which
  // differs from 0 keys.
  return {
    combustible: NIVELES_COMBUSTIBLE.find((nivel) => nivel === datos.combustible) ?? null,
    testigos: textoOpcional(datos.testigos, 200),
    elementos: [...new Set(textos(datos.elementos, 60).slice(0, 40))],
    llaves: estaVacio(datos.llaves) ? null : enteroDe(datos.llaves),
    objetos: textoOpcional(datos.objetos, 300),
    danios: Object.fromEntries(danios),
  };
}

function textos(valor: unknown, largo: number): string[] {
  return Array.isArray(valor) ? valor.flatMap((escrito) => textoOpcional(escrito, largo) ?? []) : [];
}
