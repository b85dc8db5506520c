/*
 * Measures how long a preseller's catalogue takes to build and how its traffic with the phones
 * performs. The timing sets one catalogue against five plain queries; the tasks send catalogues to
 * ten linked phones and bring in sealed orders through a light local service. Phones must be
 * linked before any order can be sealed, because the key comes out of the last link. The object
 * that buzon returns is shared state: the service's handlers count in it, and the tasks read,
 * reset and refill it.
 */
import { sellar } from '#en-linea/pruebas/pc.ts';
import type { Base } from '#servidor/db/conexion.ts';
import { columna, sql } from '#servidor/db/sql.ts';
import { armarCatalogo } from '#servidor/lib/distribucion/preventa/catalogoPreventista.ts';
import { enviarPreventa } from '#servidor/lib/distribucion/preventa/enviar.ts';
import { vincularPreventa } from '#servidor/lib/distribucion/preventa/telefonos.ts';
import { traerPedidos } from '#servidor/lib/distribucion/preventa/traer.ts';
import { PREVENTA_ETIQUETA_PEDIDO, preventaAadPedido } from '#shared/preventa.ts';
import { PIN_DUENO } from '../../tienda.ts';
import type { Ala, Medida, Tarea } from '../ala.ts';
import { servicioLiviano } from '../banco/servicioLiviano.ts';
import { canastos, duenoDe, salteado } from '../comun.ts';
import { MAYORISTA } from './distribucion.ts';

export const PREVENTA: Ala = { local: () => MAYORISTA, tiempos, tareas };

/** A fifth of the customers are the measured preseller's own, and carry their last order. */
function darleClientes(db: Base) {
  const dueno = duenoDe(db);
  db.exec(`UPDATE clientes SET preventista_id = ${dueno.id} WHERE id % 5 = 0`);
  return dueno;
}

function tiempos(db: Base): Medida[] {
  const dueno = darleClientes(db);
  // Prepared once here, so the floor times only running the queries and fetching their rows.
  const lecturas = [
    `SELECT v.id, v.stock, p.nombre, p.precio_centavos, p.unidad, c.codigo
     FROM variantes v JOIN productos p ON p.id = v.producto_id LEFT JOIN codigos c ON c.variante_id = v.id`,
    'SELECT id, nombre, codigo, direccion, telefono, zona, tope_centavos FROM clientes',
    'SELECT cliente_id, SUM(importe_centavos) FROM cuenta_movimientos WHERE activo = 1 GROUP BY 1',
    `SELECT i.variante_id, SUM(i.cantidad) FROM pedidos p JOIN pedido_items i ON i.pedido_id = p.id
     WHERE p.activo = 1 AND p.estado IN ('espera', 'armar', 'preparado', 'retira') GROUP BY 1`,
    `SELECT variante_id, cantidad FROM pedido_items
     WHERE pedido_id IN (SELECT MAX(id) FROM pedidos WHERE cliente_id % 5 = 0 GROUP BY cliente_id)`,
  ].map((consulta) => db.prepare(consulta));
  return [
    {
      que: 'El catálogo de un preventista',
      veces: 10,
      hacer: () => armarCatalogo(db, dueno, new Date(), 1),
      piso: () => lecturas.map((lectura) => lectura.all()),
    },
  ];
}

async function tareas(db: Base): Promise<Tarea[]> {
  const dueno = darleClientes(db);
  const servicio = await buzon(db);
  let link = '';
  // Each turn overwrites link, so only the tenth one survives the loop.
  for (let i = 0; i < 10; i++) ({ link } = await vincularPreventa(db, dueno, { pin: PIN_DUENO }));
  await enviarPreventa(db);

  // Id and key must belong to the same link: the counter holds the last id given out, and link is
  // the last one made. The final 43 base64url characters decode to a 32-byte key.
  const [vinculoId, clave] = [servicio.vinculos, Buffer.from(link.slice(-43), 'base64url')];
  const canasto = canastos(db);
  const clientes = columna<number>(db, sql`SELECT id FROM clientes`);
  // Kept across runs so that no ref repeats: the first run makes medir-1 to medir-200, the next
  // starts at medir-201.
  let ultimo = 0;
  // Each order joins three consecutive baskets: id 1 takes 3, 4 and 5, id 2 takes 6, 7 and 8, so
  // orders never share a basket number.
  const pedido = (id: number) => {
    const mensaje = {
      clienteId: salteado(clientes, id),
      items: [0, 1, 2].flatMap((i) => canasto(id * 3 + i)),
    };
    const datos = sellar(clave, PREVENTA_ETIQUETA_PEDIDO, preventaAadPedido(vinculoId), mensaje);
    return { id, vinculoId, ref: `medir-${id}`, datos };
  };
  return [
    {
      que: 'Mandar el catálogo a 10 celulares',
      async hacer() {
        // Reset first, so the count returned below is of this run alone.
        servicio.catalogos = 0;
        await enviarPreventa(db, true);
        return () => servicio.catalogos;
      },
    },
    {
      que: 'Traer 200 pedidos de 15 renglones, y mandarlo',
      preparar() {
        servicio.pedidos = Array.from({ length: 200 }, () => pedido(++ultimo));
      },
      async hacer() {
        const cargados = await traerPedidos(db);
        await enviarPreventa(db);
        return () => cargados;
      },
    },
  ];
}

/**
 * The handlers read the object's fields at each request, so a task can swap the whole pedidos
 * array and the next answer carries the new one.
 */
async function buzon(db: Base) {
  const servicio = { vinculos: 0, catalogos: 0, pedidos: [] as unknown[] };
  await servicioLiviano(db, {
    vinculos: () => ({ id: ++servicio.vinculos, codigo: 'medir' }),
    datos: () => ({ borrados: [], guardados: ++servicio.catalogos }),
    pedidos: () => ({ pedidos: servicio.pedidos }),
  });
  return servicio;
}
