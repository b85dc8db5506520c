/*
 * Assembles the product list screen around one search object. The bar changes it, its parameters
 * go to the service and to the selection, and the answer comes back through the list and its foot.
 * Editing in the cell, marking, the code reader and the change of many at once hang from that same
 * list, and what each user gets of them depends on the session's permissions and functions.
 */
import { IconTrendingUp } from '@tabler/icons-react';
import { memo, useState } from 'react';
import { useLocation } from 'wouter';
import type { ResumenProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import type { ListaProductos } from '#servidor/lib/catalogo/productos/lista.ts';
import { CON_ETIQUETAS } from '#shared/funciones/grupos.ts';
import { buscarCodigo } from '@/catalogo/leer.ts';
import { direccion } from '@/nucleo/api/cliente.ts';
import { useTramo } from '@/nucleo/api/consultas.ts';
import { avisar, avisarFalla } from '@/nucleo/componentes/Avisos.tsx';
import { Boton, BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import { useAbrir } from '../direcciones.ts';
import { CambiarMarcados } from '../masivo/CambiarMarcados.tsx';
import { Barra } from './Barra.tsx';
import { type Busqueda, useBusqueda } from './busqueda.ts';
import { useColumnas } from './columnas.tsx';
import { useEnElLugar } from './EnElLugar.tsx';
import { MenuMas } from './MenuMas.tsx';
import { ConLosMarcados, Pie } from './Pie.tsx';
import { SinProductos } from './SinProductos.tsx';
import { useSeleccion } from './seleccion.ts';

export function Productos() {
  const { decir, puede, tiene, tituloDePantalla } = useSesion();
  const edita = puede('productos', 'editar');
  const abrir = useAbrir();
  const busqueda = useBusqueda();
  const { parametros, filtro, datos } = busqueda;
  // The answer may hold only a stretch of the list, with fewer products than `total`; `desde` and
  // `alVer` are passed on to `Lista` untouched.
  const { consulta, desde, alVer } = useTramo<ListaProductos>('/productos', parametros);
  const seleccion = useSeleccion(parametros);
  const enElLugar = useEnElLugar();
  const columnas = useColumnas(filtro, enElLugar);
  // The dialog is mounted only while this is true, so each opening starts afresh with the ids
  // marked by then.
  const [cambiando, setCambiando] = useState(false);

  // A known code opens its product. An unknown one starts a new product with the code filled in,
  // or just gives a notice to those who can't edit. `avisarFalla` is the second argument of
  // `then`, so it hears of a failed lookup and not of an error in the handler beside it.
  useLector((c) =>
    buscarCodigo(c).then(({ producto }) => {
      if (producto) abrir(producto.id);
      else if (edita) abrir('nuevo', { codigo: c });
      else avisar(`No encontramos el código ${c}.`, { falla: true });
    }, avisarFalla),
  );

  // With no order chosen, the list is presented as sorted by name, except for a text search or
  // 'vencenPronto', which don't come by name. Marking is open to those who can edit or have
  // labels, the two things the marked ones are for. A product still to be completed opens directly
  // in its form if the user can edit.
  return (
    <Pagina
      titulo={tituloDePantalla('productos')}
      acciones={
        seleccion.ids.size > 0 ? (
          <ConLosMarcados seleccion={seleccion} alCambiar={() => setCambiando(true)} />
        ) : (
          <Acciones />
        )
      }
    >
      <Lista
        nombre={decir('{Productos}')}
        barra={<Barra busqueda={busqueda} />}
        consulta={consulta}
        filas={consulta.data && enOrden(consulta.data, busqueda)}
        total={consulta.data?.total}
        desde={desde}
        alVer={alVer}
        filtro={direccion('', parametros)}
        clave={(p) => p.id}
        columnas={columnas}
        orden={
          datos.orden ??
          (parametros.q || filtro?.id === 'vencenPronto' ? undefined : { por: 'nombre', dir: 'asc' })
        }
        alOrdenar={(orden) => busqueda.cambiar({ orden })}
        seleccion={edita || tiene(...CON_ETIQUETAS) ? seleccion : undefined}
        alAbrir={(p) => abrir(p.paraCompletar && edita ? `${p.id}/editar` : p.id)}
        teclas={
          edita
            ? { F3: (p) => enElLugar.empezar(p, 'precioCentavos'), F4: (p) => enElLugar.empezar(p, 'stock') }
            : {}
        }
        pie={consulta.data && <Pie lista={consulta.data} busqueda={busqueda} />}
        vacio={<SinProductos busqueda={busqueda} />}
      />
      {cambiando && (
        <CambiarMarcados
          ids={[...seleccion.ids]}
          alCerrar={() => setCambiando(false)}
          alTerminar={seleccion.vaciar}
        />
      )}
    </Pagina>
  );
}

/**
 * It has no props, so with memo it isn't drawn again each time the search or the selection changes
 * the screen around it.
 */
const Acciones = memo(function Acciones() {
  const { puede, decir } = useSesion();
  const abrir = useAbrir();
  const [, ir] = useLocation();
  return (
    <>
      <MenuMas />
      {puede('productos', 'editar') && (
        <>
          <Boton icono={IconTrendingUp} onClick={() => ir('/productos/aumento')}>
            Aumentar precios
          </Boton>
          <BotonNuevo onClick={() => abrir('nuevo')}>{decir('Nuevo {producto}')}</BotonNuevo>
        </>
      )}
    </>
  );
});

/** What expires first comes first. The service has no such order, so it holds while the whole list is in hand. */
function enOrden({ productos, total }: ListaProductos, { filtro, datos }: Busqueda): ResumenProducto[] {
  // An order picked by the user wins. With 50 products in hand out of 120, sorting would put first
  // the earliest of those 50 and not of all, so they stay as they came.
  if (filtro?.id !== 'vencenPronto' || datos.orden || productos.length < total) return productos;
  // `toSorted` makes a new array and leaves the query's data as it was. Dates are compared as
  // text, and a missing one counts as empty and goes first.
  return productos.toSorted((a, b) => (a.proximoVencimiento ?? '').localeCompare(b.proximoVencimiento ?? ''));
}
