import { useState } from 'react';
import type { EstadoSistema } from '#servidor/lib/nucleo/sistema.ts';
import { useConsulta } from '@/api/consultas.ts';
import { diferido } from '@/componentes/diferido.tsx';
import { Cargado } from '@/componentes/Estados.tsx';
import type { Ingreso } from '@/sesion/sesion.ts';
import { Ingresar } from './Ingresar.tsx';

const PrimeraConfiguracion = diferido(() => import('./PrimeraConfiguracion.tsx'));
const Recuperar = diferido(() => import('./Recuperar.tsx'));
const YaUsaba = diferido(() => import('@/copias/YaUsaba.tsx'));

export type Persona = EstadoSistema['usuarios'][number];

/** While nobody is signed in. */
export function Entrada({ alEntrar }: { alEntrar(ingreso: Ingreso): void }) {
  const consulta = useConsulta<EstadoSistema>('/estado');
  const [olvidado, setOlvidado] = useState<Persona | null>(null);
  return (
    <Cargado consulta={consulta}>
      {(estado) =>
        !estado.configurado ? (
          <PcNueva conNube={estado.copiaNube} alEntrar={alEntrar} />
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
  const [yaUsaba, setYaUsaba] = useState(false);
  if (yaUsaba) return <YaUsaba alVolver={() => setYaUsaba(false)} />;
  return (
    <PrimeraConfiguracion alEntrar={alEntrar} alRecuperar={conNube ? () => setYaUsaba(true) : undefined} />
  );
}
