import { useState } from 'react';
import { Dinero } from '../Cifras.tsx';
import { diferido } from '../diferido.tsx';
import { Tabla } from '../Tabla.tsx';
import clases from './Graficos.module.css';
import type { Punto } from './serie.ts';

const Dibujo = diferido(() => import('./Dibujo.tsx'));

interface Props {
  /** What it shows, for those who can't see it: "Vendido por día". */
  nombre: string;
  puntos: readonly Punto[];
  /** In rem. Its room is kept while the drawing's code comes. */
  alto?: number;
}

/** Amounts that follow each other in time, as columns, with their figures a key away. */
export function Grafico({ nombre, puntos, alto = 13 }: Props) {
  const [conCifras, setConCifras] = useState(false);
  return (
    <div>
      {/* Returns can take back all that was sold, and an axis of a few centavos would say nothing. */}
      {puntos.some((p) => p.centavos !== 0) && (
        <div
          role="img"
          aria-label={`Gráfico: ${nombre}`}
          className={clases.dibujo}
          style={{ height: `${alto}rem` }}
        >
          <Dibujo puntos={puntos} bajo={alto < 10} />
        </div>
      )}
      <details className={clases.cifras} onToggle={(evento) => setConCifras(evento.currentTarget.open)}>
        <summary>Ver los números</summary>
        {conCifras && (
          <Tabla
            nombre={nombre}
            filas={puntos}
            columnas={[
              { titulo: 'Cuándo', celda: (p) => p.titulo },
              puntos.some((p) => p.detalle) && { titulo: 'Cantidad', numero: true, celda: (p) => p.detalle },
              { titulo: 'Importe', numero: true, celda: (p) => <Dinero centavos={p.centavos} /> },
            ]}
          />
        )}
      </details>
    </div>
  );
}
