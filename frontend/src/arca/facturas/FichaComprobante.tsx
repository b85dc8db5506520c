/*
 * Shows one voucher with its amounts, its customer and the actions that its state allows: correct,
 * retry, annul with a credit note, discard or hand over the paper. The row it was opened with is
 * drawn at once, and a query that repeats while the voucher is pending takes its place. The
 * voucher leads to its sale, and the sale to the credit note that annuls it; both shape what the
 * buttons and the paper receive. Permissions and the voucher's state decide together which buttons
 * exist.
 */
import { Alert, Checkbox, Divider, Text } from '@mantine/core';
import { IconAlertTriangle, IconPencil, IconReceiptRefund, IconRefresh } from '@tabler/icons-react';
import { useState } from 'react';
import type { Comprobante } from '#servidor/lib/arca/comprobantes.ts';
import type { ComprobanteAbierto } from '#servidor/lib/arca/notas.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { nombreAlicuota, nombreCondicionReceptor, type Receptor } from '#shared/arca.ts';
import { formatearDia, formatearDinero } from '#shared/formato.ts';
import { useFichaCliente } from '@/clientes/useFichaCliente.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useConfigVentas } from '@/nucleo/comercio.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { BotonQuitar, Ficha } from '@/nucleo/componentes/Ficha.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { estadoDe } from '@/ventas/comprobantes/celdas.tsx';
import { estaPendiente, notaDe } from '@/ventas/comprobantes/deVenta.ts';
import { documentoDe, esDePrueba, tituloDe } from '@/ventas/comprobantes/textos.ts';
import { Importes } from '@/ventas/Importes.tsx';
import { DatosDelCliente } from './DatosDelCliente.tsx';
import { mensajeDe, papelDe } from './papel/papel.tsx';

/** A voucher, how it stands and what can be done about it. It opens with what its list knew, and follows it from there. */
export function FichaComprobante({
  comprobante: conocido,
  alCerrar,
}: {
  comprobante: Comprobante;
  alCerrar(): void;
}) {
  const { puede, tiene, abre } = useSesion();
  const factura = tiene('factura_electronica');
  const veVentas = puede('ventas');
  // Asked only with the factura_electronica feature and access to sales. Without them data stays
  // undefined and the sheet goes on showing the row it was opened with.
  const { data } = useConsulta<ComprobanteAbierto>(
    veVentas && factura ? `/facturas/${conocido.id}` : null,
    undefined,
    {
      cada: 1000,
      mientras: estaPendiente,
    },
  );
  const c = data ?? conocido;
  // The sale serves two ends: finding the credit note and making the paper. Until it is in, the
  // sheet shows neither.
  const venta = useConsulta<Venta>(veVentas && c.ventaId ? `/ventas/${c.ventaId}` : null).data;
  // Once a note is found, Acciones gets 0 as what is left, which hides the credit note button
  // whatever the server's remainder says.
  const nota = venta && c.clase === 'factura' ? notaDe(c, venta) : undefined;
  return (
    <Ficha
      titulo={tituloDe(c)}
      detalle={
        <>
          <Insignia estado={estadoDe(c)} />
          {formatearDinero(c.totalCentavos)} · Pedida: {cuando(c.creado)}
        </>
      }
      alCerrar={alCerrar}
      acciones={factura && <Acciones comprobante={c} quedaCentavos={nota ? 0 : data?.quedaCentavos} />}
      quitar={
        factura &&
        sinAutorizar(c) &&
        puede('facturacion', 'editar') && <Descartar comprobante={c} alDescartar={alCerrar} />
      }
      papel={c.estado === 'autorizado' && venta && <SuPapel comprobante={c} venta={venta} />}
    >
      <ComoEsta {...c} />
      <div>
        <Dato titulo="Cliente">{c.receptor.nombre}</Dato>
        <Dato titulo="Documento">{documentoDe(c.receptor)}</Dato>
        <Dato titulo="Frente al IVA">{nombreCondicionReceptor(c.receptor.condicionIva)}</Dato>
        <Dato titulo="Domicilio">{c.receptor.domicilio}</Dato>
        <Divider my="xs" />
        <Importes
          cuentas={c.iva.flatMap(({ alicuota, netoCentavos, ivaCentavos }) => [
            { titulo: `Neto al ${nombreAlicuota(alicuota)}`, centavos: netoCentavos },
            { titulo: `IVA ${nombreAlicuota(alicuota)}`, centavos: ivaCentavos },
          ])}
        />
        <Importes fuerte cuentas={[{ titulo: 'Total', centavos: c.totalCentavos }]} />
        <Divider my="xs" />
        <Dato titulo="Venta">
          {c.ventaNumero && <Enlace a={abre('ventas') && `/ventas/${c.ventaId}`}>N.º {c.ventaNumero}</Enlace>}
        </Dato>
        <Dato titulo="Corrige a">{c.asociadoNombre?.replace(/ \d+-0+$/, ', todavía sin número')}</Dato>
        <Dato titulo="La anula">{nota && tituloDe(nota)}</Dato>
        <Dato titulo="Fecha">{c.cae && c.fecha && formatearDia(c.fecha)}</Dato>
        <Dato titulo="CAE">{c.cae}</Dato>
        <Dato titulo="Vence el CAE">{c.caeVence && formatearDia(c.caeVence)}</Dato>
      </div>
    </Ficha>
  );
}

