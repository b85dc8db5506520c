/** What the pages of the main window may do. Everything else is refused in silence. */
import type { Propio } from './canales.ts';
import { type Permisos, plataforma, type Ventana } from './plataforma/index.ts';

export function vigilar(ventana: Ventana, propio: Propio): void {
  ventana.alPedirVentana((direccion) => {
    if (leerDireccion(direccion)?.protocol !== 'https:') return;
    plataforma.abrirEnlace(direccion).catch((error) => console.error('No se pudo abrir el enlace:', error));
  });
  ventana.permitirNavegacion(propio);
  ventana.permitir(permisosDe(propio));
}

/** By origin, never by how the text begins: "http://127.0.0.1:4317@example.com" is somebody else's. */
export function origenesPropios(...direcciones: (string | undefined)[]): Propio {
  const propios = new Set(direcciones.map((direccion) => leerDireccion(direccion)?.origin));
  return (direccion) => {
    const origen = leerDireccion(direccion)?.origin;
    // Every address without an origin of its own has this one.
    return origen !== undefined && origen !== 'null' && propios.has(origen);
  };
}

/** The camera, to read codes and take photos, and writing to the clipboard. */
function permisosDe(propio: Propio): Permisos {
  const consulta = (direccion: string, permiso: string) =>
    propio(direccion) && (permiso === 'media' || permiso === 'clipboard-sanitized-write');
  return {
    consulta,
    peticion: (direccion, permiso, medios) => consulta(direccion, permiso) && !medios.includes('audio'),
  };
}

function leerDireccion(direccion = ''): URL | undefined {
  return URL.canParse(direccion) ? new URL(direccion) : undefined;
}
