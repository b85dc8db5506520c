import { type EstadoSugerencia, LARGO_MAX_SUGERENCIA } from '#shared/sugerencias.ts';
import type { Campos } from '#shared/tablas.ts';
import { type Base, instante } from './base.ts';
import { leerEntero, leerNota, leerRegistros, leerTexto } from './entrada.ts';
import { delMismoComercio, huella, type Instalacion } from './identidad.ts';

/** What the shops tell the maker. A shop that got no answer sends the same again, and it is kept once. */

export function guardarReporte(db: Base, quien: Instalacion, datos: Campos): void {
  const titulo = leerTexto(datos.titulo, 'titulo', 200);
  // It ends with when it happened, so the same error on another day is another report.
  const detalle = leerTexto(datos.detalle, 'detalle', 100_000);
  db.ejecutar`
    INSERT INTO reportes (instalacion_id, huella, recibido, version, titulo, detalle)
    VALUES (${quien}, ${huella(`${titulo}\n${detalle}`)}, ${instante()}, ${leerVersion(datos)}, ${titulo}, ${detalle})
    ON CONFLICT DO NOTHING`;
}

interface Estado {
  id: number;
  creada: string;
  estado: EstadoSugerencia;
  cambiado: string | null;
}

/** Keeps the new ones, and answers how all of the shop's stand. */
export function recibirSugerencias(db: Base, quien: Instalacion, datos: Campos): { estados: Estado[] } {
  const version = leerVersion(datos);
  const enviadas = leerRegistros(datos.sugerencias, 'sugerencias', 50).map((una) => ({
    id: leerEntero(una.id, 'id'),
    creada: leerTexto(una.creada, 'creada', 40),
    texto: leerTexto(una.texto, 'texto', LARGO_MAX_SUGERENCIA),
    autor: leerNota(una.quien, 'quien', 120),
    pantalla: leerNota(una.pantalla, 'pantalla', 80),
  }));
  return db.transaccion(() => {
    const guardadas = db.filas<Estado>`
      SELECT numero AS id, creada, estado, cambiado FROM sugerencias s
      WHERE instalacion_id IN (SELECT value FROM json_each(${JSON.stringify(delMismoComercio(db, quien))}))
      ORDER BY s.id`;
    // A shop that went back to a copy uses its numbers again: each stands for the last idea sent under it.
    const estados = new Map(guardadas.map((una) => [una.id, una]));
    for (const { id, creada, texto, autor, pantalla } of enviadas) {
      const guardada = guardadas.find((una) => una.id === id && una.creada === creada);
      estados.set(id, guardada ?? { id, creada, estado: 'nueva', cambiado: null });
      if (guardada) continue;
      db.ejecutar`
        INSERT INTO sugerencias (instalacion_id, numero, creada, version, texto, quien, pantalla)
        VALUES (${quien}, ${id}, ${creada}, ${version}, ${texto}, ${autor}, ${pantalla}) ON CONFLICT DO NOTHING`;
    }
    return { estados: [...estados.values()] };
  });
}

const leerVersion = (datos: Campos) => leerNota(datos.version, 'version', 40) ?? '';
