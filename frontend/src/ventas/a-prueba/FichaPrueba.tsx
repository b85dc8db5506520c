/*
 * Shows one trial in detail and lets a user with the edit permission settle its garments. The
 * trial is picked out of the full list, then passed down to the detail view, whose actions appear
 * only while the trial is open. A garment can come back by its own button, by the button that
 * returns everything, or by scanning its label, and each way posts the same body to the same item
 * route. Scans run one at a time and reread the list, because the trial held in the props may be
 * older than the last return.
 */
import { Group, Text } from '@mantine/core';
import { IconCashOff } from '@tabler/icons-react';
import { useState } from 'react';
import type { PrendaAPrueba, Prueba } from '#servidor/lib/catalogo/aPrueba.ts';
import { articuloLeido } from '@/catalogo/articulos.ts';
import { elegirEntre } from '@/catalogo/ElegirProducto.tsx';
import { leerCodigo } from '@/catalogo/leer.ts';
import { abrirEnVender } from '@/nucleo/alMostrador.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { api, ErrorApi } from '@/nucleo/api/cliente.ts';
import { avisarFalla } from '@/nucleo/componentes/Avisos.tsx';
import { Boton, BotonIcono } from '@/nucleo/componentes/Boton.tsx';
import { Cifra, Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Ficha, Fila, Filas, Leida, Notas } from '@/nucleo/componentes/Ficha.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { confirmar } from '@/nucleo/componentes/preguntar.ts';
import { cuando, formatearCuantos } from '@/nucleo/formato.ts';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import { Avisarle } from '@/ventas/papeles/Avisarle.tsx';
import { AlMostrador } from '@/ventas/papeles/enFicha.tsx';
import type { PropsFicha } from '@/ventas/papeles/Papeles.tsx';
import { conCantidad, importeDe } from '@/ventas/papeles/textos.ts';
import { comprobanteDe, DESTINOS, mensajeDe, recordatorioDe } from './papel.tsx';
import { MasTiempo } from './plazos.tsx';
import { afueraDe, enTurno, entre, estadoDe, type Pruebas, usePruebas, valorAfuera } from './pruebas.ts';

/**
 * The key is turned into a number because entre compares ids with strict equality. Reading,
 * failing and retrying are left to Leida, and Detalle receives the trial only through its render
 * function.
 */
export function FichaPrueba({ clave, alCerrar }: PropsFicha) {
  // The service reads trials only as a list.
  const { data, error, isFetching, refetch } = usePruebas();
  // Stays undefined both while the list is loading and when no open or closed trial has that id;
  // the next line tells the two apart.
  const prueba = data && entre(data, Number(clave));
  // Absence counts only when a list is present and no fetch is running: during a refetch the list
  // at hand may be older than the trial, so reporting it then would show an error too early. A
  // query error takes precedence over this one.
  const noEsta = data && !prueba && !isFetching && new ErrorApi('No encontramos esa salida a prueba.');
  return (
    <Leida
      consulta={{ data: prueba, error: error ?? (noEsta || null), refetch }}
      titulo="A prueba"
      alCerrar={alCerrar}
    >
      {(leida) => <Detalle prueba={leida} alCerrar={alCerrar} />}
    </Leida>
  );
}

/**
 * Lays out the trial according to two conditions: whether it is closed, and whether the user may
 * edit. The figures and the charge button depend only on the first, while the return controls need
 * both.
 */
function Detalle({ prueba, alCerrar }: { prueba: Prueba; alCerrar(): void }) {
  const { id, cliente, telefono, cerrada, items } = prueba;
  const { puede, comercio } = useSesion();
  // Gates the actions, the buttons on each garment and the hint about scanning. As Acciones is
  // what listens to the scanner, a closed trial or a user without the permission has no scan
  // handling here either.
  const anota = puede('a_prueba', 'editar') && !cerrada;
  // Counts only what is still out. With three garments of which one came back, the sheet says two
  // and the value adds up those two.
  const afuera = afueraDe(prueba);
  return (
    <Ficha
      titulo={`A prueba: ${cliente}`}
      estado={estadoDe(prueba)}
      detalle={cerrada ? cuando(cerrada) : `Plazo: ${cuando(prueba.vence)}`}
      alCerrar={alCerrar}
      cifras={
        !cerrada && (
          <>
            <Cifra titulo="Tiene">{formatearCuantos(afuera.length, 'prenda')}</Cifra>
            <Cifra titulo="Si se queda con todo" color="indigo">
              <Dinero centavos={valorAfuera(prueba)} />
            </Cifra>
          </>
        )
      }
      acciones={anota && <Acciones prueba={prueba} />}
      papel={
        <Entregar
          comprobante={comprobanteDe(prueba)}
          mensaje={mensajeDe(prueba, comercio.nombre)}
          telefono={telefono}
        />
      }
      principal={!cerrada && <AlMostrador onClick={() => abrirEnVender('prueba', id)}>Cobrar</AlMostrador>}
    >
      <Filas titulo="Prendas">
        {items.map((prenda) => (
          <Fila
            key={prenda.id}
            titulo={
              <Text span inherit c={prenda.estado === 'devuelta' ? 'dimmed' : undefined}>
                {conCantidad(prenda)}
              </Text>
            }
            centavos={importeDe(prenda)}
          >
            <Group gap="0.25rem" w="7.5rem" justify="end" wrap="nowrap">
              {anota && prenda.estado === 'afuera' ? (
                <Resolver prenda={prenda} />
              ) : (
                <Insignia estado={DESTINOS[prenda.estado]} />
              )}
            </Group>
          </Fila>
        ))}
      </Filas>
      {anota && (
        <Text size="sm" c="dimmed">
          Pasá el lector por cada prenda que vuelve, o tocá «Volvió». Después cobrá las que se queda.
        </Text>
      )}
      <Notas>{prueba.notas}</Notas>
      <div>
        <Dato titulo="Celular">{telefono}</Dato>
        <Dato titulo="Salió">{cuando(prueba.sale)}</Dato>
      </div>
    </Ficha>
  );
}

