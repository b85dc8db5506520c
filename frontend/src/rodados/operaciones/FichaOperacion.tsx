/*
 * Shows one operation with its amounts, how it is being paid and its delivery, and offers the
 * steps its state allows. Once the operation is loaded, a table of steps is filtered by the state,
 * the money owed and the session; the one chosen opens a dialog that gets the operation and its
 * unit. On closing, a dialog may name a paper to open next, which is why the step and the paper
 * are kept side by side in one component. The button for the procedure asks for its own record.
 */
import { IconFileText } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { useLocation } from 'wouter';
import type { Operacion } from '#servidor/lib/rodados/operaciones/ficha.ts';
import type { Tramite } from '#servidor/lib/rodados/tramites.ts';
import type { UnidadCompleta } from '#servidor/lib/rodados/unidades/ficha.ts';
import { NOMBRE_ESTADO_PLAN } from '#shared/financiacion.ts';
import { formatearDia, juntar } from '#shared/formato.ts';
import { formatearDominio, formatearMoneda, NOMBRE_ESTADO_OPERACION } from '#shared/rodados.ts';
import { Adjuntos } from '@/archivos/adjuntos/Adjuntos.tsx';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Cifra, Dato } from '@/nucleo/componentes/Cifras.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { BotonQuitar, Ficha, Fila, Filas, Leida, Notas } from '@/nucleo/componentes/Ficha.tsx';
import { cuando, formatearCuantos, formatearKm } from '@/nucleo/formato.ts';
import { elige, puede, type Sesion, tiene, useSesion } from '@/nucleo/sesion/sesion.ts';
import { conDominio, diaONada, EnRojo, Nota, Parte, veCostos } from '@/rodados/comun.tsx';
import { FaltaCotizacion } from '@/rodados/dolar.tsx';
import { comoPago } from '@/rodados/pago.tsx';
import { ArmarPlan } from '@/rodados/plan/ArmarPlan.tsx';
import { FichaPlan } from '@/rodados/plan/FichaPlan.tsx';
import { EmpezarTramite } from '@/rodados/tramites/EmpezarTramite.tsx';
import { HastaCuando } from './columnas.tsx';
import { type CualPapel, NOMBRE_PAGO, PapelDeOperacion, papelesDe } from './papel.tsx';
import {
  Anular,
  CambiarCondiciones,
  Cobrar,
  EntregarUnidad,
  ExtenderReserva,
  FirmarBoleto,
  type PropsPaso,
  TomarUsado,
} from './pasos.tsx';

interface Props {
  id: number;
  /** Opens with that paper over it. */
  papel?: CualPapel | null;
  alCerrar(): void;
}

/**
 * The paper serves Detalle as initial state, so a later change of this prop doesn't open or close
 * one while the card stays mounted.
 */
export function FichaOperacion({ id, papel = null, alCerrar }: Props) {
  return (
    <Leida consulta={useConsulta<Operacion>(`/operaciones/${id}`)} titulo="Operación" alCerrar={alCerrar}>
      {(operacion) => <Detalle operacion={operacion} conPapel={papel} alCerrar={alCerrar} />}
    </Leida>
  );
}

/**
 * One action on an operation: the dialog that carries it out and the test that offers it. The
 * order in PASOS matters as well, since the last available step with avanza is the usual candidate
 * for the highlighted button.
 */
interface Paso {
  texto: string;
  tecla: string;
  Dialogo(props: PropsPaso): ReactNode;
  /**
   * Receives the session because cancelling depends on who is asking; the other tests ignore it.
   */
  sePuede(operacion: Operacion, sesion: Sesion): boolean;
  /** It takes the sale forward, and stands at the foot. */
  avanza?: true;
}

/**
 * The two states before delivery, in which the terms can still change, a used vehicle can be taken
 * in if money is owed, and cancelling doesn't require the owner.
 */
const sinEntregar = (o: Operacion) => o.estado === 'reservada' || o.estado === 'boleto';
const debe = (o: Operacion) => o.estado !== 'anulada' && o.faltaCentavos > 0;
/**
 * Wider than debe: with faltaCentavos at 0 and a credit of 500000 pending, Cobrar stays available
 * and Financiar doesn't.
 */
const seCobra = (o: Operacion) => debe(o) || (o.estado !== 'anulada' && o.creditoPendienteCentavos > 0);
/** Only the owner ends one that was delivered. */
const seAnula = (o: Operacion, { usuario }: Sesion) =>
  sinEntregar(o) || (o.estado === 'entregada' && usuario.esDueno);
