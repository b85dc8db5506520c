/*
 * Holds the settings of a vehicle agency: when to warn about unsold units, the terms for
 * instalments, local holidays and the texts printed on its papers. Each block follows the same
 * path: Cargado waits for the query, Ajustes receives the saved values with a function that sends
 * them, and the fields edit its draft. Holidays need one more step, as the service keeps a list of
 * days while the draft is a map from each day to whether it counts.
 */
import { CloseButton, Group, Textarea } from '@mantine/core';
import { useState } from 'react';
import type { ConfigFinanciacion } from '#servidor/lib/rodados/financiacion/config.ts';
import { FERIADOS_LOCALES_MAXIMO, ULTIMO_ANIO_CON_FERIADOS } from '#shared/agencia.ts';
import { formatearDia } from '#shared/formato.ts';
import { LARGO_TEXTOS_RODADOS, TEXTOS_RODADOS_POR_DEFECTO, type TextosRodados } from '#shared/rodados.ts';
import type { Api } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Ajustes, type Borrador } from '@/nucleo/componentes/Ajustes.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoFecha, CampoNumero, CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Columnas, Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Nota } from './comun.tsx';
import { useConfigRodados } from './dolar.tsx';

/**
 * The instalments card needs its function and at least one of the two permissions, while the
 * holidays follow the paperwork screen. The first card has no condition here, so the caller
 * decides who gets this far.
 */
export function Agencia() {
  const { tiene, puede, abre } = useSesion();
  return (
    <>
      <Cargado consulta={useConfigRodados()}>
        {({ diasAviso }) => (
          <Ajustes<{ dias: number | null }>
            guardado={{ dias: diasAviso }}
            guardar={(api, datos) => api.put('/rodados/dias-aviso', datos)}
          >
            {(f) => (
              <Tarjeta
                titulo="Unidades sin vender"
                ayuda="Las que llevan más que esto en el local se marcan, y se avisan en Inicio."
              >
                <CampoNumero label="Avisar a los" sufijo="días" maw="12rem" {...f.campo('dias')} />
              </Tarjeta>
            )}
          </Ajustes>
        )}
      </Cargado>
      {tiene('financiacion_propia') && (puede('cobranza') || puede('operaciones')) && <Cuotas />}
      {abre('tramites') && <Feriados />}
    </>
  );
}

/**
 * A component of its own so that its settings are asked for only when Agencia shows it. Called
 * straight from there, the query would run for people without the permission.
 */
function Cuotas() {
  return (
    <Cargado consulta={useConsulta<ConfigFinanciacion>('/financiacion/config')}>
      {(config) => (
        <Ajustes<Record<keyof ConfigFinanciacion, number | null>>
          guardado={config}
          guardar={(api, datos) => api.put('/financiacion/config', datos)}
        >
          {(f) => (
            <Tarjeta titulo="Cuotas" ayuda="Cada plan conserva el interés por mora con el que se armó.">
              <Columnas>
                <CampoPorcentaje label="Interés por mora, por día" decimales={3} {...f.campo('moraDiaria')} />
                <CampoNumero label="Recordar antes del vencimiento" sufijo="días" {...f.campo('diasAviso')} />
              </Columnas>
            </Tarjeta>
          )}
        </Ajustes>
      )}
    </Cargado>
  );
}

/**
 * Turns the saved list into the map that Ajustes edits; guardarFeriados turns it back into a list
 * on the way out.
 */
function Feriados() {
  return (
    <Cargado consulta={useConsulta<string[]>('/tramites/feriados')}>
      {(feriados) => (
        <Ajustes guardado={marcar(feriados)} guardar={guardarFeriados}>
          {(f) => <ListaDeFeriados {...f} />}
        </Ajustes>
      )}
    </Cargado>
  );
}

/** By its day, whether it is one. */
type Marcados = Record<string, boolean | undefined>;

/**
 * A list of two days becomes a map with both set to `true`. A repeated day ends up as a single
 * key.
 */
const marcar = (dias: readonly string[]): Marcados => Object.fromEntries(dias.map((dia) => [dia, true]));
/**
 * The way back: days set to `false` or undefined are left out, which is how a removed holiday
 * disappears.
 */
const marcadosEn = (dias: Marcados) => Object.keys(dias).filter((dia) => dias[dia]);

