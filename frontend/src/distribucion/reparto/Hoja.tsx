/*
 * Shows one route sheet and takes it through its states. A repeated query brings the sheet, and
 * the header buttons, the totals and the list of stops all draw from that one object, so nothing
 * here keeps its own copy of the figures. The state of the sheet and the user's permissions decide
 * which actions appear. Dialogs and panels are mounted only while local state names them. From the
 * list a stop opens either its settlement form or its card, and a driver's report can be confirmed
 * straight from the row.
 */
import { Group, Text } from '@mantine/core';
import { IconArrowBackUp, IconCash, IconPencil, IconTruck } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { HojaDeRuta, Parada } from '#servidor/lib/distribucion/reparto/ficha.ts';
import { NOMBRE_ESTADO_HOJA } from '#shared/distribuidora.ts';
import { formatearDinero, juntar, segunCuantos } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { deshacerCambio, useAccion } from '@/nucleo/api/accion.ts';
import { comoRechazo } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { Cifra, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { SinDatos } from '@/nucleo/componentes/Estados.tsx';
import { BotonQuitar } from '@/nucleo/componentes/Ficha.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Columnas, Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { decirDia, formatearCuantos } from '@/nucleo/formato.ts';
import { BotonImprimir } from '@/nucleo/impresion/botones.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { ArmarHoja } from './ArmarHoja.tsx';
import { CerrarRendicion } from './CerrarRendicion.tsx';
import { FichaParada } from './FichaParada.tsx';
import { Imprimir } from './Imprimir.tsx';
import { Rendir } from './Rendir.tsx';
import {
  decirCobros,
  decirDiferencia,
  decirInforme,
  estadoDeParada,
  noPuedeSalir,
  tituloDe,
} from './textos.ts';

/** One route sheet, from its building to its settlement. */
export function Hoja({ id }: { id: number }) {
  // The driver's reports arrive by themselves.
  const consulta = useConsulta<HojaDeRuta>(`/reparto/${id}`, undefined, { cada: 15_000 });
  // Every part below receives this same object, so the buttons, the totals and the list cannot
  // disagree with each other within one render.
  const hoja = consulta.data;
  // A 404 wins over data already held, so a sheet that no longer exists leaves the screen. With
  // any other error, data that is still at hand goes on being shown, and one failed poll does not
  // blank the page.
  if (!hoja || (consulta.error && comoRechazo(consulta.error).estado === 404)) {
    return (
      <Pagina titulo="Hoja de ruta" volver="/reparto">
        <SinDatos consulta={consulta} />
      </Pagina>
    );
  }
  // The totals wait for a departure: until the sheet has one, the page is just the header and the
  // stops.
  return (
    <Pagina
      titulo={tituloDe(hoja)}
      subtitulo={
        <Group gap="xs">
          <Insignia estado={NOMBRE_ESTADO_HOJA[hoja.estado]} />
          {juntar(decirDia(hoja.fecha), hoja.chofer, hoja.vehiculo, hoja.notas)}
        </Group>
      }
      volver="/reparto"
      acciones={<Acciones hoja={hoja} />}
    >
      {hoja.salida && <Cifras hoja={hoja} />}
      <Paradas hoja={hoja} />
    </Pagina>
  );
}

/**
 * The buttons follow the state: while the sheet is being built it can be cancelled, changed or
 * sent out, and on the street it can only be closed. F9 serves two buttons, which never clash
 * because the state cannot hold both values at once. Closing stays disabled while fewer stops are
 * settled than the sheet has, so 7 of 8 is not enough.
 */
function Acciones({ hoja }: { hoja: HojaDeRuta }) {
  const { id, numero, estado, paradas, rendidas, cierreId } = hoja;
  const { puede } = useSesion();
  const edita = puede('reparto', 'editar');
  const [, ir] = useLocation();
  // One value for all three dialogs means that at most one is open; null means none.
  const [haciendo, setHaciendo] = useState<'cambiar' | 'imprimir' | 'cerrar' | null>(null);
  const cerrar = () => setHaciendo(null);
  // The id, the number and the state are read from the latest sheet at each render, so the
  // question names what is on screen.
  const anular = useAccion((api) => api.post(`/reparto/${id}/anular`), {
    aviso: `Hoja de ruta N.º ${numero} anulada`,
    deshacer: true,
    pregunta: {
      titulo: `¿Anular la hoja de ruta N.º ${numero}?`,
      texto: 'Sus pedidos vuelven a Preparados.',
      boton: 'Anular',
      peligro: true,
    },
    // A cancelled sheet has nothing more to do here, so the user goes back to the list.
    alTerminar: () => ir('/reparto'),
  });
  // Unlike cancelling, this offers no undo, which agrees with the warning in its question. The
  // count and the amount in that question come from the sheet as last fetched.
  const salir = useAccion((api) => api.post(`/reparto/${id}/salida`), {
    aviso: `Salió la hoja de ruta N.º ${numero}`,
    pregunta: {
      titulo: `¿Cerrar la carga de la hoja N.º ${numero}?`,
      texto: `Salen ${formatearCuantos(paradas, 'pedido')} por ${formatearDinero(hoja.totalCentavos)}: bajan del stock y van a la cuenta de cada cliente. No se puede deshacer; lo que vuelva se anota en la rendición.`,
      boton: 'Cerrar la carga',
    },
  });
  // The id of the closing is handed over on click. The button that does so depends on there being
  // such an id, not on the state, and asks for a second permission besides the one to edit route
  // sheets.
  const reabrir = useAccion(deshacerCambio, { aviso: 'La rendición está abierta otra vez' });
  return (
    <>
      {estado !== 'anulada' && <BotonImprimir onClick={() => setHaciendo('imprimir')} />}
      {edita && estado === 'armando' && (
        <>
          <BotonQuitar tecla="Delete" loading={anular.ocupada} onClick={anular.hacer}>
            Anular
          </BotonQuitar>
          <Boton icono={IconPencil} tecla="F3" onClick={() => setHaciendo('cambiar')}>
            Cambiar
          </Boton>
          <Boton variant="filled" icono={IconTruck} tecla="F9" loading={salir.ocupada} onClick={salir.hacer}>
            Cerrar la carga
          </Boton>
        </>
      )}
      {edita && estado === 'en_calle' && (
        <Boton
          variant="filled"
          icono={IconCash}
          tecla="F9"
          disabled={rendidas < paradas}
          onClick={() => setHaciendo('cerrar')}
        >
          Cerrar la rendición
        </Boton>
      )}
      {cierreId !== null && edita && puede('actividad', 'editar') && (
        <Boton
          icono={IconArrowBackUp}
          tecla="F7"
          loading={reabrir.ocupada}
          onClick={() => reabrir.hacer(cierreId)}
        >
          Deshacer el cierre
        </Boton>
      )}
      {haciendo === 'cambiar' && <ArmarHoja hoja={hoja} alGuardar={cerrar} alCerrar={cerrar} />}
      {haciendo === 'cerrar' && <CerrarRendicion hoja={hoja} alCerrar={cerrar} />}
      {haciendo === 'imprimir' && <Imprimir hoja={hoja} alCerrar={cerrar} />}
    </>
  );
}

/**
 * Amounts are in cents. The difference has three cases: null shows nothing, 0 shows its text in
 * green, and any other value, over or short, turns both the text and the figure red. That is why
 * null is compared explicitly: a plain truth test would hide the green zero.
 */
function Cifras({ hoja }: { hoja: HojaDeRuta }) {
  const { aRendir, diferenciaCentavos: diferencia, lista } = hoja;
  // What came back is shown under what went out and is not subtracted from it: 100000 sent with
  // 15000 returned still reads 100000, with the 15000 below.
  const devuelto = sumarPor(lista, (p) => p.devueltoCentavos);
  return (
    <Columnas minimo={10}>
      <Cifra titulo="Salió" detalle={devuelto > 0 && `Volvió ${formatearDinero(devuelto)}`}>
        <Dinero centavos={sumarPor(lista, (p) => p.totalCentavos)} />
      </Cifra>
      <Cifra
        titulo="Efectivo"
        color={diferencia ? 'red' : undefined}
        detalle={
          diferencia !== null && (
            <Text span inherit c={diferencia ? 'red' : 'green'} fw={600}>
              {decirDiferencia(diferencia)}
            </Text>
          )
        }
      >
        <Dinero centavos={aRendir.efectivoCentavos} />
      </Cifra>
      <Cifra titulo="Transferencias">
        <Dinero centavos={aRendir.transferenciaCentavos} />
      </Cifra>
      <Cifra titulo={aRendir.cheques > 0 ? formatearCuantos(aRendir.cheques, 'cheque') : 'Cheques'}>
        <Dinero centavos={aRendir.chequeCentavos} />
      </Cifra>
    </Columnas>
  );
}

function Paradas({ hoja }: { hoja: HojaDeRuta }) {
  // Settling needs both the permission and a sheet on the street. The rest of this component
  // relies on this flag for the form, the confirm button and the key hints.
  const rinde = useSesion().puede('reparto', 'editar') && hoja.estado === 'en_calle';
  // Only the id is kept, never the stop itself, so an open panel gets fresh data with each poll.
  // Whether it is the form or the card is fixed on opening, so a stop that changes meanwhile does
  // not swap the panel under the user.
  const [abierta, setAbierta] = useState<{ id: number; rindiendo: boolean } | null>(null);
  // The date of the report goes with the request, taken from the report that the row was showing.
  const confirmar = useAccion(
    (api, paradaId: number, fecha: string) =>
      api.post(`/reparto/${hoja.id}/paradas/${paradaId}/confirmar-celular`, { fecha }),
    {
      aviso: 'Parada rendida como la anotó el chofer',
      deshacer: true,
    },
  );
  // Used as a number, pending counts 1 and settled 0, so the subtraction puts pending stops first.
  // The sort is stable and works on a copy: with 1 settled and 2 and 3 pending, the rows read 2,
  // 3, 1, and the fetched list keeps its order.
  const estaPendiente = (p: Parada) => p.resultado === 'pendiente';
  // What is left to settle comes first, so that the cursor always stands on the next stop.
  const filas = hoja.lista.toSorted((a, b) => Number(estaPendiente(b)) - Number(estaPendiente(a)));
  // With nothing open, or once the stop has left the sheet, this finds nothing and no panel is
  // drawn.
  const parada = hoja.lista.find((p) => p.id === abierta?.id);
  const salio = hoja.salida !== null;
  const cerrar = () => setAbierta(null);
  // It asks first for what the phones have sent meanwhile.
  const [confirmando, setConfirmando] = useState<number>();
  // Shared by the button and the C key. The key also works on rows without a button, hence the
  // guard. The id is held while the request runs so that just that row shows as busy.
  async function tomarInforme(p: Parada) {
    if (!rinde || !p.informe) return;
    setConfirmando(p.id);
    await confirmar.hacer(p.id, p.informe.fecha);
    setConfirmando(undefined);
  }
  // The count of settled stops is passed as the list's filter, so that value changes whenever one
  // is settled. Both c and C are bound because Caps Lock or Shift changes the key's name. Before
  // departure no keys are bound.
  return (
    <>
      <Lista
        nombre="Paradas"
        conFoco
        filas={filas}
        filtro={String(hoja.rendidas)}
        clave={(p) => p.id}
        columnas={[
          { titulo: 'N.º', ancho: 3, celda: (p) => p.orden },
          { titulo: 'Cliente', minimo: 14, celda: (p) => <Quien hoja={hoja} parada={p} /> },
          hoja.rendidas < hoja.paradas && {
            titulo: 'Debía',
            ancho: 8.5,
            numero: true,
            prescindible: true,
            // The earlier debt matters only while a stop is pending; once all are settled the
            // whole column goes.
            celda: (p) => estaPendiente(p) && <Dinero centavos={p.deudaAnteriorCentavos} />,
          },
          {
            titulo: 'Pedido',
            ancho: 9.5,
            numero: true,
            // A cancelled sale takes the detail line even if goods also came back.
            celda: (p) => (
              <Doble
                detalle={
                  p.ventaAnulada
                    ? 'Venta anulada'
                    : p.devueltoCentavos > 0 && `Volvió ${formatearDinero(p.devueltoCentavos)}`
                }
              >
                <Dinero centavos={p.totalCentavos} fw={600} />
              </Doble>
            ),
          },
          salio && {
            titulo: 'Cobrado',
            ancho: 8.5,
            numero: true,
            prescindible: true,
            // A stop with no collections stays blank instead of showing a zero.
            celda: (p) => p.cobros.length > 0 && <Dinero centavos={p.cobradoCentavos} />,
          },
          salio && {
            titulo: 'Qué pasó',
            ancho: 10,
            // A report waiting to be confirmed replaces the badge, but only for someone who can
            // settle. The button stays out of the Tab order, since C does the same from the row.
            celda: (p) =>
              rinde && p.informe ? (
                <Boton
                  size="xs"
                  variant="light"
                  tabIndex={-1}
                  rightSection={<Tecla>C</Tecla>}
                  loading={confirmando === p.id}
                  onClick={() => tomarInforme(p)}
                >
                  Confirmar
                </Boton>
              ) : (
                <Insignia estado={estadoDeParada(p)} />
              ),
          },
        ]}
        alAbrir={(p) => setAbierta({ id: p.id, rindiendo: rinde && estaPendiente(p) })}
        teclas={
          salio
            ? { c: tomarInforme, C: tomarInforme, F3: (p) => setAbierta({ id: p.id, rindiendo: false }) }
            : undefined
        }
        pie={
          <>
            <span>
              {salio
                ? `${hoja.rendidas} de ${formatearCuantos(hoja.paradas, 'parada')} ${segunCuantos(hoja.paradas, 'rendida')}`
                : `${formatearCuantos(hoja.paradas, 'parada')} · ${formatearDinero(hoja.totalCentavos)}`}
            </span>
            {rinde && hoja.rendidas < hoja.paradas && (
              <span>
                <Tecla leida>Enter</Tecla> Rendir · <Tecla leida>F3</Tecla> Ver la parada
              </span>
            )}
          </>
        }
        vacio={null}
      />
      {parada &&
        (abierta?.rindiendo ? (
          <Rendir hoja={hoja} parada={parada} alCerrar={cerrar} />
        ) : (
          <FichaParada hoja={hoja} parada={parada} alCerrar={cerrar} />
        ))}
    </>
  );
}

/**
 * The second line gives the collections when there are any, and otherwise the address, the zone
 * and the order number. Below it come, each only if present, the reason the stop cannot go out,
 * the driver's report and a report that differs from what was settled.
 */
function Quien({ hoja, parada }: { hoja: HojaDeRuta; parada: Parada }) {
  const traba = noPuedeSalir(hoja, parada);
  const { cliente, direccion, zona, pedidoNumero, informe, correccion, cobros } = parada;
  return (
    <>
      <Doble detalle={decirCobros(cobros) || juntar(direccion, zona, `Pedido N.º ${pedidoNumero}`)}>
        {cliente}
      </Doble>
      {traba && (
        <Text size="xs" c="red" fw={550} pb="0.25rem">
          {traba}
        </Text>
      )}
      {informe && (
        <Text size="xs" c="indigo" fw={550} pb="0.25rem" style={{ whiteSpace: 'normal' }}>
          El chofer anotó: {decirInforme(informe, parada)}
        </Text>
      )}
      {correccion && (
        <Text size="xs" c="red" fw={550} pb="0.25rem" style={{ whiteSpace: 'normal' }}>
          El chofer anotó otra cosa: {decirInforme(correccion, parada)}
        </Text>
      )}
    </>
  );
}
