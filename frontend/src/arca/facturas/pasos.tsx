/*
 * Adds invoicing to a counter sale, from the buyer's data to printing. The small predicates work
 * out from the draft and the shop's settings whether an invoice is due, and both the buttons and
 * the check before charging use them, so screen and charge agree. The choice and the recipient
 * live in the shared draft; once a sale is registered, its invoice is made on `cobrada` instead.
 * Keys pressed at the counter go through `enOrden`, and what they do reads the state afresh when
 * their turn comes.
 */
import { Group, Text } from '@mantine/core';
import { IconFileInvoice, IconSquare, IconSquareCheck } from '@tabler/icons-react';
import { useState } from 'react';
import type { Comprobante } from '#servidor/lib/arca/comprobantes.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { DOC, letraPara, problemaReceptor, type Receptor, receptorDeFicha } from '#shared/arca.ts';
import { nombrarVenta } from '@/caja/venta/cuentas.ts';
import { type ConfigVentas, useConfigVentas } from '@/nucleo/comercio.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { diferido } from '@/nucleo/componentes/diferido.tsx';
import { puede } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { facturaVigente } from '@/ventas/comprobantes/deVenta.ts';
import { nombreDe } from '@/ventas/comprobantes/textos.ts';
import { type Borrador, vuelve } from '@/ventas/vender/cuentas/borrador.ts';
import { sumasDe } from '@/ventas/vender/cuentas/sumas.ts';
import { enOrden, leer, preguntar } from '@/ventas/vender/mostrador/cola.ts';
import { borrador, cambiar, cobrada, cobradaALaVista } from '@/ventas/vender/mostrador/estado.ts';
import { leerConfig } from '@/ventas/vender/mostrador/tarifas.ts';
import type { Lugares, Pasos } from '@/ventas/vender/pasos.ts';
import { DatosDelCliente } from './DatosDelCliente.tsx';
import { Facturar } from './Facturar.tsx';
import { receptorDe } from './reglas.ts';

const Botones = diferido(() => import('./AlCobrar.tsx'));

export const facturas: Pasos = {
  // The customer's card may ask for an invoice every time, but that counts only if it also yields
  // a document: with `DOC.ninguno` the flag comes out false.
  async leerComprador(cliente) {
    const receptor = receptorDeFicha(cliente);
    return { receptor, facturaSiempre: cliente.facturaSiempre && receptor.docTipo !== DOC.ninguno };
  },
  // A rejected invoice counts as none. A recipient already on the sale wins over the one on the
  // old invoice, and `receptorDelCambio` is true only when the old one is used, so that
  // `reglas.ts` can take it away again once no returned goods are left.
  alDevolver(original, { receptor }) {
    const factura = facturaVigente(original);
    if (!factura || factura.estado === 'rechazado') return {};
    return { cambiaFacturado: true, receptor: receptor ?? factura.receptor, receptorDelCambio: !receptor };
  },
  // Resolves to true when no data is missing or it has just been given, and to false when the
  // dialog was closed without an answer.
  async antesDeCobrar(venta) {
    const config = await leerConfig();
    const facturar = seMarca(venta, config);
    // The draft's mark may be undefined, hence `Boolean`. Under 'siempre' an untouched draft goes
    // from undefined to true here; if both sides already agree, the draft isn't written.
    if (facturar !== Boolean(venta.facturar)) cambiar((b) => ({ ...b, facturar }));
    // The amount is checked too, so a sale without one isn't held up for data that no invoice will
    // use.
    const faltanDatos =
      llevaFactura(venta, config) && tieneImporte(venta, config) && problemaDe(venta, config);
    return !faltanDatos || pedirDatos();
  },
  entrega: (venta) =>
    venta.comprobantes.length > 0 && {
      imprimir: (config) => imprimirFactura(venta, config),
      Botones,
    },
  partes: { bajoElComprador: SuFactura, cobro: EnElCobro },
};

async function imprimirFactura(venta: Venta, config: ConfigVentas): Promise<void> {
  await (await import('./AlCobrar.tsx')).imprimirAlAutorizarse(venta, config);
}

/**
 * The draft's own mark counts only under 'preguntar'. With a setting that is neither of the two, a
 * mark left at true gives false, unless the sale comes from an order.
 */
