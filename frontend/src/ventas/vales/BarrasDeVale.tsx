import { CodigoBarras } from '@/nucleo/impresion/CodigoBarras.tsx';

/** Without the hyphen, which a reader set up for another keyboard types as something else. */
export function BarrasDeVale({ codigo, altoMm }: { codigo: string; altoMm?: number }) {
  return <CodigoBarras codigo={codigo.replace('-', '')} anchoMm={42} altoMm={altoMm} sinTexto />;
}
