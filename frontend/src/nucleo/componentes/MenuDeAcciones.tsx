/*
 * Draws one button that opens a menu and runs the `hacer` of the option chosen; it keeps no state
 * of its own, so the caller says through `ocupado` when work is under way.
 */
import { Button, Menu } from '@mantine/core';
import { type Icon, IconChevronDown } from '@tabler/icons-react';

interface Props {
  titulo: string;
  /** One of them is being done. */
  ocupado?: boolean;
  /**
   * `texto` is also the React key, so two options may not share it. What `hacer` returns is
   * dropped here, even a promise.
   */
  opciones: readonly { texto: string; icono?: Icon; hacer(): unknown }[];
}

/** One button for several things that are done now and then. */
export function MenuDeAcciones({ titulo, ocupado, opciones }: Props) {
  return (
    <Menu position="bottom-end">
      <Menu.Target>
        <Button
          variant="default"
          loading={ocupado}
          rightSection={<IconChevronDown size="1rem" aria-hidden />}
        >
          {titulo}
        </Button>
      </Menu.Target>
      <Menu.Dropdown>
        {opciones.map(({ texto, icono: Icono, hacer }) => (
          <Menu.Item
            key={texto}
            leftSection={Icono && <Icono size="1.125rem" aria-hidden />}
            onClick={() => hacer()}
          >
            {texto}
          </Menu.Item>
        ))}
      </Menu.Dropdown>
    </Menu>
  );
}
