/*
 * Shows one pet's card with its dose reminders, and lets them be applied, notified or removed. The
 * pet is looked up in its customer's list rather than passed in, so the card follows that list
 * when it is loaded again. The dose list opens its dialogs through a setter that belongs to the
 * card, which draws them. Permission to edit customers decides what can be changed, and the
 * reminders feature decides whether doses appear at all.
 */
import { Group } from '@mantine/core';
import { IconBrandWhatsapp, IconVaccine } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import type { Mascota } from '#servidor/lib/oficios/mascotas/mascotas.ts';
import type { Recordatorio } from '#servidor/lib/oficios/mascotas/recordatorios.ts';
import { formatearDia, juntar } from '#shared/formato.ts';
import { direccionCliente } from '@/clientes/direccion.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { BotonIcono, BotonNuevo, QuitarFila, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Cargado, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { BotonCambiar, BotonQuitar, Ficha, Notas } from '@/nucleo/componentes/Ficha.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Plazo } from '@/nucleo/componentes/Plazo.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { describir, useMascotasDe } from './datos.ts';
import { AplicarDosis, AvisarDosis, NuevoRecordatorio } from './dosis.tsx';
import { FormularioMascota } from './FormularioMascota.tsx';

export interface CualMascota {
  id: number;
  /**
   * Needed along with the id, because the pet is found in this customer's list.
   */
  clienteId: number;
  /** The dose that it is opened for. */
  dosisId?: number;
}

/**
 * A pet already in hand is shown even while the list is being fetched again. When it isn't there,
 * the message that it is gone waits for the fetch to end, since an older list may lack a pet that
 * was just added.
 */
export function FichaMascota({ id, clienteId, dosisId, alCerrar }: CualMascota & { alCerrar(): void }) {
  const consulta = useMascotasDe(clienteId);
  const mascota = consulta.data?.find((m) => m.id === id);
  if (mascota) return <Detalle mascota={mascota} dosisId={dosisId} alCerrar={alCerrar} />;
  return (
    <Ficha titulo="Mascota" alCerrar={alCerrar}>
      <Cargado consulta={consulta}>
        {() => !consulta.isFetching && <Vacio titulo="Esta mascota ya no está" />}
      </Cargado>
    </Ficha>
  );
}

function Detalle({ mascota, dosisId, alCerrar }: { mascota: Mascota; dosisId?: number; alCerrar(): void }) {
  const sesion = useSesion();
  // Pets have no permission of their own here: editing them takes the one for customers.
  const edita = sesion.puede('clientes', 'editar');
  const conDosis = sesion.tiene('recordatorios_sanitarios');
  const [cambiando, cambiar] = useState(false);
  // Holds the dialog itself as an element, so one at a time is open, and null closes it. The
  // element keeps the props that it was made with; the data form has its own flag instead, and is
  // drawn with the current pet.
  const [dialogo, abrir] = useState<ReactNode>();
  const cerrar = () => abrir(null);
  // Asks first, and closes the card when done, since the pet it shows is no longer on the list.
  const sacar = useAccion((api) => api.post(`/mascotas/${mascota.id}/baja`), {
    pregunta: {
      titulo: `¿Sacar a ${mascota.nombre} de las mascotas?`,
      texto: 'No se avisan más sus dosis.',
      boton: 'Sacar',
      peligro: true,
    },
    aviso: `Se sacó a ${mascota.nombre}`,
    deshacer: true,
    alTerminar: alCerrar,
  });
  return (
    <Ficha
      titulo={mascota.nombre}
      detalle={describir(mascota)}
      alCerrar={alCerrar}
      acciones={edita && <BotonCambiar onClick={() => cambiar(true)}>Cambiar los datos</BotonCambiar>}
      quitar={
        edita && (
          <BotonQuitar tecla="F8" onClick={sacar.hacer}>
            Sacar
          </BotonQuitar>
        )
      }
      principal={
        edita &&
        conDosis && (
          <BotonNuevo onClick={() => abrir(<NuevoRecordatorio mascota={mascota} alCerrar={cerrar} />)}>
            Nuevo recordatorio
          </BotonNuevo>
        )
      }
    >
      <div>
        <Dato titulo="Es de">
          <Enlace a={direccionCliente(sesion, mascota.clienteId)}>{mascota.cliente}</Enlace>
        </Dato>
        <Dato titulo="Celular">{mascota.telefono}</Dato>
        <Dato titulo="Nació el">{mascota.nacimiento && formatearDia(mascota.nacimiento)}</Dato>
      </div>
      <Notas>{mascota.notas}</Notas>
      {conDosis && <Dosis mascotaId={mascota.id} dosisId={dosisId} edita={edita} abrir={abrir} />}
      {cambiando && <FormularioMascota mascota={mascota} alCerrar={() => cambiar(false)} />}
      {dialogo}
    </Ficha>
  );
}

