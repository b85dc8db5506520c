/*
 * Applies one chosen change to the marked products, showing each one's value before and after.
 * Every option supplies its fields and a `Cambio`, which works out per product the new text and
 * the body to send, or nothing if the product stays as it is. The products are read when the panel
 * opens, the rows are derived from them on each render, and only rows with a body are sent. A
 * percentage goes to the service as one request for all, while the other changes go product by
 * product with a progress bar.
 */
import { NativeSelect, Progress, Text, TextInput } from '@mantine/core';
import { useQuery } from '@tanstack/react-query';
import { type ReactNode, useState } from 'react';
import type { Aumento } from '#servidor/lib/catalogo/productos/aumento.ts';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { enMayuscula, normalizarEspacios } from '#shared/formato.ts';
import { esClaveDe } from '#shared/tablas.ts';
import { CampoPorNombre, nombreConocido } from '@/catalogo/CampoPorNombre.tsx';
import { cuantosProductos, useCatalogos } from '@/catalogo/catalogos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { CampoCantidad, CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { AntesYDespues, losQueVanConEllos } from './AntesYDespues.tsx';
import { borrarlos, type Cambio, mismoMinimo, mismoNombre, mismoPrecio, porPorcentaje } from './cambios.ts';
import { usePorcentaje } from './porcentaje.tsx';
import { useTanda } from './tanda.ts';

interface Props {
  ids: readonly number[];
  alCerrar(): void;
  /**
   * Called after `alCerrar`, and only once a change has run; dismissing the panel calls `alCerrar`
   * alone.
   */
  alTerminar(): void;
}

export function CambiarMarcados({ ids, alCerrar, alTerminar }: Props) {
  const { tiene } = useSesion();
  const opciones = useOpciones();
  // Only the choice is kept here. What was typed lives in useOpciones, so switching options and
  // coming back loses nothing.
  const [elegida, setElegida] = useState<keyof typeof opciones>('porcentaje');
  const { cambio, campos } = opciones[elegida];
  const borra = elegida === 'borrar';
  // Read now, and forgotten on closing: a percentage must never start from a price that has changed since.
  const consulta = useQuery({
    queryKey: ['marcados', ids],
    // One request per product, all at once. A single failure fails the whole read, so the table
    // never shows part of the selection as if it were all of it.
    queryFn: ({ signal }) =>
      Promise.all(ids.map((id) => api.get<FichaProducto>(`/productos/${id}`, {}, signal))),
    gcTime: 0,
  });
  // A product that the change leaves alone keeps its row, with an empty new value and no body:
  // putting 1500 on one that already costs 1500 does this.
  const renglones = consulta.data?.map((p) => {
    const { despues = '', cuerpo } = cambio.hacer(p) ?? {};
    return { id: p.id, nombre: p.nombre, antes: cambio.antes(p), despues, cuerpo };
  });
  // The rows that really change. The counts, the requests and the disabled state of the button all
  // rest on it.
  const cambian = renglones?.filter((r) => r.cuerpo) ?? [];
  // Set only for the percentage option, and only once its percentage is possible; with any other
  // option it is falsy, which later selects the product-by-product path.
  const aumento = cambio.aumento && { ...cambio.aumento, productos: cambian.map(({ id }) => id) };
  // Asks what else would move: products that follow a cost, and prices by vehicle size. It is
  // skipped when the cost isn't included and the shop lacks the size feature, or when no marked
  // product changes.
  const vista = useQuery({
    queryKey: ['aumento', aumento],
    queryFn: () => api.post<Aumento>('/productos/aumento', aumento),
    enabled: Boolean(aumento && (aumento.incluirCosto || tiene('precios_tamano'))) && cambian.length > 0,
    gcTime: 0,
  });
  const { siguen = [], porTamano = [] } = vista.data ?? {};
  // Followers are counted with the marked ones, so 8 changed and 2 that follow read as 10
  // products. Prices by size are left out.
  const boton = `${borra ? 'Borrar' : 'Cambiar'} ${cuantosProductos(cambian.length + siguen.length)}`;

  const { avance, recorrer } = useTanda();
  const aplicar = useAccion(
    async (api) => {
      // The service reprices every product in one request, so there is no partial outcome to
      // report: it gives a count or throws.
      if (aumento) {
        const { cantidad } = await api.post<Aumento>('/productos/aumento', { ...aumento, aplicar: true });
        return { hechos: cantidad, rechazo: undefined };
      }
      // Deleting has its own route; any other body is a patch with just the changed field.
      return recorrer(cambian, ({ id, cuerpo }) =>
        cuerpo === 'borrar' ? api.post(`/productos/${id}/borrar`) : api.patch(`/productos/${id}`, cuerpo),
      );
    },
    {
      aviso: ({ hechos }) => `${borra ? 'Borraste' : 'Cambiaste'} ${cuantosProductos(hechos)}`,
      deshacer: true,
      pregunta: {
        titulo: `¿${boton}?`,
        texto: 'Para volver atrás hay que ir uno por uno.',
        boton,
        peligro: borra,
      },
      enFormulario: true,
      // A run may stop partway. With 20 to change and 12 done, the notice says that 8 were left
      // and gives the reason. The panel closes and the caller is told even then, because those 12
      // did change.
      alTerminar({ hechos, rechazo }) {
        if (rechazo)
          avisar(`Quedó sin cambiar: ${cuantosProductos(cambian.length - hechos)}`, {
            detalle: rechazo,
            falla: true,
          });
        alCerrar();
        alTerminar();
      },
    },
  );

  // The panel can't be closed while the change is running: `aplicar.ocupada` cuts the expression
  // short before `alCerrar` is reached.
  return (
    <Panel
      titulo={`Cambiar ${cuantosProductos(ids.length)}`}
      ancho={40}
      alCerrar={() => aplicar.ocupada || alCerrar()}
      enviar={{
        texto: boton,
        peligro: borra,
        // How many change is known but for those that follow their costs.
        deshabilitado: cambian.length === 0 || (aumento?.incluirCosto && vista.isLoading),
        ...aplicar,
      }}
      pie={aplicar.ocupada && <Progress flex={1} value={avance} aria-label="Avance" />}
    >
      <NativeSelect
        label="Qué querés hacer"
        data={Object.entries(opciones).map(([value, { titulo }]) => ({ value, label: titulo }))}
        value={elegida}
        onChange={({ currentTarget: { value } }) => esClaveDe(opciones, value) && setElegida(value)}
      />
      {campos}
      <AntesYDespues
        renglones={renglones && [...renglones, ...losQueVanConEllos({ siguen, porTamano })]}
        consulta={consulta}
        vacio={null}
        ancho={10}
      />
    </Panel>
  );
}

