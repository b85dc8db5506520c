import { formatearDinero, formatearNumero, normalizarBusqueda, redondear } from '#shared/formato.ts';
import { CON_SERVICIOS } from '#shared/funciones/grupos.ts';
import type { Funcion } from '#shared/funciones.ts';
import { type Unidad, unidadDe } from '#shared/productos.ts';
import type { Vocabulario } from '#shared/rubros.ts';
import type { Base } from '../../../db/conexion.ts';
import type { Fila } from '../../archivos/planilla/index.ts';
import type { Codigo } from '../../catalogo/codigos.ts';
import { limpiarUnidad } from '../../catalogo/productos/datos.ts';
import { cantidad } from '../../catalogo/stock.ts';
import { type Campos, idsDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';
import { vocabularioDe } from '../../nucleo/rubro.ts';
import type { Trabajo } from '../../nucleo/trabajo.ts';
import { ES_TOTAL } from '../planillas/celdas.ts';
import { leerCifras } from '../planillas/cifras.ts';
import { columnasDe, filasConDatos, type Mapeo } from '../planillas/columnas.ts';
import { type Analisis, estadoSegun, type FilaPlaneada, type Plan } from '../planillas/revision.ts';
import {
  type Actual,
  type Actuales,
  esDeFabrica,
  leerActuales,
  type Variante,
  variantesDe,
} from './actuales.ts';
import { type CampoProducto, camposDe, cifrasDe, type DatosFila, leerFilaDatos } from './campos.ts';
import { type Medida, medidasDe, mismaMedida, type Repetidos, repetidosDe } from './talles.ts';

/** What each row of a sheet would do to the catalogue as it is now. */

export interface FilaDelPlan extends FilaPlaneada {
  datos: DatosFila;
  /** The article of the shop that it changes. */
  productoId?: number;
  /** Of a new one, the row that names it first: the others bring its sizes. */
  nuevoDe?: number;
  /** All that is known of a new article, and only what changes of one that exists. */
  valores?: Valores;
  /** Those to create. */
  variantes?: VarianteNueva[];
  /** Those that a variant gets which is there already. */
  codigos?: { varianteId: number; nuevos: Codigo[] }[];
  stock?: { varianteId: number; real: number };
  /** A new one that is a job: it keeps no stock. */
  esServicio?: boolean;
  /** Somebody still has to enter something. */
  faltan?: boolean;
}

export type Valores = Pick<
  DatosFila,
  'precio' | 'costo' | 'minimo' | 'marca' | 'categoria' | 'proveedor' | 'unidad'
>;

export interface VarianteNueva extends Medida {
  stock: number;
  codigos: Codigo[];
}

type Decision = Omit<FilaDelPlan, 'fila' | 'datos' | 'aviso'>;

/** `opciones` is {actualizarStock, sumarIva, conTotales, sinTitulos, servicios, salvo, decimales}. */
export function* planificar(
  db: Base,
  analisis: Analisis<CampoProducto>,
  mapeo: Mapeo<CampoProducto>,
  { actualizarStock, sumarIva, conTotales, sinTitulos, servicios, salvo, decimales }: Campos,
): Trabajo<Plan<FilaDelPlan>> {
  const { ofrecidos } = camposDe(db);
  const funciones = funcionesActivas(db);
  const columnas = columnasDe(mapeo);
  const cifras = yield* leerCifras(analisis, cifrasDe(columnas), decimales);
  const leer = (celdas: Fila) => leerFilaDatos(celdas, columnas, cifras, ofrecidos, sumarIva === true);
  const actuales = yield* leerActuales(db);
  const repetidos = yield* repetidosDe(analisis, mapeo, leer, actuales);
  const planificador = new Planificador(actuales, repetidos, {
    actualizarStock: Boolean(actualizarStock),
    porKilo: columnas.flatMap(([campo, indice]) =>
      (campo === 'precio' || campo === 'costo') && cifras.porKilo.has(indice) ? campo : [],
    ),
    conTotales: conTotales === true,
    sinTitulos: sinTitulos === true,
    funciones,
    vocabulario: vocabularioDe(db),
  });
  const filas: FilaDelPlan[] = [];
  for (const [fila, celdas] of filasConDatos(analisis)) {
    const { datos, error, avisos = [] } = leer(celdas);
    const decision = error ? conError(error) : planificador.decidir(fila, datos, avisos);
    filas.push({ fila, datos, ...decision, aviso: avisos.join(' ') || undefined });
    yield;
  }
  const quizasServicios = puedenSerServicios(funciones, filas);
  if (quizasServicios) apartarServicios(filas, servicios === true, new Set(idsDe(salvo)));
  const { quizasTotales, quizasTitulos } = planificador;
  // Whoever brings nothing but names has no headings among them.
  const hayOtras = !analisis.lectura && quizasTitulos.length < filas.length;
  return {
    filas,
    dudas: cifras.dudas,
    quizasTotales,
    quizasTitulos: hayOtras ? quizasTitulos : [],
    quizasServicios,
  };
}

/** Where jobs are sold, and no row says how many there are or what the reader reads on one. */
const puedenSerServicios = (funciones: ReadonlySet<Funcion>, filas: readonly FilaDelPlan[]) =>
  CON_SERVICIOS.some((funcion) => funciones.has(funcion)) &&
  filas.some(({ estado }) => estado === 'nuevo') &&
  !filas.some(({ datos: { stock, minimo, codigo = '' } }) => stock || minimo || esDeFabrica(codigo));

/** The new ones are all jobs or all goods, but for the rows in `salvo`. */
function apartarServicios(
  filas: readonly FilaDelPlan[],
  servicios: boolean,
  salvo: ReadonlySet<number>,
): void {
  for (const planeada of filas) {
    if (planeada.estado !== 'nuevo' || salvo.has(planeada.fila) === servicios) continue;
    planeada.esServicio = true;
    planeada.cambios.push('no lleva stock');
  }
}

const conError = (mensaje: string): Decision => ({ estado: 'error', cambios: [], mensaje });

const losQueHay = (cambios: readonly (string | false | undefined)[]) =>
  cambios.filter((cambio) => typeof cambio === 'string');

interface Opciones {
  actualizarStock: boolean;
  /** What the sheet says of a kilo. */
  porKilo: readonly ('precio' | 'costo')[];
  /** New articles may begin with "Total". */
  conTotales: boolean;
  /** What has nothing beside its name is no article. */
  sinTitulos: boolean;
  funciones: ReadonlySet<Funcion>;
  vocabulario: Vocabulario;
}

/** An article as the rows before this one left it: no two rows change the same thing of it. */
interface EnLaPlanilla {
  fila: number;
  datos: DatosFila;
  /** Which row brought each of its sizes; nothing while one row speaks of all of it. */
  medidas?: { clave: string; fila: number }[];
}

class Planificador {
  readonly quizasTotales: string[] = [];
  readonly quizasTitulos: string[] = [];
  private readonly actuales: Actuales;
  private readonly repetidos: Repetidos;
  private readonly opciones: Opciones;
  private readonly filaDeCodigo = new Map<string, number>();
  private readonly cambiados = new Map<number, EnLaPlanilla>();
  private readonly nuevosPorCodigo = new Map<string | undefined, EnLaPlanilla>();
  private readonly nuevosPorNombre = new Map<string, EnLaPlanilla[]>();

  constructor(actuales: Actuales, repetidos: Repetidos, opciones: Opciones) {
    this.actuales = actuales;
    this.repetidos = repetidos;
    this.opciones = opciones;
  }

  /** Adds to `avisos` what of the row doesn't come in. */
  decidir(fila: number, datos: DatosFila, avisos: string[]): Decision {
    const { codigo } = datos;
    if (codigo !== undefined && !this.repetidos.codigos.has(codigo)) {
      const conEseCodigo = this.filaDeCodigo.get(codigo);
      if (conEseCodigo) return conError(`El código ${codigo} ya aparece en la fila ${conEseCodigo}.`);
      this.filaDeCodigo.set(codigo, fila);
    }
    if (datos.marca) datos.marca = this.comoSeEscribe(datos.marca);
    if (this.opciones.porKilo.length > 0) datos.unidad ??= 'kg';
    const medidas = this.opciones.funciones.has('variantes') ? medidasDe(datos, this.repetidos) : [];

    const porCodigo = this.actuales.porCodigo.get(codigo);
    if (porCodigo) return this.cambiar(porCodigo, fila, datos, medidas, avisos);
    const clave = normalizarBusqueda(datos.nombre);
    const aSecas = normalizarBusqueda(datos.soloNombre);
    const actual =
      this.elQueSeLlama(clave, datos, medidas) ??
      (this.repetidos.tocayos.has(aSecas) ? undefined : this.elQueSeLlama(aSecas, datos, medidas));
    if (typeof actual === 'string') return conError(actual);
    if (actual) return this.cambiar(actual, fila, datos, medidas, avisos);
    const { producto } = this.opciones.vocabulario;
    if (!clave) return conError(`Falta el nombre (no hay ningún ${producto} con ese código).`);
    return this.crear(fila, datos, clave, medidas, avisos);
  }

  /** A brand is what its articles say: the shop's way to write it stands. */
  private comoSeEscribe(marca: string): string {
    const clave = normalizarBusqueda(marca);
    const suya = this.actuales.marcas.get(clave);
    if (suya === undefined) this.actuales.marcas.set(clave, marca);
    return suya ?? marca;
  }

  /** Nobody sells a piece at the price of a kilo. */
  private sinLoDelKilo(datos: DatosFila, unidad: Unidad, avisos: string[]): void {
    for (const campo of unidad === 'kg' ? [] : this.opciones.porKilo) {
      if (datos[campo] === undefined) continue;
      delete datos[campo];
      avisos.push(`El ${campo} es por peso, y no se vende por kilo.`);
    }
  }

  // --- Which article it is -----------------------------------------------------------------------

  /** The article of the shop that a row with an unknown code speaks of, or why nobody can tell. */
  private elQueSeLlama(
    clave: string,
    datos: DatosFila,
    medidas: readonly Medida[],
  ): Actual | string | undefined {
    const { codigo, otroCodigo, nombre } = datos;
    const porElOtro = otroCodigo && this.actuales.porCodigo.get(otroCodigo);
    // Two shops' own numbers may be the same: then the name has to be too, or nothing may speak against it.
    if (porElOtro && (normalizarBusqueda(porElOtro.nombre) === clave || !esOtro(porElOtro, datos, [])))
      return porElOtro;

    const homonimos = this.actuales.porNombre.get(clave);
    if (!homonimos) return undefined;
    const compartido = this.repetidos.codigos.has(codigo ?? '');
    const posibles = homonimos.filter((h) => !esOtro(h, compartido ? {} : datos, medidas));
    if (codigo !== undefined) return posibles.find((h) => medidas.length > 0 || !this.cambiados.has(h.id));
    if (posibles.length < 2) return posibles[0];
    const [sinCodigo, otroSinCodigo] = posibles.filter((h) => !h.deFabrica && !h.propio);
    if (sinCodigo && !otroSinCodigo) return sinCodigo;
    return `Hay ${posibles.length} que se llaman "${nombre}": poné el código para saber cuál es.`;
  }

  // --- One that the shop has ---------------------------------------------------------------------

  private cambiar(
    actual: Actual,
    fila: number,
    datos: DatosFila,
    medidas: readonly Medida[],
    avisos: string[],
  ): Decision {
    const { destino, aCrear } = this.queVariantes(actual, datos, medidas);
    const antes = this.cambiados.get(actual.id);
    // The only one there is stands for all of it.
    const deUna = destino && (medidas.length > 0 || actual.cuantas > 1);
    const claves = deUna ? [String(destino.id)] : aCrear.map(claveDe);
    const repetida = antes && (claves.length > 0 ? filaDe(antes, claves) : antes.fila);
    if (repetida) return conError(`"${datos.nombre ?? actual.nombre}" ya aparece en la fila ${repetida}.`);
    this.cambiados.set(actual.id, anotar(antes ?? { fila, datos }, claves, fila));

    const unidad = this.unidadNueva(actual, datos.unidad);
    const suUnidad = unidad ?? unidadDe(actual.unidad);
    this.sinLoDelKilo(datos, suUnidad, avisos);
    const deTodos = antes ? undefined : this.valoresQueCambian(actual, datos, unidad, avisos);
    if (antes) avisarSiDifiere(antes, datos, avisos);

    const variantes: VarianteNueva[] = aCrear.map((medida) => ({ ...medida, stock: 0, codigos: [] }));
    const unica = medidas.length === 1 ? variantes[0] : undefined;
    if (variantes.length > 0 && !unica) avisos.push(FALTA_CADA_UNO);
    const { suyos, comunes } = this.codigosLibres(datos, actual, Boolean(destino || unica), avisos);
    if (unica) unica.codigos = suyos;
    const entero = comunes.length > 0 && variantesDe(actual).find((v) => !v.talle && !v.color);
    if (!entero && comunes.length > 0) variantes.push({ ...SIN_MEDIDA, stock: 0, codigos: comunes });
    const codigos: NonNullable<FilaDelPlan['codigos']> = [];
    if (destino && suyos.length > 0) codigos.push({ varianteId: destino.id, nuevos: suyos });
    if (entero) codigos.push({ varianteId: entero.id, nuevos: comunes });

    const pideStock = this.opciones.actualizarStock || unica !== undefined;
    if (pideStock && actual.sinStock && datos.stock) avisos.push('Según su ficha no lleva stock.');
    const real =
      pideStock && !actual.sinStock ? aceptar(datos.stock, suUnidad, 'el stock', avisos) : undefined;
    if (unica) unica.stock = real ?? 0;
    // One row without a size tells what there is of all of them, also beside the code of one.
    const deCadaUno = this.repetidos.articulos.has(String(actual.id));
    const dicho = medidas.length > 0 || actual.cuantas === 1 || deCadaUno ? destino : undefined;
    const stock = unica ? undefined : stockNuevo(actual, dicho, real, datos.stock, avisos);
    const cambios = deTodos?.cambios ?? [];
    for (const medida of aCrear) cambios.push(`agrega ${decirMedida(medida)}`);
    for (const { codigo } of suyos) cambios.push(`código ${codigo}`);
    for (const { codigo } of comunes) cambios.push(`código ${codigo}`);
    if (unica?.stock) cambios.push(`stock ${formatearNumero(unica.stock)}`);
    if (stock) {
      const habia = actual.llevaStock ? `${formatearNumero(stock.antes)} → ` : '';
      cambios.push(`stock ${habia}${formatearNumero(stock.real)}`);
    }
    return {
      estado: estadoSegun(cambios),
      cambios,
      productoId: actual.id,
      valores: deTodos?.valores,
      variantes: variantes.length > 0 ? variantes : undefined,
      codigos: codigos.length > 0 ? codigos : undefined,
      stock,
      faltan: medidas.length > 1 && aCrear.length > 0,
    };
  }

  /** Which of its sizes the row means, and which it brings. */
  private queVariantes(
    actual: Actual,
    { codigo }: DatosFila,
    medidas: readonly Medida[],
  ): { destino?: Variante | undefined; aCrear: readonly Medida[] } {
    const variantes = variantesDe(actual);
    const [medida, otra] = medidas;
    const { porCodigo, dichas } = this.actuales;
    const esSuyo = porCodigo.get(codigo) === actual && !this.repetidos.codigos.has(codigo ?? '');
    const unica = variantes.length === 1 ? variantes[0] : undefined;
    const delCodigo = esSuyo ? (unica ?? variantes.find((v) => v.id === dichas.get(codigo))) : undefined;
    if (!medida) return { destino: delCodigo ?? unica, aCrear: [] };
    const sinMedidas = unica && !unica.talle && !unica.color;
    if (!otra && delCodigo && (sinMedidas || mismaMedida(delCodigo, medida)))
      return { destino: delCodigo, aCrear: [] };
    const faltan = medidas.filter((m) => !variantes.some((v) => mismaMedida(v, m)));
    if (otra || faltan.length > 0) return { aCrear: faltan };
    const coinciden = variantes.filter((v) => mismaMedida(v, medida));
    return { destino: coinciden.length === 1 ? coinciden[0] : undefined, aCrear: [] };
  }

  private unidadNueva(actual: Actual, unidad: Unidad | undefined): Unidad | undefined {
    const sinStock = redondear(actual.stock) === 0;
    // Without a feature for loose sale the catalogue wouldn't take the unit.
    const puedeCambiar = sinStock && limpiarUnidad(unidad, this.opciones.funciones) === unidad;
    return puedeCambiar && unidad !== actual.unidad ? unidad : undefined;
  }

  private valoresQueCambian(actual: Actual, datos: DatosFila, unidad: Unidad | undefined, avisos: string[]) {
    const { precio, costo } = datos;
    const minimo = aceptar(datos.minimo, unidad ?? unidadDe(actual.unidad), 'el stock mínimo', avisos);
    const valores: Valores = {};
    const cambios: string[] = [];
    if (precio !== undefined && precio !== actual.precio) {
      valores.precio = precio;
      cambios.push(`precio ${formatearDinero(actual.precio)} → ${formatearDinero(precio)}`);
    }
    // A kit costs what its parts cost.
    if (costo !== undefined && costo !== actual.costo && !actual.esKit) {
      valores.costo = costo;
      cambios.push(`costo ${formatearDinero(actual.costo)} → ${formatearDinero(costo)}`);
    }
    if (minimo !== undefined && minimo !== actual.minimo) {
      valores.minimo = minimo;
      cambios.push(`mínimo ${formatearNumero(actual.minimo)} → ${formatearNumero(minimo)}`);
    }
    for (const campo of PALABRAS) {
      const a = datos[campo];
      if (a === undefined || normalizarBusqueda(a) === normalizarBusqueda(actual[campo])) continue;
      valores[campo] = a;
      cambios.push(`${campo === 'categoria' ? this.opciones.vocabulario.categoria : campo} ${a}`);
    }
    if (unidad) {
      valores.unidad = unidad;
      cambios.push(`se vende por ${unidad}`);
    }
    return { valores, cambios };
  }

  // --- A new one ---------------------------------------------------------------------------------

  private crear(
    fila: number,
    datos: DatosFila,
    nombre: string,
    medidas: readonly Medida[],
    avisos: string[],
  ): Decision {
    if (datos.nombre && datos.quizasTotal) {
      this.quizasTotales.push(datos.nombre);
      if (!this.opciones.conTotales) return conError(ES_TOTAL);
    } else if (datos.nombre && avisos.length === 0 && diceSoloElNombre(datos)) {
      this.quizasTitulos.push(datos.nombre);
      if (this.opciones.sinTitulos) return conError('Es un título o una nota de la planilla.');
    }
    const compartido = this.repetidos.codigos.has(datos.codigo ?? '');
    const homonimos = this.nuevosPorNombre.get(nombre) ?? [];
    const delCodigo = compartido ? this.nuevosPorCodigo.get(datos.codigo) : undefined;
    const claves = medidas.map(claveDe);
    const repetida = delCodigo && filaDe(delCodigo, claves);
    if (repetida) return conError(`El código ${datos.codigo} ya aparece en la fila ${repetida}.`);
    const enOtrosTalles =
      medidas.length > 0 ? homonimos.find((otro) => otro.medidas && !filaDe(otro, claves)) : undefined;
    const antes = delCodigo ?? enOtrosTalles;
    const [homonimo] = homonimos;
    if (!antes && homonimo && datos.codigo === undefined) {
      const otra = filaDe(homonimo, claves) ?? homonimo.fila;
      return conError(`"${datos.nombre}" ya aparece en la fila ${otra}.`);
    }

    const suyo = anotar(antes ?? { fila, datos }, claves, fila);
    if (compartido) this.nuevosPorCodigo.set(datos.codigo, suyo);
    if (antes) avisarSiDifiere(antes, datos, avisos);
    else if (homonimo) homonimos.push(suyo);
    else this.nuevosPorNombre.set(nombre, [suyo]);

    const unidad = limpiarUnidad(datos.unidad, this.opciones.funciones);
    this.sinLoDelKilo(datos, unidad, avisos);
    const stock = aceptar(datos.stock, unidad, 'el stock', avisos);
    if (datos.minimo !== undefined) datos.minimo = aceptar(datos.minimo, unidad, 'el stock mínimo', avisos);
    const { suyos, comunes } = this.codigosLibres(datos, suyo, medidas.length < 2, avisos);
    const variantes: VarianteNueva[] = [];
    for (const { talle, color } of medidas)
      variantes.push({ talle, color, stock: medidas.length > 1 ? 0 : (stock ?? 0), codigos: suyos });
    if (medidas.length === 0) {
      const codigos = comunes.length > 0 ? [...suyos, ...comunes] : suyos;
      variantes.push({ talle: null, color: null, stock: stock ?? 0, codigos });
    } else if (comunes.length > 0) variantes.push({ ...SIN_MEDIDA, stock: 0, codigos: comunes });
    if (medidas.length > 1) avisos.push(FALTA_CADA_UNO);

    const { precio, costo } = datos;
    const sinPrecio = !precio && !antes?.datos.precio;
    const cambios = losQueHay([
      antes && `se suma a la fila ${antes.fila}`,
      !!precio && `precio ${formatearDinero(precio)}`,
      costo !== undefined && `costo ${formatearDinero(costo)}`,
      stock !== undefined && medidas.length < 2 && `stock ${formatearNumero(stock)}`,
      ...(medidas.length > 0 ? decirMedidas(medidas) : []),
      sinPrecio && 'sin precio: completalo después',
    ]);
    return {
      estado: 'nuevo',
      cambios,
      nuevoDe: suyo.fila,
      valores: datos,
      variantes,
      faltan: sinPrecio || medidas.length > 1,
    };
  }

  // --- Both --------------------------------------------------------------------------------------

  /**
   * Those of the row that nobody in use has: `suyos` of its one size, and `comunes` of the article. What says which
   * article it is, and not which size, stays with the article as it is without any, and the till asks for the size.
   */
  private codigosLibres(
    { codigo, otroCodigo }: DatosFila,
    deQuien: Actual | EnLaPlanilla,
    esDeUna: boolean,
    avisos: string[],
  ): { suyos: Codigo[]; comunes: Codigo[] } {
    const { codigos, deFamilia, deVarios, dados } = this.repetidos;
    const suyos: Codigo[] = [];
    const comunes: Codigo[] = [];
    if (codigo !== undefined && this.estaLibre(codigo, deQuien, avisos)) {
      const compartido = codigos.has(codigo);
      if (compartido) dados.add(codigo);
      (esDeUna && !compartido ? suyos : comunes).push({ codigo, tipo: 'barras' });
    }
    // A number that different articles share is no code of theirs.
    const esCodigo =
      otroCodigo !== undefined && !deVarios.has(otroCodigo) && !this.filaDeCodigo.has(otroCodigo);
    if (esCodigo && this.estaLibre(otroCodigo, deQuien, avisos)) {
      dados.add(otroCodigo);
      (esDeUna && !deFamilia.has(otroCodigo) ? suyos : comunes).push({ codigo: otroCodigo, tipo: 'interno' });
    }
    return { suyos, comunes };
  }

  private estaLibre(codigo: string, deQuien: Actual | EnLaPlanilla, avisos: string[]): boolean {
    const portador = this.actuales.porCodigo.get(codigo);
    if (portador && portador !== deQuien)
      avisos.push(`El código ${codigo} ya lo tiene "${portador.nombre}".`);
    return !portador && !this.repetidos.dados.has(codigo);
  }
}

/** Some programs write a heading with its amounts at 0. */
const diceSoloElNombre = ({ nombre: _, ...resto }: DatosFila) => !Object.values(resto).some(Boolean);

const filaDe = ({ medidas }: EnLaPlanilla, claves: readonly string[]): number | undefined =>
  medidas?.find(({ clave }) => claves.includes(clave))?.fila;

function anotar(articulo: EnLaPlanilla, claves: readonly string[], fila: number): EnLaPlanilla {
  for (const clave of claves) (articulo.medidas ??= []).push({ clave, fila });
  return articulo;
}

/** `real` is missing where nobody asked for it. */
function stockNuevo(
  { esKit, esPack, llevaStock, cuantas, stock }: Actual,
  destino: Variante | undefined,
  real: number | undefined,
  escrito: number | undefined,
  avisos: string[],
): (NonNullable<FilaDelPlan['stock']> & { antes: number }) | undefined {
  // The stock of a pack or a kit is that of what it holds.
  if (real === undefined || esKit || esPack) return undefined;
  const antes = redondear(destino ? destino.stock : stock);
  // Many programs write a 0 for what they keep no stock of. What was sold by the kilo may have more decimals than `real`.
  if ([real, escrito].includes(llevaStock ? antes : 0)) return undefined;
  if (destino) return { varianteId: destino.id, real, antes };
  if (cuantas > 1) avisos.push('Tiene talles y colores: el stock se corrige desde la ficha.');
  return undefined;
}

/** One row says what there is of all, and one code can't tell them apart. */
const FALTA_CADA_UNO =
  'Falta cargar cuánto hay de cada talle, en su ficha. Si cada uno tiene su código de barras, poné una fila por talle.';

const PALABRAS = ['marca', 'categoria', 'proveedor'] as const;

const SIN_MEDIDA: Medida = { talle: null, color: null };

const claveDe = ({ talle, color }: Medida) => normalizarBusqueda(`${talle ?? ''}|${color ?? ''}`);

const decirMedida = ({ talle, color }: Medida) => [talle, color].filter(Boolean).join(' ');

function decirMedidas(medidas: readonly Medida[]): string[] {
  const distintos = (cuales: readonly (string | null)[]) => [...new Set(cuales.filter((c) => c !== null))];
  const talles = distintos(medidas.map((m) => m.talle));
  const colores = distintos(medidas.map((m) => m.color));
  return losQueHay([
    talles.length > 0 && `talles ${talles.join(', ')}`,
    colores.length > 0 && `colores ${colores.join(', ')}`,
  ]);
}

/** A namesake that goes by another code of the same kind, unless the row brings another size of it. */
function esOtro(actual: Actual, { codigo }: DatosFila, [medida, otra]: readonly Medida[]): boolean {
  if (codigo === undefined || otra) return false;
  const suyas = medida ? variantesDe(actual).filter((v) => mismaMedida(v, medida)) : [actual];
  return suyas.some((v) => (esDeFabrica(codigo) ? v.deFabrica : v.propio));
}

/** All its sizes have the price that its first row brought. */
function avisarSiDifiere({ fila, datos }: EnLaPlanilla, otros: DatosFila, avisos: string[]): void {
  const difiere = (['precio', 'costo'] as const).some(
    (campo) => otros[campo] !== undefined && otros[campo] !== datos[campo],
  );
  if (difiere) avisos.push(`Todos los talles llevan el precio y el costo de la fila ${fila}.`);
}

/** As a correction by hand would take it; nothing when it would be refused. */
function aceptar(
  escrito: number | undefined,
  unidad: Unidad,
  que: string,
  avisos: string[],
): number | undefined {
  if (escrito === undefined) return undefined;
  try {
    return cantidad(escrito, unidad, que);
  } catch (error) {
    if (!(error instanceof ErrorUsuario)) throw error;
    avisos.push(error.message);
    return undefined;
  }
}
