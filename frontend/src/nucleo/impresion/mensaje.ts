/** A WhatsApp message from its paragraphs, each a list of lines. What is empty is left out. */
export function redactar(...parrafos: (readonly (string | false | null | undefined)[])[]): string {
  return parrafos
    .map((lineas) => lineas.filter(Boolean).join('\n'))
    .filter(Boolean)
    .join('\n\n');
}
