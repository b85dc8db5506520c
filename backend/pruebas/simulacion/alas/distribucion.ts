/*
 * Exercises a distributor's work: orders from authorisation to delivery, route sheets and the
 * settling of their stops, cheques, returnable containers, works and delivery notes. Steps find
 * their subject among recent records, usually one in a fitting state and now and then another, so
 * that requests the shop should refuse are tried as well. Whatever one step leaves in the database
 * is material for the next, including the ones that cancel or undo. The queries at the end look
 * for records that contradict each other after any such sequence.
 */
import assert from 'node:assert/strict';
import { columna, fila, type Sql, sql, transaccion } from '#servidor/db/sql.ts';
import { crearListaPrecio } from '#servidor/lib/catalogo/catalogos.ts';
import { modificarProducto } from '#servidor/lib/catalogo/productos/guardar.ts';
import { registrarPagoCliente } from '#servidor/lib/clientes/cuenta.ts';
import { cambiarCliente } from '#servidor/lib/clientes/guardar.ts';
import { cambiarEstadoCheque } from '#servidor/lib/distribucion/cheques.ts';
import { anotarEnvases, asignarEnvase, guardarEnvase } from '#servidor/lib/distribucion/envases.ts';
import { anularRemito, entregarObra, obtenerObra } from '#servidor/lib/distribucion/obras.ts';
import { entregarPedido } from '#servidor/lib/distribucion/pedidos/entregar.ts';
import { leerPedido } from '#servidor/lib/distribucion/pedidos/ficha.ts';
import {
  autorizarPedido,
  cancelarPedido,
  guardarPedido,
} from '#servidor/lib/distribucion/pedidos/guardar.ts';
import { cambiarEtapaPedido, prepararPedidos } from '#servidor/lib/distribucion/pedidos/preparar.ts';
import { guardarInformeChofer } from '#servidor/lib/distribucion/preventa/informes.ts';
import { crearRemitoVenta } from '#servidor/lib/distribucion/remitos.ts';
import { obtenerHoja } from '#servidor/lib/distribucion/reparto/ficha.ts';
import { anularHoja, cerrarCarga, guardarHoja } from '#servidor/lib/distribucion/reparto/hojas.ts';
import {
  cerrarRendicion,
  confirmarInformeChofer,
  rendirParada,
  verCorreccion,
} from '#servidor/lib/distribucion/reparto/rendicion.ts';
import { deshacer } from '#servidor/lib/nucleo/auditoria.ts';
import { type Campos, idDe } from '#servidor/lib/nucleo/entrada.ts';
import { anularVenta } from '#servidor/lib/ventas/anular.ts';
import { configVentas } from '#servidor/lib/ventas/configVentas.ts';
import { canceladoDe, devueltoDe, preciosEnLista } from '#servidor/lib/ventas/renglones.ts';
import { MOTIVOS_DEVOLUCION } from '#shared/distribuidora.ts';
import { AUTOR, TODAS } from '../../catalogo.ts';
import { DUENO, vender } from '../../ventas.ts';
import type { Ala, Tienda } from '../ala.ts';
import { conVuelta } from '../conVuelta.ts';
import {
  cantidad,
  clientes,
  clientesActivos,
  ids,
  importe,
  productos,
  renglonQueSigue,
  type Uno,
  ultimoId,
  ultimos,
  unaDeCada,
  variantes,
} from '../elegir.ts';
import { comoFerreteria } from './listas.ts';
import { celularDe } from './preventa.ts';

/**
 * For calls that want the person with their permissions; those that only record who did it get the
 * id alone.
 */
const JEFA = { id: AUTOR, esDueno: true, permisos: DUENO };

/** Each later than the one before: a person notes no two things in the same millisecond. */
let anotado = 0;
/**
 * Keeps the last time given and moves at least one millisecond past it: two calls at 5000 give
 * 5000 and 5001. Reports from the phone carry this time, so two of them never tie.
 */
const alRato = () => new Date((anotado = Math.max(Date.now(), anotado + 1))).toISOString();

/** Mostly one that the step can go on with. */
const alguno = ({ db, uno }: Tienda, tabla: Sql, sirve: Sql) =>
  uno(ultimos(db, unaDeCada(uno, 6) ? tabla : sql`${tabla} WHERE ${sirve}`, 6));
