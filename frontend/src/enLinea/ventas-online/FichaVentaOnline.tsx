/*
 * Shows one online sale and lets the user carry it from arrival to dispatch, or cancel it. A
 * single query, repeated every fifteen seconds, feeds the whole card, so a change made in the
 * store alters the warnings and the buttons while the card is open. The buttons to prepare,
 * dispatch and cancel hang on one shared condition, and dispatching also needs every line tied to
 * an article. Dialogs keep as little as they can in local state, so that they follow the refreshed
 * sale.
 */
import { Alert, Checkbox, SimpleGrid, Text, Title } from '@mantine/core';
import {
  IconAlertTriangle,
  IconArrowBackUp,
  IconCheck,
  IconPackage,
  IconReceipt,
  IconReplace,
  IconTruckDelivery,
} from '@tabler/icons-react';
import { useState } from 'react';
import type { RenglonOnline, VentaOnline } from '#servidor/lib/enLinea/tiendas/ventas.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { enMayuscula, formatearDinero, formatearNumero, juntar, redondear } from '#shared/formato.ts';
import { NOMBRE_TIENDA, porDespachar, sinDespachar, totalDeVentaOnline } from '#shared/tiendas.ts';
import { totalRenglon } from '#shared/ventas.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton, BotonIcono } from '@/nucleo/componentes/Boton.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { BotonQuitar, Ficha, Fila, Filas, Leida } from '@/nucleo/componentes/Ficha.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { decir, puede, useSesion } from '@/nucleo/sesion/sesion.ts';
import DetalleVenta from '@/ventas/DetalleVenta.tsx';
import { EnlaceVenta } from '@/ventas/papeles/enFicha.tsx';
import type { PropsFicha } from '@/ventas/papeles/Papeles.tsx';
import { Despachada, Despachar } from './Despachar.tsx';
import { QueArticuloEs } from './QueArticuloEs.tsx';
import { estadoDe, fechaDe, nombreDe } from './textos.ts';

/**
 * The key arrives as text; Number gives the id for the path.
 */
export function FichaVentaOnline({ clave, alCerrar }: PropsFicha) {
  // The store may cancel it while somebody has it open.
  const consulta = useConsulta<VentaOnline>(`/tiendas/ventas/${Number(clave)}`, undefined, { cada: 15_000 });
  // The warnings are ordered: one about a cancellation in the store hides the one about an
  // annulled sale, because its text already tells what to do with that sale. The third is for a
  // sale still to be dispatched that has no lines.
  return (
    <Leida consulta={consulta} titulo="Venta online" alCerrar={alCerrar}>
      {(venta) => (
        <Ficha
          titulo={enMayuscula(nombreDe(venta))}
          estado={estadoDe(venta)}
          detalle={fechaDe(venta)}
          alCerrar={alCerrar}
          acciones={<Acciones venta={venta} />}
          quitar={<Cancelar venta={venta} />}
          principal={<Despacho venta={venta} />}
        >
          {venta.canceladaEnTienda && (
            <Alert
              color="red"
              p="sm"
              title="La tienda la canceló después de despachada"
              icon={<IconAlertTriangle aria-hidden />}
            >
              Si la mercadería volvió, anulá su venta o hacé la devolución. Después marcala como revisada.
            </Alert>
          )}
          {venta.ventaAnulada && !venta.canceladaEnTienda && (
            <Alert color="orange" p="sm" title="Su venta se anuló" icon={<IconAlertTriangle aria-hidden />}>
              Si el comprador la espera, despachala de nuevo. Si no, cancelala.
            </Alert>
          )}
          {sinDespachar(venta.estado) && venta.renglones.length === 0 && (
            <Alert
              color="orange"
              p="sm"
              title={decir('Todavía no llegaron sus {productos}')}
              icon={<IconAlertTriangle aria-hidden />}
            >
              Mirá en {NOMBRE_TIENDA[venta.tienda]} qué compró. Si la entregás así, cobrala en Vender para que
              baje el stock, y cancelala sólo acá.
            </Alert>
          )}
          <Renglones venta={venta} />
          <Datos venta={venta} />
        </Ficha>
      )}
    </Leida>
  );
}

