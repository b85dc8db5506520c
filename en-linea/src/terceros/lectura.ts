import { diaArgentino } from '#shared/formato.ts';
import type { Campos } from '#shared/tablas.ts';
import { leerNota, leerOpcion, Rechazo } from '../entrada.ts';
import type { Simulacion } from './cuentas.ts';

/** The document reader, simulated: whatever the file holds, it reads a sample of the kind that was asked for. */

const INCLUIDAS = 50;
const DIAS_DE_MUDANZA = 30;

export function cupoDeLecturas({ db, quien }: Simulacion) {
  const mes = hoy().slice(0, 7);
  const alta = db.cifra`SELECT unixepoch(creada) FROM instalaciones WHERE id = ${quien}` * 1000;
  return {
    mes,
    usadas: db.cifra`SELECT usadas FROM sim_lecturas WHERE instalacion_id = ${quien} AND mes = ${mes}`,
    incluidas: INCLUIDAS,
    mudanza: { hasta: diaArgentino(new Date(alta + DIAS_DE_MUDANZA * 86_400_000)) },
    prueba: true,
  };
}

export function leerDocumento(sim: Simulacion, datos: Campos) {
  const tipo = leerOpcion(datos.tipo, 'tipo', [
    'compra',
    'articulos',
    'personas',
    'gasto',
    'recuento',
  ] as const);
  const forma = leerOpcion(datos.forma, 'forma', ['pdf', 'imagen', 'texto']);
  if (!leerNota(forma === 'texto' ? datos.texto : datos.datos, 'datos', 1)) {
    throw new Rechazo(400, 'El archivo no tiene nada para leer.', { motivo: 'no-se-pudo' });
  }
  contar(sim, datos);
  return { ...MUESTRAS[tipo](datos), cupo: cupoDeLecturas(sim) };
}

function contar(sim: Simulacion, datos: Campos): void {
  const { mes, usadas, mudanza } = cupoDeLecturas(sim);
  if (datos.mudanza === true && hoy() <= mudanza.hasta) return;
  if (usadas >= INCLUIDAS && datos.confirmaExtra !== true) {
    throw new Rechazo(402, 'Ya usaste las lecturas incluidas de este mes.', { motivo: 'extra' });
  }
  sim.db
    .ejecutar`REPLACE INTO sim_lecturas (instalacion_id, mes, usadas) VALUES (${sim.quien}, ${mes}, ${usadas + 1})`;
}

const hoy = () => diaArgentino(new Date());

const ARTICULOS = [
  { nombre: 'Yerba 1 kg (simulación)', codigo: '2000000000015', costo: 3200, cantidad: 10 },
  { nombre: 'Azúcar 1 kg (simulación)', codigo: '2000000000022', costo: 900, cantidad: 20 },
  { nombre: 'Aceite 1,5 l (simulación)', codigo: '2000000000039', costo: 2500, cantidad: 12 },
];

const PROVEEDOR = 'Proveedor simulado';

const MUESTRAS = {
  // A supplier's price list comes as a purchase too: only its name tells it from an invoice.
  compra: ({ nombre }: Campos) => ({
    factura: factura(/lista|precio/i.test(leerNota(nombre, 'nombre', 120) ?? '')),
  }),
  articulos: ({ conTalles }: Campos) => ({
    articulos: [
      ...ARTICULOS.map(({ nombre, codigo, costo, cantidad }) =>
        articulo({ nombre, codigo, costo, precio: costo * 1.5, stock: cantidad }),
      ),
      ...(conTalles === true
        ? [
            articulo({
              nombre: 'Remera lisa (simulación)',
              costo: 9000,
              precio: 18_500,
              talles: ['S', 'M', 'L'],
              colores: ['Negro'],
            }),
          ]
        : []),
    ],
  }),
  personas: () => ({
    personas: [
      persona({ nombre: 'Marta Ríos (simulación)', documento: '30111222', saldo: 4500 }),
      persona({
        nombre: 'Almacén El Sol (simulación)',
        cuit: '20123456786',
        direccion: 'Calle de Prueba 123',
      }),
    ],
  }),
  gasto: ({ categorias }: Campos) => ({
    gasto: {
      fecha: hoy(),
      categoria: Array.isArray(categorias) ? leerNota(categorias[0], 'categorias', 80) : null,
      aQuien: PROVEEDOR,
      detalle: 'Simulación: un gasto de muestra',
      importe: 18_400,
    },
  }),
  recuento: () => ({
    renglones: ARTICULOS.map(({ nombre, cantidad }, i) => ({
      numero: i + 1,
      descripcion: nombre,
      codigo: null,
      cantidad,
    })),
  }),
};

/** A list has no quantities, but the shop leaves out a row without one: each of its rows is 1. */
function factura(esLista: boolean) {
  const renglones = ARTICULOS.map(({ nombre, codigo, costo, cantidad }, i) => ({
    codigoBarras: codigo,
    codigoProveedor: `SIM-${i + 1}`,
    descripcion: nombre,
    talle: null,
    color: null,
    vencimiento: null,
    cantidad: esLista ? 1 : cantidad,
    precioUnitario: costo,
    descuentoPorcentaje: null,
    importe: esLista ? null : costo * cantidad,
    alicuotaIva: 21,
  }));
  const neto21 = renglones.reduce((suma, { importe }) => suma + (importe ?? 0), 0);
  const iva21 = (neto21 * 21) / 100;
  return {
    preciosSinIva: true,
    proveedor: { nombre: PROVEEDOR, cuit: null },
    comprobante: esLista
      ? { tipo: null, numero: null, fecha: null }
      : { tipo: 'A', numero: '0000-00000001', fecha: hoy() },
    totales: {
      neto21: neto21 || null,
      iva21: iva21 || null,
      neto105: null,
      iva105: null,
      otros: null,
      exento: null,
      total: neto21 + iva21 || null,
    },
    renglones,
  };
}

function articulo(leido: Campos) {
  return {
    codigo: null,
    stock: null,
    categoria: 'Simulación',
    marca: null,
    proveedor: null,
    unidad: 'u',
    talles: [],
    colores: [],
    ...leido,
  };
}

function persona(leida: Campos) {
  return {
    telefono: null,
    documento: null,
    cuit: null,
    direccion: null,
    saldo: null,
    notas: null,
    contacto: null,
    apodo: null,
    ...leida,
  };
}
