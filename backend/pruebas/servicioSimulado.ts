/** The online service, simulating Mercado Pago and the stores, for a shop that lives outside a test: an example, the simulation. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { leerConfig } from '#en-linea/src/config.ts';
import { iniciarServicio, type Servicio } from '#en-linea/src/servicio.ts';
import { cargarConfig } from '#servidor/config.ts';
import type { Base } from '#servidor/db/conexion.ts';
import { registrarServicio } from '#servidor/lib/nucleo/servicioEnLinea.ts';
import { abrirSuplente, type Intervenir, reenviar } from './suplente.ts';

export interface ServicioSimulado extends Servicio {
  /** What it answers takes the place of the service's answer; when it answers nothing, the call goes through. */
  intervenir?: Intervenir;
}

const abiertos = new WeakMap<Base, Promise<ServicioSimulado>>();

/** One for each shop, started when first asked for. Its data stay in `en-linea`, beside the shop's. */
export function servicioSimulado(db: Base): Promise<ServicioSimulado> {
  const servicio = abiertos.get(db) ?? abrir(db);
  abiertos.set(db, servicio);
  return servicio;
}

export async function cerrarServicioSimulado(db: Base): Promise<void> {
  await (await abiertos.get(db))?.cerrar();
  abiertos.delete(db);
}

/** Presses a button of the simulation's page, whose address comes with every request to link an account. */
export async function tocar(tablero: string, boton: string, formulario: Record<string, string> = {}) {
  const body = new URLSearchParams(formulario);
  const respuesta = await fetch(tablero + boton, { method: 'POST', body, redirect: 'manual' });
  await respuesta.arrayBuffer();
  return respuesta.status === 303;
}

async function abrir(db: Base): Promise<ServicioSimulado> {
  const carpetaDatos = db.memory ? mkdtempSync(join(tmpdir(), 'en-linea-')) : dirname(db.name);
  const real = await iniciarServicio(
    leerConfig({ TVL_DATOS: join(carpetaDatos, 'en-linea'), TVL_PUERTO: '0', TVL_SIMULAR: '1' }),
  );
  const delante = await abrirSuplente(async (llamada) => {
    const pasar = () => reenviar(real.url, llamada);
    return (await servicio.intervenir?.(llamada, pasar)) ?? pasar().catch(() => 'corte' as const);
  });
  const servicio: ServicioSimulado = {
    ...real,
    async cerrar() {
      await delante.cerrar();
      await real.cerrar();
      if (db.memory) rmSync(carpetaDatos, { recursive: true });
    },
  };
  registrarServicio(db, cargarConfig({ carpetaDatos, urlServicio: delante.url }));
  return servicio;
}
