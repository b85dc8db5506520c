/*
 * Routes the addresses under /listas to their screens; those with a supplier's id go through
 * ConLista, which finds the list first.
 */
import { Route, Switch } from 'wouter';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Buscar } from './Buscar.tsx';
import { Cambios } from './Cambios.tsx';
import { Cargar } from './Cargar.tsx';
import { ConLista } from './ConLista.tsx';
import { Listas } from './Listas.tsx';
import { Renglones } from './Renglones.tsx';

/** A list goes by its supplier's id: only the newest is ever shown. */
export default function Pantalla() {
  const { puede, tiene } = useSesion();
  // Switch takes the first match, so the fixed addresses stand before :id. Without the permission,
  // "cargar" is read as an id and ConLista finds no supplier for it.
  return (
    <Switch>
      {puede('listas_proveedor', 'editar') && <Route path="/listas/cargar" component={Cargar} />}
      {tiene('comparar_proveedores') && <Route path="/listas/buscar" component={Buscar} />}
      <Route path="/listas/:id/cambios">{({ id }) => <ConLista id={id} Vista={Cambios} />}</Route>
      <Route path="/listas/:id">{({ id }) => <ConLista id={id} Vista={Renglones} />}</Route>
      <Route component={Listas} />
    </Switch>
  );
}
