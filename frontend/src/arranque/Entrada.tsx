/*
 * Chooses what a PC shows before anybody has signed in, from the system's state and from `puesto`,
 * which tells whether it is a connected till. An unconfigured PC that isn't one gets the first
 * setup or its two detours; a configured one gets the sign-in, or the recovery of whoever forgot
 * the PIN.
 */
import { useState } from 'react';
import type { EstadoSistema } from '#servidor/lib/nucleo/sistema.ts';
import { useConsulta } from '@/api/consultas.ts';
import { puesto } from '@/cajaConectada/estado.ts';
import { useCelda } from '@/celda.ts';
import { diferido } from '@/componentes/diferido.tsx';
import { Cargado } from '@/componentes/Estados.tsx';
import type { Ingreso } from '@/sesion/sesion.ts';
import { Ingresar } from './Ingresar.tsx';

const PrimeraConfiguracion = diferido(() => import('./PrimeraConfiguracion.tsx'));
const Recuperar = diferido(() => import('./Recuperar.tsx'));
const Conectar = diferido(() => import('@/cajaConectada/Conectar.tsx'));
const SinCopia = diferido(() => import('@/cajaConectada/SinCopia.tsx'));
const YaUsaba = diferido(() => import('@/copias/YaUsaba.tsx'));

export type Persona = EstadoSistema['usuarios'][number];

/** While nobody is signed in. */
export function Entrada({ alEntrar }: { alEntrar(ingreso: Ingreso): void }) {
  const consulta = useConsulta<EstadoSistema>('/estado');
  const [olvidado, setOlvidado] = useState<Persona | null>(null);
  const caja = useCelda(puesto);
  // Decided before `Cargado`, so that a till without any copy gets its own screen even while the
  // state is loading or has failed: missing data counts as not configured.
  if (caja && caja.ultimaCopia === null && (!caja.conectado || !consulta.data?.configurado))
    return <SinCopia {...caja} />;
  return (
    <Cargado consulta={consulta}>
      {(estado) =>
        !estado.configurado ? (
          !caja && <PcNueva conNube={estado.copiaNube} alEntrar={alEntrar} />
        ) : olvidado ? (
          <Recuperar dueno={olvidado} alEntrar={alEntrar} alVolver={() => setOlvidado(null)} />
        ) : (
          <Ingresar estado={estado} alEntrar={alEntrar} alOlvidar={setOlvidado} />
        )
      }
    </Cargado>
  );
}

function PcNueva({ conNube, alEntrar }: { conNube: boolean; alEntrar(ingreso: Ingreso): void }) {
  // null is the first setup itself, where both detours come back to.
  const [camino, setCamino] = useState<'yaUsaba' | 'conectar' | null>(null);
  if (camino === 'yaUsaba') return <YaUsaba alVolver={() => setCamino(null)} />;
  if (camino === 'conectar') return <Conectar alVolver={() => setCamino(null)} />;
  return (
    <PrimeraConfiguracion
      alEntrar={alEntrar}
      alConectar={() => setCamino('conectar')}
      alRecuperar={conNube ? () => setCamino('yaUsaba') : undefined}
    />
  );
}
