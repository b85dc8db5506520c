import { normalizarBusqueda } from '#shared/formato.ts';
import type { Fila } from '../../archivos/planilla/index.ts';
import type { Trabajo } from '../../nucleo/trabajo.ts';
import { filasConDatos, type Mapeo } from '../planillas/columnas.ts';
import type { Analisis } from '../planillas/revision.ts';
import type { Actuales } from './actuales.ts';
import { type CampoProducto, type DatosFila, separarLista } from './campos.ts';

/** Old programs write one row for each size, and people one row for all of them. */

export interface Medida {
  talle: string | null;
  color: string | null;
}

/** What stands in more than one row of a sheet. */
export interface Repetidos {
  /** Names and codes of rows that speak of a size or colour: one article in several. */
  nombres: ReadonlySet<string>;
  codigos: ReadonlySet<string>;
  /** Names that other columns tell apart: "Yerba", in 500 g and 1 kg. */
  tocayos: ReadonlySet<string>;
  /** Articles of the shop whose rows bring the codes of several of their sizes: each speaks of its own. */
  articulos: ReadonlySet<string>;
  /** The shop's own numbers beside a barcode: those of one article in several sizes, and those that name no article. */
  deFamilia: ReadonlySet<string>;
  deVarios: ReadonlySet<string>;
  /** Codes that a row before has given out, of those that others may bring too. */
  dados: Set<string>;
}

/** Reads the rows once more, but only of a sheet where they can have something in common. */
export function* repetidosDe(
  analisis: Analisis<CampoProducto>,
  mapeo: Mapeo<CampoProducto>,
  leer: (celdas: Fila) => { datos: DatosFila },
  { porCodigo, dichas }: Actuales,
): Trabajo<Repetidos> {
  const [nombres, codigos, articulos] = [enVariasMedidas(), enVariasMedidas(), enVariasMedidas()];
  const tocayos = enVariasMedidas();
  const deQuien = new Map<string, string>();
  const deFamilia = new Set<string>();
  const deVarios = new Set<string>();
  const trae = new Set(Object.values(mapeo));
  const puedenRepetir =
    trae.has('medida') ||
    trae.has('talles') ||
    trae.has('colores') ||
    (trae.has('codigo') && trae.has('barras')) ||
    (trae.has('stock') && dichas.size > 0);
  for (const [, celdas] of puedenRepetir ? filasConDatos(analisis) : []) {
    const { nombre, soloNombre, otroCodigo, codigo, talles, colores } = leer(celdas).datos;
    tocayos.contar(normalizarBusqueda(soloNombre ?? nombre), normalizarBusqueda(nombre));
    if (otroCodigo !== undefined) {
      const clave = normalizarBusqueda(nombre);
      const otro = deQuien.get(otroCodigo);
      if (otro === undefined) deQuien.set(otroCodigo, clave);
      else (otro === clave ? deFamilia : deVarios).add(otroCodigo);
    }
    const dicha = dichas.get(codigo);
    if (dicha !== undefined) articulos.contar(String(porCodigo.get(codigo)?.id), String(dicha));
    if (talles !== undefined || colores !== undefined) {
      const medida = normalizarBusqueda(`${talles ?? ''}|${colores ?? ''}`);
      nombres.contar(normalizarBusqueda(nombre), medida);
      codigos.contar(codigo, medida);
    }
    yield;
  }
  return {
    nombres: nombres.repetidos,
    codigos: codigos.repetidos,
    tocayos: tocayos.repetidos,
    articulos: articulos.repetidos,
    deFamilia,
    deVarios,
    dados: new Set(),
  };
}

/** A row that is there twice says nothing of others. */
function enVariasMedidas() {
  const vistos = new Map<string, string>();
  const repetidos = new Set<string>();
  const contar = (cual: string | undefined, medida: string) => {
    if (!cual) return;
    const otra = vistos.get(cual);
    if (otra === undefined) vistos.set(cual, medida);
    else if (otra !== medida) repetidos.add(cual);
  };
  return { repetidos, contar };
}

/** None when the row speaks of no size or colour. */
export function medidasDe(datos: DatosFila, { nombres, codigos }: Repetidos): Medida[] {
  const deAUno = nombres.has(normalizarBusqueda(datos.nombre)) || codigos.has(datos.codigo ?? '');
  const talles = separarLista(datos.talles, 20, deAUno);
  const colores = separarLista(datos.colores, 30, deAUno);
  if (talles.length + colores.length === 0) return [];
  const oNinguno = (lista: readonly string[]) => (lista.length > 0 ? lista : [null]);
  return oNinguno(talles).flatMap((talle) => oNinguno(colores).map((color) => ({ talle, color })));
}

const forma = (medida: string) => normalizarBusqueda(medida).replace(/\s/g, '');

/** A row that says nothing of the colour speaks of every colour. */
export const mismaMedida = (suya: Medida, { talle, color }: Medida): boolean =>
  (talle === null || forma(suya.talle ?? '') === forma(talle)) &&
  (color === null || forma(suya.color ?? '') === forma(color));
