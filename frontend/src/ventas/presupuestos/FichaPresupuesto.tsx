/*
 * Shows one quote at its address and offers what can be done with it: print or send it, charge it,
 * annul it, or start another from it. The quote is fetched first and handed to the detail, which
 * sets the agreed total against what the same lines would cost today. Redoing it reads each
 * product again, builds a draft at current prices and opens the new quote form on that draft. The
 * comparison and the draft share one percentage for the overall discount, so both scale it alike.
 */
import { Text } from '@mantine/core';
import { IconCopy, IconTruckDelivery } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { Presupuesto } from '#servidor/lib/ventas/presupuestos.ts';
import { formatearDia, formatearDinero, juntar } from '#shared/formato.ts';
import { estadoDePresupuesto } from '#shared/papeles.ts';
import { sumarPor } from '#shared/tablas.ts';
import { entero } from '#shared/ventas.ts';
import { articuloDe } from '@/catalogo/articulos.ts';
import { useCatalogos } from '@/catalogo/catalogos.ts';
import { leerFicha } from '@/catalogo/leer.ts';
import { abrirEnVender } from '@/nucleo/alMostrador.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Cifra, Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { BotonQuitar, Ficha, Filas, Leida, Notas } from '@/nucleo/componentes/Ficha.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { preferencia } from '@/nucleo/preferencias.ts';
import { puede, tiene, useSesion } from '@/nucleo/sesion/sesion.ts';
import { AlMostrador, EnlaceVenta, FilaArticulo } from '@/ventas/papeles/enFicha.tsx';
import type { PropsFicha } from '@/ventas/papeles/Papeles.tsx';
import type { Inicial } from '@/ventas/papeles/Redaccion.tsx';
import { comoPorcentaje, renglonDe } from '@/ventas/papeles/renglones.ts';
import { comoImpreso, importeDe } from '@/ventas/papeles/textos.ts';
import { NuevoPresupuesto } from './NuevoPresupuesto.tsx';
import { comprobanteDe, mensajeDe, tituloDe } from './papel.tsx';

/**
 * True prints on an A4 sheet and false on the ticket's paper. The choice belongs to the
 * preference, not to the quote, so changing it on one record holds for the others too.
 */
const enHoja = preferencia('presupuesto-en-hoja', [true, false]);

export function FichaPresupuesto({ clave, alCerrar }: PropsFicha) {
  // The key arrives as text from the address, and here it is the quote's numeric id, not the
  // number that people read.
  return (
    <Leida
      consulta={useConsulta<Presupuesto>(`/presupuestos/${Number(clave)}`)}
      titulo="Presupuesto"
      alCerrar={alCerrar}
    >
      {(presupuesto) => <Detalle presupuesto={presupuesto} alCerrar={alCerrar} />}
    </Leida>
  );
}

function Detalle({ presupuesto, alCerrar }: { presupuesto: Presupuesto; alCerrar(): void }) {
  const { id, estado, vencido, items, descuentoCentavos, totalCentavos, ventaNumero } = presupuesto;
  const { comercio, decir } = useSesion();
  // Stays undefined when the quote has no list or its list is no longer among the catalogue's;
  // only the name is lost, as the amounts come with the quote.
  const lista = useCatalogos().listas.find((l) => l.id === presupuesto.listaId);
  const hoja = useCelda(enHoja);
  const abierto = estado === 'abierto';
  const edita = puede('presupuestos', 'editar');
  // Only shown while the quote is open and this differs from the agreed total. Charging still uses
  // the quoted prices, so this figure is there to compare and must not reach the till.
  const hoy = totalDeHoy(presupuesto);
  return (
    <Ficha
      titulo={juntar(tituloDe(presupuesto), presupuesto.cliente)}
      estado={estadoDePresupuesto(presupuesto)}
      detalle={`${vencido ? 'Valía' : 'Vale'} hasta el ${formatearDia(presupuesto.vence)}`}
      alCerrar={alCerrar}
      cifras={
        <>
          <Cifra
            titulo="Total"
            detalle={descuentoCentavos > 0 && `Con ${formatearDinero(descuentoCentavos)} de descuento`}
          >
            <Dinero centavos={totalCentavos} />
          </Cifra>
          {abierto && hoy !== totalCentavos && (
            <Cifra
              titulo="Con los precios de hoy"
              color="orange"
              detalle="Al cobrarlo valen los del presupuesto."
            >
              <Dinero centavos={hoy} />
            </Cifra>
          )}
        </>
      }
      acciones={edita && <Acciones presupuesto={presupuesto} />}
      quitar={edita && abierto && <Anular presupuesto={presupuesto} />}
      papel={
        <Entregar
          comprobante={comprobanteDe(presupuesto, hoja)}
          mensaje={mensajeDe(presupuesto, comercio.nombre)}
          telefono={presupuesto.telefono}
        />
      }
      principal={
        abierto && <AlMostrador onClick={() => abrirEnVender('presupuesto', id)}>Cobrar</AlMostrador>
      }
    >
      <Filas titulo={decir('{Productos}')}>
        {items.map((item) => (
          <FilaArticulo
            key={item.id}
            renglon={comoImpreso(item)}
            mas={
              abierto &&
              item.precioHoyCentavos > 0 &&
              item.precioHoyCentavos !== item.precioCentavos && (
                <Text span inherit c="orange">
                  hoy {formatearDinero(item.precioHoyCentavos)}
                </Text>
              )
            }
          />
        ))}
      </Filas>
      <Notas>{presupuesto.notas}</Notas>
      <div>
        <Dato titulo="Se cobró en">{ventaNumero !== null && <EnlaceVenta numero={ventaNumero} />}</Dato>
        <Dato titulo="Celular">{presupuesto.telefono}</Dato>
        <Dato titulo="Lista de precios">{lista?.nombre}</Dato>
        <Dato titulo="Lo hizo">{`${presupuesto.usuario} · ${cuando(presupuesto.fecha)}`}</Dato>
        <Dato titulo="Se imprime en">
          <Filtros
            nombre="Se imprime en"
            valor={hoja}
            alCambiar={enHoja.poner}
            opciones={[
              { valor: true, titulo: 'Hoja A4' },
              { valor: false, titulo: 'Papel del ticket' },
            ]}
          />
        </Dato>
      </div>
    </Ficha>
  );
}

