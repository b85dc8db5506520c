/*
 * Draws the charging panel in its two states: `Total` while a sale is being put together, and
 * `Vuelto` once it is charged. Both start a charge through `cobrar`, and follow shared cells to
 * know about the scans still on their way. `Total` also watches the step of the charge in
 * `registro`, and keeps the change of the sale before in view.
 */
import { Text } from '@mantine/core';
import type { Venta } from '@servicio/ventas/ficha.ts';
import { formatearDinero } from '@shared/formato.ts';
import { IconCash } from '@tabler/icons-react';
import { useCelda } from '@/celda.ts';
import { Boton } from '@/componentes/Boton.tsx';
import { useAtajos } from '@/teclado/atajos.ts';
import { totalDe } from '@/venta/cuentas.ts';
import type { Borrador } from './cuentas/borrador.ts';
import type { Sumas } from './cuentas/sumas.ts';
import { importeDe } from './cuentas/textos.ts';
import { Importe } from './Importe.tsx';
import { cobrar, registro } from './mostrador/cobro.tsx';
import { pendientes } from './mostrador/entradas.tsx';
import { cobrada, guardarCobrada, vueltoDe } from './mostrador/estado.ts';
import clases from './Vender.module.css';

export function Total({ venta, sumas }: { venta: Borrador; sumas: Sumas }) {
  // Null while no charge is running. Any step blocks both buttons, so that a sale isn't charged
  // twice.
  const paso = useCelda(registro);
  const enCamino = useCelda(pendientes).length > 0;
  const anterior = useCelda(cobrada)?.venta;
  // A scan still on its way counts as goods, so the sale can be charged before its line appears.
  const vacia = venta.renglones.length === 0 && !enCamino;
  // More comes back than is sold. A total of exactly zero is still an ordinary charge.
  const devuelve = sumas.totalCentavos < 0;
  return (
    <section className={`tarjeta ${clases.total}`} aria-label="Cobro">
      <Importe {...importeDe(sumas)} color={devuelve ? 'orange' : undefined} />
      <Boton
        variant="filled"
        size="md"
        tecla="Enter"
        disabled={vacia}
        loading={paso !== null}
        onClick={cobrar}
      >
        {devuelve ? 'Terminar el cambio' : 'Cobrar'}
      </Boton>
      <Boton icono={IconCash} tecla="F9" disabled={vacia || devuelve || paso !== null} onClick={cobrarJusto}>
        Efectivo justo
      </Boton>
      {paso === 'comprobando' ? (
        <Text size="sm" c="orange" fw={600} role="alert">
          No hubo respuesta. Estamos viendo si la venta se registró: no la cobres de nuevo.
        </Text>
      ) : (
        // The next customer's first scan may come before the change was handed over.
        anterior &&
        vueltoDe(anterior) > 0 && (
          <Text size="xs" c="dimmed" ta="center">
            Vuelto de la venta anterior: {formatearDinero(vueltoDe(anterior))}
          </Text>
        )
      )}
    </section>
  );
}

const cobrarJusto = () => cobrar({ justo: true });

/** In the place of the total, until the next sale starts. */
export function Vuelto({ venta }: { venta: Venta }) {
  const centavos = vueltoDe(venta);
  // A scan that is still on its way has started the next sale already.
  const empezada = useCelda(pendientes).length > 0;
  // No button here carries F9, so the key is bound by hand.
  useAtajos({ F9: cobrarJusto });
  return (
    <section className={`tarjeta ${clases.total}`} aria-label="Cobro">
      <Importe {...(centavos > 0 ? { titulo: 'Vuelto', centavos } : cobradoDe(venta))} color="green" />
      <Boton size="md" variant="light" tecla="Enter" onClick={empezada ? cobrar : guardarCobrada}>
        {empezada ? 'Cobrar' : 'Nueva venta'}
      </Boton>
    </section>
  );
}

/**
 * The title follows the spread to replace the one from `totalDe`. From zero up it reads "Cobrado";
 * below zero it depends on whether a voucher was issued.
 */
function cobradoDe(venta: Venta) {
  const { totalCentavos, valeEmitido } = venta;
  return {
    ...totalDe(venta),
    titulo: totalCentavos >= 0 ? 'Cobrado' : valeEmitido ? 'Vale por' : 'Devolvele',
  };
}
