/*
 * Runs the screen of one count, from the first pass of the scanner to the correction of the stock.
 * Scanned codes go straight to the count's queue, while an article picked from the search or the
 * list opens Cantidad, which writes to that same queue. The rows come from the `recuento` prop, so
 * a pass shows in them only when a newer one arrives; meanwhile the queue's pending number tells
 * that something is being saved. Without `seCuenta` the same list is drawn with nothing to change
 * it.
 */
import { Group, Text } from '@mantine/core';
import {
  IconBarcode,
  IconCamera,
  IconCheck,
  IconKeyboard,
  IconPrinter,
  IconTrash,
} from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { DetalleRecuento, ItemRecuento } from '#servidor/lib/catalogo/recuentos/ficha.ts';
import { formatearNumero } from '#shared/formato.ts';
import { diferenciaDe } from '#shared/recuentos.ts';
import type { Articulo } from '@/catalogo/articulos.ts';
import { ElegirArticulo } from '@/catalogo/ElegirProducto.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton, BotonIcono } from '@/nucleo/componentes/Boton.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { MenuDeAcciones } from '@/nucleo/componentes/MenuDeAcciones.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { cantidadEnColumna, cuando, formatearCantidad } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import { Aplicar } from './Aplicar.tsx';
import { Cantidad } from './Cantidad.tsx';
import { colaDe } from './cola.ts';
import { Afuera, AL_CARGAR, Diferencia, EstadoRecuento, Movido, Rechazadas } from './Marcas.tsx';
import { useImprimirHoja } from './papel.tsx';

/**
 * Each view pairs the test that lets a row in with what is shown when none passes. The keys are
 * also the values of the filter buttons, so a new view needs its option there too.
 */
const VISTAS = {
  contados: {
    // Null is not counted yet, while 0 is a count that found nothing and belongs here.
    entra: (i: ItemRecuento) => i.contado !== null,
    vacio: <Vacio icono={IconBarcode} titulo="Todavía no hay nada contado" />,
  },
  diferencias: {
    entra: (i: ItemRecuento) => diferenciaDe(i) !== 0,
    vacio: <Vacio icono={IconCheck} color="green" titulo="No hay diferencias" />,
  },
  sinContar: {
    entra: (i: ItemRecuento) => i.contado === null,
    vacio: <Vacio icono={IconCheck} color="green" titulo="No queda nada por contar" />,
  },
};

