/** The splash, and the menus that the program has and hasn't. */
import { readFileSync } from 'node:fs';
import { recurso } from './carpetas.ts';
import { type ClicDerecho, type OpcionMenu, plataforma, type Ventana } from './plataforma/index.ts';

let apertura: Ventana | undefined;

/** Ends when it is on the screen. */
export async function mostrarApertura(texto = 'Abriendo tu comercio…'): Promise<void> {
  const ventana = await plataforma.crearVentana({
    titulo: 'Torvelo',
    icono: recurso('tvl.png'),
    fondo: plataforma.coloresOscuros() ? FONDO_OSCURO : FONDO_CLARO,
    forma: { tipo: 'cartel', tamano: { ancho: 340, alto: 240 } },
  });
  apertura = ventana;
  ventana.alCerrar(() => (apertura = undefined));
  await ventana.cargar(`data:text/html;charset=utf-8,${encodeURIComponent(paginaDeApertura(texto))}`);
  ventana.mostrar();
}

export function cerrarApertura(): void {
  apertura?.cerrar();
  apertura = undefined;
}

/** false when it is no longer up. */
export function traerApertura(): boolean {
  apertura?.traerAlFrente();
  return apertura !== undefined;
}

export function sacarMenu(): void {
  plataforma.sacarMenu();
}

export function activarMenuContextual(ventana: Ventana): void {
  ventana.alClicDerecho(menuContextual);
}

function menuContextual({ editable, seleccion, puede }: ClicDerecho): OpcionMenu[] {
  const marcado = seleccion.trim() !== '';
  if (!editable) return marcado ? [{ texto: 'Copiar', edicion: 'copy', habilitada: true }] : [];
  return [
    { texto: 'Cortar', edicion: 'cut', habilitada: puede.cut && marcado },
    { texto: 'Copiar', edicion: 'copy', habilitada: puede.copy && marcado },
    { texto: 'Pegar', edicion: 'paste', habilitada: puede.paste },
    'separador',
    { texto: 'Seleccionar todo', edicion: 'selectAll', habilitada: puede.selectAll },
  ];
}

const FONDO_CLARO = '#FFFFFF';
const FONDO_OSCURO = '#151829';

function paginaDeApertura(texto: string): string {
  return `<!doctype html>
<html lang="es-AR">
<title>Torvelo</title>
<style>
  :root { color-scheme: light dark; --acento: light-dark(#3F3BD9, #9C99FF) }
  body {
    margin: 0; height: 100vh; display: grid; place-content: center; justify-items: center; overflow: hidden;
    background: light-dark(${FONDO_CLARO}, ${FONDO_OSCURO}); color: light-dark(#151829, #F5F6FB);
    font: 13px "Segoe UI", system-ui, sans-serif; user-select: none; app-region: drag;
  }
  h1 { margin: 10px 0 18px; font-size: 26px; line-height: 1; font-weight: 700; letter-spacing: -0.02em }
  p { margin: 12px 0 0; color: light-dark(#5B6078, #A6ABC4) }
  div { width: 160px; height: 3px; border-radius: 2px; overflow: hidden; background: light-dark(#E4E5F4, #2A2E4A) }
  div::after {
    content: ""; display: block; width: 30%; height: 100%; border-radius: inherit; background: var(--acento);
    animation: pasar 1.1s ease-in-out infinite;
  }
  @keyframes pasar { from { translate: -100% } to { translate: 334% } }
</style>
${logo()}<h1>torvelo</h1><div></div><p>${texto}</p>`;
}

function logo(): string {
  try {
    const imagen = `data:image/svg+xml;base64,${readFileSync(recurso('torvelo.svg'), 'base64')}`;
    return `<img alt="" width="64" height="64" src="${imagen}">`;
  } catch {
    // The program opens just as well without it.
    return '';
  }
}
