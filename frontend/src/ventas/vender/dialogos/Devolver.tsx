import { Box, Group, Stack } from '@mantine/core';
import { useState } from 'react';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import type { RenglonDeVenta, Venta } from '#servidor/lib/ventas/ficha.ts';
import { formatearDinero, juntar } from '#shared/formato.ts';
import { varianteSegura } from '@/catalogo/articulos.ts';
import { leerProducto } from '@/catalogo/leer.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoCantidad } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble } from '@/nucleo/componentes/Lista.tsx';
import { cuando, formatearCantidad } from '@/nucleo/formato.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import type { RenglonNuevo } from '../cuentas/borrador.ts';
import { deTicket, porDevolver } from '../cuentas/renglones.ts';
import type { Respuesta } from '../mostrador/cola.ts';

interface Props extends Respuesta<RenglonNuevo[]> {
  venta: Venta;
  /** What is still to be delivered is cancelled. A work of which nothing was delivered has nothing else to give back. */
  cancela?: boolean;
}

/** What comes back of an earlier sale, each at what was really paid for it. */
export function Devolver({ venta, cancela, alResponder, alCerrar }: Props) {
  const sinEntregar = cancela || !venta.renglones.some((r) => porDevolver(r) > 0);
  const hasta = (r: RenglonDeVenta) => porDevolver(r, sinEntregar);
  const vendidos = venta.renglones.filter((r) => hasta(r) > 0);
  const [cantidades, setCantidades] = useState<Readonly<Record<number, number | null>>>({});
  const cuanto = (r: RenglonDeVenta) => cantidades[r.id] ?? 0;
  const vuelven = vendidos
    .filter((r) => cuanto(r) > 0)
    .map((r) => deTicket(venta, r, cuanto(r), sinEntregar));

  function sumarUno(producto: FichaProducto, codigo: string): void {
    const varianteId = varianteSegura(producto, codigo)?.id;
    const suyos = vendidos.filter((r) => r.varianteId === varianteId);
    if (suyos.length === 0) avisar(`${producto.nombre} no está en esta venta.`, { falla: true });
    setCantidades((antes) => {
      const r = suyos.find((r) => (antes[r.id] ?? 0) < hasta(r));
      return r ? { ...antes, [r.id]: Math.min(hasta(r), (antes[r.id] ?? 0) + 1) } : antes;
    });
  }
  useLector((codigo) => leerProducto(codigo, sumarUno));

  return (
    <Dialogo
      titulo={`¿Qué ${sinEntregar && venta.obra ? 'se cancela' : 'vuelve'} de la venta N.º ${venta.numero}?`}
      subtitulo={juntar(cuando(venta.fecha), venta.cliente, 'Escribí cuántos, o pasalos por el lector')}
      ancho={36}
      alCerrar={alCerrar}
      enviar={{
        texto: 'Agregar al cambio',
        hacer: () => alResponder(vuelven),
        deshabilitado: vendidos.length === 0 || vendidos.some((r) => cuanto(r) > hasta(r)),
      }}
      pie={
        vendidos.length > 0 && (
          <Box onMouseDown={(evento) => evento.preventDefault()}>
            <Boton
              tecla="F2"
              onClick={() => setCantidades(Object.fromEntries(vendidos.map((r) => [r.id, hasta(r)])))}
            >
              {sinEntregar ? 'Se cancela todo' : 'Vuelve todo'}
            </Boton>
          </Box>
        )
      }
    >
      {vendidos.length === 0 && <Vacio titulo="De esta venta ya volvió todo" />}
      <Stack gap="xs">
        {vendidos.map((r, lugar) => (
          <Group key={r.id} wrap="nowrap">
            <CampoCantidad
              aria-label={`Cuánto vuelve de ${r.nombre}`}
              required={lugar === 0 && vuelven.length === 0}
              placeholder="0"
              w="6rem"
              flex="none"
              unidad={r.unidad}
              error={cuanto(r) > hasta(r)}
              valor={cantidades[r.id] ?? null}
              alCambiar={(cantidad) => setCantidades({ ...cantidades, [r.id]: cantidad })}
            />
            <Doble
              detalle={`Hasta ${formatearCantidad(hasta(r), r.unidad)}, a ${formatearDinero(deTicket(venta, r, 1).listaCentavos)}`}
            >
              {r.nombre}
            </Doble>
          </Group>
        ))}
      </Stack>
    </Dialogo>
  );
}
