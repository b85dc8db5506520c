import { type InputHTMLAttributes, type ReactNode, useState } from 'react';
import { aCentavos, aPesos, conComaDecimal, escribirNumero, leerCifra, redondear } from '#shared/formato.ts';
import { enPalabras } from '#shared/palabras.ts';

type DeEntrada = Omit<InputHTMLAttributes<HTMLInputElement>, 'value' | 'onChange'>;

interface Props<Valor> extends DeEntrada {
  etiqueta: string;
  valor: Valor;
  cambiar(valor: Valor): void;
}

export function Campo({ etiqueta, valor, cambiar, ...resto }: Props<string>) {
  return (
    <label>
      {etiqueta}
      <input autoComplete="off" {...resto} value={valor} onChange={({ target }) => cambiar(target.value)} />
    </label>
  );
}

export function Desplegable({
  etiqueta,
  valor,
  cambiar,
  opciones,
}: Props<string> & { opciones: readonly { id: string | number; n: string }[] }) {
  return (
    <label>
      {etiqueta}
      <select value={valor} onChange={({ target }) => cambiar(target.value)}>
        {opciones.map(({ id, n }) => (
          <option key={id} value={id}>
            {n}
          </option>
        ))}
      </select>
    </label>
  );
}

export function Buscador({ etiqueta, valor, cambiar }: Props<string>) {
  return (
    <input
      type="search"
      aria-label={etiqueta}
      placeholder={etiqueta}
      autoComplete="off"
      value={valor}
      onChange={({ target }) => cambiar(target.value)}
    />
  );
}

/** For a search in a list: every word must be somewhere in the text, however accents and measures are written. */
export function buscadorDe<T>(todos: readonly T[], textoDe: (uno: T) => string): (escrito: string) => T[] {
  const textos = todos.map((uno) => enPalabras(textoDe(uno)).join(' '));
  return (escrito) => {
    const palabras = enPalabras(escrito);
    return todos.filter((_, i) => palabras.every((palabra) => textos[i]?.includes(palabra)));
  };
}

const POR_TANDA = 40;

/** Thousands of rows would choke a cheap phone: it shows the first, and more when asked. */
export function ListaLarga<T>({ filas, fila }: { filas: readonly T[]; fila: (una: T) => ReactNode }) {
  const [cuantas, setCuantas] = useState(POR_TANDA);
  return (
    <>
      {filas.length > 0 && <ul className="lista">{filas.slice(0, cuantas).map(fila)}</ul>}
      {filas.length > cuantas && (
        <button type="button" onClick={() => setCuantas(cuantas + POR_TANDA)}>
          Ver más
        </button>
      )}
    </>
  );
}

interface CifraProps extends Props<number> {
  decimales: number;
  maximo: number;
}

/** What is typed stays as typed until the field is left. What is no number, or too much, counts as 0 and is marked. */
function Cifra({
  etiqueta,
  valor,
  cambiar,
  decimales,
  maximo,
  esPlata = false,
}: CifraProps & { esPlata?: boolean }) {
  const [escrito, setEscrito] = useState<string>();
  const esMedida = decimales > 0 && !esPlata;
  const leer = (texto: string) => {
    const cifra = leerCifra(texto.trim(), decimales);
    return cifra !== null && cifra >= 0 && cifra <= maximo ? cifra : null;
  };
  return (
    <input
      className="cifra"
      aria-label={etiqueta}
      aria-invalid={Boolean(escrito) && leer(escrito ?? '') === null}
      inputMode={decimales > 0 ? 'decimal' : 'numeric'}
      autoComplete="off"
      placeholder="0"
      value={escrito ?? (valor ? escribirNumero(valor, decimales, esPlata) : '')}
      onFocus={({ target }) => target.select()}
      onBlur={() => setEscrito(undefined)}
      onChange={({ target }) => {
        const texto = esMedida ? conComaDecimal(target.value) : target.value;
        setEscrito(texto);
        cambiar(leer(texto) ?? 0);
      }}
    />
  );
}

/** In centavos. */
export function Importe({ etiqueta, valor, cambiar }: Props<number>) {
  return (
    <span className="importe">
      <Cifra
        etiqueta={etiqueta}
        valor={aPesos(valor)}
        cambiar={(pesos) => cambiar(aCentavos(pesos))}
        decimales={2}
        maximo={999_999_999}
        esPlata
      />
    </span>
  );
}

/** One more and one less with a thumb, or any amount typed. */
export function Cantidad(props: CifraProps) {
  const { etiqueta, valor, cambiar, maximo } = props;
  // A tap on a button doesn't take the focus from a field on every phone: the field starts anew instead.
  const [toques, setToques] = useState(0);
  const sumar = (cuanto: number) => {
    setToques(toques + 1);
    cambiar(Math.min(Math.max(redondear(valor + cuanto), 0), maximo));
  };
  return (
    <span className={valor > 0 ? 'cantidad puesta' : 'cantidad'}>
      <button
        type="button"
        aria-label={`Uno menos: ${etiqueta}`}
        disabled={valor <= 0}
        onClick={() => sumar(-1)}
      >
        −
      </button>
      <Cifra key={toques} {...props} />
      <button
        type="button"
        aria-label={`Uno más: ${etiqueta}`}
        disabled={valor >= maximo}
        onClick={() => sumar(1)}
      >
        +
      </button>
    </span>
  );
}
