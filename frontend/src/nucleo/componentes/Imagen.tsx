import { type ComponentProps, type ReactNode, useState } from 'react';

interface Props extends Omit<ComponentProps<'img'>, 'src'> {
  src: string | null | undefined;
  alt: string;
  /** In its place, when there is none. */
  children?: ReactNode;
}

/** A photo that may be out of reach, as all are on a register without connection. It never shows as a broken one. */
export function Imagen({ src, alt, children, ...resto }: Props) {
  const [rota, setRota] = useState<string>();
  if (!src || src === rota) return children;
  return <img src={src} alt={alt} onError={() => setRota(src)} {...resto} />;
}
