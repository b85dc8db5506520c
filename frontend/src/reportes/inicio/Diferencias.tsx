/*
 * Lists what didn't match in sales made offline, and lets somebody mark each mismatch as reviewed
 * from within its sale. The rows come from the reading that useContadores gives. Choosing a line
 * keeps its sale's id in state, which opens VerVenta with one Revisar for each mismatch of that
 * sale, and Revisar posts the mark.
 */
import { Alert, Group, Text } from '@mantine/core';
import { IconCheck, IconPlugConnectedX } from '@tabler/icons-react';
import { useState } from 'react';
import type { Diferencia } from '#servidor/lib/reportes/diferencias.ts';
import { formatearDinero, juntar } from '#shared/formato.ts';
import { VerVenta } from '@/caja/venta/VerVenta.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { importe } from '@/nucleo/asunto.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { cuando } from '@/nucleo/formato.ts';
import clases from './Inicio.module.css';
import { Linea } from './partes.tsx';
import { useContadores } from './pendientes.ts';

/**
 * With 5 differences, 3 are drawn and the button offers 2 more. Once opened, the slice gets
 * undefined as its end and takes them all.
 */
const A_LA_VISTA = 3;

/** What a register sold without the main PC, and the books didn't agree with. Each opens its sale. */
export function Diferencias() {
  const diferencias = useContadores().data?.diferencias ?? [];
  const [ventaId, abrir] = useState<number>();
  const [todas, setTodas] = useState(false);
  // A sale can have several differences, and opening any of its lines brings them together. They
  // are picked again from the latest reading on each draw, so one that leaves the list also leaves
  // the open sale.
  const suyas = diferencias.filter((d) => d.ventaId === ventaId);
  const cerrar = () => abrir(undefined);
  // An empty list takes away the whole card, an open sale included, since VerVenta is drawn inside
  // it.
  if (diferencias.length === 0) return null;
  return (
    <Tarjeta titulo="Ventas sin conexión para revisar" ayuda="Ya están anotadas, pero algo no coincidió.">
      <ul className={clases.lineas}>
        {diferencias.slice(0, todas ? undefined : A_LA_VISTA).map((d) => (
          <li key={d.id}>
            <Linea
              marca={<IconPlugConnectedX size="1.125rem" aria-hidden />}
              color="red"
              hacer={() => abrir(d.ventaId)}
              detalle={juntar(
                `Venta N.º ${d.ventaNumero}`,
                // When it got here, which is later than the sale.
                `Anotada: ${cuando(d.fecha)}`,
                d.importeCentavos > 0 && importe('por', d.importeCentavos),
              )}
            >
              {d.detalle}
            </Linea>
          </li>
        ))}
      </ul>
      {diferencias.length > A_LA_VISTA && (
        <Boton size="xs" variant="subtle" onClick={() => setTodas(!todas)}>
          {todas ? 'Ver menos' : `Ver ${diferencias.length - A_LA_VISTA} más`}
        </Boton>
      )}
      {ventaId !== undefined && (
        <VerVenta ventaId={ventaId} alCerrar={cerrar}>
          {suyas.map((d, i) => (
            <Revisar
              key={d.id}
              {...d}
              conTecla={i === 0}
              alRevisar={suyas.length === 1 ? cerrar : undefined}
            />
          ))}
        </VerVenta>
      )}
    </Tarjeta>
  );
}

/**
 * The first one alone gets the F9 key, so one press can't mark several. alRevisar comes only when
 * the sale has a single difference: with two, marking the first leaves the sale open for the
 * other.
 */
function Revisar({
  id,
  detalle,
  importeCentavos,
  conTecla,
  alRevisar,
}: Diferencia & { conTecla: boolean; alRevisar?(): void }) {
  const marcar = useAccion((api) => api.post(`/inicio/diferencias/${id}/revisada`), {
    aviso: 'La diferencia quedó revisada',
    alTerminar: alRevisar,
  });
  // Without an amount the bold element stays, empty, and so the button keeps its place on the
  // right.
  return (
    <Alert color="orange" p="xs" title="Se vendió sin conexión" flex="none">
      <Text size="sm">{detalle}</Text>
      <Group justify="space-between" mt="xs">
        <b className="cifra">{importeCentavos > 0 && formatearDinero(importeCentavos)}</b>
        <Boton
          icono={IconCheck}
          tecla={conTecla ? 'F9' : undefined}
          loading={marcar.ocupada}
          onClick={marcar.hacer}
        >
          Ya la revisé
        </Boton>
      </Group>
    </Alert>
  );
}