function Renglones({ venta }: { venta: VentaOnline }) {
  // Lines can be changed only while the sale is still to be dispatched, and by someone who may
  // edit online sales.
  const cambia = useSesion().puede('ventas_online', 'editar') && porDespachar(venta);
  // Holds the id and not the line itself: each refresh brings new objects, and elegido is looked
  // up again in the latest ones. If the line is gone, the dialog goes with it.
  const [eligiendo, setEligiendo] = useState<number>();
  const elegido = venta.renglones.find(({ id }) => id === eligiendo);
  // What the store charged beyond the goods less their discount. With 12000 charged and 10000 in
  // goods, 2000 is shown as shipping and other charges. Without lines the whole amount would land
  // here, so the row is then left empty.
  const otros = venta.totalCentavos - totalDeVentaOnline(venta).total;
  // Only the first line still to be chosen gets the "E" key, so the shortcut never has two
  // buttons. Once that one is settled, the key passes to the next.
  const primero = venta.renglones.find(faltaElegir);
  return (
    <div>
      <Filas titulo="Qué compró">
        {venta.renglones.map((renglon) => (
          <Fila
            key={renglon.id}
            titulo={`${formatearNumero(renglon.cantidad)} × ${renglon.nombre}`}
            detalle={detalleDe(renglon)}
            centavos={totalRenglon(renglon.precioCentavos, redondear(renglon.cantidad))}
          >
            {cambia &&
              (faltaElegir(renglon) ? (
                <Boton
                  size="xs"
                  variant="light"
                  color="orange"
                  tecla={renglon === primero ? 'E' : undefined}
                  onClick={() => setEligiendo(renglon.id)}
                >
                  {decir('Elegir {producto}')}
                </Boton>
              ) : (
                <BotonIcono
                  icono={IconReplace}
                  titulo={`Cambiar ${renglon.nombre} por otro`}
                  onClick={() => setEligiendo(renglon.id)}
                />
              ))}
          </Fila>
        ))}
      </Filas>
      <Dato titulo="Descuento">
        {venta.descuentoCentavos > 0 && <Dinero centavos={-venta.descuentoCentavos} />}
      </Dato>
      <Dato titulo="Envío y otros cargos">
        {otros > 0 && venta.renglones.length > 0 && <Dinero centavos={otros} />}
      </Dato>
      <Dato titulo={`Total en ${NOMBRE_TIENDA[venta.tienda]}`} fuerte>
        <Dinero centavos={venta.totalCentavos} />
      </Dato>
      {elegido && <Elegir venta={venta} renglon={elegido} alCerrar={() => setEligiendo(undefined)} />}
    </div>
  );
}

/**
 * A line may be tied to a product and still lack its size or colour, so either condition leaves it
 * unfinished.
 */
const faltaElegir = ({ varianteId, faltaTalle }: RenglonOnline) => varianteId === null || faltaTalle;

function detalleDe({
  varianteId,
  faltaTalle,
  nombre,
  nombreTienda,
  sku,
  cantidad,
  precioCentavos,
}: RenglonOnline): string {
  // The unit price is told only when the quantity isn't 1, since otherwise it would repeat the
  // amount of the row. The store's own name is added only when it differs from ours.
  return juntar(
    varianteId === null && decir('Sin {producto}'),
    faltaTalle && 'Falta el talle o el color',
    cantidad !== 1 && `${formatearDinero(precioCentavos)} cada uno`,
    nombre !== nombreTienda && `En la tienda: ${nombreTienda}`,
    sku && `SKU ${sku}`,
  );
}

