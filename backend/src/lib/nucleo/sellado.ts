import { hkdfSync } from 'node:crypto';
import { cifrar, descifrar } from './cifrado.ts';

/** The credentials in the settings are of use on this installation alone: a copy of the database doesn't give them away. */

const PREFIJO = 'sellado:';

/** Each has a key of its own. The labels can never change. */
const ETIQUETAS = {
  clave: 'torvelo/arca/clave/1',
  acceso: 'torvelo/arca/acceso/1',
  vinculo: 'torvelo/preventa/vinculo/1',
} as const;
type Uso = keyof typeof ETIQUETAS;

export function sellar(secreto: string | undefined, uso: Uso, texto: string): string {
  if (!secreto) throw new Error('Sin el secreto de la instalación no se guardan credenciales');
  return PREFIJO + cifrar(llave(secreto, uso), Buffer.from(texto), '').toString('base64');
}

/** What was stored in clear is given as it is. null for what is missing, or was sealed on another PC. */
export function abrirSellado(secreto: string | undefined, uso: Uso, guardado: unknown): string | null {
  if (typeof guardado !== 'string') return null;
  if (!guardado.startsWith(PREFIJO)) return guardado || null;
  if (!secreto) return null;
  const sobre = Buffer.from(guardado.slice(PREFIJO.length), 'base64');
  try {
    return descifrar(llave(secreto, uso), sobre, '').toString();
  } catch {
    // The shop must go on selling: it is asked for a new certificate, logs in again or links the phone anew.
    return null;
  }
}

function llave(secreto: string, uso: Uso): Buffer {
  return Buffer.from(hkdfSync('sha256', secreto, '', ETIQUETAS[uso], 32));
}
