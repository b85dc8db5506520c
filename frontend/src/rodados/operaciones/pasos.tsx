/*
 * Holds the dialogs that move an operation forward or undo it: charging, taking a used vehicle,
 * changing conditions, extending, signing, delivering and annulling. Each one fills its form from
 * the operation it receives, posts it through useAccion and, once the server has accepted, calls
 * alCerrar. That call carries the name of a paper when the step leaves one, so the caller can show
 * it. Nothing here changes the operation in place; the amounts on show are those that came in the
 * props.
 */
import { Alert, Checkbox, TextInput } from '@mantine/core';
import { useState } from 'react';
import type { Liquidacion } from '#servidor/lib/rodados/consignaciones.ts';
import type { Operacion } from '#servidor/lib/rodados/operaciones/ficha.ts';
import type { Unidad } from '#servidor/lib/rodados/unidades/ficha.ts';
import { DIAS_DE_RESERVA, formatearMoneda, sumarDiasHabiles } from '#shared/rodados.ts';
import { sumarPor } from '#shared/tablas.ts';
import { abrirCajonTras } from '@/caja/cajon.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { CampoDinero, CampoFecha, CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { conDominio, hoy, Nota, veCostos } from '@/rodados/comun.tsx';
import { Equivalente } from '@/rodados/dolar.tsx';
import { CamposPago, usePago } from '@/rodados/pago.tsx';
import { CampoNotas } from '@/ventas/papeles/Campos.tsx';
import {
  CamposComprador,
  CamposCondiciones,
  type Comprador,
  condicionesDe,
  FormularioUsado,
  type Usado,
} from './campos.tsx';
import type { CualPapel } from './papel.tsx';

/** What can be done to an operation, a dialog each. */

export interface PropsPaso {
  /**
   * The operation as last loaded: the source of the starting values and of the debts on which each
   * dialog decides what to ask.
   */
  operacion: Operacion;
  /** undefined for whoever may not see units. */
  unidad: Unidad | undefined;
  /** With the paper that the step leaves, if it was done. */
  alCerrar(papel?: CualPapel): void;
}

/**
 * Charges either the buyer or the lender, never both at once: delCredito decides whose debt is on
 * show, the type of payment and the medium proposed.
 */
export function Cobrar({ operacion, alCerrar }: PropsPaso) {
  const { id, cliente, moneda, faltaCentavos, creditoPendienteCentavos, estado, pagos } = operacion;
  // Starts on the lender when the buyer owes nothing, since that is the only choice left. The
  // deposit box starts ticked for a reservation with no active payment, as the first money is
  // usually the deposit.
  const f = useFormulario({
    delCredito: faltaCentavos === 0,
    sena: estado === 'reservada' && !pagos.some((p) => p.activo),
  });
  const { delCredito } = f.datos;
  // The box keeps its value while hidden, so choosing the lender has to override it here; going
  // back to the buyer finds it as it was.
  const esSena = f.datos.sena && !delCredito;
  // With a buyer's debt of 0 and 800000 of pending credit, delCredito starts true, this is 800000
  // and the type below is 'credito'.
  const falta = delCredito ? creditoPendienteCentavos : faltaCentavos;
  // A deposit gives null where other payments give the whole debt, because its amount is for the
  // parties to agree; the debt still goes in the list that follows.
  const pago = usePago(moneda, esSena ? null : falta, [falta], delCredito ? 'transferencia' : 'efectivo');
  const tipo = delCredito ? 'credito' : esSena ? 'sena' : 'pago';
  // The type goes after the payment's own data so that this value is the one that counts.
  const cobrar = useAccion((api) => api.post(`/operaciones/${id}/pagos`, { ...pago.datos, tipo }), {
    aviso: `Cobraste ${formatearMoneda(pago.datos.importeCentavos ?? 0, pago.datos.moneda)}`,
    deshacer: true,
    enFormulario: true,
    // Runs only after the payment is recorded, so the cash drawer is not opened for one that
    // failed. Only a deposit leaves a paper to show.
    alTerminar() {
      abrirCajonTras([pago.datos.medio]);
      alCerrar(esSena ? 'sena' : undefined);
    },
  });
  // The dialog's own closing is wrapped so that no argument of it can be taken for a paper:
  // cancelling leaves none. The choice of payer appears only while credit is pending, and the
  // customer is offered only if they owe something.
  return (
    <Dialogo
      titulo="Cobrar"
      subtitulo={`Faltan ${formatearMoneda(falta, moneda)}`}
      ancho={40}
      alCerrar={() => alCerrar()}
      enviar={{ texto: 'Cobrar', ...cobrar }}
    >
      {creditoPendienteCentavos > 0 && (
        <Eleccion
          titulo="Quién paga"
          opciones={[
            ...(faltaCentavos > 0 ? [{ valor: false, titulo: cliente }] : []),
            { valor: true, titulo: `${operacion.creditoTerceroEntidad}, el crédito` },
          ]}
          {...f.campo('delCredito')}
        />
      )}
      <CamposPago pago={pago} titulo="Cuánto paga" />
      {estado === 'reservada' && !delCredito && <Checkbox label="Es una seña" {...f.marca('sena')} />}
    </Dialogo>
  );
}

