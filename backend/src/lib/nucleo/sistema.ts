/*
 * Tells whether the shop is set up, sets it up the first time, lets people in by PIN and changes
 * the shop's type. There is no stored "configured" flag: the state is worked out from the name,
 * the type and the active people, and setup refuses to run once all three exist. Setup and a
 * change of type check their input first and then write inside one transaction, log entry
 * included. Signing in leaves the PIN check to `verificarIngreso` and adds the log entry.
 */
import { nombrePersona } from '#shared/formato.ts';
import { esRubro, RUBROS, type Rubro } from '#shared/rubros.ts';
import type { Base } from '../../db/conexion.ts';
import { transaccion } from '../../db/sql.ts';
import { guardarAjuste } from './ajustes.ts';
import { registrar } from './auditoria.ts';
import { guardarComercio, leerComercio, validarNombreComercio } from './comercio.ts';
import { empezarSinLosApartados } from './danos.ts';
import type { Campos } from './entrada.ts';
import { ErrorUsuario } from './errores.ts';
import { cambiarFunciones } from './funciones.ts';
import { darPermisosDelRubroNuevo } from './permisosSumados.ts';
import { validarPin } from './pin.ts';
import { generarCodigoRescate } from './rescate.ts';
import { leerRubro } from './rubro.ts';
import { servicioDisponible } from './servicioEnLinea.ts';
import { crearUsuario, resumenUsuarios, type Usuario, validarNombre, verificarIngreso } from './usuarios.ts';

/** Whether the shop has a name, a type and somebody who can sign in. */
export function configurado(db: Base): boolean {
  return leerComercio(db) !== undefined && leerRubro(db) !== undefined && resumenUsuarios(db).length > 0;
}

/**
 * Inferred from the function, so a field added there shows up here without a second edit.
 */
export type EstadoSistema = ReturnType<typeof estadoSistema>;

/** The first thing that the screens ask, before anybody signs in. */
export function estadoSistema(db: Base, logo: string | null) {
  // No PIN hash or permission goes out here, since `resumenUsuarios` keeps four plain fields of
  // the active people.
  return {
    configurado: configurado(db),
    comercio: leerComercio(db)?.nombre ?? null,
    usuarios: resumenUsuarios(db),
    copiaNube: servicioDisponible(db),
    logo,
  };
}

/** `datos` is {comercio, rubro, dueno, pin}. The rescue code is shown once and stored nowhere in the clear. */
export function configurar(db: Base, datos: Campos): { dueno: Usuario; codigoRescate: string } {
  if (configurado(db)) {
    throw new ErrorUsuario('Este sistema ya está configurado.', 'Entrá con tu PIN.', 409);
  }
  // All four fields are checked before the transaction opens, so bad input throws with nothing
  // written.
  const comercio = validarNombreComercio(datos.comercio);
  const rubro = validarRubro(datos.rubro);
  const nombre = validarNombre(datos.dueno);
  const pin = validarPin(datos.pin);

  return transaccion(db, () => {
    empezarSinLosApartados(db);
    guardarComercio(db, { nombre: comercio }, null);
    guardarAjuste(db, 'rubro', rubro);
    // The author is null because nobody exists yet; the entry below can then name the new owner as
    // its author, which is why it comes after.
    const dueno = crearUsuario(db, { nombre, pin, esDueno: true }, null);
    registrar(db, {
      usuarioId: dueno.id,
      accion: 'crear',
      entidad: 'sistema',
      descripcion: `Configuró Torvelo para ${comercio}`,
    });
    return { dueno, codigoRescate: generarCodigoRescate(db) };
  });
}

export function ingresar(db: Base, usuarioId: number, pin: unknown): Usuario {
  // Throws on a wrong PIN, a lock or an inactive person, so only successful entries reach the log.
  // No session token is made here.
  const usuario = verificarIngreso(db, usuarioId, pin);
  registrar(db, {
    usuarioId: usuario.id,
    accion: 'ingresar',
    entidad: 'sesion',
    descripcion: `${nombrePersona(usuario.nombre)} entró al sistema`,
  });
  return usuario;
}

/** The owner's switched-off features stay off, whatever the type. */
export function cambiarRubro(db: Base, valor: unknown, dueno: Usuario): void {
  const nuevo = validarRubro(valor);
  // Has to be read before the new type is saved: the permissions step needs both the old and the
  // new one.
  const anterior = leerRubro(db);
  if (nuevo === anterior) return;
  transaccion(db, () => {
    cambiarFunciones(db, () => guardarAjuste(db, 'rubro', nuevo));
    darPermisosDelRubroNuevo(db, anterior, nuevo);
    registrar(db, {
      usuarioId: dueno.id,
      accion: 'modificar',
      entidad: 'sistema',
      descripcion: `Cambió el rubro a ${RUBROS[nuevo].nombre}`,
    });
  });
}

function validarRubro(valor: unknown): Rubro {
  if (!esRubro(valor)) throw new ErrorUsuario('Elegí el rubro de tu comercio.');
  return valor;
}
