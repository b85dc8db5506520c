/*
 * Turns an uploaded spreadsheet, or a reading made from a file, into a review of the people it
 * would add or change, and holds the analysis behind it in ANALISIS under an id. New sheets, other
 * sheets and added pages each store a fresh analysis; a repeated review reuses the held one after
 * taking in corrections. All these paths end in resultado, which checks the mapping, plans the
 * rows against the shop's records and builds the review. Records are written later, in aplicar.ts,
 * from the same held analysis, corrections and mapping check.
 */
import { cuitValido, texto } from '#shared/formato.ts';
import { MAXIMO_ARCHIVOS_CUADERNO } from '#shared/listas.ts';
import type { Base } from '../../../db/conexion.ts';
import { pedirLectura } from '../../archivos/lectura.ts';
import { abrirPlanilla, type Fila, type Hoja } from '../../archivos/planilla/index.ts';
import { type Campos, campos, estaVacio, listaDe, numeroDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { deCorrido, enTurnos, type Trabajo } from '../../nucleo/trabajo.ts';
import type { Usuario } from '../../nucleo/usuarios.ts';
import { columnasDe, hallarTitulos, type Mapeo } from '../planillas/columnas.ts';
import { repartirColumnas } from '../planillas/disputas.ts';
import { numeroLeido, textoLeido } from '../planillas/leido.ts';
import {
  abrirHoja,
  analisisEnMemoria,
  armarRevision,
  controlarFilas,
  controlarOtraHoja,
  correccionesDe,
  mapeoEnUso,
  type Revision,
} from '../planillas/revision.ts';
import { CAMPOS, type CampoPersona, camposDe, TITULOS, type TipoPersonas } from './campos.ts';
import { type AnalisisPersonas, planificar } from './plan.ts';

/** Customers or suppliers from a spreadsheet or from the pages of a notebook, held until they are applied. */

export const ANALISIS = {
  clientes: analisisEnMemoria<AnalisisPersonas>(),
  proveedores: analisisEnMemoria<AnalisisPersonas>(),
};

const PALABRAS = {
  clientes: {
    uno: 'cliente',
    titulos: 'Nombre, Teléfono y Debe',
    hojas: 'hojas del cuaderno',
    apodo: 'Así figura en el cuaderno. Si querés, escribí nombre y apellido.',
  },
  proveedores: {
    uno: 'proveedor',
    titulos: 'Nombre, CUIT y Teléfono',
    hojas: 'archivos',
    apodo: 'Así figura en la hoja. Si querés, escribí el nombre completo.',
  },
};

export async function analizarPersonas(
  db: Base,
  tipo: TipoPersonas,
  bytes: Buffer,
  archivo: string,
  quien: Usuario,
  opciones: Campos = {},
): Promise<Revision> {
  // The callback gives abrirPlanilla the same heading score that detectarEncabezado later requires
  // to be above zero.
  const { filas, hojas } = await abrirPlanilla(
    bytes,
    archivo,
    (primeras) => titulosDe(tipo, primeras).aciertos,
  );
  return enTurnos(db, analizarFilasPersonas(db, tipo, filas, archivo, quien, hojas, opciones));
}

/** `datos` is {id, hoja, actualizarSaldo}: another sheet of the same file. */
export async function analizarOtraHojaDePersonas(
  db: Base,
  tipo: TipoPersonas,
  datos: Campos,
  quien: Usuario,
): Promise<Revision> {
  const [filas, archivo, hojas] = await abrirHoja(ANALISIS[tipo].obtener(datos.id), datos.hoja);
  // Only this option carries over. A mapping or decimal choice sent for the previous sheet
  // describes its columns, not those of this one.
  const { actualizarSaldo } = datos;
  return enTurnos(db, analizarFilasPersonas(db, tipo, filas, archivo, quien, hojas, { actualizarSaldo }));
}

/**
 * Nicknames and corrections start empty because both are keyed by row number, which means nothing
 * in another sheet.
 */
export function* analizarFilasPersonas(
  db: Base,
  tipo: TipoPersonas,
  filas: readonly Fila[],
  archivo: string,
  quien: Usuario,
  hojas: readonly Hoja[] = [],
  opciones: Campos = {},
): Trabajo<Revision> {
  controlarFilas(filas, 50_000, PALABRAS[tipo].uno);
  // A sheet without a heading for the name throws here, before guardar, so it leaves no analysis
  // held.
  const hoja = { tipo, archivo, hojas, ...detectarEncabezado(tipo, filas) };
  const analisis = ANALISIS[tipo].guardar(db, {
    ...hoja,
    mapeoDetectado: yield* repartirColumnas(hoja, CAMPOS[tipo], esCifra),
    apodos: new Set<number>(),
    correcciones: new Map(),
  });
  return yield* resultado(db, analisis, quien, opciones);
}

/** `datos` is {id, mapeo, decimales, conTotales, actualizarSaldo, correcciones}. */
export function reanalizarPersonas(
  db: Base,
  tipo: TipoPersonas,
  datos: Campos,
  quien: Usuario,
): Trabajo<Revision> {
  // This is a plain function that returns a generator, so the lookup and the corrections happen at
  // the call itself; only the planning waits for whoever runs the Trabajo.
  const analisis = ANALISIS[tipo].renovar(datos.id);
  // Has to come before resultado, since the plan lays the stored corrections over the cells. Those
  // from earlier calls remain.
  tomarCorrecciones(analisis, datos.correcciones);
  return resultado(db, analisis, quien, datos);
}

/**
 * `datos` is {archivo (base64), nombre} and the reading's options; with `id`, one more page for that review, which
 * goes on under a new id.
 */
export async function leerPersonas(
  db: Base,
  tipo: TipoPersonas,
  datos: Campos,
  quien: Usuario,
): Promise<Revision> {
  const retenidos = ANALISIS[tipo];
  // Without an id this stays undefined and the reading starts a review of its own.
  let anterior = texto(datos.id) ? retenidos.renovar(datos.id) : undefined;
  if (anterior) {
    // Checked before the reading is requested, so a review that can't take another page fails
    // without waiting for one.
    controlarOtraHoja(
      anterior,
      MAXIMO_ARCHIVOS_CUADERNO,
      'Volvé a empezar para leer fotos.',
      'Importá estos y después seguí con las otras hojas.',
    );
  }
  const { cuerpo, nombre } = await pedirLectura(
    db,
    'personas',
    datos,
    `Cargá los ${tipo} a mano o desde un Excel`,
  );
  // Nameless entries go before any row is numbered; conApodo relies on the positions of those that
  // are left.
  const personas = listaDe(cuerpo.personas).filter((persona) => textoLeido(persona.nombre));
  if (personas.length === 0) {
    throw new ErrorUsuario(
      'No encontramos nombres en el archivo.',
      'Revisá que la foto se lea bien y probá de nuevo.',
    );
  }

  // Meanwhile another page may have joined it, or it may have been applied.
  while (anterior?.sucesor) anterior = anterior.sucesor;
  // Two pages sent against review A show why the chain is followed: the first to finish creates B
  // and sets A.sucesor, so the second walks from A to B and adds its rows there, keeping the first
  // page's. The lookup is repeated because the one above was made before the await.
  anterior &&= retenidos.obtener(anterior.id);
  // Only the first page adds the heading row; later ones append below what is there.
  const previas = anterior?.filas ?? [TITULOS[tipo]];
  const archivos = [...(anterior?.lectura?.archivos ?? []), nombre];
  // Row numbers count from 1 and include the heading. On the first page previas has 1 row, so
  // person 0 is row 2; after ten people it has 11, and the next page starts at row 12.
  const conApodo = personas.flatMap(({ apodo }, i) => (apodo === true ? [previas.length + i + 1] : []));
  // The columns are dealt out from the fixed headings alone, with no rows; the real rows replace
  // this empty list in the object below.
  const suyos = { filas: [], filaEncabezado: 0, titulos: TITULOS[tipo] };
  const analisis = retenidos.guardar(db, {
    ...suyos,
    tipo,
    archivo: archivos.length === 1 ? nombre : `${archivos.length} ${PALABRAS[tipo].hojas}`,
    filas: [...previas, ...personas.map(FILA_DE_LECTURA[tipo])],
    hojas: [],
    mapeoDetectado: deCorrido(repartirColumnas(suyos, CAMPOS[tipo], esCifra)),
    lectura: { archivos, cupo: campos(cuerpo.cupo) },
    apodos: new Set([...(anterior?.apodos ?? []), ...conApodo]),
    correcciones: new Map(anterior?.correcciones),
  });
  if (anterior) {
    // A reading still under way may hold the old object, and this link is how it reaches the new
    // one after the id is dropped.
    anterior.sucesor = analisis;
    retenidos.soltar(anterior.id);
  }
  return enTurnos(db, resultado(db, analisis, quien, { actualizarSaldo: datos.actualizarSaldo }));
}

/** Whoever detected or sent it, it holds only what this person is offered. */
export function validarMapeo(
  db: Base,
  analisis: AnalisisPersonas,
  enviado: unknown,
  quien: Usuario,
): Mapeo<CampoPersona> {
  const mapeo = mapeoEnUso(analisis, enviado, camposDe(db, analisis.tipo, quien).ofrecidos);
  // A surname column alone is enough, because leerDatos can build the name from it.
  if (!columnasDe(mapeo).some(([campo]) => DE_NOMBRES.includes(campo)))
    throw new ErrorUsuario('Elegí qué columna tiene el nombre.');
  return mapeo;
}

/** The debt is in pesos. */
export function tomarCorrecciones(analisis: AnalisisPersonas, enviadas: unknown): void {
  for (const [fila, { nombre, saldo }] of correccionesDe(analisis, enviadas)) {
    // Starts from the earlier correction, so changing the debt keeps a name corrected before, and
    // the reverse.
    const corregido = { ...analisis.correcciones.get(fila) };
    // A blank name is ignored instead of erasing anything. The limit of 80 matches that of
    // LIMPIAR.nombre.
    if (texto(nombre).trim()) corregido.nombre = texto(nombre).trim().slice(0, 80);
    if (saldo !== undefined) {
      const pesos = numeroDe(saldo);
      // An emptied debt is stored as null, which still hides the cell because the plan tests
      // whether the key is present. An unreadable figure keeps the previous correction, say 1500,
      // or becomes null if there was none.
      corregido.saldo = estaVacio(saldo) ? null : Number.isFinite(pesos) ? pesos : (corregido.saldo ?? null);
    }
    analisis.correcciones.set(fila, corregido);
  }
}

/**
 * The debt is the only field whose column is expected to hold figures.
 */
const esCifra = (campo: string) => campo === 'saldo';

/**
 * Used both to recognise the heading row and to accept a mapping, so the two agree on what counts
 * as a name.
 */
const DE_NOMBRES: readonly CampoPersona[] = ['nombre', 'apellido'];

const titulosDe = (tipo: TipoPersonas, filas: readonly Fila[]) =>
  hallarTitulos(filas, CAMPOS[tipo], DE_NOMBRES);

function detectarEncabezado(tipo: TipoPersonas, filas: readonly Fila[]) {
  const { aciertos, ...donde } = titulosDe(tipo, filas);
  if (aciertos > 0) return donde;
  throw new ErrorUsuario(
    'No encontramos la columna con el nombre.',
    `La primera fila tiene que decir qué hay en cada columna: por ejemplo ${PALABRAS[tipo].titulos}. Podés usar la planilla modelo.`,
  );
}

function* resultado(
  db: Base,
  analisis: AnalisisPersonas & { id: string },
  quien: Usuario,
  opciones: Campos = {},
): Trabajo<Revision> {
  const { tipo, lectura, apodos, correcciones } = analisis;
  const columnas = camposDe(db, tipo, quien);
  const mapeo = validarMapeo(db, analisis, opciones.mapeo, quien);
  const plan = yield* planificar(db, analisis, mapeo, opciones);
  // The `codigo` shown is the document or CUIT, not the number in the shop. The nickname hint
  // disappears once the name is corrected, and is left off rows in error.
  const revision = yield* armarRevision(analisis, mapeo, columnas, plan, ({ fila, estado, d }) => ({
    nombre: d.nombre ?? '',
    codigo: d.documento ?? d.cuit ?? null,
    ...(lectura && { saldoCentavos: d.saldo ?? null }),
    ...(apodos.has(fila) &&
      !correcciones.get(fila)?.nombre &&
      estado !== 'error' && { aviso: PALABRAS[tipo].apodo }),
  }));
  // Tells the screen whether this user is offered the debt at all.
  const conSaldo = columnas.ofrecidos.some(([campo]) => campo === 'saldo');
  return { ...revision, lectura: lectura && { ...lectura, conSaldo } };
}

/** Under `TITULOS`. */
const FILA_DE_LECTURA: Readonly<Record<TipoPersonas, (persona: Campos) => Fila>> = {
  // The order must follow TITULOS.clientes, as cells are found by position. Customers have a
  // single document column, so the CUIT fills it when no document was read.
  clientes: ({ nombre, telefono, documento, cuit, direccion, saldo, notas }) => [
    ...[nombre, telefono, textoLeido(documento) ?? cuit, direccion].map(textoLeido),
    numeroLeido(saldo),
    textoLeido(notas),
  ],
  // A misread digit must not keep the supplier out.
  proveedores: ({ nombre, cuit, telefono, contacto, notas }) =>
    [nombre, cuitValido(textoLeido(cuit) ?? '') && cuit, telefono, contacto, notas].map(textoLeido),
};
