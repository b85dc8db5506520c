/*
 * Draws the panel where a person chooses colours, letter, view and the content of the menu. There
 * is no save button: each control applies its change at once. Colours and letter are written
 * straight to their cells, while the view and the menu go through `cambiarVista` and `cambiarMenu`
 * and are read back from the session. The screens are sorted once into `todas`, and each `Grupo`
 * gets both its own share, to draw, and the whole list, to reorder.
 */
import { Checkbox, Group, Input, Stack, Text } from '@mantine/core';
import { IconArrowDown, IconArrowUp } from '@tabler/icons-react';
import type { ComponentProps } from 'react';
import { MENU_INICIAL, PANTALLAS_FIJAS_MENU } from '#shared/menu.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton, BotonIcono } from '@/nucleo/componentes/Boton.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { letra, temaElegido } from '@/nucleo/preferencias.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { GRUPOS, ordenarMenu, type PantallaDelMenu } from './menu.ts';
import { construidas } from './pantallas.ts';
import { cambiarMenu, cambiarVista } from './personal.ts';

export default function MisAjustes({ alCerrar }: { alCerrar(): void }) {
  const { usuario, pantallas } = useSesion();
  // Hidden screens are included, as this is where they are brought back. The saved order is
  // applied before splitting into groups, so each group inherits it.
  const todas = ordenarMenu(construidas(pantallas), usuario.menu.orden);
  return (
    <Panel
      titulo="Mi menú, colores y letra"
      subtitulo="Los colores y la letra son de esta PC."
      ancho={26}
      alCerrar={alCerrar}
      pie={<Boton onClick={() => cambiarMenu(MENU_INICIAL)}>Dejar el menú como venía</Boton>}
    >
      <Ajuste
        nombre="Colores"
        valor={useCelda(temaElegido)}
        alCambiar={temaElegido.poner}
        opciones={[
          { valor: 'sistema', titulo: 'Como la PC' },
          { valor: 'claro', titulo: 'Claros' },
          { valor: 'oscuro', titulo: 'Oscuros' },
        ]}
      />
      <Ajuste
        nombre="Letra"
        valor={useCelda(letra)}
        alCambiar={letra.poner}
        opciones={[
          { valor: 1, titulo: 'Normal' },
          { valor: 1.15, titulo: 'Grande' },
          { valor: 1.3, titulo: 'Muy grande' },
        ]}
      />
      <Ajuste
        nombre="Vista"
        valor={usuario.vista}
        alCambiar={cambiarVista}
        opciones={[
          { valor: 'simple', titulo: 'Simple: lo de todos los días' },
          { valor: 'completa', titulo: 'Completa' },
        ]}
      />
      {Object.entries(GRUPOS).map(([grupo, titulo]) => {
        // The simple view lists only the essential screens, and a group left with none is not
        // drawn, title included.
        const suyas = todas.filter((p) => p.grupo === grupo && (usuario.vista === 'completa' || p.esencial));
        return suyas.length > 0 && <Grupo key={grupo} titulo={titulo} pantallas={suyas} todas={todas} />;
      })}
    </Panel>
  );
}

/**
 * The `const` type parameter keeps the values as literals, so `'claro'` or `1.15` is checked
 * against what `alCambiar` accepts instead of widening to string or number. The label is a `div`
 * because it names a set of choices and not one field.
 */
function Ajuste<const T>(props: ComponentProps<typeof Filtros<T>>) {
  return (
    <div>
      <Input.Label labelElement="div">{props.nombre}</Input.Label>
      <Filtros {...props} />
    </div>
  );
}

/**
 * `pantallas` are the ones drawn, in order; `todas` is the complete order, including other groups
 * and what the simple view leaves out.
 */
interface PropsGrupo {
  titulo: string;
  pantallas: readonly PantallaDelMenu[];
  todas: readonly PantallaDelMenu[];
}

function Grupo({ titulo, pantallas, todas }: PropsGrupo) {
  const { ocultas } = useSesion().usuario.menu;
  // Sends the whole list of hidden ids and not just the difference. With `['a']` hidden, hiding
  // `b` sends `['a', 'b']`, and showing `a` again sends `[]`.
  const mostrar = (id: string, si: boolean) =>
    cambiarMenu({ ocultas: si ? ocultas.filter((o) => o !== id) : [...ocultas, id] });
  // Swaps two screens within the complete order, so those not drawn keep their place: with a, b,
  // c, d in `todas` and only a and c drawn, lowering a saves c, b, a, d. At either end of the
  // group the neighbour is undefined and nothing is saved. They are compared by identity, which
  // holds because `pantallas` is filtered from `todas` without copying.
  const trocar = (una: PantallaDelMenu, otra: PantallaDelMenu | undefined) =>
    otra && cambiarMenu({ orden: todas.map((p) => (p === una ? otra : p === otra ? una : p).id) });
  // The fixed screens cannot be hidden, but their arrows still work: only the checkbox is
  // disabled.
  return (
    <Stack gap="0.125rem">
      <Text size="xs" fw={600} c="dimmed">
        {titulo}
      </Text>
      {pantallas.map((p, i) => (
        <Group key={p.id} gap="0.125rem">
          <Checkbox
            flex={1}
            label={p.tituloVisible}
            disabled={PANTALLAS_FIJAS_MENU.includes(p.id)}
            checked={!ocultas.includes(p.id)}
            onChange={(evento) => mostrar(p.id, evento.currentTarget.checked)}
          />
          <BotonIcono
            icono={IconArrowUp}
            titulo={`Subir ${p.tituloVisible}`}
            onClick={() => trocar(p, pantallas[i - 1])}
          />
          <BotonIcono
            icono={IconArrowDown}
            titulo={`Bajar ${p.tituloVisible}`}
            onClick={() => trocar(p, pantallas[i + 1])}
          />
        </Group>
      ))}
    </Stack>
  );
}
