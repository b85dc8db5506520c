import type { ReactNode } from 'react';
import type { Revision } from '#servidor/lib/compras/planillas/revision.ts';
import { LeerArchivo } from '@/archivos/asistente/LeerArchivo.tsx';
import { type Mapeo, mapeoDe } from '@/archivos/revision/ElegirColumnas.tsx';
import { celdaEnCurso, type EnCurso, releer } from '@/archivos/revision/enCurso.ts';
import { IMPORTACIONES, type Que } from './que.ts';

export interface EnRevision extends EnCurso<Revision, { mapeo: Mapeo; actualizarStock: boolean }> {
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
    const antes = leido.lectura ? enCurso.leer() : null;
    const actualizarStock = antes?.opciones.actualizarStock ?? false;
    const opciones = { mapeo: mapeoDe(leido.encabezados), actualizarStock };
    enCurso.poner({ leido, opciones, excluidas: antes?.excluidas ?? new Set() });
    // A page comes back planned without the stock.
    if (actualizarStock) replanear(que, {});
  }
  return (
    <LeerArchivo<Revision>
      varios
      deMudanza
      texto={otraHoja ? 'Agregar otra foto' : 'Elegir el archivo'}
      estado={`${camino}/lectura`}
      leer={`${camino}/leer`}
      analizar={otraHoja ? undefined : `${camino}/analizar`}
      datos={() => ({ id: enCurso.leer()?.leido.id })}
      alLeer={alLeer}
      {...resto}
    />
  );
}
