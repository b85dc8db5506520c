/*
 * Sets how proposed prices are rounded and, if the shop has the function, the minimum profit to
 * watch for. The two cards load and save on their own. Each explains the current choice with a
 * worked example that is recalculated from the draft, so the effect is visible while it is being
 * edited.
 */
import { Text } from '@mantine/core';
import { formatearDinero } from '#shared/formato.ts';
import { REDONDEOS, type Redondeo, redondearPrecio } from '#shared/redondeos.ts';
import { TODOS_LOS_REDONDEOS } from '@/catalogo/Redondeo.tsx';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Ajustes } from '@/nucleo/componentes/Ajustes.tsx';
import { CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/**
 * In centavos: 1,232.40, an uneven amount, so that rounding has something to change.
 */
const PRECIO_DE_EJEMPLO = 123_240;
/**
 * In centavos: a cost of 1,000.00.
 */
const COSTO_DE_EJEMPLO = 100_000;

/**
 * Built once at load, since the choices don't depend on the session or on saved data.
 */
const REDONDEOS_OFRECIDOS = TODOS_LOS_REDONDEOS.map((valor) => ({ valor, titulo: REDONDEOS[valor].nombre }));

export function Precios() {
  const { tiene } = useSesion();
  return (
    <>
      <Redondear />
      {tiene('margen_bajo') && <GananciaMinima />}
    </>
  );
}

/**
 * The example is computed with redondearPrecio from the shared code on the value in the draft; no
 * request is needed to show it.
 */
function Redondear() {
  return (
    <Cargado consulta={useConsulta<{ redondeo: Redondeo }>('/comercio/redondeo')}>
      {(guardado) => (
        <Ajustes guardado={guardado} guardar={(api, datos) => api.put('/comercio/redondeo', datos)}>
          {(f) => (
            <Tarjeta
              titulo="Redondeo"
              ayuda="Para los precios que te propone Torvelo. Los que ya tenés no cambian."
            >
              <Eleccion
                titulo="Redondear hacia arriba"
                opciones={REDONDEOS_OFRECIDOS}
                {...f.campo('redondeo')}
              />
              <Text size="sm">
                Un precio de <Dinero centavos={PRECIO_DE_EJEMPLO} /> queda en{' '}
                <Dinero fw={650} centavos={redondearPrecio(PRECIO_DE_EJEMPLO, f.datos.redondeo)} />.
              </Text>
            </Tarjeta>
          )}
        </Ajustes>
      )}
    </Cargado>
  );
}

/**
 * The percentage may be null, meaning no minimum has been set. The field then starts empty and
 * explicar asks for a number.
 */
function GananciaMinima() {
  const { decir } = useSesion();
  return (
    <Cargado consulta={useConsulta<{ porcentaje: number | null }>('/comercio/margen-minimo')}>
      {(guardado) => (
        <Ajustes guardado={guardado} guardar={(api, datos) => api.put('/comercio/margen-minimo', datos)}>
          {(f) => (
            <Tarjeta
              titulo="Ganancia mínima"
              ayuda={decir('Te avisamos qué {productos} te dejan menos que esto.')}
            >
              <CampoPorcentaje
                label="Del precio de venta"
                w="10rem"
                decimales={1}
                {...f.campo('porcentaje')}
              />
              <Text size="sm">{explicar(f.datos.porcentaje)}</Text>
            </Tarjeta>
          )}
        </Ajustes>
      )}
    </Cargado>
  );
}

/** Shopkeepers think of what they add to the cost; this is a share of the price. */
function explicar(porcentaje: number | null): string {
  // At 100 the division below would be by zero, and above it the price would turn negative: no
  // price leaves the whole of itself as profit while there is a cost.
  if (porcentaje === null || porcentaje >= 100) return 'Escribí qué parte del precio querés ganar.';
  // The cost is the share left after the profit, so it is divided and not increased. For 20 %:
  // 100,000 × 100 / 80 = 125,000, of which 25,000 is a fifth. Adding 20 % to the cost would give
  // 120,000 and fall short. Rounding goes up so the price never drops below the minimum: 30 %
  // gives 142,857.14…, shown as 142,858 centavos.
  const precio = Math.ceil((COSTO_DE_EJEMPLO * 100) / (100 - porcentaje));
  return `Lo que te cuesta ${formatearDinero(COSTO_DE_EJEMPLO)} tendría que venderse a ${formatearDinero(precio)} o más.`;
}
