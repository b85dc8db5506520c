import type { Funcion } from '#shared/funciones.ts';
import { MEDIOS_POR_DEFECTO, type MedioPago } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { leerPorcentaje, listaDe } from '../nucleo/entrada.ts';

/** The ways to pay that the shop takes, with what each one adds or takes off. */
export function mediosPago(db: Base, funciones: ReadonlySet<Funcion>): MedioPago[] {
  const medios = mediosGuardados(db);
  return funciones.has('recargo_medio_pago') ? medios : medios.map((m) => ({ ...m, recargo: 0 }));
}

/** `lista` holds {id, recargo, activo} of each. */
export function guardarMediosPago(db: Base, lista: unknown, funciones: ReadonlySet<Funcion>): MedioPago[] {
  let medios = leerMedios(lista, validarRecargo);
  if (!funciones.has('recargo_medio_pago')) {
    // The screens show no surcharges then and send 0. The shop's own wait for when it uses them again.
    const guardados = mediosGuardados(db);
    medios = medios.map((m, i) => ({ ...m, recargo: guardados[i]?.recargo ?? 0 }));
  }
  guardarAjuste(db, 'medios_pago', medios);
  return mediosPago(db, funciones);
}

function mediosGuardados(db: Base): MedioPago[] {
  return leerMedios(leerAjuste(db, 'medios_pago'), (recargo) => (typeof recargo === 'number' ? recargo : 0));
}

/** What a list leaves out is taken, without a surcharge. Cash always is. */
function leerMedios(lista: unknown, leerRecargo: (valor: unknown, medio: string) => number): MedioPago[] {
  const suyos = listaDe(lista);
  return MEDIOS_POR_DEFECTO.map((medio) => {
    const { recargo, activo } = suyos.find((s) => s.id === medio.id) ?? {};
    return {
      ...medio,
      recargo: leerRecargo(recargo ?? 0, medio.nombre),
      activo: medio.id === 'efectivo' || activo !== false,
    };
  });
}

function validarRecargo(valor: unknown, medio: string): number {
  const entre = 'Entre -50 % (descuento) y 100 % (recargo).';
  return leerPorcentaje(valor, [-50, 100], `Revisá el porcentaje de ${medio}.`, entre);
}
