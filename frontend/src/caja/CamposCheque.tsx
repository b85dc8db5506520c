/*
 * Holds a cheque while it is being typed, draws its fields and puts it into words. The caller owns
 * the value: it starts from `chequeNuevo`, and `CamposCheque` answers each edit with a whole new
 * cheque through `alCambiar`. Nothing is sent or stored here.
 */
import { Autocomplete, NativeSelect, TextInput } from '@mantine/core';
import {
  cualCheque,
  type DatosCheque,
  DIAS_VALIDEZ_CHEQUE,
  NOMBRE_TIPO_CHEQUE,
} from '#shared/distribuidora.ts';
import { dentroDe, formatearDia } from '#shared/formato.ts';
import { CampoDinero, CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import { atarCampos, opcionesDe } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';

/** A cheque as its fields hold it. */
export type ChequeEscrito = Omit<DatosCheque, 'pago' | 'importeCentavos'> & {
  pago: string | null;
  /**
   * Null while the field is empty, so a written cheque can't pass for a `DatosCheque` until the
   * caller has dealt with it.
   */
  importeCentavos: number | null;
};

/**
 * The payment date starts at `dentroDe(0)`, and its field accepts dates back to
 * `dentroDe(-DIAS_VALIDEZ_CHEQUE)`.
 */
export function chequeNuevo(librador: string): ChequeEscrito {
  return {
    tipo: 'fisico',
    banco: '',
    numero: '',
    emision: null,
    pago: dentroDe(0),
    librador,
    cuit: null,
    importeCentavos: null,
  };
}

/** "N.º 123 del Nación, al 05/03/2026" */
export function decirCheque(cheque: Pick<ChequeEscrito, 'numero' | 'banco' | 'pago'>): string {
  const { pago } = cheque;
  // Without a payment date the ", al …" part is left out, so a half-written cheque can be named
  // too.
  return `${cualCheque(cheque)}${pago ? `, al ${formatearDia(pago)}` : ''}`;
}

/** Offered so that one bank is always written the same way: that is how a repeated cheque is noticed. */
// biome-ignore format: a paragraph of names
const BANCOS = [
  'Banco Nación', 'Banco Provincia', 'Banco Ciudad', 'Banco Galicia', 'Banco Macro', 'Banco Credicoop',
  'Banco Santander', 'Banco BBVA', 'Banco Patagonia', 'Banco Supervielle', 'Banco de Córdoba', 'Banco de Santa Fe',
];

const TIPOS = opcionesDe(NOMBRE_TIPO_CHEQUE);

interface Props {
  valor: ChequeEscrito;
  alCambiar(cheque: ChequeEscrito): void;
  /** Its amount is asked for elsewhere. */
  sinImporte?: boolean;
  /**
   * Goes to the amount field, so it has no effect together with `sinImporte`.
   */
  conFoco?: boolean;
}

export function CamposCheque({ valor, alCambiar, sinImporte, conFoco }: Props) {
  // `atarCampos` gives a function from the old cheque to the new one. It is applied here to the
  // current `valor`, so the caller receives a finished cheque and not an updater.
  const f = atarCampos(valor, (cambio) => alCambiar(cambio(valor)));
  return (
    <Columnas minimo={9}>
      {!sinImporte && (
        <CampoDinero
          label="Importe del cheque"
          required
          autoFocus={conFoco}
          {...f.campo('importeCentavos')}
        />
      )}
      <Autocomplete
        label="Banco"
        required
        maxLength={60}
        data={BANCOS}
        openOnFocus={false}
        value={valor.banco}
        onChange={(banco) => f.cambiar({ banco })}
      />
      <TextInput label="Número" required maxLength={30} inputMode="numeric" {...f.texto('numero')} />
      <CampoFecha desde={dentroDe(-DIAS_VALIDEZ_CHEQUE)} label="Fecha de cobro" {...f.campo('pago')} />
      <TextInput label="Quién lo firma" required maxLength={80} {...f.texto('librador')} />
      <TextInput label="Su CUIT" placeholder="Si querés" maxLength={13} {...f.texto('cuit')} />
      <CampoFecha label="Emisión" placeholder="Si querés" {...f.campo('emision')} />
      <NativeSelect label="Tipo" data={TIPOS} {...f.texto('tipo')} />
    </Columnas>
  );
}
