/*
 * Fetches the supplier lists and puts their dates into words.
 */
import type { ResumenLista } from '#servidor/lib/compras/listasProveedor/listas.ts';
import { diaArgentino, formatearDia } from '#shared/formato.ts';
import { direccion } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { formatearFecha } from '@/nucleo/formato.ts';

export const useListas = () => useConsulta<ResumenLista[]>('/listas');

export const paraCargar = (proveedor?: number) => direccion('/listas/cargar', { proveedor });

/**
 * The last day still counts: a list valid until today hasn't expired, with today taken in
 * Argentina and not on the device.
 */
export const vencio = ({ valeHasta }: ResumenLista) =>
  valeHasta !== null && valeHasta < diaArgentino(new Date());

/** "Lista del 03/03/2026" */
export function queLista({ tipo, fecha }: ResumenLista): string {
  // Without a date there is no title, just an empty string.
  return fecha ? `${tipo === 'lista' ? 'Lista' : 'Presupuesto'} del ${formatearFecha(fecha)}` : '';
}

/**
 * Gives null for a list that states no end.
 */
export function hastaCuando(lista: ResumenLista): string | null {
  return (
    lista.valeHasta && `${vencio(lista) ? 'Venció el' : 'Vale hasta el'} ${formatearDia(lista.valeHasta)}`
  );
}
