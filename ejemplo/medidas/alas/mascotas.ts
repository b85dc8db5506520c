/*
 * Times the search for pets, their reminders and the food that is running out, on a pet shop
 * filled for the purpose. `llenar` makes the example first and `sumarHogares` then adds households
 * and gives them the sales without a customer, since the repurchase floor skips sales that name
 * nobody. `tiempos` compares direct calls with plain reads of the same tables, and `tareas` goes
 * through the owner's requests.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { dato, ejecutar, sql, transaccion } from '#servidor/db/sql.ts';
import { guardarCliente } from '#servidor/lib/clientes/guardar.ts';
import { guardarMascota, listarMascotas } from '#servidor/lib/oficios/mascotas/mascotas.ts';
import { recompras, resumenAvisosMascotas } from '#servidor/lib/oficios/mascotas/recompra.ts';
import { crearRecordatorio } from '#servidor/lib/oficios/mascotas/recordatorios.ts';
import { dentroDe } from '#shared/formato.ts';
import { crearAzar } from '../../azar.ts';
import { persona } from '../../gente.ts';
import { DIAS, llenarEjemplo } from '../../index.ts';
import type { Ala, Dueno, Medida, Tarea } from '../ala.ts';
import { duenoDe } from '../comun.ts';

/**
 * Sets both how many customers are added and the divisor that shares out the sales, which have to
 * agree.
 */
const HOGARES = 5000;

export const MASCOTAS: Ala = {
  local: ({ ventas }) => ({
    nombre: `petshop-${ventas}`,
    descripcion: `Un pet shop con ${ventas} ventas, todas a nombre de sus ${HOGARES} clientes`,
    dias: DIAS,
    // The example goes first because its sales are what gets shared out. A single transaction
    // spares a commit for each insert.
    llenar(db) {
      llenarEjemplo(db, { rubro: 'petshop', ventas });
      transaccion(db, () => sumarHogares(db));
    },
  }),
  tiempos,
  tareas,
};

/** The example knows a hundred customers, and most of its sales name none. */
function sumarHogares(db: Base): void {
  const azar = crearAzar(1);
  const autorId = duenoDe(db).id;
  // The highest id in use, or 0 with no customers. The sharing out below counts on the new ones
  // taking the ids right after it, without gaps.
  const conocidos = dato<number>(db, sql`SELECT MAX(id) FROM clientes`) ?? 0;
  for (let i = 0; i < HOGARES; i++) {
    const clienteId = guardarCliente(db, null, persona(azar, conocidos + i), autorId).id;
    const mascotaId = guardarMascota(
      db,
      null,
      { clienteId, nombre: `Toby ${i}`, raza: 'Mestizo' },
      autorId,
    ).id;
    // Some doses are up to ten days overdue and others as far as ninety days ahead.
    crearRecordatorio(db, { mascotaId, proxima: dentroDe(azar.entre(-10, 90)) }, autorId);
  }
  // With 100 known customers, sale 5003 leaves a remainder of 3 and goes to customer 104. The `+
  // 1` is for remainder 0, which would otherwise fall on the last known customer.
  ejecutar(
    db,
    sql`UPDATE ventas SET cliente_id = ${conocidos} + 1 + id % ${HOGARES} WHERE cliente_id IS NULL`,
  );
}

function tiempos(db: Base): Medida[] {
  const compras = db.prepare(
    `SELECT v.cliente_id, i.producto_id, v.fecha FROM ventas v JOIN venta_items i ON i.venta_id = v.id
     JOIN productos p ON p.id = i.producto_id JOIN categorias c ON c.id = p.categoria_id
     WHERE v.estado = 'cerrada' AND v.cliente_id IS NOT NULL AND p.unidad = 'u' AND c.nombre LIKE '%alimento%'`,
  );
  const mascotas = db.prepare('SELECT m.*, c.nombre FROM mascotas m JOIN clientes c ON c.id = m.cliente_id');
  return [
    {
      que: 'Buscar una mascota',
      veces: 20,
      // Every pet added above is called Toby, so the search matches them all, and the floor reads
      // the whole table.
      hacer: () => listarMascotas(db, 'toby'),
      piso: () => mascotas.all(),
    },
    { que: 'El alimento que se termina', veces: 5, hacer: () => recompras(db), piso: () => compras.all() },
    {
      que: 'El resumen de las mascotas',
      veces: 5,
      hacer: () => resumenAvisosMascotas(db),
      piso: () => compras.all(),
    },
  ];
}

function tareas(_: Base, dueno: Dueno): Tarea[] {
  return [
    { que: 'Buscar una mascota', hacer: () => dueno.get('/mascotas?q=o') },
    { que: 'Las dosis de dos meses', hacer: () => dueno.get('/mascotas/recordatorios?dias=60') },
    { que: 'El alimento que se termina en un mes', hacer: () => dueno.get('/mascotas/recompras?dias=30') },
  ];
}
