/*
 * Provides the pieces for delivery notes that a work and a plain sale have in common: the list of
 * notes, the inputs for a new one and the record of an existing one. The list only reports the id
 * that was clicked; its owner keeps that id and mounts the record with it. The record then reads
 * the full note itself, and builds both the view on screen and the printable paper from the same
 * function.
 */
import { Anchor, Stack, TextInput, Title } from '@mantine/core';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { Remito, ResumenRemito } from '#servidor/lib/distribucion/remitos.ts';
import { juntar } from '#shared/formato.ts';
import { puedeFicha } from '@/clientes/direccion.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import clases from '@/nucleo/componentes/Ficha.module.css';
import { BotonQuitar, Ficha } from '@/nucleo/componentes/Ficha.tsx';
import type { Formulario } from '@/nucleo/componentes/formulario.ts';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { Doble } from '@/nucleo/componentes/Lista.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { VistaComprobante } from '@/nucleo/impresion/VistaComprobante.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { comprobanteDe, mensajeDe, tituloDe } from './papel.tsx';

/** Of a work or of a plain sale; nothing while there are none. */
export function Remitos({
  remitos,
  alAbrir,
}: {
  remitos: readonly ResumenRemito[];
  alAbrir(id: number): void;
}) {
  if (remitos.length === 0) return null;
  return (
    <section>
      <Title order={3}>Remitos</Title>
      <ul className={clases.filas} aria-label="Remitos">
        {remitos.map((remito) => (
          <li key={remito.id}>
            <Doble detalle={juntar(cuando(remito.fecha), remito.recibe && `Recibió ${remito.recibe}`)}>
              <Anchor
                component="button"
                type="button"
                inherit
                underline="always"
                mih="1.5rem"
                onClick={() => alAbrir(remito.id)}
              >
                {tituloDe(remito)}
              </Anchor>
            </Doble>
            {remito.anulado && <Insignia estado="Anulado" />}
          </li>
        ))}
      </ul>
    </section>
  );
}

/**
 * Holds no state and sends nothing: the caller owns the form, passes it as `f` and submits its
 * data. The field names must match the keys of that form.
 */
export function CamposRemito({ f }: { f: Formulario<{ recibe: string; direccion: string; notas: string }> }) {
  return (
    <Stack gap="xs">
      <Columnas>
        <TextInput
          name="recibe"
          label="Quién recibe"
          placeholder="Si querés"
          maxLength={80}
          {...f.texto('recibe')}
        />
        <TextInput label="Dónde se entrega" maxLength={160} {...f.texto('direccion')} />
      </Columnas>
      <TextInput label="Notas" placeholder="Salen en el remito" maxLength={300} {...f.texto('notas')} />
    </Stack>
  );
}

interface Props {
  id: number;
  /** Whose telephone it goes to. */
  clienteId: number | null;
  alCerrar(): void;
}

/**
 * Until the note arrives the title is a plain 'Remito', and there is neither an annul button nor a
 * paper to hand over. `alCerrar` runs both when the user closes the record and once an annulment
 * finishes, so the owner has to unmount it there.
 */
export function VerRemito({ id, clienteId, alCerrar }: Props) {
  const sesion = useSesion();
  const consulta = useConsulta<Remito>(`/obras/remitos/${id}`);
  // The client is read just for the telephone. With no client on the sale, or a session that may
  // not open client records, there is no path to ask for and `telefono` goes on as undefined.
  const cliente = useConsulta<{ cliente: Cliente }>(
    clienteId !== null && puedeFicha(sesion) ? `/clientes/${clienteId}` : null,
  ).data?.cliente;
  const remito = consulta.data;
  // These texts are built on each render, also before the note is loaded, hence the optional
  // chaining; the button that shows them exists only once it is. The stock sentence appears only
  // for a work's note: number 12 of a work warns that its goods return to stock and are owed
  // again, while number 12 of a plain sale just says it can't be undone.
  const anular = useAccion((api) => api.post(`/obras/remitos/${id}/anular`), {
    aviso: `Remito N.º ${remito?.numero} anulado`,
    pregunta: {
      titulo: `¿Anular el remito N.º ${remito?.numero}?`,
      texto: `${remito?.obra ? 'Lo que llevaba vuelve al stock y queda otra vez por entregar. ' : ''}No se puede deshacer.`,
      boton: 'Anular',
      peligro: true,
    },
    alTerminar: alCerrar,
  });
  // Annulling is offered only when the note is loaded, isn't annulled yet and the session may edit
  // sales.
  return (
    <Ficha
      titulo={remito ? tituloDe(remito) : 'Remito'}
      alCerrar={alCerrar}
      quitar={
        remito &&
        !remito.anulado &&
        sesion.puede('ventas', 'editar') && (
          <BotonQuitar tecla="Delete" loading={anular.ocupada} onClick={anular.hacer}>
            Anular
          </BotonQuitar>
        )
      }
      papel={
        remito && (
          <Entregar
            comprobante={comprobanteDe(remito)}
            mensaje={mensajeDe(remito, sesion.comercio.nombre)}
            telefono={cliente?.telefono}
          />
        )
      }
    >
      <Cargado consulta={consulta}>
        {(leido) => <VistaComprobante comprobante={comprobanteDe(leido)} />}
      </Cargado>
    </Ficha>
  );
}
