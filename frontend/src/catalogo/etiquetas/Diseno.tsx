/*
 * Keeps the label design and draws the form that edits it. Each change goes into local state at
 * once and is also saved on the server, while `leerOpciones` turns that raw state into the options
 * the rest of the screen prints with. The raw and the read values are both handed on, because a
 * number field has to show what is being typed.
 */
import { Checkbox, Group, NativeSelect } from '@mantine/core';
import { useState } from 'react';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { cambiarGuardado, enOrden } from '@/nucleo/api/cliente.ts';
import { CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { CampoImpresora } from '@/nucleo/impresion/CampoImpresora.tsx';
import { FORMATOS, leerOpciones } from './formatos.ts';

/** The shop's choices hold at once, and are kept for the next time. */
export function useDiseno(guardadas: Campos) {
  // The saved settings are only the starting value: later changes to `guardadas` are not picked up
  // while the component stays mounted.
  const [escritas, setEscritas] = useState(guardadas);
  const guardar = useAccion((api, cambios: Campos) =>
    enOrden(() => cambiarGuardado(api, '/productos/etiquetas/config', cambios)),
  );
  return {
    opciones: leerOpciones(escritas),
    /** As they were typed: a size is out of bounds while only its first figure is there. */
    escritas,
    // The state gets the merged settings, but the server is sent only the fields that changed.
    cambiar(cambios: Campos) {
      setEscritas({ ...escritas, ...cambios });
      guardar.hacer(cambios);
    },
  };
}

/**
 * `as const` keeps the keys as literal types, so that `opciones[clave]` is known to be a yes or
 * no.
 */
const PARTES = [
  ['conPrecio', 'Precio'],
  ['conCodigo', 'Código de barras'],
  ['conComercio', 'Nombre del comercio'],
] as const;

const MEDIDAS = [
  ['anchoMm', 'Ancho'],
  ['altoMm', 'Alto'],
] as const;

export function Diseno({ opciones, escritas, cambiar }: ReturnType<typeof useDiseno>) {
  return (
    <>
      <NativeSelect
        label="Papel"
        data={Object.entries(FORMATOS).map(([value, { nombre }]) => ({ value, label: nombre }))}
        value={opciones.formato}
        onChange={(evento) => cambiar({ formato: evento.currentTarget.value })}
      />
      {opciones.formato === 'rollo' && (
        <Columnas minimo={5}>
          {MEDIDAS.map(([clave, titulo]) => {
            // Typing 50 passes through 5, and the field must show that 5 rather than a corrected
            // size. An empty field shows the size in use as its placeholder. On leaving, the size
            // in use is written back, unless the field is marked as unreadable.
            const escrita = escritas[clave];
            return (
              <CampoNumero
                key={clave}
                label={titulo}
                sufijo="mm"
                placeholder={String(opciones[clave])}
                valor={typeof escrita === 'number' ? escrita : null}
                alCambiar={(mm) => cambiar({ [clave]: mm })}
                onBlur={({ currentTarget }) =>
                  currentTarget.dataset.ilegible || cambiar({ [clave]: opciones[clave] })
                }
              />
            );
          })}
        </Columnas>
      )}
      <CampoImpresora
        valor={opciones.impresora ?? ''}
        alCambiar={(nombre) => cambiar({ impresora: nombre || null })}
      />
      <Group gap="xs">
        {PARTES.map(([clave, titulo]) => (
          <Checkbox
            key={clave}
            label={titulo}
            checked={opciones[clave]}
            onChange={(evento) => cambiar({ [clave]: evento.currentTarget.checked })}
          />
        ))}
      </Group>
    </>
  );
}
