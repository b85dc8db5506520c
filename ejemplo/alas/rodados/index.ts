/*
 * Plays a vehicle dealer: it fills the premises, moves the dollar on each opening and lists the
 * daily events, from buying and selling to credits and paperwork. The events themselves live in
 * the neighbouring modules and share the exchange rate stored here.
 */
import { guardarCotizacion } from '#servidor/lib/rodados/config.ts';
import type { Ala } from '../../ala.ts';
import { dolar } from './comun.ts';
import { DOLAR } from './modelos.ts';
import { completarPendientes } from './pendientes.ts';
import {
  anotarInteresado,
  gastarEnUnidad,
  llamarInteresado,
  pagarleAlDueno,
  ponerALaVenta,
  recibirUnidad,
  sacarDelLocal,
} from './unidades.ts';
import { cobrarCreditos, cobrarPlanes, reservar, seguirOperaciones, seguirTramites } from './ventas.ts';

const EN_EL_LOCAL = 24;

export const RODADOS: Ala = {
  preparar(t) {
    if (!t.funciones.has('unidades')) return;
    // Stored before the first unit comes in, so that a rate already exists by then.
    guardarCotizacion(t.db, DOLAR);
    // The opening stock gets a number from 1 to 60; the daily event passes none.
    for (let i = 0; i < EN_EL_LOCAL; i++) recibirUnidad(t, t.azar.entre(1, 60));
  },
  alAbrir(t) {
    // Six equal chances: one down, three still, two up. The dollar climbs by about 0.83 per
    // opening on average.
    if (t.funciones.has('moneda_dolar'))
      guardarCotizacion(t.db, dolar(t) + t.azar.elegir([-5, 0, 0, 0, 5, 5]));
    if (t.funciones.has('unidades')) completarPendientes(t);
  },
  sucesos: [
    { hacer: (t) => recibirUnidad(t), porDia: 0.55, si: 'unidades' },
    { hacer: gastarEnUnidad, porDia: 0.6, si: 'unidades' },
    { hacer: ponerALaVenta, porDia: 0.7, si: 'unidades' },
    { hacer: sacarDelLocal, porDia: 0.3, si: 'consignaciones' },
    { hacer: (t) => reservar(t), porDia: 0.6, si: 'operaciones_unidades' },
    { hacer: seguirOperaciones, porDia: 1, si: 'operaciones_unidades' },
    { hacer: cobrarCreditos, porDia: 0.3, si: 'operaciones_unidades' },
    { hacer: cobrarPlanes, porDia: 1, si: 'financiacion_propia' },
    { hacer: pagarleAlDueno, porDia: 0.4, si: 'consignaciones' },
    { hacer: seguirTramites, porDia: 1, si: 'gestoria' },
    { hacer: anotarInteresado, porDia: 0.7, si: 'interesados' },
    { hacer: llamarInteresado, porDia: 2.5, si: 'interesados' },
  ],
};