function Elegir({
  venta,
  renglon,
  alCerrar,
}: {
  venta: VentaOnline;
  renglon: RenglonOnline;
  alCerrar(): void;
}) {
  // Sending another article once says nothing of what the listing is.
  const f = useFormulario({ recordar: renglon.varianteId === null });
  const { recordar } = f.datos;
  // The recordar sent is the one ticked at that moment. It reaches past this sale: the listing
  // goes on to show the stock and price of the chosen article.
  const elegir = useAccion(
    (api, varianteId: number) =>
      api.put(`/tiendas/ventas/${venta.id}/renglones/${renglon.id}`, { varianteId, recordar }),
    { enFormulario: true, alTerminar: alCerrar },
  );
  // The productoId is passed only when the size or colour is what is missing; in the other cases
  // it is null and the search isn't tied to a product. The hint on a 404 shows only with recordar
  // ticked, since unticking it is the way out that it offers.
  return (
    <QueArticuloEs
      tienda={venta.tienda}
      nombre={renglon.nombreTienda}
      sku={renglon.sku}
      productoId={renglon.faltaTalle ? renglon.productoId : null}
      texto="Elegir"
      accion={elegir}
      alCerrar={alCerrar}
    >
      <Checkbox
        label="Recordarlo para las próximas ventas"
        description={decir('La publicación pasa a mostrar el stock y el precio de este {producto}.')}
        {...f.marca('recordar')}
      />
      {recordar && elegir.error?.estado === 404 && (
        <Text size="sm">
          {decir('Si la publicación ya no está en la tienda, elegí el {producto} sin recordarlo.')}
        </Text>
      )}
    </QueArticuloEs>
  );
}

/**
 * The shipping row says so when the store sent nothing, and the link to the shop's own sale
 * appears only once there is a number for it.
 */
function Datos({ venta }: { venta: VentaOnline }) {
  return (
    <SimpleGrid cols={2} spacing="xl">
      <section>
        <Title order={3}>Comprador</Title>
        <Dato titulo="Nombre">{venta.comprador}</Dato>
        <Dato titulo="Documento">{venta.documento}</Dato>
        <Dato titulo="Correo">{venta.email}</Dato>
        <Dato titulo="Teléfono">{venta.telefono}</Dato>
      </section>
      <section>
        <Title order={3}>Envío y pago</Title>
        <Dato titulo="Envío">{venta.envio ?? 'La tienda no lo informó'}</Dato>
        <Dato titulo="Dirección">{venta.direccion}</Dato>
        <Dato titulo="Pagó con">{venta.medioPago}</Dato>
        <Dato titulo="Su venta">
          {venta.ventaNumero !== null && <EnlaceVenta numero={venta.ventaNumero} id={venta.ventaId} />}
        </Dato>
      </section>
    </SimpleGrid>
  );
}

/**
 * The keys are also the last part of the path that usePasar posts to, so renaming one changes the
 * request. The values finish the notice, as in "La … quedó preparada".
 */
const PASOS = {
  preparar: 'quedó preparada',
  nueva: 'volvió a Nuevas',
  revisada: 'quedó revisada',
};

/**
 * Shared by Acciones and Despacho, so that each step is sent and announced in the same way. The
 * step is given on calling hacer, not here.
 */
function usePasar(venta: VentaOnline) {
  return useAccion((api, paso: keyof typeof PASOS) => api.post(`/tiendas/ventas/${venta.id}/${paso}`), {
    aviso: (_, paso) => `La ${nombreDe(venta)} ${PASOS[paso]}`,
  });
}

/**
 * The one condition behind preparing, dispatching and cancelling. Keep the three on it, or a sale
 * could offer one of them after it has stopped waiting for dispatch.
 */
const seDespacha = (venta: VentaOnline) => puede('ventas_online', 'editar') && porDespachar(venta);

