/*
 * Lists the customers who are due a reminder, prepares the message for each and notes down that
 * they were told. One query brings the settings and the list together, and the accounts screen
 * uses it too for the number on its button. The search filters those rows in the browser. Opening
 * a row or pressing its button fills `elegido`, which shows `Mandar`, and from there `marcar`
 * tells the service. `Configurar` reads and writes the settings at the same address as the query.
 */
import { Switch } from '@mantine/core';
import { IconBellCheck, IconSettings } from '@tabler/icons-react';
import { useState } from 'react';
import type { ConfigRecordatorios, Recordatorio } from '#servidor/lib/clientes/recordatorios.ts';
import { formatearDinero } from '#shared/formato.ts';
import { puedeCuenta } from '@/clientes/direccion.ts';
import { BotonMandar, Destinatario } from '@/clientes/envios.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide } from '@/nucleo/componentes/Barra.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Columnas, Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCuantos, formatearFecha, haceCuanto, nombreAmable } from '@/nucleo/formato.ts';
import { Mandar } from '@/nucleo/impresion/Mandar.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import type { Palabras } from './palabras.ts';

/**
 * Only a session that may see accounts gives the query a path; for the others it is null. It calls
 * hooks itself, so it has to be called like one, in each render and outside conditions.
 */
export const useRecordatorios = () =>
  useConsulta<{ config: ConfigRecordatorios; lista: Recordatorio[] }>(
    puedeCuenta(useSesion()) ? '/clientes/recordatorios' : null,
  );

export function Recordatorios({ palabras }: { palabras: Palabras }) {
  const sesion = useSesion();
  const consulta = useRecordatorios();
  // Both are undefined until the answer arrives, so the subtitle, the 'Cambiar' button and the
  // settings dialog wait for `config`.
  const { config, lista } = consulta.data ?? {};
  const [buscado, setBuscado] = useState('');
  // Holds the whole reminder and not its id, so the dialog keeps the name, the phone and the
  // balance even if a newer list no longer has that customer.
  const [elegido, setElegido] = useState<Recordatorio>();
  const [configurando, setConfigurando] = useState(false);
  // A scanned code replaces what was in the search box.
  useLector(setBuscado);
  // Notes the reminder without sending anything: both sending the message and 'Ya le avisé' end
  // here. The reminder comes as an argument, so one action serves all the rows, and the notice
  // receives it back as its second parameter to name the customer.
  const marcar = useAccion(
    (api, { clienteId }: Recordatorio) => api.post(`/clientes/${clienteId}/recordado`),
    {
      aviso: (_, { nombre }) => `Quedó anotado que le recordaste a ${nombre}`,
    },
  );
  // Stays undefined while loading, which leaves the footer without a count instead of showing zero
  // customers.
  const filas = lista?.filter((r) => coincide(buscado, r.nombre, r.telefono));

  // With `dias` 30 and `cada` 7, the subtitle speaks of those who have owed for 30 days or more,
  // every 7 days. Turning `activo` off adds a remark there but doesn't empty this list; what it
  // silences is the number on the accounts screen.
  return (
    <Pagina
      titulo="Recordatorios"
      subtitulo={
        config &&
        `A los que deben hace ${formatearCuantos(config.dias, 'día')} o más, cada ${formatearCuantos(config.cada, 'día')}${config.activo ? '' : ' (el aviso está apagado)'}`
      }
      volver={palabras.base}
      acciones={
        config &&
        puedeCuenta(sesion, 'editar') && (
          <Boton icono={IconSettings} onClick={() => setConfigurando(true)}>
            Cambiar
          </Boton>
        )
      }
    >
      <Lista
        nombre="Clientes para recordarles"
        consulta={consulta}
        filas={filas}
        clave={(r) => r.clienteId}
        filtro={buscado}
        barra={<Buscador valor={buscado} alCambiar={setBuscado} ayuda="Buscar por nombre o teléfono" />}
        alAbrir={setElegido}
        columnas={[
          { titulo: 'Cliente', celda: (c) => <Destinatario {...c} /> },
          {
            titulo: 'Debe desde',
            ancho: 8,
            // Gives the age of the debt first, with the exact date under it.
            celda: (r) => <Doble detalle={formatearFecha(r.debeDesde)}>{haceCuanto(r.debeDesde)}</Doble>,
          },
          {
            titulo: 'Último aviso',
            ancho: 8,
            prescindible: true,
            celda: (r) => (r.recordado ? haceCuanto(r.recordado) : 'Nunca'),
          },
          {
            titulo: palabras.deuda,
            ancho: 9,
            numero: true,
            celda: (r) => <Dinero centavos={r.saldoCentavos} />,
          },
          {
            titulo: 'WhatsApp',
            ancho: 9,
            numero: true,
            celda: (r) => <BotonMandar onClick={() => setElegido(r)}>Recordar</BotonMandar>,
          },
        ]}
        pie={filas && formatearCuantos(filas.length, 'cliente')}
        vacio={
          <Vacio
            icono={IconBellCheck}
            titulo={buscado ? 'No está entre los que hay que recordarles' : 'Hoy no hay a quién recordarle'}
            texto="Acá aparecen los que deben hace tiempo, con el mensaje listo para mandarles."
          />
        }
      />
      {elegido && (
        <Mandar
          titulo={`Recordarle a ${elegido.nombre}`}
          telefono={elegido.telefono}
          mensaje={`¡Hola, ${nombreAmable(elegido.nombre)}! Te escribimos de ${sesion.comercio.nombre} para recordarte que ${palabras.tuCuenta} tiene un saldo de ${formatearDinero(elegido.saldoCentavos)}. Cuando puedas, pasá o avisanos cómo querés pagarlo. ¡Gracias!`}
          alMandar={() => marcar.hacer(elegido)}
          otraForma={{ texto: 'Ya le avisé', tecla: 'F7', hacer: () => marcar.hacer(elegido) }}
          alCerrar={() => setElegido(undefined)}
        />
      )}
      {configurando && config && <Configurar config={config} alCerrar={() => setConfigurando(false)} />}
    </Pagina>
  );
}

/**
 * Changes how old a debt must be, how often to insist and whether to give notice. It is mounted on
 * each opening, so it starts from the settings known at that moment.
 */
function Configurar({ config, alCerrar }: { config: ConfigRecordatorios; alCerrar(): void }) {
  // The days admit null in the form because a number field can be left empty.
  const f = useFormulario<{ activo: boolean; dias: number | null; cada: number | null }>(config, config);
  const guardar = useAccion(
    async (api) => {
      // Asks for the settings again just before writing, because they are sent whole. If `cada`
      // became 15 elsewhere while `dias` was being changed to 45 here, the result keeps both,
      // where the copy from the opening would bring back the old `cada`.
      const { config: actual } = await api.get<{ config: ConfigRecordatorios }>('/clientes/recordatorios');
      // The changes are spread last so that they win over the values just read; the other way
      // round, saving would change nothing.
      return api.put('/clientes/recordatorios', { ...actual, ...f.cambios });
    },
    {
      aviso: 'Recordatorios guardados',
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );
  return (
    <Dialogo titulo="Cuándo recordar una deuda" alCerrar={alCerrar} enviar={{ texto: 'Guardar', ...guardar }}>
      <Columnas minimo={10}>
        <CampoNumero label="Cuando debe hace" sufijo="días" {...f.campo('dias')} />
        <CampoNumero label="Y de nuevo cada" sufijo="días" {...f.campo('cada')} />
      </Columnas>
      <Switch label="Avisarme cuando haya a quién recordarle" {...f.marca('activo')} />
    </Dialogo>
  );
}
