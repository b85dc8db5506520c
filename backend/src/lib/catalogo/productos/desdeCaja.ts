import { texto } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { esUnidad } from '#shared/productos.ts';
import type { Base } from '../../../db/conexion.ts';
import { ejecutar, sql, transaccion } from '../../../db/sql.ts';
import { leerEntero } from '../../nucleo/entrada.ts';
import {
  ALFABETO_CODIGO,
  leerEtiquetaBalanza,
  numeroLibre,
  quienEsEnLaBalanza,
  quienTieneElCodigo,
} from '../codigos.ts';
import { borradosAdentro } from './adentro.ts';
import { type FichaProducto, obtenerProducto } from './ficha.ts';
import { cambiarActivo, crearProducto, modificarProducto } from './guardar.ts';

/** What the cashier typed; nobody has checked it. */
export interface DatosDesdeCaja {
  /** What was scanned or typed, and the catalogue doesn't know. */
  codigo?: unknown;
  /** The code is the number that the article has in the weighing scale. */
  deBalanza?: unknown;
  nombre?: unknown;
  precioCentavos?: unknown;
  categoria?: unknown;
  unidad?: unknown;
}

type Funciones = ReadonlySet<Funcion>;

/** A product with just what a sale needs, so that the queue moves on; somebody completes it later. */
export function crearDesdeCaja(
  db: Base,
  datos: DatosDesdeCaja,
  autorId: number,
  funciones: Funciones,
): FichaProducto {
  const codigo = leerCodigo(db, datos.codigo, funciones);
  const deBalanza = datos.deBalanza === true;
  const quienLoTiene = deBalanza ? quienEsEnLaBalanza : quienTieneElCodigo;
  const conocido = codigo === undefined ? undefined : quienLoTiene(db, codigo);
  if (conocido?.activo) return obtenerProducto(db, conocido.productoId);

  const nombre = texto(datos.nombre).trim();
  const precioCentavos = leerPrecio(datos.precioCentavos);
  return transaccion(db, () => {
    const { id } = conocido
      ? recuperar(db, conocido.productoId, nombre, precioCentavos, autorId, funciones)
      : crearProducto(
          db,
          {
            nombre,
            precioCentavos,
            controlaStock: false,
            alPaso: true,
            codigos: codigo === undefined ? [] : [deBalanza ? enLaBalanza(db, codigo) : { codigo }],
            categoriaNueva: datos.categoria,
            unidad: esUnidad(datos.unidad) ? datos.unidad : 'u',
          },
          autorId,
          funciones,
        );
    ejecutar(db, sql`UPDATE productos SET para_completar = 1 WHERE id = ${id}`);
    return obtenerProducto(db, id);
  });
}

const enLaBalanza = (db: Base, numero: string) => ({ codigo: numeroLibre(db, numero), tipo: 'balanza' });

/** Of what the cashier entered, only what can be the code of a package: no word, and no label of the scale. */
function leerCodigo(db: Base, valor: unknown, funciones: Funciones): string | undefined {
  const codigo = texto(valor).trim();
  const loParece = codigo.length >= 3 && ALFABETO_CODIGO.test(codigo) && /\d/.test(codigo);
  return loParece && !leerEtiquetaBalanza(db, codigo, funciones) ? codigo : undefined;
}

// Whether it is too high is for the product to say.
function leerPrecio(valor: unknown): number {
  return leerEntero(valor, [1, Infinity], 'Escribí el precio.', 'Es lo que le cobrás al cliente.');
}

/** It was switched off, and here it is again. */
function recuperar(
  db: Base,
  id: number,
  nombre: string,
  precioCentavos: number,
  autorId: number,
  funciones: Funciones,
): FichaProducto {
  volverATener(db, id, autorId);
  const cambios = nombre.length >= 2 ? { nombre, precioCentavos } : { precioCentavos };
  return modificarProducto(db, id, cambios, autorId, funciones);
}

/** With what it is sold with, such as the can inside a pack, which then waits to be looked over as well. */
function volverATener(db: Base, id: number, autorId: number, porEl: readonly number[] = []): void {
  // The catalogue doesn't keep anybody from putting a box into itself.
  for (const adentro of borradosAdentro(db, id).filter((p) => !porEl.includes(p.id))) {
    volverATener(db, adentro.id, autorId, [...porEl, id]);
    ejecutar(db, sql`UPDATE productos SET para_completar = 1 WHERE id = ${adentro.id}`);
  }
  cambiarActivo(db, id, true, autorId);
}
