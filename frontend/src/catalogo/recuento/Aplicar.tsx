import { Checkbox, Stack } from '@mantine/core';
import { useEffect, useState } from 'react';
import type { aplicarRecuento, DetalleRecuento, ItemRecuento } from '#servidor/lib/catalogo/recuentos.ts';
import { formatearNumero } from '#shared/formato.ts';
import { diferenciaDe, loQueHay, movidoDespues, pareceQueYaEstaba } from '#shared/recuentos.ts';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { refrescar } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { formatearCantidad } from '@/nucleo/formato.ts';
import { colaDe } from './cola.ts';

export function Aplicar({ recuento, alCerrar }: { recuento: DetalleRecuento; alCerrar(): void }) {
  const { id, items, contados, diferencias, sinContar } = recuento;
  const cola = colaDe(id);
  const rechazadas = useCelda(cola.rechazadas).length;
  const [sinContarEnCero, setSinContarEnCero] = useState(false);
  const dudosos = items.filter((i) => i.contado !== null && i.dudoso);
  const [dichos, setDichos] = useState<Readonly<Record<number, boolean>>>({});
  const yaEstaba = (item: ItemRecuento) => dichos[item.varianteId] ?? pareceQueYaEstaba(item);
  // People went on selling and receiving since this was read.
  useEffect(() => void refrescar(), []);
  const aplicar = useAccion(
    async (api) => {
      await cola.terminada();
      return api.post<ReturnType<typeof aplicarRecuento>>(`/recuentos/${id}/aplicar`, {
        sinContarEnCero,
        conMovido: true,
        dudas: dudosos.map((i) => ({ varianteId: i.varianteId, dudoso: i.dudoso, yaEstaba: yaEstaba(i) })),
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
      subtitulo="El stock queda con lo que contaste, menos lo que se vendió después."
      ancho={dudosos.length > 0 ? 36 : 28}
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
      {dudosos.length > 0 && (
        <Stack gap="xs" mah="40vh" style={{ overflowY: 'auto' }}>
          {dudosos.map((item) => (
            <Duda
              key={item.varianteId}
              item={item}
              yaEstaba={yaEstaba(item)}
              alDecir={(dicho) => setDichos({ ...dichos, [item.varianteId]: dicho })}
            />
          ))}
        </Stack>
      )}
      {sinContar > 0 && (
        <Checkbox
          label="Dejar en 0 lo que no conté"
          description="Marcalo sólo si recorriste todo y eso no apareció. Lo que entró mientras contabas y lo que contó otro control quedan."
          checked={sinContarEnCero}
          onChange={(evento) => setSinContarEnCero(evento.currentTarget.checked)}
        />
      )}
    </Dialogo>
  );
}

interface PropsDuda {
  item: ItemRecuento;
  yaEstaba: boolean;
  alDecir(yaEstaba: boolean): void;
}

/** Only whoever counted knows whether a delivery that was typed afterwards stood on the shelf by then. */
function Duda({ item, yaEstaba, alDecir }: PropsDuda) {
  const { nombre, contado, dudoso = 0, porque, unidad } = item;
  const entro = dudoso > 0;
  const signo = entro ? '+' : '−';
  const enUnidad = (cuanto: number) => formatearCantidad(cuanto, unidad);
  const quedan = (siEstaba: boolean) => `Hay ${enUnidad(loQueHay(item, movidoDespues(item, siEstaba)))}`;
  return (
    <Eleccion
      titulo={`${nombre}: contaste ${enUnidad(contado ?? 0)}, y después se anotó ${signo}${enUnidad(Math.abs(dudoso))} (${porque})`}
      // Where the figures agree there is little doubt.
      ofrece={diferenciaDe(item) !== 0}
      opciones={[
        {
          valor: true,
          titulo: entro ? 'Ya estaban cuando conté' : 'Ya faltaban cuando conté',
          detalle: quedan(true),
        },
        { valor: false, titulo: entro ? 'Llegaron después' : 'Salieron después', detalle: quedan(false) },
      ]}
      valor={yaEstaba}
      alCambiar={alDecir}
    />
  );
}
