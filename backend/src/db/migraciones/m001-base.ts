/*
 * Defines the first schema step: settings, shop data, users, sessions and an audit trail.
 * Everything goes through the two helpers handed to aplicar, so the database argument stays
 * unused. Later migrations point their foreign keys at usuarios, which is why this one has to come
 * first.
 */
import type { Migracion } from '../herramientas.ts';

export const m001: Migracion = {
  id: '001-base',
  descripcion: 'Ajustes, usuarios, sesiones y auditoría',
  aplicar(_db, { crearTabla, crearIndice }) {
    crearTabla(
      'ajustes',
      `clave TEXT PRIMARY KEY,
       valor TEXT NOT NULL,
       actualizado TEXT NOT NULL`,
    );

    // The CHECK allows only id 1, so the table can hold one row at most and changes must update
    // that row.
    crearTabla(
      'comercio',
      `id INTEGER PRIMARY KEY CHECK (id = 1),
       nombre TEXT NOT NULL,
       cuit TEXT,
       condicion_iva TEXT,
       domicilio TEXT,
       telefono TEXT,
       actualizado TEXT NOT NULL`,
    );

    crearTabla(
      'usuarios',
      `id INTEGER PRIMARY KEY,
       nombre TEXT NOT NULL,
       pin_hash TEXT NOT NULL,
       es_dueno INTEGER NOT NULL DEFAULT 0 CHECK (es_dueno IN (0, 1)),
       activo INTEGER NOT NULL DEFAULT 1 CHECK (activo IN (0, 1)),
       permisos TEXT NOT NULL DEFAULT '{}',
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL`,
    );
    crearIndice('ix_usuarios_activo', 'usuarios', 'activo');

    crearTabla(
      'sesiones',
      `token_hash TEXT PRIMARY KEY,
       usuario_id INTEGER NOT NULL REFERENCES usuarios (id),
       creada TEXT NOT NULL,
       vence TEXT NOT NULL`,
    );
    crearIndice('ix_sesiones_usuario', 'sesiones', 'usuario_id');

    // entidad_id has no foreign key, because the table it refers to varies with entidad. The two
    // self-references link an entry with the one it undoes or is undone by.
    crearTabla(
      'auditoria',
      `id INTEGER PRIMARY KEY,
       fecha TEXT NOT NULL,
       usuario_id INTEGER REFERENCES usuarios (id),
       accion TEXT NOT NULL,
       entidad TEXT NOT NULL,
       entidad_id INTEGER,
       descripcion TEXT NOT NULL,
       antes TEXT,
       despues TEXT,
       deshace_id INTEGER REFERENCES auditoria (id),
       deshecha_por INTEGER REFERENCES auditoria (id)`,
    );
    crearIndice('ix_auditoria_fecha', 'auditoria', 'fecha');
    crearIndice('ix_auditoria_entidad', 'auditoria', 'entidad, entidad_id');
  },
};
