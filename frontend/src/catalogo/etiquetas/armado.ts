import type { Etiqueta } from '#servidor/lib/catalogo/etiquetas.ts';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { ETIQUETAS_MAXIMO } from '#shared/limites.ts';
import { type Leido, variantesEnUso } from '@/catalogo/articulos.ts';
import { leerFicha } from '@/catalogo/leer.ts';
import { token } from '@/nucleo/api/cliente.ts';
import { celda } from '@/nucleo/celda.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { enPaginas } from '@/nucleo/impresion/paginas.ts';
import { conCopias, conVariantes, type Lote, quedoAlDia } from './lote.ts';

/** Where the service tells what has a price that no label shows yet. */
export const PRECIO_NUEVO = '/productos/etiquetas/precio-nuevo';

/** It waits while the person goes to mend a price. */
export const lote = celda<Lote>(new Map());
token.escuchar(() => lote.poner(new Map()));

export function agregarVariantes(varianteIds: readonly number[]): void {
  lote.poner(conVariantes(lote.leer(), varianteIds));
  if (varianteIds.some((id) => !lote.leer().has(id))) {
    avisar(`Entran hasta ${ETIQUETAS_MAXIMO} etiquetas por vez`, {
      detalle: 'Imprimí estas y después agregá las demás.',
      falla: true,
    });
  }
}

/** With all their sizes and colours. */
export async function agregarProductos(productoIds: readonly number[]): Promise<void> {
  const fichas = await leerFichas(productoIds);
  agregarVariantes(fichas.flatMap(variantesEnUso).map((v) => v.id));
}

/** Each pass of the reader, and each choice by name, asks for one label more. */
export function agregarUno({ producto, varianteId }: Leido, cuantas = 1): void {
  if (varianteId === null) {
    agregarVariantes(variantesEnUso(producto).map((v) => v.id));
    return;
  }
  const copias = lote.leer().get(varianteId) ?? 0;
  agregarVariantes([varianteId]);
  if (lote.leer().has(varianteId)) lote.poner(conCopias(lote.leer(), varianteId, copias + cuantas));
}

/** The products whose price is on show everywhere, once these labels are stuck on. */
export async function productosAlDia(impresas: readonly Etiqueta[]): Promise<number[]> {
  const productosDe = (etiquetas: readonly Etiqueta[]) => [...new Set(etiquetas.map((e) => e.productoId))];
  const variantes = new Set(impresas.map((e) => e.varianteId));
  const conTalles = await leerFichas(productosDe(impresas.filter((e) => e.talle || e.color)));
  const aMedias = new Set(
    conTalles.filter((ficha) => !quedoAlDia(ficha, variantes)).map((ficha) => ficha.id),
  );
  return productosDe(impresas).filter((id) => !aMedias.has(id));
}

/** A browser refuses thousands of requests at once. */
const FICHAS_POR_TANDA = 50;

async function leerFichas(productoIds: readonly number[]): Promise<FichaProducto[]> {
  const fichas: FichaProducto[] = [];
  for (const { renglones } of enPaginas(productoIds, FICHAS_POR_TANDA)) {
    fichas.push(...(await Promise.all(renglones.map(leerFicha))));
  }
  return fichas;
}
