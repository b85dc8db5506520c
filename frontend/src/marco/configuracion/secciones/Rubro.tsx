/*
 * Lets the owner pick another type of business and see, before anything is sent, what the change
 * would bring. The session holds the type in force and local state the one being looked at; the
 * feature lists and the wording are worked out from those two on each render. Only the button
 * posts the choice, and it is there only while the two differ.
 */
import { Group, NativeSelect, Text } from '@mantine/core';
import { useRef, useState } from 'react';
import type { Funcion } from '#shared/funciones.ts';
import {
  esRubro,
  type Rubro as IdRubro,
  RUBROS,
  RUBROS_DISPONIBLES,
  RUBROS_SIN_TIENDA_ONLINE,
} from '#shared/rubros.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { ListaDeFunciones } from '@/nucleo/componentes/ListaDeFunciones.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/** What depends on the type: its own features, and whether the shop may sell online. */
const lasDe = (rubro: IdRubro): readonly Funcion[] =>
  RUBROS_SIN_TIENDA_ONLINE.includes(rubro)
    ? RUBROS[rubro].funciones
    : [...RUBROS[rubro].funciones, 'tiendas_online'];

/**
 * Anybody who gets here can read the lists, but the selector is disabled unless the user is an
 * owner, so for others the choice stays where it started.
 */
export function Rubro() {
  const { rubro, usuario, tiene } = useSesion();
  // Starts at the type in force. The initial value counts only on the first render, so a later
  // change of `rubro` in the session doesn't move the choice.
  const [elegido, setElegido] = useState(rubro);
  const campo = useRef<HTMLSelectElement>(null);
  const [actual, nuevo] = [RUBROS[rubro], RUBROS[elegido]];
  const cambiar = useAccion((api) => api.post('/rubro', { rubro: elegido }), {
    aviso: `Tu comercio ahora es: ${nuevo.nombre}`,
    pregunta: {
      titulo: `¿Cambiar a ${nuevo.nombre}?`,
      texto:
        'Cambian el menú y las funciones para todos los que trabajan acá. No se borra ningún dato, y lo que apagaste sigue apagado.',
      boton: 'Cambiar',
    },
    // The button that was pressed goes away.
    alTerminar: () => campo.current?.focus(),
  });

  // Both come from the same function, so with nothing else chosen they match: `suma` and `pierde`
  // are empty and `comunes` is the whole list. With A, B before and B, C after, C is gained, A is
  // lost and B stays.
  const [tenia, trae] = [lasDe(rubro), lasDe(elegido)];
  const suma = trae.filter((f) => !tenia.includes(f));
  // A feature that is already switched off isn't announced as a loss, since the business isn't
  // using it. `comunes` keeps such features, and the lists below split it by `tiene`.
  const pierde = tenia.filter((f) => tiene(f) && !trae.includes(f));
  const comunes = trae.filter((f) => tenia.includes(f));
  // Built as one text so that two types can be compared by it: the notice about wording appears
  // only if either word differs.
  const palabras = ({ vocabulario: v }: typeof actual) => `«${v.productos}» y «${v.categorias}»`;
  const esOtro = elegido !== rubro;
  return (
    <Tarjeta
      titulo="Tipo de comercio"
      ayuda="Decide qué funciones tenés, además de vender y llevar el stock y la caja."
    >
      <Group align="end" gap="xs">
        <NativeSelect
          ref={campo}
          label={
            usuario.esDueno ? 'Elegí otro para ver qué cambiaría' : 'Esto lo elige el dueño del comercio'
          }
          flex="0 1 20rem"
          disabled={!usuario.esDueno}
          data={RUBROS_DISPONIBLES.map((id) => ({
            value: id,
            label: RUBROS[id].nombre + (id === rubro ? ' (el tuyo)' : ''),
          }))}
          value={elegido}
          onChange={({ currentTarget: { value } }) => esRubro(value) && setElegido(value)}
        />
        {esOtro && (
          <Boton variant="filled" loading={cambiar.ocupada} onClick={cambiar.hacer}>
            Cambiar a este tipo
          </Boton>
        )}
      </Group>
      {palabras(nuevo) !== palabras(actual) && (
        <Text size="sm">Las pantallas van a decir {palabras(nuevo)}.</Text>
      )}
      <ListaDeFunciones titulo="Suma" color="green" funciones={suma} />
      <ListaDeFunciones
        titulo="Deja de tener (los datos quedan guardados)"
        color="orange"
        funciones={pierde}
      />
      <ListaDeFunciones
        titulo={esOtro ? 'Sigue teniendo' : 'Trae'}
        funciones={comunes.filter((f) => tiene(f))}
      />
      <ListaDeFunciones titulo="Apagado" color="gray" funciones={comunes.filter((f) => !tiene(f))} />
    </Tarjeta>
  );
}
