import { formatearNumero } from './formato.ts';
import type { Unidad } from './productos.ts';

/** The last whole week, Monday to Sunday, against the one before. A block that the reader may not see is absent. */
export interface ResumenSemanal {
  desde: string;
  hasta: string;
  vendido: { ventas: number; totalCentavos: number; mediaCentavos: number; gananciaCentavos: number | null };
  anterior: { ventas: number; totalCentavos: number };
  masGanancia?: { nombre: string; gananciaCentavos: number }[];
  /** Regular customers who stopped buying. */
  dejaron?: { total: number; clientes: { nombre: string; ultima: string }[] };
  reponer?: { total: number; articulos: { nombre: string; stock: number; unidad: Unidad }[] };
}

interface Periodos {
  vendido: { totalCentavos: number };
  anterior: { totalCentavos: number };
}

/** "25 % más que la semana anterior"; null when there is nothing to compare with. */
export function comparacionSemanal({ vendido, anterior }: Periodos): { texto: string; sube: boolean } | null {
  if (anterior.totalCentavos === 0) return null;
  const cambio = Math.round(
    ((vendido.totalCentavos - anterior.totalCentavos) * 100) / anterior.totalCentavos,
  );
  if (cambio === 0) return { texto: 'lo mismo que la semana anterior', sube: true };
  const sube = cambio > 0;
  const texto = `${formatearNumero(Math.abs(cambio), 0)} % ${sube ? 'más' : 'menos'} que la semana anterior`;
  return { texto, sube };
}
