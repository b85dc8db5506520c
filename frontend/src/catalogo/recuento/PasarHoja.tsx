/*
 * Copies a sheet filled in by hand into the count, with the same numbered lines and pages as the
 * paper. `PasarHoja` reads the sheet, `Hojas` keeps the page, the hour and the line that is called
 * to the focus, and each `UnRenglon` holds what is typed until it hands it to the count's queue.
 * Answers come back through the items of `recuento`, which give each line its stored quantity and
 * its difference. Both the keys and the reader move through `escribirEn`.
 */
import { Group, NativeSelect, Table, Text } from '@mantine/core';
import { IconCheck } from '@tabler/icons-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useLocation } from 'wouter';
import type { DetalleRecuento, ItemRecuento } from '#servidor/lib/catalogo/recuentos/ficha.ts';
import type { HojaRecuento } from '#servidor/lib/catalogo/recuentos/hoja.ts';
import { elegirEntre } from '@/catalogo/ElegirProducto.tsx';
import { leerProducto } from '@/catalogo/leer.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoCantidad, todoLegible } from '@/nucleo/componentes/Campos.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { BotonImprimir } from '@/nucleo/impresion/botones.tsx';
import { enPaginas } from '@/nucleo/impresion/paginas.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { PASOS_ENTRE_CAMPOS } from '@/nucleo/teclado/campos.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import { type Cola, colaDe } from './cola.ts';
import { HoraDeLaHoja, instanteDe } from './Hora.tsx';
import { Diferencia, Rechazadas } from './Marcas.tsx';
import { RENGLONES_POR_HOJA, useImprimirHoja } from './papel.tsx';

type Renglon = HojaRecuento['renglones'][number];

/** The printed sheet on the screen, page by page, for copying what was written on it. */
export function PasarHoja({ recuento }: { recuento: DetalleRecuento }) {
  const [, ir] = useLocation();
  // `Listo` only goes back and saves nothing itself: a line with something unsaved hands it over
  // when it leaves the page.
  const volver = `/recuento/${recuento.id}`;
  const consulta = useConsulta<HojaRecuento>(`/recuentos/${recuento.id}/hoja`);
  const imprimirHoja = useImprimirHoja(recuento.id);
  return (
    <Pagina
      titulo="Pasar lo anotado"
      subtitulo={recuento.nombre}
      volver={volver}
      acciones={
        <>
          <BotonImprimir loading={imprimirHoja.ocupada} onClick={imprimirHoja.hacer} />
          <Boton variant="filled" icono={IconCheck} tecla="F9" onClick={() => ir(volver)}>
            Listo
          </Boton>
        </>
      }
    >
      <Rechazadas cola={colaDe(recuento.id)} />
      <Cargado consulta={consulta}>
        {({ renglones }) => <Hojas renglones={renglones} recuento={recuento} />}
      </Cargado>
    </Pagina>
  );
}

function Hojas({ renglones, recuento }: { renglones: readonly Renglon[]; recuento: DetalleRecuento }) {
  const { decir } = useSesion();
  // An object and not a bare number, so that calling the same line twice gives a new identity and
  // focuses it again. It starts at 0 to put the cursor on the first line; null calls no line.
  const [destino, setDestino] = useState<{ lugar: number } | null>({ lugar: 0 });
  const [pagina, setPagina] = useState(0);
  const [hora, setHora] = useState('');
  const hojas = enPaginas(renglones, RENGLONES_POR_HOJA);
  // `lugar` counts from 0 over the whole sheet, not within a page. Stepping before the first line
  // or past the last finds no line and changes nothing.
  function escribirEn(lugar: number): void {
    if (!renglones[lugar]) return;
    // With 30 lines a page, place 29 is still on page 0 and place 30 opens page 1.
    setPagina(Math.floor(lugar / RENGLONES_POR_HOJA));
    setDestino({ lugar });
  }
  useLector((codigo) =>
    leerProducto(codigo, async (leido) => {
      // Without a list there is neither a move nor a notice; an empty list means that the product
      // isn't on the sheet, and that is said. Of several lines, the first is taken.
      const suyos = await elegirEntre(leido, renglones);
      const [renglon] = suyos ?? [];
      // `indexOf` compares by identity, so this relies on `elegirEntre` giving back the very
      // objects of `renglones`. A copy would give −1, and `escribirEn` would ignore it.
      if (renglon) escribirEn(renglones.indexOf(renglon));
      else if (suyos) avisar(`${leido.producto.nombre} no está en la hoja.`, { falla: true });
    }),
  );
  // Indexed once per render, so that each line finds its item without walking the whole count.
  const items = new Map(recuento.items.map((i) => [i.varianteId, i]));
  return (
    <>
      <Group gap="sm" align="end">
        <HoraDeLaHoja valor={hora} alCambiar={setHora} />
        <NativeSelect
          label="Hoja"
          value={pagina}
          data={hojas.map(({ numero }) => ({
            value: String(numero - 1),
            label: `${numero} de ${hojas.length}`,
          }))}
          onChange={(evento) => {
            // Forgets the last called line. Otherwise, turning back to its page would mount it
            // with that call still standing and pull the focus there.
            setDestino(null);
            setPagina(Number(evento.currentTarget.value));
          }}
        />
        <Text size="sm" c="dimmed" flex={1}>
          Enter guarda y pasa al renglón siguiente. Lo que dejes vacío queda sin contar.
        </Text>
      </Group>
      <div className="tarjeta" style={{ flex: '0 1 auto', maxWidth: '60rem', overflowY: 'auto' }}>
        <Table layout="fixed" verticalSpacing="0.25rem" stickyHeader>
          <Table.Thead>
            <Table.Tr>
              <Table.Th w="4rem" ta="right">
                N.º
              </Table.Th>
              <Table.Th>{decir('{Producto}')}</Table.Th>
              <Table.Th w="9rem">Cantidad</Table.Th>
              <Table.Th w="9.5rem">Diferencia</Table.Th>
            </Table.Tr>
          </Table.Thead>
          <Table.Tbody>
            {hojas[pagina]?.renglones.map((renglon, i) => {
              // The inverse of what `escribirEn` does: the fifth line of page 2 has `i` 4 and
              // place 64.
              const lugar = pagina * RENGLONES_POR_HOJA + i;
              return (
                <UnRenglon
                  key={renglon.numero}
                  renglon={renglon}
                  item={items.get(renglon.varianteId)}
                  cola={colaDe(recuento.id)}
                  empezado={instanteDe(hora)}
                  llamado={destino?.lugar === lugar ? destino : undefined}
                  alAvanzar={(paso) => escribirEn(lugar + paso)}
                />
              );
            })}
          </Table.Tbody>
        </Table>
      </div>
    </>
  );
}

