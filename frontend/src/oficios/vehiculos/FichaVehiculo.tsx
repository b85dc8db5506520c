/*
 * The record of one vehicle: its data, its past visits and what can be done with it. The vehicle
 * is read once at the top and handed down to each part, while the history makes its own request.
 * Each group of buttons checks the session's permissions by itself and keeps in its own state
 * which dialog is open, so one at most is open per group. Closing the record is also how taking
 * the vehicle down ends.
 */
import { Text } from '@mantine/core';
import { IconCalendarPlus, IconHistory, IconTool, IconWash } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { VisitaAlTaller } from '#servidor/lib/oficios/ordenes/ficha.ts';
import type { Vehiculo } from '#servidor/lib/oficios/vehiculos.ts';
import { enMayuscula, juntar } from '#shared/formato.ts';
import { estaAbierta, garantiaDe, NOMBRE_TAMANO } from '#shared/vehiculos.ts';
import { direccionCliente } from '@/clientes/direccion.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { BotonCambiar, BotonQuitar, Ficha, Leida, Notas } from '@/nucleo/componentes/Ficha.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { cuando, formatearFecha, formatearKm } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Entrada } from '@/oficios/lavadero/Entrada.tsx';
import { NuevaOrden } from '@/oficios/ordenes/NuevaOrden.tsx';
import { estadoDeVisita, tituloOrden } from '@/oficios/ordenes/textos.ts';
import { FormularioTurno } from '@/oficios/turnos/FormularioTurno.tsx';
import { Calco } from './Calco.tsx';
import { etiquetaDe } from './ElegirVehiculo.tsx';
import { FormularioVehiculo } from './FormularioVehiculo.tsx';
import { PedirTamano, useFaltaTamano } from './PedirTamano.tsx';
import { decirGarantia, decirService } from './textos.ts';

/**
 * The parts inside get a vehicle that is already read, so none of them deals with loading or
 * failing.
 */
export function FichaVehiculo({ id, alCerrar }: { id: number; alCerrar(): void }) {
  return (
    <Leida consulta={useConsulta<Vehiculo>(`/vehiculos/${id}`)} titulo="Vehículo" alCerrar={alCerrar}>
      {(vehiculo) => (
        <Ficha
          titulo={etiquetaDe(vehiculo)}
          detalle={juntar(
            vehiculo.color,
            vehiculo.combustible,
            vehiculo.tamano && NOMBRE_TAMANO[vehiculo.tamano],
          )}
          alCerrar={alCerrar}
          acciones={
            <>
              <Acciones vehiculo={vehiculo} />
              <Calco vehiculo={vehiculo} />
            </>
          }
          quitar={<DarDeBaja vehiculo={vehiculo} alDarDeBaja={alCerrar} />}
          principal={<Recibir vehiculo={vehiculo} />}
        >
          <Datos vehiculo={vehiculo} />
          <Notas>{vehiculo.notas}</Notas>
          <Historial vehiculo={vehiculo} />
        </Ficha>
      )}
    </Leida>
  );
}

function Datos({ vehiculo }: { vehiculo: Vehiculo }) {
  const sesion = useSesion();
  const { clienteId, cliente, telefono, km, proximoDetalle, avisado } = vehiculo;
  // False when the shop lacks the feature, and then the two rows that rest on it come out empty.
  // The date of the notice needs a service to show, as it would mean nothing alone.
  const service = sesion.tiene('aviso_service') && enMayuscula(decirService(vehiculo));
  return (
    <div>
      <Dato titulo="Dueño">
        <Enlace a={direccionCliente(sesion, clienteId)}>{cliente}</Enlace>
      </Dato>
      <Dato titulo="Celular">{telefono}</Dato>
      <Dato titulo="Kilómetros">{formatearKm(km)}</Dato>
      <Dato titulo="Próximo service">{service && juntar(service, proximoDetalle)}</Dato>
      <Dato titulo="Se le avisó">{service && avisado && cuando(avisado)}</Dato>
    </div>
  );
}

function Historial({ vehiculo }: { vehiculo: Vehiculo }) {
  const { abre } = useSesion();
  const [, ir] = useLocation();
  // A request apart from the vehicle's, so the record's data can show while the visits are still
  // on their way.
  const consulta = useConsulta<VisitaAlTaller[]>(`/vehiculos/${vehiculo.id}/historial`);
  return (
    <Lista
      nombre="Lo que se le hizo"
      conFoco
      altoMaximo={40}
      consulta={consulta}
      filas={consulta.data}
      clave={(o) => o.id}
      alAbrir={abre('ordenes') ? (o) => ir(`/ordenes/${o.id}`) : undefined}
      columnas={[
        {
          titulo: 'Vino el',
          ancho: 7,
          // The kilometres here are those of that visit; the ones the car has now go to the
          // guarantee in the next column.
          celda: (o) => <Doble detalle={formatearKm(o.km)}>{formatearFecha(o.ingreso)}</Doble>,
        },
        {
          titulo: 'Lo que se le hizo',
          // Falls back to what the customer asked for while nothing has been written as done. The
          // title carries the whole text for when the column cuts it.
          celda: (o) => (
            <Doble detalle={<SuGarantia visita={o} kmDeHoy={vehiculo.km} />}>
              <span title={o.detalle}>{o.detalle || o.pedido}</span>
            </Doble>
          ),
        },
        {
          titulo: 'Total',
          ancho: 9,
          numero: true,
          // An open order shows its state instead of a total, which could still change.
          celda: (o) =>
            estaAbierta(o.estado) ? (
              <Insignia estado={estadoDeVisita(o.estado)} />
            ) : (
              <Dinero centavos={o.totalCentavos} />
            ),
        },
      ]}
      vacio={<Vacio icono={IconHistory} color="gray" titulo="Todavía no se le hizo nada" />}
    />
  );
}

