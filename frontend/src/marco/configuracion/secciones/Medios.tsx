import { Switch, Text } from '@mantine/core';
import { formatearDinero } from '#shared/formato.ts';
import { type MedioPago, recargoPago } from '#shared/ventas.ts';
import { useConfigVentas } from '@/nucleo/comercio.ts';
import { Ajustes } from '@/nucleo/componentes/Ajustes.tsx';
import { CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import clases from '../Configuracion.module.css';
import { Cuotas, VENTA_DE_EJEMPLO } from './Cuotas.tsx';

/** An empty surcharge is none. */
type Escrito = Omit<MedioPago, 'recargo'> & { recargo: number | null };

export function Medios() {
  const { tiene } = useSesion();
  const conRecargos = tiene('recargo_medio_pago');
  return (
    <Cargado consulta={useConfigVentas()}>
      {({ medios }) => (
        <>
          <Ajustes<{ medios: Escrito[] }>
            guardado={{ medios }}
            guardar={(api, datos) => api.put('/ventas/medios', datos.medios)}
          >
            {({ datos, cambiar }) => (
              <Tarjeta
                titulo="Medios de pago"
                ayuda={`Dejá prendidos los que aceptás.${conRecargos ? ' El porcentaje es un recargo; con un menos adelante, un descuento.' : ''}`}
              >
                <div className={clases.filas}>
                  {datos.medios.map((medio, lugar) => (
                    <Medio
                      key={medio.id}
                      medio={medio}
                      conRecargo={conRecargos && medio.activo}
                      alCambiar={(cambios) =>
                        cambiar({ medios: datos.medios.with(lugar, { ...medio, ...cambios }) })
                      }
                    />
                  ))}
                </div>
              </Tarjeta>
            )}
          </Ajustes>
          {tiene('precio_cuotas') && <Cuotas />}
        </>
      )}
    </Cargado>
  );
}

interface PropsMedio {
  medio: Escrito;
  conRecargo: boolean;
  alCambiar(cambios: Partial<Escrito>): void;
}

function Medio({ medio: { id, nombre, recargo, activo }, conRecargo, alCambiar }: PropsMedio) {
  const cobrado = VENTA_DE_EJEMPLO + recargoPago(VENTA_DE_EJEMPLO, recargo ?? 0);
  return (
    <div>
      <Switch
        label={nombre}
        description={id === 'efectivo' && 'Se acepta siempre.'}
        checked={activo}
        disabled={id === 'efectivo'}
        onChange={({ currentTarget }) => alCambiar({ activo: currentTarget.checked })}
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
          valor={recargo}
          alCambiar={(valor) => alCambiar({ recargo: valor })}
        />
      )}
    </div>
  );
}
