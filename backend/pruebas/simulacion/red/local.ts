/** A main PC and two registers, each a whole service, and the people at their tills. Everything goes over HTTP. */

import { join } from 'node:path';
import type { Opciones } from '#servidor/config.ts';
import { leerEnlace } from '#servidor/red/terminal/enlace.ts';
import type { OpcionesTerminal } from '#servidor/red/terminal/plazos.ts';
import { calcularPagos } from '#shared/ventas.ts';
import { AISLADO } from '../../aislado.ts';
import { type Linea, puertoFijo, tenderLinea } from '../../linea.ts';
import { type Persona, persona, type Respuesta } from '../../persona.ts';
import type { Uno } from '../elegir.ts';

export const ARTICULOS = [1, 2, 3];
export const STOCK_INICIAL = 10_000;
export const PIN = '4826';

/** Starts a service, in this process or in one of its own. */
export type Encender = (opciones: Opciones) => Promise<{ url: string; apagar(): Promise<void> }>;

export class Pc {
  carpeta: string;
  /** Of a main PC: what its owner wrote down the first day. */
  codigoRescate = '';
  readonly #arrancar: () => ReturnType<Encender>;
  #servicio: Awaited<ReturnType<Encender>> | undefined;
  #url = '';
  #token = '';

  constructor(encender: Encender, opciones: Opciones & { carpetaDatos: string }) {
    this.carpeta = opciones.carpetaDatos;
    this.#arrancar = () => encender({ ...AISLADO, ...opciones, carpetaDatos: this.carpeta });
  }

  get encendida(): boolean {
    return this.#servicio !== undefined;
  }

