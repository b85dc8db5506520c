/*
 * Puts together the workshop's settings, a card for each thing that can be adjusted, according to
 * what the business has turned on. A card loads its stored value through Cargado, and Ajustes
 * keeps the edits and hands them to guardar, which writes them to the same address they were read
 * from. The cards share no state, so each one loads and saves by itself.
 */
import { Group, Textarea } from '@mantine/core';
import type { IntervaloService } from '#servidor/lib/oficios/service.ts';
import type { ConfigRecepcion } from '#shared/vehiculos.ts';
import { cambiarGuardado } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Ajustes } from '@/nucleo/componentes/Ajustes.tsx';
import { CampoDinero, CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Columnas, Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/**
 * The first two cards need their feature to be on. The last goes the other way: it shows unless
 * the shop is one of bikes.
 */
export default function Taller() {
  const { tiene } = useSesion();
  return (
    <>
      {tiene('aviso_service') && <Service />}
      {tiene('horas_mano_obra') && <ValorHora />}
      {!tiene('taller_bicis') && <Planilla />}
    </>
  );
}

/**
 * Either interval may be null, so a shop can go by kilometres alone, by months alone, or by both.
 * What was edited goes through cambiarGuardado and not straight to the api.
 */
function Service() {
  return (
    <Cargado consulta={useConsulta<IntervaloService>('/ordenes/service')}>
      {(guardado) => (
        <Ajustes<{ km: number | null; meses: number | null }>
          guardado={guardado}
          guardar={(api, cambios) => cambiarGuardado(api, '/ordenes/service', cambios)}
        >
          {(f) => (
            <Tarjeta
              titulo="Próximo service"
              ayuda="Lo que se propone al terminar una orden: vale lo que pase primero."
            >
              <Group gap="sm">
                <CampoNumero label="Cada cuántos kilómetros" w="12rem" sufijo="km" {...f.campo('km')} />
                <CampoNumero label="O cada cuántos meses" w="12rem" {...f.campo('meses')} />
              </Group>
            </Tarjeta>
          )}
        </Ajustes>
      )}
    </Cargado>
  );
}

/**
 * The amount is kept in cents and is null when no rate has been set. Being a single value, it is
 * written with a plain put.
 */
function ValorHora() {
  return (
    <Cargado consulta={useConsulta<{ valorHoraCentavos: number | null }>('/ordenes/valor-hora')}>
      {(guardado) => (
        <Ajustes guardado={guardado} guardar={(api, datos) => api.put('/ordenes/valor-hora', datos)}>
          {(f) => (
            <Tarjeta
              titulo="Mano de obra por hora"
              ayuda="El precio que se propone al cargar horas en una orden."
              acciones={<CampoDinero label="Valor de la hora" w="10rem" {...f.campo('valorHoraCentavos')} />}
            />
          )}
        </Ajustes>
      )}
    </Cargado>
  );
}

/**
 * The service keeps two lists and the person edits two texts, one item per line: «Gato» and
 * «Auxilio» become two lines, and two lines become two items again on saving. The join and the
 * split must use the same separator, or the list would come back as a single item.
 */
function Planilla() {
  // When saving, a text that wasn't edited arrives as undefined and is left out, so its list isn't
  // sent. The comparison is with undefined and not for truth, since a text that was emptied is a
  // change too.
  return (
    <Cargado consulta={useConsulta<ConfigRecepcion>('/ordenes/recepcion')}>
      {({ elementos, zonas }) => (
        <Ajustes
          guardado={{ elementos: elementos.join('\n'), zonas: zonas.join('\n') }}
          guardar={(api, { elementos, zonas }) =>
            cambiarGuardado(api, '/ordenes/recepcion', {
              ...(elementos !== undefined && { elementos: elementos.split('\n') }),
              ...(zonas !== undefined && { zonas: zonas.split('\n') }),
            })
          }
        >
          {(f) => (
            <Tarjeta
              titulo="Planilla de recepción"
              ayuda="Lo que se revisa cuando entra un vehículo. Escribí una cosa por renglón."
            >
              <Columnas>
                <Textarea
                  label="Lo que queda en el vehículo"
                  autosize
                  minRows={7}
                  {...f.texto('elementos')}
                />
                <Textarea label="Zonas para anotar golpes" autosize minRows={7} {...f.texto('zonas')} />
              </Columnas>
            </Tarjeta>
          )}
        </Ajustes>
      )}
    </Cargado>
  );
}
