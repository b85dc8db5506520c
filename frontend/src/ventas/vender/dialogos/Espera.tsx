/*
 * Puts the current sale on hold and brings held ones back. Both dialogs close first and then queue
 * their work with enOrden, so it runs after whatever was already waiting. Retomar lists the held
 * sales with what they carry and their total, and warns when one may have been charged at another
 * till that can't be reached.
 */
import { Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import type { VentaEnEspera } from '#servidor/lib/ventas/mostrador.ts';
import { sinConexion } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { useConfigVentas } from '@/nucleo/comercio.ts';
import { Buscador, coincide } from '@/nucleo/componentes/Barra.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { esBorrador, estaEmpezada } from '../cuentas/borrador.ts';
import { sumasDe } from '../cuentas/sumas.ts';
import { enOrden } from '../mostrador/cola.ts';
import type { Cerrable } from '../mostrador/dialogo.ts';
import { dejarEnEspera, nombreDe, retomar } from '../mostrador/espera.ts';
import { borrador } from '../mostrador/estado.ts';

/**
 * The name is optional: a blank one is passed on as an empty string, and the placeholder shows the
 * one that nombreDe gives the draft.
 */
export function DejarEnEspera({ alCerrar }: Cerrable) {
  const [nombre, setNombre] = useState('');
  const dejar = () => {
    alCerrar();
    enOrden(() => dejarEnEspera(nombre.trim()));
  };
  return (
    <Dialogo
      titulo="Dejar la venta en espera"
      subtitulo="Atendés a otra persona, y después la retomás con F8."
      alCerrar={alCerrar}
      enviar={{ texto: 'Dejar en espera', hacer: dejar }}
    >
      <TextInput
        label="Un nombre para reconocerla"
        placeholder={nombreDe(borrador.leer())}
        maxLength={40}
        value={nombre}
        onChange={(evento) => setNombre(evento.currentTarget.value)}
      />
    </Dialogo>
  );
}

/**
 * Takes the place of the articles in the row of a sale whose till has no connection.
 */
const puedeEstarCobrada = (caja: string) => (
  <Text span inherit c="orange" fw={600}>
    {caja} está sin conexión: fijate si no la cobró allá
  </Text>
);
const QUIZAS_EN_OTRA = 'Sin conexión: antes de cobrar una, fijate que no la hayan cobrado en otra caja.';

/**
 * Search, contents and total all depend on datos being a valid draft; a held sale that isn't one
 * is still listed and can be opened, but shows no articles or total.
 */
export function Retomar({ alCerrar }: Cerrable) {
  const consulta = useConsulta<VentaEnEspera[]>('/ventas/espera');
  const { data: config } = useConfigVentas();
  const sinLinea = useCelda(sinConexion);
  const [buscado, setBuscado] = useState('');
  // Serves both as the detail under the name and as text for the search, so typing an article
  // finds the sale that carries it.
  const queLleva = ({ datos }: VentaEnEspera) =>
    esBorrador(datos) ? datos.renglones.map((r) => r.nombre).join(', ') : '';
  // The subtitle has room for one notice: the risk of charging twice goes before the reminder that
  // the current sale will be put on hold in exchange.
  return (
    <Dialogo
      titulo="Ventas en espera"
      subtitulo={
        // What was put on hold without connection has no id of the main PC, and no other till has seen it.
        (sinLinea && consulta.data?.some(({ id }) => id > 0) && QUIZAS_EN_OTRA) ||
        (estaEmpezada(borrador.leer()) && 'La venta de ahora queda en espera en su lugar.')
      }
      ancho={40}
      alCerrar={alCerrar}
    >
      <Lista
        nombre="Ventas en espera"
        barra={
          <Buscador valor={buscado} alCambiar={setBuscado} ayuda="Elegí con las flechas y Enter, o buscá" />
        }
        consulta={consulta}
        filas={consulta.data?.filter((v) => coincide(buscado, v.nombre, queLleva(v)))}
        filtro={buscado}
        clave={(v) => v.id}
        altoMaximo={19}
        columnas={[
          {
            titulo: 'Venta',
            celda: (v) => (
              <Doble detalle={v.cajaSinConexion ? puedeEstarCobrada(v.cajaSinConexion) : queLleva(v)}>
                {v.nombre}
              </Doble>
            ),
          },
          { titulo: 'Desde', ancho: 9, celda: (v) => cuando(v.creado) },
          {
            titulo: 'Total',
            ancho: 8,
            numero: true,
            // Worked out with today's settings rather than read from the held sale, so it stays
            // blank until they have loaded.
            celda: ({ datos }) =>
              config && esBorrador(datos) && <Dinero centavos={sumasDe(datos, config).totalCentavos} />,
          },
        ]}
        alAbrir={(venta) => {
          // Closes before retomar is queued, so the dialog isn't open while the draft is being
          // replaced.
          alCerrar();
          enOrden(() => retomar(venta), 'entrada');
        }}
        vacio={buscado ? <SinHallazgos buscado={buscado} /> : <Vacio titulo="No hay ventas en espera" />}
      />
    </Dialogo>
  );
}
