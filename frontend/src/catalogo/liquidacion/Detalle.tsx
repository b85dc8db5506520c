/*
 * Shows one clearance with its products, and lets whoever may edit seasons take products out, add
 * more or end it. `Detalle` loads the clearance and its rows in one query and derives from them
 * what is offered: actions exist only while `fin` is null. `Acciones` holds the buttons that end
 * it and that open `Sumar`, the panel where more products are picked with the same hook and list a
 * new clearance uses. Each change goes to the service through `useAccion`, with an undo.
 */
import { Group } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import type { ArticuloLiquidacion, FinLiquidacion, Liquidacion } from '#servidor/lib/catalogo/liquidacion.ts';
import { REDONDEOS_LIQUIDACION } from '#shared/liquidacion.ts';
import type { Redondeo } from '#shared/redondeos.ts';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import { BotonEtiquetas } from '@/catalogo/etiquetas/BotonEtiquetas.tsx';
import { CampoRedondeo } from '@/catalogo/Redondeo.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton, QuitarFila } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Columnas, Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { porcentajeEnColumna } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { CampoDescuento } from './CampoDescuento.tsx';
import { Elegidos, NADA_ELEGIDO, useElegidos } from './Elegidos.tsx';
import { decirCuales, decirFin, decirTerminada } from './textos.ts';

/**
 * Both parts of the answer are undefined until it arrives, so everything derived from them below
 * has to bear that.
 */
export function Detalle({ id }: { id: number }) {
  const { puede, decir } = useSesion();
  const consulta = useConsulta<{ liquidacion: Liquidacion; articulos: ArticuloLiquidacion[] }>(
    `/liquidacion/${id}`,
  );
  const { liquidacion, articulos } = consulta.data ?? {};
  const [buscado, setBuscado] = useState('');
  const [soloAMano, setSoloAMano] = useState(false);
  // The whole row is passed, not just its id, because the question and the notice need its name
  // and prices.
  const quitar = useAccion(
    (api, { productoId }: ArticuloLiquidacion) => api.post(`/liquidacion/${id}/quitar`, { productoId }),
    {
      aviso: (_, a) => `${a.nombre} salió de la liquidación`,
      deshacer: true,
      // The price decides what is promised. Cleared at 8000 and still at 8000, the product returns
      // to its earlier price; if someone set it to 8500 meanwhile, it stays at 8500.
      pregunta: (a) => ({
        titulo: `¿Quitar ${a.nombre}?`,
        texto:
          a.actual === a.liquidacion
            ? 'Vuelve a su precio de antes.'
            : 'Queda con el precio que se le puso a mano.',
        boton: 'Quitar',
      }),
    },
  );

  // While loading this compares undefined with null and gives false, so no action shows before the
  // state is known.
  const enCurso = liquidacion?.fin === null;
  const cambia = enCurso && puede('temporadas', 'editar');
  // Only has a meaning while the clearance runs: once it ends, a price different from the
  // clearance one is to be expected.
  const aMano = (a: ArticuloLiquidacion) => enCurso && a.actual !== a.liquidacion;
  const cambiados = liquidacion?.cambiadosAMano ?? 0;
  // With no prices changed by hand, `soloAMano` is ignored. The filter control disappears when the
  // count reaches 0, and without this a list narrowed to those rows would stay empty with no way
  // to widen it.
  const filas = articulos?.filter(
    (a) => coincide(buscado, a.nombre) && (!soloAMano || cambiados === 0 || aMano(a)),
  );
  // The label button gets the ids of the filtered rows, so a search also narrows what it is given.
  return (
    <Pagina
      titulo={liquidacion?.nombre ?? 'Liquidación'}
      subtitulo={
        liquidacion && (
          <Group gap="xs">
            <EstadoLiquidacion {...liquidacion} />
            {decirFin(liquidacion)}
          </Group>
        )
      }
      volver="/liquidacion"
      acciones={cambia && <Acciones liquidacion={liquidacion} />}
    >
      <Lista
        nombre={decir('{Productos} de la liquidación')}
        consulta={consulta}
        filas={filas}
        clave={(a) => a.productoId}
        filtro={buscado + soloAMano}
        teclas={cambia ? { Delete: quitar.hacer } : undefined}
        barra={
          <>
            <Buscador valor={buscado} alCambiar={setBuscado} ayuda="Buscar por nombre" />
            {cambiados > 0 && (
              <Filtros
                nombre="Mostrar"
                valor={soloAMano}
                alCambiar={setSoloAMano}
                opciones={[
                  { valor: false, titulo: 'Todos' },
                  { valor: true, titulo: 'Cambiados a mano', cuantos: cambiados },
                ]}
              />
            )}
            <BotonEtiquetas ml="auto" productoIds={filas?.map((a) => a.productoId) ?? []} />
          </>
        }
        columnas={[
          { titulo: decir('{Producto}'), celda: (a) => a.nombre },
          { titulo: 'Antes', ancho: 8, numero: true, celda: (a) => <Dinero centavos={a.antes} c="dimmed" /> },
          { titulo: 'Descuento', ancho: 6, numero: true, celda: (a) => porcentajeEnColumna(a.porcentaje) },
          !enCurso && {
            titulo: 'En liquidación',
            ancho: 8,
            numero: true,
            // Only for an ended clearance. While it runs, today's price is the clearance price,
            // except in the rows marked as changed by hand.
            celda: (a) => <Dinero centavos={a.liquidacion} c="dimmed" />,
          },
          {
            titulo: 'Precio de hoy',
            ancho: 9,
            numero: true,
            // Orange and the note go together, both decided by `aMano`.
            celda: (a) => (
              <Doble detalle={aMano(a) && 'Cambiado a mano'}>
                <Dinero centavos={a.actual} c={aMano(a) ? 'orange' : undefined} />
              </Doble>
            ),
          },
          cambia && {
            titulo: 'Quitar',
            ancho: 4.5,
            numero: true,
            // Out of the tab order, because the Delete key of the list does the same on a row and
            // a stop on every row would slow down whoever moves by keyboard.
            celda: (a) => (
              <QuitarFila
                tabIndex={-1}
                titulo={`Quitar ${a.nombre} (Supr)`}
                onClick={() => quitar.hacer(a)}
              />
            ),
          },
        ]}
        pie={
          liquidacion && (
            <>
              <span>{cuantosProductos(liquidacion.cantidad)}</span>
              <span>{decirCuales(liquidacion)}</span>
            </>
          )
        }
        vacio={
          buscado ? (
            <SinHallazgos buscado={buscado} />
          ) : (
            <Vacio titulo={decir('No le queda ningún {producto}')} />
          )
        }
      />
    </Pagina>
  );
}

