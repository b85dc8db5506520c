import { cerrarServicioSimulado } from '#pruebas/servicioSimulado.ts';
import { unirAlas } from '#servidor/alas.ts';
import type { Base } from '#servidor/db/conexion.ts';
import { listarUsuarios } from '#servidor/lib/nucleo/usuarios.ts';
import { fechaLocalISO } from '#shared/formato.ts';
import type { Rubro } from '#shared/rubros.ts';
import { ALAS } from './alas/index.ts';
import { type Azar, crearAzar } from './azar.ts';
import { type Dia, type Tramo, vivirDia } from './dia.ts';
import type { Negocio } from './negocio.ts';
import { conReloj } from './reloj.ts';
import { BICICLETERIA } from './rubros/bicicleteria.ts';
import { CHAPA } from './rubros/chapa.ts';
import { DISTRIBUIDORA } from './rubros/distribuidora.ts';
import { ESTETICA } from './rubros/estetica.ts';
import { FERRETERIA } from './rubros/ferreteria.ts';
import { GENERAL } from './rubros/general.ts';
import { KIOSCO } from './rubros/kiosco.ts';
import { LAVADERO } from './rubros/lavadero.ts';
import { LUBRICENTRO } from './rubros/lubricentro.ts';
import { PETSHOP } from './rubros/petshop.ts';
import { RODADOS } from './rubros/rodados.ts';
import { ROPA } from './rubros/ropa.ts';
import { SUPERMERCADO } from './rubros/supermercado.ts';
import { TALLER } from './rubros/taller.ts';
import { abrirTienda, PIN_DUENO, PIN_EMPLEADOS } from './tienda.ts';

export const NEGOCIOS: { readonly [R in Rubro]: Negocio } = {
  kiosco: KIOSCO,
  ropa: ROPA,
  ferreteria: FERRETERIA,
  general: GENERAL,
  petshop: PETSHOP,
  rodados: RODADOS,
  lubricentro: LUBRICENTRO,
  taller: TALLER,
  chapa: CHAPA,
  estetica: ESTETICA,
  supermercado: SUPERMERCADO,
  distribuidora: DISTRIBUIDORA,
  lavadero: LAVADERO,
  bicicleteria: BICICLETERIA,
};

interface OpcionesEjemplo {
  rubro: Rubro;
  /** How many; the whole price list of the type when absent. */
  productos?: number;
  /** About four months of them when absent. */
  ventas?: number;
  semilla?: number;
  /** The present of the example. */
  hasta?: Date;
}

export interface Ejemplo {
  comercio: string;
  personas: { nombre: string; pin: string }[];
  /** The last step, which has to wait: what goes out of the shop. Nothing else may run meanwhile, as it keeps the clock. */
  terminar(): Promise<void>;
}

/** How many days are lived through at most. */
export const DIAS = 120;

/**
 * Fills a new database with a business that could be true, by living through its days with the system's own
 * operations. The same options give the same business.
 */
export function llenarEjemplo(db: Base, opciones: OpcionesEjemplo): Ejemplo {
  const { rubro, productos, semilla = 1, hasta = new Date() } = opciones;
  unirAlas(db);
  const negocio = NEGOCIOS[rubro];
  const azar = crearAzar(semilla);
  const dias = planear(negocio, azar, hasta.getTime(), opciones.ventas ?? negocio.ventasPorDia * DIAS);
  return conReloj((ponerReloj) => {
    ponerReloj((dias[0]?.abre ?? hasta.getTime()) - 3_600_000);
    const tienda = abrirTienda(db, ALAS, rubro, negocio, azar, productos, hasta.getTime());
    for (const dia of dias) vivirDia(tienda, dia, ponerReloj);
    for (const ala of ALAS) ala.enElPresente?.(tienda);
    return {
      comercio: negocio.comercio,
      personas: listarUsuarios(db).map(({ nombre, esDueno }) => ({
        nombre,
        pin: esDueno ? PIN_DUENO : PIN_EMPLEADOS,
      })),
      terminar: () =>
        conReloj(async (poner) => {
          try {
            for (const ala of ALAS) await ala.alTerminar?.(tienda, poner);
          } finally {
            await cerrarServicioSimulado(db);
          }
        }),
    };
  });
}

/** The last days on which the shop opened, each with its part of the sales. */
function planear(negocio: Negocio, azar: Azar, hasta: number, ventas: number): Dia[] {
  const cuantos = Math.min(DIAS, Math.max(1, Math.round(ventas / negocio.ventasPorDia)));
  const dias = diasAbiertos(negocio, hasta, cuantos);
  const pesos = dias.map(({ tramos }) => {
    const abierto = tramos.reduce((suma, t) => suma + t.hasta - t.desde, 0);
    return abierto * (1 + 0.15 * azar.campana());
  });
  const total = pesos.reduce((suma, peso) => suma + peso, 0);
  let acumulado = 0;
  let repartidas = 0;
  return dias.map((dia, i) => {
    acumulado += pesos[i] ?? 0;
    const deHoy = Math.round((ventas * acumulado) / total) - repartidas;
    repartidas += deHoy;
    return { ...dia, ventas: deHoy };
  });
}

/** Backwards from `hasta`, in whose middle the last one may end. */
function diasAbiertos(negocio: Negocio, hasta: number, cuantos: number): Omit<Dia, 'ventas'>[] {
  const dias: Omit<Dia, 'ventas'>[] = [];
  for (const fecha = new Date(hasta); dias.length < cuantos; fecha.setDate(fecha.getDate() - 1)) {
    const enteros = leerHorario(negocio, fecha);
    const tramos = enteros
      .filter(({ desde }) => desde < hasta)
      .map((tramo) => ({ ...tramo, hasta: Math.min(tramo.hasta, hasta) }));
    const [primero] = tramos;
    const ultimo = tramos.at(-1);
    if (!primero || !ultimo) continue;
    const sigue = enteros.some((tramo) => tramo.hasta > hasta);
    dias.unshift({ abre: primero.desde, cierra: ultimo.hasta, tramos, sigue });
  }
  return dias;
}

/** Nobody opens on these. */
const FERIADOS = ['01-01', '05-01', '12-25'];

function leerHorario({ horario }: Negocio, fecha: Date): Tramo[] {
  if (FERIADOS.includes(fechaLocalISO(fecha).slice(5))) return [];
  const { semana, sabado = '', domingo = '' } = horario;
  const escrito = [domingo, semana, semana, semana, semana, semana, sabado][fecha.getDay()] ?? '';
  return Array.from(escrito.matchAll(/(\S+)-(\S+)/g), ([, abre = '', cierra = '']) => ({
    desde: instante(fecha, abre),
    hasta: instante(fecha, cierra),
  }));
}

function instante(fecha: Date, hora: string): number {
  const [horas = 0, minutos = 0] = hora.split(':').map(Number);
  return new Date(fecha).setHours(horas, minutos, 0, 0);
}
