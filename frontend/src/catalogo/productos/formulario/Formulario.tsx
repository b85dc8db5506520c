import { useRef, useState } from 'react';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { nombreConocido } from '@/catalogo/CampoPorNombre.tsx';
import { cuantosProductos, useCatalogos } from '@/catalogo/catalogos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { type Api, api as apiComun, ErrorApi } from '@/nucleo/api/cliente.ts';
import { avisarFalla } from '@/nucleo/componentes/Avisos.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { ANCHO_FICHA } from '@/nucleo/componentes/Ficha.tsx';
import { atarCampos, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { AGREGADOS, guardarAgregados } from '../agregados.ts';
import { codigoLeido } from '../codigos.ts';
import { useAbrir } from '../direcciones.ts';
import { useLoDejado } from './aMedias.ts';
import { type Borrador, borradorDe, datosDeAlta, datosDeCambio, elSiguiente, VACIO } from './borrador.ts';
import { Campos } from './Campos.tsx';

interface Alta {
  /** The one that was scanned and that no product has. */
  codigo?: string | null;
  /** What is known already, such as that a service has no stock. */
  inicial?: Partial<Borrador>;
  /** Over another screen, which goes on with the product. */
  desde?: { aviso: string; alCargar(producto: FichaProducto): void; alCerrar(): void };
}

export function NuevoProducto({ codigo = null, inicial, desde }: Alta) {
  const { decir, tiene } = useSesion();
  const abrir = useAbrir();
  const revisar = useRevisar();
  const [vacio] = useState<Borrador>(() => {
    const leido = codigo && codigoLeido(codigo, tiene('balanza'));
    const unidad = leido && leido.tipo === 'balanza' ? 'kg' : VACIO.unidad;
    return { ...VACIO, unidad, ...inicial, codigos: leido ? [leido] : [] };
  });
  const [borrador, setBorrador] = useState(vacio);
  const f = atarCampos(borrador, setBorrador);
  const aMedias = useLoDejado(`nuevo ${codigo ?? ''}${desde ? ' aparte' : ''}`, f, vacio);
  const [cargados, setCargados] = useState(0);
  const cerrar = desde?.alCerrar ?? (() => abrir());

  const seguir = useRef(false);

  const guardar = useAccion((api) => cargar(api, revisar(f.datos)), {
    aviso: ({ nombre }) => `Se cargó ${nombre}`,
    // The other screen goes on with it.
    deshacer: !desde,
    enFormulario: true,
    alTerminar(producto) {
      if (desde) return desde.alCargar(producto);
      if (!seguir.current) return abrir();
      // In its place: as a change it would leave what other areas added, such as the prices by size.
      setBorrador(elSiguiente(f.datos));
      setCargados(cargados + 1);
    },
  });
  function mandar(ySeguir: boolean): void {
    seguir.current = ySeguir;
    guardar.hacer();
  }

  return (
    <Panel
      key={cargados}
      titulo={decir('Nuevo {producto}')}
      subtitulo={
        cargados > 0
          ? `Ya cargaste ${cuantosProductos(cargados)}.`
          : (desde?.aviso ?? (codigo && `El código ${codigo} todavía no está cargado.`))
      }
      ancho={ANCHO_FICHA}
      alCerrar={cerrar}
      aMedias={aMedias}
      enviar={{
        texto: 'Guardar',
        ...guardar,
        hacer: () => mandar(false),
        tambien: desde
          ? undefined
          : { texto: 'Guardar y cargar otro', tecla: 'F2', hacer: () => mandar(true) },
      }}
    >
      <Campos f={f} antes={VACIO} />
    </Panel>
  );
}

async function cargar(api: Api, b: Borrador): Promise<FichaProducto> {
  const producto = await api.post<FichaProducto>('/productos', datosDeAlta(b));
  // The product stands by now: a form that stayed open would load it twice.
  // They go with it, so there is nothing else to undo.
  await guardarAgregados(apiComun, producto.id, b).catch(avisarFalla);
  return producto;
}

export function EditarProducto({ producto }: { producto: FichaProducto }) {
  const { decir } = useSesion();
  const abrir = useAbrir();
  const revisar = useRevisar();
  const antes = borradorDe(producto);
  const [completa] = useState(producto.paraCompletar === true);
  const f = useFormulario(antes, producto);
  const aMedias = useLoDejado(`cambio ${producto.id}`, f, antes);
  const volver = () => (completa ? abrir() : abrir(producto.id));

  const guardar = useAccion(
    async (api) => {
      const b = revisar(f.datos);
      await api.patch(`/productos/${producto.id}`, { ...datosDeCambio(b, antes), completado: true });
      await guardarAgregados(api, producto.id, b);
    },
    // No undo brings back the mark of a product to complete.
    {
      aviso: `Se guardó ${f.datos.nombre}`,
      deshacer: !completa && !AGREGADOS.some(({ sinVuelta }) => sinVuelta?.(f.datos)),
      enFormulario: true,
      alTerminar: volver,
    },
  );

  return (
    <Panel
      titulo={decir(completa ? 'Completar el {producto}' : 'Cambiar el {producto}')}
      subtitulo={completa && 'Se cargó al paso en la caja: revisá sus datos y decidí si lleva stock.'}
      ancho={ANCHO_FICHA}
      alCerrar={volver}
      aMedias={aMedias}
      enviar={{ texto: 'Guardar', ...guardar }}
    >
      <Campos f={f} antes={antes} producto={producto} />
    </Panel>
  );
}

/** The form as it is sent: it names the category and the supplier as the catalogue does. */
function useRevisar(): (b: Borrador) => Borrador {
  const { categorias, proveedores } = useCatalogos();
  return (b) => {
    // The service would take it for an ordinary product without stock.
    if (b.forma === 'kit' && b.kit.length === 0) throw new ErrorApi('Agregá lo que lleva el kit.');
    return {
      ...b,
      categoria: nombreConocido(b.categoria, categorias) ?? b.categoria,
      proveedor: nombreConocido(b.proveedor, proveedores) ?? b.proveedor,
    };
  };
}
