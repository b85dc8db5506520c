/** A day in which the power goes, at one PC or another, whatever it is doing. Each PC is a process, and is killed. */

import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as esperar } from 'node:timers/promises';
import { columna, sql } from '#servidor/db/sql.ts';
import { abrirAgencia } from '../../arca/agencia.ts';
import { descuadres } from '../../arca/cuadre.ts';
import { INSCRIPTO } from '../../arca/datos.ts';
import { eleccion } from '../../azar.ts';
import { SIN_APURO } from '../../linea.ts';
import { lanzar } from '../../proceso.ts';
import { segunPeso, type Uno, unaDeCada } from '../elegir.ts';
import {
  abrirLocal,
  type Caja,
  type Encender,
  exigir,
  type Local,
  revisar,
  sinRespuesta,
  vender,
} from './local.ts';
import { cerrarElDia, copiaInfiel, exigirOrden, leer, ventasPerdidas } from './siempre.ts';

interface Momento extends Local {
  uno: Uno;
  /** Until the power goes. */
  hayLuz(): boolean;
}

/** What the shop is at. It ends by itself, or soon after the power is gone. */
const ESCENAS: readonly { nombre: string; peso: number; hacer(m: Momento): Promise<unknown> }[] = [
  { nombre: 'vender y facturar', peso: 5, hacer: (m) => atender(m, m.cajas) },
  {
    nombre: 'mandar las ventas de un corte de la línea',
    peso: 4,
    async hacer(m) {
      const caja = m.uno(m.cajas);
      await caja.linea.cortar();
      await venderUnas(m, caja, 12);
      await caja.linea.reponer();
      const otras = m.cajas.filter((otra) => otra !== caja);
      await Promise.all([revisar(caja).catch(sinRespuesta), atender(m, otras)]);
    },
  },
  {
    nombre: 'hacer una copia mientras se vende',
    peso: 2,
    hacer: (m) => Promise.all([atender(m, m.cajas), alDueno(m, copiar)]),
  },
  {
    // Nobody sells between the copy and the return to it, so that what was confirmed is in both.
    nombre: 'volver a una copia',
    peso: 2,
    async hacer(m) {
      await alDueno(m, async ({ principal }) => {
        await principal.pedir((dueno) => dueno.post('/facturas/procesar'));
        const copia = await copiar(m);
        await principal.pedir((dueno) => dueno.post('/copias/restaurar', copia));
      });
    },
  },
];

let numero = 0;

/** Simulates, and tells of a failure with the command that repeats its choices: the moments are the machine's. */
export async function simularApagones(semilla: number, cuantos: number): Promise<string | undefined> {
  const carpeta = mkdtempSync(join(tmpdir(), 'tvl-'));
  const agencia = await abrirAgencia(carpeta);
  const encender: Encender = async (opciones) => {
    const { url, matar } = lanzar(opciones.carpetaDatos ?? '', '', { ...opciones, urlsArca: agencia.urls });
    return { url: await url, apagar: matar };
  };
  const plazos = { ...SIN_APURO, trasUnCorte: 0 };
  const local = await abrirLocal(carpeta, encender, { sinReloj: true, plazos });
  const { principal, cajas } = local;
  numero = 0;

  let cuando = 'Al empezar';
  try {
    await habilitarFacturas(local, agencia.produccion.certificar);
    for (let apagon = 0; apagon < cuantos; apagon++) {
      const uno = eleccion(semilla * 1_000_003 + apagon);
      const escena = segunPeso(uno, ESCENAS);
      const victima = uno([principal, principal, ...cajas.map(({ pc }) => pc)]);
      cuando = `En el apagón ${apagon} (${victima === principal ? 'la principal' : 'una caja'}), al ${escena.nombre}`;
      let hayLuz = true;
      const trabajo = escena.hacer({ ...local, uno, hayLuz: () => hayLuz });
      await Promise.race([trabajo, esperar(uno([5, 30, 100, 300, 600, 1000, 2000]))]);
      await victima.apagar();
      hayLuz = false;
      await trabajo;
      exigirOrden(ventasPerdidas(local));
      await victima.encender();
      for (const caja of cajas) {
        await caja.linea.reponer();
        // Otherwise it goes on alone, as if nobody had noticed yet that the main PC is back.
        if (!unaDeCada(uno, 4)) await revisar(caja);
      }
    }
    cuando = 'Al cerrar el día';
    exigirOrden(await cerrarElDia(local));
    // A ticket that a killed service never stored would keep it waiting for hours.
    agencia.produccion.tickets.clear();
    await cerrarFacturas(local);
    const { libro } = agencia.produccion;
    exigirOrden(leer(join(principal.carpeta, 'tvl.db'), (db) => descuadres(db, 'produccion', libro)));
    exigirOrden(sinSuFactura(local));
    for (const caja of cajas) exigirOrden(await copiaInfiel(local, caja));
    return undefined;
  } catch (error) {
    return [
      `Falló la simulación de los apagones con la semilla ${semilla}.`,
      `${cuando}:`,
      error instanceof Error ? error.stack : error,
      `Para repetirlo: npm run simular -- --apagones --semilla ${semilla} --pasos ${cuantos} --corridas 1`,
    ].join('\n');
  } finally {
    await local.cerrar();
    await agencia.cerrar();
    rmSync(carpeta, { recursive: true, force: true });
  }
}

