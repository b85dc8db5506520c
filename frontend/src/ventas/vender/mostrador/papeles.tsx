import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import type { VentaEnEspera } from '#servidor/lib/ventas/mostrador.ts';
import type { ArticuloTraido } from '@/nucleo/alMostrador.ts';
import { ErrorApi, ErrorSinConexion, sinConexion } from '@/nucleo/api/cliente.ts';
import { agregar, borradorNuevo, esBorrador, estaEmpezada, type RenglonNuevo } from '../cuentas/borrador.ts';
import { Devolver } from '../dialogos/Devolver.tsx';
import { VentaEmpezada } from '../dialogos/VentaEmpezada.tsx';
import { PASOS, type Traido } from '../pasos.ts';
import { ponerCliente, ponerClienteDe, ponerPrecios } from './alDia.ts';
import { leer, preguntar } from './cola.ts';
import { dejarEnEspera, retomar } from './espera.ts';
import { borrador, cambiar } from './estado.ts';

/** What a sale takes over from the areas' papers, from earlier sales and from a customer. All of it runs in its turn. */

const PAPELES = PASOS.flatMap(({ papel }) => papel ?? []);

/** The names that the till's address may carry. */
export const ORIGENES = [...PAPELES.map(({ origen }) => origen), 'cambio', 'cancelacion', 'cliente'];

/** Gives the article that still has to be entered as any other is, if the paper names one. */
export async function traerDe(origen: string, id: number): Promise<ArticuloTraido | undefined> {
  if (origen === 'cambio' || origen === 'cancelacion') return traerCambio(id, origen === 'cancelacion');
  if (origen === 'cliente') return traerCliente(id);
  const papel = PAPELES.find((uno) => uno.origen === origen);
  const loTiene = (venta: unknown) => esBorrador(venta) && papel?.enLaVenta?.(venta).includes(id);
  if (papel?.enLaVenta && !loTiene(borrador.leer()) && !sinConexion.leer()) {
    // Charged twice over, it would stay on hold for ever.
    const enEspera = (await leer<VentaEnEspera[]>('/ventas/espera')).find(
      ({ datos, cajaSinConexion }) => !cajaSinConexion && loTiene(datos),
    );
    if (enEspera && !(await retomar(enEspera))) return undefined;
  }
  const traido = await papel?.leer(id, borrador.leer());
  return traido && ponerPapel(traido);
}

export async function ponerPapel(papel: Traido): Promise<ArticuloTraido | undefined> {
  if (!(await hacerLugar(papel.que, papel.de, papel.lugar))) return undefined;
  await ponerA(papel.de);
  cambiar(papel.poner);
  await ponerPrecios();
  return papel.articulo?.(borrador.leer());
}

export const SIN_CAMBIOS = new ErrorSinConexion(
  'Sin conexión con la PC principal no se pueden hacer cambios.',
);

/** Never from a register's copy, whose latest ids will be those of other sales. */
export async function leerParaCambio(id: number): Promise<Venta> {
  return leer<Venta>(`/ventas/${id}`).finally(() => {
    if (sinConexion.leer()) throw SIN_CAMBIOS;
  });
}

async function traerCambio(id: number, cancela: boolean): Promise<undefined> {
  const venta = await leerParaCambio(id);
  if (await hacerLugar(`el cambio de la venta N.º ${venta.numero}`, venta)) await devolverDe(venta, cancela);
}

async function traerCliente(id: number): Promise<undefined> {
  const { cliente } = await leer<{ cliente: Cliente }>(`/clientes/${id}`);
  if (
    borrador.leer().cliente?.id === id ||
    (await hacerLugar(`a ${cliente.nombre}`, { cliente: cliente.nombre }))
  )
    await ponerCliente(cliente);
}

/** `cancela`: what is still to be delivered of its work. */
export async function devolverDe(venta: Venta, cancela = false): Promise<void> {
  if (venta.provisoria) throw SIN_CAMBIOS;
  if (venta.anulada)
    throw new ErrorApi(`La venta N.º ${venta.numero} está anulada.`, 'No queda nada para cambiar.');
  const vuelven = await preguntar<RenglonNuevo[]>((r) => <Devolver venta={venta} cancela={cancela} {...r} />);
  if (!vuelven) return;
  await ponerA(venta);
  cambiar((b) => vuelven.reduce(agregar, b));
  for (const { alDevolver } of PASOS) cambiar((b) => ({ ...b, ...alDevolver?.(venta, b) }));
}

/** The sale in progress may be this customer's or somebody else's. false: the cashier gave up. */
async function hacerLugar(que: string, { cliente }: Traido['de'], lugar?: Traido['lugar']): Promise<boolean> {
  if (!estaEmpezada(borrador.leer())) {
    // Whoever was chosen may have come for what names nobody.
    if (cliente) cambiar(borradorNuevo);
    return true;
  }
  const eleccion = lugar ?? (await preguntar<'sumar' | 'aparte'>((r) => <VentaEmpezada que={que} {...r} />));
  if (eleccion === 'aparte') await dejarEnEspera();
  return eleccion !== undefined;
}

/** The paper's customer becomes the sale's, unless it has one. */
async function ponerA(papel: Traido['de']) {
  const { cliente, nombre } = borrador.leer();
  if (!cliente && !nombre) await ponerClienteDe(papel);
}