/**
 * One form for all the options except the percentage. Null or an empty text means not written yet,
 * and the matching change then does nothing.
 */
interface Escrito {
  precioCentavos: number | null;
  categoria: string;
  proveedor: string;
  marca: string;
  stockMinimo: number | null;
}

/**
 * Builds all the options on every render, whichever is chosen, because hooks can't be called
 * conditionally. `satisfies` checks each entry while keeping the literal keys, which the
 * selector's state uses as its type.
 */
function useOpciones() {
  const { decir } = useSesion();
  const { categorias, proveedores } = useCatalogos();
  // No supplier is given, so including the purchase price starts unticked.
  const porcentaje = usePorcentaje();
  const f = useFormulario<Escrito>({
    precioCentavos: null,
    categoria: '',
    proveedor: '',
    marca: '',
    stockMinimo: null,
  });
  const { precioCentavos, categoria, proveedor, marca, stockMinimo } = f.datos;
  // For a category or supplier, a name that matches the catalogue is used in the form
  // `nombreConocido` returns; otherwise the typed text goes with its spaces normalized.
  return {
    porcentaje: {
      titulo: 'Subir o bajar el precio un porcentaje',
      campos: porcentaje.campos,
      cambio: porPorcentaje(porcentaje.cambio),
    },
    precio: {
      titulo: 'Ponerles el mismo precio',
      campos: <CampoDinero label="Precio de venta" required {...f.campo('precioCentavos')} />,
      cambio: mismoPrecio(precioCentavos),
    },
    categoria: {
      titulo: decir('Cambiar {laCategoria}'),
      campos: (
        <CampoPorNombre
          label={enMayuscula(decir('{categoria}'))}
          required
          opciones={categorias}
          {...f.campo('categoria')}
        />
      ),
      cambio: mismoNombre(
        'categoria',
        nombreConocido(categoria, categorias) ?? normalizarEspacios(categoria),
      ),
    },
    proveedor: {
      titulo: 'Cambiar el proveedor',
      campos: <CampoPorNombre label="Proveedor" required opciones={proveedores} {...f.campo('proveedor')} />,
      cambio: mismoNombre(
        'proveedor',
        nombreConocido(proveedor, proveedores) ?? normalizarEspacios(proveedor),
      ),
    },
    marca: {
      titulo: 'Cambiar la marca',
      campos: <TextInput label="Marca" required maxLength={60} {...f.texto('marca')} />,
      cambio: mismoNombre('marca', normalizarEspacios(marca)),
    },
    minimo: {
      titulo: 'Cambiar el stock mínimo',
      campos: <CampoCantidad label="Stock mínimo" required {...f.campo('stockMinimo')} />,
      cambio: mismoMinimo(stockMinimo),
    },
    borrar: {
      titulo: 'Borrarlos',
      campos: <Text size="sm">Dejan de aparecer en la lista y en la caja. Después se pueden recuperar.</Text>,
      cambio: borrarlos,
    },
  } satisfies Record<string, { titulo: string; campos: ReactNode; cambio: Cambio }>;
}
