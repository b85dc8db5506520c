/**
 * The bridge between the screens and the desktop shell: `window.tvlEscritorio`, in the main window alone.
 *
 * The shell opens no window for a page: `window.open` hands an https address to the system's browser and ignores
 * any other, the service's own too. An attachment is shown inside the page, or saved with a `download` link.
 */
export interface Escritorio {
  impresoras(): Promise<Impresora[]>;
  imprimir(html: string, opciones?: OpcionesImpresion): Promise<Resultado>;
  pdf(html: string, opciones?: OpcionesPdf): Promise<ResultadoPdf>;
  copiarTexto(texto: string): Promise<boolean>;
  /** Only a PDF made with `paraMandar` in this run, and only on Windows. */
  copiarArchivo(ruta: string): Promise<boolean>;
  /** Only a PDF made with `paraMandar` in this run. */
  mostrarArchivo(ruta: string): Promise<boolean>;
  /** At that chat, `https://wa.me/…`, or else without recipient or message. Fails when nothing opened. */
  abrirWhatsapp(chat?: string): Promise<'escritorio' | 'web'>;
  abrirCajon(impresora: string): Promise<Resultado>;
  /** null when cancelled. */
  elegirCarpeta(): Promise<string | null>;
  /** Shows `/#pantalla-cliente` on the second monitor, in a window that has no bridge. */
  pantallaCliente(activa: boolean): Promise<Resultado>;
  /** `desarrollo`: the switcher of development databases is on. */
  info(): Promise<{ desarrollo: boolean }>;
  ayudaRemota(): Promise<Resultado>;
  /** The zoom of the whole page, held between 1 and 1.3. */
  letra(factor: number): void;
  actualizacion(): Promise<Actualizacion>;
  buscarActualizacion(): Promise<Actualizacion>;
  /** When it answers `lista`, the program is about to quit and come back in its new version. */
  instalarActualizacion(): Promise<Actualizacion>;
}

/** Characters that a print or a PDF may have, pictures included. */
export const HTML_MAXIMO = 15_000_000;

/** `error` is a sentence for the screen. */
export type Resultado = { ok: true } | { ok: false; error: string };

export type ResultadoPdf =
  | { ok: true; ruta: string }
  | { ok: false; cancelado: true; error?: undefined }
  | { ok: false; cancelado?: undefined; error: string };

export interface Impresora {
  nombre: string;
  predeterminada: boolean;
}

/** Backgrounds are not printed. */
export interface OpcionesImpresion {
  /** 80 when absent. From 200 on it is an A4 sheet; below, a roll as long as its content. */
  anchoMm?: number;
  /** Makes it a label: each page exactly `anchoMm` × `altoMm`. */
  altoMm?: number;
  /** Prints there without asking; absent or empty, the print dialog asks. */
  impresora?: string;
  /** For an A4 sheet that brings its own margins. */
  sinMargenes?: boolean;
}

/** A PDF has no margins of its own and keeps its backgrounds. */
export interface OpcionesPdf {
  /** Without ".pdf"; "Comprobante" when absent. */
  nombre?: string;
  /** Saved in a temporary folder without asking, ready for `copiarArchivo` and `mostrarArchivo`. */
  paraMandar?: boolean;
  /** Saved there without asking. */
  carpeta?: string;
  /** One page of this width, as long as its content; absent, A4 pages. */
  anchoMm?: number;
  /** Opens the saved file with the system's program. */
  abrir?: boolean;
}

/** `sin-copia`: downloaded, but the copy of the database that must come first failed. */
export type EstadoActualizacion =
  'apagada' | 'buscando' | 'al-dia' | 'descargando' | 'lista' | 'sin-copia' | 'error';

export interface Actualizacion {
  estado: EstadoActualizacion;
  /** The instant of the last outcome. */
  revisada: string | null;
  /** 0 to 100, while downloading. */
  progreso?: number;
}

/** The fragment of the address at which the screens show the customer's page. */
export const FRAGMENTO_PANTALLA_CLIENTE = '#pantalla-cliente';
