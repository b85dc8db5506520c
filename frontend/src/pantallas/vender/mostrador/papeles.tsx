/*
 * Turns a paper that already exists into lines, advances and a customer of the draft. `TRAER`
 * picks the function by the origin of the paper. Each one reads the paper before touching the
 * sale, makes room with `hacerLugar` where that is needed, and then changes the draft. A paper
 * that no longer serves throws an `ErrorApi` with the reason, while a cashier who gives up ends
 * the function without an error.
 */
import type { Prueba } from '#servidor/lib/catalogo/pruebas.ts';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { Encargo } from '#servidor/lib/ventas/encargos.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import type { Presupuesto } from '#servidor/lib/ventas/presupuestos.ts';
import type { Sena } from '#servidor/lib/ventas/senas.ts';
import type { Vale } from '#servidor/lib/ventas/vales.ts';
import { formatearDia, formatearDinero, leerNumero } from '#shared/formato.ts';
import { ErrorApi } from '@/api/cliente.ts';
import type { ArticuloTraido, Origen } from '@/venta/traer.ts';
import { agregar, borradorNuevo, conAnticipo, estaEmpezada, type RenglonNuevo } from '../cuentas/borrador.ts';
import { presupuestoDe } from '../cuentas/entrada.ts';
import { anticipoDeSena, dePrendas, dePresupuesto } from '../cuentas/renglones.ts';
import { Devolver } from '../dialogos/Devolver.tsx';
import { VentaEmpezada } from '../dialogos/VentaEmpezada.tsx';
import { buscarCliente, ponerCliente, ponerPrecios } from './alDia.ts';
import { leer, preguntar } from './cola.ts';
import { dejarEnEspera } from './espera.ts';
import { borrador, cambiar } from './estado.ts';

/** What a sale takes over from quotes, layaways, orders, trials, vouchers and earlier sales. All of it runs in its turn. */

/** Gives the article that still has to be entered as any other is, if the paper names one. */
type Traer = (id: number) => Promise<ArticuloTraido | undefined>;

export const TRAER: Readonly<Record<Origen, Traer>> = {
  // The same quote twice does nothing. A different one puts the current sale on hold without
  // asking, and only a sale without a quote goes through `hacerLugar`.
  async presupuesto(id) {
    const presupuesto = await leer<Presupuesto>(`/presupuestos/${id}`);
    const { numero, estado, listaId, descuentoCentavos: centavos } = presupuesto;
    if (estado !== 'abierto') throw new ErrorApi(`El presupuesto N.º ${numero} ya está ${estado}.`);
    const otro = presupuestoDe(borrador.leer());
    if (otro?.id === id) return;
    // A sale sells one quote at most.
    if (otro) await dejarEnEspera();
    else if (!(await hacerLugar(`el presupuesto N.º ${numero}`))) return;
    // Goes before the change below, because setting a customer may also set a price list, and the
    // list of the quote has to win.
    await ponerA(presupuesto);
    cambiar((b) => ({
      ...dePresupuesto(presupuesto).reduce(agregar, b),
      presupuesto: { id, numero, listaId },
      listaId,
      rebaja: centavos > 0 ? { centavos } : b.rebaja,
    }));
    // Reads the prices with the list that was just set. A quote without a discount has left any
    // reduction the sale already had.
    await ponerPrecios();
  },

  // When the advance of this layaway is already in the sale, the cashier isn't asked where to put
  // it.
  async sena(id) {
    const sena = await leer<Sena>(`/senas/${id}`);
    if (sena.estado !== 'apartada') throw new ErrorApi(`La reserva de ${sena.cliente} ya está cerrada.`);
    if (!tieneAnticipo('sena', id) && !(await hacerLugar(`la reserva de ${sena.cliente}`))) return;
    await ponerA(sena);
    cambiar((b) => conAnticipo(dePrendas('sena', sena.items).reduce(agregar, b), anticipoDeSena(sena)));
  },

  // The order enters as an advance even when nothing was paid, with a balance of 0: that entry is
  // what lets `tieneAnticipo` recognise it if it is brought again.
  async encargo(refId) {
    const encargo = await leer<Encargo>(`/encargos/${refId}`);
    const { cliente, descripcion, productoId, senaDisponibleCentavos: saldoCentavos } = encargo;
    if (encargo.estado === 'entregado') throw new ErrorApi('Ese encargo ya se entregó.');
    if (tieneAnticipo('sena_encargo', refId) || !(await hacerLugar(`el encargo de ${cliente}`))) return;
    await ponerA(encargo);
    const nombre = `${saldoCentavos > 0 ? 'Seña del encargo' : 'Encargo sin seña'}: ${descripcion}`;
    cambiar((b) => conAnticipo(b, { medio: 'sena_encargo', refId, nombre, saldoCentavos }));
    // Its quantity is free text: "2 cajas".
    const cantidad = leerNumero(encargo.cantidad?.split(' ')[0]) || 1;
    // "2 cajas" gives 2, and a 0 becomes 1. An order that names no product returns nothing, so
    // there is no article left to enter.
    return productoId ? { productoId, cantidad } : undefined;
  },

  async prueba(id) {
    const prueba = (await leer<{ abiertas: Prueba[] }>('/pruebas')).abiertas.find((p) => p.id === id);
    if (!prueba) throw new ErrorApi('Esas prendas ya no están a prueba.');
    if (!(await hacerLugar(`las prendas de ${prueba.cliente}`))) return;
    await ponerA(prueba);
    // Of the garments on trial, only those still out are charged.
    const afuera = prueba.items.filter((prenda) => prenda.estado === 'afuera');
    cambiar((b) => dePrendas('prueba', afuera).reduce(agregar, b));
    await ponerPrecios();
  },

  async cambio(id) {
    const venta = await leer<Venta>(`/ventas/${id}`);
    if (await hacerLugar(`el cambio de la venta N.º ${venta.numero}`)) await devolverDe(venta);
  },

  async cliente(id) {
    const { cliente } = await leer<{ cliente: Cliente }>(`/clientes/${id}`);
    // If the sale is already this customer's, nothing is asked and their details are just
    // refreshed.
    if (borrador.leer().cliente?.id === id || (await hacerLugar(`a ${cliente.nombre}`)))
      await ponerCliente(cliente);
  },
};

