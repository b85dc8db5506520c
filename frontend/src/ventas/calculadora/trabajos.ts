import { formatearNumero, redondear } from '#shared/formato.ts';

/**
 * What a job takes, by the usual yields of the trade. Each material says its own, so that whoever knows the
 * maker's can tell how far off it is.
 */

export interface Material {
  nombre: string;
  cantidad: number;
  unidad: keyof typeof SIMBOLOS;
  /** The yield that it was worked out with. */
  criterio: string;
}

interface Eleccion {
  titulo: string;
  opciones: readonly string[];
}

interface Medida {
  titulo: string;
  sufijo?: string;
  inicial: number;
  entera?: boolean;
}

interface Datos {
  /** In m², without doors and windows. */
  superficie: number;
  /** Which of `eleccion`. */
  opcion: number;
  /** One for each of `medidas`. */
  medidas: readonly number[];
}

export interface Trabajo {
  nombre: string;
  /** What the second side of each stretch is called. */
  lado: 'Alto' | 'Ancho';
  eleccion: Eleccion;
  medidas: readonly Medida[];
  /** In percent. */
  desperdicio: number;
  consejo: string;
  /** Without waste, and not rounded. */
  lleva(datos: Datos): Material[];
}

type Consumo = readonly [nombre: string, cuanto: number, unidad: Material['unidad']];

/** Materials that grow with one measure: so much for each m² or m³. */
function por(base: number, deQue: string, consumos: readonly Consumo[]): Material[] {
  return consumos.map(([nombre, cuanto, unidad]) => ({
    nombre,
    unidad,
    cantidad: base * cuanto,
    criterio: `${conUnidad(redondear(cuanto, 2), unidad)} por ${deQue}`,
  }));
}

export const SIMBOLOS = { u: '', l: 'L', kg: 'kg', m: 'm', 'm²': 'm²', 'm³': 'm³' };

/** "12", "4,5 kg" */
export function conUnidad(cantidad: number, unidad: Material['unidad']): string {
  return `${formatearNumero(cantidad)} ${SIMBOLOS[unidad]}`.trim();
}

/** A list to choose from, and the way back from the choice. */
function tabla<T extends { nombre: string }>(titulo: string, filas: readonly [T, ...T[]]) {
  return {
    titulo,
    opciones: filas.map((fila) => fila.nombre),
    en: (opcion: number) => filas[opcion] ?? filas[0],
  };
}

// --- Paint ---------------------------------------------------------------------------------------

/** `rinde`: m² for a litre or a kilo, in one coat. `fondo`: what a new surface takes first, and its yield. */
const PINTURAS = tabla<{ nombre: string; rinde: number; unidad: 'l' | 'kg'; fondo?: [string, number] }>(
  'Pintura',
  [
    { nombre: 'Látex interior', rinde: 10, unidad: 'l', fondo: ['Fijador', 30] },
    { nombre: 'Látex exterior', rinde: 9, unidad: 'l', fondo: ['Fijador', 30] },
    { nombre: 'Esmalte sintético', rinde: 12, unidad: 'l' },
    { nombre: 'Barniz', rinde: 12, unidad: 'l' },
    { nombre: 'Membrana líquida', rinde: 2, unidad: 'kg' },
  ],
);

const pintura: Trabajo = {
  nombre: 'Pintura',
  lado: 'Alto',
  eleccion: PINTURAS,
  medidas: [{ titulo: 'Manos', inicial: 2, entera: true }],
  desperdicio: 10,
  consejo:
    'El fijador va en paredes nuevas o flojas. La membrana y los cambios fuertes de color llevan tres manos.',
  lleva({ superficie, opcion, medidas: [manos = 0] }) {
    const { nombre, rinde, unidad, fondo } = PINTURAS.en(opcion);
    const criterio = `${rinde} m² por ${unidad === 'l' ? 'litro' : 'kilo'}, cada mano`;
    const materiales: Material[] = [{ nombre, unidad, criterio, cantidad: (superficie * manos) / rinde }];
    if (!fondo) return materiales;
    const [deFondo, cubre] = fondo;
    return [
      ...materiales,
      {
        nombre: deFondo,
        unidad: 'l',
        cantidad: superficie / cubre,
        criterio: `${cubre} m² por litro de concentrado`,
      },
    ];
  },
};

