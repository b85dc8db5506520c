/**
 * The page behind a vehicle's QR decal, which the shop leaves sealed at the online service.
 * The labels and the AAD text may never change once released: printed decals depend on them.
 */

export const MINUTOS_CALCOS = 10;
export const CALCO_VISITAS_MAX = 30;
/** The pages of one upload. */
export const CALCOS_POR_TANDA = 200;
/** Characters of one sealed page. */
export const CALCO_MAX = 100_000;

export const CALCO_ETIQUETA_CIFRAR = 'tvl-calco-datos-v1';

export const calcoAad = (calcoId: string) => `tvl-calco:${calcoId}`;

/** Of the 32 digits of a decal's id. The rest tell the service whose it is, also before its first page. */
const DIGITOS_AL_AZAR = 12;

/**
 * Keeps the id's random digits and gives the others: an id that comes back as it was is of this shop.
 * `firmar` is the HMAC-SHA256 in hexadecimal, keyed by the shop's deed, which isn't printed.
 */
export function idDeCalco(id: string, firmar: (texto: string) => string): string {
  const azar = id.slice(0, DIGITOS_AL_AZAR);
  return azar + firmar(`tvl-calco-id-v1:${azar}`).slice(0, 32 - azar.length);
}

/** It names no price and no owner: whoever passes by the vehicle can read it. */
export interface DatosCalco {
  comercio: { nombre: string; domicilio: string | null; telefono: string | null; whatsapp: string | null };
  vehiculo: {
    marca: string | null;
    modelo: string | null;
    anio: number | null;
    patente: string | null;
    color: string | null;
  };
  km: number | null;
  proximo: { km: number | null; fecha: string | null; detalle: string | null } | null;
  /** Newest first. */
  visitas: { fecha: string; km: number | null; trabajos: string[] }[];
  proximoNombre: 'service' | 'turno';
  generado: string;
}
