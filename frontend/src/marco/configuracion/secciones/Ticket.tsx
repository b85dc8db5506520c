/*
 * Edits what the ticket carries, next to a preview that follows the edits. The sales settings are
 * loaded first, then `Ajustes` hands its draft `f` to the fields and knows how to store it. The
 * preview and the trial print read that same draft rather than the stored ticket, so a change can
 * be judged before saving.
 */
import { Group, Input, Stack, Switch, Textarea, TextInput } from '@mantine/core';
import type { ConfigTicket } from '#shared/ticket.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { type Membrete, useConfigVentas } from '@/nucleo/comercio.ts';
import { Ajustes, type Borrador } from '@/nucleo/componentes/Ajustes.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoCelular } from '@/nucleo/componentes/Campos.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { VistaPrevia } from '@/nucleo/componentes/VistaPrevia.tsx';
import { comoPapel } from '@/nucleo/impresion/Comprobante.tsx';
import { imprimir } from '@/nucleo/impresion/papel.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { ticketDe } from '@/ventas/ticket.tsx';
import clases from '../Configuracion.module.css';
import { Impresora } from './Impresora.tsx';
import { ventaDePrueba } from './ventaDePrueba.ts';

/**
 * The shop's details and its logo are only read here, to head the preview; what gets stored is the
 * ticket's settings. `Diseno` is told just whether there is a logo, for its hint.
 */
export default function Ticket() {
  return (
    <Cargado consulta={useConfigVentas()}>
      {({ ticket, comercio, logo }) => (
        <Ajustes guardado={ticket} guardar={(api, datos) => api.put('/ventas/ticket', datos)}>
          {(f) => (
            <div className={clases.ticket}>
              <Stack gap="sm">
                <Impresora {...f} />
                <Diseno {...f} hayLogo={logo !== null} />
                <Tarjeta titulo="WhatsApp del dueño" ayuda="Para mandarle el resumen al cerrar la caja.">
                  <CampoCelular maxLength={30} {...f.texto('whatsappDueno')} />
                </Tarjeta>
              </Stack>
              <Muestra ticket={f.datos} comercio={comercio} logo={logo} />
            </div>
          )}
        </Ajustes>
      )}
    </Cargado>
  );
}

/**
 * What switching the colour on puts in the draft, in the #rrggbb form a colour input needs.
 * Switching off and on again comes back to this one, not to the colour picked before.
 */
const COLOR_INICIAL = '#3F3BD9';

/**
 * `hayLogo` is taken out first, so that `f` is left as the plain draft with its field helpers.
 */
function Diseno({ hayLogo, ...f }: Borrador<ConfigTicket> & { hayLogo: boolean }) {
  // The switch has no setting of its own: it is on or off by what `color` holds, and the picker
  // appears by the same value.
  const { color } = f.datos;
  return (
    <Tarjeta titulo="Qué lleva el ticket">
      <Switch
        label="El logo"
        description={!hayLogo && 'Primero cargalo en «Datos del comercio».'}
        {...f.marca('logo')}
      />
      <Textarea label="Mensaje al pie" rows={2} maxLength={200} {...f.texto('pie')} />
      <TextInput
        label="Código QR"
        description="Una dirección o un texto: tu Instagram, tu WhatsApp. Vacío, no sale."
        maxLength={300}
        {...f.texto('qr')}
      />
      <Group justify="space-between" wrap="nowrap">
        <Switch
          label="Un color"
          description="Se ve en los PDF y en impresoras a color."
          checked={color !== ''}
          onChange={({ currentTarget }) => f.cambiar({ color: currentTarget.checked ? COLOR_INICIAL : '' })}
        />
        {color && (
          <Input type="color" aria-label="Color del ticket" flex="0 0 4rem" pointer {...f.texto('color')} />
        )}
      </Group>
    </Tarjeta>
  );
}

/**
 * Takes the draft's ticket together with the shop's details, as a real ticket would.
 */
function Muestra(membrete: Membrete) {
  const { usuario, decir } = useSesion();
  // The made-up sale goes through the same `ticketDe` as real ones, so a change to the ticket's
  // layout shows here without further work.
  const comprobante = ticketDe(ventaDePrueba(usuario.nombre, decir('{Producto}')));
  // Without its bars: a scan must not take it for a real sale.
  const papel = comoPapel(membrete, { ...comprobante, titulo: 'Ticket de prueba', codigo: undefined });
  // Prints the very sheet on show, on the printer chosen in the draft, so a printer can be tried
  // before it is saved. Nothing goes to the server from here.
  const probar = useAccion(() => imprimir(papel, membrete.ticket.impresora));
  return (
    <Tarjeta titulo="Así sale">
      <Boton px="xs" tecla="Ctrl+P" loading={probar.ocupada} onClick={probar.hacer}>
        Imprimir prueba
      </Boton>
      <VistaPrevia papel={papel} />
    </Tarjeta>
  );
}
