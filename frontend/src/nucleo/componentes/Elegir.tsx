import {
  Badge,
  CloseButton,
  Combobox,
  Text,
  TextInput,
  type TextInputProps,
  useCombobox,
} from '@mantine/core';
import { IconHelp, IconSearch } from '@tabler/icons-react';
import {
  Fragment,
  memo,
  type ReactNode,
  type Ref,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { enPalabras } from '#shared/palabras.ts';
import { comoRechazo, type Parametros } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { leerAntesDeMandar } from '@/nucleo/teclado/enLectura.ts';
import { agregarAlFormulario } from '@/nucleo/teclado/escrito.ts';
import { PARA_LEER_MS } from '@/nucleo/teclado/gesto.ts';
import { seguirTrasElegir } from '@/nucleo/teclado/seguir.ts';
import { Tecla } from './Boton.tsx';
import clases from './Elegir.module.css';
import { Doble } from './Lista.tsx';

export interface Opcion {
  clave: string;
  titulo: string;
  detalle?: ReactNode;
  /** At the right: a price, a debt. */
  cifra?: ReactNode;
  /** It isn't what was typed, only like it. These stand after those that are. */
  parecida?: boolean;
  /**
   * Nothing that was found, but a way on: "otra" leads to it, and "alta" adds it at once, which an Enter meant for what
   * was found would do by mistake, so that it has to be chosen.
   */
  nueva?: 'otra' | 'alta';
  /** false if it came to nothing. */
  elegir(): unknown;
}

export interface PropsDelCampo extends Omit<TextInputProps, 'value' | 'onChange'> {
  ref?: Ref<HTMLInputElement>;
}

interface Props extends PropsDelCampo {
  buscado: string;
  alBuscar(texto: string): void;
  opciones: readonly Opcion[];
  /** The options are still those of an earlier text. */
  atrasadas: boolean;
  falla?: unknown;
  /** What to do when nothing is found, where no option is left for that. */
  consejo?: string;
  /** Keeps the list closed, while what is typed may not be a search at all. */
  callado?: boolean;
  /** What is chosen now: shown in the field until something else is typed. */
  elegido?: string;
  alQuitar?(): void;
  /** Enter came before what was found could be read, and took nothing. */
  alApurarse?(): void;
}

const BUSQUEDA = { conservar: true, sinMemoria: true };

/** What a route that takes `q` finds for the text of a field, which may start with one. `busqueda` goes to its `Elegir`. */
export function useHallados<T>(camino: string, parametros?: Parametros, yaEscrito = '') {
  const [buscado, setBuscado] = useState(yaEscrito);
  const q = buscado.trim();
  const consulta = useConsulta<T>(q ? camino : null, { q, ...parametros }, BUSQUEDA);
  return {
    q,
    hallados: consulta.data,
    vaciar: () => setBuscado(''),
    busqueda: {
      buscado,
      alBuscar: setBuscado,
      atrasadas: consulta.isPending || consulta.isPlaceholderData,
      falla: consulta.error,
    },
  };
}

/**
 * A field that searches as one types. Enter takes the marked option. If it came too soon it waits, and takes what was
 * found only where there is nothing to choose, or one alone is called exactly so.
 */
export function Elegir({
  buscado,
  alBuscar,
  opciones: todas,
  atrasadas,
  falla,
  consejo,
  callado,
  elegido,
  alQuitar,
  alApurarse,
  ...campo
}: Props) {
  const combo = useCombobox({ defaultOpened: buscado !== '' });
  /** The first key that was pressed before the answer was there, and where. */
  const apurada = useRef<{ tecla: string; campo: HTMLInputElement }>(undefined);
  /** Tells the form, which waits for an early Enter, that it was answered. */
  const contestar = useRef<(tomo: boolean) => void>(undefined);
  const leidasDesde = useRef(0);
  const [respondido, setRespondido] = useState('');
  const texto = buscado.trim();
  if (respondido !== texto && (texto === '' || !atrasadas)) setRespondido(texto);
  const opciones = respondido ? todas : [];
  const abierto = combo.dropdownOpened && buscado !== '' && !callado;
  const claves = opciones.map((o) => o.clave).join();

  const primeraParecida = opciones.findIndex((o) => o.parecida);
  const adivina = primeraParecida === 0;
  const soloNueva = opciones[0]?.nueva === 'alta';
  const sinMarcar = () => combo.getSelectedOptionIndex() === -1;

  function elegir(opcion: Opcion | undefined): void {
    // One that doesn't stay in the field went into a list.
    if (opcion && !alQuitar) agregarAlFormulario();
    const lectura = opcion?.elegir();
    if (lectura instanceof Promise) leerAntesDeMandar(lectura, { trae: true });
  }

  function tomarSiEsUna(): boolean {
    const [primera, segunda] = opciones;
    const seLlamaAsi = (opcion: Opcion) => `${enPalabras(opcion.titulo)}` === `${enPalabras(texto)}`;
    const hayOtra = segunda && !segunda.nueva && !segunda.parecida;
    if (!primera || (hayOtra && (!seLlamaAsi(primera) || seLlamaAsi(segunda)))) return false;
    elegir(primera);
    return true;
  }

  /** No form is sent without what an early Enter was to choose. */
  function apurar(tecla: string, campo: HTMLInputElement): void {
    apurada.current ??= { tecla, campo };
    if (tecla !== 'Enter' || contestar.current) return;
    leerAntesDeMandar(
      new Promise<boolean>((listo) => {
        contestar.current = listo;
      }),
      { trae: true },
    );
  }

  function responder(tomo = false): void {
    contestar.current?.(tomo);
    contestar.current = undefined;
  }
  const olvidar = useEffectEvent(() => responder());
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text is the reason, or none any more.
  useEffect(() => () => olvidar(), [buscado]);

  // Before the next key can find the earlier text's mark on a guess.
  // biome-ignore lint/correctness/useExhaustiveDependencies: other options, or an open list, are the reasons.
  useLayoutEffect(() => {
    if (adivina || soloNueva) combo.resetSelectedOption();
  }, [atrasadas, claves, adivina, abierto]);

  const alLlegar = useEffectEvent(() => {
    const { tecla, campo } = apurada.current ?? {};
    apurada.current = undefined;
    leidasDesde.current = performance.now() + (tecla ? PARA_LEER_MS : 0);
    const esLoEscrito = !soloNueva && !adivina;
    if (esLoEscrito) combo.selectFirstOption();
    const tomo = esLoEscrito && tecla === 'Enter' && tomarSiEsUna();
    if (tomo && campo) seguirTrasElegir(campo);
    responder(tomo);
    if (!adivina || soloNueva) return;
    const reloj = setTimeout(() => sinMarcar() && combo.selectFirstOption(), PARA_LEER_MS);
    return () => clearTimeout(reloj);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: other options, or an open list, are the reasons.
  useEffect(() => (atrasadas ? undefined : alLlegar()), [atrasadas, claves, adivina, abierto]);

  return (
    <Combobox
      store={{ ...combo, dropdownOpened: abierto }}
      width="target"
      // Wider than a narrow field, it would reach past the right edge.
      position="bottom-end"
      onOptionSubmit={(clave) => elegir(opciones.find((o) => o.clave === clave))}
    >
      <Combobox.Target withExpandedAttribute>
        <TextInput
          leftSection={<IconSearch size="1rem" aria-hidden />}
          // Not on the way of Tab, where the next Enter would take away what was just chosen: deleting the text does.
          rightSection={
            elegido && alQuitar && <CloseButton tabIndex={-1} aria-label="Quitar" onClick={alQuitar} />
          }
          value={buscado || (elegido ?? '')}
          onChange={({ currentTarget: { value } }) => {
            if (value === '' && buscado === '') alQuitar?.();
            apurada.current = undefined;
            alBuscar(value);
            combo.openDropdown();
          }}
          onKeyDownCapture={(evento) => {
            if (buscado === '') return;
            // It sends the form, as its button does: what is searched for, to go into a list, is no answer yet.
            if (evento.key === 'Enter' && evento.ctrlKey && !alQuitar && evento.currentTarget.form) {
              combo.resetSelectedOption();
              if (!contestar.current) alBuscar('');
              return;
            }
            const esEnter = evento.key === 'Enter';
            if (evento.key === 'Escape') alBuscar('');
            else if (!esEnter && !/^Arrow(Up|Down)$/.test(evento.key)) return;
            else if (atrasadas) apurar(evento.key, evento.currentTarget);
            else if (esEnter && (adivina || soloNueva) && sinMarcar()) alApurarse?.();
            else if (evento.timeStamp >= leidasDesde.current && (opciones.length > 0 || !esEnter)) return;
            else if (esEnter) alApurarse ? alApurarse() : tomarSiEsUna();
            evento.preventDefault();
            evento.stopPropagation();
          }}
          onFocus={({ currentTarget }) => currentTarget.select()}
          onBlur={() => contestar.current || alBuscar('')}
          {...campo}
        />
      </Combobox.Target>
      <Combobox.Dropdown miw="20rem">
        {soloNueva && (
          <Text size="sm" fw={650} c="orange" px="0.625rem" py="0.375rem" role="status">
            No hay nadie con «{respondido}». Con <Tecla leida>ArrowDown</Tecla> y <Tecla leida>Enter</Tecla>{' '}
            lo agregás:
          </Text>
        )}
        <Combobox.Options mah="min(20rem, 45vh)" style={{ overflowY: 'auto' }} aria-label="Resultados">
          {opciones.map((opcion, lugar) => (
            <Fragment key={opcion.clave}>
              {lugar === primeraParecida && (
                <Text size="sm" fw={650} c="orange" px="0.625rem" py="0.375rem" aria-hidden>
                  {adivina ? `No hay nada con «${texto}». ¿Quisiste decir…?` : '¿O quisiste decir…?'}
                </Text>
              )}
              <Combobox.Option value={opcion.clave}>
                <VerOpcion
                  titulo={opcion.titulo}
                  detalle={opcion.detalle}
                  cifra={opcion.cifra}
                  parecida={opcion.parecida}
                />
              </Combobox.Option>
            </Fragment>
          ))}
        </Combobox.Options>
        {opciones.length === 0 && (
          <Combobox.Empty>
            {falla ? comoRechazo(falla).message : atrasadas ? 'Buscando…' : 'No hay nada con ese nombre.'}
            {!falla && !atrasadas && consejo && <Text size="sm">{consejo}</Text>}
          </Combobox.Empty>
        )}
      </Combobox.Dropdown>
    </Combobox>
  );
}

/** At each key the list is drawn again: what says the same isn't, and the rest is plain, since there are twenty. */
export const VerOpcion = memo(({ titulo, detalle, cifra, parecida }: Omit<Opcion, 'elegir' | 'clave'>) => (
  <div className={clases.opcion}>
    {parecida && (
      <Badge color="orange" flex="none" leftSection={<IconHelp size="0.875rem" aria-hidden />}>
        Parecido
      </Badge>
    )}
    <Doble detalle={detalle}>{titulo}</Doble>
    <span className="cifra">{cifra}</span>
  </div>
));
