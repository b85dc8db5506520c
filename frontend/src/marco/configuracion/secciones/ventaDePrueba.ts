/*
 * Builds a complete sale in memory for the ticket's preview. The lines come first, then their
 * total, then the payment for that total, all with the shared sales arithmetic, so the figures
 * agree with each other.
 */
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { calcularPagos, totalBase, totalRenglon } from '#shared/ventas.ts';

/** A sale that never happened, to see and to try the ticket with. `producto` is the business's word for one. */
export function ventaDePrueba(usuario: string, producto: string): Venta {
  // One short name with a quantity above one, and one long name, to show how the ticket handles
  // both.
  const renglones = [
    { nombre: `${producto} de prueba`, cantidad: 2, precioUnitarioCentavos: 185_000 },
    { nombre: 'Otro con el nombre bastante más largo', cantidad: 1, precioUnitarioCentavos: 420_000 },
  ].map((renglon) => ({
    ...renglon,
    id: 0,
    varianteId: 0,
    productoId: 0,
    unidad: 'u' as const,
    descuentoCentavos: 0,
    totalCentavos: totalRenglon(renglon.precioUnitarioCentavos, renglon.cantidad),
    iva: 21,
    devolucion: false,
    devueltoCantidad: 0,
    sinEntregar: 0,
    porVolver: null,
  }));
  // 2 × 185,000 plus 1 × 420,000 is 790,000 centavos.
  const { total } = totalBase(renglones);
  // The cash handed over is more than the total, 1,000,000 against 790,000, so there are 210,000
  // centavos of change. Raising the prices past that would break the example.
  const { pagos } = calcularPagos(
    total,
    [{ medio: 'efectivo', importeCentavos: total, recibidoCentavos: 1_000_000 }],
    [],
  );
  return {
    id: 0,
    numero: 0,
    fecha: new Date().toISOString(),
    estado: 'cerrada',
    usuario,
    renglones,
    pagos: pagos.map((pago) => ({ ...pago, mercadoPago: null, aCuentaDe: null, vale: null })),
    subtotalCentavos: total,
    totalCentavos: total,
    promoCentavos: 0,
    descuentoCentavos: 0,
    recargoCentavos: 0,
    puntosGanados: 0,
    promos: [],
    comprobantes: [],
    cliente: null,
    clienteId: null,
    notas: null,
    vendedor: null,
    obra: null,
    pedido: null,
    orden: null,
    valeEmitido: null,
    beneficio: null,
    anulada: null,
    facturar: false,
    sinConexion: false,
    provisoria: false,
    cajaCerrada: false,
  };
}
