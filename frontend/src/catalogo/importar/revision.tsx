import type { ReactNode } from 'react';
import type { Revision } from '#servidor/lib/compras/planillas/revision.ts';
import { LeerArchivo } from '@/archivos/asistente/LeerArchivo.tsx';
import { type ComoSeLee, mapeoDe } from '@/archivos/revision/DeLaHoja.tsx';
import { abrirHoja, celdaEnCurso, type EnCurso, releer } from '@/archivos/revision/enCurso.ts';
import { IMPORTACIONES, type Que } from './que.ts';

interface Opciones extends ComoSeLee {
  // What those that the shop has are owed or have may be newer than the file.
  actualizarStock: boolean;
  actualizarSaldo: boolean;
  /** To what the products cost. */
  sumarIva: boolean;
  /** Among services, the rows that are goods, and the other way round. */
  salvo: readonly number[];
}

export interface EnRevision extends EnCurso<Revision, Opciones> {
  /** Row numbers. */
  excluidas: ReadonlySet<number>;
}

export const EN_CURSO = {
  productos: celdaEnCurso<EnRevision>(),
  clientes: celdaEnCurso<EnRevision>(),
  proveedores: celdaEnCurso<EnRevision>(),
};

export const replanear = (que: Que, cambios: Partial<EnRevision['opciones']>, correcciones?: object) =>
  releer(EN_CURSO[que], `${IMPORTACIONES[que].camino}/analizar`, cambios, { correcciones });

const recienLeido = (leido: Revision): EnRevision => ({
  leido,
  opciones: {
    mapeo: mapeoDe(leido),
    decimales: {},
    conTotales: false,
    actualizarStock: false,
    actualizarSaldo: false,
    sumarIva: leido.sumarIva === true,
    salvo: [],
  },
  excluidas: new Set(),
});

export const elegirHoja = (que: Que, hoja: string) =>
  abrirHoja(EN_CURSO[que], `${IMPORTACIONES[que].camino}/analizar`, hoja, recienLeido);

interface Props {
  que: Que;
  /** One more page for the review under way. */
  otraHoja?: boolean;
  acciones?: ReactNode;
  children: ReactNode;
}

export function Recibir({ que, otraHoja, ...resto }: Props) {
  const { camino } = IMPORTACIONES[que];
  const enCurso = EN_CURSO[que];

  function alLeer(leido: Revision): void {
    const nuevo = recienLeido(leido);
    const antes = leido.lectura ? enCurso.leer() : null;
    const opciones = { ...(antes ?? nuevo).opciones, mapeo: nuevo.opciones.mapeo };
    enCurso.poner({ ...nuevo, opciones, excluidas: antes?.excluidas ?? new Set() });
    // A page comes back planned without them.
    if (antes) replanear(que, {});
  }
  return (
    <LeerArchivo<Revision>
      varios
      deMudanza
      texto={otraHoja ? 'Agregar otra foto' : 'Elegir el archivo'}
      estado={`${camino}/lectura`}
      leer={`${camino}/leer`}
      analizar={otraHoja ? undefined : `${camino}/analizar`}
      datos={() => ({ id: enCurso.leer()?.leido.id, actualizarSaldo: false })}
      alLeer={alLeer}
      {...resto}
    />
  );
}
