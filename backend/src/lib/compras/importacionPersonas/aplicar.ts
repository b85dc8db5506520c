/*
 * Writes a reviewed import into the customers or suppliers, and undoes it later. Applying repeats
 * the review's steps on the held analysis, keeps the chosen rows, and in one transaction creates
 * or updates records, adjusts debts and registers an audit entry. That entry is the contract
 * between both halves: it carries the created ids, the account movements and each updated record
 * before and after. The undo works from it alone, and leaves untouched whatever has been used or
 * changed since.
 */
import { texto } from '#shared/formato.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, ejecutar, lista, nombre, sql, transaccion, unir, type Valor } from '../../../db/sql.ts';
import { limpiarCodigo, siguienteCodigo, verificarNumeroLibre } from '../../catalogo/codigos.ts';
import { anotarMovimiento, quitarMovimiento } from '../../clientes/cuenta.ts';
import { type Deshacedor, leerFila, registrar, sigueIgual } from '../../nucleo/auditoria.ts';
import { type Campos, campos, idsDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { deCorrido } from '../../nucleo/trabajo.ts';
import type { Usuario } from '../../nucleo/usuarios.ts';
import { type Importado, quedaronAfuera, seAplica } from '../planillas/revision.ts';
import { ANALISIS, tomarCorrecciones, validarMapeo } from './analisis.ts';
import type { DatosPersona, TipoPersonas } from './campos.ts';
import { type AnalisisPersonas, type FilaDelPlan, planificar } from './plan.ts';

/**
 * `columnas` serves both directions: the import writes these fields on existing records and the
 * undo restores them. Name and number are absent, so a matched record keeps its own. `enUso` needs
 * the table to be aliased as t.
 */
const TABLAS = {
  clientes: {
    entidad: 'cliente',
    /** All that a sheet can change of a record. */
    columnas: ['telefono', 'documento', 'direccion', 'notas'],
    enUso: sql`EXISTS (SELECT 1 FROM ventas WHERE cliente_id = t.id)
               OR EXISTS (SELECT 1 FROM cuenta_movimientos WHERE cliente_id = t.id AND activo = 1)`,
  },
  proveedores: {
    entidad: 'proveedor',
    columnas: ['cuit', 'telefono', 'contacto', 'notas'],
    enUso: sql`EXISTS (SELECT 1 FROM productos WHERE proveedor_id = t.id AND +activo = 1)
               OR EXISTS (SELECT 1 FROM compras WHERE proveedor_id = t.id)`,
  },
} as const;

/** `datos` is what the review was made of, and {excluir}. All of it or nothing, planned afresh. */
export function aplicarPersonas(db: Base, tipo: TipoPersonas, datos: Campos, quien: Usuario): Importado {
  const analisis = ANALISIS[tipo].obtener(datos.id);
  // Corrections sent along with the final request must be in place before planning, or the last
  // edits would be lost.
  tomarCorrecciones(analisis, datos.correcciones);
  const mapeo = validarMapeo(db, analisis, datos.mapeo, quien);
  // Planning runs to the end without pausing and no await follows, so no other request in this
  // process can change the records between the plan and the transaction.
  const { filas: plan } = deCorrido(planificar(db, analisis, mapeo, datos));
  const excluidas = new Set(idsDe(datos.excluir));
  const elegidas = plan.filter((fila) => seAplica(fila, excluidas));
  const quedaron = quedaronAfuera(plan, elegidas, (fila) => fila.d.nombre);

  // The audit entry is written in the same transaction as the rows, so an import can't exist
  // without the data needed to undo it.
  const importado = transaccion(db, () => {
    const { creados, antes, despues, movimientos } = escribirFilas(db, analisis, elegidas, quien.id);
    // `antes` is keyed by record id, and the plan gives a record to one row at most, so its keys
    // count the updated people.
    const actualizados = Object.keys(antes).length;
    const saldos = movimientos.length > 0 ? `, con ${movimientos.length} saldos` : '';
    registrar(db, {
      usuarioId: quien.id,
      accion: 'crear',
      entidad: 'importacion_personas',
      descripcion: `Importó ${tipo} ${deDonde(analisis)}: ${creados.length} nuevos y ${actualizados} actualizados${saldos}`,
      antes: { tipo, creados, actualizados: antes, movimientos },
      despues: { actualizados: despues },
    });
    return { creados: creados.length, actualizados, ...quedaron, aCompletar: 0 };
  });
  // Dropped only after the transaction succeeds; if it throws, the review is still there to try
  // again.
  ANALISIS[tipo].soltar(analisis.id);
  return importado;
}

export const deshacerImportacionPersonas: Deshacedor = (db, { antes, despues }) => {
  const importado = campos(antes);
  // The stored value picks a table name, so it is narrowed to one of the two known types.
  const tipo = importado.tipo === 'proveedores' ? 'proveedores' : 'clientes';
  const { entidad, columnas, enUso } = TABLAS[tipo];
  const actualizado = new Date().toISOString();
  // Must come before the check of created customers: enUso counts active movements, so the debt
  // imported with a customer would make that customer look used.
  for (const id of idsDe(importado.movimientos)) quitarMovimiento(db, id);

  let intactos = 0;
  for (const id of idsDe(importado.creados)) {
    // A created record that has been used stays and is counted; the others are marked inactive,
    // not deleted.
    if (dato(db, sql`SELECT ${enUso} FROM ${nombre(tipo)} t WHERE id = ${id}`)) intactos++;
    else escribir(db, tipo, id, { activo: 0, actualizado });
  }

  // The records as the import left them, to be compared with how they stand now.
  const dejados = campos(campos(despues).actualizados);
  for (const [clave, anterior] of Object.entries(campos(importado.actualizados))) {
    const id = Number(clave);
    // A later change that was itself undone leaves another instant.
    if (!sigueIgual(campos(dejados[clave]), leerFila(db, entidad, id), ['actualizado'])) {
      intactos++;
      continue;
    }
    // Every importable field goes back, including those that were empty: a phone that was null
    // before the import becomes null again.
    const comoEstaba = columnas.map((columna) => [columna, texto(campos(anterior)[columna]) || null]);
    escribir(db, tipo, id, { ...Object.fromEntries(comoEstaba), actualizado });
  }
  return intactos > 0 ? `${intactos} no se tocaron porque se usaron o cambiaron después` : undefined;
};

/**
 * For the audit text: a sheet gives "de" and its name, a single page "leyendo" and its name, three
 * pages "leyendo 3 fotos".
 */
function deDonde({ lectura, archivo }: AnalisisPersonas): string {
  if (!lectura) return `de ${archivo}`;
  return `leyendo ${lectura.archivos.length === 1 ? archivo : `${lectura.archivos.length} fotos`}`;
}

function escribirFilas(
  db: Base,
  analisis: AnalisisPersonas,
  elegidas: readonly FilaDelPlan[],
  usuarioId: number,
) {
  const { tipo, lectura, archivo } = analisis;
  const { entidad, columnas } = TABLAS[tipo];
  const detalle = (lectura ? 'Saldo del cuaderno' : `Saldo importado de ${archivo}`).slice(0, 120);
  // Numbers are gathered only from rows that create somebody, since those of matched rows are
  // never written.
  const traidos = new Set(elegidas.map(({ id, d }) => (id === undefined ? d.codigo : undefined)));
  const ahora = new Date().toISOString();
  const creados: number[] = [];
  const movimientos: number[] = [];
  const antes: Record<number, Campos | undefined> = {};
  const despues: typeof antes = {};

  for (const { id: existente, d, saldoActual = 0 } of elegidas) {
    // Fields that were not read are left out, so an empty cell never erases what the record
    // already has.
    const valores = Object.fromEntries(columnas.flatMap((c) => (d[c] === undefined ? [] : [[c, d[c]]])));
    const id = existente ?? crear(db, tipo, d, { ...valores, creado: ahora, actualizado: ahora }, traidos);
    if (existente === undefined) creados.push(id);
    else {
      // Both snapshots are read from the database around the update, so the undo compares stored
      // values with stored values.
      antes[id] = leerFila(db, entidad, id);
      escribir(db, tipo, id, { ...valores, actualizado: ahora });
      despues[id] = leerFila(db, entidad, id);
    }
    // The sheet states a total, while the account takes the difference: owing 5000 centavos with
    // 8000 in the sheet adds 3000. With no debt read the result is 0 and no movement is made; a
    // new person starts from 0.
    const importe = (d.saldo ?? saldoActual) - saldoActual;
    if (importe !== 0)
      movimientos.push(anotarMovimiento(db, { clienteId: id, tipo: 'ajuste', importe, detalle, usuarioId }));
  }
  return { creados, antes, despues, movimientos };
}

type Columnas = Readonly<Record<string, Valor>>;

/** Gives its id. `traidos` are the numbers that the sheet brings. */
function crear(
  db: Base,
  tipo: TipoPersonas,
  { nombre: suNombre = '', codigo }: DatosPersona,
  valores: Columnas,
  traidos: ReadonlySet<string | undefined>,
): number {
  // The number is settled row by row inside the transaction, so each search sees the people
  // created just before.
  const suCodigo = codigoImportado(db, tipo, codigo) ?? codigoAutomatico(db, tipo, traidos);
  const columnas = { ...valores, nombre: suNombre, codigo: suCodigo };
  const { id } = ejecutar(
    db,
    sql`INSERT INTO ${nombre(tipo)} (${unir(Object.keys(columnas).map(nombre), ', ')})
        VALUES (${lista(Object.values(columnas))})`,
  );
  return id;
}

/** The row's own number, unless it is malformed or somebody has it: that keeps nobody out. */
function codigoImportado(db: Base, tipo: TipoPersonas, escrito: string | undefined): string | null {
  try {
    const codigo = limpiarCodigo(escrito);
    if (codigo) verificarNumeroLibre(db, tipo, 0, codigo, '');
    return codigo;
  } catch (error) {
    // Only a rejected number falls back to an automatic one. Other failures go on up and undo the
    // whole import.
    if (error instanceof ErrorUsuario) return null;
    throw error;
  }
}

/** Never one that a later row brings. */
function codigoAutomatico(db: Base, tipo: TipoPersonas, traidos: ReadonlySet<string | undefined>): string {
  // BigInt counts exactly at any length; a plain number past 2^53 could stop advancing and loop
  // forever.
  let numero = BigInt(siguienteCodigo(db, tipo));
  // If the next number is 12 and the sheet brings 12 and 13, this gives 14.
  while (traidos.has(String(numero))) numero++;
  return String(numero);
}

/**
 * Touches just the columns it is given. There must be at least one for the SQL to be valid; the
 * callers here always include `actualizado`.
 */
function escribir(db: Base, tipo: TipoPersonas, id: number, columnas: Columnas): void {
  const cambios = Object.entries(columnas).map(([columna, valor]) => sql`${nombre(columna)} = ${valor}`);
  ejecutar(db, sql`UPDATE ${nombre(tipo)} SET ${unir(cambios, ', ')} WHERE id = ${id}`);
}
