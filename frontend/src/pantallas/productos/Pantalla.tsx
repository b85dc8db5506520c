import { Route, Switch } from 'wouter';
import { Productos } from './lista/Productos.tsx';

/** The pages of their own come first. Any other address is the list, with a record or a form over it. */
export default function Pantalla() {
  return (
    <Switch>
      <Route>
        <Productos />
      </Route>
    </Switch>
  );
}