/**
 * The default leaves out orders on the street, delivered or cancelled. The condition is joined
 * with AND, so one that contains OR needs its own parentheses, as in the step for route sheets.
 * The occasional unfiltered pick skips `activo` too, and callers must expect an order in any
 * state.
 */
const pedido = (t: Tienda, sirve = sql`estado IN ('espera', 'armar', 'preparado', 'retira')`) =>
  alguno(t, sql`pedidos`, sql`activo = 1 AND ${sirve}`);
const hoja = (t: Tienda, estado: string) =>
  alguno(t, sql`hojas_ruta`, sql`activo = 1 AND estado = ${estado}`);

/** Sales of orders and works, and those in which something of them came back. */
const SUS_VENTAS = sql`(
  SELECT v.id FROM ventas v WHERE v.pedido_id IS NOT NULL UNION SELECT venta_id FROM obras)`;

/**
 * The audit entries that the undoing step may pick. A new kind of operation isn't undone by this
 * wing until its entity is listed here.
 */
const ENTIDADES = sql`(
  'pedido', 'pedidos_preparados', 'hoja_ruta', 'rendicion_parada', 'hoja_rendida', 'cheque', 'remito', 'envase',
  'envases_cliente', 'producto_envase', 'cuenta_pago', 'venta_anulada')`;

/** Of a collection `c`. */
const DEVUELTO = sql`EXISTS (
  SELECT 1 FROM auditoria
  WHERE entidad = 'cobro_devuelto' AND entidad_id = c.id AND accion = 'crear' AND deshecha_por IS NULL)`;

/**
 * In `invariantes`, a query lists the records that break its rule, so an empty result is the good
 * one. Many compare two conditions with <>, which SQLite evaluates to 1 or 0, so a row appears
 * when exactly one holds: an open order that already has a sale gives 1 <> 0. IS NOT takes the
 * place of <> where a side may be null, since a comparison with null would drop the row unnoticed:
 * a closed sale pointing to an order whose `venta_id` is null must still be listed.
 */
