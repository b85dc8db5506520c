/*
 * Asks which article something in a store is, and hands the answer to the action that the caller
 * gives. The choice can come from the general picker or, when the product is known, from the list
 * of its sizes; both write the same state, so the last one wins. Nothing is sent until the dialog
 * is submitted.
 */
import { Text } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { NOMBRE_TIENDA, type Tienda } from '#shared/tiendas.ts';
import type { Articulo } from '@/catalogo/articulos.ts';
import { ElegirArticulo, FaltaTalle } from '@/catalogo/ElegirProducto.tsx';
import type { ErrorApi } from '@/nucleo/api/cliente.ts';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { decir } from '@/nucleo/sesion/sesion.ts';

interface Props {
  tienda: Tienda;
  /** As the store has them. */
  nombre: string;
  sku: string | null;
  /** The product that it is, where only its size is missing. */
  productoId?: number | null;
  /** Its button. */
  texto: string;
  accion: { hacer(varianteId: number): unknown; ocupada: boolean; error: ErrorApi | null };
  pie?: ReactNode;
  alCerrar(): void;
  children?: ReactNode;
}

/** Which of the shop's articles a store's listing, or a line of its order, is. */
export function QueArticuloEs(props: Props) {
  const { tienda, nombre, sku, productoId, texto, accion, pie, alCerrar, children } = props;
  const [articulo, setArticulo] = useState<Articulo>();
  return (
    <Dialogo
      titulo={decir('¿Qué {producto} es?')}
      ancho={38}
      pie={pie}
      alCerrar={alCerrar}
      enviar={{
        ...accion,
        texto,
        // Must come after the spread, since it replaces the action's own `hacer` and keeps its
        // `ocupada` and `error`. Submitting with no article chosen sends nothing; otherwise only
        // the variant's id goes out.
        hacer: () => articulo && accion.hacer(articulo.variante.id),
      }}
    >
      <Text size="sm">
        En {NOMBRE_TIENDA[tienda]}: <b>{nombre}</b>
        {sku && ` · SKU ${sku}`}
      </Text>
      <ElegirArticulo
        label="En tu comercio"
        required
        conLector
        yaSeSabe={{ nombre }}
        elegido={articulo?.nombre}
        alElegir={setArticulo}
        alQuitar={() => setArticulo(undefined)}
      />
      {children}
      {productoId && <FaltaTalle productoId={productoId} buscado={nombre} alElegir={setArticulo} />}
    </Dialogo>
  );
}
