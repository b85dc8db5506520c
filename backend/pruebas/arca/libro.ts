/*
 * Keeps vouchers in memory as the agency would, and can serve as the invoicing service directly or
 * behind the HTTP server. A request is checked against what is already in the books, and is added
 * with a new CAE only if no rule is broken. Lookups read that same list, so the order of entry
 * matters.
 */
import {
  type Autorizacion,
  RechazoArca,
  type ServicioArca,
  type SolicitudCae,
} from '#servidor/lib/arca/tipos.ts';
import { diaArgentino } from '#shared/formato.ts';

export type Asiento = SolicitudCae & { cae: string; caeVence: string };

const DIA_MS = 86_400_000;
/**
 * The type that an associated voucher must have: one of type 3 has to refer to one of type 1.
 */
const FACTURA_DE: Readonly<Record<number, number>> = { 3: 1, 8: 6, 13: 11 };

/**
 * Shared by all the books in the process, so that two environments don't give out the same CAE.
 */
let ultimoCae = 76_000_000_000_000;

/** The tax agency's books of one environment, and the rules by which a voucher gets into them. */
export class LibroArca implements ServicioArca {
  readonly asientos: Asiento[] = [];

  async probar(): Promise<void> {}

  async ultimoAutorizado(puntoVenta: number, tipo: number): Promise<number> {
    // 0 when there is none yet, which makes 1 the first number accepted.
    return this.buscar(puntoVenta, tipo)?.numero ?? 0;
  }

  async solicitarCae(s: SolicitudCae): Promise<Autorizacion> {
    // All the broken rules are reported together, and a refused request leaves no entry, so its
    // number remains free.
    const rotas = this.reglasRotas(s);
    if (rotas.length > 0)
      throw new RechazoArca(
        rotas.map(([, mensaje]) => mensaje),
        rotas.map(([codigo]) => codigo),
      );
    // Ten days after the voucher's date, reckoned in UTC: 2024-03-25 gives 2024-04-04.
    const caeVence = new Date(Date.parse(s.fecha) + 10 * DIA_MS).toISOString().slice(0, 10);
    const cae = String(++ultimoCae);
    this.asientos.push({ ...s, cae, caeVence });
    return { cae, caeVence, observaciones: [] };
  }

  async consultar(puntoVenta: number, tipo: number, numero: number) {
    const asiento = this.buscar(puntoVenta, tipo, numero);
    return asiento && { ...asiento, numeroAsociado: asiento.asociado?.numero };
  }

  /** Without a number, the last one. */
  buscar(puntoVenta: number, tipo: number, numero?: number): Asiento | undefined {
    // Without `numero`, each entry's number is compared with itself, so the last entry of that
    // point of sale and type wins.
    return this.asientos.findLast(
      (a) => a.puntoVenta === puntoVenta && a.tipo === tipo && a.numero === (numero ?? a.numero),
    );
  }

  private reglasRotas(s: SolicitudCae): [codigo: number, mensaje: string][] {
    const { asociado, iva } = s;
    const ultimo = this.buscar(s.puntoVenta, s.tipo);
    const aDias = Math.abs(Date.parse(s.fecha) - Date.parse(diaArgentino(new Date()))) / DIA_MS;
    const suma = (de: 'baseCentavos' | 'importeCentavos') => iva.reduce((total, a) => total + a[de], 0);
    // Each rule says what must hold. For a type outside `FACTURA_DE` both sides of the association
    // check are undefined, so it passes only without an associated voucher.
    const reglas: [seCumple: boolean, codigo: number, mensaje: string][] = [
      [
        s.numero === (ultimo?.numero ?? 0) + 1 && aDias <= 5 && s.fecha >= (ultimo?.fecha ?? ''),
        10016,
        'El numero o fecha del comprobante no se corresponde con el proximo a autorizar.',
      ],
      [iva.every((a) => a.baseCentavos > 0), 10020, 'El campo BaseImp en AlicIVA debe ser mayor a 0.'],
      [new Set(iva.map((a) => a.id)).size === iva.length, 10022, 'El campo Id en AlicIVA no debe repetirse.'],
      [
        asociado?.tipo === FACTURA_DE[s.tipo] &&
          (!asociado || this.buscar(asociado.puntoVenta, asociado.tipo, asociado.numero) !== undefined),
        10040,
        'El comprobante asociado no corresponde al tipo de comprobante.',
      ],
      [
        s.totalCentavos === s.netoCentavos + s.ivaCentavos &&
          suma('importeCentavos') === s.ivaCentavos &&
          suma('baseCentavos') === (s.tipo >= 11 ? 0 : s.netoCentavos),
        10048,
        'El importe total debe ser igual a la suma de sus partes.',
      ],
      [s.docNro !== CUIT_DE_BAJA, 10015, 'El DocNro no se encuentra registrado en los padrones.'],
    ];
    return reglas.flatMap(([seCumple, codigo, mensaje]) => (seCumple ? [] : [[codigo, mensaje]]));
  }
}

/** Well formed, and unknown to the agency. */
export const CUIT_DE_BAJA = '30111111118';
