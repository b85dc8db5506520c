/*
 * Lets an owner who forgot the PIN choose a new one, proving who they are with the rescue code or
 * with an answer from support. The open tab decides which of two endpoints gets the post, and
 * either answer goes to `alEntrar`. The support tab first fetches a request, which the owner
 * copies and sends, and then takes the code that comes back.
 */
import { Group, Stack, Tabs, Text, Textarea, TextInput } from '@mantine/core';
import { IconCopy } from '@tabler/icons-react';
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { useAccion } from '@/nucleo/api/accion.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { PieDePortada, Portada } from '@/nucleo/componentes/Portada.tsx';
import { copiarTexto } from '@/nucleo/escritorio.ts';
import type { Ingreso } from '@/nucleo/sesion/sesion.ts';
import type { Persona } from './Entrada.tsx';
import { usePinNuevo } from './pinNuevo.tsx';

interface Props {
  dueno: Persona;
  alEntrar(ingreso: Ingreso): void;
  alVolver(): void;
}

/** An owner's way back in: the rescue code, or an answer signed by support. */
export default function Recuperar({ dueno, alEntrar, alVolver }: Props) {
  const hay = useConsulta<{ tieneCodigo: boolean; soporte: boolean }>('/rescate').data;
  // Null until a tab is clicked; as long as it is, the tab may still follow the answer of
  // `/rescate`.
  const [elegido, setElegido] = useState<string | null>(null);
  // A click wins over everything. Otherwise support opens only when the answer says that there is
  // no code and that support is available; while it loads, or with neither, the code tab stands.
  // The value is also the last part of the path in the post, so renaming a tab changes the
  // endpoint.
  const medio = elegido ?? (hay?.tieneCodigo === false && hay.soporte ? 'soporte' : 'codigo');
  const f = useFormulario({ codigo: '', respuesta: '' });
  const pin = usePinNuevo();
  // Both texts travel whichever tab is open, the other one usually empty. `leer` throws before the
  // post if the PINs differ.
  const recuperar = useAccion(
    (api) => api.post<Ingreso>(`/rescate/${medio}`, { usuarioId: dueno.id, pin: pin.leer(), ...f.datos }),
    { enFormulario: true, alTerminar: alEntrar },
  );
  // `keepMounted={false}` matters twice: the hidden tab's required field can't block the sending,
  // and the request to support is not made until its tab opens. What was typed outlives a change
  // of tab because the form's state is held up here.
  return (
    <Portada
      titulo="Recuperar el acceso"
      texto={`Para ${dueno.nombre}.`}
      ancho={32}
      alEnviar={recuperar.hacer}
    >
      <Tabs value={medio} onChange={setElegido} keepMounted={false}>
        <Tabs.List grow mb="sm">
          <Tabs.Tab value="codigo">Tengo el código de rescate</Tabs.Tab>
          {hay?.soporte && <Tabs.Tab value="soporte">Pedir ayuda a soporte</Tabs.Tab>}
        </Tabs.List>
        <Tabs.Panel value="codigo">
          <TextInput
            label="Código de rescate"
            required
            description="Las 12 letras y números que guardaste al empezar."
            placeholder="XXXX-XXXX-XXXX"
            autoFocus={elegido === null}
            {...f.texto('codigo')}
          />
        </Tabs.Panel>
        <Tabs.Panel value="soporte">
          <Stack gap="xs">
            <PedidoASoporte />
            <Textarea label="Código que te mandó soporte" required rows={2} {...f.texto('respuesta')} />
          </Stack>
        </Tabs.Panel>
      </Tabs>
      {pin.campos}
      <PieDePortada accion={recuperar} alVolver={alVolver}>
        Entrar con el PIN nuevo
      </PieDePortada>
    </Portada>
  );
}

interface Desbloqueo {
  comercio: string;
  instalacion: string;
  pedido: string;
}

function PedidoASoporte() {
  // Asking again gives the same request for a day, and the new one once it has run out.
  const consulta = useQuery({
    queryKey: ['/rescate/pedido'],
    // A post inside a query, so it goes out by itself when the tab opens, with no button to press.
    queryFn: () => api.post<Desbloqueo>('/rescate/pedido'),
  });
  // The hook has to be called on every render, before there is any data, so the data arrives as an
  // argument of the click.
  const copiar = useAccion(
    (_api, { comercio, instalacion, pedido }: Desbloqueo) =>
      copiarTexto(
        `Necesito recuperar el acceso a Torvelo.\nComercio: ${comercio}\nInstalación: ${instalacion}\nPedido: ${pedido}`,
      ),
    { aviso: 'Datos copiados' },
  );
  return (
    <Cargado consulta={consulta}>
      {(datos) => (
        <div>
          <Group justify="space-between">
            <Text size="sm">Mandale estos datos a soporte:</Text>
            <Boton size="xs" icono={IconCopy} onClick={() => copiar.hacer(datos)}>
              Copiar
            </Boton>
          </Group>
          <Dato titulo="Comercio">{datos.comercio}</Dato>
          <Dato titulo="Instalación">{datos.instalacion}</Dato>
          <Dato titulo="Pedido">{datos.pedido}</Dato>
        </div>
      )}
    </Cargado>
  );
}
