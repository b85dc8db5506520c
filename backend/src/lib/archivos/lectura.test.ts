/*
 * Exercises the reading assistant from the request to what the shop keeps of it. A shop is set up
 * with the assistant on, a file is sent to an online service whose answers the test can choose,
 * and the checks look at what the service received, at the refusal a person gets, and at the
 * allowance and use kept in the lectura_facturas setting. The last test needs no service: it
 * prepares files directly.
 */
import { expect, test } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { enElMomento } from '#pruebas/momento.ts';
import {
  type Contestacion,
  direccionMuerta,
  servicioEnLineaDePrueba,
  servicioEnLineaIntervenido,
  servicioEnLineaReal,
} from '#pruebas/servicioEnLinea.ts';
import { MAXIMO_LECTURA_BYTES, MAXIMO_TEXTO_LECTURA } from '#shared/lectura.ts';
import { cargarConfig } from '../../config.ts';
import type { Base } from '../../db/conexion.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { listarActividad } from '../nucleo/auditoria.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { identidad, registrarServicio } from '../nucleo/servicioEnLinea.ts';
import { crearUsuario } from '../nucleo/usuarios.ts';
import { activarLectura, estadoLectura, pedirLectura, prepararArchivo, type TipoLectura } from './lectura.ts';
import { crearXlsx } from './planilla/index.ts';

/**
 * Refusals use it as it is at the start of a sentence, and in lower case after "o".
 */
const A_MANO = 'Cargá lo contado a mano';
/**
 * The ending alone decides that this is a photo, in capitals or not; the bytes are only measured.
 */
const FOTO = { nombre: 'hoja 1.JPG', archivo: Buffer.from('una foto').toString('base64') };
const PLANILLA = { nombre: 'hoja.csv', archivo: Buffer.from('yerba;12').toString('base64') };

/** A shop whose owner has switched the assistant on. */
function comercio(urlServicio: string | null) {
  const db = baseDePrueba();
  // With a null address the shop has no service, and its readings must end in 503.
  const config = cargarConfig({ carpetaDatos: carpetaDePrueba(), urlServicio });
  registrarServicio(db, config);
  guardarAjuste(db, 'rubro', 'kiosco');
  const duena = crearUsuario(db, { nombre: 'Ana Gómez', pin: '1234', esDueno: true }, null);
  // Stores the acceptance with its version. Without it a reading is refused with 409 before the
  // file is even prepared.
  activarLectura(db, true, duena);
  return { db, config, duena };
}

async function comercioConLector() {
  const torvelo = await servicioEnLineaIntervenido({ simular: true });
  return { ...comercio(torvelo.url), torvelo, llamadas: torvelo.llamadas };
}

const leer = (db: Base, entrada: object = FOTO, tipo: TipoLectura = 'recuento') =>
  pedirLectura(db, tipo, { ...entrada }, A_MANO);

/**
 * Gives status, message and way out together, so that a refusal is compared whole. A reading that
 * succeeds, or fails with another kind of error, throws here instead of passing for a refusal.
 */
const rechazoDe = async (intento: Promise<unknown>) => {
  const error = await intento.then(
    () => undefined,
    (e: unknown) => e,
  );
  if (!(error instanceof ErrorUsuario)) throw new Error('No hubo rechazo', { cause: error });
  return [error.estado, error.message, error.comoSeguir];
};

