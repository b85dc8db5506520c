/*
 * Asks for what is needed to link a preseller's or driver's phone, then shows the resulting link
 * in place of the form. The same dialog serves people linking their own phone and those who may
 * link anybody's: `deCualquiera` decides whether the users are fetched and offered. The chosen
 * kind decides which users qualify, and the chosen user decides whose PIN is asked for.
 */
import { NativeSelect, TextInput } from '@mantine/core';
import { useState } from 'react';
import type { ConEnlace } from '#servidor/lib/nucleo/telefonos/servicio.ts';
import type { Usuario } from '#servidor/lib/nucleo/usuarios.ts';
import { enMayuscula } from '#shared/formato.ts';
import { alcanza } from '#shared/permisos.ts';
import { CLASES_DE_VINCULO, type TipoVinculo } from '#shared/preventa.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { CampoPin } from '@/nucleo/componentes/CampoPin.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { comoOpciones, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { MostrarEnlace } from './MostrarEnlace.tsx';
import { misCelulares } from './reglas.ts';

/** From the person's own menu: it takes no screen. */
export default function VincularElMio({ alCerrar }: { alCerrar(): void }) {
  // Without `deCualquiera`, no users are fetched and the phone goes to whoever is signed in.
  return <Vincular tipos={misCelulares()} alCerrar={alCerrar} />;
}

interface Props {
  /** To choose from. */
  tipos: readonly TipoVinculo[];
  /** Otherwise it is the phone of whoever is signed in. */
  deCualquiera?: boolean;
  alCerrar(): void;
}

export function Vincular({ tipos, deCualquiera = false, alCerrar }: Props) {
  const { usuario } = useSesion();
  // The first kind on offer is chosen at the start; an empty `tipos` falls back to "preventista".
  // With a single kind there is no field to change it.
  const f = useFormulario({ tipo: tipos[0] ?? 'preventista', usuarioId: '', pin: '', nombre: '' });
  const [hecho, setHecho] = useState<ConEnlace>();
  // Read from the form's current kind, so choosing another filters the people again by that kind's
  // module.
  const { modulo, para } = CLASES_DE_VINCULO[f.datos.tipo];
  // An owner may too, but it is seldom theirs.
  const personas = (useConsulta<Usuario[]>(deCualquiera ? '/usuarios' : null).data ?? [])
    .filter((p) => p.activo && alcanza(p.permisos[modulo], 'ver'))
    .sort((a, b) => Number(a.esDueno) - Number(b.esDueno));
  // The select keeps its value as text. While nobody was chosen, '' becomes 0, which is falsy, and
  // the first person of the list stands in, or the signed-in user when the list is empty or still
  // loading. Choosing "7" gives 7.
  const usuarioId = Number(f.datos.usuarioId) || (personas[0] ?? usuario).id;
  // The numeric `usuarioId` comes after the spread so that it replaces the form's text, which is
  // '' until somebody is chosen. The PIN is emptied on success and on failure alike.
  const vincular = useAccion(
    (api) =>
      api.post<ConEnlace>('/preventa', { ...f.datos, usuarioId }).finally(() => f.cambiar({ pin: '' })),
    { enFormulario: true, alTerminar: setHecho },
  );

  if (hecho) return <MostrarEnlace hecho={hecho} alCerrar={alCerrar} />;
  // `usuarioId` is also the value of the select, so the person shown is the one sent, even before
  // any choice.
  return (
    <Dialogo
      titulo={deCualquiera ? 'Vincular un celular' : 'Vincular mi celular'}
      subtitulo={tipos.length === 1 && `Para ${para}.`}
      alCerrar={alCerrar}
      enviar={{ texto: 'Vincular', ...vincular }}
    >
      {tipos.length > 1 && (
        <NativeSelect
          label="Para qué"
          data={tipos.map((value) => ({ value, label: enMayuscula(CLASES_DE_VINCULO[value].para) }))}
          {...f.texto('tipo')}
        />
      )}
      {deCualquiera && (
        <NativeSelect
          label="De quién es"
          description="Si falta alguien, dale ese permiso en Usuarios."
          data={comoOpciones(personas)}
          {...f.texto('usuarioId')}
          value={usuarioId}
        />
      )}
      <CampoPin
        label={usuarioId === usuario.id ? 'Tu PIN' : 'Su PIN'}
        description="El mismo con el que entra a Torvelo abre el celular."
        {...f.campo('pin')}
      />
      <TextInput label="Nombre del celular" placeholder="Celular" maxLength={40} {...f.texto('nombre')} />
    </Dialogo>
  );
}
