import type { ComponentType } from 'react';
import { navigate } from 'wouter/use-browser-location';
import type { Inicial, PropsNuevo } from '@/ventas/papeles/Redaccion.tsx';
import { comoPorcentaje } from '@/ventas/papeles/renglones.ts';
import { type Borrador, borradorNuevo } from '../cuentas/borrador.ts';
import { descuentoDe, sumasDe } from '../cuentas/sumas.ts';
import { enOrden, hayTarea, preguntar } from './cola.ts';
import { borrador, cambiar } from './estado.ts';
import { leerConfig, leerPrecios } from './tarifas.ts';

/** The customer won't pay it today: the sale becomes a paper, and that opens to be printed. */

/** What was paid, or came from another paper, has no place in a new one. */
export const sePuedeGuardar = ({ renglones, anticipos, pagos }: Borrador) =>
  renglones.length > 0 && renglones.every((r) => !r.origen) && anticipos.length + pagos.length === 0;

export function guardarComo(
  pantalla: string,
  Formulario: ComponentType<PropsNuevo<{ id: number }> & { inicial: Inicial }>,
): void {
  enOrden(async () => {
    const inicial = await inicialDe(borrador.leer());
    const papel = await preguntar<{ id: number }>(({ alResponder, alCerrar }) => (
      <Formulario inicial={inicial} alCrear={alResponder} alCerrar={alCerrar} />
    ));
    if (!papel) return;
    cambiar(borradorNuevo);
    // Whoever went on scanning is with the next customer, and must see that sale.
    if (!hayTarea('entrada')) navigate(`/${pantalla}/${papel.id}`);
  });
}

async function inicialDe(venta: Borrador): Promise<Inicial> {
  const { renglones, cliente, nombre = '', telefono = null, listaId, notas } = venta;
  const config = await leerConfig();
  const { descuentoCentavos, subtotalCentavos } = sumasDe(venta, config);
  const catalogo = await leerPrecios(renglones, null);
  // The paper may still go to any other list.
  const listas = await Promise.all(
    config.listas.map(async ({ id }) => ({ id, precios: await leerPrecios(renglones, id) })),
  );
  return {
    renglones: renglones.map((r) => ({
      varianteId: r.varianteId,
      nombre: r.nombre,
      unidad: r.unidad,
      cantidad: r.cantidad,
      stock: r.stock,
      catalogoCentavos: catalogo[r.varianteId] ?? r.listaCentavos,
      precios: Object.fromEntries(
        listas.map(({ id, precios }) => [id, precios[r.varianteId] ?? r.listaCentavos]),
      ),
      escritoCentavos: r.precioCentavos,
      descuentoCentavos: descuentoDe(r) || null,
    })),
    cliente: cliente ?? { nombre, telefono },
    listaId,
    porcentaje: comoPorcentaje(descuentoCentavos, subtotalCentavos),
    notas,
  };
}
