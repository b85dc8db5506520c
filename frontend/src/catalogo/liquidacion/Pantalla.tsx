/*
 * Switches between three views by address: the form of a new clearance, the detail of one, and the
 * list for whatever matches neither. The list gets active and finished clearances in one answer
 * and joins them into one table, active ones first. Opening a row or pressing F2 only changes the
 * address; the switch then draws the view that belongs to it, so the views share no state here.
 */
import { IconPlus, IconTagMinus } from '@tabler/icons-react';
import { Route, Switch, useLocation } from 'wouter';
import type { Liquidacion } from '#servidor/lib/catalogo/liquidacion.ts';
import { formatearNumero } from '#shared/formato.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { formatearFecha } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Detalle, EstadoLiquidacion } from './Detalle.tsx';
import { Nueva } from './Nueva.tsx';
import { decirCuales, decirFin } from './textos.ts';

export default function Pantalla() {
  // Switch draws the first route that matches, so "nueva" has to stand before ":id": the other way
  // round it would be read as an id, and Number('nueva') is NaN. The key mounts Detalle afresh
  // when the id changes, so nothing held for one clearance carries over to the next.
  return (
    <Switch>
      <Route path="/liquidacion/nueva" component={Nueva} />
      <Route path="/liquidacion/:id">{({ id }) => <Detalle key={id} id={Number(id)} />}</Route>
      <Route component={Liquidaciones} />
    </Switch>
  );
}

function Liquidaciones() {
  const { puede, decir } = useSesion();
  const [, ir] = useLocation();
  const consulta = useConsulta<{ activas: Liquidacion[]; terminadas: Liquidacion[] }>('/liquidacion');
  // Changes just the icon and the words of the button. Both kinds of user go to the same address,
  // so Nueva is also reached by somebody who can't edit.
  const arma = puede('temporadas', 'editar');
  return (
    <Pagina
      titulo="Liquidación"
      acciones={
        <Boton
          variant="filled"
          icono={arma ? IconPlus : undefined}
          tecla="F2"
          onClick={() => ir('/liquidacion/nueva')}
        >
          {arma ? 'Nueva liquidación' : 'Ver cómo quedaría una'}
        </Boton>
      }
    >
      <Lista
        nombre="Liquidaciones"
        conFoco
        consulta={consulta}
        filas={consulta.data && [...consulta.data.activas, ...consulta.data.terminadas]}
        clave={(l) => l.id}
        alAbrir={(l) => ir(`/liquidacion/${l.id}`)}
        columnas={[
          { titulo: 'Liquidación', celda: (l) => <Doble detalle={decirCuales(l)}>{l.nombre}</Doble> },
          { titulo: decir('{Productos}'), ancho: 6, numero: true, celda: (l) => formatearNumero(l.cantidad) },
          { titulo: 'Empezó', ancho: 7.5, prescindible: true, celda: (l) => formatearFecha(l.inicio) },
          { titulo: 'Fin', ancho: 12, celda: decirFin },
          { titulo: 'Estado', ancho: 7.5, celda: (l) => <EstadoLiquidacion {...l} /> },
        ]}
        vacio={
          <Vacio
            icono={IconTagMinus}
            titulo="Todavía no hubo ninguna liquidación"
            texto={decir(
              'Una liquidación baja de una vez el precio de lo que lleva tiempo sin venderse, o de los {productos} que elijas. Al terminar, cada uno vuelve a su precio. Empezá con F2.',
            )}
          />
        }
      />
    </Pagina>
  );
}
