import { expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, TODAS, unica } from '#pruebas/catalogo.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { cuantoTrae, multiplicadorSugerido } from '#shared/listas.ts';
import { obtenerOCrearProveedor } from '../../catalogo/catalogos.ts';
import { Parecidos, parecido } from '../../catalogo/parecido.ts';
import { modificarProducto } from '../../catalogo/productos/guardar.ts';
import { deCorrido } from '../../nucleo/trabajo.ts';
import { guardarEquivalencias, leerEquivalencias, listarEquivalencias } from './equivalencias.ts';
import { describir, fechaDeCelda } from './renglones.ts';
import { type RenglonAResolver, resolverRenglones } from './resolver.ts';

function comercio() {
  const db = baseConDueno();
  const sur = obtenerOCrearProveedor(db, 'Sur', AUTOR);
  const resolverlo = (renglon: Partial<RenglonAResolver>, proveedorId = sur) => {
    const entero = {
      codigoBarras: null,
      codigoProveedor: null,
      descripcion: 'otra cosa',
      costoCentavos: 0,
      ...renglon,
    };
    return deCorrido(resolverRenglones(db, proveedorId, [entero]))[0];
  };
  const resolver = (...cual: Parameters<typeof resolverlo>) => {
    const r = resolverlo(...cual);
    return r?.articulo
      ? [r.articulo.nombre, r.articulo.como, r.multiplicador]
      : r?.sugerencias.map((s) => `${s.nombre} ${s.parecido}`);
  };
  return { db, sur, resolver, resolverlo };
}

test.each([
  ['Caja x 12', 12],
  ['gaseosa x6', 6],
  ['X 118 G', 1],
  ['x 1000', 1],
  ['x12u', 1],
  ['X 1,5 L', 1],
  ['X 2.25 LTS X 6', 6],
  ['X 5 KILOS X 4', 4],
  ['x 750 cm3 x 12 unid', 12],
  ['x 250 x 10', 1],
  ['max 12', 1],
  ['TORNILLO 6 X 110', 1],
  ['CAÑO 20 X 20 X 2', 1],
  ['COLA 2,25 X 8', 1],
])('"%s" brings %d', (descripcion, trae) => {
  expect(multiplicadorSugerido(descripcion)).toBe(trae);
});

test.each([
  ['COLA 2,25 X 8', 16_800, 'Cola 2,25', 2000, 8],
  ['COLA 2,25X8', 2400, 'Cola 2,25', 2000, 1],
  ['ALFAJOR X 12', 1100, 'Alfajor', 1000, 1],
  ['TORNILLO 6 X 110', 40, 'Tornillo', 35, 1],
  ['CAJA X 500 TORNILLO 4 X 40', 9000, 'Tornillo 4x40', 17, 500],
  ['TORN 4 X 50 X 50', 900, 'Tornillo 4 x 50', 17, 50],
  ['PILA AA X 4', 3500, 'Pila AA x 4', 1000, 1],
])('"%s" at %d, of the "%s" that costs %d, brings %d', (descripcion, pide, nombre, cuesta, trae) => {
  const articulo = { nombre, unidad: 'u' as const };
  const renglon = { descripcion, costoCentavos: pide };
  expect(cuantoTrae(renglon, { ...articulo, costoCentavos: cuesta, precioCentavos: 0 })).toBe(trae);
  // Loaded in a hurry, it has a price alone.
  expect(cuantoTrae(renglon, { ...articulo, costoCentavos: 0, precioCentavos: cuesta * 1.4 })).toBe(trae);
});

test.each([
  ['03/2027', '2027-03-31'],
  ['5/6/26', '2026-06-05'],
  ['2026-3-5 00:00', '2026-03-05'],
  [46_200.4, '2026-06-27'],
  ['31/02/2026', null],
  ['13/2027', null],
  ['1/1/2024', null],
  [29_999, null],
  [79_000, null],
  ['pronto', null],
])('the expiry %s is %s', (celda, dia) => {
  enElMomento('2026-03-01');
  expect(fechaDeCelda(celda)).toBe(dia);
});

