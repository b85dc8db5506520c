import type { MedioCobro } from '#servidor/lib/caja/cobros.ts';
import type { PagoOperacion } from '#servidor/lib/rodados/operaciones/ficha.ts';
import { juntar } from '#shared/formato.ts';
import { formatearMoneda, loQueCubre, loQueSePide, type Moneda } from '#shared/rodados.ts';
import { CampoMedio } from '@/caja/CampoMedio.tsx';
import { nombreMedio } from '@/nucleo/comercio.ts';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { tiene } from '@/nucleo/sesion/sesion.ts';
import { Nota } from './comun.tsx';
import { CampoCotizacion, CampoMoneda, deCuando, pesosPorDolar, useCotizacion } from './dolar.tsx';

/** Money in either currency for a debt in either. */

/** What is absent wasn't touched, and follows the debt, the proposal or the day's quote. */
interface Escrito {
  medio?: MedioCobro;
  moneda?: Moneda;
  importeCentavos?: number | null;
  cotizacion?: number | null;
}

/** `propuesto` is in the debt's currency, and so are `saldan`: what settles it, or one instalment after another. */
export function usePago(
  deuda: Moneda,
  propuesto: number | null = null,
  saldan: readonly number[] = [],
  medioHabitual: MedioCobro = 'efectivo',
) {
  const delDia = useCotizacion();
  const { datos: escrito, cambiar } = useFormulario<Escrito>({});
  const {
    medio = medioHabitual,
    moneda = tiene('moneda_dolar') ? deuda : 'ARS',
    cotizacion = delDia?.valor ?? null,
  } = escrito;
  const { importeCentavos = propuesto && loQueSePide(propuesto, deuda, moneda, cotizacion) } = escrito;
  return {
    /** As the service takes it. */
    datos: { medio, moneda, importeCentavos, cotizacion },
    /** In the debt's currency; 0 until it is known. */
    equivalente: loQueCubre(importeCentavos ?? 0, moneda, deuda, cotizacion, saldan) ?? 0,
    deuda,
    delDia,
    cambiar,
  };
}

interface Props {
  pago: ReturnType<typeof usePago>;
  /** Of the amount; without it, the amount isn't asked. */
  titulo?: string;
  opcional?: boolean;
}

export function CamposPago({ pago, titulo, opcional }: Props) {
  const { datos, equivalente, deuda, delDia, cambiar } = pago;
  const { medio, moneda, importeCentavos, cotizacion } = datos;
  const esLaDelDia = delDia && delDia.valor === cotizacion;
  return (
    <>
      <Columnas minimo={11}>
        {titulo && (
          <CampoDinero
            label={titulo}
            required={!opcional}
            moneda={moneda}
            valor={importeCentavos}
            // What was typed in dollars stays dollars, whatever becomes of the debt's currency.
            alCambiar={(importe) => cambiar({ importeCentavos: importe, moneda })}
          />
        )}
        {tiene('moneda_dolar') && (
          <CampoMoneda titulo="Paga en" valor={moneda} alCambiar={(otra) => cambiar({ moneda: otra })} />
        )}
        {(moneda === 'USD' || deuda === 'USD') && (
          <CampoCotizacion
            description={esLaDelDia ? `Es la ${deCuando(delDia)}.` : 'Queda como la del día.'}
            valor={cotizacion}
            alCambiar={(valor) => cambiar({ cotizacion: valor })}
          />
        )}
      </Columnas>
      {titulo && moneda !== deuda && equivalente > 0 && (
        <Nota>Equivale a {formatearMoneda(equivalente, deuda)}.</Nota>
      )}
      <CampoMedio conCheque valor={medio} alCambiar={(otro) => cambiar({ medio: otro })} />
    </>
  );
}

/** "Efectivo · US$ 500,00 a $ 1.250,00": the rest of a payment that is shown in its debt's currency. */
export function comoPago(
  pago: Pick<PagoOperacion, 'medio' | 'moneda' | 'importeCentavos' | 'cotizacion'>,
  deuda: Moneda,
): string {
  const { medio, moneda, importeCentavos, cotizacion } = pago;
  const enOtra = moneda !== deuda && cotizacion !== null;
  return juntar(
    nombreMedio(medio),
    enOtra && `${formatearMoneda(importeCentavos, moneda)} con el dólar a ${pesosPorDolar(cotizacion)}`,
  );
}
