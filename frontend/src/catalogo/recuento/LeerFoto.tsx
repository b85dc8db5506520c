/*
 * Turns photos of a counting sheet into lines that a person checks before they are loaded into the
 * count. LeerArchivo hands each reading to `sumarLectura`, which feeds the shared `revisados`
 * cell; this screen draws the lines of its own count from there, and each UnRenglon writes its
 * changes back through `cambiarRevisado`. Loading sends the complete lines in one request and then
 * takes them out of the cell, so that the doubtful ones remain to be finished.
 */
import { Checkbox, Group, Stack, Table, Text } from '@mantine/core';
import { IconCheck } from '@tabler/icons-react';
import { memo, useState } from 'react';
import { useLocation } from 'wouter';
import type { DetalleRecuento } from '#servidor/lib/catalogo/recuentos/ficha.ts';
import type { cargarLeido, LecturaRecuento } from '#servidor/lib/catalogo/recuentos/hoja.ts';
import { juntar } from '#shared/formato.ts';
import { LeerArchivo, useLeyendo } from '@/archivos/asistente/LeerArchivo.tsx';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import { ElegirArticulo } from '@/catalogo/ElegirProducto.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Boton, QuitarFila } from '@/nucleo/componentes/Boton.tsx';
import { CampoCantidad } from '@/nucleo/componentes/Campos.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCantidad } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { colaDe } from './cola.ts';
import { HoraDeLaHoja, instanteDe } from './Hora.tsx';
import {
  cambiarRevisado,
  type Elegido,
  quitarRevisados,
  type Revisado,
  revisados,
  sumarLectura,
} from './lectura.ts';
import { AL_CARGAR } from './Marcas.tsx';

/** Nothing that was read from a photo gets into the count before a person has seen it. */
export function LeerFoto({ recuento }: { recuento: DetalleRecuento }) {
  const { decir } = useSesion();
  const { id } = recuento;
  const [, ir] = useLocation();
  // Loading is held back while a photo is being read, as its lines aren't in the table yet.
  const leyendo = useLeyendo();
  // One hour for all the lines, so sheets counted at different times have to be loaded separately.
  const [hora, setHora] = useState('');
  const volver = `/recuento/${id}`;
  // The cell holds lines of other counts as well, and those must be neither shown nor sent from
  // here.
  const renglones = useCelda(revisados).filter((r) => r.recuentoId === id);
  // A line is ready with an article and an amount. The amount is tested against null because 0 is
  // a valid count. Of 12 lines with 9 ready, the other 3 are the doubtful ones.
  const listos = renglones.filter((r) => r.articulo && r.cantidad !== null);
  const dudosos = renglones.length - listos.length;

  const cargar = useAccion(
    async (api) => {
      // What was scanned before goes in first: a pass that landed after the load would alter an
      // amount just written from the sheet.
      await colaDe(id).terminada();
      // The typed hour becomes an instant, or null where none can be made of it. The `?.` is there
      // for the type alone, as each line in `listos` has its article.
      return api.post<ReturnType<typeof cargarLeido>>(`/recuentos/${id}/cargar`, {
        empezado: instanteDe(hora),
        renglones: listos.map(({ articulo, cantidad, texto, recordar }) => ({
          varianteId: articulo?.varianteId,
          cantidad,
          texto,
          recordar,
        })),
      });
    },
    {
      aviso: ({ cargados }) => `Quedó anotada la cantidad de ${cuantosProductos(cargados)}`,
      // Only the lines that were sent are removed. With doubtful ones left the person stays here
      // to finish them; otherwise it returns to the count.
      alTerminar() {
        quitarRevisados(listos);
        if (dudosos === 0) ir(volver);
      },
    },
  );

  // `repetido` looks among the ready lines only, and a line without an article never matches,
  // since theirs all have an id. It is passed as a boolean because `listos` is a new array on each
  // draw and would defeat the memo of every row.
  return (
    <Pagina
      titulo="Leer una foto de la hoja"
      subtitulo={
        renglones.length > 0 ? `Listos: ${listos.length} · Por revisar: ${dudosos}` : recuento.nombre
      }
      volver={volver}
      acciones={
        <Boton
          variant="filled"
          icono={IconCheck}
          tecla="F9"
          disabled={listos.length === 0 || leyendo}
          loading={cargar.ocupada}
          onClick={cargar.hacer}
        >
          Cargar en el control
        </Boton>
      }
    >
      <LeerArchivo<LecturaRecuento>
        varios
        texto="Elegir fotos o un PDF"
        estado="/recuentos/lectura"
        leer={`/recuentos/${id}/leer`}
        alLeer={(lectura) => sumarLectura(id, lectura)}
        acciones={
          <Boton size="xs" onClick={() => ir(`/recuento/${id}/hoja`)}>
            Pasarlo a mano
          </Boton>
        }
      >
        Sacale una foto a cada hoja, entera, de frente y con buena luz.
      </LeerArchivo>
      {renglones.length > 0 && <HoraDeLaHoja valor={hora} alCambiar={setHora} />}
      {renglones.length > 0 && (
        <div className="tarjeta">
          <Table layout="fixed">
            <Table.Thead>
              <Table.Tr>
                <Table.Th w="26%">En la hoja dice</Table.Th>
                <Table.Th>{decir('{Producto}')}</Table.Th>
                <Table.Th w="10.5rem">Cantidad</Table.Th>
              </Table.Tr>
            </Table.Thead>
            <Table.Tbody>
              {renglones.map((renglon) => (
                <UnRenglon
                  key={renglon.clave}
                  renglon={renglon}
                  recuento={recuento}
                  repetido={listos.some(
                    (r) => r !== renglon && r.articulo?.varianteId === renglon.articulo?.varianteId,
                  )}
                />
              ))}
            </Table.Tbody>
          </Table>
        </div>
      )}
    </Pagina>
  );
}

