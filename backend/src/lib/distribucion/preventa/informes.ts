/*
 * Turns what a driver's phone reported about a stop into a stored report and an activity entry.
 * `guardarInformeChofer` finds the stop, has the `leer` functions build a clean report from
 * loosely typed fields, and weighs it against the stored report and what was settled. Those
 * readers replace or drop bad values instead of refusing the whole report.
 */
import {
  type CobroDeParada,
  type InformeChofer,
  medioDeReparto,
  motivoDevolucion,
  RESULTADOS_PARADA,
} from '#shared/distribuidora.ts';
import { dentroDe, esDia, formatearImporte, texto } from '#shared/formato.ts';
import { IMPORTE_MAXIMO } from '#shared/limites.ts';
import { MENSAJE_RENGLONES_MAX, PARADA_COBROS_MAX } from '#shared/preventa.ts';
import { esClaveDe, esRegistro, sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { fila, sql, transaccion } from '../../../db/sql.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import {
  type Campos,
  cantidadDe,
  centavosDe,
  idDe,
  listaDe,
  mayusculasOpcional,
  notaOpcional,
  textoOpcional,
} from '../../nucleo/entrada.ts';
import { registro } from '../../nucleo/registro.ts';
import { correccionDe, informeDe } from '../reparto/ficha.ts';
import { esLoRendido, guardarInforme } from '../reparto/rendicion.ts';
import type { Remitente } from './remitente.ts';

/**
 * `suya` is 1 only if the sheet is this driver's and in one of the two accepted states; `rendida`
 * is null until the stop is settled.
 */
interface ParadaAnotada {
  id: number;
  hoja: number;
  cliente: string;
  suya: 0 | 1;
  informe: string | null;
  rendida: string | null;
}

/**
 * Keeps what a driver noted last beside its stop, in whatever order and however often their reports come. It moves nothing
 * until somebody confirms it; what comes once the stop was settled otherwise waits there until somebody has looked at it.
 * Gives whether it was news.
 */
export function guardarInformeChofer(
  db: Base,
  { persona }: Remitente,
  anotado: Campos,
  creado: unknown,
): boolean {
  return transaccion(db, () => {
    // Stop and sheet must match each other, and the sheet be active, or no row comes back. `IS`
    // makes a sheet without a driver give 0, where `=` would give null.
    const parada = fila<ParadaAnotada>(
      db,
      sql`SELECT s.id, h.numero AS hoja, c.nombre AS cliente, s.informe_chofer AS informe, s.rendida,
                 h.chofer_id IS ${persona.id} AND h.estado IN ('en_calle', 'rendida') AS suya
          FROM hoja_paradas s JOIN hojas_ruta h ON h.id = s.hoja_id
          JOIN pedidos p ON p.id = s.pedido_id JOIN clientes c ON c.id = p.cliente_id
          WHERE s.id = ${idDe(anotado.paradaId)} AND h.id = ${idDe(anotado.hojaId)} AND h.activo = 1`,
    );
    if (!parada) return false;
    if (!parada.suya) {
      registro.info(
        `Lo que anotó ${persona.nombre} en el celular para ${parada.cliente} no se guardó: la hoja no es suya o ya no está en la calle`,
      );
      return false;
    }

    const informe = leerInforme(anotado, creado, persona.nombre);
    const anterior = informeDe(parada.informe);
    // Both dates are ISO strings in UTC, so comparing text compares time. With 10:05 stored, a
    // report of 10:02 is late and one of 10:05 a repeat; neither changes anything.
    if (anterior && informe.fecha <= anterior.fecha) return false;
    const llegoTarde = parada.rendida !== null;
    const asiSeRindio = llegoTarde && esLoRendido(db, parada.id, informe);
    // Only a report that differs from what was settled is marked as late.
    if (llegoTarde && !asiSeRindio) informe.tarde = new Date().toISOString();
    guardarInforme(db, parada.id, informe);
    // The report is already saved here; false only means that it leaves no activity entry and
    // doesn't count as news.
    if (asiSeRindio && !correccionDe(anterior, parada.rendida)) return false;
    // The sum is in centavos: payments of 150000 and 50000 give 200000. A sum of 0 leaves the
    // amount out of the text.
    const cobrado = sumarPor(informe.cobros, (c) => c.importeCentavos);
    const paso =
      RESULTADOS_PARADA[informe.resultado].dicho + (cobrado ? `, cobró ${formatearImporte(cobrado)}` : '');
    registrar(db, {
      usuarioId: persona.id,
      accion: 'modificar',
      entidad: 'informe_chofer',
      entidadId: parada.id,
      descripcion: `Anotó desde el celular la parada de ${parada.cliente} (hoja N.º ${parada.hoja}): ${paso}. ${queFalta(llegoTarde, asiSeRindio)}`,
    });
    return true;
  });
}

