/*
 * Holds the fields shared by the forms that record a purchase: the supplier's voucher, the means
 * of payment and the notes. They keep no state of their own: the current values come in through
 * props and each change goes back to the caller. Net and VAT amounts are tied together by the
 * IMPORTES table, which also sets the order in which they are drawn.
 */
import { NativeSelect, Text, TextInput, type TextInputProps } from '@mantine/core';
import type { MovimientoCaja } from '#servidor/lib/caja/caja.ts';
import {
  conIvaDiscriminado,
  esMedioProveedor,
  esTipoComprobanteCompra,
  type FacturaCompra,
  MEDIOS,
  type MedioProveedor,
  NOMBRE_COMPROBANTE_COMPRA,
  NOMBRE_MEDIO,
  TIPOS_COMPROBANTE_COMPRA,
  totalFacturaCompra,
} from '#shared/compras.ts';
import { enMayuscula, formatearDinero } from '#shared/formato.ts';
import { decirQueYaSalio } from '@/caja/efectivo.ts';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/**
 * Each key of the invoice but its kind is taken to be an amount in centavos, so a field of another
 * sort added there would have to be excluded too.
 */
type Importe = Exclude<keyof FacturaCompra, 'tipo'>;

/** A net amount names the VAT that follows from it. */
export const IMPORTES: readonly { clave: Importe; titulo: string; iva?: [Importe, number] }[] = [
  { clave: 'neto21Centavos', titulo: 'Neto al 21 %', iva: ['iva21Centavos', 21] },
  { clave: 'iva21Centavos', titulo: 'IVA 21 %' },
  { clave: 'otrosCentavos', titulo: 'Percepciones e impuestos' },
  { clave: 'neto105Centavos', titulo: 'Neto al 10,5 %', iva: ['iva105Centavos', 10.5] },
  { clave: 'iva105Centavos', titulo: 'IVA 10,5 %' },
  { clave: 'exentoCentavos', titulo: 'Exento o no gravado' },
];

/**
 * The number typed for the voucher is kept in remito, apart from the invoice, whatever the
 * voucher's kind.
 */
export interface DatosFactura {
  factura: FacturaCompra;
  remito: string;
}

interface PropsFactura {
  f: { datos: DatosFactura; cambiar(cambios: Partial<DatosFactura>): void };
  /** What the purchase's lines add up to. */
  totalCentavos: number;
}

/** The supplier's voucher: its kind, its number, and its amounts where it itemises VAT. */
export function CamposFactura({ f, totalCentavos }: PropsFactura) {
  const { factura, remito } = f.datos;
  // Hands over a whole invoice, because a partial one in its place would lose the other amounts.
  const poner = (cambios: Partial<FacturaCompra>) => f.cambiar({ factura: { ...factura, ...cambios } });

  // With a net of 10000 and a VAT of 2100, changing the net to 20000 moves the VAT to 4200. Had
  // somebody typed 2000 as VAT, it would no longer match the 21 % of the old net and would stay at
  // 2000. An amount without a linked VAT changes alone.
  function ponerImporte({ clave, iva }: (typeof IMPORTES)[number], centavos: number): void {
    const [suIva, alicuota = 0] = iva ?? [];
    // Rounds to whole centavos: 21 % of 333 is 69.93, kept as 70. The same rounding serves for
    // comparing and for writing, otherwise a VAT calculated here could pass for a typed one.
    const ivaDe = (neto: number) => Math.round((neto * alicuota) / 100);
    // VAT that somebody typed stays.
    const loSigue = suIva && factura[suIva] === ivaDe(factura[clave]);
    // Both amounts go in one call: two calls would start from the same invoice, and the second
    // would undo the first.
    poner({ [clave]: centavos, ...(loSigue && { [suIva]: ivaDe(centavos) }) });
  }

  // A sum that differs from the lines changes the note's colour and wording, and blocks nothing
  // here. With 121000 on the invoice and 120000 in the lines, the note turns orange and says that
  // the 120000 is what counts.
  const suma = totalFacturaCompra(factura, totalCentavos);
  return (
    <>
      <Columnas>
        <NativeSelect
          label="Comprobante"
          data-autofocus
          data={[
            { value: '', label: 'Sin comprobante' },
            ...TIPOS_COMPROBANTE_COMPRA.map((value) => ({ value, label: NOMBRE_COMPROBANTE_COMPRA[value] })),
          ]}
          value={factura.tipo ?? ''}
          onChange={({ currentTarget: { value } }) =>
            poner({ tipo: esTipoComprobanteCompra(value) ? value : null })
          }
        />
        <TextInput
          label="Número"
          placeholder="0001-00001234"
          maxLength={40}
          value={remito}
          onChange={({ currentTarget }) => f.cambiar({ remito: currentTarget.value })}
        />
      </Columnas>
      {conIvaDiscriminado(factura.tipo) && (
        <>
          <Columnas>
            {IMPORTES.map((importe) => (
              <CampoDinero
                key={importe.clave}
                label={importe.titulo}
                valor={factura[importe.clave] || null}
                alCambiar={(centavos) => ponerImporte(importe, centavos ?? 0)}
              />
            ))}
          </Columnas>
          <Text size="sm" c={suma > 0 && suma !== totalCentavos ? 'orange' : 'dimmed'}>
            {suma === 0
              ? 'Son datos para el contador: podés completarlos después.'
              : `La factura suma ${formatearDinero(suma)}${suma === totalCentavos ? ', igual que los renglones.' : `. Lo que se paga o se debe son los ${formatearDinero(totalCentavos)} de los renglones.`}`}
          </Text>
        </>
      )}
    </>
  );
}

export function CampoMedioProveedor({
  valor,
  yaSalio,
  alCambiar,
}: {
  valor: MedioProveedor;
  /** What may have paid it already. */
  yaSalio: MovimientoCaja | undefined;
  alCambiar(medio: MedioProveedor): void;
}) {
  // The hint about customers' cheques appears when cheque is chosen and the session opens that
  // section. The hook goes first in the condition so that it runs on every render.
  const deCliente = useSesion().abre('cheques') && valor === 'cheque';
  const queHace =
    valor === 'efectivo'
      ? 'La plata sale de la caja.'
      : `No toca la caja.${deCliente ? ' Si te lo dio un cliente, entregalo desde Cheques: ahí se resta de lo que debés.' : ''}`;
  return (
    <NativeSelect
      label="Cómo pagás"
      description={yaSalio ? decirQueYaSalio(yaSalio, valor === 'efectivo') : queHace}
      data={MEDIOS.map((value) => ({ value, label: enMayuscula(NOMBRE_MEDIO[value]) }))}
      value={valor}
      onChange={({ currentTarget: { value } }) => esMedioProveedor(value) && alCambiar(value)}
    />
  );
}

/**
 * The caller's props come last, so they can replace the label or the length limit.
 */
export function CampoNotas(props: TextInputProps) {
  return <TextInput label="Notas" maxLength={300} {...props} />;
}
