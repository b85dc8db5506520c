/*
 * Lets a price or a stock be edited inside the list. The hook remembers which cell is open and
 * gives back two functions, one that opens a cell and one that draws it as plain content, as a
 * button or as a field. The field ends in two ways: by a key, which may save and returns the
 * focus, or by losing the focus, which closes it and saves nothing. A price is saved with one
 * request, while a stock is first read again and then sent as an adjustment.
 */
import { type KeyboardEvent, type ReactNode, useState } from 'react';
import type { ResumenProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { formatearDinero } from '#shared/formato.ts';
import { type FueraDelEstante, loQueHay } from '#shared/recuentos.ts';
import { leerFicha } from '@/catalogo/leer.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { CampoCantidad, CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { formatearCantidad } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAbrir } from '../direcciones.ts';
import clases from './EnElLugar.module.css';

type Que = 'precioCentavos' | 'stock';

/** A price or a stock, changed in its own cell of the list. */
export function useEnElLugar() {
  const { puede } = useSesion();
  const abrir = useAbrir();
  // One cell at most is open. `foco` is what had the focus before the field took it.
  const [abierta, setAbierta] = useState<{ id: number; que: Que; foco: Element | null } | null>(null);

  const precio = useAccion(
    (api, p: ResumenProducto, precioCentavos: number) => api.patch(`/productos/${p.id}`, { precioCentavos }),
    { aviso: (_, p, centavos) => `${p.nombre} ahora sale ${formatearDinero(centavos)}`, deshacer: true },
  );
  const stock = useAccion(
    async (api, p: ResumenProducto, hay: number) => {
      // Taking two is enough to tell exactly one variant from none or several.
      const [unica, otra] = (await leerFicha(p.id)).variantes;
      // Another PC may have given it sizes since the list was read.
      if (!unica || otra) {
        throw new ErrorApi(
          `${p.nombre} ahora viene en talles o colores.`,
          'Abrí su ficha y cambiá el stock del que corresponda.',
        );
      }
      const ruta = `/productos/variantes/${unica.id}`;
      // The first to say it counted a shelf, and not what is on vehicles.
      const fuera = await api.get<FueraDelEstante>(`${ruta}/afuera`);
      // `sistema` comes from the record just read, as the stock in the list row may be older by
      // now.
      const contado = { contado: hay, sistema: unica.stock, movido: 0, ...fuera };
      return api.post<{ stock: number }>(`${ruta}/ajuste`, {
        stock: fuera.sinDecir ? loQueHay(contado) : hay,
      });
    },
    {
      // Tells the stock the service answered with, which may differ from the number typed when
      // `loQueHay` has worked on it.
      aviso: ({ stock }, p) => `Stock de ${p.nombre}: ${formatearCantidad(stock, p.unidad)}`,
      deshacer: true,
    },
  );

  // Going straight from one open cell to another keeps the first `foco`: by then the active
  // element is the field about to disappear, and the focus could not go back to it.
  function empezar(p: ResumenProducto, que: Que): void {
    // Which size, or why it keeps no stock, is seen in its record.
    if (que === 'stock' && (p.cantidadVariantes !== 1 || !p.controlaStock)) abrir(p.id);
    else setAbierta({ id: p.id, que, foco: abierta?.foco ?? document.activeElement });
  }

  function terminar(p: ResumenProducto, que: Que, valor: number | null): void {
    // Moving the focus also fires the field's onBlur, which closes the cell too. Both set null, so
    // closing twice does no harm.
    if (abierta?.foco instanceof HTMLElement) abierta.foco.focus();
    setAbierta(null);
    // null comes from Escape. A value equal to the current one sends nothing either, so confirming
    // an untouched price makes no request and gives no notice.
    if (valor !== null && valor !== p[que]) (que === 'stock' ? stock : precio).hacer(p, valor);
  }

  // Without permission to edit, the content is returned bare, with no button around it.
  function celda(p: ResumenProducto, que: Que, contenido: ReactNode): ReactNode {
    if (!puede('productos', 'editar')) return contenido;
    if (abierta?.id === p.id && abierta.que === que) {
      return (
        <Campo
          producto={p}
          que={que}
          alTerminar={(v) => terminar(p, que, v)}
          alDejar={() => setAbierta(null)}
        />
      );
    }
    return (
      <button
        type="button"
        className={clases.celda}
        tabIndex={-1}
        title={que === 'stock' ? 'Cambiar el stock' : 'Cambiar el precio'}
        // The focus stays where the keys work, to go back there.
        onMouseDown={(evento) => evento.preventDefault()}
        onClick={() => empezar(p, que)}
      >
        {contenido}
      </button>
    );
  }

  return { empezar, celda };
}

interface Props {
  producto: ResumenProducto;
  que: Que;
  /** null: nothing changes. */
  alTerminar(valor: number | null): void;
  /**
   * The focus went elsewhere: the cell closes without saving and without calling the focus back.
   */
  alDejar(): void;
}

function Campo({ producto, que, alTerminar, alDejar }: Props) {
  const f = useFormulario<{ valor: number | null }>({ valor: producto[que] });
  const { valor } = f.datos;
  // onBlur and onKeyDown come after the spread so that they win over any the form's field may
  // bring.
  const campo = {
    size: 'xs',
    autoFocus: true,
    error: valor === null,
    ...f.campo('valor'),
    onBlur: alDejar,
    // Tab confirms just like Enter, and its usual jump to the next control is prevented because
    // `terminar` decides where the focus goes. With the field empty both do nothing: it stays
    // open, marked as an error, until there is a value or Escape.
    onKeyDown(evento: KeyboardEvent<HTMLInputElement>) {
      if (!['Enter', 'Tab', 'Escape'].includes(evento.key)) return;
      evento.preventDefault();
      if (evento.key === 'Escape') alTerminar(null);
      else if (valor !== null) alTerminar(valor);
    },
  };
  return que === 'stock' ? (
    <CampoCantidad aria-label={`Stock de ${producto.nombre}`} unidad={producto.unidad} negativos {...campo} />
  ) : (
    <CampoDinero aria-label={`Precio de ${producto.nombre}`} {...campo} />
  );
}
