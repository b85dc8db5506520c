import { Checkbox, Group, SimpleGrid } from '@mantine/core';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { CampoUnidad } from '@/catalogo/CamposCatalogo.tsx';
import { CampoCantidad, CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import type { Formulario } from '@/nucleo/componentes/formulario.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { type Borrador, conLotes, conVariantes, empiezaEnLotes } from './borrador.ts';
import { Renglones } from './Renglones.tsx';

/** How many there are is asked once, when the product starts to keep stock. From then on it is adjusted. */
export function Stock({ f, producto }: { f: Formulario<Borrador>; producto?: FichaProducto }) {
  const { tiene } = useSesion();
  const b = f.datos;
  const enLotes = producto ? empiezaEnLotes(b, producto) : conLotes(b);
  const empieza = !producto?.controlaStock && !conVariantes(b) && !enLotes;

  function alternarVencimiento(controlaVencimiento: boolean): void {
    const lotes = b.lotes.length > 0 ? b.lotes : [{ vencimiento: null, cantidad: b.stock }];
    f.cambiar({ controlaVencimiento, lotes });
  }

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