// --- Tiles ---------------------------------------------------------------------------------------

const PIEZAS = tabla('Material', [
  { nombre: 'Cerámica', espesorMm: 8 },
  { nombre: 'Porcelanato', espesorMm: 10 },
]);

/** A larger piece takes a coarser trowel: up to this side in cm, so many kg for each m². */
const ADHESIVO = [
  [20, 3],
  [35, 4],
  [45, 5],
  [60, 6.5],
] as const;
const ADHESIVO_DOBLE_ENCOLADO = 8;
const DENSIDAD_PASTINA = 1.6;

const ceramicos: Trabajo = {
  nombre: 'Cerámicos',
  lado: 'Ancho',
  eleccion: PIEZAS,
  medidas: [
    { titulo: 'Largo de pieza', sufijo: 'cm', inicial: 45 },
    { titulo: 'Ancho de pieza', sufijo: 'cm', inicial: 45 },
    { titulo: 'Junta', sufijo: 'mm', inicial: 3 },
  ],
  desperdicio: 10,
  consejo:
    'En diagonal o en ambientes chicos, calculá un 15 % de desperdicio. Llevá todas las cajas de la misma partida.',
  lleva({ superficie, opcion, medidas: [largo = 0, ancho = 0, junta = 0] }) {
    const { nombre, espesorMm } = PIEZAS.en(opcion);
    const adhesivo =
      ADHESIVO.find(([lado]) => Math.max(largo, ancho) <= lado)?.[1] ?? ADHESIVO_DOBLE_ENCOLADO;
    const metrosDeJunta = (100 * (largo + ancho)) / (largo * ancho);
    const criterio = `${formatearNumero(10_000 / (largo * ancho), 1)} piezas por m²`;
    return [
      { nombre, cantidad: superficie, unidad: 'm²', criterio },
      ...por(superficie, 'm²', [
        ['Adhesivo', adhesivo, 'kg'],
        ['Pastina', (metrosDeJunta * junta * espesorMm * DENSIDAD_PASTINA) / 1000, 'kg'],
      ]),
    ];
  },
};

// --- Bricks --------------------------------------------------------------------------------------

/** In cm, as the piece is laid: `fondo` is the wall's thickness. */
const LADRILLOS = tabla('Pared', [
  { nombre: 'Hueco de 12', pieza: 'Ladrillo hueco 12', largo: 33, alto: 18, fondo: 12, junta: 1.5 },
  { nombre: 'Hueco de 8', pieza: 'Ladrillo hueco 8', largo: 33, alto: 18, fondo: 8, junta: 1.5 },
  { nombre: 'Hueco de 18', pieza: 'Ladrillo hueco 18', largo: 33, alto: 18, fondo: 18, junta: 1.5 },
  { nombre: 'Común, pared de 15', pieza: 'Ladrillo común', largo: 25, alto: 5, fondo: 12, junta: 1.5 },
  { nombre: 'Común, pared de 30', pieza: 'Ladrillo común', largo: 12, alto: 5, fondo: 25, junta: 1.5 },
  { nombre: 'Bloque de 19', pieza: 'Bloque de hormigón', largo: 39, alto: 19, fondo: 19, junta: 1 },
]);

const pared: Trabajo = {
  nombre: 'Ladrillos',
  lado: 'Alto',
  eleccion: LADRILLOS,
  medidas: [],
  desperdicio: 7,
  consejo: 'Con mezcla 1:1:6 de cemento, cal y arena. El revoque se calcula aparte.',
  lleva({ superficie, opcion }) {
    const { pieza, largo, alto, fondo, junta } = LADRILLOS.en(opcion);
    const conJunta = (largo + junta) * (alto + junta);
    const mezcla = (fondo / 100) * (1 - (largo * alto) / conJunta);
    return [
      ...por(superficie, 'm²', [[pieza, redondear(10_000 / conJunta, 1), 'u']]),
      ...por(superficie * mezcla, `m³ de mezcla (${formatearNumero(mezcla * 1000, 0)} L por m²)`, [
        ['Cemento', 240, 'kg'],
        ['Cal', 110, 'kg'],
        ['Arena', 1.05, 'm³'],
      ]),
    ];
  },
};

