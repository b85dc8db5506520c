/*
 * Shows how one product stands in the online stores: whether it is marked for them, which listings
 * it is linked to, and what stock and price each last received. The data comes from a query
 * repeated every three seconds, and the actions post to paths under the same address. Changes are
 * therefore seen when the query brings them back, not through local copies. Each control has its
 * own permission, and the dialogs are opened by small flags.
 */
import { Alert, Group, Stack, Switch, Text, Textarea } from '@mantine/core';
import { IconReplace, IconWorldUpload } from '@tabler/icons-react';
import { useState } from 'react';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import type { ArticuloEnTiendas, PublicacionDeArticulo } from '#servidor/lib/enLinea/tiendas/articulos.ts';
import { formatearNumero } from '#shared/formato.ts';
import { NOMBRE_TIENDA, TIENDAS } from '#shared/tiendas.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton, BotonIcono } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Fila, Filas } from '@/nucleo/componentes/Ficha.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Vincular } from './ParaVincular.tsx';

/** A product's tab. What is changed here reaches the stores a moment later, so it keeps looking. */
export default function EnLasTiendas({ producto }: { producto: FichaProducto }) {
  const { puede, decir } = useSesion();
  // Base of the query and of both actions, which add /marca and /publicar to it.
  const camino = `/tiendas/articulos/${producto.id}`;
  // Kept here and not inside the render function below, so a refresh of the query doesn't close
  // the dialog.
  const [publicando, setPublicando] = useState(false);
  const marcar = useAccion((api, marcado: boolean) => api.put(`${camino}/marca`, { marcado }));
  // Enough for the switch. Publishing also asks for edit rights over online sales, an active
  // product and a store that allows it.
  const edita = puede('productos', 'editar');
  // The switch shows marcado as the query last brought it and keeps no state of its own, so it
  // moves once a later answer carries the change.
  return (
    <Cargado consulta={useConsulta<ArticuloEnTiendas>(camino, undefined, { cada: 3000 })}>
      {({ marcado, publicaciones, puedePublicarTiendanube }) => (
        <Stack>
          <Group justify="space-between" align="start">
            <Switch
              label="Marcado para las tiendas online"
              description="Cuenta si elegiste vender online sólo los marcados."
              disabled={!edita}
              checked={marcado}
              onChange={({ currentTarget }) => marcar.hacer(currentTarget.checked)}
            />
            {puedePublicarTiendanube && producto.activo && edita && puede('ventas_online', 'editar') && (
              <Boton icono={IconWorldUpload} tecla="F6" onClick={() => setPublicando(true)}>
                Publicar en Tiendanube
              </Boton>
            )}
          </Group>
          {publicaciones.length === 0 && (
            <Text size="sm" c="dimmed">
              {decir(
                'Este {producto} no está vinculado con ninguna publicación. Las tiendas se conectan y se vinculan en',
              )}{' '}
              <AConfiguracion />.
            </Text>
          )}
          {TIENDAS.map((tienda) => (
            <Filas key={tienda} titulo={NOMBRE_TIENDA[tienda]}>
              {publicaciones
                .filter((p) => p.tienda === tienda)
                .map((p) => (
                  <UnaPublicacion key={p.id} {...p} />
                ))}
            </Filas>
          ))}
          {publicando && (
            <Publicar camino={camino} nombre={producto.nombre} alCerrar={() => setPublicando(false)} />
          )}
        </Stack>
      )}
    </Cargado>
  );
}

function AConfiguracion() {
  // Without access to the settings the link gets a falsy target in place of the path; the words
  // are the same either way, as the sentences around it need them.
  return (
    <Enlace a={useSesion().abre('configuracion') && '/configuracion/tiendas'}>
      Configuración → Tiendas online
    </Enlace>
  );
}

function UnaPublicacion(publicacion: PublicacionDeArticulo) {
  const { nombre, sku, ultimoStock, ultimoPrecioCentavos, error } = publicacion;
  // Linking is a matter of settings, so the right to edit products isn't enough for it.
  const vincula = useSesion().puede('configuracion', 'editar');
  const [cambiando, setCambiando] = useState(false);
  // Takes the place of the SKU in the row while there is an error. The full message is also in the
  // title, in case the row cuts it short.
  const rechazo = error && (
    <Text span inherit c="red" title={error}>
      No se actualizó: {error}
    </Text>
  );
  // Null means no stock was sent yet and leaves the space empty, while 0 is shown as "Stock 0".
  // The fixed width keeps the figures of all rows in line.
  return (
    <Fila titulo={nombre} detalle={rechazo || (sku && `SKU ${sku}`)} centavos={ultimoPrecioCentavos}>
      <Text span inherit w="5.5rem" ta="right" className="cifra">
        {ultimoStock !== null && `Stock ${formatearNumero(ultimoStock)}`}
      </Text>
      {vincula && (
        <BotonIcono
          icono={IconReplace}
          titulo={`Vincular ${nombre} con otro`}
          onClick={() => setCambiando(true)}
        />
      )}
      {cambiando && <Vincular publicacion={publicacion} alCerrar={() => setCambiando(false)} />}
    </Fila>
  );
}

function Publicar({ camino, nombre, alCerrar }: { camino: string; nombre: string; alCerrar(): void }) {
  const [descripcion, setDescripcion] = useState('');
  // The dialog closes only through alTerminar, so after an error it stays open with the
  // description still in it.
  const publicar = useAccion((api) => api.post(`${camino}/publicar`, { descripcion }), {
    aviso: `Publicaste ${nombre} en Tiendanube`,
    enFormulario: true,
    alTerminar: alCerrar,
  });
  // True when the outcome is unknown. A status from 400 to 499 is a clear refusal: 422 gives
  // false. Anything else, such as a 502, may have come after the store created the product, and
  // trying again at once could publish it twice.
  const sinRespuesta =
    publicar.error !== null && !(publicar.error.estado >= 400 && publicar.error.estado < 500);
  return (
    <Dialogo
      titulo={`Publicar ${nombre}`}
      subtitulo="Va a Tiendanube con su foto, sus talles y colores, su stock y su precio."
      ancho={36}
      alCerrar={alCerrar}
      enviar={{ texto: 'Publicar', ...publicar }}
    >
      <Textarea
        label="Descripción"
        description="Ctrl + Enter publica."
        placeholder="Si querés"
        rows={4}
        maxLength={4000}
        value={descripcion}
        onChange={({ currentTarget }) => setDescripcion(currentTarget.value)}
      />
      {sinRespuesta && (
        <Alert color="orange" p="xs">
          Puede que la tienda lo haya creado igual. Antes de probar de nuevo, tocá «Leer ahora» en{' '}
          <AConfiguracion />, para no publicarlo dos veces.
        </Alert>
      )}
    </Dialogo>
  );
}