/**
 * Takes the clearance spread as props and looks only at `fin`: any value there means it ended.
 */
export function EstadoLiquidacion({ fin }: Liquidacion) {
  return <Insignia estado={fin ? 'Terminada' : 'En curso'} />;
}

/**
 * Rendered only when `cambia` holds, so the right to edit seasons is already checked here.
 */
function Acciones({ liquidacion: { id, nombre } }: { liquidacion: Liquidacion }) {
  const { puede, decir } = useSesion();
  const [sumando, setSumando] = useState(false);
  // Asks first, since it touches the price of every product in the clearance; prices changed by
  // hand are left as they are.
  const terminar = useAccion((api) => api.post<FinLiquidacion>(`/liquidacion/${id}/terminar`), {
    aviso: decirTerminada,
    deshacer: true,
    pregunta: {
      titulo: `¿Terminar «${nombre}»?`,
      texto: decir('Cada {producto} vuelve a su precio de antes, salvo los que se cambiaron a mano.'),
      boton: 'Terminar',
    },
  });
  // Adding products also needs the right to see products, as they are picked from the catalogue;
  // ending does not. `Sumar` is mounted only while open, so closing it drops its picks and the
  // next opening starts from `NADA_ELEGIDO`.
  return (
    <>
      {puede('productos') && (
        <Boton icono={IconPlus} tecla="F2" onClick={() => setSumando(true)}>
          {decir('Sumar {productos}')}
        </Boton>
      )}
      <Boton tecla="F7" loading={terminar.ocupada} onClick={terminar.hacer}>
        Terminar
      </Boton>
      {sumando && <Sumar id={id} alCerrar={() => setSumando(false)} />}
    </>
  );
}

/**
 * The panel keeps its own discount, rounding and picks, apart from the stored draft of a new
 * clearance.
 */
function Sumar({ id, alCerrar }: { id: number; alCerrar(): void }) {
  const { decir } = useSesion();
  const [redondeo, setRedondeo] = useState<Redondeo>('cien');
  // The hook wants a value and its setter as a pair, which is just what `useState` returns.
  const eleccion = useElegidos(redondeo, useState(NADA_ELEGIDO));
  // Sends each picked product with the discount that applies to it, its own or the general one.
  // The notice counts only those whose price goes down. The panel closes when the action is done,
  // so a failure leaves the picks in place.
  const sumar = useAccion(
    (api) => api.post(`/liquidacion/${id}/agregar`, { productos: eleccion.productos, redondeo }),
    {
      aviso: `Sumaste ${cuantosProductos(eleccion.bajan)} a la liquidación`,
      deshacer: true,
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );
  return (
    <Panel
      titulo={decir('Sumar {productos}')}
      ancho={40}
      alCerrar={alCerrar}
      enviar={{ texto: 'Bajar los precios', ...sumar }}
    >
      <Columnas>
        <CampoDescuento label="Descuento" {...eleccion.general} />
        <CampoRedondeo ofrecidos={REDONDEOS_LIQUIDACION} valor={redondeo} alCambiar={setRedondeo} />
      </Columnas>
      <Elegidos eleccion={eleccion} />
    </Panel>
  );
}
