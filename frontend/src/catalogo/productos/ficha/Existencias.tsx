/*
 * Draws the stock of a product per size and colour and per expiry lot, and opens the dialogs that
 * change it. A single piece of state decides what the adjusting dialog works on, and the grid, the
 * button and the lots all feed it. Without the right to edit, or for a deleted product, the same
 * figures appear with no way to act on them, because the callbacks are passed as undefined. Lots
 * also depend on the expiry module being on.
 */
import { Badge, Group, Text } from '@mantine/core';
import { useState } from 'react';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import type { LoteQueQueda } from '#servidor/lib/catalogo/vencimientos.ts';
import { dentroDe, formatearDia, formatearNumero } from '#shared/formato.ts';
import { etiquetaVariante, ordenarColores, ordenarTalles } from '#shared/productos.ts';
import type { Variante } from '@/catalogo/articulos.ts';
import { Grilla } from '@/catalogo/Grilla.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { formatearCantidad } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Seccion } from '../Seccion.tsx';
import { decirVencimiento } from '../vencimiento.ts';
import { AgregarLote, AjustarStock } from './CambiarStock.tsx';

type Props = { producto: FichaProducto };

/** The stock by size and colour and by expiry day, and the ways to put it right. */
export function Existencias({ producto }: Props) {
  const { puede, tiene } = useSesion();
  // A deleted product stays readable, but its stock can no longer be changed from here.
  const edita = puede('productos', 'editar') && producto.activo;
  // Null means no dialog. A variant alone opens a plain adjustment, and a variant with vencido
  // opens it for writing off that lot.
  const [ajuste, setAjuste] = useState<{ variante: Variante; vencido?: LoteQueQueda } | null>(null);
  const [sumandoLote, setSumandoLote] = useState(false);
  const { variantes, lotes } = producto;
  // Set only when there is exactly one variant, so one button can adjust it without asking which.
  // With several, the choice is made by pressing a number in the grid.
  const unica = variantes.length === 1 ? variantes[0] : undefined;
  const conLotes = tiene('vencimientos');

  return (
    <>
      {variantes.some((v) => v.talle || v.color) && (
        <Seccion titulo="Talles y colores">
          <Talles producto={producto} alElegir={edita ? (variante) => setAjuste({ variante }) : undefined} />
        </Seccion>
      )}
      {edita && (unica || conLotes) && (
        <Group gap="xs">
          {unica && (
            <Boton size="xs" tecla="F4" onClick={() => setAjuste({ variante: unica })}>
              Ajustar el stock
            </Boton>
          )}
          {conLotes && (
            <Boton size="xs" tecla="F6" onClick={() => setSumandoLote(true)}>
              Sumar con vencimiento
            </Boton>
          )}
        </Group>
      )}
      {conLotes && lotes.length > 0 && (
        <Seccion titulo="Vencimientos">
          {variantes.map((variante) => (
            <Lotes
              key={variante.id}
              producto={producto}
              variante={variante}
              alDarDeBaja={edita ? (vencido) => setAjuste({ variante, vencido }) : undefined}
            />
          ))}
          <Text size="xs" c="dimmed">
            Lo que quedaría supone que sale primero lo que vence antes.
          </Text>
        </Seccion>
      )}
      {ajuste && <AjustarStock producto={producto} {...ajuste} alCerrar={() => setAjuste(null)} />}
      {sumandoLote && <AgregarLote producto={producto} alCerrar={() => setSumandoLote(false)} />}
    </>
  );
}

/**
 * A grid of sizes against colours. When alElegir is missing the numbers are plain text, and the
 * hint below the grid goes too.
 */
