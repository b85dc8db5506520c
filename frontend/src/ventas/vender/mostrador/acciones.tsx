import type { Tecla } from '#servidor/lib/ventas/mostrador.ts';
import type { Articulo } from '@/catalogo/articulos.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { avisarSinDevolver } from '@/ventas/mercadoPago/forma.tsx';
import {
  actualYLosSuyos,
  agregar,
  borradorNuevo,
  cambiarRenglon,
  estaEmpezada,
  quitarActual,
  type RenglonNuevo,
  reglaDelRenglon,
  renglonActual,
} from '../cuentas/borrador.ts';
import { deArticulo } from '../cuentas/renglones.ts';
import { FormularioRenglon } from '../dialogos/FormularioRenglon.tsx';
import { preguntarEnOrden } from './adelantadas.ts';
import { editar, enOrden, preguntar } from './cola.ts';
import { entrar } from './entradas.tsx';
import { dejarEnEspera } from './espera.ts';
import { borrador, cambiar } from './estado.ts';
import { traerDe } from './papeles.tsx';
import { leerSinTicket } from './tarifas.ts';

/** What the till's keys do to the sale. Each waits for the scans before it, which decide the line it means. */

export function cambiarActual(): void {
  preguntarEnOrden(async () => {
    const renglon = renglonActual(borrador.leer());
    if (!renglon) return;
    const { trabado } = reglaDelRenglon(renglon);
    if (trabado)
      return avisar(`Este renglón se cambia en ${trabado}.`, {
        detalle: 'Acá podés hacerle un descuento a toda la venta.',
      });
    const cambiado = await preguntar<RenglonNuevo>((r) => <FormularioRenglon renglon={renglon} {...r} />);
    if (cambiado) cambiar((b) => cambiarRenglon(b, renglon.clave, cambiado));
  });
}

export function quitarRenglonActual(): void {
  enOrden(() => {
    const { id } = borrador.leer();
    const renglon = renglonActual(borrador.leer());
    if (!renglon) return;
    const quitados: RenglonNuevo[] = actualYLosSuyos(borrador.leer()).map(({ clave: _, ...r }) => r);
    cambiar(quitarActual);
    avisar(`Quitaste ${reglaDelRenglon(renglon).trabado ?? renglon.nombre}`, {
      deshacer: () => editar((b) => (b.id === id ? quitados.reduce(agregar, b) : b)),
    });
  });
}

export function vaciar(): void {
  enOrden(() => {
    const vaciada = borrador.leer();
    cambiar(borradorNuevo);
    const recuperar = async () => {
      await dejarEnEspera();
      cambiar(() => vaciada);
    };
    if (estaEmpezada(vaciada)) avisar('Se canceló la venta', { deshacer: () => enOrden(recuperar) });
    avisarSinDevolver(vaciada.pagos);
  });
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

export function devolverSinTicket(articulo: Articulo): void {
  enOrden(async () => {
    const vuelve = {
      ...(await leerSinTicket(articulo.variante.id)),
      stock: undefined,
      origen: { tipo: 'sinTicket' },
    } as const;
    cambiar((b) => agregar(b, { ...deArticulo(articulo, null, 1), ...vuelve }));
  }, 'entrada');
}
