import type { Fila } from '#servidor/lib/archivos/planilla/index.ts';
import { crearXlsx } from '#servidor/lib/archivos/planilla/index.ts';
import {
  type Contestacion,
  type Intervenir,
  type Llamada,
  servicioEnLineaIntervenido,
} from './servicioEnLinea.ts';
import { type Comercio, comercioDePrueba, type Persona } from './servidor.ts';

/** The files that people bring, as they travel in a request. */

export async function planilla(filas: readonly Fila[], nombre = 'planilla.xlsx') {
  return { nombre, archivo: (await crearXlsx(filas)).toString('base64') };
}

export const foto = (nombre = 'foto.jpg') => ({
  nombre,
  archivo: Buffer.from('una foto').toString('base64'),
});

/** A workbook that the service offers, ready to be sent back to it. */
export async function descargada({ url, dueno }: Comercio, camino: string) {
  const respuesta = await fetch(`${url}/api${camino}`, {
    headers: { authorization: `Bearer ${dueno.token}` },
  });
  const [, nombre = ''] = respuesta.headers.get('content-disposition')?.split("UTF-8''") ?? [];
  return {
    nombre: decodeURIComponent(nombre),
    archivo: Buffer.from(await respuesta.arrayBuffer()).toString('base64'),
  };
}

export const CUPO = { mes: '2999-01', usadas: 1, incluidas: 30 };

/** A reading that the simulation can't give. */
export const leido = (contenido: object): Contestacion => ({ cuerpo: { cupo: CUPO, ...contenido } });

/**
 * A business whose owner has switched the assistant on, before the online service and its simulated reader.
 * `leer` answers a reading in its place, with a refusal, nonsense or a wait; when it answers nothing, the service does.
 */
export async function comercioQueLee(leer: Intervenir = () => undefined, carpetaPantalla?: string) {
  const servicio = await servicioEnLineaIntervenido({ simular: true });
  const lecturas: Llamada[] = [];
  servicio.intervenir = (llamada, pasar) => {
    if (llamada.camino !== '/api/v1/lectura') return undefined;
    lecturas.push(llamada);
    return leer(llamada, pasar);
  };
  const comercio = await comercioDePrueba('kiosco', { urlServicio: servicio.url, carpetaPantalla });
  await comercio.dueno.put('/compras/lectura', { activa: true });
  return { ...comercio, lecturas };
}

export async function proveedor(dueno: Persona, nombre: string, datos: object = {}): Promise<number> {
  return (await dueno.post('/proveedores', { nombre, ...datos })).cuerpo.id;
}

/** Gives the ids of the product and of its first variant. */
export async function articulo(dueno: Persona, nombre: string, datos: object = {}) {
  const { cuerpo } = await dueno.post('/productos', { nombre, ...datos });
  if (!cuerpo.id) throw new Error(JSON.stringify(cuerpo));
  return { id: Number(cuerpo.id), varianteId: Number(cuerpo.variantes[0].id) };
}

export const conCodigo = (codigo: string) => ({ codigos: [{ codigo }] });