/** `seCuenta`: it is open, and this person may count. */
export function Conteo({ recuento, seCuenta }: { recuento: DetalleRecuento; seCuenta: boolean }) {
  const { decir } = useSesion();
  const { id, items, estado, contados, diferencias, sinContar } = recuento;
  const cola = colaDe(id);
  // Lets the correction be opened while the first pass is still being saved and the list has no
  // rows.
  const enCamino = useCelda(cola.pendientes);
  // Stays undefined until a person picks a view, so that the default can still follow the state of
  // the count.
  const [elegida, setVista] = useState<keyof typeof VISTAS>();
  // Holds the row as it was when opened, or one made by `comoItem` for an article picked from the
  // search.
  const [escribiendo, setEscribiendo] = useState<ItemRecuento | null>(null);
  const [aplicando, setAplicando] = useState(false);
  // With null in place of a handler, no scanned code reaches the queue of a count that this person
  // can't change.
  useLector(seCuenta ? (codigo) => cola.leer(codigo) : null);

  // The dialog would otherwise go on showing the amount from when it was opened. The current row
  // is looked up by `varianteId`, and an article that has no row yet is used as it came.
  const alDia = (item: ItemRecuento) => items.find((i) => i.varianteId === item.varianteId) ?? item;
  function quitar({ varianteId, nombre, contado }: ItemRecuento): void {
    // The Delete key works on uncounted rows too, and those have nothing to take off.
    if (contado === null) return;
    // The removal is queued right here, while the arguments are evaluated; what `quitar` returns
    // serves as the notice's undo.
    avisar(`${nombre} quedó sin contar`, { deshacer: cola.quitar(varianteId) });
  }

  // A discarded count is neither of these two: it loses the search, the filters and the columns
  // for the system's stock and the difference, and keeps what was counted.
  const abierto = estado === 'abierto';
  const seAplico = estado === 'aplicado';
  // An applied count with 4 differences opens on them; with none, or while still open, it opens on
  // what was counted.
  const vista = elegida ?? (seAplico && diferencias > 0 ? 'diferencias' : 'contados');
  // For the uncounted ones `items` may hold just the first few. The foot of the list compares
  // these rows with `sinContar` and sends the person to the search for the rest.
  const filas = items.filter(VISTAS[vista].entra);
  return (
    <Pagina
      titulo={recuento.nombre}
      subtitulo={
        <>
          <EstadoRecuento estado={estado} /> {cuando(recuento.cerrado ?? recuento.creado)}
        </>
      }
      volver="/recuento"
      acciones={
        seCuenta && (
          <>
            <MasOpciones id={id} />
            <Boton
              variant="filled"
              icono={IconCheck}
              tecla="F9"
              disabled={items.length + enCamino === 0}
              onClick={() => setAplicando(true)}
            >
              Corregir el stock
            </Boton>
          </>
        )
      }
    >
      {seCuenta && <Ultimo recuento={recuento} alEscribir={setEscribiendo} />}
      <Rechazadas cola={cola} />
      <Lista
        nombre={decir('{Productos} del control')}
        filas={filas}
        filtro={vista}
        clave={(i) => i.varianteId}
        barra={
          (abierto || seAplico) && (
            <>
              {seCuenta && (
                <ElegirArticulo
                  autoFocus
                  data-autofocus
                  flex="1 1 12rem"
                  alElegir={(a) => setEscribiendo(comoItem(a))}
                  avisoAlCargar={AL_CARGAR}
                />
              )}
              <Filtros
                nombre="Mostrar"
                valor={vista}
                alCambiar={setVista}
                opciones={[
                  { valor: 'contados', titulo: 'Contados', cuantos: contados },
                  { valor: 'diferencias', titulo: 'Con diferencia', cuantos: diferencias },
                  abierto && { valor: 'sinContar', titulo: 'Sin contar', cuantos: sinContar },
                ]}
              />
            </>
          )
        }
        columnas={[
          {
            titulo: decir('{Producto}'),
            celda: (i) => <Doble detalle={codigoYReservas(i)}>{i.nombre}</Doble>,
          },
          abierto && {
            titulo: 'En el sistema',
            ancho: 7,
            numero: true,
            // A dash instead of a figure for an article that only now starts to carry stock: a
            // number would suggest something to compare with.
            celda: (i) => (
              <Doble detalle={<Movido item={i} />}>
                {i.empieza ? '—' : cantidadEnColumna(i.sistema, i.unidad)}
              </Doble>
            ),
          },
          {
            titulo: 'Contado',
            ancho: 7,
            numero: true,
            // The test is against null and not for truth, so that a counted 0 is still written; an
            // uncounted row leaves the cell empty.
            celda: (i) =>
              i.contado !== null && (
                <Doble detalle={abierto && <Afuera item={i} />}>
                  <b>{cantidadEnColumna(i.contado, i.unidad)}</b>
                </Doble>
              ),
          },
          estado !== 'descartado' && {
            titulo: 'Diferencia',
            ancho: 9.5,
            celda: (i) => <Diferencia item={i} seCorrigio={seAplico} />,
          },
        ]}
        {...(seCuenta && { alAbrir: setEscribiendo, teclas: { Delete: quitar } })}
        pie={
          vista === 'sinContar' &&
          filas.length < sinContar &&
          `Los primeros ${filas.length} de ${formatearNumero(sinContar)}. A los demás buscalos por su nombre.`
        }
        vacio={VISTAS[vista].vacio}
      />
      {escribiendo && (
        <Cantidad
          item={alDia(escribiendo)}
          cola={cola}
          alQuitar={quitar}
          alCerrar={() => setEscribiendo(null)}
        />
      )}
      {aplicando && <Aplicar recuento={recuento} alCerrar={() => setAplicando(false)} />}
    </Pagina>
  );
}

/** Whoever counts the reserved ones too finds so many too many. */
const codigoYReservas = ({ codigo, apartados, unidad }: ItemRecuento) =>
  [codigo, apartados && `${formatearCantidad(apartados, unidad)} en reservas`].filter(Boolean).join(' · ');

