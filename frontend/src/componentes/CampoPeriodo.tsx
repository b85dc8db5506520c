/*
 * Lets the user pick a preset period or type two dates. The value itself tells which mode is on: a
 * string is a preset's key, an object holds the two days, and the date fields appear just for the
 * object.
 */
import { Group, NativeSelect } from '@mantine/core';
import { esClaveDe } from '#shared/tablas.ts';
import { CampoFecha } from './Campos.tsx';
import { diasDe, PERIODOS, type Periodo } from './periodo.ts';

/**
 * The value 'otro' must never become a key of PERIODOS, or choosing it would be taken for a
 * preset.
 */
const OPCIONES = [
  ...Object.entries(PERIODOS).map(([value, { titulo }]) => ({ value, label: titulo })),
  { value: 'otro', label: 'Entre fechas' },
];

/** The days that a list shows. */
export function CampoPeriodo({ valor, alCambiar }: { valor: Periodo; alCambiar(valor: Periodo): void }) {
  // Picking 'otro' converts the current period with diasDe, so the date fields start from it.
  return (
    <Group gap="xs">
      <NativeSelect
        aria-label="Período"
        data={OPCIONES}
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
