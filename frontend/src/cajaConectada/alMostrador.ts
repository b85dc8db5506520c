/*
 * Brings sales made or sent earlier back into the counter's draft. One way rebuilds a sale from
 * its lines and what was already paid; the other takes up a draft whose sending was left in doubt.
 * Both run inside `enOrden`, as each takes several steps over the same shared draft.
 */
import type { RenglonParaCargar, VentaParaCargar } from '#servidor/red/terminal/tipos.ts';
import { sumarPor } from '#shared/tablas.ts';
import { agregar, type Borrador, type RenglonNuevo } from '@/pantallas/vender/cuentas/borrador.ts';
import { sumasDe } from '@/pantallas/vender/cuentas/sumas.ts';
import { ponerAlDia } from '@/pantallas/vender/mostrador/alDia.ts';
import { enOrden } from '@/pantallas/vender/mostrador/cola.ts';
import { yaNoEstaEnDuda } from '@/pantallas/vender/mostrador/enDuda.ts';
import { dejarEnEspera } from '@/pantallas/vender/mostrador/espera.ts';
import { borrador, cambiar } from '@/pantallas/vender/mostrador/estado.ts';
import { ponerPapel } from '@/pantallas/vender/mostrador/papeles.tsx';
import { leerConfig } from '@/pantallas/vender/mostrador/tarifas.ts';

/** Sales that come back to the counter keep their id, so that the main PC never has one twice. */

export function cargarDeNuevo(id: string, venta: VentaParaCargar): void {
  const { renglones, cliente, clienteId, receptor, ...deNuevo } = venta;
  enOrden(async () => {
    // Already on the counter, it keeps whatever was changed there since.
    if (borrador.leer().id === id) return;
    await ponerPapel({
      que: 'una venta sin conexión',
      lugar: 'aparte',
      de: { cliente, clienteId },
      poner: (b) => ({
        ...renglones.map(alPrecioCobrado).reduce(agregar, b),
        id,
        deNuevo,
        receptor,
        facturar: receptor !== undefined,
        beneficio: undefined,
      }),
    });
    // With lines missing, the total is no longer that of the sale that was paid, and the
    // difference wouldn't be a discount.
    if (deNuevo.faltan > 0) return;
    // What it paid less than its lines was a discount, or a promotion that may be over.
    const pagado = sumarPor(deNuevo.pagos, (pago) => pago.importeCentavos);
    // Lines that now add up to 10000 and were paid with 9000 get a `rebaja` of 1000. Paid in full
    // or over, they get none.
    const centavos = sumasDe(borrador.leer(), await leerConfig()).totalCentavos - pagado;
    if (centavos > 0) cambiar((b) => ({ ...b, rebaja: { centavos } }));
  });
}

/**
 * The price that came with the sale is its list price too, so the line's only reduction is
 * `descuento`; one of 0 leaves no `rebaja`.
 */
function alPrecioCobrado(renglon: RenglonParaCargar): RenglonNuevo {
  const { productoId, varianteId, nombre, unidad, cantidad, precioCentavos, descuento } = renglon;
  return {
    productoId,
    varianteId,
    nombre,
    unidad,
    cantidad,
    precioCentavos,
    listaCentavos: precioCentavos,
    rebaja: descuento ? { centavos: descuento } : undefined,
  };
}

export function retomarEnDuda(venta: Borrador): void {
  enOrden(async () => {
    // First, because the next step replaces the whole draft.
    await dejarEnEspera();
    cambiar(() => ({ ...venta, envio: undefined }));
    yaNoEstaEnDuda(venta.id);
    await ponerAlDia();
  });
}
