import { RECEPTOR_CONSUMIDOR_FINAL, type Receptor } from '#shared/arca.ts';
import type { Borrador } from '@/ventas/vender/cuentas/borrador.ts';
import type { Lazo, ReglaDeVenta } from '@/ventas/vender/cuentas/reglas.ts';

export interface EnLaVenta {
  facturar?: boolean;
  /** Typed for this sale, in place of what the customer's card says. */
  receptor?: Receptor;
  /** Goods of an invoiced sale come back in it, so what goes out is invoiced too, asked for or not. */
  cambiaFacturado?: boolean;
  /** `receptor` is that of the invoice that they were on. */
  receptorDelCambio?: boolean;
}

export interface EnElComprador {
  receptor?: Receptor;
  /** Their wholesale orders are invoiced, asked for or not. */
  facturaSiempre?: boolean;
}

export const VENTA: ReglaDeVenta = {
  entrada: (b) => ({ facturar: b.facturar, receptor: b.receptor ?? b.cliente?.receptor }),
  // What was typed for one customer isn't the next one's.
  conCliente: ({ cliente, receptor }) => ({ receptor: cliente ? undefined : receptor }),
  lazos: ({ cambiaFacturado }) => (cambiaFacturado ? [suCambio] : []),
};

const suCambio: Lazo = {
  tieneLoSuyo: ({ renglones }) => renglones.some((r) => r.porVolver),
  sin: ({ receptor, receptorDelCambio }) => ({
    cambiaFacturado: undefined,
    receptor: receptorDelCambio ? undefined : receptor,
    receptorDelCambio: undefined,
  }),
};

export const receptorDe = (b: Borrador) => b.receptor ?? b.cliente?.receptor ?? RECEPTOR_CONSUMIDOR_FINAL;
