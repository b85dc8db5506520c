/*
 * Lists the operations and, over them, shows either the form for a new reservation or the card of
 * one operation. View, search and period build one set of parameters that feeds the list and the
 * export alike, and the rows are shown as they come back. The address decides what is open on top.
 * A reservation that returns with a payment leaves a mark here, so that the card opening next
 * starts with the deposit's receipt.
 */
import { IconFileDescription } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation, useRoute } from 'wouter';
import type { Operacion } from '#servidor/lib/rodados/operaciones/ficha.ts';
import { LIMITE } from '#shared/rodados.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, Exportar } from '@/nucleo/componentes/Barra.tsx';
import { Boton, BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { CampoPeriodo } from '@/nucleo/componentes/CampoPeriodo.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { diasDe, type Periodo } from '@/nucleo/componentes/periodo.ts';
import { useVista } from '@/nucleo/componentes/vistas.ts';
import { formatearFecha } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Cuantas, conDominio, ElegirVista, NoEncontramos } from '@/rodados/comun.tsx';
import { Dolar } from '@/rodados/dolar.tsx';
import { COMO_ESTA } from './columnas.tsx';
import { FichaOperacion } from './FichaOperacion.tsx';
import { Reservar } from './Reservar.tsx';

/**
 * The keys are sent as they are in the request, so renaming one changes what the server receives;
 * the texts are for the selector.
 */
const VISTAS = {
  abiertas: 'En curso',
  reservada: 'Reservadas',
  porVencer: 'Reservas por vencer',
  vencida: 'Reservas vencidas',
  boleto: 'Para entregar',
  entregada: 'Entregadas',
  sinCobrar: 'Entregadas sin cobrar del todo',
  anulada: 'Anuladas',
  todas: 'Todas',
};

export default function Operaciones() {
  const reserva = useSesion().puede('operaciones', 'editar');
  const [, ir] = useLocation();
  // 'nueva' fits this pattern too, which is why it is compared before the id is turned into a
  // number. Without permission to edit, that address shows the list alone.
  const [, abierta] = useRoute<{ id: string }>('/operaciones/:id');
  const [vista, setVista] = useVista(VISTAS, 'abiertas');
  const [q, setQ] = useState('');
  const [periodo, setPeriodo] = useState<Periodo>('siempre');
  // The two views about a reservation's deadline travel as aviso and the rest as estado: 'vencida'
  // gives { aviso: 'vencida' } and 'boleto' gives { estado: 'boleto' }. The key is computed, so a
  // request doesn't carry both.
  const parametros = {
    [vista === 'vencida' || vista === 'porVencer' ? 'aviso' : 'estado']: vista,
    q: q.trim(),
    ...diasDe(periodo),
  };
  const consulta = useConsulta<Operacion[]>('/operaciones', parametros, { conservar: true, cada: 60_000 });
  const cuantas = consulta.data?.length ?? 0;
  const nueva = () => ir('/operaciones/nueva');
  // Who leaves a deposit waits for its receipt.
  const [conSena, setConSena] = useState(false);
  // Clearing the mark matters because this component outlives the card: otherwise the next
  // operation opened from the list would show a receipt as well.
  function cerrar(): void {
    setConSena(false);
    ir('/operaciones');
  }

  // A search without results offers to look among all the operations, unless that view is already
  // the one chosen.
  const vacio = q ? (
    <NoEncontramos buscado={q} verTodas={vista !== 'todas' && (() => setVista('todas'))} />
  ) : (
    <Vacio
      icono={IconFileDescription}
      titulo={vista === 'abiertas' ? 'No hay operaciones en curso' : 'No hay operaciones así'}
      texto="Toda venta empieza con una reserva. Después vienen los pagos, el boleto y la entrega."
    >
      {reserva && <Boton onClick={nueva}>Reservar una unidad</Boton>}
    </Vacio>
  );

  return (
    <Pagina
      titulo="Operaciones"
      acciones={
        <>
          <Dolar />
          {reserva && <BotonNuevo onClick={nueva}>Nueva reserva</BotonNuevo>}
        </>
      }
    >
      <Lista
        nombre="Operaciones"
        consulta={consulta}
        filas={consulta.data}
        filtro={JSON.stringify(parametros)}
        clave={(o) => o.id}
        columnas={COLUMNAS}
        alAbrir={(o) => ir(`/operaciones/${o.id}`)}
        barra={
          <>
            <Buscador valor={q} alCambiar={setQ} ayuda="Comprador, unidad, dominio o número" />
            <ElegirVista vistas={VISTAS} valor={vista} alCambiar={setVista} />
            <CampoPeriodo valor={periodo} alCambiar={setPeriodo} />
          </>
        }
        mas={<Exportar camino="/operaciones/exportar" parametros={parametros} />}
        pie={
          <Cuantas
            cuantas={cuantas}
            nombres={['operación', 'operaciones']}
            cortadaEn={cuantas === LIMITE.operaciones && cuantas}
          />
        }
        vacio={vacio}
      />
      {abierta?.id === 'nueva'
        ? reserva && (
            <Reservar
              alCerrar={cerrar}
              alReservar={({ id, pagos }) => {
                // Set before moving, so the card has its paper from the first time it is drawn.
                // Replacing the address keeps the back button from returning to the form of a
                // reservation already made.
                setConSena(pagos.length > 0);
                ir(`/operaciones/${id}`, { replace: true });
              }}
            />
          )
        : abierta && (
            <FichaOperacion
              key={abierta.id}
              id={Number(abierta.id)}
              papel={conSena ? 'sena' : null}
              alCerrar={cerrar}
            />
          )}
    </Pagina>
  );
}

/**
 * Read when the component is drawn, by which time the module has been evaluated, so it can stand
 * below its use.
 */
const COLUMNAS: Columna<Operacion>[] = [
  { titulo: 'N.º', ancho: 4, celda: (o) => o.numero },
  { titulo: 'Comprador', minimo: 15, celda: (o) => <Doble detalle={conDominio(o)}>{o.cliente}</Doble> },
  { titulo: 'Fecha', ancho: 7, prescindible: true, celda: (o) => formatearFecha(o.fecha) },
  {
    titulo: 'Precio',
    ancho: 10,
    numero: true,
    prescindible: true,
    celda: (o) => <Dinero centavos={o.precioCentavos} moneda={o.moneda} />,
  },
  ...COMO_ESTA,
];
