/*
 * Lists the units with their filters and opens one over the list, or the form for a new one.
 * Filters and order live in one form, and the parameters built from it feed the query, the list
 * and the export alike, so all three speak of the same rows. Which unit is open comes from the
 * address and not from state: opening, closing and saving a new one all navigate. The column
 * titles and the order select write the same order field.
 */
import { Avatar, Group, NativeSelect } from '@mantine/core';
import { IconCar, IconMotorbike } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation, useRoute } from 'wouter';
import type { Unidad } from '#servidor/lib/rodados/unidades/ficha.ts';
import { formatearDia, juntar } from '#shared/formato.ts';
import {
  estaLibre,
  formatearDominio,
  LIMITE,
  NOMBRE_CONDICION,
  NOMBRE_ESTADO_UNIDAD,
  nombreUnidad,
} from '#shared/rodados.ts';
import type { Parametros } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, Exportar } from '@/nucleo/componentes/Barra.tsx';
import { Boton, BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { opcionesDe, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { type Columna, Doble, Lista, type Orden } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { useVista } from '@/nucleo/componentes/vistas.ts';
import { formatearKm } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Cuantas, ElegirVista, EnRojo, NoEncontramos } from '@/rodados/comun.tsx';
import { Dolar, useConfigRodados } from '@/rodados/dolar.tsx';
import { OPCIONES_DE_TIPO } from '@/rodados/vehiculo.tsx';
import { FichaUnidad } from './FichaUnidad.tsx';
import { FormularioUnidad } from './FormularioUnidad.tsx';

/**
 * The keys go to the server as they are, so renaming one changes the request and not just the
 * menu.
 */
const VISTAS = {
  stock: 'En el local',
  disponible: 'Disponibles',
  preparacion: 'En preparación',
  reservada: 'Reservadas',
  vendida: 'Para entregar',
  sinVender: 'Sin vender hace mucho',
  verificacion: 'Verificación por vencer',
  buscadas: 'Nuevas con interesados',
  consignacion: 'Consignación por vencer',
  liquidar: 'Para liquidar',
  paraPagar: 'Para arreglar con el dueño',
  entregada: 'Entregadas',
  devuelta: 'Devueltas',
  baja: 'De baja',
  todas: 'Todas',
};

/**
 * Views listed here are sent as 'aviso', the rest as 'estado'. A new view has to be added here too
 * if it is an alert and not a state.
 */
const AVISOS = ['sinVender', 'verificacion', 'buscadas', 'consignacion', 'paraPagar'];
/**
 * The rest pattern leaves out the three views about consignment, for sessions without that module.
 */
const { consignacion, liquidar, paraPagar, ...SIN_CONSIGNACIONES } = VISTAS;

export default function Unidades() {
  const { puede, tiene } = useSesion();
  const [, ir] = useLocation();
  // Matches only when the address carries an id; otherwise it is null and no sheet is drawn.
  const [, abierta] = useRoute<{ id: string }>('/unidades/:id');
  const [vista, setVista] = useVista(VISTAS, 'stock');
  const [cargando, setCargando] = useState(false);
  const f = useFormulario<{ q: string; tipo: string; condicion: string; orden: Orden }>({
    q: '',
    tipo: '',
    condicion: '',
    orden: { por: 'ingreso', dir: 'desc' },
  });
  const { q, tipo, condicion, orden } = f.datos;
  // The name of the first parameter depends on the view: 'verificacion' goes as
  // aviso=verificacion, 'stock' as estado=stock. The search is trimmed here and not in the form,
  // so a space typed between two words isn't taken away while typing.
  const parametros: Parametros = {
    [AVISOS.includes(vista) ? 'aviso' : 'estado']: vista,
    q: q.trim(),
    tipo,
    condicion,
    orden: orden.por,
    dir: orden.dir,
  };
  const consulta = useConsulta<Unidad[]>('/unidades', parametros, { conservar: true, cada: 60_000 });
  // Until the setting arrives the limit is infinite, so no unit is marked as having been there
  // long and none turns red only to change back.
  const diasAviso = useConfigRodados().data?.diasAviso ?? Number.POSITIVE_INFINITY;
  // Counts the rows received, zero while there are none. When it equals LIMITE.unidades the footer
  // passes it on as the point where the list was cut.
  const cuantas = consulta.data?.length ?? 0;
  const carga = puede('unidades', 'editar');

  // Tells apart three reasons for an empty list. A search comes first and offers to look in every
  // view, unless that is the current one; the invitation to load the first unit needs the stock
  // view with no filter, since with a filter on there may well be others.
  const vacio = q ? (
    <NoEncontramos buscado={q} verTodas={vista !== 'todas' && (() => setVista('todas'))} />
  ) : vista === 'stock' && !tipo && !condicion ? (
    <Vacio
      icono={IconCar}
      titulo="No hay unidades en el local"
      texto="Con la marca, el modelo y el dominio alcanza para empezar."
    >
      {carga && <Boton onClick={() => setCargando(true)}>Cargar la primera</Boton>}
    </Vacio>
  ) : (
    <Vacio icono={IconCar} titulo="No hay unidades así" texto="Probá con otro filtro." />
  );

  // The list stays mounted under the sheet, so closing it returns to the same filters. The sheet
  // is keyed by id, so going from one unit to another starts it afresh instead of carrying over an
  // open dialog.
  return (
    <Pagina
      titulo="Unidades"
      acciones={
        <>
          <Dolar />
          {carga && <BotonNuevo onClick={() => setCargando(true)}>Nueva unidad</BotonNuevo>}
        </>
      }
    >
      <Lista
        nombre="Unidades"
        consulta={consulta}
        filas={consulta.data}
        filtro={JSON.stringify(parametros)}
        clave={(u) => u.id}
        columnas={columnas(diasAviso, orden)}
        orden={orden}
        alOrdenar={f.campo('orden').alCambiar}
        alAbrir={(u) => ir(`/unidades/${u.id}`)}
        barra={
          <>
            <Buscador {...f.campo('q')} ayuda="Modelo, dominio o chasis" />
            <ElegirVista
              vistas={tiene('consignaciones') ? VISTAS : SIN_CONSIGNACIONES}
              valor={vista}
              alCambiar={setVista}
            />
            <NativeSelect
              aria-label="Tipo"
              data={[{ value: '', label: 'Todo tipo' }, ...OPCIONES_DE_TIPO]}
              {...f.texto('tipo')}
            />
            <NativeSelect
              aria-label="Condición"
              data={opcionesDe({ '': 'Usadas y 0 km', ...NOMBRE_CONDICION })}
              {...f.texto('condicion')}
            />
          </>
        }
        mas={<Exportar camino="/unidades/exportar" parametros={parametros} />}
        pie={
          <>
            <Cuantas
              cuantas={cuantas}
              nombres={['unidad', 'unidades']}
              cortadaEn={cuantas === LIMITE.unidades && cuantas}
            />
            <Ordenar valor={orden} alCambiar={f.campo('orden').alCambiar} />
          </>
        }
        vacio={vacio}
      />
      {abierta && <FichaUnidad key={abierta.id} id={Number(abierta.id)} alCerrar={() => ir('/unidades')} />}
      {cargando && (
        <FormularioUnidad alCerrar={() => setCargando(false)} alGuardar={({ id }) => ir(`/unidades/${id}`)} />
      )}
    </Pagina>
  );
}

/**
 * Each first item has to match the orden of a column, because both end up in the same field. The
 * starting order, ingreso desc, reads 'Las últimas en entrar'.
 */
const ORDENES = [
  ['ingreso', 'Las primeras en entrar', 'Las últimas en entrar'],
  ['dias', 'Menos días en el local', 'Más días en el local'],
  ['precio', 'Menor precio', 'Mayor precio'],
  ['anio', 'Más viejas', 'Más nuevas'],
  ['km', 'Menos kilómetros', 'Más kilómetros'],
  ['marca', 'Marca, de la A a la Z', 'Marca, de la Z a la A'],
] as const;

/** A narrow screen has no room for every column whose title sorts. */
function Ordenar({ valor, alCambiar }: { valor: Orden; alCambiar(orden: Orden): void }) {
  return (
    <NativeSelect
      aria-label="Ordenar"
      size="xs"
      data={ORDENES.flatMap(([por, asc, desc]) => opcionesDe({ [`${por} asc`]: asc, [`${por} desc`]: desc }))}
      value={`${valor.por} ${valor.dir}`}
      onChange={({ currentTarget }) => {
        // The option's value packs both parts: 'km asc' splits into km and asc. This relies on no
        // order name having a space in it.
        const [por = '', dir] = currentTarget.value.split(' ');
        alCambiar({ por, dir: dir === 'asc' ? 'asc' : 'desc' });
      }}
    />
  );
}

/**
 * Año and Km stop being dispensable while the list is sorted by them, so the values that explain
 * the order stay in sight. Ingresó may be dropped even then.
 */
function columnas(diasAviso: number, { por }: Orden): Columna<Unidad>[] {
  return [
    { titulo: 'Unidad', orden: 'marca', minimo: 17, celda: (u) => <ConFoto {...u} /> },
    {
      titulo: 'Año',
      orden: 'anio',
      ancho: 4.5,
      numero: true,
      prescindible: por !== 'anio',
      celda: (u) => u.anio,
    },
    {
      titulo: 'Km',
      orden: 'km',
      ancho: 7.5,
      numero: true,
      prescindible: por !== 'km',
      celda: (u) => formatearKm(u.km),
    },
    {
      titulo: 'Ingresó',
      orden: 'ingreso',
      ancho: 7,
      prescindible: true,
      celda: (u) => formatearDia(u.ingreso),
    },
    {
      titulo: 'Días',
      orden: 'dias',
      ancho: 6.5,
      numero: true,
      celda(u) {
        // Only a free unit can have been there too long; one that is already committed isn't
        // marked however many days it has. The limit itself counts: with diasAviso at 60, day 60
        // is marked and day 59 is not.
        const haceMucho = estaLibre(u.estado) && u.diasEnStock >= diasAviso;
        return (
          <Doble detalle={haceMucho && 'Hace mucho'}>
            <EnRojo si={haceMucho}>{u.diasEnStock}</EnRojo>
          </Doble>
        );
      },
    },
    {
      titulo: 'Precio',
      orden: 'precio',
      ancho: 10,
      numero: true,
      celda: (u) =>
        u.precioCentavos ? <Dinero centavos={u.precioCentavos} moneda={u.moneda} fw={600} /> : 'Sin precio',
    },
    {
      titulo: 'Estado',
      ancho: 10.5,
      // A sold unit still has to be handed over, so its badge says that instead of the state's own
      // name. An expired reservation adds its date in red below.
      celda: (u) => (
        <Doble detalle={u.reservaVencida && <EnRojo si>Venció el {formatearDia(u.reservaVencida)}</EnRojo>}>
          <Insignia estado={u.estado === 'vendida' ? 'Falta entregar' : NOMBRE_ESTADO_UNIDAD[u.estado]} />
        </Doble>
      ),
    },
  ];
}

/**
 * The icon is the avatar's fallback for a unit without a photo. Motorcycles and quads share one,
 * and every other type gets the car.
 */
function ConFoto(unidad: Unidad) {
  const { foto, tipo, dominio, condicion, color, origen } = unidad;
  const Icono = tipo === 'moto' || tipo === 'cuatriciclo' ? IconMotorbike : IconCar;
  return (
    <Group gap="xs" wrap="nowrap">
      <Avatar src={foto} alt="" radius="sm" w="3rem" h="2.25rem" flex="none">
        <Icono size="1.25rem" aria-hidden />
      </Avatar>
      <Doble
        entero
        detalle={juntar(
          formatearDominio(dominio),
          condicion === '0km' && '0 km',
          color,
          origen === 'consignacion' && 'En consignación',
        )}
      >
        {nombreUnidad(unidad)}
      </Doble>
    </Group>
  );
}
