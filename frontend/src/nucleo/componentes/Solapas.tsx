import { Tabs } from '@mantine/core';
import type { ReactNode } from 'react';
import clases from './Solapas.module.css';

interface Props {
  /** By their titles; one without content isn't offered. */
  solapas: Readonly<Record<string, ReactNode>>;
  primera: string;
  /** The arrows go from one to another as soon as its panel opens. */
  conFoco?: boolean;
  /** For tabs that have an address: `primera` is then the one on show. */
  alElegir?(titulo: string): void;
}

/** It goes into the ids that tie a tab to its content, which can't hold spaces. */
const idDe = (titulo: string) => titulo.replaceAll(' ', '-');

/** The parts of a record, one at a time. */
export function Solapas({ solapas, primera, conFoco, alElegir }: Props) {
  const ofrecidas = Object.entries(solapas).filter(([, contenido]) => contenido);
  return (
    <Tabs
      defaultValue={idDe(primera)}
      value={alElegir && idDe(primera)}
      onChange={(id) => alElegir?.(ofrecidas.find(([titulo]) => idDe(titulo) === id)?.[0] ?? primera)}
      keepMounted={false}
      className={clases.solapas}
    >
      <Tabs.List>
        {ofrecidas.map(([titulo]) => (
          <Tabs.Tab
            key={titulo}
            value={idDe(titulo)}
            data-autofocus={(conFoco && titulo === primera) || undefined}
          >
            {titulo}
          </Tabs.Tab>
        ))}
      </Tabs.List>
      {ofrecidas.map(([titulo, contenido]) => (
        <Tabs.Panel key={titulo} value={idDe(titulo)} className={clases.solapa}>
          {contenido}
        </Tabs.Panel>
      ))}
    </Tabs>
  );
}
