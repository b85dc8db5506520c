/*
 * Chooses the screen from the current place, after preparing the catalogue and merging the shop's
 * customers with those made on this phone. Screens that need no customer are settled first; the
 * rest look theirs up by the `de` of the place.
 */
import { useMemo } from 'react';
import type { CatalogoPreventista } from '#shared/preventa.ts';
import { Anotado } from '../comun/Anotado.tsx';
import { Local } from '../comun/Local.tsx';
import { pasarA, useLugar } from '../comun/navegacion.ts';
import { YaNoEsta } from '../comun/Pantalla.tsx';
import { Opciones } from '../comun/piezas.tsx';
import { useTelefono } from '../comun/useTelefono.ts';
import { Precios } from './Articulos.tsx';
import { ClienteNuevo } from './ClienteNuevo.tsx';
import { Clientes, Ficha } from './Clientes.tsx';
import { clientesDe, prepararCatalogo } from './catalogo.ts';
import { Pedido } from './Pedido.tsx';
import { Pedidos } from './Pedidos.tsx';

const SOLAPAS = [
  ['inicio', 'Clientes'],
  ['catalogo', 'Catálogo'],
  ['pedidos', 'Pedidos'],
] as const;

export function Preventa({ recibido }: { recibido: CatalogoPreventista }) {
  const { envios, vinculoId } = useTelefono();
  const { vista, de } = useLugar();
  // Preparing builds the search and the variant map, so it is done once per catalogue received.
  // The stable object also keeps the customers below from being merged again on each render.
  const catalogo = useMemo(() => prepararCatalogo(recibido), [recibido]);
  const clientes = useMemo(() => clientesDe(catalogo, envios, vinculoId), [catalogo, envios, vinculoId]);
  const solapas = (
    <Opciones<string>
      etiqueta="Secciones"
      opciones={SOLAPAS}
      elegidas={[vista]}
      elegir={(otra) => pasarA(otra)}
    />
  );

  if (vista === 'catalogo') return <Precios catalogo={catalogo} solapas={solapas} />;
  if (vista === 'pedidos') return <Pedidos catalogo={catalogo} solapas={solapas} />;
  if (vista === 'envios') return <Anotado />;
  if (vista === 'nuevo') return <ClienteNuevo catalogo={catalogo} />;
  // Catches 'inicio' and any other view that names no customer.
  if (de === undefined) return <Clientes catalogo={catalogo} clientes={clientes} solapas={solapas} />;

  // `de` may be the `ref` of a customer made here, which `nuevos` maps to the shop's id. If two
  // refs lead to id 57, clientesDe keeps just one as `clave`, and the other still finds the
  // customer by id.
  const id = catalogo.nuevos[de] ?? de;
  const cliente = clientes.find((uno) => uno.clave === de || uno.id === id);
  if (!cliente) return <YaNoEsta que="Ese cliente" />;
  if (vista === 'local') return <Local clienteId={cliente.id} nombre={cliente.n} />;
  if (vista === 'cliente') return <Ficha catalogo={catalogo} cliente={cliente} />;
  // The key starts the order afresh for another customer, while going from picking to review keeps
  // the same component.
  return <Pedido key={de} catalogo={catalogo} cliente={cliente} revisando={vista === 'revisar'} />;
}
