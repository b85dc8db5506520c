/*
 * Shows how a closed shift ended and turns the same shift into a paper to print and a message to
 * send. `Cierre` reads whether counts are blind and passes the answer down, so the screen, the
 * paper and the message agree on what may be told. `Veredicto` takes plain differences and not a
 * shift, which lets the review before a close use it too.
 */
import { Alert, Box, Text } from '@mantine/core';
import type { ResumenCaja } from '#servidor/lib/caja/resumenCaja.ts';
import { useMembrete } from '@/nucleo/comercio.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { formatearInstante } from '@/nucleo/formato.ts';
import { Bloque, type Comprobante, Linea } from '@/nucleo/impresion/Comprobante.tsx';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import clases from './Caja.module.css';
import { useACiegas } from './ciego.ts';
import { Resumen } from './Resumen.tsx';
import {
  colorDiferencia,
  decirDiferencia,
  lineasDeTurno,
  mensajeDeCierre,
  seccionesDe,
} from './secciones.ts';

/** How a shift ended, to print or to send to the owner. */
export function Cierre({ caja, alCerrar }: { caja: ResumenCaja; alCerrar(): void }) {
  // In a blind close the verdict gives way to a plain sentence. The flag still has to reach
  // `Resumen` and `EntregarCierre`, which show the shift in their own ways.
  const aCiegas = useACiegas();
  return (
    <Dialogo
      titulo="Caja cerrada"
      subtitulo={lineasDeTurno(caja).at(-1)}
      ancho={43}
      alCerrar={alCerrar}
      pie={
        <>
          <EntregarCierre caja={caja} aCiegas={aCiegas} />
          <Boton variant="filled" tecla="Enter" onClick={alCerrar}>
            Listo
          </Boton>
        </>
      }
    >
      {aCiegas ? (
        <Text size="sm">Tu conteo quedó guardado. Si hay diferencia, la ve el dueño.</Text>
      ) : (
        <Veredicto pesos={caja.diferenciaCentavos ?? 0} dolares={caja.dolares?.diferenciaCentavos} />
      )}
      <Box component="section" className={clases.cierre} aria-label="Resumen del cierre" tabIndex={0}>
        <Resumen caja={caja} aCiegas={aCiegas} />
      </Box>
    </Dialogo>
  );
}

/** The differences, counted less expected. */
export function Veredicto({ pesos, dolares }: { pesos: number; dolares?: number | null }) {
  // The pesos choose the colour unless their difference is 0, and then the dollars do: 0 and -500
  // is coloured by -500, but 1000 and -500 by 1000. Without dollars, null or undefined, the "En
  // pesos" label and the second line are both left out.
  return (
    <Alert color={colorDiferencia(pesos || (dolares ?? 0))} p="sm" ta="center" role="status">
      <Text fz="1.5rem" fw={700} className="cifra">
        {dolares != null && 'En pesos: '}
        {decirDiferencia(pesos)}
      </Text>
      {dolares != null && (
        <Text fz="1.5rem" fw={700} className="cifra">
          En dólares: {decirDiferencia(dolares, 'USD')}
        </Text>
      )}
    </Alert>
  );
}

export function EntregarCierre({ caja, aCiegas }: { caja: ResumenCaja; aCiegas: boolean }) {
  const { comercio } = useSesion();
  // Until the letterhead has been read the phone is undefined, and the rest is offered without
  // waiting for it.
  const { data } = useMembrete();
  return (
    <Entregar
      comprobante={comprobanteDeCierre(caja, aCiegas)}
      mensaje={mensajeDeCierre(caja, aCiegas, comercio.nombre)}
      telefono={data?.ticket.whatsappDueno}
    />
  );
}

/**
 * The texts serve as React keys, so the lines of the shift, the section titles and the titles
 * within one section must each be distinct.
 */
function comprobanteDeCierre(caja: ResumenCaja, aCiegas: boolean): Comprobante {
  // Slashes and colons can't stand in a file name on every system, so 05/03 14:30 becomes 05-03
  // 14-30. A shift with no closing time is named by its opening, and its paper gets no date.
  return {
    titulo: 'Cierre de caja',
    archivo: `Cierre de caja ${formatearInstante(caja.cerrada ?? caja.abierta).replace(/[/:]/g, '-')}`,
    fecha: caja.cerrada ?? undefined,
    interno: true,
    contenido: (
      <>
        <Bloque>
          {lineasDeTurno(caja).map((linea) => (
            <p key={linea}>{linea}</p>
          ))}
        </Bloque>
        {seccionesDe(caja, aCiegas).map(({ titulo, lineas }) => (
          <Bloque key={titulo} titulo={titulo}>
            {lineas.map(({ titulo, valor, fuerte }) => (
              <Linea key={titulo} titulo={titulo} fuerte={fuerte}>
                <span className="cifra">{valor}</span>
              </Linea>
            ))}
          </Bloque>
        ))}
        <Bloque titulo="Nota">{caja.notas && <p className="texto">{caja.notas}</p>}</Bloque>
      </>
    ),
  };
}
