/*
 * Asks whether the goods that a stock count found in excess are the ones in this purchase, and
 * hands the answer to the caller: `false` if they came later, `true` if they were already there.
 * Closing the dialog gives no answer.
 */
import { Text } from '@mantine/core';
import type { YaContadas as Contadas } from '#servidor/lib/compras/yaContadas.ts';
import { Dialogo, type Enviar } from '@/nucleo/componentes/Dialogo.tsx';
import { cuando, enumerarAlgunas, formatearCantidad } from '@/nucleo/formato.ts';

interface Props {
  contadas: Contadas;
  alDecir(yaEstaban: boolean): void;
  enviar: Omit<Enviar, 'texto'>;
  alCerrar(): void;
}

/** Somebody may have found the goods before their purchase was entered: only people know that they are the same. */
export function YaContadas({ contadas, alDecir, enviar, alCerrar }: Props) {
  const { recuento, contado, sobraron } = contadas;
  const cuales = sobraron.map((s) => `${s.nombre} (${formatearCantidad(s.cantidad, s.unidad)})`);
  return (
    <Dialogo
      titulo="¿Esta mercadería ya estaba cuando contaron?"
      ancho={36}
      alCerrar={alCerrar}
      enviar={{
        ...enviar,
        texto: 'Llegó después',
        // Stands after the spread of `enviar`, so that nothing in it can replace this answer.
        hacer: () => alDecir(false),
        tambien: { texto: 'Ya estaba', tecla: 'F6', hacer: () => alDecir(true) },
      }}
    >
      <Text size="sm">
        {recuento ? `El control de stock «${recuento}»` : 'Quien corrigió el stock'} ({cuando(contado)})
        encontró de más: {enumerarAlgunas(cuales)}.
      </Text>
      <Text size="sm">Si ya estaba en el local, no se suma otra vez.</Text>
    </Dialogo>
  );
}
