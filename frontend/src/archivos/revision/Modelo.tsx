/*
 * A button that downloads the template sheet from the path it is given, and shows that it is busy
 * meanwhile.
 */
import { IconDownload } from '@tabler/icons-react';
import { useAccion } from '@/nucleo/api/accion.ts';
import { descargar } from '@/nucleo/api/cliente.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';

export function Modelo({ camino }: { camino: string }) {
  const bajar = useAccion(() => descargar(camino));
  return (
    <Boton size="xs" icono={IconDownload} loading={bajar.ocupada} onClick={bajar.hacer}>
      Bajar la planilla modelo
    </Boton>
  );
}
