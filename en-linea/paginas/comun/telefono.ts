import type { Motivo, Novedades } from '#en-linea/src/telefonos.ts';
import {
  PREVENTA_ETIQUETA_CIFRAR,
  PREVENTA_ETIQUETA_PEDIDO,
  PREVENTA_ETIQUETA_PIN,
  PREVENTA_MINUTOS_CATALOGO,
  PREVENTA_MINUTOS_SIN_CAMBIOS,
  preventaAadDatos,
  preventaAadPedido,
} from '#shared/preventa.ts';
import { type Anotacion, type Envio, saleSolo, sinFoto, sinLosViejos } from './envios.ts';
import { Memoria } from './memoria.ts';
import { abrir, alAzar, huellaDe, leerClave, sellar, verificadorDe } from './sello.ts';
import { llamar, Negativa, SinSenal } from './servicio.ts';

export interface Pagina {
  nombre: string;
  etiquetaDatos: string;
  etiquetaPin: string;
  aadDatos(vinculoId: number): string;
  /** It works without a signal, so it keeps its data on the phone and can check the PIN by itself. */
  deCalle: boolean;
}

export const paginaDeCalle = (nombre: string): Pagina => ({
  nombre,
  etiquetaDatos: PREVENTA_ETIQUETA_CIFRAR,
  etiquetaPin: PREVENTA_ETIQUETA_PIN,
  aadDatos: preventaAadDatos,
  deCalle: true,
});

export type Problema = Exclude<Motivo, 'pin'> | 'sinEnlace' | 'incompleto' | 'ilegible';

export interface DelComercio {
  generado: string;
  comercio: string;
  persona: string;
}

export interface Estado<Datos> {
  fase: 'abriendo' | 'pin' | 'adentro' | Problema;
  /** A new link is being tried on a phone whose present one works. */
  hayAnterior: boolean;
  vinculoId: number;
  datos: Datos | undefined;
  /** When the service got them. */
  subido: string;
  /** The service answered that it has none yet. */
  sinSubir: boolean;
  /** The PC has left nothing for longer than one that is on: it is off, or another one took its place. */
  pcCallada: boolean;
  envios: Envio[];
  sinSenal: boolean;
  /** The phone is full. */
  sinLugar: boolean;
}

interface Vinculo {
  id: number;
  codigo: string;
  clave: CryptoKey;
  /** This phone's own secret, by which the service knows it. */
  pase: string;
  /** Of the verifier that the service accepted, and the wrong PINs typed since. */
  pin?: { huella: string; errados: number };
  problema?: Problema;
}

interface Sellado {
  vinculoId: number;
  version: number;
  subido: string;
  bytes: ArrayBuffer;
}

interface Guardado {
  vinculo: Vinculo;
  /** A link that was opened and not yet claimed. Until it is, it replaces nothing. */
  invitacion: Vinculo;
  sellado: Sellado;
  envios: Envio[];
}

/** A PC that is on leaves a catalogue at least this often. */
const MINUTOS_AL_DIA = PREVENTA_MINUTOS_SIN_CAMBIOS + 2 * PREVENTA_MINUTOS_CATALOGO;

/** Past these, only the service checks the PIN. */
const ERRADOS_SIN_SENAL = 5;

/** A phone's link with its shop: the way in, the data that come and the messages that go. */
export class Telefono<Datos extends DelComercio> {
  estado: Estado<Datos> = {
    fase: 'abriendo',
    hayAnterior: false,
    vinculoId: 0,
    datos: undefined,
    subido: '',
    sinSubir: false,
    pcCallada: false,
    envios: [],
    sinSenal: false,
    sinLugar: false,
  };

  readonly #pagina: Pagina;
  readonly #memoria: Memoria<Guardado>;
  readonly #oyentes = new Set<() => void>();
  #vinculo: Vinculo | undefined;
  #verificador: string | undefined;
  #version = 0;

  constructor(pagina: Pagina) {
    this.#pagina = pagina;
    this.#memoria = new Memoria(pagina.nombre);
  }

  escuchar = (oyente: () => void) => {
    this.#oyentes.add(oyente);
    return () => this.#oyentes.delete(oyente);
  };

  // --- The way in --------------------------------------------------------------------------------

