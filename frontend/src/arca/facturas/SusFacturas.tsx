import { Group, Stack, Text, UnstyledButton } from '@mantine/core';
import { IconFileInvoice } from '@tabler/icons-react';
import { useState } from 'react';
import type { Comprobante } from '#servidor/lib/arca/comprobantes.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { RECEPTOR_CONSUMIDOR_FINAL, type Receptor, receptorDeFicha } from '#shared/arca.ts';
import { useFichaCliente } from '@/clientes/useFichaCliente.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { EnAcciones } from '@/nucleo/componentes/Ficha.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { EstadoComprobante } from '@/ventas/comprobantes/celdas.tsx';
import { facturaVigente } from '@/ventas/comprobantes/deVenta.ts';
import { tituloDe } from '@/ventas/comprobantes/textos.ts';
import { DatosDelCliente } from './DatosDelCliente.tsx';
import { FichaComprobante } from './FichaComprobante.tsx';

/** In a sale's detail: its vouchers, and its invoice if it still can have one. F5 is whichever of the two it has. */
export default function SusFacturas({ venta }: { venta: Venta }) {
  const { puede, tiene } = useSesion();
  const [abierto, setAbierto] = useState<Comprobante>();
  const [facturando, setFacturando] = useState(false);
  const ficha = useFichaCliente(venta.clienteId);
  const facturar = useAccion(
    (api, receptor: Receptor) => api.post<Comprobante>('/facturas', { ventaId: venta.id, receptor }),
    {
      enFormulario: true,
      alTerminar(factura) {
        setFacturando(false);
        setAbierto(factura);
      },
    },
  );
  const vigente = facturaVigente(venta);
  const factura = tiene('factura_electronica') && puede('ventas', 'editar') && !venta.anulada && !vigente;
  const totalCentavos =
    useConsulta<{ totalCentavos: number }>(factura ? `/facturas/importe/${venta.id}` : null).data
      ?.totalCentavos ?? 0;
  const sePuede = factura && totalCentavos > 0;
  const conTecla = sePuede ? undefined : (vigente ?? venta.comprobantes.at(-1));
  useAtajos({ F5: conTecla && (() => setAbierto(conTecla)) });
  const cliente = ficha.data?.cliente;
  return (
    <>
      {sePuede && (
        <EnAcciones>
          <Boton icono={IconFileInvoice} tecla="F5" onClick={() => setFacturando(true)}>
            Facturar
          </Boton>
        </EnAcciones>
      )}
      {venta.comprobantes.length > 0 && (
        <Stack gap="0.375rem" role="group" aria-label="Facturas de la venta">
          {venta.comprobantes.map((c) => (
            <UnstyledButton
              key={c.id}
              className="tarjeta"
              px="sm"
              py="0.375rem"
              onClick={() => setAbierto(c)}
            >
              <Group component="span" gap="xs">
                <Text span size="sm" fw={600} flex={1}>
                  {tituloDe(c)}
                </Text>
                <EstadoComprobante comprobante={c} />
                {c === conTecla && <Tecla>F5</Tecla>}
              </Group>
              {c.error && (
                <Text span display="block" size="xs" c="dimmed">
                  {c.error}
                </Text>
              )}
            </UnstyledButton>
          ))}
        </Stack>
      )}
      {facturando && !ficha.isLoading && (
        <DatosDelCliente
          receptor={
            cliente
              ? receptorDeFicha(cliente)
              : (venta.comprobantes.at(-1)?.receptor ?? RECEPTOR_CONSUMIDOR_FINAL)
          }
          totalCentavos={totalCentavos}
          verbo="Hacer"
          enviar={facturar}
          alCerrar={() => setFacturando(false)}
        />
      )}
      {abierto && <FichaComprobante comprobante={abierto} alCerrar={() => setAbierto(undefined)} />}
    </>
  );
}
