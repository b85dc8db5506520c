import { TextInput, type TextInputProps } from '@mantine/core';
import { IconCalendar } from '@tabler/icons-react';
import { type Ref, useLayoutEffect, useRef, useState } from 'react';
import { aCentavos, aPesos, conComaDecimal, dentroDe, formatearDia, type Moneda } from '#shared/formato.ts';
import { CON_FRACCIONES } from '#shared/funciones/grupos.ts';
import { UNIDADES, type Unidad } from '#shared/productos.ts';
import { tiene } from '@/nucleo/sesion/sesion.ts';
import { seTecleoEn } from '@/nucleo/teclado/escrito.ts';
import { BotonIcono } from './Boton.tsx';
import clases from './Campos.module.css';
import { escribirNumero, leerDia, leerEnCampo } from './escritura.ts';

export interface PropsCampo<T> extends Omit<TextInputProps, 'value' | 'defaultValue' | 'onChange'> {
  /** null: empty, or not readable yet. */
  valor: T | null;
  alCambiar(valor: T | null): void;
  ref?: Ref<HTMLInputElement>;
}

/** `valor` is in centavos, of pesos unless said. */
export function CampoDinero({ valor, alCambiar, moneda, ...resto }: PropsNumero & { moneda?: Moneda }) {
  return (
    <CampoNumero
      {...(moneda === 'USD' ? { leftSection: 'US$', leftSectionWidth: '3rem' } : { leftSection: '$' })}
      leftSectionPointerEvents="none"
      decimales={2}
      fijos
      valor={valor === null ? null : aPesos(valor)}
      alCambiar={(pesos) => alCambiar(pesos === null ? null : aCentavos(pesos))}
      {...resto}
    />
  );
}

/** `unidad` is what an article is sold by. */
export function CampoCantidad({ unidad, error, ...resto }: PropsNumero & { unidad?: Unidad }) {
  const { decimales, corto } = UNIDADES[unidad ?? 'u'];
  const vaEntero = unidad === 'u' && tiene(...CON_FRACCIONES) ? VA_ENTERO : undefined;
  const partida = decimales === 0 && !Number.isInteger(resto.valor ?? 0);
  return (
    <CampoNumero
      decimales={decimales}
      sufijo={decimales > 0 ? corto : undefined}
      vaEntero={vaEntero}
      error={error || (partida && vaEntero)}
      {...resto}
    />
  );
}

const VA_ENTERO = 'Se vende por unidad. Eso se cambia en su ficha.';

export function CampoPorcentaje(props: PropsNumero) {
  return <CampoNumero decimales={2} sufijo="%" {...props} />;
}

interface PropsNumero extends PropsCampo<number> {
  decimales?: number;
  /** All the decimals are shown when there are any: 12,50. */
  fijos?: boolean;
  negativos?: boolean;
  sufijo?: string;
  /** Said of a number with decimals, where none fit. */
  vaEntero?: string;
}

export function CampoNumero(props: PropsNumero) {
  const { decimales = 0, fijos = false, negativos, sufijo, vaEntero, ...resto } = props;
  const esMedida = decimales > 0 && !fijos;
  const sinEntender = decimales > 0 ? 'Revisá el número.' : 'Escribí un número entero.';
  return (
    <CampoEscrito
      inputMode="decimal"
      classNames={{ input: clases.numero }}
      rightSection={sufijo && <span className={clases.sufijo}>{sufijo}</span>}
      rightSectionWidth={sufijo && sufijo.length > 2 ? '2.75rem' : undefined}
      rightSectionPointerEvents="none"
      escribir={(numero) => escribirNumero(numero, decimales, fijos)}
      limpiar={(escrito) => {
        const limpio = escrito.replace(/[$\s]/g, '');
        return esMedida ? conComaDecimal(limpio) : limpio;
      }}
      leer={(escrito) => leerEnCampo(escrito, { decimales, negativos, sufijo })}
      queEs={(escrito) => (leerEnCampo(escrito, { decimales: 3 }) !== null && vaEntero) || sinEntender}
      {...resto}
    />
  );
}

/** What is typed without its year is the last such day, as a birth, unless one of these says otherwise. */
interface PropsFecha extends PropsCampo<string> {
  /** The next one, as an expiry. */
  porVenir?: boolean;
  /** It may be either, as in a calendar: the nearer one. */
  cercana?: boolean;
  /** The first one from that day on. */
  desde?: string | null;
}

