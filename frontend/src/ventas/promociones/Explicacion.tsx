/*
 * Shows a worked example of a promotion together with warnings about it. ejemploDe supplies the
 * articles, the normal price and the discount; the warnings cover a promotion that takes nothing
 * off, prices below cost, and other promotions that take the shared articles first. It works on a
 * Borrador, so the form can show it while values are still being typed.
 */
import { Alert, Paper, Text } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { dentroDe, formatearDinero } from '#shared/formato.ts';
import { bajoCostoEnPromo, type Promocion } from '#shared/promociones.ts';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { type Borrador, decirProducto, ejemploDe, lasQueVanAntes } from './promocion.ts';

/** What the till will do with a promotion, and what is worth knowing before it does. */
export function Explicacion({ promo, todas }: { promo: Borrador; todas: readonly Promocion[] }) {
  // With normal at 3000 and descuento at 1000, the example shows -1000 off and 2000 to pay.
  const { lleva, normal, descuento } = ejemploDe(promo);
  // A price not typed yet isn't a mistake, so it holds back both the warning about no discount and
  // the one about cost.
  const faltaElPrecio =
    (promo.tipo === 'combo' || promo.tipo === 'cantidad') && promo.precioCentavos === null;
  // Without articles in the example the whole block is hidden, warnings included.
  if (lleva.length === 0) return null;
  const bajoCosto = faltaElPrecio ? [] : bajoCostoEnPromo(promo, promo.productos);
  const anteriores = lasQueVanAntes(promo, todas, dentroDe(0));
  return (
    <>
      <Paper component="section" aria-label="Ejemplo" bg="var(--fondo)" p="sm">
        <Text size="sm" fw={650}>
          Por ejemplo, si lleva
        </Text>
        {lleva.map((p) => (
          <Dato key={p.productoId} titulo={decirProducto(p)}>
            <Dinero centavos={p.cantidad * p.precioCentavos} />
          </Dato>
        ))}
        <Dato titulo="La caja descuenta">{descuento > 0 && <Dinero centavos={-descuento} c="green" />}</Dato>
        <Dato titulo="Paga" fuerte>
          <Dinero centavos={normal - descuento} />
        </Dato>
      </Paper>
      {descuento === 0 && !faltaElPrecio && (
        <Ojo>Así no descuenta nada: revisá los números de la promoción.</Ojo>
      )}
      {bajoCosto.length > 0 && (
        <Ojo>
          <b>Vendés por debajo del costo.</b>
          {bajoCosto.map((p) => (
            <div key={p.productoId}>
              {p.nombre} queda a {formatearDinero(p.precioPromoCentavos)} y te cuesta{' '}
              {formatearDinero(p.costoCentavos)}.
            </div>
          ))}
        </Ojo>
      )}
      {anteriores.length > 0 && (
        <Ojo>
          Las promociones no se suman. En lo que tienen en común se aplica primero{' '}
          {anteriores.map((p) => `«${p.nombre}»`).join(' y ')}, y esta vale para las unidades que sobren.
        </Ojo>
      )}
    </>
  );
}

function Ojo({ children }: { children: ReactNode }) {
  return (
    <Alert role="note" color="orange" p="xs" icon={<IconAlertTriangle size="1.125rem" aria-hidden />}>
      {children}
    </Alert>
  );
}
