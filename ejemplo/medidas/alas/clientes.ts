/*
 * Times one page of customers against direct reads of the same rows, and lists the requests about
 * customers and their accounts. Before the tasks are built, sumarDeudores adds 3000 customers with
 * 17 weeks of movements, so the lists and the reminders work over many debts. The single-customer
 * requests go to the one with the most sales.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { dato, ejecutar, sql, transaccion } from '#servidor/db/sql.ts';
import { listarClientes } from '#servidor/lib/clientes/ficha.ts';
import { guardarCliente } from '#servidor/lib/clientes/guardar.ts';
import { haceDias } from '#shared/formato.ts';
import { crearAzar } from '../../azar.ts';
import { persona } from '../../gente.ts';
import type { Ala, Dueno, Medida, Tarea } from '../ala.ts';
import { filasDe, supermercado } from '../comun.ts';

export const CLIENTES: Ala = { local: supermercado, tiempos, tareas };

function tiempos(db: Base): Medida[] {
  const pagina = listarClientes(db).map((c) => c.id);
  const [cliente, cuenta] = [filasDe(db, 'clientes'), filasDe(db, 'cuenta_movimientos', 'cliente_id')];
  return [
    {
      que: 'Una página de clientes',
      veces: 50,
      hacer: () => listarClientes(db),
      // Reads the customers of the page and their account movements by ids already known, without
      // sorting or searching.
      piso: () => [cliente(pagina), cuenta(pagina)],
    },
  ];
}

function tareas(db: Base, dueno: Dueno): Tarea[] {
  const elMejor = dato<number>(
    db,
    sql`SELECT cliente_id FROM ventas WHERE cliente_id IS NOT NULL GROUP BY cliente_id ORDER BY COUNT(*) DESC`,
  );
  sumarDeudores(db, dueno.id);
  const lista = (como: string, query: string): Tarea => ({
    que: `Los clientes ${como}`,
    hacer: () => dueno.get(`/clientes?${query}`),
  });
  return [
    lista('por nombre', ''),
    lista('por saldo', 'orden=saldo'),
    lista('por último movimiento', 'orden=movimiento'),
    lista('por última compra', 'orden=compra'),
    lista('por cantidad de compras', 'orden=compras'),
    lista('que deben', 'conDeuda=1'),
    lista('buscados por una letra', 'q=a'),
    { que: 'Exportar los clientes', hacer: () => dueno.get('/clientes/exportar?orden=saldo') },
    { que: 'La cuenta de un cliente', hacer: () => dueno.get(`/clientes/${elMejor}`, 'movimientos') },
    {
      que: 'Lo que compra un cliente',
      hacer: () => dueno.get(`/clientes/${elMejor}/historial`, 'masComprados'),
    },
    { que: 'Los próximos cumpleaños', hacer: () => dueno.get('/clientes/cumpleanos') },
    { que: 'Los recordatorios de deuda', hacer: () => dueno.get('/clientes/recordatorios', 'lista') },
    { que: 'Marcar un recordatorio', hacer: () => dueno.post(`/clientes/${elMejor}/recordado`, {}, 'ok') },
    { que: 'Los resúmenes del mes', hacer: () => dueno.get('/clientes/resumen-mes') },
  ];
}

const DEUDORES = 3000;
const SEMANAS = 17;

/** The example knows a few dozen customers. These buy on account every week, and pay a part every fourth. */
function sumarDeudores(db: Base, autorId: number): void {
  // A fixed seed, so that each run draws the same people.
  const azar = crearAzar(1);
  transaccion(db, () => {
    // The highest id before adding anyone. It marks the border between the old customers and the
    // new ones, which the INSERT below relies on to leave the old accounts alone.
    const conocidos = dato<number>(db, sql`SELECT MAX(id) FROM clientes`) ?? 0;
    for (let i = 0; i < DEUDORES; i++) guardarCliente(db, null, persona(azar, conocidos + i), autorId);
    // Goes from the oldest week to the newest, 119 days back to 7. Weeks 16, 12, 8 and 4 are
    // payments and the other 13 are purchases: 13 × 2,600,000 less 4 × 2,500,000 leaves 23,800,000
    // centavos of debt.
    for (let semana = SEMANAS; semana > 0; semana--) {
      const [tipo, importe] = semana % 4 === 0 ? ['pago', -2_500_000] : ['compra', 2_600_000];
      // One statement writes the week for all the new customers. The id * 100 sets the balances
      // apart: over 17 weeks it adds 1,700 per id, so customer 50 owes 85,000 more than the base.
      ejecutar(
        db,
        sql`INSERT INTO cuenta_movimientos (cliente_id, fecha, tipo, importe_centavos, usuario_id)
            SELECT id, ${haceDias(semana * 7)}, ${tipo}, ${importe} + id * 100, ${autorId}
            FROM clientes WHERE id > ${conocidos}`,
      );
    }
  });
}
