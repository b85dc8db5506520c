/** What must hold of a shop's network, whatever failed. It is read from the files, as a PC that starts would find them. */

import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { unirAlas } from '#servidor/alas.ts';
import { type Base, registrarFunciones } from '#servidor/db/conexion.ts';
import { filas, sql } from '#servidor/db/sql.ts';
import { leerStock } from '#servidor/lib/catalogo/stock.ts';
import type { VentaEnEspera } from '#servidor/lib/ventas/mostrador.ts';
import { sumarPor } from '#shared/tablas.ts';
import { diferenciasConLaCopia } from '../../copiaFiel.ts';
import { desordenes } from '../orden.ts';
import {
  ARTICULOS,
  type Caja,
  type Cobro,
  cobrar,
  descartar,
  exigir,
  type Local,
  rechazadas,
  revisar,
  STOCK_INICIAL,
} from './local.ts';

interface Anotada {
  id: string;
  total: number;
}

/** Every sale that a till confirmed or a copy shows is at the main PC once, as charged, or waits, or was discarded. */
export function ventasPerdidas({ principal, cajas }: Local): string[] {
  return cajas.flatMap((caja) => {
    const enLaCaja = (archivo: string) => join(caja.pc.carpeta, 'copia-de-la-principal', archivo);
    // In the order in which a sale moves, so that one that moves meanwhile is found further on.
    const mostradas = leer(enLaCaja('tvl.db'), (db) => ventasDe(db, caja));
    const guardadas = leer(enLaCaja('pendientes.db'), (db) =>
      filas<Anotada>(
        db,
        sql`SELECT id_local AS id, total_centavos AS total FROM pendientes
            UNION ALL SELECT id_local, total_centavos FROM enviadas
            UNION ALL SELECT id_local, total_centavos FROM descartadas WHERE length(motivo) >= 3`,
      ),
    );
    const llegadas = leer(join(principal.carpeta, 'tvl.db'), (db) => ventasDe(db, caja));
    const de = (ventas: Anotada[], id: string) => ventas.filter((v) => v.id === id);

    const faltas: string[] = [];
    for (const { id, total, estado } of caja.cobros.values()) {
      const donde = de(llegadas, id).length > 0 ? de(llegadas, id) : de(guardadas, id);
      const debeEstar = ['confirmada', 'descartada'].includes(estado) || de(mostradas, id).length > 0;
      if (donde.length > 1) faltas.push(`La venta ${id} está ${donde.length} veces`);
      if (donde.some((v) => v.total !== total)) faltas.push(`La venta ${id} no tiene el total que se cobró`);
      if (donde.length === 0 && debeEstar) faltas.push(`La venta ${id} se perdió`);
      if (de(llegadas, id).length > 0 && estado === 'descartada')
        faltas.push(`La venta ${id} se descartó, y llegó`);
      if (donde.length > 0 && estado === 'rechazada') faltas.push(`La venta ${id} se rechazó, y está`);
    }
    return faltas;
  });
}

/**
 * The day's end, with everything on and every line working: the tills ask about their sales in doubt, the owner
 * discards what is still refused and closes each till. Stock and drawers are then what the people at the tills know.
 */
export async function cerrarElDia(local: Local): Promise<string[]> {
  const faltas: string[] = [];
  const vendidas: Cobro[] = [];
  for (const caja of local.cajas) {
    await revisar(caja);
    for (const cobro of caja.cobros.values()) if (cobro.estado === 'en duda') await cobrar(caja, cobro);
    for (const id of await rechazadas(caja)) exigir(await descartar(caja, id));
    const suyas = [...caja.cobros.values()].filter((c) => c.estado === 'confirmada');
    vendidas.push(...suyas);

    const contadoCentavos = sumarPor(suyas, (c) => c.efectivo);
    const cierre = await caja.pc.pedir((dueno) => dueno.post('/caja/cerrar', { contadoCentavos }));
    const esperado = suyas.length === 0 ? 0 : exigir(cierre).efectivoEsperadoCentavos;
    if (esperado !== contadoCentavos) {
      faltas.push(
        `La caja ${caja.puestoId} cobró ${contadoCentavos} en efectivo, y se esperaban ${esperado}`,
      );
    }
  }
  for (const caja of local.cajas) await revisar(caja);
  const enEspera = exigir(await local.principal.pedir((dueno) => dueno.get('/ventas/espera')));
  const nombres = enEspera.map(({ nombre }: VentaEnEspera) => nombre).sort();
  const deLasCajas = local.cajas.flatMap((caja) => [...caja.enEspera]).sort();
  if (`${nombres}` !== `${deLasCajas}`) faltas.push(`En espera están ${nombres}, y dejaron ${deLasCajas}`);
  leer(join(local.principal.carpeta, 'tvl.db'), (db) => {
    const items = vendidas.flatMap(({ datos }) => datos.items);
    for (const id of ARTICULOS) {
      const quedan = STOCK_INICIAL - sumarPor(items, (i) => (i.varianteId === id ? i.cantidad : 0));
      if (leerStock(db, id) !== quedan) faltas.push(`Del artículo ${id} tendrían que quedar ${quedan}`);
    }
    unirAlas(db);
    faltas.push(...desordenes(db).map(({ invariante }) => `No se cumple: ${invariante}`));
  });
  return [...faltas, ...ventasPerdidas(local)];
}

/**
 * What a register's copy has otherwise than the main PC once it is up to date. With a refused sale in it, it stays. What
 * the main PC wrote by itself in between, such as the date of a backup, must be there the next time.
 */
export async function copiaInfiel(local: Local, caja: Caja, veces = 3): Promise<string[]> {
  const { principal } = local;
  exigir(await principal.pedir((dueno) => dueno.post('/clientes', { nombre: `Alguien ${randomUUID()}` })));
  const { conectado, pendientes } = await revisar(caja);
  if (!conectado || pendientes > 0) return [];
  const diferencias = leer(join(principal.carpeta, 'tvl.db'), (db) =>
    diferenciasConLaCopia(db, caja.pc.carpeta),
  );
  return diferencias.length === 0 || veces === 1 ? diferencias : copiaInfiel(local, caja, veces - 1);
}

/** By the note that the till gave each, which owes nothing to the record of received ids. */
function ventasDe(db: Base, { puestoId }: Caja): Anotada[] {
  return filas(
    db,
    sql`SELECT v.notas AS id, v.total_centavos + v.recargo_centavos AS total
        FROM ventas v JOIN cajas c ON c.id = v.caja_id WHERE c.puesto_id = ${puestoId}`,
  );
}

export function exigirOrden(faltas: readonly string[]): void {
  if (faltas.length > 0) throw new Error(faltas.join('\n'));
}

export function leer<T>(archivo: string, f: (db: Base) => T): T {
  const db = new Database(archivo, { readonly: true });
  try {
    registrarFunciones(db);
    return f(db);
  } finally {
    db.close();
  }
}
