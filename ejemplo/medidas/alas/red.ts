/*
 * Measures a main PC and a connected register: selling online and offline, sending the queued
 * sales and renewing the register's copy of the database. The timings start their own server,
 * while the tasks use the one they are given; both then call conectarCaja, which starts the
 * register's process, pairs it and returns the operations to measure. Those operations share one
 * connection state, so each preparation leaves the network and the queue as the measured step
 * needs them. Whatever gets started leaves its closer in one list, which is emptied at the end.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { statSync } from 'node:fs';
import { createServer } from 'node:http';
import { dirname, join } from 'node:path';
import { copiarAparte } from '#servidor/db/aparte.ts';
import { dejarDeSeguir } from '#servidor/db/cambios.ts';
import type { Base } from '#servidor/db/conexion.ts';
import { dato, sql } from '#servidor/db/sql.ts';
import { type Campos, campos } from '#servidor/lib/nucleo/entrada.ts';
import { confirmarPuesto } from '#servidor/red/principal/puestos.ts';
import { PIN_DUENO } from '../../tienda.ts';
import type { Ala, Dueno, Medida, Tarea } from '../ala.ts';
import { type Acceso, pedir } from '../banco/http.ts';
import { type EnMarcha, encenderServidor } from '../banco/servidor.ts';
import { canastos, duenoDe, supermercado } from '../comun.ts';
import { copiarVenta } from './ventas.ts';

/** A main PC and, in another process, a register. The floor of its sales is the same sale at the main PC, over HTTP. */
export const RED: Ala = { local: supermercado, tiempos, tareas, alTerminar: apagarTodo };

/**
 * mandarLaCola demands that exactly this many arrive, so filling and sending must use the same
 * number.
 */
const EN_COLA = 1000;

async function tiempos(db: Base): Promise<Medida[]> {
  const principal = await encenderServidor(dirname(db.name));
  encendidos.push(principal.cerrar);
  const caja = await conectarCaja(principal);
  const enLaPrincipal = () => caja.vender(principal.acceso);
  // The first sales of each process compile its code.
  for (let i = 0; i < 100; i++) await caja.vender();
  // Read after the warm-up, so there is a recent sale to copy. Its id is fixed here, and later
  // sales don't change which one is copied.
  const copiar = copiarVenta(db, dato<number>(db, sql`SELECT MAX(id) FROM ventas`) ?? 0);
  const vacia = await contestarNada();
  // Bytes to whole megabytes: 157,286,400 bytes give 150.
  const megas = Math.round(statSync(db.name).size / 2 ** 20);
  return [
    {
      que: 'Vender por HTTP',
      veces: 300,
      hacer: enLaPrincipal,
      async piso() {
        await vacia();
        copiar();
      },
    },
    { que: 'Vender desde una caja conectada', veces: 300, hacer: () => caja.vender(), piso: enLaPrincipal },
    {
      que: 'Vender sin conexión',
      veces: 300,
      preparar: caja.cortar,
      // The arrow matters: vender takes an optional destination, and anything passed to hacer
      // would otherwise land there.
      hacer: () => caja.vender(),
      piso: enLaPrincipal,
    },
    {
      que: `Mandar ${EN_COLA} ventas sin conexión y renovar la copia`,
      veces: 1,
      preparar: caja.llenarLaCola,
      hacer: caja.mandarLaCola,
      async piso() {
        for (let i = 0; i < EN_COLA; i++) await enLaPrincipal();
      },
    },
    {
      que: `Renovar tras una venta la copia de una caja (${megas} MB)`,
      veces: 100,
      preparar: enLaPrincipal,
      hacer: caja.renovarLaCopia,
      piso: enLaPrincipal,
    },
    {
      que: `Hacer de nuevo la copia de una caja (${megas} MB)`,
      veces: 1,
      conMemoria: true,
      preparar: caja.olvidarLaCopia,
      hacer: caja.renovarLaCopia,
      piso: () => copiarAparte(db.name, join(dirname(db.name), 'piso.db')),
    },
  ];
}

async function tareas(_db: Base, _dueno: Dueno, principal: EnMarcha): Promise<Tarea[]> {
  const caja = await conectarCaja(principal);
  // Turns one task into two that do the same work. They differ in the name and in seEscaneaEn,
  // which gives the second the register's address and token.
  const enLasDos = ({ que, ...tarea }: Tarea): Tarea[] => [
    { ...tarea, que: `${que}, en la principal` },
    { ...tarea, que: `${que}, en la caja`, seEscaneaEn: caja.acceso },
  ];
  return [
    ...enLasDos({
      que: 'Renovar la copia de una caja',
      preparar: () => caja.vender(principal.acceso),
      hacer: caja.renovarLaCopia,
    }),
    ...enLasDos({
      que: 'Hacer de nuevo la copia de una caja',
      preparar: caja.olvidarLaCopia,
      hacer: caja.renovarLaCopia,
    }),
    ...enLasDos({
      que: `Mandar ${EN_COLA} ventas sin conexión`,
      preparar: caja.llenarLaCola,
      hacer: caja.mandarLaCola,
    }),
  ];
}

