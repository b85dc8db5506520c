import type { Config } from '../config.ts';
import type { Base } from '../db/conexion.ts';
import { verDanos, volverACopia } from '../lib/copias/volver.ts';
import { campos } from '../lib/nucleo/entrada.ts';
import { hecho, type Peticion, Router } from './router.ts';

/** For whoever is at this PC while its data are damaged, signed in or not. */
export function rutasDanos(db: Base, config: Config): Router {
  const r = Router();
  r.get('/', (p) => verDanos(db, config, p.query.carpeta));
  r.post('/volver', (p: Peticion) => volverACopia(db, config, campos(p.body)), hecho);
  return r;
}
