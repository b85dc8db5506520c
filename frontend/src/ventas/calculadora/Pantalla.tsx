/*
 * Turns the measures of a job into a list of materials and, where an article is chosen, into a
 * sale. The job and its plan live in a cell outside the component: each edit writes there, and on
 * render the materials are worked out and joined with the chosen articles. Those rows feed the
 * list, the printed voucher and the sale. Opening a row brings up the picker for its material. The
 * choices are kept apart from the plan, so starting over blanks the measures but leaves the chosen
 * articles linked.
 */
import { Group, Text } from '@mantine/core';
import { IconCalculator, IconEraser, IconShoppingCart } from '@tabler/icons-react';
import { useState } from 'react';
import { llevarAVender } from '@/nucleo/alMostrador.ts';
import { celda, useCelda } from '@/nucleo/celda.ts';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton, QuitarFila } from '@/nucleo/componentes/Boton.tsx';
import { todoLegible } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { ConCostado } from '@/nucleo/componentes/ConCostado.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina, Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCantidad } from '@/nucleo/formato.ts';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { calcular, type Planteo, planteoInicial, superficieDe } from './calculo.ts';
import { type Compra, type Renglon, useRenglones, vincular } from './compra.ts';
import { ElegirMaterial } from './ElegirMaterial.tsx';
import { Medidas } from './Medidas.tsx';
import { comprobanteDe, totalDe } from './papel.tsx';
import { conUnidad, type Material, TRABAJOS, type Trabajo } from './trabajos.ts';

/** It waits while the person charges somebody else. */
const enCurso = celda({ trabajo: TRABAJOS.pintura, planteo: planteoInicial(TRABAJOS.pintura) });

/** The wall that was bricked is plastered and painted next: its measures stay. */
function cambiarTrabajo(trabajo: Trabajo): void {
  // Only the measures of the walls carry over. The option and the extra measures are positions in
  // the job's own lists: option 5 is a block among the bricks, but the tiles have only options 0
  // and 1.
  const { panos, aberturas } = enCurso.leer().planteo;
  // The kept measures come after the initial plan in the spread; before it, its blank stretch and
  // null openings would overwrite them.
  enCurso.poner({ trabajo, planteo: { ...planteoInicial(trabajo), panos, aberturas } });
}

