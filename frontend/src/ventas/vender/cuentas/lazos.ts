import {
  type Anticipo,
  agregar,
  type Borrador,
  borradorNuevo,
  conAnticipo,
  conCliente,
  estaEmpezada,
  type Renglon,
  type RenglonNuevo,
  reglaDelAnticipo,
} from './borrador.ts';
import { A_CARGO_DEL_CLIENTE, EN_LA_VENTA, type Lazo } from './reglas.ts';

/**
 * What is on a ticket belongs to something on it: a deposit to the goods that it was left for, terms to their paper's
 * lines, what was typed to the sale itself. Every change of the sale comes through here, and takes along what it leaves
 * without that.
 */

interface Soltado {
  venta: Borrador;
  /** What went, in the cashier's words. */
  sueltos: readonly string[];
}

export function soltar(antes: Borrador, despues: Borrador): Soltado {
  if (antes.id !== despues.id || despues.envio) return { venta: despues, sueltos: [] };
  if (seVacio(antes, despues) && !estaPaga(despues)) {
    if (mismoCliente(antes, despues)) return { venta: borradorNuevo(), sueltos: loQueSeNota(despues) };
    // An order left because somebody else was chosen, who is the next one.
    const sueltos = loQueSeNota({ ...despues, cliente: undefined });
    return { venta: conCliente(borradorNuevo(), despues.cliente), sueltos };
  }
  const roto = lazosDe(despues).find((lazo) => lazo.tieneLoSuyo(antes) && !lazo.tieneLoSuyo(despues));
  if (!roto) return { venta: despues, sueltos: [] };
  const { venta, sueltos } = soltar(antes, { ...despues, ...roto.sin(despues) });
  return { venta, sueltos: roto.nombre === undefined ? sueltos : [roto.nombre, ...sueltos] };
}

/** What the cashier would look for. */
const loQueSeNota = ({ cliente, nombre = cliente?.nombre, rebaja, anticipos }: Borrador) =>
  [nombre, rebaja && 'Descuento', ...anticipos.map((a) => a.nombre)].filter((que) => que !== undefined);

export const seVacio = (antes: Borrador, despues: Borrador) =>
  antes.renglones.length > 0 && despues.renglones.length === 0;

/** What goes on the customer's account is no money yet. */
export const estaPaga = ({ pagos, porMercadoPago }: Borrador) =>
  porMercadoPago !== undefined || pagos.some((pago) => !A_CARGO_DEL_CLIENTE.includes(pago.medio));

function soloTeniaRenglones({ formato: _, id: _id, renglones: _r, actual: _a, ...resto }: Borrador): boolean {
  return Object.values(resto).every((valor) => !valor || (Array.isArray(valor) && valor.length === 0));
}

function lazosDe(b: Borrador): Lazo[] {
  return [
    ...b.anticipos.flatMap(lazosDelAnticipo),
    ...EN_LA_VENTA.flatMap((regla) => regla.lazos?.(b) ?? []),
  ];
}

function lazosDelAnticipo(anticipo: Anticipo): Lazo[] {
  const { tieneLoSuyo, esDelCliente } = reglaDelAnticipo(anticipo);
  return [tieneLoSuyo, esDelCliente].flatMap((regla) =>
    regla
      ? {
          nombre: anticipo.nombre,
          tieneLoSuyo: (b) => regla(anticipo, b),
          sin: ({ anticipos }) => ({ anticipos: anticipos.filter((a) => a !== anticipo) }),
        }
      : [],
  );
}

/**
 * `ahora` with all that the change from `antes` to `despues` took off. Undefined when there is another sale or another
 * customer by now, to whom nothing of that belongs.
 */
export function devolver(ahora: Borrador, antes: Borrador, despues: Borrador): Borrador | undefined {
  if (ahora.id !== despues.id) return undefined;
  // What had nothing but its lines adds them to any sale.
  if (despues.id !== antes.id && !soloTeniaRenglones(antes)) return estaEmpezada(ahora) ? undefined : antes;

  const otroCliente = !mismoCliente(antes, despues);
  if (otroCliente && !mismoCliente(ahora, despues)) return undefined;
  const deSuCliente = otroCliente ? conCliente(ahora, antes.cliente) : ahora;
  const [eran, quedaron, son] = [camposDe(antes), camposDe(despues), camposDe(deSuCliente)];
  const cambiados = [...new Set([...eran.keys(), ...quedaron.keys()])].filter(
    (campo) => eran.get(campo) !== quedaron.get(campo) && son.get(campo) === quedaron.get(campo),
  );
  const vuelta: Borrador = { ...deSuCliente, ...Object.fromEntries(cambiados.map((c) => [c, eran.get(c)])) };
  const quitados = antes.renglones.filter((r) => !despues.renglones.some(({ clave }) => clave === r.clave));
  const conRenglones =
    ahora.renglones === despues.renglones ? vuelta : quitados.map(sinClave).reduce(agregar, vuelta);
  const sueltos = antes.anticipos.filter((a) => !despues.anticipos.includes(a));
  // What it belonged to may have changed since.
  return soltar(antes, sueltos.reduce(conAnticipo, conRenglones)).venta;
}

const mismoCliente = (una: Borrador, otra: Borrador) => una.cliente?.id === otra.cliente?.id;

const camposDe = (b: Borrador) => new Map<string, unknown>(Object.entries(b));

const sinClave = ({ clave: _, ...renglon }: Renglon): RenglonNuevo => renglon;
