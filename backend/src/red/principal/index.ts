/** The main PC's side of the shop network: what listens while "Varias cajas" is on, and what the owner sees of it. */
import { randomInt } from 'node:crypto';
import { createSocket, type Socket } from 'node:dgram';
import { once } from 'node:events';
import type { RequestListener, Server } from 'node:http';
import { hostname, networkInterfaces } from 'node:os';
import { soloDigitos, texto } from '#shared/formato.ts';
import type { Config } from '../../config.ts';
import { dejarDeSeguir, olvidarCambiosViejos } from '../../db/cambios.ts';
import type { Base } from '../../db/conexion.ts';
import { dejarDeEscuchar, escuchar, puertoDe } from '../../escuchar.ts';
import { guardarAjuste, leerAjuste } from '../../lib/nucleo/ajustes.ts';
import { leerComercio } from '../../lib/nucleo/comercio.ts';
import { Fila } from '../../lib/nucleo/deAUna.ts';
import { campos } from '../../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../../lib/nucleo/errores.ts';
import { funcionesActivas } from '../../lib/nucleo/funciones.ts';
import { registro } from '../../lib/nucleo/registro.ts';
import { seisCifras } from '../cifrado.ts';
import { type Anuncio, type Emparejada, MENSAJE_BUSCAR, type Saludo } from '../protocolo.ts';
import { altaDePuesto, listarPuestos, type Puesto, type PuestoPorConfirmar } from './puestos.ts';
import { cajaAnterior, Relevo } from './relevo.ts';

const AJUSTE = 'red_local';
const VIGENCIA_CODIGO_MS = 10 * 60_000;
/**
 * Wrong ones only: the fifth cancels the code.
 */
const INTENTOS = 5;

/**
 * A snapshot that `estado` puts together at each call; nothing in it is kept up to date
 * afterwards.
 */
export interface EstadoRed {
  activa: boolean;
  disponible: boolean;
  equipo: string;
  direcciones: string[];
  /**
   * Tells whether the last failed opening found the port taken. A successful opening clears it,
   * but closing doesn't touch it.
   */
  puertoOcupado: boolean;
  puestos: (Puesto & { conectado: boolean })[];
  porConfirmar: PuestoPorConfirmar[];
  codigo: { codigo: string; vence: string } | null;
}

/**
 * Owns the listening server, the search socket and the pairing code, and leaves the registers'
 * requests to `Relevo`. Opening and closing run one at a time through `#fila`. The saved setting
 * and the open server are separate facts: `guardada` reads what the owner chose, while `#lan` says
 * what is happening now.
 */
export class RedPrincipal {
  readonly #db: Base;
  readonly #config: Config;
  readonly #relevo: Relevo;
  /**
   * Being defined is what counts as on: `estado`, `puerto`, `nuevoCodigo` and `#abrir` all go by
   * it.
   */
  #lan: Server | undefined;
  #udp: Socket | undefined;
  /**
   * Kept in memory alone, so a restart or a closing forgets it.
   */
  #codigo: { codigo: string; vence: number; intentos: number } | undefined;
  #puertoOcupado = false;
  /** Opening and closing wait for each other: a second click must not find the port taken by the first. */
  readonly #fila = new Fila();

  constructor(db: Base, config: Config) {
    this.#db = db;
    this.#config = config;
    this.#relevo = new Relevo(db, config.carpetaDatos);
  }

  /** The API that the registers' requests go to. */
  usarAplicacion(app: RequestListener): void {
    this.#relevo.usarAplicacion(app);
  }

