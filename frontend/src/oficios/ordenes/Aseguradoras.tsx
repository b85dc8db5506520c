/*
 * Lists the insurers with what each one owes, and opens an insurer's account as that of any
 * customer. The same id serves for both, so there is no separate record to keep here. The dialog
 * that adds one is exported on its own, so that another screen can open it and receive the insurer
 * just created.
 */
import { TextInput } from '@mantine/core';
import { IconShield } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { Aseguradora } from '#servidor/lib/oficios/ordenes/aseguradoras.ts';
import { formatearDinero } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { direccionCliente } from '@/clientes/direccion.ts';
import { decirSaldo } from '@/clientes/saldo.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

export function Aseguradoras() {
  const sesion = useSesion();
  const [, ir] = useLocation();
  const [creando, setCreando] = useState(false);
  const consulta = useConsulta<Aseguradora[]>('/ordenes/aseguradoras');
  // Adding one takes permission to edit both orders and customers; with only one of them the
  // button is not shown.
  const carga = sesion.puede('ordenes', 'editar') && sesion.puede('clientes', 'editar');
  // The footer adds up only what is owed: balances below zero count as 0 instead of lowering the
  // total. Balances of 50000, -20000 and 30000 centavos add up to 80000, not 60000.
  return (
    <Pagina
      titulo="Aseguradoras"
      subtitulo="Lo que pagan se anota en su cuenta, como a cualquier cliente"
      volver="/ordenes"
      acciones={carga && <BotonNuevo onClick={() => setCreando(true)}>Nueva aseguradora</BotonNuevo>}
    >
      <Lista
        nombre="Aseguradoras"
        conFoco
        consulta={consulta}
        filas={consulta.data}
        clave={(a) => a.id}
        alAbrir={({ id }) => {
          // The address depends on the session; when there is none, opening the row does nothing.
          const suCuenta = direccionCliente(sesion, id);
          if (suCuenta) ir(suCuenta);
        }}
        columnas={[
          { titulo: 'Aseguradora', celda: (a) => a.nombre },
          { titulo: 'Cuenta', ancho: 14, numero: true, celda: (a) => decirSaldo(a.saldoCentavos) },
        ]}
        pie={
          consulta.data &&
          `Entre todas deben ${formatearDinero(sumarPor(consulta.data, (a) => Math.max(0, a.saldoCentavos)))}`
        }
        vacio={
          <Vacio
            icono={IconShield}
            titulo="Todavía no hay aseguradoras"
            texto="Cargalas acá, o al anotar el siniestro en una orden."
          />
        }
      />
      {creando && <NuevaAseguradora alCerrar={() => setCreando(false)} />}
    </Pagina>
  );
}

export function NuevaAseguradora({
  alCrear,
  alCerrar,
}: {
  /**
   * Called with the insurer as the server returned it, and only after it was saved; closing the
   * dialog without saving calls just alCerrar.
   */
  alCrear?(nueva: Aseguradora): void;
  alCerrar(): void;
}) {
  const f = useFormulario({ nombre: '', telefono: '' });
  const crear = useAccion((api) => api.post<Aseguradora>('/ordenes/aseguradoras', f.datos), {
    // The name in the notice comes from the server's answer, not from the field.
    aviso: ({ nombre }) => `Se cargó ${nombre}`,
    enFormulario: true,
    // The new insurer is handed over before closing, so the caller has it by the time the dialog
    // goes away. The list leaves alCrear out and is only told to close.
    alTerminar(nueva) {
      alCrear?.(nueva);
      alCerrar();
    },
  });
  return (
    <Dialogo titulo="Nueva aseguradora" alCerrar={alCerrar} enviar={{ texto: 'Guardar', ...crear }}>
      <TextInput label="Nombre" required maxLength={80} {...f.texto('nombre')} />
      <TextInput label="Teléfono" inputMode="tel" maxLength={40} {...f.texto('telefono')} />
    </Dialogo>
  );
}
