import { Anchor, type AnchorProps } from '@mantine/core';
import type { ReactNode } from 'react';
import { Link } from 'wouter';

interface Props extends AnchorProps {
  /** Its address; none for whoever may not go there, who reads plain text. */
  a: string | false | undefined;
  children: ReactNode;
}

export function Enlace({ a, children, ...resto }: Props) {
  if (!a) return children;
  return (
    <Anchor component={Link} href={a} inherit underline="always" {...resto}>
      {children}
    </Anchor>
  );
}
