/*
 * Handles a unit left on consignment: the agreement with its owner and the money between owner and
 * agency. The main component shows the agreement and reads the settlement, whose amounts come
 * worked out by the server. From there, the account chooses between a note, when there is nothing
 * to settle yet, and the breakdown with its actions. A positive net is owed to the owner and a
 * negative one is owed by them, and that sign decides wording and buttons throughout. Paying,
 * giving back and agreeing each have their own dialog.
 */
import { Checkbox, Group, TextInput } from '@mantine/core';
import { IconArrowBackUp, IconCash, IconPencil } from '@tabler/icons-react';
import { useState } from 'react';
import type { Liquidacion, MedioAlDueno } from '#servidor/lib/rodados/consignaciones.ts';
import type { Operacion } from '#servidor/lib/rodados/operaciones/ficha.ts';
import type { UnidadCompleta } from '#servidor/lib/rodados/unidades/ficha.ts';
import type { Contrato } from '#shared/agencia.ts';
import { formatearDia, juntar } from '#shared/formato.ts';
import { formatearMoneda, loQueSePide } from '#shared/rodados.ts';
import { abrirCajonTras } from '@/caja/cajon.ts';
import { useSalida } from '@/caja/efectivo.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { comoRechazo } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { nombreMedio } from '@/nucleo/comercio.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoDinero, CampoFecha, CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { cuando, formatearPorcentaje } from '@/nucleo/formato.ts';
import { puede } from '@/nucleo/sesion/sesion.ts';
import { EnRojo, hoy, Nota, Parte } from '@/rodados/comun.tsx';
import { Equivalente, FaltaCotizacion, useCotizacion } from '@/rodados/dolar.tsx';

export function Consignacion({ unidad }: { unidad: UnidadCompleta }) {
  const { id, consignacion: contrato, moneda } = unidad;
  const [acordando, setAcordando] = useState(false);
  const consulta = useConsulta<Liquidacion>(`/unidades/${id}/liquidacion`);
  // The settlement may need a dollar rate. When none is loaded and the server answers with a 400,
  // the missing rate is asked for instead of showing a plain error. Any other failure goes on to
  // Cargado.
  const esperaElDolar =
    useCotizacion() === null && consulta.error !== null && comoRechazo(consulta.error).estado === 400;
  // The commission is one number with two readings, an amount of money or a percentage, according
  // to comisionTipo. The expiry turns red from the day after it, as the comparison is strict. The
  // warning about a missing agreement is dropped for a returned unit.
  return (
    <>
      <Group justify="space-between">
        <Parte titulo={`Acuerdo con ${unidad.origenNombre ?? 'el dueño'}`} />
        {puede('unidades', 'editar') && (
          <Boton icono={IconPencil} tecla="F2" onClick={() => setAcordando(true)}>
            {contrato ? 'Cambiar el acuerdo' : 'Cargar el acuerdo'}
          </Boton>
        )}
      </Group>
      {contrato ? (
        <div>
          <Dato titulo="Comisión de la agencia">
            {contrato.comisionTipo === 'fija'
              ? formatearMoneda(contrato.comisionValor, moneda)
              : formatearPorcentaje(contrato.comisionValor)}
          </Dato>
          <Dato titulo="La deja hasta el">
            {contrato.vence && <EnRojo si={contrato.vence < hoy()}>{formatearDia(contrato.vence)}</EnRojo>}
          </Dato>
        </div>
      ) : (
        unidad.estado !== 'devuelta' && (
          <Nota color="orange">Falta el acuerdo: sin la comisión no se le puede pagar al dueño.</Nota>
        )
      )}
      {esperaElDolar ? (
        <FaltaCotizacion />
      ) : (
        <Cargado consulta={consulta}>{(cuenta) => <Cuenta cuenta={cuenta} unidad={unidad} />}</Cargado>
      )}
      {acordando && <Acuerdo unidad={unidad} alCerrar={() => setAcordando(false)} />}
    </>
  );
}

