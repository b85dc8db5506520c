/*
 * Chooses whose sale this is: a known customer, a new one or nobody. Whatever the way, the choice
 * ends in `poner`, which lines the change up with the rest of the counter's work through
 * `enOrden`. The dialog also leads to collecting what the customer owes, and that ends in the same
 * queue, with `ponerAlDia`.
 */
import { Text } from '@mantine/core';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { formatearDinero } from '#shared/formato.ts';
import { CON_CUENTA } from '#shared/funciones.ts';
import { CobrarCuenta } from '@/clientes/cuenta/CobrarCuenta.tsx';
import { ElegirCliente } from '@/clientes/ElegirCliente.tsx';
import { FormularioCliente } from '@/clientes/FormularioCliente.tsx';
import { decirSaldo } from '@/clientes/saldo.ts';
import { Boton } from '@/componentes/Boton.tsx';
import { Dato } from '@/componentes/Cifras.tsx';
import { Dialogo } from '@/componentes/Dialogo.tsx';
import { useSesion } from '@/sesion/sesion.ts';
import { ponerAlDia, ponerCliente } from '../mostrador/alDia.ts';
import { enOrden } from '../mostrador/cola.ts';
import { abrir, type Cerrable } from '../mostrador/dialogo.ts';
import { borrador } from '../mostrador/estado.ts';

/**
 * Undefined takes the customer off the sale.
 */
const poner = (cliente: Cliente | undefined) => enOrden(() => ponerCliente(cliente));

export function ElegirComprador({ alCerrar }: Cerrable) {
  const { puede, tiene } = useSesion();
  // Read when drawn, without following the cell as `useCelda` would. A sale may have a `nombre`
  // and no `cliente`, and that too can be cleared.
  const { cliente, nombre } = borrador.leer();
  const elegir = (elegido: Cliente | null) => {
    // The dialog closes without waiting for the queued change.
    alCerrar();
    poner(elegido ?? undefined);
  };
  const conCuenta = tiene(...CON_CUENTA);
  // A balance above zero is debt; zero or less offers nothing to collect. The button also needs
  // the right to edit the till.
  const debe = conCuenta && cliente && cliente.saldoCentavos > 0;
  return (
    <Dialogo
      titulo="Cliente de la venta"
      ancho={36}
      alCerrar={alCerrar}
      pie={
        <>
          {debe && puede('caja', 'editar') && (
            <Boton tecla="F4" onClick={() => abrir(CobrarDeuda)}>
              Cobrar lo que debe
            </Boton>
          )}
          {(cliente || nombre) && (
            <Boton tecla="Delete" onClick={() => elegir(null)}>
              Sin cliente
            </Boton>
          )}
          <Boton tecla="F2" onClick={() => abrir(ClienteNuevo)}>
            Nuevo cliente
          </Boton>
        </>
      }
    >
      <ElegirCliente
        label={cliente ? 'Cambiar por otro' : 'Cliente'}
        conAlta
        valor={null}
        alCambiar={(otro) => otro && elegir(otro)}
      />
      {cliente && (
        <div>
          <Text fw={650}>{cliente.nombre}</Text>
          <Dato titulo="Cuenta">{conCuenta && decirSaldo(cliente.saldoCentavos)}</Dato>
          <Dato titulo="Tope">
            {conCuenta && cliente.topeCentavos !== null && formatearDinero(cliente.topeCentavos)}
          </Dato>
          <Dato titulo="Puntos">{cliente.beneficios?.puntos || null}</Dato>
          <Dato titulo="Notas">{cliente.notas}</Dato>
        </div>
      )}
    </Dialogo>
  );
}

function ClienteNuevo({ alCerrar }: Cerrable) {
  // Saving the form is enough: the new customer goes straight to the sale, with no need to search
  // for them.
  return <FormularioCliente alGuardar={poner} alCerrar={alCerrar} />;
}

function CobrarDeuda({ alCerrar }: Cerrable) {
  // Draws nothing when the sale has no customer. Collecting changes the balance that the draft
  // holds a copy of, so `ponerAlDia` is queued afterwards.
  const { cliente } = borrador.leer();
  return (
    cliente && <CobrarCuenta cliente={cliente} alCobrar={() => enOrden(ponerAlDia)} alCerrar={alCerrar} />
  );
}
