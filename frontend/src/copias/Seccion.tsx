/*
 * Puts the backups page together from two repeated queries, one for the local copies and one for
 * the internet copy. A lost connection replaces the whole page, and nothing else is drawn until
 * both answers are in. Then veredicto sums them up in one banner above the two cards.
 */
import { Alert } from '@mantine/core';
import { IconAlertTriangle, IconPlugConnectedX, IconShieldCheck } from '@tabler/icons-react';
import type { EstadoCopias } from '#servidor/lib/copias/enEstaPc.ts';
import type { EstadoCopiaNube } from '#servidor/lib/copias/nube/estado.ts';
import { sinConexion } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { SinDatos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { SIN_CONEXION } from '@/nucleo/puesto/textos.ts';
import { EnEstaPc } from './EnEstaPc.tsx';
import { EnInternet } from './EnInternet.tsx';
import { Reemplazada } from './Reemplazada.tsx';
import { veredicto } from './textos.ts';

/** Copies are made, and pendrives pulled out, while somebody looks. */
const AL_DIA = { cada: 5000 };

export default function Copias() {
  const local = useConsulta<EstadoCopias>('/copias', undefined, AL_DIA);
  const nube = useConsulta<EstadoCopiaNube>('/nube/copia', undefined, AL_DIA);
  // A register's copy would list the folders of this PC.
  if (useCelda(sinConexion)) {
    const texto = 'Las copias de seguridad se hacen allá: las ves cuando vuelva.';
    return <Vacio icono={IconPlugConnectedX} color="orange" titulo={SIN_CONEXION} texto={texto} />;
  }
  // Passes on the query that is still lacking, the local one first when both are.
  if (!local.data || !nube.data) return <SinDatos consulta={local.data ? nube : local} />;
  // Needs both answers, since a good local copy can still be let down by the internet one.
  const { color, texto } = veredicto(local.data, nube.data);
  // Orange and red share the warning triangle; only green gets the shield.
  const Icono = color === 'green' ? IconShieldCheck : IconAlertTriangle;
  return (
    <>
      {nube.data.reemplazada && <Reemplazada />}
      <Alert role="status" color={color} p="sm" fw={600} flex="none" icon={<Icono aria-hidden />}>
        {texto}
      </Alert>
      <EnEstaPc {...local.data} />
      <EnInternet {...nube.data} />
    </>
  );
}
