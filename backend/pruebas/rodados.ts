import { expect, onTestFinished, vi } from 'vitest';
import { columna, dato, filas, nombre, sql } from '#servidor/db/sql.ts';
import { leerXlsx } from '#servidor/lib/archivos/planilla/index.ts';
import { cliente } from './clientes.ts';
import { comercioDePrueba, type Persona, type Respuesta } from './servidor.ts';

/** A dealership at noon of Monday 2 March 2026, with a seller who sees no costs and a buyer, MARTA RÍOS. */
export async function agenciaDePrueba() {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 2, 12) });
  onTestFinished(() => void vi.useRealTimers());
  const comercio = await comercioDePrueba('rodados');
  const { db } = comercio;
  const gente = {
    dueno: comercio.dueno,
    vendedor: await comercio.empleado({ unidades: 'editar', operaciones: 'editar' }),
  };
  const clienteId = cliente(db, 'MARTA RÍOS');
  let cargadas = 0;

  const unidad = async (datos: object = {}): Promise<number> => {
    const fiat = { marca: 'Fiat', modelo: 'Uno', dominio: `AAA${100 + ++cargadas}`, precioCentavos: 100_000 };
    return bien(await gente.dueno.post('/unidades', { ...fiat, estado: 'disponible', ...datos })).id;
  };
  const operacion = async (datos: { unidadId?: number; [campo: string]: unknown } = {}): Promise<number> =>
    bien(
      await gente.dueno.post('/operaciones', {
        clienteId,
        ...datos,
        unidadId: datos.unidadId ?? (await unidad()),
      }),
    ).id;

  return {
    ...comercio,
    ...gente,
    clienteId,
    unidad,
    operacion,
    firmar: (id: number) =>
      gente.dueno.post(`/operaciones/${id}/boleto`, { comprador: { documento: '30111222' } }),
    /** Without interest unless told, from 10 March on. */
    plan: async (datos: { operacionId?: number; [campo: string]: unknown } = {}): Promise<number> => {
      const operacionId = datos.operacionId ?? (await operacion());
      const plan = { cuotas: 4, primerVencimiento: '2026-03-10', ...datos, operacionId };
      return bien(await gente.dueno.post('/financiacion/planes', plan)).id;
    },
    leer: async (camino: string) => bien(await gente.dueno.get(camino)),
    cotizar: (valor: number) => gente.dueno.put('/rodados/cotizacion', { valor }),
    deshacer: ({ cambio }: Pick<Respuesta, 'cambio'>) => gente.dueno.post(`/actividad/${cambio}/deshacer`),
    cerrarCaja: async () => bien(await gente.dueno.post('/caja/cerrar', { contadoCentavos: 0 })),
    /** What the activity list says last. */
    anotado: () => dato<string>(db, sql`SELECT descripcion FROM auditoria ORDER BY id DESC`),
    cobros: () =>
      filas(
        db,
        sql`SELECT tipo, concepto, importe_centavos AS pesos, importe_moneda_centavos AS dolares, cotizacion
            FROM cobros WHERE activo = 1 ORDER BY id`,
      ),
    /** Every row of every table, to see that a refusal left none. */
    todo: () =>
      columna<string>(db, sql`SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE '%fts%'`)
        .filter((tabla) => tabla !== 'sqlite_sequence')
        .map((tabla) => filas(db, sql`SELECT * FROM ${nombre(tabla)}`)),
    /** Moves the clock to a day's noon, and signs everybody in again. */
    async llega(dia: string, hora = '12:00') {
      vi.setSystemTime(new Date(`${dia}T${hora}`));
      Object.assign(gente.dueno, await comercio.entrar(gente.dueno.id, '1234'));
      Object.assign(gente.vendedor, await comercio.entrar(gente.vendedor.id, '5678'));
    },
    /** The first sheet of a download. */
    async planilla(camino: string, { token }: Persona = gente.dueno) {
      const respuesta = await fetch(`${comercio.url}/api${camino}`, {
        headers: { authorization: `Bearer ${token}` },
      });
      return leerXlsx(Buffer.from(await respuesta.arrayBuffer()));
    },
  };
}

/** The body of an answer that must be no refusal. */
export function bien({ estado, cuerpo }: Respuesta) {
  expect(estado, cuerpo?.error?.mensaje).toBeLessThan(300);
  return cuerpo;
}

/** "400 Revisá el año.", or only the status of what was accepted. */
export const rechazo = ({ estado, cuerpo }: Respuesta) => `${estado} ${cuerpo?.error?.mensaje ?? ''}`.trim();
