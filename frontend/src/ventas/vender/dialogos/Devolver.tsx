/*
 * Asks how much of each line of an earlier sale comes back, and answers with new lines for the
 * current one. Quantities are kept by line id and can be typed, filled in all at once with F2, or
 * added by scanning. All three ways feed the same state, from which the returned lines are derived
 * on each render. The limit of each line comes from hasta, which also decides which lines are
 * listed.
 */
import { Box, Group, Stack } from '@mantine/core';
import { useState } from 'react';
import type { RenglonDeVenta, Venta } from '#servidor/lib/ventas/ficha.ts';
import { formatearDinero, juntar, redondear } from '#shared/formato.ts';
import { cuantoLeyo, type LecturaBalanza } from '#shared/productos.ts';
import type { Leido } from '@/catalogo/articulos.ts';
import { elegirEntre } from '@/catalogo/ElegirProducto.tsx';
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

/**
 * The answer holds just the lines with a quantity above zero.
 */
interface Props extends Respuesta<RenglonNuevo[]> {
  venta: Venta;
  /** What is still to be delivered is cancelled. A work of which nothing was delivered has nothing else to give back. */
  cancela?: boolean;
}

/**
 * Keyed by the id of the sold line. Both a missing key and null, an emptied field, count as zero.
 */
type Cantidades = Readonly<Record<number, number | null>>;

/** What comes back of an earlier sale, each at what was really paid for it. */
export function Devolver({ venta, cancela, alResponder, alCerrar }: Props) {
  // Also true without cancela when no line has anything delivered left to return. It then changes
  // the limits, the lines built by deTicket and the wording of the dialog.
  const sinEntregar = cancela || !venta.renglones.some((r) => porDevolver(r) > 0);
  const hasta = (r: RenglonDeVenta) => porDevolver(r, sinEntregar);
  // Lines with nothing left to return are neither shown nor matched by the scanner.
  const vendidos = venta.renglones.filter((r) => hasta(r) > 0);
  const [cantidades, setCantidades] = useState<Cantidades>({});
  const [conLector, setConLector] = useState(false);
  const cuanto = (r: RenglonDeVenta) => cantidades[r.id] ?? 0;
  const vuelven = vendidos
    .filter((r) => cuanto(r) > 0)
    .map((r) => deTicket(venta, r, cuanto(r), sinEntregar));

  async function sumar(leido: Leido): Promise<void> {
    // An empty list means that the article isn't in this sale, which is told and leaves the
    // quantities as they were. No list at all ends the scan silently.
    const suyos = await elegirEntre(leido, vendidos);
    if (suyos?.length === 0) avisar(`${leido.producto.nombre} no está en esta venta.`, { falla: true });
    if (!suyos) return;
    // Uses the updater form because quantities may have changed while elegirEntre was awaited.
    setCantidades((antes) => conUnoMas(antes, suyos, leido.balanza));
    setConLector(true);
  }
  useLector((codigo) => leerProducto(codigo, sumar));

  /** Each tray is a line of its own. What is sold by weight without a label comes back whole. */
  function conUnoMas(antes: Cantidades, suyos: readonly RenglonDeVenta[], balanza?: LecturaBalanza) {
    // Rounded, as subtracting decimal weights leaves tiny remainders that would break the
    // comparison with the label's weight below.
    const queda = (r: RenglonDeVenta) => redondear(hasta(r) - (antes[r.id] ?? 0));
    const trae = (r: RenglonDeVenta) => {
      if (r.unidad !== 'u' && !balanza) return queda(r);
      return cuantoLeyo(balanza, r.unidad, r.precioUnitarioCentavos);
    };
    // Prefers the tray whose remainder is exactly what the label says: with trays of 0.450 and
    // 0.620 and a label of 0.620, the second. Otherwise the first line with something left takes
    // it.
    const r = suyos.find((r) => balanza && queda(r) === trae(r)) ?? suyos.find((r) => queda(r) > 0);
    // Capped at what is left: if 0.450 remain and the label says 0.500, 0.450 are added. When
    // nothing is left on any line, the same object is returned and the quantities don't change.
    return r ? { ...antes, [r.id]: redondear((antes[r.id] ?? 0) + Math.min(queda(r), trae(r))) } : antes;
  }

  return (
    <Dialogo
      titulo={`¿Qué ${sinEntregar && venta.obra ? 'se cancela' : 'vuelve'} de la venta N.º ${venta.numero}?`}
      subtitulo={juntar(cuando(venta.fecha), venta.cliente, 'Escribí cuántos, o pasalos por el lector')}
      ancho={36}
      alCerrar={alCerrar}
      enviar={{
        texto: 'Agregar al cambio',
        // Typed quantities aren't capped as scanned ones are; one above its limit is marked as an
        // error and disables this button.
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
              required={lugar === vendidos.length - 1 && vuelven.length === 0}
              // Enter goes down to the next. Whoever scans has said already what comes back.
              data-ofrece={!conLector || undefined}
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
