/** A browser's file dialogs never tell a page a path, so these are small windows of our own, each a plain form. */
import { existsSync } from 'node:fs';
import { mkdir, readdir } from 'node:fs/promises';
import { basename, dirname, resolve } from 'node:path';
import { escapar } from '#servidor/lib/archivos/planilla/xml.ts';
import { HOJA_VACIA } from '../hoja.ts';
import type { Aviso, Tamano } from '../index.ts';
import { salioBien } from '../sistema.ts';
import type { Visible } from './marcos.ts';
import { evaluar, ir } from './protocolo.ts';

/** The fields of the form and the button pressed. Escape and closing the window press `cancelar`. */
type Contestacion = Partial<Record<'accion' | 'entrar' | 'carpeta' | 'nombre' | 'nueva', string>>;
/**
 * Puts that HTML into the dialog's window in place of the form before it, so one window can ask
 * several questions in a row.
 */
type Preguntar = (formulario: string) => Promise<Contestacion>;

const EXPLORADOR: Tamano = { ancho: 620, alto: 520 };

/**
 * `detalle` keeps its paragraph even when empty: `.resto` takes the free height and holds the
 * button at the bottom.
 */
export async function avisar(visible: Visible, { titulo, mensaje, detalle = '' }: Aviso): Promise<void> {
  await conversar(visible, titulo, { ancho: 520, alto: 220 }, (preguntar) =>
    preguntar(`<p>${escapar(mensaje)}</p><p class="resto">${escapar(detalle)}</p>
      <footer><button class="principal" autofocus>Aceptar</button></footer>`),
  );
}

export function elegirCarpeta(visible: Visible, desde: string): Promise<string | null> {
  return conversar(visible, 'Elegí una carpeta', EXPLORADOR, async (preguntar) => {
    const elegido = await explorar(preguntar, { carpeta: desde }, 'Elegir esta carpeta');
    return elegido?.carpeta ?? null;
  });
}

export function elegirArchivo(
  visible: Visible,
  propuesto: string,
  extension: string,
): Promise<string | null> {
  return conversar(visible, 'Guardar como', EXPLORADOR, async (preguntar) => {
    let lugar: Lugar | null = { carpeta: dirname(propuesto), nombre: basename(propuesto) };
    // `lugar` keeps the last answer, so a refusal to replace comes back to the same folder and
    // name. A closed window answers `cancelar` here too, which ends the loop.
    while ((lugar = await explorar(preguntar, lugar, 'Guardar'))) {
      const { carpeta, nombre = '' } = lugar;
      // With extension `xlsx`, `ventas` becomes `ventas.xlsx` and `ventas.XLSX` stays as typed.
      // Only the name is lowercased, so `extension` must come in lower case.
      const ruta = resolve(
        carpeta,
        nombre.toLowerCase().endsWith(`.${extension}`) ? nombre : `${nombre}.${extension}`,
      );
      if (!existsSync(ruta)) return ruta;
      const { accion } =
        await preguntar(`<p class="resto">Ya existe "${escapar(basename(ruta))}". ¿Lo reemplazás?</p>
        ${botones('Reemplazar')}`);
      if (accion === 'aceptar') return ruta;
    }
    return null;
  });
}

/**
 * An undefined `nombre` means that a folder is being chosen, and the form shows no field for it;
 * an empty one means that the name is still to be typed.
 */
interface Lugar {
  carpeta: string;
  /** Of the file, when one is asked for. */
  nombre?: string;
}

async function explorar(preguntar: Preguntar, desde: Lugar, aceptar: string): Promise<Lugar | null> {
  let lugar = desde;
  let problema = '';
  for (;;) {
    // A folder that can't be read is shown as empty, so the user can still go up or type another
    // path.
    const dicho = await preguntar(
      formularioDe(lugar, (await subcarpetas(lugar.carpeta)) ?? [], problema, aceptar),
    );
    if (dicho.accion === 'cancelar') return null;
    const nueva = dicho.nueva?.trim();
    // `resolve` takes an absolute path typed in `carpeta` as it is, and skips empty parts. From
    // `/datos/ventas`, `entrar` = `..` gives `/datos`, and `nueva` = `mayo` gives
    // `/datos/ventas/mayo`. A pressed folder wins over a new name left in its field.
    const carpeta = resolve(lugar.carpeta, dicho.carpeta ?? '', dicho.entrar ?? nueva ?? '');
    // The outcome isn't looked at here: the listing that follows tells whether the folder can be
    // opened, so the name of one that already exists just enters it.
    if (nueva && !dicho.entrar) await salioBien(mkdir(carpeta));
    const existe = (await subcarpetas(carpeta)) !== undefined;
    problema = existe ? '' : `No se puede abrir la carpeta ${carpeta}`;
    lugar = { carpeta: existe ? carpeta : lugar.carpeta, nombre: dicho.nombre?.trim() };
    // With a new folder's name typed, Enter creates it and goes in, and only a later answer can
    // accept it. An empty file name shows the form again.
    if (dicho.accion === 'aceptar' && existe && !nueva && lugar.nombre !== '') return lugar;
  }
}

