import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { expect } from 'vitest';
import type { Base } from '#servidor/db/conexion.ts';
import type { Copia } from '#servidor/lib/copias/enEstaPc.ts';
import { enviarSobre, sobreSellado } from '#servidor/lib/copias/nube/sobre.ts';
import type { Persona, Respuesta } from './servidor.ts';

/** The owner asks for a copy. */
export async function copiaManual(dueno: Persona): Promise<Copia> {
  const copias: Copia[] = (await dueno.post('/copias/ahora')).cuerpo.copias;
  const copia = copias.find(({ motivo }) => motivo === 'manual');
  if (!copia) throw new Error('No se hizo la copia');
  return copia;
}

/** The first column of what a query gives on a database file. */
export function leerDe(archivo: string, consulta: string): unknown[] {
  const db = new Database(archivo, { readonly: true });
  try {
    return db.prepare(consulta).pluck().all();
  } finally {
    db.close();
  }
}

/** Makes the database so many megabytes larger, so that copying it takes a while. */
export function engordar(db: Base, megas: number): void {
  db.exec(`CREATE TABLE relleno AS
           WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${megas * 1000})
           SELECT randomblob(1000) FROM n`);
}

/** Every file under a folder. */
export function archivosEn(carpeta: string): string[] {
  return readdirSync(carpeta, { recursive: true, withFileTypes: true })
    .filter((entrada) => entrada.isFile())
    .map(({ name }) => name)
    .sort();
}

/** A refusal's status and sentence. */
export const negativa = ({ estado, cuerpo }: Pick<Respuesta, 'estado' | 'cuerpo'>) =>
  `${estado} ${cuerpo?.error?.mensaje}`;

/** Something that is waited for, and the way to let it happen. */
export function compuerta(): { abierta: Promise<void>; abrir(): void } {
  let abrir = () => {};
  const abierta = new Promise<void>((listo) => {
    abrir = listo;
  });
  return { abierta, abrir };
}

/** A photo with its thumbnail, for the first product. Gives their bytes. */
export async function adjuntarFoto(dueno: Persona, cual: string): Promise<string[]> {
  const [foto, miniatura] = [`foto ${cual}`, `miniatura ${cual}`];
  const datos = { entidad: 'producto', entidadId: 1, tipo: 'image/jpeg' };
  await dueno.post('/adjuntos', { ...datos, datos: btoa(foto), miniatura: btoa(miniatura) });
  return [foto, miniatura];
}

/** What the files under a folder say. */
export function contenidosEn(carpeta: string): string[] {
  return readdirSync(carpeta, { recursive: true, encoding: 'utf8' })
    .map((nombre) => join(carpeta, nombre))
    .filter((ruta) => statSync(ruta, { throwIfNoEntry: false })?.isFile())
    .map((ruta) => readFileSync(ruta, 'latin1'))
    .sort();
}

/** A voucher that the queue would send on its next turn. */
export function dejarFacturaPendiente(db: Base): void {
  db.exec(`INSERT INTO comprobantes (clase, tipo, punto_venta, neto_centavos, total_centavos, ambiente, creado)
           VALUES ('factura', 11, 1, 100, 100, 'produccion', '2026-01-01T12:00:00.000Z')`);
}

export const FACTURA_RETENIDA = {
  estado: 'pendiente',
  proximo_intento: expect.stringMatching(/^9999/),
  error: expect.stringContaining('copia de seguridad'),
};

/** A new shop sends its key envelope by itself: after this, no call of the test meets that one. */
export async function sobreEntregado(db: Base): Promise<void> {
  await sobreSellado(db);
  await enviarSobre(db);
}
