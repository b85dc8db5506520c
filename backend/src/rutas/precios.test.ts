/*
 * Checks how a new normal price gets along with a clearance and with printed labels, and what
 * undoing it does to both. `REPRECIAN` holds four ways of changing a price, and both tests run
 * once for each, so a new way added there is covered by the two. An entry has to resolve to an
 * object with `cambio`, the value the tests pass to `deshacer`.
 */
import { expect, test, vi } from 'vitest';
import { AUTOR } from '#pruebas/catalogo.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { articulo, planilla, proveedor } from '#pruebas/planillas.ts';
import { type Comercio, comercioDePrueba } from '#pruebas/servidor.ts';
import { variantesConPrecioNuevo } from '../lib/catalogo/etiquetas.ts';
import { aplicarLiquidacion, terminarLiquidacion } from '../lib/catalogo/liquidacion.ts';
import { marcarEtiquetasImpresas } from '../lib/catalogo/productos/guardar.ts';

type Articulo = Awaited<ReturnType<typeof articulo>>;

const TITULOS = ['Descripción', 'Precio', 'Sugerido'];
/**
 * In the same order as `TITULOS`. Spreading the array into an object yields the mapping by column
 * position: `{ 0: 'descripcion', 1: 'costo', 2: 'sugerido' }`.
 */
const CAMPOS = ['descripcion', 'costo', 'sugerido'];

/** Each takes the normal price of a garment from $ 1.000 to $ 1.100, and gives the change in the log. */
const REPRECIAN: Record<string, (c: Comercio, a: Articulo) => Promise<{ cambio: string | null }>> = {
  'a mass change': ({ dueno }) => dueno.post('/productos/aumento', { porcentaje: 10, aplicar: true }),
  async "a supplier's list"({ dueno }, { id }) {
    // A fresh random value on each call, because a test reprices twice in the same shop.
    const proveedorId = await proveedor(dueno, crypto.randomUUID());
    // The sheet is written in pesos and the API takes centavos, so 1100 here is the same price as
    // the 110_000 applied below.
    const archivo = await planilla([TITULOS, ['Campera', 500, 1100]]);
    const { cuerpo } = await dueno.post('/listas/analizar', { ...archivo, proveedorId });
    await dueno.post('/listas/guardar', { id: cuerpo.id, mapeo: { ...CAMPOS } });
    return dueno.post(`/listas/${proveedorId}/aplicar`, {
      elegidos: [{ productoId: id, precioCentavos: 110_000 }],
    });
  },
  async 'a spreadsheet'({ dueno }) {
    const archivo = await planilla([
      ['Nombre', 'Precio'],
      ['Campera', 1100],
    ]);
    const { id } = (await dueno.post('/importaciones/analizar', archivo)).cuerpo;
    return dueno.post('/importaciones/aplicar', { id });
  },
  "a purchase's review": ({ dueno }, { id, varianteId }) =>
    dueno.post('/compras', {
      renglones: [{ varianteId, cantidad: 1, costoCentavos: 100 }],
      precios: [{ productoId: id, precioCentavos: 110_000 }],
    }),
};

test.each(Object.entries(REPRECIAN))(
  '%s during a clearance moves the price to go back to, and its undo too',
  async (_, repreciar) => {
    const c = await comercioDePrueba('ferreteria');
    const { dueno, db } = c;
    const campera = await articulo(dueno, 'Campera', { precioCentavos: 100_000, stockInicial: 1 });
    const precio = async () => (await dueno.get(`/productos/${campera.id}`)).cuerpo.precioCentavos;
    // With 40 % off, a normal price of 100_000 sells at 60_000 and one of 110_000 at 66_000. Those
    // two pairs explain the figures expected below.
    const liquidar = () => aplicarLiquidacion(db, { tramos: [{ dias: 0, porcentaje: 40 }] }, AUTOR);
    const terminar = () => terminarLiquidacion(db, null, AUTOR);

    liquidar();
    const primero = await repreciar(c, campera);
    expect(await precio()).toBe(66_000);
    // The undo happens while the clearance is still on, so it must lower the clearance price to
    // 60_000 and also the normal price that `terminar` brings back.
    await dueno.deshacer(primero.cambio);
    expect(await precio()).toBe(60_000);
    terminar();
    expect(await precio()).toBe(100_000);

    liquidar();
    const segundo = await repreciar(c, campera);
    // This time the clearance ends before the undo, and another one begins. The change being
    // undone belongs to the earlier round, yet the undo must still act on the normal price and
    // leave the current discount applied.
    terminar();
    expect(await precio()).toBe(110_000);
    liquidar();
    await dueno.deshacer(segundo.cambio);
    expect(await precio()).toBe(60_000);
    terminar();
    expect(await precio()).toBe(100_000);
  },
);

test.each(Object.entries(REPRECIAN))(
  'a label that the undo of %s makes right again is not printed again',
  async (_, repreciar) => {
    enElMomento();
    const c = await comercioDePrueba('ferreteria');
    const campera = await articulo(c.dueno, 'Campera', { precioCentavos: 100_000 });
    const imprimir = () => marcarEtiquetasImpresas(c.db, [campera.id]);
    const aImprimir = () => variantesConPrecioNuevo(c.db).length;
    // Moves the fake clock by a second so that printing, repricing and undoing never fall on the
    // same instant.
    const pasaUnRato = () => vi.advanceTimersByTime(1000);

    pasaUnRato();
    imprimir();
    pasaUnRato();
    const primero = await repreciar(c, campera);
    expect(aImprimir()).toBe(1);
    pasaUnRato();
    await c.dueno.deshacer(primero.cambio);
    // The label on the shelf says 100_000 and the undo has brought that price back, so nothing is
    // left to print.
    expect(aImprimir()).toBe(0);

    const segundo = await repreciar(c, campera);
    pasaUnRato();
    // Now the label is printed with the new price, 110_000. Undoing the change makes that label
    // wrong, so the garment must be listed again.
    imprimir();
    pasaUnRato();
    await c.dueno.deshacer(segundo.cambio);
    expect(aImprimir()).toBe(1);
  },
);
