/*
 * Serves the kinds of returnable containers and the account each customer has of them. The feature
 * guard runs first, and then the permissions of the route. Containers touch several modules, so
 * some routes accept a permission in any one of a list, which the guard at the end of the file
 * checks. The kinds are changed with the permission for products, and a customer's account with
 * that for customers or the till.
 */
import { alcanza, type Modulo, type Nivel } from '#shared/permisos.ts';
import type { Base } from '../db/conexion.ts';
import {
  anotarEnvases,
  asignarEnvase,
  clientesConEnvases,
  guardarEnvase,
  listarEnvases,
  movimientosEnvases,
  saldoEnvases,
} from '../lib/distribucion/envases.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../lib/nucleo/errores.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { etapa, type Guardia, hecho, type Peticion, Router } from './router.ts';

/** Returnable containers: their kinds belong to the catalogue, their ledger to the customers. */
export function rutasEnvases(db: Base): Router {
  const r = Router();
  const ver = alguno(['productos', 'clientes', 'reparto'], 'ver', 'No tenés permiso para ver los envases.');
  const cambiar = requiere('productos', 'editar', 'cambiar los envases');
  const verClientes = requiere('clientes', 'ver', 'ver los envases de los clientes');
  const anotar = alguno(
    ['clientes', 'caja'],
    'editar',
    'Anotar envases lo hace quien cobra o quien maneja los clientes.',
  );
  const articulo = (p: Peticion) => idDelCamino(p.params.id, 'ese {producto}');
  const cliente = (p: Peticion) => idDelCamino(p.params.id, 'ese cliente');
  const envase = (p: Peticion) => idDelCamino(p.params.id, 'ese envase');
  const autor = (p: Peticion) => usuarioDe(p).id;

  r.express.use(etapa(requiereFuncion(db, 'envases')));
  r.get('/', ver, (p) => listarEnvases(db, p.query.todos === '1'));
  r.post('/', cambiar, (p) => guardarEnvase(db, null, campos(p.body), autor(p)));
  r.put('/producto/:id', cambiar, (p) => asignarEnvase(db, articulo(p), campos(p.body), autor(p)), hecho);
  // The balance goes together with the movements behind it, both for the same customer.
  r.get('/cliente/:id', verClientes, (p) => ({
    saldo: saldoEnvases(db, cliente(p)),
    movimientos: movimientosEnvases(db, cliente(p)),
  }));
  // Both guards have to pass. The till's permission to edit isn't enough on its own: whoever uses
  // it must also be able to see the customers.
  r.post('/cliente/:id', verClientes, anotar, (p) => ({
    ok: true,
    cambioId: anotarEnvases(db, cliente(p), campos(p.body), autor(p)),
  }));
  r.get('/:id/clientes', verClientes, (p) => clientesConEnvases(db, envase(p)));
  r.put('/:id', cambiar, (p) => guardarEnvase(db, envase(p), campos(p.body), autor(p)));
  return r;
}

/**
 * One module that reaches the level is enough, and an empty list would refuse everybody. The
 * permissions are read on each request, not when the routes are set up.
 */
function alguno(modulos: readonly Modulo[], nivel: Nivel, mensaje: string): Guardia {
  return (p) => {
    const { permisos } = usuarioDe(p);
    if (!modulos.some((m) => alcanza(permisos[m], nivel))) throw new ErrorUsuario(mensaje, undefined, 403);
  };
}
