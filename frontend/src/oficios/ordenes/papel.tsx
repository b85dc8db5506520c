/*
 * Writes the papers of an order, both as a printed sheet and as a message for the customer. Each
 * comes as an estimate, an intake sheet or a record of the work done, and papelDeHoy picks the one
 * that fits the order's state. comprobanteDe puts the sheet together from the small components
 * below, while mensajeDe writes the text. Both take the customer's share, the promised day, the
 * warranty and the names of the lines from the same functions, so that paper and message agree.
 */
import type { Orden, RenglonOrden } from '#servidor/lib/oficios/ordenes/ficha.ts';
import { dentroDe, enMayuscula, formatearDia, formatearDinero } from '#shared/formato.ts';
import { garantiaDe, type Recepcion } from '#shared/vehiculos.ts';
import { formatearCuantos, formatearFecha, formatearKm } from '@/nucleo/formato.ts';
import {
  Bloque,
  type Comprobante,
  Destacado,
  Importe,
  Linea,
  Renglones,
  type RenglonImpreso,
} from '@/nucleo/impresion/Comprobante.tsx';
import { redactar } from '@/nucleo/impresion/mensaje.ts';
import { tiene } from '@/nucleo/sesion/sesion.ts';
import { conSuPatente, decirGarantia, decirService, saludo, tuVehiculo } from '@/oficios/vehiculos/textos.ts';
import { enLineas } from '@/ventas/papeles/textos.ts';
import estilo from './papel.css?inline';
import { decirPieza } from './textos.ts';

/**
 * The keys are also the type CualPapel, so a new paper needs an entry in the lookups of
 * comprobanteDe and mensajeDe.
 */
export const PAPELES = { presupuesto: 'Presupuesto', recepcion: 'Recepción', trabajo: 'Trabajo hecho' };
export type CualPapel = keyof typeof PAPELES;

/**
 * States other than these three, a cancelled order included, get the intake sheet.
 */
export function papelDeHoy({ estado }: Orden): CualPapel {
  if (estado === 'terminada' || estado === 'entregada') return 'trabajo';
  return estado === 'presupuesto' ? 'presupuesto' : 'recepcion';
}

/**
 * The lookups by cual create the elements for all three papers, but only the chosen one is
 * rendered. An estimate carries no date of its own. The intake sheet shows how the vehicle arrived
 * instead of the jobs, and the finished work leaves out what was asked for. A cancelled order says
 * so at the top of whichever paper is printed.
 */
export function comprobanteDe(orden: Orden, cual: CualPapel): Comprobante {
  return {
    titulo: `${PAPELES[cual]} · Orden N.º ${orden.numero}`,
    fecha: { presupuesto: undefined, recepcion: orden.ingreso, trabajo: orden.terminado ?? undefined }[cual],
    enHoja: true,
    sinSaludo: cual !== 'trabajo',
    estilo,
    contenido: (
      <>
        {orden.estado === 'cancelada' && <Destacado titulo="CANCELADA" />}
        <Cabecera orden={orden} />
        {cual !== 'trabajo' && <Escrito titulo="Lo que pidió">{orden.pedido}</Escrito>}
        {cual === 'recepcion' ? <ComoLlego orden={orden} /> : <Trabajos orden={orden} />}
      </>
    ),
    final: {
      presupuesto: <AAprobar orden={orden} />,
      recepcion: <AlDejarlo />,
      trabajo: <YaHecho orden={orden} />,
    }[cual],
  };
}

/**
 * Says next to the name why a line costs nothing. If the customer brings the part, that is the
 * reason given, even if the line also has a subscription.
 */
export function comoImpreso(r: RenglonOrden): RenglonImpreso {
  const aclaracion = r.delCliente ? ' (lo trae el cliente)' : r.abonoId === null ? '' : ' (con abono)';
  return { ...r, nombre: r.descripcion + aclaracion, precioUnitarioCentavos: r.precioCentavos };
}

/** What the sheet says, in pairs to show or print. */
export function datosDeRecepcion(r: Recepcion): [string, string | null][] {
  // Keys are compared with null because 0 is an answer too: it prints as '0', while null means
  // that nothing was noted.
  return [
    ['Combustible', r.combustible && enMayuscula(r.combustible)],
    ['Testigos prendidos', r.testigos],
    ['Llaves', r.llaves === null ? null : String(r.llaves)],
    ['Queda adentro', r.elementos.join(', ')],
    ['Objetos personales', r.objetos],
    ...Object.entries(r.danios).map(([zona, nota]): [string, string] => [`Daños: ${zona}`, nota]),
  ];
}

/**
 * An order without a claim gives no pairs. A franchise of 0 gives null and not an amount.
 */
