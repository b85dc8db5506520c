/*
 * Draws a state as a coloured badge, taking the colour from a single table whose keys are the very
 * words shown on screen. The type of the accepted states is derived from those keys, so the table
 * is both the palette and the list of valid states.
 */
import { Badge } from '@mantine/core';

/** Orange waits for somebody in the shop, red is late, indigo is under way, green ended well or is in force. */
const COLORES = {
  Abierto: 'indigo',
  Reservada: 'indigo',
  Afuera: 'indigo',
  Programada: 'indigo',
  'Con saldo': 'indigo',
  'Pedido al proveedor': 'indigo',
  'Pedido sin recibir': 'indigo',
  'Cliente avisado': 'indigo',
  'Falta pedirlo': 'orange',
  'Llegó: avisar': 'orange',
  Pausada: 'orange',
  'Para avisar': 'orange',
  Atrasado: 'red',
  Pagado: 'green',
  Pagada: 'green',
  Hecho: 'green',
  Pendiente: 'gray',
  'Sin usar': 'gray',
  'Esperando a ARCA': 'indigo',
  'Para revisar': 'orange',
  Autorizada: 'green',
  'De prueba': 'gray',
  Vencido: 'red',
  Vencida: 'red',
  Vendido: 'green',
  Retirada: 'green',
  Entregado: 'green',
  Comprada: 'green',
  Recibida: 'green',
  Aplicado: 'green',
  Vigente: 'green',
  'En curso': 'green',
  'Esperando autorización': 'red',
  'Para armar': 'orange',
  Preparado: 'indigo',
  'Para retirar': 'indigo',
  'En hoja de ruta': 'indigo',
  'En reparto': 'indigo',
  'Entregado en parte': 'orange',
  'Sin entregar': 'red',
  'No se entregó': 'red',
  Armándose: 'orange',
  'En la calle': 'indigo',
  'Sin rendir': 'gray',
  Rendida: 'green',
  'En cartera': 'indigo',
  Depositado: 'green',
  Cobrado: 'green',
  Rechazado: 'red',
  'Por entregar': 'indigo',
  Entregada: 'green',
  'Falta aprobar': 'orange',
  'En el taller': 'indigo',
  'Espera repuestos': 'orange',
  Atendido: 'green',
  'No vino': 'red',
  Reservado: 'indigo',
  'Trabajo listo': 'green',
  Devuelta: 'gray',
  Cerrada: 'gray',
  Usado: 'gray',
  Terminada: 'gray',
  Descartado: 'gray',
  Anulado: 'gray',
  Anulada: 'gray',
  Cancelado: 'gray',
  Cancelada: 'gray',
  'Pedido cancelado': 'gray',
} as const;

/**
 * A new state needs its entry in the table first; until then, passing it doesn't compile. Renaming
 * a key changes the text that users read and breaks the callers that still pass the old one.
 */
export type NombreEstado = keyof typeof COLORES;

/** How a paper, a promotion, a clearance or a stock count stands. */
export function Insignia({ estado }: { estado: NombreEstado }) {
  // flex="none" keeps the badge from shrinking when it shares a row with a long text.
  return (
    <Badge color={COLORES[estado]} flex="none">
      {estado}
    </Badge>
  );
}
