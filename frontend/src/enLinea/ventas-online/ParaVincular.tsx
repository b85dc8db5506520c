/*
 * Lets the user say which article each store listing is, or set it aside as not the shop's.
 * `ParaVincular` lists the listings and keeps the open one in its state; `Vincular` asks for the
 * article through `QueArticuloEs` and saves the answer. A single PUT serves both outcomes: a
 * variant's id links the listing and null sets it aside. `Vincular` needs only a few fields of a
 * listing, so it can also be used without the list.
 */
import { IconEyeOff, IconLink } from '@tabler/icons-react';
import { useState } from 'react';
import type { ParaVincular as Publicacion } from '#servidor/lib/enLinea/tiendas/publicaciones.ts';
import { formatearNumero } from '#shared/formato.ts';
import { MAXIMO_PARA_VINCULAR, NOMBRE_TIENDA } from '#shared/tiendas.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { decirTopeDeLista } from '@/nucleo/formato.ts';
import { decir } from '@/nucleo/sesion/sesion.ts';
import { QueArticuloEs } from './QueArticuloEs.tsx';

/** The listings that no code of the shop matched. */
export function ParaVincular({ alCerrar }: { alCerrar(): void }) {
  const [ignoradas, setIgnoradas] = useState(false);
  const [buscado, buscar] = useState('');
  const [abierta, abrir] = useState<Publicacion>();
  // The two tabs are two different queries: `todas` is sent only to see the ones set aside. The
  // filter below still separates them, so the tab stays right if an answer brings both kinds.
  const consulta = useConsulta<Publicacion[]>('/tiendas/para-vincular', ignoradas ? { todas: 1 } : {});
  // `Boolean` makes a null or missing mark equal to false, which a bare comparison would not. The
  // search also runs here, over what was loaded. For that reason the footer measures the list's
  // limit with the length of the answer and not of these rows: a search that leaves 3 must not
  // hide that the answer was cut.
  const filas = consulta.data?.filter(
    (p) => Boolean(p.ignorada) === ignoradas && coincide(buscado, p.nombre, p.sku),
  );
  return (
    <Panel
      titulo="Vincular publicaciones"
      subtitulo={decir('Su SKU no dice cuál de tus {productos} es cada una. Abrilas y elegilo.')}
      ancho={50}
      alCerrar={alCerrar}
    >
      <Lista
        nombre="Publicaciones"
        consulta={consulta}
        filas={filas}
        filtro={`${ignoradas} ${buscado}`}
        clave={(p) => p.id}
        columnas={COLUMNAS}
        alAbrir={abrir}
        barra={
          <>
            <Buscador valor={buscado} alCambiar={buscar} ayuda="Buscar por nombre o SKU" />
            <Filtros
              nombre="Mostrar"
              valor={ignoradas}
              alCambiar={setIgnoradas}
              opciones={[
                { valor: false, titulo: 'Para vincular' },
                { valor: true, titulo: 'No son nuestras' },
              ]}
            />
          </>
        }
        pie={
          filas && (
            <span>
              {formatearNumero(filas.length)} en la lista
              {decirTopeDeLista(consulta.data?.length, MAXIMO_PARA_VINCULAR)}
            </span>
          )
        }
        vacio={
          buscado ? (
            <SinHallazgos buscado={buscado} />
          ) : ignoradas ? (
            <Vacio
              icono={IconEyeOff}
              titulo="No apartaste ninguna"
              texto="Las que no son de tu stock quedan acá, y Torvelo no las toca."
            />
          ) : (
            <Vacio
              icono={IconLink}
              titulo="No queda ninguna para vincular"
              texto="Si publicaste algo recién, tocá «Leer ahora» en su tienda."
            />
          )
        }
      />
      {abierta && <Vincular publicacion={abierta} alCerrar={() => abrir(undefined)} />}
    </Panel>
  );
}

interface PropsVincular {
  /**
   * Five fields are required and the rest optional, so a caller that has no whole listing can
   * still open the dialog. `productoId` may then be undefined, and no size is offered.
   */
  publicacion: Pick<Publicacion, 'id' | 'tienda' | 'nombre' | 'sku' | 'ignorada'> & Partial<Publicacion>;
  alCerrar(): void;
}

/**
 * Links one listing. The same action goes whole to `QueArticuloEs`, which calls it with the chosen
 * variant's id, while the footer button calls it with null and needs no article chosen. Either way
 * the dialog closes when the action ends.
 */
export function Vincular({ publicacion, alCerrar }: PropsVincular) {
  const { id, tienda, nombre, sku, ignorada, productoId } = publicacion;
  const vincular = useAccion(
    (api, varianteId: number | null) => api.put(`/tiendas/publicaciones/${id}`, { varianteId }),
    {
      // Tells the two outcomes apart by the argument that was sent, not by the reply, so null must
      // keep meaning "not ours" here and in the request.
      aviso: (_, varianteId) =>
        `«${nombre}» ${varianteId === null ? 'pasó a «No son nuestras»' : 'quedó vinculada'}`,
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );
  // A listing already set aside does not get the button to set it aside again, but it can still be
  // linked, through the same request.
  return (
    <QueArticuloEs
      {...{ tienda, nombre, sku, productoId, alCerrar }}
      texto="Vincular"
      accion={vincular}
      pie={
        !ignorada && (
          <Boton
            variant="subtle"
            mr="auto"
            icono={IconEyeOff}
            tecla="F8"
            onClick={() => vincular.hacer(null)}
          >
            No es nuestra
          </Boton>
        )
      }
    />
  );
}

function queDiceSuSku({ sku, producto }: Publicacion): string {
  if (!sku) return 'Sin SKU';
  return producto ? `El SKU ${sku} es de todos los talles de ${producto}` : `SKU ${sku}`;
}

const COLUMNAS: Columna<Publicacion>[] = [
  {
    titulo: 'Publicación',
    celda: (p) => <Doble detalle={queDiceSuSku(p)}>{p.nombre}</Doble>,
  },
  { titulo: 'Tienda', ancho: 8, celda: (p) => NOMBRE_TIENDA[p.tienda] },
  {
    titulo: 'Stock',
    ancho: 4.5,
    numero: true,
    // Null leaves the cell blank, so that an unknown stock is not read as 0, which is written out.
    celda: (p) => (p.stock === null ? '' : formatearNumero(p.stock)),
  },
  { titulo: 'Precio', ancho: 8, numero: true, celda: (p) => <Dinero centavos={p.precioCentavos} /> },
];