/**
 * The vehicle's data lives in FormularioUsado, not here, so it reaches the request as an argument
 * of the action. In enviar, hacer must come after the spread: it replaces the action's own with
 * one bound to the vehicle typed so far.
 */
export function TomarUsado({ operacion: { id, moneda }, alCerrar }: PropsPaso) {
  const tomar = useAccion((api, usado: Usado) => api.post(`/operaciones/${id}/tomas`, usado), {
    aviso: 'Usado tomado en parte de pago',
    deshacer: true,
    enFormulario: true,
    alTerminar: () => alCerrar(),
  });
  return (
    <FormularioUsado
      moneda={moneda}
      alCerrar={() => alCerrar()}
      enviar={(usado) => ({ ...tomar, texto: 'Tomar', hacer: () => tomar.hacer(usado) })}
    />
  );
}

export function CambiarCondiciones({ operacion, unidad, alCerrar }: PropsPaso) {
  const { id, moneda } = operacion;
  // Three cases: undefined while nobody has touched the price, null once it has been emptied, and
  // a number when one was typed.
  const [precioEscrito, setPrecio] = useState<number | null>();
  // Compares with undefined and does not use ??, which would bring the old price back as soon as
  // the field was emptied. With 900000 agreed: untouched shows 900000, emptied shows nothing,
  // 950000 typed shows 950000.
  const precio = precioEscrito === undefined ? operacion.precioCentavos : precioEscrito;
  const f = useFormulario(condicionesDe(operacion), operacion);
  // Sends the form's changes and not all of its data. The price goes as typed, not as shown, so an
  // untouched one travels as undefined and is not presented as a new price.
  const guardar = useAccion(
    (api) => api.put(`/operaciones/${id}/condiciones`, { ...f.cambios, precioCentavos: precioEscrito }),
    {
      aviso: 'Condiciones guardadas',
      deshacer: true,
      enFormulario: true,
      alTerminar: () => alCerrar(),
    },
  );
  // The equivalent needs the unit's currency, so it is left out for those who cannot see the unit.
  // It follows the price on show, typed or not.
  return (
    <Dialogo
      titulo="Condiciones"
      subtitulo={conDominio(operacion)}
      ancho={38}
      alCerrar={() => alCerrar()}
      enviar={{ texto: 'Guardar', ...guardar }}
    >
      <CampoDinero label="Precio" size="md" moneda={moneda} valor={precio} alCambiar={setPrecio} />
      {unidad && <Equivalente centavos={precio} de={moneda} a={unidad.moneda} />}
      <CamposCondiciones f={f} moneda={moneda} />
      <CampoNotas maxLength={1000} {...f.texto('notas')} />
    </Dialogo>
  );
}

