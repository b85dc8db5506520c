/*
 * Chooses which means of payment the shop accepts and the surcharge or discount of each. Every row
 * has its own Ajustes and so its own draft, yet the service takes the full list, so guardar merges
 * one row's changes into a fresh copy of it. The instalment plans follow below when the shop has
 * that function.
 */
import { Group, Switch, Text } from '@mantine/core';
import { formatearDinero } from '#shared/formato.ts';
import { type MedioPago, recargoPago } from '#shared/ventas.ts';
import type { Api } from '@/nucleo/api/cliente.ts';
import { type ConfigVentas, useConfigVentas } from '@/nucleo/comercio.ts';
import { Ajustes, type Borrador } from '@/nucleo/componentes/Ajustes.tsx';
import { CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import clases from '../Configuracion.module.css';
import { Cuotas, VENTA_DE_EJEMPLO } from './Cuotas.tsx';

/** An empty surcharge is none. */
type Escrito = Pick<MedioPago, 'activo'> & { recargo: number | null };

/** The service takes them all at once. */
async function guardar(api: Api, id: string, cambios: Partial<Escrito>) {
  // Read again at the moment of saving, so the other means go back as they are now and not as they
  // were when the screen loaded.
  const { medios } = await api.get<ConfigVentas>('/ventas/config');
  // Only the row with this id is altered, and cambios may hold just one of its fields; the rest of
  // that row is kept by the spread.
  return api.put(
    '/ventas/medios',
    medios.map((medio) => (medio.id === id ? { ...medio, ...cambios } : medio)),
  );
}

export function Medios() {
  const { tiene } = useSesion();
  // Governs the surcharge fields and the sentence about them. Without it the rows are plain
  // switches, and any saved surcharge is left untouched.
  const conRecargos = tiene('recargo_medio_pago');
  return (
    <Cargado consulta={useConfigVentas()}>
      {({ medios }) => (
        <>
          <Tarjeta
            titulo="Medios de pago"
            ayuda={`Dejá prendidos los que aceptás.${conRecargos ? ' El porcentaje es un recargo; con un menos adelante, un descuento.' : ''}`}
          >
            <div className={clases.filas}>
              {medios.map(({ id, nombre, activo, recargo }) => (
                <Ajustes<Escrito>
                  key={id}
                  guardado={{ activo, recargo }}
                  guardar={(api, cambios) => guardar(api, id, cambios)}
                >
                  {(f) => <Medio id={id} nombre={nombre} conRecargos={conRecargos} {...f} />}
                </Ajustes>
              ))}
            </div>
          </Tarjeta>
          {tiene('precio_cuotas') && <Cuotas />}
        </>
      )}
    </Cargado>
  );
}

/**
 * Joins the row's draft with what isn't editable: its id, its name and whether surcharges apply.
 */
interface PropsMedio extends Borrador<Escrito> {
  id: string;
  nombre: string;
  conRecargos: boolean;
}

function Medio({ id, nombre, conRecargos, datos, marca, campo }: PropsMedio) {
  // Based on the draft, so switching a means off hides its percentage at once.
  const conRecargo = conRecargos && datos.activo;
  // An empty surcharge counts as 0 here. When the result equals the example sale there is nothing
  // to explain, and the sentence is left out; a discount gives a lower amount and does show it.
  const cobrado = VENTA_DE_EJEMPLO + recargoPago(VENTA_DE_EJEMPLO, datos.recargo ?? 0);
  return (
    <Group gap="sm" wrap="nowrap">
      <Switch
        flex={1}
        label={nombre}
        description={id === 'efectivo' && 'Se acepta siempre.'}
        disabled={id === 'efectivo'}
        {...marca('activo')}
      />
      {conRecargo && cobrado !== VENTA_DE_EJEMPLO && (
        <Text size="xs" c="dimmed" ta="right">
          Por {formatearDinero(VENTA_DE_EJEMPLO, { sinDecimales: true })} cobrás{' '}
          {formatearDinero(cobrado, { sinDecimales: true })}
        </Text>
      )}
      {conRecargo && (
        <CampoPorcentaje
          aria-label={`Recargo de ${nombre}`}
          flex="0 0 6.5rem"
          negativos
          decimales={1}
          {...campo('recargo')}
        />
      )}
    </Group>
  );
}
