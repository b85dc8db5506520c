/*
 * Stores the ideas that people in the shop write, lists them, and exchanges them with the online
 * service. Creating one only writes a row, so it needs no connection; its `enviada` stays null,
 * and that null is what makes it wait for a sync. A run sends a batch of waiting rows, and the
 * `estados` of the answer do two jobs: they confirm the rows of that batch and bring new states
 * for earlier ones. The exchange reports success as a boolean, and a failed run leaves the waiting
 * rows as they were.
 */
import { nombrePersona, normalizarEspacios } from '#shared/formato.ts';
import {
  type EstadoSugerencia,
  esEstadoSugerencia,
  LARGO_MAX_SUGERENCIA,
  LARGO_MIN_SUGERENCIA,
} from '#shared/sugerencias.ts';
import type { Config } from '../../config.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, ejecutar, filas, sql, transaccion } from '../../db/sql.ts';
import { deAUna } from '../nucleo/deAUna.ts';
import { type Campos, campos, idDe, textoONulo } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { registro } from '../nucleo/registro.ts';
import { vigilarBase } from '../nucleo/restaurando.ts';
import { configServicio, enviarJson, identidad, sinConexion } from '../nucleo/servicioEnLinea.ts';
import type { Usuario } from '../nucleo/usuarios.ts';

const LARGO_PANTALLA = 80;
const LISTADAS = 200;
/**
 * One run sends one batch. With 120 waiting it takes three runs, of 50, 50 and 20, if the service
 * confirms each batch.
 */
const POR_ENVIO = 50;

/** An idea for the system's maker, as everybody in the shop sees it. */
export interface Sugerencia {
  id: number;
  texto: string;
  quien: string | null;
  pantalla: string | null;
  creada: string;
  /** The service has it. */
  enviada: boolean;
  estado: EstadoSugerencia;
  estadoCambiado: string | null;
}

/** `datos` is {texto, pantalla}. */
export function crearSugerencia(db: Base, autor: Pick<Usuario, 'id' | 'nombre'>, datos: Campos): Sugerencia {
  // The same values go into the row and into the returned object, so the caller gets the text as
  // stored, trimmed and with the screen cut, without reading it back.
  const nueva = {
    texto: validarTexto(datos.texto),
    quien: nombrePersona(autor.nombre),
    pantalla: leerPantalla(datos.pantalla),
    creada: new Date().toISOString(),
  };
  const { id } = ejecutar(
    db,
    sql`INSERT INTO sugerencias (texto, usuario_id, quien, pantalla, creada)
        VALUES (${nueva.texto}, ${autor.id}, ${nueva.quien}, ${nueva.pantalla}, ${nueva.creada})`,
  );
  return { id, ...nueva, enviada: false, estado: 'nueva', estadoCambiado: null };
}

function validarTexto(valor: unknown): string {
  // A value that isn't text counts as an empty one. Both limits are measured after trimming, so
  // spaces around the idea don't count.
  const idea = typeof valor === 'string' ? valor.trim() : '';
  if (idea.length < LARGO_MIN_SUGERENCIA) {
    throw new ErrorUsuario('Contanos un poco más tu idea.', 'Con una o dos frases alcanza.');
  }
  if (idea.length > LARGO_MAX_SUGERENCIA) {
    throw new ErrorUsuario(
      'La idea es muy larga.',
      `Hasta ${LARGO_MAX_SUGERENCIA} letras. Si son varias ideas, mandalas por separado.`,
    );
  }
  return idea;
}

function leerPantalla(valor: unknown): string | null {
  // A bad screen name doesn't stop an idea from being saved: a long one is cut to 80 characters,
  // and an empty one or a value that isn't text becomes null.
  return typeof valor === 'string' ? normalizarEspacios(valor).slice(0, LARGO_PANTALLA) || null : null;
}

interface FilaSugerencia {
  id: number;
  texto: string;
  quien: string | null;
  pantalla: string | null;
  creada: string;
  /**
   * The moment when the service confirmed it, or null while it waits. `Sugerencia` shows only
   * whether there is one.
   */
  enviada: string | null;
  estado: string;
  estado_cambiado: string | null;
}

