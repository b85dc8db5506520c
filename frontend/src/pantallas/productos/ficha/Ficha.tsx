/*
 * Shows one product in a side panel, with tabs for its data, files and stock history, and the
 * actions in the footer. Ficha only displays, while Acciones decides which buttons appear from the
 * permissions, the functions of the business and whether the product is deleted. Moving to the
 * form or closing the panel goes through useAbrir, and deleting and recovering go to the server.
 */
import { Alert, Tabs } from '@mantine/core';
import type { FichaProducto } from '@servicio/productos/ficha.ts';
import { CON_ETIQUETAS } from '@shared/funciones.ts';
import { IconArrowBackUp, IconPencil, IconTag, IconTrash } from '@tabler/icons-react';
import { useLocation } from 'wouter';
import { useAccion } from '@/api/accion.ts';
import { Adjuntos } from '@/componentes/Adjuntos.tsx';
import { avisar } from '@/componentes/Avisos.tsx';
import { Boton } from '@/componentes/Boton.tsx';
import { Panel } from '@/componentes/Dialogo.tsx';
import { useSesion } from '@/sesion/sesion.ts';
import { direccionEtiquetas, useAbrir } from '../direcciones.ts';
import { ANCHO_FICHA } from '../Seccion.tsx';
import clases from './Ficha.module.css';
import { Movimientos } from './Movimientos.tsx';
import { Resumen } from './Resumen.tsx';

/**
 * At most one of the two alerts shows, because a deleted product no longer needs completing. With
 * keepMounted off, a tab's content mounts when opened and unmounts on leaving, so files and
 * history are not loaded up front and keep no local state between visits.
 */
export function Ficha({ producto }: { producto: FichaProducto }) {
  const { decir } = useSesion();
  // Called without an address it closes the record, and with one such as "12/editar" it opens the
  // form.
  const abrir = useAbrir();
  const { id, nombre, marca, categoria, activo, paraCompletar } = producto;
  return (
    <Panel
      titulo={nombre}
      subtitulo={[marca, categoria].filter(Boolean).join(' · ')}
      ancho={ANCHO_FICHA}
      alCerrar={() => abrir()}
      pie={<Acciones producto={producto} />}
    >
      {!activo && (
        <Alert color="red" p="xs">
          {decir('Este {producto} está borrado: no aparece en la lista ni en la caja.')}
        </Alert>
      )}
      {activo && paraCompletar && (
        <Alert p="xs">Se cargó al paso en la caja y falta revisar sus datos.</Alert>
      )}
      <Tabs defaultValue="resumen" keepMounted={false} className={clases.solapas}>
        <Tabs.List mb="md">
          <Tabs.Tab value="resumen">Ficha</Tabs.Tab>
          <Tabs.Tab value="fotos">Fotos y archivos</Tabs.Tab>
          <Tabs.Tab value="historial">Historial de stock</Tabs.Tab>
        </Tabs.List>
        <Tabs.Panel value="resumen">
          <Resumen producto={producto} />
        </Tabs.Panel>
        <Tabs.Panel value="fotos">
          <Adjuntos entidad="producto" id={id} />
        </Tabs.Panel>
        <Tabs.Panel value="historial" className={clases.historial}>
          <Movimientos producto={producto} />
        </Tabs.Panel>
      </Tabs>
    </Panel>
  );
}

/**
 * An active product offers delete, labels and edit, and a deleted one offers edit and recover.
 * Edit turns to the default style on a deleted product, so that recover is the one that stands
 * out. Labels depend on the functions of the business and not on the permission to edit.
 */
function Acciones({ producto: { id, nombre, activo, paraCompletar } }: { producto: FichaProducto }) {
  const { puede, tiene } = useSesion();
  const abrir = useAbrir();
  const [, ir] = useLocation();
  // Deleting, editing and recovering all hang on this one permission.
  const edita = puede('productos', 'editar');
  // Declared before borrar because its notice reuses it as the undo. It does not close the panel,
  // unlike deleting.
  const recuperar = useAccion((api) => api.post(`/productos/${id}/recuperar`), {
    aviso: `Recuperaste ${nombre}`,
  });
  // No confirmation is asked for here, and the undo in the notice takes its place.
  const borrar = useAccion((api) => api.post(`/productos/${id}/borrar`), {
    alTerminar() {
      // Whoever may delete it may bring it back, also without the right to undo from the activity log.
      avisar(`Borraste ${nombre}`, { deshacer: recuperar.hacer });
      abrir();
    },
  });
  // The automatic right margin on delete pushes it away from the other buttons.
  return (
    <>
      {edita && activo && (
        <Boton variant="subtle" color="red" mr="auto" icono={IconTrash} onClick={borrar.hacer}>
          Borrar
        </Boton>
      )}
      {activo && tiene(...CON_ETIQUETAS) && (
        <Boton icono={IconTag} tecla="F7" onClick={() => ir(direccionEtiquetas([id]))}>
          Etiquetas
        </Boton>
      )}
      {edita && (
        <Boton
          variant={activo ? 'filled' : 'default'}
          icono={IconPencil}
          tecla="F3"
          onClick={() => abrir(`${id}/editar`)}
        >
          {paraCompletar ? 'Completar' : 'Editar'}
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
