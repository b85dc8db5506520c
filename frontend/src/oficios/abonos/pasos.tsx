/*
 * Holds up the charge of a sale that includes a wash pass until it has a customer to belong to. It
 * looks for the first pass among the lines, asks whose it is and puts the answer on the sale.
 */
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { EsteticaProducto } from '#servidor/lib/oficios/estetica.ts';
import { ElegirCliente } from '@/clientes/ElegirCliente.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { puede, tiene } from '@/nucleo/sesion/sesion.ts';
import { type Renglon, vuelve } from '@/ventas/vender/cuentas/borrador.ts';
import { leer, preguntar } from '@/ventas/vender/mostrador/cola.ts';
import type { Pasos } from '@/ventas/vender/pasos.ts';

export const abonos: Pasos = {
  async antesDeCobrar({ cliente, renglones }, ponerCliente) {
    // The cheap conditions come first: the lines are looked up only if there is no customer yet.
    const abono = !cliente && tiene('abonos_lavado') && puede('productos') && (await primerAbono(renglones));
    if (!abono) return true;
    const titular = await preguntar<Cliente>(({ alResponder, alCerrar }) => (
      <Dialogo
        titulo="¿De quién es el abono?"
        subtitulo={`${abono.nombre} queda a su nombre.`}
        alCerrar={alCerrar}
      >
        <ElegirCliente conAlta valor={null} alCambiar={(elegido) => elegido && alResponder(elegido)} />
      </Dialogo>
    ));
    // Awaited, so the customer is set before this answers true. Without an answer it gives false.
    if (titular) await ponerCliente(titular);
    return titular !== undefined;
  },
};

/**
 * Reads one line at a time and stops at the first pass, since one owner serves the whole sale.
 */
async function primerAbono(renglones: readonly Renglon[]): Promise<Renglon | undefined> {
  for (const renglon of renglones.filter((r) => r.stock === undefined && !vuelve(r))) {
    const { abono } = await leer<EsteticaProducto>(`/vehiculos/estetica/producto/${renglon.productoId}`);
    if (abono) return renglon;
  }
  return undefined;
}
