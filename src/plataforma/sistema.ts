/** The programs of the operating system. What varies reaches them as an argument or a variable, never as a command. */
import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';

interface Opciones {
  segundos?: number;
  variables?: Record<string, string>;
  entrada?: Uint8Array;
}

export const esWindows = () => process.platform === 'win32';

/** Gives what it wrote. Fails unless it ends in time and with code 0. */
export function correr(programa: string, argumentos: string[], opciones: Opciones = {}): Promise<string> {
  const { segundos = 15, variables, entrada } = opciones;
  const ajustes = { windowsHide: true, timeout: segundos * 1000, env: { ...process.env, ...variables } };
  return new Promise((listo, fallo) => {
    const hijo = execFile(programa, argumentos, ajustes, (error, salida) =>
      error ? fallo(error) : listo(salida),
    );
    // One that ends without reading says why with its exit code.
    hijo.stdin?.on('error', () => {}).end(entrada);
  });
}

export function powershell(comando: string, opciones?: Opciones): Promise<string> {
  const llaves = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-Command'];
  return correr('powershell.exe', [...llaves, comando], opciones);
}

/** Starts a program that outlives this one. Fails only when it can't be started. */
export async function soltar(programa: string, argumentos: string[] = []): Promise<void> {
  const hijo = spawn(programa, argumentos, { detached: true, stdio: 'ignore', windowsHide: false });
  hijo.on('error', () => {}).unref();
  await once(hijo, 'spawn');
}

export const salioBien = (intento: Promise<unknown>): Promise<boolean> =>
  intento.then(
    () => true,
    () => false,
  );

/** Nothing when the system has none, or won't tell. */
export async function impresoraPredeterminada(): Promise<string | undefined> {
  const consulta = esWindows()
    ? powershell(
        "[Console]::OutputEncoding = [Text.Encoding]::UTF8; (Get-CimInstance Win32_Printer -Filter 'Default=true').Name",
      )
    : correr('lpstat', ['-d']).then((linea) => linea.split(': ')[1] ?? '');
  return (await consulta.catch(() => '')).trim() || undefined;
}
