/*
 * Turns HTTP requests about customers into calls to the customer library. A request first passes
 * the feature check shared by the whole router, then the guards of its own route, and after them
 * the handler that works with the path id, the body and the user who asks. Steps run in the order
 * they are listed, so a guard has to stand before the work it guards. The helpers at the bottom
 * settle who sees account movements, who may set a customer's conditions and how a query string
 * becomes a filter.
 */
import { texto } from '#shared/formato.ts';
import { CON_CLIENTES, CON_CUENTA } from '#shared/funciones/grupos.ts';
import { alcanza, moduloDeCuenta, modulosDeCobro, modulosDeFicha, veLaLista } from '#shared/permisos.ts';
import type { Base } from '../db/conexion.ts';
import { crearLibro } from '../lib/archivos/planilla/index.ts';
import { ajusteCliente, movimientosCliente, registrarPagoCliente } from '../lib/clientes/cuenta.ts';
import { exportarClientes } from '../lib/clientes/exportar.ts';
import {
  buscarParaElegir,
  conSuDeuda,
  type FiltroClientes,
  listarClientes,
  obtenerCliente,
} from '../lib/clientes/ficha.ts';
import {
  ajustarPuntos,
  beneficiosCliente,
  configFrecuentes,
  cumpleanosProximos,
  guardarConfigFrecuentes,
  movimientosPuntos,
} from '../lib/clientes/frecuentes.ts';
import {
  bajaCliente,
  CONDICIONES,
  cambiarCliente,
  guardarCliente,
  marcarClienteRevisado,
} from '../lib/clientes/guardar.ts';
import { historialCliente } from '../lib/clientes/historialCliente.ts';
import {
  configRecordatorios,
  guardarConfigRecordatorios,
  marcarRecordado,
  recordatoriosPendientes,
} from '../lib/clientes/recordatorios.ts';
import { marcarResumenEnviado, resumenMesClientes } from '../lib/clientes/resumenMes.ts';
import { campos, estaVacio, idDe, idDelCamino } from '../lib/nucleo/entrada.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import {
  agrega,
  algunaFuncion,
  elige,
  permisoCuenta,
  permisoSegun,
  requiere,
  usuarioDe,
} from '../middleware/guardias.ts';
import { enviarXlsx } from './descargas.ts';
import { creado, etapa, type Guardia, hecho, type Peticion, Router } from './router.ts';

