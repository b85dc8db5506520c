import type { KeyboardEvent, ReactNode } from 'react';
import type { Unidad } from '#shared/productos.ts';
import { CampoCantidad } from '@/nucleo/componentes/Campos.tsx';
import clases from '@/nucleo/componentes/Ficha.module.css';
import { Doble } from '@/nucleo/componentes/Lista.tsx';
import { PASOS_ENTRE_CAMPOS, pasarDeCampo } from '@/nucleo/teclado/campos.ts';

/** By line id; a line whose field is empty isn't there. */
export type Cantidades = Readonly<Record<number, number>>;

interface Parte {
  id: number;
  nombre: string;
  detalle: ReactNode;
  unidad: Unidad;
  maximo: number;
  /** What an empty field stands for; null where somebody has to say it. */
  siNo: number | null;
}

interface Props {
  /** Names the list and, with each line's name, its field: "Se entrega". */
  titulo: string;
  partes: readonly Parte[];
  valor: Cantidades;
  alCambiar(valor: Cantidades): void;
  /** Enter in the last field, in place of sending the form. */
  alTerminar?(): void;
}

/** How much of each line goes. Enter and the arrows run down the column. */
export function Partes({ titulo, partes, valor, alCambiar, alTerminar }: Props) {
  function poner(id: number, cantidad: number | null): void {
    const { [id]: _, ...otras } = valor;
    alCambiar(cantidad === null ? otras : { ...otras, [id]: cantidad });
  }

  function alPulsar(evento: KeyboardEvent<HTMLInputElement>, esLaUltima: boolean): void {
    const paso = PASOS_ENTRE_CAMPOS[evento.key];
    if (!paso || evento.ctrlKey) return;
    if (esLaUltima && evento.key === 'Enter') {
      if (!alTerminar) return;
      alTerminar();
    } else {
      pasarDeCampo(evento.currentTarget, paso);
    }
    evento.preventDefault();
  }

  return (
    <ul className={clases.filas} aria-label={titulo}>
      {partes.map(({ id, nombre, detalle, unidad, maximo, siNo }, lugar) => (
        <li key={id}>
          <Doble detalle={detalle}>{nombre}</Doble>
          <CampoCantidad
            w="7rem"
            aria-label={`${titulo} de ${nombre}`}
            required={siNo === null}
            placeholder={siNo === null ? undefined : String(siNo).replace('.', ',')}
            unidad={unidad}
            valor={valor[id] ?? null}
            error={(valor[id] ?? 0) > maximo}
            alCambiar={(cantidad) => poner(id, cantidad)}
            onKeyDown={(evento) => alPulsar(evento, lugar === partes.length - 1)}
          />
        </li>
      ))}
    </ul>
  );
}
