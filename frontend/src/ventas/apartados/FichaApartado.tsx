/*
 * Shows one reservation with its deposit, from the time it is held until it is picked up or
 * cancelled. The sheet is built from a single record, and its state decides what is offered: while
 * open, paying, extending, cancelling or picking up; afterwards, at most giving back what was left
 * of the deposit. Picking up is handed over to the selling screen, while the other operations open
 * dialogs over the sheet.
 */
import { useState } from 'react';
import type { Sena } from '#servidor/lib/ventas/senas.ts';
import { formatearDia, formatearDinero } from '#shared/formato.ts';
import { estadoDeSena } from '#shared/papeles.ts';
import { DevolverCobro } from '@/caja/DevolverCobro.tsx';
import { abrirEnVender } from '@/nucleo/alMostrador.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Cifra, Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { BotonQuitar, Ficha, Fila, Filas, Leida, Notas } from '@/nucleo/componentes/Ficha.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Avisarle } from '@/ventas/papeles/Avisarle.tsx';
import { DialogoCobro } from '@/ventas/papeles/DialogoCobro.tsx';
import { AlMostrador, EnlaceVenta, FilaArticulo } from '@/ventas/papeles/enFicha.tsx';
import type { PropsFicha } from '@/ventas/papeles/Papeles.tsx';
import { comoImpreso } from '@/ventas/papeles/textos.ts';
import { Cancelar, Extender } from './dialogos.tsx';
import { comprobanteDe, mensajeDe, nombreDePago, recordatorioDe, usadoDe } from './papel.tsx';

/**
 * Reads the reservation by its own path, so no list is needed to open it.
 */
export function FichaApartado({ clave, alCerrar }: PropsFicha) {
  return (
    <Leida consulta={useConsulta<Sena>(`/senas/${Number(clave)}`)} titulo="Reserva" alCerrar={alCerrar}>
      {(sena) => <Detalle sena={sena} alCerrar={alCerrar} />}
    </Leida>
  );
}

function Detalle({ sena, alCerrar }: { sena: Sena; alCerrar(): void }) {
  const { id, cliente, telefono, estado, items, retiradas, pagos, faltaCentavos } = sena;
  const { comercio, puede } = useSesion();
  // Kept here because the button that opens the dialog and the dialog itself go into different
  // parts of the sheet.
  const [cancelando, setCancelando] = useState(false);
  // The main switch of the sheet. It decides between the pending actions and the refund, and
  // whether the garments are titled as reserved or as back in stock.
  const abierta = estado === 'apartada';
  // What pick-ups have consumed of the deposit; it is shown under the deposit figure only when
  // above zero.
  const usado = usadoDe(sena);
  // True when part of the goods was taken and the rest is still held. The figures are then titled
  // as what remains, because "Total" would suggest the whole reservation.
  const enParte = abierta && retiradas.length > 0;
  // Needs money left over and permission to edit sales. It takes effect only once the reservation
  // is no longer open, since an open one shows Acciones in that place.
  const devuelve = sena.sobraCentavos > 0 && puede('ventas', 'editar');
  // The deadline reads as past when the reservation is closed or overdue, even if it closed before
  // that day. A cancelled one hides the deposit figure, but what was left over is still shown if
  // above zero. A garment already picked up links to its sale only when the sale number is above
  // zero.
  return (
    <Ficha
      titulo={`Reserva de ${cliente}`}
      estado={estadoDeSena(sena)}
      detalle={`${abierta && !sena.vencida ? 'Hasta' : 'Era hasta'} el ${formatearDia(sena.vence)}`}
      alCerrar={alCerrar}
      cifras={
        <>
          <Cifra titulo={enParte ? 'Queda reservado' : 'Total'}>
            <Dinero centavos={sena.totalCentavos} />
          </Cifra>
          {estado !== 'cancelada' && (
            <Cifra
              titulo={enParte ? 'Le queda de seña' : 'Dejó de seña'}
              detalle={usado > 0 && `Usó ${formatearDinero(usado)} al retirar`}
            >
              <Dinero centavos={sena.pagadoCentavos} />
            </Cifra>
          )}
          {abierta && (
            <Cifra titulo="Falta" color={faltaCentavos > 0 ? 'indigo' : 'green'}>
              <Dinero centavos={faltaCentavos} />
            </Cifra>
          )}
          {sena.sobraCentavos > 0 && (
            <Cifra titulo="Quedó de la seña">
              <Dinero centavos={sena.sobraCentavos} />
            </Cifra>
          )}
        </>
      }
      acciones={abierta ? <Acciones sena={sena} /> : devuelve && <Sobra sena={sena} />}
      quitar={
        abierta &&
        puede('ventas', 'editar') && (
          <BotonQuitar tecla="Delete" onClick={() => setCancelando(true)}>
            Cancelar
          </BotonQuitar>
        )
      }
      papel={
        <Entregar
          comprobante={comprobanteDe(sena)}
          mensaje={mensajeDe(sena, comercio.nombre)}
          telefono={telefono}
        />
      }
      principal={abierta && <AlMostrador onClick={() => abrirEnVender('sena', id)}>Retirar</AlMostrador>}
    >
      <Filas titulo={abierta ? 'Reservado' : 'Volvió al stock'}>
        {items.map((prenda) => (
          <FilaArticulo key={prenda.id} renglon={comoImpreso(prenda)} />
        ))}
      </Filas>
      <Filas titulo="Ya retiró">
        {retiradas.map((prenda) => (
          <FilaArticulo
            key={prenda.id}
            renglon={comoImpreso(prenda)}
            mas={prenda.ventaNumero > 0 && <EnlaceVenta numero={prenda.ventaNumero} />}
          />
        ))}
      </Filas>
      <Filas titulo="Pagos">
        {pagos.map((pago) => (
          <Fila
            key={pago.id}
            titulo={nombreDePago(pago)}
            detalle={`${cuando(pago.fecha)} · ${pago.usuario}`}
            centavos={pago.importeCentavos}
          />
        ))}
      </Filas>
      <Notas>{sena.notas}</Notas>
      <div>
        <Dato titulo="Celular">{telefono}</Dato>
        <Dato titulo="Reservó">{cuando(sena.fecha)}</Dato>
      </div>
      {cancelando && <Cancelar sena={sena} alCerrar={() => setCancelando(false)} />}
    </Ficha>
  );
}

