/*
 * Adds to the product form the prices by vehicle size and what a wash pass contains. The form's
 * `estetica` stays undefined until something is changed here or a starting value such as
 * NUEVO_ABONO fills it. From then on it holds both parts whole, because they are saved in one
 * request.
 */
import { Checkbox, Input, SimpleGrid } from '@mantine/core';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import type { EsteticaProducto } from '#servidor/lib/oficios/estetica.ts';
import type { Tamano } from '#shared/vehiculos.ts';
import { ElegirProducto } from '@/catalogo/ElegirProducto.tsx';
import type { Agregado, PropsAgregado } from '@/catalogo/productos/agregados.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { CampoDinero, CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { TAMANOS } from '@/oficios/vehiculos/textos.ts';

interface Estetica {
  /**
   * A size that is missing or null is charged at the ordinary sale price.
   */
  preciosTamano: Partial<Record<Tamano, number | null>>;
  /**
   * null as a whole means that the product is no pass. Inside one, null washes are still to be
   * written, and a null service covers any.
   */
  abono: { lavados: number | null; servicioId: number | null } | null;
}

export interface EnElProducto {
  estetica?: Estetica;
}

const rutaDe = (productoId: number) => `/vehiculos/estetica/producto/${productoId}`;

export const PRODUCTO: Agregado = {
  Campos: PreciosYAbono,
  // Refuses before any request is sent: both null and 0 washes stop it.
  async guardar(api, id, { estetica }) {
    // The service would take it for an ordinary product.
    if (estetica?.abono && !estetica.abono.lavados)
      throw new ErrorApi('Escribí cuántos lavados trae el abono.');
    // Left undefined when nobody touched this part, and then nothing is sent.
    if (estetica) await api.put(rutaDe(id), estetica);
  },
  // Goes by having been touched, not by comparing values: a price written and then cleared still
  // counts.
  sinVuelta: ({ estetica }) => estetica !== undefined,
};

/**
 * Both constants are shared between forms, so changes must go into copies, as `cambiar` does.
 */
const NADA: Estetica = { preciosTamano: {}, abono: null };
const ABONO = { lavados: null, servicioId: null };

/** What its form starts with for a new one. */
export const NUEVO_ABONO = { controlaStock: false, estetica: { ...NADA, abono: ABONO } };

function PreciosYAbono({ f, producto }: PropsAgregado) {
  const { tiene } = useSesion();
  const seOfrece = tiene('precios_tamano', 'abonos_lavado');
  // A new product has nothing stored to read, so no route is given.
  const guardada = useConsulta<EsteticaProducto>(seOfrece && producto ? rutaDe(producto.id) : null).data;
  // Both go in one request, so nothing can be changed until what is stored has been read.
  const estetica = f.datos.estetica ?? (producto ? guardada : NADA);
  // For an existing product this also hides the fields while the stored values are on their way.
  if (!seOfrece || !estetica) return null;
  const { preciosTamano, abono } = estetica;
  // Carries the part that didn't change along with the one that did: writing a price keeps the
  // pass, and the reverse.
  const cambiar = (cambios: Partial<Estetica>) => f.cambiar({ estetica: { ...estetica, ...cambios } });
  // Products with stock get neither part, except where they already have prices or a pass, which
  // stay in view so that they can be removed.
  const esServicio = !f.datos.controlaStock;
  return (
    <>
      {tiene('precios_tamano') && (esServicio || Object.keys(preciosTamano).length > 0) && (
        <Input.Wrapper
          label="Precio según el tamaño del vehículo"
          labelElement="div"
          description="El que dejes vacío se cobra al precio de venta."
        >
          <SimpleGrid cols={4} spacing="xs" mb="0.25rem">
            {TAMANOS.map(({ valor: tamano, titulo }) => (
              <CampoDinero
                key={tamano}
                label={titulo}
                size="xs"
                valor={preciosTamano[tamano] ?? null}
                alCambiar={(precio) => cambiar({ preciosTamano: { ...preciosTamano, [tamano]: precio } })}
              />
            ))}
          </SimpleGrid>
        </Input.Wrapper>
      )}
      {tiene('abonos_lavado') && (esServicio || abono) && (
        <Checkbox
          label="Es un abono de varios lavados"
          checked={abono !== null}
          onChange={({ currentTarget }) => cambiar({ abono: currentTarget.checked ? ABONO : null })}
        />
      )}
      {tiene('abonos_lavado') && abono && (
        <QueTrae abono={abono} alCambiar={(otro) => cambiar({ abono: otro })} />
      )}
    </>
  );
}

type Abono = NonNullable<Estetica['abono']>;

function QueTrae({ abono, alCambiar }: { abono: Abono; alCambiar(abono: Abono): void }) {
  const { lavados, servicioId } = abono;
  // The pass keeps just the id of its service, so the name to show is looked up here.
  const servicio = useConsulta<FichaProducto>(servicioId === null ? null : `/productos/${servicioId}`).data;
  return (
    <SimpleGrid cols={2} spacing="sm">
      <CampoNumero
        label="Cuántos lavados trae"
        required
        valor={lavados}
        alCambiar={(otros) => alCambiar({ ...abono, lavados: otros })}
      />
      <ElegirProducto
        label="Qué servicio cubre"
        placeholder="Cualquiera"
        elegido={servicio?.nombre}
        alElegir={({ id }) => alCambiar({ ...abono, servicioId: id })}
        alQuitar={() => alCambiar({ ...abono, servicioId: null })}
      />
    </SimpleGrid>
  );
}
