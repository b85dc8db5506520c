/** npm run fotos: the README's pictures, taken anew of the program as it is, on a Tuesday afternoon of the examples. */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { leerConfig } from '#en-linea/src/config.ts';
import { iniciarServicio } from '#en-linea/src/servicio.ts';
import { AISLADO } from '#pruebas/aislado.ts';
import { persona } from '#pruebas/persona.ts';
import { cambiarReloj } from '#pruebas/reloj.ts';
import { abrirBase } from '#servidor/db/conexion.ts';
import { correrMigraciones } from '#servidor/db/migraciones.ts';
import { columna, sql } from '#servidor/db/sql.ts';
import { enviarCelular } from '#servidor/lib/enLinea/celular/enviar.ts';
import { guardarAjuste } from '#servidor/lib/nucleo/ajustes.ts';
import { Sesiones } from '#servidor/lib/nucleo/sesiones.ts';
import { crearServidor } from '#servidor/servidor.ts';
import type { Rubro } from '#shared/rubros.ts';
import { llenarEjemplo } from '../../ejemplo/index.ts';
import { PIN_DUENO } from '../../ejemplo/tienda.ts';
import { CARPETA_PANTALLA, construirPantallas } from '../../frontend/construir.ts';
import { abrirNavegador, abrirPuesto, type Puesto } from '../../frontend/pruebas/navegador.ts';

/**
 * Months count from 0, so this is 6 October 2026 at 18:20, local time.
 */
const MOMENTO = new Date(2026, 9, 6, 18, 20);
const VENTANA = { width: 1200, height: 750 };
const CELULAR = { width: 390, height: 750 };

// The service's notices would land among the names of the pictures.
console.log = () => {};

/**
 * Holds the data of both shops and of the online service, and goes away whole at the end.
 */
const carpeta = mkdtempSync(join(tmpdir(), 'fotos-'));
process.env.TVL_DOCUMENTOS = join(carpeta, 'documentos');
// The screens are built before any server, which looks for their folder once, while it is being
// set up.
await construirPantallas();
const enLinea = await iniciarServicio(leerConfig({ TVL_DATOS: join(carpeta, 'en-linea'), TVL_PUERTO: '0' }));
try {
  await enUn('kiosco', async ({ puesto, dueno, db, irA }) => {
    await irA('/');
    await foto(puesto.pagina, 'inicio');

    await irA('/vender');
    // Sorted by id, so the positions picked below point at the same codes for the same data. They
    // count from 0 and reach 37, so the fourth to the thirty-eighth of the forty are used.
    const codigos = columna<string>(
      db,
      sql`SELECT codigo FROM codigos WHERE activo = 1 ORDER BY id LIMIT 40`,
    );
    // Typing before the till shows its prompt could lose the first keys.
    await puesto.pagina.getByText('Pasá el primer producto por el lector').waitFor();
    for (const i of [3, 11, 24, 37]) {
      // Typed and ended with Enter, the way a barcode reader enters a code.
      await puesto.teclear(codigos[i] ?? '');
      await puesto.pulsar('Enter');
    }
    await foto(puesto.pagina, 'vender');

    const { link } = (await dueno.post('/celular', { pin: PIN_DUENO })).cuerpo;
    // Sent by hand, as enUn turns the automatic online work off and the phone would otherwise have
    // nothing to show.
    await enviarCelular(db);
    const celular = await abrirPuesto(link, undefined, { viewport: CELULAR, isMobile: true, hasTouch: true });
    // The link has already loaded with the real time; the reload makes the page start again under
    // the fixed one.
    await celular.pagina.clock.setFixedTime(MOMENTO);
    await celular.pagina.reload();
    await celular.pagina.getByLabel('PIN').fill(PIN_DUENO);
    await celular.pagina.getByRole('button', { name: 'Entrar' }).tap();
    await foto(celular.pagina, 'celular');
    await celular.cerrar();
  });
  await enUn('taller', async ({ puesto, irA }) => {
    await irA('/ordenes');
    await foto(puesto.pagina, 'ordenes');
  });
} finally {
  await (await abrirNavegador()).close();
  await enLinea.cerrar();
  // Goes last, after the online service has let go of its files in there.
  rmSync(carpeta, { recursive: true, force: true });
}

type Servidor = ReturnType<typeof crearServidor>;

interface Local {
  db: Servidor['db'];
  dueno: ReturnType<typeof persona>;
  puesto: Puesto;
  irA(camino: string): Promise<unknown>;
}

/** At the till of that example, as its owner. */
async function enUn(rubro: Rubro, hacer: (local: Local) => Promise<void>): Promise<void> {
  const carpetaDatos = join(carpeta, rubro);
  // From here the clock of this process is moved, until devolverReloj in the finally below. The
  // server is built after that, so it works at the time of the pictures.
  const devolverReloj = await llenar(rubro, carpetaDatos);
  const servidor = crearServidor({
    ...AISLADO,
    carpetaDatos,
    carpetaPantalla: CARPETA_PANTALLA,
    urlServicio: enLinea.url,
    sinServicioAutomatico: true,
  });
  const { db, config } = servidor;
  const { url } = await servidor.iniciar();
  // Signs in user 1 without the login screen: the session is made with the server's own database
  // and secret, so the server accepts the token. The page and the direct requests share it.
  const token = new Sesiones(db, config.secreto).crear(1);
  const puesto = await abrirPuesto(url, token, { viewport: VENTANA });
  try {
    const dueno = persona(url, 1, token);
    // Otherwise the first steps would stand in front.
    await dueno.post('/mi-recorrido');
    // The browser has a clock of its own, which moving this process's does not touch.
    await puesto.pagina.clock.setFixedTime(MOMENTO);
    const irA = (camino: string) => puesto.pagina.goto(url + camino);
    await hacer({ db, dueno, puesto, irA });
  } finally {
    // The page closes before the server it talks to, and the clock goes back once neither needs
    // it, ready for the next shop to be filled.
    await puesto.cerrar();
    await servidor.cerrar();
    devolverReloj();
  }
}

/**
 * Makes the example's database and moves the clock, giving back what undoes that. The tables have
 * to exist before the filling, and the database is closed so that the server can open it afresh.
 */
async function llenar(rubro: Rubro, carpetaDatos: string): Promise<() => void> {
  mkdirSync(carpetaDatos);
  const db = abrirBase(join(carpetaDatos, 'tvl.db'));
  correrMigraciones(db);
  const { terminar } = llenarEjemplo(db, { rubro, ventas: 1500, hasta: MOMENTO });
  await terminar();
  guardarAjuste(db, 'base_de_ejemplo', true);
  db.close();
  // Taken after the filling, so the time that took does not count. The clock is shifted and not
  // stopped: five seconds later it reads 18:20:05.
  const adelanto = MOMENTO.getTime() - Date.now();
  return cambiarReloj((real) => real + adelanto);
}

/**
 * Saves the picture next to this script, over the one of the same name. Waiting for the network to
 * go quiet lets the page's data arrive first.
 */
async function foto(pagina: Page, nombre: string): Promise<void> {
  await pagina.waitForLoadState('networkidle');
  // The charts and the notices move for a moment.
  await pagina.waitForTimeout(1500);
  await pagina.screenshot({ path: join(import.meta.dirname, `${nombre}.jpg`), quality: 80 });
  // Uses info because log was silenced above.
  console.info(`${nombre}.jpg`);
}
