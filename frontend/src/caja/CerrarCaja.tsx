/*
 * Closes a till in two steps that share one form. `CerrarCaja` holds the form and the current
 * step, `Contar` fills in the count, and `Revisar` sets it against what was expected and posts it.
 * Nothing is sent before the second step is confirmed, and going back from it keeps all that was
 * typed. The counted total is worked out in `CerrarCaja`, so both steps show the same figure.
 */
import { Group, Text, Textarea } from '@mantine/core';
import { useState } from 'react';
import type { ResumenCaja } from '#servidor/lib/caja/resumenCaja.ts';
import { formatearDinero, formatearMoneda } from '#shared/formato.ts';
import { type Conteo, sumarConteo } from '#shared/ventas.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { type Formulario, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { preferencia } from '@/nucleo/preferencias.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Billetes } from './Billetes.tsx';
import { Veredicto } from './Cierre.tsx';
import { useACiegas } from './ciego.ts';

/**
 * Lives outside the component, so the choice outlasts the dialog. `CerrarCaja` reads it, and F4 in
 * `Contar` flips it.
 */
const contarPorBilletes = preferencia('contar-por-billetes', [false, true]);

/**
 * The two ways of counting pesos have a field each, so switching between them loses neither. Only
 * the one in use is added up and sent.
 */
interface Datos {
  billetes: Conteo;
  contadoCentavos: number | null;
  /**
   * Null means that no dollars were counted, which isn't the same as 0. Null leaves dollars out of
   * the verdict, while 0 against 5000 expected gives a difference of -5000.
   */
  contadoUsdCentavos: number | null;
  dejadoCentavos: number | null;
  notas: string;
}

interface Props {
  caja: ResumenCaja;
  alTerminar(cerrada: ResumenCaja): void;
  alCerrar(): void;
}

interface PropsPaso extends Props {
  f: Formulario<Datos>;
  porBilletes: boolean;
  contado: number;
}

/** First the count, then a look at it: a closed shift never opens again. */
export function CerrarCaja(props: Props) {
  const [revisando, setRevisando] = useState(false);
  const porBilletes = useCelda(contarPorBilletes);
  const f = useFormulario<Datos>({
    billetes: {},
    contadoCentavos: null,
    contadoUsdCentavos: null,
    dejadoCentavos: null,
    notas: '',
  });
  // An empty total counts as 0, so that both steps have a number to work with.
  const contado = porBilletes ? sumarConteo(f.datos.billetes) : (f.datos.contadoCentavos ?? 0);
  const paso = { ...props, f, porBilletes, contado };
  // `alCerrar` comes after the spread and replaces the caller's: closing the review goes back to
  // the count, and closing the count leaves the dialog.
  return revisando ? (
    <Revisar {...paso} alCerrar={() => setRevisando(false)} />
  ) : (
    <Contar {...paso} alSeguir={() => setRevisando(true)} />
  );
}

function Contar({ caja, f, porBilletes, contado, alSeguir, alCerrar }: PropsPaso & { alSeguir(): void }) {
  const { tiene } = useSesion();
  return (
    <Dialogo
      titulo="Cerrar la caja"
      subtitulo="Contá todo el efectivo del cajón, también el cambio."
      ancho={porBilletes ? 40 : 32}
      alCerrar={alCerrar}
      enviar={{ texto: 'Seguir', hacer: alSeguir }}
      pie={
        <Boton mr="auto" tecla="F4" onClick={() => contarPorBilletes.poner(!porBilletes)}>
          {porBilletes ? 'Escribir el total' : 'Contar billetes'}
        </Boton>
      }
    >
      {porBilletes ? (
        <Billetes {...f.campo('billetes')} total={contado} />
      ) : (
        <CampoDinero label="Cuánto contaste" required size="lg" autoFocus {...f.campo('contadoCentavos')} />
      )}
      {(caja.dolares || tiene('moneda_dolar')) && (
        <CampoDinero
          moneda="USD"
          label="Dólares que contaste"
          // What nobody counted would be written down as missing.
          required={caja.dolares !== undefined}
          {...f.campo('contadoUsdCentavos')}
        />
      )}
    </Dialogo>
  );
}

