/*
 * Closes the accounts of a route sheet by comparing the cash that the driver hands over with the
 * cash he collected. Transfers and cheques are shown for reference and take no part in the
 * comparison. The difference on screen is worked out as the amount is typed, while the notice
 * after saving uses the one that the server returns.
 */
import { Text, TextInput } from '@mantine/core';
import type { HojaDeRuta } from '#servidor/lib/distribucion/reparto/ficha.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { decirDiferencia } from './textos.ts';

export function CerrarRendicion({
  hoja: { id, numero, aRendir },
  alCerrar,
}: {
  hoja: HojaDeRuta;
  alCerrar(): void;
}) {
  // The amount starts as null and not as 0, because handing over no cash at all is a valid answer
  // that gives a difference.
  const f = useFormulario<{ efectivoEntregadoCentavos: number | null; notas: string }>({
    efectivoEntregadoCentavos: null,
    notas: '',
  });
  const contado = f.datos.efectivoEntregadoCentavos;
  // Negative when cash is missing: 100000 cents collected and 98500 handed over give -1500, shown
  // in red. An exact 0 still shows its text, in green, whereas null shows none, which is why the
  // text below is tested against null.
  const diferencia = contado === null ? null : contado - aRendir.efectivoCentavos;
  const cerrar = useAccion((api) => api.post<HojaDeRuta>(`/reparto/${id}/rendir`, f.datos), {
    aviso: ({ diferenciaCentavos }) =>
      `Hoja N.º ${numero} rendida. ${decirDiferencia(diferenciaCentavos ?? 0)}`,
    deshacer: true,
    enFormulario: true,
    alTerminar: alCerrar,
  });
  return (
    <Dialogo
      titulo={`Cerrar la rendición de la hoja N.º ${numero}`}
      ancho={30}
      alCerrar={alCerrar}
      enviar={{ texto: 'Cerrar la rendición', ...cerrar }}
    >
      <div>
        <Dato titulo="Transferencias">
          {aRendir.transferenciaCentavos > 0 && <Dinero centavos={aRendir.transferenciaCentavos} />}
        </Dato>
        <Dato titulo={formatearCuantos(aRendir.cheques, 'cheque')}>
          {aRendir.cheques > 0 && <Dinero centavos={aRendir.chequeCentavos} />}
        </Dato>
        <Dato titulo="Efectivo que cobró" fuerte>
          <Dinero centavos={aRendir.efectivoCentavos} />
        </Dato>
      </div>
      <CampoDinero
        label="Efectivo que entregó el chofer"
        size="lg"
        {...f.campo('efectivoEntregadoCentavos')}
      />
      <Text role="status" fw={650} mih="1.5rem" c={diferencia ? 'red' : 'green'}>
        {diferencia !== null && decirDiferencia(diferencia)}
      </Text>
      <TextInput
        label="Notas"
        description={
          Boolean(diferencia) &&
          'La caja ya cuenta todo lo cobrado: la diferencia va a aparecer también al cerrarla.'
        }
        maxLength={200}
        {...f.texto('notas')}
      />
    </Dialogo>
  );
}
