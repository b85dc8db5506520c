/**
 * The sales that tills send. A connected register names each of its own, so that one sent twice, because the answer
 * got lost, is registered once: whether it comes as it is made, from the queue, or both ways.
 */
import { formatearDinero, texto } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, insertar, sql, transaccion } from '../../db/sql.ts';
import type { EsperaRecibida, VentaRecibida } from '../../red/protocolo.ts';
import { registrar } from '../nucleo/auditoria.ts';
import { verificarAutorizacion } from '../nucleo/autorizacion.ts';
import { type Campos, campos, centavosDe, idDe, textoONulo } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { funcionesActivas } from '../nucleo/funciones.ts';
import { puestoActual } from '../nucleo/peticion.ts';
import { seRestauroDesde } from '../nucleo/restaurando.ts';
import { obtenerUsuario, type Usuario, usuarioLlamado } from '../nucleo/usuarios.ts';
import { filasAjenas, sinFilasAjenas } from './altas.ts';
import { obtenerVenta, type Venta } from './ficha.ts';
import { guardarEspera, leerEspera, marcarCobrada, retomarEspera, yaCobrada } from './mostrador.ts';
import { anotarDiferencia, registrarVenta } from './registrar.ts';
import { vecinosDe } from './vecinos.ts';

const LARGO_ID = 60;

export function registrarVentaDeCaja(
  db: Base,
  entrada: Campos,
  usuario: Usuario,
  idVenta: string | undefined,
): Venta {
  return unaSolaVez(db, idVenta ?? '', () => {
    // One that a till had set aside, and that nobody has looked at since.
    if (filasAjenas(db, entrada).length > 0) {
      throw new ErrorUsuario('Se restauró una copia de seguridad: descartá esta venta y hacela de nuevo.');
    }
    const enEspera = (idVenta ?? '').slice(0, LARGO_ID);
    const otra = yaCobrada(db, enEspera);
    if (otra) {
      throw new ErrorUsuario(
        `Esta venta estaba en espera y ya se cobró en ${otra.caja ?? 'la PC principal'}: es la N.º ${otra.numero}.`,
        'Con F10 la cancelás.',
      );
    }
    const venta = registrarConPermiso(db, entrada, usuario);
    marcarCobrada(db, enEspera, venta.id);
    controlarTotal(venta, entrada.totalMostradoCentavos);
    return cuidarSuFactura(db, venta, entrada);
  }).venta;
}

/** One that the current register made on its copy: the customer has gone home, and what was charged stands. */
export function recibirVentaSinConexion(db: Base, datos: Campos): VentaRecibida {
  const idLocal = texto(datos.idLocal);
  if (idLocal === '' || !datos.entrada) throw new ErrorUsuario('Faltan datos de la venta.');
  const entrada = sinFilasAjenas(db, { ...campos(datos.entrada), usuarioId: datos.usuarioId });

  const { venta, repetida } = unaSolaVez(db, idLocal, () => {
    const usuario = obtenerUsuario(db, idDe(entrada.usuarioId)) ?? usuarioLlamado(db, texto(entrada.vendio));
    if (!usuario) throw new ErrorUsuario('No encontramos a la persona que hizo la venta.');
    const permisos = { ...usuario.permisos, ventas: 'editar' as const };
    const enEspera = idLocal.slice(0, LARGO_ID);
    const otra = yaCobrada(db, enEspera);
    const nueva = registrarVenta(db, entrada, usuario.id, permisos, funcionesActivas(db), {
      fecha: instanteCreible(db, datos.fecha),
      sinConexion: true,
      sinPromociones: true,
      diferencias: otra && [
        {
          detalle:
            `Estaba en espera y también se cobró en ${otra.caja ?? 'la PC principal'}, como venta N.º ${otra.numero}. ` +
            'Si el cliente pagó una sola vez, anulá esta.',
          importe: otra.totalCentavos,
        },
      ],
    });
    marcarCobrada(db, enEspera, nueva.id);
    const autorizo = obtenerUsuario(db, idDe(campos(entrada.autorizacion).usuarioId));
    if (autorizo) anotarAutorizacion(db, nueva, usuario.id, autorizo.nombre);
    return cuidarSuFactura(db, nueva, entrada);
  });
  if (datos.anulada === true && !venta.anulada) {
    anotarDiferencia(db, venta.id, {
      detalle:
        'Se había anulado antes de restaurar la copia de seguridad. Si el dinero se devolvió, anulala de nuevo.',
      importe: venta.totalCentavos,
    });
  }
  return { ventaId: venta.id, numero: venta.numero, ...(repetida && { repetida }) };
}

