import { ESTADOS_SUGERENCIA } from '#shared/sugerencias.ts';

/**
 * The steps that bring the file to today's tables. One that was released never changes: add another.
 * Ids that leave the service are AUTOINCREMENT, so that none is ever given twice.
 */
export const ESQUEMA = [
  `
  -- A shop is the installations that hold one backup key: its first PC, and those that recovered it.
  CREATE TABLE comercios (
    id INTEGER PRIMARY KEY,
    buscador TEXT NOT NULL UNIQUE,
    sal TEXT NOT NULL,
    sobre TEXT NOT NULL,
    huella_clave TEXT,
    nombre TEXT
  );
  CREATE TABLE instalaciones (
    id INTEGER PRIMARY KEY,
    numero TEXT NOT NULL UNIQUE,
    prueba_huella TEXT NOT NULL,
    creada TEXT NOT NULL,
    comercio_id INTEGER REFERENCES comercios,
    ultimo_buscador TEXT
  );
  CREATE INDEX ix_instalaciones_comercio ON instalaciones (comercio_id);

  CREATE TABLE copias (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    comercio_id INTEGER NOT NULL REFERENCES comercios,
    fecha TEXT NOT NULL,
    archivo TEXT NOT NULL,
    bytes INTEGER NOT NULL
  );
  CREATE INDEX ix_copias_comercio ON copias (comercio_id);
  CREATE TABLE adjuntos (
    comercio_id INTEGER NOT NULL REFERENCES comercios,
    id TEXT NOT NULL,
    archivo TEXT NOT NULL,
    bytes INTEGER NOT NULL,
    PRIMARY KEY (comercio_id, id)
  ) WITHOUT ROWID;

  CREATE TABLE vinculos (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    instalacion_id INTEGER NOT NULL REFERENCES instalaciones,
    tipo TEXT NOT NULL,
    nombre TEXT NOT NULL,
    persona TEXT NOT NULL,
    creado TEXT NOT NULL,
    vence TEXT NOT NULL,
    codigo_huella TEXT NOT NULL,
    pin_huella TEXT NOT NULL,
    pase_huella TEXT,
    pines_errados INTEGER NOT NULL DEFAULT 0,
    ultimo_uso TEXT
  );
  CREATE INDEX ix_vinculos_instalacion ON vinculos (instalacion_id);
  CREATE TABLE sellados (
    vinculo_id INTEGER PRIMARY KEY REFERENCES vinculos ON DELETE CASCADE,
    version INTEGER NOT NULL,
    subido TEXT NOT NULL,
    datos BLOB NOT NULL
  );
  -- A message that the PC took loses its data and keeps its row: its ref must not count again.
  CREATE TABLE mensajes (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    vinculo_id INTEGER NOT NULL REFERENCES vinculos ON DELETE CASCADE,
    ref TEXT NOT NULL,
    tomado TEXT,
    datos TEXT,
    UNIQUE (vinculo_id, ref)
  );
  CREATE INDEX ix_mensajes_tomado ON mensajes (vinculo_id, tomado);

  -- So does a deleted decal: its QR is still on a vehicle, and nobody else may put a page behind it.
  CREATE TABLE calcos (
    id TEXT PRIMARY KEY,
    instalacion_id INTEGER NOT NULL REFERENCES instalaciones,
    datos BLOB
  );
  CREATE INDEX ix_calcos_instalacion ON calcos (instalacion_id);

  CREATE TABLE reportes (
    id INTEGER PRIMARY KEY,
    instalacion_id INTEGER NOT NULL REFERENCES instalaciones,
    huella TEXT NOT NULL,
    recibido TEXT NOT NULL,
    version TEXT NOT NULL,
    titulo TEXT NOT NULL,
    detalle TEXT NOT NULL,
    UNIQUE (instalacion_id, huella)
  );
  CREATE TABLE sugerencias (
    id INTEGER PRIMARY KEY,
    instalacion_id INTEGER NOT NULL REFERENCES instalaciones,
    numero INTEGER NOT NULL,
    creada TEXT NOT NULL,
    version TEXT NOT NULL,
    texto TEXT NOT NULL,
    quien TEXT,
    pantalla TEXT,
    estado TEXT NOT NULL DEFAULT 'nueva' CHECK (estado IN ('${ESTADOS_SUGERENCIA.join("', '")}')),
    cambiado TEXT,
    UNIQUE (instalacion_id, numero, creada)
  );
  CREATE TRIGGER sugerencia_contestada AFTER UPDATE OF estado ON sugerencias WHEN new.estado <> old.estado BEGIN
    UPDATE sugerencias SET cambiado = strftime('%Y-%m-%dT%H:%M:%fZ') WHERE id = new.id;
  END;

  CREATE TABLE sim_tableros (
    instalacion_id INTEGER PRIMARY KEY REFERENCES instalaciones,
    llave TEXT NOT NULL UNIQUE
  );
  CREATE TABLE sim_cuentas (
    instalacion_id INTEGER NOT NULL REFERENCES instalaciones,
    tercero TEXT NOT NULL,
    estado TEXT NOT NULL,
    PRIMARY KEY (instalacion_id, tercero)
  );
  CREATE TABLE sim_cobros (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    instalacion_id INTEGER NOT NULL REFERENCES instalaciones,
    tipo TEXT NOT NULL,
    importe_centavos INTEGER NOT NULL,
    caja TEXT NOT NULL,
    estado TEXT NOT NULL,
    vence TEXT NOT NULL
  );
  CREATE INDEX ix_sim_cobros_instalacion ON sim_cobros (instalacion_id);
  CREATE TABLE sim_publicaciones (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    instalacion_id INTEGER NOT NULL REFERENCES instalaciones,
    tienda TEXT NOT NULL,
    ext_producto TEXT NOT NULL,
    ext_variante TEXT NOT NULL,
    sku TEXT,
    nombre TEXT NOT NULL,
    precio_centavos INTEGER NOT NULL,
    stock INTEGER,
    UNIQUE (instalacion_id, tienda, ext_producto, ext_variante)
  );
  -- One row for each thing that a store tells of an order: that it was paid, that it was cancelled.
  CREATE TABLE sim_avisos (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    instalacion_id INTEGER NOT NULL REFERENCES instalaciones,
    venta TEXT NOT NULL,
    tomado INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX ix_sim_avisos_instalacion ON sim_avisos (instalacion_id, tomado);
  CREATE TABLE sim_lecturas (
    instalacion_id INTEGER NOT NULL REFERENCES instalaciones,
    mes TEXT NOT NULL,
    usadas INTEGER NOT NULL,
    PRIMARY KEY (instalacion_id, mes)
  );
  `,
  // The hash of the shop's deed to its decals.
  'ALTER TABLE calcos ADD COLUMN titulo_huella TEXT',
  // The one PC that uploads for its shop, and what it sealed about each copy: which PC made it, and up to which sale.
  `ALTER TABLE comercios ADD COLUMN a_cargo INTEGER REFERENCES instalaciones;
   ALTER TABLE copias ADD COLUMN nota TEXT;`,
  // Which attachments a copy shows is sealed in it, so its PC tells just before: \`ids\` is JSON, and becomes that copy's.
  // Of each attachment are kept the first and the last copy that showed it.
  `ALTER TABLE copias ADD COLUMN con_lista INTEGER NOT NULL DEFAULT 0;
   CREATE TABLE listas_de_adjuntos (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     comercio_id INTEGER NOT NULL UNIQUE REFERENCES comercios,
     ids TEXT NOT NULL
   );
   CREATE TABLE adjuntos_en_copias (
     comercio_id INTEGER NOT NULL REFERENCES comercios,
     id TEXT NOT NULL,
     primera INTEGER NOT NULL,
     ultima INTEGER NOT NULL,
     PRIMARY KEY (comercio_id, id)
   ) WITHOUT ROWID;`,
];
