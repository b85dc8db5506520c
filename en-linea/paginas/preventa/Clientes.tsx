/*
 * Shows the customers to visit, and the page of each one with debt, prices, visiting days and last
 * order. The list comes from one of three groups or, once something is typed, from a search over
 * all customers. List and page share Visita, which sums up today's visit from the unfinished
 * draft, the messages on this phone and the shop's last order. Choosing a customer navigates by
 * `clave`, which Preventa resolves again into a customer.
 */
import { type ReactNode, useMemo, useState } from 'react';
import {
  dentroDe,
  fechaLocalISO,
  formatearDinero,
  formatearFecha,
  formatearImporte,
  formatearPrecio,
  juntar,
} from '#shared/formato.ts';
import { DIAS_DE_VISITA } from '#shared/preventa.ts';
import { leerBorrador } from '../comun/borrador.ts';
import { Buscador, buscadorDe, ListaLarga } from '../comun/campos.tsx';
import type { Situacion } from '../comun/envios.ts';
import { ir } from '../comun/navegacion.ts';
import { Pantalla } from '../comun/Pantalla.tsx';
import { Bloque, Dato, Insignia, Llamar, Opciones, Vacio } from '../comun/piezas.tsx';
import { useEnviosDelComercio } from '../comun/useTelefono.ts';
import {
  type BorradorDePedido,
  borradorDe,
  type Catalogo,
  type Cliente,
  calcularPedido,
  decirRenglon,
  esPedidoDe,
} from './catalogo.ts';

const GRUPOS = {
  hoy: {
    nombre: 'Hoy',
    // A customer made on this phone stays under today until the shop lists them, whatever their
    // days. For the others getDay() gives 1 on Monday, the same count that ClienteNuevo stores.
    es: ({ dias, nuevo }: Cliente) => Boolean(nuevo) || dias.includes(new Date().getDay()),
    vacio: 'Hoy no te toca visitar a nadie. Buscá al cliente, o mirá en Míos o en Todos.',
  },
  mios: {
    nombre: 'Míos',
    // Customers made on this phone pass too, since clientesDe gives them `m: 1`.
    es: ({ m }: Cliente) => m === 1,
    vacio: 'Todavía no tenés clientes asignados. Mirá en Todos.',
  },
  todos: { nombre: 'Todos', es: () => true, vacio: 'Todavía no hay clientes. Cargá el primero.' },
};

/** Whoever comes back from a customer finds the list as it was left. */
let ultimoGrupo: keyof typeof GRUPOS = 'hoy';

export function Clientes({
  catalogo,
  clientes,
  solapas,
}: {
  catalogo: Catalogo;
  clientes: Cliente[];
  solapas: ReactNode;
}) {
  // Opening a customer unmounts this list, so the group starts from the module variable, which
  // each choice updates along with the state. The typed text has no such copy and comes back
  // empty.
  const [grupo, setGrupo] = useState(ultimoGrupo);
  const [escrito, setEscrito] = useState('');
  // Name, code, address and zone can all be searched. The search is built again only when the
  // customers change, not on each key.
  const buscar = useMemo(() => buscadorDe(clientes, ({ n, cod, d, z }) => juntar(n, cod, d, z)), [clientes]);
  // Typing leaves the group aside, so a customer outside today's round can be found from any of
  // them. Text of spaces alone counts as nothing typed.
  const filas = escrito.trim() ? buscar(escrito) : clientes.filter(GRUPOS[grupo].es);
  return (
    <Pantalla primera titulo={catalogo.comercio || 'Preventa'} subtitulo={catalogo.persona} pie={solapas}>
      <div className="buscar">
        <Buscador etiqueta="Buscar un cliente" valor={escrito} cambiar={setEscrito} />
        <button type="button" aria-label="Cliente nuevo" onClick={() => ir('nuevo')}>
          Nuevo
        </button>
      </div>
      {!escrito.trim() && (
        <Opciones
          etiqueta="Qué clientes"
          opciones={(['hoy', 'mios', 'todos'] as const).map((cual) => [cual, GRUPOS[cual].nombre] as const)}
          elegidas={[grupo]}
          elegir={(otro) => setGrupo((ultimoGrupo = otro))}
        />
      )}
      {filas.length === 0 && (
        <Vacio>{escrito.trim() ? 'No hay ningún cliente así.' : GRUPOS[grupo].vacio}</Vacio>
      )}
      <ListaLarga
        key={grupo + escrito}
        filas={filas}
        fila={(cliente) => (
          <li key={cliente.clave} className="toca">
            <button type="button" onClick={() => ir('cliente', cliente.clave)}>
              <Dato que={<b>{cliente.n}</b>} detalle={juntar(cliente.d, cliente.z)}>
                {cliente.deuda > 0 && (
                  <>
                    <small>Debe</small>
                    {formatearPrecio(cliente.deuda)}
                  </>
                )}
              </Dato>
              <Visita catalogo={catalogo} cliente={cliente} />
            </button>
          </li>
        )}
      />
    </Pantalla>
  );
}