function Talles({ producto, alElegir }: Props & { alElegir?(variante: Variante): void }) {
  // Also what is owed to the shelves since before it came in sizes.
  const variantes = producto.variantes.filter((v) => v.talle || v.color || v.stock !== 0);
  // The distinct values along one side of the grid. Variants S red, S blue and M red give S and M
  // for sizes, red and blue for colours. A missing size or colour becomes an empty string, which
  // celda has to match in the same way or that variant would find no cell.
  const lado = (cual: 'talle' | 'color') => [...new Set(variantes.map((v) => v[cual] ?? ''))];

  function celda(talle: string, color: string) {
    const variante = variantes.find((v) => (v.talle ?? '') === talle && (v.color ?? '') === color);
    // Not every pairing exists: in that example M blue has no variant, so its cell stays empty
    // instead of showing 0.
    if (!variante) return null;
    const stock = formatearNumero(variante.stock);
    // Negative stock is red and zero is dimmed. Anything above zero has no colour, and that
    // absence also gives the button its heavier weight.
    const c = variante.stock < 0 ? 'red' : variante.stock === 0 ? 'dimmed' : undefined;
    if (!alElegir) {
      return (
        <Text span inherit c={c}>
          {stock}
        </Text>
      );
    }
    return (
      <Boton
        size="compact-md"
        fz="sm"
        fullWidth
        c={c}
        fw={c ? 400 : 600}
        aria-label={`${etiquetaVariante('Ajustar', talle, color)}: hay ${stock}`}
        onClick={() => alElegir(variante)}
      >
        {stock}
      </Boton>
    );
  }

  return (
    <>
      <Grilla
        nombre="Stock de cada talle y color"
        talles={ordenarTalles(lado('talle'))}
        colores={ordenarColores(lado('color'))}
        celda={celda}
      />
      {alElegir && (
        <Text size="xs" c="dimmed">
          Elegí un número para ajustar ese stock.
        </Text>
      )}
    </>
  );
}

/**
 * Leaving out alDarDeBaja makes the list read-only.
 */
interface PropsLotes extends Props {
  variante: Variante;
  alDarDeBaja?(lote: LoteQueQueda): void;
}

/**
 * One row per lot of this variant. The product carries the lots of all its variants in one list,
 * so they are filtered here, and a variant without lots draws nothing.
 */
function Lotes({ producto, variante, alDarDeBaja }: PropsLotes) {
  const lotes = producto.lotes.filter((lote) => lote.varianteId === variante.id);
  return lotes.map((lote) => {
    // The colour does two jobs: a lot without one gets no write-off button, and the badge uses it
    // only while something of the lot remains, turning grey after that.
    const { texto, color } = decirVencimiento(lote.vencimiento, dentroDe(0));
    const dia = formatearDia(lote.vencimiento);
    const { queda } = lote;
    // Tells a lot written off in full from one presumed sold. With 10 received and 10 in salieron
    // it was written off; with 10 received, 4 in salieron and queda at 0, the rest is only
    // supposed to have gone, hence the conditional wording.
    const seTiro = lote.salieron >= lote.cantidad;
    const salieron = seTiro ? 'ya se dieron de baja' : 'ya habrían salido';
    // What remains wins over both endings, which are used only once queda is down to 0 or less.
    const resto = queda > 0 ? `quedarían ${formatearCantidad(queda, producto.unidad)}` : salieron;
    const entraron = `Entraron ${formatearCantidad(lote.cantidad, producto.unidad)}, ${resto}`;
    return (
      <Group key={lote.id} gap="xs" mih="1.625rem">
        <Text size="sm" flex={1} c={queda > 0 ? undefined : 'dimmed'}>
          {etiquetaVariante(entraron, variante.talle, variante.color)}
        </Text>
        {alDarDeBaja && color && !seTiro && variante.stock > 0 && (
          <Boton
            size="compact-xs"
            variant="subtle"
            aria-label={`Dar de baja lo que vence el ${dia}`}
            onClick={() => alDarDeBaja(lote)}
          >
            Dar de baja
          </Boton>
        )}
        <Badge color={(queda > 0 && color) || 'gray'}>{texto}</Badge>
      </Group>
    );
  });
}
