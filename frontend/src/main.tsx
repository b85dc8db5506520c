/*
 * Applies the lettering preference before the first render, then mounts the application inside the
 * theme and the query client.
 */
import '@mantine/core/styles.layer.css';
import './estilo.css';
import { MantineProvider } from '@mantine/core';
import { QueryClientProvider } from '@tanstack/react-query';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { Aplicacion } from '@/marco/Aplicacion.tsx';
import { consultas } from '@/nucleo/api/consultas.ts';
import { aplicarLetra, useEsquema } from '@/nucleo/preferencias.ts';
import { tema, variables } from '@/nucleo/tema.ts';

function Raiz() {
  // The colour scheme comes from a hook, which React allows only within a component, so these
  // providers can't move straight into the `render` call.
  return (
    <MantineProvider theme={tema} cssVariablesResolver={variables} forceColorScheme={useEsquema()}>
      <QueryClientProvider client={consultas}>
        <Aplicacion />
      </QueryClientProvider>
    </MantineProvider>
  );
}

aplicarLetra();
const raiz = document.getElementById('raiz');
if (raiz) {
  createRoot(raiz).render(
    <StrictMode>
      <Raiz />
    </StrictMode>,
  );
}
