/*
 * Shows the account with a supplier and records payments to it. Cuenta draws the state it is
 * given, with the balance after each entry added by conSaldos, and opens Ajuste to correct it.
 * Pagar is a dialog of its own: until the person picks a means of payment, it derives one from the
 * amount and from what useSalidaAnotada answers. In the entries, a positive amount raises what is
 * owed and a negative one lowers it, while in Pagar the payment is typed as a positive figure and
 * subtracted.
 */
import { Text, TextInput } from '@mantine/core';
import { IconNotebook } from '@tabler/icons-react';
import { useState } from 'react';
import type { CuentaProveedor, EstadoDeCuenta, MovimientoProveedor } from '#servidor/lib/compras/cuentas.ts';
import { type MedioProveedor, NOMBRE_MEDIO } from '#shared/compras.ts';
import { formatearDia, formatearDinero, juntar } from '#shared/formato.ts';
import { abrirCajonTras } from '@/caja/cajon.ts';
import { useSalidaAnotada } from '@/caja/efectivo.ts';
import { Ajuste } from '@/clientes/ficha/Ajuste.tsx';
import { Resumen } from '@/clientes/ficha/Resumen.tsx';
import { CampoMedioProveedor } from '@/compras/Campos.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { decirDespues, decirSaldo } from './saldo.tsx';

/**
 * The balance is the one left right after the entry.
 */
type Asiento = MovimientoProveedor & { saldoCentavos: number };

const COLUMNAS: readonly Columna<Asiento>[] = [
  { titulo: 'Fecha', ancho: 9.5, celda: (m) => cuando(m.fecha) },
  {
    titulo: 'Movimiento',
    // An entry that has no detail of its own reads as a payment on account.
    celda: (m) => (
      <Doble
        entero
        detalle={juntar(m.tipo === 'ajuste' && 'Ajuste', m.medio && `En ${NOMBRE_MEDIO[m.medio]}`, m.usuario)}
      >
        {m.detalle ?? 'Pago a cuenta'}
      </Doble>
    ),
  },
  {
    titulo: 'Importe',
    ancho: 9,
    numero: true,
    celda: (m) => <Dinero centavos={m.importeCentavos} c={m.importeCentavos < 0 ? 'green' : undefined} />,
  },
  { titulo: 'Saldo', ancho: 9, numero: true, celda: (m) => <Dinero centavos={m.saldoCentavos} fw={550} /> },
];

/** Worked back from today's balance: the oldest entries may not have come. */
function conSaldos({ cuenta, movimientos }: EstadoDeCuenta): Asiento[] {
  // Needs the entries newest first. With a balance of 5000 and entries of +2000 and −1000, the
  // first shows 5000 and the second 3000, and one before them would show 4000.
  let saldo = cuenta.saldoCentavos;
  return movimientos.map((movimiento) => {
    // Kept before subtracting, because a row shows the balance with its own amount already in it.
    const saldoCentavos = saldo;
    saldo -= movimiento.importeCentavos;
    return { ...movimiento, saldoCentavos };
  });
}

interface Props {
  estado: EstadoDeCuenta;
  edita: boolean;
  /**
   * Gets null when the opened entry belongs to no purchase.
   */
  verCompra(id: number | null): void;
}

