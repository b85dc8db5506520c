/*
 * Exercises attachments against a test database and a real folder: storing, refusing, naming, and
 * which photo is the principal one after changes and undos. Each test starts with `preparar`,
 * directly or through `principalDespuesDe`, because the folder and the signing secret are module
 * state that must be set before any upload.
 */
import { readdirSync, readFileSync, truncateSync } from 'node:fs';
import { expect, test } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { ultimoCambio } from '#pruebas/catalogo.ts';
import { deshacer, listarActividad } from '../nucleo/auditoria.ts';
import { crearUsuario } from '../nucleo/usuarios.ts';
import {
  archivoAdjunto,
  configurarAdjuntos,
  guardarAdjunto,
  hacerPrincipal,
  listarAdjuntos,
  quitarAdjunto,
  subirAdjunto,
} from './adjuntos.ts';

/**
 * `preparar` creates a single user, and the tests rely on its id being 1.
 */
const ANA = 1;
/**
 * The base upload, four bytes long; the tests spread it and change only the field they are about.
 */
const FOTO = {
  entidad: 'producto',
  entidadId: 7,
  nombre: 'a.png',
  tipo: 'image/png',
  datos: Buffer.from('foto'),
};

function preparar() {
  const db = baseDePrueba();
  const carpeta = carpetaDePrueba();
  configurarAdjuntos(carpeta, 'secreto');
  crearUsuario(db, { nombre: 'Ana Gómez', pin: '1234', esDueno: true }, null);
  // Walks the subfolders but counts only files, so a provisional file left behind would also show
  // up in the count.
  const archivos = () =>
    readdirSync(carpeta, { recursive: true, withFileTypes: true }).filter((a) => a.isFile());
  return { db, archivos };
}

test('equal files are stored once, and one that was cut short is written again', async () => {
  const { db, archivos } = preparar();
  const conMiniatura = { ...FOTO, miniatura: Buffer.from('chica') };
  const subidas = await Promise.all([
    subirAdjunto(db, conMiniatura, ANA),
    subirAdjunto(db, conMiniatura, ANA),
  ]);
  // Same photo for another product, with a different thumbnail: nothing new is written, since the
  // name comes from the photo's content and the first thumbnail stays.
  guardarAdjunto(db, { ...conMiniatura, entidadId: 8, miniatura: Buffer.from('otra chica') }, ANA);
  // Three uploads leave two files, the photo and its thumbnail.
  expect(archivos()).toHaveLength(2);
  const [{ id }] = subidas;
  expect(readFileSync(archivoAdjunto(db, id, true).ruta, 'utf8')).toBe('chica');

  const { ruta } = archivoAdjunto(db, id, false);
  for (const guardar of [guardarAdjunto, subirAdjunto]) {
    // Two bytes remain where four are expected, so the size gives the damage away and both ways of
    // saving must write the file again.
    truncateSync(ruta, 2);
    await guardar(db, FOTO, ANA);
    expect(readFileSync(ruta, 'utf8')).toBe('foto');
  }
  expect(archivos()).toHaveLength(2);
});

test('an upload is refused for what is wrong with it, and leaves nothing', () => {
  const { db, archivos } = preparar();
  const sinGuardar = 'Primero guardá los datos y después agregá los archivos.';
  const casos = [
    [{ entidad: 'venta' }, 'No se pueden adjuntar archivos acá.'],
    [{ entidadId: 0 }, sinGuardar],
    [{ entidadId: undefined }, sinGuardar],
    [{ entidadId: 1.5 }, sinGuardar],
    [{ tipo: 'image/svg+xml' }, 'Ese tipo de archivo no se puede adjuntar.'],
    [{ tipo: 'toString' }, 'Ese tipo de archivo no se puede adjuntar.'],
    [{ datos: Buffer.alloc(0) }, 'El archivo está vacío.'],
    [{ datos: Buffer.alloc(20 * 1024 * 1024 + 1) }, 'El archivo es muy grande.'],
  ] as const;
  for (const [cambio, mensaje] of casos) {
    // Each case spoils one field of a valid upload, so the message can only come from that field.
    // `toString` exists on every plain object, and must still not count as a file type.
    const subir = () => guardarAdjunto(db, { ...FOTO, ...cambio }, ANA);
    expect(subir).toThrow(mensaje);
  }
  // The single activity dates from `preparar`; the refused uploads add neither a file nor an
  // entry.
  expect([archivos(), listarActividad(db).length]).toEqual([[], 1]);
});

