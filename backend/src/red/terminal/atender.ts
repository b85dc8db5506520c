/** The road of a screen's request on a connected register: to the main PC, and failing that to the copy. */

import { randomUUID } from 'node:crypto';
import type { Response } from 'express';
import { campos, idDe } from '../../lib/nucleo/entrada.ts';
import { ErrorUsuario, noAutorizado } from '../../lib/nucleo/errores.ts';
import { conPuesto, PUESTO_DEL_PEDIDO } from '../../lib/nucleo/peticion.ts';
import { leerEspera } from '../../lib/ventas/mostrador.ts';
import { tokenDe } from '../../middleware/guardias.ts';
import { ENCABEZADO_RESTAURADA } from '../../middleware/restaurando.ts';
import type { Peticion } from '../../rutas/router.ts';
import { elegirEncabezados, type RespuestaDeLaPrincipal } from '../cifrado.ts';
import { ENCABEZADOS_PANTALLA, type PedidoDeSesion, RUTAS } from '../protocolo.ts';
import { type Intencion, leerCamino, rutaDeRetomar } from './camino.ts';
import {
  contarPendientes,
  estaEnDuda,
  mandarVenta,
  quitarPendiente,
  siSePuede,
  situacionEnLaCola,
} from './cola.ts';
import type { CopiaAbierta } from './copia.ts';
import {
  anotarEspera,
  anotarRetomada,
  completarEsperas,
  idEnLaPrincipal,
  listarEsperas,
  quitarEspera,
  retomarEspera,
} from './esperas.ts';
import type { Ingreso } from './ingresos.ts';
import { datosDe, ErrorDeRed, esJson, motivoDe, Negativa, salioBien } from './linea.ts';
import {
  cuandoVuelva,
  ENCABEZADO_SIN_CONEXION,
  enDuda,
  estadoDeLaCopia,
  ingresarEnLaCopia,
  leerDeLaCopia,
  presentarEnLaCopia,
  quienVende,
  sigueAdentro,
  sinCopia,
  venderSinConexion,
} from './sinConexion.ts';
import { contarSinConfirmar, notarRespuesta, quitarSinConfirmar } from './sinConfirmar.ts';
import type { Terminal } from './terminal.ts';

/** A request while it is being served. */
interface Atencion {
  t: Terminal;
  p: Peticion;
  res: Response;
  intencion: Intencion;
  ruta: string;
  cuerpo: string | undefined;
  ingreso: Ingreso | undefined;
  /** Of a sale, also of one put on hold. It is the same at the main PC and here: that is why it arrives once. */
  idVenta: string;
  /** The sale on hold that is taken back. */
  espera: number;
  /** An earlier sending of the sale got no answer, and the copy couldn't make it either. */
  veniaEnDuda: boolean;
  /** Of reading: the screen has hung up. */
  senal: AbortSignal | undefined;
}

/** Enough for the owner of a removed register to get in, and see to its waiting sales. */
const PARA_ENTRAR: readonly Intencion[] = ['estado', 'contexto', 'ingresar', 'salir'];

export async function atender(t: Terminal, p: Peticion, res: Response): Promise<void> {
  const { intencion, ruta, espera = 0 } = leerCamino(p);
  const idVenta = idDeLaVenta(intencion, p);
  const ingreso = t.ingresos.de(tokenDe(p));
  if (t.cerrada) throw sinCopia();
  ponerMarca(t, res);

  // Repeated while it waits, it is the copy's sale: the main PC would price it anew.
  const yaEspera = intencion === 'vender' && situacionEnLaCola(t.cola, idVenta) === 'en camino';
  const veniaEnDuda = intencion === 'vender' && !yaEspera && estaEnDuda(t.cola, idVenta);
  const cuerpo = cuerpoDe(p);
  const senal = p.method === 'GET' ? alColgar(res) : undefined;
  const a: Atencion = { t, p, res, intencion, ruta, cuerpo, ingreso, idVenta, espera, veniaEnDuda, senal };
  if (yaEspera || !t.convieneProbar()) return atenderSinConexion(a, false);
  try {
    if (intencion === 'cerrar la caja') await vaciarLaCola(t);
    if (intencion === 'ver las esperas' || intencion === 'retomar') await antesQueNada(t.mandarEsperas());
    if (intencion === 'retomar') {
      const id = idEnLaPrincipal(t.cola, espera);
      if (id === null) return atenderSinConexion(a, false);
      a.ruta = rutaDeRetomar(id);
    }
    contestar(
      a,
      await (intencion === 'vender' ? mandarVenta(t.cola, idVenta, () => reenviar(a)) : reenviar(a)),
    );
  } catch (error) {
    if (senal?.aborted) return;
    if (error instanceof ErrorDeRed) {
      t.notarCorte();
      return atenderSinConexion(a, error.pudoLlegar);
    }
    const quitada = error instanceof Negativa && error.estado === 401;
    if (quitada && PARA_ENTRAR.includes(intencion) && t.copia.existe()) return atenderSinConexion(a, false);
    throw error;
  }
}

