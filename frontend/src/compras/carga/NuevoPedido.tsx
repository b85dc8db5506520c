/*
 * Joins the line editor to the draft of an order and, once the lines are complete, opens a dialog
 * that saves it. Both work on the same cell, `pedidoEnCurso`, so a supplier chosen in one shows in
 * the other, and closing the dialog loses nothing.
 */
import { useState } from 'react';
import { formatearDinero } from '#shared/formato.ts';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import { CampoNotas } from '@/compras/Campos.tsx';
import { ElegirProveedor } from '@/compras/proveedores/ElegirProveedor.tsx';
import { useCelda } from '@/nucleo/celda.ts';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { atarCampos } from '@/nucleo/componentes/formulario.ts';
import { type Borrador, cambiar, pedidoEnCurso } from './borrador.ts';
import { Editor } from './Editor.tsx';
import { useGuardar } from './guardar.ts';
import { comoEntrada, totalDe } from './renglones.ts';

export function NuevoPedido() {
  // Kept apart from the draft: after a reload the lines are back, but the dialog is closed.
  const [guardando, setGuardando] = useState(false);
  return (
    <Editor titulo="Nuevo pedido" borrador={pedidoEnCurso} alSeguir={() => setGuardando(true)}>
      {guardando && <Guardar alCerrar={() => setGuardando(false)} />}
    </Editor>
  );
}

function Guardar({ alCerrar }: { alCerrar(): void }) {
  const f = atarCampos<Borrador>(useCelda(pedidoEnCurso), (cambio) => cambiar(pedidoEnCurso, cambio));
  const guardar = useGuardar(pedidoEnCurso, {
    camino: '/compras/pedidos',
    // Gets the draft as `useGuardar` reads it on sending. `comoEntrada` leaves out what only the
    // screen needs, such as `clave` and `nombre`.
    datos: ({ proveedorId, renglones, notas }) => ({ proveedorId, notas, renglones: comoEntrada(renglones) }),
    aviso: ({ numero }) => `Pedido N.º ${numero} guardado`,
  });
  const { renglones } = f.datos;
  return (
    <Dialogo
      titulo="Guardar el pedido"
      subtitulo={`${cuantosProductos(renglones.length)} por ${formatearDinero(totalDe(renglones))}. El stock cambia cuando lo recibís.`}
      enviar={{ texto: 'Guardar', ...guardar }}
      alCerrar={alCerrar}
    >
      <ElegirProveedor {...f.campo('proveedorId')} />
      <CampoNotas description="Salen en el pedido." {...f.texto('notas')} />
    </Dialogo>
  );
}
