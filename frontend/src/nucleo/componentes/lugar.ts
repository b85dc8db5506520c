/** What people read first or are about to press. */
const A_LA_VISTA =
  'button, a[href], input, textarea, select, summary, h1, h2, h3, [role=tab], [role=option], [role=radio]';
const MARGEN = 16;
const PASO = 8;

/**
 * Puts a box that floats over the page where it covers neither buttons nor titles: as low as it can be, and rather in
 * the middle. What lies under a dialog doesn't count, for nobody can press it.
 */
export function ponerSinTapar(caja: HTMLElement): void {
  const { width, height } = caja.getBoundingClientRect();
  const ocupados = [...document.querySelectorAll(A_LA_VISTA)]
    .filter((cosa) => !caja.contains(cosa) && !cosa.closest('[inert]') && estaALaVista(cosa))
    .map((cosa) => cosa.getBoundingClientRect());
  const alFondo = innerHeight - MARGEN - height;
  const alMedio = (innerWidth - width) / 2;
  const lados = [alMedio];
  for (let x = alMedio - PASO; x >= MARGEN; x -= PASO) lados.push(x, innerWidth - width - x);
  for (let arriba = alFondo; arriba >= PASO; arriba -= PASO) {
    const izquierda = lados.find((x) =>
      ocupados.every(
        (o) => o.right <= x || o.left >= x + width || o.bottom <= arriba || o.top >= arriba + height,
      ),
    );
    if (izquierda !== undefined) {
      caja.style.translate = `${izquierda}px ${arriba}px`;
      return;
    }
  }
  caja.style.translate = `${alMedio}px ${alFondo}px`;
}

/** Not scrolled out of its list, nor behind something. */
function estaALaVista(cosa: Element): boolean {
  const { left, top, width, height } = cosa.getBoundingClientRect();
  return document.elementsFromPoint(left + width / 2, top + height / 2).includes(cosa);
}