/** The newest, of every author. */
export function listarSugerencias(db: Base): Sugerencia[] {
  // A stored state that this code doesn't know is shown as 'nueva'. `estado_cambiado` is taken out
  // before the spread so that only its camel-case name reaches the caller.
  return filas<FilaSugerencia>(
    db,
    sql`SELECT id, texto, quien, pantalla, creada, enviada, estado, estado_cambiado
        FROM sugerencias ORDER BY id DESC LIMIT ${LISTADAS}`,
  ).map(({ estado_cambiado, ...f }) => ({
    ...f,
    enviada: f.enviada !== null,
    estado: esEstadoSugerencia(f.estado) ? f.estado : 'nueva',
    estadoCambiado: estado_cambiado,
  }));
}

// --- The exchange with the service ---------------------------------------------------------------

/** Sends what waits and takes the maker's answers. Whoever asks during a run shares it. It never fails. */
export const sincronizarSugerencias = deAUna(sincronizar);

async function sincronizar(db: Base): Promise<boolean> {
  try {
    const config = configServicio(db);
    if (!config) return false;
    // A shop without any suggestion makes no request, and that counts as success. Once there is
    // one, every run calls the service, even with nothing to send.
    if (dato(db, sql`SELECT 1 FROM sugerencias LIMIT 1`) === undefined) return true;
    return await intercambiar(db, config);
  } catch (error) {
    // The suggestions wait for the next run.
    if (!sinConexion(error)) registro.aviso('No se pudieron sincronizar las sugerencias', error);
    return false;
  }
}

type Envio = Pick<FilaSugerencia, 'id' | 'texto' | 'quien' | 'pantalla' | 'creada'>;

async function intercambiar(db: Base, config: Config): Promise<boolean> {
  const sugerencias = filas<Envio>(
    db,
    sql`SELECT id, texto, quien, pantalla, creada FROM sugerencias
        WHERE enviada IS NULL ORDER BY id LIMIT ${POR_ENVIO}`,
  );
  // Must be taken before the request and asked again before writing. The ids in the answer belong
  // to the data read above; if those were replaced during the wait, the same ids could be other
  // rows.
  const vigente = vigilarBase(db);
  // With nothing to send, the call still brings the answers to the earlier ones.
  const datos = { ...identidad(config), version: config.version, sugerencias };
  const respuesta = await enviarJson(config, '/api/v1/sugerencias', datos, 15);
  if (!respuesta.ok) return false;
  const { estados } = campos(await respuesta.json());
  if (!vigente()) return false;
  // An answer without a list of states still returns true but marks nothing as sent, so the same
  // batch goes out again on the next run.
  if (Array.isArray(estados)) guardarEstados(db, new Set(sugerencias.map((s) => s.id)), estados.map(campos));
  return true;
}

function guardarEstados(db: Base, mandadas: ReadonlySet<number>, estados: readonly Campos[]): void {
  const ahora = new Date().toISOString();
  transaccion(db, () => {
    for (const { id: cual, creada, estado, cambiado } of estados) {
      const id = idDe(cual);
      // Marked before the state is looked at, so that an unknown state doesn't make the idea go
      // out again. An id outside this batch is not marked as sent, though its state may change
      // below.
      if (mandadas.has(id)) ejecutar(db, sql`UPDATE sugerencias SET enviada = ${ahora} WHERE id = ${id}`);
      if (!esEstadoSugerencia(estado)) continue;
      // May be null, hence IS NOT in the query: `<>` against null is not true in SQL and would
      // miss the change. A row that already has this state and time is left alone. Without
      // `creada` in the answer, COALESCE compares the column with itself and the id alone decides.
      const cuando = textoONulo(cambiado);
      // After a restore the same number may be another idea's.
      ejecutar(
        db,
        sql`UPDATE sugerencias SET estado = ${estado}, estado_cambiado = ${cuando}
            WHERE id = ${id} AND creada = COALESCE(${textoONulo(creada)}, creada)
              AND (estado <> ${estado} OR estado_cambiado IS NOT ${cuando})`,
      );
    }
  });
}
