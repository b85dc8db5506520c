/*
 * Chooses which product page to show from the address. The list and whatever opens over it are
 * loaded with this module, while the other pages are fetched when first visited.
 */
import { lazy } from 'react';
import { Route, Switch } from 'wouter';
import { Abierto } from './Abierto.tsx';
import { Productos } from './lista/Productos.tsx';

/**
 * Each lazy page needs a default export in its module and a Suspense boundary somewhere above,
 * since rendering suspends while the code arrives.
 */
const Aumento = lazy(() => import('./masivo/Aumento.tsx'));
const Borrados = lazy(() => import('./Borrados.tsx'));
const Tipicos = lazy(() => import('./Tipicos.tsx'));
const Etiquetas = lazy(() => import('@/etiquetas/Etiquetas.tsx'));
const ListaPrecios = lazy(() => import('./informes/ListaPrecios.tsx'));
const Valuacion = lazy(() => import('./informes/Valuacion.tsx'));
const Curva = lazy(() => import('./informes/Curva.tsx'));
const Categorias = lazy(() => import('@/catalogo/Categorias.tsx'));

/** The pages of their own come first. Any other address is the list, with a record or a form over it. */
export default function Pantalla() {
  // Switch renders only the first route that matches, and the one without a path matches anything.
  // A new page therefore has to go above it, or its address would show the list instead.
  return (
    <Switch>
      <Route path="/productos/aumento" component={Aumento} />
      <Route path="/productos/borrados" component={Borrados} />
      <Route path="/productos/tipicos" component={Tipicos} />
      <Route path="/productos/etiquetas" component={Etiquetas} />
      <Route path="/productos/lista-precios" component={ListaPrecios} />
      <Route path="/productos/valuacion" component={Valuacion} />
      <Route path="/productos/curva" component={Curva} />
      <Route path="/productos/categorias" component={Categorias} />
      <Route>
        <Productos />
        <Abierto />
      </Route>
    </Switch>
  );
}
