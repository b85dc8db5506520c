import { HUELLAS } from '#servidor/lib/nucleo/pin.ts';

/** Each test business has people who sign in: nobody has to guess their PINs. */
HUELLAS.costo = 16;
