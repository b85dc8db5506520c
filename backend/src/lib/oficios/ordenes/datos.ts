/*
 * Turns the body of an order request into checked values, with problems thrown as ErrorUsuario.
 * The header and the claim are read field by field. Lines go one at a time through leerRenglon,
 * which sends those with a variant id to delCatalogo and the others to deTextoLibre; leerRenglones
 * then checks the list as a whole. The database is consulted for insurers, variants, subscriptions
 * and today's prices, while storing the result is left to the caller.
 */
import { enMayuscula } from '#shared/formato.ts';
import { IMPORTE_MAXIMO, KM_MAXIMO } from '#shared/limites.ts';
import { etiquetaVariante } from '#shared/productos.ts';
import { sumarPor } from '#shared/tablas.ts';
import { ACCIONES, LARGO_RENGLON, type Tamano } from '#shared/vehiculos.ts';
import { totalRenglon } from '#shared/ventas.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, fila, sql } from '../../../db/sql.ts';
import {
  CANTIDADES,
  type Campos,
  campos,
  enteroOpcional,
  estaVacio,
  fechaOpcional,
  idOpcional,
  leerCantidad,
  leerEntero,
  leerImporte,
  listaDe,
  mayusculasOpcional,
  textoOpcional,
} from '../../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';
import { controlarLavadosPedidos, validarAbonoEnOrden } from '../abonos.ts';
import { precioDeHoy } from '../estetica.ts';
import type { Pieza, RenglonOrden } from './ficha.ts';

/** What a request says of an order, checked. The header and the claim come out as their columns. */

export function datosCabecera(datos: Campos) {
  return {
    km: enteroOpcional(datos.km, 'los kilómetros', KM_MAXIMO),
    pedido: textoOpcional(datos.pedido, 500),
    observaciones: textoOpcional(datos.observaciones, 500),
    prometido: fechaOpcional(datos.prometido, 'la fecha prometida'),
    diagnostico: textoOpcional(datos.diagnostico, 1000),
  };
}

/**
 * The omitted fields are worked out when a stored line is read back, so a line from a request
 * cannot set them.
 */
export type RenglonLeido = Omit<
  RenglonOrden,
  'id' | 'productoId' | 'llevaStock' | 'unidad' | 'totalCentavos'
>;

/** Whose the lines are. */
export interface ParaQuien {
  /**
   * Handed to precioDeHoy when a catalogue line comes without a price.
   */
  tamano: Tamano | null;
  clienteId: number;
  ordenId: number;
}

export function leerRenglones(db: Base, valor: unknown, para: ParaQuien): RenglonLeido[] {
  // Checked before the loop, since a catalogue line costs at least one query. Exactly 200 lines
  // still pass.
  if (Array.isArray(valor) && valor.length > 200)
    throw new ErrorUsuario('La orden tiene demasiados renglones.');
  const renglones = listaDe(valor).map((indicado) => leerRenglon(db, indicado, para));
  // Lines that are acceptable one by one can still add up to more than IMPORTE_MAXIMO. Parts
  // brought by the customer and lines on a subscription already carry price 0 here.
  const total = sumarPor(renglones, (r) => totalRenglon(r.precioCentavos, r.cantidad));
  if (total > IMPORTE_MAXIMO) throw new ErrorUsuario(REVISAR_PRECIOS);
  // Needs the finished list, because it looks at the lines together and not one at a time.
  controlarLavadosPedidos(db, renglones, para.ordenId);
  return renglones;
}

export function leerSiniestro(db: Base, valor: unknown) {
  const datos = campos(valor);
  const aseguradoraId = idOpcional(datos.aseguradoraId);
  // Leaving the insurer out is fine and gives null. An id that is given must belong to a client
  // that is still active.
  if (
    aseguradoraId !== null &&
    !dato(db, sql`SELECT 1 FROM clientes WHERE id = ${aseguradoraId} AND activo = 1`)
  ) {
    throw new ErrorUsuario('No encontramos esa aseguradora.', 'Elegila de nuevo.');
  }
  // A missing excess counts as 0, and the upper bound is in cents: 10,000,000,000 cents are
  // 100,000,000 in whole money.
  const franquicia = leerEntero(datos.franquiciaCentavos ?? 0, [0, 10_000_000_000], 'Revisá la franquicia.');
  return {
    aseguradora_id: aseguradoraId,
    franquicia_centavos: franquicia,
    siniestro: mayusculasOpcional(datos.numero, 40),
    perito: mayusculasOpcional(datos.perito, 80),
    inspeccion: fechaOpcional(datos.inspeccion, 'la fecha de la inspección'),
  };
}

/**
 * A row without a panel name is dropped by the flatMap instead of being refused, so blank rows of
 * a form do no harm. The limit of 60 counts the rows as sent, blank ones included.
 */
