import { Table } from '@mantine/core';
import type { Columna } from './Lista.tsx';

interface Props<T> {
  /** What it lists, for those who can't see it. */
  nombre: string;
  columnas: readonly (Pick<Columna<T>, 'titulo' | 'celda' | 'numero'> | false)[];
  filas: readonly T[];
}

/** A few rows that are only read, all on show. What is long, or opens, is a `Lista`. */
export function Tabla<T>({ nombre, columnas, filas }: Props<T>) {
  const visibles = columnas.filter((columna) => columna !== false);
  return (
    <Table aria-label={nombre} horizontalSpacing={6} verticalSpacing={5} borderColor="var(--linea)">
      <Table.Thead>
        <Table.Tr>
          {visibles.map(({ titulo, numero }) => (
            <Table.Th key={titulo} ta={numero ? 'right' : undefined} c="dimmed" fz="xs" fw={600}>
              {titulo}
            </Table.Th>
          ))}
        </Table.Tr>
      </Table.Thead>
      <Table.Tbody>
        {filas.map((fila, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two may say the same, and none has a state.
          <Table.Tr key={i}>
            {visibles.map(({ titulo, numero, celda }) => (
              <Table.Td
                key={titulo}
                {...(numero ? { ta: 'right', className: 'cifra' } : { style: { overflowWrap: 'anywhere' } })}
              >
                {celda(fila)}
              </Table.Td>
            ))}
          </Table.Tr>
        ))}
      </Table.Tbody>
    </Table>
  );
}
