/*
 * Takes what is typed at the counter and turns it into an entry for the sale. Text is searched
 * after a short pause, and choosing a result sends its product id. Enter doesn't wait for a search
 * that is behind: it sends the text itself. With the field empty, the arrows move the current line
 * of the sale.
 */
import { useDebouncedValue, useWindowEvent } from '@mantine/hooks';
import { IconBarcode } from '@tabler/icons-react';
import { type KeyboardEvent, memo, useRef, useState } from 'react';
import type { ListaProductos } from '#servidor/lib/catalogo/productos/lista.ts';
import { opcionesDeProductos } from '@/catalogo/ElegirProducto.tsx';
import { conVeces, sacarVeces } from '@/catalogo/veces.tsx';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Elegir, type Opcion } from '@/nucleo/componentes/Elegir.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { capaDeArriba } from '@/nucleo/teclado/capas.tsx';
import { PAUSA_MAXIMA_MS } from '@/nucleo/teclado/rafaga.ts';
import { moverActual } from './cuentas/borrador.ts';
import { editar } from './mostrador/cola.ts';
import { type Entrada, entrar } from './mostrador/entradas.tsx';
import { multiplo } from './mostrador/estado.ts';
import { mirarMenos } from './mostrador/trasMenos.tsx';

const PASOS: Readonly<Record<string, 1 | -1>> = { ArrowDown: 1, ArrowUp: -1 };

/** Where everything typed goes: a name, a code, or "3*" for the next article. While it is empty, the keys are the sale's. */
export const Busqueda = memo(() => {
  const { decir } = useSesion();
  const campo = useRef<HTMLInputElement>(null);
  const veces = useCelda(multiplo);
  const [escrito, setEscrito] = useState('');
  const codigo = escrito.trim();
  // The first keys of a scan pass through here, and so does a quantity: searching them would hold up the scan.
  const [quieto] = useDebouncedValue(codigo, PAUSA_MAXIMA_MS);
  // Up to three digits or separators, or a number with a decimal mark, are taken for a quantity:
  // "12" and "1,5" aren't searched, "1234" is. An emptied field stops the search at once, without
  // waiting for the pause.
  const q = codigo && !/^[\d.,]{0,3}$|^\d*[.,]\d*$/.test(quieto) ? quieto : '';
  const consulta = useConsulta<ListaProductos>(
    q ? '/productos' : null,
    { q, limite: 20 },
    { conservar: true, sinMemoria: true },
  );
  // True whenever the results don't answer the text on show. With "remera" typed and "remer"
  // searched they are behind, and so they are for "12", which isn't searched.
  const atrasadas = q !== codigo || consulta.isPending || consulta.isPlaceholderData;

  // Typing with the focus elsewhere brings it to the field on keydown, early enough for that same
  // character to land there. Only a single visible character counts, and only with no layer open
  // above the screen.
  useWindowEvent('keydown', ({ key, ctrlKey, altKey, defaultPrevented }) => {
    if (!escrito && !veces) mirarMenos(key);
    const escribe = /^\S$/.test(key) && !ctrlKey && !altKey && !defaultPrevented;
    if (escribe && capaDeArriba() === 0) campo.current?.focus();
  });

  function tomar(entrada: Entrada): void {
    // Emptied first, ready for the next scan. The constant codigo still holds this render's text
    // for the line below.
    setEscrito('');
    entrar({ codigo, ...entrada });
  }

  // Digits alone are sent as a code with buscar false, while anything else, such as "remera azul",
  // may be searched for.
  const tomarSinMirar = () => tomar({ buscar: !/^\d+$/.test(codigo) });

  function alPulsar(evento: KeyboardEvent): void {
    const { key } = evento;
    const paso = PASOS[key];
    // The search forgives a wrong key, which in a barcode would sell another article.
    const esCodigo = /^\d{8,}$/.test(codigo);
    // This handler runs in the capture phase, before the list sees the key. Enter on current
    // results for a name falls to the return below, and the list picks its option.
    if (codigo && key === 'Enter' && (atrasadas || esCodigo)) tomarSinMirar();
    else if (!codigo && paso) editar((b) => moverActual(b, paso));
    else return;
    evento.preventDefault();
    evento.stopPropagation();
  }

  const opciones: Opcion[] = [
    ...opcionesDeProductos(consulta.data, ({ id }) => tomar({ productoId: id })),
    {
      clave: 'nuevo',
      titulo: `Vender «${codigo}»`,
      detalle: 'No está cargado: le ponés el precio ahora',
      // No product id and no buscar: only the typed text goes on.
      elegir: () => tomar({}),
    },
  ];
  const ayuda = decir('Pasá el lector o escribí el {producto}');
  return (
    <div onKeyDownCapture={alPulsar}>
      <Elegir
        ref={campo}
        size="md"
        autoFocus
        data-autofocus
        data-buscador
        data-cede={escrito ? undefined : '+-'}
        aria-label={ayuda}
        placeholder={ayuda}
        leftSection={<IconBarcode size="1.375rem" aria-hidden />}
        {...conVeces(veces, multiplo.poner)}
        buscado={escrito}
        alBuscar={(texto) => setEscrito(sacarVeces(texto, multiplo.poner).trimStart())}
        opciones={consulta.error ? [] : opciones}
        atrasadas={atrasadas}
        alApurarse={tomarSinMirar}
        falla={consulta.error}
        callado={!q || consulta.isPending}
      />
    </div>
  );
});