function idDeLaVenta(intencion: Intencion, p: Peticion): string {
  if (intencion === 'dejar en espera') return randomUUID();
  return intencion === 'vender' ? p.get('tvl-id-venta')?.slice(0, 60).trim() || randomUUID() : '';
}

function alColgar(res: Response): AbortSignal {
  const corte = new AbortController();
  res.once('close', () => corte.abort());
  return corte.signal;
}

/**
 * What the register answers by itself carries the main PC's last mark. A window that began without it would take the
 * return of the line for a restore, and have its sale refused.
 */
export function ponerMarca({ copia }: Terminal, res: Response): void {
  if (copia.meta.restaurada) res.set(ENCABEZADO_RESTAURADA, copia.meta.restaurada);
}

function cuerpoDe({ method, body }: Peticion): string | undefined {
  if (method === 'GET' || method === 'HEAD') return undefined;
  try {
    return JSON.stringify(body ?? {});
  } catch {
    // Nested deeper than it can be written.
    throw new ErrorUsuario('Llegaron datos incompletos.', 'Probá de nuevo.');
  }
}

// --- At the main PC ------------------------------------------------------------------------------

/** The money of a waiting sale is in the drawer, and not yet in the shift. */
async function vaciarLaCola(t: Terminal): Promise<void> {
  if (contarPendientes(t.cola) > 0) await t.revisar(true);
  if (contarPendientes(t.cola) + contarSinConfirmar(t.cola) === 0) return;
  throw new ErrorUsuario(
    'Todavía hay ventas sin conexión que no llegaron a la PC principal.',
    'Esperá unos segundos a que se manden y volvé a cerrar la caja.',
    409,
  );
}

async function reenviar({
  t,
  p,
  ruta,
  cuerpo,
  ingreso,
  idVenta,
  senal,
}: Atencion): Promise<RespuestaDeLaPrincipal> {
  const enviar = (token: string) =>
    t.pedir(p.method, ruta, {
      cuerpo,
      token,
      idVenta: idVenta || undefined,
      restaurada: p.get(ENCABEZADO_RESTAURADA),
      espera: esperaDe(t, `${p.method} ${ruta}`),
      senal,
    });
  if (!ingreso) return enviar(tokenDe(p));
  const respuesta = await enviar(ingreso.principal ?? (await sesionPrincipal(t, ingreso)));
  // A wrong PIN is a 401 too, and must count once.
  const vencio = respuesta.estado === 401 && motivoDe(respuesta) === noAutorizado().message;
  return vencio ? enviar(await sesionPrincipal(t, ingreso)) : respuesta;
}

/** Files, and what makes the main PC wait for a party outside or for a backup. */
const TARDAN = [
  /^\w+ \/api\/(importaciones|adjuntos|mercadopago|tiendas|celular|preventa)\b/i,
  /^GET .*\/exportar\b/i,
  /^(POST|PUT) \/api\/(nube|copias)\b/i,
  /^(POST|DELETE) .*\/(analizar|leer|calco|probar|reintentar|procesar)\b/i,
];

function esperaDe({ plazos }: Terminal, pedido: string): number {
  if (/^\w+ \/api\/mercadopago\/cobros/i.test(pedido)) return plazos.reenvioDeCobro;
  return TARDAN.some((cual) => cual.test(pedido)) ? plazos.reenvioLargo : plazos.reenvio;
}

async function sesionPrincipal(t: Terminal, ingreso: Ingreso): Promise<string> {
  const pedido: PedidoDeSesion = { usuarioId: ingreso.usuarioId, marcaPin: ingreso.marcaPin };
  const respuesta = await antesQueNada(
    t.pedir('POST', RUTAS.sesion, { cuerpo: JSON.stringify(pedido), espera: t.plazos.sesion }),
  );
  const { token } = datosDe(respuesta);
  if (!salioBien(respuesta) || typeof token !== 'string') throw t.ingresos.terminar(ingreso);
  ingreso.principal = token;
  return token;
}

/** Whatever becomes of a request that goes before the screen's own, that one was not done. */
async function antesQueNada<T>(pedido: Promise<T>): Promise<T> {
  try {
    return await pedido;
  } catch (error) {
    throw error instanceof ErrorDeRed ? new ErrorDeRed(error.message, false, error) : error;
  }
}

