/*
 * Offers the typical articles of the shop's trade, one category at a time, and creates a product
 * for each that is given a price. The prices, kept by article name, are the only record of what
 * was chosen: the button's count and the load both come from them. Loading sends one request per
 * article and clears its price afterwards, so what remains typed is what is still to be loaded.
 * Articles that the catalogue already has show a badge instead of a field.
 */
import { Badge, Progress } from '@mantine/core';
import type { KeyboardEvent } from 'react';
import { useState } from 'react';
import type { ListaProductos } from '#servidor/lib/catalogo/productos/lista.ts';
import { normalizarBusqueda } from '#shared/formato.ts';
import { esRegistro } from '#shared/tablas.ts';
import { type ArticuloTipico, articulosTipicos } from '#shared/tipicos.ts';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { celdaGuardada, useEnCurso } from '@/nucleo/celda.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoDinero, todoLegible } from '@/nucleo/componentes/Campos.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Pagina, Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { pasarDeCampo } from '@/nucleo/teclado/campos.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import { useTanda } from './masivo/tanda.ts';
import clases from './Tipicos.module.css';

/**
 * Keyed by the article's name. A missing name and a null price mean the same: not chosen.
 */
type Precios = Readonly<Record<string, number | null>>;

/** What was typed and not loaded yet outlives a visit to the till. */
const enCurso = celdaGuardada<Precios>('precios-tipicos', {}, (leido): leido is Precios => esRegistro(leido));

/** A first catalogue in minutes: of what every shop of the trade sells, whatever is given a price is loaded. */
export default function Tipicos() {
  const { rubro, decir } = useSesion();
  const tipicos = articulosTipicos(rubro);
  // A Set keeps the order of first appearance, so the categories follow the order of the articles.
  // With no articles the list is empty and the chosen category below starts undefined.
  const categorias = [...new Set(tipicos.map((t) => t.categoria))];
  const [categoria, setCategoria] = useState(categorias[0]);
  const [precios, setPrecios] = useEnCurso(enCurso);
  // Takes the articles of every category and not just the one in view, so the button may count
  // more than the screen shows. The test is for a truthy value, which leaves out a price of 0
  // along with the empty ones.
  const elegidos = tipicos.filter((t) => precios[t.nombre]);
  // Builds on the latest prices and not on those of this render. The load calls it again and again
  // from one closure, and spreading the old object each time would bring back prices cleared a
  // moment before.
  const ponerPrecio = (nombre: string, precio: number | null) =>
    setPrecios((antes) => ({ ...antes, [nombre]: precio }));
  // A scan has no field to go to on this page, so it is answered with a message instead.
  useLector(() => avisar(decir('Los códigos se agregan después, en cada {producto}.'), { falla: true }));

  const { avance, recorrer } = useTanda();
  const cargar = useAccion(
    (api) =>
      recorrer(elegidos, async ({ nombre, categoria, unidad }) => {
        // The category travels by name, as categoriaNueva. The price comes from the render in
        // which the load began, so clearing the earlier ones doesn't disturb it.
        await api.post('/productos', {
          nombre,
          categoriaNueva: categoria,
          unidad,
          precioCentavos: precios[nombre],
        });
        // Reached only if the request succeeded. If the third of five is refused, the first two
        // are already cleared and a second attempt doesn't send them again.
        ponerPrecio(nombre, null);
      }),
    {
      aviso: ({ hechos }) => `Cargaste ${cuantosProductos(hechos)}`,
      // A run can load some articles and still end in a refusal, so the reason is shown apart from
      // the count of those done.
      alTerminar: ({ rechazo }) => rechazo && avisar(rechazo, { falla: true }),
    },
  );

  return (
    <Pagina
      titulo={decir('{Productos} típicos')}
      subtitulo="Poneles precio a los que vendés. Los demás no se cargan."
      volver="/productos"
      acciones={
        <Boton
          variant="filled"
          tecla="F9"
          disabled={elegidos.length === 0}
          loading={cargar.ocupada}
          onClick={() => todoLegible(document.body) && cargar.hacer()}
        >
          Cargar {cuantosProductos(elegidos.length)}
        </Boton>
      }
    >
      {cargar.ocupada && <Progress value={avance} aria-label="Avance" />}
      <Filtros
        nombre="Mostrar"
        valor={categoria}
        alCambiar={setCategoria}
        opciones={categorias.map((valor) => ({ valor, titulo: valor }))}
      />
      <Tarjeta>
        {tipicos.length === 0 && (
          <Vacio titulo={decir('No hay {productos} típicos para tu tipo de comercio')} />
        )}
        <div className={clases.estante}>
          {tipicos
            .filter((t) => t.categoria === categoria)
            .map((t) => (
              <Tipico
                key={t.nombre}
                tipico={t}
                precio={precios[t.nombre] ?? null}
                alCambiar={(p) => ponerPrecio(t.nombre, p)}
              />
            ))}
        </div>
      </Tarjeta>
    </Pagina>
  );
}

interface Props {
  tipico: ArticuloTipico;
  precio: number | null;
  alCambiar(precio: number | null): void;
}

function Tipico({ tipico: { nombre, unidad }, precio, alCambiar }: Props) {
  // Each article asks by itself whether the shop has it. Until the answer arrives cargado is
  // undefined, and the price field is shown.
  const parecidos = useConsulta<ListaProductos>('/productos', { q: nombre, limite: 5 }).data?.productos;
  // The search may also return products that merely resemble the name, so only an equal name
  // counts, after both sides are normalised in the same way.
  const cargado = parecidos?.some((p) => normalizarBusqueda(p.nombre) === normalizarBusqueda(nombre));
  const titulo = unidad === 'u' ? nombre : `${nombre}, por kilo`;
  return (
    <div className={clases.tipico}>
      {titulo}
      {cargado ? (
        <Badge color="green">Ya lo tenés</Badge>
      ) : (
        <CampoDinero aria-label={titulo} valor={precio} alCambiar={alCambiar} onKeyDown={alSiguiente} />
      )}
    </div>
  );
}

/** Enter goes on to the next price: they are typed with one hand on the number pad. */
function alSiguiente({ key, currentTarget }: KeyboardEvent<HTMLInputElement>): void {
  if (key === 'Enter') pasarDeCampo(currentTarget);
}
