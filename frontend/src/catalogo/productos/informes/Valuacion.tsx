/*
 * Shows what the stock is worth at cost and at sale price, next to an export of the same figures.
 * One query feeds the whole screen: its answer goes to the totals, to the notice of what counts as
 * zero, and to one of two lists, by group or by single product. The filter above the list sets the
 * view, the view decides the grouping asked of the service, and another grouping is another query.
 * Amounts travel in centavos and become text only where they are drawn.
 */
import { Alert, Group, Progress } from '@mantine/core';
import { IconCoins } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { Agrupacion, Valuacion as Datos } from '#servidor/lib/catalogo/valuacion.ts';
import { enMayuscula, enPesos, formatearNumero } from '#shared/formato.ts';
import { decirStock } from '@/catalogo/articulos.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Exportar, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Cifra } from '@/nucleo/componentes/Cifras.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Cargado, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Columnas, Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { formatearPorcentaje } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/** Among millions, centavos are noise; the export has them. */
const IMPORTES: Columna<{ costoCentavos: number; ventaCentavos: number }>[] = [
  { titulo: 'Al costo', ancho: 9.5, numero: true, celda: (f) => enPesos(f.costoCentavos) },
  {
    titulo: 'A precio de venta',
    ancho: 9.5,
    numero: true,
    celda: (f) => enPesos(f.ventaCentavos),
  },
  {
    titulo: 'Ganancia posible',
    ancho: 9.5,
    numero: true,
    prescindible: true,
    // The difference is taken here, row by row, while the total comes from the service already
    // worked out as `gananciaCentavos`. These columns ask for just two fields, so groups and
    // single products can both use them.
    celda: (f) => enPesos(f.ventaCentavos - f.costoCentavos),
  },
];

/**
 * A single element for both lists: it takes nothing from the answer, so it can live outside the
 * components.
 */
const SIN_STOCK = (
  <Vacio
    icono={IconCoins}
    titulo="Todavía no hay stock para valuar"
    texto="Cargá cuánto hay y cuánto te costó, y acá vas a ver lo que vale."
  />
);

export default function Valuacion() {
  const { decir } = useSesion();
  const [vista, setVista] = useState<Agrupacion | 'mayores'>('categoria');
  // 'mayores' is a way of looking, not a grouping the service is asked for. It goes out as
  // 'categoria', so moving between those two views leaves the parameters as they were: the same
  // answer carries both `grupos` and `mayores`. The export gets this value too, and from 'mayores'
  // it comes out by category.
  const por = vista === 'mayores' ? 'categoria' : vista;
  const consulta = useConsulta<Datos>('/productos/valuacion', { por }, { conservar: true });
  return (
    <Pagina
      titulo="Valor del stock"
      volver="/productos"
      acciones={consulta.data && <Exportar camino="/productos/valuacion/exportar" parametros={{ por }} />}
    >
      <Cargado consulta={consulta}>
        {(datos) => (
          <>
            <Totales {...datos} />
            <Reparos {...datos} />

            <Filtros
              nombre="Mostrar"
              valor={vista}
              alCambiar={setVista}
              opciones={[
                { valor: 'categoria', titulo: decir('Por {categoria}') },
                { valor: 'proveedor', titulo: 'Por proveedor' },
                { valor: 'marca', titulo: 'Por marca' },
                { valor: 'mayores', titulo: 'Donde hay más plata' },
              ]}
            />

            {vista === 'mayores' ? <Mayores {...datos} /> : <Grupos {...datos} />}
          </>
        )}
      </Cargado>
    </Pagina>
  );
}

/**
 * `unidades` may be absent from the answer; the empty default then leaves just the three general
 * figures. When it comes, each currency adds a figure of its own, which is why `moneda` can be the
 * key.
 */