test('readings go out with who asks and come back counted, beside what changed meanwhile', async () => {
  const { db, config, duena, torvelo, llamadas } = await comercioConLector();
  // The owner switches the assistant off while the service is reading. Results are merged into the
  // setting as it is by then, so the switch stays off and the readings still count.
  torvelo.intervenir = () => void activarLectura(db, false, duena);
  // Both calls pass the check of the acceptance before their first await, so the switching off
  // comes too late to refuse either.
  const [lectura] = await Promise.all([
    leer(db, { ...FOTO, confirmaExtra: true, confirmaLecturas: 'sí', mudanza: true }),
    leer(db, PLANILLA),
  ]);
  expect(lectura).toMatchObject({
    nombre: 'hoja 1.JPG',
    cuerpo: { cupo: { incluidas: 50 }, renglones: [{ cantidad: 10 }, { cantidad: 20 }, { cantidad: 12 }] },
  });
  // Looked up by its form, since the two readings may arrive in either order.
  expect(llamadas.find((l) => l.cuerpo.forma === 'imagen')).toMatchObject({
    metodo: 'POST',
    camino: '/api/v1/lectura',
    encabezados: { 'content-type': 'application/json' },
  });
  // Compared whole: "sí" is not true, so confirmaLecturas goes out as false, and mudanza is left
  // out because a recuento cannot belong to moving in.
  expect(llamadas.map((l) => l.cuerpo)).toContainEqual({
    ...identidad(config),
    tipo: 'recuento',
    forma: 'imagen',
    datos: FOTO.archivo,
    tipoImagen: 'image/jpeg',
    nombre: 'hoja 1.JPG',
    confirmaExtra: true,
    confirmaLecturas: false,
  });
  // Two readings of three lines each make 6. With the assistant off the service isn't asked again,
  // so this allowance is the one that came with the readings.
  expect(await estadoLectura(db)).toMatchObject({
    activa: false,
    cupo: { incluidas: 50 },
    usoMes: { lecturas: 2, renglones: 6 },
  });
});

test('the online service reads the largest file that may be sent, or says that it has no reader', async () => {
  // Filling with the signature makes the file start like a PDF, and its size is exactly the limit,
  // which still passes.
  const pdf = {
    nombre: 'factura.pdf',
    archivo: Buffer.alloc(MAXIMO_LECTURA_BYTES, '%PDF-').toString('base64'),
  };
  const { db } = comercio((await servicioEnLineaReal({ simular: true })).url);
  await leer(db, pdf, 'compra');
  await leer(db, PLANILLA, 'gasto');
  // An answer with a list adds its length to the lines; one with a gasto and no list adds one.
  expect(await estadoLectura(db)).toMatchObject({
    cupo: { usadas: 2 },
    usoMes: { lecturas: 2, renglones: 4 },
    mudanza: { hasta: expect.any(String) },
  });
  expect(await rechazoDe(leer(comercio((await servicioEnLineaReal()).url).db, pdf))).toEqual([
    503,
    'El Asistente Torvelo no está disponible en este momento.',
    'Cargá lo contado a mano o probá más tarde.',
  ]);
});

test('each refusal of the service is told in its own words, and counts nothing', async () => {
  const conPlanB = 'Probá de nuevo en un rato, o cargá lo contado a mano.';
  const generico = 'No se pudo leer el archivo en este momento.';
  const sinConexion = [
    503,
    'No hay conexión con el servidor de Torvelo.',
    'Revisá que haya internet y probá de nuevo, o cargá lo contado a mano.',
  ];
  // The same answer is told in two ways: a photo keeps the service's words, while a file sent as
  // text gets the advice for spreadsheets and Word.
  const noSePudo = { estado: 400, cuerpo: { motivo: 'no-se-pudo', error: 'Se ve borroso.' } };
  // What the service answers, the file sent, and the refusal expected. The status is the shop's
  // own: 402 turns into 428, 409 into 412 and 500 into 503. A 200 without an allowance is refused
  // too, as 400.
  const casos: [Contestacion, object, unknown[]][] = [
    [noSePudo, FOTO, [400, 'Se ve borroso.', conPlanB]],
    [noSePudo, PLANILLA, [400, 'Por ahora el Asistente lee fotos y PDF.', expect.stringContaining('Excel')]],
    [
      { estado: 402, cuerpo: { motivo: 'extra', error: 'x' } },
      FOTO,
      [428, 'Ya usaste las lecturas incluidas de este mes.', undefined],
    ],
    [
      { estado: 429, cuerpo: { motivo: 'tope' } },
      FOTO,
      [429, 'Llegaste al máximo de lecturas de este mes.', 'Cargá lo contado a mano.'],
    ],
    [
      { estado: 409, cuerpo: { motivo: 'varias', error: 'Son 3 lecturas.' } },
      FOTO,
      [412, 'Son 3 lecturas.', 'Si lo tenés en Excel, importalo desde el Excel: no usa lecturas.'],
    ],
    [
      { estado: 503, cuerpo: { motivo: 'no-disponible' } },
      FOTO,
      [
        503,
        'El Asistente Torvelo no está disponible en este momento.',
        'Cargá lo contado a mano o probá más tarde.',
      ],
    ],
    [{ estado: 500, cuerpo: 'roto' }, FOTO, [503, generico, conPlanB]],
    [{ estado: 200, cuerpo: { renglones: [{}] } }, FOTO, [400, generico, conPlanB]],
    ['corte', FOTO, sinConexion],
    ['a medias', FOTO, sinConexion],
  ];
  // Read anew at each request, so one service and one shop serve all the cases.
  let contestacion: Contestacion = {};
  const { db } = comercio((await servicioEnLineaDePrueba(() => contestacion)).url);
  for (const [respuesta, archivo, esperado] of casos) {
    contestacion = respuesta;
    expect(await rechazoDe(leer(db, archivo))).toEqual(esperado);
  }
  expect(await rechazoDe(leer(comercio(await direccionMuerta()).db))).toEqual(sinConexion);
  // Allowance and use are saved only after a good reading, so both are still null. Not refreshing
  // keeps this check from asking the service.
  expect(await estadoLectura(db, { refrescar: false })).toMatchObject({ cupo: null, usoMes: null });
});

