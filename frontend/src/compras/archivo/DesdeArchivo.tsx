/*
 * Turns a supplier's file into a draft purchase in two steps, and the `enCurso` cell says which
 * one is on screen. While it is empty the page asks for the supplier and the file; a reading put
 * into it brings up the review, where rows are tied to articles of the catalog. Decisions are
 * written back to the cell beside the reading, which stays as it was read, and the rows are worked
 * out again from both. Going on checks the limit, asks about doubtful rows, passes the draft to
 * the purchase form and then empties the cell.
 */
import { Stack, Text } from '@mantine/core';
import { IconArrowRight } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { useLocation } from 'wouter';
import { MAXIMO_RENGLONES_COMPRA, totalComprado } from '#shared/compras.ts';
import { formatearDinero, formatearNumero } from '#shared/formato.ts';
import { LeerArchivo } from '@/archivos/asistente/LeerArchivo.tsx';
import { cambiar, celdaEnCurso } from '@/archivos/revision/enCurso.ts';
import { Modelo } from '@/archivos/revision/Modelo.tsx';
import { FaltaTalle } from '@/catalogo/ElegirProducto.tsx';
import { useCargarCompra } from '@/compras/carga/borrador.ts';
import { AL_CARGAR } from '@/compras/carga/renglones.ts';
import {
  EnSusPalabras,
  LEER,
  type Leido,
  Revision,
  recienLeido,
  SinRenglones,
  UnidoA,
} from '@/compras/planillas/DeProveedor.tsx';
import { delCatalogo, type Union, Unir } from '@/compras/planillas/Unir.tsx';
import { ElegirProveedor, useProveedores } from '@/compras/proveedores/ElegirProveedor.tsx';
import { useCelda } from '@/nucleo/celda.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Boton, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina, Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { confirmar } from '@/nucleo/componentes/preguntar.ts';
import { cantidadEnColumna } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { type ArchivoDeCompra, comoCompra, esDudoso, type Revisado, revisados } from './compra.ts';

/**
 * Declared outside the components, so a review half done is still there after leaving the page and
 * coming back. Setting it to null returns to the choice of a file.
 */
const enCurso = celdaEnCurso<ArchivoDeCompra>();
const ANALIZAR = '/compras/importar/analizar';
const TITULO = 'Compra desde un archivo';

/** A supplier's invoice, as a spreadsheet or a photo, on its way to the purchase form. */
export default function DesdeArchivo() {
  const archivo = useCelda(enCurso);
  return archivo ? <Revisar archivo={archivo} /> : <Elegir />;
}

/**
 * The supplier may still be null when the file is sent. A new reading starts with an empty
 * `aMano`, since decisions are kept by row number and those of another file would land on the
 * wrong rows.
 */
function Elegir() {
  const [, ir] = useLocation();
  const [proveedorId, setProveedorId] = useState<number | null>(null);
  return (
    <Pagina titulo={TITULO} volver="/compras">
      <Stack maw="48rem">
        <Tarjeta
          titulo="Cargala sin tipear"
          ayuda="Torvelo recuerda cómo escribe cada proveedor: su próximo archivo se reconoce solo."
        >
          <ElegirProveedor
            autoFocus
            ninguno="Elegí de quién es"
            valor={proveedorId}
            alCambiar={setProveedorId}
          />
          <LeerArchivo<Leido>
            texto="Elegir el archivo"
            estado="/compras/lectura"
            leer={LEER}
            analizar={ANALIZAR}
            datos={() => ({ proveedorId })}
            alLeer={(leido) => enCurso.poner({ ...recienLeido(leido), aMano: {} })}
            acciones={
              <>
                <Modelo camino="/compras/importar/plantilla" />
                <Boton size="xs" onClick={() => ir('/compras/nueva')}>
                  Cargarla a mano
                </Boton>
              </>
            }
          >
            La factura o el remito que te mandó el proveedor, con la cantidad y el precio de cada renglón.
          </LeerArchivo>
        </Tarjeta>
      </Stack>
    </Pagina>
  );
}

