import type { Readable } from 'node:stream';
import { diaArgentino } from '#shared/formato.ts';
import type { Campos } from '#shared/tablas.ts';
import { type Base, instante } from './base.ts';
import type { Deposito } from './deposito.ts';
import { esHex, idDelCamino, leerHex, leerLista, noExiste, Rechazo } from './entrada.ts';
import { exigirACargo, type Instalacion } from './identidad.ts';

/** Cloud backups. All of it comes sealed with a key that only the rescue code opens. */

export interface Nube {
  db: Base;
  deposito: Deposito;
  /** What a shop's backups may take, and its attachments apart: photos never crowd out the day's copy. */
  cupo: number;
}

export interface Subida {
  contenido: Readable;
  bytes: number;
}

export interface Comercio {
  id: number;
  sal: string;
  sobre: string;
  /** As it was called when it sent its last envelope. */
  nombre: string | null;
}

// --- What a shop's PC leaves ---------------------------------------------------------------------

/**
 * A finder that a shop has makes the sender part of it; any other is the sender's new rescue code.
 * With another key it is a PC that started afresh: the earlier code stays, since nothing else opens the earlier copies.
 */
export function guardarSobre(db: Base, quien: Instalacion, datos: Campos): void {
  const buscador = leerHex(datos.buscador, 'buscador', 64);
  const sal = leerHex(datos.sal, 'sal', 32);
  const sobre = leerHex(datos.sobre, 'sobre', 120);
  const huellaClave = esHex(datos.huellaClave, 64) ? datos.huellaClave : null;
  const nombre = typeof datos.comercio === 'string' ? datos.comercio.slice(0, 80) : null;
  db.transaccion(() => {
    const antes = db.fila<{ comercio: number | null; buscador: string | null }>`
      SELECT c.id AS comercio, i.ultimo_buscador AS buscador FROM instalaciones i
      LEFT JOIN comercios c ON c.id = i.comercio_id AND c.huella_clave IS ${huellaClave} WHERE i.id = ${quien}`;
    const vigente = comercioConBuscador(db, buscador);
    // An old PC that repeats itself must not bring back a code that the new PC has ended.
    if (!vigente && antes?.buscador === buscador) return;
    // A recovery takes the shop over. So does a PC's first envelope, also of one from before this was kept.
    const toma =
      datos.recupera === true || antes?.comercio == null || (vigente && vigente.id !== antes.comercio);
    if (!toma) exigirACargo(db, quien);
    const comercio = db.cifra`
      INSERT INTO comercios (id, buscador, sal, sobre, huella_clave, nombre)
      VALUES (${vigente?.id ?? antes?.comercio ?? null}, ${buscador}, ${sal}, ${sobre}, ${huellaClave}, ${nombre})
      ON CONFLICT (id) DO UPDATE
      SET buscador = excluded.buscador, sal = excluded.sal, sobre = excluded.sobre, nombre = excluded.nombre
      RETURNING id`;
    db.ejecutar`UPDATE instalaciones SET comercio_id = ${comercio}, ultimo_buscador = ${buscador} WHERE id = ${quien}`;
    if (toma) db.ejecutar`UPDATE comercios SET a_cargo = ${quien} WHERE id = ${comercio}`;
  });
}

/** The owner wants this PC to be the shop's again. */
export function retomar(db: Base, quien: Instalacion): void {
  db.ejecutar`UPDATE comercios SET a_cargo = ${quien} WHERE id = ${comercioDe(db, quien)}`;
}

