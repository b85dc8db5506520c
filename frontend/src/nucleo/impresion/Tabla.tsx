import type { ReactNode } from 'react';
import estilo from './tabla.css?inline';

export const ESTILO_TABLA = estilo;

interface ColumnaImpresa<T> {
  titulo: string;
  /** None: it is left empty, to be filled in by hand. */
  celda?(fila: T): ReactNode;
  cifra?: boolean;
  /** In millimetres. */
  ancho?: number;
  /** Under its last row. */
  suma?: ReactNode;
}

/** A ruled table for a sheet of A4. Its paper takes `ESTILO_TABLA`. */
export function Tabla<T>(props: { columnas: readonly (ColumnaImpresa<T> | false)[]; filas: readonly T[] }) {
  const columnas = props.columnas.filter((columna) => columna !== false);
  const clase = ({ cifra, celda }: ColumnaImpresa<T>) => (cifra ? 'cifra' : celda ? undefined : 'a-mano');
  return (
    <table className="tabla">
      <thead>
        <tr>
          {columnas.map((c) => (
            <th key={c.titulo} className={clase(c)} style={{ width: c.ancho && `${c.ancho}mm` }}>
              {c.titulo}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {props.filas.map((fila, lugar) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: drawn once, and two rows may be alike.
          <tr key={lugar}>
            {columnas.map((c) => (
              <td key={c.titulo} className={clase(c)}>
                {c.celda?.(fila)}
              </td>
            ))}
          </tr>
        ))}
        {columnas.some((c) => c.suma) && (
          <tr className="sumas">
            {columnas.map((c) => (
              <td key={c.titulo} className={clase(c)}>
                {c.suma}
              </td>
            ))}
          </tr>
        )}
      </tbody>
    </table>
  );
}

/** Side by side at the foot of a sheet. */
export function Firmas({ de }: { de: readonly string[] }) {
  return (
    <div className="firmas">
      {de.map((quien) => (
        <p key={quien}>{quien}</p>
      ))}
    </div>
  );
}
