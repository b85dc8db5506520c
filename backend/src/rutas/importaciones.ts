/*
 * Connects the HTTP routes for importing products, customers and suppliers to the modules that do
 * the work. A file goes in through `/analizar` or `/leer` and comes back as a revision with an id;
 * that id goes to `/analizar` again for changes and to `/aplicar` to be written. Products have
 * handlers of their own, while customers and suppliers share `rutasPersonas`, told apart by
 * `tipo`.
 */
import { alcanza } from '#shared/permisos.ts';
import type { Base } from '../db/conexion.ts';
import { estadoLectura } from '../lib/archivos/lectura.ts';
import {
  analizarArchivo,
  analizarOtraHoja,
  leerArticulos,
  reanalizar,
} from '../lib/compras/importacion/analisis.ts';
import { aplicarImportacion } from '../lib/compras/importacion/aplicar.ts';
import { planillaModelo } from '../lib/compras/importacion/modelo.ts';
import {
  analizarOtraHojaDePersonas,
  analizarPersonas,
  leerPersonas,
  reanalizarPersonas,
} from '../lib/compras/importacionPersonas/analisis.ts';
import { aplicarPersonas } from '../lib/compras/importacionPersonas/aplicar.ts';
import { planillaPersonas, type TipoPersonas } from '../lib/compras/importacionPersonas/campos.ts';
import type { Revision } from '../lib/compras/planillas/revision.ts';
import { type Campos, campos } from '../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../lib/nucleo/errores.ts';
import { vocabularioDe } from '../lib/nucleo/rubro.ts';
import { enTurnos } from '../lib/nucleo/trabajo.ts';
import { requiere, usuarioDe } from '../middleware/guardias.ts';
import { archivoSubido, controlarSubido } from './archivoSubido.ts';
import { enviarXlsx } from './descargas.ts';
import { conListaLarga, type Guardia, type Peticion, Router } from './router.ts';

export function rutasImportaciones(db: Base): Router {
  const r = Router();
  const ver = requiere('productos', 'ver', 'ver los {productos}');
  const editar = requiere('productos', 'editar', 'importar {productos}');

  r.post('/analizar', editar, async (p) => {
    // The order decides: `hoja` goes before `id`, so a request with both is taken as a change of
    // sheet. A file is demanded just in the last branch, so that a second analysis need not upload
    // it again.
    if (datos(p).hoja) return revisar(analizarOtraHoja(db, datos(p)));
    return revisar(
      datos(p).id ? enTurnos(db, reanalizar(db, datos(p))) : analizarArchivo(db, ...(await planilla(p))),
    );
  });
  r.get('/lectura', editar, (p) => lectura(db, p));
  r.post('/leer', editar, (p) => revisar(leerArticulos(db, paraLeer(p))));
  r.post('/aplicar', editar, (p) => aplicarImportacion(db, paraAplicar(p), usuarioDe(p).id));
  r.get('/plantilla', ver, () => modelo(vocabularioDe(db).productos, planillaModelo(db)));

  r.usar('/clientes', puedeClientes, rutasPersonas(db, 'clientes'));
  r.usar(
    '/proveedores',
    requiere('proveedores', 'editar', 'importar proveedores'),
    rutasPersonas(db, 'proveedores'),
  );
  return r;
}

/**
 * Has no guards of its own and relies on the one given where it is mounted. The user is passed
 * down because what may be imported depends on the person, such as the debts of customers.
 */
function rutasPersonas(db: Base, tipo: TipoPersonas): Router {
  const r = Router();
  r.post('/analizar', async (p) => {
    if (datos(p).hoja) return revisar(analizarOtraHojaDePersonas(db, tipo, datos(p), usuarioDe(p)));
    return revisar(
      datos(p).id
        ? enTurnos(db, reanalizarPersonas(db, tipo, datos(p), usuarioDe(p)))
        : analizarPersonas(db, tipo, ...(await planilla(p)), usuarioDe(p), datos(p)),
    );
  });
  r.get('/lectura', (p) => lectura(db, p));
  r.post('/leer', (p) => revisar(leerPersonas(db, tipo, paraLeer(p), usuarioDe(p))));
  r.post('/aplicar', (p) => aplicarPersonas(db, tipo, paraAplicar(p), usuarioDe(p)));
  r.get('/plantilla', (p) => modelo(tipo, planillaPersonas(db, tipo, usuarioDe(p))));
  return r;
}

/**
 * Any one of the three permissions at `editar` opens these routes, so somebody with just `fiado`
 * may import customers. Returning lets the request pass; throwing refuses it.
 */
const puedeClientes: Guardia = (p) => {
  const { esDueno, permisos } = usuarioDe(p);
  const suyos = [permisos.clientes, permisos.fiado, permisos.cuenta_corriente];
  if (esDueno || suyos.some((nivel) => alcanza(nivel, 'editar'))) return;
  throw new ErrorUsuario('No tenés permiso para importar clientes.', 'Pedile al dueño que te habilite.', 403);
};

const SIN_PLANILLA = 'Elegí el archivo de Excel.';

const datos = (p: Peticion) => campos(p.body);
const planilla = (p: Peticion) => archivoSubido(datos(p), SIN_PLANILLA);
const paraLeer = (p: Peticion) => controlarSubido(datos(p), 'Elegí el archivo.');

/**
 * Applying needs the revision of an earlier analysis. A missing or empty id gets the same message
 * as a missing file.
 */
function paraAplicar(p: Peticion): Campos {
  if (!datos(p).id) throw new ErrorUsuario(SIN_PLANILLA);
  return datos(p);
}

/**
 * Just the text `1` counts: `?mudanza=true` is taken as no.
 */
const lectura = (db: Base, p: Peticion) => estadoLectura(db, { mudanza: p.query.mudanza === '1' });

const revisar = async (revision: Promise<Revision>) => conListaLarga('filas', await revision);

const modelo = async (de: string, libro: Promise<Buffer>) =>
  enviarXlsx(`Planilla modelo de ${de}`, await libro, false);
