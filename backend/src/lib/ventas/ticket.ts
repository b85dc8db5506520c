import { isDeepStrictEqual } from 'node:util';
import { texto } from '#shared/formato.ts';
import { ANCHOS, CAJON, type ConfigTicket, IMPRIMIR, TICKET_POR_DEFECTO } from '#shared/ticket.ts';
import type { Base } from '../../db/conexion.ts';
import { transaccion } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { type Campos, campos } from '../nucleo/entrada.ts';
import { puestoActual } from '../nucleo/peticion.ts';

export type { ConfigTicket };

/** How the PC that asks prints its tickets. */
export function configTicket(db: Base): ConfigTicket {
  const delComercio = conCambios(TICKET_POR_DEFECTO, campos(leerAjuste(db, 'ticket')));
  const puesto = puestoActual();
  if (puesto === null) return delComercio;
  // Until it chooses its own: the main PC's printer isn't plugged into this one.
  const suyo = leerAjuste(db, ajusteDelPuesto(puesto)) ?? { impresora: '' };
  return conCambios(delComercio, campos(suyo));
}

/** Whether the shop's ticket is any different from that of a new database. */
export function ticketConfigurado(db: Base): boolean {
  const guardado = conCambios(TICKET_POR_DEFECTO, campos(leerAjuste(db, 'ticket')));
  return !isDeepStrictEqual(guardado, TICKET_POR_DEFECTO);
}

/** Changes what `cambios` names and is valid. A register keeps its own printer; the rest is the shop's. */
export function guardarTicket(db: Base, cambios: Campos): ConfigTicket {
  return transaccion(db, () => {
    const ticket = conCambios(configTicket(db), cambios);
    const puesto = puestoActual();
    if (puesto === null) {
      guardarAjuste(db, 'ticket', ticket);
      return ticket;
    }
    const { impresora, ancho, cajon, carpetaPdf, ...delComercio } = ticket;
    guardarAjuste(db, ajusteDelPuesto(puesto), { impresora, ancho, cajon, carpetaPdf });
    guardarAjuste(db, 'ticket', { ...campos(leerAjuste(db, 'ticket')), ...delComercio });
    return ticket;
  });
}

const ajusteDelPuesto = (puesto: number) => `ticket_puesto_${puesto}`;

function conCambios(actual: ConfigTicket, cambios: Campos): ConfigTicket {
  const escrito = (campo: 'impresora' | 'pie' | 'qr' | 'carpetaPdf', maximo: number) =>
    cambios[campo] === undefined ? actual[campo] : texto(cambios[campo]).slice(0, maximo);
  const { logo, whatsappDueno, color } = cambios;
  return {
    imprimir: IMPRIMIR.find((v) => v === cambios.imprimir) ?? actual.imprimir,
    impresora: escrito('impresora', 200),
    ancho: ANCHOS.find((v) => v === cambios.ancho) ?? actual.ancho,
    pie: escrito('pie', 200),
    logo: logo === undefined ? actual.logo : Boolean(logo),
    qr: escrito('qr', 300).trim(),
    cajon: CAJON.find((v) => v === cambios.cajon) ?? actual.cajon,
    carpetaPdf: escrito('carpetaPdf', 400),
    whatsappDueno:
      whatsappDueno === undefined
        ? actual.whatsappDueno
        : texto(whatsappDueno)
            .replace(/[^\d+ -]/g, '')
            .slice(0, 30),
    color: color === undefined ? actual.color : leerColor(texto(color)),
  };
}

/** What is no colour clears it. */
const leerColor = (escrito: string) => (/^#[0-9a-f]{6}$/i.test(escrito) ? escrito.toUpperCase() : '');