test('a row is tied by barcode, by what its own supplier taught, by an own code or by name, in that order', () => {
  const { db, sur, resolver } = comercio();
  const yerba = unica(producto(db, 'Yerba 1 kg', { codigos: [{ codigo: '77900017' }] }));
  const cafe = unica(producto(db, 'Café molido', { codigos: [{ codigo: 'CAF' }] }));
  producto(db, 'Cable x 100 mts', { unidad: 'm' });
  producto(db, 'Tornillo 4 x 50', { codigos: [{ codigo: 'T' }] });
  guardarEquivalencias(
    db,
    sur,
    leerEquivalencias([
      { varianteId: yerba, codigoProveedor: 'A 1', multiplicador: 3 },
      { varianteId: cafe, codigoProveedor: 'A1', descripcion: 'CAFE', multiplicador: 10 },
      { varianteId: cafe, codigoProveedor: '00500', descripcion: 'TORRADO', multiplicador: 2 },
      { varianteId: yerba, descripcion: 'YÉRBA  BULTO', multiplicador: 5 },
      { varianteId: yerba, descripcion: 'mala', multiplicador: 10_001 },
      { varianteId: 999, descripcion: 'no existe' },
      { varianteId: yerba },
      'basura',
    ]),
  );
  expect(listarEquivalencias(db, sur).map((e) => [e.codigo, e.descripcion, e.articulo, e.veces])).toEqual([
    [null, 'yerba bulto', 'Yerba 1 kg', 1],
    ['00500', 'torrado', 'Café molido', 1],
    ['A1', 'cafe', 'Café molido', 2],
  ]);

  const casos: [Partial<RenglonAResolver>, unknown[]][] = [
    [{ codigoBarras: '77900017', codigoProveedor: 'A1', descripcion: 'y x 6' }, ['Yerba 1 kg', 'barras', 6]],
    [{ codigoBarras: '77900017', descripcion: 'Yerba bulto' }, ['Yerba 1 kg', 'barras', 5]],
    [{ codigoProveedor: 'A1', descripcion: 'Yerba 1 kg' }, ['Café molido', 'codigo_proveedor', 10]],
    [{ codigoProveedor: '500', descripcion: 'TORRADO FINO' }, ['Café molido', 'codigo_proveedor', 2]],
    [{ codigoProveedor: '500', descripcion: 'Yerba 1 kg' }, ['Yerba 1 kg', 'nombre_exacto', 1]],
    [{ codigoProveedor: 'CAF', descripcion: 'yerba bulto' }, ['Yerba 1 kg', 'equivalencia', 5]],
    [{ codigoProveedor: 'CAF', descripcion: 'CAFE MOLIDO X 500 G' }, ['Café molido', 'barras', 1]],
    [{ codigoProveedor: 'CAF', descripcion: 'MEDIALUNAS' }, []],
    [{ codigoBarras: 'T', descripcion: 'TORNILLO 4 X 60' }, []],
    [{ codigoBarras: 'T', descripcion: 'YERBA 1 KG' }, ['Yerba 1 kg', 'nombre_exacto', 1]],
    [{ descripcion: 'CABLE X 100 MTS' }, ['Cable x 100 mts', 'nombre_exacto', 100]],
    [{ descripcion: 'TORNILLO 4 X 50' }, ['Tornillo 4 x 50', 'nombre_exacto', 1]],
    [{ codigoProveedor: 'T', descripcion: 'TORN 4 X50 CAJA X 100' }, ['Tornillo 4 x 50', 'barras', 100]],
    [{ descripcion: 'CAFE MOL. TORRADO' }, ['Café molido 0.67']],
    [{ descripcion: 'cafe en granos tostados' }, []],
  ];
  expect(casos.map(([renglon]) => resolver(renglon))).toEqual(casos.map(([, esperado]) => esperado));
  expect(resolver({ codigoProveedor: 'A1' }, obtenerOCrearProveedor(db, 'Norte', AUTOR))).toEqual([]);
});

test('a row brings as many as was learnt, unless that makes no sense of its price and its own words do', () => {
  const { db, sur } = comercio();
  const aprender = (codigoProveedor: string, cuesta: number, multiplicador: number, precioCentavos = 0) => {
    const varianteId = unica(
      producto(db, `Vino ${codigoProveedor}`, { costoCentavos: cuesta, precioCentavos }),
    );
    const descripcion = 'VINO X 6';
    guardarEquivalencias(db, sur, [
      { varianteId, codigoProveedor, descripcion, multiplicador, sinTalle: false },
    ]);
  };
  aprender('BOTELLA', 2280, 1);
  aprender('CAJA', 2280, 6);
  aprender('APURADO', 0, 1, 3500);
  aprender('COSTODECAJA', 13_680, 6, 3500);
  aprender('OFERTA', 1140, 1, 3500);
  const casos: [codigo: string, descripcion: string, pide: number, trae: number][] = [
    ['BOTELLA', 'VINO X 6', 13_680, 6],
    ['BOTELLA', 'VINO X 6', 2400, 1],
    ['BOTELLA', 'VINO X 2', 4560, 2],
    ['BOTELLA', 'VINO', 13_680, 1],
    ['CAJA', 'VINO TINTO X 6', 2400, 1],
    ['CAJA', 'VINO TINTO X 6', 14_000, 6],
    ['APURADO', 'VINO FINO X 6', 13_680, 6],
    ['COSTODECAJA', 'VINO X 6', 14_000, 6],
    // It was bought at half its price once.
    ['OFERTA', 'VINO X 2', 2280, 1],
    // Free, beside those that are paid.
    ['APURADO', 'VINO FINO X 6', 0, 6],
  ];
  const renglones = casos.map(([codigoProveedor, descripcion, costoCentavos]) => ({
    codigoBarras: null,
    codigoProveedor,
    descripcion,
    costoCentavos,
  }));
  const resueltos = deCorrido(resolverRenglones(db, sur, renglones));
  expect(resueltos.map((r) => r.multiplicador)).toEqual(casos.map((caso) => caso[3]));
});

