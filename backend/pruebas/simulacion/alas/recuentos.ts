import assert from 'node:assert/strict';
import type { Base } from '#servidor/db/conexion.ts';
import { dato, sql } from '#servidor/db/sql.ts';
import { ajustarStock, sumarAlStock } from '#servidor/lib/catalogo/cuantosHay.ts';
import { crearProducto } from '#servidor/lib/catalogo/productos/guardar.ts';
import { aplicarRecuento } from '#servidor/lib/catalogo/recuentos/aplicar.ts';
import { contar } from '#servidor/lib/catalogo/recuentos/contar.ts';
import { crearRecuento, detalleRecuento } from '#servidor/lib/catalogo/recuentos/ficha.ts';
import { movidoDespuesDeContar } from '#servidor/lib/catalogo/recuentos/movido.ts';
import { leerStock } from '#servidor/lib/catalogo/stock.ts';
import { anularCompra } from '#servidor/lib/compras/anular.ts';
import { recibirCompra } from '#servidor/lib/compras/recibir.ts';
import { deshacer } from '#servidor/lib/nucleo/auditoria.ts';
import { anularVenta } from '#servidor/lib/ventas/anular.ts';
import { sumarPor } from '#shared/tablas.ts';
import { AUTOR, TODAS } from '../../catalogo.ts';
import { cuantoSale, vender } from '../../ventas.ts';
import type { Ala, Tienda } from '../ala.ts';
import { type Uno, ultimoId, unaDeCada } from '../elegir.ts';

/** Stock counts with the shop open. What is really on the shelves is kept here, and the system has to find it. */
export const RECUENTOS: Ala = {
  pasos: [
    { nombre: 'contar de a dos mientras se vende', peso: 3, hacer: contarDeADos },
    { nombre: 'contar lo mismo en varios lugares', peso: 1, hacer: contarEnVariosLugares },
    { nombre: 'decir cuánto hay, y deshacer lo que sea', peso: 2, hacer: decirYDeshacer },
  ],
};

/** So many moved, or somebody saw that there were so many. */
interface Suceso {
  cuanto: number;
  seVio: boolean;
  /** What takes it back. */
  cambio?: number;
  /** The count in which it was seen, until that is closed. */
  recuento?: number | undefined;
}