export function leerPiezas(valor: unknown): Omit<Pieza, 'id'>[] {
  if (Array.isArray(valor) && valor.length > 60) throw new ErrorUsuario('La orden tiene demasiadas piezas.');
  return listaDe(valor).flatMap((indicada) => {
    const pieza = textoOpcional(indicada.pieza, 80);
    // An action that is missing or not in ACCIONES becomes 'reparar' and raises no error.
    const accion = ACCIONES.find((a) => a === indicada.accion) ?? 'reparar';
    // The action 'pintar' forces the flag: accion 'pintar' with pintar false comes out as pintar
    // true, while 'reparar' keeps what the request says.
    return pieza
      ? { pieza: enMayuscula(pieza), accion, pintar: accion === 'pintar' || indicada.pintar === true }
      : [];
  });
}

const REVISAR_PRECIOS = 'Revisá los precios de la orden.';

/** What every line says, whatever its kind. */
interface Escrito {
  /**
   * null when nothing was written: a catalogue line then takes the product's label, and a free
   * text line is refused.
   */
  descripcion: string | null;
  cantidad: number;
  /**
   * null means that no price was given, which is not the same as a written 0.
   */
  precioCentavos: number | null;
  mecanico: string | null;
  /**
   * Only a literal true in the request sets it; a 1 or the text "true" does not.
   */
  delCliente: boolean;
}

/**
 * Reads what both kinds of line share, then lets the variant id choose the kind. A missing
 * quantity counts as 1.
 */
function leerRenglon(db: Base, indicado: Campos, para: ParaQuien): RenglonLeido {
  const cantidad = leerCantidad(indicado.cantidad ?? 1, CANTIDADES, 'Revisá las cantidades de la orden.');
  const precioCentavos = estaVacio(indicado.precioCentavos)
    ? null
    : leerImporte(indicado.precioCentavos, 0, REVISAR_PRECIOS);
  const escrito = {
    descripcion: textoOpcional(indicado.descripcion, LARGO_RENGLON),
    cantidad,
    precioCentavos,
    mecanico: mayusculasOpcional(indicado.mecanico, 60),
    delCliente: indicado.delCliente === true,
  };
  const varianteId = idOpcional(indicado.varianteId);
  // The subscription is read for catalogue lines only; on a line of free text an abonoId in the
  // request is ignored.
  return varianteId === null
    ? deTextoLibre(escrito)
    : delCatalogo(db, escrito, varianteId, idOpcional(indicado.abonoId), para);
}

function delCatalogo(
  db: Base,
  escrito: Escrito,
  varianteId: number,
  abonoId: number | null,
  para: ParaQuien,
): RenglonLeido {
  const articulo = fila<{
    nombre: string;
    talle: string | null;
    color: string | null;
    unidad: string;
    controlaStock: 0 | 1;
  }>(
    db,
    sql`SELECT p.nombre, v.talle, v.color, p.unidad, p.controla_stock AS controlaStock
        FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE v.id = ${varianteId}`,
  );
  if (!articulo) throw noEncontrado('uno de los {productos} de la orden');
  const { nombre, talle, color } = articulo;
  // Goods counted in 'u' go in whole numbers: 1.5 is refused here, but passes for a product with
  // another unit.
  if (articulo.unidad === 'u' && !Number.isInteger(escrito.cantidad))
    throw new ErrorUsuario(`${nombre} va sin decimales.`);
  // Must pass before the price is dropped to 0 below, as naming a subscription is enough to make
  // the line free.
  if (abonoId !== null) validarAbonoEnOrden(db, abonoId, varianteId, para.clienteId);
  const sinCargo = escrito.delCliente || abonoId !== null;
  // The price is settled in this order: 0 if the line is free of charge, the written price,
  // today's price, and 0 when there is none. A written 0 stays 0, because ?? skips only null. The
  // built label is cut to LARGO_RENGLON, as it never went through the length limit set on a
  // written description.
  return {
    ...escrito,
    tipo: articulo.controlaStock ? 'articulo' : 'trabajo',
    varianteId,
    descripcion: escrito.descripcion ?? etiquetaVariante(nombre, talle, color).slice(0, LARGO_RENGLON),
    precioCentavos: sinCargo ? 0 : (escrito.precioCentavos ?? precioDeHoy(db, varianteId, para.tamano) ?? 0),
    abonoId,
  };
}

function deTextoLibre(escrito: Escrito): RenglonLeido {
  const { descripcion, delCliente } = escrito;
  if (descripcion === null) {
    throw new ErrorUsuario('Escribí qué trabajo se hizo.', 'Por ejemplo "Cambio de pastillas de freno".');
  }
  const precioCentavos = delCliente ? 0 : escrito.precioCentavos;
  // A written price of 0 is accepted; only a missing one is refused, since there is no catalogue
  // to take it from.
  if (precioCentavos === null) throw new ErrorUsuario(`Escribí el precio de "${descripcion}".`);
  // There is no product to tell goods from labour, so what the customer brought counts as a part
  // and the rest as a job.
  const tipo = delCliente ? 'articulo' : 'trabajo';
  return { ...escrito, tipo, varianteId: null, descripcion, precioCentavos, abonoId: null };
}
