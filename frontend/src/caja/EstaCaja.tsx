/*
 * Shows the open shift of this till, or the closed till with its last closings, and runs the tasks
 * on it. `EstaCaja` reads `/caja` and holds two states: the task whose dialog is open and the
 * closed shift on show. The buttons in the parts below set the task through `empezar`, and the
 * dialogs are all drawn in `EstaCaja`. When a close ends, its shift moves from the task to
 * `cierre`, which opens the result.
 */
import { Alert, Group, Text, Title } from '@mantine/core';
import { IconHistory, IconLockOpen } from '@tabler/icons-react';
import { useState } from 'react';
import { flushSync } from 'react-dom';
import { useLocation } from 'wouter';
import type { EstadoCaja } from '#servidor/lib/caja/caja.ts';
import type { ResumenCaja } from '#servidor/lib/caja/resumenCaja.ts';
import { formatearDinero, juntar } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { leerMembrete } from '@/nucleo/comercio.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Cargado, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina, Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { escritorio } from '@/nucleo/escritorio.ts';
import { cuando } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { AbrirCaja } from './AbrirCaja.tsx';
import { CerrarCaja } from './CerrarCaja.tsx';
import { Cierre } from './Cierre.tsx';
import { abrirCajon } from './cajon.ts';
import { useACiegas } from './ciego.ts';
import { columnasDeCierres } from './columnas.tsx';
import { Movimiento } from './Movimiento.tsx';
import { useMotivoParaNoCerrar } from './puedeCerrar.ts';
import { Turno } from './Turno.tsx';

/**
 * Closing carries its shift along, so the dialog still has it when a new reading of `/caja` no
 * longer does. The other tasks need only a name.
 */
type Tarea = 'abrir' | 'entra' | 'sale' | { cerrar: ResumenCaja };

/** The till of this PC. */
export function EstaCaja({ verVenta }: { verVenta?(ventaId: number): void }) {
  const { puede, tiene } = useSesion();
  const aCiegas = useACiegas();
  const consulta = useConsulta<EstadoCaja>('/caja');
  const [tarea, setTarea] = useState<Tarea | null>(null);
  // Filled by a close that has just ended, or by `Cerrada` when someone without access to the
  // reports opens a row.
  const [cierre, setCierre] = useState<ResumenCaja | null>(null);
  const leida = consulta.data?.actual;
  // After a close, the last answer may still hold that shift as the open one. Equal ids turn it
  // into null, so the page shows a closed till without waiting for the next reading. With no open
  // shift and no closing on show both ids are undefined, which gives null as well.
  const actual = leida?.id === cierre?.id ? null : leida;
  // The one place where the right to edit is checked. The buttons that start a task or open the
  // drawer are drawn only when this is set.
  const empezar = puede('caja', 'editar') ? setTarea : undefined;
  // While there is a reason, the page shows it, F9 is disabled and the notice of a till that
  // opened by itself is held back.
  const motivo = useMotivoParaNoCerrar();
  const dejar = () => setTarea(null);
  return (
    <Pagina
      titulo="Caja"
      subtitulo={actual && juntar(actual.puesto, `Abrió ${actual.usuarioApertura}`, cuando(actual.abierta))}
      acciones={<Acciones empezar={empezar} abierta={actual} seCierra={!motivo} />}
    >
      <Cargado consulta={consulta}>
        {(estado) =>
          actual ? (
            <>
              {motivo && (
                <Alert color="orange" px="sm" py="0.375rem" role="note" flex="none">
                  <b>Todavía no se puede cerrar la caja.</b> {motivo}
                </Alert>
              )}
              {actual.automatica && !motivo && <SeAbrioSola caja={actual} empezar={empezar} />}
              <Turno caja={actual} aCiegas={aCiegas} verVenta={verVenta}>
                {aCiegas && (
                  <Text size="xs" c="dimmed">
                    El cierre es a ciegas: contás el efectivo sin ver cuánto debería haber.
                  </Text>
                )}
                <OtrasCajas cajas={estado.otras} />
              </Turno>
            </>
          ) : (
            <Cerrada estado={estado} empezar={empezar} verCierre={setCierre} />
          )
        }
      </Cargado>
      {tarea === 'abrir' && <AbrirCaja alCerrar={dejar} />}
      {(tarea === 'entra' || tarea === 'sale') && (
        <Movimiento
          entra={tarea === 'entra'}
          conDolares={tiene('moneda_dolar') || Boolean(actual?.dolares)}
          alCerrar={dejar}
        />
      )}
      {typeof tarea === 'object' && tarea && (
        <CerrarCaja
          // Without an answer it may be closed already, and the one that is open by now was never counted.
          caja={actual?.id === tarea.cerrar.id ? actual : tarea.cerrar}
          alCerrar={dejar}
          alTerminar={(cerrada) =>
            // At once: what is on show is about to be read again, and a closed shift isn't theirs to read.
            flushSync(() => {
              // Both changes go into one render: the closing dialog leaves, and the id in `cierre`
              // makes `actual` null. `Turno` is therefore gone by the time `flushSync` returns.
              dejar();
              setCierre(cerrada);
            })
          }
        />
      )}
      {cierre && <Cierre caja={cierre} alCerrar={() => setCierre(null)} />}
    </Pagina>
  );
}

