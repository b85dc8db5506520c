/*
 * Presents one payment in three ways drawn from the same `Pago`: figures on screen, a written
 * message, and the printable document that `recibo` builds. `Entregar` receives the last two with
 * the customer's phone. The balance before the payment isn't stored: the screen and the paper work
 * it out by adding the amount back to the balance after it.
 */
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { formatearDinero, juntar } from '#shared/formato.ts';
import { type ChequeEscrito, decirCheque } from '@/caja/CamposCheque.tsx';
import { decirleSaldo, tituloSaldo } from '@/clientes/saldo.ts';
import { nombreMedio } from '@/nucleo/comercio.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { formatearFecha } from '@/nucleo/formato.ts';
import { Bloque, type Comprobante, Importe, Linea } from '@/nucleo/impresion/Comprobante.tsx';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { redactar } from '@/nucleo/impresion/mensaje.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

export interface Pago {
  fecha: string;
  /**
   * What was paid, as a positive number. It was taken off the balance, which is why adding it
   * gives the previous one.
   */
  importeCentavos: number;
  /** The account doesn't keep it: it is known only at the moment. */
  medio?: string;
  /**
   * Set when it was paid by cheque; its presence, and not `medio`, decides whether the cheque is
   * described.
   */
  cheque?: ChequeEscrito | undefined;
  /**
   * Null or empty when there is no note.
   */
  detalle: string | null;
  usuario: string;
  /** Right after it. */
  saldoCentavos: number;
}

interface Props {
  cliente: Pick<Cliente, 'nombre' | 'telefono'>;
  pago: Pago;
  alCerrar(): void;
}

export function Recibo({ cliente, pago, alCerrar }: Props) {
  const { comercio } = useSesion();
  // With 200000 paid and a balance of -50000 after it, the previous one is 150000: the customer
  // owed 150000 and now has 50000 in their favour.
  const { fecha, importeCentavos, saldoCentavos } = pago;
  // Tells the balance after the payment alone; the previous one is left to the screen and the
  // paper. The part about the cheque is undefined when there is none.
  const mensaje = redactar([
    `¡Hola! En ${comercio.nombre} recibimos tu pago de ${formatearDinero(importeCentavos)} el ${formatearFecha(fecha)}.`,
    pago.cheque && `Cheque ${decirCheque(pago.cheque)}.`,
    `${decirleSaldo(saldoCentavos)} ¡Gracias!`,
  ]);
  // The amounts of both balances go without their sign, so the title is what tells debt from
  // credit. Title and amount must come from the same number, or one could contradict the other.
  return (
    <Dialogo
      titulo="Recibo de pago"
      subtitulo={cliente.nombre}
      ancho={42}
      alCerrar={alCerrar}
      pie={
        <>
          <Entregar
            comprobante={recibo(cliente.nombre, pago)}
            mensaje={mensaje}
            telefono={cliente.telefono}
          />
          <Boton variant="filled" tecla="Enter" onClick={alCerrar}>
            Listo
          </Boton>
        </>
      }
    >
      <div>
        <Dato titulo={tituloSaldo(saldoCentavos + importeCentavos, 'Saldo anterior')}>
          <Dinero centavos={Math.abs(saldoCentavos + importeCentavos)} />
        </Dato>
        <Dato titulo={`Pagó el ${formatearFecha(fecha)}`}>
          <Dinero centavos={importeCentavos} />
        </Dato>
        <Dato titulo={tituloSaldo(saldoCentavos)} fuerte>
          <Dinero centavos={Math.abs(saldoCentavos)} />
        </Dato>
      </div>
    </Dialogo>
  );
}

/**
 * Lays out the paper in three blocks: who paid and who charged, the payment, and the balances. The
 * lines for the means, the cheque and the note are listed for any payment and simply get no
 * content when it lacks them. The type of cheque changes only the title of its line, so other than
 * 'echeq', or no cheque at all, gives 'Cheque'.
 */
function recibo(nombre: string, pago: Pago): Comprobante {
  const { fecha, importeCentavos, medio, cheque, detalle, usuario, saldoCentavos } = pago;
  return {
    titulo: 'Recibo de pago',
    archivo: `Recibo de pago - ${nombre}`,
    sinSaludo: true,
    fecha,
    contenido: (
      <>
        <Bloque>
          <Linea titulo="Cliente">{nombre}</Linea>
          <Linea titulo="Cobró">{usuario}</Linea>
        </Bloque>
        <Bloque>
          <Importe titulo="Pagó" centavos={importeCentavos} fuerte />
          <Linea titulo="Medio">{medio && nombreMedio(medio)}</Linea>
          <Linea titulo={cheque?.tipo === 'echeq' ? 'Echeq' : 'Cheque'}>
            {cheque && decirCheque(cheque)}
          </Linea>
          <Linea titulo="Lo firma">{cheque && juntar(cheque.librador, cheque.cuit)}</Linea>
          <Linea titulo="Nota">{detalle}</Linea>
        </Bloque>
        <Bloque>
          <Saldo titulo="Saldo anterior" centavos={saldoCentavos + importeCentavos} />
          <Saldo centavos={saldoCentavos} />
        </Bloque>
      </>
    ),
  };
}

/** A balance, on paper. */
export function Saldo({ titulo, centavos, fuerte }: { titulo?: string; centavos: number; fuerte?: boolean }) {
  // The title needs the signed number, before `Math.abs` drops the sign: with -50000,
  // `tituloSaldo` gets -50000 and the amount is 50000.
  return (
    <Importe titulo={tituloSaldo(centavos, titulo)} centavos={Math.abs(centavos)} fuerte={fuerte} siempre />
  );
}