export function ExtenderReserva({ operacion: { id, reservaHasta }, alCerrar }: PropsPaso) {
  // Counts from the later of today and the current deadline. A reservation with three days left
  // keeps them and gains the new ones; one that lapsed last week, or has no deadline, counts from
  // today, so the proposal does not start in the past.
  const desde = reservaHasta && reservaHasta > hoy() ? reservaHasta : hoy();
  // Only a proposal, in working days: the date can be changed before saving, and it is the one in
  // the form that is sent.
  const f = useFormulario<{ hasta: string | null }>({ hasta: sumarDiasHabiles(desde, DIAS_DE_RESERVA) });
  const guardar = useAccion((api) => api.post(`/operaciones/${id}/reserva`, f.datos), {
    aviso: 'Reserva extendida',
    deshacer: true,
    enFormulario: true,
    alTerminar: () => alCerrar(),
  });
  return (
    <Dialogo
      titulo="Extender la reserva"
      alCerrar={() => alCerrar()}
      enviar={{ texto: 'Guardar', ...guardar }}
    >
      <CampoFecha porVenir label="Reservada hasta el" {...f.campo('hasta')} />
    </Dialogo>
  );
}

export function FirmarBoleto({ operacion, alCerrar }: PropsPaso) {
  const { id, cliente, documento, telefono, domicilio, faltaCentavos, moneda } = operacion;
  // The operation calls the address domicilio and the buyer's form calls it direccion; the other
  // two names match. What is corrected here goes with the signing, in the same request.
  const comprador = useFormulario<Comprador>({ documento, telefono, direccion: domicilio });
  // Kept apart from the buyer's form because the request takes the date next to the buyer, not
  // inside it.
  const [fecha, setFecha] = useState<string | null>(hoy());
  const firmar = useAccion(
    (api) => api.post<Operacion>(`/operaciones/${id}/boleto`, { comprador: comprador.datos, fecha }),
    {
      aviso: 'Boleto firmado',
      deshacer: true,
      enFormulario: true,
      // The operation the caller holds may still be the one from before the signing;
      // PapelDeOperacion draws nothing until the agreement's date arrives.
      alTerminar: () => alCerrar('boleto'),
    },
  );
  // A remaining balance brings a warning but does not stop the signing, since the printed
  // agreement states what is owed.
  return (
    <Dialogo
      titulo="Firmar el boleto"
      subtitulo={cliente}
      ancho={38}
      alCerrar={() => alCerrar()}
      enviar={{ texto: 'Firmar', ...firmar }}
    >
      <CamposComprador firma {...comprador} />
      <CampoFecha label="Fecha del boleto" maw="12rem" valor={fecha} alCambiar={setFecha} />
      {faltaCentavos > 0 && (
        <Nota color="orange">
          El boleto va a decir que queda un saldo de {formatearMoneda(faltaCentavos, moneda)}. Si va en
          cuotas, armá el plan antes.
        </Nota>
      )}
    </Dialogo>
  );
}

/**
 * Posted whole as the body of the delivery, so each name here is part of what the server receives.
 */
interface DatosEntrega {
  fecha: string | null;
  /**
   * Null when the unit cannot be seen or has no figure, and when the field is emptied.
   */
  km: number | null;
  llaves: number | null;
  conPapeles: boolean;
  detalle: string;
  /**
   * Consent to deliver while money is still owed; it stays false unless the owner ticks the box.
   */
  conSaldo: boolean;
}

