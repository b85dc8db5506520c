import { Checkbox } from '@mantine/core';
import { useState } from 'react';
import type { aplicarRecuento, DetalleRecuento, ItemRecuento } from '#servidor/lib/catalogo/recuentos.ts';
import { formatearNumero } from '#shared/formato.ts';
import { diferenciaDe } from '#shared/recuentos.ts';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { formatearCantidad } from '@/nucleo/formato.ts';
import { colaDe } from './cola.ts';

export function Aplicar({ recuento, alCerrar }: { recuento: DetalleRecuento; alCerrar(): void }) {
  const { id, items, contados, diferencias, sinContar } = recuento;
  const cola = colaDe(id);
  const rechazadas = useCelda(cola.rechazadas).length;
  const [sinContarEnCero, setSinContarEnCero] = useState(false);
  const movidos = items.filter((i) => i.contado !== null && i.movido !== 0);
  const [conMovido, setConMovido] = useState(true);
  const aplicar = useAccion(
    async (api) => {
      await cola.terminada();
      return api.post<ReturnType<typeof aplicarRecuento>>(`/recuentos/${id}/aplicar`, {
        sinContarEnCero,
        conMovido,
      });
    },
    {
      aviso: ({ ajustados }) =>
        ajustados === 0 ? 'Todo coincidía' : `Se corrigió el stock de ${cuantosProductos(ajustados)}`,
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
      subtitulo="El stock queda con lo que contaste."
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
      {movidos.length > 0 && (
        <Checkbox
          label="Tener en cuenta lo que se movió después de contarlo"
          description={`${nombrar(movidos)}. Sin esto, queda lo contado aunque después se haya vendido.`}
          checked={conMovido}
          onChange={(evento) => setConMovido(evento.currentTarget.checked)}
        />
      )}
      {sinContar > 0 && (
        <Checkbox
          label="Dejar en 0 lo que no conté"
          description="Marcalo sólo si recorriste todo y eso no apareció."
          checked={sinContarEnCero}
          onChange={(evento) => setSinContarEnCero(evento.currentTarget.checked)}
        />
      )}
    </Dialogo>
  );
}

const A_NOMBRAR = 4;

/** "Yerba (−2), Azúcar (+10) y 3 más" */
function nombrar(movidos: readonly ItemRecuento[]): string {
  const primeros = movidos
    .slice(0, A_NOMBRAR)
    .map(
      (i) => `${i.nombre} (${i.movido > 0 ? '+' : '−'}${formatearCantidad(Math.abs(i.movido), i.unidad)})`,
    );
  const otros = movidos.length - primeros.length;
  return primeros.join(', ') + (otros > 0 ? ` y ${formatearNumero(otros)} más` : '');
}