function Cuenta({ cuenta, unidad }: { cuenta: Liquidacion; unidad: UnidadCompleta }) {
  const { moneda, operacionId, gastos, pagada, faltaCobrarCentavos } = cuenta;
  // One state for both dialogs, so they can't be open at once.
  const [abierto, abrir] = useState<'pagar' | 'devolvio' | null>(null);
  const cerrar = () => abrir(null);
  // What the owner has received in all: earlier payments plus this settlement's net, if it was
  // paid. With 20000 before and 50000 now it is 70000. If the owner was the one who paid, the
  // figure may go below zero, and then there is nothing to give back.
  const cobro = cuenta.yaCobradoCentavos + (pagada?.netoCentavos ?? 0);
  // Without an operation, or without permission to see it, the path is null and the data stays
  // missing. The code below has to manage without it.
  const operacion = useConsulta<Operacion>(
    operacionId && puede('operaciones') ? `/operaciones/${operacionId}` : null,
  ).data;
  // Either false or the amount already written without its sign, so it works both as a condition
  // and as text.
  const leDebe = cuenta.netoCentavos < 0 && formatearMoneda(-cuenta.netoCentavos, moneda);
  // The unit is still with the agency and unsold, so there is no settlement to show, just what the
  // owner would owe for expenses if they took it away today.
  if (operacionId === null && unidad.estado !== 'devuelta') {
    return (
      <>
        <Nota>Cuando se venda, acá vas a ver cuánto hay que pagarle al dueño.</Nota>
        {leDebe && !pagada && <Nota>Si se la lleva sin vender, te debe {leDebe} de gastos.</Nota>}
      </>
    );
  }
  // Returned unsold with no expenses and a net of zero. If either remains, the breakdown is shown
  // even though there was no sale.
  if (operacionId === null && gastos.length === 0 && cuenta.netoCentavos === 0)
    return <Nota>No quedó nada por arreglar con el dueño.</Nota>;

  // The debt is in the operation's currency, which can differ from the settlement's. Until the
  // operation is known the text says "una parte" instead of an amount that could carry the wrong
  // currency.
  const debe =
    faltaCobrarCentavos > 0 &&
    `El comprador todavía debe${operacion ? ` ${formatearMoneda(faltaCobrarCentavos, operacion.moneda)}` : ' una parte'}.`;
  // The dollar rate matters when the sale, or an expense charged to the owner, is in a currency
  // other than the settlement's. Expenses that the agency bears don't count.
  const conDolar =
    (operacion && operacion.moneda !== moneda) ||
    unidad.gastos.some((g) => g.descuentaDueno && g.moneda !== moneda);
  // A settlement already paid shows who paid and how, and adds a note if the unit no longer has
  // the operation while the settlement still does. While the unit is reserved there is no pay
  // button. Giving back is offered whether or not this settlement was paid, as long as the owner
  // has received something.
  return (
    <>
      <Desglose {...cuenta} />
      {pagada ? (
        <Nota color="green">
          {juntar('Pagada', cuando(pagada.fecha), nombreMedio(pagada.medio), pagada.usuario)}
          {unidad.operacionId === null &&
            operacionId !== null &&
            '. Esa venta se anuló: le queda a cuenta de la próxima.'}
        </Nota>
      ) : (
        <>
          {conDolar && <Equivalente centavos={null} de="USD" a="ARS" />}
          <Group justify="space-between">
            <Nota color={cuenta.lista ? 'green' : 'orange'}>
              {unidad.estado === 'reservada'
                ? 'Se liquida cuando se firme el boleto.'
                : operacionId && (debe || 'El comprador ya pagó todo.')}
            </Nota>
            {puede('operaciones', 'editar') && unidad.estado !== 'reservada' && (
              <Boton icono={IconCash} tecla="F8" onClick={() => abrir('pagar')}>
                {leDebe ? 'Cobrarle al dueño' : 'Pagarle al dueño'}
              </Boton>
            )}
          </Group>
        </>
      )}
      {cobro > 0 && puede('operaciones', 'editar') && (
        <Group justify="end">
          <Boton icono={IconArrowBackUp} tecla="F9" onClick={() => abrir('devolvio')}>
            Devolvió lo que cobró
          </Boton>
        </Group>
      )}
      {abierto === 'pagar' && <Pagar cuenta={cuenta} debe={debe} alCerrar={cerrar} />}
      {abierto === 'devolvio' && <Devolvio cuenta={cuenta} cobro={cobro} alCerrar={cerrar} />}
    </>
  );
}

