/*
 * Carries out the payments of a sale that bring in no new money, such as credit, vouchers,
 * deposits, a used bike or instalments. `controlar` refuses what the shop doesn't take before
 * anything is written; `usar` runs once the sale has its row and returns the id that the payment
 * will point to, or null. A sale made without connection has already happened, so instead of being
 * refused for an amount that no longer matches, the difference is noted in `diferencias`. The
 * payments of one sale share the `senas` map, where `usada` grows as each one takes its part.
 */
import { fechaLocalISO, formatearImporte, texto } from '#shared/formato.ts';
import { alcanza } from '#shared/permisos.ts';
import type { MedioEspecial } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, ejecutar, fila, sql } from '../../db/sql.ts';
import { anotarCompraFiada } from '../clientes/cuenta.ts';
import {
  type Campos,
  centavosDe,
  controlarMostrado,
  estaVacio,
  idDe,
  idOpcional,
} from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { oAnotar, PEDILE_VENTAS, type VentaEnCurso } from './contexto.ts';
import { senaDelEncargo } from './encargos.ts';
import type { Renglon } from './renglones.ts';
import { senaDisponible, valorQueQueda } from './senas.ts';
import { normalizarCodigoVale, usarVale } from './vales.ts';

/** The sale's row, as soon as it stands. */
export interface VentaAnotada {
  /**
   * What a payment writes points to this id, so the sale's row must exist before `usar` runs.
   */
  id: number;
  numero: number;
  fecha: string;
  clienteId: number | null;
  cliente: string | null;
  /** The deposits of the layaways that it picks up. */
  senas: Map<number, SenaEnUso>;
}

interface SenaEnUso {
  disponible: number;
  /** What doesn't have to go on covering the garments that stay. */
  usable: number;
  /**
   * Starts at 0 and is changed in place, so that a second payment from the same deposit sees what
   * the first one took.
   */
  usada: number;
}

interface PagoEspecial {
  /**
   * The payment's own amount, in centavos, already worked out; `datos` is its raw input, from
   * which each kind reads the fields that it needs.
   */
  importeCentavos: number;
  datos: Campos;
}

interface Especial {
  /** Whether the shop takes it, before anything is written. */
  controlar?(v: VentaEnCurso, datos: Campos): void;
  /** Does what the payment means, and gives the row that it points to. */
  usar(v: VentaEnCurso, venta: VentaAnotada, pago: PagoEspecial): number | null;
}

