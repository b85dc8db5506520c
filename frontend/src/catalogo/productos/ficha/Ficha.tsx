/*
 * Shows a product in a side panel, with its tabs and the buttons that act on it. The heading and
 * the tabs come straight from the product received, while the footer holds the actions and asks
 * for the rights itself. Deleting and recovering are two linked actions, since the notice after a
 * deletion offers the recovery. Closing the panel and finishing a deletion both go through abrir
 * without an argument.
 */
import { Alert } from '@mantine/core';
import { IconArrowBackUp, IconPencil, IconTrash } from '@tabler/icons-react';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { juntar } from '#shared/formato.ts';
import { Adjuntos } from '@/archivos/adjuntos/Adjuntos.tsx';
import { BotonEtiquetas } from '@/catalogo/etiquetas/BotonEtiquetas.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { Solapas } from '@/nucleo/componentes/Solapas.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { EnLasTiendas } from '../agregados.ts';
import { useAbrir } from '../direcciones.ts';
import { ANCHO_FICHA } from '../Seccion.tsx';
import { Movimientos } from './Movimientos.tsx';
import { Resumen } from './Resumen.tsx';

/**
 * Deleted products are still shown, with a red notice in place of the one about missing data, so
 * the two never appear together. The tab for online shops gets content only when that module is
 * on.
 */
export function Ficha({ producto }: { producto: FichaProducto }) {
  const { decir, tiene } = useSesion();
  const abrir = useAbrir();
  const { id, nombre, marca, categoria, activo, paraCompletar } = producto;
  return (
    <Panel
      titulo={nombre}
      subtitulo={juntar(marca, categoria)}
      ancho={ANCHO_FICHA}
      alCerrar={() => abrir()}
      pie={<Acciones producto={producto} />}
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
    </Panel>
  );
}

/**
 * An active product can be deleted and have its labels printed, and a deleted one can be
 * recovered. Editing is offered in both states, but its button is filled only while the product is
 * active, leaving the emphasis to recovery otherwise.
 */
function Acciones({ producto: { id, nombre, activo, paraCompletar } }: { producto: FichaProducto }) {
  const { puede } = useSesion();
  const abrir = useAbrir();
  const edita = puede('productos', 'editar');
  // Serves both the button for a deleted product and the undo inside the notice below.
  const recuperar = useAccion((api) => api.post(`/productos/${id}/recuperar`), {
    aviso: `Recuperaste ${nombre}`,
  });
  const borrar = useAccion((api) => api.post(`/productos/${id}/borrar`), {
    alTerminar() {
      // Whoever may delete it may bring it back, also without the right to undo from the activity log.
      avisar(`Borraste ${nombre}`, { deshacer: recuperar.hacer });
      // The deleted product is no longer the one to look at, so this leaves its sheet just as
      // closing the panel does.
      abrir();
    },
  });
  return (
    <>
      {edita && activo && (
        <Boton variant="subtle" color="red" mr="auto" icono={IconTrash} onClick={borrar.hacer}>
          Borrar
        </Boton>
      )}
      {activo && <BotonEtiquetas tecla="F7" productoIds={[id]} />}
      {edita && (
        <Boton
          variant={activo ? 'filled' : 'default'}
          icono={IconPencil}
          tecla="F3"
          onClick={() => abrir(`${id}/editar`)}
        >
          {paraCompletar ? 'Completar' : 'Cambiar'}
        </Boton>
      )}
      {edita && !activo && (
        <Boton variant="filled" icono={IconArrowBackUp} onClick={recuperar.hacer}>
          Recuperar
        </Boton>
      )}
    </>
  );
}
