import assert from 'node:assert/strict';
import { sql } from '#servidor/db/sql.ts';
import { crearPrueba, resolverItem } from '#servidor/lib/catalogo/aPrueba.ts';
import { crearDesdeCaja } from '#servidor/lib/catalogo/productos/desdeCaja.ts';
import { obtenerProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { modificarProducto } from '#servidor/lib/catalogo/productos/guardar.ts';
import { aplicarRecuento } from '#servidor/lib/catalogo/recuentos/aplicar.ts';
import { contar } from '#servidor/lib/catalogo/recuentos/contar.ts';
import { crearRecuento } from '#servidor/lib/catalogo/recuentos/ficha.ts';
import { leerStock } from '#servidor/lib/catalogo/stock.ts';
import { recibirCompra } from '#servidor/lib/compras/recibir.ts';
import { cancelarSena, crearSena } from '#servidor/lib/ventas/senas.ts';
import { sumarPor } from '#shared/tablas.ts';
import { AUTOR, TODAS } from '../../catalogo.ts';
import { cuantoSale, vender } from '../../ventas.ts';
import type { Ala, Tienda } from '../ala.ts';
import { ultimoId } from '../elegir.ts';

/**
 * A garment that is loaded at the till in a hurry, and gets its stock and its sizes while it is sold. Each one has a size
 * from the first day: what hangs on the rail is kept here, and the system has to come to it.
 */
export const PRENDAS: Ala = {
  pasos: [{ nombre: 'completar una prenda mientras se vende', peso: 2, hacer: completar }],
};

const TALLES = ['S', 'M', 'L'] as const;

function completar({ db, uno, pasarDias }: Tienda): void {
  const nombre = `Prenda ${ultimoId(db, sql`productos`) + 1}`;
  const { id } = crearDesdeCaja(db, { nombre, precioCentavos: 1000 }, AUTOR, TODAS);
  const colgadas = { S: uno([1, 6]), M: uno([3, 9]), L: uno([0, 4]) };
  const total = () => sumarPor(TALLES, (talle) => colgadas[talle]);
  const ficha = () => obtenerProducto(db, id);
  const suya = (talle: string) => ficha().variantes.find((v) => v.talle === talle);
  const sinTalles = () => TALLES.filter((talle) => !suya(talle));
  const afuera: (() => unknown)[] = [];

  /** Takes one off the rail: it is known by its size if there are any. What `sacar` gives brings it back. */
  function sale(sacar: (varianteId: number) => (() => unknown) | undefined): void {
    const talle = uno(TALLES);
    if (colgadas[talle] === 0) return;
    const volver = sacar((suya(talle) ?? ficha().variantes[0])?.id ?? 0);
    if (!volver) return;
    colgadas[talle]--;
    afuera.push(() => {
      volver();
      colgadas[talle]++;
    });
  }

  const pasos = [
    () =>
      sale((varianteId) => {
        const items = [{ varianteId, cantidad: 1 }];
        const pagos = [{ medio: 'efectivo', importeCentavos: cuantoSale(db, { items }) }];
        const [vendida] = vender(db, { items, pagos }).renglones;
        return () => vender(db, { items: [{ varianteId, cantidad: 1, devuelveItemId: vendida?.id }] });
      }),
    () =>
      sale((varianteId) => {
        // One that came back before it had a size may stand there without it.
        if (ficha().controlaStock && leerStock(db, varianteId) < 1) return undefined;
        const { items } = crearPrueba(db, { cliente: 'Ana Paz', items: [{ varianteId }] }, AUTOR);
        return () => resolverItem(db, items[0]?.id ?? 0, 'devuelta', AUTOR);
      }),
    () =>
      sale((varianteId) => {
        const datos = { cliente: 'Ana Paz', items: [{ varianteId }], medio: 'efectivo', senaCentavos: 100 };
        const { sena } = crearSena(db, TODAS, datos, AUTOR);
        return () => cancelarSena(db, TODAS, sena.id, {}, AUTOR);
      }),
    () => afuera.shift()?.(),
    function recibir() {
      const talle = uno(TALLES);
      const varianteId = (suya(talle) ?? ficha().variantes[0])?.id;
      recibirCompra(
        db,
        { renglones: [{ varianteId, cantidad: 6, costoCentavos: 50 }], medio: 'transferencia' },
        AUTOR,
      );
      colgadas[talle] += 6;
    },
    function llevarElStock() {
      if (ficha().controlaStock || sinTalles().length < TALLES.length) return;
      modificarProducto(db, id, { controlaStock: true, stockInicial: total() }, AUTOR, TODAS);
    },
    function ponerTalles() {
      // In two goes, where there is a stock that the others can wait in.
      const cuales = sinTalles().slice(0, ficha().controlaStock ? uno([1, 3]) : 3);
      const variantes = cuales.map((talle) => ({ talle, stock: colgadas[talle] }));
      if (cuales.length > 0) modificarProducto(db, id, { controlaStock: true, variantes }, AUTOR, TODAS);
    },
    function contarTodo() {
      const faltan = sinTalles().length;
      if (faltan > 0 && faltan < TALLES.length) return;
      const contadas = faltan
        ? [{ varianteId: ficha().variantes[0]?.id, cantidad: total() }]
        : TALLES.map((talle) => ({ varianteId: suya(talle)?.id, cantidad: colgadas[talle] }));
      const recuento = crearRecuento(db, {}, AUTOR).id;
      for (const contada of contadas) contar(db, recuento, { ...contada, modo: 'fijar' });
      aplicarRecuento(db, recuento, { conMovido: true }, AUTOR);
    },
  ];
  for (let i = 0; i < 12; i++) {
    pasarDias(1 / 1440);
    uno(pasos)();
    const { controlaStock, stock } = ficha();
    if (controlaStock) assert.equal(stock, total(), `El stock de ${nombre} no es lo que hay colgado`);
  }
}