export function EntregarUnidad({ operacion, unidad, alCerrar }: PropsPaso) {
  const { id, faltaCentavos, moneda } = operacion;
  const { esDueno } = useSesion().usuario;
  // Mileage and keys start from the unit's record, to be corrected against the vehicle itself. The
  // papers start as not handed over, so saying that they were takes a deliberate tick.
  const f = useFormulario<DatosEntrega>({
    fecha: hoy(),
    km: unidad?.km ?? null,
    llaves: unidad?.papeles.llaves ?? null,
    conPapeles: false,
    detalle: '',
    conSaldo: false,
  });
  const entregar = useAccion((api) => api.post(`/operaciones/${id}/entrega`, f.datos), {
    aviso: 'Unidad entregada',
    deshacer: true,
    enFormulario: true,
    alTerminar: () => alCerrar('entrega'),
  });
  // Shared by the owner's checkbox and the note for everyone else, so both give the same figure.
  const falta = `Falta cobrar ${formatearMoneda(faltaCentavos, moneda)}.`;
  // With a balance above 0, the owner gets a box to accept it and others get only the note, so
  // their request goes with conSaldo as false. With nothing owed neither appears.
  return (
    <Dialogo
      titulo="Entregar la unidad"
      subtitulo={conDominio(operacion)}
      ancho={36}
      alCerrar={() => alCerrar()}
      enviar={{ texto: 'Entregar', ...entregar }}
    >
      <Columnas minimo={9}>
        <CampoNumero label="Kilómetros" sufijo="km" {...f.campo('km')} />
        <CampoNumero label="Llaves" maxLength={1} {...f.campo('llaves')} />
        <CampoFecha label="Fecha" {...f.campo('fecha')} />
      </Columnas>
      <Checkbox label="Se entrega con los papeles" {...f.marca('conPapeles')} />
      <CampoNotas
        label="Detalle"
        placeholder="Auxilio, manual, lo que queda pendiente…"
        maxLength={500}
        {...f.texto('detalle')}
      />
      {faltaCentavos > 0 &&
        (esDueno ? (
          <Checkbox
            label="Entregar con saldo pendiente"
            description={`${falta} Se puede cobrar después.`}
            {...f.marca('conSaldo')}
          />
        ) : (
          <Nota color="orange">{falta} Con saldo sólo la entrega el dueño.</Nota>
        ))}
    </Dialogo>
  );
}

/**
 * What becomes of something already handed over: it goes back, it stays, or, as null, nobody has
 * answered yet.
 */
type Destino = 'devolver' | 'quedan' | null;

/**
 * Annuls the operation after asking, for each thing of value that changed hands, whether it goes
 * back. A question appears only if there is something to decide, and one that is not shown is sent
 * as null.
 */
