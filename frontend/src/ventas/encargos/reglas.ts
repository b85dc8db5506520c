import type { Encargo } from '#servidor/lib/ventas/encargos.ts';
import { normalizarBusqueda } from '#shared/formato.ts';
import type { Anticipo } from '@/ventas/vender/cuentas/borrador.ts';
import type { ReglaDeAnticipo } from '@/ventas/vender/cuentas/reglas.ts';

interface AnticipoDeEncargo extends Anticipo {
  /** What was ordered, where the catalogue has it; otherwise any article may be it. */
  productoId: number | null;
  cliente: string;
}

/** An order is handed over by the payment that names it, also where it had no deposit. */
export const ANTICIPO: ReglaDeAnticipo<AnticipoDeEncargo> = {
  tieneLoSuyo: ({ productoId }, { renglones }) =>
    !productoId || renglones.some((r) => r.productoId === productoId && !r.porVolver),
  esDelCliente: ({ cliente }, b) => !b.cliente || !cliente || puedenSerLaMisma(cliente, b.cliente.nombre),
  aunEnCero: true,
  // A sale with nothing to charge has no payments.
  seCierra: (_anticipo, _venta, totalCentavos) => totalCentavos > 0,
};

export function anticipoDeEncargo({
  id: refId,
  cliente,
  descripcion,
  productoId,
  senaDisponibleCentavos: saldoCentavos,
}: Pick<
  Encargo,
  'id' | 'cliente' | 'descripcion' | 'productoId' | 'senaDisponibleCentavos'
>): AnticipoDeEncargo {
  const nombre = `${saldoCentavos > 0 ? 'Seña del encargo' : 'Encargo sin seña'}: ${descripcion}`;
  return { medio: 'sena_encargo', refId, nombre, saldoCentavos, productoId, cliente };
}

/** An order knows its customer only by a name, and "Ana" may be "Ana Paz". */
function puedenSerLaMisma(una: string, otra: string): boolean {
  const [corto = [], largo = []] = [una, otra]
    .map((nombre) => normalizarBusqueda(nombre).split(/\W+/))
    .sort((a, b) => a.length - b.length);
  return corto.every((palabra) => largo.includes(palabra));
}
