/** Down a column of figures that one hand types on the number pad. */
export const PASOS_ENTRE_CAMPOS: Readonly<Record<string, number>> = { Enter: 1, ArrowDown: 1, ArrowUp: -1 };

/** Moves the focus that many fields on, within the form or else the section. false when there is no such field. */
export function pasarDeCampo(campo: HTMLInputElement, paso = 1): boolean {
  const campos = [
    ...((campo.form ?? campo.closest('section'))?.querySelectorAll<HTMLInputElement>('input:enabled') ?? []),
  ];
  const destino = campos[campos.indexOf(campo) + paso];
  destino?.focus();
  return destino !== undefined;
}