const seMarca = (venta: Borrador, { facturacion }: ConfigVentas) =>
  facturacion === 'siempre' || (facturacion === 'preguntar' && venta.facturar === true) || porElPedido(venta);

/**
 * One row from an order is enough to have the whole sale invoiced.
 */
const porElPedido = ({ cliente, renglones }: Borrador) =>
  cliente?.facturaSiempre === true && renglones.some(({ origen }) => origen?.tipo === 'pedido');

/**
 * It takes both goods coming back and goods going out: one returned and one new gives true, two
 * returned give false, and so does a sale without rows.
 */
const porElCambio = ({ cambiaFacturado, renglones }: Borrador) =>
  cambiaFacturado === true && renglones.some(vuelve) && !renglones.every(vuelve);

/**
 * Kept apart from `seMarca` because `antesDeCobrar` stores that result in the draft, and an
 * exchange must not leave the mark set.
 */
const llevaFactura = (venta: Borrador, config: ConfigVentas) => seMarca(venta, config) || porElCambio(venta);

/**
 * Offers the choice only where the mark can change the outcome; an exchange or an order already
 * decides it.
 */
const seElige = (venta: Borrador, { facturacion }: ConfigVentas) =>
  facturacion === 'preguntar' && !porElCambio(venta) && !porElPedido(venta);

/** A wash that a subscription covers, or a plain return, gets no invoice, marked or not. */
const tieneImporte = (venta: Borrador, config: ConfigVentas) =>
  sumasDe(venta, config).totalCentavos > 0 || porElCambio(venta);

const problemaDe = (venta: Borrador, config: ConfigVentas) =>
  problemaReceptor(receptorDe(venta), sumasDe(venta, config).totalCentavos, config.comercio?.condicionIva);

const letraDe = (venta: Borrador, { comercio }: ConfigVentas) =>
  letraPara(comercio?.condicionIva, receptorDe(venta).condicionIva);

/** In its turn. Whoever gives their data wants the invoice. */
async function pedirDatos(): Promise<boolean> {
  // Read here rather than passed in, as `antesDeCobrar` may have changed the draft just before.
  const venta = borrador.leer();
  const config = await leerConfig();
  const receptor = await preguntar<Receptor>(({ alResponder, alCerrar }) => (
    <DatosDelCliente
      receptor={receptorDe(venta)}
      totalCentavos={sumasDe(venta, config).totalCentavos}
      verbo="Seguir con"
      enviar={{ hacer: alResponder }}
      alCerrar={alCerrar}
    />
  ));
  if (receptor) {
    // Tries the mark as if it were set and lets the settings decide: under 'preguntar' it becomes
    // true, while a shop that doesn't invoice keeps false unless an order requires it.
    const facturar = seMarca({ ...venta, facturar: true }, config);
    cambiar((b) => ({ ...b, receptor, receptorDelCambio: false, facturar }));
  }
  return receptor !== undefined;
}

const EN_FILA = { size: 'xs', px: 'xs', styles: { label: { flex: 1 } } } as const;

/** F5 may come while the sale is being registered: by its turn, what it asks for is the invoice of that one. */
const alternarFactura = () =>
  enOrden(() => {
    const hecha = cobradaALaVista();
    return hecha ? facturarLaCobrada(hecha) : cambiar((b) => ({ ...b, facturar: !b.facturar }));
  });

/**
 * Makes the invoice of a sale that is already registered, then shows and prints it. A provisional
 * sale, or a user who may not edit sales, gets a notice instead.
 */
async function facturarLaCobrada(hecha: Venta): Promise<void> {
  if (facturaVigente(hecha)) return;
  if (hecha.provisoria || !puede('ventas', 'editar')) {
    return avisar(`La ${nombrarVenta(hecha)} ya está registrada, sin factura.`, {
      detalle: 'La hace el dueño, o quien puede anular ventas, desde el detalle de la venta.',
      falla: true,
    });
  }
  const factura = await preguntar<Comprobante>((r) => <Facturar venta={hecha} {...r} />);
  const ultima = cobrada.leer();
  // While the dialog was open another sale may have taken the place of this one, and must not be
  // overwritten with it.
  if (!factura || ultima?.venta.id !== hecha.id) return;
  // Read again because `hecha` dates from before the invoice and doesn't carry it.
  const venta = await leer<Venta>(`/ventas/${hecha.id}`);
  cobrada.poner({ ...ultima, venta });
  imprimirFactura(venta, await leerConfig());
}

