/*
 * Adds, edits and retires customers, and keeps each change and its audit entry in one transaction.
 * A request first goes through a set of readers that throw on bad input and give back columns in
 * two groups, the customer's own and the distributor's extras; only then does the writing start.
 * Creating and editing share those writers and end by reading the record again. The debt check
 * that guards retiring a customer also guards an undo that would leave one inactive. The last part
 * tells the audit module how a customer's changes are undone and who may do it.
 */
import { CONDICIONES_RECEPTOR, CONSUMIDOR_FINAL, DOC, problemaDocumento } from '#shared/arca.ts';
import { formatearImporte, nombrePersona, soloDigitos, texto } from '#shared/formato.ts';
import { modulosDeFicha } from '#shared/permisos.ts';
import type { Base } from '../../db/conexion.ts';
import {
  actualizar,
  type Columnas,
  dato,
  ejecutar,
  sql,
  transaccion,
  unir,
  type Valor,
} from '../../db/sql.ts';
import { ponerCodigo, verificarNumeroLibre } from '../catalogo/codigos.ts';
import { type Derecho, type EspecificacionTabla, leerFila, registrar } from '../nucleo/auditoria.ts';
import { editaSegun, llevaCuentas } from '../nucleo/derechos.ts';
import {
  type Campos,
  estaVacio,
  idDe,
  leerImporte,
  leerPorcentaje,
  notaOpcional,
  numeroDe,
  textoOpcional,
} from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { clienteLlamado } from './busqueda.ts';
import { type Cliente, obtenerCliente } from './ficha.ts';
import { vecinosDeCuenta } from './vecinos.ts';

/**
 * Creates a customer when `id` is null. An edit that leaves out the name, phone, document, address, credit limit or
 * notes clears them; everything else is written only when it comes.
 */
export function guardarCliente(db: Base, id: number | null, datos: Campos, autorId: number): Cliente {
  // Reads the request before the transaction opens, so a bad field is refused with nothing
  // written.
  const limpios = limpiar(datos);
  return transaccion(db, () =>
    id === null
      ? crear(db, limpios, datos.codigo, autorId)
      : modificar(db, id, limpios, datos.codigo, autorId),
  );
}

/** Writes only what comes: the rest may have been changed by somebody else meanwhile. */
export function cambiarCliente(db: Base, id: number, datos: Campos, autorId: number): Cliente {
  const { nombre, telefono, documento, direccion, topeCentavos, notas, condicionIva } = obtenerCliente(
    db,
    id,
  );
  // These six are the fields that `limpiar` writes even when they are absent, so a partial edit
  // has to fill them from the record. A field that becomes unconditional there must be added here
  // too, or editing something else would clear it.
  const deSiempre = { nombre, telefono, documento, direccion, topeCentavos, notas };
  // Another document has to suit the VAT condition that stays.
  const suyo = datos.documento === undefined ? deSiempre : { ...deSiempre, condicionIva };
  // The request is spread last so that it wins: {telefono} alone replaces the phone and sends the
  // other five back as they were.
  return guardarCliente(db, id, { ...suyo, ...datos }, autorId);
}

/** Gives the id of the change. */
export function bajaCliente(db: Base, id: number, autorId: number): number {
  return transaccion(db, () => {
    const cliente = obtenerCliente(db, id);
    // Has to pass before anything is written: a customer who owes stays active.
    verificarSinDeuda(db, cliente);
    // Both snapshots are whole rows, one read on each side of the write; swapping the order would
    // record no difference.
    const antes = leerFila(db, 'cliente', id);
    // The row itself stays, with activo at 0, so whatever points to its id still finds it and an
    // undo can bring it back.
    escribir(db, id, { activo: 0, actualizado: new Date().toISOString() });
    return registrar(db, {
      usuarioId: autorId,
      accion: 'borrar',
      entidad: 'cliente',
      entidadId: id,
      descripcion: `Dio de baja al cliente ${cliente.nombre}`,
      antes,
      despues: leerFila(db, 'cliente', id),
    });
  });
}

/** Somebody looked at what a preseller wrote down on the phone. */
export function marcarClienteRevisado(db: Base, id: number, autorId: number): Cliente {
  return transaccion(db, () => {
    const cliente = obtenerCliente(db, id);
    // Marking twice is harmless: the second time nothing is written and no audit entry is added.
    if (!cliente.celularRevisar) return cliente;
    escribir(db, id, { celular_revisar: 0 });
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'cliente',
      entidadId: id,
      descripcion: `Revisó los datos de ${cliente.nombre}, que se cargó desde el celular`,
    });
    return { ...cliente, celularRevisar: false };
  });
}

