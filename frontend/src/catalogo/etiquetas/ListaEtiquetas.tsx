/*
 * Shows the batch of labels waiting to be printed and lets the person add to it, change its counts
 * or empty it. The rows come from the parent, while the number of copies is read from the shared
 * lote cell by variant id, so the two meet only through varianteId. Products picked by name or
 * reader go through leerElegido and then agregarUno; the new prices go straight to
 * agregarVariantes. Edits to a row build a new Map with the helpers of lote.ts and put it in the
 * cell, which gives the counts back to this component through useCelda.
 */
import { Group, Text } from '@mantine/core';
import { IconTag, IconTags } from '@tabler/icons-react';
import type { Etiqueta } from '#servidor/lib/catalogo/etiquetas.ts';
import { formatearNumero, juntar } from '#shared/formato.ts';
import { ElegirProducto } from '@/catalogo/ElegirProducto.tsx';
import { leerElegido } from '@/catalogo/leer.ts';
import { type Consulta, useConsulta } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { avisar, avisarFalla } from '@/nucleo/componentes/Avisos.tsx';
import { Boton, QuitarFila } from '@/nucleo/componentes/Boton.tsx';
import { CampoCantidad } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { cantidadEnColumna } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { agregarUno, agregarVariantes, lote, PRECIO_NUEVO } from './armado.ts';
import { conCopias, conVariantes, segunStock, sinVariante } from './lote.ts';

interface Props {
  etiquetas: readonly Etiqueta[] | undefined;
  consulta: Consulta<unknown>;
}

/** What is going to be printed, and the ways of adding to it. */
export function ListaEtiquetas({ etiquetas, consulta }: Props) {
  // decir words the title of the product column, so it can differ from one session to another.
  const { decir } = useSesion();
  const copias = useCelda(lote);
  // Until the answer arrives there is no data: the empty list keeps the F2 button disabled and its
  // count at 0.
  const pendientes = useConsulta<number[]>(PRECIO_NUEVO).data ?? [];

  // A row whose variant is not in the batch counts as 0 copies, so a list that is briefly ahead of
  // or behind the cell still renders.
  const copiasDe = (e: Etiqueta) => copias.get(e.varianteId) ?? 0;
  // The floor is for the minus key: at 0 copies it asks for -1 and gets 0. A count of 0 keeps the
  // variant in the batch, so its row can be raised again; only quitar takes the entry out.
  const cambiar = (e: Etiqueta, cuantas: number) =>
    lote.poner(conCopias(copias, e.varianteId, Math.max(0, cuantas)));
  const quitar = (e: Etiqueta) => lote.poner(sinVariante(copias, e.varianteId));
  function vaciar(): void {
    lote.poner(new Map());
    // The undo puts back the very map this render was holding. That works because changes to a
    // batch build a new Map and leave the old one as it was.
    avisar('Se vació la lista', { deshacer: () => lote.poner(copias) });
  }

  return (
    <Lista
      nombre="Etiquetas para imprimir"
      consulta={consulta}
      filas={etiquetas}
      clave={(e) => e.varianteId}
      barra={
        <>
          <ElegirProducto
            conLector
            autoFocus
            data-autofocus
            flex="1 1 10rem"
            conCantidad
            alElegir={({ id }, buscado, cuantas) =>
              leerElegido(id, buscado).then((leido) => agregarUno(leido, cuantas), avisarFalla)
            }
          />
          <Boton
            icono={IconTags}
            tecla="F2"
            disabled={pendientes.length === 0}
            onClick={() => agregarVariantes(pendientes)}
          >
            Precios nuevos · {formatearNumero(pendientes.length)}
          </Boton>
        </>
      }
      columnas={[
        {
          titulo: decir('{Producto}'),
          celda: (e) => (
            <Doble entero detalle={juntar(e.talle, e.color, e.codigo ?? 'Sin código')}>
              {e.nombre}
            </Doble>
          ),
        },
        {
          titulo: 'Precio',
          ancho: 8.5,
          numero: true,
          prescindible: true,
          // A price of 0 is spelled out in orange, since Precio in papel.tsx prints no figure for
          // it.
          celda: (e) =>
            e.precioCentavos > 0 ? (
              <Dinero centavos={e.precioCentavos} />
            ) : (
              <Text span inherit c="orange">
                Sin precio
              </Text>
            ),
        },
        {
          titulo: 'Stock',
          ancho: 6,
          numero: true,
          prescindible: true,
          celda: (e) => cantidadEnColumna(e.stock, e.unidad),
        },
        {
          titulo: 'Etiquetas',
          ancho: 7.5,
          // Zero is handed over as null so that the field looks empty and shows its placeholder.
          // The way back mirrors it: a cleared field gives null, which becomes 0 copies and not a
          // removal. The remove button is out of the tab order, so Tab goes from one quantity to
          // the next.
          celda: (e) => (
            <Group gap="0.25rem" wrap="nowrap">
              <CampoCantidad
                size="xs"
                aria-label={`Etiquetas de ${e.nombre}`}
                placeholder="0"
                maxLength={4}
                valor={copiasDe(e) || null}
                alCambiar={(cuantas) => cambiar(e, cuantas ?? 0)}
              />
              <QuitarFila titulo="Quitar" tabIndex={-1} onClick={() => quitar(e)} />
            </Group>
          ),
        },
      ]}
      teclas={{
        Delete: quitar,
        '+': (e) => cambiar(e, copiasDe(e) + 1),
        '-': (e) => cambiar(e, copiasDe(e) - 1),
      }}
      pie={
        <Group gap="0.375rem">
          <Boton size="compact-sm" onClick={() => lote.poner(conVariantes(new Map(), [...copias.keys()]))}>
            Una de cada
          </Boton>
          <Boton size="compact-sm" onClick={() => lote.poner(segunStock(etiquetas ?? []))}>
            Tantas como hay
          </Boton>
          <Boton size="compact-sm" onClick={vaciar}>
            Vaciar
          </Boton>
        </Group>
      }
      vacio={
        <Vacio
          icono={IconTag}
          titulo="Elegí qué etiquetar"
          texto="Pasá el lector, buscá por nombre, o traé con «Precios nuevos» todo lo que cambió de precio o nunca tuvo etiqueta."
        />
      }
    />
  );
}