export const DISTRIBUCION: Ala = {
  preparar(db) {
    // Steps below pick a list that isn't the main one, so at least one has to exist.
    crearListaPrecio(db, 'Mayorista');
  },

  pasos: [
    {
      nombre: 'anotar o cambiar un pedido',
      peso: 6,
      hacer(t) {
        const { db, uno } = t;
        const datos = {
          clienteId: uno(clientesActivos(db)),
          items: renglones(t),
          autorizar: uno([true, true, false]),
        };
        // A null id makes a new order; otherwise an existing one gets these customer and lines in
        // place of its own.
        guardarPedido(db, unaDeCada(uno, 5) ? pedido(t) : null, datos, JEFA);
      },
    },
    {
      nombre: 'pedir para quien tiene su lista de precios',
      peso: 1,
      // Price, customer and order belong together: if the order is refused or the assertion fails,
      // neither the new list price nor the customer's change of list stays.
      hacer: ({ db, uno }) =>
        transaccion(db, () => {
          const [clienteId, varianteId] = [uno(clientesActivos(db)), uno(variantes(db))];
          // Prices are kept by product, while the order names a variant, so the product has to be
          // looked up first.
          const [productoId] = columna<number>(
            db,
            sql`SELECT producto_id FROM variantes WHERE id = ${varianteId}`,
          );
          const suya = uno(ids(db, sql`listas_precio WHERE principal = 0`));
          modificarProducto(db, productoId ?? 0, { precios: { [suya]: importe(uno) } }, AUTOR, TODAS);
          cambiarCliente(db, clienteId, { listaId: suya }, AUTOR);
          // Only then does the till charge by lists.
          const pedir = () => {
            // Read inside the function because it may run under `comoFerreteria`, where the lists
            // on offer can differ. If the customer's list isn't among them, the expected price is
            // the one for no list, even though the customer still has it assigned.
            const listaId = configVentas(db).listas.find(({ id }) => id === suya)?.id ?? null;
            // The line is sent without a price, so the one that comes back was chosen by the order
            // itself and can be compared.
            const [renglon] = guardarPedido(
              db,
              null,
              { clienteId, items: [{ varianteId, cantidad: 1 }] },
              JEFA,
            ).items;
            assert.equal(
              renglon?.precioCentavos,
              preciosEnLista(db, { listaId, variantes: [varianteId] })[varianteId],
            );
          };
          if (uno([true, false])) comoFerreteria(db, pedir);
          else pedir();
        }),
    },
    {
      nombre: 'autorizar un pedido',
      peso: 1,
      hacer: (t) => autorizarPedido(t.db, pedido(t, sql`estado = 'espera'`), {}, JEFA),
    },
    { nombre: 'cancelar un pedido', peso: 1, hacer: (t) => cancelarPedido(t.db, pedido(t), 'No va', AUTOR) },
    {
      nombre: 'preparar pedidos',
      peso: 5,
      hacer(t) {
        // Three draws can hit the same order, and the set leaves each once. The first is kept
        // apart because the quantities in `preparado` are keyed by line, and `partes` takes them
        // from that order only; the others go without quantities of their own.
        const [primero, ...otros] = new Set([1, 2, 3].map(() => pedido(t, sql`estado = 'armar'`)));
        prepararPedidos(t.db, { ids: [primero, ...otros], preparado: partes(t, idDe(primero)) }, JEFA);
      },
    },
    {
      nombre: 'pasar un pedido a otra etapa',
      peso: 1,
      hacer: (t) => cambiarEtapaPedido(t.db, pedido(t), t.uno(['retira', 'preparado', 'armar']), JEFA),
    },
    {
      nombre: 'entregar un pedido',
      peso: 1,
      hacer(t) {
        // Kept in a variable because the quantities must name lines of the same order that is
        // delivered; a second call to `pedido` could draw another.
        const id = pedido(t);
        entregarPedido(t.db, id, { cantidades: partes(t, id) }, JEFA, TODAS);
      },
    },
    {
      nombre: 'cobrar un pedido en la caja',
      peso: 1,
      hacer(t) {
        const { id, clienteId, items } = leerPedido(
          t.db,
          pedido(t, sql`estado IN ('retira', 'preparado', 'reparto')`),
        );
        // Sells the order's own lines and ties the sale to it by `pedidoId`, which is what the
        // invariants on orders and sales follow.
        vender(t.db, { pedidoId: id, clienteId, items });
      },
    },
    {
      nombre: 'armar o cambiar una hoja de ruta',
      peso: 3,
      hacer(t) {
        const id = unaDeCada(t.uno, 4) ? hoja(t, 'armando') : null;
        // Prepared orders that are free or already on this sheet. For a new sheet the id is null,
        // and since comparing with null is never true, only free orders fit. The same order may be
        // drawn more than once and is sent as often.
        const pedidos = [1, 2, 3].map(() =>
          pedido(t, sql`estado = 'preparado' AND (hoja_id IS NULL OR hoja_id = ${id})`),
        );
        // Now and then the sheet gets a driver's name and no orders at all, which also tries out a
        // change that doesn't mention them.
        guardarHoja(t.db, id, unaDeCada(t.uno, 6) ? { chofer: 'Tano' } : { pedidos, choferId: AUTOR }, AUTOR);
      },
    },
    { nombre: 'anular una hoja de ruta', peso: 1, hacer: (t) => anularHoja(t.db, hoja(t, 'armando'), AUTOR) },
    { nombre: 'cerrar una carga', peso: 2, hacer: (t) => cerrarCarga(t.db, hoja(t, 'armando'), JEFA, TODAS) },
    {
      // Step by step, few orders get as far as the street before something else happens to them.
      nombre: 'sacar pedidos a la calle en el momento',
      peso: 2,
      hacer(t) {
        const { db, uno } = t;
        // The whole way in one transaction, so a refusal at any point doesn't leave new orders
        // behind half prepared. The sequence matters: the orders are made as authorised, then
        // prepared, then put on a sheet, and only then is the load closed.
        transaccion(db, () => {
          const pedidos = [1, 2].map(() => {
            const clienteId = uno(clientesActivos(db));
            return guardarPedido(db, null, { clienteId, items: renglones(t), autorizar: true }, JEFA).id;
          });
          prepararPedidos(db, { ids: pedidos }, JEFA);
          cerrarCarga(db, guardarHoja(db, null, { pedidos, choferId: AUTOR }, AUTOR).id, JEFA, TODAS);
        });
      },
    },
    { nombre: 'rendir una parada', peso: 5, hacer: rendir },
    {
      nombre: 'rendir una parada y deshacerlo enseguida',
      peso: 1,
      hacer(t) {
        // Money taken from a customer who is switched off can't be given back as debt.
        const deBaja = ids(
          t.db,
          sql`pedidos WHERE estado = 'reparto' AND cliente_id IN (SELECT id FROM clientes WHERE activo = 0)`,
        );
        // Not tried at all while such an order is on the street, as the stop is drawn inside
        // `rendir` and might be that one. The undo takes the newest audit entry, so settling a
        // stop has to write its own entry last.
        if (deBaja.length === 0)
          t.idaYVuelta(
            () => rendir(t),
            () => deshacer(t.db, ultimoId(t.db, sql`auditoria`), AUTOR),
          );
      },
    },
    {
      nombre: 'confirmar lo que anotó un chofer',
      peso: 1,
      hacer(t) {
        // A stop that still waits to be settled. The first visit leaves the driver's report on it
        // and a later one can confirm that report, so this step needs to meet the same stop twice
        // to go all the way.
        const { hojaId, paradaId, datos } = paradaPorRendir(t);
        const informe = fila(
          t.db,
          sql`SELECT 1 FROM hoja_paradas WHERE id = ${paradaId} AND informe_chofer IS NOT NULL`,
        );
        if (informe) confirmarInformeChofer(t.db, hojaId, paradaId, JEFA, TODAS);
        else guardarInformeChofer(t.db, celularDe(t.db), { ...datos, hojaId, paradaId }, alRato());
      },
    },
    {
      nombre: 'corregir desde el celular una parada que ya se rindió',
      peso: 2,
      hacer(t) {
        // Stops with a result already, so the report can only propose a change to what was
        // settled.
        const { hojaId, paradaId, datos } = elegirParada(t, sql`resultado <> 'pendiente'`);
        // Reads the stop afresh on each call, since the assertions compare its state at different
        // moments.
        const laParada = () => obtenerHoja(t.db, hojaId).lista.find((p) => p.id === paradaId);
        const antes = laParada();
        let guardado = false;
        // Nothing moves until somebody decides.
        t.idaYVuelta(
          () => {
            guardado = guardarInformeChofer(t.db, celularDe(t.db), { ...datos, hojaId, paradaId }, alRato());
          },
          () => {},
        );
        const despues = laParada();
        const { informe, correccion, cajaContada } = despues ?? {};
        // The expected value is the earlier stop with these three fields taken from the later one.
        // Any other difference, such as a new result or other collections, means that the report
        // changed something before anybody accepted it.
        assert.deepEqual({ ...antes, informe, correccion, cajaContada }, despues);
        // Or it took the one before back.
        if (guardado) assert.ok(informe ?? correccion ?? antes?.correccion);
        // Reporting just what was settled must leave no correction waiting. A partial delivery is
        // left out because this report carries no `vuelven`, and so couldn't say which things came
        // back.
        if (despues && despues.resultado !== 'parcial' && unaDeCada(t.uno, 2)) {
          const { resultado, cobros } = despues;
          guardarInformeChofer(t.db, celularDe(t.db), { hojaId, paradaId, resultado, cobros }, alRato());
          assert.equal(laParada()?.correccion, null);
        }
        // Once the correction has been dealt with, the list that comes back must no longer show it
        // on this stop.
        if (unaDeCada(t.uno, 2))
          assert.equal(
            verCorreccion(t.db, hojaId, paradaId).lista.find((p) => p.correccion && p.id === paradaId),
            undefined,
          );
      },
    },
    {
      nombre: 'cerrar una rendición',
      peso: 1,
      hacer: (t) =>
        cerrarRendicion(t.db, hoja(t, 'en_calle'), { efectivoEntregadoCentavos: importe(t.uno) }, AUTOR),
    },
    conVuelta('cobrar con un cheque', 1, ({ db, uno }) =>
      registrarPagoCliente(db, TODAS, uno(clientes(db)), { medio: 'cheque', cheque: cheque(uno) }, AUTOR),
    ),
    conVuelta('anotar qué pasó con un cheque', 2, ({ db, uno }) => {
      const estado = uno(['depositado', 'cobrado', 'entregado', 'rechazado']);
      // Null stands for no supplier, which the shop may or may not accept depending on the state
      // asked for.
      const proveedorId = uno([null, ...ids(db, sql`proveedores`)]);
      // Every field is sent whatever the state, so a deposited cheque also arrives with a
      // destination and charges that may have nothing to do with it.
      const datos = {
        estado,
        proveedorId,
        destino: 'Flete',
        restarCuenta: uno([true, true, false]),
        gastosCentavos: uno([0, 99]),
      };
      // Among the last four only, so the same cheque goes through several changes instead of each
      // being touched once.
      cambiarEstadoCheque(db, uno(ultimos(db, sql`cheques`, 4)), datos, AUTOR);
    }),
    {
      nombre: 'anotar o cambiar un envase',
      peso: 1,
      hacer({ db, uno }) {
        // Two of the names differ only in capitals, to put the rule about unique names in use to
        // the test. Switching one off frees its name, and switching it on again may collide.
        const datos = { nombre: uno(['Cajón', 'CAJÓN', 'Bidón']), activo: uno([true, true, false]) };
        guardarEnvase(db, uno([null, ...ids(db, sql`envases`)]), datos, AUTOR);
      },
    },
    {
      nombre: 'ponerle envase a un artículo',
      peso: 1,
      hacer: ({ db, uno }) =>
        asignarEnvase(
          db,
          uno(productos(db)),
          { envaseId: uno([null, ...ids(db, sql`envases`)]), porUnidad: uno([1, 12]) },
          AUTOR,
        ),
    },
    {
      nombre: 'anotar envases de un cliente',
      peso: 1,
      hacer: (t) =>
        anotarEnvases(
          t.db,
          t.uno(clientes(t.db)),
          { tipo: t.uno(['devuelve', 'entrega', 'ajuste']), items: envases(t) },
          AUTOR,
        ),
    },
    {
      nombre: 'vender una obra',
      peso: 1,
      hacer: (t) => vender(t.db, { items: renglones(t), obra: { nombre: 'Casa' } }),
    },
    {
      nombre: 'entregar parte de una obra',
      peso: 2,
      hacer(t) {
        const { id, items } = obtenerObra(t.db, alguno(t, sql`obras`, sql`estado = 'abierta'`));
        // Nothing, one or all that is missing. One is also asked for when nothing is missing,
        // which would deliver more than was sold.
        const van = items.map((item) => ({ obraItemId: item.id, cantidad: t.uno([0, 1, item.falta]) }));
        // Sometimes each line is sent twice. With 7 missing and 7 asked for, the request adds up
        // to 14, although each line on its own would fit; the invariant on works compares the
        // delivered total with what was sold.
        entregarObra(t.db, id, { items: unaDeCada(t.uno, 5) ? [...van, ...van] : van }, AUTOR);
      },
    },
    {
      nombre: 'hacer el remito de una venta',
      peso: 1,
      hacer: ({ db, uno }) => crearRemitoVenta(db, uno(ultimos(db, sql`ventas`)), {}, AUTOR),
    },
    {
      nombre: 'anular un remito',
      peso: 1,
      hacer: ({ db, uno }) => anularRemito(db, uno(ultimos(db, sql`remitos`, 4)), AUTOR),
    },
    {
      nombre: 'devolver en la caja algo de un pedido o de una obra',
      peso: 2,
      hacer({ db, uno }) {
        // Lines that went out in sales of orders or works; the negative ones are returns and have
        // nothing to give back.
        const vigentes = sql`cantidad > 0 AND venta_id IN ${SUS_VENTAS}`;
        const renglon = renglonQueSigue(db, uno, {
          tabla: sql`venta_items`,
          vigentes,
          campo: 'devuelveItemId',
        });
        // One unit or the quantity of the line found. `sinEntregar` is drawn without looking at
        // whether the things had been handed over, so both kinds of return reach orders and works
        // in any state.
        vender(db, {
          items: [{ ...renglon, cantidad: uno([1, renglon.cantidad]), sinEntregar: uno([true, false]) }],
          reintegro: { medio: 'efectivo' },
        });
      },
    },
    {
      nombre: 'anular la venta de un pedido o de una obra',
      peso: 2,
      // The same fragment serves as a list after IN elsewhere and as the table to pick from here,
      // which is why it carries its own parentheses.
      hacer: ({ db, uno }) => anularVenta(db, uno(ultimos(db, SUS_VENTAS, 6)), '', AUTOR),
    },
    {
      nombre: 'deshacer algo de la distribución',
      peso: 5,
      hacer({ db, uno }) {
        // Entries that aren't undos themselves and haven't been undone yet.
        const enPie = sql`auditoria WHERE entidad IN ${ENTIDADES} AND accion <> 'deshacer' AND deshecha_por IS NULL`;
        // From the last two it mostly undoes something fresh; from the last fifteen it may reach
        // an entry on which later ones already depend, such as the preparation of an order that
        // has since gone out.
        deshacer(db, uno(ultimos(db, enPie, uno([2, 15]))), AUTOR);
      },
    },
  ],

  hay: {
    envases: sql`
      SELECT cliente_id || '/' || envase_id AS id, ROUND(SUM(cantidad), 3) AS cuanto FROM envase_movimientos
      WHERE activo = 1 GROUP BY cliente_id, envase_id`,
    pedido: sql`
      SELECT id, estado, entrega, venta_id, numero AS cuanto,
             (SELECT GROUP_CONCAT(entregada) FROM pedido_items WHERE pedido_id = pedidos.id) AS entregadas
      FROM pedidos`,
    cheque: sql`SELECT id, importe_centavos * activo AS cuanto FROM cheques`,
  },

  invariantes: {
    'un pedido se cobra en una sola venta que no haya vuelto, y es la suya': sql`
      SELECT p.id, p.estado, p.venta_id, v.id AS cobra FROM pedidos p JOIN ventas v ON v.pedido_id = p.id
      WHERE v.estado = 'cerrada' AND v.id IS NOT p.venta_id
        AND EXISTS (SELECT 1 FROM venta_items i WHERE i.venta_id = v.id AND i.cantidad > ${devueltoDe(sql`i.id`)})`,
    'un pedido abierto no tiene venta, y uno entregado tiene una vigente': sql`
      SELECT p.id, p.estado, v.estado AS venta FROM pedidos p LEFT JOIN ventas v ON v.id = p.venta_id
      WHERE (p.estado IN ('espera', 'armar', 'preparado', 'retira', 'cancelado')) <> (v.id IS NULL)
         OR p.estado IN ('entregado', 'parcial') AND v.estado <> 'cerrada'
         OR EXISTS (SELECT 1 FROM pedido_items WHERE pedido_id = p.id
                    AND ((entregada IS NULL) <> (v.id IS NULL) OR entregada NOT BETWEEN 0 AND cantidad))`,
    'un pedido vale lo que suman sus renglones': sql`
      SELECT p.id, p.total_centavos FROM pedidos p JOIN pedido_items i ON i.pedido_id = p.id GROUP BY p.id
      HAVING p.total_centavos <> SUM(MAX(0, ROUND(i.precio_centavos * i.cantidad) - i.descuento_centavos))`,
    'la hoja de un pedido existe y lo tiene de parada': sql`
      SELECT p.id, p.estado, p.hoja_id FROM pedidos p WHERE p.hoja_id IS NOT NULL AND NOT EXISTS (
        SELECT 1 FROM hoja_paradas s JOIN hojas_ruta h ON h.id = s.hoja_id
        WHERE s.pedido_id = p.id AND h.id = p.hoja_id AND h.activo = 1 AND h.estado <> 'anulada')`,
    'un pedido está en reparto mientras su parada espera la rendición': sql`
      SELECT p.id, p.estado, s.id AS parada FROM pedidos p
      LEFT JOIN hoja_paradas s ON s.pedido_id = p.id AND s.venta_id IS NOT NULL AND s.resultado = 'pendiente'
      WHERE (p.estado = 'reparto') <> (s.id IS NOT NULL) OR s.venta_id <> p.venta_id OR s.hoja_id <> p.hoja_id`,
    'los cobros de una hoja son pagos vigentes': sql`
      SELECT s.id, cobro.value FROM hoja_paradas s, json_each(s.cobros) cobro WHERE NOT EXISTS (
        SELECT 1 FROM auditoria a JOIN cuenta_movimientos m ON m.id = a.entidad_id
        WHERE a.id = cobro.value ->> 'cambioId' AND m.activo = 1 AND -m.importe_centavos = cobro.value ->> 'importeCentavos')`,
    'una devolución del reparto vale mientras su parada la tiene': sql`
      SELECT v.id, v.estado FROM ventas v
      WHERE EXISTS (SELECT 1 FROM venta_items WHERE venta_id = v.id AND motivo_devolucion IS NOT NULL)
        AND (v.estado = 'cerrada') <> EXISTS (SELECT 1 FROM hoja_paradas WHERE devolucion_venta_id = v.id)`,
    'de una parada que no se entregó volvió todo lo que quedaba': sql`
      SELECT s.id, i.id AS renglon FROM hoja_paradas s JOIN ventas v ON v.id = s.venta_id AND v.estado = 'cerrada'
      JOIN venta_items i ON i.venta_id = v.id
      WHERE s.resultado = 'no_entregado' AND i.cantidad <> ${devueltoDe(sql`i.id`)}`,
    'un cheque vale mientras vale su cobro, y no está dos veces': sql`
      SELECT ch.id FROM cheques ch LEFT JOIN cobros c ON c.id = ch.cobro_id
      WHERE (c.activo = 1 AND NOT ${DEVUELTO}) IS NOT ch.activo OR c.importe_centavos <> ch.importe_centavos
         OR c.medio <> 'cheque'
      UNION ALL
      SELECT MIN(id) FROM cheques WHERE activo = 1 AND estado <> 'rechazado' GROUP BY banco, numero HAVING COUNT(*) > 1`,
    'lo que las cajas tienen en cheques por las cuentas es lo que valen esos cheques': sql`
      SELECT 'cobros' AS de, SUM(importe_centavos) AS cuanto FROM cobros
      WHERE activo = 1 AND tipo = 'fiado' AND medio = 'cheque'
      HAVING cuanto <> (SELECT TOTAL(importe_centavos) FROM cheques WHERE activo = 1)`,
    'los movimientos de un cheque son los de su estado': sql`
      SELECT ch.id, ch.estado FROM cheques ch
      LEFT JOIN auditoria a ON a.entidad = 'cheque' AND a.entidad_id = ch.id
      LEFT JOIN cuenta_movimientos debe ON debe.id = a.antes ->> 'cuentaMovId' AND debe.activo = 1
        AND debe.importe_centavos = ch.importe_centavos
      LEFT JOIN proveedor_movimientos pago ON pago.id = a.antes ->> 'proveedorMovId' AND pago.activo = 1
      GROUP BY ch.id
      HAVING COUNT(debe.id) <> (ch.estado = 'rechazado')
          OR COUNT(pago.id) > (ch.estado IN ('entregado', 'rechazado') AND ch.proveedor_id IS NOT NULL)`,
    'los envases de una venta valen mientras vale la venta': sql`
      SELECT m.id FROM envase_movimientos m JOIN ventas v ON v.id = m.venta_id WHERE m.activo <> (v.estado = 'cerrada')`,
    'dos envases en uso no comparten su nombre': sql`
      SELECT nombre FROM envases WHERE activo = 1 GROUP BY normalizar(nombre) HAVING COUNT(*) > 1`,
    'de una obra se entregó lo que dicen sus remitos, no más de lo vendido ni menos de lo que volvió': sql`
      SELECT o.id, o.cantidad, o.entregada FROM obra_items o
      WHERE o.entregada + ${canceladoDe(sql`o.venta_item_id`)} NOT BETWEEN ${devueltoDe(sql`o.venta_item_id`)} AND o.cantidad
         OR o.entregada <> (SELECT ROUND(COALESCE(SUM(i.cantidad), 0), 3) FROM remito_items i
                            JOIN remitos r ON r.id = i.remito_id WHERE i.obra_item_id = o.id AND r.anulado IS NULL)`,
    'un remito anulado deja el stock como estaba': sql`
      SELECT r.id FROM remitos r JOIN movimientos_stock m ON m.referencia = 'remito:' || r.id
      WHERE r.anulado IS NOT NULL GROUP BY r.id, m.variante_id HAVING ABS(SUM(m.cantidad)) > 0.0005`,
  },
};

