/*
 * Serves the screens before, during and around a sign-in: the state of the system, the first
 * configuration, the personal settings, the rescue of a lost PIN and the suggestions. Routes that
 * need a session put `entrar` first, because the later steps read the user it sets; those without
 * it must work for somebody who cannot sign in yet. Ways of signing in end in `abrirSesion`, which
 * creates the token and the context together. Changes to personal settings answer with the fresh
 * context, so the screen needs no second request.
 */
import type { Config } from '../config.ts';
import type { Base } from '../db/conexion.ts';
import { logoComercio } from '../lib/archivos/adjuntos.ts';
import { enviarCelular } from '../lib/enLinea/celular/enviar.ts';
import { crearSugerencia, listarSugerencias, sincronizarSugerencias } from '../lib/enLinea/sugerencias.ts';
import { leerComercio } from '../lib/nucleo/comercio.ts';
import { armarContexto } from '../lib/nucleo/contexto.ts';
import { campos, idDe } from '../lib/nucleo/entrada.ts';
import {
  estadoRescate,
  pedidoDesbloqueo,
  pedirCodigoNuevo,
  recuperarConCodigo,
  recuperarConSoporte,
} from '../lib/nucleo/rescate.ts';
import { numeroInstalacion } from '../lib/nucleo/servicioEnLinea.ts';
import type { Sesiones } from '../lib/nucleo/sesiones.ts';
import { cambiarRubro, configurar, estadoSistema, ingresar } from '../lib/nucleo/sistema.ts';
import {
  cambiarMiPin,
  guardarMenu,
  guardarRecorrido,
  guardarVista,
  marcaParaLaCaja,
  obtenerUsuario,
  type Usuario,
} from '../lib/nucleo/usuarios.ts';
import { autenticar, requiereDueno, usuarioDe } from '../middleware/guardias.ts';
import { creado, hecho, type Peticion, Router } from './router.ts';

/** What the screens need before and around a sign-in. */
export function rutasSistema(db: Base, config: Config, sesiones: Sesiones): Router {
  const r = Router();
  const entrar = autenticar(db, sesiones);
  const cambiaRubro = requiereDueno('Sólo el dueño puede cambiar el rubro.');
  const veRescate = requiereDueno('Sólo el dueño puede ver esto.');
  const generaRescate = requiereDueno('Sólo el dueño puede generar el código de rescate.');

  const contexto = (usuario: Usuario) => armarContexto(db, usuario);
  /** A connected register knows a sign-in by the first two fields, and renews it with the third. */
  const abrirSesion = (usuario: Usuario) => ({
    token: sesiones.crear(usuario.id),
    contexto: contexto(usuario),
    ...marcaParaLaCaja(db, usuario.id),
  });
  // Shared by both rescue routes. The sending is started but not awaited, so the owner gets in
  // without waiting for it.
  const entrarComoDueno = ({ usuario, codigoRescate }: { usuario: Usuario; codigoRescate: string }) => {
    void enviarCelular(db, true);
    return { ...abrirSesion(usuario), codigoRescate };
  };
  // The user in the session was loaded before the change, so it is read again; otherwise the
  // answer would show the old view, menu or tour.
  const contextoActual = (p: Peticion) => contexto(obtenerUsuario(db, usuarioDe(p).id) ?? usuarioDe(p));

  r.get('/estado', () => estadoSistema(db, logoComercio(db)));
  r.post('/primera-configuracion', (p) => {
    const { dueno, codigoRescate } = configurar(db, campos(p.body));
    return creado({ ...abrirSesion(dueno), codigoRescate });
  });
  r.post('/ingresar', (p) => {
    const { usuarioId, pin } = campos(p.body);
    return abrirSesion(ingresar(db, idDe(usuarioId), pin));
  });
  // The result of closing the session is discarded: the steps run in order and the last one,
  // `hecho`, gives the answer.
  r.post('/salir', entrar, (p) => p.sesion && sesiones.cerrar(p.sesion.token), hecho);
  r.get('/contexto', entrar, (p) => contexto(usuarioDe(p)));
  r.post('/rubro', entrar, cambiaRubro, (p) => {
    cambiarRubro(db, campos(p.body).rubro, usuarioDe(p));
    return contexto(usuarioDe(p));
  });

  r.post('/mi-pin', entrar, (p) => {
    const usuario = cambiarMiPin(db, usuarioDe(p).id, campos(p.body).pin);
    void enviarCelular(db, true);
    return { ...contexto(usuario), ...marcaParaLaCaja(db, usuario.id) };
  });
  r.post('/mi-vista', entrar, (p) => {
    guardarVista(db, usuarioDe(p).id, campos(p.body).vista);
    return contextoActual(p);
  });
  r.post('/mi-menu', entrar, (p) => {
    guardarMenu(db, usuarioDe(p).id, p.body);
    return contextoActual(p);
  });
  r.post('/mi-recorrido', entrar, (p) => {
    // Anything but an explicit `false` counts as finished, an absent field included.
    guardarRecorrido(db, usuarioDe(p).id, campos(p.body).terminado !== false);
    return contextoActual(p);
  });

  // Open to anybody, so it tells only whether a code exists and whether support can help, which
  // requires `clavePublicaTvl` to be set.
  r.get('/rescate', () => ({
    tieneCodigo: estadoRescate(db).creado !== null,
    soporte: config.clavePublicaTvl !== null,
  }));
  r.post('/rescate/codigo', (p) => entrarComoDueno(recuperarConCodigo(db, campos(p.body))));
  r.post('/rescate/pedido', () => ({
    comercio: leerComercio(db)?.nombre ?? '',
    instalacion: numeroInstalacion(config.secreto),
    pedido: pedidoDesbloqueo(db),
  }));
  r.post('/rescate/soporte', (p) => entrarComoDueno(recuperarConSoporte(db, config, campos(p.body))));
  r.get('/rescate/estado', entrar, veRescate, () => estadoRescate(db));
  // The order of the fields matters: `codigo` is evaluated first, so `creado` is already the date
  // of the new code.
  r.post('/rescate/generar', entrar, generaRescate, (p) => ({
    codigo: pedirCodigoNuevo(db, usuarioDe(p).id),
    creado: estadoRescate(db).creado,
  }));

  r.get('/sugerencias', entrar, async () => {
    // Gives the service up to 4 seconds to bring news, then lists whatever is stored here.
    await comoMucho(4, sincronizarSugerencias(db));
    return listarSugerencias(db);
  });
  r.post('/sugerencias', entrar, async (p) => {
    // Stored before the service is contacted, so a slow answer cannot lose the idea.
    const nueva = crearSugerencia(db, usuarioDe(p), campos(p.body));
    await comoMucho(6, sincronizarSugerencias(db));
    // Read again because the synchronisation may have changed it meanwhile, for example by marking
    // it as sent.
    return creado(listarSugerencias(db).find((s) => s.id === nueva.id) ?? nueva);
  });
  return r;
}

/** Waits for the work, but not longer: the person goes on with what there is. */
async function comoMucho(segundos: number, trabajo: Promise<unknown>): Promise<void> {
  let reloj: NodeJS.Timeout | undefined;
  const limite = new Promise<void>((listo) => {
    reloj = setTimeout(listo, segundos * 1000);
  });
  // Losing the race does not cancel the work: it goes on in the background, and only this wait
  // ends.
  await Promise.race([trabajo, limite]);
  // When the work finishes first, the timer would otherwise stay pending until its time ran out.
  clearTimeout(reloj);
}
