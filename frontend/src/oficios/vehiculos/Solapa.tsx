/*
 * Lists the vehicles of one customer and lets whoever may edit customers add another. A row leads
 * to the vehicle's record in the vehicles screen, while a new one is filled in right here, in the
 * shared form, with this customer already set as its owner.
 */
import { IconCar } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { Vehiculo } from '#servidor/lib/oficios/vehiculos.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { PATENTE, ULTIMA_VISITA, VEHICULO } from './columnas.tsx';
import { FormularioVehiculo } from './FormularioVehiculo.tsx';

export default function SusVehiculos({ cliente }: { cliente: Cliente }) {
  const { puede } = useSesion();
  const [, ir] = useLocation();
  const [creando, setCreando] = useState(false);
  // Same address as the vehicles screen, but narrowed by owner instead of by a search text.
  const consulta = useConsulta<Vehiculo[]>('/vehiculos', { clienteId: cliente.id });
  return (
    <>
      <Lista
        nombre="Sus vehículos"
        altoMaximo={24}
        consulta={consulta}
        filas={consulta.data}
        clave={(v) => v.id}
        alAbrir={(v) => ir(`/vehiculos/${v.id}`)}
        barra={
          puede('clientes', 'editar') && <Boton onClick={() => setCreando(true)}>Agregar un vehículo</Boton>
        }
        columnas={[PATENTE, VEHICULO, ULTIMA_VISITA]}
        vacio={<Vacio icono={IconCar} color="gray" titulo="No tiene vehículos anotados" />}
      />
      {creando && <FormularioVehiculo de={cliente} alCerrar={() => setCreando(false)} />}
    </>
  );
}
