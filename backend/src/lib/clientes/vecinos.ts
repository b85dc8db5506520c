import type { DatosCheque } from '#shared/distribuidora.ts';
import type { Base } from '../../db/conexion.ts';
import { baseViva } from '../../db/lectores.ts';

/** What a customer's account needs of the wings above. `alas.ts` hands it over. */
export interface VecinosDeCuenta {
  validarCheque(datos: unknown): DatosCheque;
  anotarCheque(
    db: Base,
    cheque: DatosCheque,
    pago: { clienteId: number; cobroId: number },
    usuarioId: number,
  ): void;
  /** Refuses when the cheque has left the portfolio. */
  quitarChequeDeCobro(db: Base, cobroId: number): void;
  reponerChequeDeCobro(db: Base, cobroId: number): void;
  /** Refuses to let the payment of that audit row be undone without the stop at which it was collected. */
  controlarPagoDelReparto(db: Base, cambioId: number): void;
  /** What a customer owes that isn't in the account, to be read after "todavía debe". */
  deudasAparte: readonly ((db: Base, clienteId: number) => string | undefined)[];
}

const presentados = new WeakMap<Base, VecinosDeCuenta>();

export function presentarVecinosDeCuenta(db: Base, vecinos: VecinosDeCuenta): void {
  presentados.set(db, vecinos);
}

export function vecinosDeCuenta(db: Base): VecinosDeCuenta {
  const vecinos = presentados.get(baseViva(db));
  if (!vecinos) throw new Error('Esta base no pasó por unirAlas: sus cuentas no tienen vecinos');
  return vecinos;
}