/** Two people at each till. */
const atender = (m: Momento, cajas: readonly Caja[]) =>
  Promise.all(cajas.flatMap((caja) => [venderUnas(m, caja, 15), venderUnas(m, caja, 15)]));

async function venderUnas({ uno, hayLuz }: Momento, caja: Caja, cuantas: number): Promise<void> {
  for (let i = 0; i < cuantas && hayLuz() && caja.pc.encendida; i++) {
    const [medio, facturar] = [uno(['efectivo', 'credito', 'cuenta']), unaDeCada(uno, 2)];
    await vender(caja, uno, `v${numero++}`, medio, { facturar }).catch(sinRespuesta);
  }
}

/** The main PC's owner does something, unless the power goes. */
const alDueno = (m: Momento, hacer: (m: Momento) => Promise<unknown>) => hacer(m).catch(sinRespuesta);

async function copiar({ principal }: Momento) {
  const { copias } = exigir(await principal.pedir((dueno) => dueno.post('/copias/ahora')));
  return copias[0];
}

async function habilitarFacturas({ principal }: Local, certificar: (csr: string) => Promise<string>) {
  const hacer = async (pedido: Parameters<typeof principal.pedir>[0]) =>
    exigir(await principal.pedir(pedido));
  await hacer((dueno) => dueno.patch('/comercio', INSCRIPTO));
  await hacer((dueno) => dueno.put('/arca/datos', { ambiente: 'produccion', puntoVenta: 3 }));
  const { csr } = await hacer((dueno) => dueno.post('/arca/pedido'));
  const contenido = await certificar(csr);
  await hacer((dueno) => dueno.post('/arca/certificado', { contenido }));
}

/** The owner retries whatever waits, also what a return to a copy left to a person. */
async function cerrarFacturas({ principal }: Local): Promise<void> {
  const esperan = leer(join(principal.carpeta, 'tvl.db'), (db) =>
    columna<number>(db, sql`SELECT id FROM comprobantes WHERE estado IN ('pendiente', 'rechazado')`),
  );
  for (const id of esperan)
    exigir(await principal.pedir((dueno) => dueno.post(`/facturas/${id}/reintentar`)));
}

/** Sales that were charged with an invoice, and have none or more than one. */
function sinSuFactura({ principal, cajas }: Local): string[] {
  const facturadas = leer(join(principal.carpeta, 'tvl.db'), (db) =>
    columna<string>(
      db,
      sql`SELECT v.notas FROM comprobantes c JOIN ventas v ON v.id = c.venta_id WHERE c.estado = 'autorizado'`,
    ),
  );
  return cajas
    .flatMap(({ cobros }) => [...cobros.values()])
    .filter(({ estado, datos }) => estado === 'confirmada' && datos.facturar)
    .map(({ id }) => ({ id, veces: facturadas.filter((de) => de === id).length }))
    .filter(({ veces }) => veces !== 1)
    .map(({ id, veces }) => `La venta ${id} tiene ${veces} facturas`);
}