/**
 * Inserts a row with just the name to get an id, then fills it with the same writers that an edit
 * uses. The caller's transaction holds it all, so a refused price list or number takes the new row
 * away too.
 */
function crear(db: Base, { propios, extra }: Limpios, codigo: unknown, autorId: number): Cliente {
  const { nombre } = propios;
  // Only creation looks for a namesake; an edit may leave two customers with the same name.
  const tocayo = clienteLlamado(db, nombre);
  if (tocayo) {
    throw new ErrorUsuario(
      `Ya hay un cliente ${tocayo.nombre}.`,
      'Buscalo en la lista, o agregá algo para diferenciarlo (por ejemplo el barrio).',
    );
  }
  const ahora = new Date().toISOString();
  const { id } = ejecutar(
    db,
    sql`INSERT INTO clientes (nombre, creado, actualizado) VALUES (${nombre}, ${ahora}, ${ahora})`,
  );
  escribir(db, id, propios);
  guardarExtra(db, id, extra);
  // An empty number counts as none given here, while an edit hands it on to `ponerCodigo`.
  if (!estaVacio(codigo)) ponerCodigo(db, 'clientes', id, codigo);
  registrar(db, {
    usuarioId: autorId,
    accion: 'crear',
    entidad: 'cliente',
    entidadId: id,
    descripcion: `Agregó al cliente ${nombre}`,
    despues: leerFila(db, 'cliente', id),
  });
  return obtenerCliente(db, id);
}

function modificar(
  db: Base,
  id: number,
  { propios, extra }: Limpios,
  codigo: unknown,
  autorId: number,
): Cliente {
  // Taken before any write, because it is the state that the audit entry keeps as the earlier one.
  const antes = leerFila(db, 'cliente', id);
  if (!antes) throw noEncontrado('ese cliente');
  // Whoever saves a customer has looked at it.
  escribir(db, id, { ...propios, actualizado: new Date().toISOString(), celular_revisar: 0 });
  guardarExtra(db, id, extra);
  // Only undefined leaves the number alone; null or empty text is a value that came.
  if (codigo !== undefined) ponerCodigo(db, 'clientes', id, codigo);
  registrar(db, {
    usuarioId: autorId,
    accion: 'modificar',
    entidad: 'cliente',
    entidadId: id,
    descripcion: `Cambió los datos de ${propios.nombre}`,
    antes,
    despues: leerFila(db, 'cliente', id),
  });
  return obtenerCliente(db, id);
}

/** What a distributor keeps of its customers. */
function guardarExtra(db: Base, id: number, extra: Columnas): void {
  // Absent and null are treated alike: neither names a list or a preseller, so there is nothing to
  // look up. An absent one still isn't written, since the write below uses `extra` itself.
  const { lista_id: lista = null, preventista_id: preventista = null } = extra;
  if (lista !== null && !dato(db, sql`SELECT 1 FROM listas_precio WHERE id = ${lista} AND activo = 1`)) {
    throw new ErrorUsuario('Esa lista de precios ya no existe.');
  }
  if (
    preventista !== null &&
    !dato(db, sql`SELECT 1 FROM usuarios WHERE id = ${preventista} AND activo = 1`)
  ) {
    throw new ErrorUsuario('Ese preventista ya no está.');
  }
  // `extra` is empty when the request named none of these fields, and then there is nothing to
  // set.
  if (Object.keys(extra).length > 0) escribir(db, id, extra);
}

function escribir(db: Base, id: number, columnas: Columnas): void {
  actualizar(db, 'clientes', id, columnas);
}

/**
 * Throws on the first debt found: the account balance, then whatever the neighbours of the account
 * report. A balance of zero or in the customer's favour passes.
 */
function verificarSinDeuda(db: Base, { id, nombre, saldoCentavos }: Cliente): void {
  if (saldoCentavos > 0) {
    throw new ErrorUsuario(
      `${nombre} todavía debe ${formatearImporte(saldoCentavos)}.`,
      'Registrá el pago o hacé un ajuste antes de darlo de baja.',
    );
  }
  for (const deudaAparte of vecinosDeCuenta(db).deudasAparte) {
    // Gives the debt in words that fit the message, or something falsy when there is none.
    const deuda = deudaAparte(db, id);
    if (deuda) throw new ErrorUsuario(`${nombre} todavía debe ${deuda}.`, 'Cobralo antes de darlo de baja.');
  }
}

