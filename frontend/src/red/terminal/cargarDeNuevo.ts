import type { RenglonParaCargar, VentaParaCargar } from '#servidor/red/terminal/tipos.ts';
import { sumarPor } from '#shared/tablas.ts';
import { mediosOfrecidos } from '@/caja/medios.ts';
import { vales } from '@/ventas/vales/pasos.tsx';
import { agregar, type Borrador, type RenglonNuevo } from '@/ventas/vender/cuentas/borrador.ts';
import { sumasDe } from '@/ventas/vender/cuentas/sumas.ts';
import { ponerAlDia } from '@/ventas/vender/mostrador/alDia.ts';
import { enOrden } from '@/ventas/vender/mostrador/cola.ts';
import { dejarEnEspera } from '@/ventas/vender/mostrador/espera.ts';
import { borrador, cambiar } from '@/ventas/vender/mostrador/estado.ts';
import { ponerPapel } from '@/ventas/vender/mostrador/papeles.tsx';
import { leerConfig } from '@/ventas/vender/mostrador/tarifas.ts';

/** Sales that come back to the counter keep their id, so that the main PC never has one twice. */

export function cargarDeNuevo(id: string, totalCentavos: number, venta: VentaParaCargar): void {
  const { renglones, cliente, clienteId, receptor, ...deNuevo } = venta;
  enOrden(async () => {
    if (borrador.leer().id === id) return;
    const config = await leerConfig();
    await ponerPapel({
      que: 'una venta sin conexión',
      lugar: 'aparte',
      de: { cliente, clienteId },
      poner: (b) => ({
        ...renglones.map(alPrecioCobrado).reduce(agregar, b),
        id,
        deEstaCaja: true,
        deNuevo: { ...deNuevo, totalCentavos },
        // A deposit or a way that is no longer offered is left for the owner to settle.
        pagos: deNuevo.pagos.flatMap((pago) => {
          const medio = mediosOfrecidos(config).find((ofrecido) => ofrecido === pago.medio);
          return medio ? { ...pago, medio } : [];
        }),
        receptor,
        facturar: receptor !== undefined,
        beneficio: undefined,
      }),
    });
    // What it paid less than its lines was a discount, or a promotion that may be over.
    const pagado = sumarPor(deNuevo.pagos, (pago) => pago.importeCentavos);
    const centavos = sumasDe(borrador.leer(), config).totalCentavos - pagado;
    if (centavos > 0) cambiar((b) => ({ ...b, rebaja: { centavos } }));
    // Last: of a voucher that can't pay any more, this says why.
    for (const { codigo } of deNuevo.pagos) if (codigo) await vales.tomarCodigo?.(codigo);
  });
}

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
    if (borrador.leer().id === venta.id) return;
    await dejarEnEspera();
    cambiar(() => ({ ...venta, deEstaCaja: true }));
    await ponerAlDia();
  });
}
