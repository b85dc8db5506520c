import { useEffect, useState } from 'react';
import { celdaGuardada } from '@/nucleo/celda.ts';
import type { Formulario } from '@/nucleo/componentes/formulario.ts';
import type { AMedias } from '@/nucleo/componentes/salida.ts';
import { contexto } from '@/nucleo/sesion/contexto.ts';
import { agregarAlFormulario } from '@/nucleo/teclado/escrito.ts';
import type { Borrador } from './borrador.ts';

type Campos = Partial<Borrador>;

/** What was typed in a form, and what its fields said before. */
interface Dejado {
  antes: Campos;
  escrito: Campos;
}

interface Dejados {
  /** Whose they are. */
  usuarioId?: number;
  formularios: Readonly<Record<string, Dejado>>;
}

const NINGUNO: Dejados = { formularios: {} };

/** Half-filled forms that were left for the till, until they are opened again. */
const dejados = celdaGuardada<Dejados>(
  'productos-a-medias',
  NINGUNO,
  (leido): leido is Dejados => typeof leido === 'object' && leido !== null && 'formularios' in leido,
);

const deQuienEsta = () =>
  dejados.leer().usuarioId === contexto.leer()?.usuario.id ? dejados.leer() : NINGUNO;
contexto.escuchar(() => dejados.poner(deQuienEsta()));

const NOMBRES: { readonly [Campo in keyof Borrador]?: string } = {
  nombre: 'nombre',
  precioCentavos: 'precio de venta',
  costoCentavos: 'precio de compra',
  stock: 'stock',
  stockMinimo: 'stock mínimo',
  proveedor: 'proveedor',
  marca: 'marca',
  codigos: 'código',
};

const clavesDe = (campos: Campos) => Object.keys(campos) as (keyof Borrador)[];
const dicenLoMismo = (unos: Campos, otros: Campos, campo: keyof Borrador) =>
  JSON.stringify(unos[campo]) === JSON.stringify(otros[campo]);
const elegir = (de: Campos, cuales: readonly (keyof Borrador)[]): Campos =>
  Object.fromEntries(cuales.map((campo) => [campo, de[campo]]));

/** What makes a form outlive a visit to the till. `antes` is what it says while nobody types in it. */
export function useLoDejado(clave: string, f: Formulario<Borrador>, antes: Borrador): AMedias {
  const [vuelto, setVuelto] = useState<Dejado>({ antes: {}, escrito: {} });
  const volvieron = clavesDe(vuelto.escrito);

  function soltar(cuales: readonly (keyof Borrador)[]): void {
    f.cambiar(elegir(antes, cuales));
    const quedan = volvieron.filter((campo) => !cuales.includes(campo));
    setVuelto({ ...vuelto, escrito: elegir(vuelto.escrito, quedan) });
    agregarAlFormulario(-cuales.length);
  }

  // The record is read again as its form opens: what somebody else changed since stays as it is by now.
  const cambiados = volvieron.filter(
    (campo) => !dicenLoMismo(vuelto.antes, antes, campo) && dicenLoMismo(vuelto.escrito, f.datos, campo),
  );
  useEffect(() => {
    if (cambiados.length > 0) soltar(cambiados);
  });

  return {
    guardar() {
      const escritos = clavesDe(f.datos).filter((campo) => !dicenLoMismo(f.datos, antes, campo));
      const dejado = { antes: elegir(antes, escritos), escrito: elegir(f.datos, escritos) };
      const formularios = { ...deQuienEsta().formularios, [clave]: dejado };
      dejados.poner({ usuarioId: contexto.leer()?.usuario.id, formularios });
    },
    retomar() {
      const { [clave]: dejado, ...formularios } = deQuienEsta().formularios;
      if (!dejado) return 0;
      dejados.poner({ ...dejados.leer(), formularios });
      f.cambiar(dejado.escrito);
      setVuelto(dejado);
      return clavesDe(dejado.escrito).length;
    },
    vuelto: [...new Set(volvieron.map((campo) => NOMBRES[campo] ?? 'otros datos'))],
    soltar: () => soltar(volvieron),
  };
}
