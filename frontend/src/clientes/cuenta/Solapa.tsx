/*
 * Shows one customer's account: the balance with its limit, the movements, and the panels that
 * open over them. Cuenta loads the record and its movements together and hands both to
 * Movimientos, which keeps two separate states, the task started from the buttons and the movement
 * opened from the list. Each panel clears its own state on closing. Changing the limit or the
 * balance takes edit permission on the account, while the statement just needs some movement to
 * show.
 */
import { IconFileText, IconNotebook } from '@tabler/icons-react';
import { useState } from 'react';
import type { MovimientoCuenta } from '#servidor/lib/clientes/cuenta.ts';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { CON_CUENTA } from '#shared/funciones/grupos.ts';
import { VerVenta } from '@/caja/venta/VerVenta.tsx';
import { puedeCuenta } from '@/clientes/direccion.ts';
import { FormularioCliente } from '@/clientes/FormularioCliente.tsx';
import { Ajuste } from '@/clientes/ficha/Ajuste.tsx';
import { Resumen } from '@/clientes/ficha/Resumen.tsx';
import { decirDespues, decirSaldo, decirTope, pasaSuTope } from '@/clientes/saldo.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Cargado, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { type Sesion, useSesion } from '@/nucleo/sesion/sesion.ts';
import { conceptoDe } from './extracto.ts';
import { palabrasDe } from './palabras.ts';
import { Recibo } from './Recibo.tsx';
import { ResumenDeCuenta } from './ResumenDeCuenta.tsx';

const COLUMNAS: readonly Columna<MovimientoCuenta>[] = [
  { titulo: 'Fecha', ancho: 9.5, celda: (m) => cuando(m.fecha) },
  {
    titulo: 'Movimiento',
    // conceptoDe also words the printed statement, so a movement reads the same on screen and on
    // paper.
    celda: (m) => (
      <Doble entero detalle={m.usuario}>
        {conceptoDe(m)}
      </Doble>
    ),
  },
  {
    titulo: 'Importe',
    ancho: 8.5,
    numero: true,
    // Amounts are signed by what they do to the debt: a payment or a downward adjustment is
    // negative and goes in green.
    celda: (m) => <Dinero centavos={m.importeCentavos} c={m.importeCentavos < 0 ? 'green' : undefined} />,
  },
  { titulo: 'Saldo', ancho: 9, numero: true, celda: (m) => <Dinero centavos={m.saldoCentavos} fw={550} /> },
];

/** A debt outlives the feature that made it. */
export const veSuCuenta = (sesion: Sesion, cliente: Cliente) =>
  puedeCuenta(sesion) && (sesion.tiene(...CON_CUENTA) || cliente.ultimoMovimiento !== null);

interface ConMovimientos {
  cliente: Cliente;
  /**
   * Newest first, as extractoDe needs: it takes the closing balance from the first one.
   */
  movimientos: MovimientoCuenta[];
}

export function Cuenta({ cliente }: { cliente: Cliente }) {
  // The cliente of the reply is what gets drawn; from the prop just the id is used, so balance and
  // movements come from one same answer.
  const consulta = useConsulta<ConMovimientos>(`/clientes/${cliente.id}`);
  return <Cargado consulta={consulta}>{(cuenta) => <Movimientos {...cuenta} />}</Cargado>;
}

function Movimientos({ cliente, movimientos }: ConMovimientos) {
  const sesion = useSesion();
  const palabras = palabrasDe();
  // One value for the three panels, so two of them can't be open at once; undefined is none.
  const [tarea, setTarea] = useState<'tope' | 'ajuste' | 'resumen'>();
  // What opens depends on the movement: with a ventaId, the sale, if the session may see sales; a
  // payment, its receipt, with the sign turned so that -20000 reaches Recibo as 20000; an
  // adjustment without a sale, nothing.
  const [abierto, setAbierto] = useState<MovimientoCuenta>();
  const terminar = () => setTarea(undefined);
  // Also the base for the preview of an adjustment, which adds the change to it: 50000 and a
  // change of -20000 hand 30000 to decirDespues.
  const { saldoCentavos: saldo } = cliente;
  return (
    <>
      <Resumen
        cifra={decirSaldo(saldo)}
        color={pasaSuTope(cliente) ? 'red' : undefined}
        detalle={decirTope(cliente)}
      >
        {puedeCuenta(sesion, 'editar') && (
          <>
            <Boton size="xs" onClick={() => setTarea('tope')}>
              Tope
            </Boton>
            <Boton size="xs" tecla="F7" onClick={() => setTarea('ajuste')}>
              Ajustar
            </Boton>
          </>
        )}
        <Boton
          size="xs"
          icono={IconFileText}
          tecla="Ctrl+P"
          disabled={movimientos.length === 0}
          onClick={() => setTarea('resumen')}
        >
          Resumen
        </Boton>
      </Resumen>
      <Lista
        nombre="Movimientos de la cuenta"
        columnas={COLUMNAS}
        filas={movimientos}
        clave={(m) => m.id}
        alAbrir={setAbierto}
        vacio={
          <Vacio icono={IconNotebook} titulo="Todavía no hay nada anotado" texto={palabras.sinMovimientos} />
        }
      />
      {tarea === 'tope' && <FormularioCliente cliente={cliente} enElTope alCerrar={terminar} />}
      {tarea === 'resumen' && (
        <ResumenDeCuenta cliente={cliente} movimientos={movimientos} alCerrar={terminar} />
      )}
      {tarea === 'ajuste' && (
        <Ajuste
          titulo={`Ajustar la cuenta de ${cliente.nombre}`}
          subtitulo="Cambia lo que debe, sin que entre ni salga plata de la caja."
          sumar="Debe más"
          restar="Debe menos"
          Campo={CampoDinero}
          ejemplo={palabras.motivoDeAjuste}
          camino={`/clientes/${cliente.id}/ajuste`}
          clave="importeCentavos"
          decirDespues={(cambio) => decirDespues(saldo + cambio)}
          alCerrar={terminar}
        />
      )}
      {abierto?.ventaId && sesion.puede('ventas') && (
        <VerVenta ventaId={abierto.ventaId} alCerrar={() => setAbierto(undefined)} />
      )}
      {abierto?.tipo === 'pago' && (
        <Recibo
          cliente={cliente}
          pago={{ ...abierto, importeCentavos: -abierto.importeCentavos }}
          alCerrar={() => setAbierto(undefined)}
        />
      )}
    </>
  );
}