test('of what looks alike, the one that says the same with its measures is offered first, and no other', () => {
  const { db, sur, resolverlo } = comercio();
  for (const nombre of [
    'Tarugo 8',
    'Tarugo 8 con tope',
    'Llave francesa 10',
    'Llave combinada 10',
    'Codo 40 a 90',
  ])
    producto(db, nombre);
  const casos = [
    ['TARUGO NYLON N° 8', 'Tarugo 8'],
    ['TARUGO NYLON 8 C/TOPE', 'Tarugo 8 con tope'],
    ['LLAVE COMB. 10 MM', 'Llave combinada 10'],
    ['LLAVE 10', undefined],
    ['LLAVE AJUSTABLE 10', undefined],
    ['CODO 40 A 45', undefined],
  ] as const;
  const ofrecido = (descripcion: string) =>
    resolverlo({ descripcion })?.sugerencias.find((s) => s.probable)?.nombre;
  expect(casos.map(([descripcion]) => ofrecido(descripcion))).toEqual(casos.map(([, nombre]) => nombre));

  // Of what a file tells apart, only one can be it; in boxes of another size it is the same.
  const renglones = [
    'TARUGO MADERA 8',
    'TARUGO NYLON 8',
    'LLAVE COMB 10 CAJA X 12',
    'LLAVE COMB 10 CAJA X 24',
  ].map((descripcion) => ({
    codigoBarras: null,
    codigoProveedor: null,
    descripcion,
    costoCentavos: 0,
  }));
  const juntos = deCorrido(resolverRenglones(db, sur, renglones));
  expect(juntos.map((r) => r.sugerencias.find((s) => s.probable)?.nombre)).toEqual([
    undefined,
    undefined,
    'Llave combinada 10',
    'Llave combinada 10',
  ]);
});

test('size and colour choose a variant only when nothing else could be meant', () => {
  const { db, resolver } = comercio();
  const variantes = ['S', 'M', 'L'].flatMap((talle) =>
    ['Azul marino', 'Rojo'].map((color) => ({ talle, color })),
  );
  producto(db, 'Remera lisa', { variantes });
  producto(db, 'Remera rayada', { variantes: [{ talle: 'M', color: 'Rojo' }] });
  const de = (base: string, talle: string, color: string) => resolver(describir(base, talle, color, null));

  expect(de('REMERA LISA ALG', 'm', 'AZUL')).toEqual(['Remera lisa · M · Azul marino', 'talle_color', 1]);
  expect(de('REMERA LISA ALG', 'L', 'ROJA')).toEqual(['Remera lisa · L · Rojo', 'talle_color', 1]);
  expect(de('REMERA', 'M', 'ROJO')?.slice(0, 2)).toEqual([
    'Remera lisa · M · Rojo 0.5',
    'Remera rayada · M · Rojo 0.5',
  ]);
  expect(de('REMERA LISA', 'M', '')).toEqual([
    'Remera lisa · M · Azul marino 1',
    'Remera lisa · M · Rojo 1',
    'Remera rayada · M · Rojo 0.5',
    'Remera lisa · L · Azul marino 1',
  ]);
});

test('a colour is known by its name, whatever ending the article gives it, and an article is not', () => {
  const { db, sur, resolverlo } = comercio();
  const variantes = ['Blanco', 'Negro', 'Negro mate'].map((color) => ({ talle: 'S', color }));
  const varianteId = producto(db, 'Gorra lisa', { variantes }).variantes[0]?.id ?? 0;
  producto(db, 'Gorro liso', { variantes });
  const aprendida = {
    codigoProveedor: '7',
    descripcion: 'GORRA',
    varianteId,
    sinTalle: true,
    multiplicador: 1,
  };
  guardarEquivalencias(db, sur, [aprendida]);
  const hallado = (renglon: Partial<RenglonAResolver>) => {
    const { articulo, sugerencias = [] } = resolverlo(renglon) ?? {};
    return (articulo ?? sugerencias.find((s) => s.probable))?.nombre;
  };
  expect([
    hallado({ descripcion: 'GORRA LISA NEGRA T.S' }),
    hallado({ descripcion: 'GORRO LISO NEGRO T.S' }),
    hallado({ ...describir('GORRA', 'S', 'NEGRA', null), codigoProveedor: '7' }),
  ]).toEqual(['Gorra lisa · S · Negro', 'Gorro liso · S · Negro', 'Gorra lisa · S · Negro']);
});

