/*
 * Shows the owner the steps for setting up the shop and how far along they are. The service
 * decides which steps there are, in what order, and which are done or skipped; the words and
 * addresses live here, looked up by each step's id. PrimerosPasos draws the list while it is open,
 * and ReabrirPasos offers a closed one back. Both read through usePrimerosPasos and write through
 * useCambiar, so closing, reopening, skipping and resuming are small changes sent to the same
 * address that the list comes from.
 */
import { Group, Progress, Text } from '@mantine/core';
import { IconCheck, IconListCheck, IconMinus } from '@tabler/icons-react';
import { useLocation } from 'wouter';
import type { PrimerosPasos as Lista, Paso } from '#servidor/lib/reportes/primerosPasos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Falla } from '@/nucleo/componentes/Estados.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { decir, useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import clases from './Inicio.module.css';
import { Linea } from './partes.tsx';

/**
 * Read by position: the title, the detail and the address that the step opens. The first two may
 * hold placeholders such as `{productos}`, so they go through `decir` before they are shown.
 */
type Explicacion = readonly [titulo: string, detalle: string, direccion: string];

// biome-ignore format: one step to a line
const PASOS: Readonly<Record<Paso, Explicacion>> = {
  comercio: ['Completá los datos del comercio', 'El domicilio, el teléfono y el CUIT salen en el ticket', '/configuracion/comercio'],
  ticket: ['Armá tu ticket', 'Elegí la impresora y qué dice al pie', '/configuracion/ticket'],
  articulos: ['Cargá tus {productos}', 'Con el nombre y el precio alcanza para vender', '/productos/nuevo'],
  proveedor: ['Cargá una compra a un proveedor', 'Suma el stock y te deja ver cuánto ganás', '/compras/nueva'],
  empleados: ['Sumá a quienes trabajan con vos', 'Cada persona entra con su PIN y sus permisos', '/usuarios'],
  rescate: ['Guardá tu código de rescate', 'Con él volvés a entrar si te olvidás el PIN', '/configuracion/rescate'],
  venta: ['Hacé tu primera venta', 'Abrí la caja, pasá un {producto} y cobrá', '/vender'],
};

// biome-ignore format: as above
const DE_UNA_AGENCIA: Readonly<Record<Paso, Explicacion>> = {
  ...PASOS,
  articulos: ['Cargá tus unidades', 'Cada una con su precio, sus gastos y sus papeles', '/unidades'],
  venta: ['Hacé tu primera operación', 'Empieza con la reserva de una unidad', '/operaciones'],
};

/**
 * Whoever isn't an owner has a null path, which leaves no list to draw. Both components rely on
 * that instead of checking the role again.
 */
export function usePrimerosPasos() {
  return useConsulta<Lista>(useSesion().usuario.esDueno ? '/inicio/primeros-pasos' : null);
}

/**
 * All three fields are optional, and each caller sends just one: `omitir` to skip a step, `volver`
 * to take it up again, `cerrado` to close or reopen the whole list.
 */
const useCambiar = () =>
  useAccion((api, cambio: { omitir?: Paso; volver?: Paso; cerrado?: boolean }) =>
    api.put('/inicio/primeros-pasos', cambio),
  );

/**
 * The early returns come after the hooks because React needs the same hooks to run, in the same
 * order, on every render.
 */
export function PrimerosPasos() {
  const { tiene } = useSesion();
  const [, ir] = useLocation();
  const { data: lista, error, refetch } = usePrimerosPasos();
  const cambiar = useCambiar();
  // An agency differs only in the texts and addresses of `articulos` and `venta`; the spread of
  // PASOS supplies the others.
  const explicaciones = tiene('unidades') ? DE_UNA_AGENCIA : PASOS;
  // The comparison with `false` also covers a list that hasn't come yet. While it is missing or
  // closed nothing counts as pending, so F2 gets no action from here.
  const faltan = lista?.cerrado === false ? lista.pasos.filter((p) => !p.hecho && !p.omitido) : [];
  // As in the list itself, F2 loads the first one.
  useAtajos({ F2: faltan.some((p) => p.id === 'articulos') && (() => ir(explicaciones.articulos[2])) });
  // The error matters only when there is no list at all. If an earlier answer is still held, the
  // checklist stays in view instead of giving way to the failure.
  if (!lista) {
    return (
      error && (
        <Tarjeta titulo="Primeros pasos">
          <Falla error={error} reintentar={refetch} />
        </Tarjeta>
      )
    );
  }
  // ReabrirPasos is what can bring it back from here.
  if (lista.cerrado) return null;

  const { pasos } = lista;
  // Skipped steps count as ready too. With 7 steps, 3 done and 1 skipped, `faltan` holds 3, so
  // this gives 4 and the bar stands at 400 / 7, about 57%.
  const listos = pasos.length - faltan.length;
  return (
    <Tarjeta
      titulo="Primeros pasos"
      ayuda={
        faltan.length === 0
          ? '¡Listo! Tu comercio ya está en marcha.'
          : `Llevás ${listos} de ${pasos.length}. Se marcan solos.`
      }
      acciones={
        <Boton
          size="xs"
          aria-label="Cerrar los primeros pasos"
          onClick={() => cambiar.hacer({ cerrado: true })}
        >
          Cerrar
        </Boton>
      }
    >
      <Progress value={(listos * 100) / pasos.length} aria-label="Pasos hechos" />
      <div>
        {pasos.map(({ id, hecho, omitido }, i) => {
          // The Record type demands an entry for every Paso, so a new step in the service's type
          // won't compile until both tables cover it.
          const [frase, detalle, direccion] = explicaciones[id];
          const titulo = decir(frase);
          // Being done outranks being skipped: a step with both marks gets the green check and no
          // button, as the colour and the button look at `hecho` first.
          const falta = !hecho && !omitido;
          // Used only when the step isn't pending; a pending one shows its number in the list,
          // counted from 1.
          const Icono = hecho ? IconCheck : IconMinus;
          return (
            <Group key={id} gap="sm" wrap="nowrap">
              <Linea
                marca={
                  falta ? (
                    i + 1
                  ) : (
                    <Icono size="1.125rem" role="img" aria-label={hecho ? 'Hecho' : 'Salteado'} />
                  )
                }
                color={hecho ? 'green' : omitido ? 'gray' : 'indigo'}
                hacer={direccion}
                detalle={falta && decir(detalle)}
              >
                <Text span inherit c={falta ? undefined : 'dimmed'} fw={falta ? 600 : undefined}>
                  {titulo}
                </Text>
              </Linea>
              {!hecho && (
                <Boton
                  size="compact-xs"
                  variant="subtle"
                  className={clases.saltear}
                  aria-label={`${omitido ? 'Retomar' : 'Saltear'}: ${titulo}`}
                  onClick={() => cambiar.hacer(omitido ? { volver: id } : { omitir: id })}
                >
                  {omitido ? 'Retomar' : 'Saltear'}
                </Boton>
              )}
            </Group>
          );
        })}
      </div>
    </Tarjeta>
  );
}

/** Brings a closed checklist back, while any step isn't done. */
export function ReabrirPasos() {
  const lista = usePrimerosPasos().data;
  const cambiar = useCambiar();
  // A skipped step isn't done, so a closed list whose only remaining steps were skipped can still
  // be reopened. Once every step is done the button goes away for good, unless the service unmarks
  // one.
  if (!lista?.cerrado || lista.pasos.every((p) => p.hecho)) return null;
  return (
    <Boton
      variant="subtle"
      size="xs"
      ml="auto"
      icono={IconListCheck}
      onClick={() => cambiar.hacer({ cerrado: false })}
    >
      Ver los primeros pasos
    </Boton>
  );
}