export async function guardarCopia(
  { db, deposito, cupo }: Nube,
  quien: Instalacion,
  { contenido, bytes }: Subida,
  indicado: Campos = {},
) {
  const comercio = comercioDe(db, quien);
  const nota =
    typeof indicado.nota === 'string' && /^[0-9a-f]{2,1000}$/.test(indicado.nota) ? indicado.nota : null;
  if (bytes > cupo) throw sinEspacio();
  const fecha = instante();
  const { id, sobran } = await deposito.recibir(contenido, (archivo) =>
    db.transaccion(() => {
      const { id } = db.ejecutar`
        INSERT INTO copias (comercio_id, fecha, archivo, bytes, nota)
        VALUES (${comercio}, ${fecha}, ${archivo}, ${bytes}, ${nota})`;
      const sobran = copiasQueSobran(copiasDe(db, comercio), cupo);
      for (const copia of sobran) db.ejecutar`DELETE FROM copias WHERE id = ${copia.id}`;
      anotarLista(db, comercio, id, Number(indicado.lista));
      return { id, sobran: [...sobran, ...adjuntosQueSobran(db, comercio)] };
    }),
  );
  await Promise.all(sobran.map(({ archivo }) => deposito.borrar(archivo)));
  return { id, fecha };
}

export const ADJUNTOS_MAX = 50_000;

/** The attachments of the copy that this PC is about to send. */
export function guardarLista(db: Base, quien: Instalacion, datos: Campos) {
  const ids = leerLista(datos.ids, 'ids', ADJUNTOS_MAX).map((id) => leerHex(id, 'ids', 64));
  const comercio = comercioDe(db, quien);
  const { id } = db.ejecutar`
    REPLACE INTO listas_de_adjuntos (comercio_id, ids) VALUES (${comercio}, ${JSON.stringify(ids)})`;
  return { lista: id };
}

/** An earlier program names none. */
function anotarLista(db: Base, comercio: number, copia: number, lista: number): void {
  const suya = db.fila<{ ids: string }>`
    SELECT ids FROM listas_de_adjuntos WHERE id = ${lista || 0} AND comercio_id = ${comercio}`;
  if (!suya) return;
  db.ejecutar`UPDATE copias SET con_lista = 1 WHERE id = ${copia}`;
  db.ejecutar`
    INSERT INTO adjuntos_en_copias SELECT ${comercio}, value, ${copia}, ${copia} FROM json_each(${suya.ids}) WHERE 1
    ON CONFLICT DO UPDATE SET ultima = excluded.ultima`;
  db.ejecutar`DELETE FROM listas_de_adjuntos WHERE id = ${lista}`;
}

/** Those that no copy shows any more. While there is one of which nobody told, it may show any of them. */
function adjuntosQueSobran(db: Base, comercio: number): { archivo: string }[] {
  if (db.cifra`SELECT count(*) FROM copias WHERE comercio_id = ${comercio} AND con_lista = 0`) return [];
  db.ejecutar`
    DELETE FROM adjuntos_en_copias WHERE comercio_id = ${comercio} AND NOT EXISTS (
      SELECT 1 FROM copias WHERE comercio_id = ${comercio} AND id BETWEEN primera AND ultima)`;
  return db.filas`
    DELETE FROM adjuntos WHERE comercio_id = ${comercio}
      AND id NOT IN (SELECT id FROM adjuntos_en_copias WHERE comercio_id = ${comercio}) RETURNING archivo`;
}

export function adjuntosQueFaltan(db: Base, quien: Instalacion, datos: Campos) {
  const ids = leerLista(datos.ids, 'ids', 500).map((id) => leerHex(id, 'ids', 64));
  const comercio = comercioDe(db, quien);
  return { faltan: ids.filter((id) => !adjunto(db, comercio, id)) };
}

export async function guardarAdjunto(nube: Nube, quien: Instalacion, indicado: unknown, subida: Subida) {
  const { db, deposito, cupo } = nube;
  const id = leerHex(indicado, 'id', 64);
  const comercio = comercioDe(db, quien);
  const exigirLugar = () => {
    const ocupado = db.cifra`SELECT sum(bytes) FROM adjuntos WHERE comercio_id = ${comercio} AND id <> ${id}`;
    if (ocupado + subida.bytes > cupo) throw sinEspacio();
  };
  exigirLugar();
  const anterior = await deposito.recibir(subida.contenido, (archivo) => {
    // Others may have come in meanwhile.
    exigirLugar();
    const anterior = adjunto(db, comercio, id);
    db.ejecutar`REPLACE INTO adjuntos (comercio_id, id, archivo, bytes) VALUES (${comercio}, ${id}, ${archivo}, ${subida.bytes})`;
    // The next copy may be the first to show it.
    db.ejecutar`
      INSERT OR IGNORE INTO adjuntos_en_copias
      SELECT ${comercio}, ${id}, ultima, ultima
      FROM (SELECT coalesce(max(id), 0) AS ultima FROM copias WHERE comercio_id = ${comercio})`;
    return anterior;
  });
  if (anterior) await deposito.borrar(anterior);
}

