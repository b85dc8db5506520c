/*
 * Edits what identifies the shop: its details and its logo, which are loaded and saved separately.
 * The details come in one query and go through Ajustes, which hands the form its fields and calls
 * guardarComercio with the changes. The logo isn't a field of those details but the first image
 * among the shop's attachments, so changing it means uploading a file and then removing the
 * earlier ones.
 */
import { Image, Text, TextInput } from '@mantine/core';
import { IconTrash } from '@tabler/icons-react';
import type { Adjunto } from '#servidor/lib/archivos/adjuntos.ts';
import type { CondicionIva, Comercio as Datos } from '#servidor/lib/nucleo/comercio.ts';
import { CamposFiscales } from '@/arca/CamposFiscales.tsx';
import { guardarComercio } from '@/arca/guardarComercio.ts';
import { Receptor } from '@/archivos/adjuntos/Receptor.tsx';
import { esFoto, subir } from '@/archivos/adjuntos/subir.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { type Api, ErrorApi } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Ajustes } from '@/nucleo/componentes/Ajustes.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Columnas, Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/**
 * The logo stays outside Ajustes because it saves through its own actions, but inside Cargado, so
 * it appears only once the details have loaded.
 */
export function Comercio() {
  // The tax conditions arrive with the details, so the select never has a saved value without its
  // list of choices.
  const consulta = useConsulta<{ comercio: Datos; condicionesIva: CondicionIva[] }>('/comercio');
  return (
    <Cargado consulta={consulta}>
      {({ comercio, condicionesIva }) => (
        <>
          <Ajustes guardado={comercio} guardar={(api, datos) => guardarComercio(api, datos)}>
            {(f) => (
              <Tarjeta titulo="Datos del comercio" ayuda="Salen en los tickets y en todo lo que imprimís.">
                <TextInput label="Nombre" maxLength={80} {...f.texto('nombre')} />
                <Columnas minimo={14}>
                  <TextInput label="Domicilio" maxLength={120} {...f.texto('domicilio')} />
                  <TextInput label="Teléfono" inputMode="tel" maxLength={40} {...f.texto('telefono')} />
                </Columnas>
                <CamposFiscales
                  condiciones={condicionesIva}
                  cuit={f.texto('cuit')}
                  condicion={f.texto('condicionIva')}
                />
              </Tarjeta>
            )}
          </Ajustes>
          <Logo />
        </>
      )}
    </Cargado>
  );
}

/**
 * The shop is a single record, hence the fixed id. Uploading and listing both have to use this
 * pair, or a new logo would be stored where the query doesn't look.
 */
const EL_COMERCIO = { entidad: 'comercio', entidadId: 1 } as const;

function Logo() {
  // Without this permission the card shows just the picture or the text that there is none, with
  // no way to upload or remove.
  const edita = useSesion().puede('configuracion', 'editar');
  const consulta = useConsulta<Adjunto[]>('/adjuntos', { entidad: 'comercio', id: EL_COMERCIO.entidadId });
  // Attachments that aren't images are ignored, so they are neither shown as the logo nor removed
  // with it. While the data is loading the list is empty.
  const imagenes = consulta.data?.filter((a) => a.esImagen) ?? [];
  // All of them: when the principal one goes, the next would take its place.
  const quitarTodas = async (api: Api) => {
    // Removes one at a time, so a failure stops the loop and leaves the remaining images in place.
    for (const { id } of imagenes) await api.post(`/adjuntos/${id}/quitar`);
  };
  // Uploads first and removes afterwards, so a failed upload leaves the old logo as it was. The
  // new image survives the removal because imagenes is the list from the render that started the
  // action, before the upload existed.
  const cambiar = useAccion(
    async (api, [archivo]: File[]) => {
      // An empty selection leaves archivo undefined, and it gets the same message as a file of the
      // wrong kind.
      if (!archivo || !esFoto(archivo))
        throw new ErrorApi('El logo tiene que ser una imagen.', 'Elegí un JPG o un PNG.');
      await subir(api, EL_COMERCIO, archivo);
      await quitarTodas(api);
    },
    { aviso: 'Logo guardado', deshacer: true },
  );
  const quitar = useAccion(quitarTodas, {
    aviso: 'Quitaste el logo',
    deshacer: true,
    pregunta: {
      titulo: '¿Quitar el logo?',
      texto: 'Deja de salir en los tickets.',
      boton: 'Quitar',
      peligro: true,
    },
  });

  const [logo] = imagenes;
  const muestra = logo ? (
    <Image src={logo.miniatura} alt="El logo" h="6rem" w="fit-content" maw="100%" fit="contain" radius="sm" />
  ) : (
    <Text size="sm">Todavía no hay un logo.</Text>
  );
  return (
    <Tarjeta
      titulo="Logo"
      ayuda="Se ve al entrar y en los tickets. Sale mejor uno simple, oscuro sobre blanco."
    >
      <Cargado consulta={consulta}>
        {() =>
          edita ? (
            <Receptor
              texto={logo ? 'Cambiar el logo' : 'Elegir una imagen'}
              soloFotos
              ocupado={cambiar.ocupada}
              alRecibir={cambiar.hacer}
              acciones={
                logo && (
                  <Boton size="xs" icono={IconTrash} onClick={quitar.hacer}>
                    Quitar
                  </Boton>
                )
              }
            >
              {muestra}
            </Receptor>
          ) : (
            muestra
          )
        }
      </Cargado>
    </Tarjeta>
  );
}
