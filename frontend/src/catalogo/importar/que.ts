/*
 * Holds what sets one kind of import apart from another: its API path, its words, its limit of
 * files and its permission test. Screens pick an entry by key and run the same code for each kind.
 * The review code appends `/leer`, `/lectura` and `/analizar` to `camino`, so it must not end in a
 * slash.
 */
import { MAXIMO_ARCHIVOS_ARTICULOS, MAXIMO_ARCHIVOS_CUADERNO } from '#shared/listas.ts';
import type { Sesion } from '@/nucleo/sesion/sesion.ts';

/** What can be brought in from the shop's old spreadsheets. Its words may hold vocabulary placeholders. */
export const IMPORTACIONES = {
  productos: {
    camino: '/importaciones',
    nombre: '{productos}',
    codigo: 'Código',
    hojas: MAXIMO_ARCHIVOS_ARTICULOS,
    ayuda:
      'Los que no tenés se crean. A los que ya tenés, con el mismo código o el mismo nombre, se les actualizan los precios.',
    queTraer: 'Una planilla de Excel o CSV con una fila de títulos: Código, Nombre, Precio, Costo, Stock…',
    enFotos: 'También sirven fotos o un PDF de tu lista.',
    // Takes the session as an argument because a plain table can't call the `useSesion` hook; the
    // component that asks passes it in.
    puede: (s: Sesion) => s.puede('productos', 'editar'),
  },
  clientes: {
    camino: '/importaciones/clientes',
    nombre: 'clientes',
    codigo: 'Documento',
    hojas: MAXIMO_ARCHIVOS_CUADERNO,
    ayuda:
      'Los que no tenés se agregan. A los que ya tenés, con el mismo documento o el mismo nombre, se les completan los datos.',
    queTraer: 'Una planilla de Excel o CSV con una fila de títulos: Nombre, Teléfono, Documento…',
    enFotos: 'También sirven fotos del cuaderno.',
    // Any one of the three is enough: a session that may edit only `fiado` can still import
    // customers.
    puede: (s: Sesion) =>
      (['clientes', 'fiado', 'cuenta_corriente'] as const).some((m) => s.puede(m, 'editar')),
  },
  proveedores: {
    camino: '/importaciones/proveedores',
    nombre: 'proveedores',
    codigo: 'CUIT',
    hojas: MAXIMO_ARCHIVOS_CUADERNO,
    ayuda:
      'Los que no tenés se agregan. A los que ya tenés, con el mismo CUIT o el mismo nombre, se les completan los datos.',
    queTraer: 'Una planilla de Excel o CSV con una fila de títulos: Nombre, CUIT, Teléfono…',
    enFotos: 'También sirven fotos de tu agenda.',
    puede: (s: Sesion) => s.puede('proveedores', 'editar'),
  },
};

/**
 * Follows the keys of the table, so a new kind also needs its own cell in `EN_CURSO`, which is
 * indexed by this type.
 */
export type Que = keyof typeof IMPORTACIONES;
