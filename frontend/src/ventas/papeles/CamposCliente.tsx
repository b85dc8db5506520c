import { Autocomplete } from '@mantine/core';
import { type KeyboardEvent, useState } from 'react';
import { flushSync } from 'react-dom';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { CON_CLIENTES } from '#shared/funciones/grupos.ts';
import { NOMBRE_DE_CLIENTE_MAXIMO } from '#shared/limites.ts';
import { elLlamado, elUnico, seLlama } from '@/clientes/datos.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { CampoCelular } from '@/nucleo/componentes/Campos.tsx';
import { Doble } from '@/nucleo/componentes/Lista.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { pulsarDespues } from '@/nucleo/teclado/adelantadas.ts';
import { leerAntesDeMandar } from '@/nucleo/teclado/enLectura.ts';

/** Whom a paper is for: anybody who leaves a name. `id` is for those who have a record. */
export interface Persona {
  id?: number;
  nombre: string;
  telefono: string | null;
}

export const NADIE: Persona = { nombre: '', telefono: null };

/** As the service takes it. */
export const datosDe = ({ nombre, telefono }: Persona) => ({ cliente: nombre, telefono });

interface Props {
  valor: Persona;
  alCambiar(persona: Persona): void;
  /** One of the shop's customers was chosen; or it is for somebody else after all. Gives whether that changes a price. */
  alReconocer?(cliente?: Cliente): boolean | Promise<boolean>;
  /** Enter stops at it once, or never where nobody is kept waiting for it. */
  opcional?: boolean | 'de paso';
  /** It is for a customer's record, where a known customer's telephone is changed. A second one would lack all they have. */
  conFicha?: boolean;
  /** "Laura" is the one customer of that name, as for a record: people don't say their surname on the telephone. */
  conNombreDePila?: boolean;
}

/** Any name will do; the shop's customers are offered as it is typed, and bring their telephone. */
export function CamposCliente({ valor, alCambiar, alReconocer, opcional, conFicha, conNombreDePila }: Props) {
  const { elige, tiene } = useSesion();
  const hayClientes = elige('clientes') && tiene(...CON_CLIENTES);
  const q = hayClientes && valor.id === undefined ? valor.nombre.trim() : '';
  const { data = [] } = useConsulta<Cliente[]>(q ? '/clientes' : null, { q }, { conservar: true });
  // The answer to its first word is there by the time that somebody who types fast has typed the rest.
  const porLaPrimera = { q: q.replace(/ .*/, '') };
  const primeros = useConsulta<Cliente[]>(q ? '/clientes' : null, porLaPrimera, { conservar: true });
  const posibles = primeros.data ?? [];
  const clientes = new Map((q ? data : []).slice(0, 6).map((cliente) => [String(cliente.id), cliente]));

  const [escribiendo, setEscribiendo] = useState(false);
  const ofrece = escribiendo && clientes.size > 0;
  /** It stays for whoever has none. One that came with a customer's record leaves with them. */
  const [telefonoEscrito, escribirTelefono] = useState(valor.id === undefined ? valor.telefono : null);

  /** Gives what the form waits for. A `clic` that made them known on its way to a button sends no prices unseen. */
  function reconocer(cliente: Cliente, clic?: Promise<unknown>): Promise<boolean> | undefined {
    alCambiar({ id: cliente.id, nombre: cliente.nombre, telefono: cliente.telefono ?? telefonoEscrito });
    const cambiaPrecios = alReconocer?.(cliente);
    if (!cambiaPrecios) return undefined;
    return Promise.all([cambiaPrecios, clic]).then(([cambia]) => !(cambia && clic));
  }

  function elegir(cliente: Cliente | undefined, clic?: Promise<unknown>): void {
    const lectura = cliente && reconocer(cliente, clic);
    if (lectura) leerAntesDeMandar(lectura);
  }

  function elNombrado(hallados: readonly Cliente[] = []): Cliente | undefined {
    const dePila = (c: Cliente) => (conNombreDePila ?? conFicha) && c.nombre.split(' ').some(seLlama(q));
    return elLlamado(hallados, q) ?? elUnico(hallados.filter(dePila));
  }

  /** Their telephone locks before the focus moves on. Enter sends no prices that came with them unseen. */
  function reconocerPorSuNombre(evento: KeyboardEvent): void {
    const { key, ctrlKey, currentTarget, nativeEvent } = evento;
    const sigue = key === 'Tab' || (key === 'Enter' && !currentTarget.getAttribute('aria-activedescendant'));
    if (!sigue || !q) return;
    const suyo = elNombrado(posibles);
    if (suyo) {
      if (key === 'Enter' && !ctrlKey) evento.preventDefault();
      flushSync(() => elegir(suyo));
    } else if (key === 'Enter' && (primeros.isPending || primeros.isPlaceholderData)) {
      // Held, and pressed again once the service has told who is called so.
      leerAntesDeMandar(primeros.refetch({ cancelRefetch: false }), { trae: true });
      pulsarDespues(nativeEvent);
    }
  }

  function reconocerAlClic(campo: HTMLInputElement): void {
    const clic = new Promise((listo) => {
      window.addEventListener('mouseup', listo, { once: true, capture: true });
    });
    const conocido = elNombrado(posibles);
    if (conocido) elegir(conocido, clic);
    else {
      // The hand may be faster than the line.
      const lectura = primeros.refetch({ cancelRefetch: false }).then(({ data }) => {
        const suyo = campo.value === valor.nombre && elNombrado(data);
        return suyo ? reconocer(suyo, clic) : undefined;
      });
      leerAntesDeMandar(lectura);
    }
  }

  return (
    <>
      <Autocomplete
        label="Cliente"
        required={!opcional}
        data-ofrece={opcional === true || undefined}
        placeholder={opcional ? 'Si querés' : 'Nombre y apellido'}
        maxLength={NOMBRE_DE_CLIENTE_MAXIMO}
        value={valor.nombre}
        onChange={(nombre) => {
          setEscribiendo(true);
          // A paper that was written down before may name a customer without their record.
          const telefono =
            elLlamado(posibles, valor.nombre)?.telefono === telefonoEscrito ? null : telefonoEscrito;
          escribirTelefono(telefono);
          alCambiar({ nombre, telefono });
          if (valor.id !== undefined) alReconocer?.();
        }}
        data={[...clientes.keys()]}
        filter={({ options }) => options}
        renderOption={({ option }) => {
          const cliente = clientes.get(option.value);
          return <Doble detalle={cliente?.telefono}>{cliente?.nombre}</Doble>;
        }}
        withScrollArea={false}
        comboboxProps={{ onOptionSubmit: (clave) => elegir(clientes.get(clave)) }}
        dropdownOpened={ofrece}
        onBlur={({ currentTarget, relatedTarget }) => {
          setEscribiendo(false);
          if (q && relatedTarget?.matches(':active')) reconocerAlClic(currentTarget);
        }}
        onKeyDown={(evento) => {
          reconocerPorSuNombre(evento);
          if (evento.key !== 'Escape' || !ofrece) return;
          // It closes the offer, and not the form.
          evento.preventDefault();
          setEscribiendo(false);
        }}
      />
      {/* Few papers can be mended once they are made. */}
      <CampoCelular
        data-ofrece={opcional !== 'de paso' || undefined}
        maxLength={40}
        disabled={conFicha && valor.id !== undefined}
        value={valor.telefono ?? ''}
        onChange={({ currentTarget: { value } }) => {
          escribirTelefono(value);
          alCambiar({ ...valor, telefono: value });
        }}
      />
    </>
  );
}