function Revisar({ archivo }: { archivo: ArchivoDeCompra }) {
  const { decir } = useSesion();
  const { leido, aMano, atrasado } = archivo;
  // Undefined while the suppliers load or when the reading has none; only the name is used, so the
  // review works without it.
  const proveedor = useProveedores().data?.find(({ id }) => id === leido.proveedorId);
  const cargarCompra = useCargarCompra();
  // The `omitidas` are kept apart from `renglones`, so for that view the list below gets an empty
  // array.
  const [ver, setVer] = useState<'todos' | 'sinUnir' | 'paraMirar' | 'omitidas'>('todos');
  const [abierto, setAbierto] = useState<Revisado | null>(null);
  // Worked out again after each decision, because that replaces the object in the cell, but not
  // when only the view or the open row changes.
  const renglones = useMemo(() => revisados(archivo), [archivo]);
  // `sinUnir` and `unidos` split the rows between them, while `paraMirar` cuts across both. Of 40
  // rows with 3 untied and 5 with a notice, one of these untied, the tabs say 40, 3 and 5.
  const sinUnir = renglones.filter((r) => !r.articulo);
  const paraMirar = renglones.filter((r) => r.aviso);
  const unidos = renglones.filter((r) => r.articulo);

  // Separating stores null instead of dropping the key, because `revisados` takes a missing key to
  // mean that the match found by the analysis stands. Without the null, a row separated by hand
  // would be tied again at once.
  function decidir({ fila }: Revisado, union: Union | null): void {
    cambiar(enCurso, { aMano: { ...aMano, [fila]: union } });
    setAbierto(null);
  }

  async function seguir(): Promise<void> {
    // Only tied rows count against the limit, as they are the ones that reach the purchase. This
    // comes before the question so that nobody confirms something that can't go on.
    if (unidos.length > MAXIMO_RENGLONES_COMPRA) {
      const detalle =
        'Dividí el archivo en partes. Si es una lista de precios, cargala en Listas de precios.';
      return avisar(`Una compra lleva hasta ${MAXIMO_RENGLONES_COMPRA} renglones.`, { detalle, falla: true });
    }
    // With 3 rows untied and 2 omitted, the question speaks of 5 that stay out.
    const afuera = sinUnir.length + leido.omitidas.length;
    const dudosos = renglones.filter(esDudoso).length;
    // Rows with a notice but no article are left out here because `afuera` already counts them.
    const conAviso = paraMirar.filter((r) => r.articulo).length;
    const reparos = [
      conAviso > 0 && `Con un importe o un descuento que no cierra: ${conAviso}. Los ves en "Para mirar".`,
      afuera > 0 &&
        `Sin unir o sin leer: ${afuera}. No entran en la compra; los podés agregar a mano en el paso que sigue.`,
      dudosos > 0 && `Con un costo muy distinto del que tenían: ${dudosos}. Fijate cuánto trae cada uno.`,
    ].filter(Boolean);
    const pregunta = { titulo: 'Hay renglones para mirar', texto: reparos.join(' '), boton: 'Seguir igual' };
    if (reparos.length > 0 && !(await confirmar(pregunta))) return;
    // The cell is emptied only once the form has taken the draft. If `cargarCompra` answers false,
    // the review stays with all its decisions.
    if (await cargarCompra(comoCompra(archivo))) enCurso.poner(null);
  }

  // The sum in the footer takes in untied rows too, so that it can be set against the total of the
  // voucher; rows whose unit cost is null can't be added and are skipped.
  return (
    <Revision
      titulo={TITULO}
      volver="/compras"
      proveedor={proveedor?.nombre}
      archivo={archivo}
      enCurso={enCurso}
      analizar={ANALIZAR}
      vistas={[
        { valor: 'todos', titulo: 'Todos', cuantos: renglones.length },
        { valor: 'sinUnir', titulo: 'Sin unir', cuantos: sinUnir.length },
        { valor: 'paraMirar', titulo: 'Para mirar', cuantos: paraMirar.length },
      ]}
      ver={ver}
      alVer={setVer}
      seguir={{
        children: 'Seguir',
        icono: IconArrowRight,
        disabled: unidos.length === 0 || atrasado,
        onClick: seguir,
      }}
    >
      {(barra) => (
        <>
          <Lista
            nombre="Renglones del archivo"
            conFoco
            barra={barra}
            // The next one to tie takes the place, under Enter, of the one that was tied.
            filas={{ todos: [...sinUnir, ...unidos], sinUnir, paraMirar, omitidas: [] }[ver]}
            filtro={ver}
            clave={(r) => r.fila}
            columnas={columnas(decir('Es tu {producto}'))}
            alAbrir={setAbierto}
            teclas={{ Delete: (r) => decidir(r, null) }}
            vacio={<SinRenglones leido={leido} />}
            pie={
              <>
                <span>
                  <Tecla leida>Enter</Tecla> une o corrige · <Tecla leida>Delete</Tecla> separa
                </span>
                <span>
                  Los renglones suman{' '}
                  <b>{formatearDinero(totalComprado(renglones.filter((r) => r.costoUnitario !== null)))}</b>
                  {leido.lectura?.totalCentavos != null &&
                    ` · El comprobante dice ${formatearDinero(leido.lectura.totalCentavos)}`}
                </span>
              </>
            }
          />
          {abierto && (
            <Unir
              renglon={abierto}
              proveedor={proveedor?.nombre ?? ''}
              articulo={abierto.articulo}
              multiplicador={abierto.multiplicador}
              sugerencias={abierto.sugerencias}
              alUnir={(union) => decidir(abierto, union)}
              alSeparar={abierto.articulo ? () => decidir(abierto, null) : undefined}
              avisoAlCargar={AL_CARGAR}
              alCerrar={() => setAbierto(null)}
            />
          )}
          {abierto?.faltaTalle && abierto.entero && (
            <FaltaTalle
              productoId={abierto.entero.productoId}
              buscado={abierto.descripcion}
              dicho={[abierto.talle, abierto.color].filter(Boolean).join(' ')}
              alElegir={(elegido) =>
                decidir(abierto, {
                  articulo: delCatalogo(elegido),
                  multiplicador: abierto.multiplicador,
                })
              }
            />
          )}
        </>
      )}
    </Revision>
  );
}