/** Cancelled, it may have kept the deposit, or got a part back when a pick-up was annulled. */
function Sobra({ sena }: { sena: Sena }) {
  // Starts closed, so pressing the button only opens the refund dialog and returns no money by
  // itself.
  const [devolviendo, setDevolviendo] = useState(false);
  // Takes the last payment with a positive amount, skipping zero and negative ones. With payments
  // of 5000, 3000 and -1000, the refund refers to the 3000 one. If none is positive, the id is
  // undefined and the dialog does not open.
  const cobroId = sena.pagos.findLast((pago) => pago.importeCentavos > 0)?.id;
  return (
    <>
      <Boton tecla="D" onClick={() => setDevolviendo(true)}>
        Devolver la seña
      </Boton>
      {devolviendo && cobroId && (
        <DevolverCobro todo cobroId={cobroId} alCerrar={() => setDevolviendo(false)} />
      )}
    </>
  );
}

/**
 * What can be done while the goods are still held. Paying is offered only when something is
 * missing; a fully paid reservation can still get more days or a reminder.
 */
function Acciones({ sena }: { sena: Sena }) {
  const { id, cliente, telefono, faltaCentavos } = sena;
  const { comercio } = useSesion();
  // A single state for both dialogs, so opening one rules out the other; null means none is open.
  const [dialogo, setDialogo] = useState<'pago' | 'plazo' | null>(null);
  // Shared by the two dialogs as their way to close.
  const cerrar = () => setDialogo(null);
  return (
    <>
      {faltaCentavos > 0 && (
        <Boton tecla="P" onClick={() => setDialogo('pago')}>
          Paga una parte
        </Boton>
      )}
      <Boton tecla="M" onClick={() => setDialogo('plazo')}>
        Más días
      </Boton>
      <Avisarle telefono={telefono} mensaje={recordatorioDe(sena, comercio.nombre)} />
      {dialogo === 'pago' && (
        <DialogoCobro
          titulo={`Pago de ${cliente}`}
          subtitulo={`Falta ${formatearDinero(faltaCentavos)}. La mercadería sigue reservada.`}
          cobrar={(api, cobro) => api.post(`/senas/${id}/pago`, cobro)}
          deshacer
          alCerrar={cerrar}
        />
      )}
      {dialogo === 'plazo' && <Extender sena={sena} alCerrar={cerrar} />}
    </>
  );
}