function renglones({ db, uno }: Tienda): Campos[] {
  // Both the variant and its product must be active, because a product can be switched off while
  // its variants aren't.
  const aLaVenta = ids(
    db,
    sql`variantes WHERE activo = 1 AND producto_id IN (SELECT id FROM productos WHERE activo = 1)`,
  );
  // The same variant may appear in more than one line. The discount is drawn without looking at
  // the price and may exceed a cheap line, which the invariant on order totals counts as zero, not
  // as negative.
  return Array.from({ length: uno([1, 2, 3]) }, () => ({
    varianteId: uno(aLaVenta),
    cantidad: unaDeCada(uno, 8) ? cantidad(uno) : uno([1, 3, 7]),
    descuentoCentavos: uno([0, 0, 1, 1000]),
  }));
}

/** Now and then less of one of the order's lines. */
function partes({ db, uno }: Tienda, pedidoId: number): Campos {
  return unaDeCada(uno, 2) ? { [uno(leerPedido(db, pedidoId).items).id]: uno([0, 1, 0.5]) } : {};
}

/**
 * Zero is among the quantities, so an entry may name a container without moving any.
 */
const envases = ({ db, uno }: Tienda) =>
  ultimos(db, sql`envases`, 2).map((envaseId) => ({ envaseId, cantidad: uno([0, 3]) }));

