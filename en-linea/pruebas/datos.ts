import { CONDICIONES_RECEPTOR } from '#shared/arca.ts';
import type { DatosCalco } from '#shared/calco.ts';
import type { ResumenCelular } from '#shared/celular.ts';
import { haceDias } from '#shared/formato.ts';
import type { CatalogoPreventista } from '#shared/preventa.ts';

/** What a shop seals for its phones, for tests that have no shop behind the service. */

export function catalogo(cambios: Partial<CatalogoPreventista> = {}): CatalogoPreventista {
  return {
    formato: 1,
    generado: new Date().toISOString(),
    comercio: 'Distribuidora del Sur',
    persona: 'BETO RUIZ',
    listas: [],
    articulos: [
      { v: 1, n: 'Yerba 1 kg', c: '7790001', k: 'Almacén', u: 'u', p: 420_000, libre: 80 },
      { v: 2, n: 'Queso cremoso', c: null, k: 'Fiambres', u: 'kg', p: 980_000, libre: null },
    ],
    clientes: [
      {
        id: 7,
        n: 'KIOSCO EL PASO',
        cod: '12',
        d: 'Mitre 120',
        t: null,
        z: null,
        dias: [new Date().getDay()],
        l: null,
        deuda: 0,
        tope: null,
        m: 1,
      },
    ],
    iva: CONDICIONES_RECEPTOR.map(({ id, nombre }) => ({ id, n: nombre })),
    pedidos: [],
    ...cambios,
  };
}

export function resumen(): Required<ResumenCelular> {
  const yerba = { nombre: 'Yerba 1 kg', unidad: 'u', cantidad: 9, totalCentavos: 3_780_000 } as const;
  return {
    formato: 1,
    generado: new Date().toISOString(),
    comercio: 'Kiosco <b>La Esquina</b>',
    persona: 'ANA GÓMEZ',
    hoy: {
      ventas: 42,
      totalCentavos: 125_000_000,
      mediaCentavos: 2_976_190,
      gananciaCentavos: 38_100_000,
      anterior: { ventas: 37, totalCentavos: 100_000_000 },
    },
    masVendidos: {
      hoy: [yerba],
      semana: [{ nombre: 'Queso cremoso', unidad: 'kg', cantidad: 61.5, totalCentavos: 60_270_000 }, yerba],
    },
    vendedores: { hoy: [{ nombre: 'BETO RUIZ', ventas: 42, totalCentavos: 125_000_000 }], semana: [] },
    semana: {
      desde: '2026-03-02',
      hasta: '2026-03-08',
      vendido: { ventas: 250, totalCentavos: 640_000_000, mediaCentavos: 2_560_000, gananciaCentavos: null },
      anterior: { ventas: 270, totalCentavos: 800_000_000 },
      masGanancia: [{ nombre: 'Alfajor triple', gananciaCentavos: 9_100_000 }],
      dejaron: { total: 3, clientes: [{ nombre: 'LUIS PAZ', ultima: '2026-02-20T15:00:00.000Z' }] },
      reponer: { total: 1, articulos: [{ nombre: 'Pilas AA', stock: 2, unidad: 'u' }] },
      mensaje: '*Resumen de la semana del 02/03 al 08/03*',
    },
    caja: {
      abiertas: [
        {
          nombre: 'Caja principal',
          usuario: 'BETO RUIZ',
          desde: haceDias(0.1),
          ventas: 42,
          totalCentavos: 125_000_000,
          efectivoCentavos: 51_230_000,
        },
      ],
      ultimoCierre: {
        nombre: 'Caja principal',
        usuario: 'ANA GÓMEZ',
        cerrada: haceDias(1),
        diferenciaCentavos: -50_000,
      },
    },
    reponer: { total: 16, articulos: [{ nombre: 'Pilas AA', stock: 2, minimo: 6, unidad: 'u' }] },
    fiado: {
      clientes: 1,
      totalCentavos: 4_500_000,
      pasados: 1,
      deudores: [{ nombre: 'MARTA RÍOS', saldoCentavos: 4_500_000, desde: haceDias(40) }],
    },
  };
}

export function calco(): DatosCalco {
  return {
    comercio: {
      nombre: 'Lubricentro Ruta 3',
      domicilio: 'Av. Colón 1450',
      telefono: '0249 15 455-1234',
      whatsapp: '5492494551234',
    },
    vehiculo: { marca: 'Fiat', modelo: 'Cronos', anio: 2021, patente: 'AE123CD', color: 'Gris' },
    km: 61_200,
    proximo: { km: 71_200, fecha: '2099-03-10', detalle: 'Aceite y filtros' },
    visitas: [
      {
        fecha: '2026-03-10T15:00:00.000Z',
        km: 61_200,
        trabajos: ['Cambio de aceite', '<img src=x onerror=alert(1)>'],
      },
      { fecha: '2025-08-04T15:00:00.000Z', km: null, trabajos: ['Alineación y balanceo'] },
    ],
    proximoNombre: 'service',
    generado: new Date().toISOString(),
  };
}
