/*
 * Runs the till's actions on the draft sale, nearly all as tasks in one queue. A task reads the
 * draft when its turn comes, not when the key was pressed, and writes through cambiar. What leaves
 * the sale is published in quitado, whose listener shows a notice with an undo, and that undo
 * queues up as well.
 */
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import type { Tecla } from '#servidor/lib/ventas/mostrador.ts';
import { juntar } from '#shared/formato.ts';
import type { Articulo } from '@/catalogo/articulos.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { enumerar } from '@/nucleo/formato.ts';
import { avisarSinDevolver } from '@/ventas/mercadoPago/forma.tsx';
import {
  agregar,
  borradorNuevo,
  cambiarRenglon,
  estaEmpezada,
  quitarActual,
  type RenglonNuevo,
  reglaDelRenglon,
  renglonActual,
  vuelve,
} from '../cuentas/borrador.ts';
import { devolver, estaPaga, seVacio } from '../cuentas/lazos.ts';
import { deArticulo } from '../cuentas/renglones.ts';
import { FormularioRenglon } from '../dialogos/FormularioRenglon.tsx';
import { ponerPrecios } from './alDia.ts';
import { enOrden, leer, preguntar, siNoEsta } from './cola.ts';
import { entrar } from './entradas.tsx';
import { dejarEnEspera } from './espera.ts';
import { borrador, cambiar, type Quitado, quitado } from './estado.ts';
import { traerDe } from './papeles.tsx';
import { leerSinTicket } from './tarifas.ts';

/** What the till's keys do to the sale. Each waits for the scans before it, which decide the line it means. */

export function cambiarActual(): void {
  enOrden(async () => {
    const renglon = renglonActual(borrador.leer());
    if (!renglon) return;
    const { trabado } = reglaDelRenglon(renglon);
    if (trabado)
      return avisar(`Este renglón se cambia en ${trabado}.`, {
        detalle: 'Acá podés hacerle un descuento a toda la venta.',
      });
    const { productoId, unidad } = renglon;
    // The product is read only for a line sold by something other than the unit and not being
    // returned; for the rest the form gets undefined.
    const sePesa = unidad !== 'u' && !vuelve(renglon);
    const leido = sePesa ? leer<FichaProducto>(`/productos/${productoId}`).catch(siNoEsta) : undefined;
    const producto = await leido;
    const cambiado = await preguntar<RenglonNuevo>((r) => (
      <FormularioRenglon renglon={renglon} producto={producto} {...r} />
    ));
    // Changed by its key and not as the current line, since the draft may have moved on while the
    // form was open. Closing the form without an answer changes nothing.
    if (cambiado) cambiar((b) => cambiarRenglon(b, renglon.clave, cambiado));
  });
}

export function quitarRenglonActual(): void {
  enOrden(() => {
    const renglon = renglonActual(borrador.leer());
    if (renglon) cambiar(quitarActual, `Quitaste ${reglaDelRenglon(renglon).trabado ?? renglon.nombre}`);
  });
}

export function vaciar(): void {
  enOrden(() => {
    // Kept from before the change, because the new draft no longer has the payments that the last
    // notice is about.
    const vaciada = borrador.leer();
    cambiar(borradorNuevo, estaEmpezada(vaciada) ? 'Se canceló la venta' : undefined);
    avisarSinDevolver(vaciada.pagos);
  });
}

quitado.escuchar(() => {
  const cambio = quitado.leer();
  if (!cambio) return;
  const { hecho, sueltos, antes, despues } = cambio;
  const salio = sueltos.length > 0 && `Salió de la venta: ${enumerar(sueltos)}.`;
  const siguePaga = seVacio(antes, despues) && estaPaga(despues) && 'Lo que ya se pagó sigue en la venta.';
  // What fell out goes in the detail only if the action has a title of its own. Otherwise that
  // sentence is the title, and it would be said twice.
  const detalle = juntar(hecho && salio, siguePaga);
  avisar(hecho ?? (salio || ''), { detalle, deshacer: () => enOrden(() => recuperar(cambio)) });
});

/** Another sale that was started since waits on hold. */
async function recuperar({ antes, despues }: Quitado): Promise<void> {
  // With no result and the same sale id, the undo is refused. With another id, the present sale
  // goes on hold and the old one returns whole.
  const venta = devolver(borrador.leer(), antes, despues);
  if (!venta && antes.id === despues.id) {
    return avisar('Ya no se puede deshacer: la venta es de otra persona.', { falla: true });
  }
  if (!venta) await dejarEnEspera();
  cambiar(() => venta ?? antes);
  // Comes after the draft is replaced, since it reads the lines to price from there.
  await ponerPrecios();
}

export function traer(origen: string, id: number): void {
  enOrden(async () => {
    const articulo = await traerDe(origen, id);
    if (articulo) entrar(articulo);
  }, 'entrada');
}

export function tocarTecla({ productoId, varianteId }: Tecla): void {
  entrar({ productoId, varianteId });
}

export function devolverSinTicket(articulo: Articulo, cuantos = 1): void {
  enOrden(async () => {
    // Spread after the article's own fields, so the price read for a return and the empty stock
    // replace those of a normal sale.
    const vuelve = {
      ...(await leerSinTicket(articulo.variante.id)),
      stock: undefined,
      origen: { tipo: 'sinTicket' },
    } as const;
    cambiar((b) => agregar(b, { ...deArticulo(articulo, null, cuantos), ...vuelve }));
  }, 'entrada');
}