function Desglose(cuenta: Liquidacion) {
  const { moneda, operacionId, gastos, pagada } = cuenta;
  // Shows the amount with its sign turned: a commission of 5000 reads as -5000. An earlier balance
  // below zero, meaning that the owner had paid, comes out as a sum in their favour.
  const resta = (centavos: number) => <Dinero centavos={-centavos} moneda={moneda} />;
  const quien = cuenta.dueno ?? 'El dueño';
  // Two questions give four titles: who owes whom, by the sign of the net, and whether it has been
  // settled. The amount beside it is shown without a sign, so the title is what tells the
  // direction.
  const titulo =
    cuenta.netoCentavos < 0
      ? `${quien} ${pagada ? 'te pagó' : 'te debe'}`
      : pagada
        ? 'Se le pagó'
        : 'Para el dueño';
  // Before paying, each expense has its own line; once paid, their total is shown as a single one.
  // Sale price and commission appear when there was an operation.
  return (
    <Parte
      titulo={
        operacionId ? `Liquidación de la operación N.º ${cuenta.operacionNumero}` : 'Se la llevó sin vender'
      }
    >
      {operacionId && (
        <>
          <Dato titulo="Precio de venta">
            <Dinero centavos={cuenta.precioVentaCentavos} moneda={moneda} />
          </Dato>
          <Dato titulo="Comisión">{resta(cuenta.comisionCentavos)}</Dato>
        </>
      )}
      {pagada ? (
        <Dato titulo="Gastos a su cargo">{cuenta.gastosCentavos > 0 && resta(cuenta.gastosCentavos)}</Dato>
      ) : (
        gastos.map(({ detalle, importeCentavos }, lugar) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two expenses may be alike, and none has a state.
          <Dato key={lugar} titulo={detalle}>
            {resta(importeCentavos)}
          </Dato>
        ))
      )}
      <Dato titulo={cuenta.yaCobradoCentavos > 0 ? 'Ya había cobrado' : 'Ya había pagado'}>
        {cuenta.yaCobradoCentavos !== 0 && resta(cuenta.yaCobradoCentavos)}
      </Dato>
      <Dato fuerte titulo={titulo}>
        <Dinero centavos={Math.abs(cuenta.netoCentavos)} moneda={moneda} />
      </Dato>
    </Parte>
  );
}

/**
 * The values stay literal so that they fit the form's type. The phrase changes with the direction
 * of the money: into the till or out of it.
 */
const mediosCon = (laCaja: 'a la caja' | 'de la caja') => [
  { valor: 'efectivo' as const, titulo: `En efectivo, ${laCaja}` },
  { valor: 'transferencia' as const, titulo: 'Por transferencia' },
];

function Pagar({ cuenta, debe, alCerrar }: { cuenta: Liquidacion; debe: string | false; alCerrar(): void }) {
  // A null medio means that the user hasn't chosen yet, which leaves room for the suggestion
  // below.
  const f = useFormulario<{ medio: MedioAlDueno | null; notas: string; aunqueFalte: boolean }>({
    medio: null,
    notas: '',
    aunqueFalte: false,
  });
  const { netoCentavos, moneda } = cuenta;
  const leDebe = netoCentavos < 0;
  const salida = useSalida();
  // The user's choice wins; until there is one, the suggestion for this amount and currency is
  // used and can still change.
  const medio = f.datos.medio ?? salida.medio(netoCentavos, moneda);
  const cuanto = Math.abs(netoCentavos);
  // In cash the amount to ask for may differ from the exact one, so title and notice use
  // loQueSePide, falling back to the exact amount if it gives nothing.
  const neto = formatearMoneda(
    (medio === 'efectivo' && loQueSePide(cuanto, moneda, moneda)) || cuanto,
    moneda,
  );
  // The medio goes after the form's data to replace its null: what is sent has to be the option
  // seen on screen, even if the user never touched it.
  const pagar = useAccion(
    (api) => api.post(`/unidades/${cuenta.unidadId}/liquidacion`, { ...f.datos, medio }),
    {
      aviso: leDebe ? `El dueño te pagó ${neto}` : `Le pagaste ${neto} al dueño`,
      deshacer: true,
      enFormulario: true,
      // Runs once the payment has been saved, with the means that was used.
      alTerminar() {
        abrirCajonTras([medio]);
        alCerrar();
      },
    },
  );
  // The valor comes after the spread field so that the suggestion shows as chosen. The box to pay
  // anyway appears if the buyer still owes something and the money goes to the owner; collecting
  // from the owner doesn't depend on the buyer.
  return (
    <Dialogo
      titulo={`${leDebe ? 'Cobrar' : 'Pagar'} ${neto}`}
      subtitulo={juntar(cuenta.dueno, cuenta.unidad)}
      ancho={32}
      alCerrar={alCerrar}
      enviar={{ texto: leDebe ? 'Cobrar' : 'Pagar', esperando: salida.esperando, ...pagar }}
    >
      <Eleccion
        titulo={leDebe ? 'Cómo te paga' : 'Cómo le pagás'}
        opciones={mediosCon(leDebe ? 'a la caja' : 'de la caja')}
        {...f.campo('medio')}
        valor={medio}
      />
      <TextInput label="Notas" maxLength={200} {...f.texto('notas')} />
      {debe && !leDebe && (
        <Checkbox label="Pagarle igual al dueño" description={debe} {...f.marca('aunqueFalte')} />
      )}
    </Dialogo>
  );
}

