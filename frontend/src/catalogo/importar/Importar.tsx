/*
 * Takes an import from the file to its result. Recibir brings in the file, the review that comes
 * of it sits in the cell of EN_CURSO for this que, and Filas lets the person adjust it. Applying
 * sends the id of what was read together with the options and the excluded rows, then keeps the
 * outcome in local state and empties the cell, which moves the page on to Resultado. From there
 * the person can undo the whole import or start over with another file.
 */
import { Group, Stack, Text } from '@mantine/core';
import { IconArrowBackUp, IconLock } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { Importado } from '#servidor/lib/compras/planillas/revision.ts';
import { formatearNumero } from '#shared/formato.ts';
import { useLeyendo } from '@/archivos/asistente/LeerArchivo.tsx';
import { hastaContestar } from '@/archivos/revision/DeLaHoja.tsx';
import { confirmarSiSonMuchos } from '@/archivos/revision/enCurso.ts';
import { Modelo } from '@/archivos/revision/Modelo.tsx';
import { deshacerCambio, useAccion } from '@/nucleo/api/accion.ts';
import { crearApi } from '@/nucleo/api/cliente.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Cifra } from '@/nucleo/componentes/Cifras.tsx';
import { Rechazo, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { Columnas, Pagina, Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import type { Props } from './entrada.tsx';
import { Filas, seImporta } from './Filas.tsx';
import { IMPORTACIONES } from './que.ts';
import { EN_CURSO, type EnRevision, Recibir } from './revision.tsx';

/**
 * The outcome plus the id of the change it was recorded as, which is what Deshacer needs.
 */
type Terminada = Importado & { cambioId: number };

/** A shop moves in: the file, what each row will do, and the way back. */
export default function Importar({ que, base }: Props) {
  const sesion = useSesion();
  const [, ir] = useLocation();
  const { camino, nombre, ayuda, queTraer, enFotos, hojas, puede } = IMPORTACIONES[que];
  const enCurso = EN_CURSO[que];
  const revision = useCelda(enCurso);
  const leyendo = useLeyendo();
  const [terminada, setTerminada] = useState<Terminada | null>(null);
  // One count for the button, its disabled state and the confirmation, so they cannot disagree.
  // Without a review it is 0.
  const cuantas = revision?.leido.filas.filter((fila) => seImporta(fila, revision)).length ?? 0;

  const aplicar = useAccion(
    async (_, { leido, opciones, excluidas }: EnRevision) => {
      // Declining ends here, before anything is sent, and the review stays as it was.
      if (!(await confirmarSiSonMuchos(cuantas, 'fila', 'Importar'))) return;
      let cambioId = 0;
      // The id of the change arrives through this callback and not in the body of the answer, so
      // it is caught in a variable and joined to the result afterwards.
      const importado = await crearApi((id) => {
        cambioId = id;
      }).post<Importado>(`${camino}/aplicar`, { id: leido.id, ...opciones, excluir: [...excluidas] });
      // Both lines run only if the request succeeded. When it fails the review remains in its
      // cell, and the error is shown above the rows, ready for another try.
      setTerminada({ ...importado, cambioId });
      enCurso.poner(null);
    },
    { enFormulario: true },
  );
  // A refusal is of the rows as they were sent.
  const [enviada, setEnviada] = useState<EnRevision['leido']>();
  // Defined only when the review comes from a reading, even if just one photo was read. It keeps
  // the receiver on the page so more can be added; for other files the receiver gives way to the
  // rows.
  const leidas = revision?.leido.lectura?.archivos.length;

  // The main area has three faces in order of precedence: no permission, a finished import, or the
  // receiver. Importing is blocked while the review is behind or a file is being read, since the
  // count on the button might not match what would be sent.
  return (
    <Pagina
      titulo={sesion.decir(`Importar ${nombre}`)}
      subtitulo={revision && `${revision.leido.archivo} · Todavía no se guardó nada`}
      volver={base}
      acciones={
        revision && (
          <>
            <Boton disabled={leyendo} onClick={() => enCurso.poner(null)}>
              Otro archivo
            </Boton>
            <Boton
              variant="filled"
              tecla="F9"
              disabled={cuantas === 0 || revision.atrasado || leyendo}
              loading={aplicar.ocupada}
              onClick={() => {
                // Remembers which reading was sent. A refusal is shown only while the review still
                // holds that same object, so it goes away once a new leido replaces it.
                setEnviada(revision.leido);
                aplicar.hacer(revision);
              }}
              {...hastaContestar(revision.leido, revision.opciones)}
            >
              Importar {formatearCuantos(cuantas, 'fila')}
            </Boton>
          </>
        )
      }
    >
      {!puede(sesion) ? (
        <Vacio
          icono={IconLock}
          color="gray"
          titulo={sesion.decir(`No tenés permiso para importar ${nombre}.`)}
          texto="Pedile al dueño que te lo habilite en Usuarios."
        />
      ) : terminada ? (
        <Resultado
          {...terminada}
          alVer={() => ir(base)}
          alCompletar={() => ir(`${base}?filtro=paraCompletar`)}
          alSeguir={() => setTerminada(null)}
        />
      ) : (
        // It stays in its place while the first page brings the review, and the next are still being read.
        (!revision || leidas !== undefined) && (
          <Stack maw={revision ? undefined : '48rem'} gap="sm">
            {!revision && (
              <Tarjeta
                titulo="Traé lo que ya tenés anotado"
                ayuda={`${ayuda} Antes de guardar nada vas a ver cómo queda.`}
              />
            )}
            <Recibir
              que={que}
              otraHoja={revision !== null}
              acciones={!revision && <Modelo camino={`${camino}/plantilla`} />}
            >
              {revision
                ? `Van ${leidas} de hasta ${hojas} fotos. Compará con el papel: con Enter corregís una fila.`
                : `${queTraer} ${sesion.tiene('lectura_facturas') ? enFotos : ''}`}
            </Recibir>
          </Stack>
        )
      )}
      {revision && (
        <>
          <Rechazo error={revision.error ?? (enviada === revision.leido ? aplicar.error : null)} />
          <Filas que={que} revision={revision} />
        </>
      )}
    </Pagina>
  );
}

interface PropsResultado extends Terminada {
  alVer(): void;
  alCompletar(): void;
  alSeguir(): void;
}

/**
 * The rest gathers the counters, leaving out the callbacks, the id and the rows that stayed out.
 */
function Resultado({ alVer, alCompletar, alSeguir, cambioId, afuera, ...cuantos }: PropsResultado) {
  // Undoing asks for the right to edit the activity, which is separate from the right to import;
  // without it the button is not shown.
  const deshace = useSesion().puede('actividad', 'editar');
  // Once undone, alSeguir clears the result and the page is ready for another file. The notice
  // uses the description that comes back with the undo.
  const deshacer = useAccion(deshacerCambio, {
    aviso: ({ descripcion }, _cambioId) => descripcion,
    alTerminar: alSeguir,
  });
  // The confirmation of the undo counts created plus updated rows, the ones the import touched: 40
  // new and 5 updated ask about 45, however many were equal or left out. The && stops the undo if
  // the person declines.
  return (
    <Stack maw="48rem" gap="sm">
      <Columnas minimo={10}>
        <Cifra titulo="Nuevos">{formatearNumero(cuantos.creados)}</Cifra>
        <Cifra titulo="Actualizados">{formatearNumero(cuantos.actualizados)}</Cifra>
        <Cifra titulo="Ya estaban igual">{formatearNumero(cuantos.iguales)}</Cifra>
        <Cifra titulo="Quedaron afuera">{formatearNumero(afuera.length)}</Cifra>
      </Columnas>
      <Tarjeta
        titulo="Listo, ya se importó"
        ayuda="Queda anotado en Actividad, desde donde también se puede deshacer más adelante."
      >
        <Group gap="xs">
          <Boton variant="filled" tecla="Enter" onClick={alVer}>
            Ver la lista
          </Boton>
          {cuantos.aCompletar > 0 && (
            <Boton tecla="F4" onClick={alCompletar}>
              Completar {formatearCuantos(cuantos.aCompletar, 'nuevo')}
            </Boton>
          )}
          <Boton tecla="F2" onClick={alSeguir}>
            Importar otro archivo
          </Boton>
          {deshace && (
            <Boton
              icono={IconArrowBackUp}
              tecla="Ctrl+Z"
              loading={deshacer.ocupada}
              onClick={async () =>
                (await confirmarSiSonMuchos(cuantos.creados + cuantos.actualizados, 'fila', 'Deshacer')) &&
                deshacer.hacer(cambioId)
              }
            >
              Deshacer
            </Boton>
          )}
        </Group>
      </Tarjeta>
      {afuera.length > 0 && (
        <Lista
          nombre="Filas que quedaron afuera"
          altoMaximo={20}
          filas={afuera}
          clave={(f) => f.fila}
          columnas={[
            { titulo: 'Fila', ancho: 5, numero: true, celda: (f) => f.fila },
            { titulo: 'Quedó afuera', celda: (f) => f.nombre },
            {
              titulo: 'Por qué',
              minimo: 24,
              // Wraps so that a long reason can be read whole.
              celda: (f) => (
                <Text inherit lh={1.25} style={{ whiteSpace: 'normal' }}>
                  {f.motivo}
                </Text>
              ),
            },
          ]}
          vacio={null}
        />
      )}
    </Stack>
  );
}