/** Whatever is taken back, in any order: there is what somebody saw last, and what moved since. */
function decirYDeshacer({ db, uno, pasarDias }: Tienda): void {
  const deApuro = uno([true, false]);
  const conStock = deApuro ? { controlaStock: false, alPaso: true } : { stockInicial: 10 };
  const producto = crearProducto(db, { nombre: 'Dicho', ...conStock }, AUTOR, TODAS);
  const varianteId = producto.variantes[0]?.id ?? 0;
  /** In the order in which they happened. */
  let sucesos: Suceso[] = deApuro ? [] : [{ cuanto: 10, seVio: true }];
  const ultimoCambio = () => ultimoId(db, sql`auditoria`);
  const cierto = () => sucesos.filter((s) => !s.recuento);

  function llegan(): void {
    const renglones = [{ varianteId, cantidad: 6, costoCentavos: 0 }];
    const { cambioId: cambio } = recibirCompra(db, { renglones, medio: 'transferencia' }, AUTOR);
    sucesos.push({ cuanto: 6, seVio: false, cambio });
  }
  function rompen(): void {
    sumarAlStock(db, varianteId, { entra: -1, motivo: 'Rotura' }, AUTOR);
    sucesos.push({ cuanto: -1, seVio: false, cambio: ultimoCambio() });
  }
  function dicen(): void {
    const cuanto = uno([0, 4, 30]);
    const [habia, dichos] = [ultimoCambio(), ultimoId(db, sql`dichos`)];
    ajustarStock(db, varianteId, cuanto, '', AUTOR);
    // Said twice it is said once.
    if (ultimoId(db, sql`dichos`) === dichos) return;
    const cambio = ultimoCambio();
    // Whoever only agrees changes nothing.
    sucesos.push({ cuanto, seVio: true, ...(cambio > habia && { cambio }) });
  }
  function cuentan(): void {
    const cuanto = uno([0, 4, 30]);
    const recuento = crearRecuento(db, {}, AUTOR).id;
    contar(db, recuento, { varianteId, cantidad: cuanto });
    sucesos.push({ cuanto, seVio: true, recuento });
  }
  function cierran(): void {
    const suceso = sucesos.find((s) => s.recuento);
    if (!suceso?.recuento) return;
    const dudoso = movidoDespuesDeContar(db, suceso.recuento, [varianteId]).get(varianteId)?.dudoso;
    const dudas = [{ varianteId, dudoso, yaEstaba: false }];
    aplicarRecuento(db, suceso.recuento, { conMovido: true, dudas }, AUTOR);
    const vieronDespues = cierto().some((s) => s.seVio && sucesos.indexOf(s) > sucesos.indexOf(suceso));
    if (vieronDespues) sucesos = sucesos.filter((s) => s !== suceso);
    Object.assign(suceso, { recuento: undefined, cambio: ultimoCambio() });
  }
  function deshacen(): void {
    const cambios = sucesos.flatMap((s) => s.cambio ?? []);
    if (cambios.length === 0) return;
    const cambio = uno(cambios);
    deshacer(db, cambio, AUTOR);
    sucesos = sucesos.filter((s) => s.cambio !== cambio);
  }

  const hechos: string[] = [];
  while (hechos.length < 15) {
    const suceder = uno([llegan, rompen, dicen, cuentan, cierran, deshacen, deshacen]);
    hechos.push(suceder.name);
    pasarDias(1 / 1440);
    suceder();
    const visto = cierto().findLastIndex((s) => s.seVio);
    const hay = sumarPor(cierto().slice(visto), (s) => s.cuanto);
    if (visto >= 0) assert.equal(leerStock(db, varianteId), hay, `No es lo que hay, después de ${hechos}`);
  }
}

/** Each place has a count of its own, and whoever closes one says that the others had theirs. */
function contarEnVariosLugares({ db, uno, pasarDias }: Tienda): void {
  const lugares = [uno([3, 20]), uno([0, 10]), ...uno([[], [4]])];
  const hay = sumarPor(lugares, (cuantos) => cuantos);
  const stockInicial = hay + uno([0, 0, 2, 30, -3]);
  const producto = crearProducto(db, { nombre: 'Repartido', costoCentavos: 1, stockInicial }, AUTOR, TODAS);
  const varianteId = producto.variantes[0]?.id ?? 0;
  const pasar = <T>(hacer: () => T): T => {
    pasarDias(1 / 1440);
    return hacer();
  };
  const sinCerrar = lugares.map((cantidad) => {
    const { id } = pasar(() => crearRecuento(db, {}, AUTOR));
    pasar(() => contar(db, id, { varianteId, cantidad }));
    return id;
  });
  const cerrados: { id: number; cambio: number }[] = [];
  for (let vueltas = uno([0, 1, 3]); sinCerrar.length > 0; ) {
    const [id = 0] = sinCerrar.splice(sinCerrar.indexOf(uno(sinCerrar)), 1);
    const enOtroLugar = cerrados.map((c) => c.id);
    pasar(() => aplicarRecuento(db, id, { conMovido: true, enOtroLugar }, AUTOR));
    cerrados.push({ id, cambio: ultimoId(db, sql`auditoria`) });
    if (vueltas === 0 || uno([true, false])) continue;
    vueltas--;
    const ultimo = cerrados.pop();
    if (!ultimo) continue;
    pasar(() => deshacer(db, ultimo.cambio, AUTOR));
    sinCerrar.push(ultimo.id);
  }
  const perdidos = () =>
    dato<number>(
      db,
      sql`SELECT ROUND(-TOTAL(m.cantidad)) + 0 FROM perdidas p JOIN movimientos_stock m ON m.id = p.movimiento_id
          WHERE p.activo = 1 AND m.variante_id = ${varianteId}`,
    );
  assert.deepEqual([leerStock(db, varianteId), perdidos()], [hay, Math.max(0, stockInicial - hay)]);
  for (const { cambio } of cerrados.toReversed()) pasar(() => deshacer(db, cambio, AUTOR));
  assert.deepEqual([leerStock(db, varianteId), perdidos()], [stockInicial, 0]);
}