test('nothing leaves the shop before its owner agrees to the present terms', async () => {
  const { db, duena, llamadas } = await comercioConLector();
  const beto = crearUsuario(db, { nombre: 'Beto Ruiz', pin: '5678' }, duena.id);
  expect(() => activarLectura(db, true, beto)).toThrow('Esto lo activa el dueño del comercio.');

  activarLectura(db, false, duena);
  expect((await rechazoDe(leer(db)))[0]).toBe(409);
  // A setting without a version counts as version 1, older than the present terms.
  guardarAjuste(db, 'lectura_facturas', { activa: true, aceptadaEl: '2025-01-01T00:00:00.000Z' });
  expect((await rechazoDe(leer(db)))[0]).toBe(409);
  // The old acceptance still has activa set, so a refresh would call the service and spoil the
  // check that nothing was sent.
  expect(await estadoLectura(db, { refrescar: false })).toMatchObject({
    activa: false,
    aceptarDeNuevo: true,
    aceptada: { fecha: '2025-01-01T00:00:00.000Z', usuario: '' },
  });
  expect(llamadas).toEqual([]);

  activarLectura(db, true, duena);
  expect(await estadoLectura(db)).toMatchObject({
    incluida: true,
    activa: true,
    aceptarDeNuevo: false,
    aceptada: { usuario: 'ANA GÓMEZ' },
    servicio: true,
  });
  expect(listarActividad(db)[0]).toMatchObject({
    descripcion: 'Activó el Asistente Torvelo (aceptó que los archivos se manden a leer)',
    sePuedeDeshacer: false,
  });

  // Without the feature, only the old lists of a business that moves in are read.
  guardarAjuste(db, 'funciones_apagadas', ['lectura_facturas']);
  // Emptied in place, because the service keeps recording into this same array.
  llamadas.length = 0;
  // The mudanza flag counts only for articulos and personas, and this is a recuento. The next line
  // has the right type but lacks the flag.
  expect((await rechazoDe(leer(db, { ...FOTO, mudanza: true })))[0]).toBe(403);
  expect((await rechazoDe(leer(db, FOTO, 'personas')))[0]).toBe(403);
  await leer(db, { ...FOTO, mudanza: true }, 'personas');
  expect(llamadas).toMatchObject([{ cuerpo: { tipo: 'personas', mudanza: true } }]);

  const sinServicio = comercio(null).db;
  expect((await rechazoDe(leer(sinServicio)))[0]).toBe(503);
  expect(await estadoLectura(sinServicio)).toMatchObject({ servicio: false });
});

