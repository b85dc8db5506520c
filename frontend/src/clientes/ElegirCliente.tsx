import { useState } from 'react';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { nombrePersona } from '#shared/formato.ts';
import { useAccion } from '@/api/accion.ts';
import { useConsulta } from '@/api/consultas.ts';
import { Elegir, type Opcion, type PropsDelCampo } from '@/componentes/Elegir.tsx';
import { senasDe } from './datos.ts';
import { decirSaldo } from './saldo.ts';

interface Props extends PropsDelCampo {
  valor: { nombre: string } | null;
  alCambiar(cliente: Cliente | null): void;
  /** Offers to add whoever isn't there yet, by the name alone. */
  conAlta?: boolean;
}

export function ElegirCliente({ valor, alCambiar, conAlta, ...campo }: Props) {
  const [buscado, setBuscado] = useState('');
  const q = buscado.trim();
  const consulta = useConsulta<Cliente[]>(q ? '/clientes' : null, { q }, { conservar: true });
  const elegir = (cliente: Cliente) => {
    setBuscado('');
    alCambiar(cliente);
  };
  const agregar = useAccion((api) => api.post<Cliente>('/clientes', { nombre: q }), {
    aviso: ({ nombre }) => `${nombre} ya está en tus clientes`,
    alTerminar: elegir,
  });

  const opciones: Opcion[] = (consulta.data ?? []).slice(0, 20).map((cliente) => ({
    clave: String(cliente.id),
    titulo: cliente.nombre,
    detalle: senasDe(cliente),
    cifra: cliente.saldoCentavos > 0 && decirSaldo(cliente.saldoCentavos),
    elegir: () => elegir(cliente),
  }));
  if (conAlta && /\p{L}{2}/u.test(q) && !opciones.some((o) => o.titulo === nombrePersona(q))) {
    opciones.push({
      clave: 'nuevo',
      titulo: `Agregar a ${nombrePersona(q)}`,
      detalle: 'Cliente nuevo',
      elegir: agregar.hacer,
    });
  }
  return (
    <Elegir
      label="Cliente"
      placeholder="Nombre, número, teléfono o documento"
      buscado={buscado}
      alBuscar={setBuscado}
      opciones={opciones}
      atrasadas={consulta.isPending || consulta.isPlaceholderData}
      falla={consulta.error}
      elegido={valor?.nombre}
      alQuitar={() => alCambiar(null)}
      {...campo}
    />
  );
}
