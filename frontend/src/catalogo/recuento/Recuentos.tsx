/*
 * Lists the counts, narrows them by name or to the unfinished ones, and starts new ones. A single
 * query brings the rows; the cut and the search work on them in the browser. Opening a row, or
 * finishing the dialog for a new count, leads to the screen of that count, which does the rest.
 */
import { TextInput } from '@mantine/core';
import { IconChartBar, IconClipboardCheck } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { ResumenRecuento } from '#servidor/lib/catalogo/recuentos/ficha.ts';
import { formatearNumero } from '#shared/formato.ts';
import { CampoCategoria } from '@/catalogo/CamposCatalogo.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide } from '@/nucleo/componentes/Barra.tsx';
import { Boton, BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { type Recortes, useRecorte } from '@/nucleo/componentes/vistas.ts';
import { cuando } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { EstadoRecuento } from './Marcas.tsx';

/**
 * Each cut is the label that the person sees and the test that a row must pass to stay.
 */
const RECORTES: Recortes<ResumenRecuento> = {
  abiertos: ['Sólo sin terminar', (r) => r.estado === 'abierto'],
};

export function Recuentos() {
  const { puede, decir } = useSesion();
  const [, ir] = useLocation();
  // Used in three places: it filters the rows by name, it is told to the cut, and it decides
  // whether an empty list says that nothing was found or invites to begin.
  const [buscado, setBuscado] = useState('');
  // The dialog is only mounted while this is true, so each opening begins with a blank form.
  const [nuevo, setNuevo] = useState(false);
  const consulta = useConsulta<ResumenRecuento[]>('/recuentos');
  // The rows go through this cut first and through the search by name afterwards, so a count must
  // pass both. If the cut gives nothing back because there is no data yet, `filas` stays
  // undefined, which is not the same as an empty list.
  const recorte = useRecorte(RECORTES, buscado);
  return (
    <Pagina
      titulo="Control de stock"
      acciones={
        <>
          <Boton icono={IconChartBar} onClick={() => ir('/recuento/diferencias')}>
            Diferencias por mes
          </Boton>
          {puede('productos', 'editar') && (
            <BotonNuevo onClick={() => setNuevo(true)}>Nuevo control</BotonNuevo>
          )}
        </>
      }
    >
      <Lista
        nombre="Controles de stock"
        consulta={consulta}
        filas={recorte.recortar(consulta.data)?.filter((r) => coincide(buscado, r.nombre))}
        recorte={recorte}
        filtro={buscado}
        clave={(r) => r.id}
        barra={<Buscador valor={buscado} alCambiar={setBuscado} ayuda="Buscar por nombre" />}
        columnas={[
          {
            titulo: 'Control',
            celda: (r) => <Doble detalle={`Empezado: ${cuando(r.creado)}`}>{r.nombre}</Doble>,
          },
          { titulo: 'Estado', ancho: 8, celda: (r) => <EstadoRecuento estado={r.estado} /> },
          { titulo: 'Cerrado', ancho: 10, prescindible: true, celda: (r) => r.cerrado && cuando(r.cerrado) },
          { titulo: 'Contados', ancho: 6, numero: true, celda: (r) => formatearNumero(r.contados) },
          {
            titulo: 'Con diferencia',
            ancho: 8,
            numero: true,
            // A discarded count gives false, which React draws as nothing, while an applied or
            // open one without differences shows its 0.
            celda: (r) => r.estado !== 'descartado' && formatearNumero(r.diferencias),
          },
        ]}
        alAbrir={(r) => ir(`/recuento/${r.id}`)}
        pie="Los abiertos y los que se cerraron en los últimos 60 días."
        vacio={
          buscado ? (
            <SinHallazgos buscado={buscado} />
          ) : (
            <Vacio
              icono={IconClipboardCheck}
              titulo="Contá lo que hay de verdad"
              texto={decir(
                'Empezá un control de todo el local o de {unaCategoria}, contá con el lector o en papel, y corregí el stock de una vez.',
              )}
            />
          )
        }
      />
      {nuevo && <Nuevo alCerrar={() => setNuevo(false)} />}
    </Pagina>
  );
}

/**
 * Asks what to count and an optional name, and makes the count in the service before going
 * anywhere: the address of the new count needs the id that comes in the answer.
 */
function Nuevo({ alCerrar }: { alCerrar(): void }) {
  const [, ir] = useLocation();
  // A null category stands for the whole premises, which is how the field words its empty choice.
  const f = useFormulario<{ nombre: string; categoriaId: number | null }>({ nombre: '', categoriaId: null });
  const crear = useAccion((api) => api.post<ResumenRecuento>('/recuentos', f.datos), {
    enFormulario: true,
    // Going to the new count leaves this route, and the dialog disappears with the list, so
    // nothing has to close it. If the service refuses, there is no move and what was typed is
    // still there.
    alTerminar: ({ id }) => ir(`/recuento/${id}`),
  });
  // Spreading the action hands the dialog what runs it and whether it is busy, next to the
  // button's text.
  return (
    <Dialogo titulo="Nuevo control de stock" alCerrar={alCerrar} enviar={{ texto: 'Empezar', ...crear }}>
      <CampoCategoria label="Qué vas a contar" ninguno="Todo el local" {...f.campo('categoriaId')} />
      <TextInput
        label="Nombre"
        description="Si querés, para reconocerlo: «Depósito», «Fin de mes»."
        maxLength={60}
        {...f.texto('nombre')}
      />
    </Dialogo>
  );
}
