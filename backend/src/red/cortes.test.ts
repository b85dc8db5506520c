/*
 * Runs a shop network of one main PC and its registers, and switches one of them off at a chosen
 * moment of nine kinds of work. Each `Momento` starts some work, hands its promise over and
 * returns when the moment has come; the loop then kills the victim, lets the work end and compares
 * the sales. The same shop goes through all the cases in order, so each case starts from what the
 * earlier ones left. `alPasar` and `alEscribir` find the moment by watching requests and files
 * instead of guessing a delay.
 */
import { watch } from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { eleccion } from '#pruebas/azar.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { compuerta } from '#pruebas/copias.ts';
import { SIN_APURO } from '#pruebas/linea.ts';
import { arrancar } from '#pruebas/servidor.ts';
import {
  abrirLocal,
  type Caja,
  type Encender,
  revisar,
  sinRespuesta,
  vender,
} from '#pruebas/simulacion/red/local.ts';
import { cerrarElDia, ventasPerdidas } from '#pruebas/simulacion/red/siempre.ts';
import { RUTAS } from './protocolo.ts';

/**
 * Switching a PC off here means calling `matar` from `arrancar`, so the same folder has to serve
 * when it is switched on again.
 */
const enSuProceso: Encender = async (opciones) => {
  const { url, matar } = await arrancar(opciones.carpetaDatos ?? '', '', opciones);
  return { url, apagar: matar };
};

test('whichever PC is killed, selling, sending or swapping the copy, every sale arrives once', async () => {
  const plazos = { ...SIN_APURO, trasUnCorte: 0 };
  const local = await abrirLocal(carpetaDePrueba(), enSuProceso, { sinReloj: true, plazos });
  onTestFinished(local.cerrar);
  const { principal, cajas } = local;
  const uno = eleccion(20);
  // Numbers every sale of the whole test, so no id is used twice, whatever the register or the
  // case.
  let numero = 0;

  /** Three at once, so that a kill finds some of them halfway. A PC that is gone answers nothing. */
  async function venderMientras(caja: Caja, sigue: () => boolean): Promise<void> {
    const cajero = async () => {
      while (caja.pc.encendida && sigue()) {
        await vender(caja, uno, `v${numero++}`, uno(['efectivo', 'credito', 'cuenta'])).catch(sinRespuesta);
      }
    };
    await Promise.all([cajero(), cajero(), cajero()]);
  }
  // `hasta` is worked out at the call: with `numero` at 40 and 20 to sell, the three stop at 60.
  // They don't overshoot, as nothing waits between the check and `numero++`.
  const venderUnas = (caja: Caja, cuantas: number, hasta = numero + cuantas) =>
    venderMientras(caja, () => numero < hasta);

  /** Sets some work going, and ends at the moment to kill. */
  type Momento = (caja: Caja, hacer: (trabajo: Promise<unknown>) => void) => Promise<void>;

  const vendiendo: Momento = async (caja, hacer) => {
    hacer(venderUnas(caja, 20));
    await alPasar(caja, '/api/ventas', 5);
  };
  // The first 5 are awaited, so there are finished sales to lose as well as those that the kill
  // finds halfway.
  const sinConexion: Momento = async (caja, hacer) => {
    await caja.linea.cortar();
    await venderUnas(caja, 5);
    hacer(venderUnas(caja, 40));
    await alEscribir(caja, 'pendientes.db');
  };
  // The 20 sales are made with the line cut, so that the check after it returns has them to send.
  // The kill comes as the fourth reaches the main PC.
  const mandando: Momento = async (caja, hacer) => {
    await caja.linea.cortar();
    await venderUnas(caja, 20);
    await caja.linea.reponer();
    hacer(revisar(caja).catch(sinRespuesta));
    await alPasar(caja, RUTAS.ventaSinConexion, 3);
  };
  const copiando =
    (cuando: (caja: Caja) => Promise<void>): Momento =>
    async (caja, hacer) => {
      await venderUnas(caja, 5);
      hacer(revisar(caja).catch(sinRespuesta));
      await cuando(caja);
    };

  const copiandoTodo =
    (cuando: (caja: Caja) => Promise<void>): Momento =>
    async (caja, hacer) => {
      // Whoever goes on from before has to begin anew.
      for (const activa of [false, true]) await principal.pedir((dueno) => dueno.put('/red', { activa }));
      await copiando(cuando)(caja, hacer);
    };

  const cortes: [string, 'principal' | 'caja', Momento][] = [
    ['selling', 'principal', vendiendo],
    ['selling', 'caja', vendiendo],
    ['selling without connection', 'caja', sinConexion],
    ['sending', 'principal', mandando],
    ['sending', 'caja', mandando],
    ['making the copy', 'principal', copiando((caja) => alPasar(caja, RUTAS.copia))],
    ['bringing the copy up to date', 'caja', copiando((caja) => alEscribir(caja, 'tvl.db'))],
    ['making a new copy', 'caja', copiandoTodo((caja) => alEscribir(caja, 'nueva.db'))],
    ['swapping the copy', 'caja', copiandoTodo((caja) => alEscribir(caja, 'copia.json'))],
  ];
  for (const [momento, quien, llegar] of cortes) {
    const caja = uno(cajas);
    const victima = quien === 'principal' ? principal : caja.pc;
    let trabajo: Promise<unknown> | undefined;
    // The work is kept, not awaited: waiting for it here would let it finish before the kill.
    await llegar(caja, (suyo) => (trabajo = suyo));
    const demora = uno([0, 1, 2, 4, 8]);
    if (demora) await setTimeout(demora);
    await victima.apagar();
    // Work that was cut must settle before counting, or a sale still being answered could be
    // misjudged.
    await trabajo;
    expect(ventasPerdidas(local), momento).toEqual([]);

    // Whatever the kill left, the register sells from it.
    await Promise.all([victima.encender(), caja.linea.cortar()]);
    const id = `v${numero++}`;
    await vender(caja, uno, id, 'efectivo');
    expect(caja.cobros.get(id)?.estado, momento).toBe('confirmada');
    await caja.linea.reponer();
    expect(await revisar(caja), momento).toMatchObject({ conectado: true, pendientes: 0 });
  }
  expect(await cerrarElDia(local)).toEqual([]);
});

/** The moment at which the next request but `dejar` on that path is about to reach the main PC. */
function alPasar({ linea }: Caja, ruta: string, dejar = 0): Promise<void> {
  const { abierta, abrir } = compuerta();
  linea.fallar(
    ({ pasar }) => {
      // With `dejar` at 5, five requests see 5 to 1 and the sixth sees 0. After that it is
      // negative, so the gate isn't opened again.
      if (dejar-- === 0) abrir();
      return pasar();
    },
    { ruta },
  );
  return abierta;
}

/** The moment at which the register next touches a file whose name begins so. */
async function alEscribir({ pc }: Caja, archivo: string): Promise<void> {
  const { abierta, abrir } = compuerta();
  // The folder must exist by now, as `watch` throws on a missing one. Comparing only the beginning
  // also accepts files that SQLite puts beside a database, such as `tvl.db-wal`.
  const vigia = watch(
    join(pc.carpeta, 'copia-de-la-principal'),
    (_, nombre) => nombre?.startsWith(archivo) && abrir(),
  );
  await abierta;
  vigia.close();
}
