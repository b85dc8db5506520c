/*
 * Draws the groups of fields that the dialogs on operations share: the buyer, the conditions of
 * the sale and a used vehicle taken in part payment. The first two groups keep no state: they bind
 * their inputs to the form that the dialog passes in, and that dialog sends it. The used vehicle
 * is a whole dialog that keeps its own form and hands the data to its caller for sending.
 */
import { TextInput } from '@mantine/core';
import type { Operacion } from '#servidor/lib/rodados/operaciones/ficha.ts';
import { type Moneda, NOMBRE_A_CARGO } from '#shared/rodados.ts';
import { CampoCelular, CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo, type Enviar } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { type Formulario, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { CamposVehiculo, type Vehiculo, vehiculoDe } from '@/rodados/vehiculo.tsx';

/** What a reservation asks, and its operation asks again later. */

export interface Comprador {
  documento: string | null;
  telefono: string | null;
  direccion: string | null;
}

/** Nobody signs without a document. */
export function CamposComprador({ firma, ...f }: Formulario<Comprador> & { firma?: boolean }) {
  // With firma the document is marked as required, while phone and address stay optional. It is
  // taken out of the props so that f holds just the form.
  return (
    <Columnas minimo={10}>
      <TextInput label="DNI o CUIT" required={firma} maxLength={20} {...f.texto('documento')} />
      <CampoCelular maxLength={40} {...f.texto('telefono')} />
      <TextInput label="Domicilio" maxLength={120} {...f.texto('direccion')} />
    </Columnas>
  );
}

/**
 * Derived from the function below, so a condition added there reaches the fields without a second
 * list to maintain.
 */
export type Condiciones = ReturnType<typeof condicionesDe>;

/**
 * An amount of 0 becomes null through ||, so the field starts empty: 0 gives null, 150000 stays
 * 150000. With no operation everything is null but gastosACargo, which starts as 'comprador'.
 */
export const condicionesDe = (o?: Operacion) => ({
  gastosTransferenciaCentavos: o?.gastosTransferenciaCentavos || null,
  gastosACargo: o?.gastosACargo ?? 'comprador',
  creditoTerceroCentavos: o?.creditoTerceroCentavos || null,
  creditoTerceroEntidad: o?.creditoTerceroEntidad ?? null,
  notas: o?.notas ?? null,
});

/**
 * Leaves out notas, though the form has it: the dialog places that field itself.
 */
export function CamposCondiciones({ f, moneda }: { f: Formulario<Condiciones>; moneda: Moneda }) {
  return (
    <Columnas minimo={15}>
      <CampoDinero
        label="Gastos de transferencia"
        moneda={moneda}
        {...f.campo('gastosTransferenciaCentavos')}
      />
      <Eleccion
        titulo="A cargo de"
        opciones={[
          { valor: 'comprador', titulo: NOMBRE_A_CARGO.comprador },
          { valor: 'agencia', titulo: NOMBRE_A_CARGO.agencia },
        ]}
        {...f.campo('gastosACargo')}
      />
      <CampoDinero
        label="Crédito de un banco o financiera"
        moneda={moneda}
        {...f.campo('creditoTerceroCentavos')}
      />
      <TextInput label="Quién da el crédito" maxLength={60} {...f.texto('creditoTerceroEntidad')} />
    </Columnas>
  );
}

export interface Usado extends Vehiculo {
  /**
   * In the currency given to the form; null until an amount is typed.
   */
  valorCentavos: number | null;
}

interface PropsUsado {
  inicial?: Usado;
  moneda: Moneda;
  /**
   * Called on each render with the data typed so far, to get what the dialog's button does. It
   * must return the action and not send anything itself.
   */
  enviar(usado: Usado): Enviar;
  alCerrar(): void;
}

export function FormularioUsado({ inicial, moneda, enviar, alCerrar }: PropsUsado) {
  const f = useFormulario<Usado>(inicial ?? { ...vehiculoDe(), valorCentavos: null });
  return (
    <Dialogo
      titulo="Usado en parte de pago"
      subtitulo="Entra a Unidades, en preparación."
      ancho={44}
      alCerrar={alCerrar}
      enviar={enviar(f.datos)}
    >
      <CamposVehiculo conDominio {...f} />
      <CampoDinero
        label="En cuánto se toma"
        required
        size="md"
        maw="18rem"
        moneda={moneda}
        {...f.campo('valorCentavos')}
      />
    </Dialogo>
  );
}
