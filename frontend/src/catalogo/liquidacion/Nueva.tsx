/*
 * Prepares a new clearance, either by age, with tiers of days and discounts, or with products
 * picked by hand, and starts it. Everything typed lives in one stored draft that the fields, the
 * hand-picked list and the preview read from. By age, the service works out which prices would go
 * down; by hand, `useElegidos` does it here. Both ways end in `bajan`, which enables the button
 * and words the question. Starting or discarding puts the draft back to `INICIAL`.
 */
import { Text, TextInput } from '@mantine/core';
import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { useLocation } from 'wouter';
import type { Liquidacion, VistaLiquidacion } from '#servidor/lib/catalogo/liquidacion.ts';
import { REDONDEOS_LIQUIDACION } from '#shared/liquidacion.ts';
import type { Redondeo } from '#shared/redondeos.ts';
import { esRegistro } from '#shared/tablas.ts';
import { CampoCategoria } from '@/catalogo/CamposCatalogo.tsx';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import { CampoRedondeo } from '@/catalogo/Redondeo.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { celdaGuardada, useEnCurso } from '@/nucleo/celda.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoFecha, todoLegible } from '@/nucleo/componentes/Campos.tsx';
import { ConCostado } from '@/nucleo/componentes/ConCostado.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { Rechazo, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { atarCampos } from '@/nucleo/componentes/formulario.ts';
import { Pagina, Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { confirmar } from '@/nucleo/componentes/preguntar.ts';
import { SALIR_SIN_GUARDAR } from '@/nucleo/componentes/salida.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { CampoDescuento } from './CampoDescuento.tsx';
import { type AMano, Elegidos, NADA_ELEGIDO, useElegidos } from './Elegidos.tsx';
import { Ejemplos, Tramos } from './PorAntiguedad.tsx';
import { estaCompleto, TRAMOS_INICIALES, type TramoEscrito } from './tramos.ts';

/**
 * Holds the data of both ways at once, so switching `tipo` back and forth loses neither the tiers
 * nor the picks.
 */
interface Datos extends AMano {
  tipo: Liquidacion['tipo'];
  tramos: readonly TramoEscrito[];
  categoriaId: number | null;
  redondeo: Redondeo;
  nombre: string;
  vence: string | null;
}

/**
 * Whether there is something to discard is decided by comparing with this very object, so a reset
 * must put it back and not a copy. A key added here also makes the check below refuse stored
 * drafts that lack it.
 */
const INICIAL: Datos = {
  ...NADA_ELEGIDO,
  tipo: 'antiguedad',
  tramos: TRAMOS_INICIALES,
  categoriaId: null,
  redondeo: 'cien',
  nombre: '',
  vence: null,
};

/** It outlives a visit to the till, until it starts or is discarded. */
const enCurso = celdaGuardada<Datos>(
  'liquidacion',
  INICIAL,
  (leido): leido is Datos => esRegistro(leido) && Object.keys(INICIAL).every((clave) => clave in leido),
);

/**
 * The screen can be filled in without the right to edit seasons, but then the button that starts
 * the clearance is not shown.
 */
export function Nueva() {
  const { puede } = useSesion();
  const [, ir] = useLocation();
  const [datos, setDatos] = useEnCurso(enCurso);
  const f = atarCampos(datos, setDatos);
  const { tipo, tramos, categoriaId, redondeo } = f.datos;
  const aMano = tipo === 'elegidos';
  // Lends the hook the part of the draft it knows. Each change is merged over the previous draft,
  // so the name, the tiers and the rest survive it.
  const eleccion = useElegidos(redondeo, [
    datos,
    (cambio) => setDatos((antes) => ({ ...antes, ...cambio(antes) })),
  ]);
  const completos = tramos.every(estaCompleto);
  // The key carries all that the preview depends on, so changing a tier, the category or the
  // rounding asks again. The previous answer stays on screen meanwhile instead of flashing empty.
  const vista = useQuery({
    queryKey: ['/liquidacion/vista', tramos, categoriaId, redondeo],
    // Not asked for hand-picked products or while some tier is incomplete.
    queryFn: () => api.post<VistaLiquidacion>('/liquidacion/vista', { tramos, categoriaId, redondeo }),
    enabled: !aMano && completos,
    placeholderData: keepPreviousData,
  });
  // With three products picked and two that get cheaper, this is 2. By age it is 0 while a tier is
  // incomplete, even though `vista.data` may still hold the previous answer; that keeps the button
  // disabled on a stale count.
  const bajan = aMano ? eleccion.bajan : completos ? (vista.data?.cantidad ?? 0) : 0;
  // Sends the whole draft, with `productos` added in the form the service takes.
  const empezar = useAccion(
    (api) => api.post<Liquidacion>('/liquidacion/aplicar', { ...datos, productos: eleccion.productos }),
    {
      // Counts what the service says it lowered, while the question before it can only use the
      // count known on screen.
      aviso: ({ cantidad }) => `Empezó la liquidación: bajó el precio de ${cuantosProductos(cantidad)}`,
      deshacer: true,
      pregunta: {
        titulo: '¿Empezar la liquidación?',
        texto: `Baja ahora el precio de ${cuantosProductos(bajan)}. Cuando la termines, cada uno vuelve al suyo.`,
        boton: 'Empezar',
      },
      enFormulario: true,
      // The draft is cleared before leaving, so the next new clearance doesn't open with the data
      // of the one just started.
      alTerminar({ id }) {
        setDatos(INICIAL);
        ir(`/liquidacion/${id}`);
      },
    },
  );
  // Nothing is touched until the question is accepted; a refusal leaves the draft and the screen
  // as they were.
  async function descartar(): Promise<void> {
    if (!(await confirmar(SALIR_SIN_GUARDAR))) return;
    setDatos(INICIAL);
    ir('/liquidacion');
  }

  return (
    <Pagina
      titulo="Nueva liquidación"
      volver="/liquidacion"
      acciones={
        <>
          {datos !== INICIAL && <Boton onClick={descartar}>Descartar</Boton>}
          {puede('temporadas', 'editar') && (
            <Boton
              variant="filled"
              tecla="F9"
              disabled={bajan === 0}
              loading={empezar.ocupada}
              onClick={() => todoLegible(document.body) && empezar.hacer()}
            >
              Bajar los precios
            </Boton>
          )}
        </>
      }
    >
      <Rechazo error={empezar.error} />
      <ConCostado
        alPrincipio
        costado={
          <Tarjeta>
            {puede('productos') && (
              <Eleccion
                conFoco
                titulo="Qué se liquida"
                opciones={[
                  { valor: 'antiguedad', titulo: 'Lo más viejo' },
                  { valor: 'elegidos', titulo: 'Lo que elija' },
                ]}
                {...f.campo('tipo')}
              />
            )}
            {aMano ? (
              <CampoDescuento
                label="Descuento"
                description="Para los que no tengan uno propio."
                {...eleccion.general}
              />
            ) : (
              <>
                <Tramos vista={completos ? vista.data : undefined} {...f.campo('tramos')} />
                <CampoCategoria {...f.campo('categoriaId')} />
              </>
            )}
            <CampoRedondeo ofrecidos={REDONDEOS_LIQUIDACION} {...f.campo('redondeo')} />
            <TextInput label="Nombre" placeholder="Liquidación" maxLength={60} {...f.texto('nombre')} />
            <CampoFecha
              porVenir
              label="Último día"
              description="Al día siguiente termina sola. Vacío: hasta que la termines."
              {...f.campo('vence')}
            />
            <Text size="xs" c="dimmed">
              Los talles con precio propio y las listas de precios no cambian.
            </Text>
          </Tarjeta>
        }
      >
        {aMano ? (
          <Elegidos eleccion={eleccion} />
        ) : completos ? (
          <Ejemplos vista={vista} />
        ) : (
          <Vacio
            titulo="Completá los tramos"
            texto="Cada uno lleva sus días y un descuento de entre 1 % y 89 %."
          />
        )}
      </ConCostado>
    </Pagina>
  );
}
