import { useEffect, useState } from 'react';
import { navigate } from 'wouter/use-browser-location';
import { FRAGMENTO_PANTALLA_CLIENTE } from '#shared/escritorio.ts';
import { FranjaDanos } from '@/copias/FranjaDanos.tsx';
import { ElegirPin, GuardarCodigo } from '@/marco/arranque/AntesDeTrabajar.tsx';
import { Entrada } from '@/marco/arranque/Entrada.tsx';
import { datosDanados, sinConexion, token } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Avisos } from '@/nucleo/componentes/Avisos.tsx';
import { diferido } from '@/nucleo/componentes/diferido.tsx';
import { SinDatos } from '@/nucleo/componentes/Estados.tsx';
import { Preguntas } from '@/nucleo/componentes/Preguntas.tsx';
import { Resguardo } from '@/nucleo/componentes/Resguardo.tsx';
import { type Contexto, contexto, entrar, type Ingreso, pantallaDe } from '@/nucleo/sesion/sesion.ts';
import { LectorDeReserva } from '@/nucleo/teclado/LectorDeReserva.tsx';
import { Vigia } from '@/red/terminal/Vigia.tsx';
import { usePantallaCliente } from '@/ventas/pantallaCliente/abrir.ts';
import { Conexion } from './Conexion.tsx';
import { useHastaLaCalma } from './calma.ts';
import { Marco } from './Marco.tsx';
import { COMPONENTES } from './pantallas.ts';
import { Reportar } from './Reportar.tsx';
import { Restaurada } from './Restaurada.tsx';

const VolverACopia = diferido(() => import('@/copias/VolverACopia.tsx'));
const PantallaCliente = diferido(() => import('@/ventas/pantallaCliente/PantallaCliente.tsx'));

export function Aplicacion() {
  return (
    <>
      <Resguardo>{location.hash === FRAGMENTO_PANTALLA_CLIENTE ? <PantallaCliente /> : <Puesto />}</Resguardo>
      <Reportar />
    </>
  );
}

/** What the people of the shop see: the way in, or their work. */
function Puesto() {
  const [codigoRescate, setCodigoRescate] = useState<string>();
  const [buscandoCopia, buscarCopia] = useState<boolean>();
  const adentro = useCelda(token) !== null;
  const danados = useCelda(datosDanados);
  usePantallaCliente();
  // Its code comes while the PIN is typed, or while the service tells who is in.
  useEffect(() => {
    COMPONENTES.get(pantallaDe(location.pathname) || 'inicio')?.precargar();
  }, []);

  function alEntrar(ingreso: Ingreso): void {
    // Whoever takes over goes on where the other left off, if that screen is theirs too.
    if (!ingreso.contexto.pantallas.some((p) => p.id === pantallaDe(location.pathname)))
      navigate('/', { replace: true });
    setCodigoRescate(ingreso.codigoRescate);
    entrar(ingreso);
  }

  return (
    <>
      <LectorDeReserva />
      <Conexion />
      <Restaurada />
      <Vigia />
      {danados && !buscandoCopia && <FranjaDanos alVer={() => buscarCopia(true)} />}
      {danados && buscandoCopia ? (
        <VolverACopia alVolver={() => buscarCopia(false)} />
      ) : adentro ? (
        <Adentro codigoRescate={codigoRescate} alGuardarlo={() => setCodigoRescate(undefined)} />
      ) : (
        <Entrada alEntrar={alEntrar} alNoPoder={() => buscarCopia((antes) => antes ?? true)} />
      )}
      <Preguntas />
      {/* The way back needs the whole window, and says itself what goes wrong. */}
      {!(danados && buscandoCopia) && <Avisos />}
    </>
  );
}

function Adentro({ codigoRescate, alGuardarlo }: { codigoRescate?: string; alGuardarlo(): void }) {
  // Read again after every change, like everything else: a switched feature or permission shows at once.
  const consulta = useConsulta<Contexto>('/contexto');
  useEffect(() => {
    if (consulta.data) contexto.poner(consulta.data);
  }, [consulta.data]);

  const usuario = useCelda(contexto)?.usuario;
  // A register without connection can't take a new PIN, and sells all the same.
  const sinPrincipal = useCelda(sinConexion);
  const trabaja = useHastaLaCalma(sinPrincipal || usuario?.debeCambiarPin === false);
  if (!usuario) return <SinDatos consulta={consulta} />;
  if (codigoRescate) return <GuardarCodigo codigo={codigoRescate} alSeguir={alGuardarlo} />;
  return usuario.debeCambiarPin && !trabaja ? <ElegirPin /> : <Marco />;
}
