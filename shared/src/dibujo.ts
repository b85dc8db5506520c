import type { ElementType, Key } from 'react';
import * as react from 'react/jsx-runtime';

/**
 * What each element of the screens and of the phone pages is made with: React's own, but that no line ends between
 * a "$" and its amount. The texts themselves keep a plain blank, since they are searched, compared and exported.
 */

export const { Fragment } = react;
export type { JSX } from 'react';

export const jsx: typeof react.jsx = (tipo, props, clave) =>
  react.jsx(tipo, sinPartir(props as Props), clave);
export const jsxs: typeof react.jsxs = (tipo, props, clave) =>
  react.jsxs(tipo, sinPartir(props as Props), clave);

/** In place of both while the screens are being written. */
export function jsxDEV(tipo: ElementType, props: unknown, clave: Key | undefined, variosHijos: boolean) {
  return (variosHijos ? jsxs : jsx)(tipo, props, clave);
}

/** What an element has inside, and what components that others wrote draw of their own accord. */
const DIBUJADOS = ['children', 'label', 'description', 'title', 'error'] as const;

type Props = { readonly [D in (typeof DIBUJADOS)[number]]?: unknown };

function sinPartir(props: Props): Props {
  const partidos = DIBUJADOS.filter((nombre) => sePartiria(props[nombre]));
  if (partidos.length === 0) return props;
  return { ...props, ...Object.fromEntries(partidos.map((nombre) => [nombre, juntar(props[nombre])])) };
}

function sePartiria(que: unknown): boolean {
  return typeof que === 'string' ? que.includes('$ ') : Array.isArray(que) && que.some(sePartiria);
}

function juntar(que: unknown): unknown {
  if (Array.isArray(que)) return que.map(juntar);
  return typeof que === 'string' ? que.replaceAll('$ ', '$\u00a0') : que;
}
