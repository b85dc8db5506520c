/*
 * Draws the inputs for a job's measures and holds no state of its own. Every value shown comes
 * from the plan it is given, and every edit goes out through one callback as a partial change, so
 * a new value appears once the owner renders again with the merged plan. The job decides the
 * choices, the name of each stretch's second side and the extra measures, which are matched to the
 * plan's values by position.
 */
import { Group, NativeSelect } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { Boton, QuitarFila } from '@/nucleo/componentes/Boton.tsx';
import { CampoNumero, CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { PANO_VACIO, type Pano, type Planteo } from './calculo.ts';
import type { Trabajo } from './trabajos.ts';

interface Props {
  trabajo: Trabajo;
  planteo: Planteo;
  /**
   * The owner merges shallowly, so a list has to be passed whole: sending one stretch alone would
   * drop the others.
   */
  cambiar(cambios: Partial<Planteo>): void;
}

export function Medidas({ trabajo, planteo, cambiar }: Props) {
  const { panos, medidas } = planteo;
  return (
    <>
      <NativeSelect
        label={trabajo.eleccion.titulo}
        data={trabajo.eleccion.opciones.map((label, lugar) => ({ label, value: String(lugar) }))}
        value={planteo.opcion}
        onChange={(evento) => cambiar({ opcion: Number(evento.currentTarget.value) })}
      />
      {panos.map((pano, lugar) => {
        // Only the first row shows its titles. Later rows carry them as an accessible name with
        // their number, so the second row's length is "Largo 2".
        const campo = (lado: keyof Pano, titulo: string) => ({
          ...(lugar === 0 ? { label: titulo } : { 'aria-label': `${titulo} ${lugar + 1}` }),
          valor: pano[lado],
          // Replaces one stretch in a copy of the list; spreading the stretch first keeps its
          // other side. A side left at null makes the stretch count as 0 m².
          alCambiar: (metros: number | null) =>
            cambiar({ panos: panos.with(lugar, { ...pano, [lado]: metros }) }),
        });
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a stretch is nothing but its place.
          <Group key={lugar} gap="0.375rem" wrap="nowrap" align="end">
            <CampoNumero autoFocus flex={1} decimales={2} sufijo="m" {...campo('largo', 'Largo')} />
            <CampoNumero flex={1} decimales={2} sufijo="m" {...campo('lado', trabajo.lado)} />
            {panos.length > 1 && (
              <QuitarFila
                titulo="Quitar esta superficie"
                mb="0.25rem"
                onClick={() => cambiar({ panos: panos.toSpliced(lugar, 1) })}
              />
            )}
          </Group>
        );
      })}
      <Boton size="xs" icono={IconPlus} tecla="F2" onClick={() => cambiar({ panos: [...panos, PANO_VACIO] })}>
        Otra superficie
      </Boton>
      <Columnas minimo={6.5}>
        <CampoNumero
          label="Aberturas"
          decimales={2}
          sufijo="m²"
          valor={planteo.aberturas}
          alCambiar={(aberturas) => cambiar({ aberturas })}
        />
        <CampoPorcentaje
          label="Desperdicio"
          valor={planteo.desperdicio}
          alCambiar={(desperdicio) => cambiar({ desperdicio })}
        />
        {trabajo.medidas.map(({ titulo, sufijo, entera }, lugar) => (
          <CampoNumero
            key={titulo}
            label={titulo}
            sufijo={sufijo}
            decimales={entera ? 0 : 1}
            valor={medidas[lugar] ?? null}
            alCambiar={(medida) => cambiar({ medidas: medidas.with(lugar, medida) })}
          />
        ))}
      </Columnas>
    </>
  );
}
