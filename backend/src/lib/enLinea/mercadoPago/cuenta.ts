/** The link to the shop's account, each till's Point and its printed sign. Nothing is stored before the service agrees. */
import { isDeepStrictEqual } from 'node:util';
import { texto } from '#shared/formato.ts';
import { problemaDireccionMp, type TerminalMp } from '#shared/mercadoPago.ts';
import type { Base } from '../../../db/conexion.ts';
import { transaccion } from '../../../db/sql.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import { type Campos, textoONulo } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';
import { servicioDisponible } from '../../nucleo/servicioEnLinea.ts';
import { conEnlace, FalloDeTercero, sinLeer } from '../terceros.ts';
import {
  type Conexion,
  cambiarMp,
  claveCaja,
  deEstaCaja,
  leerConexion,
  leerModo,
  leerMp,
  leerTerminal,
  nombreCaja,
  numeroCaja,
} from './ajuste.ts';
import { pedir } from './cliente.ts';

export type EstadoMercadoPago = Awaited<ReturnType<typeof estadoMercadoPago>>;

const SIN_NOTICIAS: Conexion = { habilitado: false, conectado: false, cuenta: null, prueba: false };

/** As the service has it or, when that can't be learnt, as it was last. */
export async function estadoMercadoPago(db: Base) {
  const informe = await pedir(db, '/estado', { segundos: 25, leer: leerInforme }).catch((error) => {
    if (!(error instanceof FalloDeTercero)) throw error;
  });
  if (informe && !isDeepStrictEqual(informe.conexion, leerMp(db).ultimo)) {
    cambiarMp(db, () => ({ ultimo: informe.conexion }));
  }
  const ajuste = leerMp(db);
  return {
    ...deEstaCaja(ajuste),
    ...(ajuste.ultimo ?? SIN_NOTICIAS),
    ultimoIntento: informe?.ultimoIntento ?? null,
    problemaLocal: informe?.problemaLocal ?? null,
    sinConexion: !informe,
  };
}

function leerInforme(cuerpo: Campos) {
  const conexion = leerConexion(cuerpo);
  const { ultimoIntento, problemaLocal } = cuerpo;
  return (
    conexion && {
      conexion,
      ultimoIntento: textoONulo(ultimoIntento),
      problemaLocal: textoONulo(problemaLocal),
    }
  );
}

const refrescos = new WeakMap<Base, number>();

/** So that the till learns of an account that was linked or lost elsewhere. It shows at the next request. */
export function refrescarMpDeFondo(db: Base, cadaMinutos = 10): void {
  if (!servicioDisponible(db) || !funcionesActivas(db).has('mercado_pago')) return;
  const ultimo = refrescos.get(db);
  if (ultimo !== undefined && Date.now() - ultimo < cadaMinutos * 60_000) return;
  refrescos.set(db, Date.now());
  // Nobody waits for it, and the stored state stands until the next one.
  estadoMercadoPago(db).catch(() => {});
}

/** The account is linked once its holder agrees at the answer's `url`. */
export async function conectarMercadoPago(db: Base, { direccion }: Campos) {
  controlarDireccion(direccion);
  return pedir(db, '/conectar', { metodo: 'POST', datos: { direccion }, leer: conEnlace });
}

export async function corregirDireccionMp(db: Base, { direccion }: Campos) {
  controlarDireccion(direccion);
  await pedir(db, '/direccion', { metodo: 'POST', datos: { direccion }, segundos: 25, leer: sinLeer });
  return estadoMercadoPago(db);
}

function controlarDireccion(direccion: unknown): void {
  const problema = problemaDireccionMp(direccion);
  if (problema) throw new ErrorUsuario(problema);
}

export async function desconectarMercadoPago(db: Base, usuarioId: number): Promise<void> {
  await pedir(db, '/desconectar', { metodo: 'POST', leer: sinLeer });
  transaccion(db, () => {
    cambiarMp(db, ({ ultimo }) => ({
      ultimo: { habilitado: true, prueba: false, ...ultimo, conectado: false, cuenta: null },
    }));
    registrar(db, {
      usuarioId,
      accion: 'modificar',
      entidad: 'mercado_pago',
      descripcion: 'Desconectó la cuenta de Mercado Pago',
    });
  });
}

/** Either may come alone. */
export function guardarModoMp(db: Base, datos: Campos): void {
  const modo = leerModo(datos.modo);
  if (datos.modo !== undefined && !modo) throw new ErrorUsuario('Elegí cómo paga el cliente.');
  cambiarMp(db, (actual) => ({
    modo: modo ?? actual.modo,
    ...(datos.tarjetasConPoint !== undefined && {
      tarjetas: { ...actual.tarjetas, [claveCaja()]: Boolean(datos.tarjetasConPoint) },
    }),
  }));
}

export function terminalesMp(db: Base): Promise<TerminalMp[]> {
  return pedir(db, '/terminales', {
    leer: ({ terminales }) => (Array.isArray(terminales) ? terminales : undefined),
  });
}

/** Without an id, this till is left without one. */
export async function elegirPointMp(db: Base, datos: Campos): Promise<void> {
  const id = texto(datos.id).trim();
  const caja = claveCaja();
  if (id === '') return cambiarMp(db, ({ points: { [caja]: _, ...points } }) => ({ points }));

  const ruta = `/terminales/${paraLaRuta(id)}/preparar`;
  const point = await pedir(db, ruta, { metodo: 'POST', leer: leerTerminal });
  cambiarMp(db, ({ points, tarjetas }) => ({
    points: { ...points, [caja]: point },
    tarjetas: { ...tarjetas, [caja]: true },
  }));
}

export async function cartelMp(db: Base): Promise<{ caja: string; qr: string }> {
  const caja = nombreCaja(db);
  const ruta = `/cajas/${numeroCaja()}/cartel?nombre=${paraLaRuta(caja)}`;
  const qr = await pedir(db, ruta, { leer: (cuerpo) => textoONulo(cuerpo.qr) });
  if (!qr) throw new ErrorUsuario('Mercado Pago no mandó el QR de esta caja.', 'Probá de nuevo en un rato.');
  return { caja, qr };
}

/** Through bytes, since half a character can't be encoded. */
const paraLaRuta = (escrito: string) => encodeURIComponent(Buffer.from(escrito).toString());
