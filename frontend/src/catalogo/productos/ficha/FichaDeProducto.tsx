/*
 * Shows a product on the shared sheet component, handing each button to a named slot of that
 * layout. Rights, actions and tabs are all worked out in one component, so the slots receive
 * either a ready button or a false value. The product's active flag decides between the working
 * buttons and the recovery, and deleting ends by leaving the sheet.
 */
import { Alert } from '@mantine/core';
import { IconArrowBackUp } from '@tabler/icons-react';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { juntar } from '#shared/formato.ts';
import { Adjuntos } from '@/archivos/adjuntos/Adjuntos.tsx';
import { BotonEtiquetas } from '@/catalogo/etiquetas/BotonEtiquetas.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { BotonCambiar, BotonQuitar, Ficha } from '@/nucleo/componentes/Ficha.tsx';
import { Solapas } from '@/nucleo/componentes/Solapas.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { EnLasTiendas } from '../agregados.ts';
import { useAbrir } from '../direcciones.ts';
import { Movimientos } from './Movimientos.tsx';
import { Resumen } from './Resumen.tsx';

/**
 * Expects a loaded product and fetches none itself. Whoever cannot edit gets no button to change,
 * delete or recover, yet may still print labels while the product is active.
 */
export function FichaDeProducto({ producto }: { producto: FichaProducto }) {
  const { decir, tiene, puede } = useSesion();
  const abrir = useAbrir();
  const { id, nombre, marca, categoria, activo, paraCompletar } = producto;
  const edita = puede('productos', 'editar');
  // Declared on its own because it has two users: the main button of a deleted product and the
  // undo offered after deleting.
  const recuperar = useAccion((api) => api.post(`/productos/${id}/recuperar`), {
    aviso: `Recuperaste ${nombre}`,
  });
  // Has no fixed notice text, since its notice must carry the undo and is therefore raised by hand
  // in alTerminar.
  const borrar = useAccion((api) => api.post(`/productos/${id}/borrar`), {
    alTerminar() {
      // Whoever may delete it may bring it back, also without the right to undo from the activity log.
      avisar(`Borraste ${nombre}`, { deshacer: recuperar.hacer });
      // Without an argument this is the same call as closing the sheet, while a path such as
      // 12/editar opens the form for product 12.
      abrir();
    },
  });
  return (
    <Ficha
      titulo={nombre}
      detalle={juntar(marca, categoria)}
      alCerrar={() => abrir()}
      acciones={
        edita && (
          <BotonCambiar onClick={() => abrir(`${id}/editar`)}>
            {paraCompletar ? 'Completar' : 'Cambiar'}
          </BotonCambiar>
        )
      }
      quitar={edita && activo && <BotonQuitar onClick={borrar.hacer}>Borrar</BotonQuitar>}
      papel={activo && <BotonEtiquetas tecla="F7" productoIds={[id]} />}
      principal={
        edita &&
        !activo && (
          <Boton variant="filled" icono={IconArrowBackUp} onClick={recuperar.hacer}>
            Recuperar
          </Boton>
        )
      }
    >
      {!activo && (
        <Alert color="red" p="xs">
          {decir('Este {producto} está borrado: no aparece en la lista ni en la caja.')}
        </Alert>
      )}
      {activo && paraCompletar && <Alert p="xs">Se cargó al paso, y falta completar sus datos.</Alert>}
      <Solapas
        primera="Ficha"
        solapas={{
          Ficha: <Resumen producto={producto} />,
          'Fotos y archivos': <Adjuntos entidad="producto" id={id} />,
          'Historial de stock': <Movimientos producto={producto} />,
          'Tiendas online': tiene('tiendas_online') && <EnLasTiendas producto={producto} />,
        }}
      />
    </Ficha>
  );
}
