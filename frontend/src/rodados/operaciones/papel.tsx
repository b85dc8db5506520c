/*
 * Builds the printable papers of an operation: the deposit receipt, the sale agreement and the
 * delivery receipt. papelesDe tells which of them an operation can print, and PapelDeOperacion
 * loads what the chosen one needs besides the operation itself. Once all of it is there,
 * comprobanteDe lays it out as a Comprobante and VerPapel shows it. The same layout serves the
 * three papers, with blocks and lines that come or go according to cual.
 */
import type { ReactNode } from 'react';
import type { Plan } from '#servidor/lib/rodados/financiacion/ficha.ts';
import type { Operacion, PagoOperacion } from '#servidor/lib/rodados/operaciones/ficha.ts';
import type { Unidad } from '#servidor/lib/rodados/unidades/ficha.ts';
import { formatearDia, juntar } from '#shared/formato.ts';
import {
  formatearDominio,
  formatearMoneda,
  gastosDelComprador,
  NOMBRE_CONDICION,
  nombreTipo,
  type TextosRodados,
} from '#shared/rodados.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { SinDatos } from '@/nucleo/componentes/Estados.tsx';
import { formatearCuantos, formatearFecha, formatearKm, formatearPorcentaje } from '@/nucleo/formato.ts';
import { Bloque, type Comprobante, Destacado, Importe, Linea } from '@/nucleo/impresion/Comprobante.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { conDominio, diaONada, hoy } from '@/rodados/comun.tsx';
import { useConfigRodados } from '@/rodados/dolar.tsx';
import { comoPago } from '@/rodados/pago.tsx';
import { decirCuotas, decirGarantia } from '@/rodados/plan/textos.ts';
import { VerPapel } from '@/rodados/VerPapel.tsx';
import estilo from './papel.css?inline';

/** What the buyer signs and takes. None shows a cost. */

export type CualPapel = keyof TextosRodados;

/**
 * Keyed by the type of payment, which is how the list of payments looks up its titles.
 */
export const NOMBRE_PAGO = {
  sena: 'Seña',
  pago: 'Pago',
  credito: 'Crédito',
  devolucion: 'Devolución',
} as const;

/**
 * A deposit that is no longer active does not count, neither to offer the receipt nor to date or
 * fill it.
 */
const esSena = (p: PagoOperacion) => p.activo && p.tipo === 'sena';

/**
 * hay looks at what the operation holds, not at its state: a delivered operation with an active
 * deposit can still print that receipt, and an annulled one keeps the papers whose data it still
 * has.
 */
const PAPELES = {
  sena: { nombre: 'Recibo de seña', tecla: 'S', hay: (o: Operacion) => o.pagos.some(esSena) },
  boleto: { nombre: 'Boleto de compraventa', tecla: 'B', hay: (o: Operacion) => o.boletoFecha !== null },
  entrega: { nombre: 'Recibo de entrega', tecla: 'E', hay: (o: Operacion) => o.entrega !== null },
};

/** Those that it has come to have. */
export function papelesDe(operacion: Operacion) {
  // The list is written out to fix the order in which the papers are offered, and to keep the keys
  // typed as papers and not as plain strings.
  return (['sena', 'boleto', 'entrega'] as const)
    .filter((cual) => PAPELES[cual].hay(operacion))
    .map((cual) => ({ cual, ...PAPELES[cual] }));
}

/**
 * The queries run before any return, because React needs the same hooks in the same order on each
 * render, including those that end up drawing nothing.
 */
