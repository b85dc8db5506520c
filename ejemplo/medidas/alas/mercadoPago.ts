/*
 * Times the registering of a sale paid through a Mercado Pago charge, and the listing of charges
 * that have no sale. Both start from a table filled by `llenarCobros`. In `tiempos`, `cobrar`
 * leaves a paid charge and the sale that will use it in `siguiente`, and `hacer` then registers
 * that sale, so the two must alternate.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { transaccion } from '#servidor/db/sql.ts';
import { anotar } from '#servidor/lib/enLinea/mercadoPago/cobros.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { registrarVentaDeCaja } from '#servidor/lib/ventas/deCaja.ts';
import type { Ala, Dueno, Medida, Tarea } from '../ala.ts';
import { canastos, duenoDe, supermercado } from '../comun.ts';
import { copiarVenta } from './ventas.ts';

export const MERCADO_PAGO: Ala = { local: supermercado, tiempos, tareas };

const SIN_DETALLES = { tipo: 'qr', qrData: null, detalle: null, vence: null } as const;
/**
 * Cancelled charges take the ids from 1 up to this number, and paid ones start right after, at
 * 10,001.
 */
const SIN_PAGAR = 10_000;

/** Years of charges that came to nothing, which stay for good among those without a sale. */
function llenarCobros(db: Base): void {
  transaccion(db, () => {
    for (let id = 1; id <= SIN_PAGAR; id++)
      anotar(db, { ...SIN_DETALLES, id, importeCentavos: 5000, estado: 'cancelado' });
  });
}

function tiempos(db: Base): Medida[] {
  llenarCobros(db);
  const dueno = duenoDe(db);
  const canasto = canastos(db);
  const vender = (entrada: Campos) => registrarVentaDeCaja(db, entrada, dueno, undefined);
  let id = SIN_PAGAR;
  let siguiente = {};

  /** The same basket in cash tells what it comes to. */
  function cobrar(): void {
    // This first sale is really registered, so every preparation leaves one more behind. Its total
    // goes into both the charge and the payment, which must be for the same amount.
    const items = canasto(++id);
    const importeCentavos = vender({ items }).totalCentavos;
    anotar(db, { ...SIN_DETALLES, id, importeCentavos, estado: 'pagado' });
    siguiente = { items, pagos: [{ medio: 'qr', importeCentavos, mercadoPago: { cobroId: id } }] };
  }

  // Run once ahead so that there is a complete sale for the floor to copy.
  cobrar();
  const copiar = copiarVenta(db, vender(siguiente).id);
  // The id is written into the text here, so the floor keeps updating charge 10,001 while `id`
  // moves on.
  const atar = db.prepare(`UPDATE mp_cobros SET actualizado = ? WHERE id = ${id}`);
  return [
    {
      que: 'Registrar una venta con un cobro de Mercado Pago',
      veces: 300,
      preparar: cobrar,
      hacer: () => vender(siguiente),
      piso: db.transaction((vez: number) => [copiar(), atar.run(String(vez))]),
    },
  ];
}

function tareas(db: Base, dueno: Dueno): Tarea[] {
  llenarCobros(db);
  // The one paid charge, to be found among the cancelled ones.
  anotar(db, { ...SIN_DETALLES, id: SIN_PAGAR + 1, importeCentavos: 5000, estado: 'pagado' });
  return [
    { que: 'Los cobros sin venta, entre 10.000', hacer: () => dueno.get('/mercadopago/cobros-sueltos') },
  ];
}
