import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pasar } from 'node:timers/promises';
import { texto } from '#shared/formato.ts';
import type { Config } from '../../config.ts';
import type { Base } from '../../db/conexion.ts';
import { deAUna } from '../../lib/nucleo/deAUna.ts';
import { type Campos, campos } from '../../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../../lib/nucleo/errores.ts';
import { registro } from '../../lib/nucleo/registro.ts';
import { obtenerUsuario } from '../../lib/nucleo/usuarios.ts';
import { altasDe } from '../../lib/ventas/altas.ts';
import { ENCABEZADO_RESTAURADA } from '../../middleware/restaurando.ts';
import type { RespuestaDeLaPrincipal } from '../cifrado.ts';
import {
  ACTUALIZA_LA_CAJA,
  CAJA_ANTERIOR,
  type PedidoDeCopia,
  RUTAS,
  type VentaSinConexion,
} from '../protocolo.ts';
import {
  abrirCola,
  avisoDeDano,
  avisoDeRechazo,
  contarPendientes,
  descartarPendiente,
  estaEnDuda,
  listarPendientes,
  mandarPendientes,
  ofrecerDeNuevo,
  renglonesPendiente,
} from './cola.ts';
import { Copia } from './copia.ts';
import { borrarEnlace, type Enlace, guardarEnlace, leerEnlace } from './enlace.ts';
import { esperasConocidas, mandarEsperas, quedanEnEspera } from './esperas.ts';
import { Ingresos } from './ingresos.ts';
import {
  type Consulta,
  datosDe,
  ErrorDeHora,
  ErrorDeRed,
  Negativa,
  pedirCifrado,
  salioBien,
} from './linea.ts';
import { leerTramo } from './obra.ts';
import { PLAZOS, type Plazos } from './plazos.ts';
import { enDuda, estaAnulada, sigueAdentro } from './sinConexion.ts';
import { contarSinConfirmar, dejarSinConfirmar } from './sinConfirmar.ts';
import type { EstadoPuesto, VentaParaCargar, VentaPendiente } from './tipos.ts';
import { UltimasVentas } from './ultimasVentas.ts';

const SIN_CONFIRMAR = 423;

/** Something that goes on by itself. It never fails. */
interface Tarea {
  fin: Promise<void>;
  corte: AbortController;
}

/**
 * A connected register's link to its main PC: what it knows of the line, and the check that sends its waiting sales and
 * renews its copy. The requests of its screens are served in `atender.ts`.
 */
export class Terminal {
  readonly plazos: Plazos;
  readonly cola: Base;
  readonly copia: Copia;
  readonly ingresos = new Ingresos();
  readonly ultimasVentas = new UltimasVentas();
  readonly #config: Config;
  readonly #carpeta: string;
  readonly #relojes: NodeJS.Timeout[];
  #cerrada = false;
  #datos: Enlace;
  #revision: Tarea | undefined;
  #renovacion: Tarea | undefined;

  #conectado = false;
  #quitada = false;
  /** What is wrong with the link itself. */
  #problema: string | null;
  /** Why none of the waiting sales gets through. */
  #atasco: string | null = null;
  /** Instants of `performance.now()`, which nobody sets back. Until the first, screens go straight to the copy. */
  #sinProbarHasta = 0;
  #sinRenovarHasta = 0;

