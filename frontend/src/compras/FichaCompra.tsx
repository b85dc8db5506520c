/*
 * Shows one purchase with its figures, lines, supplier, invoice and attachments. The purchase is
 * fetched by id, and its `estado`, together with the session's permission, decides the actions
 * offered: an order can be received or cancelled, a received purchase can get its invoice data or
 * be annulled. Receiving hands a draft made from the order to the loading form, cancelling asks
 * its question from its own button, and the other two open a dialog over the record, tracked by
 * one piece of state.
 */
import { Title } from '@mantine/core';
import { IconFileInvoice, IconTruckDelivery } from '@tabler/icons-react';
import { useState } from 'react';
import type { Compra, RenglonCompra } from '#servidor/lib/compras/ficha.ts';
import {
  conIvaDiscriminado,
  importeComprado,
  nombreEstadoCompra,
  totalFacturaCompra,
} from '#shared/compras.ts';
import { formatearDia, formatearDinero, juntar } from '#shared/formato.ts';
import { Adjuntos } from '@/archivos/adjuntos/Adjuntos.tsx';
import { recepcionDe, useCargarCompra } from '@/compras/carga/borrador.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Cifra, Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { BotonQuitar, Ficha, Fila, Filas, Leida, Notas } from '@/nucleo/componentes/Ficha.tsx';
import { cuando, cuantoPorCuanto, formatearCantidad, formatearFecha } from '@/nucleo/formato.ts';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { IMPORTES } from './Campos.tsx';
import { decirComprobante } from './columnas.tsx';
import { AnularCompra, CompletarFactura } from './dialogos.tsx';
import { comprobanteDe, mensajeDe, tituloDe } from './papel.tsx';

/**
 * The query lives here and `Detalle` is rendered only from the callback, so everything below can
 * count on a loaded purchase and needs no loading case of its own.
 */
export function FichaCompra({ id, alCerrar }: { id: number; alCerrar(): void }) {
  return (
    <Leida consulta={useConsulta<Compra>(`/compras/${id}`)} titulo="Compra" alCerrar={alCerrar}>
      {(compra) => <Detalle compra={compra} alCerrar={alCerrar} />}
    </Leida>
  );
}

/**
 * Wording and sections follow `recibida`, not `estado`: while it is null the record reads as an
 * order, offers the paper to hand over and leaves the invoice out. A purchase annulled after its
 * arrival therefore still shows its invoice.
 */
function Detalle({ compra, alCerrar }: { compra: Compra; alCerrar(): void }) {
  const { id, estado, proveedor, proveedorId, recibida, anulada } = compra;
  const { comercio, decir, puede, abre } = useSesion();
  const carga = puede('proveedores', 'editar');
  const cargarCompra = useCargarCompra();
  // Which dialog is open, if any. A single value instead of two flags keeps both from being open
  // together; `terminar` puts it back to undefined.
  const [tarea, setTarea] = useState<'factura' | 'anular'>();
  const terminar = () => setTarea(undefined);
  // Both are false without the edit permission, and they can't be true together because `estado`
  // holds one value. That is what lets cancelling and annulling share the Delete key. In any other
  // state neither is true and the record is only for reading.
  const [pedida, enStock] = [carga && estado === 'pedida', carga && estado === 'recibida'];
  return (
    <Ficha
      titulo={juntar(tituloDe(compra), proveedor)}
      estado={nombreEstadoCompra(compra)}
      detalle={formatearFecha(compra.fecha)}
      alCerrar={alCerrar}
      cifras={<Importes compra={compra} />}
      acciones={
        enStock && (
          <Boton icono={IconFileInvoice} tecla="F3" onClick={() => setTarea('factura')}>
            Datos de la factura
          </Boton>
        )
      }
      quitar={
        pedida ? (
          <Cancelar pedido={compra} />
        ) : (
          enStock && (
            <BotonQuitar tecla="Delete" onClick={() => setTarea('anular')}>
              Anular
            </BotonQuitar>
          )
        )
      }
      papel={
        !recibida && (
          <Entregar
            comprobante={comprobanteDe(compra)}
            mensaje={mensajeDe(compra, comercio.nombre)}
            telefono={compra.telefonoProveedor}
          />
        )
      }
      principal={
        pedida && (
          <Boton
            variant="filled"
            icono={IconTruckDelivery}
            tecla="F4"
            onClick={() => cargarCompra(recepcionDe(compra))}
          >
            Recibir
          </Boton>
        )
      }
    >
      <Filas titulo={decir('{Productos}')}>
        {compra.renglones.map((renglon) => (
          <Fila
            key={renglon.id}
            titulo={renglon.nombre}
            detalle={decirRenglon(renglon, recibida !== null)}
            centavos={importeComprado(renglon)}
          />
        ))}
      </Filas>
      <Notas>{compra.notas}</Notas>
      <div>
        <Dato titulo="Proveedor">
          {proveedor && <Enlace a={abre('proveedores') && `/proveedores/${proveedorId}`}>{proveedor}</Enlace>}
        </Dato>
        {recibida && <Factura compra={compra} />}
        <Dato titulo={recibida ? 'La cargó' : 'Lo cargó'}>{compra.usuario}</Dato>
        <Dato titulo="Se recibió">{recibida && cuando(recibida)}</Dato>
        <Dato titulo={recibida ? 'Se anuló' : 'Se canceló'}>{anulada && cuando(anulada)}</Dato>
      </div>
      <Title order={3}>Fotos y archivos</Title>
      <Adjuntos entidad="compra" id={id} />
      {tarea === 'anular' && <AnularCompra compra={compra} alCerrar={terminar} />}
      {tarea === 'factura' && <CompletarFactura compra={compra} alCerrar={terminar} />}
    </Ficha>
  );
}