const seFinancia = (o: Operacion) => debe(o) && !o.plan && tiene('financiacion_propia');

// biome-ignore format: one to a line
const PASOS: readonly Paso[] = [
  { texto: 'Tomar un usado', tecla: 'U', Dialogo: TomarUsado, sePuede: (o) => sinEntregar(o) && debe(o) },
  { texto: 'Condiciones', tecla: 'C', Dialogo: CambiarCondiciones, sePuede: sinEntregar },
  { texto: 'Extender la reserva', tecla: 'X', Dialogo: ExtenderReserva, sePuede: (o) => o.estado === 'reservada' },
  { texto: 'Anular', tecla: 'Delete', Dialogo: Anular, sePuede: seAnula },
  { texto: 'Financiar', tecla: 'F6', Dialogo: ArmarPlan, sePuede: seFinancia, avanza: true },
  { texto: 'Cobrar', tecla: 'F4', Dialogo: Cobrar, sePuede: seCobra, avanza: true },
  { texto: 'Firmar el boleto', tecla: 'F8', Dialogo: FirmarBoleto, sePuede: (o) => o.estado === 'reservada', avanza: true },
  { texto: 'Entregar', tecla: 'F9', Dialogo: EntregarUnidad, sePuede: (o) => o.estado === 'boleto', avanza: true },
];

function Detalle({
  operacion,
  conPapel,
  alCerrar,
}: {
  operacion: Operacion;
  conPapel: CualPapel | null;
  alCerrar(): void;
}) {
  const { id, numero, cliente, estado, unidadId } = operacion;
  const sesion = useSesion();
  const { abre } = sesion;
  // The path is null when elige denies units, so unidad can stay undefined for good and not just
  // while loading. What receives it has to cope with that.
  const unidad = useConsulta<UnidadCompleta>(elige('unidades') ? `/unidades/${unidadId}` : null).data;
  // Holds the step itself, not whether it is still possible, so an open dialog stays even when a
  // refreshed operation no longer offers that step.
  const [paso, setPaso] = useState<Paso | null>(null);
  const [papel, setPapel] = useState(conPapel);

  // Without permission to edit the list is empty, and with it go the side actions, the cancel
  // button and the main ones. The papers and the procedure button don't depend on it.
  const posibles = puede('operaciones', 'editar') ? PASOS.filter((p) => p.sePuede(operacion, sesion)) : [];
  const adelante = posibles.filter((p) => p.avanza);
  // In boleto, Cobrar wins over Entregar while something is left to collect; once nothing is,
  // Entregar is the last and gets the highlight. In the other states the last one in PASOS order
  // is taken, so a reservation that owes money highlights Firmar el boleto although Cobrar is
  // there too. With no forward step this is undefined and the foot stays empty.
  const siguiente = (estado === 'boleto' && adelante.find((p) => p.Dialogo === Cobrar)) || adelante.at(-1);
  // Shared by the side actions and the foot, but the highlight falls on a foot button, since
  // siguiente comes from adelante.
  const boton = (p: Paso) => (
    <Boton
      key={p.texto}
      variant={p === siguiente ? 'filled' : 'default'}
      tecla={p.tecla}
      onClick={() => setPaso(p)}
    >
      {p.texto}
    </Boton>
  );
  // Found by its dialog, and left out of the side actions by the same comparison, because it has
  // its own place in the card.
  const anular = posibles.find((p) => p.Dialogo === Anular);
  return (
    <Ficha
      titulo={`Operación N.º ${numero} · ${cliente}`}
      estado={NOMBRE_ESTADO_OPERACION[estado]}
      detalle={
        <>
          <Enlace a={abre('unidades') && `/unidades/${unidadId}`}>{conDominio(operacion)}</Enlace>
          {estado === 'reservada' && <HastaCuando {...operacion} />}
        </>
      }
      alCerrar={alCerrar}
      cifras={estado !== 'anulada' && <Importes {...operacion} />}
      acciones={
        <>
          {posibles.filter((p) => !p.avanza && p.Dialogo !== Anular).map(boton)}
          {abre('tramites') && <SuTramite operacion={operacion} unidad={unidad} />}
          {papelesDe(operacion).map(({ cual, nombre, tecla }) => (
            <Boton key={cual} icono={IconFileText} tecla={tecla} onClick={() => setPapel(cual)}>
              {nombre}
            </Boton>
          ))}
        </>
      }
      quitar={
        anular && (
          <BotonQuitar tecla={anular.tecla} onClick={() => setPaso(anular)}>
            {anular.texto}
          </BotonQuitar>
        )
      }
      principal={adelante.length > 0 && adelante.map(boton)}
    >
      <Reparos operacion={operacion} unidad={unidad} />
      <ComoLaPaga operacion={operacion} />
      <Datos {...operacion} />
      <Notas>{operacion.notas}</Notas>
      <Parte titulo="Archivos" />
      <Adjuntos entidad="operacion" id={id} />
      {paso && (
        <paso.Dialogo
          operacion={operacion}
          unidad={unidad}
          alCerrar={(cual) => {
            // The dialog goes and the paper it named takes its place; closing without naming one
            // leaves papel null.
            setPaso(null);
            setPapel(cual ?? null);
          }}
        />
      )}
      {papel && <PapelDeOperacion cual={papel} operacion={operacion} alCerrar={() => setPapel(null)} />}
    </Ficha>
  );
}

