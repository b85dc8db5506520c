/*
 * Decides from the address what to draw over the product list: nothing, the form of a new product,
 * or one product's record or edit form. The permission to edit is checked here, before either form
 * is chosen. An existing product is read by id first, and the record or the form gets the result.
 */
import { useRoute, useSearchParams } from 'wouter';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Leida } from '@/nucleo/componentes/Ficha.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAbrir } from './direcciones.ts';
import { FichaDeProducto } from './ficha/FichaDeProducto.tsx';
import { EditarProducto, NuevoProducto } from './formulario/Formulario.tsx';

/** What the address opens over the list: a product's record, its form, or the form of a new one. */
export function Abierto() {
  const edita = useSesion().puede('productos', 'editar');
  // useRoute gives null parameters when the address doesn't match, as with plain /productos; the
  // empty object then leaves que undefined and nothing is drawn.
  const { que, accion } = useRoute('/productos/:que/:accion?')[1] ?? {};
  const [con] = useSearchParams();
  if (que === undefined) return null;
  if (que === 'nuevo') {
    return (
      edita && <NuevoProducto codigo={con.get('codigo')} inicial={{ nombre: con.get('nombre') ?? '' }} />
    );
  }
  // Without the permission, /productos/12/editar falls back to the plain record of 12. The key
  // mounts everything afresh for another product.
  return <Producto key={que} id={Number(que)} editando={edita && accion === 'editar'} />;
}

function Producto({ id, editando }: { id: number; editando: boolean }) {
  const { decir } = useSesion();
  const abrir = useAbrir();
  return (
    <Leida
      consulta={useConsulta<FichaProducto>(`/productos/${id}`)}
      titulo={decir('{Producto}')}
      alCerrar={() => abrir()}
    >
      {(producto) =>
        editando ? <EditarProducto producto={producto} /> : <FichaDeProducto producto={producto} />
      }
    </Leida>
  );
}
