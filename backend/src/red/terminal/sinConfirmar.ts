/**
 * The sales that a till set aside after a 504: charged, and perhaps at the main PC. The till sends them again; they are
 * kept here because a window remembers nothing once the program closes.
 */

import { texto } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, ejecutar, filas, sql } from '../../db/sql.ts';
import { leerJson } from '../../lib/nucleo/ajustes.ts';
import { type Campos, campos, centavosDe } from '../../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../../lib/nucleo/errores.ts';
import { ventaComoJson } from '../../lib/ventas/mostrador.ts';
import type { RespuestaDeLaPrincipal } from '../cifrado.ts';
import { motivoDe, salioBien } from './linea.ts';
import type { VentaSinConfirmar } from './tipos.ts';

export const TABLA_SIN_CONFIRMAR = `
  CREATE TABLE IF NOT EXISTS sin_confirmar (
    id_local TEXT PRIMARY KEY,
    fecha TEXT NOT NULL,
    total_centavos INTEGER NOT NULL,
    datos TEXT NOT NULL,
    error TEXT)`;

export function contarSinConfirmar(cola: Base): number {
  return dato<number>(cola, sql`SELECT COUNT(*) FROM sin_confirmar`) ?? 0;
}

export function listarSinConfirmar(cola: Base): VentaSinConfirmar[] {
  return filas<Pick<VentaSinConfirmar, 'id' | 'fecha' | 'totalCentavos' | 'error'> & { datos: string }>(
    cola,
    sql`SELECT id_local AS id, fecha, total_centavos AS totalCentavos, error, datos FROM sin_confirmar ORDER BY rowid`,
  ).map(({ datos, ...venta }) => {
    const { articulos, cuerpo, borrador } = campos(leerJson(datos));
    return {
      ...venta,
      articulos: Array.isArray(articulos) ? articulos.map(texto) : [],
      cuerpo: campos(cuerpo),
      borrador,
    };
  });
}

/** Whoever is signed in when the line returns sends it, and it is still `usuarioId` who sold it. */
export function dejarSinConfirmar(cola: Base, id: string, usuarioId: number, datos: Campos): void {
  const { articulos, borrador } = datos;
  const cuerpo = campos(datos.cuerpo);
  const total = centavosDe(cuerpo.totalMostradoCentavos);
  const json = ventaComoJson({ articulos, borrador, cuerpo: { vendedorId: usuarioId, ...cuerpo } });
  if (!json || Number.isNaN(total) || !Array.isArray(cuerpo.items)) {
    throw new ErrorUsuario('Faltan datos de la venta.');
  }
  ejecutar(
    cola,
    sql`INSERT OR REPLACE INTO sin_confirmar (id_local, fecha, total_centavos, datos)
        VALUES (${id}, ${new Date().toISOString()}, ${total}, ${json})`,
  );
}

/** The main PC's answer to any sale, which may be one of these. A 401 is about whoever sent it. */
export function notarRespuesta(cola: Base, id: string, respuesta: RespuestaDeLaPrincipal): void {
  if (salioBien(respuesta)) quitarSinConfirmar(cola, id);
  else if (respuesta.estado < 500 && respuesta.estado !== 401) {
    ejecutar(cola, sql`UPDATE sin_confirmar SET error = ${motivoDe(respuesta)} WHERE id_local = ${id}`);
  }
}

export function quitarSinConfirmar(cola: Base, id: string): void {
  ejecutar(cola, sql`DELETE FROM sin_confirmar WHERE id_local = ${id}`);
}
