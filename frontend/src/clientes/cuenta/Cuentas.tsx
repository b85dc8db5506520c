/*
 * Routes everything under the base address of the given words: reminders, summaries of the month,
 * import and, for the rest, the debtors. `Deudores` puts the figures of `Cifras` above
 * `ListaClientes`, to which it gives the columns, the footer's total and the empty text. The
 * figures make their own query of those who owe, so searching in the list doesn't alter them,
 * while the footer's total follows the rows on show.
 */
import { IconNotebook } from '@tabler/icons-react';
import { Route, Switch, useLocation } from 'wouter';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { sumarPor } from '#shared/tablas.ts';
import { Importar } from '@/catalogo/importar/entrada.tsx';
import { puedeCuenta } from '@/clientes/direccion.ts';
import { ListaClientes, MAXIMO_CLIENTES, NuevoCliente } from '@/clientes/ListaClientes.tsx';
import { SaldoCliente } from '@/clientes/SaldoCliente.tsx';
import { pasaSuTope } from '@/clientes/saldo.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Cifra, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import type { Columna } from '@/nucleo/componentes/Lista.tsx';
import { Columnas, Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCuantos, haceCuanto } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import clases from './Cuentas.module.css';
import type { Palabras } from './palabras.ts';
import { Recordatorios, useRecordatorios } from './Recordatorios.tsx';
import { ResumenesDelMes } from './ResumenesDelMes.tsx';

/** The whole screen of what customers owe, in the words of one kind of business. */
export function Cuentas({ palabras }: { palabras: Palabras }) {
  // `Switch` takes the first route that matches, and the last one has no path, so it gets whatever
  // is left, a customer's id included. Placed earlier, it would hide the others and
  // `recordatorios` would be read as an id.
  return (
    <Switch>
      <Route path={`${palabras.base}/recordatorios`}>
        <Recordatorios palabras={palabras} />
      </Route>
      <Route path={`${palabras.base}/resumenes`}>
        <ResumenesDelMes palabras={palabras} />
      </Route>
      <Route path={`${palabras.base}/importar`}>
        <Importar que="clientes" base={palabras.base} />
      </Route>
      <Route>
        <Deudores palabras={palabras} />
      </Route>
    </Switch>
  );
}

function Deudores({ palabras }: { palabras: Palabras }) {
  const { base } = palabras;
  const sesion = useSesion();
  const [, ir] = useLocation();
  const recordatorios = useRecordatorios().data;
  // With the notice turned off, or before the data arrives, this is 0 and the button carries no
  // number.
  const porRecordar = recordatorios?.config.activo ? recordatorios.lista.length : 0;
  // Saving a new customer goes to their id under `base`. That address still falls in this route,
  // so the list stays on screen and opens the record itself.
  return (
    <Pagina
      titulo={palabras.titulo}
      acciones={
        <>
          {puedeCuenta(sesion) && (
            <>
              <Boton onClick={() => ir(`${base}/recordatorios`)}>
                Recordatorios{porRecordar > 0 && ` · ${porRecordar}`}
              </Boton>
              <Boton onClick={() => ir(`${base}/resumenes`)}>Resúmenes</Boton>
            </>
          )}
          <NuevoCliente alGuardar={({ id }) => ir(`${base}/${id}`)} />
        </>
      }
    >
      <Cifras palabras={palabras} />
      <ListaClientes
        base={base}
        deudores={palabras.deudores}
        columnas={[
          ...COLUMNAS,
          {
            titulo: palabras.deuda,
            orden: 'saldo',
            ancho: 10,
            numero: true,
            celda: (c) => <SaldoCliente cliente={c} />,
          },
        ]}
        resumir={(clientes) => (
          <span>
            Deben <Dinero centavos={deudaDe(clientes)} fw={650} />
          </span>
        )}
        vacio={<Vacio icono={IconNotebook} titulo={palabras.nadieDebe} texto={palabras.comoEmpezar} />}
      />
    </Pagina>
  );
}

/**
 * These go between the name, which the list puts first, and the balance, which `Deudores` adds
 * because its title depends on `palabras`. Both dates are guarded, so `haceCuanto` isn't called
 * without one.
 */
const COLUMNAS: readonly Columna<Cliente>[] = [
  { titulo: 'Debe desde', ancho: 8, celda: (c) => c.debeDesde && haceCuanto(c.debeDesde) },
  {
    titulo: 'Último movimiento',
    orden: 'movimiento',
    ancho: 10,
    prescindible: true,
    celda: (c) => c.ultimoMovimiento && haceCuanto(c.ultimoMovimiento),
  },
  {
    titulo: 'Tope',
    ancho: 9,
    numero: true,
    prescindible: true,
    // Null means no limit and leaves the cell without an amount. A limit of 0 is still a limit, so
    // the comparison is with null and not by truthiness.
    celda: (c) => c.topeCentavos !== null && <Dinero centavos={c.topeCentavos} c="dimmed" />,
  },
];

/** What one customer has in their favour doesn't lower what another owes. */
const deudaDe = (clientes: readonly Cliente[]) => sumarPor(clientes, (c) => Math.max(0, c.saldoCentavos));

function Cifras({ palabras }: { palabras: Palabras }) {
  // An empty list stands in while the answer is on its way, and the check below then draws
  // nothing.
  const deudores = useConsulta<Cliente[]>('/clientes', { conDeuda: true }).data ?? [];
  // The longest standing debt goes first. Comparing dates as text works as long as they are
  // written year first. `toSorted` gives a new array, where `sort` would reorder the query's own
  // data in place.
  const [masVieja] = deudores.toSorted((a, b) => (a.debeDesde ?? '').localeCompare(b.debeDesde ?? ''));
  if (!masVieja?.debeDesde) return null;
  const pasados = deudores.filter(pasaSuTope);
  // 500 rows may be a list cut short, so the total is then said to be of those who owe most. With
  // 499 it is taken as complete and the detail is a plain count.
  const entre =
    deudores.length < MAXIMO_CLIENTES
      ? formatearCuantos(deudores.length, 'cliente')
      : `Sólo los ${MAXIMO_CLIENTES} que más deben`;
  // The last figure names the first customer past their limit and counts the others: with three,
  // the name is followed by ' y 2 más', and with one it stands alone. With none, 0 is falsy and
  // 'Ninguno' takes its place.
  return (
    <div className={clases.cifras}>
      <Columnas>
        <Cifra titulo={palabras.total} detalle={entre}>
          <Dinero centavos={deudaDe(deudores)} />
        </Cifra>
        <Cifra titulo="La deuda más vieja" detalle={masVieja.nombre}>
          {haceCuanto(masVieja.debeDesde)}
        </Cifra>
        <Cifra
          titulo="Pasaron su tope"
          color={pasados.length > 0 ? 'red' : undefined}
          detalle={pasados[0] && pasados[0].nombre + (pasados[1] ? ` y ${pasados.length - 1} más` : '')}
        >
          {pasados.length || 'Ninguno'}
        </Cifra>
      </Columnas>
    </div>
  );
}
