/*
 * Leads to the birthdays, the import or, for other paths, the customer list. That list takes its
 * columns from what the shop uses, and the buttons above it depend in part on what the user may
 * do. The rows are left to ListaClientes. The birthday count and the points setting come from
 * queries of their own, so the page appears without them at first.
 */
import { IconCake, IconGift, IconUsers } from '@tabler/icons-react';
import { Route, Switch, useLocation } from 'wouter';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { formatearNumero } from '#shared/formato.ts';
import { CON_CUENTA } from '#shared/funciones/grupos.ts';
import { Importar } from '@/catalogo/importar/entrada.tsx';
import { ListaClientes, NuevoCliente } from '@/clientes/ListaClientes.tsx';
import { SaldoCliente } from '@/clientes/SaldoCliente.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import type { Columna } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { haceCuanto } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Cumpleanos, useCumpleanos } from './Cumpleanos.tsx';
import { useConfigFrecuentes } from './config.ts';

export default function Frecuentes() {
  // Switch takes the first route that matches. The one without a path matches anything, so it has
  // to stay last.
  return (
    <Switch>
      <Route path="/frecuentes/cumpleanos" component={Cumpleanos} />
      <Route path="/frecuentes/importar">
        <Importar que="clientes" base="/frecuentes" />
      </Route>
      <Route component={Clientes} />
    </Switch>
  );
}

function Clientes() {
  const { puede, tiene } = useSesion();
  const [, ir] = useLocation();
  // It is 0 until the query answers, and the button shows the number only above 0. The Cumpleanos
  // page takes 20 as the most the service lists, so a 20 here may stand for more.
  const cumplen = useCumpleanos().data?.length ?? 0;
  // Comparing with true turns missing settings into false, which the type of columnas accepts;
  // undefined would not fit.
  const conPuntos = useConfigFrecuentes()?.puntos.activo === true;
  // Columns that depend on a condition are written with &&, so one that does not apply stays in
  // the array as false and ListaClientes receives it that way.
  const columnas: (Columna<Cliente> | false)[] = [
    {
      titulo: 'Última compra',
      orden: 'compra',
      ancho: 9,
      // Without a purchase there is no date to count from, so haceCuanto is skipped and the cell
      // stays blank.
      celda: (c) => c.ultimaCompra && haceCuanto(c.ultimaCompra),
    },
    {
      titulo: 'Compras',
      orden: 'compras',
      ancho: 6.5,
      numero: true,
      prescindible: true,
      celda: (c) => formatearNumero(c.compras),
    },
    conPuntos && { titulo: 'Puntos', ancho: 6, numero: true, celda: (c) => formatearNumero(c.puntos) },
    tiene('variantes') && {
      titulo: 'Talle',
      ancho: 6,
      numero: true,
      prescindible: true,
      celda: (c) => c.talle,
    },
    tiene(...CON_CUENTA) && {
      titulo: 'Saldo',
      orden: 'saldo',
      ancho: 9.5,
      numero: true,
      // The column depends on CON_CUENTA alone. The Datos tab of the record is wider: it also
      // shows any balance other than zero.
      celda: (c) => <SaldoCliente cliente={c} />,
    },
  ];
  return (
    <Pagina
      titulo="Clientes"
      acciones={
        <>
          <Boton icono={IconCake} onClick={() => ir('/frecuentes/cumpleanos')}>
            Cumpleaños{cumplen > 0 && ` · ${cumplen}`}
          </Boton>
          {puede('configuracion', 'editar') && (
            <Boton icono={IconGift} onClick={() => ir('/configuracion/frecuentes')}>
              Beneficios
            </Boton>
          )}
          <NuevoCliente />
        </>
      }
    >
      <ListaClientes
        base="/frecuentes"
        columnas={columnas}
        vacio={
          <Vacio
            icono={IconUsers}
            titulo="Todavía no hay clientes"
            texto="Agregá con F2 a los que siempre vuelven. Si los elegís al vender, acá vas a ver qué compra cada uno."
          />
        }
      />
    </Pagina>
  );
}
