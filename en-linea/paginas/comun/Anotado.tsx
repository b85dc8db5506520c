/*
 * Lists what was entered on this phone and lets the person send it, send it again or discard it.
 * The messages and the state of the connection come from useTelefono, and each action goes back to
 * the same `telefono`. TarjetaDeEnvio draws a single message and takes its buttons as children, so
 * it also serves where nothing can be done with it.
 */
import { type ReactNode, useState } from 'react';
import { cuando, formatearDinero } from '#shared/formato.ts';
import { type Envio, faltaMandar, quedoSuelto, type Situacion, situacionDe } from './envios.ts';
import { Pantalla } from './Pantalla.tsx';
import { Dato, Insignia, Nota, Vacio } from './piezas.tsx';
import { useTelefono } from './useTelefono.ts';

/** Everything that was entered in the last days, what hasn't left first. */
export function Anotado() {
  const { telefono, envios, vinculoId, sinSenal, sinLugar, pcCallada, datos } = useTelefono();
  // Copied before it is turned round, because reverse works in place and `envios` belongs to the
  // phone's shared state.
  const recientes = [...envios].reverse();
  const faltan = recientes.filter((envio) => faltaMandar(envio, vinculoId));
  // Both labels run the same sincronizar; the wording only tells what the person can expect from
  // it.
  const ahora = (
    <button type="button" className="principal" onClick={() => telefono.sincronizar()}>
      {faltan.length > 0 ? 'Mandar ahora' : 'Buscar novedades'}
    </button>
  );
  // The rest is found by leaving out the very objects in `faltan`, so no message shows twice. A
  // refusal is looked at before the former link: a refused message can only be discarded. One left
  // from a former link can be sent again only if its shop has the same name as the one whose data
  // are loaded.
  return (
    <Pantalla titulo="Lo que anotaste" pie={ahora}>
      {sinLugar && (
        <Nota tono="mal">
          El celular está lleno: no se puede anotar nada más hasta que borres fotos o videos. Lo que ya
          anotaste sale igual.
        </Nota>
      )}
      {sinSenal && (
        <Nota tono="espera">
          No hay señal. Lo que anotás queda guardado, y sale solo cuando vuelva si tenés esta página abierta.
        </Nota>
      )}
      {pcCallada && !sinSenal && (
        <Nota tono="espera">
          La PC del comercio está apagada o sin internet: lo que mandaste le llega cuando vuelva. Si la
          cambiaron por otra, pedí que vinculen este celular de nuevo.
        </Nota>
      )}
      {envios.length === 0 && <Vacio>Todavía no anotaste nada en este celular.</Vacio>}
      {[...faltan, ...recientes.filter((envio) => !faltan.includes(envio))].map((envio) => (
        <TarjetaDeEnvio key={envio.ref} envio={envio} situacion={situacionDe(envio, vinculoId)}>
          {envio.rechazo ? (
            <>
              <p>{envio.rechazo}</p>
              <Descartar descartar={() => telefono.descartar(envio.ref)} />
            </>
          ) : (
            quedoSuelto(envio, vinculoId) && (
              <>
                <p>
                  Quedó del vínculo anterior con {envio.comercio}.
                  {envio.salio && ' Puede que ya haya llegado: preguntá en la oficina antes de mandarlo.'}
                </p>
                {envio.comercio === datos?.comercio && (
                  <button type="button" onClick={() => telefono.mandarDeNuevo(envio.ref)}>
                    Mandarlo
                  </button>
                )}
                <Descartar descartar={() => telefono.descartar(envio.ref)} />
              </>
            )
          )}
        </TarjetaDeEnvio>
      ))}
    </Pantalla>
  );
}

interface Props {
  envio: Envio;
  /**
   * Without it the card carries no badge.
   */
  situacion?: Situacion;

  children?: ReactNode;
}

/**
 * The total is compared with undefined, so a message worth 0 still shows its amount while one
 * without an amount shows none.
 */
export function TarjetaDeEnvio({
  envio: { titulo, creado, totalCentavos, renglones },
  situacion,
  children,
}: Props) {
  return (
    <article className="tarjeta pila" aria-label={titulo}>
      <Dato que={<b>{titulo}</b>} detalle={cuando(creado)}>
        {totalCentavos !== undefined && formatearDinero(totalCentavos)}
      </Dato>
      {situacion && <Insignia {...situacion} />}
      {renglones.length > 0 && (
        <details>
          <summary>Ver el detalle</summary>
          <p className="escrito">{renglones.join('\n')}</p>
        </details>
      )}
      {children}
    </article>
  );
}

/** It can't be undone, so it takes two taps. */
export function Descartar({ descartar, que = 'Descartar' }: { descartar: () => unknown; que?: string }) {
  // The first tap arms the button and the second runs `descartar`. Losing the focus disarms it, so
  // a tap made later starts over.
  const [seguro, setSeguro] = useState(false);
  return (
    <button
      type="button"
      className="peligro"
      onClick={() => (seguro ? descartar() : setSeguro(true))}
      onBlur={() => setSeguro(false)}
    >
      {seguro ? 'Tocá otra vez: no se puede deshacer' : que}
    </button>
  );
}
