/*
 * Chooses the screen for each address of the stock counts: the differences, one count, or else the
 * list. A single count is read here and handed down already loaded, so the screens below can rely
 * on having it.
 */
import { Route, Switch } from 'wouter';
import type { DetalleRecuento } from '#servidor/lib/catalogo/recuentos/ficha.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { SinDatos } from '@/nucleo/componentes/Estados.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Conteo } from './Conteo.tsx';
import { Diferencias } from './Diferencias.tsx';
import { LeerFoto } from './LeerFoto.tsx';
import { PasarHoja } from './PasarHoja.tsx';
import { Recuentos } from './Recuentos.tsx';

export default function Pantalla() {
  // `Switch` takes the first route that matches, so the differences go before `:id`, which would
  // match that word too and turn it into NaN. The key gives each count a fresh component, with no
  // state carried over from another.
  return (
    <Switch>
      <Route path="/recuento/diferencias" component={Diferencias} />
      <Route path="/recuento/:id/:paso?">
        {({ id, paso }) => <UnRecuento key={id} id={Number(id)} paso={paso} />}
      </Route>
      <Route component={Recuentos} />
    </Switch>
  );
}

function UnRecuento({ id, paso }: { id: number; paso: string | undefined }) {
  const { puede } = useSesion();
  const consulta = useConsulta<DetalleRecuento>(`/recuentos/${id}`);
  const recuento = consulta.data;
  if (!recuento) {
    return (
      <Pagina titulo="Control de stock" volver="/recuento">
        <SinDatos consulta={consulta} />
      </Pagina>
    );
  }
  // A closed count, or a person who may not edit, ends up in `Conteo` even if the address asks for
  // a step.
  const seCuenta = recuento.estado === 'abierto' && puede('productos', 'editar');
  if (seCuenta && paso === 'hoja') return <PasarHoja recuento={recuento} />;
  if (seCuenta && paso === 'foto') return <LeerFoto recuento={recuento} />;
  return <Conteo recuento={recuento} seCuenta={seCuenta} />;
}
