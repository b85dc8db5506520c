/*
 * Edits the unit of a product, whether it keeps stock, its minimum and, only at the start, how
 * much there is. That first amount is asked either as one number or as lots with expiry dates,
 * never both. When a saved product starts to keep stock, the server is also asked what is off the
 * shelf, so the total can be shown before saving.
 */
import { Checkbox, Group, SimpleGrid, Text } from '@mantine/core';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { redondear } from '#shared/formato.ts';
import type { FueraDelEstante } from '#shared/recuentos.ts';
import { CampoUnidad } from '@/catalogo/CamposCatalogo.tsx';
import { Afuera } from '@/catalogo/recuento/Marcas.tsx';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { CampoCantidad, CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import type { Formulario } from '@/nucleo/componentes/formulario.ts';
import { formatearCantidad } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { type Borrador, conLotes, conVariantes, empiezaEnLotes } from './borrador.ts';
import { Renglones } from './Renglones.tsx';

/** How many there are is asked once, when the product starts to keep stock. From then on it is adjusted. */
export function Stock({ f, producto }: { f: Formulario<Borrador>; producto?: FichaProducto }) {
  const { tiene } = useSesion();
  const b = f.datos;
  // A new product is judged by its draft alone; for a saved one, what it already was counts too.
  const enLotes = producto ? empiezaEnLotes(b, producto) : conLotes(b);
  // True when a single number can be asked for. A product that already keeps stock gives false and
  // shows only the minimum; one with variants or lots has its amounts elsewhere.
  const empieza = !producto?.controlaStock && !conVariantes(b) && !enLotes;

  // Only a saved product has a variant to ask about. The first one is enough, and without it the
  // path below is null.
  const unica = producto && b.controlaStock && empieza ? producto.variantes[0] : undefined;
  const fuera = useConsulta<FueraDelEstante>(unica ? `/productos/variantes/${unica.id}/afuera` : null).data;

  function alternarVencimiento(controlaVencimiento: boolean): void {
    // What was typed as stock carries over: 12 becomes one lot of 12 with no date. Lots already
    // entered are kept, so unticking and ticking again does not lose them.
    const lotes = b.lotes.length > 0 ? b.lotes : [{ vencimiento: null, cantidad: b.stock }];
    f.cambiar({ controlaVencimiento, lotes });
  }

  // The typed amount is what is on the shelf, so what is away is added to it: 10 counted and 2
  // away read as 12. A new product may leave its amounts blank, but a saved one must state them.
  return (
    <>
      <SimpleGrid cols={3} spacing="sm">
        <CampoUnidad {...f.campo('unidad')} />
        {b.controlaStock && empieza && (
          <CampoCantidad
            label="Stock"
            placeholder="Cuánto hay ahora"
            // What was sold while nobody kept it is known to whoever looks at the shelf.
            required={producto !== undefined}
            unidad={b.unidad}
            {...f.campo('stock')}
          />
        )}
        {b.controlaStock && (
          <CampoCantidad
            label="Stock mínimo"
            placeholder="Avisa si queda poco"
            unidad={b.unidad}
            {...f.campo('stockMinimo')}
          />
        )}
      </SimpleGrid>
      {b.stock !== null && fuera && fuera.afuera > 0 && (
        <Text size="sm" c="dimmed">
          Queda en {formatearCantidad(redondear(b.stock + fuera.afuera), b.unidad)}: lo que hay{' '}
          <Afuera item={{ ...fuera, contado: b.stock, sistema: 0, movido: 0, unidad: b.unidad }} />.
        </Text>
      )}
      <Group gap="lg">
        <Checkbox label="Llevar el stock" {...f.marca('controlaStock')} />
        {b.controlaStock && tiene('vencimientos') && (
          <Checkbox
            label="Tiene vencimiento"
            checked={b.controlaVencimiento}
            onChange={(evento) => alternarVencimiento(evento.currentTarget.checked)}
          />
        )}
      </Group>
      {enLotes && (
        <Renglones
          {...f.campo('lotes')}
          conTitulos
          agregar={{ texto: 'Otra fecha', nuevo: { vencimiento: null, cantidad: null } }}
        >
          {(lote, cambiar) => (
            <>
              <CampoCantidad
                flex={1}
                label="Cantidad"
                required={producto !== undefined}
                unidad={b.unidad}
                valor={lote.cantidad}
                alCambiar={(cantidad) => cambiar({ cantidad })}
              />
              <CampoFecha
                porVenir
                flex={1}
                label="Vence el"
                valor={lote.vencimiento}
                alCambiar={(vencimiento) => cambiar({ vencimiento })}
              />
            </>
          )}
        </Renglones>
      )}
    </>
  );
}