  disponible(): boolean {
    return funcionesActivas(this.#db).has('varias_cajas');
  }

  /** Whether the owner left it on. */
  guardada(): boolean {
    return campos(leerAjuste(this.#db, AJUSTE)).activa === true;
  }

  /** 0 while it is closed. */
  puerto(): number {
    return this.#lan ? puertoDe(this.#lan) : 0;
  }

  /**
   * A register counts as connected only while the network is open, even if it was heard a moment
   * before closing.
   */
  estado(): EstadoRed {
    const activa = this.#lan !== undefined;
    const { puestos, porConfirmar } = listarPuestos(this.#db);
    const vigente = this.#codigoVigente();
    return {
      activa,
      disponible: this.disponible(),
      equipo: hostname(),
      direcciones: direccionesLocales(),
      puertoOcupado: this.#puertoOcupado,
      puestos: puestos.map((p) => ({ ...p, conectado: activa && this.#relevo.seOye(p.id) })),
      porConfirmar,
      codigo: vigente ? { codigo: vigente.codigo, vence: new Date(vigente.vence).toISOString() } : null,
    };
  }

  saludo(): Saludo {
    return { tvl: 1, comercio: leerComercio(this.#db)?.nombre ?? '', equipo: hostname() };
  }

  // --- On and off --------------------------------------------------------------------------------

  /** Never fails: the shop sells all the same. */
  async arrancarSiCorresponde(): Promise<void> {
    // When the network isn't to open, the changes stop being followed, as no register will come
    // for them. `activar` is called without `guardar`, since the choice is already stored.
    try {
      if (this.guardada() && this.disponible()) await this.activar();
      else dejarDeSeguir(this.#db);
    } catch (error) {
      registro.error('No se pudo abrir la red del local', error);
    }
  }

  /** A PC that has just recovered the shop is the one that its registers look for. */
  async trasRestaurar(): Promise<void> {
    this.#relevo.olvidarContactos();
    await this.arrancarSiCorresponde();
  }

  /** With `guardar`, it also opens at every start from now on. */
  async activar(guardar = false): Promise<void> {
    // Opening comes before saving: if it throws, the setting stays as it was.
    await this.#fila.pedir(this, () => this.#abrir());
    if (guardar) guardarAjuste(this.#db, AJUSTE, { activa: true });
  }

  async desactivar(guardar = true): Promise<void> {
    // Saved before closing, so a failure to close doesn't bring the network back at the next
    // start. With `guardar` false, the setting and the list of changes stay, and a later start can
    // go on from them.
    if (guardar) guardarAjuste(this.#db, AJUSTE, { activa: false });
    await this.#fila.pedir(this, () => this.#cerrar());
    // Only after closing, because a register's request for its copy goes through `seguirCambios`.
    if (guardar) dejarDeSeguir(this.#db);
  }

  async #abrir(): Promise<void> {
    // A second request that waited in the queue finds it open and does nothing.
    if (this.#lan) return;
    const { puertoRed, hostRed, puertoBusqueda } = this.#config;
    try {
      // `Relevo` opens before the port does, since requests go to it from the moment the port
      // listens.
      await this.#relevo.abrir();
      this.#lan = await escuchar((p, res) => this.#relevo.atender(p, res), puertoRed, hostRed);
      this.#lan.on('connection', (socket) => this.#relevo.recibirConexion(socket));
    } catch (error) {
      // Undoes the first step when the second fails. `#lan` is still undefined then, so a new
      // attempt starts from the beginning.
      await this.#relevo.cerrar();
      this.#puertoOcupado = campos(error).code === 'EADDRINUSE';
      throw new ErrorUsuario(
        'No se pudo abrir la red del local.',
        this.#puertoOcupado
          ? 'Hay otro programa usando la conexión de Torvelo. Cerralo o reiniciá la PC y probá de nuevo.'
          : 'Probá de nuevo. Si Windows pregunta si permitís la conexión, tocá "Permitir".',
      );
    }
    this.#puertoOcupado = false;
    // A port of 0 leaves the search off, and the rest works without it.
    if (puertoBusqueda) await this.#escucharBusqueda(puertoBusqueda, hostRed);
    olvidarCambiosViejos(this.#db);
    registro.info(`Red del local abierta en el puerto ${this.puerto()}`);
  }

  /** Without it, a register can still be connected by typing this PC's address. */
  async #escucharBusqueda(puerto: number, host: string): Promise<void> {
    const udp = createSocket({ type: 'udp4', reuseAddr: true });
    try {
      // `once` rejects on an `error` event, so a failed `bind` lands in the catch and the network
      // stays open without the search.
      await once(udp.bind(puerto, host), 'listening');
    } catch (error) {
      registro.aviso('No se pudo escuchar la búsqueda de cajas', error);
      udp.close();
      return;
    }
    const avisar = (error: unknown) => registro.aviso('La búsqueda de cajas no está disponible', error);
    udp.on('error', avisar).on('message', (mensaje, { port, address }) => {
      if (mensaje.toString() !== MENSAJE_BUSCAR) return;
      try {
        // Made anew for each search, so a changed shop name is announced. `puerto` is the one for
        // the registers' requests, not the one that heard the search.
        const anuncio: Anuncio = { ...this.saludo(), puerto: this.puerto() };
        udp.send(JSON.stringify(anuncio), port, address);
      } catch (error) {
        // A forged sender, such as port 0, must not stop the service.
        avisar(error);
      }
    });
    this.#udp = udp;
  }

  async #cerrar(): Promise<void> {
    const [lan, udp] = [this.#lan, this.#udp];
    // Cleared before any wait: from here on `estado` says that it is closed, and no code can be
    // asked for or used while the server finishes.
    this.#codigo = this.#lan = this.#udp = undefined;
    udp?.close();
    if (lan) await dejarDeEscuchar(lan);
    await this.#relevo.cerrar();
  }

  // --- Pairing -----------------------------------------------------------------------------------

  /** The one before stops working. */
  nuevoCodigo(): { codigo: string; vence: string } {
    if (!this.#lan) throw new ErrorUsuario('Primero prendé "Varias cajas".');
    // The limit itself is left out, so it goes from 0 to 999999; 42 becomes "000042".
    const codigo = seisCifras(randomInt(1_000_000));
    const vence = Date.now() + VIGENCIA_CODIGO_MS;
    this.#codigo = { codigo, vence, intentos: 0 };
    return { codigo, vence: new Date(vence).toISOString() };
  }

  /** One code pairs one register, which then waits for the owner's confirmation. */
  emparejar(escrito: unknown, nombre: unknown, publica: unknown): Emparejada {
    // Comes before the code is looked at, so a malformed key uses up no attempt. One from
    // `nuevoPar` has 44 bytes, which are 60 characters in base64.
    if (typeof publica !== 'string' || publica.length < 40 || publica.length > 200) throw cajaAnterior();
    const alta = altaDePuesto(this.#db, this.#comprobarCodigo(escrito), nombre, publica);
    // Only once the register has been added: if `altaDePuesto` throws, the same code can be tried
    // again.
    this.#codigo = undefined;
    const { comercio, equipo } = this.saludo();
    return { ...alta, comercio, equipo };
  }

  #comprobarCodigo(escrito: unknown): string {
    const vigente = this.#codigoVigente();
    if (!vigente) {
      throw new ErrorUsuario(
        'No hay un código vigente.',
        'En la PC principal, en Configuración → Varias cajas, tocá "Conectar una caja" para ver el código.',
        403,
      );
    }
    // Returns the stored code, not what was typed, so what `altaDePuesto` receives has exactly its
    // six digits.
    if (soloDigitos(texto(escrito)) === vigente.codigo) return vigente.codigo;
    vigente.intentos += 1;
    if (vigente.intentos >= INTENTOS) this.#codigo = undefined;
    // The advice depends on `#codigo` after the count: four mistakes ask to look again, the fifth
    // to get a new code.
    throw new ErrorUsuario(
      'El código no coincide.',
      this.#codigo
        ? 'Revisá los 6 números que muestra la PC principal.'
        : 'Por seguridad se anuló: pedí uno nuevo en la PC principal.',
      403,
    );
  }

  /**
   * An expired code isn't erased, only ignored, and it still works in the very millisecond of
   * `vence`.
   */
  #codigoVigente() {
    return this.#codigo && this.#codigo.vence >= Date.now() ? this.#codigo : undefined;
  }
}

/** What the owner may type on a register. */
export function direccionesLocales(): string[] {
  // A PC with cable and wifi may give two addresses, and one without a network gives an empty
  // list.
  return Object.values(networkInterfaces())
    .flatMap((deUnaPlaca) => deUnaPlaca ?? [])
    .filter(({ family, internal }) => family === 'IPv4' && !internal)
    .map(({ address }) => address);
}
