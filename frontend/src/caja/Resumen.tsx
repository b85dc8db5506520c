/*
 * Draws what `seccionesDe` says about a shift, as titled blocks of label and value, with the note
 * last. What a blind count must not see is already left out there, so nothing is decided here. The
 * titles serve as React keys, so they must differ within a shift and within a section.
 */
import { Badge, Text, Title } from '@mantine/core';
import type { ResumenCaja } from '#servidor/lib/caja/resumenCaja.ts';
import type { Moneda } from '#shared/formato.ts';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { colorDiferencia, decirDiferencia, seccionesDe } from './secciones.ts';

export function Resumen({ caja, aCiegas }: { caja: ResumenCaja; aCiegas: boolean }) {
  return (
    <>
      {seccionesDe(caja, aCiegas).map(({ titulo, lineas }) => (
        <section key={titulo}>
          <Title order={2} fz="sm" mb="0.125rem">
            {titulo}
          </Title>
          {lineas.map(({ titulo, valor, fuerte }) => (
            <Dato key={titulo} titulo={titulo} fuerte={fuerte}>
              <span className="cifra">{valor}</span>
            </Dato>
          ))}
        </section>
      ))}
      {caja.notas && (
        <section>
          <Title order={2} fz="sm" mb="0.125rem">
            Nota
          </Title>
          <Text size="sm" className="escrito">
            {caja.notas}
          </Text>
        </section>
      )}
    </>
  );
}

/**
 * Zero is green, a surplus orange and a shortage red: -50000 gives a red "Faltan $ 500,00".
 */
export function Diferencia({ centavos, moneda }: { centavos: number; moneda?: Moneda }) {
  return <Badge color={colorDiferencia(centavos)}>{decirDiferencia(centavos, moneda)}</Badge>;
}
