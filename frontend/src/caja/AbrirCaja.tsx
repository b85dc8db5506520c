/*
 * Asks how much cash the drawer starts with and opens the till with it. The figure that the last
 * shift left, from `/caja`, serves as the suggestion, as the amount sent if nothing is typed, and
 * as the measure for what is typed. Sending passes through `revisarYAbrir`, which may ask first,
 * and then through `abrir`.
 */
import { useState } from 'react';
import type { EstadoCaja } from '#servidor/lib/caja/caja.ts';
import type { ResumenCaja } from '#servidor/lib/caja/resumenCaja.ts';
import { formatearDinero, formatearImporte } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { ErrorSinConexion, sinConexion } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { confirmar, type Pregunta } from '@/nucleo/componentes/preguntar.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

const SIN_PRINCIPAL = new ErrorSinConexion(
  'Sin conexión con la PC principal no se puede abrir la caja.',
  'Se abre sola con la primera venta. Anotá en un papel cuánto hay, y cargalo cuando vuelva.',
);

/** Opens this PC's till, or says how much there was in one that a sale opened by itself. */
export function AbrirCaja({ alCerrar }: { alCerrar(): void }) {
  const { tiene } = useSesion();
  const { data: estado, isLoading } = useConsulta<EstadoCaja>('/caja');
  const [contado, setContado] = useState<number | null>(null);
  const [dolares, setDolares] = useState<number | null>(null);
  // null while the state is loading or when it holds no figure; there is then no comparison and no
  // question.
  const dejado = estado?.dejado ?? null;
  const yaVendio = estado?.actual?.automatica;
  // A typed 0 is sent as 0, because `??` passes over null alone. An empty field sends what was
  // left, or 0, and for that the button waits until the state has arrived.
  const abrir = useAccion(
    (api) =>
      api.post<ResumenCaja>('/caja/abrir', {
        inicialCentavos: contado ?? dejado ?? 0,
        inicialUsdCentavos: dolares,
      }),
    {
      aviso: (caja) => `Caja abierta con ${formatearDinero(caja.inicialCentavos)}`,
      deshacer: true,
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );
  const revisarYAbrir = async () => {
    // An empty field is never questioned, since it repeats the earlier figure.
    const pregunta = contado !== null && dejado !== null && siPareceMalEscrito(contado, dejado);
    // A no ends here with false, and nothing is sent.
    return (!pregunta || (await confirmar(pregunta))) && abrir.hacer();
  };
  // Spread last over the dialog's button, so that being offline disables it and shows this error
  // whatever the other props say.
  const impedimento = useCelda(sinConexion) && { error: SIN_PRINCIPAL, deshabilitado: true };
  return (
    <Dialogo
      titulo="Abrir la caja"
      ancho={31}
      subtitulo={
        yaVendio
          ? 'La caja se abrió sola. Anotá lo que había al empezar, sin lo que cobraste después.'
          : 'Contá el cambio que hay en el cajón para empezar.'
      }
      alCerrar={alCerrar}
      enviar={{
        texto: 'Abrir la caja',
        ...abrir,
        hacer: revisarYAbrir,
        esperando: isLoading,
        deshabilitado: contado === null && !estado,
        ...impedimento,
      }}
    >
      <CampoDinero
        label={yaVendio ? 'Cuánto había en el cajón' : 'Cuánto hay en el cajón'}
        size="lg"
        descriptionProps={{ fz: 'sm' }}
        placeholder={formatearDinero(dejado ?? 0).replace('$ ', '')}
        description={dejado !== null && contraElAnterior(contado, dejado)}
        valor={contado}
        alCambiar={setContado}
      />
      {tiene('moneda_dolar') && (
        <CampoDinero moneda="USD" label="Dólares en el cajón" valor={dolares} alCambiar={setDolares} />
      )}
    </Dialogo>
  );
}

/** A zero too many would be missing from the drawer at the close, on somebody's name. */
function siPareceMalEscrito(contado: number, dejado: number): Pregunta | false {
  // From half to double, both included, goes without a question. If 10000 was left, 5000 and 20000
  // pass while 100000 or 1000 ask. After a 0 there is nothing to compare with.
  if (dejado === 0 || (contado >= dejado / 2 && contado <= dejado * 2)) return false;
  return {
    titulo: `¿Abrir la caja con ${formatearDinero(contado)}?`,
    texto: `${contraElAnterior(contado, dejado)} Fijate que el importe esté bien escrito.`,
    boton: `Abrir con ${formatearDinero(contado)}`,
  };
}

/**
 * Serves both as the field's hint while typing and as the start of the question.
 */
function contraElAnterior(contado: number | null, dejado: number): string {
  const dejo = `El turno anterior dejó ${formatearDinero(dejado)}`;
  if (contado === null) return `${dejo}. Si está todo, seguí con Enter.`;
  if (contado === dejado) return `${dejo}: coincide.`;
  return `${dejo}: ${contado > dejado ? 'sobran' : 'faltan'} ${formatearImporte(contado - dejado)}.`;
}
