/*
 * Puts the pet lists behind one page, where the address decides which one is seen. Each list gets
 * the same props: the filter that leads to the others, and the ways to open a card or start a new
 * pet. The form and the card belong to the page and not to the lists, so they work alike from any
 * of them. A pet just saved goes straight to its card.
 */
import { IconPaw } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { useLocation } from 'wouter';
import type { Mascota } from '#servidor/lib/oficios/mascotas/mascotas.ts';
import { MASCOTAS_POR_LISTA } from '#shared/mascotas.ts';
import { Destinatario } from '@/clientes/envios.tsx';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { DosisProximas, Recompras } from './Avisos.tsx';
import { MASCOTA, PROXIMA_DOSIS } from './columnas.tsx';
import { type CualMascota, FichaMascota } from './FichaMascota.tsx';
import { FormularioMascota } from './FormularioMascota.tsx';

export default function Mascotas() {
  const { puede, tiene } = useSesion();
  const [direccion, ir] = useLocation();
  /** With the name that it was looked for by. */
  const [creando, crear] = useState<string>();
  const [abierta, abrir] = useState<CualMascota>();
  // Feature checks that fail leave false in the array, and the filter takes them out. With a
  // single view left there is nothing to switch between, and the bar does without the filter.
  const vistas = [
    { valor: '/mascotas', titulo: 'Todas', Contenido: Todas },
    tiene('recordatorios_sanitarios') && {
      valor: '/mascotas/dosis',
      titulo: 'Les toca una dosis',
      Contenido: DosisProximas,
    },
    tiene('aviso_recompra') && {
      valor: '/mascotas/alimento',
      titulo: 'Se les termina el alimento',
      Contenido: Recompras,
    },
  ].filter((vista) => vista !== false);
  const edita = puede('clientes', 'editar');
  // An address whose view isn't available finds nothing, and the defaults show the full list.
  // Without the reminders feature, "/mascotas/dosis" is drawn as "/mascotas", with that option
  // marked.
  const { valor = '/mascotas', Contenido = Todas } = vistas.find((v) => v.valor === direccion) ?? {};
  // The form is open for any string, even an empty one: the button starts it with '' and a search
  // with the text looked for. That is why it is compared with undefined and not just tested.
  return (
    <Pagina
      titulo="Mascotas"
      acciones={edita && <BotonNuevo onClick={() => crear('')}>Nueva mascota</BotonNuevo>}
    >
      <Contenido
        vistas={
          vistas.length > 1 && <Filtros nombre="Mostrar" valor={valor} alCambiar={ir} opciones={vistas} />
        }
        abrir={abrir}
        crear={edita && crear}
      />
      {creando !== undefined && (
        <FormularioMascota nombre={creando} alGuardar={abrir} alCerrar={() => crear(undefined)} />
      )}
      {abierta && <FichaMascota {...abierta} alCerrar={() => abrir(undefined)} />}
    </Pagina>
  );
}

export interface PropsVista {
  /** The way to the others, for its bar. */
  vistas: ReactNode;
  /**
   * A whole pet fits as well, since it carries its id and its clienteId; the dose is given just
   * when the card is opened for one.
   */
  abrir(mascota: CualMascota): void;
  /**
   * False for whoever may not edit customers.
   */
  crear: ((nombre: string) => void) | false;
}

function Todas({ vistas, abrir, crear }: PropsVista) {
  const { tiene } = useSesion();
  const [q, buscar] = useState('');
  // The search is done by the server, over all the pets and not just the ones on screen.
  const consulta = useConsulta<Mascota[]>('/mascotas', { q }, { conservar: true });
  // Counts 0 until the first answer. A count equal to the limit is taken as a list that was cut
  // short, so the footer invites to search instead of giving a total.
  const cuantas = consulta.data?.length ?? 0;
  return (
    <Lista
      nombre="Mascotas"
      consulta={consulta}
      filas={consulta.data}
      filtro={q}
      clave={(m) => m.id}
      alAbrir={abrir}
      barra={
        <>
          <Buscador valor={q} alCambiar={buscar} ayuda="Buscar por mascota, dueño o raza" />
          {vistas}
        </>
      }
      columnas={[
        MASCOTA,
        { titulo: 'Es de', celda: (m) => <Destinatario nombre={m.cliente} telefono={m.telefono} /> },
        tiene('recordatorios_sanitarios') && PROXIMA_DOSIS,
      ]}
      pie={
        cuantas === MASCOTAS_POR_LISTA
          ? `Se muestran las primeras ${cuantas}: buscá para ver las demás.`
          : formatearCuantos(cuantas, 'mascota')
      }
      vacio={
        q ? (
          <SinHallazgos buscado={q} alAgregar={crear} />
        ) : (
          <Vacio
            icono={IconPaw}
            titulo="Todavía no hay mascotas"
            texto="Agregá con F2 las de tus clientes, y vas a saber a quién le toca la vacuna o se le termina el alimento."
          />
        )
      }
    />
  );
}
