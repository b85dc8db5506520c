/*
 * Builds the main tab of a product sheet: headline figures, stock, the sections for special kinds
 * of goods, plain data, offers and codes. The product arrives complete and is passed down whole to
 * most parts, which leave themselves out or change their wording according to its fields. Modules
 * and price lists come from hooks, since they belong to the shop and not to the product.
 */
import { Group, Image, Stack, Text } from '@mantine/core';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { formatearDinero, texto } from '#shared/formato.ts';
import { etiquetaVariante } from '#shared/productos.ts';
import { useCatalogos } from '@/catalogo/catalogos.ts';
import { Cifra, Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { cuando, formatearCantidad, formatearPorcentaje, nombreUnidad } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Ofertas } from '../agregados.ts';
import { NOMBRES_DE_CODIGO } from '../codigos.ts';
import { useColorDelMargen } from '../ganancia.ts';
import { Seccion } from '../Seccion.tsx';
import { colorDelStock, Margen } from '../Senales.tsx';
import { Kit, Pack, Rollo, Suelto } from './Especiales.tsx';
import { Existencias } from './Existencias.tsx';

type Props = { producto: FichaProducto };

/**
 * A section appears when its slice of the product is present, so one product may show several.
 * Rolls also need the module for fractions and kits, and the stock section needs a product that
 * keeps stock of its own.
 */
export function Resumen({ producto }: Props) {
  const { pack, kit, rollo, suelto } = producto;
  const { tiene } = useSesion();
  return (
    <Stack>
      <Cifras producto={producto} />
      {producto.controlaStock && <Existencias producto={producto} />}
      {pack && <Pack pack={pack} />}
      {kit && <Kit kit={kit} />}
      {rollo && tiene('fracciones_kits') && <Rollo producto={producto} rollo={rollo} />}
      {suelto && <Suelto producto={producto} suelto={suelto} />}
      <Datos producto={producto} />
      <Ofertas productoId={producto.id} />
      <Codigos producto={producto} />
    </Stack>
  );
}

/**
 * Missing amounts are put into words: a price of 0 reads as having none, and a cost of 0 as a
 * purchase price still to be filled in. An outdated label takes the line under the price, ahead of
 * the unit.
 */
function Cifras({ producto: p }: Props) {
  const colorDe = useColorDelMargen();
  // False for goods sold by the piece, where naming the unit would add nothing.
  const por = p.unidad !== 'u' && `Por ${nombreUnidad(p.unidad)}`;
  return (
    <Group gap="sm" wrap="nowrap" align="stretch">
      {p.foto && <Image src={p.foto} alt="" w="6rem" h="6rem" flex="none" radius="lg" />}
      <Stack flex={1} gap={0}>
        <Columnas minimo={9}>
          <Cifra titulo="Precio" detalle={p.etiquetaDesactualizada ? 'La etiqueta quedó vieja' : por}>
            {p.precioCentavos > 0 ? formatearDinero(p.precioCentavos) : 'Sin precio'}
          </Cifra>
          <Stock producto={p} />
          <Cifra
            titulo="Ganancia"
            detalle={
              p.costoCentavos > 0
                ? `Te cuesta ${formatearDinero(p.costoCentavos)}`
                : 'Falta el precio de compra'
            }
          >
            <Margen producto={p} colorDe={colorDe} />
          </Cifra>
        </Columnas>
      </Stack>
    </Group>
  );
}

/**
 * The order of the cases matters. A kit comes first and shows how many can be put together,
 * whatever its controlaStock says. Next come products without stock of their own, where a pack
 * points to what it contains. Only the rest show a real amount, with the minimum when one above 0
 * is set.
 */
function Stock({ producto: p }: Props) {
  if (p.kit) {
    return (
      <Cifra titulo="Se pueden armar" detalle="Con el stock de hoy">
        {p.kit.disponibles}
      </Cifra>
    );
  }
  if (!p.controlaStock) {
    return (
      <Cifra titulo="Stock" detalle={p.pack ? 'Es el de lo que trae' : 'No lleva stock'}>
        —
      </Cifra>
    );
  }
  return (
    <Cifra
      titulo="Stock"
      color={colorDelStock(p)}
      detalle={p.stockMinimo > 0 && `Mínimo ${formatearCantidad(p.stockMinimo, p.unidad)}`}
    >
      {formatearCantidad(p.stock, p.unidad)}
    </Cifra>
  );
}

/**
 * Rows are drawn even for values that are absent, such as the supplier or a variant's price, and
 * Dato is left to deal with the empty content.
 */
function Datos({ producto: p }: Props) {
  // The main list is skipped because its price already heads the sheet. Another list without a
  // price for this product falls back to the general one: with 1000 in general and nothing for
  // list 2, that row shows 1000. A stored 0 is kept, since only a missing value falls back.
  const listas = useCatalogos().listas.filter((lista) => !lista.principal);
  return (
    <Seccion titulo="Datos">
      <div>
        {listas.map(({ id, nombre }) => (
          <Dato key={id} titulo={nombre}>
            <Dinero centavos={p.precios[id] ?? p.precioCentavos} />
          </Dato>
        ))}
        {p.variantes.map((v) => (
          <Dato key={v.id} titulo={etiquetaVariante('Precio', v.talle, v.color)}>
            {v.precioCentavos !== null && <Dinero centavos={v.precioCentavos} />}
          </Dato>
        ))}
        <Dato titulo="Proveedor">{p.proveedor}</Dato>
        {Object.entries(p.atributos).map(([nombre, valor]) => (
          <Dato key={nombre} titulo={nombre}>
            {texto(valor)}
          </Dato>
        ))}
        <Dato titulo="IVA">{formatearPorcentaje(p.ivaAlicuota)}</Dato>
        <Dato titulo="En la caja">{p.teclaRapida && 'Tiene tecla rápida'}</Dato>
        <Dato titulo="Último cambio">{cuando(p.actualizado)}</Dato>
      </div>
      {p.notas && <Text size="sm">{p.notas}</Text>}
    </Seccion>
  );
}

/**
 * Flattens the codes of all variants into one list, so a variant with two codes gives two rows. A
 * row is titled with the size and colour, or with the name of the code's type when the variant has
 * neither. The code itself is the row's key, so it has to be unique within the product.
 */
function Codigos({ producto }: Props) {
  const codigos = producto.variantes.flatMap(({ talle, color, codigos }) =>
    codigos.map(({ codigo, tipo }) => ({
      codigo,
      titulo: etiquetaVariante('', talle, color) || NOMBRES_DE_CODIGO[tipo],
    })),
  );
  // Leaves out the whole section, heading included, when no variant has a code.
  if (codigos.length === 0) return null;
  return (
    <Seccion titulo="Códigos">
      <div>
        {codigos.map(({ codigo, titulo }) => (
          <Dato key={codigo} titulo={titulo}>
            {codigo}
          </Dato>
        ))}
      </div>
    </Seccion>
  );
}
