/*
 * Shows one sold bike, lets its frame number be noted and follows its free service. The two inner
 * parts send their changes to the server and hand the whole bike that comes back to the card,
 * which keeps it in state and draws everything from it. The frame dialog opens on demand, or by
 * itself when a number is still due.
 */
import { Group, TextInput } from '@mantine/core';
import { useState } from 'react';
import type { BiciVendida, MarcaService } from '#servidor/lib/oficios/bicis/vendidas.ts';
import { DIAS_VENTANA_SERVICE } from '#shared/bicis.ts';
import { dentroDe, formatearDia, sumarDias } from '#shared/formato.ts';
import { direccionCliente } from '@/clientes/direccion.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Cifra, Dato } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { BotonCambiar, Ficha } from '@/nucleo/componentes/Ficha.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { cuando, formatearFecha, nombreAmable } from '@/nucleo/formato.ts';
import { redactar } from '@/nucleo/impresion/mensaje.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import { Avisarle } from '@/ventas/papeles/Avisarle.tsx';
import { EnlaceVenta } from '@/ventas/papeles/enFicha.tsx';
import { Service } from './columnas.tsx';

/**
 * Shared by the two inner parts. `alCambiar` takes a complete bike, not just the fields that
 * changed.
 */
interface Props {
  bici: BiciVendida;
  alCambiar(bici: BiciVendida): void;
}

/** It follows the answers to its own changes: one of them may take the bike off the list that it came from. */
export function FichaBici({ bici: leida, alCerrar }: { bici: BiciVendida; alCerrar(): void }) {
  const sesion = useSesion();
  // Undefined until the first change. After that it wins over the prop, so showing a different
  // bike takes a fresh mount.
  const [cambiada, setBici] = useState<BiciVendida>();
  const bici = cambiada ?? leida;
  // Worked out on mounting alone: a bike that carries a frame number and has none noted opens the
  // dialog at once, and closing it without writing one doesn't bring it back.
  const [anotando, setAnotando] = useState(bici.conCuadro && !bici.cuadro);
  return (
    <Ficha
      titulo={bici.articulo}
      detalle={`Vendida el ${formatearFecha(bici.fecha)}`}
      alCerrar={alCerrar}
      cifras={<Cifra titulo="Número de cuadro">{bici.cuadro ?? 'Sin anotar'}</Cifra>}
      acciones={
        <BotonCambiar onClick={() => setAnotando(true)}>
          {bici.cuadro ? 'Cambiarlo' : 'Anotarlo'}
        </BotonCambiar>
      }
    >
      <div>
        <Dato titulo="Cliente">
          {bici.clienteId && <Enlace a={direccionCliente(sesion, bici.clienteId)}>{bici.cliente}</Enlace>}
        </Dato>
        <Dato titulo="Celular">{bici.telefono}</Dato>
        <Dato titulo="Comprobante">
          <EnlaceVenta numero={bici.ventaNumero} id={bici.ventaId} />
        </Dato>
      </div>
      {bici.serviceDesde && <ServiceGratis bici={bici} desde={bici.serviceDesde} alCambiar={setBici} />}
      {anotando && <AnotarCuadro bici={bici} alCambiar={setBici} alCerrar={() => setAnotando(false)} />}
    </Ficha>
  );
}

/**
 * An empty number may be saved as well, which is how a wrong one is taken off; the notice then
 * says that it was left without one.
 */
function AnotarCuadro({ bici, alCambiar, alCerrar }: Props & { alCerrar(): void }) {
  const f = useFormulario({ cuadro: bici.cuadro ?? '' });
  // What the reader gives replaces whatever was in the field, and is not saved until the form is
  // sent.
  useLector((cuadro) => f.cambiar({ cuadro }));
  const guardar = useAccion((api) => api.put<BiciVendida>(`/bicis/vendidas/${bici.id}/cuadro`, f.datos), {
    aviso: (guardada) =>
      guardada.cuadro ? `Quedó anotado el cuadro ${guardada.cuadro}` : 'Quedó sin número de cuadro',
    deshacer: true,
    enFormulario: true,
    // The card gets the new bike first and then drops the dialog, so both the number and its
    // button already show the saved state.
    alTerminar(guardada) {
      alCambiar(guardada);
      alCerrar();
    },
    // Gives the card back the bike as this dialog had it, with the earlier number, without reading
    // it again.
    alDeshacer: () => alCambiar(bici),
  });
  return (
    <Dialogo titulo="Número de cuadro" alCerrar={alCerrar} enviar={{ texto: 'Guardar', ...guardar }}>
      <TextInput label={bici.articulo} size="md" maxLength={40} {...f.texto('cuadro')} />
    </Dialogo>
  );
}

/**
 * Drawn only for bikes with a date from which the service is due. Once the service is done, the
 * message and "Ya se hizo" go away and unmarking remains.
 */
function ServiceGratis({ bici, desde, alCambiar }: Props & { desde: string }) {
  const { comercio } = useSesion();
  const { id, cliente, articulo, serviceAvisado, serviceHecho } = bici;
  // One action serves the three marks: `que` is "avisado", "hecho" or "deshacer". Each answer is a
  // whole bike and goes straight to the card.
  const marcar = useAccion(
    (api, que: MarcaService) => api.post<BiciVendida>(`/bicis/vendidas/${id}/service`, { que }),
    {
      alTerminar: alCambiar,
    },
  );
  // Last day of the window. The message names it while it hasn't passed, that day included; later
  // it just invites the customer to come when they can.
  const hasta = sumarDias(desde, DIAS_VENTANA_SERVICE);
  // The service can be marked as done without any notice before it, while the message needs a
  // customer to greet. Unmarking appears as soon as either mark is set.
  return (
    <Tarjeta
      titulo="Service gratis"
      ayuda={`Le toca entre el ${formatearDia(desde)} y el ${formatearDia(hasta)}.`}
      acciones={bici.estadoService !== 'falta' && <Service bici={bici} />}
    >
      <div>
        <Dato titulo="Se le avisó">{serviceAvisado && cuando(serviceAvisado)}</Dato>
        <Dato titulo="Se hizo">{serviceHecho && cuando(serviceHecho)}</Dato>
      </div>
      <Group gap="xs">
        {cliente && !serviceHecho && (
          <Avisarle
            telefono={bici.telefono}
            mensaje={redactar([
              `¡Hola, ${nombreAmable(cliente)}! Te escribimos de ${comercio.nombre}.`,
              `Tu ${articulo} tiene su primer service gratis.`,
              hasta >= dentroDe(0) ? `Traela hasta el ${formatearDia(hasta)}.` : 'Traela cuando puedas.',
            ])}
            alMandar={() => marcar.hacer('avisado')}
          />
        )}
        {!serviceHecho && (
          <Boton tecla="H" onClick={() => marcar.hacer('hecho')}>
            Ya se hizo
          </Boton>
        )}
        {(serviceAvisado || serviceHecho) && (
          <Boton tecla="Delete" onClick={() => marcar.hacer('deshacer')}>
            Desmarcar
          </Boton>
        )}
      </Group>
    </Tarjeta>
  );
}
