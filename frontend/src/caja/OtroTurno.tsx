/*
 * Shows one shift by its id, whichever register it belongs to. The fetched shift gives the page
 * its title and decides the action: a closed one offers its closing to hand over, an open one can
 * be closed from here only if `puestoQuitado` is set and the user is the owner. `Turno` draws the
 * body, and `CerrarCaja` opens over it on demand.
 */
import { useState } from 'react';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { formatearFecha } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { CerrarCaja } from './CerrarCaja.tsx';
import { EntregarCierre } from './Cierre.tsx';
import { useACiegas } from './ciego.ts';
import type { DetalleCaja } from './hechos.tsx';
import { lineasDeTurno } from './secciones.ts';
import { Turno } from './Turno.tsx';

interface Props {
  cajaId: number;
  volver: string;
  verVenta?(ventaId: number): void;
}

/** A closed shift, or one that is open on another PC. */
export function OtroTurno({ cajaId, volver, verVenta }: Props) {
  const consulta = useConsulta<DetalleCaja>(`/caja/${cajaId}`);
  // Undefined until the answer arrives: the title is then a plain 'Caja', there is no action, and
  // `aCiegas` follows the person's rights alone.
  const caja = consulta.data?.caja;
  // A closed one is only given to whoever the owner lets see the reports.
  const aCiegas = useACiegas() && !caja?.cerrada;
  const { esDueno } = useSesion().usuario;
  const [cerrando, setCerrando] = useState(false);
  // Giving up and finishing do the same here: they unmount the closing dialog.
  const dejar = () => setCerrando(false);
  return (
    <Pagina
      titulo={caja ? `Caja del ${formatearFecha(caja.abierta)}` : 'Caja'}
      subtitulo={caja && lineasDeTurno(caja).join(' · ')}
      volver={volver}
      acciones={
        caja?.cerrada ? (
          <EntregarCierre caja={caja} aCiegas={aCiegas} />
        ) : (
          caja?.puestoQuitado &&
          esDueno && (
            <Boton variant="filled" tecla="F9" onClick={() => setCerrando(true)}>
              Cerrar la caja
            </Boton>
          )
        )
      }
    >
      <Cargado consulta={consulta}>
        {({ caja }) => <Turno caja={caja} aCiegas={aCiegas} verVenta={verVenta} />}
      </Cargado>
      {cerrando && caja && <CerrarCaja caja={caja} alCerrar={dejar} alTerminar={dejar} />}
    </Pagina>
  );
}
