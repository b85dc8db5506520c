import { Avatar } from '@mantine/core';
import logo from '../../../../recursos/torvelo.svg';
import { Imagen } from './Imagen.tsx';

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
    <Imagen src={delComercio} alt="" style={{ ...estilo, background: 'white' }}>
      <img src={logo} alt="" style={estilo} />
    </Imagen>
  );
}

export function Iniciales({ nombre }: { nombre: string }) {
  return <Avatar name={nombre} color="indigo" size="2rem" aria-hidden />;
}
