import { Badge } from '@mantine/core';

/** Orange waits for somebody in the shop, red is late, indigo is under way, green ended well. */
const COLORES = {
  Abierto: 'indigo',
  Reservada: 'indigo',
  Afuera: 'indigo',
  'Con saldo': 'indigo',
  'Pedido al proveedor': 'indigo',
  'Cliente avisado': 'indigo',
  'Falta pedirlo': 'orange',
  'Llegó: avisar': 'orange',
  Vencido: 'red',
  Vencida: 'red',
  Vendido: 'green',
  Retirada: 'green',
  Entregado: 'green',
  Comprada: 'green',
  Devuelta: 'gray',
  Cerrada: 'gray',
  Usado: 'gray',
  Anulado: 'gray',
  Anulada: 'gray',
  Cancelado: 'gray',
  Cancelada: 'gray',
} as const;

export type NombreEstado = keyof typeof COLORES;

export function Estado({ nombre }: { nombre: NombreEstado }) {
  return (
    <Badge color={COLORES[nombre]} flex="none">
      {nombre}
    </Badge>
  );
}
