/*
 * Manages the returnable containers: the list, adding one, and a sheet to rename or retire it and
 * see who holds it. Envases keeps just the id of the open container and finds its data in the list
 * query, which FichaEnvase then receives as a prop. The sheet asks separately for the holders, and
 * only for users who may see customers. Retiring a container does not delete it: it flips activo,
 * and the same action brings it back.
 */
import { Text } from '@mantine/core';
import { IconBottle, IconRestore } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { Envase, Tenedor } from '#servidor/lib/distribucion/envases.ts';
import { TOPE_DE_LISTA } from '#shared/distribuidora.ts';
import { formatearNumero } from '#shared/formato.ts';
import { direccionCliente } from '@/clientes/direccion.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton, BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { BotonCambiar, BotonQuitar, Ficha } from '@/nucleo/componentes/Ficha.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Nombrar } from '@/nucleo/componentes/Nombres.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { decirTopeDeLista, formatearCuantos } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/** The kinds of container, how many are out and who holds them. */
export default function Envases() {
  const { puede, decir } = useSesion();
  const consulta = useConsulta<Envase[]>('/envases', { todos: true });
  // Three situations in one value: null is closed, "nuevo" opens the form to add, and a number is
  // the id of the container whose sheet is open.
  const [abierto, abrir] = useState<number | 'nuevo' | null>(null);
  // Looked up at each render instead of keeping the clicked row, so the sheet follows the list
  // when its data changes. Neither null nor "nuevo" equals an id, so both leave this undefined and
  // no sheet is drawn.
  const envase = consulta.data?.find((e) => e.id === abierto);
  return (
    <>
      <Tarjeta
        titulo="Envases retornables"
        ayuda={decir(
          'En la ficha de cada {producto} decís qué envase lleva, y cada venta se los anota al cliente.',
        )}
        acciones={
          puede('productos', 'editar') && (
            <BotonNuevo onClick={() => abrir('nuevo')}>Agregar un envase</BotonNuevo>
          )
        }
      />
      <Lista
        nombre="Envases"
        consulta={consulta}
        filas={consulta.data}
        clave={(e) => e.id}
        columnas={COLUMNAS}
        alAbrir={(e) => abrir(e.id)}
        vacio={
          <Vacio
            icono={IconBottle}
            titulo="Todavía no hay envases"
            texto="Agregá los que prestás: cajones, botellas, bidones."
          />
        }
      />
      {abierto === 'nuevo' && (
        <Nombrar
          titulo="Agregar un envase"
          deshacer
          guardar={(api, nombre) => api.post('/envases', { nombre })}
          alCerrar={() => abrir(null)}
        />
      )}
      {envase && <FichaEnvase envase={envase} alCerrar={() => abrir(null)} />}
    </>
  );
}

/**
 * The number in brackets appears only when a unit does not carry exactly one container: porUnidad
 * 1 gives "Agua", while 0.5 or 12 adds the formatted figure after the name. No products give an
 * empty text.
 */
const loLlevan = ({ articulos }: Envase) =>
  articulos
    .map((a) => (a.porUnidad === 1 ? a.nombre : `${a.nombre} (${formatearNumero(a.porUnidad)})`))
    .join(', ');

const COLUMNAS: Columna<Envase>[] = [
  {
    titulo: 'Envase',
    // A retired container says so in place of its products, though it may still have them.
    celda: (e) => <Doble detalle={e.activo ? loLlevan(e) : 'Ya no se usa'}>{e.nombre}</Doble>,
  },
  { titulo: 'En la calle', ancho: 7, numero: true, celda: (e) => formatearNumero(e.enLaCalle) },
  { titulo: 'Clientes', ancho: 6, numero: true, celda: (e) => formatearNumero(e.clientes) },
];

/**
 * Editing here depends on the permission over products, and the holders on the one over customers,
 * so a user may have either without the other. The button to retire shows while the container is
 * active and the one to restore while it is not; both run the same action.
 */
function FichaEnvase({ envase, alCerrar }: { envase: Envase; alCerrar(): void }) {
  const sesion = useSesion();
  const [, ir] = useLocation();
  const { id, nombre, activo } = envase;
  const veClientes = sesion.puede('clientes');
  const edita = sesion.puede('productos', 'editar');
  // Without the permission there is no path to ask for, and the list below is left out too. The
  // hook itself is still called, since hooks must run in the same order at each render.
  const consulta = useConsulta<Tenedor[]>(veClientes ? `/envases/${id}/clientes` : null);
  const [nombrando, setNombrando] = useState(false);
  // Switches activo to the opposite of what the sheet shows. The notice is worded from the state
  // before the change, so an active container announces that it is no longer used.
  const usar = useAccion(
    async (api) => {
      // This request carries the name along with activo, so the name is read again just before.
      // With the one on screen, a rename made elsewhere in the meantime would be undone by
      // retiring the container.
      const actual = (await api.get<Envase[]>('/envases', { todos: true })).find((e) => e.id === id);
      // If the container is no longer in the fresh list, the name on screen is sent.
      return api.put(`/envases/${id}`, { nombre: actual?.nombre ?? nombre, activo: !activo });
    },
    {
      aviso: activo ? `Dejaste de usar ${nombre}` : `Volviste a usar ${nombre}`,
      deshacer: true,
    },
  );
  return (
    <Ficha
      titulo={nombre}
      detalle={`${formatearNumero(envase.enLaCalle)} en la calle`}
      alCerrar={alCerrar}
      acciones={
        edita && (
          <>
            <BotonCambiar onClick={() => setNombrando(true)}>Cambiar el nombre</BotonCambiar>
            {!activo && (
              <Boton icono={IconRestore} loading={usar.ocupada} onClick={usar.hacer}>
                Volver a usarlo
              </Boton>
            )}
          </>
        )
      }
      quitar={
        edita &&
        activo && (
          <BotonQuitar loading={usar.ocupada} onClick={usar.hacer}>
            Dejar de usarlo
          </BotonQuitar>
        )
      }
    >
      {veClientes && (
        <Lista
          nombre="Quiénes los tienen"
          consulta={consulta}
          filas={consulta.data}
          clave={(t) => t.clienteId}
          altoMaximo={22}
          columnas={[
            { titulo: 'Cliente', celda: (t) => t.nombre },
            { titulo: 'Tiene', ancho: 6, numero: true, celda: (t) => formatearNumero(t.saldo) },
          ]}
          alAbrir={({ clienteId }) => {
            // There may be no address for this user, and then clicking the row does nothing.
            const ficha = direccionCliente(sesion, clienteId);
            if (ficha) ir(ficha);
          }}
          pie={
            formatearCuantos(envase.clientes, 'cliente') +
            decirTopeDeLista(consulta.data?.length, TOPE_DE_LISTA.tenedores)
          }
          vacio={<Vacio icono={IconBottle} titulo="Nadie tiene de estos" />}
        />
      )}
      <Text size="sm" c="dimmed">
        {envase.articulos.length > 0
          ? `Lo llevan: ${loLlevan(envase)}.`
          : sesion.decir('Todavía no lo lleva ningún {producto}.')}
      </Text>
      {nombrando && (
        <Nombrar
          titulo="Cambiar el nombre"
          actual={nombre}
          deshacer
          guardar={(api, nuevo) => api.put(`/envases/${id}`, { nombre: nuevo })}
          alCerrar={() => setNombrando(false)}
        />
      )}
    </Ficha>
  );
}