export default function Pantalla() {
  const { puede } = useSesion();
  const { trabajo, planteo } = useCelda(enCurso);
  // Each call starts from the plan of this render, so changes that belong together have to go in a
  // single call: a second one in the same event would undo the first.
  const cambiar = (cambios: Partial<Planteo>) =>
    enCurso.poner({ trabajo, planteo: { ...planteo, ...cambios } });
  // The material whose article is being chosen; null keeps the picker closed.
  const [eligiendo, setEligiendo] = useState<Material | null>(null);
  // Worked out again on each render rather than stored, so amounts can't lag behind the plan. With
  // no surface, or with an extra measure empty or at 0, there are no rows: the list shows its hint
  // and the voucher isn't offered.
  const renglones = useRenglones(calcular(trabajo, planteo));
  // Rows without an article give an empty list and so vanish here. The total and the sale cover
  // only what was chosen, even when other materials still lack an article.
  const compras = renglones.flatMap((r) => r.compra ?? []);

  return (
    <Pagina
      titulo="Materiales"
      acciones={renglones.length > 0 && <Entregar comprobante={comprobanteDe(trabajo, planteo, renglones)} />}
    >
      <Filtros
        nombre="Trabajo"
        valor={trabajo}
        alCambiar={cambiarTrabajo}
        opciones={Object.values(TRABAJOS).map((valor) => ({ valor, titulo: valor.nombre }))}
      />
      <ConCostado
        alPrincipio
        costado={
          <Tarjeta>
            <Medidas trabajo={trabajo} planteo={planteo} cambiar={cambiar} />
            <Text size="xs" c="dimmed">
              {trabajo.consejo}
            </Text>
            <Boton size="xs" icono={IconEraser} onClick={() => cambiar(planteoInicial(trabajo))}>
              Empezar de nuevo
            </Boton>
          </Tarjeta>
        }
      >
        <Lista
          nombre="Materiales"
          filas={renglones}
          filtro={trabajo.nombre}
          clave={(r) => r.nombre}
          columnas={[
            {
              titulo: `Para ${conUnidad(superficieDe(planteo), 'm²')}`,
              // The amount includes the waste and the criterion beneath it doesn't: 20 m² of latex
              // at 10 m² per litre and two coats come to 4 L, and with 10 % waste the row asks for
              // 4.4 L.
              celda: (r) => (
                <Doble detalle={<span title={r.criterio}>{r.criterio}</span>}>
                  <b>{conUnidad(r.cantidad, r.unidad)}</b> · {r.nombre}
                </Doble>
              ),
            },
            { titulo: 'Qué le vendés', celda: (r) => <Elegido renglon={r} /> },
          ]}
          alAbrir={(r) => setEligiendo(r)}
          teclas={{ Delete: (r) => vincular(r, undefined) }}
          pie={
            <>
              <Text c="var(--mantine-color-text)" size="lg" fw={700}>
                {compras.length > 0 && <Dinero centavos={totalDe(compras)} />}
              </Text>
              {puede('ventas') && (
                <Boton
                  variant="filled"
                  icono={IconShoppingCart}
                  tecla="Alt+V"
                  disabled={compras.length === 0}
                  onClick={() => todoLegible(document.body) && vender(compras)}
                >
                  Llevar a la venta
                </Boton>
              )}
            </>
          }
          vacio={
            <Vacio
              icono={IconCalculator}
              titulo="Escribí las medidas"
              texto="Cargá cada pared o piso, y en «Aberturas» lo que suman las puertas y ventanas."
            />
          }
        />
      </ConCostado>
      {eligiendo && <ElegirMaterial material={eligiendo} alCerrar={() => setEligiendo(null)} />}
    </Pagina>
  );
}

/**
 * Hands over ids and amounts but no prices, so the totals shown on this screen don't travel with
 * the sale.
 */
function vender(compras: readonly Compra[]): void {
  llevarAVender(
    compras.map(({ articulo, cantidad }) => ({
      productoId: articulo.producto.id,
      varianteId: articulo.variante.id,
      cantidad,
    })),
  );
}

function Elegido({ renglon }: { renglon: Renglon }) {
  const { decir } = useSesion();
  // The prompt also appears while the chosen product is still loading, or when it or its variant
  // is no longer active, because the row has no purchase in those cases either.
  if (!renglon.compra) {
    return (
      <Text inherit c="indigo" fw={550}>
        {decir('Elegir el {producto}')}
      </Text>
    );
  }
  const { articulo, cantidad, totalCentavos } = renglon.compra;
  const { unidad, controlaStock } = articulo.producto;
  const { stock } = articulo.variante;
  // The stock is mentioned only for products that track it, and only when it falls short: with 3
  // left and 4 needed it says so, with 4 and 4 it doesn't. It is a notice and doesn't disable the
  // sale.
  const detalle = (
    <>
      <Dinero centavos={totalCentavos} />
      {controlaStock && stock < cantidad && (
        <Text span inherit c="orange">
          {' '}
          · Hay {formatearCantidad(stock, unidad)}
        </Text>
      )}
    </>
  );
  return (
    <Group gap={0} wrap="nowrap">
      <Text component="div" inherit flex={1} miw={0}>
        <Doble detalle={detalle}>
          {formatearCantidad(cantidad, unidad)} × {articulo.nombre}
        </Doble>
      </Text>
      <QuitarFila
        titulo={decir('Quitar el {producto}')}
        tabIndex={-1}
        onClick={() => vincular(renglon, undefined)}
      />
    </Group>
  );
}