export function Cuenta({ estado, edita, verCompra }: Props) {
  const { proveedorId, nombre, saldoCentavos, vencidoCentavos, proximoVence } = estado.cuenta;
  const [ajustando, setAjustando] = useState(false);
  return (
    <>
      <Resumen
        cifra={decirSaldo(saldoCentavos)}
        detalle={
          <>
            {vencidoCentavos > 0 && (
              <Text span inherit c="red" fw={600}>
                Vencido: {formatearDinero(vencidoCentavos)}.{' '}
              </Text>
            )}
            {proximoVence && `Próximo vencimiento: ${formatearDia(proximoVence)}.`}
          </>
        }
      >
        {edita && (
          <Boton size="xs" tecla="F7" onClick={() => setAjustando(true)}>
            Ajustar
          </Boton>
        )}
      </Resumen>
      <Lista
        nombre="Movimientos de la cuenta"
        columnas={COLUMNAS}
        filas={conSaldos(estado)}
        clave={(m) => m.id}
        alAbrir={(m) => verCompra(m.compraId)}
        vacio={
          <Vacio
            icono={IconNotebook}
            titulo="Todavía no hay nada anotado"
            texto="Acá van sus compras y tus pagos. Si ya le debías algo, anotalo con Ajustar."
          />
        }
      />
      {ajustando && (
        <Ajuste
          titulo={`Ajustar la cuenta de ${nombre}`}
          subtitulo="Cambia lo que le debés, sin que entre ni salga plata de la caja."
          sumar="Le debo más"
          restar="Le debo menos"
          Campo={CampoDinero}
          ejemplo="Lo que le debía antes de usar el sistema"
          camino={`/compras/cuentas/${proveedorId}/ajuste`}
          clave="importeCentavos"
          decirDespues={(cambio) => decirDespues(saldoCentavos + cambio)}
          alCerrar={() => setAjustando(false)}
        />
      )}
    </>
  );
}

/**
 * Proposes paying the whole debt, and leaves the amount empty when nothing is owed or the balance
 * is in the shop's favour.
 */
export function Pagar({ cuenta, alCerrar }: { cuenta: CuentaProveedor; alCerrar(): void }) {
  const { proveedorId, nombre, saldoCentavos } = cuenta;
  const salida = useSalidaAnotada();
  const f = useFormulario<{
    importeCentavos: number | null;
    /**
     * Null means nobody has chosen yet, which lets the default go on following the amount.
     */
    medio: MedioProveedor | null;
    detalle: string;
  }>({
    importeCentavos: saldoCentavos > 0 ? saldoCentavos : null,
    medio: null,
    detalle: '',
  });
  // Owing 50000 and paying 20000, the proposal below is still asked for with 50000; paying 80000,
  // with 80000.
  const { importeCentavos } = f.datos;
  // What was proposed for the whole debt stays when less is paid.
  const propuesto = salida.medio(Math.max(saldoCentavos, importeCentavos ?? 0));
  const yaSalio = salida.yaSalio(importeCentavos);
  // The person's choice wins, then 'otro' if the money already went out, and only then the
  // proposal.
  const medio = f.datos.medio ?? (yaSalio ? 'otro' : propuesto);
  // The means is sent over the one in the form, which is still null when the default on screen was
  // accepted.
  const pagar = useAccion(
    (api) => api.post<CuentaProveedor>(`/compras/cuentas/${proveedorId}/pago`, { ...f.datos, medio }),
    {
      // Tells the balance the service answered with, not the one worked out in the dialog.
      aviso: (despues) => `Pago anotado. ${decirDespues(despues.saldoCentavos)}`,
      deshacer: true,
      enFormulario: true,
      // The drawer opens only once the payment is recorded, and only for cash, so a failed request
      // or the 'otro' default leaves it shut.
      alTerminar() {
        alCerrar();
        if (medio === 'efectivo') abrirCajonTras([medio]);
      },
    },
  );
  // The field for the means takes valor after the form's own props, so it shows the derived
  // default and not the null in the form.
  return (
    <Dialogo
      titulo={`Pagarle a ${nombre}`}
      subtitulo={decirSaldo(saldoCentavos)}
      enviar={{ texto: 'Anotar el pago', esperando: salida.esperando, ...pagar }}
      alCerrar={alCerrar}
    >
      <CampoDinero
        label="Cuánto le pagás"
        required
        description={decirDespues(saldoCentavos - (importeCentavos ?? 0))}
        {...f.campo('importeCentavos')}
      />
      <CampoMedioProveedor {...f.campo('medio')} valor={medio} yaSalio={yaSalio} />
      <TextInput label="Detalle" placeholder="Recibo 0001-234" maxLength={120} {...f.texto('detalle')} />
    </Dialogo>
  );
}
