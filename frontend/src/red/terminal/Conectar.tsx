/*
 * Takes a new PC through connecting as a register in two steps: find the main PC, then give its
 * code and a name for this one. `Conectar` holds the chosen main PC, and that value alone decides
 * which step shows. The search may give none, one or several; only several need a choice by the
 * user. The last step posts the code together with the address and port found, and passes the
 * answer to `notarPuesto`.
 */
import { Text, TextInput } from '@mantine/core';
import { IconDeviceDesktop } from '@tabler/icons-react';
import { useState } from 'react';
import type { CajaConectada, PrincipalEncontrada } from '#servidor/red/terminal/tipos.ts';
import { juntar } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import clases from '@/nucleo/componentes/Portada.module.css';
import { PieDePortada, Portada } from '@/nucleo/componentes/Portada.tsx';
import { notarPuesto } from '@/nucleo/puesto/estado.ts';

/** A new PC becomes one more register of a shop that has its main PC. */
export default function Conectar({ alVolver }: { alVolver(): void }) {
  // Undefined means the search step. Going back from the second step clears it, which mounts
  // `Buscar` afresh, with an empty address and no list.
  const [principal, setPrincipal] = useState<PrincipalEncontrada>();
  if (!principal) return <Buscar alElegir={setPrincipal} alVolver={alVolver} />;
  return <Emparejar principal={principal} alVolver={() => setPrincipal(undefined)} />;
}

/**
 * Thrown inside the search action, so that finding nothing reaches the screen by the same way as a
 * failed request.
 */
const SIN_PRINCIPAL = new ErrorApi(
  'No encontramos la PC principal.',
  'Revisá que esté prendida, con Torvelo abierto y «Varias cajas» prendido, y probá con la dirección que muestra ahí.',
);

/**
 * One form with two modes, for typing an address and for choosing among the PCs found. Submit and
 * "back" change their meaning with the mode: back from the list returns to the address, and back
 * from the address leaves the step.
 */
function Buscar({
  alElegir,
  alVolver,
}: {
  alElegir(principal: PrincipalEncontrada): void;
  alVolver(): void;
}) {
  const [direccion, setDireccion] = useState('');
  const [halladas, setHalladas] = useState<PrincipalEncontrada[]>([]);
  const [lugar, setLugar] = useState(0);
  const buscar = useAccion(
    async (api) => {
      // The address goes as typed, even empty: that is the request to look through the shop's
      // network.
      const todas = await api.post<PrincipalEncontrada[]>('/caja-conectada/buscar', { direccion });
      const [unica] = todas;
      if (!unica) throw SIN_PRINCIPAL;
      // A single result skips the list and goes straight to the code. With two or more, the list
      // is stored and the form changes to the radio buttons.
      if (todas.length === 1) alElegir(unica);
      else setHalladas(todas);
    },
    { enFormulario: true },
  );
  // This is also what sets the mode: with an empty list it is undefined, so the address field
  // shows and submitting searches. Once it has a value, submitting hands over that PC instead.
  const elegida = halladas[lugar];
  return (
    <Portada
      titulo="Conectar esta PC como caja"
      texto="Va a vender con los mismos datos que la PC principal de tu comercio."
      ancho={36}
      alEnviar={elegida ? () => alElegir(elegida) : buscar.hacer}
    >
      {elegida ? (
        <div role="radiogroup" aria-label="Cuál es tu PC principal" className={clases.personas}>
          {halladas.map((una, i) => (
            <label key={`${una.direccion}:${una.puerto}`} className={clases.opcion}>
              <input
                type="radio"
                name="principal"
                // biome-ignore lint/a11y/noAutofocus: it takes the place of the field that had the focus.
                autoFocus={i === 0}
                checked={una === elegida}
                onChange={() => setLugar(i)}
              />
              <IconDeviceDesktop size="1.25rem" aria-hidden />
              {decirPrincipal(una)}
            </label>
          ))}
        </div>
      ) : (
        <>
          <Text size="sm">
            En la PC principal, entrá a Configuración → Varias cajas, prendelo y tocá «Conectar una caja».
          </Text>
          <TextInput
            label="Dirección de la PC principal"
            description="Si la dejás vacía, la buscamos en la red del local."
            placeholder="192.168.0.10"
            autoFocus
            value={direccion}
            onChange={(evento) => setDireccion(evento.currentTarget.value)}
          />
        </>
      )}
      <PieDePortada accion={buscar} alVolver={elegida ? () => setHalladas([]) : alVolver}>
        {elegida ? 'Seguir' : 'Buscar la PC principal'}
      </PieDePortada>
    </Portada>
  );
}

/**
 * Shared by the radio buttons and the second step, so the PC reads the same before and after it is
 * chosen.
 */
const decirPrincipal = ({ comercio, equipo, direccion }: PrincipalEncontrada) =>
  juntar(comercio, equipo, direccion);

/**
 * The code field accepts 9 characters for a code of 6 digits, which leaves room for separators
 * when it is typed or pasted.
 */
function Emparejar({ principal, alVolver }: { principal: PrincipalEncontrada; alVolver(): void }) {
  const f = useFormulario({ codigo: '', nombre: '' });
  const { direccion, puerto } = principal;
  // Address and port come from the PC that was found, not from what the user typed, and they are
  // spread last so that no form field can replace them. On success the answer itself goes to
  // `notarPuesto`.
  const conectar = useAccion(
    (api) => api.post<CajaConectada>('/caja-conectada/conectar', { ...f.datos, direccion, puerto }),
    { enFormulario: true, alTerminar: notarPuesto },
  );
  return (
    <Portada
      titulo="Conectar esta PC como caja"
      texto={decirPrincipal(principal)}
      ancho={36}
      alEnviar={conectar.hacer}
    >
      <TextInput
        label="Código"
        required
        description="Los 6 números que muestra la PC principal al tocar «Conectar una caja»."
        size="lg"
        descriptionProps={{ fz: 'sm' }}
        inputMode="numeric"
        maxLength={9}
        autoFocus
        {...f.texto('codigo')}
      />
      <TextInput label="Nombre de esta caja" placeholder="Caja 2" maxLength={40} {...f.texto('nombre')} />
      <PieDePortada accion={conectar} alVolver={alVolver}>
        Conectar
      </PieDePortada>
    </Portada>
  );
}
