import { Component, type ReactNode } from 'react';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { Falla } from './Estados.tsx';

/** Catches a screen that fails to load or to draw, so that the window never goes blank. */
export class Resguardo extends Component<{ children: ReactNode }, { falla?: ErrorApi }> {
  override state: { falla?: ErrorApi } = {};

  static getDerivedStateFromError(cause: unknown) {
    const falla = new ErrorApi(
      'No se pudo mostrar esta pantalla.',
      'Lo que ya estaba guardado sigue ahí.',
      500,
    );
    return { falla: Object.assign(falla, { cause }) };
  }

  override render() {
    const { falla } = this.state;
    // A browser remembers that a script failed to load: only a new page asks for it again.
    return falla ? <Falla error={falla} reintentar={() => location.reload()} /> : this.props.children;
  }
}
