/*
 * Draws what the customer sees, from the state that `useVisor` receives from the till's window.
 * Without a sale there is only the shop and a welcome. During one, the lines stay on one side, and
 * the other shows either the payment being asked for or the account with its total, change and
 * thanks. Nothing here sends anything back about the sale.
 */
import type { EstadoSistema } from '#servidor/lib/nucleo/sistema.ts';
import { formatearDinero, formatearImporte } from '#shared/formato.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Imagen } from '@/nucleo/componentes/Imagen.tsx';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { CodigoQr } from '@/nucleo/impresion/CodigoQr.tsx';
import clases from './PantallaCliente.module.css';
import { useVisor, type Visor } from './visor.ts';

/** The second monitor, which faces the customer. Nobody touches it: it follows the till. */
export default function PantallaCliente() {
  const visor = useVisor();
  // Only the logo and the shop's name come from the service. The sale doesn't wait for them: until
  // they arrive, both are simply blank.
  const { data } = useConsulta<EstadoSistema>('/estado', undefined, { cada: 60_000 });
  const comercio = (
    <div className={clases.comercio}>
      <Imagen src={data?.logo} alt="" />
      <h1>{data?.comercio}</h1>
    </div>
  );
  if (!visor) {
    return (
      <main className={clases.pantalla} data-libre>
        {comercio}
        <p>¡Te damos la bienvenida!</p>
      </main>
    );
  }
  return (
    <main className={clases.pantalla}>
      <Renglones {...visor} />
      <div className={clases.cuenta}>
        {comercio}
        {visor.pagar ? <Pagar {...visor.pagar} /> : <Cuenta {...visor} />}
      </div>
    </main>
  );
}

/**
 * Kept outside the component so that its identity is stable: React then calls it when a row
 * becomes the last one touched, and not at each redraw. It is also called with null when the row
 * lets go of it, hence the `?.`.
 */
const aLaVista = (renglon: HTMLElement | null) => {
  renglon?.scrollIntoView({ block: 'nearest' });
};

function Renglones({ renglones, ultimo }: Visor) {
  return (
    <ul className={clases.renglones} aria-label="Tu compra">
      {renglones.map(({ clave, nombre, detalle, totalCentavos }) => (
        <li key={clave} ref={clave === ultimo ? aLaVista : null} data-ultimo={clave === ultimo || undefined}>
          <div>
            {nombre}
            <small>{detalle}</small>
          </div>
          <span className="cifra">{formatearDinero(totalCentavos)}</span>
        </li>
      ))}
    </ul>
  );
}

/**
 * Change is shown only above zero, and the points only if some were earned, while the thanks
 * appear for any charged sale.
 */
function Cuenta({ ajustes, totalCentavos, cobrada }: Visor) {
  return (
    <div>
      {ajustes.map(({ titulo, centavos }, lugar) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two payments may read alike, and no row has a state.
        <p key={lugar} className={clases.ajuste}>
          {titulo} <span className="cifra">{formatearDinero(centavos)}</span>
        </p>
      ))}
      <Importe titulo={totalCentavos < 0 ? 'A tu favor' : 'Total'} centavos={totalCentavos} />
      {cobrada && cobrada.vueltoCentavos > 0 && (
        <Importe titulo="Tu vuelto" centavos={cobrada.vueltoCentavos} />
      )}
      {cobrada && (
        <p className={clases.gracias}>
          ¡Gracias por tu compra!
          <br />
          {cobrada.puntos > 0 && `Sumaste ${formatearCuantos(cobrada.puntos, 'punto')}.`}
        </p>
      )}
    </div>
  );
}

/**
 * `qr` may be null, for a payment that needs no code on this screen: the instruction and the
 * amount then stand alone.
 */
function Pagar({ centavos, indicacion, qr }: NonNullable<Visor['pagar']>) {
  return (
    <div className={clases.pagar}>
      {qr && <CodigoQr texto={qr} />}
      <p>{indicacion}</p>
      <Importe titulo="A pagar" centavos={centavos} />
    </div>
  );
}

function Importe({ titulo, centavos }: { titulo: string; centavos: number }) {
  // The longer the amount, the smaller its letters, so that it fits the width of its container. Up
  // to 10 characters it gets 160 / 10 = 16cqi; with 16 characters, 160 / 16 = 10cqi.
  const escrito = formatearImporte(centavos);
  return (
    <p className={clases.importe}>
      {titulo}
      <b className="cifra" style={{ fontSize: `${160 / Math.max(10, escrito.length)}cqi` }}>
        {escrito}
      </b>
    </p>
  );
}
