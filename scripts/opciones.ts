import { type ParseArgsConfig, parseArgs } from 'node:util';

/** What was typed after the command. Asked for help, or at a loss, it ends with how the command is used. */
export function leerOpciones<T extends ParseArgsConfig>(
  uso: string,
  config: T,
): ReturnType<typeof parseArgs<T>> {
  const pideAyuda = process.argv.includes('--help');
  try {
    if (!pideAyuda) return parseArgs(config);
  } catch {
    // An option that there isn't, or without its value.
  }
  (pideAyuda ? console.info : console.error)(uso);
  process.exit(pideAyuda ? 0 : 1);
}
