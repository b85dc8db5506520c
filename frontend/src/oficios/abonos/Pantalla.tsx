/*
 * Lists the wash passes that customers hold and opens a message for the owner of the one picked.
 * The view comes from the address and the search from local state, and both narrow the rows of one
 * query. Opening a row and pressing its notice button set the same state, which mounts the message
 * dialog until it is closed. Sending marks the pass as notified when one wash is left.
 */
import { IconTicket } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation, useRoute } from 'wouter';
import type { Abono } from '#servidor/lib/oficios/abonos.ts';
import { sumarPor } from '#shared/tablas.ts';
import { BotonMandar, Destinatario } from '@/clientes/envios.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCuantos, haceCuanto } from '@/nucleo/formato.ts';
import { Mandar } from '@/nucleo/impresion/Mandar.tsx';
import { redactar } from '@/nucleo/impresion/mensaje.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { CargarYVender } from '@/oficios/CargarYVender.tsx';
import { saludo } from '@/oficios/vehiculos/textos.ts';
import { ABONO, QUEDAN } from './columnas.tsx';
import { NUEVO_ABONO } from './producto.tsx';

/**
 * One wash left and no notice given yet. The filter, its count and the button in the notice column
 * share this test, so they agree with each other; 0 left fails it just as 2 does.
 */
const porAvisar = (a: Abono) => a.quedan === 1 && !a.avisado;

export default function Abonos() {
  const { comercio } = useSesion();
  const [, ir] = useLocation();
  // The plain /abonos address doesn't match this pattern, so it gives '', which is the value of
  // the first filter.
  const vista = useRoute<{ vista: string }>('/abonos/:vista')[1]?.vista ?? '';
  const [buscado, buscar] = useState('');
  // Holds the pass as it was when picked, so the message keeps its numbers even if the list is
  // read again meanwhile.
  const [elegido, elegir] = useState<Abono>();
  const consulta = useConsulta<Abono[]>(
    '/vehiculos/abonos',
    { todos: vista === 'todos' },
    { conservar: true },
  );
  const marcar = useAccion((api, id: number) => api.post(`/vehiculos/abonos/${id}/avisado`));
  // Stays undefined until there is data, which also holds back the footer. The count beside "Les
  // queda uno" is taken from the data before the search, so typing doesn't change it.
  const filas = consulta.data?.filter(
    (a) => (vista !== 'avisar' || porAvisar(a)) && coincide(buscado, a.cliente, a.telefono, a.nombre),
  );
  return (
    <Pagina titulo="Abonos">
      <Lista
        nombre="Abonos"
        consulta={consulta}
        filas={filas}
        filtro={`${vista} ${buscado}`}
        clave={(a) => a.id}
        alAbrir={elegir}
        barra={
          <>
            <Buscador valor={buscado} alCambiar={buscar} ayuda="Buscar por cliente o abono" />
            <Filtros
              nombre="Mostrar"
              valor={vista}
              alCambiar={(otra) => ir(`/abonos/${otra}`, { replace: true })}
              opciones={[
                { valor: '', titulo: 'Con lavados' },
                {
                  valor: 'avisar',
                  titulo: 'Les queda uno',
                  cuantos: consulta.data?.filter(porAvisar).length,
                },
                { valor: 'todos', titulo: 'También los gastados' },
              ]}
            />
          </>
        }
        columnas={[
          { titulo: 'Cliente', celda: (a) => <Destinatario nombre={a.cliente} telefono={a.telefono} /> },
          ABONO,
          QUEDAN,
          {
            titulo: 'Aviso',
            ancho: 8,
            numero: true,
            // Three outcomes: the time since the notice if there was one, the button if one wash
            // is left, and otherwise an empty cell.
            celda: (a) =>
              a.avisado ? (
                <Doble detalle={haceCuanto(a.avisado)}>Avisado</Doble>
              ) : (
                porAvisar(a) && <BotonMandar onClick={() => elegir(a)}>Avisar</BotonMandar>
              ),
          },
        ]}
        pie={
          filas &&
          `${formatearCuantos(filas.length, 'abono')} · ${formatearCuantos(
            sumarPor(filas, (a) => a.quedan),
            'lavado',
          )} por hacer`
        }
        vacio={
          buscado ? (
            <SinHallazgos buscado={buscado} />
          ) : vista === 'avisar' ? (
            <Vacio icono={IconTicket} titulo="No hay a quién avisarle" />
          ) : (
            <Vacio
              icono={IconTicket}
              titulo="Nadie tiene un abono con lavados"
              texto="Se venden en la caja, a nombre del cliente."
            >
              <CargarYVender cargar="Cargar un abono" vender="Vender uno" inicial={NUEVO_ABONO} />
            </Vacio>
          )
        }
      />
      {elegido && (
        <Mandar
          titulo="Avisarle de su abono"
          telefono={elegido.telefono}
          mensaje={redactar([saludo(elegido.cliente, comercio.nombre)], [cuantoLeQueda(elegido)])}
          // The mark is never cleared: it is for the last wash alone.
          alMandar={() => elegido.quedan === 1 && marcar.hacer(elegido.id)}
          alCerrar={() => elegir(undefined)}
        />
      )}
    </Pagina>
  );
}

/**
 * With 3 left it gives "le quedan 3 lavados" and stops there; with 1 or 0 it also invites the
 * customer to renew.
 */
function cuantoLeQueda({ nombre, quedan }: Abono): string {
  if (quedan > 1) return `A tu ${nombre} le quedan ${quedan} lavados.`;
  return `A tu ${nombre} ${quedan === 1 ? 'le queda un solo lavado' : 'no le quedan lavados'}. Cuando vengas lo podés renovar.`;
}
