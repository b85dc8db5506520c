import { formatearDia, inicioDiaLocal, sumarDias } from '#shared/formato.ts';

/** Whole days on this PC's clock; both count. */
export interface Dias {
  primero: string;
  ultimo: string;
}

/** The service leaves out the instant that ends a period. */
export const instantesDe = ({ primero, ultimo }: Dias) => ({
  desde: inicioDiaLocal(primero),
  hasta: inicioDiaLocal(sumarDias(ultimo, 1)),
});

export const decirDias = ({ primero, ultimo }: Dias) =>
  primero === ultimo ? formatearDia(primero) : `Del ${formatearDia(primero)} al ${formatearDia(ultimo)}`;