/** The least that an HTTP request takes here. */
async function contestarNada(): Promise<() => Promise<unknown>> {
  // Port 0 lets the system pick a free one. With unref the server doesn't keep the process alive,
  // so it needs no closer in encendidos.
  const http = createServer((_, res) => res.end()).unref();
  await once(http.listen(0, '127.0.0.1'), 'listening');
  const url = `http://127.0.0.1:${campos(http.address()).port}`;
  return () => pedir({ url, token: '' }, '', {});
}

const encendidos: (() => Promise<unknown>)[] = [];

async function apagarTodo(): Promise<void> {
  // Last started, first stopped: the register's process ends before the server it talks to. Taking
  // the entries out with splice makes a second call do nothing.
  for (const apagar of encendidos.splice(0).reverse()) await apagar();
}

async function conectarCaja(principal: EnMarcha) {
  const { db, red, config } = principal;
  // The child is TypeScript too, so it needs the tsx loader. Its data goes in a folder inside the
  // main PC's own.
  const proceso = fork(
    new URL('../banco/cajaAparte.ts', import.meta.url),
    [join(config.carpetaDatos, 'caja')],
    {
      execArgv: ['--import', 'tsx'],
    },
  );
  // Waits for the exit only if the signal was sent; for a process already gone, that event would
  // not come again.
  encendidos.push(async () => proceso.kill() && once(proceso, 'exit'));
  const [url] = await once(proceso, 'message');
  // The token stays empty through the pairing and is filled in after signing in. vender and the
  // callers hold this same object, so they see the change.
  const acceso: Acceso = { url, token: '' };
  const enLaCaja = async (camino: string, datos?: object): Promise<Campos> =>
    campos(JSON.parse(Buffer.concat(await pedir(acceso, camino, datos)).toString()));
  const revisar = () => enLaCaja('/caja-conectada/revisar', {});

  await red.activar();
  // It must come back on the same port after each cut.
  config.puertoRed = red.puerto();
  // Pairing goes in order: the main PC issues a code, the register connects with it, the main PC
  // confirms whoever is waiting, and the register checks again. Only then does the owner sign in
  // there.
  const { codigo } = red.nuevoCodigo();
  await enLaCaja('/caja-conectada/conectar', { direccion: '127.0.0.1', puerto: red.puerto(), codigo });
  const usuarioId = duenoDe(db).id;
  for (const { id } of red.estado().porConfirmar) confirmarPuesto(db, id, usuarioId);
  await revisar();
  acceso.token = String((await enLaCaja('/ingresar', { usuarioId, pin: PIN_DUENO })).token);

  const canasto = canastos(db);
  // One counter for both destinations, so a sale at the main PC and one at the register never use
  // the same basket number.
  let vendidas = 0;
  const vender = (donde = acceso) => pedir(donde, '/ventas', { items: canasto(++vendidas) });
  const recibidas = () => dato<number>(db, sql`SELECT COUNT(*) FROM puesto_ventas_recibidas`) ?? 0;

  async function cortar(): Promise<void> {
    // Port 0 means already cut, which makes this cheap to repeat before each sale.
    if (red.puerto() === 0) return;
    await revisar();
    await red.desactivar(false);
    // This check runs with the network down, so the register meets the cut here and not during a
    // measured sale.
    await revisar();
  }

  return {
    acceso,
    vender,
    cortar,
    async llenarLaCola() {
      await cortar();
      const { pendientes } = await enLaCaja('/caja-conectada');
      // Sales already pending count: with 300 in the queue, only 700 more are made. The network
      // comes back afterwards without a check, so the queue is still full when mandarLaCola
      // starts.
      for (let i = Number(pendientes); i < EN_COLA; i++) await vender();
      await red.activar();
    },
    /** The same check then renews the copy: that is part of it. */
    async mandarLaCola() {
      const antes = recibidas();
      await revisar();
      if (recibidas() - antes !== EN_COLA) throw new Error('No llegaron todas las ventas');
      return () => EN_COLA;
    },
    /** After this, the register's can't follow. */
    async olvidarLaCopia() {
      dejarDeSeguir(db);
      await vender(principal.acceso);
    },
    async renovarLaCopia() {
      // The measured time includes this request. Something must have changed at the main PC
      // beforehand, as an unchanged ultimaCopia counts as a failure.
      const antes = (await enLaCaja('/caja-conectada')).ultimaCopia;
      if ((await revisar()).ultimaCopia === antes) throw new Error('La copia no se renovó');
      return () => 1;
    },
  };
}
