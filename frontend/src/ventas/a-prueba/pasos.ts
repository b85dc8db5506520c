/*
 * Brings the garments of a trial into a sale at the till and keeps those lines in step with the
 * trial. Reading yields a function that adds the lines to a draft; bringing up to date removes the
 * lines whose garment is no longer out. Both go through leerPrueba, which first waits for pending
 * scanned returns.
 */
import type { Prueba } from '#servidor/lib/catalogo/aPrueba.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { enumerar } from '@/nucleo/formato.ts';
import { agregar, type Renglon, sinRenglones } from '@/ventas/vender/cuentas/borrador.ts';
import { dePrendas } from '@/ventas/vender/cuentas/renglones.ts';
import { leer } from '@/ventas/vender/mostrador/cola.ts';
import { cambiar } from '@/ventas/vender/mostrador/estado.ts';
import type { Pasos } from '@/ventas/vender/pasos.ts';
import { afueraDe, entre, type Pruebas, vueltas } from './pruebas.ts';
import { pruebasDe } from './reglas.ts';

export const pruebas: Pasos<'prueba'> = {
  papel: {
    origen: 'prueba',
    pantalla: 'a-prueba',
    tecla: 'A',
    texto: 'Cobrar prendas a prueba',
    enLaVenta: pruebasDe,
    async leer(id, venta) {
      const prueba = await leerPrueba(id);
      // A closed trial is rejected with the same error as one not found.
      if (prueba.cerrada !== null) throw yaNoEstan();
      return {
        que: `las prendas de ${prueba.cliente}`,
        lugar: pruebasDe(venta).includes(id) ? 'sumar' : undefined,
        de: prueba,
        // Folds the lines one by one onto the draft it receives, so what the sale already had is
        // kept.
        poner: (b) => dePrendas('prueba', afueraDe(prueba), id).reduce(agregar, b),
      };
    },
    /** Another till may have taken some back, or charged them. */
    async alDia(id, { renglones }) {
      const afuera = afueraDe(await leerPrueba(id)).map((prenda) => prenda.id);
      // Matches only lines of this trial whose item is no longer out. If the sale charges items 7
      // and 8 and 8 has come back, afuera holds 7 and just the line of 8 goes.
      const seCerro = ({ origen }: Renglon) =>
        origen?.tipo === 'prueba' && origen.papelId === id && !afuera.includes(origen.itemId);
      const cerradas = renglones.filter(seCerro).map((r) => r.nombre);
      // Leaves the sale untouched, and shows no notice, when nothing dropped out.
      if (cerradas.length === 0) return;
      cambiar(
        (b) => sinRenglones(b, seCerro),
        `Salió de la venta lo que ya no está a prueba: ${enumerar(cerradas)}`,
      );
    },
  },
};

async function leerPrueba(id: number): Promise<Prueba> {
  // Must come before the read: a garment just scanned as returned could otherwise still be listed
  // as out and end up charged.
  await vueltas();
  const prueba = entre(await leer<Pruebas>('/pruebas'), id);
  if (!prueba) throw yaNoEstan();
  return prueba;
}

const yaNoEstan = () => new ErrorApi('Esas prendas ya no están a prueba.');
