/*
 * Brings a shop onto this PC from its internet backup, in two steps. The rescue code is sent to
 * search for copies, and a non-empty answer swaps the form for ElegirCopia, which restores the one
 * selected. The code lives in the outer component because both requests send it, and so it is
 * still filled in when the user goes back.
 */
import { List, NativeSelect, TextInput } from '@mantine/core';
import { useState } from 'react';
import type { CopiasEnLaNube } from '#servidor/lib/copias/nube/recuperar.ts';
import { juntar } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { restaurarDesdeAca } from '@/nucleo/api/restauracion.ts';
import { PieDePortada, Portada } from '@/nucleo/componentes/Portada.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { Trabajando } from './Trabajando.tsx';

/** A new PC gets the shop back from the internet. */
export default function YaUsaba({ alVolver }: { alVolver(): void }) {
  const [codigo, setCodigo] = useState('');
  const [halladas, setHalladas] = useState<CopiasEnLaNube>();
  const buscar = useAccion(
    async (api) => {
      const respuesta = await api.post<CopiasEnLaNube>('/nube/recuperar/buscar', { codigo });
      // An empty list counts as a failure, so the user stays on the code form with advice and
      // doesn't reach a step with nothing to choose.
      if (respuesta.copias.length === 0) throw SIN_COPIAS;
      return respuesta;
    },
    { enFormulario: true, alTerminar: setHalladas },
  );
  // Clearing halladas is what goes back a step. It also unmounts ElegirCopia, so another search
  // starts with a fresh selection.
  if (halladas) return <ElegirCopia codigo={codigo} {...halladas} alVolver={() => setHalladas(undefined)} />;
  return (
    <Portada
      titulo="Ya usaba Torvelo"
      texto="Traé tu comercio a esta PC desde su copia en internet."
      ancho={34}
      alEnviar={buscar.hacer}
    >
      <TextInput
        label="Código de rescate"
        required
        description="Las 12 letras y números del último que guardaste."
        placeholder="XXXX-XXXX-XXXX"
        autoFocus
        value={codigo}
        onChange={(evento) => setCodigo(evento.currentTarget.value)}
      />
      <PieDePortada accion={buscar} alVolver={alVolver}>
        Buscar mis copias
      </PieDePortada>
    </Portada>
  );
}

/**
 * Can be declared below its use because the search reads it when it runs, after the module has
 * loaded.
 */
const SIN_COPIAS = new ErrorApi(
  'Todavía no hay copias en la nube de ese comercio.',
  'Si la otra PC anda, tocá «Subir ahora» en Configuración → Copias de seguridad.',
);

/**
 * A date that can't be parsed becomes «Sin fecha» and isn't handed to cuando. Missing details are
 * passed to juntar as they are, so no «PC undefined» is ever built; with ultimaVenta 1520 the
 * label gets «hasta la venta N.º 1520».
 */
function describir({ fecha, equipo, ultimaVenta }: CopiasEnLaNube['copias'][number]): string {
  const dia = Date.parse(fecha) ? cuando(fecha) : 'Sin fecha';
  return juntar(dia, ultimaVenta && `hasta la venta N.º ${ultimaVenta}`, equipo && `PC ${equipo}`);
}

function ElegirCopia({
  codigo,
  comercio,
  copias,
  alVolver,
}: CopiasEnLaNube & { codigo: string; alVolver(): void }) {
  // Starts on the first copy, the one labelled as the newest. Ids are numbers here but strings in
  // the select, hence the conversions both ways.
  const [copiaId, setCopiaId] = useState(copias[0]?.id);
  const noticia =
    'Tu comercio ya está en esta PC. Las fotos y los documentos van llegando solos mientras trabajás.';
  const recuperar = useAccion(
    (api) => restaurarDesdeAca(() => api.post('/nube/recuperar', { codigo, copiaId }), noticia),
    { enFormulario: true },
  );
  // A shop with an empty name gets a general title.
  return (
    <Portada
      titulo={comercio || 'Tu comercio'}
      texto="Encontramos tus copias."
      ancho={34}
      alEnviar={recuperar.hacer}
    >
      <NativeSelect
        label="¿Cuál traemos?"
        autoFocus
        value={copiaId}
        data={copias.map((copia, i) => ({
          value: String(copia.id),
          label: describir(copia) + (i === 0 ? ' (la más nueva)' : ''),
        }))}
        onChange={(evento) => setCopiaId(Number(evento.currentTarget.value))}
      />
      <List size="sm" spacing="0.375rem">
        <List.Item>Cada persona entra con el PIN que tenía ese día.</List.Item>
        <List.Item>Las fotos y los documentos bajan después, solos, mientras trabajás.</List.Item>
        <List.Item>
          Lo que estaba atado a la otra PC hay que configurarlo de nuevo: el certificado para facturar, los
          celulares y las cuentas vinculadas.
        </List.Item>
      </List>
      {recuperar.ocupada && (
        <Trabajando>Bajando la copia… Puede tardar unos minutos: no cierres Torvelo.</Trabajando>
      )}
      <PieDePortada accion={recuperar} alVolver={alVolver}>
        Recuperar mi comercio
      </PieDePortada>
    </Portada>
  );
}
