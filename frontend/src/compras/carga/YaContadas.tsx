import { Text } from '@mantine/core';
import type { YaContada } from '#servidor/lib/compras/yaContadas.ts';
import { Dialogo, type Enviar } from '@/nucleo/componentes/Dialogo.tsx';
import { enumerarAlgunas, formatearCantidad } from '@/nucleo/formato.ts';

interface Props {
  contadas: readonly YaContada[];
  alDecir(yaEstaban: readonly YaContada[]): void;
  enviar: Omit<Enviar, 'texto'>;
  alCerrar(): void;
}

/** A stock count may have found the goods before their purchase was entered: only people know that they are the same. */
export function YaContadas({ contadas, alDecir, enviar, alCerrar }: Props) {
  const cuales = contadas.map((c) => `${c.nombre} (${formatearCantidad(c.sobraron, c.unidad)})`);
  return (
    <Dialogo
      titulo="¿Esta mercadería llega ahora?"
      ancho={36}
      alCerrar={alCerrar}
      enviar={{
        ...enviar,
        texto: 'Llega ahora',
        hacer: () => alDecir([]),
        tambien: { texto: 'Ya estaba cuando contamos', tecla: 'F6', hacer: () => alDecir(contadas) },
      }}
    >
      <Text size="sm">El control de stock encontró de más: {enumerarAlgunas(cuales)}.</Text>
      <Text size="sm">Si ya estaba en el local, esas unidades no se suman otra vez.</Text>
    </Dialogo>
  );
}
