/*
 * Draws up a new quote and posts it to /presupuestos. Lines and customer live in the draft from
 * useBorrador, while validity, price list, discount and notes live in the form state; each render
 * derives the subtotal and the discount from both, so the total on screen and the request use the
 * same figures. Recognising a customer may switch the list, which reprices the lines through
 * subtotalDe and precioDe. The list and discount fields are shown just to users who may edit
 * sales.
 */
import { Group, NativeSelect } from '@mantine/core';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { Presupuesto } from '#servidor/lib/ventas/presupuestos.ts';
import { entero, totalBase } from '#shared/ventas.ts';
import { useCatalogos, useListasDeClientes } from '@/catalogo/catalogos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { CampoDinero, CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { comoOpciones, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { CampoDias, CampoNotas } from '@/ventas/papeles/Campos.tsx';
import { datosDe } from '@/ventas/papeles/CamposCliente.tsx';
import { type Inicial, type PropsNuevo, Redaccion, useBorrador } from '@/ventas/papeles/Redaccion.tsx';
import { precioDe, subtotalDe } from '@/ventas/papeles/renglones.ts';

interface Datos {
  dias: number | null;
  /**
   * Null means no special list: the selector shows it as '' and turns '' back into null through
   * Number('') || null.
   */
  listaId: number | null;
  /** That of the customer whom it is for. */
  suListaId: number | null;
  /** The general discount is one of the two: a percentage follows the lines, an amount doesn't. */
  porcentaje: number | null;
  descuentoCentavos: number | null;
  notas: string;
}

export function NuevoPresupuesto({
  inicial = {},
  alCrear,
  alCerrar,
}: PropsNuevo<Presupuesto> & { inicial?: Inicial }) {
  const { puede } = useSesion();
  const libres = puede('ventas', 'editar');
  const principal = useCatalogos().listas.find((lista) => lista.principal);
  const otrasListas = useListasDeClientes();
  const borrador = useBorrador(inicial);
  // Without the right to edit sales, a list that came with the starting data is dropped, and so is
  // its percentage below, since the user would have no field to see or remove them.
  const listaInicial = (libres && inicial.listaId) || null;
  const f = useFormulario<Datos>({
    dias: 7,
    listaId: listaInicial,
    suListaId: inicial.cliente?.id === undefined ? null : listaInicial,
    porcentaje: (libres && inicial.porcentaje) || null,
    descuentoCentavos: null,
    notas: inicial.notas ?? '',
  });
  const { dias, listaId, suListaId, porcentaje, notas } = f.datos;
  const subtotal = subtotalDe(borrador.renglones, listaId);
  // With a percentage the amount is worked out anew from the current lines: 10 on a subtotal of
  // 20000 gives 2000, and 3000 once the lines reach 30000. Typing an amount sets porcentaje to
  // null, so that amount then stays.
  const descuentoCentavos =
    porcentaje === null ? f.datos.descuentoCentavos : entero((subtotal * porcentaje) / 100);

  const guardar = useAccion(
    (api) =>
      api.post<Presupuesto>('/presupuestos', {
        ...datosDe(borrador.cliente),
        clienteId: borrador.cliente.id,
        items: borrador.renglones.map((renglon) => ({
          varianteId: renglon.varianteId,
          cantidad: renglon.cantidad,
          precioUnitarioCentavos: precioDe(renglon, listaId),
          descuentoCentavos: renglon.descuentoCentavos,
        })),
        dias: dias ?? 0,
        listaId,
        descuentoCentavos,
        notas,
      }),
    {
      aviso: ({ numero }) => `Presupuesto N.º ${numero} guardado`,
      deshacer: true,
      enFormulario: true,
      alTerminar: alCrear,
    },
  );

  /** As at the till: one that was chosen by hand stays for whoever has none. */
  const usarSuLista = (cliente?: Cliente) => {
    if (!libres) return false;
    // A list id that isn't among otrasListas counts as having none.
    const suya = otrasListas.find((l) => l.id === cliente?.listaId)?.id ?? null;
    // The customer's own list wins. Without one, suListaId tells where the current list came from:
    // null means no customer brought it, so list 3 picked by hand stays; if it is 3 because the
    // last customer had it, the list goes back to null.
    const laDeAhora = suya ?? (suListaId === null ? listaId : null);
    f.cambiar({ listaId: laDeAhora, suListaId: suya });
    // Compared with the list of this render, so the answer tells whether the list really changed.
    return laDeAhora !== listaId;
  };
  return (
    <Redaccion
      titulo="Nuevo presupuesto"
      borrador={borrador}
      precios={{ listaId, libres }}
      totalCentavos={totalBase([{ totalCentavos: subtotal }], descuentoCentavos ?? 0).total}
      clienteOpcional
      alReconocer={usarSuLista}
      enviar={{ texto: 'Guardar', ...guardar }}
      alCerrar={alCerrar}
    >
      <CampoDias label="Vale por" {...f.campo('dias')} />
      {libres && otrasListas.length > 0 && (
        <NativeSelect
          label="Lista de precios"
          value={listaId ?? ''}
          onChange={(evento) => f.cambiar({ listaId: Number(evento.currentTarget.value) || null })}
          data={comoOpciones(otrasListas, principal?.nombre ?? 'La de siempre')}
        />
      )}
      {libres && (
        <Group gap="xs" wrap="nowrap" align="start">
          <CampoPorcentaje
            label="Descuento"
            flex="0 0 5.5rem"
            valor={porcentaje}
            alCambiar={(nuevo) => f.cambiar({ porcentaje: nuevo, descuentoCentavos: null })}
          />
          <CampoDinero
            label="O en pesos"
            flex={1}
            valor={descuentoCentavos}
            alCambiar={(nuevo) => f.cambiar({ porcentaje: null, descuentoCentavos: nuevo })}
          />
        </Group>
      )}
      <CampoNotas maxLength={400} description="Salen en el presupuesto." {...f.texto('notas')} />
    </Redaccion>
  );
}