function queFalta(llegoTarde: boolean, asiSeRindio: boolean): string {
  if (!llegoTarde) return 'Falta confirmarlo en Reparto.';
  return asiSeRindio ? 'Es como se rindió.' : 'Ya estaba rendida: miralo en Reparto.';
}

function leerInforme(anotado: Campos, creado: unknown, chofer: string): InformeChofer {
  // An unknown result is taken as a full delivery.
  const resultado = esClaveDe(RESULTADOS_PARADA, anotado.resultado) ? anotado.resultado : 'entregado';
  const motivo = motivoDevolucion(anotado.motivo);
  // The list is cut before filtering, so invalid payments also use up places; the maximum itself
  // is excluded. An unreadable `creado` becomes the present moment, which makes the report count
  // as recent. Returned goods are read only for a partial delivery, and a reason only for a failed
  // one, where any that lacks `aStock` becomes 'cerrado'.
  return {
    resultado,
    cobros: listaDe(anotado.cobros)
      .slice(0, PARADA_COBROS_MAX)
      .map(leerCobro)
      .filter(({ importeCentavos }) => importeCentavos > 0 && importeCentavos < IMPORTE_MAXIMO),
    fecha: new Date(Date.parse(texto(creado)) || Date.now()).toISOString(),
    chofer,
    ...(resultado === 'parcial' && { vuelven: leerVueltas(anotado.vuelven) }),
    ...(resultado === 'no_entregado' && { motivo: motivo?.aStock ? motivo.id : 'cerrado' }),
    notas: notaOpcional(anotado.notas, 200) ?? undefined,
  };
}

function leerCobro(anotado: Campos): CobroDeParada {
  const cobro = {
    medio: medioDeReparto(anotado.medio),
    importeCentavos: centavosDe(anotado.importeCentavos),
  };
  // A cheque payment that came without its details still counts, just without the `cheque` part.
  if (cobro.medio !== 'cheque' || !esRegistro(anotado.cheque)) return cobro;
  const { tipo, banco, numero, pago, librador, cuit } = anotado.cheque;
  // The cheque's amount is copied from the payment, so the two can't differ. A `pago` that isn't a
  // valid day becomes today.
  return {
    ...cobro,
    cheque: {
      tipo: tipo === 'echeq' ? 'echeq' : 'fisico',
      banco: textoOpcional(banco, 60) ?? '',
      numero: textoOpcional(numero, 30) ?? '',
      pago: esDia(pago) ? pago : dentroDe(0),
      librador: mayusculasOpcional(librador, 80) ?? '',
      cuit: textoOpcional(cuit, 13),
      importeCentavos: cobro.importeCentavos,
    },
  };
}

function leerVueltas(vuelven: unknown): InformeChofer['vuelven'] {
  // A line needs a positive item id and a finite quantity above zero; an unknown reason becomes
  // 'no_quiso' and doesn't drop the line.
  return listaDe(vuelven)
    .slice(0, MENSAJE_RENGLONES_MAX)
    .map((vuelta) => ({
      itemId: idDe(vuelta.itemId),
      cantidad: cantidadDe(vuelta.cantidad),
      motivo: motivoDevolucion(vuelta.motivo)?.id ?? 'no_quiso',
    }))
    .filter(({ itemId, cantidad }) => itemId > 0 && cantidad > 0 && Number.isFinite(cantidad));
}