/**
 * Gives an article from the search the shape of a row, so that Cantidad can open it like a listed
 * one. Its null `contado` makes it look uncounted, which holds only if it has no row; `alDia`
 * swaps it for the real one where there is.
 */
function comoItem({ producto, variante, nombre }: Articulo): ItemRecuento {
  const { id: productoId, unidad } = producto;
  return {
    varianteId: variante.id,
    productoId,
    nombre,
    unidad,
    codigo: null,
    sistema: variante.stock,
    contado: null,
    movido: 0,
    afuera: 0,
  };
}

/** The last pass, large enough to be read from the shelves. */
function Ultimo({
  recuento,
  alEscribir,
}: {
  recuento: DetalleRecuento;
  alEscribir(item: ItemRecuento): void;
}) {
  const { decir } = useSesion();
  // While passes are pending the first row may not be the article just scanned, so the F4 button
  // stays off until this is back at 0.
  const pendientes = useCelda(colaDe(recuento.id).pendientes);
  // Relies on the rows coming with the last counted one first. An empty list, or a first row
  // without a count, brings up the instructions instead.
  const [ultimo] = recuento.items;
  // False when nothing is pending, which lets the `||` below fall back to the usual text; with 3
  // on their way it reads "Guardando 3…".
  const guardando = pendientes > 0 && `Guardando ${pendientes}…`;
  return (
    <Group
      className="tarjeta"
      px="md"
      py="xs"
      mih="4rem"
      wrap="nowrap"
      role="status"
      aria-label="Último contado"
    >
      {ultimo && ultimo.contado !== null ? (
        <>
          <Text className="cifra" fz="2.25rem" fw={700} lh={1} c="indigo">
            {formatearCantidad(ultimo.contado, ultimo.unidad)}
          </Text>
          <Text component="div" flex={1} miw={0} size="lg" style={{ whiteSpace: 'nowrap' }}>
            <Doble detalle={guardando || 'Lo último que contaste'}>{ultimo.nombre}</Doble>
          </Text>
          <Boton tecla="F4" disabled={pendientes > 0} onClick={() => alEscribir(ultimo)}>
            Escribir cuánto hay
          </Boton>
        </>
      ) : (
        <>
          <IconBarcode size="2rem" aria-hidden />
          <Doble
            detalle={guardando || 'Cada pasada suma uno. Lo que no tiene código, buscalo por su nombre.'}
          >
            {decir('Pasá el lector por cada {producto}')}
          </Doble>
        </>
      )}
    </Group>
  );
}

function MasOpciones({ id }: { id: number }) {
  // Reading a photo of the sheet is offered under the same permission as reading invoices.
  const conFoto = useSesion().tiene('lectura_facturas');
  const [, ir] = useLocation();
  const imprimirHoja = useImprimirHoja(id);
  // The question comes before the request, since the counted amounts can't be applied afterwards.
  // Once done it leaves for the list of counts.
  const descartar = useAccion((api) => api.post(`/recuentos/${id}/descartar`), {
    pregunta: {
      titulo: '¿Descartar este control?',
      texto: 'El stock queda como está, y lo contado ya no se va a poder aplicar.',
      boton: 'Descartar',
      peligro: true,
    },
    aviso: 'Control descartado',
    alTerminar: () => ir('/recuento'),
  });
  // Without the permission the photo entry is a plain false, which the filter takes out so that
  // the menu gets real options only.
  const opciones = [
    { texto: 'Imprimir la hoja para contar', icono: IconPrinter, hacer: imprimirHoja.hacer },
    { texto: 'Pasar lo anotado en la hoja', icono: IconKeyboard, hacer: () => ir(`/recuento/${id}/hoja`) },
    conFoto && {
      texto: 'Leer una foto de la hoja',
      icono: IconCamera,
      hacer: () => ir(`/recuento/${id}/foto`),
    },
  ].filter((opcion) => opcion !== false);
  return (
    <>
      <MenuDeAcciones titulo="En papel" ocupado={imprimirHoja.ocupada} opciones={opciones} />
      <BotonIcono
        icono={IconTrash}
        titulo="Descartar el control"
        size="lg"
        variant="default"
        onClick={() => descartar.hacer()}
      />
    </>
  );
}
