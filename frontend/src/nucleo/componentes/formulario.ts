import { type ChangeEvent, useEffect, useState } from 'react';
import { refrescar, useAlDia } from '@/nucleo/api/consultas.ts';

type Con<Datos, Valor> = { [Clave in keyof Datos]: Datos[Clave] extends Valor ? Clave : never }[keyof Datos];

/**
 * The values of a form, and what ties each to its field: `<TextInput label="Nombre" {...f.texto('nombre')} />`.
 * `registro` is the one that it changes, and that `inicial` comes from: it is read again, and what nobody touches goes
 * on following it. Only `cambios` is to be written, since somebody else may change the rest meanwhile. Without one,
 * `inicial` is what was known once the last change had been read.
 */
export function useFormulario<Datos extends object>(inicial: Datos | (() => Datos), registro?: object) {
  const cambia = registro !== undefined;
  const alDia = useAlDia();
  const [alAbrir, fijar] = useState<Datos>();
  const base: Datos = alAbrir ?? (typeof inicial === 'function' ? inicial() : inicial);
  if (alDia && !alAbrir && !cambia) fijar(base);
  const [cambios, setCambios] = useState<Partial<Datos>>({});
  useEffect(() => {
    if (cambia) refrescar();
  }, [cambia]);
  const f = atarCampos({ ...base, ...cambios }, (cambio) =>
    setCambios((antes) => cambiosDe(base, cambio({ ...base, ...antes }))),
  );
  return { ...f, cambios };
}

export const cambiosDe = <Datos extends object>(antes: Partial<Datos>, ahora: Partial<Datos>) =>
  Object.fromEntries(
    Object.entries(ahora).filter(([clave, valor]) => valor !== antes[clave as keyof Datos]),
  ) as Partial<Datos>;

/** The same for values that are kept elsewhere. */
export function atarCampos<Datos extends object>(
  datos: Datos,
  setDatos: (cambio: (antes: Datos) => Datos) => void,
) {
  /** A function for what builds on the values and comes from outside a field, such as a scan: `datos` may be old. */
  const cambiar = (cambios: Partial<Datos> | ((antes: Datos) => Partial<Datos>)) =>
    setDatos((antes) => ({ ...antes, ...(typeof cambios === 'function' ? cambios(antes) : cambios) }));
  const poner = (clave: keyof Datos, valor: unknown) => setDatos((antes) => ({ ...antes, [clave]: valor }));
  return {
    datos,
    cambiar,
    /** For text inputs, text areas and native selects. */
    texto: (clave: Con<Datos, string | null>) => ({
      value: String(datos[clave] ?? ''),
      onChange: (evento: ChangeEvent<{ value: string }>) => poner(clave, evento.currentTarget.value),
    }),
    /** For check boxes and switches. */
    marca: (clave: Con<Datos, boolean>) => ({
      checked: Boolean(datos[clave]),
      onChange: (evento: ChangeEvent<HTMLInputElement>) => poner(clave, evento.currentTarget.checked),
    }),
    /** For our own fields and pickers. */
    campo: <Clave extends keyof Datos>(clave: Clave) => ({
      valor: datos[clave],
      alCambiar: (valor: Datos[Clave]) => poner(clave, valor),
    }),
  };
}

export type Formulario<Datos extends object> = ReturnType<typeof atarCampos<Datos>>;

/** For a `NativeSelect` of things that go by their id. `ninguno` comes first, with an empty value. */
export function comoOpciones(todos: readonly { id: number; nombre: string }[], ninguno?: string) {
  const opciones = todos.map(({ id, nombre }) => ({ value: String(id), label: nombre }));
  return ninguno === undefined ? opciones : [{ value: '', label: ninguno }, ...opciones];
}

/** For one of things that go by a name in the code. */
export const opcionesDe = (nombres: Readonly<Record<string, string>>) =>
  Object.entries(nombres).map(([value, label]) => ({ value, label }));
