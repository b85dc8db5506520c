import type { VentaEnEspera } from '#servidor/lib/ventas/mostrador.ts';
import { api, comoRechazo, quedoEnDuda } from '@/nucleo/api/cliente.ts';
import { refrescar } from '@/nucleo/api/consultas.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { type Borrador, borradorNuevo, esBorrador, estaEmpezada } from '../cuentas/borrador.ts';
import { PASOS } from '../pasos.ts';
import { sigueEnPie } from './alDia.ts';
import { borrador, cambiar, multiplo } from './estado.ts';

/** Sales on hold. A sale leaves the counter only once the service has it. Both run in their turn. */

export const nombreDe = ({ cliente, nombre, renglones }: Borrador) =>
  cliente?.nombre ?? nombre ?? renglones[0]?.nombre;

export async function dejarEnEspera(nombre?: string): Promise<void> {
  const datos = borrador.leer();
  if (!estaEmpezada(datos)) return;
  multiplo.poner(undefined);
  if (datos.deEstaCaja) {
    cambiar(borradorNuevo);
    return avisar('Esa venta sigue esperando en Varias cajas', { detalle: 'Retomala desde ahí, con Alt+C.' });
  }
  await api.post('/ventas/espera', { nombre: nombre || nombreDe(datos), datos });
  for (const pasos of PASOS) pasos.alDejarEnEspera?.(datos);
  cambiar(borradorNuevo);
  avisar('La venta quedó en espera');
  refrescar();
}

/** The sale in progress takes its place on hold. false: it can't be charged, and the cashier was told. */
export async function retomar(enEspera: VentaEnEspera): Promise<boolean> {
  await dejarEnEspera();
  const { datos } = await api
    .post<Pick<VentaEnEspera, 'datos'>>(`/ventas/espera/${enEspera.id}/retomar`)
    .catch((error) => {
      // The service may have let go of it before its answer got lost, and then the list's copy is the only one.
      if (comoRechazo(error).estado === 0 || quedoEnDuda(error)) return enEspera;
      throw error;
    })
    .finally(refrescar);
  if (!esBorrador(datos)) {
    avisar('Esa venta es de otra versión y no se pudo abrir.', { falla: true });
    return false;
  }
  cambiar(() => datos);
  return sigueEnPie();
}
