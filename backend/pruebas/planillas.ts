import type { Fila } from '#servidor/lib/archivos/planilla/index.ts';
import { crearXlsx } from '#servidor/lib/archivos/planilla/index.ts';
import type { Rubro } from '#shared/rubros.ts';
import { type Contestacion, type Llamada, servicioEnLineaDePrueba } from './servicioEnLinea.ts';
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

/** What the reading service answers when it could read. */
export const leido = (contenido: object): Contestacion => ({ cuerpo: { cupo: CUPO, ...contenido } });

/** A business whose owner has switched the assistant on; `leer` plays the reading service. */
export async function comercioQueLee(
  leer: (llamada: Llamada) => Contestacion | Promise<Contestacion>,
  rubro?: Rubro,
  carpetaPantalla?: string,
) {
  const { url, llamadas } = await servicioEnLineaDePrueba((llamada) =>
    llamada.camino === '/api/v1/lectura' ? leer(llamada) : leido({}),
  );
  const comercio = await comercioDePrueba(rubro, { urlServicio: url, carpetaPantalla });
  await comercio.dueno.put('/compras/lectura', { activa: true });
  return { ...comercio, llamadas };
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
