import { setTimeout } from 'node:timers/promises';
import { texto } from '#shared/formato.ts';
import type { Config } from '../../../config.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, nombre, sql } from '../../../db/sql.ts';
import { deAUna } from '../../nucleo/deAUna.ts';
import { type Campos, campos, idDe, listaDe } from '../../nucleo/entrada.ts';
import { mensajeDe } from '../../nucleo/errores.ts';
import { registro } from '../../nucleo/registro.ts';
import { crearRespiro } from '../../nucleo/respiro.ts';
import { seRestauroDesde, vigilarBase } from '../../nucleo/restaurando.ts';
import { falloDe, llamarAlServicio } from '../../nucleo/servicioEnLinea.ts';
import { claveDe, porQueNoVale } from '../../nucleo/telefonos/vinculos.ts';
import { obtenerFilaUsuario } from '../../nucleo/usuarios.ts';
import { guardarDatosCliente } from './clientes.ts';
import { guardarInformeChofer } from './informes.ts';
import { cargarPedidoCelular, rechazarPedidoCelular } from './pedidos.ts';
import { anotarRechazo } from './remitente.ts';
import { descifrarPedido } from './sobre.ts';
import {
  buscarVinculo,
  cambiarPreventa,
  leerPreventa,
  PREVENTA,
  puede,
  servicioDeCelulares,
  type Vinculo,
} from './vinculos.ts';

interface Recibido {
  /** Acknowledged, whatever came of them. */
  tomados: number;
  /** Of the presellers' messages. */
  cargados: number;
}

/** Takes in what waits at the service. Gives nothing when it got no answer to go through; never fails. */
export const recibirMensajes = deAUna(async (db): Promise<Recibido | undefined> => {
  const sigue = vigilarBase(db);
  try {
    const config = sigue() && servicioDeCelulares(db);
    return config && leerPreventa(db).vinculos.length > 0 ? await recibir(db, config, sigue) : undefined;
  } catch (error) {
    registro.info(`No se pudieron traer los pedidos de los preventistas: ${mensajeDe(error)}`);
    return undefined;
  }
});

const PACIENCIA_MS = 3000;

/** The same for somebody who is about to decide on it. From a slow service it comes when it comes. */
export const alcanzarMensajes = (db: Base): Promise<unknown> =>
  Promise.race([recibirMensajes(db, true), setTimeout(PACIENCIA_MS, undefined, { ref: false })]);

const informes = new WeakMap<Base, number>();

/** The drivers' reports that the last answer of the service brought. */
export function informesTraidos(db: Base): number {
  return informes.get(db) ?? 0;
}

async function recibir(db: Base, config: Config, sigue: () => boolean): Promise<Recibido | undefined> {
  const mensajes = await mensajesEnEspera(config);
  const respirar = crearRespiro();
  const cuenta = { pedido: 0, informe: 0, nada: 0 };
  const tomados: number[] = [];

  for (const sellado of mensajes) {
    await respirar();
    if (!sigue()) return undefined;
    const abierto = abrir(db, sellado);
    try {
      if (abierto) cuenta[atender(db, abierto.vinculo, abierto.mensaje, sellado)]++;
      tomados.push(sellado.id);
    } catch (error) {
      // The fault is ours: the message stays at the service for the next pull.
      registro.info(`No se pudo cargar lo que mandó un celular: ${mensajeDe(error)}`);
    }
  }

  if (tomados.length > 0) {
    // If the service doesn't hear it they come again, and are known.
    await llamarAlServicio(config, 'POST', `${PREVENTA.api}/pedidos/tomados`, { ids: tomados }).catch(
      () => {},
    );
  }
  if (!sigue()) return undefined;
  cambiarPreventa(db, () => ({ ultimaBusqueda: new Date().toISOString() }));
  informes.set(db, cuenta.informe);
  return { tomados: tomados.length, cargados: cuenta.pedido };
}

interface Sellado {
  id: number;
  vinculoId: number;
  ref: unknown;
  datos: string;
}

