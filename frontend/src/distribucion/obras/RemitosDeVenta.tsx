/*
 * Adds delivery notes to the record of a sale: it lists them, offers to make another and opens the
 * one chosen. Two pieces of local state drive it, one for the creation dialog and one for the id
 * of the open note. Making a note joins both, since its success closes the dialog and hands the
 * new id to the same setter that the list uses.
 */
import { IconTruckDelivery } from '@tabler/icons-react';
import { useState } from 'react';
import type { Remito, ResumenRemito } from '#servidor/lib/distribucion/remitos.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { useFichaCliente } from '@/clientes/useFichaCliente.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { EnAcciones } from '@/nucleo/componentes/Ficha.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { CamposRemito, Remitos, VerRemito } from './Remitos.tsx';

/** In a plain sale's record: its delivery notes, and a new one. */
export default function RemitosDeVenta({ venta }: { venta: Venta }) {
  const { puede } = useSesion();
  // While loading, or if the read fails, the list is empty and so the section isn't drawn.
  const remitos = useConsulta<ResumenRemito[]>('/obras/remitos', { ventaId: venta.id }).data ?? [];
  const [haciendo, setHaciendo] = useState(false);
  const [remitoId, verRemito] = useState<number | null>(null);
  // At least one line must have a positive quantity: a sale with lines of 2 and -1 qualifies, one
  // with only -1 has nothing to deliver.
  const seHace = puede('ventas', 'editar') && !venta.anulada && venta.renglones.some((r) => r.cantidad > 0);
  return (
    <>
      <Remitos remitos={remitos} alAbrir={verRemito} />
      {seHace && (
        <EnAcciones>
          <Boton icono={IconTruckDelivery} tecla="F6" onClick={() => setHaciendo(true)}>
            Hacer un remito
          </Boton>
        </EnAcciones>
      )}
      {haciendo && <NuevoRemito venta={venta} alHacer={verRemito} alCerrar={() => setHaciendo(false)} />}
      {remitoId !== null && (
        <VerRemito id={remitoId} clienteId={venta.clienteId} alCerrar={() => verRemito(null)} />
      )}
    </>
  );
}

/**
 * Mounted only while the dialog is open, so each opening starts with a new form.
 */
function NuevoRemito({
  venta,
  alHacer,
  alCerrar,
}: {
  venta: Venta;
  alHacer(id: number): void;
  alCerrar(): void;
}) {
  const cliente = useFichaCliente(venta.clienteId).data?.cliente;
  const f = useFormulario({ recibe: '', direccion: cliente?.direccion ?? '', notas: '' });
  // No lines are sent, only the sale's id and the three form fields.
  const hacer = useAccion((api) => api.post<Remito>('/obras/remitos', { ventaId: venta.id, ...f.datos }), {
    enFormulario: true,
    // Leaves the user looking at the note just made: the dialog closes and the parent opens the
    // record for the returned id.
    alTerminar({ id }) {
      alCerrar();
      alHacer(id);
    },
  });
  return (
    <Dialogo
      titulo={`Remito de la venta N.º ${venta.numero}`}
      subtitulo="Lleva todo lo de la venta, sin precios."
      ancho={34}
      alCerrar={alCerrar}
      enviar={{ texto: 'Hacer el remito', ...hacer }}
    >
      <CamposRemito f={f} />
    </Dialogo>
  );
}
