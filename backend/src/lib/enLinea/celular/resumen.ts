import { setImmediate } from 'node:timers/promises';
import type { ResumenCelular } from '#shared/celular.ts';
import { fechaLocalISO, inicioDiaLocal, sumarDias } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { alcanza, type Modulo } from '#shared/permisos.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, filas, sql } from '../../../db/sql.ts';
import { resumenesCaja } from '../../caja/resumenCaja.ts';
import { listarProductos } from '../../catalogo/productos/lista.ts';
import { debenDesde, SALDO } from '../../clientes/ficha.ts';
import { leerComercio } from '../../nucleo/comercio.ts';
import { enUnMomento } from '../../nucleo/momento.ts';
import { leerPorTandas } from '../../nucleo/respiro.ts';
import { type FilaUsuario, permisosEfectivos } from '../../nucleo/usuarios.ts';
import { totalesVendidos } from '../../ventas/sumas.ts';
import { masVendidos, porVendedor, totales } from './ventas.ts';

/** What a person's phone shows of the business: the blocks that their permissions reach. */
export async function armarResumen(
  db: Base,
  persona: FilaUsuario,
  funciones: ReadonlySet<Funcion>,
  ahora = new Date(),
  cifras = cifrasDe(db, ahora),
): Promise<ResumenCelular> {
  const permisos = permisosEfectivos(persona);
  const ve = (modulo: Modulo) => alcanza(permisos[modulo], 'ver');
  const fia = funciones.has('fiado') || funciones.has('cuenta_corriente');
  return {
    formato: 1,
    generado: ahora.toISOString(),
    comercio: leerComercio(db)?.nombre ?? '',
    persona: persona.nombre,
    ...(ve('reportes') && (await cifras.ventas())),
    ...(ve('caja') && { caja: await cifras.caja(persona.es_dueno === 1) }),
    ...(ve('productos') && { reponer: await cifras.reponer() }),
    ...(ve('clientes') && fia && { fiado: await cifras.fiado() }),
  };
}

/** Each is read once for all the phones of a run, and only if one of them shows it. */
export function cifrasDe(db: Base, ahora: Date) {
  return {
    ventas: unaVez(() => enUnMomento(db, (momento) => ventas(momento, ahora))),
    caja: unaVez((conEfectivo: boolean) => caja(db, conEfectivo)),
    reponer: unaVez(() => reponer(db)),
    fiado: unaVez(() => fiado(db)),
  };
}

/** Once for the same arguments, and after the till has had its turn. */
function unaVez<Argumentos extends boolean[], T>(leer: (...argumentos: Argumentos) => T | Promise<T>) {
  const leidos = new Map<string, Promise<T>>();
  return (...argumentos: Argumentos): Promise<T> => {
    const leido = leidos.get(argumentos.join()) ?? setImmediate().then(() => leer(...argumentos));
    leidos.set(argumentos.join(), leido);
    return leido;
  };
}

// --- The blocks ----------------------------------------------------------------------------------

async function ventas(db: Base, ahora: Date) {
  const desdeHace = (dias: number, hasta = ahora) => ({
    desde: inicioDiaLocal(sumarDias(fechaLocalISO(ahora), -dias)),
    hasta: hasta.toISOString(),
  });
  const [hoy, semana] = [desdeHace(0), desdeHace(6)];
  const haceUnaSemana = desdeHace(7, new Date(ahora.getTime() - 7 * 86_400_000));
  const { ventas, totalCentavos } = await totalesVendidos(db, haceUnaSemana);
  return {
    hoy: { ...(await totales(db, hoy)), anterior: { ventas, totalCentavos } },
    masVendidos: { hoy: await masVendidos(db, hoy), semana: await masVendidos(db, semana) },
    vendedores: { hoy: await porVendedor(db, hoy), semana: await porVendedor(db, semana) },
  };
}

const CAJA_PRINCIPAL = 'Caja principal';

function caja(db: Base, conEfectivo: boolean): ResumenCelular['caja'] {
  const [ultima] = resumenesCaja(
    db,
    sql`WHERE c.cerrada IS NOT NULL ORDER BY c.cerrada DESC, c.id DESC LIMIT 1`,
  );
  return {
    abiertas: resumenesCaja(db, sql`WHERE c.cerrada IS NULL ORDER BY c.id`).map((turno) => ({
      nombre: turno.puesto ?? CAJA_PRINCIPAL,
      usuario: turno.usuarioApertura,
      desde: turno.abierta,
      ventas: turno.ventas,
      totalCentavos: turno.totalVendidoCentavos,
      efectivoCentavos: conEfectivo ? turno.efectivoEsperadoCentavos : null,
    })),
    ultimoCierre: ultima?.cerrada
      ? {
          nombre: ultima.puesto ?? CAJA_PRINCIPAL,
          usuario: ultima.usuarioCierre ?? '',
          cerrada: ultima.cerrada,
          diferenciaCentavos: ultima.diferenciaCentavos,
        }
      : null,
  };
}

async function reponer(db: Base): Promise<ResumenCelular['reponer']> {
  const { total, productos } = await listarProductos(db, { pocoStock: true, orden: 'stock', limite: 15 });
  return {
    total,
    articulos: productos.map(({ nombre, stock, stockMinimo, unidad }) => ({
      nombre,
      stock,
      minimo: stockMinimo,
      unidad,
    })),
  };
}

async function fiado(db: Base): Promise<ResumenCelular['fiado']> {
  const saldos = await leerPorTandas(
    columna<number>(db, sql`SELECT id FROM clientes WHERE activo = 1`),
    (tanda) =>
      filas<{ id: number; nombre: string; tope: number | null; saldo: number }>(
        db,
        sql`SELECT c.id, c.nombre, c.tope_centavos AS tope, ${SALDO} AS saldo FROM clientes c WHERE c.id IN ${conjunto(tanda)}`,
      ),
  );
  const deben = saldos
    .filter(({ saldo }) => saldo > 0)
    .sort((a, b) => b.saldo - a.saldo || a.nombre.localeCompare(b.nombre));
  const primeros = deben.slice(0, 10);
  const desde = debenDesde(
    db,
    primeros.map(({ id }) => id),
  );
  return {
    clientes: deben.length,
    totalCentavos: sumarPor(deben, ({ saldo }) => saldo),
    pasados: deben.filter(({ saldo, tope }) => tope !== null && saldo > tope).length,
    deudores: primeros.map(({ id, nombre, saldo }) => ({
      nombre,
      saldoCentavos: saldo,
      desde: desde.get(id) ?? null,
    })),
  };
}
