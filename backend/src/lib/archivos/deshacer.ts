/*
 * Settles who may undo a change to an attachment: whoever may edit the kind of record it belongs
 * to, found by its row in adjuntos when the right is checked.
 */
import { ENTIDADES_CON_ADJUNTOS } from '#shared/adjuntos.ts';
import { esClaveDe } from '#shared/tablas.ts';
import { dato, sql } from '../../db/sql.ts';
import { type Derecho, registrarVueltas } from '../nucleo/auditoria.ts';
import { edita } from '../nucleo/derechos.ts';
import { ENTIDAD_ADJUNTO } from './adjuntos.ts';

/**
 * Call it once the module has loaded: cambiaLoAdjunto is a const declared further down.
 */
export function registrarDeshacerArchivos(): void {
  registrarVueltas({
    adjunto: [cambiaLoAdjunto, ENTIDAD_ADJUNTO],
  });
}

/** Whoever may change what the file belongs to. */
const cambiaLoAdjunto: Derecho = (quien, cambio, db) => {
  // A value that is no key of the map ends in a refusal before the map is indexed with it.
  const entidad = dato(db, sql`SELECT entidad FROM adjuntos WHERE id = ${cambio.entidadId}`);
  return (
    esClaveDe(ENTIDADES_CON_ADJUNTOS, entidad) && edita(ENTIDADES_CON_ADJUNTOS[entidad])(quien, cambio, db)
  );
};
