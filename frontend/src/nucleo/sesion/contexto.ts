import type { Contexto } from '#servidor/lib/nucleo/contexto.ts';
import { conVocabulario, VOC_PRODUCTO } from '#shared/rubros.ts';
import { celda } from '@/nucleo/celda.ts';

/** Of whoever is signed in, or was the last to be: screens on their way out still draw themselves once. */
export const contexto = celda<Contexto | null>(null);

/** Fills "{Productos}", "{laCategoria}" and the like with the business's own words. */
export function decir(texto: string): string {
  return conVocabulario(texto, contexto.leer()?.vocabulario ?? VOC_PRODUCTO);
}
