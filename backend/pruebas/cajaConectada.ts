import { expect, onTestFinished } from 'vitest';
import type { Opciones } from '#servidor/config.ts';
import { filas, sql } from '#servidor/db/sql.ts';
import { configurarAdjuntos } from '#servidor/lib/archivos/adjuntos.ts';
import { leerEnlace } from '#servidor/red/terminal/enlace.ts';
import type { EstadoPuesto } from '#servidor/red/terminal/tipos.ts';
import type { Rubro } from '#shared/rubros.ts';
import { producto, unica } from './catalogo.ts';
import { type Linea, SIN_APURO, tenderLinea } from './linea.ts';
import {
  type Comercio,
  comercioDePrueba,
  type Persona,
  type ServidorDePrueba,
  servidorDePrueba,
} from './servidor.ts';

/** What a register needs of its main PC. */
type Principal = Pick<Comercio, 'dueno' | 'red' | 'config'>;

export interface PcEnLaRed extends ServidorDePrueba {
  /** Between this PC and the main one: 127.0.0.1 on its network port leads there. */
  linea: Linea;
  /** A check, now. */
  revisar(): Promise<EstadoPuesto>;
  /** Stops it and starts it again on the same port. Everybody has to sign in again. */
  reiniciar(): Promise<PcEnLaRed>;
}

interface CajaDePrueba extends PcEnLaRed {
  puestoId: number;
  /** The shop's owner, signed in on the register. */
  dueno: Persona;
}

/**
 * A new PC beside a shop whose network is on. As a register it checks only when it is asked to, and takes a new copy
 * whenever there is one. For screens, give it `carpetaPantalla` and `terminal: { sinReloj: false }`.
 */
export async function pcEnLaRed(comercio: Principal, opciones: Opciones = {}): Promise<PcEnLaRed> {
  await comercio.dueno.put('/red', { activa: true });
  let carpetaDatos = '';
  const linea = await tenderLinea(
    () => comercio.red.puerto(),
    () => leerEnlace({ carpetaDatos }).clave,
  );
  onTestFinished(linea.cortar);

  async function encender(donde: Opciones): Promise<PcEnLaRed> {
    const plazos = { entreRevisiones: 500, ...SIN_APURO, ...opciones.terminal?.plazos };
    const pc = await servidorDePrueba({
      puertoRed: linea.puerto,
      ...opciones,
      terminal: { sinReloj: true, ...opciones.terminal, plazos },
      ...donde,
    });
    carpetaDatos = pc.carpeta;
    // A process has one folder of attachments, and they are the main PC's.
    configurarAdjuntos(comercio.config.carpetaAdjuntos, comercio.config.secreto);
    return {
      ...pc,
      linea,
      revisar: async () => (await pc.nadie.post('/caja-conectada/revisar')).cuerpo,
      async reiniciar() {
        await pc.cerrar();
        await soltarConexiones(pc.url);
        return encender({ carpetaDatos, puerto: Number(new URL(pc.url).port) });
      },
    };
  }
  return encender({});
}

/** The test's own client keeps connections open, and would send its next request into one that is gone. */
async function soltarConexiones(url: string): Promise<void> {
  const fallo = () =>
    fetch(url).then(
      () => false,
      ({ cause }) => cause?.code !== 'ECONNREFUSED',
    );
  while (await fallo());
}

/** Pairs it, and leaves it waiting for the owner. Gives its id at the main PC. */
export async function pedirConectarse(
  comercio: Principal,
  pc: PcEnLaRed,
  nombre = 'Caja 2',
): Promise<number> {
  const { codigo } = (await comercio.dueno.post('/red/codigo')).cuerpo.codigo;
  await pc.nadie.post('/caja-conectada/conectar', { direccion: '127.0.0.1', codigo, nombre });
  return leerEnlace(pc.config).puestoId;
}

/** The same PC paired and confirmed, with its first copy. */
export async function cajaDePrueba(
  comercio: Principal,
  opciones: Opciones = {},
  nombre?: string,
): Promise<CajaDePrueba> {
  const pc = await pcEnLaRed(comercio, opciones);
  const puestoId = await pedirConectarse(comercio, pc, nombre);
  await comercio.dueno.post(`/red/puestos/${puestoId}/confirmar`);
  // A test may have given the check less time than a busy machine takes.
  await expect.poll(async () => (await pc.revisar()).ultimaCopia, { timeout: 60_000 }).not.toBeNull();
  return { ...pc, puestoId, dueno: await pc.entrar(comercio.dueno.id, '1234') };
}

/** A shop with a register, which sells an alfajor at $ 10 and has 100 of them. */
export async function localConCaja(rubro?: Rubro, opciones?: Opciones) {
  const comercio = await comercioDePrueba(rubro);
  const alfajor = unica(producto(comercio.db, 'Alfajor', { precioCentavos: 1000, stockInicial: 100 }));
  const caja = await cajaDePrueba(comercio, opciones);
  return {
    comercio,
    caja,
    linea: caja.linea,
    alfajor,
    /** One alfajor in cash, but for `datos`, under that id. */
    vender: (id: string, datos: object = {}, quien = caja.dueno) =>
      quien.post(
        '/ventas',
        { items: [{ varianteId: alfajor, cantidad: 1 }], ...datos },
        { 'tvl-id-venta': id },
      ),
    /** What the main PC has, in the order in which it got it. */
    recibidas: () =>
      filas<{ id: string; total: number; sinConexion: number }>(
        comercio.db,
        sql`SELECT r.id_local AS id, v.total_centavos + v.recargo_centavos AS total, v.sin_conexion AS sinConexion
            FROM ventas v LEFT JOIN puesto_ventas_recibidas r ON r.venta_id = v.id ORDER BY v.id`,
      ),
    esperan: async (): Promise<string[]> =>
      (await caja.nadie.get('/caja-conectada/pendientes')).cuerpo.map(({ id }: { id: string }) => id),
  };
}