/** The kinds of payment that are no new money. */
export const ESPECIALES: Readonly<Record<MedioEspecial, Especial>> = {
  cuenta: {
    controlar({ funciones }) {
      // Either function is enough: it refuses when both are off.
      if (!funciones.has('fiado') && !funciones.has('cuenta_corriente')) {
        throw new ErrorUsuario('Vender a cuenta del cliente no está disponible.');
      }
    },
    usar(v, venta, { importeCentavos: importe, datos }) {
      // The account that will owe the money. It may differ from the sale's customer, as when an
      // insurer pays.
      const clienteId = idOpcional(datos.refId);
      if (clienteId === null) throw new ErrorUsuario('Elegí a quién le fiás.');
      // Nobody can be asked any more about a sale made without connection, and a wholesale order
      // was agreed with its customer. In both cases the limit doesn't stop the sale.
      const yaAcordado = v.opciones.sinConexion === true || clienteId === v.pedido?.cliente_id;
      // Going over the limit takes two things: that it was asked for, and that this person may. An
      // insurer of the work order gives the second, not the first.
      anotarCompraFiada(
        v.db,
        {
          clienteId,
          importe,
          ventaId: venta.id,
          numero: venta.numero,
          superarTope: yaAcordado || datos.superarTope === true,
          puedeSuperar:
            yaAcordado || puedeFiar(v, 'editar') || esAseguradoraDeOrden(v.db, v.ordenId, clienteId),
        },
        v.usuarioId,
      );
      return clienteId;
    },
  },

  vale: {
    controlar({ funciones }) {
      if (!funciones.has('vales_regalo') && !funciones.has('cambios_devoluciones')) {
        throw new ErrorUsuario('Cobrar con vales no está disponible.');
      }
    },
    usar(v, _venta, { importeCentavos: importe, datos }) {
      const codigo = texto(datos.codigo).trim();
      if (codigo === '') throw new ErrorUsuario('Escribí el código del vale.');
      // Without connection the goods have already left, so the voucher gives what it can and the
      // rest is noted; otherwise `usarVale` takes the amount.
      return v.opciones.sinConexion ? usarLoQueQuede(v, codigo, importe) : usarVale(v.db, codigo, importe);
    },
  },

  sena: {
    usar(v, { senas }, { importeCentavos: importe, datos }) {
      const senaId = idDe(datos.refId);
      // The map has the deposits of the garments in this sale, so one from another layaway isn't
      // found, even if it exists.
      const sena = senas.get(senaId);
      if (!sena) {
        oAnotar(
          v,
          new ErrorUsuario('La seña no corresponde a las prendas de la venta.'),
          'Se cobró con la seña de una reserva que ya no estaba vigente.',
          importe,
        );
        // The payment keeps its link if the deposit still has a row; otherwise null, so that it
        // doesn't point to nothing.
        return existe(v.db, senaId) ? senaId : null;
      }
      // The remainder is worked out before `usada` grows, so this payment is subtracted here by
      // hand.
      controlarSena(v, datos, sena.disponible, sena.usable - sena.usada - importe, 'Reservas → Cerradas');
      // The excess that earlier payments already noted, so that it isn't noted twice. With 5000
      // usable and payments of 4000, 3000 and 1000, the first notes nothing, the second 7000 -
      // 5000 = 2000, and the third 3000 - 2000 = 1000.
      const antes = Math.max(0, sena.usada - sena.usable);
      sena.usada += importe;
      const deMas = sena.usada - sena.usable;
      if (deMas > 0) {
        oAnotar(
          v,
          new ErrorUsuario(
            'La seña es más de lo que se puede usar ahora.',
            'Si se lleva una parte, la seña queda para las prendas que siguen reservadas.',
          ),
          'Se usó más seña de la que correspondía a lo que se llevó.',
          deMas - antes,
        );
      }
      return senaId;
    },
  },

  sena_encargo: {
    usar(v, { fecha }, { importeCentavos: importe, datos }) {
      const encargoId = idDe(datos.refId);
      const encargo = fila<{ estado: string }>(
        v.db,
        sql`SELECT estado FROM encargos WHERE id = ${encargoId} AND activo = 1`,
      );
      // A missing, deleted or delivered order has no deposit to offer. If it goes on, the payment
      // points to the delivered one, or to nothing when there is no active row, and the order
      // isn't touched.
      if (!encargo || encargo.estado === 'entregado') {
        oAnotar(
          v,
          new ErrorUsuario('Ese encargo ya se entregó.'),
          'Se cobró con la seña de un encargo que ya estaba entregado.',
          importe,
        );
        return encargo ? encargoId : null;
      }
      const disponible = senaDelEncargo(v.db, encargoId);
      controlarSena(v, datos, disponible, disponible - importe, 'Encargos → Cerrados');
      // With 6000 available and a payment of 7500, the 1500 of difference is what gets noted. Zero
      // or less means that the deposit covers it.
      const deMas = importe - disponible;
      if (deMas > 0) {
        oAnotar(
          v,
          new ErrorUsuario('La seña es más de lo que dejó el cliente.'),
          'Se usó más seña de la que había dejado el cliente en el encargo.',
          deMas,
        );
      }
      // Delivered at the sale's own instant, which for one made without connection may be earlier
      // than now. From here on, another payment from the same order in this sale would meet the
      // branch above.
      marcarEncargo(v.db, encargoId, 'entregado', fecha);
      return encargoId;
    },
  },

  tienda: {
    controlar({ opciones }) {
      if (!opciones.desdeTienda) throw noHabilitado();
    },
    // There is nothing to do here and no row to point to.
    usar: () => null,
  },

  usado: {
    controlar(v, datos) {
      if (!v.funciones.has('bici_usada')) throw noHabilitado();
      // A supervisor who agreed to the prices was told of no bike.
      if (!v.puedeAnular && !v.opciones.desdeTienda) {
        throw new ErrorUsuario('No tenés permiso para tomar una bici usada.', PEDILE_VENTAS, 403);
      }
      // The result is dropped: it runs here so that wrong data stops the sale before anything is
      // written. `usar` calls it again to get the values.
      v.vecinos.usadas.validarUsada(datos.usado);
    },
    usar(v, { id: ventaId, numero, clienteId }, { importeCentavos: valorCentavos, datos }) {
      const usada = v.vecinos.usadas.validarUsada(datos.usado);
      const toma = { ventaId, numero, clienteId, usada, valorCentavos };
      return v.vecinos.usadas.tomarBiciUsada(v.db, toma, v.usuarioId, v.funciones);
    },
  },

  plan: {
    controlar(v, datos) {
      if (!v.funciones.has('cuotas_propias')) throw noHabilitado();
      // Looks just at whether a customer was given; `usar` checks that the customer exists and is
      // active.
      if (!idOpcional(datos.refId)) throw faltaQuienPaga();
      v.vecinos.planes.validarPlanVenta(datos.plan, diaDe(v.opciones.fecha));
    },
    usar(v, { id: ventaId, fecha }, { importeCentavos: capitalCentavos, datos }) {
      const clienteId = idDe(datos.refId);
      if (dato(v.db, sql`SELECT 1 FROM clientes WHERE id = ${clienteId} AND activo = 1`) === undefined) {
        throw faltaQuienPaga();
      }
      // Validated again, now with the day of the booked sale, because the check before writing may
      // have had no date and then took today's.
      const plan = v.vecinos.planes.validarPlanVenta(datos.plan, diaDe(fecha));
      return v.vecinos.planes.crearPlanVenta(v.db, {
        ventaId,
        clienteId,
        capitalCentavos,
        datos: plan,
        fecha,
      });
    },
  },
};

