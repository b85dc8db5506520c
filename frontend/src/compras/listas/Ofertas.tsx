/*
 * Shows on a product which suppliers offer it, how old each one's list is and at what cost, with a
 * badge where the server marked the offer as cheapest. The rows keep the order of the answer.
 */
import { Badge } from '@mantine/core';
import type { OpcionProveedor } from '#servidor/lib/compras/listasProveedor/comparar.ts';
import { Seccion } from '@/catalogo/productos/Seccion.tsx';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { haceCuanto } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/** On a product's card; nothing when no list has it. */
export function Ofertas({ productoId }: { productoId: number }) {
  const { abre, tiene } = useSesion();
  // The path is null unless the user can open the lists and has the comparison, so that nothing is
  // asked for otherwise.
  const ofertas = useConsulta<OpcionProveedor[]>(
    abre('listas') && tiene('comparar_proveedores') ? `/listas/articulo/${productoId}` : null,
  ).data;
  // Loading, not allowed and no offers look the same here: the section is absent.
  if (!ofertas?.length) return null;
  return (
    <Seccion titulo="Quién lo ofrece">
      <div>
        {ofertas.map(({ proveedorId, proveedor, fecha, costoCentavos, masBarato }) => (
          <Dato
            key={proveedorId}
            titulo={
              <>
                <Enlace a={`/listas/${proveedorId}`}>{proveedor}</Enlace> · lista de{' '}
                {haceCuanto(fecha).toLowerCase()}
              </>
            }
          >
            {masBarato && (
              <Badge color="green" mr="xs">
                Más barato
              </Badge>
            )}
            <Dinero centavos={costoCentavos} />
          </Dato>
        ))}
      </div>
    </Seccion>
  );
}