export function PapelDeOperacion({
  cual,
  operacion,
  alCerrar,
}: {
  cual: CualPapel;
  operacion: Operacion;
  alCerrar(): void;
}) {
  const { comercio, tiene } = useSesion();
  // Holds the plan itself when the paper must include it, so its id serves for the query below;
  // otherwise it is falsy. Only the sale agreement prints the financing, and only where the
  // business has that feature.
  const conPlan = cual === 'boleto' && tiene('financiacion_propia') && operacion.plan;
  const unidad = useConsulta<Unidad>(`/unidades/${operacion.unidadId}`);
  const config = useConfigRodados();
  // The path is null when no plan is to be printed, and the wait below then takes no notice of
  // this query.
  const plan = useConsulta<Plan>(conPlan ? `/financiacion/planes/${conPlan.id}` : null);

  // Right after its step, the operation on show is still the one from before.
  if (!PAPELES[cual].hay(operacion)) return null;
  // Nothing is laid out with half the data: a paper without its clauses or its plan could end up
  // signed. While something is missing, a dialog with the same title takes its place, and a
  // failure in the unit or the settings is shown ahead of the plan's.
  if (!unidad.data || !config.data || (conPlan && !plan.data)) {
    return (
      <Dialogo titulo={PAPELES[cual].nombre} ancho={48} alCerrar={alCerrar}>
        <SinDatos consulta={[unidad, config].find((c) => c.error) ?? plan} />
      </Dialogo>
    );
  }
  // Gathers loaded values only, so comprobanteDe needs no hooks and has no waiting state to
  // handle. The text is picked with the same key as the paper.
  const datos = {
    operacion,
    unidad: unidad.data,
    plan: plan.data,
    texto: config.data.textos[cual],
    vendedor: comercio.nombre,
  };
  return <VerPapel comprobante={comprobanteDe(cual, datos)} alCerrar={alCerrar} />;
}

interface Datos {
  operacion: Operacion;
  unidad: Unidad;
  /**
   * When undefined, the financing block is left out.
   */
  plan: Plan | undefined;
  /**
   * Clauses separated by blank lines.
   */
  texto: string;
  vendedor: string;
}

/**
 * Needs an operation that already has the paper in question, which PapelDeOperacion checks first.
 * An annulled operation can still be printed, but carries a notice at the top.
 */
export function comprobanteDe(
  cual: CualPapel,
  { operacion, unidad, plan, texto, vendedor }: Datos,
): Comprobante {
  const { numero, cliente, estado, reservaHasta, boletoFecha, entrega } = operacion;
  // The date is that of the last active deposit, of the agreement or of the delivery, according to
  // the paper; a null becomes undefined, which is what the field takes. Further down, the text is
  // cut at blank lines, even if they hold spaces, while a single line break stays within its
  // paragraph: 'A\nB\n\nC' gives 'A\nB' and 'C'. The reservation's deadline is given only on the
  // deposit receipt, and the agreement's date only on the other two.
  return {
    titulo: PAPELES[cual].nombre,
    archivo: `${PAPELES[cual].nombre} - Operación ${numero} - ${cliente}`,
    fecha:
      { sena: operacion.pagos.findLast(esSena)?.fecha, boleto: boletoFecha, entrega: entrega?.fecha }[cual] ??
      undefined,
    enHoja: true,
    interno: true,
    estilo,
    contenido: (
      <>
        {estado === 'anulada' && <Destacado titulo="OPERACIÓN ANULADA" />}
        <div className="columnas">
          <div>
            <Bloque titulo={`Operación N.º ${numero}`}>
              <Linea titulo="Vende">{vendedor}</Linea>
              <Linea titulo="Fecha de la reserva">{formatearFecha(operacion.fecha)}</Linea>
              <Linea titulo="Reservada hasta el">{cual === 'sena' && <b>{diaONada(reservaHasta)}</b>}</Linea>
              <Linea titulo="Fecha del boleto">{cual !== 'sena' && diaONada(boletoFecha)}</Linea>
            </Bloque>
            <Bloque titulo="Comprador">
              <Linea titulo="Nombre">{cliente}</Linea>
              <Linea titulo="DNI o CUIT">{operacion.documento}</Linea>
              <Linea titulo="Domicilio">{operacion.domicilio}</Linea>
              <Linea titulo="Teléfono">{operacion.telefono}</Linea>
            </Bloque>
          </div>
          <LaUnidad {...unidad} />
        </div>
        <PrecioYPagos operacion={operacion} soloSenas={cual === 'sena'} />
        {plan && <Financiacion {...plan} />}
        {cual === 'entrega' && entrega && (
          <Bloque titulo={`Entregada el ${formatearDia(entrega.fecha)}`}>
            <Linea titulo="Kilómetros al entregarla">{formatearKm(entrega.km)}</Linea>
            <Linea titulo="Llaves">{entrega.llaves}</Linea>
            <Linea titulo="Papeles">
              {entrega.conPapeles ? 'Se entregan con la unidad' : 'No se entregan en este acto'}
            </Linea>
            <Linea titulo="Detalle">{entrega.detalle}</Linea>
          </Bloque>
        )}
        <section>
          {texto.split(/\n\s*\n/).map((parrafo, lugar) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: drawn once.
            <p key={lugar} className="texto clausula">
              {parrafo}
            </p>
          ))}
        </section>
      </>
    ),
    final: (
      <div className="columnas firmas">
        <Firma quien={vendedor}>Por la parte vendedora</Firma>
        <Firma quien={juntar(cliente, operacion.documento)}>La parte compradora</Firma>
      </div>
    ),
  };
}

