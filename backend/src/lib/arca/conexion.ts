/*
 * Chooses the service that authorises vouchers, from the options and the saved configuration, and
 * tries out the connection to it. The trial stops if some setting is lacking; otherwise it calls
 * the chosen service and words its answer as a message. Success or failure, the result is both
 * saved in the configuration and returned.
 */
import { CONSUMIDOR_FINAL, letraPara, nombreDeTipo, tipoComprobante } from '#shared/arca.ts';
import { soloDigitos } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { leerComercio } from '../nucleo/comercio.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { vigilarBase } from '../nucleo/restaurando.ts';
import {
  faltaParaFacturar,
  guardarConfigArca,
  leerConfigArca,
  opcionesFacturacion,
  sinAmbiente,
} from './configuracion.ts';
import { SimuladorArca } from './simulador.ts';
import { mensajeDeError, type ServicioArca } from './tipos.ts';
import { WebServiceArca } from './webservice.ts';

/** Who authorises this business's vouchers now. */
export function servicio(db: Base): ServicioArca {
  const opciones = opcionesFacturacion(db);
  // A service given in the options goes first: environment, certificate and key are then not
  // looked at.
  if (opciones.servicio) return opciones.servicio;
  const { ambiente, certificadoPem, clavePem } = leerConfigArca(db);
  if (ambiente === 'simulador') {
    if (!opciones.desarrollo) throw sinAmbiente();
    return new SimuladorArca(db);
  }
  const cuit = soloDigitos(leerComercio(db)?.cuit ?? '');
  if (!certificadoPem || !clavePem || !cuit) {
    throw new ErrorUsuario(
      'Falta conectar Torvelo con ARCA.',
      'En Configuración → Factura electrónica están los pasos.',
    );
  }
  return new WebServiceArca(db, { ambiente, cuit, certificadoPem, clavePem });
}

export interface Prueba {
  bien: boolean;
  mensaje: string;
}

/** Never fails: what went wrong is its result. */
export async function probarConexion(db: Base): Promise<Prueba> {
  const sigue = vigilarBase(db);
  // `conectar` is async, so even what `servicio` throws before any request arrives here as a
  // rejection.
  const prueba = await conectar(db).then(
    (mensaje) => ({ bien: true, mensaje }),
    (error) => ({ bien: false, mensaje: mensajeDeError(error) }),
  );
  // The database may have changed during the wait: the result is then returned but not saved.
  if (sigue()) guardarConfigArca(db, { ultimaPrueba: { fecha: new Date().toISOString(), ...prueba } });
  return prueba;
}

async function conectar(db: Base): Promise<string> {
  const falta = faltaParaFacturar(db);
  const { puntoVenta } = leerConfigArca(db);
  if (falta.length > 0 || !puntoVenta) throw new ErrorUsuario(`Falta completar: ${falta.join(', ')}.`);
  // The invoice this shop would give a final consumer: the number reported belongs to that type
  // alone.
  const tipo = tipoComprobante(letraPara(leerComercio(db)?.condicionIva, CONSUMIDOR_FINAL), 'factura');
  const arca = servicio(db);
  await arca.probar();
  const ultimo = await arca.ultimoAutorizado(puntoVenta, tipo);
  // 0 announces number 1 as the first; 12 is reported as the last one.
  return ultimo > 0
    ? `Conectado. La última ${nombreDeTipo(tipo)} del punto de venta ${puntoVenta} es la N.º ${ultimo}.`
    : `Conectado. Todavía no hay ninguna ${nombreDeTipo(tipo)} en el punto de venta ${puntoVenta}: la primera va a ser la N.º 1.`;
}
