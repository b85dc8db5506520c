import { Checkbox, Text } from '@mantine/core';
import { useState } from 'react';
import type { aplicarRecuento, DetalleRecuento } from '#servidor/lib/catalogo/recuentos.ts';
import { formatearNumero } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { colaDe } from './cola.ts';
import { diferenciaDe } from './items.ts';

export function Aplicar({ recuento, alCerrar }: { recuento: DetalleRecuento; alCerrar(): void }) {
  const { id, items, contados, diferencias, sinContar } = recuento;
  const cola = colaDe(id);
  const rechazadas = useCelda(cola.rechazadas).length;
  const [sinContarEnCero, setSinContarEnCero] = useState(false);
  const aplicar = useAccion(
    async (api) => {
      await cola.terminada();
      return api.post<ReturnType<typeof aplicarRecuento>>(`/recuentos/${id}/aplicar`, { sinContarEnCero });
    },
    {
      aviso: ({ ajustados }) =>
        ajustados === 0
          ? 'Todo coincidía'
          : `Se corrigió el stock de ${formatearCuantos(ajustados, 'artículo')}`,
      deshacer: true,
      enFormulario: true,
      alTerminar() {
        cola.rechazadas.poner([]);
        alCerrar();
      },
    },
  );
  const conFaltante = items.filter((i) => diferenciaDe(i) < 0).length;
  return (
    <Dialogo
      titulo="Corregir el stock"
      subtitulo="Todo queda con la cantidad que contaste."
      alCerrar={alCerrar}
      enviar={{ texto: 'Corregir', peligro: sinContarEnCero, ...aplicar }}
    >
      <div>
        <Dato titulo="Coinciden">{formatearNumero(contados - diferencias)}</Dato>
        <Dato titulo="Con faltante">{formatearNumero(conFaltante)}</Dato>
        <Dato titulo="Con sobrante">{formatearNumero(diferencias - conFaltante)}</Dato>
        <Dato titulo="Sin contar">{formatearNumero(sinContar)}</Dato>
        <Dato titulo="Pasadas que no entraron">{rechazadas > 0 && rechazadas}</Dato>
      </div>
      {sinContar > 0 && (
        <Checkbox
          label="Dejar en 0 lo que no conté"
          description="Marcalo sólo si recorriste todo y eso no apareció."
          checked={sinContarEnCero}
          onChange={(evento) => setSinContarEnCero(evento.currentTarget.checked)}
        />
      )}
      <Text size="sm" c="dimmed">
        Si vendiste o recibiste algo después de contarlo, volvé y contalo de nuevo.
      </Text>
    </Dialogo>
  );
}
