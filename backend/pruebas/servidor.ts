import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { Opciones } from '#servidor/config.ts';
import { crearServidor, type Servidor } from '#servidor/servidor.ts';
import type { Rubro } from '#shared/rubros.ts';
import { AISLADO } from './aislado.ts';
import { baseMigrada } from './base.ts';
import { carpetaDePrueba } from './carpeta.ts';
import { type Persona, persona } from './persona.ts';
import { lanzar } from './proceso.ts';

export type { Persona, Respuesta } from './persona.ts';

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
    ...AISLADO,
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
  const { dueno, codigoRescate } = await configurarComercio(servidor.url, rubro);
  return {
    ...servidor,
    dueno,
    codigoRescate,
    async empleado(permisos, nombre = 'Beto Ruiz') {
      const alta = await dueno.post('/usuarios', { nombre, pin: '5678', permisos });
      return servidor.entrar(alta.cuerpo.id, '5678');
    },
  };
}

/** The same at any service that has no business yet. */
export async function configurarComercio(url: string, rubro: Rubro) {
  const { cuerpo } = await persona(url, 0, '').post('/primera-configuracion', {
    comercio: 'Kiosco La Esquina',
    rubro,
    dueno: 'Ana Gómez',
    pin: '1234',
  });
  const codigoRescate: string = cuerpo.codigoRescate;
  return { dueno: persona(url, cuerpo.contexto.usuario.id, cuerpo.token), codigoRescate };
}

/** The real service in a process of its own, which a test may kill. It dies with the test. */
export async function arrancar(...donde: Parameters<typeof lanzar>) {
  const { matar, ...proceso } = lanzar(...donde);
  onTestFinished(matar);
  const url = await proceso.url;
  return {
    url,
    matar,
    // biome-ignore lint/suspicious/noExplicitAny: what is missing in an answer fails the test.
    async pedir(camino: string, cuerpo: object | undefined, token = ''): Promise<any> {
      const respuesta = await fetch(`${url}/api${camino}`, {
        method: cuerpo ? 'POST' : 'GET',
        headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
        body: JSON.stringify(cuerpo),
      });
      if (!respuesta.ok) throw new Error(await respuesta.text());
      return respuesta.json();
    },
  };
}