export function datosDeSiniestro({ siniestro: s }: Orden): [string, string | null][] {
  if (!s) return [];
  return [
    ['Aseguradora', s.aseguradora],
    ['Siniestro N.º', s.numero],
    ['Perito', s.perito],
    ['Inspección', s.inspeccion && formatearDia(s.inspeccion)],
    ['Franquicia', s.franquiciaCentavos > 0 ? formatearDinero(s.franquiciaCentavos) : null],
  ];
}

/** "90 días o 5.000 km, hasta el 29/06/2026 o los 56.000 km". Its last day is known once it has left. */
export function suGarantia(orden: Orden): string {
  // Either term may be missing: with 90 days and no distance the text is '90 días', with no 'o'
  // left over. With neither term and nothing delivered the result is an empty string, which
  // mensajeDe relies on to leave the sentence out.
  const { garantiaDias, garantiaKm, entregado } = orden;
  const plazo = [
    garantiaDias && formatearCuantos(garantiaDias, 'día'),
    garantiaKm && formatearKm(garantiaKm),
  ];
  const garantia = entregado && garantiaDe(orden, null);
  return [plazo.filter(Boolean).join(' o '), garantia && decirGarantia(garantia)].filter(Boolean).join(', ');
}

/** null once it is done, or called off, or that day has passed: nobody is promised a day that is over. */
function promesaDe({ estado, terminado, prometido }: Orden): string | null {
  // The day itself still counts, as the comparison is >=.
  const sigue = estado !== 'cancelada' && !terminado && prometido && prometido >= dentroDe(0);
  return sigue ? formatearDia(prometido) : null;
}

type Props = { orden: Orden };

/**
 * Stands at the top of all three papers. The insurer's details are added when the order has a
 * claim.
 */
function Cabecera({ orden }: Props) {
  return (
    <div className="pares">
      <Bloque>
        <Linea titulo="Cliente">{orden.cliente}</Linea>
        <Linea titulo="Teléfono">{orden.telefono}</Linea>
        <Linea titulo={tiene('taller_bicis') ? 'Trajo' : 'Vehículo'}>{conSuPatente(orden)}</Linea>
        <Linea titulo="Kilómetros">{formatearKm(orden.km)}</Linea>
        <Linea titulo="Entró el">{formatearFecha(orden.ingreso)}</Linea>
        <Linea titulo="Prometido para el">{promesaDe(orden)}</Linea>
        <Pares pares={datosDeSiniestro(orden)} />
      </Bloque>
    </div>
  );
}

/**
 * The body of both the estimate and the finished work; the lines go through comoImpreso to carry
 * their remarks.
 */
function Trabajos({ orden }: Props) {
  return (
    <>
      <Escrito titulo="Diagnóstico">{orden.diagnostico}</Escrito>
      <div className="pares">
        <Bloque titulo="Piezas">
          <Pares pares={orden.piezas.map((p) => [p.pieza, decirPieza(p)])} />
        </Bloque>
      </div>
      <Renglones renglones={orden.renglones.map(comoImpreso)} />
    </>
  );
}

function Totales({ orden }: Props) {
  // What is left once the customer's share is taken off. With a total of 100000 and a franchise of
  // 30000 the insurer pays 70000 and the customer 30000. When it is 0 the customer's share equals
  // the total, so that row is left out.
  const delSeguro = orden.totalCentavos - aCargoDelCliente(orden);
  return (
    <Bloque>
      <Importe fuerte titulo="Total" centavos={orden.totalCentavos} />
      <Importe titulo="A cargo de la aseguradora" centavos={delSeguro} />
      {delSeguro > 0 && (
        <Importe siempre titulo="A cargo del cliente" centavos={orden.totalCentavos - delSeguro} />
      )}
    </Bloque>
  );
}

/**
 * The place to sign is printed only while no approval is recorded; afterwards the paper says when
 * and how it was given.
 */
function AAprobar({ orden }: Props) {
  return (
    <>
      <Totales orden={orden} />
      <Escrito titulo="Observaciones">{orden.observaciones}</Escrito>
      {orden.aprobado ? (
        <Escrito titulo="Aprobado">{`El ${formatearFecha(orden.aprobado)}: ${orden.aprobadoComo}`}</Escrito>
      ) : (
        <Firma texto="Apruebo este presupuesto y autorizo los trabajos." />
      )}
    </>
  );
}

/**
 * An order can lack an intake sheet, and then the block holds no pairs.
 */
function ComoLlego({ orden }: Props) {
  return (
    <>
      <div className="pares">
        <Bloque titulo="Cómo llegó">
          {orden.recepcion && <Pares pares={datosDeRecepcion(orden.recepcion)} />}
        </Bloque>
      </div>
      <Escrito titulo="Observaciones">{orden.observaciones}</Escrito>
    </>
  );
}

