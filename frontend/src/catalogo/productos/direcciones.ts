import { useLocation, useSearchParams } from 'wouter';
import { direccion, type Parametros } from '@/nucleo/api/cliente.ts';

/** Opens what lies over the list ("12", "12/editar", "nuevo"), or nothing. The list keeps its filter underneath. */
export function useAbrir(): (que?: string | number, parametros?: Parametros) => void {
  const [, ir] = useLocation();
  const filtro = useSearchParams()[0].get('filtro');
  return (que, parametros) =>
    ir(direccion(que === undefined ? '/productos' : `/productos/${que}`, { filtro, ...parametros }));
}