function cheque(uno: Uno): Campos {
  // Three banks and nine numbers give only 27 different cheques, so repeated ones turn up soon and
  // the rule against counting the same cheque twice gets used.
  const [banco, numero] = [uno(['Nación', 'Provincia', 'Ciudad']), uno([1, 2, 3, 4, 5, 6, 7, 8, 9])];
  return { banco, numero, pago: '2026-12-01', librador: 'Juan Paz', importeCentavos: importe(uno) };
}

const paradaPorRendir = (t: Tienda) => elegirParada(t, sql`resultado = 'pendiente'`);

function elegirParada(t: Tienda, sirve: Sql): { hojaId: number; paradaId: number; datos: Campos } {
  const { db, uno } = t;
  // The condition asks for a stop with a sale, which it gets when its load goes out. The
  // unfiltered pick may still give one without it.
  const paradaId = alguno(t, sql`hoja_paradas`, sql`venta_id IS NOT NULL AND ${sirve}`);
  const hojaId = idDe(
    fila<{ id: number }>(db, sql`SELECT hoja_id AS id FROM hoja_paradas WHERE id = ${paradaId}`)?.id,
  );
  // A stop that its sheet doesn't list has no items to draw from.
  const items = obtenerHoja(db, hojaId).lista.find((p) => p.id === paradaId)?.items ?? [];
  // Two draws may name the same line, each asking for its whole quantity, so the request can add
  // up to twice what was delivered.
  const vuelven = Array.from({ length: uno([1, 1, 2]) }, () => uno(items)).map((item) => ({
    itemId: item.id,
    cantidad: uno([1, 1, item.cantidad]),
    motivo: uno(MOTIVOS_DEVOLUCION).id,
  }));
  // Each collection carries cheque data even when it is in cash or by transfer, and the amounts
  // bear no relation to what the order costs. Paying too much, too little or nothing all happen.
  const cobros = Array.from({ length: uno([0, 1, 2]) }, () => ({
    medio: uno(['efectivo', 'transferencia', 'cheque']),
    importeCentavos: importe(uno),
    cheque: cheque(uno),
  }));
  // Drawn apart from the returns and collections, so the parts may contradict each other: a full
  // delivery can come with things that came back, and an order not delivered with money collected.
  const resultado = uno(['entregado', 'parcial', 'no_entregado']);
  return {
    hojaId,
    paradaId,
    datos: { resultado, vuelven, cobros, envases: envases(t), reprogramar: uno([true, false]) },
  };
}

function rendir(t: Tienda): void {
  // Settles with one set of data for stop and sheet drawn together, so the sheet passed on is the
  // one that holds the stop.
  const { hojaId, paradaId, datos } = paradaPorRendir(t);
  rendirParada(t.db, hojaId, paradaId, datos, JEFA, TODAS);
}
