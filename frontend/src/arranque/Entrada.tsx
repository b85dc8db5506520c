import type { EstadoSistema } from '@servicio/sistema.ts';
import { lazy, Suspense, useState } from 'react';
import { useConsulta } from '@/api/consultas.ts';
import { Cargado } from '@/componentes/Estados.tsx';
import type { Ingreso } from '@/sesion/sesion.ts';
import { Ingresar } from './Ingresar.tsx';

const PrimeraConfiguracion = lazy(() => import('./PrimeraConfiguracion.tsx'));
const Recuperar = lazy(() => import('./Recuperar.tsx'));

export type Persona = EstadoSistema['usuarios'][number];

/** While nobody is signed in. */
export function Entrada({ alEntrar }: { alEntrar(ingreso: Ingreso): void }) {
  const consulta = useConsulta<EstadoSistema>('/estado');
  const [olvidado, setOlvidado] = useState<Persona | null>(null);
  return (
    <Cargado consulta={consulta}>
      {(estado) => (
        <Suspense>
          {!estado.configurado ? (
            <PrimeraConfiguracion alEntrar={alEntrar} />
          ) : olvidado ? (
            <Recuperar dueno={olvidado} alEntrar={alEntrar} alVolver={() => setOlvidado(null)} />
          ) : (
            <Ingresar estado={estado} alEntrar={alEntrar} alOlvidar={setOlvidado} />
          )}
        </Suspense>
      )}
    </Cargado>
  );
}
