import { dentroDe, esDia, normalizarBusqueda } from '#shared/formato.ts';
import type { Base } from '../../../db/conexion.ts';
import { pedirLectura } from '../../archivos/lectura.ts';
import { type Campos, campos } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { numeroLeido, textoLeido } from '../planillas/leido.ts';
import { listarCategorias } from './categorias.ts';

/** What the assistant made of a receipt. It only fills the form: a person checks it and saves it. */
interface GastoLeido {
  fecha: string | null;
  categoria: string | null;
  aQuien: string | null;
  cuit: string | null;
  detalle: string | null;
  comprobante: string | null;
  /** In pesos. */
  importe: number | null;
}

export interface LecturaGasto {
  gasto: GastoLeido;
  categoriaId: number | null;
  cupo: unknown;
}

/** `datos` is {archivo, nombre, confirmaExtra, confirmaLecturas}. */
export async function leerGasto(db: Base, datos: Campos): Promise<LecturaGasto> {
  if (!datos.archivo || !datos.nombre) throw new ErrorUsuario('Elegí la foto o el PDF.');
  const categorias = listarCategorias(db).map((c) => c.nombre);
  const { cuerpo } = await pedirLectura(db, 'gasto', datos, 'Cargá el gasto a mano', { categorias });
  const leido = campos(cuerpo.gasto);
  if (leido !== cuerpo.gasto) {
    throw new ErrorUsuario('No pudimos leer el gasto.', 'Revisá que la foto se lea bien, o cargalo a mano.');
  }
  const gasto: GastoLeido = {
    ...leido,
    fecha: esDia(leido.fecha) && leido.fecha <= dentroDe(0) ? leido.fecha : null,
    categoria: textoLeido(leido.categoria),
    aQuien: textoLeido(leido.aQuien),
    cuit: textoLeido(leido.cuit),
    detalle: textoLeido(leido.detalle),
    comprobante: textoLeido(leido.comprobante),
    importe: numeroLeido(leido.importe),
  };
  return { gasto, categoriaId: categoriaDe(db, gasto) ?? null, cupo: cuerpo.cupo };
}

/** What a receipt may say, and a word of the category that it points to. The first that fits wins. */
const PISTAS: readonly (readonly [dice: RegExp, clave: string])[] = [
  [/edesur|edenor|edelap|epec|luz|energia|electric(?!ista)/, 'luz'],
  [/metrogas|naturgy|camuzzi|ecogas|\bgas\b/, 'gas'],
  [/aysa|agua|absa/, 'agua'],
  [/telecom|personal|movistar|claro|fibertel|telecentro|internet|telefon/, 'internet'],
  [/alquiler|inmobiliaria|expensas/, 'alquiler'],
  [/arca|afip|arba|agip|municipal|tasa|impuesto|monotributo|ingresos brutos/, 'impuesto'],
  [/flete|transporte|envio|correo|andreani|oca\b/, 'flete'],
  [/limpieza|plomer|electricista|reparacion|ferreteria|pintur|mantenimiento/, 'mantenimiento'],
  [/sueldo|jornal|cargas sociales|sindicato/, 'sueldo'],
];

/** The category in use that the reading names; or else one guessed from who was paid, and for what. */
export function categoriaDe(db: Base, gasto: Partial<GastoLeido>): number | undefined {
  const categorias = listarCategorias(db).map(({ id, nombre }) => ({
    id,
    nombre: normalizarBusqueda(nombre),
  }));
  const nombrada = categorias.find((c) => c.nombre === normalizarBusqueda(gasto.categoria));
  if (nombrada) return nombrada.id;
  const dice = normalizarBusqueda([gasto.aQuien, gasto.detalle].join(' '));
  return PISTAS.filter(([pista]) => pista.test(dice))
    .map(([, clave]) => categorias.find((c) => c.nombre.includes(clave))?.id)
    .find((id) => id !== undefined);
}