interface PropsRenglon {
  renglon: Renglon;
  /** Absent for what is far down among the uncounted. */
  item: ItemRecuento | undefined;
  cola: Cola;
  /**
   * Null means counted now. It goes with each figure as it is saved, so changing the hour doesn't
   * touch those already sent.
   */
  empezado: string | null;
  /** Another one each time that the focus must come here. */
  llamado: object | undefined;
  /**
   * The step is relative to this line, and negative to go up.
   */
  alAvanzar(paso: number): void;
}

function UnRenglon({ renglon, item, cola, empezado, llamado, alAvanzar }: PropsRenglon) {
  const campo = useRef<HTMLInputElement>(null);
  // Undefined until the field is touched, and then the stored count is shown; null once it was
  // emptied; otherwise the typed figure. It is kept after saving, so the field doesn't wait for
  // the answer.
  const [escrito, setEscrito] = useState<number | null>();
  // Enter saves and then moves the focus, which makes the blur save again, and so may leaving the
  // page. This flag lets each change go out just once; as a ref, it changes at once and without a
  // render.
  const sinGuardar = useRef(false);

  // The figure is sent as `fijar`, so correcting 12 to 15 leaves 15 and not 27. An emptied field
  // takes the item out of the count, or sends nothing if there is no item.
  function guardar(): void {
    if (!sinGuardar.current || campo.current?.dataset.ilegible) return;
    sinGuardar.current = false;
    // `!= null` lets 0 through: nothing on the shelf is a count, while an empty field isn't.
    if (escrito != null)
      cola.contar({ varianteId: renglon.varianteId, cantidad: escrito, modo: 'fijar', empezado });
    else if (item) cola.quitar(item.varianteId);
  }
  // A field that leaves the page is never told that it lost the focus.
  const alIrse = useEffectEvent(guardar);
  // The effect event sees the latest `escrito` and `empezado`, although the cleanup was set up
  // with the first render.
  useEffect(() => () => alIrse(), []);
  useEffect(() => {
    if (!llamado) return;
    campo.current?.focus();
    campo.current?.scrollIntoView({ block: 'center' });
  }, [llamado]);

  return (
    <Table.Tr>
      <Table.Td ta="right" fw={650} className="cifra">
        {renglon.numero}
      </Table.Td>
      <Table.Td>{renglon.nombre}</Table.Td>
      <Table.Td>
        <CampoCantidad
          ref={campo}
          aria-label={`Cantidad de ${renglon.nombre}`}
          unidad={renglon.unidad}
          valor={escrito === undefined ? (item?.contado ?? null) : escrito}
          alCambiar={(cantidad) => {
            // Only a change raises the flag, so walking through untouched lines sends nothing.
            sinGuardar.current = true;
            setEscrito(cantidad);
          }}
          onBlur={guardar}
          onKeyDown={(evento) => {
            const paso = PASOS_ENTRE_CAMPOS[evento.key];
            if (!paso) return;
            evento.preventDefault();
            // Text that can't be read as a quantity keeps the cursor here, with the key already
            // spent.
            if (!todoLegible(evento.currentTarget.parentElement)) return;
            guardar();
            alAvanzar(paso);
          }}
        />
      </Table.Td>
      <Table.Td>{item && <Diferencia item={item} />}</Table.Td>
    </Table.Tr>
  );
}
