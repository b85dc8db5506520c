import type { BrowserContextOptions, Locator } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import { abrirPuesto } from '../../frontend/pruebas/navegador.ts';
import { PIN } from './pc.ts';

const PANTALLA = { width: 360, height: 640 };

export type Celular = Awaited<ReturnType<typeof celularEn>>;

/** A small phone that opens a link. The test fails if the page throws, breaks its policy or calls another origin. */
export async function celularEn(enlace: string, opciones: BrowserContextOptions = {}) {
  const { pagina, errores, barreras, cerrar } = await abrirPuesto('about:blank', undefined, {
    viewport: PANTALLA,
    isMobile: true,
    hasTouch: true,
    geolocation: { latitude: -37.3217, longitude: -59.1332, accuracy: 12 },
    permissions: ['geolocation'],
    ...opciones,
  });
  /** Everything that left the phone, as text. */
  const salido: string[] = [];
  pagina.context().on('request', (peticion) => {
    const url = new URL(peticion.url());
    if (url.origin !== new URL(enlace).origin) errores.push(`Pidió ${url}`);
    salido.push(JSON.stringify([url.pathname + url.search, peticion.headers(), peticion.postData()]));
  });
  onTestFinished(async () => {
    await cerrar();
    expect(errores).toEqual([]);
  });
  await pagina.goto(enlace);
  const escrito = async () => (await pagina.locator('body').innerText()).replaceAll('\u00a0', ' ');
  const tocar = (nombre: string | RegExp, en: Pick<Locator, 'getByRole'> = pagina) =>
    en.getByRole('button', { name: nombre }).tap();
  return {
    pagina,
    salido,
    tocar,
    /** Waits until the page says so. */
    dice: (texto: string | RegExp) => expect.poll(escrito).toMatch(texto),
    /** The same for what the shop is about to send, which the page would ask for only in half a minute. */
    diceAlRecargar: (texto: string | RegExp) =>
      expect.poll(() => pagina.reload({ waitUntil: 'networkidle' }).then(escrito)).toMatch(texto),
    async entrar(pin = PIN) {
      await pagina.getByLabel('PIN').fill(pin);
      await tocar('Entrar');
    },
    /** Once the page has put itself on the phone. */
    async perderLaSenal() {
      await pagina.evaluate('navigator.serviceWorker.ready.then(() => {})');
      await pagina.context().setOffline(true);
      // Of a page that has just been loaded, the browser may still let something through.
      await pagina.context().route('**/api/**', (ruta) => ruta.abort('internetdisconnected'));
    },
    async recuperarLaSenal() {
      await pagina.context().unroute('**/api/**');
      await pagina.context().setOffline(false);
    },
    async sacarFotoYUbicacion() {
      // Noise is what compresses worst.
      const foto = await pagina.evaluate<string>(`{
        const lienzo = Object.assign(document.createElement('canvas'), { width: 1200, height: 900 });
        const puntos = new ImageData(1200, 900);
        puntos.data.forEach((_, i) => (puntos.data[i] = i % 4 === 3 ? 255 : Math.random() * 256));
        lienzo.getContext('2d').putImageData(puntos, 0, 0);
        lienzo.toDataURL('image/jpeg').split(',')[1];
      }`);
      await pagina
        .locator('input[type=file]')
        .setInputFiles({ name: 'frente.jpg', mimeType: 'image/jpeg', buffer: Buffer.from(foto, 'base64') });
      await pagina.getByAltText('El frente del local').waitFor();
      await tocar('tomar la ubicación');
      await pagina.getByText('Ubicación tomada').waitFor();
    },
    /** Nothing breaks WCAG 2.2 AA, and nothing is wider than the phone. */
    async seVeBien() {
      // All of it in sight: a control that is half scrolled under a bar would count as too small.
      await pagina.setViewportSize({ ...PANTALLA, height: 4000 });
      expect(await barreras()).toEqual([]);
      await pagina.setViewportSize(PANTALLA);
      expect(await pagina.evaluate('document.documentElement.scrollWidth')).toBe(PANTALLA.width);
    },
  };
}
