/*
 * Shows the local backups as a table, with the means to make one now, restore one or change the
 * folder they go to. The list and the folder come in as props that Seccion reads from the server,
 * and the component keeps just which row is open and whether the typed-path dialog is up. Opening
 * a row mounts Restaurar. A new folder comes from the desktop picker or from the dialog, and both
 * end in the same request.
 */
import { Group, Text, TextInput } from '@mantine/core';
import { IconDatabase, IconDeviceFloppy, IconFolder } from '@tabler/icons-react';
import { useState } from 'react';
import type { Copia, EstadoCopias } from '#servidor/lib/copias/enEstaPc.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import type { Api } from '@/nucleo/api/cliente.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { type Columna, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { escritorio } from '@/nucleo/escritorio.ts';
import { cuando, formatearBytes } from '@/nucleo/formato.ts';
import { puesto } from '@/nucleo/puesto/estado.ts';
import { Restaurar } from './Restaurar.tsx';
import { MOTIVOS } from './textos.ts';

const COLUMNAS: readonly Columna<Copia>[] = [
  { titulo: 'Día y hora', ancho: 10, celda: ({ fecha }) => cuando(fecha) },
  { titulo: 'Motivo', celda: ({ motivo }) => MOTIVOS[motivo] },
  { titulo: 'Tamaño', ancho: 6.5, numero: true, celda: ({ bytes }) => formatearBytes(bytes) },
];

/**
 * A null folder stands for the usual one, so a single request serves both choosing a folder and
 * going back.
 */
const guardarCarpeta = (api: Api, carpeta: string | null) => api.put('/copias/carpeta', { carpeta });
const CAMBIADA = 'Las próximas copias van a esa carpeta';

export function EnEstaPc({ carpeta, porDefecto, copias }: EstadoCopias) {
  // Holds the row itself, not its key, so an open Restaurar dialog keeps its copy even if a
  // refreshed list no longer contains it.
  const [elegida, setElegida] = useState<Copia | null>(null);
  const [escribiendo, setEscribiendo] = useState(false);
  // A register sees the main PC's copies, and none of its folders.
  const esCaja = useCelda(puesto) !== null;
  const copiar = useAccion((api) => api.post('/copias/ahora'), { aviso: 'Copia hecha' });
  // The second argument of aviso is the folder that was sent: a path gives CAMBIADA, while null
  // gives the sentence about the usual folder.
  const cambiar = useAccion(guardarCarpeta, {
    aviso: (_, nueva) => (nueva ? CAMBIADA : 'Las próximas copias van a la carpeta de siempre'),
  });

  async function elegirCarpeta(): Promise<void> {
    // On a register the picker would browse the register's own disk, while the path has to be one
    // of the main PC, so there it is typed even when escritorio exists.
    if (!escritorio || esCaja) return setEscribiendo(true);
    const nueva = await escritorio.elegirCarpeta();
    // A picker closed without a choice must stop here. Passing its empty result on to hacer would
    // ask for the usual folder, since that is what null means to guardarCarpeta.
    if (nueva) cambiar.hacer(nueva);
  }

  return (
    <Tarjeta
      titulo={esCaja ? 'En la PC principal' : 'En esta PC'}
      ayuda="Se hacen solas cada día y al cerrar la caja, sin las fotos ni los documentos."
      acciones={
        <Boton
          variant="filled"
          icono={IconDeviceFloppy}
          tecla="F2"
          loading={copiar.ocupada}
          onClick={copiar.hacer}
        >
          Hacer una copia ahora
        </Boton>
      }
    >
      <Text size="sm" className="escrito">
        Se guardan en <b>{carpeta}</b>
      </Text>
      <Group gap="xs">
        <Boton size="xs" icono={IconFolder} onClick={elegirCarpeta}>
          Elegir otra carpeta o un pendrive
        </Boton>
        {!porDefecto && (
          <Boton size="xs" onClick={() => cambiar.hacer(null)}>
            Volver a la de siempre
          </Boton>
        )}
      </Group>
      <Lista
        nombre="Copias"
        columnas={COLUMNAS}
        filas={copias}
        clave={(copia) => `${copia.carpeta}/${copia.archivo}`}
        altoMaximo={15}
        alAbrir={setElegida}
        pie={copias.length > 0 && 'Elegí una copia para volver a ese momento.'}
        vacio={
          <Vacio
            icono={IconDatabase}
            titulo="No hay copias en esta carpeta"
            texto="Hacé una ahora: se puede seguir vendiendo."
          />
        }
      />
      {elegida && <Restaurar copia={elegida} alCerrar={() => setElegida(null)} />}
      {escribiendo && <EscribirCarpeta alCerrar={() => setEscribiendo(false)} />}
    </Tarjeta>
  );
}

/** A plain browser can't show the PC's folders. */
function EscribirCarpeta({ alCerrar }: { alCerrar(): void }) {
  const [carpeta, setCarpeta] = useState('');
  // Sends what has been typed by then, and alTerminar closes the dialog. EnEstaPc shows the new
  // folder once its props bring it.
  const guardar = useAccion((api) => guardarCarpeta(api, carpeta), {
    aviso: CAMBIADA,
    enFormulario: true,
    alTerminar: alCerrar,
  });
  return (
    <Dialogo titulo="Elegir otra carpeta" alCerrar={alCerrar} enviar={{ texto: 'Guardar ahí', ...guardar }}>
      <TextInput
        label="Carpeta"
        required
        description="Con su camino completo. Las copias que ya hay quedan donde están."
        placeholder="E:\Copias"
        value={carpeta}
        onChange={(evento) => setCarpeta(evento.currentTarget.value)}
      />
    </Dialogo>
  );
}
