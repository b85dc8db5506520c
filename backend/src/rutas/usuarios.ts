/*
 * Lists, hires and changes the people who use the program. The guards check the general right on
 * `usuarios`, and `crear` and `modificar` add the rule on owners before they pass the data to
 * `lib/nucleo/usuarios.ts`. Whoever asks is read from the request and goes along as the author.
 */
import type { Base } from '../db/conexion.ts';
import { enviarCelular } from '../lib/enLinea/celular/enviar.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { sinPermiso } from '../lib/nucleo/errores.ts';
import {
  CAMBIAR_A_UN_DUENO,
  crearUsuario,
  listarUsuarios,
  marcaParaLaCaja,
  modificarUsuario,
  obtenerUsuario,
} from '../lib/nucleo/usuarios.ts';
import { requiere, usuarioDe } from '../middleware/guardias.ts';
import { creado, type Peticion, Router } from './router.ts';

export function rutasUsuarios(db: Base): Router {
  const r = Router();
  const ver = requiere('usuarios', 'ver', 'ver los usuarios');
  const altas = requiere('usuarios', 'editar', 'dar de alta usuarios');
  const cambios = requiere('usuarios', 'editar', 'cambiar usuarios');

  r.get('/', ver, () => listarUsuarios(db));
  r.post('/', altas, (p) => creado(crear(db, p)));
  r.patch('/:id', cambios, (p) => {
    const usuario = modificar(db, p);
    // Not awaited: the answer goes out without waiting for the sending to end. It runs only after
    // the change went through, since a refusal throws in the line above.
    void enviarCelular(db, true);
    // Somebody who changes their own data also gets the fields of `marcaParaLaCaja`; for anybody
    // else the plain user is returned.
    return usuario.id === usuarioDe(p).id ? { ...usuario, ...marcaParaLaCaja(db, usuario.id) } : usuario;
  });
  return r;
}

// Only an owner makes owners, and only an owner touches one.
function crear(db: Base, p: Peticion) {
  const autor = usuarioDe(p);
  const { nombre, pin, permisos, esDueno } = campos(p.body);
  // Both have to hold: the author is an owner and the body says exactly `true`. The text `"true"`
  // makes no owner.
  return crearUsuario(db, { nombre, pin, permisos, esDueno: autor.esDueno && esDueno === true }, autor.id);
}

function modificar(db: Base, p: Peticion) {
  const autor = usuarioDe(p);
  const id = idDelCamino(p.params.id, 'a esa persona');
  // The flag is split off here, so that for an author who is no owner it cannot travel along among
  // the other changes. It is dropped without an error.
  const { esDueno, ...cambios } = campos(p.body);
  if (autor.esDueno) return modificarUsuario(db, id, { ...cambios, esDueno }, autor.id);
  // Comes before the change, so nothing is written to an owner. An id that names nobody passes
  // here, and `modificarUsuario` deals with it.
  if (obtenerUsuario(db, id)?.esDueno) throw sinPermiso(CAMBIAR_A_UN_DUENO);
  return modificarUsuario(db, id, cambios, autor.id);
}
