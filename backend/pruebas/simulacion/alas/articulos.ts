import assert from 'node:assert/strict';
import { dato, sql } from '#servidor/db/sql.ts';
import { ajustarStock } from '#servidor/lib/catalogo/cuantosHay.ts';
import { aumentoMasivo } from '#servidor/lib/catalogo/productos/aumento.ts';
import type { DatosProducto } from '#servidor/lib/catalogo/productos/datos.ts';
import { crearDesdeCaja } from '#servidor/lib/catalogo/productos/desdeCaja.ts';
import { obtenerProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { crearProducto, modificarProducto } from '#servidor/lib/catalogo/productos/guardar.ts';
import { aplicarRecuento } from '#servidor/lib/catalogo/recuentos/aplicar.ts';
import { contar } from '#servidor/lib/catalogo/recuentos/contar.ts';
import { crearRecuento } from '#servidor/lib/catalogo/recuentos/ficha.ts';
import { redondeoDelComercio } from '#servidor/lib/catalogo/redondeo.ts';
import { analizarFilas } from '#servidor/lib/compras/importacion/analisis.ts';
import { aplicarImportacion } from '#servidor/lib/compras/importacion/aplicar.ts';
import { recibirCompra } from '#servidor/lib/compras/recibir.ts';
import { preciosARevisar } from '#servidor/lib/compras/sugerido.ts';
import { deshacer } from '#servidor/lib/nucleo/auditoria.ts';
import { deCorrido } from '#servidor/lib/nucleo/trabajo.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { redondearPrecio } from '#shared/redondeos.ts';
import { sumarPor } from '#shared/tablas.ts';
import { AUTOR, TODAS } from '../../catalogo.ts';
import { cuantoSale, vender } from '../../ventas.ts';
import type { Ala, Tienda } from '../ala.ts';
import { ultimoId, unaDeCada } from '../elegir.ts';

/**
 * Articles as shops have them: loaded in a hurry, sold, and completed when somebody has the time. What is really on the
 * shelves is kept here. Once somebody has said how many there are, the system has it too, whatever becomes of them, and
 * nothing was ever lost.
 */
export const ARTICULOS: Ala = {
  pasos: [
    { nombre: 'cargar una prenda al paso, y después su stock y sus talles', peso: 3, hacer: completarPrenda },
    { nombre: 'vender cajas que un día se cuentan por lo que traen', peso: 2, hacer: contarPorAdentro },
    { nombre: 'comprar alimento por turno a dos proveedores', peso: 2, hacer: comprarPorTurno },
  ],
};

/** What people do at the till and with the goods that come, of any article. */
function mostrador({ db, uno }: Tienda) {
  const ventas: { venta: Venta; vuelve(): void }[] = [];
  /** What was entered and never came, or came once and was entered twice. */
  const deMas: number[] = [];
  function recibe(varianteId: number, cantidad: number): number {
    const datos = { renglones: [{ varianteId, cantidad, costoCentavos: 0 }], medio: 'transferencia' };
    return recibirCompra(db, datos, AUTOR).cambioId;
  }
  return {
    recibe,
    cargaDeMas: (varianteId: number) => void deMas.push(recibe(varianteId, 6)),
    hayDeMas: () => deMas.length > 0,
    deshaceLaCarga(): void {
      for (const cambio of deMas.splice(uno([0, deMas.length - 1]), 1)) deshacer(db, cambio, AUTOR);
    },
    /** `vuelve` tells that the customer brought it back. */
    vende(varianteId: number, vuelve: () => void): void {
      const entrada = { items: [{ varianteId, cantidad: 1 }] };
      const importeCentavos = cuantoSale(db, entrada);
      const venta = vender(db, { ...entrada, pagos: [{ medio: 'efectivo', importeCentavos }] });
      ventas.push({ venta, vuelve });
    },
    vuelveAlgo(): void {
      const vendida = ventas.splice(uno([0, ventas.length - 1]), 1)[0];
      if (!vendida) return;
      const [{ id: devuelveItemId, varianteId } = {}] = vendida.venta.renglones;
      vender(db, { items: [{ varianteId, cantidad: 1, devuelveItemId }], reintegro: { medio: 'efectivo' } });
      vendida.vuelve();
    },
  };
}

/** Changes of a record, of which the last one may be taken back. */
function ficha<Sabido>(
  { db }: Tienda,
  id: number,
  recordar: () => Sabido,
  volverA: (sabido: Sabido) => void,
) {
  let cambios: { id: number; sabido: Sabido; llevaba: boolean }[] = [];
  const llevaStock = () => obtenerProducto(db, id).controlaStock;
  return {
    cambia(datos: DatosProducto): void {
      const [sabido, llevaba] = [recordar(), llevaStock()];
      const habia = ultimoId(db, sql`auditoria`);
      modificarProducto(db, id, datos, AUTOR, TODAS);
      const cambio = ultimoId(db, sql`auditoria`);
      if (cambio !== habia) cambios.push({ id: cambio, sabido, llevaba });
    },
    seArrepiente(): void {
      const cambio = cambios.pop();
      if (!cambio) return;
      deshacer(db, cambio.id, AUTOR);
      volverA(cambio.sabido);
      // Somebody counted it since, so that it goes on keeping its stock.
      if (llevaStock() !== cambio.llevaba) cambios = [];
    },
    /** Somebody changed it otherwise, and the ones before stay. */
    queda(): void {
      cambios = [];
    },
  };
}

/** Whatever happens to an article, one thing after another. */
function vivir(
  { uno, pasarDias }: Tienda,
  sucesos: readonly (() => void)[],
  revisar: (despuesDe: string) => void,
): void {
  const hechos: string[] = [];
  while (hechos.length < 12) {
    const suceder = uno(sucesos);
    hechos.push(suceder.name);
    pasarDias(1 / 1440);
    suceder();
    revisar(`después de ${hechos.join(', ')}`);
  }
}

function nadaSePerdio({ db }: Tienda, productoId: number, despuesDe: string): void {
  const perdido = dato<number>(
    db,
    sql`SELECT ROUND(TOTAL(m.cantidad), 3) + 0 FROM perdidas p JOIN movimientos_stock m ON m.id = p.movimiento_id
        JOIN variantes v ON v.id = m.variante_id WHERE p.activo = 1 AND v.producto_id = ${productoId}`,
  );
  assert.equal(perdido, 0, `Figura una pérdida, y no se perdió nada, ${despuesDe}`);
}

const MEDIDAS = ['S', 'M', 'L'] as const;
type Medida = (typeof MEDIDAS)[number];

function completarPrenda(tienda: Tienda): void {
  const { db, uno } = tienda;
  const lado = uno(['talle', 'color'] as const);
  const elOtro = lado === 'talle' ? 'color' : 'talle';
  const reales: Record<Medida, number> = { S: uno([0, 3, 5]), M: uno([1, 4]), L: uno([0, 2, 9]) };
  const nombre = `Prenda ${ultimoId(db, sql`productos`) + 1}`;
  const { id } = uno([
    () => crearDesdeCaja(db, { nombre, precioCentavos: 100 }, AUTOR, TODAS),
    // Nobody had the time to count them.
    () => crearProducto(db, { nombre, precioCentavos: 100 }, AUTOR, TODAS),
  ])();
  const hay = () => sumarPor(MEDIDAS, (medida) => reales[medida]);
  /** How many there are of those is known to the system. */
  let dichas: readonly Medida[] = [];
  const { vende, recibe, vuelveAlgo, hayDeMas, deshaceLaCarga, ...caja } = mostrador(tienda);
  const { cambia, seArrepiente, queda } = ficha(
    tienda,
    id,
    () => dichas,
    (antes) => (dichas = antes),
  );

  const variantes = () => obtenerProducto(db, id).variantes;
  /** The one that says most of it. */
  const laDe = (medida: Medida) =>
    variantes()
      .filter((v) => v[lado] === medida)
      .toSorted((a, b) => Number(Boolean(b[elOtro])) - Number(Boolean(a[elOtro])))[0];
  const sinMedida = () => variantes().find((v) => !v[lado])?.id ?? 0;
  const varianteDe = (medida: Medida) => laDe(medida)?.id ?? sinMedida();
  /** People go through them from either end. */
  function loQueSeVe() {
    const vistas = variantes().map(({ id: varianteId }) => {
      const suyas = MEDIDAS.filter((medida) => varianteDe(medida) === varianteId);
      return { varianteId, cuantos: sumarPor(suyas, (medida) => reales[medida]) };
    });
    return uno([vistas, vistas.toReversed()]);
  }

  function vendeUna(): void {
    const quedan = MEDIDAS.filter((medida) => reales[medida] > 0);
    if (quedan.length === 0) return;
    const medida = uno(quedan);
    reales[medida]--;
    const sinDecirCual = !laDe(medida);
    vende(varianteDe(medida), () => {
      reales[medida]++;
      // It is among those without a size, of which nobody knows how many there are.
      if (sinDecirCual && dichas.length < MEDIDAS.length) dichas = dichas.filter((m) => m !== medida);
    });
  }

  function llegan(): void {
    const medida = uno(MEDIDAS);
    reales[medida] += 6;
    recibe(varianteDe(medida), 6);
  }

  function cargaDeMas(): void {
    caja.cargaDeMas(sinMedida());
  }

  function tieneMedidas(): void {
    // Where nobody knows how many there are, a part of them would leave the rest unknown for good.
    const algunas = dichas.length === MEDIDAS.length ? uno([0, 1, 2]) : 0;
    const nuevas = MEDIDAS.filter((medida) => !laDe(medida)).slice(algunas);
    const conCuantos = uno([true, false]);
    cambia({
      variantes: nuevas.map((medida) => ({ [lado]: medida, stock: conCuantos ? reales[medida] : undefined })),
      ...(conCuantos && { controlaStock: true }),
    });
    if (conCuantos && nuevas.some((medida) => reales[medida] > 0))
      dichas = [...new Set([...dichas, ...nuevas])];
  }

  function tieneLasDos(): void {
    const suyas = MEDIDAS.filter((medida) => laDe(medida));
    cambia({ variantes: suyas.map((medida) => ({ [lado]: medida, [elOtro]: 'Único' })) });
  }

  function diceCuantasHay(): void {
    const { controlaStock, stock } = obtenerProducto(db, id);
    const formas = [aMano, contando];
    // What a sheet has as it was, nobody may have looked at.
    if (variantes().length === 1 && hay() > 0 && hay() !== stock) formas.push(conPlanilla);
    if (variantes().length === 1 && !controlaStock) formas.push(enSuFicha);
    const decir = uno(formas);
    decir();
    if (!controlaStock && decir !== enSuFicha) queda();
    dichas = MEDIDAS;
  }

  function enSuFicha(): void {
    cambia({ controlaStock: true, stockInicial: hay() });
  }

  function aMano(): void {
    for (const { varianteId, cuantos } of loQueSeVe())
      ajustarStock(db, varianteId, cuantos, 'Lo conté', AUTOR);
  }

  function contando(): void {
    const recuento = crearRecuento(db, { nombre }, AUTOR).id;
    for (const { varianteId, cuantos } of loQueSeVe())
      contar(db, recuento, { varianteId, cantidad: cuantos });
    // The shop is open meanwhile.
    if (unaDeCada(uno, 2)) vendeUna();
    aplicarRecuento(db, recuento, { conMovido: true }, AUTOR);
  }

  function conPlanilla(): void {
    const filas = [
      ['Nombre', 'Stock'],
      [nombre, hay()],
    ];
    const analisis = deCorrido(analizarFilas(db, filas, 'stock'));
    aplicarImportacion(db, { id: analisis.id, actualizarStock: true }, AUTOR);
  }

  vivir(
    tienda,
    [
      ...[vendeUna, vendeUna, llegan, vuelveAlgo, cargaDeMas, deshaceLaCarga],
      tieneMedidas,
      tieneLasDos,
      diceCuantasHay,
      seArrepiente,
    ],
    (despuesDe) => {
      if (hayDeMas()) return;
      const { stock } = obtenerProducto(db, id);
      if (dichas.length === MEDIDAS.length) assert.equal(stock, hay(), `No es lo que hay, ${despuesDe}`);
      nadaSePerdio(tienda, id, despuesDe);
    },
  );
}

/** Cans, and cases of six of them that the shop counts apart until somebody tells what they bring. */
function contarPorAdentro(tienda: Tienda): void {
  const { db, uno } = tienda;
  const reales = { latas: uno([0, 5, 24]), cajas: uno([2, 10]) };
  const numero = ultimoId(db, sql`productos`) + 1;
  const crear = (nombre: string, stockInicial: number) =>
    crearProducto(db, { nombre: `${nombre} ${numero}`, precioCentavos: 100, stockInicial }, AUTOR, TODAS);
  const [lata, caja] = [crear('Lata', reales.latas), crear('Caja', reales.cajas)];
  const [deLata = 0, deCaja = 0] = [lata, caja].map(({ variantes }) => variantes[0]?.id);
  const { vende, recibe, vuelveAlgo } = mostrador(tienda);
  const { cambia, seArrepiente } = ficha(
    tienda,
    caja.id,
    () => undefined,
    () => undefined,
  );

  function vendeLata(): void {
    if (reales.latas === 0) return;
    reales.latas--;
    vende(deLata, () => reales.latas++);
  }
  function vendeCaja(): void {
    const { stock, controlaStock } = obtenerProducto(db, caja.id);
    // What the system hasn't got apart is forgotten once it is counted by what it brings.
    if (reales.cajas === 0 || (controlaStock && stock <= 0)) return;
    reales.cajas--;
    vende(deCaja, () => reales.cajas++);
  }
  function llegan(): void {
    reales.cajas += 4;
    recibe(deCaja, 4);
  }
  function otraPresentacion(): void {
    const { pack, kit } = obtenerProducto(db, caja.id);
    if (pack || kit)
      cambia({ packVarianteId: null, kit: null, controlaStock: true, stockInicial: reales.cajas });
    else if (uno([true, false])) cambia({ packVarianteId: deLata, packCantidad: 6 });
    else cambia({ kit: [{ varianteId: deLata, cantidad: 6 }] });
  }

  vivir(tienda, [vendeLata, vendeCaja, llegan, vuelveAlgo, otraPresentacion, seArrepiente], (despuesDe) => {
    const { stock, controlaStock } = obtenerProducto(db, caja.id);
    const latas = obtenerProducto(db, lata.id).stock + (controlaStock ? 6 * stock : 0);
    assert.equal(latas, reales.latas + 6 * reales.cajas, `No es lo que hay, ${despuesDe}`);
    for (const { id } of [lata, caja]) nadaSePerdio(tienda, id, despuesDe);
  });
}

/**
 * What the bag costs comes and goes, and what is sold out of it or holds it goes along. Whatever prices somebody lets
 * follow meanwhile, for the same cost the same one is proposed again.
 */
function comprarPorTurno(tienda: Tienda): void {
  const { db, uno } = tienda;
  const numero = ultimoId(db, sql`productos`) + 1;
  const crear = (nombre: string, datos: DatosProducto) => {
    const { id, variantes } = crearProducto(db, { nombre: `${nombre} ${numero}`, ...datos }, AUTOR, TODAS);
    return { id, varianteId: variantes[0]?.id ?? 0 };
  };
  // Most begin with a name and a price.
  const bolsa = crear('Bolsa', { precioCentavos: 1_350_000, costoCentavos: uno([0, 0, 700_000]) });
  const de = { varianteId: bolsa.varianteId, cantidad: 2 };
  const deBolsa = [
    crear('Suelto', {
      ...{ unidad: 'kg', sueltoDeVarianteId: bolsa.varianteId, sueltoCantidad: 15 },
      precioCentavos: 120_000,
    }),
    crear('Pack', { packVarianteId: bolsa.varianteId, packCantidad: 2, precioCentavos: 2_500_000 }),
    crear('Kit', { kit: [de], precioCentavos: 2_600_000 }),
  ];
  const suyos = new Set([bolsa, ...deBolsa].map(({ id }) => id));
  const propuestos = new Map<string, number>();
  let compras: number[] = [];

  const aUnCosto = (costoCentavos: number) => [{ varianteId: bolsa.varianteId, cantidad: 1, costoCentavos }];
  const revisar = (renglones: unknown) =>
    preciosARevisar(db, renglones).filter((p) => suyos.has(p.productoId));

  function llega(): void {
    const renglones = aUnCosto(uno([700_000, 780_000]));
    const revisados = revisar(renglones);
    for (const { nombre, costoNuevoCentavos, precioSugeridoCentavos } of revisados) {
      const cual = `${nombre} a ${costoNuevoCentavos}`;
      assert.equal(precioSugeridoCentavos, propuestos.get(cual) ?? precioSugeridoCentavos, cual);
      propuestos.set(cual, precioSugeridoCentavos);
    }
    const precios = revisados
      .filter(() => uno([true, true, false]))
      .map((p) => ({ productoId: p.productoId, precioCentavos: p.precioSugeridoCentavos }));
    compras.push(recibirCompra(db, { renglones, precios, medio: 'transferencia' }, AUTOR).cambioId);
  }

  function nuncaLlego(): void {
    const cambioId = compras.pop();
    if (cambioId) deshacer(db, cambioId, AUTOR);
    // Nobody knows any more what it costs.
    if (compras.length === 0) propuestos.clear();
  }

  /** A raise is no new profit: the next delivery asks for as many per cent as it is dearer, whatever was left before. */
  function aumentan(): void {
    const aumento = {
      porcentaje: uno([10, -10]),
      // Any other price would be rounded on its way back.
      redondeo: uno(['diez', 'cien']),
      ...uno([
        { productos: [bolsa.id], incluirCosto: true },
        { productos: [...suyos], incluirCosto: uno([true, false]) },
      ]),
    };
    aumentoMasivo(db, aumento, AUTOR, true);
    if (unaDeCada(uno, 3)) return void deshacer(db, ultimoId(db, sql`auditoria`), AUTOR);
    for (const p of revisar(aUnCosto(uno([800_000, 900_000, 1_000_000])))) {
      const masCaro = Math.max(1, p.costoNuevoCentavos / p.costoAnteriorCentavos);
      const loMas = redondearPrecio(Math.round(p.precioActualCentavos * masCaro), redondeoDelComercio(db));
      assert.ok(p.precioSugeridoCentavos <= loMas, `Un aumento se suma a la compra: ${JSON.stringify(p)}`);
    }
    propuestos.clear();
    compras = [];
  }

  vivir(tienda, [llega, llega, llega, nuncaLlego, aumentan], () => {});
}
