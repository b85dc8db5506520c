/*
 * Lets a person decide which cost changes of a supplier's list to take, and at what selling price,
 * and applies them together. Each row is built from the service's change, the proposal for the
 * chosen price policy and what was decided by hand, in that order. The decisions live in a stored
 * cell under the list's id and date, so they survive leaving the page, and are dropped once
 * applied. Marking rows and the `Ajustar` dialog both write through `elegir`.
 */
import { Checkbox, NativeSelect, Text } from '@mantine/core';
import { IconCheck, IconCircleCheck } from '@tabler/icons-react';
import { useDeferredValue, useMemo, useState } from 'react';
import { useLocation } from 'wouter';
import type { aplicarLista, CambioDeCosto } from '#servidor/lib/compras/listasProveedor/aplicar.ts';
import type { ResumenLista } from '#servidor/lib/compras/listasProveedor/listas.ts';
import { subaDelCosto } from '#shared/compras.ts';
import { formatearDinero, formatearNumero } from '#shared/formato.ts';
import { cambiaDeMas } from '#shared/redondeos.ts';
import { esClaveDe, esRegistro } from '#shared/tablas.ts';
import { confirmarSiSonMuchos } from '@/archivos/revision/enCurso.ts';
import { CambianDeMas } from '@/catalogo/CambianDeMas.tsx';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import { tipoAPerdida } from '@/catalogo/productos/ganancia.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { celdaGuardada, useEnCurso } from '@/nucleo/celda.ts';
import { Buscador, coincide } from '@/nucleo/componentes/Barra.tsx';
import { Boton, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { opcionesDe, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { CON_LOS_PRECIOS, type ConLosPrecios, cambiaAlgo, type Eleccion, proponer } from './eleccion.ts';
import { Variacion } from './Variacion.tsx';

/**
 * One object holds both the change and the choice made on it, which is why functions that take the
 * two receive the row twice.
 */
type Fila = CambioDeCosto & Eleccion;

/**
 * A mark isn't enough: a marked row whose choice ends up changing neither cost nor price is left
 * out of the count and of what is sent.
 */
const seAplica = (fila: Fila) => fila.marcado && cambiaAlgo(fila, fila);

/** As it is proposed. What the supplier suggests, or somebody typed, follows no cost. */
const siguioDeMas = (f: Fila) =>
  f.precioCentavos !== f.precioActualCentavos &&
  f.precioCentavos === f.precioSugeridoCentavos &&
  f.precioListaCentavos === null &&
  cambiaDeMas(f.precioActualCentavos, f.precioCentavos, subaDelCosto(f));

interface Decision {
  conLosPrecios: ConLosPrecios;
  /** By product. */
  aMano: Readonly<Record<number, Partial<Eleccion>>>;
}

/**
 * A single shared object on purpose: its `aMano` is the same reference on every render, so the
 * memoized rows aren't rebuilt while nothing has been decided.
 */
const SIN_DECIDIR: Decision = { conLosPrecios: 'subir', aMano: {} };

/**
 * Keyed by list id and date together, as `cual` builds it below.
 */
type Decisiones = Readonly<Record<string, Decision>>;

/** What was decided of each list and not applied yet outlives a visit to the till. */
const enCurso = celdaGuardada<Decisiones>('cambios-de-costo', {}, (leido): leido is Decisiones =>
  esRegistro(leido),
);

export function Cambios({ lista }: { lista: ResumenLista }) {
  const { decir, puede } = useSesion();
  const [, ir] = useLocation();
  const camino = `/listas/${lista.proveedorId}`;
  // Applying writes both to the list and to products, so it takes both rights. Without them the
  // page still shows the changes, but with no marks, no dialog and no button.
  const aplica = puede('listas_proveedor', 'editar') && puede('productos', 'editar');
  const consulta = useConsulta<CambioDeCosto[]>(`${camino}/cambios`);
  // Another list of the same supplier is another decision.
  const cual = `${lista.listaId} ${lista.fecha}`;
  const [decisiones, setDecisiones] = useEnCurso(enCurso);
  // Until something is decided for this list, the prices follow the 'subir' policy with nothing by
  // hand.
  const { conLosPrecios, aMano } = decisiones[cual] ?? SIN_DECIDIR;
  const decidir = (cambios: Partial<Decision>) =>
    setDecisiones((antes) => ({ ...antes, [cual]: { ...(antes[cual] ?? SIN_DECIDIR), ...cambios } }));
  // A copy of the row as it was on opening. The dialog starts from it and hands back just the
  // choice.
  const [abierta, setAbierta] = useState<Fila | null>(null);
  const [buscado, setBuscado] = useState('');
  // Filtering uses a deferred copy of the text so that typing stays fluid on long lists. While the
  // two differ, the list is told that it is behind.
  const filtro = useDeferredValue(buscado);

  // Later spreads win. If the policy proposes 12000 and the person set 11500, the row has 11500,
  // and switching the policy proposes the rest again without touching it. Fields not decided by
  // hand, such as the mark, still come from the proposal.
  const todas = useMemo(
    () => consulta.data?.map((c): Fila => ({ ...c, ...proponer(c, conLosPrecios), ...aMano[c.productoId] })),
    [consulta.data, conLosPrecios, aMano],
  );
  const filas = useMemo(
    () => (filtro ? todas?.filter((f) => coincide(filtro, f.nombre)) : todas),
    [todas, filtro],
  );
  // Taken from `todas` and not from `filas`: marked rows that the search hides are still counted
  // and applied.
  const elegidas = todas?.filter(seAplica) ?? [];

  // Merges `cambios` into what each row already had by hand, so unmarking a product doesn't lose
  // the price typed for it. Products outside `cuales` keep their entries.
  function elegir(cuales: readonly Fila[], cambios: Partial<Eleccion>): void {
    const nuevas = cuales.map(({ productoId: id }) => [id, { ...aMano[id], ...cambios }]);
    decidir({ aMano: { ...aMano, ...Object.fromEntries(nuevas) } });
  }
  // Sends the marked rows with the `costo` flag and not the cost itself. The price goes just when
  // it differs from the current one: a row at 15000 that stays at 15000 travels without it.
  const aplicar = useAccion(
    (api) =>
      api.post<ReturnType<typeof aplicarLista>>(`${camino}/aplicar`, {
        elegidos: elegidas.map(({ productoId, costo, precioCentavos, precioActualCentavos }) => ({
          productoId,
          costo,
          // Sent back as it was shown, it would write over a price that somebody changed meanwhile.
          ...(precioCentavos !== precioActualCentavos && { precioCentavos }),
        })),
      }),
    {
      // The counts are those that the service answers with, since a row may change the cost, the
      // price or both.
      aviso: ({ costos, precios }) =>
        `Actualizaste ${formatearCuantos(costos, 'costo')} y ${formatearCuantos(precios, 'precio')}`,
      deshacer: true,
      pregunta: {
        titulo: `¿Actualizar ${cuantosProductos(elegidas.length)}?`,
        texto: 'Para volver atrás vas a tener que pedírselo al dueño.',
        boton: 'Actualizar',
      },
      alTerminar() {
        // Drops the decision of this list and keeps those of the others. Left behind, it would
        // come back over the rows on the next visit.
        setDecisiones(({ [cual]: _hecha, ...otras }) => otras);
        ir(camino);
      },
    },
  );

  const columnas: Columna<Fila>[] = [
    {
      titulo: decir('{Producto}'),
      celda: (f) => (
        <Doble entero detalle={<Reparo fila={f} />}>
          {f.nombre}
        </Doble>
      ),
    },
    {
      titulo: 'Costo',
      ancho: 12,
      numero: true,
      // When the new cost isn't taken, both sides get the current one, so the column shows what
      // will really happen and not what the list says.
      celda: (f) => (
        <Variacion
          antes={f.costoActualCentavos}
          ahora={f.costo ? f.costoNuevoCentavos : f.costoActualCentavos}
        />
      ),
    },
    {
      titulo: 'Precio de venta',
      ancho: 12,
      numero: true,
      celda: (f) => <Variacion antes={f.precioActualCentavos} ahora={f.precioCentavos} />,
    },
  ];
  // The button waits while the changes are being fetched, because the rows it would send may be
  // about to be replaced. `aplicar` runs only if the confirmation for large numbers comes back
  // true.
  return (
    <Pagina
      titulo="Cambios de costo"
      subtitulo={lista.proveedor}
      volver={camino}
      acciones={
        aplica && (
          <Boton
            variant="filled"
            icono={IconCheck}
            tecla="F9"
            disabled={elegidas.length === 0 || consulta.isFetching}
            loading={aplicar.ocupada}
            onClick={async () =>
              (await confirmarSiSonMuchos(elegidas.length, 'costo', 'Actualizar')) && aplicar.hacer()
            }
          >
            Actualizar {cuantosProductos(elegidas.length)}
          </Boton>
        )
      }
    >
      <Lista
        nombre="Cambios de costo"
        consulta={consulta}
        atrasada={filtro !== buscado}
        filas={filas}
        filtro={filtro}
        clave={(f) => f.productoId}
        columnas={columnas}
        alAbrir={aplica ? setAbierta : undefined}
        seleccion={
          aplica
            ? {
                // A row where nothing would change can't be marked. To include it, the person
                // first opens it and alters the cost or the price.
                admite: (f) => cambiaAlgo(f, f),
                marcada: seAplica,
                marcar: (cuales, marcado) => elegir(cuales, { marcado }),
              }
            : undefined
        }
        barra={
          <>
            <Buscador valor={buscado} alCambiar={setBuscado} ayuda={decir('Buscar un {producto}')} />
            <NativeSelect
              aria-label="Qué hacer con los precios de venta"
              data={opcionesDe(CON_LOS_PRECIOS)}
              value={conLosPrecios}
              onChange={({ currentTarget: { value } }) =>
                esClaveDe(CON_LOS_PRECIOS, value) && decidir({ conLosPrecios: value })
              }
            />
          </>
        }
        pie={
          aplica && (
            <>
              <span>
                Marcados: {formatearNumero(elegidas.length)} de {formatearNumero(todas?.length ?? 0)}
              </span>
              <CambianDeMas cuantos={elegidas.filter(siguioDeMas).length} que="su costo" />
              <span>
                <Tecla leida>Insert</Tecla> marca · <Tecla leida>Enter</Tecla> cambia el precio
              </span>
            </>
          )
        }
        vacio={
          filtro ? (
            <SinHallazgos buscado={filtro} />
          ) : (
            <Vacio
              icono={IconCircleCheck}
              color="green"
              titulo="Esta lista no cambia ningún costo"
              texto={decir('Sólo cuentan los renglones que están unidos a tus {productos}.')}
            />
          )
        }
      />
      {abierta && (
        <Ajustar
          fila={abierta}
          alAjustar={(cambios) => elegir([abierta], { ...cambios, marcado: true })}
          alCerrar={() => setAbierta(null)}
        />
      )}
    </Pagina>
  );
}

/**
 * Gives the line under the product's name: the most serious warning, or else a milder remark, or
 * nothing.
 */
function Reparo({ fila }: { fila: Fila }) {
  // The cost that the product will have after applying, so the warnings follow the choice. With a
  // current cost of 10000, a new one of 12000 and a price of 11000, there is a loss if the new
  // cost is taken and none if it isn't.
  const costo = fila.costo ? fila.costoNuevoCentavos : fila.costoActualCentavos;
  // The first that holds is the one shown, so the order is the priority. A price of 0 is also
  // below the cost, and has to be checked earlier to say that it is missing instead of speaking of
  // a loss.
  const grave =
    (fila.dudoso && 'Cambia demasiado: revisá cuántos trae') ||
    (fila.precioCentavos === 0 && 'Falta ponerle el precio de venta') ||
    (fila.precioCentavos < costo && 'Lo venderías a pérdida') ||
    tipoAPerdida(fila.menorPorTipo, costo);
  // With no warning and the usual supplier, what remains to tell is the price that the supplier
  // suggests. Without one this returns false, which React renders as nothing.
  if (!grave && fila.esSuProveedor) {
    return (
      fila.precioListaCentavos !== null && `El proveedor sugiere ${formatearDinero(fila.precioListaCentavos)}`
    );
  }
  // Red is for warnings, orange for a product bought from someone else. When both apply, the
  // warning takes the line.
  return (
    <Text span inherit c={grave ? 'red' : 'orange'}>
      {grave || 'Se lo comprás a otro proveedor'}
    </Text>
  );
}

interface PropsAjustar {
  fila: Fila;
  /**
   * The mark is left to the caller, which sets it to true: adjusting a row also chooses it.
   */
  alAjustar(cambios: Omit<Eleccion, 'marcado'>): void;
  alCerrar(): void;
}

function Ajustar({ fila, alAjustar, alCerrar }: PropsAjustar) {
  // A price of 0 means that there is none yet, so it becomes null and the field opens blank
  // instead of showing a zero.
  const f = useFormulario({ costo: fila.costo, precioCentavos: fila.precioCentavos || null });
  const { costo, precioCentavos } = f.datos;
  function ajustar(): void {
    // A blank or zero price hands nothing over, so the row keeps the choice it had, and the dialog
    // closes either way.
    if (precioCentavos) alAjustar({ costo, precioCentavos });
    alCerrar();
  }
  return (
    <Dialogo titulo={fila.nombre} alCerrar={alCerrar} enviar={{ texto: 'Marcar', hacer: ajustar }}>
      <CampoDinero
        label="Precio de venta"
        required
        description={`Hoy está a ${formatearDinero(fila.precioActualCentavos)}. Sugerido: ${formatearDinero(fila.precioSugeridoCentavos)}.`}
        {...f.campo('precioCentavos')}
      />
      <Checkbox
        label={`Tomar el costo de la lista: ${formatearDinero(fila.costoNuevoCentavos)}`}
        {...f.marca('costo')}
      />
    </Dialogo>
  );
}