/** The service takes all of them at once. */
async function guardarFeriados(api: Api, cambios: Marcados) {
  // Read again right before writing, because the request replaces the whole list. A day that was
  // added from another screen meanwhile is kept, unless these changes name it.
  const guardados = marcar(await api.get<string[]>('/tramites/feriados'));
  // The changes go last so that they win. With A and B saved, and changes that set B to `false`
  // and C to `true`, what is sent is A and C.
  return api.put('/tramites/feriados', { feriados: marcadosEn({ ...guardados, ...cambios }) });
}

/**
 * Removing a day sets it to `false` instead of deleting its key. A missing key would say nothing
 * when the changes are laid over the saved list, and the day would come back.
 */
function ListaDeFeriados({ datos, elegir }: Borrador<Marcados>) {
  // The filter inside marcadosEn gives a new array, so sorting it in place doesn't touch the
  // draft.
  const feriados = marcadosEn(datos).sort();
  // The day being chosen, not yet part of the draft. It goes back to null once added, which clears
  // the field and disables the button.
  const [nuevo, setNuevo] = useState<string | null>(null);
  // The service would keep the earliest, and drop the very one that is still to come.
  const llena = feriados.length >= FERIADOS_LOCALES_MAXIMO;
  // Enter in the date field calls this without passing through the button, so it checks for itself
  // that there is a day and room for it. Adding a day that is already marked leaves the list as it
  // was.
  const agregar = () => {
    if (!nuevo || llena) return;
    elegir({ [nuevo]: true });
    setNuevo(null);
  };
  return (
    <Tarjeta
      titulo="Feriados de tu ciudad o provincia"
      ayuda={`No cuentan para el plazo de los trámites. Los nacionales ya vienen cargados hasta fin de ${ULTIMO_ANIO_CON_FERIADOS}: los de los años siguientes agregalos acá.`}
    >
      <Group gap="xs" align="end">
        <CampoFecha
          porVenir
          label="Otro feriado"
          disabled={llena}
          valor={nuevo}
          alCambiar={setNuevo}
          onKeyDown={({ key }) => key === 'Enter' && agregar()}
        />
        <Boton disabled={!nuevo || llena} onClick={agregar}>
          Agregar
        </Boton>
      </Group>
      {llena && (
        <Nota color="orange">
          Entran hasta {FERIADOS_LOCALES_MAXIMO}. Para agregar otro, quitá los que ya pasaron.
        </Nota>
      )}
      <Group gap="xs">
        {feriados.map((dia) => (
          <Group key={dia} gap={0} pl="xs" fz="sm" className="tarjeta cifra">
            {formatearDia(dia)}
            <CloseButton
              aria-label={`Quitar el ${formatearDia(dia)}`}
              onClick={() => elegir({ [dia]: false })}
            />
          </Group>
        ))}
      </Group>
    </Tarjeta>
  );
}

/**
 * Pairs of a key in TextosRodados and its title, in the order of the cards. `as const` keeps the
 * keys literal, so they can index the draft, the default texts and the maximum lengths.
 */
const TEXTOS = [
  ['boleto', 'Cláusulas del boleto'],
  ['sena', 'Texto del recibo de seña'],
  ['entrega', 'Texto del recibo de entrega'],
] as const;

/**
 * The three texts share one Ajustes, and so one draft and one request. Going back to the original
 * text is an edit like any other: it puts the default in the draft, and the button goes away
 * because the two are then equal.
 */
export function TextosDeLaAgencia() {
  return (
    <Cargado consulta={useConfigRodados()}>
      {({ textos }) => (
        <Ajustes<TextosRodados> guardado={textos} guardar={(api, datos) => api.put('/rodados/textos', datos)}>
          {(f) =>
            TEXTOS.map(([cual, titulo]) => (
              <Tarjeta
                key={cual}
                titulo={titulo}
                ayuda="Se imprime debajo de los datos de la operación."
                acciones={
                  f.datos[cual] !== TEXTOS_RODADOS_POR_DEFECTO[cual] && (
                    <Boton size="xs" onClick={() => f.elegir({ [cual]: TEXTOS_RODADOS_POR_DEFECTO[cual] })}>
                      Volver al texto original
                    </Boton>
                  )
                }
              >
                <Textarea
                  aria-label={titulo}
                  autosize
                  minRows={3}
                  maxRows={14}
                  maxLength={LARGO_TEXTOS_RODADOS[cual]}
                  {...f.texto(cual)}
                />
              </Tarjeta>
            ))
          }
        </Ajustes>
      )}
    </Cargado>
  );
}
