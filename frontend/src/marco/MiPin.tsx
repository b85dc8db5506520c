/*
 * Shows the dialog for changing one's own PIN, taking its fields and its saving from
 * `useCambioDePin`, which also receives `alCerrar`.
 */
import { useCambioDePin } from '@/marco/arranque/AntesDeTrabajar.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';

export default function MiPin({ alCerrar }: { alCerrar(): void }) {
  const { campos, guardar } = useCambioDePin(alCerrar);
  return (
    <Dialogo titulo="Cambiar mi PIN" alCerrar={alCerrar} enviar={{ texto: 'Guardar', ...guardar }}>
      {campos}
    </Dialogo>
  );
}
