/*
 * Puts a trial into words for the customer: a printed receipt, a message with the same content and
 * a reminder. All three take the garments still out from afueraDe; the receipt and the message
 * also list the settled ones with what became of them. The wording of the deadline depends on
 * whether it has passed.
 */
import type { Prueba } from '#servidor/lib/catalogo/aPrueba.ts';
import { formatearInstante } from '@/nucleo/formato.ts';
import {
  Articulo,
  Bloque,
  type Comprobante,
  Destacado,
  Importe,
  Linea,
  Renglones,
} from '@/nucleo/impresion/Comprobante.tsx';
import { redactar } from '@/nucleo/impresion/mensaje.ts';
import { comoImpreso, conCantidad, enLineas, enUnaLinea } from '@/ventas/papeles/textos.ts';
import { momento } from './plazos.tsx';
import { afueraDe, valorAfuera } from './pruebas.ts';

/**
 * Keyed by the garment's state, and also used for the badges in the sheet. A new state needs an
 * entry here, or its label would be undefined.
 */
export const DESTINOS = {
  afuera: 'Afuera',
  devuelta: 'Devuelta',
  vendida: 'Comprada',
  anulada: 'Anulada',
} as const;

/**
 * The complement of afueraDe: each garment falls in exactly one of the two lists, so none is
 * printed twice.
 */
const resueltasDe = ({ items }: Prueba) => items.filter((prenda) => prenda.estado !== 'afuera');

/**
 * An open trial prints the garments out, their value and the deadline. A closed one leaves those
 * out and ends with the instant it was closed; the settled garments and the notes appear in both
 * cases.
 */
export function comprobanteDe(prueba: Prueba): Comprobante {
  const { cliente, cerrada, notas } = prueba;
  return {
    titulo: `Prendas a prueba de ${cliente}`,
    fecha: prueba.sale,
    sinSaludo: true,
    contenido: (
      <>
        <Bloque>
          <Linea titulo="Teléfono">{prueba.telefono}</Linea>
        </Bloque>
        {!cerrada && <Renglones renglones={afueraDe(prueba).map(comoImpreso)} />}
      </>
    ),
    final: (
      <>
        <Bloque>{!cerrada && <Importe fuerte titulo="Valor" centavos={valorAfuera(prueba)} />}</Bloque>
        <Bloque>
          {resueltasDe(prueba).map((prenda) => (
            <p key={prenda.id}>
              <b>{DESTINOS[prenda.estado]}:</b> <Articulo nombre={conCantidad(prenda)} />
            </p>
          ))}
        </Bloque>
        <Bloque>{notas && <p className="texto">{notas}</p>}</Bloque>
        {cerrada ? (
          <Destacado titulo="CERRADA">{formatearInstante(cerrada)}</Destacado>
        ) : (
          <Destacado
            titulo={`${prueba.vencida ? 'El plazo terminó el' : 'Hasta el'} ${formatearInstante(prueba.vence)}`}
          >
            Traé lo que no te quedes, y pagá lo que sí.
          </Destacado>
        )}
      </>
    ),
  };
}

/**
 * Hands redactar four groups: heading, garments out, settled garments and deadline. For a closed
 * trial the last one holds false instead of a sentence.
 */
export function mensajeDe(prueba: Prueba, comercio: string): string {
  return redactar(
    [`*${comercio}*`, `Prendas a prueba de ${prueba.cliente}`],
    enLineas(afueraDe(prueba)),
    resueltasDe(prueba).map((prenda) => `${DESTINOS[prenda.estado]}: ${conCantidad(prenda)}`),
    [
      !prueba.cerrada &&
        `${prueba.vencida ? 'El plazo terminó' : 'Tenés tiempo hasta'} ${momento(new Date(prueba.vence))}.`,
    ],
  );
}

/**
 * Mentions only what is still out, and asks the customer to come today if the deadline has passed.
 */
export function recordatorioDe(prueba: Prueba, comercio: string): string {
  // Begins with "el", as in "el martes 31 de marzo a las 09:05", so it fits after both "terminó"
  // and "hasta".
  const plazo = momento(new Date(prueba.vence));
  return redactar([
    `¡Hola! Te escribimos de ${comercio}. ¿Cómo te fue con lo que te llevaste a prueba?`,
    `${enUnaLinea(afueraDe(prueba))}.`,
    prueba.vencida ? `El plazo terminó ${plazo}. ¿Pasás hoy?` : `Te esperamos hasta ${plazo}.`,
  ]);
}
