/** How both desktops fill and measure the hidden page of a print. */

/** An address holds 2 MB at most: the page starts empty, and its HTML is written into it. */
export const HOJA_VACIA = 'data:text/html;charset=utf-8,';

/** Such a page counts as a stranger's, and would be denied the logo and the photos that the service holds. */
export const SIN_BARRERA_LOCAL = 'LocalNetworkAccessChecks';

/** A picture that never arrives must not hold back the ticket. */
const ESPERA_MAXIMA = 10_000;

/** Ends when the pictures and the fonts are there. No scroll bar takes from the width that the paper will have. */
export const escribirHoja = (html: string) => `new Promise((listo) => {
  document.open();
  addEventListener('load', () => document.fonts.ready.then(() => listo()));
  setTimeout(listo, ${ESPERA_MAXIMA});
  document.write(${JSON.stringify(html)});
  document.close();
  document.documentElement.style.scrollbarWidth = 'none';
})`;

/** Never less than the window's own height, so the window is made as low as can be. */
export const MEDIR_HOJA = 'document.documentElement.scrollHeight';