function Revisar({ caja, f, porBilletes, contado, alTerminar, alCerrar }: PropsPaso) {
  const aCiegas = useACiegas();
  // Both peso counts are taken out of `resto`, so that the request can add back only the one in
  // use. Dollars, the money left and the note stay in it.
  const { billetes, contadoCentavos, ...resto } = f.datos;
  const { contadoUsdCentavos: dolares, dejadoCentavos: dejado } = resto;
  // The expected sums that this screen was showing. They go with the request only when the count
  // isn't blind, since otherwise nobody saw them.
  const mostrado = {
    esperadoCentavos: caja.efectivoEsperadoCentavos,
    esperadoUsdCentavos: caja.dolares?.esperadoCentavos,
  };
  // The till of a register that was removed is closed by the id in its path, any other through the
  // common path. Both carry `cajaId`, so the request names the shift that was counted.
  const cerrar = useAccion(
    (api) =>
      api.post<ResumenCaja>(caja.puestoQuitado ? `/caja/${caja.id}/cerrar` : '/caja/cerrar', {
        ...resto,
        ...(porBilletes ? { billetes } : { contadoCentavos }),
        ...(!aCiegas && mostrado),
        cajaId: caja.id,
      }),
    { enFormulario: true, alTerminar },
  );
  // Gives back a click handler. With 5000000 centavos counted and 2000000 at the opening, F3 fills
  // in 2000000 and the text below speaks of the other 3000000 as taken out. F4 leaves everything,
  // and that sentence goes away. F3 is offered only when the opening sum is above 0 and no more
  // than the count.
  const dejar = (centavos: number) => () => f.cambiar({ dejadoCentavos: centavos });
  return (
    <Dialogo
      titulo="¿Cerrar la caja?"
      subtitulo="Después no se puede volver a abrir ni anular sus ventas."
      ancho={36}
      alCerrar={alCerrar}
      enviar={{ texto: 'Cerrar la caja', ...cerrar }}
    >
      {!aCiegas && (
        <Veredicto
          pesos={contado - caja.efectivoEsperadoCentavos}
          dolares={dolares === null ? null : dolares - (caja.dolares?.esperadoCentavos ?? 0)}
        />
      )}
      <div>
        <Dato titulo="Contaste" fuerte={aCiegas}>
          {formatearDinero(contado)}
          {dolares !== null && ` y ${formatearMoneda(dolares, 'USD')}`}
        </Dato>
        {!aCiegas && (
          <Dato titulo="Debería haber">
            {formatearDinero(caja.efectivoEsperadoCentavos)}
            {caja.dolares && ` y ${formatearMoneda(caja.dolares.esperadoCentavos, 'USD')}`}
          </Dato>
        )}
      </div>
      {/* Nobody goes on with the drawer of a register that was removed. */}
      {!caja.puestoQuitado && (
        <>
          <div>
            <Group gap="xs" align="end">
              <CampoDinero label="Cuánto queda en el cajón" flex="1 1 11rem" {...f.campo('dejadoCentavos')} />
              {caja.inicialCentavos > 0 && caja.inicialCentavos <= contado && (
                <Boton tecla="F3" onClick={dejar(caja.inicialCentavos)}>
                  Como al abrir
                </Boton>
              )}
              <Boton tecla="F4" onClick={dejar(contado)}>
                Todo
              </Boton>
            </Group>
            <Text size="xs" c="dimmed" mt="0.25rem">
              Es el cambio con el que empieza el próximo turno.
              {dejado !== null && dejado < contado && ` Retirás ${formatearDinero(contado - dejado)}.`}
            </Text>
          </div>
          <Textarea
            label="Nota"
            rows={1}
            maxLength={300}
            placeholder="Por qué sobró o faltó, o algo que haya que saber"
            {...f.texto('notas')}
          />
        </>
      )}
    </Dialogo>
  );
}
