import { IconShoppingCart } from '@tabler/icons-react';
import { useLocation } from 'wouter';
import { enMayuscula, fechaLarga } from '#shared/formato.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { Resguardo } from '@/nucleo/componentes/Resguardo.tsx';
import { nombreAmable } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Diferencias } from './Diferencias.tsx';
import { ElDia } from './ElDia.tsx';
import clases from './Inicio.module.css';
import { LaSemana } from './LaSemana.tsx';
import { ParaAtender } from './ParaAtender.tsx';
import { PrimerosPasos, ReabrirPasos, usePrimerosPasos } from './PrimerosPasos.tsx';
import { useContadores } from './pendientes.ts';

/** How the business goes and what needs somebody. Each card reads for itself, and fails alone. */
export default function Inicio() {
  const { usuario, puede } = useSesion();
  const [, ir] = useLocation();
  const [nombre] = nombreAmable(usuario.nombre).split(' ');
  const { data: lista, isLoading } = usePrimerosPasos();
  // Left open overnight, it is drawn again with each reading: the date and the cards' periods follow the clock.
  const ahora = new Date(useContadores().dataUpdatedAt || Date.now());
  // Until the first sale the checklist is the main thing, and there is no week to tell of.
  const empieza =
    lista?.cerrado === false && lista.pasos.some((p) => p.id === 'venta' && !p.hecho && !p.omitido);
  const pasos = (
    <Resguardo>
      <PrimerosPasos />
    </Resguardo>
  );
  return (
    <Pagina
      titulo={`Hola, ${nombre}`}
      subtitulo={enMayuscula(fechaLarga.format(ahora))}
      acciones={
        puede('ventas') && (
          <Boton variant="filled" size="md" icono={IconShoppingCart} tecla="F1" onClick={() => ir('/vender')}>
            Vender
          </Boton>
        )
      }
    >
      <Resguardo>
        <ElDia />
      </Resguardo>
      <div className={clases.columnas}>
        <div className={clases.columna} data-ancha={empieza || undefined}>
          {empieza ? pasos : <Resguardo>{puede('reportes') && !isLoading && <LaSemana />}</Resguardo>}
        </div>
        <div className={clases.columna}>
          <Resguardo>
            <Diferencias />
          </Resguardo>
          <Resguardo>
            <ParaAtender />
          </Resguardo>
          {!empieza && pasos}
          <ReabrirPasos />
        </div>
      </div>
    </Pagina>
  );
}
