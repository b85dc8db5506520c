import type { RequestHandler } from 'express';

/** What a page of the screens may load and do. Whatever isn't named here, the browser refuses. */
const POLITICA_DE_PANTALLAS = [
  "default-src 'self'",
  // The components and every paper write their own style sheets.
  "style-src 'self' 'unsafe-inline'",
  // The logo, and the pictures of a paper, travel inside it.
  "img-src 'self' data:",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join('; ');

/** A PDF or a text is shown in a frame of the screens, by a viewer of the browser that the one above would break. */
export const POLITICA_DE_ADJUNTOS = "script-src 'none'; frame-ancestors 'self'";

export const ponerPolitica: RequestHandler = (_p, res, seguir) => {
  res.setHeader('Content-Security-Policy', POLITICA_DE_PANTALLAS);
  // Else an attached text could be loaded as a script of the screens.
  res.setHeader('X-Content-Type-Options', 'nosniff');
  seguir();
};