/**
 * Built from the garment's own id, not the trial's: each item is settled by itself, so one trial
 * can end with some garments returned and others bought.
 */
const ruta = ({ id }: PrendaAPrueba) => `/pruebas/items/${id}`;
/**
 * Shared by the single, the full and the scanned return, so the three send the same state.
 */
const DEVUELTA = { estado: 'devuelta' };

/**
 * Settles one garment from its row. It is rendered only for a garment still 'afuera'; once the
 * state changes, the row shows a badge in its place.
 */
function Resolver({ prenda }: { prenda: PrendaAPrueba }) {
  const { nombre } = prenda;
  // Runs without asking first, since the action is offered with undo.
  const volvio = useAccion((api) => api.post(ruta(prenda), DEVUELTA), {
    aviso: `Volvió ${nombre}`,
    deshacer: true,
  });
  // Marks the garment as sold through the same route, with no sale attached. It is reached only
  // through sinCobrar, which calls it after a yes; a refusal stops at the && and posts nothing.
  const comprada = useAccion((api) => api.post(ruta(prenda), { estado: 'vendida' }), {
    aviso: `${nombre} figura como comprada`,
    deshacer: true,
  });
  // Asked also of those who can undo it: whoever takes it for charging gives the garment away unawares.
  const sinCobrar = async () =>
    (await confirmar({
      titulo: `¿Dar por comprada ${nombre}?`,
      texto:
        'No se registra ninguna venta ni entra plata en la caja. Si te la paga ahora, volvé y usá Cobrar.',
      boton: 'Darla por comprada',
    })) && comprada.hacer();
  return (
    <>
      <Boton size="xs" aria-label={`Volvió ${nombre}`} loading={volvio.ocupada} onClick={volvio.hacer}>
        Volvió
      </Boton>
      <BotonIcono icono={IconCashOff} titulo="La compró sin pasar por la caja" onClick={sinCobrar} />
    </>
  );
}

/**
 * Groups what can be done with the whole trial and keeps the scanner listening while the sheet is
 * open. It needs an open trial and the edit permission, both checked by Detalle before rendering
 * it.
 */
function Acciones({ prueba }: { prueba: Prueba }) {
  const { id, cliente, telefono } = prueba;
  const { comercio } = useSesion();
  const [extendiendo, setExtendiendo] = useState(false);

  const volvioTodo = useAccion(
    async (api) => {
      // Posts one garment after another, waiting for each. A rejected post ends the loop, so the
      // garments after it are not sent, while those before it already were.
      for (const prenda of afueraDe(prueba)) await api.post(ruta(prenda), DEVUELTA);
    },
    {
      aviso: `${cliente} devolvió todo`,
      deshacer: true,
      pregunta: {
        titulo: '¿Volvió todo?',
        texto: 'Las prendas vuelven al stock y la salida se cierra.',
        boton: 'Volvió todo',
      },
    },
  );

  // Takes the garment as an argument because a scan decides which one it is only at that moment;
  // the notice reads the name from that same argument.
  const devolver = useAccion((api, prenda: PrendaAPrueba) => api.post(ruta(prenda), DEVUELTA), {
    aviso: (_, { nombre }) => `Volvió ${nombre}`,
    deshacer: true,
  });
  // Turns a scanned code into a return: identify the article, reread the trial, narrow down to its
  // garments still out, then post the chosen one. Failures are thrown for the caller to show.
  async function vuelve(codigo: string): Promise<void> {
    const leido = await leerCodigo(codigo);
    // Fetched anew instead of using the prop, which may not yet reflect the scan before. With two
    // garments under one label, the first scan returns one of them, and the second must find only
    // the other.
    const actual = entre(await api.get<Pruebas>('/pruebas'), id);
    // A trial that has disappeared from the list is treated as having nothing out.
    const suyas = await elegirEntre(leido, actual ? afueraDe(actual) : []);
    const { nombre } = articuloLeido(leido) ?? leido.producto;
    // An empty result means that this customer has no such garment and is reported. A missing
    // result passes both checks and ends quietly, with nothing posted.
    if (suyas?.length === 0) throw new ErrorApi(`${cliente} no tiene a prueba ${nombre}.`);
    if (suyas?.[0]) await devolver.hacer(suyas[0]);
  }
  // The catch has to be inside the turn: enTurno chains with then, so a rejection left in the
  // chain would make it skip the scans that follow and would also reject whoever awaits vueltas.
  useLector((codigo) => enTurno(() => vuelve(codigo).catch(avisarFalla)));

  return (
    <>
      <Boton tecla="T" loading={volvioTodo.ocupada} onClick={volvioTodo.hacer}>
        Volvió todo
      </Boton>
      <Boton tecla="M" onClick={() => setExtendiendo(true)}>
        Más tiempo
      </Boton>
      <Avisarle telefono={telefono} mensaje={recordatorioDe(prueba, comercio.nombre)} />
      {extendiendo && <MasTiempo prueba={prueba} alCerrar={() => setExtendiendo(false)} />}
    </>
  );
}