/**
 * Chassis and engine numbers that are null become a line to write on, so the paper can be
 * completed at the signing. A unit with no plate says so in words, and an empty version leaves no
 * double space in the name.
 */
function LaUnidad(u: Unidad) {
  return (
    <Bloque titulo="Unidad">
      <Linea titulo="Marca y modelo">{[u.marca, u.modelo, u.version].filter(Boolean).join(' ')}</Linea>
      <Linea titulo="Tipo">{juntar(nombreTipo(u.tipo), NOMBRE_CONDICION[u.condicion])}</Linea>
      <Linea titulo="Año">{u.anio}</Linea>
      <Linea titulo="Dominio">{formatearDominio(u.dominio) || 'Sin patentar'}</Linea>
      <Linea titulo="Chasis">{u.chasis ?? EN_BLANCO}</Linea>
      <Linea titulo="Motor">{u.motor ?? EN_BLANCO}</Linea>
      <Linea titulo="Color">{u.color}</Linea>
      <Linea titulo="Kilómetros">{formatearKm(u.km)}</Linea>
    </Bloque>
  );
}

/** To be filled in by hand. */
const EN_BLANCO = '_'.repeat(24);

/** A deposit's receipt tells of the deposits, whatever was paid later. */
function PrecioYPagos({ operacion, soloSenas }: { operacion: Operacion; soloSenas: boolean }) {
  const { moneda, gastosTransferenciaCentavos, gastosACargo, creditoTerceroEntidad, plan } = operacion;
  // Both cases drop inactive payments. The deposit receipt further narrows the list to deposits,
  // so printing it again after other payments gives the same kind of list.
  const pagos = operacion.pagos.filter((p) => (soloSenas ? esSena(p) : p.activo));
  // Names who bears the transfer costs even when no amount is set for them.
  const transferencia = `Gastos de transferencia, a cargo ${gastosACargo === 'agencia' ? 'de la agencia' : 'del comprador'}`;
  // Every amount on this block goes in the operation's currency. The title doubles as the React
  // key, needed where the trade-ins are drawn from a list.
  const importe = (titulo: string, centavos: number) => (
    <Importe key={titulo} titulo={titulo} centavos={centavos} moneda={moneda} />
  );
  // The transfer costs print as an amount if the buyer pays them here, as 'Sin cargo' if the
  // dealership bears them, and as 'Aparte' otherwise. Payments use their equivalent in the
  // operation's currency, and a refund is subtracted: 50000 of type 'devolucion' prints as -50000.
  // Trade-ins appear on the deposit receipt too; credit, instalments and balance do not. The
  // balance is dated today, the day of printing, and an annulled operation shows none.
  return (
    <>
      <Bloque titulo="Precio">
        {importe('Precio de la unidad', operacion.precioCentavos)}
        <Linea titulo={transferencia}>
          {gastosDelComprador(operacion) > 0
            ? formatearMoneda(gastosTransferenciaCentavos, moneda)
            : gastosACargo === 'agencia'
              ? 'Sin cargo'
              : 'Aparte'}
        </Linea>
        <Importe fuerte titulo="Total" centavos={operacion.totalCentavos} moneda={moneda} />
      </Bloque>
      <Bloque titulo={soloSenas ? 'Recibimos' : 'Forma de pago'}>
        {pagos.map((p) => (
          <Importe
            key={p.id}
            titulo={juntar(`${NOMBRE_PAGO[p.tipo]} del ${formatearFecha(p.fecha)}`, comoPago(p, moneda))}
            centavos={(p.tipo === 'devolucion' ? -1 : 1) * p.equivalenteCentavos}
            moneda={moneda}
            siempre
          />
        ))}
        {operacion.tomas.map((t) => importe(`En parte de pago: ${conDominio(t)}`, t.valorCentavos))}
        {!soloSenas && (
          <>
            {importe(`Crédito de ${creditoTerceroEntidad}`, operacion.creditoPendienteCentavos)}
            {importe('Pagado en cuotas de un plan anterior', operacion.deOtrosPlanesCentavos)}
            {plan &&
              importe(
                `Financiado por la agencia en ${formatearCuantos(plan.cuotas, 'cuota')}`,
                plan.capitalCentavos,
              )}
            {operacion.estado !== 'anulada' && (
              <b>{importe(`Saldo a pagar al ${formatearDia(hoy())}`, operacion.faltaCentavos)}</b>
            )}
          </>
        )}
      </Bloque>
    </>
  );
}