/**
 * Redoing is offered in any state, since it leaves this quote as it is. Charging it as a job needs
 * an open quote, the shop's feature and permission to sell.
 */
function Acciones({ presupuesto }: { presupuesto: Presupuesto }) {
  const { id, estado } = presupuesto;
  const [, ir] = useLocation();
  // null keeps the form closed. It is mounted once the copy is ready, so that it starts with its
  // lines already in place.
  const [copia, setCopia] = useState<Inicial | null>(null);
  // Reads the products on the click rather than when the record opens, so the prices are those of
  // that moment.
  const copiar = useAccion(() => copiaDe(presupuesto), { alTerminar: setCopia });
  return (
    <>
      <Boton icono={IconCopy} tecla="R" loading={copiar.ocupada} onClick={copiar.hacer}>
        Rehacer con precios de hoy
      </Boton>
      {estado === 'abierto' && tiene('presupuesto_obra') && puede('ventas') && (
        <Boton icono={IconTruckDelivery} tecla="O" onClick={() => abrirEnVender('obra', id)}>
          Cobrar como obra
        </Boton>
      )}
      {copia && (
        <NuevoPresupuesto
          inicial={copia}
          alCerrar={() => setCopia(null)}
          alCrear={(nuevo) => ir(`/presupuestos/${nuevo.id}`)}
        />
      )}
    </>
  );
}

function Anular({ presupuesto: { id, numero } }: { presupuesto: Presupuesto }) {
  // The id goes in the route, while the texts name the quote by its number.
  const anular = useAccion((api) => api.post(`/presupuestos/${id}/anular`), {
    aviso: `Presupuesto N.º ${numero} anulado`,
    deshacer: true,
    pregunta: {
      titulo: `¿Anular el presupuesto N.º ${numero}?`,
      texto: 'Sale de la lista y ya no se puede cobrar.',
      boton: 'Anular',
      peligro: true,
    },
  });
  return (
    <BotonQuitar tecla="Delete" loading={anular.ocupada} onClick={anular.hacer}>
      Anular
    </BotonQuitar>
  );
}

/**
 * null when there is no discount or the lines add up to nothing. 1000 off lines worth 10000 gives
 * 10.
 */
const porcentajeDe = ({ items, descuentoCentavos }: Presupuesto) =>
  comoPorcentaje(
    descuentoCentavos,
    sumarPor(items, (i) => i.totalCentavos),
  );

/** What has no price in the catalogue keeps the one that it was given. */
function totalDeHoy(presupuesto: Presupuesto): number {
  // A price of 0 today means that the catalogue has none, so || is needed here: ?? would let the 0
  // through and the line would count as free. Two pieces quoted at 500 and now at 600 add 1200;
  // with 0 today they add 1000. Each line's own discount stays the same amount.
  const subtotal = sumarPor(presupuesto.items, (i) =>
    importeDe({ ...i, precioCentavos: i.precioHoyCentavos || i.precioCentavos }),
  );
  // The overall discount follows the subtotal as a percentage: 10 % off a subtotal that is now
  // 12000 takes 1200 and leaves 10800.
  return subtotal - entero((subtotal * (porcentajeDe(presupuesto) ?? 0)) / 100);
}

/** A quote never changes: one that ran out, or needs mending, is the start of another. */
async function copiaDe(presupuesto: Presupuesto): Promise<Inicial> {
  const { items, clienteId, cliente, telefono, listaId, notas } = presupuesto;
  // The products are read at once, yet the results keep the order of the quote's lines. If one
  // read fails the whole copy fails, so no draft opens with lines silently left out.
  const leidos = await Promise.all(
    items.map(async (item) => {
      const producto = await leerFicha(item.productoId);
      const variante = producto.variantes.find((v) => v.id === item.varianteId);
      // An article withdrawn, or whose variant is gone, is announced and left out; its empty array
      // disappears in the flat() below.
      if (!producto.activo || !variante) {
        avisar(`${item.nombre} ya no está a la venta.`, { falla: true });
        return [];
      }
      // Later spreads win over the catalogue's line. The typed price is added only where today's
      // is 0, and otherwise the key must be absent: precioDe takes a null as a field left empty,
      // not as a cue to use the list. Line discounts come along only for whoever may edit sales.
      return {
        ...renglonDe(articuloDe(producto, variante), item.cantidad),
        ...(item.precioHoyCentavos === 0 && { escritoCentavos: item.precioCentavos }),
        ...(puede('ventas', 'editar') && { descuentoCentavos: item.descuentoCentavos }),
      };
    }),
  );
  // The discount travels as a percentage because the new subtotal may differ, through new prices
  // or dropped lines.
  return {
    renglones: leidos.flat(),
    cliente: { id: clienteId ?? undefined, nombre: cliente ?? '', telefono },
    listaId,
    porcentaje: porcentajeDe(presupuesto),
    notas,
  };
}
