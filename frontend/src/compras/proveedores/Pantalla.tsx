import { IconCircleCheck, IconTruck } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { Route, Switch, useLocation, useRoute, useSearchParams } from 'wouter';
import type { CuentaProveedor } from '#servidor/lib/compras/cuentas.ts';
import type { ProveedorListado } from '#servidor/lib/compras/proveedores.ts';
import { dentroDe, formatearDia, formatearDinero } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { BotonImportar, Importar } from '@/catalogo/importar/entrada.tsx';
import { direccion } from '@/nucleo/api/cliente.ts';
import { type Consulta, useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide, Exportar, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton, BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { type Recorte, type Recortes, useRecorte } from '@/nucleo/componentes/vistas.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useProveedores } from './ElegirProveedor.tsx';
import { FichaProveedor } from './FichaProveedor.tsx';
import { FormularioProveedor } from './FormularioProveedor.tsx';
import { Saldo } from './saldo.tsx';

/**
 * The import route has to come first: `Switch` takes the first match, and the route without a path
 * matches everything, after which `importar` would be read as a supplier's id.
 */
export default function Pantalla() {
  return (
    <Switch>
      <Route path="/proveedores/importar">
        <Importar que="proveedores" base="/proveedores" />
      </Route>
      <Route component={Proveedores} />
    </Switch>
  );
}

/** All suppliers, or with `?ver=a-pagar` the accounts that aren't even; the address may open one over either. */
function Proveedores() {
  const edita = useSesion().puede('proveedores', 'editar');
  const [, ir] = useLocation();
  const [, abierto] = useRoute('/proveedores/:id');
  // Any other value counts as null, so an address with an unknown view shows all suppliers.
  const ver = useSearchParams()[0].get('ver') === 'a-pagar' ? 'a-pagar' : null;
  const [buscado, buscar] = useState('');
  /** With the name that it was looked for by. */
  const [creando, crear] = useState<string>();
  // Takes the view along, so closing the card leads back to the same list: from the accounts,
  // supplier 7 opens at `/proveedores/7?ver=a-pagar`.
  const abrir = (id: number) => ir(direccion(`/proveedores/${id}`, { ver }));
  const verLista = (cual: typeof ver) => ir(direccion('/proveedores', { ver: cual }));

  // The path is null while all suppliers are shown, since only the other view draws on the
  // accounts.
  const cuentas = useConsulta<CuentaProveedor[]>(ver && '/compras/cuentas');
  // `RECORTES` stands further down as a constant; that works because it is read when the component
  // renders, after the module has loaded.
  const recorte = useRecorte(RECORTES, `${ver} ${buscado}`);
  const aPagar = recorte.recortar(cuentas.data)?.filter((c) => coincide(buscado, c.nombre, c.telefono));
  const consulta = useProveedores();
  // Searches more fields than the accounts do, which are matched by name and phone only: a CUIT
  // finds its supplier in this view and not in the other.
  const filas = consulta.data?.filter((p) =>
    coincide(buscado, p.nombre, p.codigo, p.cuit, p.contacto, p.telefono),
  );

  // Spread whole into either view. The export picks both its path and its rows by `ver`, so the
  // two must change together or it would send ids of one kind to the other's address.
  const lista = {
    buscado,
    abrir,
    barra: (
      <>
        <Buscador valor={buscado} alCambiar={buscar} ayuda="Buscar un proveedor" />
        <Filtros
          nombre="Mostrar"
          valor={ver}
          alCambiar={verLista}
          opciones={[
            { valor: null, titulo: 'Todos' },
            { valor: 'a-pagar', titulo: 'A pagar' },
          ]}
        />
      </>
    ),
    mas: (
      <>
        <Exportar
          camino={ver ? '/compras/cuentas/exportar' : '/proveedores/exportar'}
          solo={
            ver
              ? recorte.ids(aPagar, (c) => c.proveedorId, cuentas.data)
              : recorte.ids(filas, (p) => p.id, consulta.data)
          }
        />
        <BotonImportar que="proveedores" base="/proveedores" />
      </>
    ),
  };
  // The card's key is the id, so going straight from one supplier to another mounts a fresh card,
  // without a dialog or purchase left open from the first. `creando` is compared with undefined
  // because a form without a starting name has to open too.
  return (
    <Pagina
      titulo="Proveedores"
      acciones={edita && <BotonNuevo onClick={() => crear('')}>Nuevo proveedor</BotonNuevo>}
    >
      {ver ? (
        <APagar {...lista} consulta={cuentas} recorte={recorte} filas={aPagar} />
      ) : (
        <Todos {...lista} consulta={consulta} filas={filas} crear={edita && crear} />
      )}
      {abierto && <FichaProveedor key={abierto.id} id={Number(abierto.id)} alCerrar={() => verLista(ver)} />}
      {creando !== undefined && <FormularioProveedor nombre={creando} alCerrar={() => crear(undefined)} />}
    </Pagina>
  );
}

interface PropsLista {
  buscado: string;
  barra: ReactNode;
  mas: ReactNode;
  abrir(id: number): void;
}

/**
 * A balance in the shop's favour counts as 0 instead of lowering the debt: 150000, -20000 and 0
 * add up to 150000, not 130000.
 */
const deuda = (cuentas: readonly { saldoCentavos: number }[]) =>
  `Debés ${formatearDinero(sumarPor(cuentas, (c) => Math.max(0, c.saldoCentavos)))}`;

interface PropsTodos extends PropsLista {
  consulta: Consulta<ProveedorListado[]>;
  /**
   * Undefined until the list has loaded, which also holds back the footer with its count and debt.
   */
  filas: ProveedorListado[] | undefined;
  /**
   * False without the edit right, which takes the button off the empty list.
   */
  crear: ((nombre: string) => void) | false;
}

function Todos({ buscado, barra, mas, abrir, consulta, filas, crear }: PropsTodos) {
  const { decir } = useSesion();
  // Built on each render, as one title goes through the session's `decir`. The accounts' columns
  // need nothing from the session and stand outside their component.
  const columnas: Columna<ProveedorListado>[] = [
    { titulo: 'N.º', ancho: 5.5, celda: (p) => p.codigo },
    { titulo: 'Nombre', celda: (p) => <Doble detalle={p.contacto}>{p.nombre}</Doble> },
    { titulo: 'Teléfono', ancho: 9.5, prescindible: true, celda: (p) => p.telefono },
    { titulo: decir('{Productos}'), ancho: 6.5, numero: true, prescindible: true, celda: (p) => p.productos },
    { titulo: 'CUIT', ancho: 9.5, prescindible: true, celda: (p) => p.cuit },
    { titulo: 'Le debés', ancho: 9.5, numero: true, celda: (p) => <Saldo centavos={p.saldoCentavos} /> },
  ];
  // Without rows, the search text decides what is said: after a search `crear` is handed on to the
  // message, otherwise there is an invitation to add the first one.
  return (
    <Lista
      nombre="Proveedores"
      consulta={consulta}
      filas={filas}
      filtro={buscado}
      clave={(p) => p.id}
      columnas={columnas}
      barra={barra}
      mas={mas}
      pie={
        filas && (
          <>
            <span>{filas.length === 1 ? '1 proveedor' : `${filas.length} proveedores`}</span>
            <span>{deuda(filas)}</span>
          </>
        )
      }
      alAbrir={(p) => abrir(p.id)}
      vacio={
        buscado ? (
          <SinHallazgos buscado={buscado} alAgregar={crear} />
        ) : (
          <Vacio
            icono={IconTruck}
            titulo="Todavía no cargaste ningún proveedor"
            texto="Cargá a quiénes les comprás, para hacerles pedidos y saber cuánto les debés."
          >
            {crear && <Boton onClick={() => crear('')}>Nuevo proveedor</Boton>}
          </Vacio>
        )
      }
    />
  );
}

const COLUMNAS_A_PAGAR: readonly Columna<CuentaProveedor>[] = [
  { titulo: 'Proveedor', celda: (c) => <Doble detalle={c.telefono}>{c.nombre}</Doble> },
  { titulo: 'Próximo vencimiento', ancho: 11, celda: (c) => c.proximoVence && formatearDia(c.proximoVence) },
  {
    titulo: 'Vencido',
    ancho: 9.5,
    numero: true,
    // Draws nothing at 0, so the red amounts stand out as the only ones in the column.
    celda: (c) => c.vencidoCentavos > 0 && <Dinero centavos={c.vencidoCentavos} c="red" fw={600} />,
  },
  { titulo: 'Le debés', ancho: 9.5, numero: true, celda: (c) => <Saldo centavos={c.saldoCentavos} /> },
];

/**
 * Each entry is a label and its test. The second has no lower limit, so a due date already past
 * passes as well, and an account without a date never does. `dentroDe(7)` is worked out at each
 * test, so a page left open overnight doesn't keep yesterday's limit.
 */
const RECORTES: Recortes<CuentaProveedor> = {
  vencidos: ['Sólo con pagos vencidos', (c) => c.vencidoCentavos > 0],
  semana: ['Vencen en 7 días', (c) => c.proximoVence !== null && c.proximoVence <= dentroDe(7)],
};

interface PropsAPagar extends PropsLista {
  consulta: Consulta<CuentaProveedor[]>;
  recorte: Recorte<CuentaProveedor>;
  filas: CuentaProveedor[] | undefined;
}

function APagar({ buscado, barra, mas, abrir, consulta, recorte, filas }: PropsAPagar) {
  // Summed over the filtered rows, like the debt beside it, so the footer follows the search and
  // the chosen cut.
  const vencido = sumarPor(filas ?? [], (c) => c.vencidoCentavos);
  return (
    <Lista
      nombre="A pagar"
      consulta={consulta}
      filas={filas}
      filtro={buscado}
      clave={(c) => c.proveedorId}
      recorte={recorte}
      columnas={COLUMNAS_A_PAGAR}
      barra={barra}
      mas={mas}
      pie={
        <>
          <span>{vencido > 0 ? `Vencido: ${formatearDinero(vencido)}` : 'No hay nada vencido'}</span>
          <span>{deuda(filas ?? [])}</span>
        </>
      }
      alAbrir={(c) => abrir(c.proveedorId)}
      vacio={
        buscado ? (
          <SinHallazgos
            buscado={buscado}
            texto="Acá están los que tienen algo a pagar. Los demás, en «Todos»."
          />
        ) : (
          <Vacio
            icono={IconCircleCheck}
            color="green"
            titulo="No le debés a nadie"
            texto="Lo que dejes a pagar al cargar una compra aparece acá, con su vencimiento."
          />
        )
      }
    />
  );
}
