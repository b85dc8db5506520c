/*
 * Lists what already covers part of the sale, deposits first and then payments, each with its own
 * way out. Both kinds are brought to one shape, so the row's button and the Delete key run the
 * same removal on the draft.
 */
import { Group, Text } from '@mantine/core';
import { nombrePago } from '@/nucleo/comercio.ts';
import { QuitarFila } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { avisarSinDevolver } from '@/ventas/mercadoPago/forma.tsx';
import type { Sumas } from '../cuentas/sumas.ts';
import { borrador, cambiar } from '../mostrador/estado.ts';

/** The deposits, vouchers and payments that cover a part of the sale. Supr takes the last one out. */
export function Pagado({ sumas }: { sumas: Sumas }) {
  const partes = [
    ...sumas.anticipos.map(({ anticipo, importeCentavos }, lugar) => ({
      clave: `anticipo ${lugar}`,
      nombre: anticipo.nombre,
      centavos: importeCentavos,
      // Found by identity: the totals must carry the draft's own object, since an equal copy would
      // remove nothing.
      quitar: () => cambiar((b) => ({ ...b, anticipos: b.anticipos.filter((otro) => otro !== anticipo) })),
    })),
    ...sumas.pagos.map((pago, lugar) => ({
      clave: `pago ${lugar}`,
      nombre: nombrePago(pago),
      centavos: pago.cobradoCentavos,
      quitar() {
        // Read before the removal, while the place still points at this payment: of A, B, C, place
        // 1 gives B here and leaves A, C.
        avisarSinDevolver(borrador.leer().pagos.slice(lugar, lugar + 1));
        cambiar((b) => ({ ...b, pagos: b.pagos.toSpliced(lugar, 1) }));
      },
    })),
  ];
  // With no rows the key gets no action. The hook stays above the early return because React needs
  // the same hooks in each render.
  useAtajos({ Delete: partes.at(-1)?.quitar });
  if (partes.length === 0) return null;
  return (
    <section aria-label="Ya pagado">
      {partes.map(({ clave, nombre, centavos, quitar }) => (
        <Group key={clave} gap="xs" wrap="nowrap" fz="sm">
          <Text inherit flex={1}>
            {nombre}
          </Text>
          <Dinero centavos={centavos} />
          <QuitarFila titulo="Quitar este pago (Supr)" onClick={quitar} />
        </Group>
      ))}
    </section>
  );
}
