/*
 * Keeps the pets of the shop's customers: searching, reading, adding, changing and removing them.
 * Every pet handed out comes from leerMascotas, which sees only active ones and adds the owner and
 * the next pending dose. Each write runs in a transaction together with its audit entry, for which
 * the row is read before and after the change. Removing a pet only clears its `activo` flag, and
 * from then on the readers here treat it as not found.
 */
import { dentroDe, redondear } from '#shared/formato.ts';
import { ESPECIES, type Especie, MASCOTAS_POR_LISTA, SEXOS, type Sexo } from '#shared/mascotas.ts';
import { esClaveDe } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import {
  alfabetico,
  columna,
  conjunto,
  dato,
  ejecutar,
  filas,
  type Sql,
  sql,
  transaccion,
} from '../../../db/sql.ts';
import { type EspecificacionTabla, leerFila, registrar } from '../../nucleo/auditoria.ts';
import { contiene } from '../../nucleo/comparar.ts';
import {
  type Campos,
  decimalDe,
  estaVacio,
  fechaOpcional,
  idDe,
  mayusculasOpcional,
  textoOpcional,
} from '../../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';

export interface Mascota {
  id: number;
  clienteId: number;
  cliente: string;
  telefono: string | null;
  nombre: string;
  especie: Especie;
  raza: string | null;
  sexo: Sexo | null;
  nacimiento: string | null;
  /**
   * Kilos with one decimal, as leerPeso rounds them.
   */
  pesoKg: number | null;
  notas: string | null;
  /** The pending dose that is due first. */
  proxima: { nombre: string; fecha: string } | null;
}

/** By the pet's name, its breed or its owner's name. */
export function listarMascotas(db: Base, buscado = ''): Mascota[] {
  // The limit is applied to the ids first, so the doses are looked up only for the pets that will
  // be shown. concat_ws skips a missing breed, where joining with || would turn the whole text
  // into NULL and hide the pet from the search.
  const ids = columna<number>(
    db,
    sql`SELECT m.id FROM mascotas m JOIN clientes c ON c.id = m.cliente_id
        WHERE m.activo = 1 AND c.activo = 1
          AND ${contiene(sql`concat_ws(char(10), m.nombre, c.nombre, m.raza)`, buscado)}
        ORDER BY ${alfabetico(sql`m.nombre`)}, m.id LIMIT ${MASCOTAS_POR_LISTA}`,
  );
  // IN keeps no order of its own; leerMascotas sorts again by the same name and id.
  return leerMascotas(db, sql`m.id IN ${conjunto(ids)}`);
}

export function mascotasDe(db: Base, clienteId: number): Mascota[] {
  return leerMascotas(db, sql`m.cliente_id = ${clienteId}`);
}

export function obtenerMascota(db: Base, id: number): Mascota {
  // A removed pet is not found either, because leerMascotas filters on `activo`.
  const [mascota] = leerMascotas(db, sql`m.id = ${id}`);
  if (!mascota) throw noEncontrado('esa mascota');
  return mascota;
}

/** A new one when `id` is null. A pet never changes owner. */
export function guardarMascota(db: Base, id: number | null, datos: Campos, usuarioId: number): Mascota {
  // The form is checked before the transaction opens, so bad input fails without touching the
  // database.
  const ficha = leerFicha(datos);
  return transaccion(db, () => {
    // The owner is read from the form only here; for an existing pet a `clienteId` sent along is
    // ignored. The pet is read back so that the answer carries the owner's data and the next dose.
    if (id === null) return obtenerMascota(db, agregar(db, idDe(datos.clienteId), ficha, usuarioId));
    cambiar(db, id, ficha, usuarioId);
    return obtenerMascota(db, id);
  });
}

/** Its reminders stay, but nobody is told of them any more. */
export function bajaMascota(db: Base, id: number, usuarioId: number): void {
  transaccion(db, () => {
    // Besides giving the name for the audit text, this throws for a pet that doesn't exist or was
    // already removed, before anything is written.
    const { nombre } = obtenerMascota(db, id);
    // Has to come before the UPDATE, since anotar reads the row again afterwards as the later
    // state.
    const antes = leerFila(db, 'mascota', id);
    ejecutar(
      db,
      sql`UPDATE mascotas SET activo = 0, actualizado = ${new Date().toISOString()} WHERE id = ${id}`,
    );
    anotar(db, id, usuarioId, 'borrar', `Sacó a ${nombre} de las mascotas`, antes);
  });
}

/**
 * Lists the columns that adding, changing and removing a pet write, except `creado`. A new column
 * in those statements belongs here as well.
 */
export const ENTIDAD_MASCOTA: EspecificacionTabla = {
  nombreVisible: 'la mascota',
  tabla: 'mascotas',
  columnas: [
    'cliente_id',
    'nombre',
    'especie',
    'raza',
    'sexo',
    'nacimiento',
    'peso_kg',
    'notas',
    'activo',
    'actualizado',
  ],
  columnaActivo: 'activo',
};

/** A day as it stands on a vaccination card. */
export function diaEscrito(valor: unknown, que: string): string | null {
  return fechaOpcional(valor, que, 'Escribila como día/mes/año, por ejemplo 15/03/2022.');
}

/**
 * The dose arrives as two flat columns, both null when nothing is pending, and leerMascotas folds
 * them into `proxima`.
 */
type FilaMascota = Omit<Mascota, 'proxima'> & { dosis: string | null; fecha: string | null };