interface ConTareas {
  /** Absent for whoever may only look. */
  empezar?(tarea: Tarea): void;
}

interface PropsAcciones extends ConTareas {
  /**
   * Null and undefined do the same: they hide the buttons that need an open shift.
   */
  abierta: ResumenCaja | null | undefined;
  seCierra: boolean;
}

/**
 * Each button has its own condition. Money in, money out and closing need the right to edit and an
 * open shift; the drawer needs that right and the desktop program, but no open shift; the history
 * needs access to the reports.
 */
function Acciones({ empezar, abierta, seCierra }: PropsAcciones) {
  const { puede } = useSesion();
  const [, ir] = useLocation();
  const cajon = useAccion(
    async (api) => {
      // Written down first: the drawer never opens without a trace.
      await api.post('/caja/cajon');
      // A failed post throws before this line, and the drawer stays shut. The letterhead is read
      // at the click, so the printer is the one set at that moment and not at the last render.
      await abrirCajon((await leerMembrete()).ticket.impresora);
    },
    { aviso: 'Cajón abierto' },
  );
  return (
    <>
      {empezar && abierta && (
        <>
          <Boton tecla="F3" onClick={() => empezar('entra')}>
            Ingreso
          </Boton>
          <Boton tecla="F4" onClick={() => empezar('sale')}>
            Retiro o gasto
          </Boton>
        </>
      )}
      {empezar && escritorio && (
        <Boton tecla="F6" loading={cajon.ocupada} onClick={cajon.hacer}>
          Cajón
        </Boton>
      )}
      {puede('reportes') && (
        <Boton tecla="F7" onClick={() => ir('/caja/historial')}>
          Historial
        </Boton>
      )}
      {empezar && abierta && (
        <Boton variant="filled" tecla="F9" disabled={!seCierra} onClick={() => empezar({ cerrar: abierta })}>
          Cerrar la caja
        </Boton>
      )}
    </>
  );
}

/**
 * Starts the same task as the button of a closed till, so `AbrirCaja` also has to serve a shift
 * that is already open. Both buttons use F2 without a clash, because this notice needs an open
 * shift and `Cerrada` is drawn only without one.
 */
function SeAbrioSola({ caja, empezar }: ConTareas & { caja: ResumenCaja }) {
  return (
    <Alert color="orange" px="sm" py="0.375rem" role="note">
      <Group justify="space-between" gap="xs" wrap="nowrap">
        La caja se abrió sola, con {formatearDinero(caja.inicialCentavos)} de cambio.
        {empezar && (
          <Boton size="xs" flex="none" tecla="F2" onClick={() => empezar('abrir')}>
            Anotar cuánto había
          </Boton>
        )}
      </Group>
    </Alert>
  );
}

/**
 * Opening a row depends on the rights: with access to the reports it goes to the page of that
 * shift, and without it the summary already in the list is shown in a dialog, with no further
 * request here.
 */
function Cerrada({
  estado,
  empezar,
  verCierre,
}: ConTareas & { estado: EstadoCaja; verCierre(caja: ResumenCaja): void }) {
  const { puede } = useSesion();
  const aCiegas = useACiegas();
  const [, ir] = useLocation();
  // A `dejado` of 0 reads like none at all: the help text then names no amount.
  const { dejado, anteriores, otras } = estado;
  return (
    <>
      <Tarjeta
        titulo="La caja está cerrada"
        ayuda={
          dejado
            ? `Quedaron ${formatearDinero(dejado)} en el cajón. Contalos y abrila para empezar.`
            : 'Contá el cambio del cajón y abrila para empezar.'
        }
        acciones={
          empezar && (
            <Boton
              variant="filled"
              size="md"
              icono={IconLockOpen}
              tecla="F2"
              onClick={() => empezar('abrir')}
            >
              Abrir la caja
            </Boton>
          )
        }
      >
        <OtrasCajas cajas={otras} />
      </Tarjeta>
      <Lista
        conFoco
        nombre="Últimos cierres"
        barra={<Title order={2}>Últimos cierres</Title>}
        filas={anteriores}
        columnas={columnasDeCierres(aCiegas)}
        clave={(c) => c.id}
        alAbrir={(c) => (puede('reportes') ? ir(`/caja/${c.id}`) : verCierre(c))}
        vacio={
          <Vacio
            icono={IconHistory}
            titulo="Todavía no se cerró ninguna caja"
            texto="Al terminar el día contás el efectivo, y cada cierre queda acá."
          />
        }
      />
    </>
  );
}

/**
 * Used both beside an open shift and on the closed till. The amounts are what each drawer should
 * hold, as those shifts are still open and have no final count. A till without a register name is
 * called "Principal".
 */
function OtrasCajas({ cajas }: { cajas: readonly ResumenCaja[] }) {
  // Leaves out the heading too, so a shop with a single till sees nothing of this.
  if (cajas.length === 0) return null;
  return (
    <section>
      <Title order={2} fz="sm">
        Efectivo en otras cajas abiertas
      </Title>
      {cajas.map((caja) => (
        <Dato key={caja.id} titulo={<Enlace a={`/caja/${caja.id}`}>{caja.puesto ?? 'Principal'}</Enlace>}>
          <Dinero centavos={caja.efectivoEsperadoCentavos} />
        </Dato>
      ))}
    </section>
  );
}
