import { Group, NativeSelect } from '@mantine/core';
import type { Encabezado } from '#servidor/lib/compras/planillas/columnas.ts';
import { vaEnVariasColumnas } from '#shared/compras.ts';

/** From a column's index to its field; null for one that isn't used, and nothing while nobody has said which it is. */
export type Mapeo = Readonly<Record<number, string | null | undefined>>;

/** A field has one column: the one that had it lets go, unless several go together. */
export function asignar(mapeo: Mapeo, indice: number, campo: string | null): Mapeo {
  if (vaEnVariasColumnas(campo)) return { ...mapeo, [indice]: campo };
  const otras = Object.entries(mapeo).map(([otra, suyo]) => [otra, suyo === campo ? null : suyo]);
  return { ...Object.fromEntries(otras), [indice]: campo };
}

interface Props {
  encabezados: readonly Encabezado<string>[];
  campos: readonly { id: string; nombre: string }[];
  valor: Mapeo;
  alCambiar(mapeo: Mapeo): void;
}

/** Under each title of the sheet, what its column holds. */
export function ElegirColumnas({ encabezados, campos, valor, alCambiar }: Props) {
  const opciones = campos.map((c) => ({ value: c.id, label: c.nombre }));
  return (
    <Group
      role="group"
      aria-label="Qué hay en cada columna"
      className="tarjeta"
      gap="xs"
      p="xs"
      wrap="nowrap"
      style={{ overflowX: 'auto' }}
    >
      {encabezados.map(({ indice, titulo }) => (
        <NativeSelect
          key={indice}
          size="xs"
          flex="none"
          miw="9.5rem"
          label={titulo || `Columna ${indice + 1}`}
          styles={{
            // As wide as the field that is chosen, whatever the sheet calls it.
            label: {
              display: 'block',
              width: 0,
              minWidth: '100%',
              overflow: 'hidden',
              textOverflow: 'ellipsis',
              whiteSpace: 'nowrap',
            },
            input: {
              fieldSizing: 'content',
              ...(valor[indice] ? { fontWeight: 600 } : { color: 'var(--mantine-color-dimmed)' }),
            },
          }}
          data={[
            { value: '', label: valor[indice] === undefined ? 'Falta decir' : 'No usarla' },
            ...opciones,
          ]}
          value={valor[indice] ?? ''}
          onChange={({ currentTarget }) => alCambiar(asignar(valor, indice, currentTarget.value || null))}
        />
      ))}
    </Group>
  );
}