// --- What a request says -------------------------------------------------------------------------

/** Columns to write. */
interface Limpios {
  /**
   * The name is required apart from the rest because the insert and the audit texts use it.
   */
  propios: Columnas & { nombre: string };
  extra: Columnas;
}

function limpiar(datos: Campos): Limpios {
  // Read ahead of the others because the VAT condition is checked against it.
  const documento = textoOpcional(datos.documento, 20);
  return {
    propios: {
      nombre: leerNombre(datos.nombre),
      tope_centavos: leerTope(datos.topeCentavos),
      ...presentes(datos, {
        nacimiento: ['nacimiento', leerCumpleanos],
        descuentoPorcentaje: ['descuento_porcentaje', leerDescuento],
        condicionIva: ['condicion_iva', (valor) => leerCondicionIva(valor, documento)],
        frecuente: ['frecuente', siONo],
        talle: ['talle', (valor) => textoOpcional(valor, 20)?.toUpperCase() ?? null],
      }),
      telefono: textoOpcional(datos.telefono, 40),
      documento,
      direccion: textoOpcional(datos.direccion, 120),
      notas: notaOpcional(datos.notas, 400),
    },
    extra: presentes(datos, {
      listaId: ['lista_id', elegido],
      zona: ['zona', (valor) => textoOpcional(valor, 60)],
      diasVisita: ['dias_visita', leerDiasVisita],
      preventistaId: ['preventista_id', elegido],
      facturaSiempre: ['factura_siempre', siONo],
    }),
  };
}

/**
 * From the field in the request to its column and the reader that checks it.
 */
type Lectores = Readonly<Record<string, readonly [columna: string, leer: (valor: unknown) => Valor]>>;

/** The columns of the fields that came, read in the order of the table. */
function presentes(datos: Campos, lectores: Lectores): Columnas {
  // Undefined means that the field didn't come and its column stays untouched. Null did come:
  // {listaId: null} writes lista_id as null, which takes the list away.
  const vinieron = Object.entries(lectores).filter(([campo]) => datos[campo] !== undefined);
  return Object.fromEntries(vinieron.map(([campo, [clave, leer]]) => [clave, leer(datos[campo])]));
}

/** Of a choice that may be nobody, which anything but an id is. */
const elegido = (valor: unknown) => idDe(valor) || null;

/**
 * Goes by truthiness, as the column holds 1 or 0.
 */
const siONo = (valor: unknown) => (valor ? 1 : 0);

function leerNombre(valor: unknown): string {
  const nombre = nombrePersona(valor);
  if (nombre.length >= 3) return nombre;
  throw new ErrorUsuario('Escribí el nombre del cliente.', 'Nombre y apellido, por ejemplo: MARÍA GÓMEZ.');
}

/**
 * No limit is stored as null, and 0 means the same, so a limit of zero can't be set.
 */
function leerTope(valor: unknown): number | null {
  const tope = leerImporte(
    valor ?? 0,
    0,
    'Revisá el tope.',
    'Escribí cuánto le podés fiar como máximo, o dejalo vacío para no poner tope.',
  );
  return tope || null;
}

/** 25/03 or 25/03/1990, as people write it, or as it is stored. */
function leerCumpleanos(valor: unknown): string | null {
  const escrito = texto(valor).trim();
  if (!escrito) return null;
  // With no match the parts are undefined and the text is taken as already in stored form.
  // 5/3/1990 becomes 1990-03-05; 5/3 has no year, which the filter drops, and becomes 03-05.
  const [, diaEscrito, mesEscrito, anio] = /^(\d{1,2})\/(\d{1,2})(?:\/(\d{4}))?$/.exec(escrito) ?? [];
  const guardado =
    diaEscrito && mesEscrito
      ? [anio, mesEscrito.padStart(2, '0'), diaEscrito.padStart(2, '0')].filter(Boolean).join('-')
      : escrito;
  if (!/^(\d{4}-)?\d\d-\d\d$/.test(guardado)) {
    throw new ErrorUsuario('Revisá el cumpleaños.', 'Por ejemplo 25/03, o con el año: 25/03/1990.');
  }
  // Counting from the end finds month and day with or without a year: both 1990-03-25 and 03-25
  // give 3 and 25.
  const [mes = 0, dia = 0] = guardado.split('-').slice(-2).map(Number);
  if (mes < 1 || mes > 12 || dia < 1 || dia > 31) {
    throw new ErrorUsuario('Revisá el cumpleaños: esa fecha no existe.');
  }
  return guardado;
}