function Importes(operacion: Operacion) {
  // The profit is compared with null, not tested for truth, so an estimate of 0 is still shown and
  // an unknown one is left out.
  const { moneda, faltaCentavos, gastosTransferenciaCentavos: gastos, gananciaCentavos } = operacion;
  const plata = (centavos: number) => formatearMoneda(centavos, moneda);
  return (
    <>
      <Cifra
        titulo={faltaCentavos > 0 ? 'Falta cobrar' : 'No falta cobrar nada'}
        color={faltaCentavos > 0 ? undefined : 'green'}
      >
        {plata(faltaCentavos)}
      </Cifra>
      <Cifra
        titulo="Total"
        detalle={
          gastos > 0 &&
          `${plata(operacion.precioCentavos)} y ${plata(gastos)} de transferencia${operacion.gastosACargo === 'agencia' ? ', que paga la agencia' : ''}`
        }
      >
        {plata(operacion.totalCentavos)}
      </Cifra>
      {gananciaCentavos !== null && <Cifra titulo="Ganancia estimada">{plata(gananciaCentavos)}</Cifra>}
    </>
  );
}

/** What its figures can't tell by themselves. */
function Reparos({ operacion, unidad }: { operacion: Operacion; unidad: UnidadCompleta | undefined }) {
  // This check goes first so that a cancelled operation tells its reason and nothing else, even
  // when its profit is null.
  if (operacion.estado === 'anulada') return <Nota>Se anuló: {operacion.anuladaMotivo}</Nota>;
  if (operacion.gananciaCentavos === null) return veCostos() && <FaltaCotizacion />;
  // Until the unit arrives its origen is undefined and differs from 'consignacion', so the warning
  // below waits for it. A unit on consignment that already has its agreement gets no warning
  // either.
  if (!veCostos() || unidad?.origen !== 'consignacion' || unidad.consignacion) return null;
  return <Nota color="orange">La ganancia todavía no cuenta lo del dueño: falta el acuerdo con él.</Nota>;
}

