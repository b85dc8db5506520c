import type { ReactNode } from 'react';
import clases from './Grilla.module.css';

interface Props {
  nombre: string;
  /** '' stands for the articles without a size, or without a colour. */
  talles: readonly string[];
  colores: readonly string[];
  celda(talle: string, color: string): ReactNode;
}

/** A garment as the shop thinks of it: sizes across, colours down. */
export function Grilla({ nombre, talles, colores, celda }: Props) {
  return (
    <div className={clases.grilla}>
      <table aria-label={nombre}>
        <thead>
          <tr>
            <td />
            {talles.map((talle) => (
              <th key={talle} scope="col">
                {talle || 'Sin talle'}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {colores.map((color) => (
            <tr key={color}>
              <th scope="row">{color || (colores.length > 1 ? 'Sin color' : 'Stock')}</th>
              {talles.map((talle) => (
                <td key={talle}>{celda(talle, color)}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
