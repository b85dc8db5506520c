import {
  NOMBRE_TIENDA,
  TIENDAS_HORAS_LECTURA,
  TIENDAS_MINUTOS_STOCK,
  TIENDAS_MINUTOS_VENTAS,
} from '#shared/tiendas.ts';
import type { Base } from '../../../db/conexion.ts';
import { programarEnLinea } from '../../nucleo/periodico.ts';
import { leerAjustes, tiendasConectadas } from './ajustes.ts';
import { anotarProblema, puedeTrabajar } from './cliente.ts';
import { refrescarEstado } from './cuentas.ts';
import { leerPublicaciones } from './publicaciones.ts';
import { sincronizarTiendas } from './sincronizar.ts';
import { traerVentasTiendas } from './traer.ts';

/** Brings the stores' orders and keeps their listings fresh, each on its own clock. */
export function programarTiendas(db: Base): () => void {
  const ventas = { nombre: 'la búsqueda de ventas online', cadaMs: TIENDAS_MINUTOS_VENTAS * 60_000 };
  const stock = {
    nombre: 'la puesta al día de las tiendas',
    primeraMs: 50_000,
    cadaMs: TIENDAS_MINUTOS_STOCK * 60_000,
  };
  const relojes = [
    programarEnLinea(db, ventas, () => traerVentasTiendas(db)),
    programarEnLinea(db, stock, () => ponerAlDia(db)),
  ];
  return () => {
    for (const detener of relojes) detener();
  };
}

export async function ponerAlDia(db: Base): Promise<void> {
  if (!puedeTrabajar(db)) return;
  await refrescarEstado(db);
  for (const tienda of tiendasConectadas(db)) {
    const leida = Date.parse(leerAjustes(db).ultimaLectura[tienda] ?? '');
    // Either way: a clock that ran ahead would otherwise keep it from being read until that day.
    if (Math.abs(Date.now() - leida) <= TIENDAS_HORAS_LECTURA * 3_600_000) continue;
    await leerPublicaciones(db, tienda).catch((error) =>
      anotarProblema(`No se pudo leer lo publicado en ${NOMBRE_TIENDA[tienda]}`, error),
    );
  }
  // What was just read lacks what the stores sold since, and a sync that knew nothing of it would offer it again.
  await traerVentasTiendas(db);
  await sincronizarTiendas(db);
}
