import { Text } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { NOMBRE_TIENDA, type Tienda } from '#shared/tiendas.ts';
import type { Articulo } from '@/catalogo/articulos.ts';
import { ElegirArticulo } from '@/catalogo/ElegirProducto.tsx';
import type { ErrorApi } from '@/nucleo/api/cliente.ts';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { decir } from '@/nucleo/sesion/sesion.ts';

interface Props {
  tienda: Tienda;
  /** As the store has them. */
  nombre: string;
  sku: string | null;
  /** Its button. */
  texto: string;
  accion: { hacer(varianteId: number): unknown; ocupada: boolean; error: ErrorApi | null };
  pie?: ReactNode;
  alCerrar(): void;
  children?: ReactNode;
}

/** Which of the shop's articles a store's listing, or a line of its order, is. */
export function QueArticuloEs({ tienda, nombre, sku, texto, accion, pie, alCerrar, children }: Props) {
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
    </Dialogo>
  );
}
