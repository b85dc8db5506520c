/** How the shop speaks to the stores: through the online service, which holds its accounts. */
import { texto } from '#shared/formato.ts';
import type { Campos } from '#shared/tablas.ts';
import { esTienda, type Tienda } from '#shared/tiendas.ts';
import type { Base } from '../../../db/conexion.ts';
import { ErrorUsuario, mensajeDe } from '../../nucleo/errores.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';
import { registro } from '../../nucleo/registro.ts';
import { estaRestaurando } from '../../nucleo/restaurando.ts';
import { servicioDisponible } from '../../nucleo/servicioEnLinea.ts';
import { clienteDe, type Frase } from '../terceros.ts';

const OTRO_FALLO: Frase = [
  'No se pudo hacer con la tienda.',
  'Probá de nuevo en un rato. Si sigue igual, pedí ayuda.',
];

const suError = (error: string | undefined): Frase | undefined => (error ? [error] : undefined);

export const { pedir } = clienteDe({
  prefijo: '/api/v1/tiendas',
  segundos: 40,
  dondeSeManeja: 'Las tiendas online se manejan desde la PC principal del comercio.',
  sinConexion: [
    'No hay conexión con el servicio de Torvelo.',
    'Revisá internet y probá de nuevo. Las ventas del local siguen igual.',
  ],
  rechazos: {
    503: (error = 'La conexión con la tienda todavía no está habilitada.') => [
      error,
      'Escribinos y la activamos.',
    ],
    409: (error = 'Falta conectar la tienda.') => [error, 'Se conecta en Configuración → Tiendas online.'],
    400: suError,
    422: suError,
    502: (error = 'La tienda no respondió bien.') => [error, 'Probá de nuevo en un rato.'],
  },
  otroFallo: OTRO_FALLO,
});

export function leerTienda(valor: unknown): Tienda {
  if (!esTienda(valor)) throw new ErrorUsuario('Esa tienda no existe.');
  return valor;
}

/** Whether what is done without anybody asking may go on now. */
export function puedeTrabajar(db: Base): boolean {
  return (
    db.open && servicioDisponible(db) && !estaRestaurando(db) && funcionesActivas(db).has('tiendas_online')
  );
}

/** Logs the failure of a run that the next turn repeats, and gives it as a sentence for whoever was waiting. */
export function anotarProblema(que: string, error: unknown): string {
  registro.info(`${que}: ${mensajeDe(error)}`);
  return error instanceof ErrorUsuario ? error.message : `${que}.`;
}

/** One of a store's ids, which come as text or as numbers; empty when there is none. */
export function idDeTienda(valor: unknown): string {
  return typeof valor === 'boolean' ? '' : texto(valor);
}

/** How a store names a listing. */
export interface IdsDePublicacion {
  extProducto: string;
  extVariante: string;
}

export function idsDePublicacion({ extProducto, extVariante }: Campos): IdsDePublicacion {
  return { extProducto: idDeTienda(extProducto), extVariante: idDeTienda(extVariante) };
}
