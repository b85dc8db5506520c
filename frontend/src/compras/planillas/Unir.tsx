/*
 * Asks for an article and a quantity and hands them to alUnir; saving is up to the caller.
 * Articles from the picker and from the suggestions both go through elegir, which may work the
 * quantity out again for the new choice. The state starts from the props only on mounting, so the
 * suggestions must be there by then. What is typed is kept in trae, while multiplicador is its
 * checked form, on which the unit cost, the suggested name and the sending depend.
 */
import { Stack, Text } from '@mantine/core';
import { IconHelp } from '@tabler/icons-react';
import { useRef, useState } from 'react';
import type { Articulo } from '#servidor/lib/compras/importacionCompras/catalogo.ts';
import type { ArticuloPosible } from '#servidor/lib/compras/listasProveedor/renglones.ts';
import { nombreSugerido } from '#shared/compras.ts';
import { formatearDinero } from '#shared/formato.ts';
import { cuantoTrae, esCodigoDeBarras, MULTIPLICADOR_MAXIMO, multiplicadorSugerido } from '#shared/listas.ts';
import type { Articulo as DelCatalogo } from '@/catalogo/articulos.ts';
import { ElegirArticulo } from '@/catalogo/ElegirProducto.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo, type Enviar } from '@/nucleo/componentes/Dialogo.tsx';
import { nombreUnidad } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/**
 * An id and a name are enough, since a row that was already tied brings little else; the unit and
 * the current cost are shown only if known.
 */
export type Elegido = Pick<Articulo, 'varianteId' | 'nombre'> & Partial<Articulo>;

export interface Union {
  articulo: Elegido;
  multiplicador: number;
}

/**
 * Flattens an article of the catalogue into the shape suggestions have, so that elegir can take
 * either.
 */
export const delCatalogo = ({ variante, producto, nombre, sinTalle }: DelCatalogo): Articulo => ({
  varianteId: variante.id,
  productoId: producto.id,
  nombre,
  unidad: producto.unidad,
  costoCentavos: producto.costoCentavos,
  precioCentavos: producto.precioCentavos,
  conVencimiento: producto.controlaVencimiento,
  sinTalle,
});

interface Props extends Pick<Enviar, 'ocupada' | 'error'> {
  /**
   * Its cost is for one of what the supplier sells, such as a whole box, not for one unit.
   */
  renglon: { descripcion: string; codigoBarras: string | null; costoCentavos: number };
  proveedor: string;
  articulo: Elegido | null;
  multiplicador: number;
  sugerencias: readonly ArticuloPosible[];
  avisoAlCargar?: string;
  /** It says a price, which is the same in every size. */
  sinTalle?: boolean;
  alUnir(union: Union): unknown;
  /**
   * Left out for a row that isn't tied, which also hides the button.
   */
  alSeparar?(): unknown;
  alCerrar(): void;
}

/** Which article a supplier's row is, and how many of it come in each. */
export function Unir({
  renglon,
  proveedor,
  sugerencias,
  alUnir,
  alSeparar,
  alCerrar,
  avisoAlCargar,
  sinTalle,
  ocupada,
  error,
  ...inicial
}: Props) {
  const { decir, elige, tiene } = useSesion();
  // Looks at the article the dialog was opened with, not the chosen one, so the suggestions stay
  // on show after picking one of them.
  const sinUnir = inicial.articulo === null;
  // Only an untied row starts with a guess; a tied one keeps its own article.
  const probable = sinUnir ? sugerencias.find((sugerencia) => sugerencia.probable) : undefined;
  const [articulo, setArticulo] = useState(probable ?? inicial.articulo);
  const [trae, setTrae] = useState<number | null>(() =>
    probable ? cuantoTrae(renglon, probable) : inicial.multiplicador,
  );
  const campoTrae = useRef<HTMLInputElement>(null);
  // Becomes null for an empty field, zero, a negative or anything above the maximum, so the checks
  // below need only ask whether it is there.
  const multiplicador = trae !== null && trae > 0 && trae <= MULTIPLICADOR_MAXIMO ? trae : null;

  // Its size and colour are no part of the name where an article has several.
  const [nombre = ''] = tiene('variantes') ? renglon.descripcion.split(' · ') : [renglon.descripcion];
  // A box at 24000 that brings 12 gives 2000 for each; at 10000 it gives 833, rounded to whole
  // cents. Without a valid quantity it divides by 1 and stays at the supplier's cost.
  const costoCentavos = Math.round(renglon.costoCentavos / (multiplicador ?? 1));

  function elegir(elegido: Articulo): void {
    setArticulo(elegido);
    // A quantity equal to what the description alone suggests is taken as untouched and worked out
    // again for this article. Any other figure stays.
    if (trae === multiplicadorSugerido(renglon.descripcion)) setTrae(cuantoTrae(renglon, elegido));
    campoTrae.current?.focus();
  }
  return (
    <Dialogo
      titulo={renglon.descripcion || 'Sin descripción'}
      subtitulo={`El proveedor lo cobra ${formatearDinero(renglon.costoCentavos)}`}
      ancho={36}
      alCerrar={alCerrar}
      enviar={{
        texto: 'Unir',
        ocupada,
        error,
        // Nothing is sent until there is both an article and a valid quantity.
        hacer: () => articulo && multiplicador && alUnir({ articulo, multiplicador }),
      }}
      pie={
        alSeparar && (
          <Boton variant="subtle" color="red" mr="auto" onClick={alSeparar}>
            Separar
          </Boton>
        )
      }
    >
      <ElegirArticulo
        label={decir('Qué {producto} es')}
        required
        conLector
        disabled={!elige('productos')}
        elegido={articulo?.nombre}
        avisoAlCargar={avisoAlCargar}
        sinTalle={sinTalle}
        yaSeSabe={{
          // Instead of the article that it is by now, another is meant.
          ...(sinUnir && {
            nombre: nombreSugerido(nombre, multiplicador ?? 1),
            codigo: esCodigoDeBarras(renglon.codigoBarras) ? renglon.codigoBarras : undefined,
          }),
          costoCentavos: costoCentavos || null,
          proveedor,
        }}
        alElegir={(elegido) => elegir(delCatalogo(elegido))}
      />
      {sinUnir && sugerencias.length > 0 && (
        <Stack gap="0.375rem" role="group" aria-label="Parecidos">
          <Text size="sm" fw={650} c="orange">
            ¿Será alguno de estos?
          </Text>
          {sugerencias.map((sugerencia, i) => (
            <Boton
              key={sugerencia.varianteId}
              icono={IconHelp}
              tecla={`Alt+${i + 1}`}
              styles={{ label: { flex: 1 } }}
              onClick={() => elegir(sugerencia)}
            >
              {sugerencia.nombre}
            </Boton>
          ))}
        </Stack>
      )}
      <CampoNumero
        ref={campoTrae}
        label="Cuánto trae cada uno"
        required
        description="Una caja de 12 trae 12; un rollo de 100 metros, 100."
        decimales={3}
        data-autofocus={probable !== undefined || !sinUnir || undefined}
        error={trae !== null && !multiplicador && 'Revisá cuántas unidades trae cada uno.'}
        valor={trae}
        alCambiar={setTrae}
      />
      {articulo && multiplicador && (
        <Text size="sm" role="status">
          Te cuesta <b>{formatearDinero(costoCentavos)}</b>
          {articulo.unidad && ` por ${nombreUnidad(articulo.unidad)}`}.
          {articulo.costoCentavos ? ` Hoy lo tenés a ${formatearDinero(articulo.costoCentavos)}.` : ''}
        </Text>
      )}
    </Dialogo>
  );
}
