/*
 * Keeps the business's own details in a one-row table and checks them before they are stored. A
 * save merges the given fields into the current row, validates the result, writes it and logs it
 * with the row before and after, all in one transaction. `leerFila` needs an adapter registered
 * for 'comercio' beforehand: without one it throws and nothing is saved. The validators return the
 * value to store or throw an `ErrorUsuario`.
 */
import { cuitValido, formatearCuit, soloDigitos } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { ejecutar, fila, sql, transaccion } from '../../db/sql.ts';
import { type EspecificacionTabla, leerFila, registrar } from './auditoria.ts';
import { type Campos, textoOpcional } from './entrada.ts';
import { ErrorUsuario } from './errores.ts';

export const CONDICIONES_IVA = ['Monotributo', 'Responsable inscripto', 'Exento'] as const;

export type CondicionIva = (typeof CONDICIONES_IVA)[number];

/** The business as tickets and invoices print it. */
export interface Comercio {
  nombre: string;
  /** 20-12345678-6 */
  cuit: string | null;
  condicionIva: CondicionIva | null;
  domicilio: string | null;
  telefono: string | null;
}

/**
 * `actualizado` is part of the snapshot, so a later save makes the undo of an earlier one refuse
 * until the later is itself undone. With no `columnaActivo` there is nothing to switch off, and
 * the row's creation can't be undone.
 */
export const ENTIDAD_COMERCIO: EspecificacionTabla = {
  nombreVisible: 'los datos del comercio',
  tabla: 'comercio',
  columnas: ['nombre', 'cuit', 'condicion_iva', 'domicilio', 'telefono', 'actualizado'],
};

/** The table holds this one row. */
const ID = 1;

/** undefined before the first configuration. */
export function leerComercio(db: Base): Comercio | undefined {
  return fila<Comercio>(
    db,
    sql`SELECT nombre, cuit, condicion_iva AS condicionIva, domicilio, telefono
        FROM comercio WHERE id = ${ID}`,
  );
}

/** Changes what `cambios` names. `autorId` is null for the first configuration, when nobody has signed in yet. */
export function guardarComercio(db: Base, cambios: Campos, autorId: number | null): Comercio {
  return transaccion(db, () => {
    const actual = leerComercio(db);
    // Has to be read before the write. This is the log's form of the row, with `actualizado` too;
    // undefined when there is no row yet.
    const antes = leerFila(db, 'comercio', ID);
    const nuevo = aplicarCambios(actual, cambios);
    ejecutar(
      db,
      sql`INSERT INTO comercio (id, nombre, cuit, condicion_iva, domicilio, telefono, actualizado)
          VALUES (${ID}, ${nuevo.nombre}, ${nuevo.cuit}, ${nuevo.condicionIva}, ${nuevo.domicilio},
                  ${nuevo.telefono}, ${new Date().toISOString()})
          ON CONFLICT (id) DO UPDATE
          SET nombre = excluded.nombre, cuit = excluded.cuit, condicion_iva = excluded.condicion_iva,
              domicilio = excluded.domicilio, telefono = excluded.telefono,
              actualizado = excluded.actualizado`,
    );
    registrar(db, {
      usuarioId: autorId,
      accion: actual ? 'modificar' : 'crear',
      entidad: 'comercio',
      entidadId: ID,
      descripcion: actual ? 'Cambió los datos del comercio' : `Cargó los datos de ${nuevo.nombre}`,
      antes,
      despues: leerFila(db, 'comercio', ID),
    });
    return nuevo;
  });
}

export function validarNombreComercio(valor: unknown): string {
  return pedirNombre(textoOpcional(valor, 80), 'Es el que sale en los tickets.');
}

/**
 * A key left out keeps its current value, or null without a row; an explicit null goes through as
 * a change. Kept values are validated again along with the new ones.
 */
function aplicarCambios(actual: Comercio | undefined, cambios: Campos): Comercio {
  const campo = (clave: keyof Comercio, maximo: number) =>
    cambios[clave] === undefined ? (actual?.[clave] ?? null) : textoOpcional(cambios[clave], maximo);
  return {
    nombre: pedirNombre(campo('nombre', 80)),
    cuit: validarCuit(campo('cuit', 13)),
    condicionIva: validarCondicionIva(campo('condicionIva', 40)),
    domicilio: campo('domicilio', 120),
    telefono: campo('telefono', 40),
  };
}

function pedirNombre(nombre: string | null, comoSeguir?: string): string {
  if (!nombre || nombre.length < 2) throw new ErrorUsuario('Escribí el nombre del comercio.', comoSeguir);
  return nombre;
}

/**
 * Digits are counted first so that the message can say how many there are: 20-1234567-6 has 10.
 * Null means that none was given, and is accepted; anything else is returned in the one format of
 * `formatearCuit`.
 */
function validarCuit(escrito: string | null): string | null {
  if (escrito === null) return null;
  const { length } = soloDigitos(escrito);
  if (length !== 11) {
    throw new ErrorUsuario(
      `El CUIT tiene 11 números y acá hay ${length}.`,
      'Revisá que no falte ni sobre ninguno.',
    );
  }
  if (!cuitValido(escrito)) {
    throw new ErrorUsuario(
      'Ese CUIT no es válido.',
      'Revisalo en tu constancia de ARCA: puede haber un número cambiado.',
    );
  }
  return formatearCuit(escrito);
}

/**
 * The match is exact, so 'exento' in lower case is refused. Null stays null: the condition is
 * optional.
 */
function validarCondicionIva(elegida: string | null): CondicionIva | null {
  if (elegida === null) return null;
  const condicion = CONDICIONES_IVA.find((c) => c === elegida);
  if (!condicion) throw new ErrorUsuario('Elegí la condición frente al IVA de la lista.');
  return condicion;
}
