/*
 * Puts the whole screen together: with a token it asks for `/contexto`, shares the answer through
 * the `contexto` cell, and draws the frame once that cell is filled. Questions and notices are
 * drawn with or without it.
 */
import type { Contexto } from '@servicio/contexto.ts';
import { useEffect } from 'react';
import { token } from './api/cliente.ts';
import { useConsulta } from './api/consultas.ts';
import { useCelda } from './celda.ts';
import { Avisos } from './componentes/Avisos.tsx';
import { Preguntas } from './componentes/Preguntas.tsx';
import { Marco } from './marco/Marco.tsx';
import { contexto } from './sesion/sesion.ts';

export function Aplicacion() {
  const { data } = useConsulta<Contexto>(useCelda(token) && '/contexto');
  useEffect(() => data && contexto.poner(data), [data]);
  return (
    <>
      {useCelda(contexto) && <Marco />}
      <Preguntas />
      <Avisos />
    </>
  );
}