/**
 * undefined for a folder that can't be read, an empty list for one without subfolders: `explorar`
 * depends on the difference. Links to folders aren't listed.
 */
async function subcarpetas(carpeta: string): Promise<string[] | undefined> {
  const todo = await readdir(carpeta, { withFileTypes: true }).catch(() => undefined);
  const nombres = todo?.filter((e) => e.isDirectory() && !e.name.startsWith('.')).map(({ name }) => name);
  return nombres?.sort((a, b) => a.localeCompare(b));
}

function formularioDe(
  { carpeta, nombre }: Lugar,
  carpetas: string[],
  problema: string,
  aceptar: string,
): string {
  const entrada = (destino: string, texto = destino) =>
    `<button name="entrar" value="${escapar(destino)}">${escapar(texto)}</button>`;
  // Enter presses a form's first button.
  return `<button name="accion" value="aceptar" hidden></button>
    <label>Carpeta <input name="carpeta" value="${escapar(carpeta)}"></label>
    <nav class="resto">${entrada('..', '↑ Subir')}${carpetas.map((c) => entrada(c)).join('')}</nav>
    <label>Carpeta nueva <input name="nueva"><button name="accion" value="crear">Crear</button></label>
    ${nombre === undefined ? '' : `<label>Nombre <input name="nombre" value="${escapar(nombre)}" autofocus></label>`}
    <p role="alert">${escapar(problema)}</p>${botones(aceptar)}`;
}

const botones = (aceptar: string) => `<footer>
  <button name="accion" value="cancelar">Cancelar</button>
  <button name="accion" value="aceptar" class="principal" autofocus>${aceptar}</button></footer>`;

async function conversar<T>(
  visible: Visible,
  titulo: string,
  tamano: Tamano,
  charla: (preguntar: Preguntar) => Promise<T>,
): Promise<T> {
  const { pagina, cerrar } = await visible.abrir(await visible.centrar(tamano), { puente: false });
  try {
    // Without the encoding, the first `#` of the style's colours would cut the address short.
    await ir(pagina, HOJA_VACIA + encodeURIComponent(paginaDe(titulo)));
    // Closing the window breaks off the pending evaluation, and that failure becomes `cancelar`,
    // as does any other error of the form.
    return await charla((formulario) =>
      evaluar<Contestacion>(pagina, esperarContestacion(formulario)).catch(() => ({ accion: 'cancelar' })),
    );
  } finally {
    cerrar();
  }
}

/**
 * Every form needs an `autofocus`, or the script fails and the question counts as cancelled. The
 * first one gets the focus: the name field where there is one, else the accepting button.
 * `envio.submitter` adds the pressed button to the fields, and `preventDefault` keeps the page,
 * and the promise with it, from being replaced.
 */
const esperarContestacion = (formulario: string) => `new Promise((listo) => {
  const [form] = document.forms;
  form.innerHTML = ${JSON.stringify(formulario)};
  form.querySelector('[autofocus]').focus();
  form.onsubmit = (envio) => {
    envio.preventDefault();
    listo(Object.fromEntries(new FormData(form, envio.submitter)));
  };
  onkeydown = ({ key }) => void (key === 'Escape' && listo({ accion: 'cancelar' }));
})`;

const paginaDe = (titulo: string) => `<!doctype html>
<html lang="es-AR">
<title>${escapar(titulo)}</title>
<style>
  :root { color-scheme: light dark; font: 14px/1.4 system-ui, sans-serif; background: light-dark(#F5F6FB, #0D0F1E) }
  form { position: fixed; inset: 16px; display: flex; flex-direction: column; gap: 10px }
  p { margin: 0; white-space: pre-line }
  p:empty:not(.resto) { display: none }
  [role=alert] { color: light-dark(#B3261E, #FFB4AB) }
  .resto { flex: 1; overflow: auto }
  label { display: grid; grid-template-columns: 104px 1fr; grid-auto-flow: column; align-items: center; gap: 8px }
  input, button, nav { font: inherit; color: inherit; background: Field; border: 1px solid #8888; border-radius: 6px }
  input, button { padding: 6px 12px }
  nav button { display: block; width: 100%; border: 0; text-align: left }
  nav button:hover { background: #8883 }
  footer { display: flex; justify-content: end; gap: 8px }
  .principal { background: #3F3BD9; border-color: #3F3BD9; color: #FFF }
</style>
<form></form>`;
