import assert from 'node:assert/strict';
import { sql } from '#servidor/db/sql.ts';
import { crearProducto } from '#servidor/lib/catalogo/productos/guardar.ts';
import { aplicarRecuento, contar, crearRecuento, detalleRecuento } from '#servidor/lib/catalogo/recuentos.ts';
import { ajustarStock, leerStock } from '#servidor/lib/catalogo/stock.ts';
import { recibirCompra } from '#servidor/lib/compras/recibir.ts';
import { AUTOR, TODAS } from '../../catalogo.ts';
import { cuantoSale, vender } from '../../ventas.ts';
import type { Ala, Tienda } from '../ala.ts';
import { ultimoId, unaDeCada } from '../elegir.ts';

/** Stock counts with the shop open. What is really on the shelves is kept here, and the system has to find it. */
export const RECUENTOS: Ala = {
  pasos: [{ nombre: 'contar de a dos mientras se vende', peso: 3, hacer: contarDeADos }],
};

/** Each counts one of the two articles of a sector, and sets to 0 what is left of it. */
async function contarDeADos(tienda: Tienda): Promise<void> {
  const { db, uno } = tienda;
  const sector = `Sector ${ultimoId(db, sql`recuentos`) + 1}`;
  const estantes = [1, 2].map((cual) => abrirEstante(tienda, `${sector}, ${cual}`, sector));
  const { categoriaId } = estantes[0]?.producto ?? {};
  for (const estante of estantes) estante.seguir();
  const recuentos = estantes.map((estante) => ({
    estante,
    id: crearRecuento(db, { categoriaId }, AUTOR).id,
  }));
  for (const { estante, id } of recuentos) {
    for (const pila of ['frente', 'deposito'] as const) {
      estante.contar(id, pila);
      for (const cada of estantes) cada.seguir();
    }
  }
  for (const { estante, id } of recuentos) {
    // Somebody may type the invoices the day after.
    estante.anotarLoPendiente(uno([true, false]));
    const { items } = await detalleRecuento(db, id);
    const dudas = items
      .filter((i) => i.dudoso)
      .map((i) => ({ varianteId: i.varianteId, dudoso: i.dudoso, yaEstaba: estante.yaEstaba(id) }));
    aplicarRecuento(db, id, { conMovido: true, sinContarEnCero: uno([true, false]), dudas }, AUTOR);
    estante.cerrar();
  }
  for (const { anotarLoPendiente, llegarLoVendido, varianteId, hay } of estantes) {
    const llegan = [() => anotarLoPendiente(), llegarLoVendido];
    for (const llegar of uno([llegan, llegan.toReversed()])) llegar();
    assert.equal(leerStock(db, varianteId), hay(), `El stock de la variante ${varianteId} no es lo que hay`);
  }
}

/** An article, in front and in the store-room. Customers take from the front, which is counted first. */
function abrirEstante({ db, uno, pasarDias }: Tienda, nombre: string, categoriaNueva: string) {
  const pilas = { frente: uno([3, 10, 25]), deposito: uno([0, 4, 20]) };
  const contadas = { frente: false, deposito: false };
  const hay = () => pilas.frente + pilas.deposito;
  const stockInicial = hay() + uno([0, 0, -2, 3]);
  const datos = { nombre, categoriaNueva, precioCentavos: 100, stockInicial };
  const producto = crearProducto(db, datos, AUTOR, TODAS);
  const varianteId = producto.variantes[0]?.id ?? 0;
  const sinAnotar: (() => void)[] = [];
  const sinCargar: (() => void)[] = [];
  const sinLinea: (() => void)[] = [];
  let cerrado = false;
  let seConto = false;
  /** Of what was entered since the first pass, whether the pile was counted after it moved. */
  const vistos: boolean[] = [];

  const unMinuto = () => pasarDias(1 / 1440);
  const hacerTodo = (pendientes: (() => void)[]) => {
    for (const hacer of pendientes.splice(0)) {
      unMinuto();
      hacer();
    }
  };

  /** It is entered at once, or when somebody gets round to it. */
  function mover(
    pila: keyof typeof pilas,
    cuanto: number,
    pendientes: (() => void)[],
    anotar: (yaContado: boolean) => unknown,
  ): void {
    pilas[pila] += cuanto;
    const seCuentaDespues = !contadas[pila];
    pendientes.push(() => {
      anotar(cerrado && (seCuentaDespues || seConto));
      if (contadas.frente) vistos.push(seCuentaDespues);
    });
    if (uno([true, false])) hacerTodo(pendientes);
  }

  function vende(): void {
    const cantidad = Math.min(uno([1, 2]), pilas.frente);
    if (cantidad === 0) return;
    pilas.frente -= cantidad;
    const conLinea = uno([true, false]);
    const opciones = conLinea
      ? {}
      : { fecha: new Date().toISOString(), sinConexion: true, sinPromociones: true };
    const cobrar = () => {
      const entrada = { items: [{ varianteId, cantidad }] };
      const importeCentavos = cuantoSale(db, entrada, opciones);
      vender(db, { ...entrada, pagos: [{ medio: 'efectivo', importeCentavos }] }, opciones);
    };
    if (conLinea) cobrar();
    else sinLinea.push(cobrar);
  }

  function recibe(): void {
    const cantidad = uno([6, 24]);
    const renglones = [{ varianteId, cantidad, costoCentavos: 50 }];
    mover('deposito', cantidad, sinCargar, (yaContada) => {
      const yaContadas = yaContada ? [varianteId] : [];
      recibirCompra(db, { renglones, medio: 'transferencia', yaContadas }, AUTOR);
    });
  }

  function rompe(): void {
    if (pilas.frente === 0) return;
    mover('frente', -1, sinAnotar, () =>
      ajustarStock(db, varianteId, leerStock(db, varianteId) - 1, 'Rotura', AUTOR),
    );
  }

  return {
    producto,
    varianteId,
    hay,
    seguir() {
      for (const suceder of uno([[], [vende], [vende, recibe], [rompe, vende], [recibe, vende, rompe]])) {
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
    anotarLoPendiente(conLasCompras = true) {
      hacerTodo(sinAnotar);
      if (conLasCompras) hacerTodo(sinCargar);
    },
    cerrar() {
      cerrado = true;
    },
    llegarLoVendido: () => hacerTodo(sinLinea),
    /** What was seen in part can't be told: it is counted again. */
    yaEstaba(recuentoId: number): boolean {
      if (vistos.includes(true) && vistos.includes(false)) {
        unMinuto();
        contar(db, recuentoId, { varianteId, cantidad: hay(), modo: 'fijar' });
        seConto = true;
      }
      return vistos[0] ?? false;
    },
  };
}
