import { type Funcion, type Pantalla, pantallasDe } from '#shared/funciones.ts';
import { alcanza, type Modulo, moduloDeCuenta, type Permisos } from '#shared/permisos.ts';
import { conVocabulario, RUBROS } from '#shared/rubros.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, type Sql, sql } from '../../db/sql.ts';
import { leerComercio } from './comercio.ts';
import { funcionesActivas } from './funciones.ts';
import { leerRubro } from './rubro.ts';
import type { Usuario } from './usuarios.ts';

/** An agency sells units first; its counter sales take a second place and say so. */
const TITULOS_AGENCIA: Readonly<Record<string, string>> = {
  ventas: 'Ventas de repuestos',
  productos: 'Repuestos y accesorios',
};

const EN_USO = new Map<string, (db: Base) => boolean>();

/** Keeps a screen out of the menu until its wing says that the shop uses it. */
export function mostrarCuando(pantalla: string, enUso: (db: Base) => boolean): void {
  EN_USO.set(pantalla, enUso);
}

export type Contexto = ReturnType<typeof armarContexto>;

/** All that the screens need to draw themselves for a person. */
export function armarContexto(db: Base, usuario: Usuario) {
  const rubro = leerRubro(db) ?? 'general';
  const { nombre: rubroNombre, vocabulario } = RUBROS[rubro];
  const funciones = funcionesActivas(db);
  const comercio = leerComercio(db);
  const esAgencia = funciones.has('unidades');
  const ocultas = esAgencia ? ocultasEnAgencia(db) : new Set<string>();

  const pantallas = pantallasDe(funciones)
    .filter((p) => p.construida && !ocultas.has(p.id) && (EN_USO.get(p.id)?.(db) ?? true))
    .flatMap((p) => {
      const permiso = permisoDePantalla(p, usuario, funciones);
      if (!permiso || !alcanza(permiso, 'ver')) return [];
      const tituloAgencia = esAgencia ? TITULOS_AGENCIA[p.id] : undefined;
      const { esencial = false } = p;
      return {
        ...p,
        tituloVisible: tituloAgencia ?? conVocabulario(p.titulo, vocabulario),
        permiso,
        esencial: typeof esencial === 'boolean' ? esencial : esencial.includes(rubro),
      };
    });

  return {
    usuario,
    comercio: { nombre: comercio?.nombre ?? '', cuit: comercio?.cuit ?? null },
    rubro,
    rubroNombre,
    vocabulario,
    funciones: [...funciones],
    pantallas,
  };
}

/** A business that keeps no regular customers has their records on the screen of their accounts. */
function permisoDePantalla(
  { modulo }: Pantalla,
  { permisos }: Usuario,
  funciones: ReadonlySet<Funcion>,
): Permisos[Modulo] {
  const conFichas =
    modulo === moduloDeCuenta((f) => funciones.has(f)) && !funciones.has('clientes_frecuentes');
  return permisos[modulo] ?? (conFichas ? permisos.clientes : undefined);
}

/** Screens that an agency doesn't see until it has something to show there. */
export function ocultasEnAgencia(db: Base): Set<string> {
  const ocultas = new Set<string>();
  if (!hay(db, sql`SELECT 1 FROM recuentos LIMIT 1`)) ocultas.add('recuento');
  if (!hay(db, sql`SELECT 1 FROM proveedor_listas LIMIT 1`)) ocultas.add('listas');
  return ocultas;
}

const hay = (db: Base, consulta: Sql) => dato(db, consulta) !== undefined;
