import { Autocomplete } from '@mantine/core';
import { type KeyboardEvent, useState } from 'react';
import { flushSync } from 'react-dom';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { nombrePersona } from '#shared/formato.ts';
import { CON_CLIENTES } from '#shared/funciones.ts';
import { NOMBRE_DE_CLIENTE_MAXIMO } from '#shared/limites.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { CampoCelular } from '@/nucleo/componentes/Campos.tsx';
import { Doble } from '@/nucleo/componentes/Lista.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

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
  /** One of the shop's customers was chosen; or it is for somebody else after all. */
  alReconocer?(cliente?: Cliente): void;
  opcional?: boolean;
  /** It is for a customer's record, where a known customer's telephone is changed. */
  conFicha?: boolean;
  /** "Laura" is the one customer of that name: people don't say their surname on the telephone. */
  conNombreDePila?: boolean;
}

/** Any name will do; the shop's customers are offered as it is typed, and bring their telephone. */
export function CamposCliente({ valor, alCambiar, alReconocer, opcional, conFicha, conNombreDePila }: Props) {
  const { elige, tiene } = useSesion();
  const hayClientes = elige('clientes') && tiene(...CON_CLIENTES);
  const q = hayClientes && valor.id === undefined ? valor.nombre.trim() : '';
  const { data = [] } = useConsulta<Cliente[]>(q ? '/clientes' : null, { q }, { conservar: true });
  const clientes = new Map((q ? data : []).slice(0, 6).map((cliente) => [String(cliente.id), cliente]));

  const [escribiendo, setEscribiendo] = useState(false);
  const ofrece = escribiendo && clientes.size > 0;

  function elegir(cliente: Cliente | undefined): void {
    if (!cliente) return;
    alCambiar({ id: cliente.id, nombre: cliente.nombre, telefono: cliente.telefono ?? valor.telefono });
    alReconocer?.(cliente);
  }

  /** No two records share a name, so a whole name is that customer. Their telephone locks before the focus moves on. */
  function reconocerPorSuNombre({ key, currentTarget }: KeyboardEvent): void {
    const sigue = key === 'Tab' || (key === 'Enter' && !currentTarget.getAttribute('aria-activedescendant'));
    if (!sigue) return;
    const nombre = nombrePersona(q);
    const tocayos = conNombreDePila ? data.filter((c) => c.nombre.split(' ').includes(nombre)) : [];
    const suyo = conFicha || conNombreDePila ? data.find((c) => c.nombre === nombre) : undefined;
    const unico = suyo ?? (tocayos.length === 1 ? tocayos[0] : undefined);
    if (q && unico) flushSync(() => elegir(unico));
  }

  return (
    <>
      <Autocomplete
        label="Cliente"
        {...(opcional ? { 'data-ofrece': true } : { required: true })}
        placeholder={opcional ? 'Si querés' : 'Nombre y apellido'}
        maxLength={NOMBRE_DE_CLIENTE_MAXIMO}
        value={valor.nombre}
        onChange={(nombre) => {
          setEscribiendo(true);
          alCambiar({ nombre, telefono: conFicha && valor.id !== undefined ? null : valor.telefono });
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
        onBlur={() => setEscribiendo(false)}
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
        data-ofrece
        maxLength={40}
        disabled={conFicha && valor.id !== undefined}
        value={valor.telefono ?? ''}
        onChange={(evento) => alCambiar({ ...valor, telefono: evento.currentTarget.value })}
      />
    </>
  );
}