interface PropsRenglon {
  /**
   * Has to remain the same object while its line doesn't change, because memo compares it by
   * reference.
   */
  renglon: Revisado;
  /**
   * A newer count draws all the lines again, as the amount that each would replace comes from it.
   */
  recuento: DetalleRecuento;
  /** Another line has the same article: the same sheet photographed twice would count double. */
  repetido: boolean;
}

/** A few photos are hundreds of lines, and a key changes one. */
const UnRenglon = memo(({ renglon, recuento, repetido }: PropsRenglon) => {
  const { clave, numero, texto, cantidad, articulo, sugerencias, recordar } = renglon;
  // Also names the fields for screen readers, so it needs some words even when the line was read
  // with neither number nor text.
  const escrito = juntar(numero && `N.º ${numero}`, texto) || 'Sin nombre';
  // Used by the search and the suggestions alike. Marking the line as chosen by hand brings up the
  // checkbox, already ticked; without text there is nothing to recognise next time, so nothing is
  // remembered.
  const elegir = (elegido: Elegido) =>
    cambiarRevisado(clave, { articulo: elegido, recordar: texto !== '', aMano: true });
  // Undefined when the article has no row in the count and null when it is uncounted. The loose
  // `!= null` below covers both and still announces that a counted 0 will be replaced.
  const llevaba = recuento.items.find((i) => i.varianteId === articulo?.varianteId)?.contado;
  return (
    <Table.Tr style={{ verticalAlign: 'top' }}>
      <Table.Td pt="0.875rem">{escrito}</Table.Td>
      <Table.Td>
        <Stack gap="0.375rem">
          <ElegirArticulo
            aria-label={`Qué es ${escrito}`}
            elegido={articulo?.nombre}
            error={!articulo && 'Elegí cuál es.'}
            avisoAlCargar={AL_CARGAR}
            alElegir={({ variante, producto, nombre }) =>
              elegir({ varianteId: variante.id, nombre, unidad: producto.unidad })
            }
          />
          {!articulo && (
            <Group gap="0.375rem">
              {sugerencias.map((sugerencia) => (
                <Boton
                  key={sugerencia.varianteId}
                  size="compact-sm"
                  h="auto"
                  py="0.25rem"
                  styles={{ label: { whiteSpace: 'normal' } }}
                  onClick={() => elegir(sugerencia)}
                >
                  {sugerencia.nombre}
                </Boton>
              ))}
            </Group>
          )}
          {repetido && (
            <Text size="xs" c="orange">
              Está en otro renglón también: las cantidades se suman.
            </Text>
          )}
          {renglon.aMano && texto && (
            <Checkbox
              size="xs"
              label="Reconocerlo la próxima vez"
              checked={recordar}
              onChange={(evento) => cambiarRevisado(clave, { recordar: evento.currentTarget.checked })}
            />
          )}
        </Stack>
      </Table.Td>
      <Table.Td>
        <Group gap="0.25rem" wrap="nowrap" align="start">
          <CampoCantidad
            aria-label={`Cantidad de ${escrito}`}
            unidad={articulo?.unidad}
            error={cantidad === null && 'Escribila.'}
            description={llevaba != null && `En lugar de ${formatearCantidad(llevaba, articulo?.unidad)}`}
            valor={cantidad}
            alCambiar={(nueva) => cambiarRevisado(clave, { cantidad: nueva })}
          />
          <QuitarFila titulo="Quitar el renglón" mt="0.25rem" onClick={() => quitarRevisados([renglon])} />
        </Group>
      </Table.Td>
    </Table.Tr>
  );
});
