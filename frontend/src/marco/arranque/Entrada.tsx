/*
 * Decides which screen stands while nobody is signed in, from the answer of `/estado` and from
 * what the `puesto` cell holds. An unconfigured system leads to the first setup and its two side
 * paths, a configured one to the sign-in, and an owner who forgot the PIN to the recovery.
 * `alEntrar` is handed down to the screens that can end in a session.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import type { EstadoSistema } from '#servidor/lib/nucleo/sistema.ts';
import { datosDanados } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { diferido } from '@/nucleo/componentes/diferido.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { puesto } from '@/nucleo/puesto/estado.ts';
import type { Ingreso } from '@/nucleo/sesion/sesion.ts';
import { Ingresar } from './Ingresar.tsx';

const PrimeraConfiguracion = diferido(() => import('./PrimeraConfiguracion.tsx'));
const Recuperar = diferido(() => import('./Recuperar.tsx'));
const Conectar = diferido(() => import('@/red/terminal/Conectar.tsx'));
const SinCopia = diferido(() => import('@/red/terminal/SinCopia.tsx'));
const YaUsaba = diferido(() => import('@/copias/YaUsaba.tsx'));

export type Persona = EstadoSistema['usuarios'][number];

/** While nobody is signed in. `alNoPoder`: the damage took those who could. */
export function Entrada({ alEntrar, alNoPoder }: { alEntrar(ingreso: Ingreso): void; alNoPoder(): void }) {
  const consulta = useConsulta<EstadoSistema>('/estado');
  // `configurado` is also missing while the query runs, hence the check on `isPending`. A query
  // that failed without data does count as nobody being there.
  const sinNadie = useCelda(datosDanados) && !consulta.isPending && !consulta.data?.configurado;
  // The effect event calls the latest `alNoPoder` without being a dependency, so a parent that
  // passes a new function on each render doesn't set it off again.
  const avisar = useEffectEvent(alNoPoder);
  useEffect(() => {
    if (sinNadie) avisar();
  }, [sinNadie]);
  const [olvidado, setOlvidado] = useState<Persona | null>(null);
  const caja = useCelda(puesto);
  // With no copy yet there is nothing to work from alone, so this comes before `Cargado`. It also
  // covers the time when `/estado` has not answered, as `data` is still undefined.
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
  // Null is the setup form itself, and both side paths return to it by setting null again.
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
