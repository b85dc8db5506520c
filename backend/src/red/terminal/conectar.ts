/** How a new PC finds the main PC and pairs with it. */

import { createSocket } from 'node:dgram';
import { networkInterfaces } from 'node:os';
import { soloDigitos, texto } from '#shared/formato.ts';
import { leerJson } from '../../lib/nucleo/ajustes.ts';
import { campos, idDe } from '../../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../../lib/nucleo/errores.ts';
import { claveDeEmparejar, codigoVerificacion, descifrar, EXTRA_DE_EMPAREJAR, nuevoPar } from '../cifrado.ts';
import { MENSAJE_BUSCAR, RUTAS } from '../protocolo.ts';
import { type Destino, destinoDe, type Enlace } from './enlace.ts';
import { ACTUALIZA_LA_PRINCIPAL, PRINCIPAL_ANTERIOR, pedirEnClaro } from './linea.ts';
import type { PrincipalEncontrada } from './tipos.ts';

/**
 * Pairs the general broadcast address with the directed one of every external IPv4 interface, so
 * that a PC on several networks asks on each of them. Loopback and IPv6 entries are dropped.
 */
export function direccionesDeDifusion(interfaces = networkInterfaces()): string[] {
  const dirigidas = Object.values(interfaces)
    .flatMap((direcciones) => direcciones ?? [])
    .filter(({ family, internal }) => family === 'IPv4' && !internal)
    .map(({ address, netmask }) => {
      const mascara = netmask.split('.').map(Number);
      const octetos = address.split('.').map((octeto, i) => (Number(octeto) | ~(mascara[i] ?? 255)) & 255);
      return octetos.join('.');
    });
  // Two interfaces on one network give the same address, which the Set keeps once.
  return [...new Set(['255.255.255.255', ...dirigidas])];
}

/** The main PCs that answer in time, in the order in which they were first heard. */
export function buscarPrincipales(
  puertoBusqueda: number,
  destinos: readonly string[] = direccionesDeDifusion(),
  espera = 1500,
): Promise<PrincipalEncontrada[]> {
  // Port 0 means no search: the list is empty at once and no socket is opened.
  if (!puertoBusqueda) return Promise.resolve([]);
  const encontradas = new Map<string, PrincipalEncontrada>();
  const socket = createSocket('udp4');
  socket.on('message', (mensaje, { address }) => {
    const anuncio = campos(leerJson(mensaje.toString()));
    // The address is the packet's real sender; only the port is taken from the announcement.
    const encontrada = leerSaludo(anuncio, destinoDe(address, anuncio.puerto));
    // A PC may answer more than one of the broadcasts. Keyed by address and port it stays one
    // entry, and a Map keeps the place of the first answer when the value is replaced.
    if (encontrada) encontradas.set(`${address}:${encontrada.puerto}`, encontrada);
  });
  socket.bind(() => {
    // Only a bound socket can be given this option, and without it the system refuses to send to a
    // broadcast address.
    socket.setBroadcast(true);
    // A network that can't be reached says nothing about the others.
    for (const destino of destinos) socket.send(MENSAJE_BUSCAR, puertoBusqueda, destino, () => {});
  });
  return new Promise((listo) => {
    const terminar = () => {
      clearTimeout(reloj);
      socket.close();
      listo([...encontradas.values()]);
    };
    const reloj = setTimeout(terminar, espera);
    // A socket error ends the search early with whatever was found, so the promise never rejects.
    // Clearing the timer keeps the socket from being closed twice.
    socket.once('error', terminar);
  });
}

/** Asks an address that somebody typed: a list of one, or of none. */
export async function saludar(destino: Destino | undefined): Promise<PrincipalEncontrada[]> {
  const encontrada = destino && leerSaludo(await pedirEnClaro(destino, RUTAS.hola, 3000), destino);
  return encontrada ? [encontrada] : [];
}

/**
 * Only the number 1 in tvl counts as a greeting. destino is spread last, so the result holds the
 * address that was reached.
 */
function leerSaludo(saludo: unknown, destino: Destino | undefined): PrincipalEncontrada | undefined {
  const { tvl, comercio, equipo } = campos(saludo);
  return tvl === 1 && destino ? { comercio: texto(comercio), equipo: texto(equipo), ...destino } : undefined;
}

/** Leaves a register waiting for the owner at the main PC, and gives what this PC must keep to be that register. */
export async function emparejarCon(destino: Destino, codigo: string, nombre: string): Promise<Enlace> {
  const { privada, publica } = nuevoPar();
  const respuesta = await pedirEnClaro(destino, RUTAS.emparejar, 5000, { codigo, nombre, publica });
  const { puestoId, suya, claveCifrada, comercio, equipo } = leerEmparejada(respuesta);
  let clave: Buffer;
  try {
    const envoltorio = claveDeEmparejar(privada, suya, soloDigitos(codigo));
    clave = descifrar(envoltorio, Buffer.from(claveCifrada, 'base64'), EXTRA_DE_EMPAREJAR);
  } catch {
    throw sinClave();
  }
  // These 32 bytes become the 64 hex digits that leerEnlace demands; any other length would save a
  // link that can't be read back.
  if (clave.length !== 32) throw sinClave();
  return {
    ...destino,
    puestoId,
    clave: clave.toString('hex'),
    nombre: nombre.trim() || `Caja ${puestoId + 1}`,
    comercio,
    equipo,
    conectada: new Date().toISOString(),
    verificacion: codigoVerificacion(publica, suya),
  };
}

const sinClave = () =>
  new ErrorUsuario(
    'No se pudo conectar la caja.',
    'Pedí un código nuevo en la PC principal y probá de nuevo.',
  );

/**
 * The order of the checks picks the message: no answer at all, then a refusal in the main PC's own
 * words, then an answer without the key fields.
 */
function leerEmparejada(respuesta: unknown) {
  if (respuesta === undefined) {
    throw new ErrorUsuario(
      'No hay respuesta de la PC principal.',
      'Revisá que esté prendida, con Torvelo abierto y "Varias cajas" prendido.',
    );
  }
  const datos = campos(respuesta);
  const puestoId = idDe(datos.puestoId);
  // Written as a negation so that NaN is refused too, which puestoId <= 0 would let through.
  if (datos.error || !(puestoId > 0)) {
    const { mensaje, comoSeguir } = campos(datos.error);
    throw new ErrorUsuario(texto(mensaje) || 'No se pudo conectar.', texto(comoSeguir) || undefined);
  }
  const suya = texto(datos.publica);
  const claveCifrada = texto(datos.claveCifrada);
  if (!suya || !claveCifrada) {
    throw new ErrorUsuario(PRINCIPAL_ANTERIOR, `${ACTUALIZA_LA_PRINCIPAL} Después conectá la caja.`);
  }
  return { puestoId, suya, claveCifrada, comercio: texto(datos.comercio), equipo: texto(datos.equipo) };
}