function Importes({ compra: { estado, totalCentavos, pagadoCentavos, vence } }: { compra: Compra }) {
  // What was left to pay on arrival. With a total of 100000 and 40000 paid, 60000 went to the
  // account; when everything was paid it is 0 and that figure is not shown.
  const quedo = totalCentavos - pagadoCentavos;
  return (
    <>
      <Cifra titulo={estado === 'pedida' ? 'Total estimado' : 'Total'}>
        <Dinero centavos={totalCentavos} />
      </Cifra>
      {estado === 'recibida' && (
        <Cifra titulo="Pagado al recibir">
          <Dinero centavos={pagadoCentavos} />
        </Cifra>
      )}
      {estado === 'recibida' && quedo > 0 && (
        <Cifra
          titulo="Fue a la cuenta"
          detalle={vence ? `Con vencimiento el ${formatearDia(vence)}` : 'Sin vencimiento'}
        >
          <Dinero centavos={quedo} />
        </Cifra>
      )}
    </>
  );
}

/**
 * Builds the small text under a line. Before the goods arrive it speaks of what was asked for;
 * afterwards it also tells how the delivery differed from the order and from the earlier cost.
 */
function decirRenglon(renglon: RenglonCompra, seRecibio: boolean): string {
  const {
    unidad,
    cantidad,
    cantidadPedida,
    costoCentavos,
    costoAnteriorCentavos: antes,
    vencimiento,
  } = renglon;
  const cuenta = cuantoPorCuanto(cantidad, unidad, costoCentavos);
  // An order can outlive the article it names, so the warning is given here, before somebody tries
  // to receive it.
  if (!seRecibio) return renglon.enUso ? cuenta : `${cuenta} · se borró del catálogo: no se puede recibir`;
  // Each piece appears only if it adds something. A line that asked for 10, brought 8 and went
  // from 45000 to 50000 tells its count, the 10 ordered and the 45000 it used to cost. With a
  // quantity of 0 it says that it didn't come and keeps quiet about the old cost. A null
  // `cantidadPedida` gives nothing to compare, and an earlier cost of null or 0 is not mentioned.
  return juntar(
    cantidad > 0 ? cuenta : 'No llegó',
    cantidadPedida !== null &&
      cantidadPedida !== cantidad &&
      `pediste ${formatearCantidad(cantidadPedida, unidad)}`,
    cantidad > 0 && antes && antes !== costoCentavos && `costaba ${formatearDinero(antes)}`,
    vencimiento && `vence el ${formatearDia(vencimiento)}`,
  );
}

function Factura({ compra }: { compra: Compra }) {
  const { factura } = compra;
  // Only voucher types that state the tax apart get a total of their own. For the others it stays
  // at 0, which the check below turns into an empty value, just as it does with each amount that
  // is 0.
  const total = conIvaDiscriminado(factura.tipo) ? totalFacturaCompra(factura, 0) : 0;
  return (
    <>
      <Dato titulo="Comprobante">{decirComprobante(compra) || 'Sin datos'}</Dato>
      {IMPORTES.map(({ clave, titulo }) => (
        <Dato key={clave} titulo={titulo}>
          {factura[clave] > 0 && <Dinero centavos={factura[clave]} />}
        </Dato>
      ))}
      <Dato titulo="Total de la factura">{total > 0 && <Dinero centavos={total} />}</Dato>
    </>
  );
}

/**
 * Takes a `Compra` because an order is one that hasn't been received. The request goes out through
 * `cancelar.hacer`, which carries the question to ask, the notice and the undo option, so the
 * button itself needs no dialog in `Detalle`.
 */
function Cancelar({ pedido: { id, numero } }: { pedido: Compra }) {
  const cancelar = useAccion((api) => api.post(`/compras/pedidos/${id}/cancelar`), {
    aviso: `Pedido N.º ${numero} cancelado`,
    deshacer: true,
    pregunta: {
      titulo: `¿Cancelar el pedido N.º ${numero}?`,
      texto: 'Ya no se va a poder recibir. No cambia el stock ni lo que debés.',
      boton: 'Cancelar el pedido',
      peligro: true,
    },
  });
  return (
    <BotonQuitar tecla="Delete" loading={cancelar.ocupada} onClick={cancelar.hacer}>
      Cancelar el pedido
    </BotonQuitar>
  );
}
