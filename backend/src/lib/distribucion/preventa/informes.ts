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
import { actualizar, fila, sql, transaccion } from '../../../db/sql.ts';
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
import type { Remitente } from './remitente.ts';

/**
 * Keeps what a driver noted beside its stop, in place of what was there. It moves nothing until somebody confirms it.
 * Gives whether it was kept.
 */
export function guardarInformeChofer(
  db: Base,
  { persona }: Remitente,
  anotado: Campos,
  creado: unknown,
): boolean {
  return transaccion(db, () => {
    const parada = fila<{ id: number; hoja: number; cliente: string; abierta: 0 | 1 }>(
      db,
      sql`SELECT s.id, h.numero AS hoja, c.nombre AS cliente,
                 h.chofer_id IS ${persona.id} AND h.estado = 'en_calle' AND s.resultado = 'pendiente' AS abierta
          FROM hoja_paradas s JOIN hojas_ruta h ON h.id = s.hoja_id
          JOIN pedidos p ON p.id = s.pedido_id JOIN clientes c ON c.id = p.cliente_id
          WHERE s.id = ${idDe(anotado.paradaId)} AND h.id = ${idDe(anotado.hojaId)} AND h.activo = 1`,
    );
    if (!parada) return false;
    if (!parada.abierta) {
      registro.info(
        `Lo que anotó ${persona.nombre} en el celular para ${parada.cliente} no se guardó: la parada ya se rindió o la hoja ya no está en la calle`,
      );
      return false;
    }

    const informe = leerInforme(anotado, creado, persona.nombre);
    actualizar(db, 'hoja_paradas', parada.id, { informe_chofer: JSON.stringify(informe) });
    const cobrado = sumarPor(informe.cobros, (c) => c.importeCentavos);
    const paso =
      RESULTADOS_PARADA[informe.resultado].dicho + (cobrado ? `, cobró ${formatearImporte(cobrado)}` : '');
    registrar(db, {
      usuarioId: persona.id,
      accion: 'modificar',
      entidad: 'informe_chofer',
      entidadId: parada.id,
      descripcion: `Anotó desde el celular la parada de ${parada.cliente} (hoja N.º ${parada.hoja}): ${paso}. Falta confirmarlo en Reparto.`,
    });
    return true;
  });
}

function leerInforme(anotado: Campos, creado: unknown, chofer: string): InformeChofer {
  const resultado = esClaveDe(RESULTADOS_PARADA, anotado.resultado) ? anotado.resultado : 'entregado';
  const motivo = motivoDevolucion(anotado.motivo);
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
  if (cobro.medio !== 'cheque' || !esRegistro(anotado.cheque)) return cobro;
  const { tipo, banco, numero, pago, librador, cuit } = anotado.cheque;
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
  return listaDe(vuelven)
    .slice(0, MENSAJE_RENGLONES_MAX)
    .map((vuelta) => ({
      itemId: idDe(vuelta.itemId),
      cantidad: cantidadDe(vuelta.cantidad),
      motivo: motivoDevolucion(vuelta.motivo)?.id ?? 'no_quiso',
    }))
    .filter(({ itemId, cantidad }) => itemId > 0 && cantidad > 0 && Number.isFinite(cantidad));
}
