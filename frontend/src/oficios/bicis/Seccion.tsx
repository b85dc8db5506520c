/*
 * Renders the bike shop's settings as two cards, one for the free service and one for the terms of
 * its own instalment plans. Both are filled from a single configuration query, and each appears
 * only if the session has its feature. Each card is a form of its own that puts just its own key
 * to /bicis/config, so saving one sends nothing of the other.
 */
import { Switch } from '@mantine/core';
import { DIAS_VENTANA_SERVICE } from '#shared/bicis.ts';
import { Ajustes } from '@/nucleo/componentes/Ajustes.tsx';
import { CampoNumero, CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Columnas, Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useConfigBicis } from './config.ts';

/**
 * The forms are built inside the callback of Cargado because they start from the stored values.
 * Their types widen the numbers to number | null, since a field may be empty while someone types.
 * Switching the service off only hides the days field; that alone does not clear the days in the
 * form. The daily late rate takes three decimals because such rates are tiny: 1 % a month is about
 * 0.033 % a day.
 */
export default function Bicicleteria() {
  const { tiene } = useSesion();
  return (
    <Cargado consulta={useConfigBicis()}>
      {(config) => (
        <>
          {tiene('bicis') && (
            <Ajustes<{ activo: boolean; dias: number | null }>
              guardado={config.service}
              guardar={(api, service) => api.put('/bicis/config', { service })}
            >
              {(f) => (
                <Tarjeta
                  titulo="Service gratis"
                  ayuda={`Te decimos a quién avisarle, desde el día que le toca y durante ${DIAS_VENTANA_SERVICE} días.`}
                  acciones={
                    <Switch size="md" aria-label="Ofrecer el service gratis" {...f.marca('activo')} />
                  }
                >
                  {f.datos.activo && (
                    <CampoNumero
                      label="A cuánto de la venta le toca"
                      sufijo="días"
                      maw="15rem"
                      {...f.campo('dias')}
                    />
                  )}
                </Tarjeta>
              )}
            </Ajustes>
          )}
          {tiene('cuotas_propias') && (
            <Ajustes<Record<keyof typeof config.cuotas, number | null>>
              guardado={config.cuotas}
              guardar={(api, cuotas) => api.put('/bicis/config', { cuotas })}
            >
              {(f) => (
                <Tarjeta
                  titulo="Cuotas propias"
                  ayuda="Los planes que ya están hechos siguen con sus intereses."
                >
                  <Columnas minimo={10}>
                    <CampoPorcentaje label="Interés por mes" {...f.campo('interesMensual')} />
                    <CampoPorcentaje
                      label="Interés por día de atraso"
                      decimales={3}
                      {...f.campo('moraDiaria')}
                    />
                    <CampoNumero label="Avisar antes" sufijo="días" {...f.campo('diasAviso')} />
                  </Columnas>
                </Tarjeta>
              )}
            </Ajustes>
          )}
        </>
      )}
    </Cargado>
  );
}
