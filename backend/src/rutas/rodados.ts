/*
 * Builds five routers: vehicle units, operations, general settings, interested customers and
 * paperwork. Each one checks that the shop has its feature on, then the route's guards run, and
 * then the handler reads ids and fields and calls the library. Whether the user may see costs is
 * worked out per request and passed down as an argument, both when reading and in the writes that
 * take it. Fixed paths are registered ahead of `/:id` wherever the two could clash.
 */
import { texto } from '#shared/formato.ts';
import { CON_COTIZACION } from '#shared/permisos.ts';
import type { Base } from '../db/conexion.ts';
import { crearLibro } from '../lib/archivos/planilla/index.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../lib/nucleo/errores.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import {
  configRodados,
  guardarCotizacion,
  guardarDiasAviso,
  guardarTextosRodados,
} from '../lib/rodados/config.ts';
import {
  devolverLiquidacion,
  guardarContrato,
  liquidacion,
  pagarLiquidacion,
} from '../lib/rodados/consignaciones.ts';
import { verCostos } from '../lib/rodados/costos.ts';
import {
  guardarInteresado,
  interesadosParaUnidad,
  listarInteresados,
  obtenerInteresado,
} from '../lib/rodados/interesados.ts';
import { anularOperacion } from '../lib/rodados/operaciones/anular.ts';
import { cambiarReserva, entregarUnidad, firmarBoleto } from '../lib/rodados/operaciones/avance.ts';
import { cambiarCondiciones } from '../lib/rodados/operaciones/condiciones.ts';
import { obtenerOperacion } from '../lib/rodados/operaciones/ficha.ts';
import { exportarOperaciones, listarOperaciones } from '../lib/rodados/operaciones/lista.ts';
import { registrarPagoOperacion } from '../lib/rodados/operaciones/pagos.ts';
import { crearOperacion } from '../lib/rodados/operaciones/reservar.ts';
import { agregarToma } from '../lib/rodados/operaciones/tomas.ts';
import { conSuAviso, resumenRodados } from '../lib/rodados/resumen.ts';
import {
  feriadosLocales,
  guardarFeriadosLocales,
  guardarTramite,
  iniciarTramite,
  listarTramites,
  tramiteDeOperacion,
} from '../lib/rodados/tramites.ts';
import { cambiarEstadoUnidad } from '../lib/rodados/unidades/estado.ts';
import { obtenerUnidad } from '../lib/rodados/unidades/ficha.ts';
import { agregarGasto, quitarGasto } from '../lib/rodados/unidades/gastos.ts';
import { guardarUnidad } from '../lib/rodados/unidades/guardar.ts';
import { exportarUnidades, listarUnidades } from '../lib/rodados/unidades/lista.ts';
import { elige, requiere, requiereAlguno, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { enviarXlsx } from './descargas.ts';
import { creado, etapa, type Guardia, type Peticion, Router } from './router.ts';

/** The dealership's routers, but for its financing. */

const datos = (p: Peticion) => campos(p.body);
const autor = (p: Peticion) => usuarioDe(p).id;
/**
 * Takes the answer from the user of this request, so it must be called inside a handler and not
 * once when the router is built.
 */
const costos = (p: Peticion) => verCostos(usuarioDe(p));

/**
 * Kept outside the builders because the units router and the settings router both use it.
 */
const verUnidades = requiere('unidades', 'ver', 'ver las unidades');

/**
 * Builds a guard that refuses with a 403 users who may not see costs. The message is set per
 * route, with an optional hint on how to go on. It is listed after the permission guard, so a user
 * who lacks both rights is told of the permission first.
 */
function requiereCostos(mensaje: string, comoSeguir?: string): Guardia {
  return (p) => {
    if (!costos(p)) throw new ErrorUsuario(mensaje, comoSeguir, 403);
  };
}

export function rutasUnidades(db: Base): Router {
  const r = Router();
  const cambiar = requiere('unidades', 'editar', 'cambiar las unidades');
  // The list and the single unit use this guard, while the export, the settlement and the
  // interested customers use `verUnidades`. A change to who may read units has to consider both.
  const elegir = elige('unidades', 'ver las unidades');
  // Paying the consignor is judged by the right over operations, although the address is under the
  // units.
  const pagar = requiere('operaciones', 'editar', 'pagarle al dueño');
  const pedile = 'Pedile que te dé permiso para ver reportes.';
  const anotaGastos = requiereCostos('Los gastos de las unidades los anota el dueño.', pedile);
  const quitaGastos = requiereCostos('Los gastos de las unidades los maneja el dueño.');
  const acuerda = requiereCostos('El acuerdo con el dueño lo carga el dueño de la agencia.', pedile);
  const veLiquidacion = requiereCostos('La liquidación al dueño la ve el dueño de la agencia.');
  const liquida = requiereCostos('La liquidación al dueño la paga el dueño de la agencia.');
  const id = (p: Peticion) => idDelCamino(p.params.id, 'esa unidad');
  const gasto = (p: Peticion) => idDelCamino(p.params.gasto, 'ese gasto');
  // Reads the unit afresh with the user's view of costs. It serves the plain GET and also closes
  // the writes, so their answer shows the unit as it stands after the change.
  const unidad = (p: Peticion) => obtenerUnidad(db, id(p), costos(p));

  r.express.use(etapa(requiereFuncion(db, 'unidades')));
  // The list and the export below prepare the query with the same `conSuAviso`, so the file holds
  // what the same filters give on screen.
  r.get('/', elegir, (p) => listarUnidades(db, conSuAviso(db, p.query), costos(p)));
  r.get('/exportar', verUnidades, async (p) =>
    enviarXlsx('Unidades', await crearLibro(exportarUnidades(db, conSuAviso(db, p.query), costos(p)))),
  );
  // A null id creates the unit; the PUT passes the id of the one to change.
  r.post('/', cambiar, (p) => creado(guardarUnidad(db, null, datos(p), autor(p), costos(p))));
  r.get('/:id', elegir, unidad);
  r.put('/:id', cambiar, (p) => guardarUnidad(db, id(p), datos(p), autor(p), costos(p)));
  // The change comes first and `unidad` last, so the second supplies the answer.
  r.post('/:id/estado', cambiar, (p) => cambiarEstadoUnidad(db, id(p), datos(p), autor(p)), unidad);
  r.post('/:id/gastos', cambiar, anotaGastos, (p) => {
    // The expense has to be written before the unit is read, or the answer would lack it. `creado`
    // needs the value in hand, so the reading is done here and not in a closing handler.
    agregarGasto(db, id(p), datos(p), autor(p));
    return creado(unidad(p));
  });
  r.post('/:id/gastos/:gasto/quitar', cambiar, quitaGastos, (p) => {
    // The unit's id goes along with the expense's, so the function gets both parts of the address.
    quitarGasto(db, id(p), gasto(p), autor(p));
    return unidad(p);
  });
  // Four steps in order: the right to edit units, the right to see costs, the write, and the fresh
  // unit as the answer.
  r.put('/:id/consignacion', cambiar, acuerda, (p) => guardarContrato(db, id(p), datos(p), autor(p)), unidad);
  r.get('/:id/liquidacion', verUnidades, veLiquidacion, (p) => liquidacion(db, id(p)));
  r.post('/:id/liquidacion', pagar, liquida, (p) => pagarLiquidacion(db, id(p), datos(p), autor(p)));
  // Giving a settlement back passes the same two guards as paying it, so nobody can reverse what
  // they couldn't pay.
  r.post('/:id/liquidacion/devolver', pagar, liquida, (p) =>
    devolverLiquidacion(db, id(p), datos(p), autor(p)),
  );
  // With the customers feature off this is an empty list and not a refusal, so a unit can still be
  // shown in a shop without it. The id isn't read in that case.
  r.get('/:id/interesados', verUnidades, (p) =>
    funcionesActivas(db).has('interesados') ? interesadosParaUnidad(db, id(p)) : [],
  );
  return r;
}

export function rutasOperaciones(db: Base): Router {
  const r = Router();
  const ver = requiere('operaciones', 'ver', 'ver las operaciones');
  const hacer = requiere('operaciones', 'editar', 'hacer operaciones');
  const id = (p: Peticion) => idDelCamino(p.params.id, 'esa operación');

  // Operations have a feature of their own, so a shop can have the units on and still get a
  // refusal here.
  r.express.use(etapa(requiereFuncion(db, 'operaciones_unidades')));
  r.get('/', ver, (p) => listarOperaciones(db, p.query, costos(p)));
  r.get('/exportar', ver, async (p) =>
    enviarXlsx('Operaciones', await crearLibro(exportarOperaciones(db, p.query, costos(p)))),
  );
  // The active features are read at the time of the request and passed in, as for the payments
  // below, so the function needn't look them up.
  r.post('/', hacer, (p) => creado(crearOperacion(db, datos(p), autor(p), funcionesActivas(db), costos(p))));
  r.get('/:id', ver, (p) => obtenerOperacion(db, id(p), costos(p)));
  r.post('/:id/pagos', hacer, (p) =>
    creado(registrarPagoOperacion(db, id(p), datos(p), autor(p), funcionesActivas(db), costos(p))),
  );
  r.post('/:id/tomas', hacer, (p) => creado(agregarToma(db, id(p), datos(p), autor(p), costos(p))));
  // Hands over the new date alone, not the whole body, so other fields sent along have no effect.
  r.post('/:id/reserva', hacer, (p) => cambiarReserva(db, id(p), datos(p).hasta, autor(p), costos(p)));
  r.put('/:id/condiciones', hacer, (p) => cambiarCondiciones(db, id(p), datos(p), autor(p), costos(p)));
  r.post('/:id/boleto', hacer, (p) => firmarBoleto(db, id(p), datos(p), autor(p), costos(p)));
  // Delivery and annulment also receive whether the user is the owner, apart from the view of
  // costs, since an employee may have that view too.
  r.post('/:id/entrega', hacer, (p) =>
    entregarUnidad(db, id(p), datos(p), autor(p), costos(p), usuarioDe(p).esDueno),
  );
  r.post('/:id/anular', hacer, (p) =>
    anularOperacion(db, id(p), datos(p), autor(p), costos(p), usuarioDe(p).esDueno),
  );
  return r;
}

export function rutasRodados(db: Base): Router {
  const r = Router();
  // The configuration is opened by the list of areas in `CON_COTIZACION`, while the summary asks
  // for the right over units itself.
  const alguno = requiereAlguno(CON_COTIZACION, 'ver', 'ver las unidades');
  const cotizar = requiere('operaciones', 'editar', 'cargar la cotización');
  const redactar = requiere('configuracion', 'editar', 'cambiar los textos del boleto');
  const avisar = requiere('configuracion', 'editar', 'cambiar el aviso');

  // The feature asked for is the units one, even for the exchange rate, whose permission belongs
  // to operations.
  r.express.use(etapa(requiereFuncion(db, 'unidades')));
  r.get('/config', alguno, () => configRodados(db));
  r.get('/resumen', verUnidades, () => resumenRodados(db));
  // The rate and the notice days are saved without an author, unlike the texts, which record who
  // changed them.
  r.put('/cotizacion', cotizar, (p) => guardarCotizacion(db, datos(p).valor));
  r.put('/textos', redactar, (p) => guardarTextosRodados(db, datos(p), autor(p)));
  // The body brings `dias`, but the answer is wrapped as `diasAviso`, with the value that the
  // function returns and not the one sent.
  r.put('/dias-aviso', avisar, (p) => ({ diasAviso: guardarDiasAviso(db, datos(p).dias) }));
  return r;
}

export function rutasInteresados(db: Base): Router {
  const r = Router();
  const ver = requiere('interesados', 'ver', 'ver los interesados');
  const anotar = requiere('interesados', 'editar', 'anotar interesados');
  const id = (p: Peticion) => idDelCamino(p.params.id, 'ese interesado');

  r.express.use(etapa(requiereFuncion(db, 'interesados')));
  r.get('/', ver, (p) => listarInteresados(db, { abiertos: p.query.todos !== '1', q: texto(p.query.q) }));
  r.get('/:id', ver, (p) => obtenerInteresado(db, id(p)));
  // As with the units, null stands for a new record and the PUT reuses the function with an id.
  r.post('/', anotar, (p) => creado(guardarInteresado(db, null, datos(p), autor(p))));
  r.put('/:id', anotar, (p) => guardarInteresado(db, id(p), datos(p), autor(p)));
  return r;
}

export function rutasTramites(db: Base): Router {
  const r = Router();
  const ver = requiere('tramites', 'ver', 'ver los trámites');
  const cambiar = requiere('tramites', 'editar', 'cambiar los trámites');
  const configurar = requiere('configuracion', 'editar', 'cambiar los feriados');
  // This reader and the next take the same `:id`, which is an operation's number in some paths and
  // a paperwork's in others. Each has its own wording for the refusal, so the wrong one would name
  // the wrong thing.
  const operacion = (p: Peticion) => idDelCamino(p.params.id, 'esa operación');
  const tramite = (p: Peticion) => idDelCamino(p.params.id, 'ese trámite');

  // The feature is called `gestoria`, while the permissions speak of `tramites`; both must be met.
  r.express.use(etapa(requiereFuncion(db, 'gestoria')));
  r.get('/', ver, (p) => listarTramites(db, p.query.todos !== '1'));
  r.get('/feriados', ver, () => feriadosLocales(db));
  // Must stay above the PUT on `/:id`, which would take 'feriados' for a number and refuse it. It
  // asks for the right over the configuration, so editing paperwork isn't enough.
  r.put('/feriados', configurar, (p) => guardarFeriadosLocales(db, datos(p).feriados, autor(p)));
  r.get('/operacion/:id', ver, (p) => tramiteDeOperacion(db, operacion(p)));
  // Paperwork is started from its operation, so the path carries the operation's id. Later changes
  // go to the paperwork's own id, through the PUT below.
  r.post('/operacion/:id', cambiar, (p) => creado(iniciarTramite(db, operacion(p), datos(p), autor(p))));
  r.put('/:id', cambiar, (p) => guardarTramite(db, tramite(p), datos(p), autor(p)));
  return r;
}