/**
 * Takes the full plan from its own query, since the schedule in detalle is needed for the
 * instalments and the last due date. Nothing is computed here: amounts and rates come from the
 * plan. Any method other than 'frances' prints as 'Directo'.
 */
function Financiacion(plan: Plan) {
  const { moneda, detalle } = plan;
  return (
    <Bloque titulo="Financiación">
      <div className="columnas">
        <div>
          <Importe titulo="Precio de contado" centavos={plan.contadoCentavos} moneda={moneda} />
          <Importe titulo="Anticipo" centavos={plan.anticipoCentavos} moneda={moneda} siempre />
          <Importe titulo="Monto financiado" centavos={plan.capitalCentavos} moneda={moneda} />
          <Importe titulo="Intereses" centavos={plan.interesCentavos} moneda={moneda} siempre />
          <Importe titulo="Total de las cuotas" centavos={plan.totalCentavos} moneda={moneda} />
        </div>
        <div>
          <Linea titulo="Sistema">{plan.metodo === 'frances' ? 'Francés' : 'Directo'}</Linea>
          <Linea titulo="Tasa nominal anual (TNA)">{formatearPorcentaje(plan.tna)}</Linea>
          <Linea titulo="Tasa efectiva anual (TEA)">{formatearPorcentaje(plan.tea)}</Linea>
          <Linea titulo="Costo financiero total (CFT)">{formatearPorcentaje(plan.cft)}</Linea>
          <Linea titulo="Interés por mora">{formatearPorcentaje(plan.moraDiaria)} por día</Linea>
        </div>
      </div>
      <Linea titulo="Cuotas">{decirCuotas(detalle, plan.frecuencia, moneda)}</Linea>
      <Linea titulo="Vencimientos">
        La primera el {formatearDia(plan.primerVencimiento)} y la última el{' '}
        {diaONada(detalle.at(-1)?.vencimiento)}
      </Linea>
      <Linea titulo="Garantía">{decirGarantia(plan)}</Linea>
    </Bloque>
  );
}

/**
 * The children say in what capacity the person signs; quien, in smaller print, says who it is.
 */
function Firma({ quien, children }: { quien: string; children: ReactNode }) {
  return (
    <div>
      <p>{children}</p>
      <p className="chico">{quien}</p>
    </div>
  );
}
