import { CampoDinero, CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import type { Rebaja } from '../cuentas/borrador.ts';

interface Props {
  valor: Rebaja | undefined;
  alCambiar(rebaja: Rebaja | undefined): void;
  /** What it comes off. */
  baseCentavos: number;
  /** What is typed first goes here, whatever stands above it. */
  conFoco?: boolean;
}

/** A discount in percent or in pesos: typing one empties the other. */
export function CampoRebaja({ valor, alCambiar, baseCentavos, conFoco }: Props) {
  const porcentaje = valor && 'porcentaje' in valor ? valor.porcentaje : null;
  const centavos = valor && 'centavos' in valor ? valor.centavos : null;
  const error = esExcesiva(valor, baseCentavos) && 'Es más que el importe.';
  return (
    <Columnas minimo={9}>
      <CampoPorcentaje
        label="Descuento en %"
        data-autofocus={conFoco}
        decimales={1}
        valor={porcentaje}
        error={porcentaje !== null && error}
        alCambiar={(nuevo) => alCambiar(nuevo === null ? undefined : { porcentaje: nuevo })}
      />
      <CampoDinero
        label="O en pesos"
        valor={centavos}
        error={centavos !== null && error}
        alCambiar={(nuevo) => alCambiar(nuevo === null ? undefined : { centavos: nuevo })}
      />
    </Columnas>
  );
}

/** 500 typed as a percentage is a slip, not a gift. */
export function esExcesiva(rebaja: Rebaja | undefined, baseCentavos: number): boolean {
  return (
    rebaja !== undefined && ('centavos' in rebaja ? rebaja.centavos > baseCentavos : rebaja.porcentaje > 100)
  );
}
