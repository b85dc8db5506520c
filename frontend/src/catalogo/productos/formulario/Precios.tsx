/*
 * Edits the sale price, the cost and the markup between them, and the prices of the other lists.
 * The markup is not part of the draft: typing it computes a rounded price, and otherwise it is
 * derived from cost and price. Below the fields, the gain is shown as an amount and as a share of
 * the price.
 */
import { SimpleGrid, Text } from '@mantine/core';
import { useState } from 'react';
import { formatearImporte } from '#shared/formato.ts';
import { precioConPorcentaje } from '#shared/redondeos.ts';
import { useCatalogos } from '@/catalogo/catalogos.ts';
import { useRedondeo } from '@/catalogo/Redondeo.tsx';
import { CampoDinero, CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import type { Formulario } from '@/nucleo/componentes/formulario.ts';
import { formatearPorcentaje, nombreUnidad } from '@/nucleo/formato.ts';
import { margen, recargo, useColorDelMargen } from '../ganancia.ts';
import { type Borrador, sumarKit } from './borrador.ts';

/** The price is typed, or comes from the cost and what is added to it. */
export function Precios({ f, esNuevo }: { f: Formulario<Borrador>; esNuevo: boolean }) {
  const { unidad, forma, kit, precioCentavos } = f.datos;
  // A kit costs what its parts add up to. Its cost field is disabled and shows this sum, because
  // valor comes after the spread of f.campo and overrides it.
  const costoCentavos = forma === 'kit' ? sumarKit(kit, 'costoCentavos') : f.datos.costoCentavos;
  const redondeo = useRedondeo();
  const colorDe = useColorDelMargen();
  // Rounding makes the real percentage another one: the typed one stays for as long as it is being typed.
  const [escrito, setEscrito] = useState<number | null>();
  // Measured over the price, unlike the markup: a cost of 8000 and a price of 10000 gain 2000,
  // which is 20% of the price but 25% over the cost. Null hides the line.
  const ganancia = margen({ costoCentavos, precioCentavos });
  const por = unidad === 'u' ? '' : ` por ${nombreUnidad(unidad)}`;

  // Undefined in escrito means the percentage is derived, while null means the user emptied the
  // field, which must stay empty until it loses focus.
  function recargar(porcentaje: number | null): void {
    setEscrito(porcentaje);
    // Without a percentage or a cost there is nothing to compute, and the price stays as it was.
    if (porcentaje === null || !costoCentavos) return;
    // Negative percentages are accepted, and one below -100 would give a price under zero.
    f.cambiar({ precioCentavos: Math.max(0, precioConPorcentaje(costoCentavos, porcentaje, redondeo)) });
  }

  return (
    <div>
      <SimpleGrid cols={3} spacing="sm">
        <CampoDinero
          label={`Precio de venta${por}`}
          required={esNuevo}
          placeholder="0: sin precio"
          {...f.campo('precioCentavos')}
        />
        <CampoDinero
          label={`Precio de compra${por}`}
          disabled={forma === 'kit'}
          {...f.campo('costoCentavos')}
          valor={costoCentavos}
        />
        <CampoPorcentaje
          label="Recargo sobre la compra"
          negativos
          disabled={!costoCentavos}
          valor={escrito === undefined ? recargo({ costoCentavos, precioCentavos }) : escrito}
          alCambiar={recargar}
          onBlur={({ currentTarget }) => currentTarget.dataset.ilegible || setEscrito(undefined)}
        />
      </SimpleGrid>
      {ganancia !== null && (
        <Text size="xs" mt="0.375rem" c={colorDe(ganancia) ?? 'dimmed'}>
          {ganancia < 0 ? 'Perdés' : 'Ganás'} {formatearImporte((precioCentavos ?? 0) - (costoCentavos ?? 0))}
          , el {formatearPorcentaje(Math.abs(ganancia), 1)} del precio.
        </Text>
      )}
    </div>
  );
}

export function PreciosDeLista({ f }: { f: Formulario<Borrador> }) {
  const { precios } = f.datos;
  // The main list gets no field here.
  const listas = useCatalogos().listas.filter((lista) => !lista.principal);
  if (listas.length === 0) return null;
  // Prices are kept by list id. A missing entry and a null one both show as empty, and changing
  // one list copies the others along.
  return (
    <SimpleGrid cols={3} spacing="sm">
      {listas.map(({ id, nombre }) => (
        <CampoDinero
          key={id}
          label={nombre}
          placeholder="El de venta"
          valor={precios[id] ?? null}
          alCambiar={(centavos) => f.cambiar({ precios: { ...precios, [id]: centavos } })}
        />
      ))}
    </SimpleGrid>
  );
}
