/*
 * Measures selling and what is looked up afterwards: registering a sale, searching the history,
 * the questions asked at the counter, and papers such as quotes and vouchers. The short timings
 * set real calls against floors that only read or copy the same kind of rows. The longer jobs go
 * through the owner's requests, and the data they need is looked up or written while the list of
 * jobs is being built, before any of them runs.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { dato, sql, transaccion } from '#servidor/db/sql.ts';
import { funcionesDe } from '#servidor/lib/nucleo/funciones.ts';
import { registrarVentaDeCaja } from '#servidor/lib/ventas/deCaja.ts';
import { guardarEncargo } from '#servidor/lib/ventas/encargos.ts';
import { listarVentas } from '#servidor/lib/ventas/ficha.ts';
import { crearPresupuesto } from '#servidor/lib/ventas/presupuestos.ts';
import { crearSena } from '#servidor/lib/ventas/senas.ts';
import { emitirVale } from '#servidor/lib/ventas/vales.ts';
import { dentroDe } from '#shared/formato.ts';
import type { Rubro } from '#shared/rubros.ts';
import type { Ala, Dueno, Medida, Tarea } from '../ala.ts';
import { canastos, copiarFilas, duenoDe, filasDe, supermercado } from '../comun.ts';

export const VENTAS: Ala = {
  local: supermercado,
  tiempos,
  // Built in this order, so the counts and ids that the first two look up are read before papeles
  // writes its 300 papers of each kind.
  tareas: (db, dueno) => [...historial(db, dueno), ...mostrador(db, dueno), ...papeles(db, dueno)],
};

function tiempos(db: Base): Medida[] {
  const dueno = duenoDe(db);
  const canasto = canastos(db);
  const vender = (vez: number) => registrarVentaDeCaja(db, { items: canasto(vez) }, dueno, undefined);
  // Sold outside the timing, as the model that the floor of registering copies again and again.
  const { id: ventaId } = vender(0);
  // Fixed once, so that the floor only fetches these rows and does not work out which ones belong
  // on the page.
  const pagina = listarVentas(db).map((v) => v.id);
  const [venta, renglones, pagos] = [
    filasDe(db, 'ventas'),
    filasDe(db, 'venta_items', 'venta_id'),
    filasDe(db, 'venta_pagos', 'venta_id'),
  ];
  return [
    {
      que: 'Registrar una venta de cinco renglones',
      veces: 300,
      hacer: vender,
      piso: copiarVenta(db, ventaId),
    },
    {
      que: 'Una página de ventas',
      veces: 50,
      hacer: () => listarVentas(db),
      piso: () => [venta(pagina), renglones(pagina), pagos(pagina)],
    },
  ];
}

/** Writes the rows of a sale again, and its stock and its invoice if it has one, in one transaction. */
export function copiarVenta(db: Base, id: number): () => void {
  const copiar = (tabla: string, donde: string) => copiarFilas(db, tabla, donde);
  const venta = copiar('ventas', `id = ${id}`);
  const items = copiar('venta_items', `venta_id = ${id}`);
  const pagos = copiar('venta_pagos', `venta_id = ${id}`);
  // Stock movements are found by the text in referencia, venta:12 for sale 12, which is why their
  // copy is given a new text and not a venta_id.
  const movimientos = copiar('movimientos_stock', `referencia = 'venta:${id}'`);
  const facturas = copiar('comprobantes', `venta_id = ${id}`);
  const pedidas = copiar(
    'auditoria',
    `entidad = 'comprobante' AND entidad_id IN (SELECT id FROM comprobantes WHERE venta_id = ${id})`,
  );
  // One entry per line of the sale, repeats included, so a variant on two lines is lowered twice,
  // each time by 1 whatever the quantity.
  const variantes = db.prepare(`SELECT variante_id FROM venta_items WHERE venta_id = ${id}`).pluck().all();
  const bajar = db.prepare('UPDATE variantes SET stock = stock - 1 WHERE id = ?');
  const ultimo = db.prepare('SELECT MAX(numero) FROM ventas').pluck();
  return db.transaction(() => {
    // The sale goes first because its new id ties the other rows to it. The number is read anew on
    // each run, so after 840 come 841 and 842 and no two copies share one.
    const [venta_id] = venta({ numero: Number(ultimo.get()) + 1 });
    items({ venta_id });
    pagos({ venta_id });
    facturas({ venta_id });
    pedidas({});
    movimientos({ referencia: `venta:${venta_id}` });
    for (const variante of variantes) bajar.run(variante);
  });
}

