/*
 * Edits the settings of the car wash: when a car pays, the free wash and the list for the waiting
 * room's screen. The stored settings keep those of the free wash in a nested object, while the
 * form works on one flat record. They are therefore spread out on loading and gathered again on
 * saving.
 */
import { Group, Switch } from '@mantine/core';
import type { ConfigLavadero } from '#shared/lavadero.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Ajustes } from '@/nucleo/componentes/Ajustes.tsx';
import { CampoDinero, CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/**
 * The flat form of the settings, with the fields of gratis beside the general ones. Their names
 * mustn't coincide with a general setting, because the two groups are spread into one object and
 * the later one would win.
 */
type Datos = Omit<ConfigLavadero, 'gratis'> & {
  activo: boolean;
  /**
   * Null stands for a field without a number, here and in the limit below.
   */
  cada: number | null;
  topeCentavos: number | null;
};

export default function Lavadero() {
  const { tiene } = useSesion();
  // Saving takes out cobro and tele by name and puts everything else under gratis. So { cobro:
  // 'entrar', tele: true, activo: true, cada: 10, topeCentavos: null } is sent with the last three
  // inside gratis. A new general setting must be named there as well, or it would end up among
  // those of the free wash. The gratis part is sent also when its card isn't shown.
  return (
    <Cargado consulta={useConsulta<ConfigLavadero>('/lavadero/config')}>
      {({ gratis, ...config }) => (
        <Ajustes<Datos>
          guardado={{ ...config, ...gratis }}
          guardar={(api, { cobro, tele, ...suyo }) =>
            api.put('/lavadero/config', { cobro, tele, gratis: suyo })
          }
        >
          {(f) => (
            <>
              <Tarjeta titulo="Cobro">
                <Eleccion
                  titulo="Cuándo paga cada auto"
                  opciones={[
                    {
                      valor: 'retirar',
                      titulo: 'Al retirarlo',
                      detalle: 'Se cobra cuando está listo, y ahí sale de la fila.',
                    },
                    {
                      valor: 'entrar',
                      titulo: 'Al entrar',
                      detalle: 'Se puede cobrar en cualquier momento, y después se entrega.',
                    },
                  ]}
                  {...f.campo('cobro')}
                />
              </Tarjeta>
              {tiene('lavado_gratis') && (
                <Tarjeta
                  titulo="Lavado gratis"
                  ayuda="Se cuenta por patente. Los lavados con abono no suman."
                >
                  <Switch label="Regalar un lavado cada tantos" {...f.marca('activo')} />
                  {f.datos.activo && (
                    <Group gap="sm" align="start">
                      <CampoNumero label="Después de cuántos pagos" w="13rem" {...f.campo('cada')} />
                      <CampoDinero
                        label="Cubre hasta"
                        w="13rem"
                        placeholder="Todo el lavado"
                        description="Si sale más, paga la diferencia."
                        {...f.campo('topeCentavos')}
                      />
                    </Group>
                  )}
                </Tarjeta>
              )}
              <Tarjeta
                titulo="Tele de la sala de espera"
                ayuda="Muestra la patente y el auto. Nunca nombres, teléfonos ni precios."
              >
                <Switch label="Ofrecer la lista para la tele" {...f.marca('tele')} />
              </Tarjeta>
            </>
          )}
        </Ajustes>
      )}
    </Cargado>
  );
}