/** Before the unit goes back to its owner, for one. */
function Devolvio({ cuenta, cobro, alCerrar }: { cuenta: Liquidacion; cobro: number; alCerrar(): void }) {
  const f = useFormulario<{ medio: MedioAlDueno }>({ medio: 'efectivo' });
  // The amount is for display: the request carries just the means, so a partial return can't be
  // entered here.
  const plata = formatearMoneda(cobro, cuenta.moneda);
  const quien = cuenta.dueno ?? 'El dueño';
  const devolver = useAccion(
    (api) => api.post(`/unidades/${cuenta.unidadId}/liquidacion/devolver`, f.datos),
    {
      aviso: `${quien} devolvió ${plata}`,
      deshacer: true,
      enFormulario: true,
      alTerminar() {
        abrirCajonTras([f.datos.medio]);
        alCerrar();
      },
    },
  );
  return (
    <Dialogo
      titulo={`${quien} devuelve ${plata}`}
      subtitulo="Es todo lo que cobró por la unidad."
      ancho={32}
      alCerrar={alCerrar}
      enviar={{ texto: 'Anotar', ...devolver }}
    >
      <Eleccion titulo="Cómo lo devuelve" opciones={mediosCon('a la caja')} {...f.campo('medio')} />
    </Dialogo>
  );
}

function Acuerdo({ unidad, alCerrar }: { unidad: UnidadCompleta; alCerrar(): void }) {
  // Starts from the current agreement or, failing that, from a percentage with no value. The
  // commission is nullable here because the field can be empty while editing, unlike in a saved
  // contract.
  const f = useFormulario<Omit<Contrato, 'comisionValor'> & { comisionValor: number | null }>(
    unidad.consignacion ?? { comisionTipo: 'porcentaje', comisionValor: null, vence: null },
    unidad,
  );
  const { comisionTipo } = f.datos;
  const guardar = useAccion(
    async (api) => {
      // The unit is read again just before saving, so that fields this user didn't touch go out
      // with their latest values. If someone else moved the expiry while this user changed the
      // commission, both changes remain.
      const { consignacion } = await api.get<UnidadCompleta>(`/unidades/${unidad.id}`);
      // Later spreads win: the fresh agreement first, or the form if there is none, then the type,
      // then what was touched. The type goes along with a typed commission because a 10 meant as a
      // percentage would otherwise be saved as a fixed amount if someone had switched the type
      // meanwhile.
      return api.put(`/unidades/${unidad.id}/consignacion`, {
        ...(consignacion ?? f.datos),
        // A fee means what it was typed as.
        ...('comisionValor' in f.cambios && { comisionTipo }),
        ...f.cambios,
      });
    },
    {
      aviso: 'Acuerdo guardado',
      deshacer: true,
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );
  // Changing the type empties the commission, since the same number would mean something else: a
  // percentage can't be carried over as money, nor the other way round.
  return (
    <Dialogo
      titulo="Acuerdo con el dueño"
      ancho={32}
      alCerrar={alCerrar}
      enviar={{ texto: 'Guardar', ...guardar }}
    >
      <Eleccion
        titulo="La agencia cobra"
        opciones={[
          { valor: 'porcentaje', titulo: 'Un porcentaje del precio' },
          { valor: 'fija', titulo: 'Un importe fijo' },
        ]}
        valor={comisionTipo}
        alCambiar={(tipo) => f.cambiar({ comisionTipo: tipo, comisionValor: null })}
      />
      <Columnas>
        {comisionTipo === 'fija' ? (
          <CampoDinero label="Comisión" required moneda={unidad.moneda} {...f.campo('comisionValor')} />
        ) : (
          <CampoPorcentaje label="Comisión" required {...f.campo('comisionValor')} />
        )}
        <CampoFecha porVenir label="La deja hasta el" {...f.campo('vence')} />
      </Columnas>
    </Dialogo>
  );
}
