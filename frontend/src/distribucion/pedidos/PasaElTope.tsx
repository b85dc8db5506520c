import { Text } from '@mantine/core';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { useConsentimiento } from '@/nucleo/componentes/Consentimiento.tsx';
import { Dialogo, type Enviar } from '@/nucleo/componentes/Dialogo.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

interface Props {
  cliente: string;
  /** 0 where it isn't known: the customer's other orders count too. */
  excesoCentavos: number;
  /** Takes the fields of the request that carry the consent. */
  accion: Pick<Enviar, 'ocupada' | 'error'> & { hacer(consentimiento: object): Promise<boolean> };
  dejarEsperando?(): unknown;
  alCerrar(): void;
}

/** Whoever handles the accounts agrees with one key; anybody else calls somebody to type their PIN. */
export function PasaElTope({ cliente, excesoCentavos, accion, dejarEsperando, alCerrar }: Props) {
  const puede = useSesion().puede('cuenta_corriente', 'editar');
  const { consentimiento, listo, olvidarPin, campos } = useConsentimiento('/pedidos/autorizan');
  async function autorizar(): Promise<void> {
    if (!(await accion.hacer(puede ? { autorizar: true } : { autorizacion: consentimiento }))) olvidarPin();
  }
  return (
    <Dialogo
      titulo="El pedido pasa el tope"
      ancho={36}
      alCerrar={alCerrar}
      enviar={{ ...accion, texto: 'Autorizar', hacer: autorizar, ...(!puede && listo) }}
      pie={
        dejarEsperando && (
          <Boton tecla="F4" mr="auto" disabled={accion.ocupada} onClick={dejarEsperando}>
            Dejarlo esperando
          </Boton>
        )
      }
    >
      <Text size="sm">
        Con lo que debe y lo que pidió, {cliente} pasa su tope
        {excesoCentavos > 0 && (
          <>
            {' '}
            por <Dinero centavos={excesoCentavos} fw={700} />
          </>
        )}
        . Sin autorización no se prepara ni se entrega.
      </Text>
      {!puede && campos}
    </Dialogo>
  );
}
