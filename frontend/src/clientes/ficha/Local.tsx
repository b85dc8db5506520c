/*
 * Picks the main photo out of the customer's attachments and puts it above the address, the map
 * link and the time the position was taken. The full set of attachments follows, with conPrincipal
 * set.
 */
import { Anchor, Image, Text } from '@mantine/core';
import type { Adjunto } from '#servidor/lib/archivos/adjuntos.ts';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { juntar } from '#shared/formato.ts';
import { Adjuntos } from '@/archivos/adjuntos/Adjuntos.tsx';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { cuando } from '@/nucleo/formato.ts';

/** How the driver finds the shop: its front, and where it is. */
export default function Local({ cliente: { id, nombre, direccion, zona, ubicacion } }: { cliente: Cliente }) {
  // Both conditions are needed: a main attachment that is not an image can't be drawn. Until the
  // list arrives the result is undefined and the picture is left out.
  const foto = useConsulta<Adjunto[]>('/adjuntos', { entidad: 'cliente', id }).data?.find(
    (a) => a.esImagen && a.principal,
  );
  // The map opens at zoom 18 with a marker on the stored point; without a point, the row says who
  // records it. The margin is added only if precision is neither missing nor 0: a precision of 12
  // adds ", con un margen de 12 m".
  return (
    <>
      {foto && <Image src={foto.url} alt={`El local de ${nombre}`} radius="md" mah="14rem" fit="contain" />}
      <div>
        <Dato titulo="Dirección">{juntar(direccion, zona) || 'Sin anotar'}</Dato>
        <Dato titulo="Ubicación">
          {ubicacion ? (
            <Anchor
              inherit
              underline="always"
              target="_blank"
              rel="noopener"
              href={`https://www.openstreetmap.org/?mlat=${ubicacion.lat}&mlon=${ubicacion.lng}&zoom=18`}
            >
              Ver en el mapa
            </Anchor>
          ) : (
            'La guarda el preventista o el chofer, desde el celular'
          )}
        </Dato>
        <Dato titulo="Se tomó">
          {ubicacion?.fecha &&
            `${cuando(ubicacion.fecha)}${ubicacion.precision ? `, con un margen de ${ubicacion.precision} m` : ''}`}
        </Dato>
      </div>
      <Text size="sm" c="dimmed">
        La foto principal es la que ve el chofer.
      </Text>
      <Adjuntos entidad="cliente" id={id} conPrincipal />
    </>
  );
}