/** Enter applies the first row: the dose that was asked for, else the one that is due first. */
function enOrden(dosis: readonly Recordatorio[], dosisId?: number): Recordatorio[] {
  // The filter makes a new array, so the sort doesn't touch the query's data. The dose asked for
  // scores 1 and the rest 0, which puts it ahead of any date; a tie goes to the earlier date. With
  // dose 4 due in May, dose 7 in June and 7 asked for, the order is 7, 4; with none asked for it
  // is 4, 7.
  const pendientes = dosis
    .filter((d) => !d.hecho)
    .sort(
      (a, b) => Number(b.id === dosisId) - Number(a.id === dosisId) || a.proxima.localeCompare(b.proxima),
    );
  // Doses already applied go to the end in the order they came in, even the one asked for, because
  // there is nothing left to apply.
  return [...pendientes, ...dosis.filter((d) => d.hecho)];
}

function Dosis({
  mascotaId,
  dosisId,
  edita,
  abrir,
}: {
  mascotaId: number;
  dosisId?: number;
  edita: boolean;
  /**
   * The card's own setter: the dialog handed to it is drawn by the card, outside this list.
   */
  abrir(dialogo: ReactNode): void;
}) {
  const consulta = useConsulta<Recordatorio[]>(`/mascotas/${mascotaId}/recordatorios`);
  // The question gets the row, so it can name the reminder that is about to go.
  const quitar = useAccion((api, { id }: Recordatorio) => api.post(`/mascotas/recordatorios/${id}/quitar`), {
    pregunta: ({ nombre }) => ({
      titulo: `¿Quitar el recordatorio de ${nombre}?`,
      texto: 'No se va a avisar esa dosis.',
      boton: 'Quitar',
      peligro: true,
    }),
    aviso: 'Recordatorio quitado',
    deshacer: true,
  });
  // Makes a row handler out of a dialog. A dose already applied opens nothing, so both Enter and
  // F4 do nothing on its row. Both dialogs have to take the same props, the dose and alCerrar.
  const con = (Dialogo: typeof AplicarDosis) => (dosis: Recordatorio) => {
    if (!dosis.hecho) abrir(<Dialogo dosis={dosis} alCerrar={() => abrir(null)} />);
  };
  // Enter is bound to the first for whoever may edit and to the second for the rest, so without
  // that permission Enter and F4 both notify.
  const [aplicar, avisar] = [con(AplicarDosis), con(AvisarDosis)];
  return (
    <Lista
      nombre="Dosis"
      conFoco
      consulta={consulta}
      filas={consulta.data && enOrden(consulta.data, dosisId)}
      clave={(d) => d.id}
      alAbrir={edita ? aplicar : avisar}
      teclas={{ F4: avisar, ...(edita && { Delete: quitar.hacer }) }}
      pie={
        edita ? (
          <span>
            <Tecla leida>Enter</Tecla> Ya se aplicó · <Tecla leida>F4</Tecla> Avisarle ·{' '}
            <Tecla leida>Delete</Tecla> Quitar
          </span>
        ) : (
          <span>
            <Tecla leida>Enter</Tecla> Avisarle
          </span>
        )
      }
      columnas={[
        {
          titulo: 'Dosis',
          celda: (d) => (
            <Doble detalle={juntar(d.aplicada && `La anterior fue el ${formatearDia(d.aplicada)}`, d.notas)}>
              {d.nombre}
            </Doble>
          ),
        },
        {
          titulo: 'Para el',
          ancho: 8,
          // A dose already applied gets a plain date, as there is no deadline left to count down
          // to.
          celda: (d) => (d.hecho ? formatearDia(d.proxima) : <Plazo dia={d.proxima} />),
        },
        {
          titulo: 'Estado',
          ancho: 13.5,
          // Applied outranks notified: a dose whose customer was written to and that was then
          // given reads "Aplicado". The buttons stay out of the Tab order because F4 and Delete
          // already do the same from the keyboard.
          celda: (d) => (
            <Group gap="xs" justify="space-between" wrap="nowrap">
              <Insignia estado={d.hecho ? 'Aplicado' : d.avisado ? 'Cliente avisado' : 'Pendiente'} />
              {!d.hecho && (
                <Group gap={0} wrap="nowrap">
                  <BotonIcono
                    icono={IconBrandWhatsapp}
                    titulo="Avisarle"
                    tabIndex={-1}
                    onClick={() => avisar(d)}
                  />
                  {edita && <QuitarFila titulo="Quitar" tabIndex={-1} onClick={() => quitar.hacer(d)} />}
                </Group>
              )}
            </Group>
          ),
        },
      ]}
      vacio={
        <Vacio
          icono={IconVaccine}
          titulo="Todavía no tiene recordatorios"
          texto="Anotá su vacuna o su antiparasitario, y te decimos cuándo le toca la próxima dosis."
        />
      }
    />
  );
}
