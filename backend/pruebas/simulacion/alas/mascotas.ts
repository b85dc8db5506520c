import type { Base } from '#servidor/db/conexion.ts';
import { sql } from '#servidor/db/sql.ts';
import { bajaMascota, guardarMascota } from '#servidor/lib/oficios/mascotas/mascotas.ts';
import {
  aplicarRecordatorio,
  crearRecordatorio,
  quitarRecordatorio,
} from '#servidor/lib/oficios/mascotas/recordatorios.ts';
import { AUTOR } from '../../catalogo.ts';
import type { Ala } from '../ala.ts';
import { clientes, ultimos, unaDeCada } from '../elegir.ts';

const mascotas = (db: Base) => ultimos(db, sql`mascotas`, 4);

export const MASCOTAS: Ala = {
  pasos: [
    {
      nombre: 'anotar, cambiar o sacar una mascota',
      peso: 1,
      hacer({ db, uno }) {
        if (unaDeCada(uno, 8)) return bajaMascota(db, uno(mascotas(db)), AUTOR);
        const datos = {
          clienteId: uno(clientes(db)),
          nombre: uno(['Toby', 'Luna']),
          pesoKg: uno([null, '12,5', 0]),
        };
        const mascotaId = guardarMascota(db, uno([null, null, ...mascotas(db)]), datos, AUTOR).id;
        return crearRecordatorio(db, { mascotaId, tipo: 'vacuna' }, AUTOR);
      },
    },
    {
      nombre: 'aplicar o quitar una dosis',
      peso: 2,
      hacer({ db, uno }) {
        const id = uno(ultimos(db, sql`mascota_recordatorios WHERE activo = 1`, 2));
        return unaDeCada(uno, 5) ? quitarRecordatorio(db, id, AUTOR) : aplicarRecordatorio(db, id, {}, AUTOR);
      },
    },
  ],

  enLaVenta: { campos: ({ db, uno }) => ({ mascotaId: uno([null, ...mascotas(db)]) }) },

  invariantes: {
    'de un recordatorio sale a lo sumo una dosis pendiente': sql`
      WITH RECURSIVE
        anotados AS MATERIALIZED (
          SELECT entidad_id AS id, antes ->> 'anterior' AS anterior FROM auditoria
          WHERE entidad = 'recordatorio' AND accion = 'crear'),
        serie (primero, id) AS (
          SELECT id, id FROM anotados WHERE anterior IS NULL
          UNION ALL SELECT s.primero, a.id FROM anotados a JOIN serie s ON s.id = a.anterior)
      SELECT primero FROM serie JOIN mascota_recordatorios r USING (id)
      WHERE r.activo = 1 AND r.hecho IS NULL GROUP BY primero HAVING COUNT(*) > 1`,
    'una venta es para una mascota de su cliente': sql`
      SELECT v.id FROM ventas v JOIN mascotas m ON m.id = v.mascota_id WHERE m.cliente_id IS NOT v.cliente_id`,
  },
};