/**
 * The order of the checks matters. An authorized voucher leaves first, so an error it may still
 * carry isn't shown; an error goes before the plain waiting text, which would hide the reason.
 */
function ComoEsta(c: Comprobante) {
  if (c.estado === 'autorizado') {
    return esDePrueba(c) && <Text size="sm">No tiene valor fiscal, y no entra en el libro de IVA.</Text>;
  }
  if (c.error) {
    const sinAutorizar = c.estado === 'rechazado' ? 'No se autorizó' : 'Todavía no se autorizó';
    // retenido wins over the state: rejected or still waiting, the title then says that ARCA may
    // already have it, and the text below explains what discarding would mean.
    const titulo = c.retenido ? 'Puede que ya esté en ARCA' : sinAutorizar;
    return (
      <Alert color="orange" p="sm" role="note" title={titulo} icon={<IconAlertTriangle aria-hidden />}>
        {c.error}
        {c.retenido && (
          <Text inherit mt="xs">
            Lo que descartes no se vuelve a pedir ni entra en el libro de IVA: avisale a tu contador. Si hay
            que anularlo, se hace en el sitio de ARCA.
          </Text>
        )}
      </Alert>
    );
  }
  // Neither in error nor waiting, as after a discard, there is nothing to tell.
  if (!estaPendiente(c)) return null;
  return (
    <Text size="sm">
      {c.asociadoId
        ? 'Sale sola, una vez autorizado el comprobante que corrige.'
        : 'Sale sola, apenas haya conexión con ARCA.'}
    </Text>
  );
}

interface PropsAcciones {
  comprobante: Comprobante;
  /** What a credit note can still take back of it. */
  quedaCentavos: number | undefined;
}

/**
 * The states in which a voucher can still be retried or discarded, and an invoice corrected. In
 * any other state those buttons are gone.
 */
const sinAutorizar = ({ estado }: Comprobante) => estado === 'pendiente' || estado === 'rechazado';

/**
 * The three actions are set up whatever the state, since hooks can't be conditional; pide and
 * acreditable decide which buttons appear. A missing quedaCentavos counts as 0, so the credit note
 * waits for the server's figure instead of assuming the whole total.
 */