/**
 * The guarantee is worked out from the visit and today's kilometres, which can be null if they
 * were never noted. A visit without one shows its order's title in the same place, so the second
 * line isn't left blank.
 */
function SuGarantia({ visita, kmDeHoy }: { visita: VisitaAlTaller; kmDeHoy: number | null }) {
  const garantia = garantiaDe(visita, kmDeHoy);
  if (!garantia) return tituloOrden(visita);
  return (
    <Text span inherit c={garantia.vigente ? 'green' : undefined} fw={garantia.vigente ? 600 : undefined}>
      {garantia.vigente ? 'En garantía' : 'Garantía vencida: valía'} {decirGarantia(garantia)}
    </Text>
  );
}

function Acciones({ vehiculo }: { vehiculo: Vehiculo }) {
  const { puede, abre } = useSesion();
  // One value for both dialogs, so opening one can't leave the other behind it.
  const [abierto, abrir] = useState<'cambio' | 'turno'>();
  const cerrar = () => abrir(undefined);
  const faltaTamano = useFaltaTamano();
  // Answered a moment ago, while the record is still being read again.
  const [respondido, setMedido] = useState<Vehiculo>();
  // The size given a moment ago stands in just while the record has none. Once it is read again
  // with its size, the record wins, so a later change to it isn't hidden by the old answer. With a
  // null size, "Dar turno" first asks for it; the answer comes in through setMedido, abierto is
  // still 'turno', and if that settles it the same spot goes on to the appointment form without
  // another click.
  const medido = vehiculo.tamano === null && respondido ? respondido : vehiculo;
  return (
    <>
      {puede('clientes', 'editar') && <BotonCambiar onClick={() => abrir('cambio')} />}
      {abre('agenda') && puede('turnos', 'editar') && (
        <Boton icono={IconCalendarPlus} tecla="F6" onClick={() => abrir('turno')}>
          Dar turno
        </Boton>
      )}
      {abierto === 'cambio' && <FormularioVehiculo vehiculo={vehiculo} alCerrar={cerrar} />}
      {abierto === 'turno' &&
        (faltaTamano(medido) ? (
          <PedirTamano vehiculo={vehiculo} alResponder={setMedido} alCerrar={cerrar} />
        ) : (
          <FormularioTurno vehiculo={medido} alCerrar={cerrar} />
        ))}
    </>
  );
}

function DarDeBaja({ vehiculo, alDarDeBaja }: { vehiculo: Vehiculo; alDarDeBaja(): void }) {
  const { puede } = useSesion();
  // Asks first, and closes the record when it is done, since the vehicle has left the lists it was
  // opened from.
  const baja = useAccion((api) => api.post(`/vehiculos/${vehiculo.id}/baja`), {
    aviso: `Diste de baja el ${etiquetaDe(vehiculo)}`,
    deshacer: true,
    pregunta: {
      titulo: '¿Dar de baja el vehículo?',
      texto: 'Sale de las listas, y su patente queda libre.',
      boton: 'Dar de baja',
      peligro: true,
    },
    alTerminar: alDarDeBaja,
  });
  // Without the permission this is false, which React draws as nothing.
  return puede('clientes', 'editar') && <BotonQuitar onClick={baja.hacer}>Dar de baja</BotonQuitar>;
}

function Recibir({ vehiculo }: { vehiculo: Vehiculo }) {
  const { puede, abre } = useSesion();
  const [, ir] = useLocation();
  // What is being received: a job for the workshop or a wash. The two dialogs exclude each other.
  const [abierto, abrir] = useState<'orden' | 'lavado'>();
  const cerrar = () => abrir(undefined);
  // The wash is entered by plate alone, so a vehicle without one isn't offered it. The check is
  // repeated at the dialog, where it also tells the compiler that the plate isn't empty.
  const { patente } = vehiculo;
  // One permission covers both ways of receiving; abre then decides which of them this shop sees.
  // It comes after the hooks, which can't be skipped from one render to the next.
  if (!puede('ordenes', 'editar')) return null;
  return (
    <>
      {abre('ordenes') && (
        <Boton variant="filled" icono={IconTool} tecla="F2" onClick={() => abrir('orden')}>
          Nueva orden
        </Boton>
      )}
      {abre('lavadero') && patente && (
        <Boton variant="filled" icono={IconWash} tecla="F2" onClick={() => abrir('lavado')}>
          Entra a lavar
        </Boton>
      )}
      {abierto === 'orden' && <NuevaOrden vehiculo={vehiculo} alCerrar={cerrar} />}
      {abierto === 'lavado' && patente && (
        <Entrada patente={patente} alEntrar={() => ir('/lavadero')} alCerrar={cerrar} />
      )}
    </>
  );
}
