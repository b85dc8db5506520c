import { Group } from '@mantine/core';
import type { Vehiculo } from '#servidor/lib/oficios/vehiculos.ts';
import type { Tamano } from '#shared/vehiculos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Rechazo } from '@/nucleo/componentes/Estados.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { etiquetaDe } from './ElegirVehiculo.tsx';
import { TAMANOS } from './textos.ts';

/** Whether its services have no price yet, since nobody said how big it is. */
export function useFaltaTamano(): (vehiculo: Vehiculo) => boolean {
  const { tiene } = useSesion();
  return ({ tamano }) => tamano === null && tiene('precios_tamano');
}

interface Props {
  vehiculo: Vehiculo;
  alResponder(vehiculo: Vehiculo): void;
  alCerrar(): void;
}

/** Asked before an appointment or an order takes a price. No answer is the usual one, so Enter gives none. */
export function PedirTamano({ vehiculo, alResponder, alCerrar }: Props) {
  const guardar = useAccion(
    (api, tamano: Tamano) => api.post<Vehiculo>(`/vehiculos/${vehiculo.id}/tamano`, { tamano }),
    {
      enFormulario: true,
      alTerminar: alResponder,
    },
  );
  return (
    <Dialogo
      titulo="¿De qué tamaño es?"
      subtitulo={`${etiquetaDe(vehiculo)}. El tamaño decide el precio de cada servicio.`}
      ancho={34}
      alCerrar={alCerrar}
    >
      <Group gap="0.375rem" grow preventGrowOverflow={false} role="group" aria-label="Tamaño">
        {TAMANOS.map(({ valor, titulo, tecla }) => (
          <Boton key={valor} tecla={tecla} disabled={guardar.ocupada} onClick={() => guardar.hacer(valor)}>
            {titulo}
          </Boton>
        ))}
      </Group>
      <Rechazo error={guardar.error} />
    </Dialogo>
  );
}
