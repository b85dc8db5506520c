import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { Opciones } from '#servidor/config.ts';
import { crearServidor, type Servidor } from '#servidor/servidor.ts';
import type { Rubro } from '#shared/rubros.ts';
import { baseMigrada } from './base.ts';
import { carpetaDePrueba } from './carpeta.ts';

// biome-ignore lint/suspicious/noExplicitAny: tests look into answers freely; what is missing fails the test.
type Cuerpo = any;

export interface Respuesta {
  estado: number;
  cuerpo: Cuerpo;
  /** The id in `Tvl-Cambio`, or null. */
  cambio: string | null;
  encabezados: Headers;
}

/** One person at the screens. */
export interface Persona {
  id: number;
  token: string;
  get(camino: string): Promise<Respuesta>;
  post(camino: string, cuerpo?: unknown, encabezados?: Record<string, string>): Promise<Respuesta>;
  put(camino: string, cuerpo?: unknown): Promise<Respuesta>;
  patch(camino: string, cuerpo?: unknown): Promise<Respuesta>;
  delete(camino: string): Promise<Respuesta>;
}

export interface ServidorDePrueba extends Servidor {
  url: string;
  carpeta: string;
  /** Somebody who hasn't signed in. */
  nadie: Persona;
  entrar(usuarioId: number, pin: string): Promise<Persona>;
}

/** The real service, listening on a data folder of its own. It closes with the test. */
export async function servidorDePrueba(opciones: Opciones = {}): Promise<ServidorDePrueba> {
  const carpeta = opciones.carpetaDatos ?? carpetaDePrueba();
  if (!opciones.carpetaDatos) writeFileSync(join(carpeta, 'tvl.db'), baseMigrada());
  process.env.TVL_DOCUMENTOS = join(carpeta, 'documentos');
  const servidor = crearServidor({
    sinCopiasAutomaticas: true,
    modo: 'desarrollo',
    urlServicio: null,
    puerto: 0,
    hostRed: '127.0.0.1',
    puertoRed: 0,
    puertoBusqueda: 0,
    ...opciones,
    carpetaDatos: carpeta,
  });
  onTestFinished(() => servidor.cerrar());
  const { url } = await servidor.iniciar();
  return {
    ...servidor,
    url,
    carpeta,
    nadie: persona(url, 0, ''),
    async entrar(usuarioId, pin) {
      const { cuerpo } = await persona(url, 0, '').post('/ingresar', { usuarioId, pin });
      return persona(url, usuarioId, cuerpo.token);
    },
  };
}

export interface Comercio extends ServidorDePrueba {
  dueno: Persona;
  codigoRescate: string;
  /** Hires somebody with these permissions, and signs them in. */
  empleado(permisos: Record<string, 'ver' | 'editar'>, nombre?: string): Promise<Persona>;
}

/** A configured business with its owner ANA GÓMEZ (PIN 1234) signed in. */
export async function comercioDePrueba(rubro: Rubro = 'kiosco', opciones: Opciones = {}): Promise<Comercio> {
  const servidor = await servidorDePrueba(opciones);
  const { cuerpo } = await servidor.nadie.post('/primera-configuracion', {
    comercio: 'Kiosco La Esquina',
    rubro,
    dueno: 'Ana Gómez',
    pin: '1234',
  });
  const dueno = persona(servidor.url, cuerpo.contexto.usuario.id, cuerpo.token);
  return {
    ...servidor,
    dueno,
    codigoRescate: cuerpo.codigoRescate,
    async empleado(permisos, nombre = 'Beto Ruiz') {
      const alta = await dueno.post('/usuarios', { nombre, pin: '5678', permisos });
      return servidor.entrar(alta.cuerpo.id, '5678');
    },
  };
}

export function persona(url: string, id: number, token: string): Persona {
  const pedir = async (metodo: string, camino: string, cuerpo?: unknown, otros = {}): Promise<Respuesta> => {
    const respuesta = await fetch(`${url}/api${camino}`, {
      method: metodo,
      headers: {
        ...(token && { authorization: `Bearer ${token}` }),
        ...(cuerpo !== undefined && { 'content-type': 'application/json' }),
        ...otros,
      },
      ...(cuerpo !== undefined && { body: JSON.stringify(cuerpo) }),
    });
    const texto = await respuesta.text();
    const esJson = respuesta.headers.get('content-type')?.includes('application/json');
    return {
      estado: respuesta.status,
      cuerpo: esJson ? JSON.parse(texto) : texto,
      cambio: respuesta.headers.get('tvl-cambio'),
      encabezados: respuesta.headers,
    };
  };
  return {
    id,
    token,
    get: (camino) => pedir('GET', camino),
    post: (camino, cuerpo, encabezados) => pedir('POST', camino, cuerpo, encabezados),
    put: (camino, cuerpo) => pedir('PUT', camino, cuerpo),
    patch: (camino, cuerpo) => pedir('PATCH', camino, cuerpo),
    delete: (camino) => pedir('DELETE', camino),
  };
}
