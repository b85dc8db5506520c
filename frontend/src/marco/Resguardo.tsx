import { Component, type ReactNode } from 'react';
import { ErrorApi } from '@/api/cliente.ts';
import { Falla } from '@/componentes/Estados.tsx';

const NO_SE_PUDO = new ErrorApi(
  'No se pudo mostrar esta pantalla.',
  'Lo que ya estaba guardado sigue ahí.',
  500,
);

/** Catches a screen that fails to load or to draw, so that the window never goes blank. */
export class Resguardo extends Component<{ children: ReactNode }, { cayo: boolean }> {
  override state = { cayo: false };

  static getDerivedStateFromError() {
    return { cayo: true };
  }

  override render() {
    // A browser remembers that a script failed to load: only a new page asks for it again.
    return this.state.cayo ? (
      <Falla error={NO_SE_PUDO} reintentar={() => location.reload()} />
    ) : (
      this.props.children
    );
  }
}
