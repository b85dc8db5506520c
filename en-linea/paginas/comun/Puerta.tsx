/*
 * Decides what stands on the screen from the phone's `fase`: nothing while it opens, the page
 * itself once there are data, and otherwise the PIN form, a wait or an explanation of what went
 * wrong. It redraws whenever the Telefono store reports a change. Unsent messages are mentioned on
 * the way, so nobody takes them for lost. The order of the checks matters, since each one narrows
 * what `fase` can still be for those below.
 */
import { type FormEvent, type ReactNode, useState, useSyncExternalStore } from 'react';
import { cuantos, soloDigitos } from '#shared/formato.ts';
import { TarjetaDeEnvio } from './Anotado.tsx';
import { faltaMandar } from './envios.ts';
import { Cartel, Nota } from './piezas.tsx';
import type { DelComercio, Problema, Telefono } from './telefono.ts';

const VINCULAR = 'Vinculá este celular de nuevo desde la PC del comercio y abrí el enlace nuevo.';

/**
 * Being a Record over Problema, it makes the compiler ask for a title and an instruction when a
 * new problem is added.
 */
const PROBLEMAS: Record<Problema, [titulo: string, queHacer: string]> = {
  sinEnlace: [
    'Este celular no está vinculado',
    'Vinculalo desde la PC del comercio y escaneá el código QR que aparece.',
  ],
  incompleto: [
    'El enlace llegó cortado',
    'Escaneá el código QR otra vez, o pedí que te manden el enlace entero.',
  ],
  vencido: ['Este enlace venció', VINCULAR],
  usado: ['Este enlace ya se usó', `Cada enlace sirve para un solo celular y un solo navegador. ${VINCULAR}`],
  desvinculado: [
    'Este celular ya no está vinculado',
    `Pasa si lo desvincularon o si cambiaste tu PIN. ${VINCULAR}`,
  ],
  reemplazada: ['El comercio cambió de PC', `Este celular quedó vinculado con la anterior. ${VINCULAR}`],
  bloqueado: ['Este celular quedó bloqueado', `Se probaron demasiados PIN equivocados. ${VINCULAR}`],
  ilegible: [
    'No pudimos abrir los datos',
    `Si en un rato sigue igual, hay que cambiar el vínculo. ${VINCULAR}`,
  ],
};

interface Props<Datos extends DelComercio> {
  telefono: Telefono<Datos>;
  /**
   * Called only with data present, so the page inside needn't deal with their absence.
   */
  adentro: (datos: Datos) => ReactNode;
}

/** Everything that stands between opening the page and the shop's data. */
export function Puerta<Datos extends DelComercio>({ telefono, adentro }: Props<Datos>) {
  // React compares snapshots by identity: `estado` has to be replaced when something changes and
  // stay the same object when nothing does. `escuchar` is passed without its object, so it has to
  // work detached.
  const { fase, datos, hayAnterior, envios, vinculoId, sinSubir, sinSenal } = useSyncExternalStore(
    telefono.escuchar,
    () => telefono.estado,
  );
  if (fase === 'abriendo') return null;
  // Below this line, 'adentro' means that the PIN is behind but the data are still to come.
  if (fase === 'adentro' && datos) return adentro(datos);

  const sinMandar = envios.filter((envio) => faltaMandar(envio, vinculoId)).length;
  // Shared by the PIN form, the wait and the problems. The button appears only if there is an
  // earlier link to return to.
  const alPie = (
    <>
      {sinMandar > 0 && (
        <Nota tono="espera">Hay {cuantos(sinMandar, 'cosa')} sin mandar en este celular.</Nota>
      )}
      {hayAnterior && (
        <button type="button" onClick={() => telefono.seguirConElAnterior()}>
          Seguir con el vínculo que ya tenía
        </button>
      )}
    </>
  );
  if (fase === 'pin') {
    return (
      <Cartel titulo="Escribí tu PIN">
        <Pin entrar={(pin) => telefono.entrar(pin)} />
        {alPie}
      </Cartel>
    );
  }
  if (fase === 'adentro') {
    // The causes go from the nearest to the farthest: without a signal nothing can be said about
    // the PC, so `sinSenal` wins over `sinSubir`, and plain slowness is what remains.
    const [titulo, queHacer] = sinSenal
      ? ['No hay señal', 'Los datos del comercio aparecen solos cuando vuelva.']
      : sinSubir
        ? [
            'Los datos todavía no llegaron',
            'Fijate que la PC del comercio esté prendida, con Torvelo abierto y con internet. Aparecen solos.',
          ]
        : ['Trayendo los datos…', 'Con poca señal puede tardar un poco.'];
    return (
      <Cartel titulo={titulo}>
        <p>{queHacer}</p>
        {alPie}
      </Cartel>
    );
  }
  // The phases handled above have all returned, so `fase` can only be a Problema and the lookup
  // finds its text.
  const [titulo, queHacer] = PROBLEMAS[fase];
  // Messages not yet `tomado` are listed only if there is no earlier link to go back to. That is
  // why the list can take the place of `alPie`: with messages in it, `hayAnterior` is false and no
  // button is lost.
  const perdidos = hayAnterior ? [] : envios.filter(({ tomado }) => !tomado);
  return (
    <Cartel titulo={titulo}>
      <p>{queHacer}</p>
      {perdidos.length === 0 ? (
        alPie
      ) : (
        <Nota tono="espera">
          Esto puede no haber llegado al comercio. Queda guardado, y con el enlace nuevo lo podés mandar.
        </Nota>
      )}
      {perdidos.map((envio) => (
        <TarjetaDeEnvio key={envio.ref} envio={envio} />
      ))}
    </Cartel>
  );
}

/**
 * `entrar` resolves to the sentence to show, or to undefined, which also clears the one from the
 * try before.
 */
function Pin({ entrar }: { entrar: (pin: string) => Promise<string | undefined> }) {
  // Kept as text, so leading zeros count. The field drops what isn't a digit and cuts at six; the
  // button waits for four.
  const [pin, setPin] = useState('');
  const [problema, setProblema] = useState<string>();
  const [entrando, setEntrando] = useState(false);

  async function probar(evento: FormEvent) {
    evento.preventDefault();
    setEntrando(true);
    // The finally frees the button even if `entrar` rejects. The field is emptied after each
    // answer, so a new try starts from nothing.
    setProblema(await entrar(pin).finally(() => setEntrando(false)));
    setPin('');
  }

  return (
    <form className="pila" onSubmit={probar}>
      <p>Es el mismo con el que entrás a Torvelo en el comercio.</p>
      <input
        className="pin"
        aria-label="PIN"
        type="password"
        inputMode="numeric"
        autoComplete="off"
        // biome-ignore lint/a11y/noAutofocus: it is all that there is to do here.
        autoFocus
        value={pin}
        onChange={({ target }) => setPin(soloDigitos(target.value).slice(0, 6))}
      />
      {problema && <Nota tono="mal">{problema}</Nota>}
      <button type="submit" className="principal" disabled={pin.length < 4 || entrando}>
        {entrando ? 'Entrando…' : 'Entrar'}
      </button>
    </form>
  );
}