/**
 * The heading comes in as an argument because the shop's word for a product is read from the
 * session through a hook, which can't be called out here.
 */
const columnas = (tuyo: string): Columna<Revisado>[] => [
  {
    titulo: 'Dice el proveedor',
    celda: (r) => (
      <EnSusPalabras
        renglon={r}
        detalle={`${formatearNumero(r.cantidad)} × ${formatearDinero(r.costoCentavos)}`}
      />
    ),
  },
  {
    titulo: tuyo,
    celda: (r) => (
      <UnidoA
        nombre={r.articulo?.nombre}
        como={r.articulo?.como}
        sinTalle={r.faltaTalle ? r.entero?.nombre : undefined}
        diceTalle={r.base !== undefined}
        parecido={r.sugerencias[0]?.nombre}
      />
    ),
  },
  {
    titulo: 'Trae',
    ancho: 4.5,
    numero: true,
    // How many of the shop's units one of the supplier's brings. A row of 3 boxes at 1200000 each,
    // with 12 in a box, shows × 12 here, 36 in the next column and a unit cost of 100000 in the
    // last.
    celda: (r) => r.articulo && `× ${formatearNumero(r.multiplicador)}`,
  },
  {
    titulo: 'Entran',
    ancho: 5.5,
    numero: true,
    celda: (r) => r.articulo && <b>{cantidadEnColumna(r.unidades, r.articulo.unidad)}</b>,
  },
  { titulo: 'Costo', ancho: 9, numero: true, celda: (r) => r.articulo && <Costo renglon={r} /> },
];

/**
 * Shows the new unit cost with the current one below it, in red when `esDudoso` finds the change
 * too large.
 */
function Costo({ renglon }: { renglon: Revisado }) {
  const { articulo, costoUnitario } = renglon;
  // Compared with null and not by truthiness, since a cost of 0 is a real one: goods that came
  // free.
  if (costoUnitario === null) return <Doble detalle="El precio es del kilo">Falta</Doble>;
  // 0 stands for an article with no known cost, and then there is nothing to compare, so the old
  // cost is not shown.
  const actual = articulo?.costoCentavos ?? 0;
  const dudoso = esDudoso(renglon);
  const era = (
    <Text span inherit c={dudoso ? 'red' : undefined}>
      {dudoso ? 'Ojo: era' : 'Era'} {formatearDinero(actual)}
    </Text>
  );
  return (
    <Doble detalle={actual > 0 && actual !== costoUnitario && era}>{formatearDinero(costoUnitario)}</Doble>
  );
}