function SuFactura({ venta, config, hecha }: Lugares['bajoElComprador']) {
  const lleva = llevaFactura(venta, config);
  const aEleccion = seElige(venta, config);
  // Checked when its turn comes, not when the key is pressed: by then the sale may be registered,
  // or an F5 queued before it may have changed the mark.
  const cambiarDatos = () =>
    enOrden(() => !cobradaALaVista() && llevaFactura(borrador.leer(), config) && pedirDatos());
  // Both wait for the scans before them, and so may come before their buttons.
  const teclas = aEleccion ? { F5: alternarFactura, 'Alt+F': cambiarDatos } : { F5: cambiarDatos };
  // With no invoice chosen yet, the Alt+F button isn't drawn, but the key already works: F5 and
  // Alt+F in quick succession mark the sale and then open the data. Once the invoice is on, the
  // buttons below carry the keys.
  useAtajos(hecha || (aEleccion && !lleva) ? teclas : {});
  if (hecha) return <DeLaCobrada hecha={hecha} aEleccion={aEleccion} />;
  if (!lleva && !aEleccion) return null;
  const factura = `Factura ${letraDe(venta, config)}`;
  const aQuien = nombreDe(receptorDe(venta));
  return (
    <Group gap="0.375rem" flex="none" role="group" aria-label="Factura">
      {aEleccion && (
        <Boton
          {...EN_FILA}
          flex="1 1 auto"
          variant={lleva ? 'light' : 'default'}
          icono={lleva ? IconSquareCheck : IconSquare}
          tecla="F5"
          aria-pressed={lleva}
          onClick={alternarFactura}
        >
          {factura}
        </Boton>
      )}
      {lleva && (
        <Boton
          {...EN_FILA}
          flex="1 1 auto"
          icono={aEleccion ? undefined : IconFileInvoice}
          tecla={aEleccion ? 'Alt+F' : 'F5'}
          title="Cambiar a quién va la factura"
          onClick={cambiarDatos}
        >
          <Text span inherit truncate lh="md">
            {aEleccion ? aQuien : `${factura} · ${aQuien}`}
          </Text>
        </Boton>
      )}
    </Group>
  );
}

/** Of the registered sale, in the place of the next one's. */
function DeLaCobrada({ hecha, aEleccion }: { hecha: Venta; aEleccion: boolean }) {
  const factura = facturaVigente(hecha);
  // Without an invoice, one is offered only if it is a matter of choice and the sale has an
  // amount: a total of 0 shows nothing.
  if (!factura && !(aEleccion && hecha.totalCentavos > 0)) return null;
  return (
    <Boton
      {...EN_FILA}
      flex="none"
      icono={factura ? IconSquareCheck : IconSquare}
      tecla={factura ? undefined : 'F5'}
      disabled={factura !== undefined}
      onClick={alternarFactura}
    >
      {factura?.nombre ?? 'Hacerle factura'}
    </Boton>
  );
}

/** People often ask for their invoice as they pay. */
function EnElCobro({ venta }: Lugares['cobro']) {
  const config = useConfigVentas().data;
  const [intento, setIntento] = useState(false);
  if (!config) return null;
  const lleva = llevaFactura(venta, config);
  const problema = problemaDe(venta, config);
  const factura = `Factura ${letraDe(venta, config)}`;
  const dice = lleva ? `${factura} · ${nombreDe(receptorDe(venta))}` : factura;
  // Turning it on while the data has a problem only brings up the warning and leaves the mark off.
  // Turning it off is not held back by the problem.
  const alternar = () =>
    !lleva && problema ? setIntento(true) : cambiar((b) => ({ ...b, facturar: !lleva }));
  return (
    <>
      {seElige(venta, config) ? (
        <Boton
          {...EN_FILA}
          variant={lleva ? 'light' : 'default'}
          icono={lleva ? IconSquareCheck : IconSquare}
          tecla="F5"
          aria-pressed={lleva}
          onClick={alternar}
        >
          <Text span inherit truncate lh="md">
            {dice}
          </Text>
        </Boton>
      ) : (
        lleva && <Text size="sm">{dice}</Text>
      )}
      {problema && (lleva || intento) && (
        <Text size="xs" c="orange" fw={600} role="alert">
          {problema} Volvé y corregí los datos de la factura.
        </Text>
      )}
    </>
  );
}