/**
 * What was paid at another till since this one read the deposit must not be charged again. Where it was already, `sobra`
 * is what the sale leaves of the deposit, which goes back to the customer on that screen.
 */
function controlarSena(
  { opciones, diferencias }: VentaEnCurso,
  { saldoMostradoCentavos }: Campos,
  disponible: number,
  sobra: number,
  pantalla: string,
): void {
  // Without a balance shown to the customer there is nothing to compare, and so nothing to give
  // back.
  if (opciones.sinConexion) {
    if (estaVacio(saldoMostradoCentavos)) return;
    // The smaller of what this sale leaves and what the deposit grew since it was shown. Shown
    // 5000, now 8000: paying 6000 leaves 2000, and min(2000, 3000) gives back 2000; paying 4000
    // leaves 4000, and just the 3000 of growth goes back, since the customer knew about the rest.
    const importe = Math.min(sobra, disponible - centavosDe(saldoMostradoCentavos));
    const detalle = `El cliente había dejado más seña en otra caja. Devolvele lo que sobró desde ${pantalla}.`;
    if (importe > 0) diferencias.push({ detalle, importe });
    return;
  }
  const ahora = `La seña que dejó el cliente ahora es de ${formatearImporte(disponible)}.`;
  controlarMostrado(saldoMostradoCentavos, disponible, ahora);
}

export const noHabilitado = () => new ErrorUsuario('Ese medio de pago no está habilitado.');
const faltaQuienPaga = () => new ErrorUsuario('Elegí el cliente que paga en cuotas.');

/** The customer's account is for whoever handles it; the insurer and a wholesale customer are charged by their papers. */
export function controlarPermisoFiar(v: VentaEnCurso, datos: Campos): void {
  // Selling on credit asks for 'ver'; going over the limit, in `usar`, asks for 'editar'.
  const clienteId = idOpcional(datos.refId);
  if (v.opciones.sinConexion || puedeFiar(v, 'ver')) return;
  // The null check matters: without it, a payment with no customer could match an order that has
  // none.
  if (clienteId !== null && clienteId === v.pedido?.cliente_id) return;
  if (esAseguradoraDeOrden(v.db, v.ordenId, clienteId)) return;
  throw new ErrorUsuario(
    'No tenés permiso para fiar.',
    'Pedile al dueño que te habilite "Fiado" o "Cuenta corriente".',
    403,
  );
}

