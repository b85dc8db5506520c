/** For whoever develops the screens: a menu that moves the service between their own database and the examples. */
import { existsSync, readFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { campos } from '#servidor/lib/nucleo/entrada.ts';
import type { Rubro } from '#shared/rubros.ts';
import { plataforma, type Ventana } from './plataforma/index.ts';
import { salioBien } from './plataforma/sistema.ts';

interface BaseDesarrollo {
  id: string;
  nombre: string;
  carpeta: string;
}

/** The developer's own comes first. */
type Bases = [BaseDesarrollo, ...BaseDesarrollo[]];

interface Opciones {
  raiz: string;
  /** Closes the running service and starts another on that folder. */
  reabrir(carpeta: string): Promise<unknown>;
}

const ARCHIVO_ELECCION = '.tvl-desarrollo.json';
const MI_BASE = 'mi-base';

/** In the order of the menu. */
const EJEMPLOS: Record<Rubro, string> = {
  kiosco: 'Kiosco',
  supermercado: 'Supermercado',
  distribuidora: 'Distribuidora',
  ropa: 'Ropa',
  ferreteria: 'Ferretería',
  general: 'Comercio en general',
  petshop: 'Pet shop',
  rodados: 'Agencia de autos y motos',
  lubricentro: 'Lubricentro',
  taller: 'Taller mecánico',
  chapa: 'Chapa y pintura',
  estetica: 'Estética vehicular',
  lavadero: 'Lavadero',
  bicicleteria: 'Bicicletería',
};

export function basesDesarrollo(raiz: string, carpetaMiBase: string): Bases {
  return [
    { id: MI_BASE, nombre: 'Mi base de pruebas', carpeta: resolve(carpetaMiBase) },
    ...Object.entries(EJEMPLOS).map(([id, nombre]) => ({
      id,
      nombre: `${nombre} de ejemplo`,
      carpeta: join(raiz, 'bases-ejemplo', id),
    })),
  ];
}

export function baseInicial(raiz: string, bases: Bases, pedida?: string): BaseDesarrollo {
  const ultima = leerEleccion(raiz);
  return (
    bases.find(({ id }) => id === pedida) ??
    bases.find(({ id, carpeta }) => id === ultima && existsSync(carpeta)) ??
    bases[0]
  );
}

export function faltaEjemplo({ id, carpeta }: BaseDesarrollo): boolean {
  return id !== MI_BASE && !existsSync(join(carpeta, 'tvl.db'));
}

export function activarDesarrollo(
  ventana: Ventana,
  opciones: Opciones,
  bases: Bases,
  inicial: BaseDesarrollo,
): void {
  const { raiz, reabrir } = opciones;
  let abierta = inicial;
  let cambiando = false;
  mostrarAbierta();

  function mostrarAbierta(): void {
    ventana.fijarTitulo(`Torvelo · Desarrollo · ${abierta.nombre}`);
    ventana.ponerMenu(`Desarrollo: ${abierta.nombre}`, [
      ...bases.map((base, i) => ({
        texto: base.nombre,
        marcada: base === abierta,
        atajo: i < 9 ? i + 1 : undefined,
        elegir: () => elegir(base).finally(mostrarAbierta),
      })),
      'separador',
      { texto: 'Recargar la pantalla', elegir: () => ventana.recargar() },
      { texto: 'Herramientas de la pantalla', elegir: () => ventana.alternarHerramientas() },
    ]);
  }

  async function elegir(base: BaseDesarrollo): Promise<void> {
    if (cambiando || base === abierta) return;
    if (faltaEjemplo(base)) return avisarQueFalta(base);
    cambiando = true;
    try {
      await reabrir(base.carpeta);
      await ventana.cortarConexiones();
      abierta = base;
      await salioBien(writeFile(join(raiz, ARCHIVO_ELECCION), JSON.stringify({ base: base.id })));
    } catch (error) {
      console.error(`No se pudo abrir "${base.nombre}":`, error);
      await avisarQueNoAbre(base);
      await reabrir(abierta.carpeta).catch((otro) =>
        console.error('No se pudo volver a la base anterior:', otro),
      );
    } finally {
      cambiando = false;
      ventana.recargar();
    }
  }
}

function avisarQueFalta({ nombre }: BaseDesarrollo): Promise<void> {
  return plataforma.avisar({
    tipo: 'warning',
    titulo: 'Torvelo',
    mensaje: `Todavía no existe la base "${nombre}".`,
    detalle:
      'Cerrá Torvelo y volvé a abrirlo con el acceso directo: las bases de ejemplo se crean solas al arrancar.',
  });
}

function avisarQueNoAbre({ nombre }: BaseDesarrollo): Promise<void> {
  return plataforma.avisar({
    tipo: 'error',
    titulo: 'Torvelo',
    mensaje: `No se pudo abrir "${nombre}".`,
    detalle: 'Se vuelve a la base anterior. El detalle quedó en la consola.',
  });
}

function leerEleccion(raiz: string): unknown {
  try {
    return campos(JSON.parse(readFileSync(join(raiz, ARCHIVO_ELECCION), 'utf8'))).base;
  } catch {
    // Missing or damaged: as if nothing had been chosen.
    return undefined;
  }
}
