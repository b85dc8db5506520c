/*
 * Plugs works, meaning sales delivered in parts, into the selling screen. A sale becomes a work
 * either by opening a quote as one or through the option on the current sale; both ask with the
 * same dialog and store the answer in the draft.
 */
import { Alert } from '@mantine/core';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { presupuestos } from '@/ventas/presupuestos/pasos.ts';
import { enOrden, preguntar } from '@/ventas/vender/mostrador/cola.ts';
import { borrador, cambiar } from '@/ventas/vender/mostrador/estado.ts';
import type { Lugares, Pasos } from '@/ventas/vender/pasos.ts';
import type { EnLaVenta } from './reglas.ts';

export const obras: Pasos<'obra'> = {
  // A quote, sold as a work.
  papel: {
    origen: 'obra',
    pantalla: 'obras',
    tecla: 'N',
    texto: 'Ver las obras por entregar',
    enLaVenta: presupuestos.papel?.enLaVenta,
    // The quote itself was read already.
    alDia: async () => {},
    // With no quote to read, it marks the current draft instead and returns nothing. A dismissed
    // dialog also returns nothing, so the quote isn't loaded.
    async leer(presupuestoId, venta) {
      const presupuesto = await presupuestos.papel?.leer(presupuestoId, venta);
      if (!presupuesto) return void (await marcarComoObra());
      const respuesta = await preguntarObra(presupuesto.de.cliente);
      if (!respuesta) return undefined;
      const obraDelPresupuesto = respuesta.obra !== undefined;
      return {
        ...presupuesto,
        // The quote fills the draft first and the work's fields go on top; reversed, the quote
        // could overwrite them.
        poner: (b) => ({ ...presupuesto.poner(b), ...respuesta, obraDelPresupuesto }),
      };
    },
  },

  opcion: ({ obra }, { tiene }) =>
    tiene('presupuesto_obra') && {
      tecla: 'O',
      texto: obra ? 'Cambiar la obra, o sacarla' : 'Entregar por partes',
      hacer: () => enOrden(marcarComoObra),
    },

  decir: ({ obra }) => obra !== undefined && `Por partes: ${obra.nombre}`,
  partes: { bajoLoCobrado: ObraVendida },
};

/**
 * A dismissed dialog spreads undefined, which changes nothing, whereas an answer carrying `obra:
 * undefined` removes the work.
 */
async function marcarComoObra(): Promise<void> {
  const { cliente, nombre, obra } = borrador.leer();
  const respuesta = await preguntarObra(cliente?.nombre ?? nombre, obra);
  cambiar((b) => ({ ...b, ...respuesta }));
}

/**
 * The dialog's code is loaded on demand, when first asked for.
 */
async function preguntarObra(cliente: string | null | undefined, obra?: EnLaVenta['obra']) {
  const { DatosDeObra } = await import('./DatosDeObra.tsx');
  return preguntar<EnLaVenta>((r) => <DatosDeObra cliente={cliente ?? ''} obra={obra} {...r} />);
}

function ObraVendida({ venta: { obra } }: Lugares['bajoLoCobrado']) {
  if (!obra) return null;
  return (
    <Alert p="xs" ta="center">
      Queda todo por entregar en <Enlace a={`/obras/${obra.id}`}>{obra.nombre}</Enlace>.
    </Alert>
  );
}