function ComoLaPaga({ operacion }: { operacion: Operacion }) {
  const { moneda, tomas, pagos, plan, creditoPendienteCentavos: credito } = operacion;
  const { abre } = useSesion();
  // The plan is asked for again when drawing, so its card goes away if a refreshed operation no
  // longer has one.
  const [viendoPlan, verPlan] = useState(false);
  // Conditional entries can leave false or null here, which filter(Boolean) removes before
  // drawing. Keys of used vehicles carry a prefix because their ids could coincide with those of
  // payments. A payment that was undone keeps its amount struck through in the title and counts 0,
  // while a refund of 50000 goes in as -50000. The plan's row carries its capital, and what is
  // still owed on it goes in the detail.
  const filas = [
    ...tomas.map((t) => (
      <Fila
        key={`toma ${t.id}`}
        titulo={<Enlace a={abre('unidades') && `/unidades/${t.unidadId}`}>{t.unidad}</Enlace>}
        detalle={juntar('Usado en parte de pago', formatearDominio(t.dominio))}
        centavos={t.valorCentavos}
        moneda={moneda}
      />
    )),
    ...pagos.map((p) => (
      <Fila
        key={p.id}
        titulo={
          p.activo ? (
            NOMBRE_PAGO[p.tipo]
          ) : (
            <s>
              {NOMBRE_PAGO[p.tipo]} de {formatearMoneda(p.equivalenteCentavos, moneda)}
            </s>
          )
        }
        detalle={juntar(!p.activo && 'Se deshizo', cuando(p.fecha), comoPago(p, moneda), p.usuario)}
        centavos={p.activo ? (p.tipo === 'devolucion' ? -1 : 1) * p.equivalenteCentavos : 0}
        moneda={moneda}
      />
    )),
    credito > 0 && (
      <Fila
        key="credito"
        titulo="Crédito"
        detalle={
          <EnRojo si={operacion.estado === 'entregada'}>
            {operacion.creditoTerceroEntidad} todavía no lo pagó
          </EnRojo>
        }
        centavos={credito}
        moneda={moneda}
      />
    ),
    operacion.estado === 'anulada' && operacion.enCuotasCentavos > 0 && (
      <Fila
        key="cuotas cobradas"
        titulo="Cuotas que pagó"
        detalle="Quedaron para la agencia"
        centavos={operacion.enCuotasCentavos}
        moneda={moneda}
      />
    ),
    operacion.deOtrosPlanesCentavos > 0 && (
      <Fila
        key="otros planes"
        titulo="Cuotas de un plan anulado"
        detalle="Sin los intereses"
        centavos={operacion.deOtrosPlanesCentavos}
        moneda={moneda}
      />
    ),
    plan && (
      <Fila
        key="plan"
        titulo={`Plan de ${formatearCuantos(plan.cuotas, 'cuota')} de ${formatearMoneda(plan.cuotaCentavos, moneda)}`}
        detalle={
          <EnRojo si={plan.atrasadoCentavos > 0}>
            {juntar(
              NOMBRE_ESTADO_PLAN[plan.estado],
              plan.saldoCentavos > 0 && `debe ${formatearMoneda(plan.saldoCentavos, moneda)}`,
              plan.atrasadoCentavos > 0 && `${formatearMoneda(plan.atrasadoCentavos, moneda)} con atraso`,
            )}
          </EnRojo>
        }
        centavos={plan.capitalCentavos}
        moneda={moneda}
      >
        {tiene('financiacion_propia') && (
          <Boton size="xs" tecla="P" onClick={() => verPlan(true)}>
            Ver el plan
          </Boton>
        )}
      </Fila>
    ),
  ];
  return (
    <>
      <Filas titulo="Cómo la paga">{filas.filter(Boolean)}</Filas>
      {viendoPlan && plan && <FichaPlan id={plan.id} alCerrar={() => verPlan(false)} />}
    </>
  );
}

function SuTramite({ operacion, unidad }: Omit<PropsPaso, 'alCerrar'>) {
  // The procedure's address is built with this id, the operation's, and not with one of the
  // procedure's own.
  const { id, estado } = operacion;
  const [, ir] = useLocation();
  const [empezando, setEmpezando] = useState(false);
  const tramite = useConsulta<Tramite | null>(`/tramites/operacion/${id}`).data;
  // Strict null tells «there is none» from undefined, an answer that hasn't arrived; a plain falsy
  // test would show the start button while loading. An existing procedure can be opened even if
  // the operation was cancelled or the user can't edit.
  const seEmpieza = tramite === null && estado !== 'anulada' && puede('tramites', 'editar');
  return (
    <>
      {(tramite || seEmpieza) && (
        <Boton tecla="T" onClick={() => (tramite ? ir(`/tramites/${id}`) : setEmpezando(true))}>
          {tramite ? 'Ver el trámite' : 'Empezar el trámite'}
        </Boton>
      )}
      {empezando && (
        <EmpezarTramite
          operacion={operacion}
          esNueva={unidad?.condicion === '0km'}
          alCerrar={() => setEmpezando(false)}
        />
      )}
    </>
  );
}

/**
 * Without a delivery the last entry gets no text. A count of 0 keys is left out like a missing
 * one, whereas the papers are stated either way.
 */
function Datos({ documento, telefono, domicilio, usuario, fecha, boletoFecha, entrega }: Operacion) {
  return (
    <Parte titulo="Datos">
      <Dato titulo="DNI o CUIT">{documento}</Dato>
      <Dato titulo="Celular">{telefono}</Dato>
      <Dato titulo="Domicilio">{domicilio}</Dato>
      <Dato titulo="La reservó">{juntar(usuario, cuando(fecha))}</Dato>
      <Dato titulo="Boleto">{diaONada(boletoFecha)}</Dato>
      <Dato titulo="Entrega">
        {entrega &&
          juntar(
            formatearDia(entrega.fecha),
            formatearKm(entrega.km),
            entrega.llaves && formatearCuantos(entrega.llaves, 'llave'),
            entrega.conPapeles ? 'con papeles' : 'sin papeles',
            entrega.detalle,
          )}
      </Dato>
    </Parte>
  );
}
