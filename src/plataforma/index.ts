/**
 * What the shell needs of a desktop. Electron fulfils it in the installed program (./electron), a browser of the
 * machine where Electron isn't there (./navegador). Neither holds a rule of the shell.
 */
import type { Impresora, Resultado } from '#shared/escritorio.ts';
import type { Sobre } from '../puente.ts';

/** The desktop of this process, chosen by its entry point before anything else runs. */
export let plataforma: Plataforma;

export function usarPlataforma(elegida: Plataforma): void {
  plataforma = elegida;
}

export interface Plataforma {
  readonly programa: Programa;
  /** Missing where the program can't replace itself. */
  readonly actualizaciones?: ClienteActualizaciones;

  pedirIdioma(idioma: string): void;
  /** The name under which the system groups the program's windows. */
  identificar(id: string): void;
  carpeta(cual: 'aplicaciones' | 'usuario' | 'documentos'): string;
  cambiarCarpetaDeUsuario(carpeta: string): void;
  /** false when another instance runs; that one's `alRepetir` is then called. */
  tomarInstancia(alRepetir: () => void): Promise<boolean>;
  /** Windows can be opened from here on. */
  lista(): Promise<void>;
  /** Runs once, when the last window has closed or the system asks the program to end; then the process ends. */
  alTerminar(despedida: () => Promise<void>): void;
  salir(codigo: number): void;

  /** It opens no other window and goes to no other address until it is told what to allow. */
  crearVentana(opciones: OpcionesVentana): Promise<Ventana>;
  /** Answers what the bridge of a page sends on that channel. */
  atender(canal: string, responder: (remitente: Remitente, argumentos: unknown[]) => Promise<Sobre>): void;
  sacarMenu(): void;
  coloresOscuros(): boolean;
  monitores(): Promise<Monitor[]>;
  alQuitarMonitor(aviso: () => void): void;

  /** Lays the HTML out, unseen, at that width in CSS pixels. */
  abrirHoja(html: string, ancho: number): Promise<Hoja>;
  avisar(aviso: Aviso): Promise<void>;
  abrirEnlace(direccion: string): Promise<void>;
  abrirArchivo(ruta: string): Promise<void>;
  mostrarEnCarpeta(ruta: string): void;
}

export interface Programa {
  instalado: boolean;
  version: string;
  /** The installed program's resources folder; otherwise the root of the project. */
  carpeta: string;
}

export interface OpcionesVentana {
  titulo: string;
  /** What shows until the page paints. */
  fondo: string;
  icono?: string;
  forma: Forma;
}

export type Forma =
  /** An ordinary window, the only kind whose pages get the bridge. Hidden until shown, and then maximised. */
  | { tipo: 'principal'; tamano: Tamano; minimo: Tamano }
  /** Centred and frameless; it can only be moved and runs no scripts. Hidden until shown. */
  | { tipo: 'cartel'; tamano: Tamano }
  /** Fills a display at once, and never takes the keyboard. */
  | { tipo: 'monitor'; area: Area };

export interface Ventana {
  /** Ends when the first frame is ready; fails when the page can't be loaded. */
  cargar(direccion: string): Promise<void>;
  /** Past the cache. */
  recargar(): void;
  mostrar(): void;
  /** Restores it when minimised and gives it the focus. */
  traerAlFrente(): void;
  cerrar(): void;
  alCerrar(aviso: () => void): void;

  /** The window is refused whatever `aviso` does. */
  alPedirVentana(aviso: (direccion: string) => void): void;
  permitirNavegacion(permitida: (direccion: string) => boolean): void;
  permitir(permisos: Permisos): void;
  /** No menu opens for an empty list. */
  alClicDerecho(menu: (clic: ClicDerecho) => OpcionMenu[]): void;

  /** Whatever title the page gives itself. */
  fijarTitulo(titulo: string): void;
  ponerMenu(nombre: string, opciones: OpcionMenu[]): void;
  alternarHerramientas(): void;
  cortarConexiones(): Promise<void>;
}

export interface Permisos {
  peticion(direccion: string, permiso: string, medios: readonly string[]): boolean;
  consulta(origen: string, permiso: string): boolean;
}

/** The page that sent a request over the bridge. Its dialogs belong to its window. */
export interface Remitente {
  direccion: string;
  impresoras(): Promise<Impresora[]>;
  copiarTexto(texto: string): Promise<void>;
  /** null when cancelled. */
  elegirArchivo(propuesto: string, filtro: { nombre: string; extension: string }): Promise<string | null>;
  /** null when cancelled. */
  elegirCarpeta(): Promise<string | null>;
}

type Edicion = 'cut' | 'copy' | 'paste' | 'selectAll';

export interface ClicDerecho {
  editable: boolean;
  seleccion: string;
  puede: Record<Edicion, boolean>;
}

export type OpcionMenu =
  | 'separador'
  | { texto: string; edicion: Edicion; habilitada: boolean }
  /** With `marcada` it is one of several choices. `atajo` is a digit, pressed with Ctrl (or Cmd) and Shift. */
  | { texto: string; elegir(): void; marcada?: boolean; atajo?: number };

export interface Hoja {
  /** Of its content, in CSS pixels. */
  alto(): Promise<number>;
  /** Without backgrounds. */
  imprimir(trabajo: Trabajo): Promise<Resultado>;
  /** With backgrounds and without margins. */
  pdf(pulgadas: Tamano): Promise<Uint8Array>;
  cerrar(): void;
}

export interface Trabajo {
  /** Without one, the print dialog asks. */
  impresora?: string;
  /** In micrometres; without one, the dialog's. */
  papel?: Tamano | 'A4';
  /** The printer's own, or none. */
  margenes: boolean;
}

export interface Aviso {
  tipo: 'error' | 'warning';
  titulo: string;
  mensaje: string;
  detalle?: string;
}

export interface Tamano {
  ancho: number;
  alto: number;
}

export interface Area extends Tamano {
  x: number;
  y: number;
}

export interface Monitor {
  principal: boolean;
  area: Area;
}

/** Downloads by itself any newer version, and reports it only once its checksum and its signature are right. */
export interface ClienteActualizaciones {
  apuntarA(fuente: string): void;
  escuchar(eventos: EventosActualizacion): void;
  /** Fails when the feed can't be read; doesn't wait for the download. */
  revisar(): Promise<void>;
  instalarAlSalir(instalar: boolean): void;
  /** Silently, and starts the program again. */
  salirEInstalar(): void;
}

export interface EventosActualizacion {
  buscando(): void;
  alDia(): void;
  progreso(porcentaje: number): void;
  descargada(): void;
  error(error: Error): void;
}