export function Anular({ operacion, unidad, alCerrar }: PropsPaso) {
  const { id, numero, moneda, pagadoCentavos, enCuotasCentavos, tomas, plan } = operacion;
  // Asks for the settlement with the unit's owner only for a consigned unit and for someone who
  // may see costs. For others the path is null and that question does not appear.
  const consignada = veCostos() && unidad?.origen === 'consignacion';
  const liquidacion = useConsulta<Liquidacion>(consignada ? `/unidades/${unidad.id}/liquidacion` : null).data;
  const f = useFormulario<
    { motivo: string } & Record<'pagos' | 'credito' | 'cuotas' | 'tomas' | 'liquidacion', Destino>
  >({
    motivo: '',
    // No answer is taken for granted: there is no way back from this.
    pagos: null,
    credito: null,
    cuotas: null,
    tomas: null,
    liquidacion: null,
  });
  // Inactive payments are left out. The lender's are then set apart from the rest, because their
  // money may go back to someone other than the buyer and has its own answer.
  const activos = operacion.pagos.filter((p) => p.activo);
  const pagos = activos.filter((p) => p.tipo !== 'credito');
  const delCredito = activos.filter((p) => p.tipo === 'credito');
  // The amounts paid go along with the answers, so the request states the figures on which they
  // were given.
  const datos = { ...f.datos, pagadoCentavos, enCuotasCentavos };
  // Unlike the other steps, it offers no undo, which is why the dialog warns and leaves the
  // answers blank.
  const anular = useAccion((api) => api.post(`/operaciones/${id}/anular`, datos), {
    aviso: `Operación N.º ${numero} anulada`,
    enFormulario: true,
    // Opens the drawer for the media of the payments that go back. Returned instalments add
    // 'efectivo', as they leave today's cash: a transfer returned together with instalments gives
    // 'efectivo' and 'transferencia'. If everything stays, the list is empty.
    alTerminar() {
      const devueltos = [
        ...(f.datos.pagos === 'devolver' ? pagos : []),
        ...(f.datos.credito === 'devolver' ? delCredito : []),
      ].map((p) => p.medio);
      abrirCajonTras(f.datos.cuotas === 'devolver' ? ['efectivo', ...devueltos] : devueltos);
      alCerrar();
    },
  });
  // Each payment in the currency it came in, as that is how it is returned: 1000 pesos and 10
  // dollars are listed as two amounts, not added up.
  const comoVino = (suyos: typeof pagos) =>
    suyos.map((p) => formatearMoneda(p.importeCentavos, p.moneda)).join(' y ');
  // The same payments as a single figure, which is possible only through their equivalents in the
  // operation's currency.
  const suma = (suyos: typeof pagos) =>
    formatearMoneda(
      sumarPor(suyos, (p) => p.equivalenteCentavos),
      moneda,
    );
  return (
    <Dialogo
      titulo={`¿Anular la operación N.º ${numero}?`}
      subtitulo={conDominio(operacion)}
      ancho={38}
      alCerrar={() => alCerrar()}
      enviar={{ texto: 'Anular', peligro: true, ...anular }}
    >
      <TextInput
        label="Por qué se anula"
        required
        placeholder="El comprador desistió"
        maxLength={200}
        {...f.texto('motivo')}
      />
      {pagos.length > 0 && (
        <Eleccion
          titulo={`Lo que pagó (${suma(pagos)})`}
          opciones={[
            {
              valor: 'devolver',
              titulo: 'Se le devuelve',
              detalle: `Sale de la caja como entró: ${comoVino(pagos)}`,
            },
            { valor: 'quedan', titulo: 'Queda para la agencia' },
          ]}
          {...f.campo('pagos')}
        />
      )}
      {delCredito.length > 0 && (
        <Eleccion
          titulo={`El crédito de ${operacion.creditoTerceroEntidad} (${suma(delCredito)})`}
          opciones={[
            {
              valor: 'devolver',
              titulo: `Se le devuelve a ${operacion.creditoTerceroEntidad}`,
              detalle: `Sale de la caja como entró: ${comoVino(delCredito)}`,
            },
            { valor: 'quedan', titulo: 'Queda para la agencia' },
          ]}
          {...f.campo('credito')}
        />
      )}
      {enCuotasCentavos > 0 && (
        <Eleccion
          titulo={`Lo que pagó en cuotas (${formatearMoneda(enCuotasCentavos, moneda)})`}
          opciones={[
            { valor: 'devolver', titulo: 'Se le devuelve', detalle: 'Sale de la caja de hoy' },
            { valor: 'quedan', titulo: 'Queda para la agencia' },
          ]}
          {...f.campo('cuotas')}
        />
      )}
      {tomas.length > 0 && (
        <Eleccion
          titulo={`Lo que entregó (${tomas.map((t) => t.unidad).join(' y ')})`}
          opciones={[
            { valor: 'devolver', titulo: 'Vuelve con el cliente' },
            { valor: 'quedan', titulo: 'Queda en el local, como compra' },
          ]}
          {...f.campo('tomas')}
        />
      )}
      {liquidacion && liquidacion.deEstaVentaCentavos > 0 && (
        <Eleccion
          titulo={`Lo que ya cobró ${liquidacion.dueno ?? 'el dueño'} (${formatearMoneda(liquidacion.deEstaVentaCentavos, liquidacion.moneda)})`}
          opciones={[
            { valor: 'devolver', titulo: 'Lo devuelve' },
            { valor: 'quedan', titulo: 'Le queda a cuenta de la próxima venta' },
          ]}
          {...f.campo('liquidacion')}
        />
      )}
      <Alert color="red" p="xs">
        <b>Esto no se puede deshacer.</b> La unidad vuelve a estar disponible
        {plan && ' y el plan de cuotas se anula'}.
      </Alert>
    </Dialogo>
  );
}