function Totales({ total, unidades = [] }: Datos) {
  const { decir } = useSesion();
  return (
    <Columnas>
      <Cifra titulo="Al costo" detalle={decir(`{Productos} con stock: ${formatearNumero(total.articulos)}`)}>
        {enPesos(total.costoCentavos)}
      </Cifra>
      <Cifra titulo="A precio de venta">{enPesos(total.ventaCentavos)}</Cifra>
      <Cifra titulo="Ganancia posible" color={total.gananciaCentavos < 0 ? 'red' : 'green'}>
        {enPesos(total.gananciaCentavos)}
      </Cifra>
      {unidades.map(({ moneda, cantidad, costoCentavos, ventaCentavos }) => {
        // Nothing is converted here: dollars go through the same formatter as pesos and only get
        // 'US' put straight before the text.
        const importe = (centavos: number) => (moneda === 'USD' ? 'US' : '') + enPesos(centavos);
        return (
          <Cifra
            key={moneda}
            titulo={`Unidades en ${moneda === 'USD' ? 'dólares' : 'pesos'}, al costo`}
            detalle={`${cantidad} en stock · ${importe(ventaCentavos)} a precio de venta`}
          >
            {importe(costoCentavos)}
          </Cifra>
        );
      })}
    </Columnas>
  );
}

/** What makes the figures less than true. */
function Reparos({ sinCosto, sinPrecio, negativos }: Datos) {
  // The three are counts, so their sum is zero only when each of them is. With 0, 3 and 0 the
  // notice appears and names just the 3 without a price.
  if (sinCosto + sinPrecio + negativos === 0) return null;
  return (
    <Alert color="orange" p="xs" role="note">
      <Group gap="0 1.25rem">
        <b>Cuentan como cero:</b>
        {sinCosto > 0 && <span>{formatearNumero(sinCosto)} sin costo</span>}
        {sinPrecio > 0 && (
          <Enlace a="/productos?filtro=sinPrecio" c="inherit">
            {formatearNumero(sinPrecio)} sin precio
          </Enlace>
        )}
        {negativos > 0 && <span>{formatearNumero(negativos)} con stock negativo</span>}
      </Group>
    </Alert>
  );
}

/**
 * The heading uses the `por` that came with the answer, not the view chosen on screen, so it names
 * the grouping these rows really have. Rows are keyed by name, which has to be unique within a
 * grouping.
 */
function Grupos({ por, grupos, total }: Datos) {
  const { decir } = useSesion();
  // A percentage of the total cost: 25000 centavos out of 100000 give 25. With a total of zero it
  // divides by 1 instead, so that 0 out of 0 is 0 and not NaN.
  const parte = (costoCentavos: number) => (100 * costoCentavos) / (total.costoCentavos || 1);
  return (
    <Lista<Datos['grupos'][number]>
      nombre="Valor por grupo"
      filas={grupos}
      filtro={por}
      clave={(g) => g.nombre}
      columnas={[
        {
          titulo: enMayuscula(por === 'categoria' ? decir('{categoria}') : por),
          celda: (g) => <b>{g.nombre}</b>,
        },
        { titulo: decir('{Productos}'), ancho: 6, numero: true, celda: (g) => formatearNumero(g.articulos) },
        ...IMPORTES,
        {
          titulo: 'Parte del costo',
          ancho: 11,
          numero: true,
          prescindible: true,
          // The fixed width of the figure keeps the bars equally long from row to row, whether it
          // reads 5 or 100.
          celda: (g) => (
            <Group gap="xs" wrap="nowrap">
              <Progress value={parte(g.costoCentavos)} flex={1} aria-label={g.nombre} />
              <span style={{ width: '2.75rem' }}>{formatearPorcentaje(parte(g.costoCentavos), 0)}</span>
            </Group>
          ),
        },
      ]}
      vacio={SIN_STOCK}
    />
  );
}

/**
 * Here a row is one product, so it is keyed by id and opens that product's page; the rows of
 * `Grupos` open nothing.
 */
function Mayores({ mayores }: Datos) {
  const { decir } = useSesion();
  const [, ir] = useLocation();
  return (
    <Lista<Datos['mayores'][number]>
      nombre="Donde hay más plata"
      filas={mayores}
      clave={(p) => p.id}
      columnas={[
        {
          titulo: decir('{Producto}'),
          celda: (p) => <Doble detalle={decirStock(p)}>{p.nombre}</Doble>,
        },
        ...IMPORTES,
      ]}
      alAbrir={(p) => ir(`/productos/${p.id}`)}
      vacio={SIN_STOCK}
    />
  );
}
