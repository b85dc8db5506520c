/*
 * Edits how this shop prints tickets: printer, paper, when to print, cash drawer and PDF folder.
 * It keeps no draft of its own; the parent passes one in, and each field reads from it and writes
 * to it. Choosing a printer, opening the drawer and picking a folder depend on the desktop
 * program, so in a browser those controls give way to a note explaining it.
 */
import { Group, Text, TextInput } from '@mantine/core';
import { IconFolder, IconX } from '@tabler/icons-react';
import type { Escritorio } from '#shared/escritorio.ts';
import type { ConfigTicket } from '#shared/ticket.ts';
import { abrirCajon } from '@/caja/cajon.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import type { Borrador } from '@/nucleo/componentes/Ajustes.tsx';
import { Boton, BotonIcono } from '@/nucleo/componentes/Boton.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { escritorio } from '@/nucleo/escritorio.ts';
import { CampoImpresora } from '@/nucleo/impresion/CampoImpresora.tsx';

/**
 * The draft itself is the set of props, which is why it can be spread whole into the smaller
 * components below.
 */
type Props = Borrador<ConfigTicket>;

/**
 * escritorio decides what is shown. Passing it to CampoCarpeta inside the branch that checked it
 * spares that component from dealing with its absence.
 */
export function Impresora(f: Props) {
  return (
    <Tarjeta titulo="Impresora">
      {escritorio && <CampoImpresora titulo="Impresora de tickets" {...f.campo('impresora')} />}
      <Eleccion
        titulo="Papel"
        opciones={[
          { valor: 80, titulo: 'Rollo de 80 mm' },
          { valor: 58, titulo: 'Rollo de 58 mm' },
          { valor: 'a4', titulo: 'Hoja A4' },
        ]}
        {...f.campo('ancho')}
      />
      <Eleccion
        titulo="Imprimir el ticket al cobrar"
        opciones={[
          { valor: 'siempre', titulo: 'Siempre' },
          { valor: 'preguntar', titulo: 'Preguntar' },
          { valor: 'no', titulo: 'No' },
        ]}
        {...f.campo('imprimir')}
      />
      {escritorio ? (
        <>
          <CampoCajon {...f} />
          <CampoCarpeta pc={escritorio} {...f} />
        </>
      ) : (
        <Text size="sm" c="dimmed">
          En un navegador, la impresora se elige cada vez. Para dejarla fija, abrir el cajón y guardar los PDF
          en una carpeta, usá el programa instalado.
        </Text>
      )}
    </Tarjeta>
  );
}

function CampoCajon(f: Props) {
  // Both values come from the draft, so picking a printer above enables the test button and
  // removes the hint on the next render. The hint appears only when the drawer is set to open and
  // there is no printer to open it through.
  const { impresora, cajon } = f.datos;
  // The notice says only that the printer was asked, since nothing here learns whether the drawer
  // really opened.
  const probar = useAccion(() => abrirCajon(impresora), {
    aviso: 'Le pedimos a la impresora que abra el cajón',
  });
  return (
    <Group justify="space-between" align="end" gap="xs">
      <Eleccion
        titulo="Abrir el cajón al cobrar"
        ayuda={
          cajon !== 'no' && !impresora
            ? 'El cajón se abre por la impresora de tickets: elegila arriba.'
            : undefined
        }
        opciones={[
          { valor: 'efectivo', titulo: 'En efectivo' },
          { valor: 'siempre', titulo: 'Siempre' },
          { valor: 'no', titulo: 'No' },
        ]}
        {...f.campo('cajon')}
      />
      <Boton size="xs" disabled={!impresora} loading={probar.ocupada} onClick={probar.hacer}>
        Probar el cajón
      </Boton>
    </Group>
  );
}

/**
 * The path is shown read-only: it is set through the desktop program's folder picker, not typed,
 * and the cross takes it back to asking each time.
 */
function CampoCarpeta({ pc, datos: { carpetaPdf }, elegir }: Props & { pc: Escritorio }) {
  // If the picker returns no folder, elegir isn't called and the earlier choice stays.
  const buscar = useAccion(() => pc.elegirCarpeta(), {
    alTerminar: (carpeta) => carpeta && elegir({ carpetaPdf: carpeta }),
  });
  return (
    <Group align="end" gap="xs" wrap="nowrap">
      <TextInput
        label="Carpeta de los PDF"
        placeholder="Preguntar cada vez"
        flex={1}
        readOnly
        value={carpetaPdf}
        rightSection={
          carpetaPdf && (
            <BotonIcono
              icono={IconX}
              titulo="Preguntar cada vez"
              onClick={() => elegir({ carpetaPdf: '' })}
            />
          )
        }
      />
      <Boton icono={IconFolder} onClick={buscar.hacer}>
        Elegir
      </Boton>
    </Group>
  );
}
