import { cambiarPrimerosPasos } from '#servidor/lib/reportes/primerosPasos.ts';
import type { Ala } from '../ala.ts';

export const INICIO: Ala = {
  // A shop with months behind it put its checklist away long ago.
  preparar: ({ db }) => void cambiarPrimerosPasos(db, { cerrado: true }),
  sucesos: [],
};
