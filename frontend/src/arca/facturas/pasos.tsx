import { Group, Text } from '@mantine/core';
import { IconFileInvoice, IconSquare, IconSquareCheck } from '@tabler/icons-react';
import { useState } from 'react';
import { DOC, letraPara, problemaReceptor, type Receptor, receptorDeFicha } from '#shared/arca.ts';
import { type ConfigVentas, useConfigVentas } from '@/nucleo/comercio.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { diferido } from '@/nucleo/componentes/diferido.tsx';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { facturaVigente } from '@/ventas/comprobantes/deVenta.ts';
import { nombreDe } from '@/ventas/comprobantes/textos.ts';
import { type Borrador, vuelve } from '@/ventas/vender/cuentas/borrador.ts';
import { sumasDe } from '@/ventas/vender/cuentas/sumas.ts';
import { preguntarEnOrden } from '@/ventas/vender/mostrador/adelantadas.ts';
import { editar, preguntar } from '@/ventas/vender/mostrador/cola.ts';
import { borrador, cambiar } from '@/ventas/vender/mostrador/estado.ts';
import { leerConfig } from '@/ventas/vender/mostrador/tarifas.ts';
import type { Lugares, Pasos } from '@/ventas/vender/pasos.ts';
import { DatosDelCliente } from './DatosDelCliente.tsx';
import { receptorDe } from './reglas.ts';

const Botones = diferido(() => import('./AlCobrar.tsx'));

export const facturas: Pasos = {
  async leerComprador(cliente) {
    const receptor = receptorDeFicha(cliente);
    return { receptor, facturaSiempre: cliente.facturaSiempre && receptor.docTipo !== DOC.ninguno };
  },
  alDevolver(original, { receptor }) {
    const factura = facturaVigente(original);
    if (!factura || factura.estado === 'rechazado') return {};
    return { cambiaFacturado: true, receptor: receptor ?? factura.receptor, receptorDelCambio: !receptor };
  },
  async antesDeCobrar(venta) {
    const config = await leerConfig();
    const facturar = seMarca(venta, config);
    if (facturar !== Boolean(venta.facturar)) cambiar((b) => ({ ...b, facturar }));
    const faltanDatos =
      llevaFactura(venta, config) && tieneImporte(venta, config) && problemaDe(venta, config);
    return !faltanDatos || pedirDatos();
  },
  entrega: (venta) =>
    venta.comprobantes.length > 0 && {
      imprimir: async (config) => (await import('./AlCobrar.tsx')).imprimirAlAutorizarse(venta, config),
      Botones,
    },
  partes: { bajoElComprador: SuFactura, cobro: EnElCobro },
};

const seMarca = (venta: Borrador, { facturacion }: ConfigVentas) =>
  facturacion === 'siempre' || (facturacion === 'preguntar' && venta.facturar === true) || porElPedido(venta);

const porElPedido = ({ cliente, renglones }: Borrador) =>
  cliente?.facturaSiempre === true && renglones.some(({ origen }) => origen?.tipo === 'pedido');

const porElCambio = ({ cambiaFacturado, renglones }: Borrador) =>
  cambiaFacturado === true && renglones.some(vuelve) && !renglones.every(vuelve);

const llevaFactura = (venta: Borrador, config: ConfigVentas) => seMarca(venta, config) || porElCambio(venta);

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
    const facturar = seMarca({ ...venta, facturar: true }, config);
    cambiar((b) => ({ ...b, receptor, receptorDelCambio: false, facturar }));
  }
  return receptor !== undefined;
}

const EN_FILA = { size: 'xs', px: 'xs', styles: { label: { flex: 1 } } } as const;

function SuFactura({ venta, config }: Lugares['bajoElComprador']) {
  const lleva = llevaFactura(venta, config);
  const aEleccion = seElige(venta, config);
  const cambiarDatos = () => preguntarEnOrden(() => llevaFactura(borrador.leer(), config) && pedirDatos());
  // F5 waits for the scans before it, and this key may come before its button.
  useAtajos(aEleccion && !lleva ? { 'Alt+F': cambiarDatos } : {});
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
          onClick={() => editar((b) => ({ ...b, facturar: !b.facturar }))}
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

/** People often ask for their invoice as they pay. */
function EnElCobro({ venta }: Lugares['cobro']) {
  const config = useConfigVentas().data;
  const [intento, setIntento] = useState(false);
  if (!config) return null;
  const lleva = llevaFactura(venta, config);
  const problema = problemaDe(venta, config);
  const factura = `Factura ${letraDe(venta, config)}`;
  const dice = lleva ? `${factura} · ${nombreDe(receptorDe(venta))}` : factura;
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
