/*
 * Reprices many products by one percentage in two steps: a preview that follows the form, then the
 * real change. The page holds the applied result in a single state: while it is null the form is
 * shown, and once set the summary takes its place. Preview and change post to the same route with
 * the same body, and only the change adds `aplicar: true`. Undoing, or choosing to make another
 * increase, clears that state and leads back to an empty form.
 */
import { Group, Stack, Text } from '@mantine/core';
import { IconArrowBackUp, IconLock, IconTag, IconTrendingUp } from '@tabler/icons-react';
import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { Aumento as Resultado } from '#servidor/lib/catalogo/productos/aumento.ts';
import { CON_ETIQUETAS } from '#shared/funciones/grupos.ts';
import { Adjuntos } from '@/archivos/adjuntos/Adjuntos.tsx';
import { CambianDeMas } from '@/catalogo/CambianDeMas.tsx';
import { CampoCategoria, CampoProveedor } from '@/catalogo/CamposCatalogo.tsx';
import { useCatalogos } from '@/catalogo/catalogos.ts';
import { deshacerCambio, useAccion } from '@/nucleo/api/accion.ts';
import { api, crearApi } from '@/nucleo/api/cliente.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Boton, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { ConCostado } from '@/nucleo/componentes/ConCostado.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Pagina, Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCuantos, formatearPorcentaje } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { AntesYDespues, enPesos, losQueVanConEllos } from './AntesYDespues.tsx';
import { usePorcentaje } from './porcentaje.tsx';

interface Aplicado extends Resultado {
  /**
   * Kept with its sign, because the form that held it is gone when the summary words the result.
   */
  porcentaje: number;
  /** Its row in the activity log: what is undone, and what the supplier's notice is attached to. */
  cambioId: number;
}

/**
 * Stands in wherever there is no result to count, so the counts and lists below need no null
 * checks.
 */
const NINGUNO: Resultado = { cantidad: 0, cambianDeMas: 0, ejemplos: [], siguen: [], porTamano: [] };

/**
 * Prices by vehicle size are counted on top of `cantidad`: 12 and 3 sizes are worded as 15 prices.
 */
const precios = ({ cantidad, porTamano }: Resultado) =>
  formatearCuantos(cantidad + porTamano.length, 'precio');

/** The prices of a supplier, of a category or of everything, by one percentage. */
export default function Aumento() {
  const { puede, decir } = useSesion();
  // Also the source of the page's key: applying, undoing or going on changes the key and remounts
  // everything under it.
  const [aplicado, setAplicado] = useState<Aplicado | null>(null);
  const deshacer = useAccion(deshacerCambio, {
    aviso: ({ descripcion }, _cambioId) => descripcion,
    alTerminar: () => setAplicado(null),
  });
  // Gives undefined to whoever may not edit the activity log. The summary relies on that to leave
  // out its undo button, and the notice receives the same value.
  const volverAtras = ({ cambioId }: Aplicado) =>
    puede('actividad', 'editar') ? () => deshacer.hacer(cambioId) : undefined;

  function alAplicar(hecho: Aplicado): void {
    setAplicado(hecho);
    avisar('Los precios nuevos ya rigen en la caja', { deshacer: volverAtras(hecho) });
  }

  return (
    // What was typed for an increase is done with it.
    <Pagina key={aplicado?.cambioId} titulo="Aumentar precios" volver="/productos" porGuardar={!aplicado}>
      {!puede('productos', 'editar') ? (
        <Vacio
          icono={IconLock}
          color="gray"
          titulo={decir('No tenés permiso para cambiar {productos}.')}
          texto="Pedile al dueño que te lo habilite en Usuarios."
        />
      ) : aplicado ? (
        <Hecho aplicado={aplicado} deshacer={volverAtras(aplicado)} alSeguir={() => setAplicado(null)} />
      ) : (
        <Preparar alAplicar={alAplicar} />
      )}
    </Pagina>
  );
}

