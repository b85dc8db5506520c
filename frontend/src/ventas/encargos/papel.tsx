/*
 * Words an order for the screens, the printed copy and the messages to the customer. The small
 * helpers on state, date and description are shared, so that the print and the message promise a
 * day or show a closed state under the same conditions.
 */
import type { Encargo } from '#servidor/lib/ventas/encargos.ts';
import { dentroDe, formatearDia, formatearDinero } from '#shared/formato.ts';
import { ESTADOS_ENCARGO } from '#shared/papeles.ts';
import { Bloque, type Comprobante, Destacado, Importe, Linea } from '@/nucleo/impresion/Comprobante.tsx';
import { redactar } from '@/nucleo/impresion/mensaje.ts';

export const estadoDe = ({ estado }: Encargo) => ESTADOS_ENCARGO[estado].visible;

/**
 * Defined by what is closed, so a state added later would count as open.
 */
export const estaAbierto = ({ estado }: Encargo) => estado !== 'entregado' && estado !== 'cancelado';

/**
 * Once the goods have arrived, neither the print nor the message gives an expected day.
 */
const enCamino = ({ estado }: Encargo) => estado === 'pendiente' || estado === 'pedido';

/** null once that day has passed: nobody is promised a day that is over. */
const cuandoLlega = ({ llega }: Encargo) => (llega && llega >= dentroDe(0) ? formatearDia(llega) : null);

/** "Canilla monocomando (2)" */
export const quePidio = ({ descripcion, cantidad }: Encargo) =>
  cantidad ? `${descripcion} (${cantidad})` : descripcion;

/** The supplier and the notes are the shop's own business: the customer's copy has neither. */
export function comprobanteDe(encargo: Encargo): Comprobante {
  const { cliente } = encargo;
  return {
    titulo: `Encargo de ${cliente}`,
    fecha: encargo.creado,
    sinSaludo: true,
    contenido: (
      <>
        <Bloque titulo="Qué encargaste">
          <p>{encargo.descripcion}</p>
          <Linea titulo="Cantidad">{encargo.cantidad}</Linea>
        </Bloque>
        <Bloque>
          <Linea titulo="Calculamos que llega el">{enCamino(encargo) && cuandoLlega(encargo)}</Linea>
          <Linea titulo="Te avisamos al">{estaAbierto(encargo) && encargo.telefono}</Linea>
          {encargo.senaCentavos > 0 && <Importe fuerte titulo="Seña" centavos={encargo.senaCentavos} />}
        </Bloque>
        {!estaAbierto(encargo) && <Destacado titulo={estadoDe(encargo).toUpperCase()} />}
      </>
    ),
  };
}

export function mensajeDe(encargo: Encargo, comercio: string): string {
  const { cliente, senaCentavos } = encargo;
  // null without a date or after it has passed. An order still on its way then says only "Te
  // avisamos cuando esté."; one in 'llego' gets neither sentence.
  const llega = cuandoLlega(encargo);
  return redactar(
    [`*${comercio}*`, `Encargo de ${cliente}`, !estaAbierto(encargo) && `*${estadoDe(encargo)}*`],
    [quePidio(encargo), senaCentavos > 0 && `Seña: ${formatearDinero(senaCentavos)}`],
    enCamino(encargo) ? [llega && `Calculamos que llega el ${llega}.`, 'Te avisamos cuando esté.'] : [],
  );
}

export function avisoDeLlegada(encargo: Encargo, comercio: string): string {
  // What is left, not the whole deposit: if 3000 of 5000 was used in a sale, the customer is told
  // of 2000.
  const { senaDisponibleCentavos: sena } = encargo;
  return redactar([
    `¡Hola! Te escribimos de ${comercio}. Llegó lo que encargaste: ${quePidio(encargo)}.`,
    sena > 0 && `Tenés ${formatearDinero(sena)} de seña a tu favor.`,
    'Podés pasar a buscarlo cuando quieras.',
  ]);
}
