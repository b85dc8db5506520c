/*
 * Lists the clients to be told of late or coming instalments, with one row for each plan, and
 * opens a message to send to the chosen one. The instalments arrive as a flat list, go through the
 * phone filter and are then grouped by plan. The chosen row carries its whole group, which
 * supplies both the text of the message and the ids to be marked as told.
 */
import { IconBellCheck } from '@tabler/icons-react';
import { useState } from 'react';
import type { AvisoDeCuota } from '#servidor/lib/oficios/cuotasPropias/avisos.ts';
import { queSePago } from '#shared/bicis.ts';
import { enMayuscula } from '#shared/formato.ts';
import { agruparPor, sumarPor } from '#shared/tablas.ts';
import { columnaDeAviso, Destinatario } from '@/clientes/envios.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { Plazo } from '@/nucleo/componentes/Plazo.tsx';
import { type Recortes, useRecorte } from '@/nucleo/componentes/vistas.ts';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { Mandar } from '@/nucleo/impresion/Mandar.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { mensajeDeAviso } from './papel.tsx';

/** A plan's oldest instalment to tell of, with all of them. */
type Aviso = AvisoDeCuota & { cuotas: AvisoDeCuota[] };

/**
 * Works on single instalments, before they are grouped. Its key is the value that the shortcut on
 * the home page passes in `solo`.
 */
const RECORTES: Recortes<AvisoDeCuota> = { conTelefono: ['Sólo con teléfono', (c) => Boolean(c.telefono)] };

export function Avisos() {
  const { comercio, puede } = useSesion();
  const consulta = useConsulta<AvisoDeCuota[]>('/bicis/cuotas/avisos');
  const [elegido, elegir] = useState<Aviso>();
  // Marks all the instalments of the plan and not just the one that heads the row, because the
  // message speaks of all of them.
  const marcar = useAccion((api, { cuotas }: Aviso) =>
    api.post('/bicis/cuotas/avisos', { ids: cuotas.map((c) => c.cuotaId) }),
  );
  // Without this permission the message can still be sent, but sending marks nothing and the F4
  // action is not offered.
  const marca = puede('cuotas', 'editar');
  const recorte = useRecorte(RECORTES, null);
  const todas = recorte.recortar(consulta.data);
  // Stays undefined until there is data, which also holds back the footer. The first of each group
  // heads the row, so it is the oldest only if the instalments come in that order. Instalments of
  // plans 7, 7, 9, 7, 9 give two rows, with 3 and 2 instalments, and the footer counts 5 and 2.
  // Taking slice(0, 1) gives the first one without having to deal with undefined.
  const avisos =
    todas &&
    [...agruparPor(todas, (c) => c.planId).values()].flatMap((cuotas) =>
      cuotas.slice(0, 1).map((primera): Aviso => ({ ...primera, cuotas })),
    );
  return (
    <Pagina
      titulo="Avisos de hoy"
      subtitulo="Cuotas atrasadas o por vencer. A quien le avisás, vuelve a la lista en 3 días si no pagó."
      volver="/cuotas"
    >
      <Lista
        nombre="Cuotas para avisar"
        conFoco
        consulta={consulta}
        filas={avisos}
        recorte={recorte}
        pie={
          avisos &&
          `${formatearCuantos(
            sumarPor(avisos, (a) => a.cuotas.length),
            'cuota',
          )} de ${formatearCuantos(avisos.length, 'plan')}`
        }
        clave={(a) => a.planId}
        alAbrir={elegir}
        columnas={[
          { titulo: 'Cliente', celda: (a) => <Destinatario nombre={a.cliente} telefono={a.telefono} /> },
          {
            titulo: 'Debe',
            ancho: 10,
            prescindible: true,
            // This column and the amount cover the whole group, while the due date is that of its
            // first instalment.
            celda: (a) => `${enMayuscula(queSePago(a.cuotas))} de ${a.de}`,
          },
          { titulo: 'Vence', ancho: 7.5, celda: (a) => <Plazo dia={a.vencimiento} /> },
          {
            titulo: 'Importe',
            ancho: 9,
            numero: true,
            // Adds what is still owed on each, so an instalment paid in part counts for its
            // balance.
            celda: (a) => <Dinero centavos={sumarPor(a.cuotas, (c) => c.saldoCentavos)} />,
          },
          columnaDeAviso<Aviso>((a) => a.ultimoAviso, elegir),
        ]}
        vacio={<Vacio icono={IconBellCheck} titulo="Hoy no hay a quién avisarle" />}
      />
      {elegido && (
        <Mandar
          titulo={`Avisarle a ${elegido.cliente}`}
          telefono={elegido.telefono}
          mensaje={mensajeDeAviso(elegido.cliente, elegido.cuotas, comercio.nombre)}
          alMandar={() => marca && marcar.hacer(elegido)}
          otraForma={
            marca ? { texto: 'Ya le avisé', tecla: 'F4', hacer: () => marcar.hacer(elegido) } : undefined
          }
          alCerrar={() => elegir(undefined)}
        />
      )}
    </Pagina>
  );
}
