import type { Formulario } from './formularios.ts';

/**
 * What every form holds to. Each rule finds the form newly opened, does with it what a person might do, and gives what
 * was wrong; it may leave it in any state.
 */
export const REGLAS: readonly ((formulario: Formulario) => Promise<string | undefined>)[] = [empiezaAdentro];

/** The next key is for the form, and not for what lies under it. */
async function empiezaAdentro({ pagina }: Formulario): Promise<string | undefined> {
  const adentro = await pagina.evaluate(() => document.activeElement?.closest('[role=dialog]') !== null);
  return adentro ? undefined : 'el cursor queda afuera';
}