async function mensajesEnEspera(config: Config): Promise<Sellado[]> {
  const respuesta = await llamarAlServicio(config, 'GET', `${PREVENTA.api}/pedidos`);
  if (!respuesta.ok) throw new Error(falloDe(respuesta));
  const { pedidos } = respuesta.cuerpo;
  if (!Array.isArray(pedidos)) throw new Error('El servicio respondió sin la lista');
  return pedidos
    .map(campos)
    .map(({ id, vinculoId, ref, datos }) => ({
      id: idDe(id),
      vinculoId: idDe(vinculoId),
      ref,
      datos: texto(datos),
    }))
    .filter(({ id }) => id > 0);
}

function abrir(db: Base, { vinculoId, datos }: Sellado): { vinculo: Vinculo; mensaje: Campos } | undefined {
  const vinculo = buscarVinculo(db, vinculoId);
  const clave = vinculo && claveDe(db, vinculo);
  try {
    return clave && { vinculo, mensaje: campos(descifrarPedido(clave, vinculoId, datos)) };
  } catch {
    // It isn't this phone's, or it was damaged: it never will open.
    return undefined;
  }
}

/** What the message brought. It throws only for a fault of ours. */
function atender(
  db: Base,
  vinculo: Vinculo,
  mensaje: Campos,
  sellado: Sellado,
): 'pedido' | 'informe' | 'nada' {
  const persona = obtenerFilaUsuario(db, vinculo.usuarioId);
  const esPedido = vinculo.tipo === 'preventista' && !mensaje.datosCliente;
  if (!persona) {
    const motivo = 'La copia que se restauró no tenía a esa persona.';
    if (esPedido) anotarRechazo(db, { persona: { nombre: 'alguien' } }, 'pedido', motivo);
    return 'nada';
  }
  const de = { vinculoId: vinculo.id, persona, mensajeId: sellado.id };
  const pedido = { ...mensaje, items: sinArticulosDeOtros(db, mensaje), ref: sellado.ref };

  const noVale =
    porQueNoVale(vinculo, persona, puede(persona, vinculo.tipo)) ??
    (esParaOtro(db, mensaje) ? 'La copia que se restauró no tenía a su cliente.' : undefined);
  if (noVale) {
    if (esPedido) rechazarPedidoCelular(db, de, pedido, noVale);
    return 'nada';
  }
  if (esPedido) return cargarPedidoCelular(db, de, pedido) === undefined ? 'nada' : 'pedido';
  if (vinculo.tipo === 'chofer' && mensaje.parada) {
    return guardarInformeChofer(db, de, campos(mensaje.parada), mensaje.creado) ? 'informe' : 'nada';
  }
  guardarDatosCliente(db, de, campos(mensaje.datosCliente));
  return 'nada';
}

// --- After a restore, which gives ids out again --------------------------------------------------

const esParaOtro = (db: Base, mensaje: Campos) =>
  esDeOtro(db, mensaje, 'clientes', mensaje.clienteId) ||
  esDeOtro(db, mensaje, 'clientes', campos(mensaje.datosCliente).clienteId) ||
  esDeOtro(db, mensaje, 'hojas_ruta', campos(mensaje.parada).hojaId);

const sinArticulosDeOtros = (db: Base, mensaje: Campos) =>
  listaDe(mensaje.items).map((item) =>
    esDeOtro(db, mensaje, 'variantes', item.varianteId) ? { ...item, varianteId: null } : item,
  );

/** Whether the row is newer than the restore, and the catalogue by which the phone named it older. */
function esDeOtro(
  db: Base,
  { segun }: Campos,
  tabla: 'clientes' | 'variantes' | 'hojas_ruta',
  id: unknown,
): boolean {
  const catalogo = texto(segun);
  if (!catalogo || !seRestauroDesde(db, catalogo)) return false;
  // The stops of a sheet are made anew until it leaves.
  const desde = tabla === 'hojas_ruta' ? 'salida' : 'creado';
  const instante = dato<string | null>(
    db,
    sql`SELECT ${nombre(desde)} FROM ${nombre(tabla)} WHERE id = ${idDe(id)}`,
  );
  return !seRestauroDesde(db, instante ?? '');
}