export function archivosEnUso(db: Base): Set<string> {
  const filas = db.filas<{
    archivo: string;
  }>`SELECT archivo FROM copias UNION ALL SELECT archivo FROM adjuntos`;
  return new Set(filas.map(({ archivo }) => archivo));
}

// --- What the rescue code gets back --------------------------------------------------------------

export function comercioConBuscador(db: Base, buscador: string): Comercio | undefined {
  return db.fila`SELECT id, sal, sobre, nombre FROM comercios WHERE buscador = ${buscador}`;
}

export function listarCopias(db: Base, { id, sal, sobre, nombre }: Comercio) {
  const copias = copiasDe(db, id).map(({ id, fecha, bytes, nota }) => ({ id, fecha, bytes, nota }));
  return { sal, sobre, comercio: nombre, copias };
}

export function archivoDeCopia(db: Base, comercio: Comercio, id: unknown): string {
  const copia = copiasDe(db, comercio.id).find((una) => una.id === idDelCamino(id));
  if (!copia) throw noExiste('esa copia');
  return copia.archivo;
}

export function archivoDeAdjunto(db: Base, comercio: Comercio, id: unknown): string {
  const archivo = esHex(id, 64) && adjunto(db, comercio.id, id);
  if (!archivo) throw noExiste('ese archivo');
  return archivo;
}

// --- Thinning out --------------------------------------------------------------------------------

interface Copia {
  id: number;
  fecha: string;
  archivo: string;
  bytes: number;
  nota: string | null;
}

const dia = ({ fecha }: Copia) => diaArgentino(new Date(fecha));

/** The newest copy of each of so many periods that have one stays: a shop that closes for a year loses none. */
const SE_GUARDAN: [cuantos: number, periodo: (copia: Copia) => string | number][] = [
  [5, ({ id }) => id],
  [7, dia],
  [5, (copia) => Math.floor(Date.parse(dia(copia)) / (7 * 86_400_000))],
  [12, (copia) => dia(copia).slice(0, 7)],
];

/** Of a shop's copies, newest first: those that no period needs, and the oldest of those that don't fit. */
function copiasQueSobran(copias: Copia[], cupo: number): Copia[] {
  const necesarias = new Set(
    SE_GUARDAN.flatMap(([cuantos, periodo]) =>
      copias
        .filter((copia) => copia === copias.find((otra) => periodo(otra) === periodo(copia)))
        .slice(0, cuantos),
    ),
  );
  let ocupado = 0;
  return copias.filter((copia) => !necesarias.has(copia) || (ocupado += copia.bytes) > cupo);
}

function copiasDe(db: Base, comercio: number): Copia[] {
  return db.filas`SELECT id, fecha, archivo, bytes, nota FROM copias WHERE comercio_id = ${comercio} ORDER BY id DESC`;
}

function adjunto(db: Base, comercio: number, id: string): string | undefined {
  return db.fila<{
    archivo: string;
  }>`SELECT archivo FROM adjuntos WHERE comercio_id = ${comercio} AND id = ${id}`?.archivo;
}

/** Without an envelope nobody could ever find or open what is left here, so it isn't taken. */
function comercioDe(db: Base, quien: Instalacion): number {
  const comercio = db.cifra`SELECT comercio_id FROM instalaciones WHERE id = ${quien}`;
  if (!comercio) throw new Rechazo(409, 'Antes de subir copias hay que generar un código de rescate.');
  return comercio;
}

const sinEspacio = () => new Rechazo(507, 'No queda espacio para este comercio.');