function Preparar({ alAplicar }: { alAplicar(hecho: Aplicado): void }) {
  const { tiene, decir } = useSesion();
  // Null in either field means that it doesn't narrow the selection; with both null the increase
  // is for everything.
  const cuales = useFormulario<Record<'proveedorId' | 'categoriaId', number | null>>({
    proveedorId: null,
    categoriaId: null,
  });
  const { listas } = useCatalogos();
  // The chosen supplier is passed on because it sets whether the purchase price is included by
  // default.
  const { cambio, campos } = usePorcentaje({ autoFocus: true, proveedorId: cuales.datos.proveedorId });
  // Null until the percentage is a possible one, which keeps the query below from running and the
  // change from being sent.
  const cuerpo = cambio && { ...cuales.datos, ...cambio };
  // The whole body is the key, so any change in the form asks for a new preview. The former rows
  // stay on show meanwhile as placeholder data, and `gcTime: 0` discards a preview as soon as
  // nothing uses it, so an old one isn't brought back from the cache.
  const vista = useQuery({
    queryKey: ['aumento', cuerpo],
    queryFn: () => api.post<Resultado>('/productos/aumento', cuerpo),
    enabled: cuerpo !== null,
    placeholderData: keepPreviousData,
    gcTime: 0,
  });
  // Three cases are kept apart: without a percentage it is an empty result, so the list gets zero
  // rows and can show its invitation; after an error it is undefined, so rows from an earlier
  // percentage don't pass for current ones; otherwise it is the data, undefined during the first
  // load.
  const leido = cuerpo === null ? NINGUNO : vista.error ? undefined : vista.data;
  // For the counts only. The rows use `leido`, where undefined still differs from empty.
  const resultado = leido ?? NINGUNO;
  const { cantidad, cambianDeMas, ejemplos, siguen } = resultado;
  const boton = cambio && cambio.porcentaje < 0 ? 'Bajar' : 'Aumentar';

  const aplicar = useAccion(
    async (_, porcentaje: number) => {
      // The id of the change arrives through the client's callback and not in the result, so a
      // client is made for each run. The variable must be read after the await, once the callback
      // has had its chance to fill it.
      let cambioId = 0;
      const conCambio = crearApi((id) => {
        cambioId = id;
      });
      // The previewed body plus the flag. Dropping the flag would turn the change into one more
      // preview.
      const resultado = await conCambio.post<Resultado>('/productos/aumento', { ...cuerpo, aplicar: true });
      return { ...resultado, porcentaje, cambioId };
    },
    {
      deshacer: true,
      pregunta: {
        titulo: `¿${boton} ${precios(resultado)}?`,
        texto: 'Para volver atrás vas a tener que pedírselo al dueño.',
        boton,
      },
      alTerminar: alAplicar,
    },
  );
  // Only what is on show is applied.
  const listo = cambio !== null && cantidad > 0 && !vista.isPlaceholderData;
  // Both the button and Enter come through here. If 10 is changed to 15, the rows for 10 remain as
  // placeholder while the new preview loads, and nothing is sent until the rows for 15 arrive.
  // Testing `listo` also tells TypeScript that `cambio` isn't null.
  const mandar = () => listo && aplicar.hacer(cambio.porcentaje);
  useAtajos({ Enter: mandar });

  // The footer says that the list is partial when `cantidad` exceeds the examples plus the
  // followers: 40 counted against 10 examples and 5 followers adds that 10 are on show.
  return (
    <ConCostado
      alPrincipio
      costado={
        <Tarjeta>
          {tiene('aumentos_proveedor') && <CampoProveedor {...cuales.campo('proveedorId')} />}
          <CampoCategoria {...cuales.campo('categoriaId')} />
          {campos}
          <Boton
            variant="filled"
            rightSection={<Tecla>Enter</Tecla>}
            disabled={cantidad === 0}
            loading={aplicar.ocupada}
            onClick={mandar}
          >
            {boton}
          </Boton>
        </Tarjeta>
      }
    >
      <AntesYDespues
        renglones={leido && [...ejemplos.map(enPesos), ...losQueVanConEllos(leido)]}
        consulta={vista}
        pie={
          <>
            <Text span inherit fw={600} c="bright" role="status">
              {precios(resultado)} en total
              {cantidad > ejemplos.length + siguen.length &&
                `; se ven los ${ejemplos.length} que más se apartan`}
            </Text>
            {cambio && (
              <CambianDeMas cuantos={cambianDeMas} que={`el ${formatearPorcentaje(cambio.porcentaje)}`} />
            )}
            {listas.length > 1 && <span>Las otras listas de precios no cambian.</span>}
          </>
        }
        vacio={
          cuerpo ? (
            <Vacio titulo={decir('Ahí no hay {productos}')} texto="Probá con otra selección." />
          ) : (
            <Vacio
              icono={IconTrendingUp}
              titulo="Escribí el porcentaje"
              texto="Acá vas a ver cómo quedan los precios antes de cambiarlos."
            />
          )
        }
      />
    </ConCostado>
  );
}

function Hecho({
  aplicado,
  deshacer,
  alSeguir,
}: {
  aplicado: Aplicado;
  /**
   * Absent when the user may not undo; its button is then not drawn.
   */
  deshacer?(): unknown;
  alSeguir(): void;
}) {
  const { tiene } = useSesion();
  const [, ir] = useLocation();
  // The same id ties the old-labels link and the supplier's attachments to this one change.
  const { porcentaje, cambioId } = aplicado;
  // The verb carries the sign, so the figure is printed as an absolute value: -10 becomes
  // "Bajaste" with 10.
  const verbo = porcentaje > 0 ? 'Aumentaste' : 'Bajaste';
  return (
    <Stack maw="44rem" gap="sm">
      <Tarjeta
        titulo={`${verbo} ${precios(aplicado)} un ${formatearPorcentaje(Math.abs(porcentaje))}`}
        ayuda="Queda anotado en Actividad, desde donde también se puede deshacer más adelante."
      >
        <Group gap="xs">
          <Boton variant="filled" tecla="F2" onClick={alSeguir}>
            Hacer otro aumento
          </Boton>
          {tiene(...CON_ETIQUETAS) && (
            <Boton icono={IconTag} onClick={() => ir(`/productos/etiquetas?aumento=${cambioId}`)}>
              Ver las etiquetas viejas
            </Boton>
          )}
          {deshacer && (
            <Boton icono={IconArrowBackUp} onClick={deshacer}>
              Deshacer el aumento
            </Boton>
          )}
        </Group>
      </Tarjeta>
      <Tarjeta
        titulo="Aviso del proveedor"
        ayuda="Si querés, guardá con este aumento la lista o el mensaje que te mandó."
      >
        <Adjuntos entidad="aumento" id={cambioId} />
      </Tarjeta>
    </Stack>
  );
}