// --- Mortar and concrete -------------------------------------------------------------------------

interface Mezcla {
  nombre: string;
  /** For each m³. */
  consumos: readonly Consumo[];
}

function capa(espesorCm: number, mezclas: readonly [Mezcla, ...Mezcla[]]) {
  const eleccion = tabla('Mezcla', mezclas);
  return {
    eleccion,
    medidas: [{ titulo: 'Espesor', sufijo: 'cm', inicial: espesorCm }],
    lleva: ({ superficie, opcion, medidas: [espesor = 0] }: Datos) =>
      por((superficie * espesor) / 100, 'm³', eleccion.en(opcion).consumos),
  };
}

// biome-ignore format: one mix to a line
const revoque: Trabajo = {
  nombre: 'Revoque y carpeta',
  lado: 'Ancho',
  desperdicio: 10,
  consejo: 'Un revoque grueso lleva de 1,5 a 2 cm de cada lado de la pared; una carpeta, de 2 a 3 cm.',
  ...capa(2, [
    { nombre: 'Revoque grueso ¼:1:3', consumos: [['Cemento', 110, 'kg'], ['Cal', 155, 'kg'], ['Arena', 0.95, 'm³']] },
    { nombre: 'Carpeta 1:3', consumos: [['Cemento', 510, 'kg'], ['Arena', 1.1, 'm³']] },
  ]),
};

// biome-ignore format: one mix to a line
const hormigon: Trabajo = {
  nombre: 'Hormigón',
  lado: 'Ancho',
  desperdicio: 5,
  consejo: 'No incluye hierros. La mezcla de losas, vigas y columnas la indica el profesional de la obra.',
  ...capa(10, [
    { nombre: 'Piso o vereda 1:3:3', consumos: [['Cemento', 300, 'kg'], ['Arena', 0.65, 'm³'], ['Piedra', 0.65, 'm³']] },
    { nombre: 'Reforzado 1:2:3', consumos: [['Cemento', 360, 'kg'], ['Arena', 0.52, 'm³'], ['Piedra', 0.78, 'm³']] },
    { nombre: 'Contrapiso de cascote', consumos: [['Cemento', 40, 'kg'], ['Cal', 80, 'kg'], ['Arena', 0.5, 'm³'], ['Cascote', 0.8, 'm³']] },
  ]),
};

// --- Plasterboard --------------------------------------------------------------------------------

const PLACA_M2 = 1.2 * 2.4;

/** For each m². */
// biome-ignore format: one frame to a line
const ARMADOS = tabla<{ nombre: string; caras: number; estructura: readonly Consumo[] }>('Qué se arma', [
  { nombre: 'Tabique', caras: 2, estructura: [['Solera', 1, 'm'], ['Montante', 3, 'm'], ['Tornillo T1', 10, 'u'], ['Tarugo', 3.5, 'u']] },
  { nombre: 'Cielorraso', caras: 1, estructura: [['Solera', 1.1, 'm'], ['Montante', 3.2, 'm'], ['Tornillo T1', 16, 'u'], ['Tarugo', 6, 'u']] },
  { nombre: 'Revestimiento', caras: 1, estructura: [['Perfil omega', 3, 'm'], ['Tarugo', 9, 'u']] },
]);

const placas: Trabajo = {
  nombre: 'Placas de yeso',
  lado: 'Alto',
  eleccion: ARMADOS,
  medidas: [],
  desperdicio: 10,
  consejo:
    'Con placas de 1,20 × 2,40 m y perfiles cada 40 cm. En baños y cocinas van placas para la humedad.',
  lleva({ superficie, opcion }) {
    const { caras, estructura } = ARMADOS.en(opcion);
    return por(superficie, 'm²', [
      ['Placa de yeso', caras / PLACA_M2, 'u'],
      ...estructura,
      ['Tornillo T2', 15 * caras, 'u'],
      ['Cinta de papel', 1.65 * caras, 'm'],
      ['Masilla', 0.9 * caras, 'kg'],
    ]);
  },
};

export const TRABAJOS = { pintura, ceramicos, pared, revoque, hormigon, placas };