/**
 * Each counts one of the two articles of a sector, with a count of their own, and may set to 0 what is left of it: also
 * while the other one has only begun, or has it still on paper.
 */
async function contarDeADos(tienda: Tienda): Promise<void> {
  const { db, uno } = tienda;
  const sector = `Sector ${ultimoId(db, sql`recuentos`) + 1}`;
  const estantes = [1, 2].map((cual) => abrirEstante(tienda, `${sector}, ${cual}`, sector));
  const faltan = estantes.map((estante) => pasosParaContar(tienda, estante));
  for (;;) {
    for (const estante of estantes) estante.seguir();
    const siguen = faltan.filter((pasos) => pasos.length > 0);
    if (siguen.length === 0) break;
    await uno(siguen).shift()?.();
  }
  for (const { anotarLoPendiente, llegarLoVendido, seguir, varianteId, hay } of estantes) {
    const llegan = [() => anotarLoPendiente(), llegarLoVendido];
    for (const llegar of uno([llegan, llegan.toReversed()])) llegar();
    seguir();
    for (const llegar of llegan) llegar();
    assert.equal(leerStock(db, varianteId), hay(), `El stock de la variante ${varianteId} no es lo que hay`);
  }
}

type Estante = ReturnType<typeof abrirEstante>;

function pasosParaContar({ db, uno }: Tienda, estante: Estante): (() => unknown)[] {
  const { categoriaId } = estante.producto;
  let id = 0;
  const abrir = () => {
    id = crearRecuento(db, { categoriaId }, AUTOR).id;
  };
  const contar = uno([
    [abrir, () => estante.contar(id, 'frente'), () => estante.contar(id, 'deposito')],
    [abrir, estante.escribirEnPapel, () => estante.pasarElPapel(id)],
    [estante.escribirEnPapel, abrir, () => estante.pasarElPapel(id)],
  ]);
  return [...contar, () => corregirElStock(db, uno, estante, id)];
}

async function corregirElStock(db: Base, uno: Uno, estante: Estante, id: number): Promise<void> {
  // Somebody may type the invoices the day after.
  estante.anotarLoPendiente(uno([true, false]));
  const yaEstaba = estante.yaEstaba(id);
  const { items } = await detalleRecuento(db, id);
  const dudas = items.map(({ varianteId, dudoso }) => ({ varianteId, dudoso, yaEstaba }));
  // What was corrected before this one was opened nobody would pass over.
  const esElPrimero = !dato(
    db,
    sql`SELECT 1 FROM recuentos este JOIN recuentos otro ON otro.categoria_id = este.categoria_id
        WHERE este.id = ${id} AND otro.cerrado < este.creado`,
  );
  const sinContarEnCero = esElPrimero && uno([true, false]);
  aplicarRecuento(db, id, { conMovido: true, sinContarEnCero, dudas }, AUTOR);
  estante.cerrar(id);
}

