/*
 * Edits one line of the sale, or completes one that is being added without its weight or price.
 * The form's data is turned on each render into cambiado, the line as it would be, and that single
 * value feeds the checks, the amount shown and the answer. Quantity can also be derived from an
 * amount of money. Existencias shows the stock to cut or weigh from, and can open a closed bag
 * without leaving the dialog.
 */
import { Group, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { formatearDinero } from '#shared/formato.ts';
import { CANTIDAD_MAXIMA } from '#shared/limites.ts';
import { esCantidadDe, UNIDADES } from '#shared/productos.ts';
import { totalRenglon } from '#shared/ventas.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoCantidad, CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCantidad, nombreUnidad } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { maximoDe, type RenglonNuevo, vaEntero, vuelve } from '../cuentas/borrador.ts';
import { precioDe, rebajaPara, totalDelRenglon } from '../cuentas/sumas.ts';
import type { Respuesta } from '../mostrador/cola.ts';
import { AvisoDePin } from './Autorizar.tsx';
import { CampoRebaja, esExcesiva } from './CampoRebaja.tsx';

/**
 * The answer is a whole line, not just the fields that changed.
 */
interface Props extends Respuesta<RenglonNuevo> {
  renglon: RenglonNuevo;
  /** When the line is being added, and lacks its weight or its price. */
  nuevo?: boolean;
  /**
   * Without it the dialog works the same, but shows no stock.
   */
  producto?: FichaProducto;
  /** How much of it somebody ordered, in their words. */
  pedido?: string | null;
}

export function FormularioRenglon(props: Props) {
  const { renglon, nuevo, producto: leido, pedido, alResponder, alCerrar } = props;
  const { puede } = useSesion();
  // A bag may be opened right here.
  const { data: producto = leido } = useConsulta<FichaProducto>(
    leido?.suelto ? `/productos/${leido.id}` : null,
  );
  const { nombre, unidad, listaCentavos, origen } = renglon;
  // A zero quantity, or a zero price on a new line, starts as null, so the field is empty and has
  // to be filled in. On an existing line a price of zero is kept as it is.
  const f = useFormulario({
    cantidad: renglon.cantidad || null,
    precio: nuevo && precioDe(renglon) === 0 ? null : precioDe(renglon),
    rebaja: renglon.rebaja,
    perdida: (origen?.tipo === 'ticket' && origen.perdida) || '',
  });
  const [importe, setImporte] = useState<number | null>(null);
  const { cantidad, precio, rebaja, perdida } = f.datos;
  // The tighter of the line's own limit and the general one.
  const maximo = Math.min(maximoDe(renglon), CANTIDAD_MAXIMA);
  const base = totalRenglon(precio ?? 0, cantidad ?? 0);
  // The discount as it applies to the quantity being typed; this, and not the raw one, is shown in
  // the field and checked against the base.
  const rebajado = rebajaPara(cantidad ?? 0, rebaja);
  // A price equal to the list's is stored as undefined, so the line counts as having no price of
  // its own. Stock is renewed just for lines that already carried it and articles sold loose,
  // since opening a bag changes it.
  const cambiado: RenglonNuevo = {
    ...renglon,
    stock: renglon.stock !== undefined && producto?.suelto ? producto.stock : renglon.stock,
    cantidad: cantidad ?? 0,
    precioCentavos: precio === null || precio === listaCentavos ? undefined : precio,
    rebaja,
    origen: origen?.tipo === 'ticket' ? { ...origen, perdida: perdida.trim() || undefined } : origen,
  };
  // An empty quantity counts as 0 in cambiado, while an empty price is checked on its own, because
  // there null would pass for the list price.
  const completo =
    esCantidadDe(unidad, cambiado.cantidad) &&
    cambiado.cantidad <= maximo &&
    precio !== null &&
    !esExcesiva(rebajado, base);
  // Decides on the PIN notice. With a list price of 1000 and a line at 900, typing 950 shows it,
  // but 900 or 1000 doesn't. An article without a list price never triggers it by price.
  const otroPrecio =
    precio !== null && precio !== precioDe(renglon) && precio !== listaCentavos && listaCentavos > 0;

  /** "Dame $ 2.000 de queso": as much as doesn't go over that. */
  function porImporte(centavos: number | null): void {
    // For a unit with 3 decimals the scale is 1000: 200000 centavos at 850000 per unit gives
    // 235.29, cut to 235, that is 0.235, which costs 199750. Rounding up instead would go over the
    // amount asked for.
    const escala = 10 ** UNIDADES[unidad].decimales;
    setImporte(centavos);
    // An empty amount, or a price that is empty or zero, clears the quantity, which also avoids
    // dividing by zero.
    f.cambiar({ cantidad: centavos && precio ? Math.floor((centavos * escala) / precio) / escala : null });
  }

  // Lines that come back offer neither price nor discount, and one that goes whole has its
  // quantity locked. The reason for a loss is offered just for lines from a ticket, to those who
  // may edit sales.
  return (
    <Dialogo
      titulo={nombre}
      subtitulo={
        listaCentavos > 0
          ? `${formatearDinero(listaCentavos)} por ${nombreUnidad(unidad)}`
          : 'No tiene precio: escribilo vos.'
      }
      alCerrar={alCerrar}
      enviar={{
        texto: nuevo ? 'Agregar' : 'Cambiar',
        hacer: () => alResponder(cambiado),
        deshabilitado: !completo,
      }}
    >
      <Columnas minimo={7}>
        <CampoCantidad
          label={vuelve(renglon) ? 'Cuánto vuelve' : 'Cantidad'}
          required
          description={pedido && `Encargó ${pedido}.`}
          unidad={unidad}
          disabled={vaEntero(renglon)}
          error={cambiado.cantidad > maximo && `Hasta ${formatearCantidad(maximo, unidad)}.`}
          valor={cantidad}
          alCambiar={(nueva) => {
            // A quantity typed by hand no longer matches the amount it may have come from, so that
            // field is emptied.
            setImporte(null);
            f.cambiar({ cantidad: nueva });
          }}
        />
        {unidad !== 'u' && listaCentavos > 0 && !vuelve(renglon) && (
          <CampoDinero label="O por importe" valor={importe} alCambiar={porImporte} />
        )}
        {!vuelve(renglon) && <CampoDinero label="Precio" required {...f.campo('precio')} />}
      </Columnas>
      {!vuelve(renglon) && !nuevo && (
        <CampoRebaja baseCentavos={base} {...f.campo('rebaja')} valor={rebajado} />
      )}
      {origen?.tipo === 'ticket' && puede('ventas', 'editar') && (
        <TextInput
          label="Si no se puede volver a vender, por qué"
          placeholder="Fallado, roto, vencido…"
          description="Con un motivo se anota como pérdida y no vuelve al stock."
          maxLength={80}
          {...f.texto('perdida')}
        />
      )}
      {producto && <Existencias producto={producto} />}
      <Dato titulo="Importe" fuerte>
        <Dinero centavos={totalDelRenglon(cambiado)} />
      </Dato>
      {(otroPrecio || rebaja) && <AvisoDePin />}
    </Dialogo>
  );
}

/** What there is to cut or to weigh from. */
function Existencias({ producto }: { producto: FichaProducto }) {
  const { suelto, stock, unidad } = producto;
  const { tiene } = useSesion();
  // Roll and remnant figures are left out when the business doesn't have this feature.
  const rollo = tiene('fracciones_kits') ? producto.rollo : null;
  const medida = (cantidad: number) => formatearCantidad(cantidad, unidad);
  // Opens one bag per confirmation, and the question says how much passes to the loose stock. The
  // fallback of 0 covers articles without suelto, for which the button isn't rendered.
  const abrirBolsa = useAccion((api) => api.post(`/productos/${producto.id}/abrir-bolsa`, { bolsas: 1 }), {
    aviso: `Abriste una bolsa de ${suelto?.nombre}`,
    deshacer: true,
    pregunta: {
      titulo: '¿Abrir una bolsa?',
      texto: `Pasan ${medida(suelto?.cantidad ?? 0)} al suelto.`,
      boton: 'Abrir',
    },
  });
  // Comes after the hooks because React needs them to run in the same order on each render.
  // Nothing is shown for articles whose stock isn't tracked or whose unit is 'u'.
  if (!producto.controlaStock || unidad === 'u') return null;
  return (
    <Group justify="space-between" gap="xs" wrap="nowrap">
      <Text size="sm" c="dimmed">
        Hay {medida(stock)}.{suelto && ` Bolsas cerradas: ${formatearCantidad(suelto.bolsasEnStock)}.`}
        {rollo && rollo.empezado > 0 && ` Al rollo empezado le quedan ${medida(rollo.empezado)}.`}
        {rollo?.retazos &&
          rollo.retazos.stock > 0 &&
          ` En retazos, ${medida(rollo.retazos.stock)} a ${formatearDinero(rollo.retazos.precioCentavos)}.`}
      </Text>
      {suelto && suelto.bolsasEnStock >= 1 && (
        <Boton tecla="F4" flex="none" disabled={abrirBolsa.ocupada} onClick={abrirBolsa.hacer}>
          Abrir una bolsa
        </Boton>
      )}
    </Group>
  );
}