test('the allowance is asked for again, and a new month starts with nothing used', async () => {
  // Set before the shop exists, so that its allowance belongs to March.
  enElMomento('2026-03-01T15:00:00Z');
  const { db, torvelo, llamadas } = await comercioConLector();
  expect(await estadoLectura(db)).toMatchObject({ cupo: { usadas: 0 } });
  expect(llamadas.map((l) => l.camino)).toEqual(['/api/v1/lectura/cupo']);

  enElMomento('2026-04-01T02:30:00Z'); // Still March in Argentina.
  await leer(db);
  // It is 23:30 on 31 March there, and the last day of the moving in still counts.
  const cupo = { mes: '2026-03', usadas: 1, incluidas: 50, mudanza: { hasta: '2026-03-31' } };
  expect(await estadoLectura(db)).toMatchObject({ cupo, mudanza: { hasta: '2026-03-31' } });

  // Midnight in Argentina, three hours behind UTC. "2026-03" now sorts before "2026-04", so the
  // used readings show as 0 while the 50 included stay.
  enElMomento('2026-04-01T03:00:00Z');
  // A cut connection, a failure that does carry an allowance, and an answer without one: none may
  // replace what is stored.
  for (const falla of ['corte', { estado: 500, cuerpo: { cupo: {} } }, { cuerpo: {} }] as const) {
    torvelo.intervenir = () => falla;
    expect(await estadoLectura(db)).toMatchObject({
      cupo: { mes: '2026-04', usadas: 0, incluidas: 50 },
      mudanza: null,
      usoMes: null,
    });
  }
  // The new month is worked out on reading the setting; what is stored still says March.
  expect(leerAjuste(db, 'lectura_facturas')).toMatchObject({ cupo, uso: { mes: '2026-03', lecturas: 1 } });
});

test('each kind of file is sent in its form, or refused with a way out', async () => {
  const preparar = (nombre: string, contenido: string | Buffer = 'hola') =>
    prepararArchivo(Buffer.from(contenido), nombre);
  const pdf = (largo: number) => Buffer.alloc(largo, '%PDF-');

  expect(await preparar('escaneo.PDF', pdf(MAXIMO_LECTURA_BYTES))).toMatchObject({ forma: 'pdf' });
  // The name is cut, and its ending with it.
  expect(await preparar(`${'a'.repeat(130)}.png`)).toEqual({
    forma: 'imagen',
    tipoImagen: 'image/png',
    datos: 'aG9sYQ==',
    nombre: 'a'.repeat(120),
  });
  // Semicolons and line breaks inside a cell become spaces, or they would split it: "Yerba; " ends
  // with two. Rows with nothing to read are dropped, and the empty cell after "Té" leaves no
  // semicolon.
  const filas = [['Artículo', 'Cuántos'], [], ['Yerba; "la buena"\n1 kg', 12.5], [null, ' '], ['Té', null]];
  const comoTexto = { forma: 'texto', texto: 'Artículo;Cuántos\nYerba  "la buena" 1 kg;12.5\nTé' };
  expect(await preparar('pedido.xlsx', await crearXlsx(filas))).toMatchObject(comoTexto);
  // The limit counts characters, not bytes: each ñ takes two bytes in UTF-8.
  const largo = await preparar('nota.txt', 'ñ'.repeat(MAXIMO_TEXTO_LECTURA + 1));
  expect(largo).toMatchObject({ texto: 'ñ'.repeat(MAXIMO_TEXTO_LECTURA) });
  // As the Notepad of an old Windows saves it.
  expect(await preparar('nota.txt', Buffer.from('Piñón', 'latin1'))).toMatchObject({ texto: 'Piñón' });

  // Emptiness is checked before the ending, and a PDF's signature before its size. One byte over
  // the limit is enough to refuse, and a name without an ending falls to the last message.
  const rechazos: [string, string | Buffer, string][] = [
    ['vacío.pdf', '', 'El archivo está vacío.'],
    ['foto.pdf', 'hola', 'Ese archivo no parece un PDF.'],
    ['libro.pdf', pdf(MAXIMO_LECTURA_BYTES + 1), 'El PDF es muy grande.'],
    ['afiche.webp', Buffer.alloc(MAXIMO_LECTURA_BYTES + 1), 'La foto es muy grande.'],
    ['pedido.xls', 'hola', 'Ese es un formato viejo de Excel (.xls).'],
    ['pedido.docx', 'hola', 'No pudimos abrir ese Word.'],
    ['pedido.doc', 'hola', 'Ese es un formato viejo de Word (.doc).'],
    ['foto.HEIC', 'hola', 'Ese tipo de foto no se puede leer.'],
    ['escaneo', 'hola', 'Ese tipo de archivo no se puede leer.'],
  ];
  for (const [nombre, contenido, mensaje] of rechazos) {
    // The name given to expect tells which case failed.
    await expect(preparar(nombre, contenido), nombre).rejects.toThrow(mensaje);
  }
});
