/**
 * What is at the foot of each sheet, so that one that got lost still says whose it is, of which paper, and "2 de 3".
 * Nobody knows how many there will be before they are laid out: the browser writes it, in styles of numbering that
 * have a sign from 2 on and none before.
 */

/** For a paper that may take more than one sheet of A4. One that fits on a single sheet has its heading, and no foot. */
export function pieDeHojas(quien: string): string {
  return `
    ${desdeDos('quien', quien)}
    ${ESTILOS}
    @page { ${pie('counter(pages, quien)', 'counter(page) counter(pages, de) counter(pages, varias)')} }
    @page :first { @bottom-right { content: counter(pages, una) counter(pages, de) counter(pages, varias) } }
  `;
}

/**
 * For several papers that are printed together, each on sheets of its own: the browser counts them, but only knows the
 * total of them all. `pagina` is what each one's outer element has for the style property \`page\`.
 */
export function pieDeCadaUno(papeles: readonly { pagina: string; quien: string }[]): string {
  return [
    ESTILOS,
    ...papeles.map(
      ({ pagina, quien }) => `
        ${desdeDos(`quien-${pagina}`, quien)}
        @page ${pagina} {
          counter-increment: ${pagina};
          ${pie(`counter(${pagina}, quien-${pagina})`, `counter(${pagina}, hoja) counter(${pagina}, varias)`)}
        }
      `,
    ),
  ].join('');
}

const pie = (izquierda: string, derecha: string) => `
  font: 8pt Arial, "Liberation Sans", sans-serif;
  @bottom-left { content: ${izquierda}; padding-top: 2mm; vertical-align: top }
  @bottom-right { content: ${derecha}; padding-top: 2mm; vertical-align: top; white-space: nowrap }
`;

function desdeDos(nombre: string, texto: string): string {
  return `@counter-style ${nombre} { system: cyclic; symbols: ${comoCadena(texto)}; range: 2 infinite; fallback: nada }`;
}

const ESTILOS = `
  @counter-style nada { system: cyclic; symbols: "" }
  @counter-style varias { system: extends decimal; range: 2 infinite; fallback: nada }
  ${desdeDos('una', '1')}
  ${desdeDos('de', ' de ')}
  ${desdeDos('hoja', 'Hoja ')}
`;

/** Whatever a customer is called, it ends neither the string nor the style sheet. */
function comoCadena(texto: string): string {
  return `"${texto.replace(/[^\p{L}\p{N} .,·-]/gu, (signo) => `\\${signo.codePointAt(0)?.toString(16)} `)}"`;
}