/**
 * 0 is stored as null, so a customer without a discount has one form only.
 */
function leerDescuento(valor: unknown): number | null {
  return leerPorcentaje(valor, [0, 50], 'Revisá el descuento del cliente.', 'Entre 0 % y 50 %.') || null;
}

/** Whoever isn't a final consumer is invoiced by CUIT. */
function leerCondicionIva(valor: unknown, documento: string | null): number | null {
  const condicion = numeroDe(valor) || null;
  if (condicion === null) return null;
  if (!CONDICIONES_RECEPTOR.some((c) => c.id === condicion)) {
    throw new ErrorUsuario('Elegí la condición frente al IVA.');
  }
  const digitos = soloDigitos(documento ?? '');
  // Eleven digits are checked as a CUIT under any condition, final consumer included. Any other
  // length, or no document, passes only for a final consumer.
  if (digitos.length === 11) {
    const problema = problemaDocumento(DOC.cuit, digitos);
    if (problema) throw new ErrorUsuario(problema);
  } else if (condicion !== CONSUMIDOR_FINAL) {
    throw new ErrorUsuario(
      'Para esa condición frente al IVA, en Documento poné el CUIT.',
      'Son 11 números, por ejemplo 30-71234567-1.',
    );
  }
  return condicion;
}

/**
 * Filtering the fixed list, not the request, gives the days in order and without repeats: [3, 1,
 * 3, 7] is stored as "1,3". No valid day gives null.
 */
function leerDiasVisita(valor: unknown): string | null {
  const elegidos = Array.isArray(valor) ? valor.map(idDe) : [];
  return [1, 2, 3, 4, 5, 6].filter((dia) => elegidos.includes(dia)).join(',') || null;
}

/** What a customer pays less by, or may owe: for whoever handles the accounts, and not the records alone. */
export const CONDICIONES = {
  topeCentavos: 'tope_centavos',
  descuentoPorcentaje: 'descuento_porcentaje',
  listaId: 'lista_id',
} as const;

// --- Undoing -------------------------------------------------------------------------------------

/** Whoever may change what the change `cambio` did. */
export const cambiaFichas: Derecho = (quien, cambio, db) =>
  (cambioCondiciones(db, cambio.id) ? llevaCuentas : editaSegun(modulosDeFicha))(quien, cambio, db);

/**
 * Compares the two snapshots of the audit entry. IS NOT treats null as a value, so going from no
 * limit to 300000 counts as a change, where <> would give null and miss it.
 */
function cambioCondiciones(db: Base, cambioId: number): boolean {
  const otra = Object.values(CONDICIONES).map(
    (columna) => sql`json_extract(antes, ${`$.${columna}`}) IS NOT json_extract(despues, ${`$.${columna}`})`,
  );
  return dato(db, sql`SELECT 1 FROM auditoria WHERE id = ${cambioId} AND (${unir(otra, ' OR ')})`) === 1;
}

/**
 * celular_revisar isn't among the columns, so the mark of having been looked at is no part of what
 * is listed here.
 */
export const ENTIDAD_CLIENTE: EspecificacionTabla = {
  nombreVisible: 'el cliente',
  tabla: 'clientes',
  columnas: [
    'nombre',
    'codigo',
    'telefono',
    'documento',
    'condicion_iva',
    'direccion',
    'tope_centavos',
    'notas',
    'nacimiento',
    'descuento_porcentaje',
    'frecuente',
    'talle',
    'lista_id',
    'zona',
    'dias_visita',
    'preventista_id',
    'factura_siempre',
    'activo',
    'actualizado',
  ],
  columnaActivo: 'activo',
  // `resultado` is the row as the undo would leave it, `actual` as it is now. A customer who ends
  // up inactive needs no free number, so that case returns early.
  validarDeshacer(db, resultado, actual, id) {
    if (resultado.activo === 0) {
      // Only an undo that retires an active customer needs the debt check; one already inactive
      // stays as it was.
      if (actual?.activo === 1) verificarSinDeuda(db, obtenerCliente(db, id));
      return;
    }
    const codigo = texto(resultado.codigo);
    // Somebody else may have taken the number meanwhile, and an active customer can't share it.
    verificarNumeroLibre(db, 'clientes', id, codigo, 'Cambiale el número a ese cliente y volvé a deshacer.');
  },
};
