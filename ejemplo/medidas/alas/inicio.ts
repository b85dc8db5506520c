/*
 * Times what the home page shows in two ways: `tiempos` calls the server's functions directly and
 * sets plain SQL beside them as a floor, while `tareas` asks for the same figures through the
 * owner's requests. The floor's statements are prepared while the measures are being listed, so
 * the closures handed over as `piso` do no more than run them. Both floors with several queries go
 * through `consultas`, which binds one set of named dates to all of its statements.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { SIN_FACTURA } from '#servidor/lib/arca/tabla.ts';
import { paraRevisar } from '#servidor/lib/reportes/paraRevisar.ts';
import { lunesSemanaPasada, resumenSemanal } from '#servidor/lib/reportes/semanal.ts';
import { dentroDe, haceDias, inicioDiaLocal } from '#shared/formato.ts';
import type { Ala, Dueno, Medida, Tarea } from '../ala.ts';
import { duenoDe, supermercado } from '../comun.ts';

export const INICIO: Ala = { local: supermercado, tiempos, tareas };

/**
 * Goes inside a query whose products have the alias `p`. TOTAL gives 0 where SUM would give NULL,
 * so a product without active variants counts as having no stock: it fails `> 0` and passes `<=
 * stock_minimo`.
 */
const STOCK = '(SELECT TOTAL(stock) FROM variantes WHERE producto_id = p.id AND activo = 1)';

function tiempos(db: Base): Medida[] {
  const dueno = duenoDe(db);
  const todo = { reportes: true, clientes: true, productos: true };
  return [
    { que: 'Los contadores de Inicio', veces: 10, hacer: () => paraRevisar(db, dueno), piso: contadores(db) },
    { que: 'El resumen de la semana', veces: 10, hacer: () => resumenSemanal(db, todo), piso: semana(db) },
  ];
}

/** Those of a supermarket that grow with it. */
function contadores(db: Base): () => unknown {
  // Kept out of `consultas` because its values are spread in order, whereas the statements there
  // take theirs by name.
  const sinFactura = db.prepare(`SELECT COUNT(*) FROM ventas v WHERE ${SIN_FACTURA.texto}`);
  const otros = consultas(db, { mes: haceDias(30), hoy: inicioDiaLocal(dentroDe(0)) }, [
    `SELECT COUNT(*) FROM productos p WHERE activo = 1 AND controla_stock = 1 AND creado <= @mes AND id NOT IN (
       SELECT i.producto_id FROM ventas v CROSS JOIN venta_items i ON i.venta_id = v.id
       WHERE v.fecha >= @mes AND v.estado = 'cerrada') AND ${STOCK} > 0`,
    `SELECT cliente_id, SUM(importe_centavos), MIN(fecha) FROM cuenta_movimientos WHERE activo = 1 GROUP BY cliente_id`,
    `SELECT TOTAL(para_completar), TOTAL(costo_centavos > precio_centavos * 0.8) FROM productos WHERE activo = 1`,
    `SELECT COUNT(*), TOTAL(total_centavos) FROM ventas WHERE fecha >= @hoy AND estado = 'cerrada'`,
  ]);
  return () => [sinFactura.get(...SIN_FACTURA.valores), otros()];
}

function semana(db: Base): () => unknown {
  const dia = (dias: number) => inicioDiaLocal(dentroDe(dias, lunesSemanaPasada()));
  return consultas(db, { antes: dia(-28), anterior: dia(-7), desde: dia(0), hasta: dia(7) }, [
    `SELECT COUNT(*), TOTAL(total_centavos) FROM ventas
     WHERE fecha >= @anterior AND fecha < @hasta AND estado = 'cerrada' GROUP BY fecha >= @desde`,
    `SELECT i.nombre, TOTAL(i.total_centavos), TOTAL(i.costo_unitario_centavos * i.cantidad)
     FROM ventas v CROSS JOIN venta_items i ON i.venta_id = v.id
     WHERE v.fecha >= @desde AND v.fecha < @hasta AND v.estado = 'cerrada' GROUP BY i.variante_id`,
    `SELECT cliente_id, TOTAL(total_centavos) FROM ventas
     WHERE fecha >= @antes AND estado = 'cerrada' AND total_centavos > 0
     GROUP BY cliente_id HAVING COUNT(*) >= 2 AND MAX(fecha) < @desde`,
    `SELECT nombre, COUNT(*) OVER () FROM productos p
     WHERE activo = 1 AND stock_minimo > 0 AND ${STOCK} <= stock_minimo ORDER BY ${STOCK} LIMIT 5`,
  ]);
}

/**
 * Preparing happens on this call and running on the call of what it returns. A statement may use
 * just some of the names in `valores`, but one that it uses and isn't there makes the run throw.
 */
function consultas(db: Base, valores: Record<string, string>, textos: readonly string[]): () => unknown {
  const preparadas = textos.map((texto) => db.prepare(texto));
  return () => preparadas.map((consulta) => consulta.all(valores));
}

function tareas(_: Base, dueno: Dueno): Tarea[] {
  return [
    { que: 'Los contadores de Inicio', hacer: () => dueno.get('/inicio/revisar', 'margenBajo') },
    { que: 'El resumen de la semana', hacer: () => dueno.get('/inicio/semana', 'resumen.vendido.ventas') },
    { que: 'Lo que vence pronto', hacer: () => dueno.get('/productos?vencenPronto=1&limite=1', 'total') },
  ];
}
