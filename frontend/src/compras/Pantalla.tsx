/*
 * Chooses the page for an address of the purchases section. `Switch` renders the first route that
 * matches, so the one without a path has to stay last.
 */
import { Route, Switch } from 'wouter';
import { CargarCompra } from '@/compras/carga/CargarCompra.tsx';
import { NuevoPedido } from '@/compras/carga/NuevoPedido.tsx';
import { Sugerido } from '@/compras/sugerido/Sugerido.tsx';
import { diferido } from '@/nucleo/componentes/diferido.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Compras } from './Compras.tsx';

/**
 * The dynamic import keeps this page's code in a chunk of its own.
 */
const DesdeArchivo = diferido(() => import('@/compras/archivo/DesdeArchivo.tsx'));

/** The pages of their own come first. Any other address is the list, with a purchase over it. */
export default function Pantalla() {
  const { puede, tiene } = useSesion();
  // Without this permission the three routes don't exist, and their addresses fall through to the
  // list.
  const carga = puede('proveedores', 'editar');
  return (
    <Switch>
      {carga && <Route path="/compras/nueva" component={CargarCompra} />}
      {carga && <Route path="/compras/pedido" component={NuevoPedido} />}
      {carga && <Route path="/compras/archivo" component={DesdeArchivo} />}
      {tiene('pedido_sugerido') && <Route path="/compras/sugerido" component={Sugerido} />}
      <Route component={Compras} />
    </Switch>
  );
}