function Acciones({ comprobante: c, quedaCentavos = 0 }: PropsAcciones) {
  const { puede } = useSesion();
  const [corrigiendo, setCorrigiendo] = useState(false);
  const camino = `/facturas/${c.id}`;
  // A retained voucher isn't announced as sent again: its notice leaves the retry to the user, who
  // has to know first whether ARCA has it. Errors reach the open dialog through enviar.
  const corregir = useAccion((api, receptor: Receptor) => api.put(`${camino}/receptor`, receptor), {
    aviso: `Datos corregidos: ${c.retenido ? 'si ARCA no la tiene, reintentala' : 'la factura se manda de nuevo'}`,
    enFormulario: true,
    alTerminar: () => setCorrigiendo(false),
  });
  const reintentar = useAccion(
    async (api) => {
      // The request may succeed and the voucher remain unauthorized, so the state in the answer is
      // checked. Without the throw the user would read that ARCA authorized it. The voucher's own
      // error, if any, goes along as the detail.
      const { estado, error } = await api.post<Comprobante>(`${camino}/reintentar`);
      if (estado !== 'autorizado') throw new ErrorApi('Todavía no se autorizó.', error ?? undefined);
    },
    { aviso: 'ARCA la autorizó' },
  );
  // The question names what the note covers. Of a total of 150000 centavos with 100000 left, it
  // speaks of what remains after the returns and gives that amount; with all 150000 left, it says
  // the whole invoice.
  const acreditar = useAccion((api) => api.post(`${camino}/nota-credito`), {
    aviso: 'Se pidió la nota de crédito',
    pregunta: {
      titulo: `¿Anular la ${tituloDe(c)} con una nota de crédito?`,
      texto: `Es por ${quedaCentavos < c.totalCentavos ? 'lo que queda de la factura después de lo que volvió' : 'toda la factura'}: ${formatearDinero(quedaCentavos)}. No se puede deshacer. La venta, el stock y la caja quedan como están, y la venta se puede facturar de nuevo.`,
      boton: 'Hacer la nota de crédito',
      peligro: true,
    },
  });

  // Correcting and retrying take the right to edit sales, while the credit note and the discard
  // take the one to edit facturacion.
  const pide = sinAutorizar(c) && puede('ventas', 'editar');
  // Only an invoice can be credited, so a credit note never offers to annul itself, and with 0
  // left there is nothing to take back.
  const acreditable = c.estado === 'autorizado' && c.clase === 'factura' && quedaCentavos > 0;
  return (
    <>
      {pide && c.clase === 'factura' && (
        <Boton icono={IconPencil} tecla="F2" onClick={() => setCorrigiendo(true)}>
          Corregir el cliente
        </Boton>
      )}
      {pide && (
        <Boton icono={IconRefresh} tecla="F4" loading={reintentar.ocupada} onClick={reintentar.hacer}>
          Reintentar
        </Boton>
      )}
      {acreditable && puede('facturacion', 'editar') && (
        <Boton icono={IconReceiptRefund} tecla="F6" loading={acreditar.ocupada} onClick={acreditar.hacer}>
          Nota de crédito
        </Boton>
      )}
      {corrigiendo && (
        <DatosDelCliente
          receptor={c.receptor}
          totalCentavos={c.totalCentavos}
          verbo="Mandar"
          enviar={corregir}
          alCerrar={() => setCorrigiendo(false)}
        />
      )}
    </>
  );
}

/**
 * Asks first and then closes the whole sheet, as alDescartar is the sheet's own alCerrar.
 */
function Descartar({ comprobante: c, alDescartar }: { comprobante: Comprobante; alDescartar(): void }) {
  const descartar = useAccion((api) => api.post(`/facturas/${c.id}/descartar`), {
    aviso: `Descartaste la ${c.nombre}`,
    deshacer: true,
    pregunta: {
      titulo: `¿Descartar la ${c.nombre}?`,
      texto: 'No se manda a ARCA. La venta queda como está.',
      boton: 'Descartar',
      peligro: true,
    },
    alTerminar: alDescartar,
  });
  return (
    <BotonQuitar tecla="Delete" loading={descartar.ocupada} onClick={descartar.hacer}>
      Descartar
    </BotonQuitar>
  );
}

/**
 * Hands over the paper of an authorized voucher. Nothing shows until the settings are in and have
 * their fiscal part; the customer's phone is optional and may arrive later.
 */
function SuPapel({ comprobante, venta }: { comprobante: Comprobante; venta: Venta }) {
  const config = useConfigVentas().data;
  const cliente = useFichaCliente(venta.clienteId).data?.cliente;
  const [duplicado, setDuplicado] = useState(false);
  // Registered before the early return below, because hooks have to run in the same order on each
  // render. The key and the checkbox flip the same state, which papelDe gets as its last argument.
  useAtajos({ D: () => setDuplicado(!duplicado) });
  if (!config?.fiscal) return null;
  return (
    <>
      <Checkbox
        label="Duplicado"
        aria-keyshortcuts="D"
        checked={duplicado}
        onChange={() => setDuplicado(!duplicado)}
      />
      <Entregar
        comprobante={papelDe(comprobante, venta, config, duplicado)}
        mensaje={mensajeDe(comprobante, venta, config)}
        telefono={cliente?.telefono}
      />
    </>
  );
}
