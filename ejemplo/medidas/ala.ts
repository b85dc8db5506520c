import type { Base } from '#servidor/db/conexion.ts';
import type { Rubro } from '#shared/rubros.ts';
import type { Acceso } from './banco/http.ts';
import type { EnMarcha } from './banco/servidor.ts';

/** What a wing brings to `npm run medir`. Each of its two lists gets a copy of the shop, and may change it. */
export interface Ala {
  local(tamano: Tamano): Local;
  tiempos(db: Base): Medida[] | Promise<Medida[]>;
  /** `db` is that of the running service. */
  tareas(db: Base, dueno: Dueno, servidor: EnMarcha): Tarea[] | Promise<Tarea[]>;
  /** After each of the two lists, for what it left running. */
  alTerminar?(): Promise<void>;
}

/** As the command was given it. */
export interface Tamano {
  productos: number;
  ventas: number;
}

/** A large shop. It is filled once and kept under its name, which has to tell all that it depends on. */
export interface Local {
  nombre: string;
  descripcion: string;
  /** How long a life it has: what makes a shop older repeats it. Without it, years change nothing there. */
  dias?: number;
  llenar(db: Base): void;
}

/** Something that people feel, timed beside the least that it could take. */
export interface Medida {
  que: string;
  veces: number;
  /** Also tells how much more memory the process held at its worst. */
  conMemoria?: true;
  /** What has to be in place each time, without counting. */
  preparar?(): unknown;
  hacer(vez: number): unknown;
  /** The same rows, written or read with bare SQL on the same driver. */
  piso(vez: number): unknown;
}

/** Something heavy, done while somebody scans. */
export interface Tarea {
  que: string;
  /** The type that the shop takes meanwhile, for a feature that its own lacks. */
  rubro?: Rubro;
  /** Another PC than the one that runs in this process. */
  seEscaneaEn?: Acceso;
  /** A bulk write that must be one transaction: the only thing that may make a scan wait. */
  deUnaVez?: true;
  /** What has to be in place each time, without counting. */
  preparar?(): unknown;
  hacer(): Promise<Fruto>;
}

/** How many things a job gave. Asked after the last scan: opening an answer is no work of the service's. */
type Fruto = () => number | Promise<number>;

/**
 * The owner at the screens. What counts of an answer is its field `campo` ("a.b" for an inner one), a list or a number; without one, the
 * list that it is, or the rows of its workbook.
 */
export interface Dueno {
  id: number;
  get(camino: string, campo?: string): Promise<Fruto>;
  post(camino: string, datos: unknown, campo?: string): Promise<Fruto>;
}