  constructor(config: Config) {
    this.#config = config;
    this.#datos = leerEnlace(config);
    this.#problema = this.#datos.verificacion === null ? null : this.#faltaConfirmar();
    this.#carpeta = join(config.carpetaDatos, 'copia-de-la-principal');
    mkdirSync(this.#carpeta, { recursive: true });
    this.copia = new Copia(config, this.#carpeta);
    this.cola = abrirCola(this.#carpeta);
    this.plazos = { ...PLAZOS, ...config.terminal.plazos };
    const revisar = () => this.revisar();
    this.#relojes = config.terminal.sinReloj
      ? []
      : [setTimeout(revisar, this.plazos.primeraRevision), setInterval(revisar, this.plazos.entreRevisiones)];
    for (const reloj of this.#relojes) reloj.unref();
  }

  get datos(): Readonly<Enlace> {
    return this.#datos;
  }

  get cerrada(): boolean {
    return this.#cerrada;
  }

  estado(): EstadoPuesto {
    const { nombre, comercio, equipo, direccion, verificacion } = this.#datos;
    return {
      nombre,
      comercio,
      principal: equipo,
      direccion,
      conectado: this.#conectado,
      quitada: this.#quitada,
      pendientes: contarPendientes(this.cola),
      sinConfirmar: contarSinConfirmar(this.cola),
      ultimaCopia: this.copia.meta.fecha,
      ultimoError:
        this.#problema ??
        (this.#conectado ? this.#atasco : null) ??
        avisoDeRechazo(this.cola) ??
        avisoDeDano(this.cola) ??
        (this.copia.deUnaMasNueva ? `${CAJA_ANTERIOR} ${ACTUALIZA_LA_CAJA}` : null),
      verificacion,
    };
  }

  guardarDatos(cambios: Partial<Enlace>): void {
    const datos = { ...this.#datos, ...cambios };
    guardarEnlace(this.#config, datos);
    this.#datos = datos;
  }

  // --- The line ----------------------------------------------------------------------------------

  /** One sealed request. However it ends, that is the latest news of the line. */
  async pedir(metodo: string, ruta: string, consulta: Consulta): Promise<RespuestaDeLaPrincipal> {
    let respuesta: RespuestaDeLaPrincipal;
    try {
      respuesta = await pedirCifrado(this.#datos, metodo, ruta, consulta);
    } catch (error) {
      // Whoever hung up knows nothing new of the line.
      if (!consulta.senal?.aborted) this.#notarFalla(error);
      throw error;
    }
    if (this.cerrada) throw new ErrorDeRed('Esta caja se está cerrando', true);
    this.#notarRespuesta(respuesta);
    return respuesta;
  }

  convieneProbar(): boolean {
    return this.#conectado || performance.now() >= this.#sinProbarHasta;
  }

  /** A screen's request found no connection. A check that hangs on the same line would keep the next from telling. */
  notarCorte(): void {
    this.#sinProbarHasta = Math.max(this.#sinProbarHasta, performance.now() + this.plazos.trasUnCorte);
    for (const tarea of [this.#revision, this.#renovacion]) tarea?.corte.abort();
  }

  #notarRespuesta({ estado, encabezados }: RespuestaDeLaPrincipal): void {
    this.#conectado = estado !== SIN_CONFIRMAR;
    this.#quitada = false;
    this.#problema = this.#conectado ? null : this.#faltaConfirmar();
    this.#sinProbarHasta = 0;
    if (this.#conectado && this.#datos.verificacion !== null) this.guardarDatos({ verificacion: null });
    const restaurada = encabezados[ENCABEZADO_RESTAURADA];
    if (!restaurada || restaurada === this.copia.meta.restaurada) return;
    this.copia.marcarVencida();
    ofrecerDeNuevo(this.cola);
    this.copia.anotarMeta({ restaurada });
  }

  #notarFalla(error: unknown): void {
    if (!(error instanceof ErrorDeRed || error instanceof Negativa)) return;
    this.#conectado = false;
    this.#quitada = error instanceof Negativa && error.estado === 401;
    if (error instanceof ErrorDeHora) this.#problema = error.message;
    if (!(error instanceof Negativa)) return;
    this.#sinProbarHasta = 0;
    this.#problema = this.#quitada
      ? 'La PC principal desconectó esta caja. Conectala de nuevo desde Configuración.'
      : error.message;
  }

  #faltaConfirmar(): string {
    return `Falta confirmar esta caja en la PC principal (código ${this.#datos.verificacion ?? ''}).`;
  }

  // --- The check ---------------------------------------------------------------------------------

  /** Shares the one that runs, or with `esperar` the next. It never fails. */
  revisar(esperar = false): Promise<void> {
    return this.#revisarDeAUna(this.cola, esperar);
  }

  readonly #revisarDeAUna = deAUna(async () => {
    if (this.cerrada) return;
    this.#revision = this.#empezar((senal) => this.#ponerseAlDia(senal));
    await this.#revision.fin;
    this.#revision = undefined;
  });

  /** For whoever has asked for a check, and sees its result: the copy, which a check only starts, may take hours. */
  async esperarLaCopia(): Promise<void> {
    await Promise.race([this.#renovacion?.fin, pasar(this.plazos.alRevisar, undefined, { ref: false })]);
  }

  #empezar(hacer: (senal: AbortSignal) => Promise<void>): Tarea {
    const corte = new AbortController();
    const fin = hacer(corte.signal).catch((error) => {
      if (error instanceof ErrorDeRed) this.#sinProbarHasta = Number.POSITIVE_INFINITY;
      else if (!(error instanceof Negativa || corte.signal.aborted)) {
        registro.aviso('Problema al revisar la conexión con la PC principal', error);
      }
    });
    return { fin, corte };
  }

  async #ponerseAlDia(senal: AbortSignal): Promise<void> {
    const consulta = { espera: this.plazos.ping, version: this.copia.version, senal };
    const enEspera = esperasConocidas(this.cola);
    const ping = await this.pedir('GET', RUTAS.ping, consulta);
    if (ping.estado === SIN_CONFIRMAR) return;
    const datos = datosDe(ping);
    const nombre = texto(datos.nombre);
    if (nombre && nombre !== this.#datos.nombre) this.guardarDatos({ nombre });
    quedanEnEspera(this.cola, enEspera, datos.esperas);

    this.#atasco = await mandarPendientes(this.cola, async (venta) => {
      const cuerpo = JSON.stringify({ ...venta, anulada: await this.#seAnulo(venta) });
      const consulta = { cuerpo, espera: this.plazos.ventaPendiente, senal };
      return this.pedir('POST', RUTAS.ventaSinConexion, consulta);
    });
    await this.mandarEsperas(senal);
    if (texto(datos.version) !== this.copia.version) this.#renovarLaCopia();
  }

  /** The copy stays as it was before the restore for as long as a sale waits. */
  async #seAnulo({ idLocal, entrada }: VentaSinConexion): Promise<boolean | undefined> {
    if (entrada.enDudaDesde === undefined) return undefined;
    return this.copia.usar((copia) => copia && estaAnulada(copia.db, this.#datos.puestoId, idLocal));
  }

  mandarEsperas(senal?: AbortSignal): Promise<void> {
    return mandarEsperas(this.cola, (espera) => {
      const consulta = { cuerpo: JSON.stringify(espera), espera: this.plazos.ventaPendiente, senal };
      return this.pedir('POST', RUTAS.espera, consulta);
    });
  }

  /** Apart from the check, since the queue and the news of the line can't wait for it. */
  #renovarLaCopia(): void {
    const ahora = performance.now();
    if (this.#renovacion || !this.#nadaEspera() || ahora < this.#sinRenovarHasta) return;
    this.#sinRenovarHasta = ahora + this.plazos.entreCopias;
    this.#renovacion = this.#empezar(async (senal) => {
      const pedir = async (pedido: PedidoDeCopia) => {
        const consulta = { cuerpo: JSON.stringify(pedido), espera: this.plazos.copia, senal };
        const respuesta = await this.pedir('POST', RUTAS.copia, consulta);
        if (!salioBien(respuesta)) throw new Error('La principal no mandó la copia');
        return leerTramo(datosDe(respuesta));
      };
      // The copy that holds a waiting sale stays.
      await this.copia.renovar(pedir, () => this.#nadaEspera(), senal);
    });
    void this.#renovacion.fin.then(() => {
      this.#renovacion = undefined;
    });
  }

  #nadaEspera(): boolean {
    return contarPendientes(this.cola) === 0;
  }

  // --- For the owner -----------------------------------------------------------------------------

  esDueno(token: string): Promise<boolean> {
    const ingreso = this.ingresos.de(token);
    if (!ingreso) return Promise.resolve(false);
    return this.copia.usar((copia) => {
      const usuario = copia && sigueAdentro(copia, ingreso) && obtenerUsuario(copia.db, ingreso.usuarioId);
      return usuario ? usuario.esDueno : false;
    });
  }

  listarPendientes(): VentaPendiente[] {
    return listarPendientes(this.cola, this.#quitada);
  }

  renglonesPendiente(id: string): Promise<VentaParaCargar> {
    return this.copia.usar((copia) => renglonesPendiente(this.cola, id, this.#quitada, copia?.db));
  }

  /** Not under a pass in progress, which may be getting that very sale through. */
  async descartarPendiente(id: string, motivo: unknown): Promise<void> {
    while (this.#revision) await this.#revision.fin;
    if (estaEnDuda(this.cola, id) && !this.#quitada) throw enDuda();
    descartarPendiente(this.cola, id, this.#quitada, motivo);
  }

  /** With what tells its customer and its articles from those that a restore may put in their place. */
  dejarSinConfirmar(id: string, usuarioId: number, datos: Campos): Promise<void> {
    return this.copia.usar((copia) => {
      const cuerpo = campos(datos.cuerpo);
      const altas = copia && altasDe(copia.db, cuerpo);
      const enDudaDesde = new Date().toISOString();
      dejarSinConfirmar(this.cola, id, usuarioId, { ...datos, cuerpo: { ...cuerpo, altas, enDudaDesde } });
    });
  }

  /** Nobody can sign in on such a register, and there is nothing on it to protect. */
  estaVacia(): boolean {
    return !this.copia.existe() && this.#nadaEspera();
  }

  /** The link file goes last: a PC that dies halfway is still a register, and can be unlinked again. */
  async desconectar(): Promise<void> {
    if (!this.#nadaEspera() || contarSinConfirmar(this.cola) > 0) {
      throw new ErrorUsuario(
        'Hay ventas hechas sin conexión que todavía no llegaron a la principal.',
        'Esperá a que vuelva la conexión y se manden.',
      );
    }
    await this.cerrar();
    rmSync(this.#carpeta, { recursive: true, force: true });
    borrarEnlace(this.#config);
  }

  /** From this moment it takes no more sales. */
  async cerrar(): Promise<void> {
    this.#cerrada = true;
    for (const reloj of this.#relojes) clearInterval(reloj);
    for (const tarea of [this.#revision, this.#renovacion]) {
      tarea?.corte.abort();
      await tarea?.fin;
    }
    this.copia.cerrar();
    this.cola.close();
  }
}