/**
 * The cashier chooses what comes back before anything is changed, so giving up leaves both the
 * lines and the customer alone.
 */
export async function devolverDe(venta: Venta): Promise<void> {
  if (venta.anulada)
    throw new ErrorApi(`La venta N.º ${venta.numero} está anulada.`, 'No queda nada para cambiar.');
  const vuelven = await preguntar<RenglonNuevo[]>((r) => <Devolver venta={venta} {...r} />);
  if (!vuelven) return;
  await ponerA(venta);
  cambiar((b) => vuelven.reduce(agregar, b));
}

/**
 * The order of the checks decides which reason is shown: annulled, then expired, then used up. The
 * advance records the whole balance of the voucher, not just what this sale needs.
 */
export function usarVale({ codigo, activo, vence, vencido, saldoCentavos }: Vale): void {
  if (!activo) throw new ErrorApi(`El vale ${codigo} está anulado.`);
  if (vencido) throw new ErrorApi(`El vale ${codigo} venció el ${formatearDia(vence ?? '')}.`);
  if (saldoCentavos <= 0) throw new ErrorApi(`El vale ${codigo} ya se usó.`);
  const nombre = `Vale ${codigo}, de ${formatearDinero(saldoCentavos)}`;
  cambiar((b) => conAnticipo(b, { medio: 'vale', codigo, nombre, saldoCentavos }));
}

/**
 * Vouchers are never found here, since `usarVale` identifies them by `codigo` and gives no
 * `refId`.
 */
const tieneAnticipo = (medio: string, refId: number) =>
  borrador.leer().anticipos.some((a) => a.medio === medio && a.refId === refId);

/** The sale in progress may be this customer's or somebody else's. false: the cashier gave up. */
async function hacerLugar(que: string): Promise<boolean> {
  // A sale that hasn't been started is replaced by a new one, so that nothing left in it passes to
  // the paper.
  if (!estaEmpezada(borrador.leer())) {
    cambiar(borradorNuevo);
    return true;
  }
  // 'sumar' leaves the sale in place to be added to, 'aparte' puts it on hold first, and no answer
  // means that the paper isn't brought in.
  const eleccion = await preguntar<'sumar' | 'aparte'>((r) => <VentaEmpezada que={que} {...r} />);
  if (eleccion === 'aparte') await dejarEnEspera();
  return eleccion !== undefined;
}

/** The paper's customer becomes the sale's, unless it has one. */
async function ponerA(papel: {
  cliente: string | null;
  clienteId?: number | null;
  telefono?: string | null;
}) {
  const { cliente, nombre } = borrador.leer();
  // A name without a registered customer counts too and isn't overwritten.
  if (cliente || nombre) return;
  const registrado = await buscarCliente(papel.clienteId ?? null, papel.cliente);
  if (registrado) await ponerCliente(registrado);
  else cambiar((b) => ({ ...b, nombre: papel.cliente ?? undefined, telefono: papel.telefono ?? undefined }));
}