function contestar(a: Atencion, respuesta: RespuestaDeLaPrincipal): void {
  const { t, p, res, intencion, ingreso, idVenta } = a;
  const hayQueMirar = intencion === 'estado' || p.method === 'POST' || p.method === 'PATCH';
  const datos = hayQueMirar && salioBien(respuesta) && esJson(respuesta) ? datosDe(respuesta) : undefined;
  if (intencion === 'vender') {
    if (datos) t.ultimasVentas.anotar(idVenta, datos);
    siSePuede(() => {
      // A refused sale that was entered again.
      if (datos && situacionEnLaCola(t.cola, idVenta)) quitarPendiente(t.cola, idVenta);
      notarRespuesta(t.cola, idVenta, respuesta);
    });
  }
  if (datos && ingreso && intencion === 'dejar en espera') {
    const espera = leerEspera(campos(p.body), ingreso.usuarioId);
    siSePuede(() => anotarEspera(t.cola, idVenta, espera, idDe(datos.id)));
  }
  if (intencion === 'retomar' && (datos || respuesta.estado === 404)) {
    siSePuede(() => quitarEspera(t.cola, a.espera));
  }
  if (datos && intencion === 'salir') t.ingresos.olvidar(tokenDe(p));
  let propia: object | undefined;
  if (datos && intencion === 'estado') propia = { ...datos, puesto: t.estado() };
  else if (intencion === 'ver las esperas' && salioBien(respuesta))
    propia = completarEsperas(t.cola, JSON.parse(respuesta.cuerpo.toString()));
  else if (datos)
    propia =
      t.ingresos.registrarIngreso(datos, 'principal') ?? (ingreso && t.ingresos.registrarPin(ingreso, datos));

  res.status(respuesta.estado);
  for (const [nombre, valor] of Object.entries(
    elegirEncabezados(respuesta.encabezados, ENCABEZADOS_PANTALLA),
  )) {
    res.setHeader(nombre, valor);
  }
  res.end(propia ? JSON.stringify(propia) : respuesta.cuerpo);
}

// --- In the copy ---------------------------------------------------------------------------------

/** `pudoLlegar`: the main PC may have done it already. */
async function atenderSinConexion(a: Atencion, pudoLlegar: boolean): Promise<void> {
  const { t, res, intencion, ingreso, idVenta } = a;
  res.set(ENCABEZADO_SIN_CONEXION, '1');
  if (intencion === 'cambiar' || intencion === 'cerrar la caja') {
    throw pudoLlegar ? enDuda() : t.copia.existe() ? cuandoVuelva() : sinCopia();
  }
  if (!HACEN.includes(intencion)) return enLaCopia(a);

  const cobrada = ingreso && t.ultimasVentas.cobrada(idVenta);
  if (cobrada) return void res.status(201).json(cobrada);
  // Paid in another way, the copy would take it, and the main PC would keep the first.
  if (a.veniaEnDuda) throw enDuda();
  try {
    await enLaCopia(a);
  } catch (error) {
    if (!pudoLlegar) throw error;
    if (intencion === 'retomar') siSePuede(() => anotarRetomada(t.cola, a.espera));
    throw enDuda();
  }
}

/** What a register can do by itself, and the main PC may have done already. */
const HACEN: readonly Intencion[] = ['vender', 'dejar en espera', 'retomar'];

function enLaCopia(a: Atencion): Promise<void> {
  const { t, p, intencion, ingreso } = a;
  return t.copia.usar((copia) => {
    if (!copia || t.cerrada) throw sinCopia();
    if (ingreso && !['estado', 'ingresar', 'salir'].includes(intencion)) {
      if (!sigueAdentro(copia, ingreso)) throw t.ingresos.terminar(ingreso);
      presentarEnLaCopia(copia, ingreso, p);
    }
    return conPuesto(t.datos.puestoId, () => contestarLaCopia(a, copia));
  });
}

/** No change of the copy is offered for undoing: at the main PC its number is another's. */
async function contestarLaCopia(a: Atencion, copia: CopiaAbierta): Promise<void> {
  const { t, p, res, ingreso } = a;
  switch (a.intencion) {
    case 'estado':
      res.json({ ...estadoDeLaCopia(copia), puesto: t.estado() });
      return;
    case 'ingresar':
      res.json(t.ingresos.registrarIngreso(ingresarEnLaCopia(copia, campos(p.body)), 'local'));
      return;
    case 'salir':
      if (!ingreso) throw noAutorizado();
      t.ingresos.olvidar(ingreso.token);
      res.json({ ok: true });
      return;
    case 'vender': {
      const venta = venderSinConexion(copia, t.cola, a.idVenta, p);
      t.copia.marcarVencida();
      quitarSinConfirmar(t.cola, a.idVenta);
      res.status(201).json(venta);
      return;
    }
    case 'ver las esperas':
      quienVende(copia, p);
      res.json(listarEsperas(t.cola));
      return;
    case 'dejar en espera': {
      const espera = leerEspera(campos(p.body), quienVende(copia, p).id);
      res.status(201).json({ id: anotarEspera(t.cola, a.idVenta, espera) });
      return;
    }
    case 'retomar': {
      quienVende(copia, p);
      const espera = retomarEspera(t.cola, a.espera);
      if (!espera) throw cuandoVuelva();
      res.json(espera);
      return;
    }
    default:
      p[PUESTO_DEL_PEDIDO] = t.datos.puestoId;
      return leerDeLaCopia(copia, a.ruta, p, res);
  }
}
