/*
 * Renders a select of named periods, followed by two date fields when the period is a pair of
 * days. It holds no state: `valor` is either a key of `PERIODOS` or an object with `desde` and
 * `hasta`, and each change goes up through `alCambiar`. Choosing "Entre fechas" passes the current
 * period through `diasDe`, which gives the fields their starting days.
 */
import { Group, NativeSelect } from '@mantine/core';
import { esClaveDe } from '#shared/tablas.ts';
import { CampoFecha } from './Campos.tsx';
import { diasDe, PERIODOS, type Periodo } from './periodo.ts';

interface Props {
  valor: Periodo;
  alCambiar(valor: Periodo): void;
  /** Those that are offered by name. */
  cuales?: readonly (keyof typeof PERIODOS)[];
}

const DE_UNA_LISTA = ['siempre', 'hoy', 'ayer', 'semana', 'mes', 'mesPasado'] as const;

/** The days that a list or a report shows. */
export function CampoPeriodo({ valor, alCambiar, cuales = DE_UNA_LISTA }: Props) {
  // A name in `valor` that `cuales` leaves out has no option to show it.
  const opciones = cuales.map((value) => ({ value, label: PERIODOS[value].titulo }));
  return (
    <Group gap="xs">
      <NativeSelect
        aria-label="Período"
        data={[...opciones, { value: 'otro', label: 'Entre fechas' }]}
        value={typeof valor === 'string' ? valor : 'otro'}
        onChange={({ currentTarget: { value } }) =>
          alCambiar(esClaveDe(PERIODOS, value) ? value : diasDe(valor))
        }
      />
      {typeof valor !== 'string' && (
        <>
          <CampoFecha
            w="8.75rem"
            aria-label="Desde"
            placeholder="Desde"
            valor={valor.desde}
            alCambiar={(desde) => alCambiar({ ...valor, desde })}
          />
          <CampoFecha
            desde={valor.desde}
            w="8.75rem"
            aria-label="Hasta"
            placeholder="Hasta"
            valor={valor.hasta}
            alCambiar={(hasta) => alCambiar({ ...valor, hasta })}
          />
        </>
      )}
    </Group>
  );
}
