/*
 * Takes a reservation: unit, buyer, price, deposit, terms and vehicles given in part payment, sent
 * together in one request. The outer component settles which unit to begin with and the inner one
 * holds the form, with separate state for the main data, the buyer, the terms and the deposit.
 * Currency and list price are derived from the unit on each render until someone sets them, and
 * from them come the total and what will be left to pay. Once saved, the caller receives the
 * operation and decides where to go.
 */
import { Group, Text } from '@mantine/core';
import { IconPencil, IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { useSearchParams } from 'wouter';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { Operacion } from '#servidor/lib/rodados/operaciones/ficha.ts';
import type { Unidad } from '#servidor/lib/rodados/unidades/ficha.ts';
import {
  convertirSiSePuede,
  DIAS_DE_RESERVA,
  formatearMoneda,
  type Moneda,
  nombreUnidad,
  sumarDiasHabiles,
  totalDeOperacion,
} from '#shared/rodados.ts';
import { sumarPor } from '#shared/tablas.ts';
import { abrirCajonTras } from '@/caja/cajon.ts';
import { ElegirCliente } from '@/clientes/ElegirCliente.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton, BotonIcono, QuitarFila } from '@/nucleo/componentes/Boton.tsx';
import { CampoDinero, CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { ANCHO_FICHA, Fila, Filas, Leida } from '@/nucleo/componentes/Ficha.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { tiene } from '@/nucleo/sesion/sesion.ts';
import { hoy, Nota } from '@/rodados/comun.tsx';
import { CampoMoneda, Equivalente, useCotizacion } from '@/rodados/dolar.tsx';
import { CamposPago, usePago } from '@/rodados/pago.tsx';
import { CampoNotas } from '@/ventas/papeles/Campos.tsx';
import {
  CamposComprador,
  CamposCondiciones,
  type Comprador,
  condicionesDe,
  FormularioUsado,
  type Usado,
} from './campos.tsx';
import { ElegirUnidad } from './ElegirUnidad.tsx';

interface Props {
  alReservar(operacion: Operacion): void;
  alCerrar(): void;
}

/** A unit's card sends its own with `?unidad=`. */
export function Reservar(props: Props) {
  // A missing parameter gives Number(null), which is 0, and so the blank form; ?unidad=15 loads
  // /unidades/15 first. The query hook runs before the early return because hooks have to be
  // called in the same order on every render.
  const unidadId = Number(useSearchParams()[0].get('unidad'));
  const consulta = useConsulta<Unidad>(unidadId ? `/unidades/${unidadId}` : null);
  if (!unidadId) return <Reserva inicial={null} {...props} />;
  return (
    <Leida consulta={consulta} titulo="Nueva reserva" alCerrar={props.alCerrar}>
      {(unidad) => <Reserva inicial={unidad} {...props} />}
    </Leida>
  );
}

interface Datos {
  unidad: Unidad | null;
  cliente: Cliente | null;
  /** These two follow the unit until they are touched. */
  moneda?: Moneda;
  /**
   * Undefined means untouched and follows the list price; null means the field was emptied, and it
   * stays empty.
   */
  precio?: number | null;
  tomas: Usado[];
  reservaHasta: string | null;
}

function Reserva({ inicial, alReservar, alCerrar }: Props & { inicial: Unidad | null }) {
  const f = useFormulario<Datos>({
    unidad: inicial,
    cliente: null,
    tomas: [],
    reservaHasta: sumarDiasHabiles(hoy(), DIAS_DE_RESERVA),
  });
  const comprador = useFormulario<Comprador>({ documento: null, telefono: null, direccion: null });
  const condiciones = useFormulario(condicionesDe());
  const cotizacion = useCotizacion()?.valor;
  const { unidad, cliente, tomas, reservaHasta } = f.datos;
  // What was chosen by hand wins, then the unit's own currency, then pesos. Without the dollar
  // feature it is ARS whatever the unit says, and the price is converted from the unit's currency.
  const moneda = tiene('moneda_dolar') ? (f.datos.moneda ?? unidad?.moneda ?? 'ARS') : 'ARS';
  const justo = unidad && convertirSiSePuede(unidad.precioCentavos, unidad.moneda, moneda, cotizacion);
  // In whole dollars, and never below the unit's floor for having been converted.
  const deLista =
    justo && moneda !== unidad.moneda && moneda === 'USD' ? Math.ceil(justo / 100) * 100 : justo;
  // The default applies to undefined alone, so a price the user emptied isn't filled in again. A
  // list price of 0 turns into null and leaves the field blank. As for the rounding, a unit in
  // pesos that converts to 1234501 cents is 12345.01 dollars, goes up to 12346 and ends as
  // 1234600.
  const { precio = deLista || null } = f.datos;
  const sena = usePago(moneda);

  const { gastosTransferenciaCentavos, gastosACargo, creditoTerceroCentavos } = condiciones.datos;
  const total = totalDeOperacion({
    precioCentavos: precio ?? 0,
    gastosTransferenciaCentavos: gastosTransferenciaCentavos ?? 0,
    gastosACargo,
  });
  // With a total of 1000000, a used vehicle at 400000, a credit of 300000 and a deposit worth
  // 100000, 200000 is missing. Below zero the foot turns red and shows the excess without its
  // sign.
  const falta =
    total - sumarPor(tomas, (t) => t.valorCentavos ?? 0) - (creditoTerceroCentavos ?? 0) - sena.equivalente;

  const reservar = useAccion(
    (api) =>
      api.post<Operacion>('/operaciones', {
        unidadId: unidad?.id,
        clienteId: cliente?.id,
        comprador: comprador.datos,
        moneda,
        precioCentavos: precio ?? 0,
        ...condiciones.datos,
        reservaHasta,
        tomas,
        sena: sena.datos,
      }),
    {
      aviso: ({ numero }) => `Unidad reservada: operación N.º ${numero}`,
      deshacer: true,
      enFormulario: true,
      // The operation returned, not the form, tells whether a payment was registered; the means of
      // payment does come from the form. The drawer goes first because alReservar moves on from
      // here.
      alTerminar(operacion) {
        if (operacion.pagos.length > 0) abrirCajonTras([sena.datos.medio]);
        alReservar(operacion);
      },
    },
  );
  // Rewrites the three fields even when the buyer is removed, so one person's details don't stay
  // behind for the next.
  const elegirComprador = (elegido: Cliente | null) => {
    f.cambiar({ cliente: elegido });
    comprador.cambiar({
      documento: elegido?.documento ?? null,
      telefono: elegido?.telefono ?? null,
      direccion: elegido?.direccion ?? null,
    });
  };
  // The same figures would be a thousand times more or less.
  const [otraMoneda, setOtraMoneda] = useState(false);
  // Tells whether there are amounts entered in the current currency. If so, changing the unit
  // keeps that currency instead of following the new unit's, so the figures don't change meaning;
  // if not, currency and price both start again from the unit.
  const conImportes =
    tomas.length > 0 || gastosTransferenciaCentavos !== null || creditoTerceroCentavos !== null;

  return (
    <Panel
      titulo="Nueva reserva"
      ancho={ANCHO_FICHA}
      alCerrar={alCerrar}
      enviar={{ texto: 'Reservar', ...reservar }}
      pie={
        total > 0 && (
          <Text mr="auto" fw={700} className="cifra" c={falta < 0 ? 'red' : undefined}>
            {falta < 0 ? 'Se pasa por' : 'Va a faltar'} {formatearMoneda(Math.abs(falta), moneda)}
          </Text>
        )
      }
    >
      <Columnas minimo={15}>
        <ElegirUnidad
          valor={unidad}
          alCambiar={(otra) =>
            f.cambiar({ unidad: otra, moneda: conImportes ? moneda : undefined, precio: undefined })
          }
        />
        <ElegirCliente label="Comprador" required conAlta valor={cliente} alCambiar={elegirComprador} />
      </Columnas>
      {cliente && <CamposComprador {...comprador} />}
      <Columnas minimo={10}>
        <CampoDinero
          label="Precio"
          required
          moneda={moneda}
          valor={precio}
          alCambiar={f.campo('precio').alCambiar}
        />
        {tiene('moneda_dolar') && (
          <CampoMoneda
            titulo="Se vende en"
            valor={moneda}
            alCambiar={(otra) => {
              // Dropping the price brings back the list price, converted to the chosen currency,
              // instead of reading the old figure in the new one.
              f.cambiar({ moneda: otra, precio: undefined });
              setOtraMoneda(conImportes);
            }}
          />
        )}
        <CampoFecha porVenir label="Reservada hasta el" {...f.campo('reservaHasta')} />
      </Columnas>
      {unidad && <Equivalente centavos={precio} de={moneda} a={unidad.moneda} />}
      {otraMoneda && (
        <Nota color="orange">Los gastos, el crédito y los usados no se convierten solos: revisalos.</Nota>
      )}
      <CamposPago opcional pago={sena} titulo="Seña" />
      <CamposCondiciones f={condiciones} moneda={moneda} />
      <Usados moneda={moneda} {...f.campo('tomas')} />
      <CampoNotas maxLength={1000} {...condiciones.texto('notas')} />
    </Panel>
  );
}

function Usados({
  moneda,
  valor: tomas,
  alCambiar,
}: {
  moneda: Moneda;
  valor: Usado[];
  alCambiar(tomas: Usado[]): void;
}) {
  // Its place in the list; one past the end for a new one.
  const [abierto, abrir] = useState<number | null>(null);
  return (
    <>
      <Filas titulo="Usados en parte de pago">
        {tomas.map((toma, lugar) => (
          <Fila
            // biome-ignore lint/suspicious/noArrayIndexKey: they have no id yet, and no state.
            key={lugar}
            titulo={nombreUnidad(toma)}
            detalle={toma.dominio}
            centavos={toma.valorCentavos ?? 0}
            moneda={moneda}
          >
            <BotonIcono icono={IconPencil} titulo="Corregir el usado" onClick={() => abrir(lugar)} />
            <QuitarFila titulo="Quitar el usado" onClick={() => alCambiar(tomas.toSpliced(lugar, 1))} />
          </Fila>
        ))}
      </Filas>
      <Group>
        <Boton icono={IconPlus} tecla="F6" onClick={() => abrir(tomas.length)}>
          Tomar un usado
        </Boton>
      </Group>
      {abierto !== null && (
        <FormularioUsado
          inicial={tomas[abierto]}
          moneda={moneda}
          alCerrar={() => abrir(null)}
          enviar={(usado) => ({
            texto: 'Agregar',
            hacer() {
              // Past the end nothing is removed and the vehicle is appended: with two in the list,
              // abierto is 2, the form starts from an undefined tomas[2] and the result has three.
              // For an existing place it replaces that one. toSpliced returns a copy, so the
              // current list isn't altered.
              alCambiar(tomas.toSpliced(abierto, 1, usado));
              abrir(null);
            },
          })}
        />
      )}
    </>
  );
}
