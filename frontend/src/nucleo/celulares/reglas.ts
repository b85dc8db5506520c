import { CLASES_DE_VINCULO, TIPOS_VINCULO, type TipoVinculo } from '#shared/preventa.ts';
import { puede, tiene } from '@/nucleo/sesion/sesion.ts';

export const hayCelularesDe = (tipo: TipoVinculo) =>
  tiene(CLASES_DE_VINCULO[tipo].funcion) && tiene('panel_celular');

/** The kinds of phone that whoever is signed in may use themselves. */
export const misCelulares = () =>
  TIPOS_VINCULO.filter((tipo) => hayCelularesDe(tipo) && puede(CLASES_DE_VINCULO[tipo].modulo));