/** `valor` is a day, 2026-03-31. It is typed as 31/3, 31/3/26 or 310326, or picked from the calendar. */
export function CampoFecha({ porVenir, cercana, desde, ...props }: PropsFecha) {
  const primero = desde ?? (porVenir ? dentroDe(0) : cercana ? dentroDe(-182) : undefined);
  const calendario = useRef<HTMLInputElement>(null);
  return (
    <CampoEscrito
      placeholder="dd/mm/aaaa"
      escribir={formatearDia}
      leer={(escrito) => leerDia(escrito, new Date(), primero)}
      queEs={() => 'Revisá la fecha.'}
      rightSection={
        <>
          <input
            ref={calendario}
            type="date"
            tabIndex={-1}
            aria-hidden
            className={clases.calendario}
            value={props.valor ?? ''}
            onChange={(evento) => props.alCambiar(evento.currentTarget.value || null)}
          />
          <BotonIcono
            icono={IconCalendar}
            titulo="Abrir el calendario"
            tabIndex={-1}
            disabled={props.disabled}
            onClick={() => calendario.current?.showPicker()}
          />
        </>
      }
      {...props}
    />
  );
}

/** A number that WhatsApp will be given. */
export function CampoCelular(props: TextInputProps) {
  return <TextInput label="Celular" inputMode="tel" placeholder="11 5555 1234" {...props} />;
}

/** Before a form is sent: a mistyped amount or day must not go as an empty one. Points at the first. */
export function todoLegible(formulario: HTMLElement | null): boolean {
  const campo = formulario?.querySelector<HTMLElement>('[data-ilegible]');
  campo?.blur();
  campo?.focus();
  return !campo;
}

/** "1.234.567,50". A longer one is written smaller, so that none of it is out of sight. */
const LARGO_COMODO = 12;

interface Escritura<T> {
  escribir(valor: T): string;
  /** What of it is no part of the value. All the rest stays, to be shown: without its "+", 12+1 would be 121. */
  limpiar?(escrito: string): string;
  leer(escrito: string): T | null;
  /** Said of a text that was left unreadable. */
  queEs(escrito: string): string;
}

/** Keeps the text as it is typed, for as long as it means the value that it is given. */
function CampoEscrito<T>(props: PropsCampo<T> & Escritura<T>) {
  const { valor, alCambiar, escribir, limpiar, leer, queEs, onFocus, onBlur, error, ...resto } = props;
  const [borrador, setBorrador] = useState<string | null>(null);
  const [dejado, setDejado] = useState(false);
  const vigente = borrador !== null && leer(borrador) === valor;
  const ilegible = vigente && valor === null && borrador !== '';
  const texto = vigente ? borrador : valor === null ? '' : escribir(valor);
  const enfocado = useRef<HTMLInputElement>(null);
  // What came late into it is replaced by what is typed, as what was there at first.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text is the reason.
  useLayoutEffect(() => {
    if (enfocado.current && !seTecleoEn(enfocado.current)) enfocado.current.select();
  }, [texto]);
  return (
    <TextInput
      autoComplete="off"
      value={texto}
      data-ilegible={ilegible || undefined}
      data-largo={texto.length > LARGO_COMODO || undefined}
      error={error || (ilegible && dejado && queEs(borrador))}
      onChange={({ currentTarget }) => {
        const escrito = limpiar ? limpiar(currentTarget.value) : currentTarget.value;
        setDejado(false);
        setBorrador(escrito);
        alCambiar(leer(escrito));
      }}
      // Also where the form's button is off, and Enter would do nothing without a word.
      onKeyDownCapture={({ key, currentTarget }) => {
        if (key !== 'Enter') return;
        setDejado(true);
        // What is typed next takes its place.
        if (ilegible) currentTarget.select();
      }}
      onFocus={(evento) => {
        enfocado.current = evento.currentTarget;
        evento.currentTarget.select();
        onFocus?.(evento);
      }}
      onBlur={(evento) => {
        enfocado.current = null;
        setDejado(true);
        if (!ilegible) setBorrador(null);
        onBlur?.(evento);
      }}
      {...resto}
    />
  );
}
