import { lazy } from 'react';
import { Route, Switch } from 'wouter';
import { Productos } from './lista/Productos.tsx';

const Etiquetas = lazy(() => import('../etiquetas/Pantalla.tsx'));
const Categorias = lazy(() => import('@/catalogo/Categorias.tsx'));

/** The pages of their own come first. Any other address is the list, with a record or a form over it. */
export default function Pantalla() {
  return (
    <Switch>
      <Route path="/productos/etiquetas" component={Etiquetas} />
      <Route path="/productos/categorias" component={Categorias} />
      <Route>
        <Productos />
      </Route>
    </Switch>
  );
}
