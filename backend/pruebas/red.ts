/** The shop network in tests: everything listens and speaks on the loopback interface. */
import type { Opciones } from '#servidor/config.ts';
import {
  cifrar,
  claveDeCifrado,
  claveDeEmparejar,
  codigoVerificacion,
  descifrar,
  EXTRA_DE_EMPAREJAR,
  extraDePeticion,
  extraDeRespuesta,
  leerRespuesta,
  nuevoPar,
  RUTA_CIFRADA,
} from '#servidor/red/cifrado.ts';
import { ENCABEZADO_HORA, ENCABEZADO_PUESTO, RUTAS } from '#servidor/red/protocolo.ts';
import type { Rubro } from '#shared/rubros.ts';
import { type Comercio, comercioDePrueba, type Persona, type Respuesta } from './servidor.ts';

export interface Principal extends Comercio, RedDelLocal {}

interface RedDelLocal {
  /** Where its registers reach it, at 127.0.0.1. */
  puertoRed: number;
  /** What "Conectar una caja" shows. */
  codigo(): Promise<string>;
  confirmar(puestoId: number): Promise<void>;
}

/** A business whose owner has switched "Varias cajas" on. */
export async function principalDePrueba(
  rubro: Rubro = 'supermercado',
  opciones: Opciones = {},
): Promise<Principal> {
  const comercio = await comercioDePrueba(rubro, opciones);
  // The port goes as a function because it has to be read after the network is switched on, which
  // `abrirRed` does first.
  return { ...comercio, ...(await abrirRed(comercio.dueno, () => comercio.red.puerto())) };
}

/** Switches it on at any main PC. */
export async function abrirRed(dueno: Persona, puerto: () => number): Promise<RedDelLocal> {
  exigir(await dueno.put('/red', { activa: true }));
  return {
    puertoRed: puerto(),
    codigo: async () => exigir(await dueno.post('/red/codigo')).codigo.codigo,
    confirmar: async (puestoId) => void exigir(await dueno.post(`/red/puestos/${puestoId}/confirmar`)),
  };
}

/**
 * Lets setup steps fail where they happen instead of passing a refusal on. Only 200 is accepted:
 * even a 201 throws, with status and body in the message.
 */
function exigir({ estado, cuerpo }: Pick<Respuesta, 'estado' | 'cuerpo'>) {
  if (estado !== 200) throw new Error(`${estado}: ${JSON.stringify(cuerpo)}`);
  return cuerpo;
}

export interface Contestacion extends Pick<Respuesta, 'estado' | 'cuerpo' | 'encabezados'> {
  /**
   * True when the answer came out of an envelope, false when it travelled in clear, as refusals of
   * an envelope do in `mandar`.
   */
  sellada: boolean;
}

/** A request in clear, from any PC of the network. */
export async function enClaro(puerto: number, ruta: string, datos?: unknown): Promise<Contestacion> {
  // Leaving out `datos` makes a GET; `null` still makes a POST, whose body is the text "null".
  const respuesta = await fetch(
    `http://127.0.0.1:${puerto}${ruta}`,
    datos === undefined
      ? {}
      : { method: 'POST', headers: { 'content-type': 'application/json' }, body: JSON.stringify(datos) },
  );
  return contestacion(respuesta.status, respuesta.headers, Buffer.from(await respuesta.arrayBuffer()), false);
}

/**
 * Gives answers in clear and opened ones the same shape. Without a JSON content type the body
 * stays a Buffer.
 */
function contestacion(estado: number, encabezados: Headers, bytes: Buffer, sellada: boolean): Contestacion {
  const esJson = encabezados.get('content-type')?.includes('application/json');
  return { estado, encabezados, sellada, cuerpo: esJson ? JSON.parse(bytes.toString()) : bytes };
}

/**
 * The id and the time travel in clear as headers, while `bytes` was sealed with both. Changing
 * either after sealing gives an envelope whose outside contradicts its inside.
 */
export interface Sobre {
  puestoId: number | string;
  hora: number;
  bytes: Buffer;
}

export type CajaAMano = Awaited<ReturnType<typeof cajaAMano>>;

