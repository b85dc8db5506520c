/*
 * Fills the shared Ficha frame with a customer: badges as the detail, the lesser actions, the
 * removal, and collecting as the main action. The customer is the one fetched or, until there is
 * one, the copy from the list. The value of tarea picks the form on top, to edit or to collect,
 * and closing that form clears it. Removing the customer closes the whole record through alCerrar.
 */
import { Badge } from '@mantine/core';
import { IconCash, IconShoppingCart } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { CobrarCuenta } from '@/clientes/cuenta/CobrarCuenta.tsx';
import { veSuCuenta } from '@/clientes/cuenta/Solapa.tsx';
import { senasDe } from '@/clientes/datos.ts';
import { cobraCuentas, puedeFicha } from '@/clientes/direccion.ts';
import { FormularioCliente } from '@/clientes/FormularioCliente.tsx';
import { direccionVender } from '@/nucleo/alMostrador.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { SinDatos } from '@/nucleo/componentes/Estados.tsx';
import { BotonCambiar, BotonQuitar, Ficha } from '@/nucleo/componentes/Ficha.tsx';
import { Solapas } from '@/nucleo/componentes/Solapas.tsx';
import { BotonWhatsapp } from '@/nucleo/impresion/botones.tsx';
import { mandarMensaje } from '@/nucleo/impresion/whatsapp.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Datos } from './Datos.tsx';
import { SOLAPAS } from './solapas.ts';

interface Props {
  id: number;
  /** From the list: on show at once, and all there is for whoever may not open the record. */
  conocido?: Cliente;
  /**
   * Opens on the account tab if the user may see it, and on Datos otherwise.
   */
  enLaCuenta?: boolean;
  alCerrar(): void;
}

/** A customer's record. Each tab asks for a permission of its own, and is there for those who have it. */
export function FichaDeCliente({ id, conocido, enLaCuenta, alCerrar }: Props) {
  const sesion = useSesion();
  const { puede } = sesion;
  const [, ir] = useLocation();
  const [tarea, setTarea] = useState<'editar' | 'cobrar'>();
  // With the permission the record is always read, even if the list gave a copy, since that copy
  // may be behind. Without it, the request is made only when there is no copy to show.
  const consulta = useConsulta<{ cliente: Cliente }>(
    puedeFicha(sesion) || !conocido ? `/clientes/${id}` : null,
  );
  // The phone is passed at the click and not taken from the customer here: hooks have to run
  // before the early return below, when there may be no customer yet.
  const escribirle = useAccion((_, telefono: string | null) => mandarMensaje(telefono, ''));
  // Past the early return this is certain to be a customer, which is what the code from there on
  // counts on.
  const cliente = consulta.data?.cliente ?? conocido;
  // The separate key makes React mount a new frame once there is a customer, so no state of this
  // empty one carries over.
  if (!cliente) {
    return (
      <Ficha key="sin datos" titulo="Cliente" alCerrar={alCerrar}>
        <SinDatos consulta={consulta} />
      </Ficha>
    );
  }

  // Decides whether enLaCuenta can be honoured, and is one of two ways to get Cobrar. The other is
  // a balance above 0, which allows collecting from someone whose account tab is not offered;
  // cobraCuentas is needed in either case.
  const conCuenta = veSuCuenta(sesion, cliente);
  // The same permission covers changing and removing. Removal also asks that the customer be
  // active, so it is not offered twice.
  const edita = puedeFicha(sesion, 'editar');
  // The titles become the keys of the tab map, in the order of SOLAPAS and after Datos. The
  // content is false for those not offered, so their components are not even created.
  const solapas = SOLAPAS.map(({ titulo, Contenido, seOfrece }) => [
    titulo,
    seOfrece(sesion, cliente) && <Contenido key={titulo} cliente={cliente} />,
  ]);
  return (
    <Ficha
      titulo={cliente.nombre}
      detalle={<Senas cliente={cliente} />}
      alCerrar={alCerrar}
      acciones={
        <>
          {edita && <BotonCambiar onClick={() => setTarea('editar')} />}
          {cliente.activo && puede('ventas') && (
            <Boton icono={IconShoppingCart} tecla="F6" onClick={() => ir(direccionVender('cliente', id))}>
              Venderle
            </Boton>
          )}
          {cliente.telefono && (
            <BotonWhatsapp onClick={() => escribirle.hacer(cliente.telefono)}>Escribirle</BotonWhatsapp>
          )}
        </>
      }
      quitar={edita && cliente.activo && <DarDeBaja cliente={cliente} alDarDeBaja={alCerrar} />}
      principal={
        (conCuenta || cliente.saldoCentavos > 0) &&
        cobraCuentas(sesion) && (
          <Boton variant="filled" icono={IconCash} tecla="F4" onClick={() => setTarea('cobrar')}>
            Cobrar
          </Boton>
        )
      }
    >
      <Solapas
        conFoco
        primera={enLaCuenta && conCuenta ? 'Cuenta' : 'Datos'}
        solapas={{
          Datos: <Datos cliente={cliente} />,
          ...Object.fromEntries(solapas),
        }}
      />
      {tarea === 'editar' && <FormularioCliente cliente={cliente} alCerrar={() => setTarea(undefined)} />}
      {tarea === 'cobrar' && <CobrarCuenta cliente={cliente} alCerrar={() => setTarea(undefined)} />}
    </Ficha>
  );
}

/**
 * Returns the badges loose, with no group around them, leaving their layout to the frame that
 * receives them.
 */
function Senas({ cliente }: { cliente: Cliente }) {
  return (
    <>
      {!cliente.activo && <Badge color="red">Dado de baja</Badge>}
      {cliente.frecuente && <Badge>Frecuente</Badge>}
      {senasDe(cliente)}
    </>
  );
}

/**
 * A component of its own because its texts need the customer's name when the hook runs. In
 * FichaDeCliente the hook would have to go before the early return, where the customer may still
 * be missing.
 */
function DarDeBaja({ cliente: { id, nombre }, alDarDeBaja }: { cliente: Cliente; alDarDeBaja(): void }) {
  const darDeBaja = useAccion((api) => api.delete(`/clientes/${id}`), {
    aviso: `Diste de baja a ${nombre}`,
    deshacer: true,
    pregunta: {
      titulo: `¿Dar de baja a ${nombre}?`,
      texto: 'Deja de aparecer en las listas y al vender. Sus compras quedan guardadas.',
      boton: 'Dar de baja',
      peligro: true,
    },
    alTerminar: alDarDeBaja,
  });
  return <BotonQuitar onClick={darDeBaja.hacer}>Dar de baja</BotonQuitar>;
}
