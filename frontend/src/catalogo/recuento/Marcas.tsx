/*
 * Small pieces for the screens of a count: marks worked out from a single item, and the alert
 * about the passes that were refused. The marks keep no state; they take their figures from
 * `diferenciaDe`, `movidoDespues` and `afueraDe` and turn them into a badge or a few words. The
 * alert listens to the queue's `rechazadas` and also writes to it: closing it empties the list,
 * and loading an unknown product takes its passes out and sends them through the queue again.
 */
import { Alert, Badge, Text } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useState } from 'react';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import type { ItemRecuento, Recuento } from '#servidor/lib/catalogo/recuentos/ficha.ts';
import { afueraDe, diferenciaDe, type LoContado, movidoDespues } from '#shared/recuentos.ts';
import { CargarProducto } from '@/catalogo/CargarProducto.tsx';
import { CodigoDesconocido } from '@/catalogo/leer.ts';
import type { ErrorApi } from '@/nucleo/api/cliente.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { formatearCantidad } from '@/nucleo/formato.ts';
import { tiene } from '@/nucleo/sesion/sesion.ts';
import type { Cola } from './cola.ts';

const ESTADOS = { abierto: 'Abierto', aplicado: 'Aplicado', descartado: 'Descartado' } as const;

export function EstadoRecuento({ estado }: Pick<Recuento, 'estado'>) {
  return <Insignia estado={ESTADOS[estado]} />;
}

/**
 * Present tense while the count can still change the stock, past tense once it was corrected. Each
 * pair is singular, then plural, and `Diferencia` picks from it by index.
 */
const DIFERENCIAS = {
  hoy: { igual: 'Coincide', falta: ['Falta', 'Faltan'], sobra: ['Sobra', 'Sobran'] },
  corregida: { igual: 'Coincidía', falta: ['Faltó', 'Faltaron'], sobra: ['Sobró', 'Sobraron'] },
} as const;

/**
 * A negative difference is missing stock and a positive one is surplus. With −3, `cuanto` is 3 and
 * the badge is red with "Faltan"; with 1 it is orange with "Sobra". Only exactly 1 takes the
 * singular, so 0.5 reads as plural.
 */
export function Diferencia({ item, seCorrigio = false }: { item: ItemRecuento; seCorrigio?: boolean }) {
  const { contado, unidad } = item;
  const diferencia = diferenciaDe(item);
  const { igual, falta, sobra } = DIFERENCIAS[seCorrigio ? 'corregida' : 'hoy'];
  // Must come before the green badge, or an item nobody counted would claim to match. An uncounted
  // item whose difference isn't zero still gets its badge.
  if (contado === null && diferencia === 0) return null;
  // Decided before looking at the size of the difference, so an item that `empieza` is shown
  // neither as a match nor as a surplus.
  if (item.empieza) return <Badge color="indigo">Stock inicial</Badge>;
  if (diferencia === 0) return <Badge color="green">{igual}</Badge>;
  const cuanto = Math.abs(diferencia);
  return (
    <Badge color={diferencia < 0 ? 'red' : 'orange'}>
      {(diferencia < 0 ? falta : sobra)[cuanto === 1 ? 0 : 1]} {formatearCantidad(cuanto, unidad)}
    </Badge>
  );
}

/** What was sold or came in after it was counted: "−2 después". */
export function Movido({ item }: { item: ItemRecuento }) {
  // The sign is written apart from the absolute figure, so the formatter gets no negative number
  // from here.
  const movido = movidoDespues(item);
  if (movido === 0) return null;
  return (
    <Text span inherit c="orange" fw={600}>
      {movido > 0 ? '+' : '−'}
      {formatearCantidad(Math.abs(movido), item.unidad)} después
    </Text>
  );
}

/** What isn't on the shelf and counts all the same: "y 4 en órdenes". */
export function Afuera({ item }: { item: LoContado & Pick<ItemRecuento, 'unidad'> }) {
  const afuera = afueraDe(item);
  // The phrase continues a counted figure ("10 y 4 en órdenes"), so without a count there is
  // nothing for it to follow.
  if (item.contado === null || afuera === 0) return null;
  return `y ${formatearCantidad(afuera, item.unidad)} ${tiene('pedidos') ? 'en la calle' : 'en órdenes'}`;
}

/** Of one that is loaded while it is being counted. */
export const AL_CARGAR = 'El stock dejalo vacío: lo estás contando.';

/** What didn't get into the count. It stays while the next passes go well: nobody was looking when it happened. */
export function Rechazadas({ cola }: { cola: Cola }) {
  const rechazadas = useCelda(cola.rechazadas);
  const [cargando, cargar] = useState<string>();
  // Grouped by message, so a repeated refusal takes one line. A Map keeps the place of the first
  // entry but the value of the last: from [A2, B, A1], with A1 and A2 saying the same, come A with
  // A1 and then B.
  const motivos = new Map(rechazadas.map((error) => [error.message, error]));
  if (motivos.size === 0) return null;

  // Sends one reading for each pass that was refused with this code: three refusals count three.
  // The list is read from the cell at that moment, so passes refused while the dialog was open are
  // included. `cargado` goes along so that the queue finds the product by its id, even if it
  // didn't keep the code.
  function contarDeNuevo(codigo: string, cargado: FichaProducto): void {
    const esEse = (error: ErrorApi) => error instanceof CodigoDesconocido && error.codigo === codigo;
    const todas = cola.rechazadas.leer();
    cola.rechazadas.poner(todas.filter((error) => !esEse(error)));
    for (const _ of todas.filter(esEse)) cola.leer(codigo, cargado);
  }

  // Only one unknown code can own F2, and the advice on how to go on is written just for that one
  // instead of under each.
  const primera = [...motivos.values()].find((error) => error instanceof CodigoDesconocido);
  return (
    <Alert
      color="red"
      p="xs"
      icon={<IconAlertTriangle size="1.125rem" aria-hidden />}
      withCloseButton
      closeButtonLabel="Ya lo vi"
      onClose={() => cola.rechazadas.poner([])}
    >
      <Text component="div" size="sm" mah="4.5rem" style={{ overflowY: 'auto' }} tabIndex={0}>
        {[...motivos].map(([motivo, error]) => {
          const veces = rechazadas.filter((otra) => otra.message === motivo).length;
          const desconocido = error instanceof CodigoDesconocido;
          return (
            <div key={motivo}>
              <b>{motivo}</b> {veces > 1 && `(${veces} veces)`}{' '}
              {(!desconocido || error === primera) && error.comoSeguir}{' '}
              {desconocido && (
                <Boton
                  size="compact-xs"
                  mih="1.5rem"
                  tecla={error === primera ? 'F2' : undefined}
                  onClick={() => cargar(error.codigo)}
                >
                  Cargarlo
                </Boton>
              )}
            </div>
          );
        })}
      </Text>
      {cargando && (
        <CargarProducto
          codigo={cargando}
          inicial={{}}
          desde={{
            aviso: AL_CARGAR,
            // `cargando` still holds the code after `cargar(undefined)`, because the new state
            // only arrives with the next render.
            alCargar(cargado) {
              cargar(undefined);
              contarDeNuevo(cargando, cargado);
            },
            // Closing without loading leaves the refused passes in the alert, to be tried again.
            alCerrar: () => cargar(undefined),
          }}
        />
      )}
    </Alert>
  );
}
