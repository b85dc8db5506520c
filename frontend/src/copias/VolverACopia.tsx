/*
 * Restores a backup when the data are damaged, from a screen that asks for a PIN or rescue code
 * instead of a session. It queries the damage report for a folder, offers the copies found there
 * and posts the chosen path with the secret. Changing the folder changes the query, and the
 * selection is worked out again from whatever list comes back.
 */
import { List, NativeSelect, Text, TextInput } from '@mantine/core';
import { IconFolder } from '@tabler/icons-react';
import { useState } from 'react';
import type { CopiaHallada, Danos } from '#servidor/lib/copias/volver.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { restaurarDesdeAca } from '@/nucleo/api/restauracion.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { PieDePortada, Portada } from '@/nucleo/componentes/Portada.tsx';
import { escritorio } from '@/nucleo/escritorio.ts';
import { cuando } from '@/nucleo/formato.ts';
import { Trabajando } from './Trabajando.tsx';
import { deCuando, MOTIVOS } from './textos.ts';

/** The data are damaged, and maybe nobody can sign in: whoever can open a backup goes back to it from here. */
export default function VolverACopia({ alVolver }: { alVolver(): void }) {
  const [carpeta, setCarpeta] = useState('');
  // The folder is part of the query, so setting it is all it takes to search elsewhere. In the
  // typed field each keystroke does that, and half-written paths are looked up too.
  const consulta = useConsulta<Danos>('/danos', { carpeta }, { conservar: true });
  // Keeps the path and not the object, because each answer brings new objects.
  const [elegida, setElegida] = useState<string>();
  const [clave, setClave] = useState('');
  const copias = consulta.data?.copias ?? [];
  // Without a choice, or when the chosen path isn't in the present list, the first copy stands in.
  // With A chosen and a new folder listing B and C, B becomes the selection. An empty list leaves
  // it undefined, which brings up the text about finding no copies.
  const copia = copias.find(({ ruta }) => ruta === elegida) ?? copias[0];
  // Sends the path of the copy in force, which may be the default one that nobody picked by hand.
  // The fallback for a missing date satisfies the types: alEnviar doesn't call hacer without a
  // copy.
  const volver = useAccion(
    (api) =>
      restaurarDesdeAca(
        () => api.post('/danos/volver', { ruta: copia?.ruta, clave }),
        `El comercio volvió a la copia ${deCuando(copia?.fecha ?? '')}.`,
      ),
    { enFormulario: true },
  );

  async function buscarEnOtra(): Promise<void> {
    const otra = await escritorio?.elegirCarpeta();
    // Cancelling the picker leaves the folder and its list as they were.
    if (otra) setCarpeta(otra);
  }

  return (
    <Portada
      titulo="Hay datos dañados en esta PC"
      texto="Suele ser por un corte de luz o un disco que falla. Tus copias de seguridad están aparte."
      ancho={38}
      alEnviar={() => copia && volver.hacer()}
    >
      <Cargado consulta={consulta}>
        {({ sinDatos }) => (
          <>
            {copia ? (
              <>
                <NativeSelect
                  label="¿A qué copia volvemos?"
                  value={copia.ruta}
                  data={copias.map((una, i) => ({ value: una.ruta, label: nombreDe(una, i, copias) }))}
                  onChange={(evento) => setElegida(evento.currentTarget.value)}
                />
                <TextInput
                  label="PIN del dueño o código de rescate"
                  description="El PIN que tenía el día de esa copia."
                  autoFocus
                  autoComplete="off"
                  styles={{ input: { WebkitTextSecurity: 'disc' } }}
                  value={clave}
                  onChange={(evento) => setClave(evento.currentTarget.value)}
                />
                <List size="sm" spacing="0.375rem">
                  <List.Item>
                    Todo vuelve a estar como en ese momento.{' '}
                    <b>Lo que se hizo después no está en la copia.</b>
                  </List.Item>
                  <List.Item>
                    El archivo dañado no se borra: queda guardado en esta PC, por si soporte puede leerlo.
                  </List.Item>
                </List>
              </>
            ) : (
              <Text size="sm" role="status">
                <b>No encontramos ninguna copia en esta PC.</b> Si las guardás en un pendrive, conectalo y
                buscalas ahí.{' '}
                {sinDatos && 'Si tenés la copia en internet, tocá «Volver» y después «Ya usaba Torvelo».'}
              </Text>
            )}
            {escritorio ? (
              <div>
                <Boton size="xs" icono={IconFolder} onClick={buscarEnOtra}>
                  Buscar en otra carpeta o un pendrive
                </Boton>
              </div>
            ) : (
              <TextInput
                label="¿Están en otra carpeta?"
                placeholder="E:\Copias"
                value={carpeta}
                onChange={(evento) => setCarpeta(evento.currentTarget.value)}
              />
            )}
          </>
        )}
      </Cargado>
      {volver.ocupada && <Trabajando>Restaurando la copia… No apagues la PC.</Trabajando>}
      <PieDePortada accion={volver} alVolver={alVolver}>
        Volver a esta copia
      </PieDePortada>
    </Portada>
  );
}

/** With its folder's name where there are several: another business may have worked on this PC. */
function nombreDe(
  { fecha, motivo, lugar }: CopiaHallada,
  i: number,
  copias: readonly CopiaHallada[],
): string {
  // Every row comes to the same answer: with places A, A and B each one finds a different place
  // somewhere, so all three show theirs. With A alone none does.
  const conLugar = copias.some((otra) => otra.lugar !== lugar);
  const partes = [cuando(fecha), MOTIVOS[motivo], conLugar && lugar];
  // Dropping the empty parts avoids a dangling separator when the place is left out. The mark on
  // the first row counts on the server listing the newest copy first, as does the default choice
  // above.
  return partes.filter(Boolean).join(' · ') + (i === 0 ? ' (la más nueva)' : '');
}
