/** The desktop program, from its start to its end. */
import { existsSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pasar } from 'node:timers/promises';
import { ID_APLICACION } from '#servidor/fabrica.ts';
import { numeroInstalacion } from '#servidor/lib/nucleo/servicioEnLinea.ts';
import { crearServidor, type Servidor } from '#servidor/servidor.ts';
import { LOCALE } from '#shared/formato.ts';
import { activarActualizaciones, antesDeCerrar, usarCopiaAntesDeActualizar } from './actualizador.ts';
import {
  activarMenuContextual,
  cerrarApertura,
  mostrarApertura,
  sacarMenu,
  traerApertura,
} from './apertura.ts';
import { carpetaDatos, carpetaDocumentos, carpetaPantalla, recurso } from './carpetas.ts';
import { activarDesarrollo, baseInicial, basesDesarrollo } from './desarrollo.ts';
import { origenesPropios, vigilar } from './guardias.ts';
import { activarImpresion } from './impresion.ts';
import { activarPantallaCliente, cerrarPantallaCliente } from './pantallaCliente.ts';
import { type Plataforma, plataforma, usarPlataforma, type Ventana } from './plataforma/index.ts';
import { activarSoporteRemoto } from './soporteRemoto.ts';

/** Screens served by somebody else, who expects the service on a fixed port. */
const URL_PANTALLA_DEV = process.env.TVL_PANTALLA_URL || undefined;
const PUERTO_FIJO = 4317;

let servidor: Servidor | undefined;
let ventana: Ventana | undefined;

/** Fails, with nothing opened yet, when that desktop doesn't come up. */
export async function arrancar(escritorio: Plataforma): Promise<void> {
  usarPlataforma(escritorio);
  plataforma.pedirIdioma(LOCALE);
  if (plataforma.programa.instalado) {
    plataforma.cambiarCarpetaDeUsuario(join(plataforma.carpeta('aplicaciones'), 'Tvl'));
  }
  if (!(await tomarLugar())) {
    console.log('Torvelo ya está abierto.');
    return plataforma.salir(0);
  }
  plataforma.identificar(ID_APLICACION);
  await plataforma.lista();
  await abrir().catch(noSePudoAbrir);
}

/** A program that is still closing, which with a backup on a pendrive takes minutes, is waited for. */
async function tomarLugar(): Promise<boolean> {
  const tomar = () => plataforma.tomarInstancia(() => traerApertura() || ventana?.traerAlFrente());
  // It outlives the close: whoever has the place is closing for as long as it is there.
  const nota = join(carpetaDatos(), 'cerrando');
  if (!(await tomar())) {
    if (!existsSync(nota)) return false;
    console.log('Torvelo se está cerrando: está terminando de guardar. Abre solo apenas termine.');
    // A browser's windows belong to the one that is closing.
    if (plataforma.programa.instalado) {
      await plataforma.lista();
      await mostrarApertura('Terminando de guardar lo anterior…').catch(() => {});
    }
    let mio = false;
    // Of several impatient starts one opens, which takes the note away, and the others end.
    while (!(mio = await tomar()) && existsSync(nota)) await pasar(300);
    cerrarApertura();
    if (!mio) return false;
  }
  rmSync(nota, { force: true });
  return true;
}

async function abrir(): Promise<void> {
  const DESARROLLO = !plataforma.programa.instalado;
  const RAIZ_DESARROLLO = (DESARROLLO && URL_PANTALLA_DEV && process.env.TVL_RAIZ) || undefined;

  sacarMenu();
  // Awaited: bringing a large database up to date holds the thread, and that is when it must be on the screen.
  if (!RAIZ_DESARROLLO) {
    await mostrarApertura().catch((error) => console.error('No se pudo mostrar la apertura:', error));
  }
  process.env.TVL_DOCUMENTOS ||= carpetaDocumentos();
  process.env.TVL_VERSION ||= plataforma.programa.version;

  const desarrollo = RAIZ_DESARROLLO ? elegirBase(RAIZ_DESARROLLO) : undefined;
  const { url, config } = await reabrir(desarrollo?.base.carpeta ?? carpetaDatos());
  const pantallas = URL_PANTALLA_DEV ?? url;
  const propio = origenesPropios(url, URL_PANTALLA_DEV);
  const instalacion = numeroInstalacion(config.secreto);
  activarActualizaciones(propio, config.urlServicio, instalacion, config.urlsServicioRespaldo);
  usarCopiaAntesDeActualizar(() => servidor?.copiaAntesDeActualizar() ?? false);

  ventana = await crearVentanaPrincipal();
  plataforma.alTerminar(terminar);
  activarMenuContextual(ventana);
  vigilar(ventana, propio);
  activarImpresion(propio, desarrollo !== undefined);
  activarSoporteRemoto(propio);
  activarPantallaCliente(() => pantallas, propio);
  ventana.alCerrar(cerrarPantallaCliente);
  if (desarrollo)
    activarDesarrollo(ventana, { raiz: desarrollo.raiz, reabrir }, desarrollo.bases, desarrollo.base);

  // Shown even so: the splash can't be closed, and this window can.
  await ventana.cargar(pantallas).catch((error) => console.error('No se pudo cargar la pantalla:', error));
  ventana.mostrar();
  cerrarApertura();
  if (DESARROLLO && process.env.TVL_HERRAMIENTAS === '1') ventana.alternarHerramientas();
}

function elegirBase(raiz: string) {
  const bases = basesDesarrollo(raiz, carpetaDatos());
  return { raiz, bases, base: baseInicial(raiz, bases, process.env.TVL_BASE) };
}

/** Makes that folder's service the current one. Two never run at once. */
async function reabrir(carpeta: string) {
  await cerrarServidor();
  servidor = nuevoServidor(carpeta);
  return { config: servidor.config, ...(await servidor.iniciar()) };
}

function nuevoServidor(carpeta: string): Servidor {
  return crearServidor({
    carpetaDatos: carpeta,
    carpetaPantalla: carpetaPantalla(),
    puerto: URL_PANTALLA_DEV ? PUERTO_FIJO : 0,
    modo: plataforma.programa.instalado ? 'produccion' : 'desarrollo',
  });
}

async function cerrarServidor(): Promise<void> {
  const abierto = servidor;
  servidor = undefined;
  await abierto?.cerrar();
}

function crearVentanaPrincipal(): Promise<Ventana> {
  return plataforma.crearVentana({
    titulo: 'Torvelo',
    icono: recurso('tvl.png'),
    fondo: plataforma.coloresOscuros() ? '#0D0F1E' : '#F5F6FB',
    forma: { tipo: 'principal', tamano: { ancho: 1366, alto: 768 }, minimo: { ancho: 1024, alto: 640 } },
  });
}

async function terminar(): Promise<void> {
  ventana = undefined;
  try {
    writeFileSync(join(carpetaDatos(), 'cerrando'), '');
  } catch {
    // On a full disk a start in between has to be repeated.
  }
  antesDeCerrar();
  await cerrarServidor();
}

async function noSePudoAbrir(error: unknown): Promise<void> {
  console.error('No se pudo abrir Torvelo:', error);
  cerrarApertura();
  await cerrarServidor();
  try {
    await plataforma.avisar({
      tipo: 'error',
      titulo: 'No se pudo abrir Torvelo',
      mensaje:
        'Hubo un problema al abrir tus datos. No se borró nada.\n' +
        'Cerrá el programa y volvé a abrirlo. Si sigue pasando, comunicate con soporte.',
    });
  } finally {
    plataforma.salir(1);
  }
}