function historial(db: Base, dueno: Dueno): Tarea[] {
  // MIN passes over sales without a customer, so the searches by customer ask for one who has
  // bought.
  const cliente = dato<number>(db, sql`SELECT MIN(cliente_id) FROM ventas`);
  // Counted at fifty to a page, to land on the last one: 1,001 sales give page 21.
  const paginas = Math.ceil((dato<number>(db, sql`SELECT COUNT(*) FROM ventas`) ?? 0) / 50);
  const buscar = (como: string, query: string): Tarea => ({
    que: `El historial de ventas ${como}`,
    hacer: () => dueno.get(`/ventas/buscar?${query}`, 'ventas'),
  });
  return [
    buscar('entero', ''),
    buscar('por una palabra común', 'q=leche'),
    buscar('por una letra', 'q=a'),
    buscar('por una palabra en un mes', `q=leche&desde=${dentroDe(-30)}`),
    buscar('por número', 'q=7'),
    buscar('por cliente', `clienteId=${cliente}`),
    buscar('por cliente y palabra', `clienteId=${cliente}&q=a`),
    buscar('por quién vendió', `usuarioId=${dueno.id}`),
    buscar('por medio de pago', 'medio=efectivo'),
    buscar('por importe', 'minimoCentavos=100000&maximoCentavos=5000000'),
    buscar('anuladas', 'estado=anuladas'),
    buscar('sin factura', 'factura=sin'),
    buscar('en orden de cliente', 'orden=cliente'),
    buscar('en su última página por total', `orden=total&pagina=${paginas}`),
    { que: 'Quiénes vendieron', hacer: () => dueno.get('/ventas/vendedores') },
    { que: 'Exportar las ventas de una palabra común', hacer: () => dueno.get('/ventas/exportar?q=leche') },
    { que: 'Exportar todas las ventas', hacer: () => dueno.get('/ventas/exportar?orden=total') },
  ];
}

function mostrador(db: Base, dueno: Dueno): Tarea[] {
  // The newest line among closed sales with something paid on account, so that there is a debt to
  // work out.
  const fiado = dato<number>(
    db,
    sql`SELECT MAX(i.id) FROM venta_pagos p JOIN venta_items i ON i.venta_id = p.venta_id
        JOIN ventas v ON v.id = p.venta_id AND v.estado = 'cerrada' WHERE p.medio = 'cuenta' AND p.importe_centavos > 0`,
  );
  return [
    { que: 'Las últimas 500 ventas', hacer: () => dueno.get('/ventas?limite=500') },
    { que: 'Los más vendidos del mes', hacer: () => dueno.get('/ventas/mas-vendidos') },
    {
      que: 'Lo que se debe de algo que vuelve',
      hacer: () => dueno.get(`/ventas/deudas?items=${fiado}&valores=1000000&importe=1000000`),
    },
    { que: 'Los más vendidos de 90 días', hacer: () => dueno.get('/ventas/mas-vendidos?dias=90') },
  ];
}

function papeles(db: Base, dueno: Dueno): Tarea[] {
  llenarPapeles(db, dueno.id);
  // A job without a trade is measured under the shop's own; for one with ropa or ferreteria,
  // medirEsperas changes the shop to it first.
  const verYExportar = (cuales: string, camino: string, rubro?: Rubro): Tarea[] => [
    { que: `Ver ${cuales}`, rubro, hacer: () => dueno.get(camino) },
    { que: `Exportar ${cuales}`, rubro, hacer: () => dueno.get(`${camino}/exportar`) },
  ];
  return [
    ...verYExportar('las promociones', '/promociones'),
    ...verYExportar('los presupuestos', '/presupuestos'),
    ...verYExportar('los apartados', '/senas', 'ropa'),
    ...verYExportar('los vales', '/vales', 'ropa'),
    ...verYExportar('los encargos', '/encargos', 'ferreteria'),
  ];
}

/** As many of each as its list shows. */
function llenarPapeles(db: Base, autorId: number): void {
  const canasto = canastos(db);
  // The functions of both trades together, whatever the shop's own is, because a single loop
  // writes papers that are later looked at under different trades.
  const funciones = new Set([...funcionesDe('ropa'), ...funcionesDe('ferreteria')]);
  transaccion(db, () => {
    for (let vez = 0; vez < 300; vez++) {
      // The items are copied with one fixed price per unit. The four calls below share these data,
      // and all but the first add fields of their own.
      const items = canasto(vez).map((item) => ({ ...item, precioUnitarioCentavos: 100_000 }));
      const datos = { cliente: 'Marta Ledesma', dias: 15, items, medio: 'efectivo' };
      crearPresupuesto(db, datos, autorId, true);
      crearSena(db, funciones, { ...datos, senaCentavos: 100 }, autorId);
      emitirVale(db, funciones, { ...datos, tipo: 'regalo', importeCentavos: 100_000 }, autorId);
      guardarEncargo(db, null, { ...datos, descripcion: 'Una garrafa de 10 kg' }, autorId, funciones);
    }
  });
}
