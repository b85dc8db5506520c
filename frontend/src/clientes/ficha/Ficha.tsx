/*
 * Opens a customer's record in a panel, at first with the copy the list had and then with the one
 * the server returns. The session and the customer together decide which tabs and footer buttons
 * there are. Tabs come from SOLAPAS and are placed after Datos. A single state value says whether
 * the edit form or the collection form is open, so both can't be open at once.
 */
import { Badge, Group } from '@mantine/core';
import { IconCash, IconPencil, IconShoppingCart } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { CobrarCuenta } from '@/clientes/cuenta/CobrarCuenta.tsx';
import { veSuCuenta } from '@/clientes/cuenta/Solapa.tsx';
import { senasDe } from '@/clientes/datos.ts';
import { cobraCuentas, puedeFicha } from '@/clientes/direccion.ts';
import { FormularioCliente } from '@/clientes/FormularioCliente.tsx';
import { direccionVender } from '@/nucleo/alMostrador.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { SinDatos } from '@/nucleo/componentes/Estados.tsx';
import { Solapas } from '@/nucleo/componentes/Solapas.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Datos } from './Datos.tsx';
import { SOLAPAS } from './solapas.ts';

/**
 * Shared by the panel without data and the full one, so the width stays the same when the customer
 * arrives.
 */
const ANCHO = 48;

interface Props {
  id: number;
  /** From the list: on show at once, and all there is for whoever may not open the record. */
  conocido?: Cliente;
  /**
   * A wish, not an order: without access to the account tab the record opens on Datos.
   */
  enLaCuenta?: boolean;
  alCerrar(): void;
}

/** A customer's record. Each tab asks for a permission of its own, and is there for those who have it. */
export function Ficha({ id, conocido, enLaCuenta, alCerrar }: Props) {
  const sesion = useSesion();
  const { puede } = sesion;
  const [, ir] = useLocation();
  const [tarea, setTarea] = useState<'editar' | 'cobrar'>();
  // The path is null only when the user may not open the record and the list gave a copy. Without
  // a copy the request is made even lacking the permission, as there would be nothing else to
  // show.
  const consulta = useConsulta<{ cliente: Cliente }>(
    puedeFicha(sesion) || !conocido ? `/clientes/${id}` : null,
  );
  // The server's answer wins over the list's copy, which stays in use as long as there is no
  // answer.
  const cliente = consulta.data?.cliente ?? conocido;
  // Happens when the list gave no copy and the query has no data. The key differs from that of the
  // full panel, so React mounts a new one when the customer arrives instead of reusing this one.
  if (!cliente) {
    return (
      <Panel key="sin datos" titulo="Cliente" ancho={ANCHO} alCerrar={alCerrar}>
        <SinDatos consulta={consulta} />
      </Panel>
    );
  }

  // Also used for the Cobrar button, which appears without the account tab too when the balance is
  // above 0. In both cases cobraCuentas has to agree.
  const conCuenta = veSuCuenta(sesion, cliente);
  // Pairs of title and content, ready for Object.fromEntries, which keeps their order. A tab that
  // is not offered keeps its title, with false in place of content.
  const solapas = SOLAPAS.map(({ titulo, Contenido, seOfrece }) => [
    titulo,
    seOfrece(sesion, cliente) && <Contenido key={titulo} cliente={cliente} />,
  ]);
  return (
    <Panel
      titulo={cliente.nombre}
      subtitulo={<Senas cliente={cliente} />}
      ancho={ANCHO}
      alCerrar={alCerrar}
      pie={
        <>
          {puedeFicha(sesion, 'editar') && (
            <Boton icono={IconPencil} tecla="F3" onClick={() => setTarea('editar')}>
              Cambiar
            </Boton>
          )}
          {cliente.activo && puede('ventas') && (
            <Boton icono={IconShoppingCart} tecla="F6" onClick={() => ir(direccionVender('cliente', id))}>
              Venderle
            </Boton>
          )}
          {(conCuenta || cliente.saldoCentavos > 0) && cobraCuentas(sesion) && (
            <Boton variant="filled" icono={IconCash} tecla="F4" onClick={() => setTarea('cobrar')}>
              Cobrar
            </Boton>
          )}
        </>
      }
    >
      <Solapas
        conFoco
        primera={enLaCuenta && conCuenta ? 'Cuenta' : 'Datos'}
        solapas={{
          Datos: <Datos cliente={cliente} alDarDeBaja={alCerrar} />,
          ...Object.fromEntries(solapas),
        }}
      />
      {tarea === 'editar' && <FormularioCliente cliente={cliente} alCerrar={() => setTarea(undefined)} />}
      {tarea === 'cobrar' && <CobrarCuenta cliente={cliente} alCerrar={() => setTarea(undefined)} />}
    </Panel>
  );
}

/**
 * A customer no longer active can still be opened: the red badge marks it, and the panel withholds
 * Venderle.
 */
function Senas({ cliente }: { cliente: Cliente }) {
  return (
    <Group gap="xs">
      {senasDe(cliente)}
      {cliente.frecuente && <Badge>Frecuente</Badge>}
      {!cliente.activo && <Badge color="red">Dado de baja</Badge>}
    </Group>
  );
}
