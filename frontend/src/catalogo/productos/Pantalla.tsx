/*
 * Maps the addresses under /productos to their pages. A page with an address of its own replaces
 * the list, while the last route has no path and so takes the rest, drawing the list and, next to
 * it, whatever Abierto reads from the same address.
 */
import { Route, Switch } from 'wouter';
import { Importar } from '@/catalogo/importar/entrada.tsx';
import { diferido } from '@/nucleo/componentes/diferido.tsx';
import { Abierto } from './Abierto.tsx';
import { Productos } from './lista/Productos.tsx';

/**
 * Each import() sits inside a function, so loading this module doesn't load the pages with it.
 */
const Aumento = diferido(() => import('./masivo/Aumento.tsx'));
const Borrados = diferido(() => import('./Borrados.tsx'));
const Tipicos = diferido(() => import('./Tipicos.tsx'));
const Etiquetas = diferido(() => import('@/catalogo/etiquetas/Etiquetas.tsx'));
const ListaPrecios = diferido(() => import('./informes/ListaPrecios.tsx'));
const Valuacion = diferido(() => import('./informes/Valuacion.tsx'));
const Curva = diferido(() => import('./informes/Curva.tsx'));
const Categorias = diferido(() => import('@/catalogo/Categorias.tsx'));

/** The pages of their own come first. Any other address is the list, with a record or a form over it. */
export default function Pantalla() {
  // The order matters: the route without a path matches everything, so a page placed after it
  // would never be drawn. "borrados" would then reach Abierto as a product's id, and
  // Number('borrados') is NaN.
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
      <Route path="/productos/importar">
        <Importar que="productos" base="/productos" />
      </Route>
      <Route>
        <Productos />
        <Abierto />
      </Route>
    </Switch>
  );
}
