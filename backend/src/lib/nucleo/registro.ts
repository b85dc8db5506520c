import { appendFileSync, readdirSync, unlinkSync } from 'node:fs';
import { join } from 'node:path';

type Nivel = 'info' | 'aviso' | 'error';

const DIAS_GUARDADOS = 30;
const MS_POR_DIA = 86_400_000;

export const registro = {
  info: (mensaje: string, extra?: unknown) => escribir('info', mensaje, extra),
  aviso: (mensaje: string, extra?: unknown) => escribir('aviso', mensaje, extra),
  error: (mensaje: string, extra?: unknown) => escribir('error', mensaje, extra),
};

let carpetaRegistros: string | undefined;

/** From here on lines also go to a file a day; files older than 30 days are deleted. */
export function iniciarRegistro(carpeta: string): void {
  carpetaRegistros = carpeta;
  for (const consola of [process.stdout, process.stderr]) consola.off('error', seguir).on('error', seguir);
  const limite = Date.now() - DIAS_GUARDADOS * MS_POR_DIA;
  try {
    for (const archivo of readdirSync(carpeta)) {
      const dia = /^tvl-(\d{4}-\d{2}-\d{2})\.log$/.exec(archivo)?.[1];
      if (dia && medianoche(dia) < limite) unlinkSync(join(carpeta, archivo));
    }
  } catch {
    // What could not be deleted now is tried again at the next start.
  }
}

/** The console may be a file on a full disk, and a failed write that nobody listens for ends the process. */
function seguir(): void {}

function medianoche(dia: string): number {
  const instante = new Date(`${dia}T00:00:00.000Z`);
  const existe = !Number.isNaN(instante.getTime()) && instante.toISOString().startsWith(dia);
  return existe ? instante.getTime() : Number.POSITIVE_INFINITY;
}

function escribir(nivel: Nivel, mensaje: string, extra: unknown): void {
  const ahora = new Date().toISOString();
  const linea = `${ahora} [${nivel}] ${mensaje}${comoTexto(extra)}`;
  if (nivel === 'error') console.error(linea);
  else console.log(linea);
  if (!carpetaRegistros) return;
  try {
    appendFileSync(join(carpetaRegistros, `tvl-${ahora.slice(0, 10)}.log`), `${linea}\n`);
  } catch {
    // A full disk must not stop a sale: the line is on the console.
  }
}

function comoTexto(extra: unknown): string {
  if (extra === undefined || extra === null || extra === '') return '';
  if (extra instanceof Error) return ` ${extra.name}: ${extra.message}\n${extra.stack ?? ''}`;
  try {
    return ` ${JSON.stringify(extra) ?? String(extra)}`;
  } catch {
    return ` ${String(extra)}`;
  }
}