function puedeFiar({ permisos }: VentaEnCurso, nivel: 'ver' | 'editar'): boolean {
  return alcanza(permisos.fiado, nivel) || alcanza(permisos.cuenta_corriente, nivel);
}

function esAseguradoraDeOrden(db: Base, ordenId: number | null, clienteId: number | null): boolean {
  // Without a work order or a customer there is no insurer to compare, so it answers without a
  // query.
  if (ordenId === null || clienteId === null) return false;
  const orden = sql`SELECT 1 FROM ordenes_trabajo WHERE id = ${ordenId} AND aseguradora_id = ${clienteId}`;
  return dato(db, orden) !== undefined;
}

/** How much of each deposit the sale may use: what is beyond the garments that stay reserved. */
export function senasQueRetira(db: Base, renglones: readonly Renglon[]): VentaAnotada['senas'] {
  // A line that picks up no layaway has no `senaItem` and drops out here.
  const items = renglones.flatMap((r) => r.senaItem ?? []);
  const llevadas = items.map((i) => i.id);
  // Several garments of one deposit give the same entry again, which replaces the equal one before
  // it, so the deposit isn't counted twice.
  return new Map(
    items.map(({ senaId }) => {
      const disponible = Math.max(0, senaDisponible(db, senaId));
      // With 10000 available and garments worth 7000 staying reserved, the sale may use 3000. If
      // what stays is worth more than the deposit, it may use nothing.
      const usable = Math.max(0, disponible - valorQueQueda(db, senaId, llevadas));
      return [senaId, { disponible, usable, usada: 0 }];
    }),
  );
}

/** The customer paid with it while nobody could check: the shop takes what there is and notes the rest. */
function usarLoQueQuede(v: VentaEnCurso, codigo: string, importe: number): number | null {
  const vale = fila<{ id: number; saldo: number; activo: 0 | 1 }>(
    v.db,
    sql`SELECT id, saldo_centavos AS saldo, activo FROM vales WHERE codigo = ${normalizarCodigoVale(codigo)}`,
  );
  // A voucher that is missing or annulled gives 0. With a balance of 3000 and a payment of 5000,
  // it takes 3000 and the other 2000 goes to `diferencias` below.
  const usado = vale?.activo ? Math.min(vale.saldo, importe) : 0;
  if (vale && usado > 0) {
    ejecutar(v.db, sql`UPDATE vales SET saldo_centavos = saldo_centavos - ${usado} WHERE id = ${vale.id}`);
  }
  if (usado < importe) {
    const escrito = codigo.toUpperCase();
    const detalle = !vale
      ? `El vale ${escrito} no existe en la PC principal.`
      : !vale.activo
        ? `El vale ${escrito} estaba anulado.`
        : `Al vale ${escrito} no le alcanzaba el saldo (se usó en otra caja).`;
    v.diferencias.push({ detalle, importe: importe - usado });
  }
  // The payment points to the voucher even when it was annulled or empty, so that the link isn't
  // lost.
  return vale?.id ?? null;
}

/** One that was deleted stays as it is: that is how its deletion can be undone. */
export function marcarEncargo(
  db: Base,
  id: number,
  estado: 'entregado' | 'avisado',
  instante = new Date().toISOString(),
): void {
  // Without an active row it changes nothing and raises no error. It leaves no log entry, unlike
  // `cambiarEstadoEncargo`.
  ejecutar(
    db,
    sql`UPDATE encargos SET estado = ${estado}, actualizado = ${instante} WHERE id = ${id} AND activo = 1`,
  );
}

function existe(db: Base, senaId: number): boolean {
  return dato(db, sql`SELECT 1 FROM senas WHERE id = ${senaId}`) !== undefined;
}

/**
 * Takes the day through `fechaLocalISO` instead of cutting the text: an instant at 01:00 UTC still
 * belongs to the evening before in a place at UTC-3.
 */
function diaDe(instante = new Date().toISOString()): string {
  return fechaLocalISO(new Date(instante));
}
