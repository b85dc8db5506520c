/*
 * Sends orders from a simulated phone and checks that resending them adds nothing. The step draws
 * a message, passes it twice in a row to the loader as coming from the owner's phone, and wants
 * the same answer both times. The invariant then searches the tables for a phone reference that
 * ended up on two orders or two customers.
 */
import assert from 'node:assert/strict';
import type { Base } from '#servidor/db/conexion.ts';
import { sql } from '#servidor/db/sql.ts';
import { cargarPedidoCelular } from '#servidor/lib/distribucion/preventa/pedidos.ts';
import type { Remitente } from '#servidor/lib/distribucion/preventa/remitente.ts';
import { obtenerFilaUsuario } from '#servidor/lib/nucleo/usuarios.ts';
import { AUTOR } from '../../catalogo.ts';
import type { Ala } from '../ala.ts';
import { cantidad, clientes, persona, unaDeCada, variantes } from '../elegir.ts';

/** A phone's catalogue may be old, and its messages may come again at any time. */
export const PREVENTA: Ala = {
  pasos: [
    {
      nombre: 'traer un pedido del celular, y otra vez',
      peso: 2,
      hacer({ db, uno }) {
        // There are only 5 × 8 = 40 of these, so in a long run a reference can come back with
        // other items.
        const referencia = () => uno([...'abcde']) + uno([...'12345678']);
        const cliente = { ref: uno([...'abcd']), nombre: persona(uno), documento: uno(['', '20123456786']) };
        const mensaje = {
          ref: referencia(),
          ...(unaDeCada(uno, 4) ? { cliente } : { clienteId: uno(clientes(db)) }),
          items: Array.from({ length: uno([1, 2, 3]) }, () => ({
            varianteId: uno(variantes(db)),
            cantidad: cantidad(uno),
          })),
        };
        const de = celularDe(db);
        // Strict equality uses Object.is, so an equal but separate object from the second call
        // would fail.
        assert.equal(cargarPedidoCelular(db, de, mensaje), cargarPedidoCelular(db, de, mensaje));
      },
    },
  ],

  invariantes: {
    'lo que un celular mandó es un solo pedido, o un solo cliente': sql`
      SELECT ref_origen FROM pedidos WHERE origen = 'celular' GROUP BY 1 HAVING COUNT(*) > 1 OR ref_origen IS NULL
      UNION ALL
      SELECT ref_celular FROM clientes WHERE ref_celular IS NOT NULL GROUP BY 1 HAVING COUNT(*) > 1`,
  },
};

/** The owner's phone, for taking orders and for driving. */
export function celularDe(db: Base): Remitente {
  const dueno = obtenerFilaUsuario(db, AUTOR);
  assert(dueno);
  return { vinculoId: 1, persona: dueno, mensajeId: 1 };
}
