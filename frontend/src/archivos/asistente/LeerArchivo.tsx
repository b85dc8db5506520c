import { Progress, Stack, Text } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import type { EstadoLectura } from '#servidor/lib/archivos/lectura.ts';
import { Receptor } from '@/archivos/adjuntos/Receptor.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { celda, useCelda } from '@/nucleo/celda.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Rechazo } from '@/nucleo/componentes/Estados.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { decirUso, esSimulado, finDeLaMudanza, SIMULADO } from './cupo.ts';
import { comoSubido, esPlanilla, leerConAsistente, pedirAceptacion } from './leer.ts';

interface Props<T> {
  /** Of the button that picks the file. */
  texto: string;
  /** The routes that tell the assistant's state, read a file with it, and take a spreadsheet without it. */
  estado: string;
  leer: string;
  analizar?: string;
  /** Further fields of each request. With several files, `anterior` is what the one before gave. */
  datos?(anterior: T | undefined): object;
  varios?: boolean;
  /** The shop's own old lists, which are read on the house while it moves in. */
  deMudanza?: boolean;
  /** For whoever may bring a spreadsheet and not a photo. */
  sinAsistente?: boolean;
  alLeer(leido: T, archivo: File): void;
  /** The file that is being read; null once it is over, whatever came of it. */
  alEsperar?(archivo: File | null): void;
  /** The way by hand, and whatever else belongs beside the button. */
  acciones?: ReactNode;
  /** What to bring, in a sentence. */
  children: ReactNode;
}

const PLANILLAS = '.xlsx,.xls,.csv,.txt';
const DOCUMENTOS = 'image/*,.pdf,.docx,.xlsx,.csv,.txt';

const enLectura = celda(0);

/** While pages are still coming, what they add up to must not be applied. */
export const useLeyendo = () => useCelda(enLectura) > 0;

/** Every file that is read comes in here: the owner's consent, the wait, the service's questions and its refusals. */
export function LeerArchivo<T>(props: Props<T>) {
  const { leer, analizar, deMudanza, varios, sinAsistente } = props;
  const incluida = useSesion().tiene('lectura_facturas') && !sinAsistente;
  const estado = useConsulta<EstadoLectura>(sinAsistente ? null : props.estado, { mudanza: deMudanza }).data;
  const mudanza = deMudanza === true && estado?.mudanza != null;
  const conAsistente = incluida || mudanza;
  const [avance, setAvance] = useState({ texto: '', porciento: 0 });

  const recibir = useAccion(
    async (api, archivos: File[]) => {
      let anterior: T | undefined;
      for (const [i, archivo] of archivos.entries()) {
        const directo = analizar !== undefined && (esPlanilla(archivo) || !conAsistente);
        const cual = archivos.length > 1 ? ` (${i + 1} de ${archivos.length})` : '';
        setAvance({
          texto: `Leyendo ${archivo.name}${cual}…${directo ? '' : ' Si es largo, puede llevar unos minutos.'}`,
          porciento: (100 * (i + 1)) / archivos.length,
        });
        const cuerpo = { ...props.datos?.(anterior), ...(await comoSubido(archivo)) };
        anterior = directo
          ? await api.post<T>(analizar, { ...cuerpo, id: undefined })
          : await leerConAsistente<T>(api, leer, { ...cuerpo, mudanza });
        if (anterior === undefined) return;
        props.alLeer(anterior, archivo);
        // A spreadsheet is a whole by itself: only pages add up.
        if (directo) return;
      }
    },
    { enFormulario: true },
  );

  async function alRecibir(archivos: File[]): Promise<void> {
    if (recibir.ocupada) return;
    enLectura.poner(enLectura.leer() + 1);
    props.alEsperar?.(archivos[0] ?? null);
    await recibir.hacer(archivos);
    props.alEsperar?.(null);
    enLectura.poner(enLectura.leer() - 1);
  }

  if (!conAsistente && analizar === undefined) return null;
  return (
    <Stack gap="xs">
      <Receptor
        texto={props.texto}
        acepta={conAsistente ? `${DOCUMENTOS}${analizar ? `,${PLANILLAS}` : ''}` : PLANILLAS}
        varios={varios && conAsistente}
        ocupado={recibir.ocupada}
        alRecibir={alRecibir}
        tecla="F7"
        acciones={
          <>
            {props.acciones}
            {conAsistente && estado?.activa === false && <Activar />}
          </>
        }
      >
        <Text size="sm" role="status">
          {recibir.ocupada ? (
            avance.texto
          ) : (
            <>
              {props.children} {conAsistente && estado && <Situacion estado={estado} mudanza={mudanza} />}
            </>
          )}
        </Text>
        {recibir.ocupada && <Progress aria-label="Leyendo" value={avance.porciento} animated />}
      </Receptor>
      <Rechazo error={recibir.error} />
    </Stack>
  );
}

function Situacion({ estado, mudanza }: { estado: EstadoLectura; mudanza: boolean }) {
  const { esDueno } = useSesion().usuario;
  const hasta = mudanza && finDeLaMudanza(estado);
  if (!estado.servicio)
    return <b>El Asistente Torvelo, que lee las fotos, no está disponible en este momento.</b>;
  if (!estado.activa) {
    return (
      <b>Para leer fotos y PDF falta {esDueno ? 'activar' : 'que el dueño active'} el Asistente Torvelo.</b>
    );
  }
  if (esSimulado(estado)) return <b>{SIMULADO}</b>;
  return hasta
    ? `Hasta el ${hasta} estás de mudanza: estas hojas no usan tus lecturas del mes.`
    : decirUso(estado);
}

function Activar() {
  const activar = useAccion(pedirAceptacion);
  if (!useSesion().usuario.esDueno) return null;
  return (
    <Boton size="xs" onClick={activar.hacer}>
      Activar el Asistente
    </Boton>
  );
}