test('a name keeps what a file may be called', () => {
  const { db } = preparar();
  const casos = [
    ['..\\..\\tvl.db', '.. .. tvl.db'],
    [' ¿Qué?/<b>.png ', '¿Qué b .png'],
    ['?*|', 'archivo.png'],
    [undefined, 'archivo.png'],
    ['x'.repeat(130), 'x'.repeat(120)],
  ];
  // A run of forbidden characters becomes one space, then the ends are trimmed and the rest is cut
  // to 120. When nothing is left, as with `?*|`, the name is made from the extension.
  for (const [nombre, esperado] of casos) {
    expect(guardarAdjunto(db, { ...FOTO, nombre }, ANA).nombre).toBe(esperado);
  }
});

/** Does `pasos` to the photos 1, 2 and 3 of a product: "+" uploads, "*" chooses, "-" removes, "u" undoes the first such step. */
function principalDespuesDe(pasos: string): number[] {
  const { db } = preparar();
  const cambios = new Map<string, number>();
  for (const paso of pasos.split(' ')) {
    // The number after "+" is not used: uploads get their ids in order, so the steps must add 1, 2
    // and 3 in that sequence.
    const id = Number(paso.slice(1));
    if (paso.startsWith('+')) guardarAdjunto(db, FOTO, ANA);
    else if (paso.startsWith('*')) hacerPrincipal(db, id, ANA);
    else if (paso.startsWith('-')) quitarAdjunto(db, id, ANA);
    else deshacer(db, cambios.get(paso.slice(1)) ?? 0, ANA);
    // The key is the whole step, so `u*3` looks up `*3` and undoes the change recorded for it.
    cambios.set(paso, ultimoCambio(db));
  }
  // Returns every principal photo, not the first, so that two at once would fail the test.
  return listarAdjuntos(db, 'producto', 7)
    .filter((a) => a.principal)
    .map((a) => a.id);
}

// In `*2 *3 -2 u*3` the undo would give the place back to photo 2, but that one is removed, so it
// falls to the oldest left, photo 1.
test.each([
  ['+1 +2 +3 *3', 3],
  ['+1 +2 +3 *3 -3', 1],
  ['+1 +2 +3 -1 -2 -3', null],
  ['+1 +2 +3 *2 *3 u*3', 2],
  ['+1 +2 +3 *2 *3 -2 u*3', 1],
  ['+1 +2 -1 u-1', 1],
  ['+1 +2 +3 -1 *3 u-1', 1],
  ['+1 +2 -2 -1 u-2', 2],
  ['+1 +2 -2 -1 u-2 u-1', 1],
  ['+1 +2 u+1', 2],
  ['+1 +2 +3 u+1 u+2', 3],
  ['+1 +2 *2 u*2 u+2 u+1', null],
])('after %s the principal photo is %s', (pasos, principal) => {
  expect(principalDespuesDe(pasos)).toEqual(principal === null ? [] : [principal]);
});

test('only a photo that is still there can be the principal one', () => {
  const { db } = preparar();
  const pdf = guardarAdjunto(db, { ...FOTO, tipo: 'application/pdf' }, ANA);
  const foto = guardarAdjunto(db, FOTO, ANA);
  // The PDF came first and still isn't principal; the place goes to the first image.
  expect([pdf.principal, foto.principal]).toEqual([false, true]);
  expect(() => hacerPrincipal(db, pdf.id, ANA)).toThrow('Sólo una foto puede ser la principal.');
  quitarAdjunto(db, foto.id, ANA);
  for (const cambiar of [hacerPrincipal, quitarAdjunto]) {
    expect(() => cambiar(db, foto.id, ANA)).toThrow('No encontramos ese archivo.');
  }
  expect(listarAdjuntos(db, 'producto', 7).map((a) => a.principal)).toEqual([false]);
});
