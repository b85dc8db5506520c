/*
 * Shows one voucher, found by its code, with its balance, the sales it was used in and what can be
 * done with it. The outer component only reads it; the detail receives a voucher already loaded
 * and derives two separate answers from it: whether it can still pay, and whether it is untouched.
 * The first governs the button to use it and the emphasis on the balance, the second whether it
 * can be cancelled. Cancelling is its own component, with a question and a notice that depend on
 * the kind of voucher.
 */
import { Text } from '@mantine/core';
import type { Vale } from '#servidor/lib/ventas/vales.ts';
import { formatearDinero } from '#shared/formato.ts';
import { estadoDeVale, TIPOS_VALE } from '#shared/papeles.ts';
import { llevarAVender } from '@/nucleo/alMostrador.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Cifra, Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { BotonQuitar, Ficha, Fila, Filas, Leida } from '@/nucleo/componentes/Ficha.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { AlMostrador, EnlaceVenta } from '@/ventas/papeles/enFicha.tsx';
import type { PropsFicha } from '@/ventas/papeles/Papeles.tsx';
import { comprobanteDe, mensajeDe, vigenciaDe } from './papel.tsx';

/** Its address is its code, as it was typed or scanned. */
export function FichaVale({ clave, alCerrar }: PropsFicha) {
  return (
    <Leida consulta={useConsulta<Vale>(`/vales/consultar/${clave}`)} titulo="Vale" alCerrar={alCerrar}>
      {(vale) => <Detalle vale={vale} alCerrar={alCerrar} />}
    </Leida>
  );
}

function Detalle({ vale, alCerrar }: { vale: Vale; alCerrar(): void }) {
  const { tipo, codigo, activo, importeCentavos, saldoCentavos } = vale;
  const { puede, comercio } = useSesion();
  const estado = estadoDeVale(vale);
  // Compares with the exact wording of the state, so this text has to change together with the one
  // that estadoDeVale returns.
  const sirve = estado === 'Con saldo';
  // Partly used vouchers fail this: one of 5000 with 3000 left can no longer be cancelled from
  // here. It looks at the balance and not at the state shown, so it is independent of the line
  // above.
  const sinUsar = activo && saldoCentavos === importeCentavos;
  // The original amount appears beside the balance only once something has been spent, as until
  // then both are the same. In the list of uses the amount is renamed, because the voucher has a
  // field of the same name. Using it at the counter passes on only the code.
  return (
    <Ficha
      titulo={TIPOS_VALE[tipo] + (vale.cliente ? ` para ${vale.cliente}` : '')}
      estado={estado}
      detalle={vigenciaDe(vale)}
      alCerrar={alCerrar}
      cifras={
        <>
          <Cifra titulo="Código">{codigo}</Cifra>
          <Cifra
            titulo={sirve ? 'Le queda' : 'Saldo'}
            color={sirve ? 'indigo' : 'dimmed'}
            detalle={saldoCentavos < importeCentavos && `Era de ${formatearDinero(importeCentavos)}`}
          >
            <Dinero centavos={saldoCentavos} />
          </Cifra>
        </>
      }
      quitar={sinUsar && puede('ventas', 'editar') && <Anular vale={vale} />}
      papel={<Entregar comprobante={comprobanteDe(vale)} mensaje={mensajeDe(vale, comercio.nombre)} />}
      principal={sirve && <AlMostrador onClick={() => llevarAVender([{ codigo }])}>Usarlo</AlMostrador>}
    >
      {sirve && (
        <Text size="sm" c="dimmed">
          También se usa directo en la caja: pasá el lector por el vale durante la venta.
        </Text>
      )}
      <Filas titulo="Se usó en">
        {vale.usos.map(({ ventaNumero, fecha, importeCentavos: usado }, lugar) => (
          <Fila
            // biome-ignore lint/suspicious/noArrayIndexKey: one sale may take from it twice.
            key={lugar}
            titulo={<EnlaceVenta numero={ventaNumero} />}
            detalle={cuando(fecha)}
            centavos={usado}
          />
        ))}
      </Filas>
      <div>
        <Dato titulo="Emitido">{cuando(vale.emitido)}</Dato>
        <Dato titulo="Lo dio">{vale.dio}</Dato>
      </div>
    </Ficha>
  );
}

/**
 * Rendered only for an untouched voucher and a user who may edit sales, so the full amount it
 * names is also what the voucher still holds.
 */
function Anular({ vale }: { vale: Vale }) {
  const { id, codigo, tipo, importeCentavos } = vale;
  const plata = formatearDinero(importeCentavos);
  // A gift card was paid for when it was issued, so cancelling it takes that money out of the
  // till, and both the question and the notice say how much. The other kinds only stop being
  // accepted, and no amount is mentioned.
  const anular = useAccion((api) => api.post(`/vales/${id}/anular`), {
    aviso: tipo === 'regalo' ? `Tarjeta anulada: ${plata} salen de la caja` : `Vale ${codigo} anulado`,
    deshacer: true,
    pregunta: {
      titulo: `¿Anular el vale ${codigo}?`,
      texto:
        tipo === 'regalo'
          ? `Deja de servir, y los ${plata} que se cobraron salen de la caja.`
          : 'Deja de servir para pagar.',
      boton: 'Anular',
      peligro: true,
    },
  });
  // The button shows itself as busy while the request is under way.
  return (
    <BotonQuitar tecla="Delete" loading={anular.ocupada} onClick={anular.hacer}>
      Anular
    </BotonQuitar>
  );
}
