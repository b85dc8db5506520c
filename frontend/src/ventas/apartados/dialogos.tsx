/*
 * Holds two dialogs over an existing reservation: one gives it more days, the other cancels it and
 * may return the deposit. Each posts to its own path under `/senas/{id}` and closes only through
 * `alTerminar` or the user's own dismissal. When money is returned, the drawer call goes before
 * the closing.
 */
import { useState } from 'react';
import type { MedioCobro } from '#servidor/lib/caja/cobros.ts';
import type { Sena } from '#servidor/lib/ventas/senas.ts';
import { formatearDia, formatearDinero } from '#shared/formato.ts';
import { CampoMedio } from '@/caja/CampoMedio.tsx';
import { abrirCajonTras } from '@/caja/cajon.ts';
import { useVuelta } from '@/caja/efectivo.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { CampoDias } from '@/ventas/papeles/Campos.tsx';

interface Props {
  sena: Sena;
  alCerrar(): void;
}

export function Extender({ sena, alCerrar }: Props) {
  // Null stands for an emptied field, and is sent as 0.
  const [dias, setDias] = useState<number | null>(7);
  const extender = useAccion((api) => api.post<Sena>(`/senas/${sena.id}/extender`, { dias: dias ?? 0 }), {
    aviso: ({ vence }) => `Queda reservado hasta el ${formatearDia(vence)}`,
    deshacer: true,
    enFormulario: true,
    alTerminar: alCerrar,
  });
  return (
    <Dialogo
      titulo="Darle más días"
      ancho={24}
      alCerrar={alCerrar}
      enviar={{ texto: 'Guardar', ...extender }}
    >
      <CampoDias label="Cuántos más (hasta 90)" desde={sena.vence} valor={dias} alCambiar={setDias} />
    </Dialogo>
  );
}

export function Cancelar({ sena, alCerrar }: Props) {
  const { id, cliente, pagadoCentavos } = sena;
  // With nothing paid there is nothing to return: `devolver` starts false, the choice is not
  // drawn, and neither the payment method nor the drawer comes into play.
  const haySena = pagadoCentavos > 0;
  const plata = formatearDinero(pagadoCentavos);
  const f = useFormulario({ devolver: haySena });
  const { devolver } = f.datos;
  const [elegido, setMedio] = useState<MedioCobro | null>(null);
  // `elegido` stays null until somebody picks a method; `useVuelta` settles the one really shown,
  // sent and passed to the drawer. Use `medio`, not `elegido`, anywhere below.
  const { medio, esperando } = useVuelta(elegido, pagadoCentavos);
  // The amount sent is the one this dialog displayed, and it goes along with `medio` even when the
  // deposit is kept.
  const datos = { devolver, medio, senaCentavos: pagadoCentavos };
  const cancelar = useAccion((api) => api.post(`/senas/${id}/cancelar`, datos), {
    aviso: devolver ? `Reserva cancelada: devolvele ${plata}` : 'Reserva cancelada',
    deshacer: true,
    enFormulario: true,
    alTerminar() {
      if (devolver) abrirCajonTras([medio]);
      alCerrar();
    },
  });
  return (
    <Dialogo
      titulo={`Cancelar la reserva de ${cliente}`}
      subtitulo="Lo reservado vuelve al stock."
      ancho={30}
      alCerrar={alCerrar}
      enviar={{ texto: 'Cancelar la reserva', peligro: true, esperando, ...cancelar }}
    >
      {haySena && (
        <Eleccion
          titulo={`La seña de ${plata}`}
          opciones={[
            { valor: true, titulo: 'Se la devuelvo' },
            { valor: false, titulo: 'Queda para el comercio' },
          ]}
          {...f.campo('devolver')}
        />
      )}
      {devolver && <CampoMedio label="Cómo se la devolvés" valor={medio} alCambiar={setMedio} />}
    </Dialogo>
  );
}
