/*
 * Puts together what one phone shows, block by block, from the figures of sales, tills, stock and
 * credit. `cifrasDe` prepares a set of lazy readers for one moment, and `armarResumen` calls those
 * that the person's permissions open, so several phones can share one set and each query runs
 * once. The weekly report isn't imported as code: its function arrives through
 * `presentarResumenSemanal`, which must have run before a weekly block is asked for.
 */
import { setImmediate } from 'node:timers/promises';
import type { ResumenCelular } from '#shared/celular.ts';
import { fechaLocalISO, inicioDiaLocal, sumarDias } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { alcanza, type Modulo } from '#shared/permisos.ts';
import { mensajeResumenSemanal } from '#shared/semanal.ts';
import type { Base } from '../../../db/conexion.ts';
import { sql } from '../../../db/sql.ts';
import { resumenesCaja } from '../../caja/resumenCaja.ts';
import { paraReponer } from '../../catalogo/productos/lista.ts';
import { listarClientes } from '../../clientes/ficha.ts';
import { resumenFiado } from '../../clientes/recordatorios.ts';
import { leerComercio } from '../../nucleo/comercio.ts';
import { enUnMomento } from '../../nucleo/momento.ts';
import { type FilaUsuario, permisosEfectivos } from '../../nucleo/usuarios.ts';
import type { resumenSemanal } from '../../reportes/semanal.ts';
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
  // Spreading `false` adds nothing, so a block that the person may not see is absent altogether,
  // not null. `ventas` brings three keys at once: `hoy`, `masVendidos` and `vendedores`.
  return {
    formato: 1,
    generado: ahora.toISOString(),
    comercio: nombreDelComercio(db),
    persona: persona.nombre,
    ...(ve('reportes') && (await cifras.ventas())),
    ...(ve('reportes') && (await cifras.semana(ve('clientes'), ve('productos')))),
    ...(ve('caja') && { caja: await cifras.caja(persona.es_dueno === 1) }),
    ...(ve('productos') && { reponer: await cifras.reponer() }),
    ...(ve('clientes') && fia && { fiado: await cifras.fiado() }),
  };
}

/** Each is read once for all the phones of a run, and only if one of them shows it. */
export function cifrasDe(db: Base, ahora: Date) {
  // Arguments are only for what changes with the viewer. `caja(true)` and `caja(false)` are read
  // and kept apart, so the owner's cash never ends up in another person's summary.
  return {
    ventas: unaVez(() => enUnMomento(db, (momento) => ventas(momento, ahora))),
    semana: unaVez((clientes: boolean, productos: boolean) => semana(db, ahora, clientes, productos)),
    caja: unaVez((conEfectivo: boolean) => caja(db, conEfectivo)),
    reponer: unaVez(() => reponer(db)),
    fiado: unaVez(() => fiado(db)),
  };
}

/** Once for the same arguments, and after the till has had its turn. */
function unaVez<Argumentos extends boolean[], T>(leer: (...argumentos: Argumentos) => T | Promise<T>) {
  // Keeps the promise and not its value, so a second caller that comes while the first read is
  // under way waits for that same read. The key is the joined arguments, such as "true,false", or
  // an empty text when there are none. A read that fails stays failed for the life of this set.
  const leidos = new Map<string, Promise<T>>();
  return (...argumentos: Argumentos): Promise<T> => {
    const leido = leidos.get(argumentos.join()) ?? setImmediate().then(() => leer(...argumentos));
    leidos.set(argumentos.join(), leido);
    return leido;
  };
}

// --- The blocks ----------------------------------------------------------------------------------

async function ventas(db: Base, ahora: Date) {
  // Whole local days back, today included. At 15:00 on 31 March, 6 gives from the start of the
  // 25th until 15:00 today: seven days, the last one unfinished.
  const desdeHace = (dias: number, hasta = ahora) => ({
    desde: inicioDiaLocal(sumarDias(fechaLocalISO(ahora), -dias)),
    hasta: hasta.toISOString(),
  });
  const [hoy, semana] = [desdeHace(0), desdeHace(6)];
  // Ends at this same hour seven days ago, so a half-finished day isn't compared with a whole one.
  // In the example it covers the 24th from midnight to 15:00.
  const haceUnaSemana = desdeHace(7, new Date(ahora.getTime() - 7 * 86_400_000));
  const { ventas, totalCentavos } = await totalesVendidos(db, haceUnaSemana);
  return {
    hoy: { ...(await totales(db, hoy)), anterior: { ventas, totalCentavos } },
    masVendidos: { hoy: await masVendidos(db, hoy), semana: await masVendidos(db, semana) },
    vendedores: { hoy: await porVendedor(db, hoy), semana: await porVendedor(db, semana) },
  };
}

type ResumirSemana = typeof resumenSemanal;

let resumirSemana: ResumirSemana;

/** The weekly summary is a report's, from the wing above: `alas.ts` hands it over. */
export function presentarResumenSemanal(resumir: ResumirSemana): void {
  resumirSemana = resumir;
}

/** Nothing after two weeks without a sale. */
async function semana(db: Base, ahora: Date, clientes: boolean, productos: boolean) {
  // `reportes` is fixed because `armarResumen` asks for this block only for those who can see
  // reports.
  const resumen = await resumirSemana(db, { reportes: true, clientes, productos }, ahora);
  // An empty object leaves the `semana` key out when it is spread.
  if (resumen.vendido.ventas + resumen.anterior.ventas === 0) return {};
  return { semana: { ...resumen, mensaje: mensajeResumenSemanal(resumen, nombreDelComercio(db)) } };
}

const nombreDelComercio = (db: Base) => leerComercio(db)?.nombre ?? '';

const CAJA_PRINCIPAL = 'Caja principal';

function caja(db: Base, conEfectivo: boolean): ResumenCelular['caja'] {
  // The last till to close, with the higher id winning a tie. When none has closed yet `ultima` is
  // undefined and `ultimoCierre` is null.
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
  const { total, productos } = await paraReponer(db, 15);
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

/**
 * The count and the sum come from `resumenFiado` and cover all debtors, while the list stops at
 * ten: with 600 debtors `clientes` is still 600.
 */
function fiado(db: Base): ResumenCelular['fiado'] {
  return {
    ...resumenFiado(db),
    deudores: listarClientes(db, { conDeuda: true, limite: 10 }).map(
      ({ nombre, saldoCentavos, debeDesde }) => ({
        nombre,
        saldoCentavos,
        desde: debeDesde ?? null,
      }),
    ),
  };
}