/**
 * The customer signs for the state described above, so this goes at the end of the intake sheet.
 */
function AlDejarlo() {
  const que = tiene('taller_bicis') ? 'la bici' : 'el vehículo';
  return <Firma texto={`Dejo ${que} en el estado que figura en esta hoja.`} />;
}

/**
 * The warranty text may be empty here, in which case Escrito puts no paragraph in its block.
 */
function YaHecho({ orden }: Props) {
  return (
    <>
      <Totales orden={orden} />
      <Escrito titulo="Garantía">{suGarantia(orden)}</Escrito>
      <Escrito titulo="Próximo service">{enMayuscula(decirService(orden))}</Escrito>
      <Escrito titulo="Observaciones">{orden.observaciones}</Escrito>
    </>
  );
}

/**
 * The key joins title and value because titles can repeat, as when two pieces have the same name.
 */
function Pares({ pares }: { pares: readonly (readonly [string, string | null])[] }) {
  return pares.map(([titulo, valor]) => (
    <Linea key={`${titulo} ${valor}`} titulo={titulo}>
      {valor}
    </Linea>
  ));
}

/**
 * Empty or null text gives a block without a paragraph, so callers can pass a field of the order
 * as it is.
 */
function Escrito({ titulo, children }: { titulo: string; children: string | null }) {
  return <Bloque titulo={titulo}>{children && <p className="texto">{children}</p>}</Bloque>;
}

function Firma({ texto }: { texto: string }) {
  return (
    <Bloque>
      <p>{texto}</p>
      <div className="firmas">
        <p>Firma del cliente</p>
        <p>Aclaración y DNI</p>
      </div>
    </Bloque>
  );
}

/** With an insurer, no more than the franchise. */
export function aCargoDelCliente({ siniestro, totalCentavos }: Orden): number {
  // A total below the franchise is paid in full by the customer: with 20000 against 30000 the
  // share is 20000. Without an insurer chosen, or in a shop that does not handle claims, it is the
  // whole total.
  return tiene('siniestros') && siniestro?.aseguradoraId
    ? Math.min(totalCentavos, siniestro.franquiciaCentavos)
    : totalCentavos;
}

/**
 * The same three papers as text to send. Each array is one group of sentences, and those that do
 * not apply are passed as a false or empty value. A cancelled order returns early, whichever paper
 * was asked for, so that nobody is told to collect it or asked to approve it.
 */
export function mensajeDe(orden: Orden, cual: CualPapel, comercio: string): string {
  const hola = [saludo(orden.cliente, comercio)];
  if (orden.estado === 'cancelada') {
    return redactar(hola, [`La orden N.º ${orden.numero}, por ${tuVehiculo(orden)}, quedó cancelada.`]);
  }
  const suyo = aCargoDelCliente(orden);
  const promesa = promesaDe(orden);
  // The second sentence appears only if the insurer pays part of it.
  const total = [
    `*Total: ${formatearDinero(orden.totalCentavos)}*`,
    suyo < orden.totalCentavos && `A tu cargo: ${formatearDinero(suyo)}. El resto lo paga el seguro.`,
  ];
  // Only the name is taken from the printed form, so a part the customer brings or a wash under a
  // subscription is explained here in the same words.
  const renglones = enLineas(orden.renglones.map((r) => ({ ...r, nombre: comoImpreso(r).nombre })));
  // The three texts below are all built before one is picked, so these are worked out for each
  // paper, though only the finished work uses them. That one invites the customer to collect while
  // the order is 'terminada', and otherwise tells what was done.
  const [garantia, service] = [suGarantia(orden), decirService(orden)];
  return {
    presupuesto: redactar(
      hola,
      [`Este es el presupuesto para ${tuVehiculo(orden)}.`, orden.diagnostico],
      renglones,
      total,
      [orden.estado === 'presupuesto' && '¿Lo hacemos?'],
    ),
    recepcion: redactar(hola, [
      `Recibimos ${tuVehiculo(orden)} con la orden N.º ${orden.numero}.`,
      promesa && `Calculamos terminar el ${promesa}.`,
    ]),
    trabajo: redactar(
      hola,
      [
        orden.estado === 'terminada'
          ? `Ya podés pasar a retirar ${tuVehiculo(orden)}.`
          : `Esto le hicimos a ${tuVehiculo(orden)}.`,
      ],
      renglones,
      total,
      [garantia && `Garantía: ${garantia}.`, service && `Próximo service: ${service}.`],
    ),
  }[cual];
}
