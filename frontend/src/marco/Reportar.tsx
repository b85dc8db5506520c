/*
 * Lets the person report a problem to support, and offers the text to copy when it could not
 * leave. The `problema` cell opens and closes it all: a value draws `Formulario`, null draws
 * nothing. Once the server answers, the form gives way to `Resultado`, which tells whether the
 * report went out. `CopiarElQueEspera` asks the server for the waiting report, while the form
 * copies what it has at hand; both end in `CopiarReporte`.
 */
import { Text, Textarea } from '@mantine/core';
import { IconCheck, IconCopy } from '@tabler/icons-react';
import { useState } from 'react';
import type { Reporte, ReporteCreado } from '#servidor/lib/enLinea/reportesDeError.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { type Problema, problema } from '@/nucleo/api/problemas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { copiarTexto } from '@/nucleo/escritorio.ts';
import { pantallaDe } from '@/nucleo/sesion/sesion.ts';

/**
 * Emptying the cell is what closes, for the form and for the result alike, and what was written
 * goes with them.
 */
const cerrar = () => problema.poner(null);

/** It comes with the first page: what failed may be the loading of another. */
export function Reportar() {
  const cual = useCelda(problema);
  return cual && <Formulario {...cual} />;
}

/**
 * Without a `titulo` the person opened it with no known failure behind, so their own words become
 * the title and are required; with one they are optional.
 */
function Formulario({ titulo, tecnico }: Problema) {
  const [relato, setRelato] = useState('');
  const [creado, setCreado] = useState<ReporteCreado>();
  // The words and the technical part are joined by a blank line and empty ones are dropped: `' No
  // imprime '` with `'E1'` gives `No imprime`, a blank line and `E1`. With neither, `undefined`
  // keeps the field out of the JSON.
  const datos = {
    titulo: titulo ?? relato,
    detalle: [relato.trim(), tecnico].filter(Boolean).join('\n\n') || undefined,
    pantalla: pantallaDe(location.pathname),
  };
  const mandar = useAccion((api) => api.post<ReporteCreado>('/nube/reporte', datos), {
    enFormulario: true,
    alTerminar: setCreado,
  });
  // From here there is no way back to the form, so the same report is not sent twice from it.
  if (creado) return <Resultado {...creado} />;
  // Copying is offered only after a failed sending. It uses `titulo` and not `datos.titulo`,
  // because without a title the person's words are already in the detail and would appear twice.
  return (
    <Dialogo
      titulo="Reportar un problema"
      subtitulo={titulo}
      ancho={34}
      alCerrar={cerrar}
      enviar={{ texto: 'Mandar', ...mandar }}
      pie={mandar.error && <CopiarReporte texto={[titulo, datos.detalle].filter(Boolean).join('\n\n')} />}
    >
      <Textarea
        label="¿Qué estabas haciendo y qué pasó?"
        required={!titulo}
        description="Ctrl+Enter lo manda."
        rows={4}
        maxLength={4000}
        value={relato}
        onChange={(evento) => setRelato(evento.currentTarget.value)}
      />
      <Text size="sm" c="dimmed">
        A soporte le llega lo que escribas, en qué pantalla estabas, tu rubro, el número de esta instalación,
        las versiones de Torvelo y de Windows y los últimos errores del programa. No van tus ventas, tus
        clientes ni tus precios.
      </Text>
    </Dialogo>
  );
}

/**
 * There are three endings: sent, saved on a PC with no service, and saved until there is a
 * connection. The last two offer the copy.
 */
function Resultado({ enviado, sinServicio }: ReporteCreado) {
  return (
    <Dialogo
      titulo={enviado ? 'Tu reporte ya salió' : 'Tu reporte todavía no salió'}
      alCerrar={cerrar}
      pie={
        <>
          {!enviado && <CopiarElQueEspera />}
          <Boton variant="filled" tecla="Enter" onClick={cerrar}>
            Listo
          </Boton>
        </>
      }
    >
      <Text size="sm">
        {enviado
          ? 'Gracias por avisar: lo va a revisar soporte.'
          : sinServicio
            ? 'Esta PC no está conectada al servicio de Torvelo. Copialo y mandáselo a soporte por WhatsApp o por correo.'
            : 'Quedó guardado y sale solo cuando haya conexión. Si es urgente, copialo y mandáselo a soporte por WhatsApp o por correo.'}
      </Text>
    </Dialogo>
  );
}

/** Nothing while no report waits. */
export function CopiarElQueEspera({ children }: { children?: string }) {
  // Undefined while it loads and null when none waits: neither draws anything.
  const reporte = useConsulta<Reporte | null>('/nube/reporte/ultimo').data;
  if (!reporte) return null;
  const texto = `${reporte.titulo}\n\n${reporte.detalle}\n\nOcurrió: ${reporte.fecha}`;
  return <CopiarReporte texto={texto}>{children}</CopiarReporte>;
}

function CopiarReporte({ texto, children = 'Copiar el reporte' }: { texto: string; children?: string }) {
  // Keeps the text that was copied and not a yes or no, so the tick goes away by itself when
  // `texto` changes, as when the person goes on writing after copying.
  const [copiado, setCopiado] = useState<string>();
  const copiar = useAccion(() => copiarTexto(texto), { alTerminar: () => setCopiado(texto) });
  return (
    <Boton icono={copiado === texto ? IconCheck : IconCopy} onClick={copiar.hacer}>
      {copiado === texto ? 'Copiado' : children}
    </Boton>
  );
}
