/*
 * Routes the till's screens and holds the one sale that is open above them. A row in a list and a
 * scanned ticket both end in the same `ventaId` state, so a sale opens over whichever screen is
 * showing.
 */
import { useState } from 'react';
import { Route, Switch } from 'wouter';
import { ventaDelCodigo } from '@/caja/venta/codigo.ts';
import { VerVenta } from '@/caja/venta/VerVenta.tsx';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import { EstaCaja } from './EstaCaja.tsx';
import { Historial } from './Historial.tsx';
import { OtroTurno } from './OtroTurno.tsx';

export default function Caja() {
  const { puede } = useSesion();
  const [ventaId, setVentaId] = useState<number | null>(null);
  // Undefined without the right to sales, and the lists below then get no way to open a row.
  const verVenta = puede('ventas') ? setVentaId : undefined;
  // Listening also keeps a stray scan from being typed, and sent, as an amount.
  useLector((codigo) => {
    const leida = ventaDelCodigo(codigo);
    if (leida) setVentaId(leida);
    else avisar('Ese código no es de un ticket.', { falla: true });
  });
  // The first route that matches wins, so the history must come before `/caja/:id`, which would
  // take 'historial' for an id and turn it into NaN. The `key` on `VerVenta` mounts it afresh when
  // another ticket is scanned while one is open.
  return (
    <>
      <Switch>
        <Route path="/caja/historial" component={Historial} />
        <Route path="/caja/historial/:id">
          {({ id }) => <OtroTurno cajaId={Number(id)} volver="/caja/historial" verVenta={verVenta} />}
        </Route>
        <Route path="/caja/:id">
          {({ id }) => <OtroTurno cajaId={Number(id)} volver="/caja" verVenta={verVenta} />}
        </Route>
        <Route>
          <EstaCaja verVenta={verVenta} />
        </Route>
      </Switch>
      {ventaId !== null && <VerVenta key={ventaId} ventaId={ventaId} alCerrar={() => setVentaId(null)} />}
    </>
  );
}