test('a row enters in the size that it states; without one, in that of its code alone, or somebody is asked', () => {
  const { db, sur, resolver, resolverlo } = comercio();
  const { variantes } = producto(db, 'Zapatilla', {
    variantes: ['38', '39', '40'].map((talle) => ({ talle, codigos: [{ codigo: `Z-${talle}` }] })),
  });
  const remera = producto(db, 'Remera', { codigos: [{ codigo: 'R' }] });
  const aprender = (codigoProveedor: string, descripcion: string, varianteId = 0, sinTalle = false) =>
    guardarEquivalencias(db, sur, [{ codigoProveedor, descripcion, varianteId, sinTalle, multiplicador: 2 }]);
  aprender('Z', 'ZAPATILLA · 40', variantes[2]?.id);
  aprender('Z39', 'ZAPAT 39', variantes[1]?.id);
  aprender('Z7', 'ZAPAT · 7.5', variantes[0]?.id);
  aprender('ZL', 'ZAPAT', variantes[0]?.id, true);
  aprender('ZN', 'ZAPATILLA', variantes[0]?.id);
  aprender('RE', 'REMERAS', unica(remera));

  const PREGUNTA = 'which size?';
  const probar = (
    casos: readonly [codigo: string, base: string, talle: string, color: string, es: string][],
  ) =>
    expect(
      casos.map(([codigoProveedor, base, talle, color]) => {
        const renglon = { codigoProveedor, ...describir(base, talle, color, null) };
        return resolverlo(renglon)?.entero ? PREGUNTA : resolver(renglon)?.join();
      }),
    ).toEqual(casos.map((caso) => caso[4]));
  probar([
    ['Z', 'ZAPATILLA', '38', '', 'Zapatilla · 38,codigo_proveedor,2'],
    ['Z', 'ZAPATILLA', '39', '', 'Zapatilla · 39,codigo_proveedor,2'],
    ['Z', 'ZAPATILLA', '40', '', 'Zapatilla · 40,codigo_proveedor,2'],
    ['Z', 'ZAPATILLA', '41', '', PREGUNTA],
    ['Z', 'ZAPATILLA', '', '', PREGUNTA],
    ['ZL', 'ZAPAT', '', '', PREGUNTA],
    ['ZN', 'ZAPATILLA', '', '', PREGUNTA],
    ['', 'zapatilla', '', '', PREGUNTA],
    ['Z39', 'ZAPAT. 39', '', '', 'Zapatilla · 39,codigo_proveedor,2'],
    ['Z7', 'ZAPAT', '7.5', '', 'Zapatilla · 38,codigo_proveedor,2'],
    ['Z-40', 'ZAPATILLA LONA', '', 'CRUDO', 'Zapatilla · 40,barras,1'],
    ['RE', 'OTRA', 'S', '', 'Remera,codigo_proveedor,2'],
  ]);

  // It comes in sizes after its supplier's code, its own one and its name were known.
  modificarProducto(db, remera.id, { variantes: [{ talle: 'S' }, { talle: 'M' }] }, AUTOR, TODAS);
  probar([
    ['RE', 'OTRA', '', '', PREGUNTA],
    ['R', 'REMERA LISA', '', '', PREGUNTA],
    ['', 'remera', '', '', PREGUNTA],
    ['RE', 'OTRA', 'm', '', 'Remera · M,codigo_proveedor,2'],
  ]);
});

test('filed by their words, names are exactly as alike as compared one by one', () => {
  const partes = ['choc', 'chocolate', 'cho', 'ch', 'leche leche', '1 kg', '1000 g', '100g', 'de', ''];
  const nombres = partes.flatMap((a) => partes.map((b) => `${a} ${b}`));
  const fichados = new Parecidos<string>();
  for (const nombre of nombres) fichados.agregar(nombre, nombre);
  for (const buscado of nombres) {
    const hallados = fichados.buscar(buscado, 0.01).map((h) => [h.cosa, h.parecido] as const);
    const unoPorUno = nombres.map((n) => [n, parecido(buscado, n)] as const).filter(([, p]) => p > 0);
    expect(new Map(hallados)).toEqual(new Map(unoPorUno));
  }
});
