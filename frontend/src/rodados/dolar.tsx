/*
 * Keeps the dollar quote in view across the screens: reads it, writes it out with its date,
 * converts amounts with it and lets those with permission change it. `useCotizacion` is the single
 * source for the components, and its three results matter: a quote, null when none is stored,
 * undefined when it is unknown or not for this person. `Dolar`, `Equivalente` and
 * `FaltaCotizacion` lead to `Cotizar`, which opens the dialog that saves a new value. The quote is
 * held in pesos, while amounts of money are in centavos.
 */
import { Group } from '@mantine/core';
import { IconCurrencyDollar } from '@tabler/icons-react';
import { useState } from 'react';
import type { ConfigRodados, Cotizacion } from '#servidor/lib/rodados/config.ts';
import { aCentavos, aPesos, formatearDia, formatearDinero } from '#shared/formato.ts';
import { CON_COTIZACION } from '#shared/permisos.ts';
import { convertir, formatearMoneda, type Moneda, NOMBRE_MONEDA } from '#shared/rodados.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoDinero, type PropsCampo } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { puede } from '@/nucleo/sesion/sesion.ts';
import { hoy, Nota } from './comun.tsx';

export const useConfigRodados = () => useConsulta<ConfigRodados>('/rodados/config');

/** null while none is stored; undefined until that is known, and for whoever may not ask. */
export function useCotizacion(): Cotizacion | null | undefined {
  // Permission on any one of these modules is enough.
  const leToca = CON_COTIZACION.some((modulo) => puede(modulo));
  // With null as its path the hook stays in place but has nothing to ask, so the result is
  // undefined and callers draw nothing. The condition goes in the argument because hooks can't be
  // called conditionally.
  return useConsulta<ConfigRodados>(leToca ? '/rodados/config' : null).data?.cotizacion;
}

/** "$ 1.250,00" */
export const pesosPorDolar = (valor: number) => formatearDinero(aCentavos(valor));

/** "de hoy", "del 02/03/2026" */
export const deCuando = ({ fecha }: Cotizacion) =>
  fecha === hoy() ? 'de hoy' : `del ${formatearDia(fecha)}`;

/**
 * `campo` is spread last and carries the value and the handler, so a form's field can be passed
 * straight in.
 */
export function CampoMoneda({
  titulo = 'Moneda',
  ...campo
}: {
  titulo?: string;
  valor: Moneda;
  alCambiar(moneda: Moneda): void;
}) {
  return (
    <Eleccion
      titulo={titulo}
      opciones={[
        { valor: 'ARS', titulo: NOMBRE_MONEDA.ARS },
        { valor: 'USD', titulo: NOMBRE_MONEDA.USD },
      ]}
      {...campo}
    />
  );
}

/** `valor` is the pesos that a dollar is worth. */
export function CampoCotizacion({ valor, alCambiar, ...campo }: PropsCampo<number>) {
  // Translates between the form, in pesos, and the money field, in centavos: 1250 is shown from
  // 125000, and typing 1.260,50 hands back 1260.5. Null means an empty field and passes
  // unconverted both ways, so that empty does not become zero.
  return (
    <CampoDinero
      label="Cotización del dólar"
      required
      valor={valor === null ? null : aCentavos(valor)}
      alCambiar={(centavos) => alCambiar(centavos === null ? null : aPesos(centavos))}
      {...campo}
    />
  );
}

/** The day's quote over a list, and the way to change it. */
export function Dolar() {
  const cotizacion = useCotizacion();
  // Tested against undefined alone, because null has to go on and offer 'Cargar el dólar'.
  if (cotizacion === undefined) return null;
  const texto = cotizacion
    ? `Dólar ${deCuando(cotizacion)}: ${pesosPorDolar(cotizacion.valor)}`
    : 'Cargar el dólar';
  // Whoever can't edit reads the quote as a note; when none is stored, null comes back and nothing
  // is drawn.
  if (!puede('operaciones', 'editar')) return cotizacion && <Nota>{texto}</Nota>;
  return <Cotizar texto={texto} tecla="F7" />;
}

interface PropsEquivalente {
  /**
   * In the currency `de`. With null or 0 only the quote is shown. For example, 10000 in dollars at
   * 1250 comes to 12500000 in pesos, that is $ 125.000,00.
   */
  centavos: number | null;
  de: Moneda;
  a: Moneda;
  /** Before the amount. */
  titulo?: string;
}

/** Where currencies meet: what the amount comes to at the day's quote, or that there is none yet. */
export function Equivalente({ centavos, de, a, titulo = 'Equivale a' }: PropsEquivalente) {
  const cotizacion = useCotizacion();
  // Unknown and missing are kept apart: undefined draws nothing, while null reaches the next line
  // and says that the quote is lacking.
  if (de === a || cotizacion === undefined) return null;
  if (!cotizacion) return <FaltaCotizacion />;
  const dolar = `dólar ${deCuando(cotizacion)} a ${pesosPorDolar(cotizacion.valor)}`;
  return (
    <Group gap="xs" justify="space-between">
      <Nota>
        {centavos
          ? `${titulo} ${formatearMoneda(convertir(centavos, de, a, cotizacion.valor), a)}, con el ${dolar}.`
          : `Con el ${dolar}.`}
      </Nota>
      {puede('operaciones', 'editar') && <Cotizar texto="Cambiar la cotización" size="xs" />}
    </Group>
  );
}

export function FaltaCotizacion() {
  // Decides both halves: who can load the quote gets the button, and who can't is told whom to
  // ask.
  const carga = puede('operaciones', 'editar');
  return (
    <Group gap="xs" justify="space-between">
      <Nota color="orange">
        Falta la cotización del dólar.{!carga && ' Pedile al dueño que cargue la del día.'}
      </Nota>
      {carga && <Cotizar texto="Cargar la del día" size="xs" />}
    </Group>
  );
}

/**
 * The dialog is mounted only while open, so its form starts again from the current quote at each
 * opening and an abandoned value is not kept.
 */
function Cotizar({ texto, ...boton }: { texto: string; tecla?: string; size?: string }) {
  const [abierto, setAbierto] = useState(false);
  return (
    <>
      <Boton icono={IconCurrencyDollar} onClick={() => setAbierto(true)} {...boton}>
        {texto}
      </Boton>
      {abierto && <CambiarCotizacion alCerrar={() => setAbierto(false)} />}
    </>
  );
}

function CambiarCotizacion({ alCerrar }: { alCerrar(): void }) {
  const actual = useCotizacion();
  // Starts on the last quote, or empty if there is none. The hook's null is turned into undefined
  // for the second argument.
  const f = useFormulario<{ valor: number | null }>({ valor: actual?.valor ?? null }, actual ?? undefined);
  // The notice uses the value that the service answers, not the one typed.
  const guardar = useAccion((api) => api.put<Cotizacion>('/rodados/cotizacion', f.datos), {
    aviso: (nueva) => `El dólar quedó a ${pesosPorDolar(nueva.valor)}`,
    enFormulario: true,
    alTerminar: alCerrar,
  });
  return (
    <Dialogo
      titulo="El dólar de hoy"
      subtitulo={actual && `La última cotización es ${deCuando(actual)}.`}
      alCerrar={alCerrar}
      enviar={{ texto: 'Guardar', ...guardar }}
    >
      <CampoCotizacion size="md" description="Cuántos pesos vale un dólar." {...f.campo('valor')} />
    </Dialogo>
  );
}
