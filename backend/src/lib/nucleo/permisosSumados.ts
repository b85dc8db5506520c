/*
 * Adds modules to the stored permissions of employees, either those listed in SUMADOS or those
 * that a change of business type brings. Both ways end in darPermisosIniciales, which fills in
 * only what an employee's JSON lacks, so running it again changes nothing. Owners are left out.
 */
import { modulosDe } from '#shared/funciones.ts';
import { type Modulo, PERMISOS_EMPLEADO, SUMADOS } from '#shared/permisos.ts';
import type { Rubro } from '#shared/rubros.ts';
import type { Base } from '../../db/conexion.ts';
import { ejecutar, filas, sql, transaccion } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste, leerJson } from './ajustes.ts';
import { campos } from './entrada.ts';
import { funcionesDe } from './funciones.ts';
import { leerRubro } from './rubro.ts';

/** Gives existing employees, once per installation, the modules that a later version added to their business type. */
export function completarPermisosSumados(db: Base): void {
  for (const sumado of SUMADOS) {
    if (leerAjuste(db, sumado.ajuste)) continue;
    // The permissions and the mark go together: after a failure neither is stored, and the next
    // call tries again. The mark is also set where the type doesn't match, so a later change to
    // that type isn't served from here.
    transaccion(db, () => {
      if (leerRubro(db) === sumado.rubro) darPermisosIniciales(db, sumado.modulos);
      guardarAjuste(db, sumado.ajuste, true);
    });
  }
}

/** What employees get when the business changes its type. Nothing that they have is changed or taken away. */
export function darPermisosDelRubroNuevo(db: Base, anterior: Rubro | undefined, nuevo: Rubro): void {
  const habia = new Set(modulosDe(funcionesDe(anterior)).map((m) => m.id));
  const modulos = modulosDe(funcionesDe(nuevo)).map((m) => m.id);
  darPermisosIniciales(
    db,
    modulos.filter((m) => !habia.has(m)),
  );
}

function darPermisosIniciales(db: Base, modulos: readonly Modulo[]): void {
  const iniciales = modulos.filter((m) => PERMISOS_EMPLEADO[m] !== undefined);
  if (iniciales.length === 0) return;
  const empleados = filas<{ id: number; permisos: string }>(
    db,
    sql`SELECT id, permisos FROM usuarios WHERE es_dueno = 0`,
  );
  for (const { id, permisos } of empleados) {
    const tiene = campos(leerJson(permisos));
    // Asks whether the key exists, not what it holds: a module stored with a refusal counts as had
    // and stays refused.
    const faltan = iniciales.filter((m) => !Object.hasOwn(tiene, m));
    if (faltan.length === 0) continue;
    const completos = { ...tiene, ...Object.fromEntries(faltan.map((m) => [m, PERMISOS_EMPLEADO[m]])) };
    ejecutar(db, sql`UPDATE usuarios SET permisos = ${JSON.stringify(completos)} WHERE id = ${id}`);
  }
}