export function Ficha({ catalogo, cliente }: { catalogo: Catalogo; cliente: Cliente }) {
  const { clave, n, cod, d, z, t, dias, deuda, tope, l, ult, sf, su, nuevo } = cliente;
  // With both flags set it reads "la foto y la ubicación", with neither it is empty and the button
  // offers a change instead.
  const falta = [sf && 'la foto', su && 'la ubicación'].filter(Boolean).join(' y ');
  // The last order run through today's catalogue: lines whose article is gone drop out, and the
  // block is hidden if none remain. Only names and quantities are shown, not this total.
  const ultimo = calcularPedido(
    catalogo,
    ult?.items.map(({ v, c }) => ({ varianteId: v, cantidad: c })) ?? [],
    l,
  );
  const tomar = (
    <button type="button" className="principal" onClick={() => ir('pedido', clave)}>
      {empezado(catalogo, cliente) ? 'Seguir con el pedido' : 'Tomar un pedido'}
    </button>
  );
  // A negative debt is money in the customer's favour, so the heading changes. A null `tope` means
  // no limit and shows no row, whereas 0 is a real limit that any debt exceeds; owing exactly the
  // limit raises no badge.
  return (
    <Pantalla titulo={n} subtitulo={juntar(cod && `Cliente ${cod}`, z)} pie={tomar}>
      <Visita catalogo={catalogo} cliente={cliente} />
      <Bloque titulo={deuda < 0 ? 'Tiene a favor' : 'Debe'}>
        <p className="total">{formatearImporte(deuda)}</p>
        {tope !== null && deuda > tope && <Insignia texto="Pasó su tope" tono="mal" />}
        {tope !== null && <Dato que="Tope">{formatearDinero(tope)}</Dato>}
        <Dato que="Precios">{catalogo.listas.find(({ id }) => id === l)?.nombre ?? 'Generales'}</Dato>
      </Bloque>
      {(d || t || dias.length > 0) && (
        <Bloque titulo="El local">
          <p>{juntar(d, t)}</p>
          {dias.length > 0 && (
            <Dato que="Días de visita">{dias.map((dia) => DIAS_DE_VISITA[dia - 1]).join(', ')}</Dato>
          )}
          <Llamar telefono={t} />
        </Bloque>
      )}
      {!nuevo && (
        <button type="button" onClick={() => ir('local', clave)}>
          {falta ? `Cargar ${falta}` : 'Cambiar la foto o la ubicación'}
        </button>
      )}
      {ult && ultimo.renglones.length > 0 && (
        <Bloque titulo={`Último pedido, del ${formatearFecha(ult.f)}`}>
          <p className="escrito">{ultimo.renglones.map(decirRenglon).join('\n')}</p>
        </Bloque>
      )}
    </Pantalla>
  );
}

/** How today's visit stands. */
function Visita({ catalogo, cliente }: { catalogo: Catalogo; cliente: Cliente }) {
  const envios = useEnviosDelComercio();
  // The shop's last order alone would miss one that is still waiting on this phone, so the
  // creation dates of the messages count as well.
  const fechas = [
    cliente.ult?.f,
    ...envios.filter((envio) => esPedidoDe(envio, cliente)).map(({ creado }) => creado),
  ];
  // The order is the priority, as the first case that holds wins: a new customer who ordered today
  // and has another order begun shows "Pedido sin terminar". When none holds, nothing is drawn.
  const casos: [unknown, Situacion][] = [
    [empezado(catalogo, cliente), { texto: 'Pedido sin terminar', tono: 'espera' }],
    [
      fechas.some((fecha) => fecha && fechaLocalISO(new Date(fecha)) === dentroDe(0)),
      { texto: 'Ya pidió hoy', tono: 'bien' },
    ],
    [cliente.nuevo, { texto: 'Nuevo', tono: 'neutro' }],
  ];
  const situacion = casos.find(([es]) => es)?.[1];
  return situacion && <Insignia {...situacion} />;
}

/**
 * Reads the draft under the same key that Pedido writes to. Quantities set back to 0 remain in the
 * draft as lines, so having lines is not enough: one must be above 0. No draft at all gives false.
 */
function empezado({ comercio }: Catalogo, cliente: Cliente): boolean {
  return (
    leerBorrador<BorradorDePedido>(comercio, borradorDe(cliente))?.items.some(
      ({ cantidad }) => cantidad > 0,
    ) ?? false
  );
}
