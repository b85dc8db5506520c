/*
 * Lists the customers to be told about instalments that are overdue or about to fall due, and
 * helps to tell them. Choosing a row opens a dialog with a message already written by mensajeDe.
 * Sending it, or stating that the customer was told some other way, posts the instalments as
 * notified. Someone who can't edit collections sees the same list, but a row takes them to the
 * plan instead.
 */
import { Badge } from '@mantine/core';
import { IconBellCheck } from '@tabler/icons-react';
import { useState } from 'react';
import type { Aviso, Cobranza } from '#servidor/lib/rodados/financiacion/cobranza.ts';
import { formatearDia } from '#shared/formato.ts';
import { formatearMoneda } from '#shared/rodados.ts';
import { BotonMandar, Destinatario } from '@/clientes/envios.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import type { Consulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { formatearCuantos, nombreAmable } from '@/nucleo/formato.ts';
import { Mandar } from '@/nucleo/impresion/Mandar.tsx';
import { redactar } from '@/nucleo/impresion/mensaje.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Cuantas, diaONada } from '@/rodados/comun.tsx';
import { porMoneda } from './sumas.ts';

export function Avisos({
  consulta,
  alAbrir,
}: {
  /**
   * Owned by the caller, which shares the whole answer; only its `avisos` are read here.
   */
  consulta: Consulta<Cobranza>;
  /**
   * Called only for those who can't send notices; for the others, opening a row opens the message.
   */
  alAbrir(planId: number): void;
}) {
  const { comercio, puede } = useSesion();
  // The notice whose dialog is open, or undefined when there is none.
  const [elegido, elegir] = useState<Aviso>();
  const avisos = consulta.data?.avisos;
  // Decides both what opening a row does and whether the WhatsApp column exists. Those are the
  // only two ways to set `elegido`, so without it the dialog never opens.
  const avisa = puede('cobranza', 'editar');
  // One notice may cover several instalments, and all their ids go in a single request. It serves
  // the button in the row, the sending of a message and the dialog's F7 alike.
  const marcar = useAccion(
    (api, { cuotas }: Aviso) => api.post('/financiacion/avisos', { cuotas: cuotas.map((c) => c.cuotaId) }),
    {
      aviso: (_, { cliente }) => `Quedó anotado que le avisaste a ${cliente}`,
    },
  );
  // The row key joins the type and the customer, since the same person may have a reminder and an
  // arrears notice at once. When a row opens a plan, it is that of the first instalment, even if
  // others belong to another plan; with no instalments nothing happens.
  return (
    <>
      <Lista
        nombre="Avisos para mandar"
        conFoco
        consulta={consulta}
        filas={avisos}
        clave={(a) => `${a.tipo} ${a.clienteId}`}
        alAbrir={avisa ? elegir : ({ cuotas: [primera] }) => primera && alAbrir(primera.planId)}
        columnas={[
          { titulo: 'Cliente', celda: (a) => <Destinatario nombre={a.cliente} telefono={a.telefono} /> },
          {
            titulo: 'Aviso',
            ancho: 8,
            celda: (a) =>
              a.tipo === 'atraso' ? <Badge color="red">Atraso</Badge> : <Badge>Recordatorio</Badge>,
          },
          {
            titulo: 'Cuotas',
            ancho: 9.5,
            prescindible: true,
            // The date is that of the first instalment as the service ordered them; nothing is
            // sorted here. The optional access covers a notice without any.
            celda: ({ cuotas }) => (
              <Doble detalle={`Desde el ${diaONada(cuotas[0]?.vencimiento)}`}>
                {formatearCuantos(cuotas.length, 'cuota')}
              </Doble>
            ),
          },
          {
            titulo: 'Falta',
            ancho: 10,
            numero: true,
            // Balances in different currencies can't be added up, so each gets its own sum. The
            // first is the main figure and the second goes under it after "y"; with a single
            // currency there is no second line.
            celda({ cuotas }) {
              const [primera, otra] = porMoneda(cuotas, (c) => c.saldoCentavos);
              return <Doble detalle={otra && `y ${otra}`}>{primera}</Doble>;
            },
          },
          avisa && {
            titulo: 'WhatsApp',
            ancho: 9,
            numero: true,
            // Without a phone number there is nowhere to send a message, so the button only
            // records that the customer was told. It is out of the tab order; from the keyboard
            // the same can be done by opening the row.
            celda: (a) =>
              a.telefono ? (
                <BotonMandar onClick={() => elegir(a)}>Avisar</BotonMandar>
              ) : (
                <Boton size="xs" tabIndex={-1} onClick={() => marcar.hacer(a)}>
                  Ya le avisé
                </Boton>
              ),
          },
        ]}
        pie={<Cuantas cuantas={avisos?.length ?? 0} nombres={['aviso', 'avisos']} />}
        vacio={
          <Vacio
            icono={IconBellCheck}
            color="green"
            titulo="Hoy no hay a quién avisarle"
            texto="Se recuerda una vez antes del vencimiento, y cada siete días si hay atraso."
          />
        }
      />
      {elegido && (
        <Mandar
          titulo={`${elegido.tipo === 'atraso' ? 'Avisarle del atraso' : 'Recordarle'} a ${elegido.cliente}`}
          telefono={elegido.telefono}
          mensaje={mensajeDe(elegido, comercio.nombre)}
          alMandar={() => marcar.hacer(elegido)}
          otraForma={{ texto: 'Ya le avisé', tecla: 'F7', hacer: () => marcar.hacer(elegido) }}
          alCerrar={() => elegir(undefined)}
        />
      )}
    </>
  );
}

/**
 * Writes the message in three parts: a greeting with the reason, one line for each instalment, and
 * a closing that for arrears also asks how they will pay.
 */
function mensajeDe({ tipo, cliente, cuotas }: Aviso, comercio: string): string {
  // Two independent choices, number and type, which give four different openings.
  const [varias, atraso] = [cuotas.length > 1, tipo === 'atraso'];
  // With two overdue instalments it reads "porque estas cuotas están vencidas"; with a single one
  // still to come, "para recordarte que está por vencer esta cuota".
  const motivo = atraso
    ? `porque ${varias ? 'estas cuotas están vencidas' : 'esta cuota está vencida'}`
    : `para recordarte que ${varias ? 'están por vencer estas cuotas' : 'está por vencer esta cuota'}`;
  return redactar(
    [`¡Hola, ${nombreAmable(cliente)}! Te escribimos de ${comercio} ${motivo}:`],
    cuotas.map(({ numero, de, unidad, vencimiento, saldoCentavos, moraCentavos, moneda }) => {
      // The late interest is named apart from the balance and not added to it. It says "a hoy"
      // because it is a figure for the day of writing; at zero nothing is said.
      const mora = moraCentavos > 0 ? ` más ${formatearMoneda(moraCentavos, moneda)} de mora a hoy` : '';
      const cuando = `${atraso ? 'venció' : 'vence'} el ${formatearDia(vencimiento)}`;
      // The asterisks make the amount bold in WhatsApp. The third of twelve starts as "Cuota 3 de
      // 12", followed by the unit, the due date and the balance in the instalment's own currency.
      return `• Cuota ${numero} de ${de} (${unidad}), ${cuando}: *${formatearMoneda(saldoCentavos, moneda)}*${mora}`;
    }),
    [
      atraso
        ? 'Pasá por la agencia o avisanos cómo querés pagar. Si ya pagaste, decinos así lo revisamos. ¡Gracias!'
        : '¡Gracias!',
    ],
  );
}