/** An article, in front and in the store-room. Customers take from the front, which is counted first. */
function abrirEstante({ db, uno, pasarDias }: Tienda, nombre: string, categoriaNueva: string) {
  const pilas = { frente: uno([3, 10, 25]), deposito: uno([0, 4, 20]) };
  const contadas = { frente: false, deposito: false };
  const hay = () => pilas.frente + pilas.deposito;
  const stockInicial = hay() + uno([0, 0, -2, 3]);
  // Loaded in a hurry at the till, it keeps no stock until it is counted.
  const conStock = uno([{ stockInicial }, { controlaStock: false, alPaso: true }]);
  const datos = { nombre, categoriaNueva, precioCentavos: 100, ...conStock };
  const producto = crearProducto(db, datos, AUTOR, TODAS);
  const varianteId = producto.variantes[0]?.id ?? 0;
  const sinAnotar: (() => void)[] = [];
  const sinCargar: (() => void)[] = [];
  const sinLinea: (() => void)[] = [];
  const ventas: { id: number; cantidad: number }[] = [];
  const anuladas: { id: number; cantidad: number; cambioId: number }[] = [];
  const compras: {
    id: number;
    cambioId: number;
    cantidad: number;
    anotado: Anotado;
    yaContada: boolean;
    /** Entered while its count was open, or before. */
    sinCerrar: boolean;
  }[] = [];
  /** Entered by hand since the first pass. */
  let anotados: Anotado[] = [];
  /** On the shelf, and not entered yet. */
  let porAnotar: Anotado[] = [];
  let cerradoEn: number | null = null;
  let papel = {};

  const unMinuto = () => pasarDias(1 / 1440);
  /** Somebody had found them. */
  const desdeCuando = () =>
    dato<string>(db, sql`SELECT MAX(instante) FROM dichos WHERE variante_id = ${varianteId} AND visto = 1`);
  const lleva = () => dato(db, sql`SELECT controla_stock FROM productos WHERE id = ${producto.id}`) === 1;
  const hacerTodo = (pendientes: (() => void)[]) => {
    for (const hacer of pendientes.splice(0)) {
      unMinuto();
      hacer();
    }
  };

  /** It is entered at once, or when somebody gets round to it. */
  function anotarLuego(visto: boolean, pendientes: (() => void)[], anotar: (anotado: Anotado) => void): void {
    const anotado = { visto };
    porAnotar.push(anotado);
    pendientes.push(() => {
      anotar(anotado);
      porAnotar = porAnotar.filter((otro) => otro !== anotado);
      if (contadas.frente) anotados.push(anotado);
    });
    if (uno([true, false])) hacerTodo(pendientes);
  }

  function vende(): void {
    const cantidad = Math.min(uno([1, 2]), pilas.frente);
    if (cantidad === 0) return;
    pilas.frente -= cantidad;
    // What was sold before anybody kept its stock took nothing that an annulment could put back.
    const deLoContado = contadas.frente;
    const conLinea = uno([true, false]);
    const opciones = conLinea
      ? {}
      : { fecha: new Date().toISOString(), sinConexion: true, sinPromociones: true };
    const cobrar = () => {
      // On two lines, as somebody may scan it.
      const entrada = { items: Array.from({ length: cantidad }, () => ({ varianteId, cantidad: 1 })) };
      const importeCentavos = cuantoSale(db, entrada, opciones);
      const { id } = vender(db, { ...entrada, pagos: [{ medio: 'efectivo', importeCentavos }] }, opciones);
      if (deLoContado || lleva()) ventas.push({ id, cantidad });
    };
    if (conLinea) cobrar();
    else sinLinea.push(cobrar);
  }

  /** The customer brings everything back. */
  function anula(): void {
    const venta = ventas.pop();
    if (!venta) return;
    pilas.frente += venta.cantidad;
    anularVenta(db, venta.id, '', AUTOR);
    anuladas.push({ ...venta, cambioId: ultimoId(db, sql`auditoria`) });
  }

  /** And takes it all the same. */
  function seLoLleva(): void {
    const venta = anuladas.pop();
    if (!venta || venta.cantidad > pilas.frente) return;
    pilas.frente -= venta.cantidad;
    deshacer(db, venta.cambioId, AUTOR);
    ventas.push(venta);
  }

  function recibe(): void {
    const cantidad = uno([6, 24]);
    pilas.deposito += cantidad;
    cargarLuego(cantidad, !contadas.deposito);
  }

  function cargarLuego(cantidad: number, visto: boolean): void {
    anotarLuego(visto, sinCargar, (anotado) => {
      const yaContada = cerradoEn !== null && anotado.visto;
      const datos = {
        renglones: [{ varianteId, cantidad, costoCentavos: 50 }],
        medio: 'transferencia',
        yaContadas: yaContada ? desdeCuando() : null,
      };
      const { compra, cambioId } = recibirCompra(db, datos, AUTOR);
      compras.push({ id: compra.id, cambioId, cantidad, anotado, yaContada, sinCerrar: cerradoEn === null });
    });
  }

  /** Its cost was wrong: it is taken out, and entered anew when somebody gets round to it. */
  function cargaDeNuevo(): void {
    const compra = compras.pop();
    if (!compra) return;
    const seDeshace = uno([true, false]);
    if (seDeshace) deshacer(db, compra.cambioId, AUTOR);
    else anularCompra(db, compra.id, '', AUTOR);
    const anotadaDespues = anotados.includes(compra.anotado);
    anotados = anotados.filter((otro) => otro !== compra.anotado);
    // What is undone never came, so whoever counted since saw it already; what is annulled leaves now.
    const visto = seDeshace && (compra.yaContada || (compra.sinCerrar && !anotadaDespues));
    const mientrasSeCuenta = anotadaDespues ? compra.anotado.visto : visto || !contadas.frente;
    cargarLuego(compra.cantidad, cerradoEn !== null ? visto : mientrasSeCuenta);
  }

  function rompe(): void {
    if (pilas.frente === 0 || !lleva()) return;
    pilas.frente--;
    anotarLuego(!contadas.frente, sinAnotar, () =>
      sumarAlStock(db, varianteId, { entra: -1, motivo: 'Rotura' }, AUTOR),
    );
  }

  return {
    producto,
    varianteId,
    hay,
    seguir() {
      for (const suceder of uno([
        [vende],
        [vende, recibe],
        [rompe, vende, anula],
        [recibe, vende, rompe],
        [anula, cargaDeNuevo],
        [seLoLleva],
      ])) {
        unMinuto();
        suceder();
      }
      if (unaDeCada(uno, 3)) hacerTodo(sinLinea);
    },
    contar(recuentoId: number, pila: keyof typeof pilas) {
      unMinuto();
      contar(db, recuentoId, { varianteId, cantidad: pilas[pila] });
      contadas[pila] = true;
      unMinuto();
    },
    escribirEnPapel() {
      unMinuto();
      papel = { cantidad: hay(), empezado: new Date().toISOString() };
      contadas.frente = contadas.deposito = true;
      unMinuto();
    },
    pasarElPapel: (recuentoId: number) => contar(db, recuentoId, { varianteId, modo: 'fijar', ...papel }),
    anotarLoPendiente(conLasCompras = true) {
      hacerTodo(sinAnotar);
      if (conLasCompras) hacerTodo(sinCargar);
    },
    cerrar(recuentoId: number) {
      cerradoEn = recuentoId;
    },
    llegarLoVendido: () => hacerTodo(sinLinea),
    /** What was seen in part can't be told: it is counted again. */
    yaEstaba(recuentoId: number): boolean {
      const vistos = new Set(anotados.map((a) => a.visto));
      if (vistos.size < 2) return vistos.has(true);
      unMinuto();
      contar(db, recuentoId, { varianteId, cantidad: hay(), modo: 'fijar' });
      anotados = [];
      for (const anotado of porAnotar) anotado.visto = true;
      return false;
    },
  };
}

/** What moved, as the ledger will know it one day: whoever counted may have seen it before. */
interface Anotado {
  visto: boolean;
}