function Acciones({ venta }: { venta: VentaOnline }) {
  const { estado, ventaId } = venta;
  const [viendo, setViendo] = useState(false);
  const pasar = usePasar(venta);
  // A prepared sale can only go back, and any other that is still waiting can be prepared. Seeing
  // the shop's sale depends on other things: that it exists and that the user may read sales.
  // ventaId is tested again for the dialog, because a refresh may bring it as null while viendo is
  // still true.
  return (
    <>
      {seDespacha(venta) &&
        (estado === 'preparada' ? (
          <Boton icono={IconArrowBackUp} tecla="N" onClick={() => pasar.hacer('nueva')}>
            Volver a nueva
          </Boton>
        ) : (
          <Boton icono={IconPackage} tecla="P" onClick={() => pasar.hacer('preparar')}>
            Preparar
          </Boton>
        ))}
      {ventaId !== null && puede('ventas') && (
        <Boton icono={IconReceipt} tecla="V" onClick={() => setViendo(true)}>
          Ver su venta
        </Boton>
      )}
      {viendo && ventaId !== null && <DetalleVenta ventaId={ventaId} alCerrar={() => setViendo(false)} />}
    </>
  );
}

function Despacho({ venta }: { venta: VentaOnline }) {
  // One state for the two dialogs in turn: undefined for none, 'despachar' for the form, and the
  // created Venta for the closing one. setHaciendo is itself the alDespachar, so success swaps one
  // for the other.
  const [haciendo, setHaciendo] = useState<'despachar' | Venta>();
  const cerrar = () => setHaciendo(undefined);
  const pasar = usePasar(venta);
  // Only the button depends on seDespacha. The dialogs don't, because the sale stops waiting for
  // dispatch as soon as it succeeds, and the next refresh would otherwise close Despachada before
  // the ticket was handed over. The button for a sale cancelled in the store has a check of its
  // own, apart from whether it is still to be dispatched.
  return (
    <>
      {seDespacha(venta) && (
        <Boton
          variant="filled"
          icono={IconTruckDelivery}
          tecla="D"
          disabled={venta.sinVincular > 0 || venta.renglones.length === 0}
          onClick={() => setHaciendo('despachar')}
        >
          Despachar
        </Boton>
      )}
      {puede('ventas_online', 'editar') && venta.canceladaEnTienda && (
        <Boton variant="filled" icono={IconCheck} tecla="R" onClick={() => pasar.hacer('revisada')}>
          Ya la revisé
        </Boton>
      )}
      {haciendo === 'despachar' && <Despachar venta={venta} alDespachar={setHaciendo} alCerrar={cerrar} />}
      {typeof haciendo === 'object' && (
        <Despachada venta={haciendo} telefono={venta.telefono} alCerrar={cerrar} />
      )}
    </>
  );
}

function Cancelar({ venta }: { venta: VentaOnline }) {
  // The question depends on whether the lines arrived. Without them the sale may have been handed
  // over already, so it warns against cancelling it in the store; with them, it tells the user to
  // cancel it there as well, since the store isn't notified.
  const cancelar = useAccion((api) => api.post(`/tiendas/ventas/${venta.id}/cancelar`), {
    pregunta: {
      titulo: `¿Cancelar la ${nombreDe(venta)}?`,
      texto:
        venta.renglones.length === 0
          ? `${decir('Deja de esperar sus {productos}.')} Si ya la entregaste, no la canceles en ${NOMBRE_TIENDA[venta.tienda]}.`
          : `Su stock queda libre y ya no se puede despachar. ${NOMBRE_TIENDA[venta.tienda]} no se entera: cancelala también allá, para que el comprador recupere su plata.`,
      boton: 'Cancelar la venta',
      peligro: true,
    },
    aviso: `Cancelaste la ${nombreDe(venta)}`,
  });
  // The action is set up before this test because hooks must run on every render, even when there
  // is no button to show.
  return (
    seDespacha(venta) && (
      <BotonQuitar tecla="Delete" onClick={cancelar.hacer}>
        Cancelar
      </BotonQuitar>
    )
  );
}
