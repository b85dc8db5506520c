import { Avatar } from '@mantine/core';
import logo from '../../../recursos/torvelo.svg';

/** The shop's logo, or ours while it has none. */
export function Logo({ delComercio, lado }: { delComercio?: string | null; lado: string }) {
  const estilo = {
    width: lado,
    height: lado,
    flex: 'none',
    objectFit: 'contain',
    borderRadius: '22%',
  } as const;
  // Logos are drawn for paper: on the dark theme they keep its white.
  return (
    <img src={delComercio ?? logo} alt="" style={delComercio ? { ...estilo, background: 'white' } : estilo} />
  );
}

export function Iniciales({ nombre }: { nombre: string }) {
  return <Avatar name={nombre} color="indigo" size="2rem" aria-hidden />;
}
