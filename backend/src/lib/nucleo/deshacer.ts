/*
 * Registers who may undo a change to the business's details, to a user or to a function that was
 * switched off, and what each undo works on.
 */
import type { Base } from '../../db/conexion.ts';
import { dato, sql } from '../../db/sql.ts';
import { type Derecho, registrarVueltas, siNoCambio } from './auditoria.ts';
import { ENTIDAD_COMERCIO } from './comercio.ts';
import { edita, soloElDueno } from './derechos.ts';
import { deshacerFuncionApagada } from './funciones.ts';
import { ENTIDAD_USUARIO } from './usuarios.ts';

export function registrarDeshacerNucleo(): void {
  registrarVueltas({
    comercio: [edita('configuracion'), ENTIDAD_COMERCIO],
    usuario: [cambiaUsuarios, ENTIDAD_USUARIO],
    funciones_apagadas: [soloElDueno, siNoCambio('El uso de esa función', 'funcion'), deshacerFuncionApagada],
  });
}

/** Only an owner touches an owner, or makes somebody one again. */
const cambiaUsuarios: Derecho = (quien, cambio, db) =>
  quien.esDueno || (edita('usuarios')(quien, cambio, db) && !esDeUnDueno(db, cambio.id));

/**
 * Looks at the user as they are now and as they were before the change. An owner turned employee
 * has `es_dueno` 0 today but 1 in `antes`, so it still counts. No matching user gives false.
 */
const esDeUnDueno = (db: Base, cambioId: number) =>
  dato(
    db,
    sql`SELECT 1 FROM auditoria a JOIN usuarios u ON u.id = a.entidad_id
        WHERE a.id = ${cambioId} AND (u.es_dueno = 1 OR a.antes ->> 'es_dueno' = 1)`,
  ) !== undefined;