  /** The owner, who is at every PC. */
  get dueno(): Persona {
    return persona(this.#url, 1, this.#token);
  }

  async encender(): Promise<void> {
    this.#servicio ??= await this.#arrancar();
    this.#url = this.#servicio.url;
  }

  async apagar(): Promise<void> {
    const servicio = this.#servicio;
    this.#servicio = undefined;
    await servicio?.apagar();
  }

  /** Signs in first, if it has to. */
  async pedir(hacer: (dueno: Persona) => Promise<Respuesta>): Promise<Respuesta> {
    const respuesta = await hacer(this.dueno);
    if (![401, 403].includes(respuesta.estado)) return respuesta;
    this.#token =
      (await this.dueno.post('/ingresar', { usuarioId: 1, pin: PIN })).cuerpo.token ?? this.#token;
    return hacer(this.dueno);
  }
}

/** A sale as the person at the till knows it. */
export interface Cobro {
  id: string;
  datos: {
    items: { varianteId: number; cantidad: number }[];
    pagos: { medio: string }[];
    facturar?: boolean;
  };
  total: number;
  efectivo: number;
  estado: 'confirmada' | 'rechazada' | 'en duda' | 'descartada';
}

export interface Caja {
  pc: Pc;
  linea: Linea;
  puestoId: number;
  cobros: Map<string, Cobro>;
  /** The sales that it put on hold and has not taken back, by their names. */
  enEspera: Set<string>;
}

export interface Local {
  principal: Pc;
  cajas: Caja[];
  /** One more, that whoever asks for it puts away. */
  conectarOtra(nombre: string): Promise<Caja>;
  cerrar(): Promise<void>;
}

/** A bicycle shop: it gives credit, which only the main PC can, and takes used bikes, which it may stop doing. */
export async function abrirLocal(
  carpeta: string,
  encender: Encender,
  terminal: OpcionesTerminal,
  urlServicio: string | null = null,
): Promise<Local> {
  const puertoRed = await puertoFijo();
  const enLinea = { urlServicio, sinServicioAutomatico: true };
  const principal = new Pc(encender, { carpetaDatos: join(carpeta, 'principal'), puertoRed, ...enLinea });
  const enLaPrincipal = async (hacer: (dueno: Persona) => Promise<Respuesta>) =>
    exigir(await principal.pedir(hacer));
  await principal.encender();
  await configurar(principal);
  for (const id of ARTICULOS) {
    const articulo = { nombre: `Cámara ${id}`, precioCentavos: id * 100_001, stockInicial: STOCK_INICIAL };
    await enLaPrincipal((dueno) => dueno.post('/productos', articulo));
  }
  await enLaPrincipal((dueno) => dueno.post('/clientes', { nombre: 'Eva Luna' }));
  await enLaPrincipal((dueno) =>
    dueno.put('/comercio/funciones', { funcion: 'recargo_medio_pago', usar: true }),
  );
  await enLaPrincipal((dueno) => dueno.put('/red', { activa: true }));

  async function conectarOtra(nombre: string): Promise<Caja> {
    const pc = new Pc(encender, { carpetaDatos: join(carpeta, nombre), terminal });
    await pc.encender();
    const enlace = () => leerEnlace({ carpetaDatos: pc.carpeta });
    const linea = await tenderLinea(
      () => puertoRed,
      () => enlace().clave,
    );
    const { codigo } = (await enLaPrincipal((dueno) => dueno.post('/red/codigo'))).codigo;
    await pc.dueno.post('/caja-conectada/conectar', { direccion: '127.0.0.1', puerto: linea.puerto, codigo });
    const { puestoId } = enlace();
    await enLaPrincipal((dueno) => dueno.post(`/red/puestos/${puestoId}/confirmar`));
    const caja = { pc, linea, puestoId, cobros: new Map(), enEspera: new Set<string>() };
    await revisar(caja);
    return caja;
  }
  const cajas = [await conectarOtra('a'), await conectarOtra('b')];
  return {
    principal,
    cajas,
    conectarOtra,
    async cerrar() {
      await Promise.all([
        ...[principal, ...cajas.map(({ pc }) => pc)].map((pc) => pc.apagar()),
        ...cajas.map((c) => c.linea.cortar()),
      ]);
    },
  };
}

/** The first day of a main PC. */
export async function configurar(principal: Pc): Promise<void> {
  const comercio = { comercio: 'Bicis Sur', rubro: 'bicicleteria', dueno: 'Ana Paz', pin: PIN };
  principal.codigoRescate = exigir(
    await principal.pedir((dueno) => dueno.post('/primera-configuracion', comercio)),
  ).codigoRescate;
}

export function exigir({ estado, cuerpo }: Respuesta): Respuesta['cuerpo'] {
  if (estado >= 300) throw new Error(`${estado}: ${JSON.stringify(cuerpo)}`);
  return cuerpo;
}

export const revisar = async ({ pc }: Caja) => exigir(await pc.dueno.post('/caja-conectada/revisar'));

/** Rings up anything, at the prices that the register shows, and charges it. */
export async function vender(
  caja: Caja,
  uno: Uno,
  id: string,
  medio: string,
  otros: Pick<Cobro['datos'], 'facturar'> = {},
): Promise<void> {
  const items = ARTICULOS.slice(uno([0, 1, 2])).map((varianteId) => ({
    varianteId,
    cantidad: uno([1, 2, 5]),
  }));
  const precios = await caja.pc.pedir((dueno) => dueno.post('/ventas/precios', { variantes: ARTICULOS }));
  const config = await caja.pc.pedir((dueno) => dueno.get('/ventas/config'));
  const suma = items.reduce((total, i) => total + exigir(precios)[i.varianteId] * i.cantidad, 0);
  const parte = uno([1, 50_000, 100_000]);
  const pagos = [
    { medio, importeCentavos: parte, refId: 1, usado: { descripcion: 'Playera rodado 26' } },
    { medio: 'efectivo', importeCentavos: suma - parte },
  ];
  const calculados = calcularPagos(suma, pagos, exigir(config).medios);
  const enEfectivo = calculados.pagos.filter((p) => p.medio === 'efectivo');
  await cobrar(caja, {
    id,
    datos: { items, pagos, ...otros },
    total: calculados.totalFinal,
    efectivo: enEfectivo.reduce((total, p) => total + p.cobradoCentavos, 0),
    estado: 'en duda',
  });
}

/** Sends it, for the first time or once more. One that was confirmed stays so, whatever is answered now. */
export async function cobrar(caja: Caja, cobro: Cobro): Promise<void> {
  const { id, datos, total } = cobro;
  const anterior = caja.cobros.get(id);
  if (anterior?.estado !== 'confirmada') caja.cobros.set(id, cobro);
  const cuerpo = { ...datos, notas: id, totalMostradoCentavos: total };
  const respuesta = await caja.pc.pedir((dueno) => dueno.post('/ventas', cuerpo, { 'tvl-id-venta': id }));
  if (respuesta.estado === 201) {
    if (respuesta.cuerpo.totalCentavos !== total)
      throw new Error(`La venta ${id} se confirmó por otro total`);
    caja.cobros.set(id, Object.assign(cobro, { estado: 'confirmada' }));
  } else if (respuesta.estado === 500) exigir(respuesta);
  // The copy's refusal of one that was in doubt settles nothing.
  else if (respuesta.estado !== 504 && cobro.estado === 'en duda') {
    if (!anterior || !respuesta.encabezados.has('tvl-sin-conexion')) cobro.estado = 'rechazada';
  }
}

export async function descartar({ pc, cobros }: Caja, id: string): Promise<Respuesta> {
  const motivo = 'El cliente devolvió todo';
  const respuesta = await pc.pedir((dueno) =>
    dueno.post(`/caja-conectada/pendientes/${id}/descartar`, { motivo }),
  );
  const cobro = cobros.get(id);
  if (cobro && respuesta.estado === 200) cobro.estado = 'descartada';
  return respuesta;
}

export async function rechazadas({ pc }: Caja): Promise<string[]> {
  const pendientes: { id: string; error: unknown }[] = exigir(
    await pc.dueno.get('/caja-conectada/pendientes'),
  );
  return pendientes.flatMap(({ id, error }) => (error ? [id] : []));
}

/** For what may be asked of a PC that is gone. */
export function sinRespuesta(error: unknown): void {
  if (!(error instanceof TypeError && error.cause)) throw error;
}
