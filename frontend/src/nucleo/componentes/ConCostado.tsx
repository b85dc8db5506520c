import type { ReactNode } from 'react';
import clases from './ConCostado.module.css';

interface Props {
  /** The narrow column: choices, mostly. */
  costado: ReactNode;
  /** Where the choices come first, and the rest follows from them. */
  alPrincipio?: boolean;
  children: ReactNode;
}

/** Fills a `Pagina` with a wide column and a narrow one, each scrolling by itself. */
export function ConCostado({ costado, alPrincipio = false, children }: Props) {
  const angosta = <div className={clases.costado}>{costado}</div>;
  return (
    <div className={clases.columnas}>
      {alPrincipio && angosta}
      <div className={clases.principal}>{children}</div>
      {!alPrincipio && angosta}
    </div>
  );
}