/**
 * `cuales` must be a bare condition, because the ORDER BY follows it. The subquery picks at most
 * one reminder, active and not done, the earliest first and then the lowest id, so a pet with
 * several still gives one row. An overdue dose counts as the next one.
 */
function leerMascotas(db: Base, cuales: Sql): Mascota[] {
  return filas<FilaMascota>(
    db,
    sql`SELECT m.id, m.cliente_id AS clienteId, c.nombre AS cliente, c.telefono, m.nombre, m.especie, m.raza, m.sexo,
               m.nacimiento, m.peso_kg AS pesoKg, m.notas, r.nombre AS dosis, r.proxima AS fecha
        FROM mascotas m
        JOIN clientes c ON c.id = m.cliente_id
        LEFT JOIN mascota_recordatorios r ON r.id = (
          SELECT id FROM mascota_recordatorios INDEXED BY ix_recordatorios_mascota
          WHERE mascota_id = m.id AND activo = 1 AND hecho IS NULL ORDER BY proxima, id LIMIT 1)
        WHERE m.activo = 1 AND ${cuales} ORDER BY ${alfabetico(sql`m.nombre`)}, m.id`,
  ).map(({ dosis, fecha, ...mascota }) => ({
    ...mascota,
    proxima: dosis !== null && fecha !== null ? { nombre: dosis, fecha } : null,
  }));
}

type Ficha = Pick<Mascota, 'nombre' | 'especie' | 'raza' | 'sexo' | 'nacimiento' | 'pesoKg' | 'notas'>;

function leerFicha(datos: Campos): Ficha {
  const nombre = mayusculasOpcional(datos.nombre, 40);
  if (!nombre) throw new ErrorUsuario('Escribí el nombre de la mascota.');
  const nacimiento = diaEscrito(datos.nacimiento, 'la fecha de nacimiento');
  // Comparing as text works because both days are written year first. Today itself is accepted.
  if (nacimiento !== null && nacimiento > dentroDe(0)) {
    throw new ErrorUsuario('La fecha de nacimiento no puede ser futura.');
  }
  // An unknown or missing species quietly becomes 'perro', and an unknown sex becomes null;
  // neither is an error.
  return {
    nombre,
    especie: esClaveDe(ESPECIES, datos.especie) ? datos.especie : 'perro',
    sexo: esClaveDe(SEXOS, datos.sexo) ? datos.sexo : null,
    nacimiento,
    pesoKg: leerPeso(datos.pesoKg),
    raza: textoOpcional(datos.raza, 60),
    notas: textoOpcional(datos.notas, 500),
  };
}

function leerPeso(valor: unknown): number | null {
  if (estaVacio(valor)) return null;
  const escrito = decimalDe(valor);
  // The lower limit looks at the rounded weight and the upper one at what was typed: 0,04 rounds
  // to 0 and is refused, and 150,04 is refused although it would round to 150. NaN fails both
  // comparisons and ends in the error too.
  const kilos = redondear(escrito, 1);
  if (kilos > 0 && escrito <= 150) return kilos;
  throw new ErrorUsuario('Revisá el peso.', 'En kilos, por ejemplo 12,5.');
}

function agregar(db: Base, clienteId: number, f: Ficha, usuarioId: number): number {
  // Makes sure that the owner exists and is active, and brings the name for the audit text.
  const cliente = dato<string>(db, sql`SELECT nombre FROM clientes WHERE id = ${clienteId} AND activo = 1`);
  if (cliente === undefined) throw noEncontrado('ese cliente');
  const ahora = new Date().toISOString();
  const { id } = ejecutar(
    db,
    sql`INSERT INTO mascotas (cliente_id, nombre, especie, raza, sexo, nacimiento, peso_kg, notas, creado, actualizado)
        VALUES (${clienteId}, ${f.nombre}, ${f.especie}, ${f.raza}, ${f.sexo}, ${f.nacimiento}, ${f.pesoKg},
                ${f.notas}, ${ahora}, ${ahora})`,
  );
  anotar(db, id, usuarioId, 'crear', `Agregó a ${f.nombre}, la mascota de ${cliente}`);
  return id;
}

function cambiar(db: Base, id: number, f: Ficha, usuarioId: number): void {
  // The row is needed as it was for the audit entry. leerFila can also return a removed pet, so
  // `activo` is checked before the UPDATE.
  const antes = leerFila(db, 'mascota', id);
  if (!antes?.activo) throw noEncontrado('esa mascota');
  ejecutar(
    db,
    sql`UPDATE mascotas
        SET nombre = ${f.nombre}, especie = ${f.especie}, raza = ${f.raza}, sexo = ${f.sexo},
            nacimiento = ${f.nacimiento}, peso_kg = ${f.pesoKg}, notas = ${f.notas},
            actualizado = ${new Date().toISOString()}
        WHERE id = ${id}`,
  );
  anotar(db, id, usuarioId, 'modificar', `Cambió los datos de ${f.nombre}`, antes);
}

/**
 * Call it after the write and inside the same transaction, since it reads the row as it stands
 * now. A new pet has no `antes`.
 */
function anotar(
  db: Base,
  id: number,
  usuarioId: number,
  accion: 'crear' | 'modificar' | 'borrar',
  descripcion: string,
  antes?: Campos,
): void {
  const despues = leerFila(db, 'mascota', id);
  registrar(db, { usuarioId, accion, entidad: 'mascota', entidadId: id, descripcion, antes, despues });
}
