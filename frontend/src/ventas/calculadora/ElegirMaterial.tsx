/*
 * Links a material of a calculated job to a product of the catalogue, in two steps. The list
 * searches products and works out how much of each the job takes and what it costs; choosing one
 * loads the article, asking for a size if needed, and `Contenido` then has the content per unit
 * confirmed. Only that second step calls `vincular`, so closing earlier leaves the material as it
 * was.
 */
import { Text } from '@mantine/core';
import { IconSearch } from '@tabler/icons-react';
import { useState } from 'react';
import type { ListaProductos } from '#servidor/lib/catalogo/productos/lista.ts';
import { formatearDinero } from '#shared/formato.ts';
import { totalRenglon } from '#shared/ventas.ts';
import { type Articulo, articuloLeido, decirStock } from '@/catalogo/articulos.ts';
import { preguntarTalle } from '@/catalogo/ElegirProducto.tsx';
import { leerElegido } from '@/catalogo/leer.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { avisarFalla } from '@/nucleo/componentes/Avisos.tsx';
import { Buscador } from '@/nucleo/componentes/Barra.tsx';
import { CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { formatearCantidad, nombreUnidad } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { contenidoDe, cuantoVender } from './calculo.ts';
import { compraDe, vincular } from './compra.ts';
import { conUnidad, type Material, SIMBOLOS } from './trabajos.ts';

interface Props {
  material: Material;
  alCerrar(): void;
}

/** Shows what the job would cost with each can or bag, since that is what the customer asks next. */
export function ElegirMaterial({ material, alCerrar }: Props) {
  const { decir } = useSesion();
  // The search opens with the material's own name, and the same text later goes along when the
  // chosen product is read.
  const [q, setQ] = useState(material.nombre);
  const [elegido, setElegido] = useState<Articulo | null>(null);
  const consulta = useConsulta<ListaProductos>('/productos', { q, limite: 50 }, { conservar: true });

  // When what was read does not settle on one article, the size is asked for. Leaving that
  // question without an answer gives null, which keeps the list on screen. Failures are not caught
  // here: the caller's `catch` reports them.
  async function elegir(id: number): Promise<void> {
    const leido = await leerElegido(id, q);
    setElegido(articuloLeido(leido) ?? (await preguntarTalle(leido.producto, { buscado: q })) ?? null);
  }

  // Has to stay below the hooks above, which React needs to run in the same order on each render.
  if (elegido) return <Contenido material={material} articulo={elegido} alCerrar={alCerrar} />;
  const filas = consulta.data?.productos.map((producto) => {
    // The content is worked out from the product's name and unit. When none is found `lleva` is
    // falsy too, and the row keeps its price but leaves both calculated columns without a figure.
    const trae = contenidoDe(material, producto.nombre, producto.unidad);
    return { ...producto, lleva: trae && cuantoVender(material, producto.unidad, trae) };
  });
  return (
    <Dialogo
      titulo={material.nombre}
      subtitulo={`Necesita ${conUnidad(material.cantidad, material.unidad)}`}
      ancho={42}
      alCerrar={alCerrar}
    >
      <Lista
        nombre={decir('{Productos}')}
        consulta={consulta}
        filas={filas}
        filtro={q}
        clave={(p) => p.id}
        barra={<Buscador valor={q} alCambiar={setQ} ayuda="Buscar por nombre o código" />}
        columnas={[
          {
            titulo: decir('{Producto}'),
            celda: (p) => (
              <Doble
                detalle={formatearDinero(p.precioCentavos) + (p.controlaStock ? ` · ${decirStock(p)}` : '')}
              >
                {p.nombre}
              </Doble>
            ),
          },
          {
            titulo: 'Lleva',
            ancho: 6,
            numero: true,
            celda: (p) => p.lleva && formatearCantidad(p.lleva, p.unidad),
          },
          {
            titulo: 'Le sale',
            ancho: 9,
            numero: true,
            // Charges the quantity to be sold, not the bare need: 3 cans at 12000 centavos show
            // 36000.
            celda: (p) => p.lleva && <Dinero centavos={totalRenglon(p.precioCentavos, p.lleva)} />,
          },
        ]}
        alAbrir={(p) => elegir(p.id).catch(avisarFalla)}
        altoMaximo={18}
        vacio={
          <Vacio icono={IconSearch} titulo="No hay nada con ese nombre" texto="Probá con otra palabra." />
        }
      />
    </Dialogo>
  );
}

/** A name may mislead, and a wrong content sells ten times too much: somebody always sees it first. */
function Contenido({ material, articulo, alCerrar }: Props & { articulo: Articulo }) {
  const { producto, variante, nombre } = articulo;
  // Only a starting value, worked out from the article's own name, so it may differ from the row
  // in the list. From here on the number typed by hand rules.
  const [trae, setTrae] = useState(contenidoDe(material, nombre, producto.unidad));
  // An empty or zero content gives no purchase, which disables the button and drops the cost from
  // the sentence below. It is recalculated on each render, so the quantity and the total follow
  // the field as it is typed.
  const compra = trae ? compraDe(material, articulo, trae) : undefined;
  // Saves the confirmed content together with product and variant, so that the link carries the
  // figure somebody saw and not the one worked out from the name.
  function usar(): void {
    if (trae) vincular(material, { productoId: producto.id, varianteId: variante.id, trae });
    alCerrar();
  }
  return (
    <Dialogo
      titulo={nombre}
      alCerrar={alCerrar}
      enviar={{ texto: 'Usar este', deshabilitado: !compra, hacer: usar }}
    >
      <CampoNumero
        label={`Cuánto trae cada ${nombreUnidad(producto.unidad)}`}
        required
        decimales={3}
        sufijo={SIMBOLOS[material.unidad]}
        valor={trae}
        alCambiar={setTrae}
      />
      <Text size="sm" role="status">
        Necesita {conUnidad(material.cantidad, material.unidad)}
        {compra &&
          `: lleva ${formatearCantidad(compra.cantidad, producto.unidad)}, por ${formatearDinero(compra.totalCentavos)}`}
        .
      </Text>
    </Dialogo>
  );
}