/** A register that is no more than its key, for trying the main PC with whatever can be put in an envelope. */
export async function cajaAMano(
  principal: RedDelLocal & Pick<Principal, 'dueno'>,
  { nombre = 'Caja 2', confirmada = true } = {},
) {
  // Pairing goes in order: the code, a new key pair, then the public half sent in clear. The main
  // PC answers with its own public half and the register's lasting key, wrapped.
  const codigo = await principal.codigo();
  const { privada, publica } = nuevoPar();
  const alta = exigir(await enClaro(principal.puertoRed, RUTAS.emparejar, { codigo, nombre, publica }));
  const id: number = alta.puestoId;
  // The wrapping key comes from both halves and the code. It serves only to unwrap `clave`, which
  // seals everything afterwards.
  const envoltorio = claveDeEmparejar(privada, alta.publica, codigo);
  const clave = descifrar(envoltorio, Buffer.from(alta.claveCifrada, 'base64'), EXTRA_DE_EMPAREJAR).toString(
    'hex',
  );
  // With `confirmada: false` a test gets a register still waiting, and can confirm it later with
  // its `id`.
  if (confirmada) await principal.confirmar(id);

  // The methods read `caja.puerto` and `caja.encabezados` at each call, so a test may change them
  // midway.
  const caja = {
    id,
    clave,
    verificacion: codigoVerificacion(publica, alta.publica),
    puerto: principal.puertoRed,
    /** Those that go with each request. */
    encabezados: {} as Record<string, string>,

    // `hora` can be given to make an envelope from another moment; it is sealed in as well as
    // sent.
    sellar(pedido: unknown, hora = Date.now()): Sobre {
      const contenido = Buffer.from(JSON.stringify(pedido));
      return {
        puestoId: id,
        hora,
        bytes: cifrar(claveDeCifrado(clave), contenido, extraDePeticion(id, hora)),
      };
    },

    async mandar({ puestoId, hora, bytes }: Sobre): Promise<Contestacion> {
      const respuesta = await fetch(`http://127.0.0.1:${caja.puerto}${RUTA_CIFRADA}`, {
        method: 'POST',
        headers: { [ENCABEZADO_PUESTO]: String(puestoId), [ENCABEZADO_HORA]: String(hora) },
        body: new Uint8Array(bytes),
      });
      const datos = Buffer.from(await respuesta.arrayBuffer());
      // Only a 200 carries an envelope. The status of the request itself is inside: an outer 200
      // may hold a 400, and the inner one is what the test gets.
      if (respuesta.status !== 200) return contestacion(respuesta.status, respuesta.headers, datos, false);
      // The answer is opened with the `hora` of the envelope sent but this register's own `id`,
      // even if the envelope named another `puestoId`.
      const abierta = leerRespuesta(descifrar(claveDeCifrado(clave), datos, extraDeRespuesta(id, hora)));
      return contestacion(abierta.estado, new Headers(abierta.encabezados), abierta.cuerpo, true);
    },

    // Later headers win: those of the call replace the register's, which replace the content type.
    // Without `datos`, `c` is null rather than text.
    pedido: (m: string, r: string, datos?: unknown, encabezados: Record<string, string> = {}) => ({
      m,
      r,
      h: { 'content-type': 'application/json', ...caja.encabezados, ...encabezados },
      c: datos === undefined ? null : JSON.stringify(datos),
    }),

    // Seals anew with the current time. To send the very same envelope twice, keep what `sellar`
    // gave and pass it to `mandar` again.
    pedir: (
      m: string,
      r: string,
      datos?: unknown,
      encabezados?: Record<string, string>,
    ): Promise<Contestacion> => caja.mandar(caja.sellar(caja.pedido(m, r, datos, encabezados))),

    /** From now on its requests are that person's. Gives what the sign-in answered. */
    async entrar(usuarioId = principal.dueno.id, pin = '1234') {
      // A refused sign-in throws here, so the previous person's token stays in place.
      const ingreso = exigir(await caja.pedir('POST', '/api/ingresar', { usuarioId, pin }));
      caja.encabezados.authorization = `Bearer ${ingreso.token}`;
      return ingreso;
    },
  };
  return caja;
}