/** Customers, what they owe and what they get for coming back. Fixed paths come before `/:id`. */
export function rutasClientes(db: Base): Router {
  const r = Router();
  const vender = (que: string) => requiere('ventas', 'ver', que);
  const verClientes = requiere('clientes', 'ver', 'ver los clientes');
  const verFicha = permisoSegun(db, modulosDeFicha, 'ver', 'ver los clientes');
  const cambiarFicha = permisoSegun(db, modulosDeFicha, 'editar', 'cambiar los clientes');
  const verCuenta = permisoCuenta(db, 'ver', 'ver los clientes');
  const cambiarCuenta = permisoCuenta(db, 'editar', 'cambiar los clientes');
  const frecuentes = algunaFuncion(db, 'clientes_frecuentes');
  const credito = algunaFuncion(db, ...CON_CUENTA);
  const id = (p: Peticion) => idDelCamino(p.params.id);
  const autor = (p: Peticion) => usuarioDe(p).id;
  // Serves both as the GET handler and as the last step of the PUT, so saving the settings answers
  // with the list worked out again under the new ones.
  const recordatorios = async () => ({
    config: configRecordatorios(db),
    lista: await recordatoriosPendientes(db),
  });

  // Registered before the routes, so it runs ahead of their own guards.
  r.express.use(etapa(algunaFuncion(db, ...CON_CLIENTES)));
  r.get('/', elige('clientes', 'buscar clientes'), (p) => {
    const { permisos } = usuarioDe(p);
    const filtro = leerFiltro(p.query);
    // Whoever may see the customer list gets it in full; anyone else let through by the guard gets
    // the results meant for picking a customer.
    if (veLaLista('clientes', permisos)) return listarClientes(db, filtro);
    // An order says what its customer owes, and how far they may go.
    return buscarParaElegir(db, filtro, alcanza(permisos.pedidos, 'ver'));
  });
  // Takes the same filter as the list, so the workbook matches what a search shows. The two flags
  // follow the features switched on at the time of the request.
  r.get('/exportar', verFicha, async (p) => {
    const funciones = funcionesActivas(db);
    const conIva = funciones.has('factura_electronica');
    const conPuntos = funciones.has('clientes_frecuentes');
    const hojas = await exportarClientes(db, leerFiltro(p.query), conIva, conPuntos, p.query.solo);
    return enviarXlsx('Clientes', await crearLibro(hojas));
  });
  // A null id is what tells a new customer from the replacement done by `PUT /:id`. The conditions
  // guard must come first, because by then the customer would already be saved.
  r.post('/', agrega('clientes', 'agregar clientes'), conCondiciones(db), (p) =>
    creado(guardarCliente(db, null, campos(p.body), autor(p))),
  );

  // Reading the benefits asks for the sales permission, not the customers one, since a cashier
  // needs them while selling. Changing them asks for the configuration permission.
  r.get('/frecuentes/config', frecuentes, vender('ver los beneficios'), () => configFrecuentes(db));
  r.put(
    '/frecuentes/config',
    frecuentes,
    requiere('configuracion', 'editar', 'cambiar los beneficios'),
    (p) => guardarConfigFrecuentes(db, campos(p.body), autor(p)),
  );
  r.get('/cumpleanos', frecuentes, verClientes, () => cumpleanosProximos(db));
  r.get('/:id/beneficios', frecuentes, vender('vender'), (p) => beneficiosCliente(db, id(p)));
  r.get('/:id/puntos', frecuentes, verClientes, (p) => movimientosPuntos(db, id(p)));
  // The customer is read again after the adjustment, so the answer carries the new points balance.
  r.post('/:id/puntos', frecuentes, requiere('clientes', 'editar', 'ajustar puntos'), (p) => {
    ajustarPuntos(db, id(p), campos(p.body), autor(p));
    return obtenerCliente(db, id(p));
  });

  r.get('/resumen-mes', credito, verCuenta, (p) => resumenMesClientes(db, p.query.mes));
  // The work returns nothing here, and `hecho` closes the request with a plain `{ ok: true }`.
  r.post(
    '/resumen-mes/enviado',
    credito,
    verCuenta,
    (p) => {
      const { clienteId, mes } = campos(p.body);
      marcarResumenEnviado(db, clienteId, mes, autor(p));
    },
    hecho,
  );
  r.get('/recordatorios', credito, verCuenta, recordatorios);
  r.put(
    '/recordatorios',
    credito,
    cambiarCuenta,
    (p) => guardarConfigRecordatorios(db, campos(p.body), autor(p)),
    recordatorios,
  );
  r.post('/:id/recordado', credito, verCuenta, (p) => marcarRecordado(db, id(p)), hecho);

  r.get('/:id/historial', verFicha, (p) => historialCliente(db, id(p)));
  // `conSuDeuda` works on lists, hence the list of one and the `[0]`. Someone who may open the
  // record but not the account gets an empty `movimientos` instead of a refusal.
  r.get('/:id', verFicha, (p) => ({
    cliente: conSuDeuda(db, [obtenerCliente(db, id(p))])[0],
    movimientos: veCuentas(db, p) ? movimientosCliente(db, id(p)) : [],
  }));
  r.post('/:id/revisado', cambiarFicha, (p) => marcarClienteRevisado(db, id(p), autor(p)));
  // Asks for the account permission outright, with no look at the body. The PATCH below asks for
  // less and lets `conCondiciones` step in when a condition is among the fields sent.
  r.put('/:id', cambiarCuenta, (p) => guardarCliente(db, id(p), campos(p.body), autor(p)));
  r.patch('/:id', cambiarFicha, conCondiciones(db), (p) =>
    cambiarCliente(db, id(p), campos(p.body), autor(p)),
  );
  r.delete('/:id', cambiarFicha, (p) => bajaCliente(db, id(p), autor(p)), hecho);
  r.post(
    '/:id/pago',
    permisoSegun(db, modulosDeCobro, 'editar', 'cobrar pagos de fiado'),
    (p) => registrarPagoCliente(db, funcionesActivas(db), id(p), campos(p.body), autor(p)).cliente,
  );
  r.post('/:id/ajuste', cambiarCuenta, (p) => ajusteCliente(db, id(p), campos(p.body), autor(p)).cliente);
  return r;
}

/**
 * Which permission governs accounts depends on the features in use, so the module is looked up on
 * each call rather than once when the router is built.
 */
function veCuentas(db: Base, p: Peticion): boolean {
  const activas = funcionesActivas(db);
  return alcanza(usuarioDe(p).permisos[moduloDeCuenta((f) => activas.has(f))], 'ver');
}

/** Whoever may not change what a customer pays doesn't decide it for a new one either, who has none to take away. */
function conCondiciones(db: Base): Guardia {
  const decidir = permisoCuenta(db, 'editar', 'ponerle descuento, lista de precios ni tope a un cliente');
  return (p) => {
    const datos = campos(p.body);
    // With an id in the path, any value sent counts, even null, because it can take away a
    // condition the customer has. Without one, empty values count as not deciding: `{
    // descuentoPorcentaje: null }` passes on a POST but needs the permission on a PATCH.
    const decide = (valor: unknown) => (p.params.id ? valor !== undefined : !estaVacio(valor));
    // Returning nothing lets the request go on to the next step; one condition decided is enough
    // to ask for the permission.
    if (Object.keys(CONDICIONES).some((campo) => decide(datos[campo]))) return decidir(p);
  };
}

/**
 * The two flags are on for exactly `1`; `true` or a missing value leaves them off. An empty id
 * means no filter by id, while a written one goes through `idDe`.
 */
function leerFiltro(query: Peticion['query']): FiltroClientes {
  return {
    id: estaVacio(query.id) ? undefined : idDe(query.id),
    q: texto(query.q),
    conDeuda: query.conDeuda === '1',
    celular: query.celular === '1',
    orden: texto(query.orden),
  };
}