/** A sale that the current register put aside or took back without connection, or perhaps in the moment of the cut. */
export function recibirEspera(db: Base, datos: Campos): EsperaRecibida {
  return transaccion(db, () => {
    const idLocal = textoONulo(datos.idLocal);
    const quien = obtenerUsuario(db, idDe(datos.usuarioId))?.id ?? null;
    const espera = () => ({ ...leerEspera(datos, quien), creado: instanteCreible(db, datos.creado) });
    const id = idLocal === null ? idDe(datos.id) : guardarEspera(db, espera(), idLocal);
    const sigue = () =>
      dato(db, sql`SELECT 1 FROM ventas_espera WHERE id = ${id} AND retomada IS NULL`) === 1;
    if (datos.retomada === true && sigue()) retomarEspera(db, id);
    return { id, sigue: sigue() };
  });
}

/** One that may have been here before a restore took it away may have been invoiced as well. */
function cuidarSuFactura(db: Base, venta: Venta, { enDudaDesde }: Campos): Venta {
  const desde = textoONulo(enDudaDesde);
  if (desde === null || venta.comprobantes.length === 0 || !seRestauroDesde(db, desde)) return venta;
  vecinosDe(db).facturacion.retenerFactura(db, venta.id);
  return obtenerVenta(db, venta.id);
}

/** The main PC's own screens name no sale. */
function unaSolaVez(db: Base, id: string, vender: () => Venta): { venta: Venta; repetida: boolean } {
  const puesto = puestoActual();
  const idLocal = puesto === null ? '' : id.slice(0, LARGO_ID);
  const hecha = transaccion(db, () => {
    const recibida = dato<number>(
      db,
      sql`SELECT venta_id FROM puesto_ventas_recibidas WHERE puesto_id = ${puesto} AND id_local = ${idLocal}`,
    );
    if (recibida !== undefined) return { venta: obtenerVenta(db, recibida), repetida: true };
    const venta = vender();
    if (idLocal) {
      insertar(db, 'puesto_ventas_recibidas', {
        puesto_id: puesto,
        id_local: idLocal,
        venta_id: venta.id,
        recibida: new Date().toISOString(),
      });
    }
    return { venta, repetida: false };
  });
  if (hecha.venta.comprobantes.length > 0) vecinosDe(db).facturacion.avisarNuevaFactura(db);
  return hecha;
}

/** A register's clock may be wrong: it sold nothing in the future, nor before it was paired. */
function instanteCreible(db: Base, fecha: unknown): string {
  const ahora = Date.now();
  const dicho = Date.parse(textoONulo(fecha) ?? '');
  const emparejada = dato<string>(db, sql`SELECT creado FROM puestos WHERE id = ${puestoActual()}`);
  return new Date(dicho <= ahora && dicho >= Date.parse(emparejada ?? '') ? dicho : ahora).toISOString();
}

/**
 * With the seller's own rights, or with a supervisor's over prices and discounts: `autorizacion` is {usuarioId, pin},
 * and counts for this one sale.
 */
function registrarConPermiso(db: Base, entrada: Campos, { id: usuarioId, permisos }: Usuario): Venta {
  const funciones = funcionesActivas(db);
  if (entrada.autorizacion == null) return registrarVenta(db, entrada, usuarioId, permisos, funciones);

  const { nombre } = verificarAutorizacion(db, campos(entrada.autorizacion), 'ventas', 'editar');
  const venta = registrarVenta(db, entrada, usuarioId, permisos, funciones, { autorizada: true });
  anotarAutorizacion(db, venta, usuarioId, nombre);
  return venta;
}

function anotarAutorizacion(db: Base, venta: Venta, usuarioId: number, quien: string): void {
  registrar(db, {
    usuarioId,
    accion: 'crear',
    entidad: 'venta_autorizada',
    entidadId: venta.id,
    descripcion: `Cobró la venta N.º ${venta.numero} (${formatearDinero(venta.totalCentavos)}) con precios o descuentos que autorizó ${quien}`,
  });
}

/**
 * Money changes hands by the figure on the till, which may be older than a price or a surcharge. The payments give
 * that away only when they no longer add up: never for a surcharge, an even exchange or a refund.
 */
function controlarTotal({ totalCentavos }: Venta, mostrado: unknown): void {
  if (mostrado == null || centavosDe(mostrado) === totalCentavos) return;
  throw new ErrorUsuario('Cambió el total, y la venta no se registró.', 'Revisalo y cobrá de nuevo.');
}
