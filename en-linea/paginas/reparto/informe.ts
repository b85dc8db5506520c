import { DOC, problemaDocumento } from '#shared/arca.ts';
import { RESULTADOS_PARADA } from '#shared/distribuidora.ts';
import { esDia, formatearDinero, formatearNumero, soloDigitos } from '#shared/formato.ts';
import type {
  CatalogoChofer,
  CobroDelChofer,
  HojaDeCatalogo,
  MensajeParada,
  ParadaDeCatalogo,
  ResultadoDeEntrega,
} from '#shared/preventa.ts';
import { sumarPor } from '#shared/tablas.ts';
import { NOMBRE_MEDIO, totalRenglon } from '#shared/ventas.ts';
import type { Anotacion, Envio } from '../comun/envios.ts';

/** What a driver enters of a stop, and the message that it becomes. */

export type Motivos = CatalogoChofer['motivos'];

export interface Borrador {
  resultado?: ResultadoDeEntrega;
  /** Each keeps its key while others are added and taken out. */
  cobros: (CobroDelChofer & { clave: number })[];
  vuelven: { itemId: number; cantidad: number; motivo: string }[];
  motivo: string;
  notas: string;
}

/** A correction starts from what was last entered here. */
export function borradorDe(anterior: MensajeParada['parada'] | undefined): Borrador {
  const { resultado, cobros = [], vuelven = [], motivo = '', notas = '' } = anterior ?? {};
  return { resultado, cobros: cobros.map((cobro, clave) => ({ ...cobro, clave })), vuelven, motivo, notas };
}

export function ultimoInforme(envios: Envio[], { id: hojaId, tras }: HojaDeCatalogo, paradaId: number) {
  return envios
    .flatMap((envio) =>
      'parada' in envio.mensaje ? [{ envio, ...envio.mensaje, ...envio.mensaje.parada }] : [],
    )
    .filter(
      ({ segun = '', ...informe }) =>
        informe.hojaId === hojaId && informe.paradaId === paradaId && (!tras || segun > tras),
    )
    .at(-1);
}

/**
 * The stop with what its customer owes by now: of their others on the sheet, what was entered here and the office hasn't
 * settled yet.
 */
export function conSuCuenta(
  parada: ParadaDeCatalogo,
  hoja: HojaDeCatalogo,
  envios: Envio[],
): ParadaDeCatalogo {
  const deOtras = sumarPor(hoja.paradas, (otra) => {
    if (otra.id === parada.id || otra.clienteId !== parada.clienteId || otra.rendida) return 0;
    const informe = ultimoInforme(envios, hoja, otra.id);
    return informe ? otra.deuda + valorEntregado(otra, borradorDe(informe)) - cobrado(informe.cobros) : 0;
  });
  return { ...parada, deuda: parada.deuda + deOtras };
}

export const cobrado = (cobros: CobroDelChofer[]) =>
  sumarPor(cobros, ({ importeCentavos }) => importeCentavos);

/** The worth of what stays at the shop. The phone knows no line's discount, so the stop's is spread evenly. */
export function valorEntregado({ total, items }: ParadaDeCatalogo, { resultado, vuelven }: Borrador): number {
  if (resultado !== 'parcial') return resultado === 'no_entregado' ? 0 : total;
  const todo = sumarPor(items, ({ p, c }) => totalRenglon(p, c));
  const devuelto = sumarPor(items, ({ id, p }) =>
    totalRenglon(p, vuelven.find(({ itemId }) => itemId === id)?.cantidad ?? 0),
  );
  return todo === 0 ? total : Math.round(total * (1 - devuelto / todo));
}

/**
 * The message, or what the office would refuse it for: only the driver, at the door, can still mend that. `anterior` is
 * when they entered the one that it corrects.
 */
export function armarInforme(
  hojaId: number,
  parada: ParadaDeCatalogo,
  motivos: Motivos,
  borrador: Borrador,
  anterior?: string,
): Omit<Anotacion, 'ref'> | string {
  const { resultado, motivo } = borrador;
  if (!resultado) return 'Elegí qué pasó en esa parada.';
  const vuelven = resultado === 'parcial' ? borrador.vuelven.filter(({ cantidad }) => cantidad > 0) : [];
  if (resultado === 'parcial' && vuelven.length === 0) return 'Anotá qué volvió.';
  if (motivos.length > 0 && (resultado === 'no_entregado' ? !motivo : vuelven.some((uno) => !uno.motivo))) {
    return resultado === 'parcial' ? 'Elegí por qué vuelve cada cosa.' : 'Elegí por qué no se entregó.';
  }
  const cobros = borrador.cobros.map(({ clave: _, ...cobro }) => cobro);
  const problema = cobros.map(problemaDeCobro).find(Boolean);
  if (problema) return problema;

  const notas = borrador.notas.trim();
  const porQue = (id: string) => motivos.find((uno) => uno.id === id)?.n ?? '';
  return {
    mensaje: {
      parada: {
        hojaId,
        paradaId: parada.id,
        resultado,
        cobros,
        ...(resultado === 'parcial' && { vuelven }),
        ...(resultado === 'no_entregado' && { motivo }),
        ...(notas && { notas }),
      },
      // The office goes by the latest. A phone's clock may have gone back since.
      creado: new Date(
        Math.max(
          Date.now(),
          ...[anterior, parada.informe?.fecha].map((fecha) => (fecha ? Date.parse(fecha) + 1 : 0)),
        ),
      ).toISOString(),
    },
    titulo: `${parada.cliente}: ${RESULTADOS_PARADA[resultado].dicho}`,
    totalCentavos: cobrado(cobros) || undefined,
    renglones: [
      resultado === 'no_entregado' ? porQue(motivo) : '',
      ...vuelven.map(
        (uno) =>
          `Vuelve ${formatearNumero(uno.cantidad)} × ${parada.items.find(({ id }) => id === uno.itemId)?.n}: ${porQue(uno.motivo)}`,
      ),
      ...cobros.map(
        ({ medio, importeCentavos }) => `${NOMBRE_MEDIO[medio]}: ${formatearDinero(importeCentavos)}`,
      ),
      notas,
    ].filter(Boolean),
  };
}

function problemaDeCobro({ importeCentavos, cheque }: CobroDelChofer): string | undefined {
  if (importeCentavos <= 0) return 'Escribí cuánto cobraste, o sacá ese cobro.';
  if (!cheque) return undefined;
  if (!cheque.banco.trim()) return 'Escribí el banco del cheque.';
  if (!cheque.numero.trim()) return 'Escribí el número del cheque.';
  if (!esDia(cheque.pago)) return 'Elegí la fecha de cobro del cheque.';
  if (!cheque.librador.trim()) return 'Escribí quién firma el cheque (el librador).';
  return cheque.cuit && soloDigitos(cheque.cuit) ? problemaDocumento(DOC.cuit, cheque.cuit) : undefined;
}