  /** Takes the link in the address, if there is one, and goes on from where the phone stands. */
  async abrir(): Promise<void> {
    const entero = await this.#tomarEnlace();
    const [vinculo, invitacion] = [
      await this.#memoria.leer('vinculo'),
      await this.#memoria.leer('invitacion'),
    ];
    const actual = invitacion ?? vinculo;
    this.#vinculo = actual;
    this.#poner({
      hayAnterior: vinculo !== undefined && !vinculo.problema && (invitacion !== undefined || !entero),
      vinculoId: vinculo?.id ?? 0,
      envios: await this.#guardar('envios', (envios = []) => sinLosViejos(envios)),
    });
    // The PIN holds while the tab lives: a reload doesn't ask for it again.
    const verificador = actual && sessionStorage.getItem(actual.codigo);
    if (!entero || !actual) this.#poner({ fase: entero ? 'sinEnlace' : 'incompleto' });
    else if (actual.problema || !verificador) this.#poner({ fase: actual.problema ?? 'pin' });
    else await this.#pasar(actual, verificador);
  }

  /** Gives what is wrong with the PIN, if anything. */
  async entrar(pin: string): Promise<string | undefined> {
    await this.#releerVinculo();
    const vinculo = this.#vinculo;
    if (!vinculo) return undefined;
    const verificador = await verificadorDe(vinculo.clave, this.#pagina.etiquetaPin, pin);
    const huella = await huellaDe(verificador);
    const conocido = vinculo.pin && vinculo.pin.errados < ERRADOS_SIN_SENAL ? vinculo.pin : undefined;
    try {
      if (conocido?.huella !== huella) {
        if (conocido)
          await this.#guardarVinculo({ ...vinculo, pin: { ...conocido, errados: conocido.errados + 1 } });
        await this.#pedir(vinculo, verificador, 'novedades', 15);
      }
    } catch (error) {
      if (error instanceof SinSenal)
        return conocido ? 'Ese no es tu PIN.' : 'No hay señal. Para entrar hace falta internet.';
      if (!(error instanceof Negativa)) throw error;
      if (!error.motivo || error.motivo === 'pin') return error.message;
      await this.#terminar(vinculo, error.motivo);
      return undefined;
    }
    await this.#guardarVinculo({
      ...vinculo,
      pin: this.#pagina.deCalle ? { huella, errados: 0 } : undefined,
    });
    await this.#guardar('invitacion', (otra) => (otra?.codigo === vinculo.codigo ? undefined : otra));
    if (this.#pagina.deCalle) sessionStorage.setItem(vinculo.codigo, verificador);
    await this.#pasar(vinculo, verificador);
    return undefined;
  }

  /** Until the PIN is typed again. */
  salir(): void {
    if (this.estado.fase !== 'adentro') return;
    sessionStorage.clear();
    this.#verificador = undefined;
    this.#poner({ fase: 'pin', datos: undefined });
  }

  async seguirConElAnterior(): Promise<void> {
    await this.#guardar('invitacion', () => undefined);
    await this.abrir();
  }

  // --- What goes and what comes ------------------------------------------------------------------

  /** When it ends the message is safe on the phone. It leaves as soon as it can. false: its ref was there already. */
  async anotar(anotacion: Anotacion): Promise<boolean> {
    const { vinculoId, datos } = this.estado;
    const envio = {
      ...anotacion,
      mensaje: { ...anotacion.mensaje, segun: datos?.generado },
      creado: new Date().toISOString(),
      vinculoId,
      comercio: datos?.comercio ?? '',
    };
    const envios = await this.#memoria.cambiar('envios', (envios = []) =>
      envios.some(({ ref }) => ref === envio.ref) ? envios : [...envios, envio],
    );
    this.#poner({ envios });
    void this.#mandar();
    return this.estado.envios.some(({ ref, creado }) => ref === envio.ref && creado === envio.creado);
  }

  /** One that an earlier link left behind goes by the present one. */
  async mandarDeNuevo(ref: string): Promise<void> {
    await this.#cambiarEnvio(ref, { vinculoId: this.estado.vinculoId, mandado: undefined });
    void this.#mandar();
  }

  descartar(ref: string): Promise<void> {
    return this.#cambiarEnvios((envios) => envios.filter((envio) => envio.ref !== ref));
  }

  /** Apart from each other, so that a catalogue that takes minutes holds no order back. */
  async sincronizar(): Promise<void> {
    await this.#releerVinculo();
    await Promise.all([this.#mandar(), this.#traer()]);
  }

  /** In the order in which they were entered: a new customer before their order, a report before its correction. */
  readonly #mandar = this.#enLinea(async (vinculo, verificador) => {
    const envios = (await this.#memoria.leer('envios')) ?? [];
    // Another tab may have added to them.
    if (JSON.stringify(envios) !== JSON.stringify(this.estado.envios)) this.#poner({ envios });
    for (const { ref, mensaje, salio } of envios.filter((envio) => saleSolo(envio, vinculo.id))) {
      const datos = await sellar(
        vinculo.clave,
        PREVENTA_ETIQUETA_PEDIDO,
        preventaAadPedido(vinculo.id),
        mensaje,
      );
      if (!salio && navigator.onLine) await this.#cambiarEnvio(ref, { salio: true });
      try {
        await this.#pedir(vinculo, verificador, 'mensajes', 90, { ref, datos });
        await this.#cambiarEnvio(ref, { mandado: true });
      } catch (error) {
        if (!(error instanceof Negativa) || error.motivo) throw error;
        await this.#cambiarEnvio(ref, { rechazo: error.message });
      }
    }
  });

  readonly #traer = this.#enLinea(async (vinculo, verificador) => {
    const refs = this.estado.envios.filter(({ mandado, tomado }) => mandado && !tomado).map(({ ref }) => ref);
    const respuesta = await this.#pedir(vinculo, verificador, 'novedades', 20, { refs });
    const { sellado, tomados }: Novedades = JSON.parse(new TextDecoder().decode(respuesta));
    const callada = sellado ? Date.now() - Date.parse(sellado.subido) : 0;
    this.#poner({ sinSubir: !sellado, pcCallada: callada > MINUTOS_AL_DIA * 60_000 });
    for (const [ref, tomado] of Object.entries(tomados)) {
      await this.#cambiarEnvios((envios) =>
        envios.map((uno) => (uno.ref === ref ? { ...uno, tomado, mensaje: sinFoto(uno.mensaje) } : uno)),
      );
    }
    if (!sellado || sellado.version === this.#version) return;
    const nuevo = {
      ...sellado,
      vinculoId: vinculo.id,
      bytes: await this.#pedir(vinculo, verificador, 'datos', 300),
    };
    // Kept before it is shown: whoever sees it may drive out of reach and reload.
    if (this.#pagina.deCalle) await this.#guardar('sellado', () => nuevo);
    await this.#mostrar(vinculo, nuevo);
  });

  /** A job that runs once at a time, and once more if it was asked for meanwhile. Without a signal it waits for the next call. */
  #enLinea(hacer: (vinculo: Vinculo, verificador: string) => Promise<void>): () => Promise<void> {
    let cola = Promise.resolve();
    let enEspera = false;
    const correr = async () => {
      enEspera = false;
      const [vinculo, verificador] = [this.#vinculo, this.#verificador];
      try {
        if (vinculo && verificador) await hacer(vinculo, verificador);
      } catch (error) {
        if (!(error instanceof Negativa || error instanceof SinSenal)) reportError(error);
        else if (vinculo && error instanceof Negativa && error.motivo && error.motivo !== 'pin')
          await this.#terminar(vinculo, error.motivo);
      }
    };
    return () => {
      if (!enEspera) cola = cola.then(correr).catch(reportError);
      enEspera = true;
      return cola;
    };
  }

  async #pedir(
    { id, codigo, pase }: Vinculo,
    verificador: string,
    que: string,
    segundos: number,
    cuerpo = {},
  ) {
    try {
      const respuesta = await llamar(`/telefonos/${id}/${que}`, segundos, {
        method: 'POST',
        headers: {
          'content-type': 'application/json',
          'x-tvl-codigo': codigo,
          'x-tvl-pase': pase,
          'x-tvl-verificador': verificador,
        },
        body: JSON.stringify(cuerpo),
      });
      this.#poner({ sinSenal: false });
      return respuesta;
    } catch (error) {
      this.#poner({ sinSenal: error instanceof SinSenal });
      throw error;
    }
  }

  // --- Its own steps -----------------------------------------------------------------------------

  /** false: there was a link, but cut short. */
  async #tomarEnlace(): Promise<boolean> {
    if (!location.hash) return true;
    const partes = new URLSearchParams(location.hash.slice(1));
    history.replaceState(null, '', location.pathname);
    const [id, codigo, clave] = [
      Number(partes.get('v')),
      partes.get('c') ?? '',
      await leerClave(partes.get('k')),
    ];
    if (!Number.isSafeInteger(id) || id < 1 || !/^[\w-]+$/.test(codigo) || !clave) return false;
    // People come back by the same link, from the chat in which they got it.
    const esElSuyo = (await this.#memoria.leer('vinculo'))?.codigo === codigo;
    await this.#memoria[esElSuyo ? 'intentar' : 'cambiar']('invitacion', (antes) =>
      esElSuyo ? undefined : { id, codigo, clave, pase: antes?.codigo === codigo ? antes.pase : alAzar(32) },
    );
    return true;
  }

  /** A new link opens in a new tab. One that stayed open must follow it, or it would write the old link back. */
  async #releerVinculo(): Promise<void> {
    const codigo = this.#vinculo?.codigo;
    const guardados = [await this.#memoria.leer('invitacion'), await this.#memoria.leer('vinculo')];
    if (!codigo || codigo !== this.#vinculo?.codigo) return;
    this.#vinculo = guardados.find((uno) => uno?.codigo === codigo);
    if (this.#vinculo) return;
    this.salir();
    await this.abrir();
  }

  async #pasar(vinculo: Vinculo, verificador: string): Promise<void> {
    this.#verificador = verificador;
    this.#version = 0;
    this.#poner({ vinculoId: vinculo.id, hayAnterior: false });
    const sellado = await this.#memoria.leer('sellado');
    if (sellado?.vinculoId === vinculo.id) await this.#mostrar(vinculo, sellado);
    else this.#poner({ fase: 'adentro' });
    void this.sincronizar();
  }

  async #mostrar({ id, clave }: Vinculo, { version, subido, bytes }: Sellado): Promise<void> {
    const { etiquetaDatos, aadDatos } = this.#pagina;
    const datos = await abrir<Datos>(clave, etiquetaDatos, aadDatos(id), bytes).catch(() => undefined);
    if (!this.#verificador) return;
    this.#version = version;
    // Data that don't open leave the last ones that did in sight.
    if (datos) this.#poner({ fase: 'adentro', datos, subido });
    else if (!this.estado.datos) this.#poner({ fase: 'ilegible' });
  }

  /** The shop's data leave the phone. What the person entered stays. */
  async #terminar(vinculo: Vinculo, problema: Problema): Promise<void> {
    this.#verificador = undefined;
    const marcar = (uno?: Vinculo) =>
      uno?.codigo === vinculo.codigo ? { ...uno, pin: undefined, problema } : uno;
    await this.#guardar('vinculo', marcar);
    await this.#guardar('invitacion', marcar);
    await this.#guardar('sellado', (sellado) => (sellado?.vinculoId === vinculo.id ? undefined : sellado));
    this.#poner({ fase: problema, datos: undefined });
  }

  /** What the service or the shop can tell again. Without room for it the page goes on, and says so. */
  async #guardar<Que extends keyof Guardado, Nuevo extends Guardado[Que] | undefined>(
    que: Que,
    cambio: (antes: Guardado[Que] | undefined) => Nuevo,
  ): Promise<Nuevo> {
    const nuevo = await this.#memoria.intentar(que, cambio);
    const { sinLugar } = this.#memoria;
    if (sinLugar !== this.estado.sinLugar) this.#poner({ sinLugar });
    return nuevo;
  }

  async #guardarVinculo(vinculo: Vinculo): Promise<void> {
    this.#vinculo = await this.#guardar('vinculo', () => vinculo);
  }

  #cambiarEnvio(ref: string, cambios: Partial<Envio>): Promise<void> {
    return this.#cambiarEnvios((envios) =>
      envios.map((uno) => (uno.ref === ref ? { ...uno, ...cambios } : uno)),
    );
  }

  async #cambiarEnvios(cambio: (envios: Envio[]) => Envio[]): Promise<void> {
    this.#poner({ envios: await this.#guardar('envios', (envios = []) => cambio(envios)) });
  }

  #poner(cambios: Partial<Estado<Datos>>): void {
    this.estado = { ...this.estado, ...cambios };
    for (const oyente of this.#oyentes) oyente();
  }
}
