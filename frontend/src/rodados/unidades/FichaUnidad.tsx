/*
 * Shows one unit's sheet: its figures, its tabs, the buttons that act on it and its history.
 * FichaUnidad loads the record and Detalle shares it out among the pieces, which read it as props;
 * Interesados is the one here that runs a query of its own. What appears depends on the unit's
 * state and on what the session may see or edit. Changes leave through the unit form or through
 * CambiarEstado, which stores a missing price before it asks for the new state.
 */
import { SimpleGrid, TextInput } from '@mantine/core';
import { IconArrowsExchange, IconFileDescription } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { InteresadoEnUnidad } from '#servidor/lib/rodados/interesados.ts';
import type { UnidadCompleta } from '#servidor/lib/rodados/unidades/ficha.ts';
import { NOMBRE_ESTADO_INTERESADO } from '#shared/agencia.ts';
import { dentroDe, formatearDia, juntar } from '#shared/formato.ts';
import {
  DIAS_DE_ANTICIPACION,
  type EstadoManual,
  estaLibre,
  formatearDominio,
  formatearMoneda,
  MANUALES,
  NOMBRE_CONDICION,
  NOMBRE_ESTADO_UNIDAD,
  NOMBRE_INFORME,
  NOMBRE_ORIGEN,
  nombreTipo,
  nombreUnidad,
  PAPELES_SUELTOS,
  type Papeles,
} from '#shared/rodados.ts';
import { Adjuntos } from '@/archivos/adjuntos/Adjuntos.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Cifra, Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { BotonCambiar, Ficha, Filas, Leida, Notas } from '@/nucleo/componentes/Ficha.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Solapas } from '@/nucleo/componentes/Solapas.tsx';
import { cuando, formatearCuantos, formatearKm } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { EnRojo, hoy, Parte, veCostos } from '@/rodados/comun.tsx';
import { Consignacion } from './Consignacion.tsx';
import { DE_QUIEN, FormularioUnidad, NOMBRE_TRANSMISION } from './FormularioUnidad.tsx';
import { Gastos } from './Gastos.tsx';

/**
 * Leida takes the query and calls its child with the loaded unit, so Detalle and what hangs from
 * it work with a complete record and never have to handle a missing one.
 */
export function FichaUnidad({ id, alCerrar }: { id: number; alCerrar(): void }) {
  return (
    <Leida consulta={useConsulta<UnidadCompleta>(`/unidades/${id}`)} titulo="Unidad" alCerrar={alCerrar}>
      {(unidad) => <Detalle unidad={unidad} alCerrar={alCerrar} />}
    </Leida>
  );
}

/**
 * A tab the session may not see gets false instead of its content. A consigned unit opens on
 * Consignación once it is vendida, entregada or devuelta, and on Datos before that: the same unit
 * opens on Datos while it is disponible.
 */
function Detalle({ unidad, alCerrar }: { unidad: UnidadCompleta; alCerrar(): void }) {
  const { tiene, puede } = useSesion();
  const { id, estado, dominio, diasEnStock, reservaVencida, origen } = unidad;
  // This one value decides both whether the Consignación tab has content and whether it may come
  // first, so the sheet can't open on a tab that was left out.
  const consignada = origen === 'consignacion' && tiene('consignaciones') && veCostos();
  return (
    <Ficha
      titulo={juntar(nombreUnidad(unidad), formatearDominio(dominio))}
      estado={NOMBRE_ESTADO_UNIDAD[estado]}
      detalle={
        <>
          {formatearCuantos(diasEnStock, 'día')} en el local
          {reservaVencida && <EnRojo si>La reserva venció el {formatearDia(reservaVencida)}</EnRojo>}
        </>
      }
      alCerrar={alCerrar}
      cifras={<Importes {...unidad} />}
      acciones={puede('unidades', 'editar') && <Acciones unidad={unidad} />}
      principal={<SuOperacion unidad={unidad} />}
    >
      <Solapas
        conFoco
        primera={
          consignada && ['vendida', 'entregada', 'devuelta'].includes(estado) ? 'Consignación' : 'Datos'
        }
        solapas={{
          Datos: <Datos {...unidad} />,
          Fotos: <Adjuntos entidad="unidad" id={id} conPrincipal />,
          Gastos: veCostos() && <Gastos unidad={unidad} />,
          Consignación: consignada && <Consignacion unidad={unidad} />,
          Interesados: tiene('interesados') && <Interesados id={id} />,
          Historial: <Historial {...unidad} />,
        }}
      />
    </Ficha>
  );
}

/**
 * What was put into the unit is shown only when cost and expenses are both known; a null in either
 * hides the figure instead of counting as zero. A cost of 1000000 cents with expenses of 250000
 * shows 1250000. A price of zero reads 'Sin precio', like a null one, but a minimum of zero is
 * still shown.
 */
function Importes({
  moneda,
  precioCentavos,
  costoCentavos,
  gastosCentavos,
  precioMinimoCentavos,
}: UnidadCompleta) {
  // Nothing is converted here: gastosCentavos is added to the cost as it comes, so it has to be in
  // the unit's own currency already.
  const plata = (centavos: number) => formatearMoneda(centavos, moneda);
  return (
    <>
      <Cifra
        titulo="Precio"
        detalle={precioMinimoCentavos !== null && `Mínimo ${plata(precioMinimoCentavos)}`}
      >
        {precioCentavos ? <Dinero centavos={precioCentavos} moneda={moneda} /> : 'Sin precio'}
      </Cifra>
      {costoCentavos !== null && gastosCentavos !== null && (
        <Cifra titulo="Invertido" detalle={`Costo ${plata(costoCentavos)} y gastos ${plata(gastosCentavos)}`}>
          <Dinero centavos={costoCentavos + gastosCentavos} moneda={moneda} />
        </Cifra>
      )}
    </>
  );
}

function Acciones({ unidad }: { unidad: UnidadCompleta }) {
  const { estado, origen } = unidad;
  // One value serves both dialogs, so they can't be open at the same time.
  const [abierto, abrir] = useState<'datos' | 'estado' | null>(null);
  // 'devuelta' is offered only for a consigned unit. Taking the first destination apart lets the
  // checks on it prove that the list has something in it, as the tuple type in CambiarEstado
  // demands; when nothing is left, neither the button nor the dialog appears.
  const [destino, ...otros] = MANUALES[estado].filter((e) => e !== 'devuelta' || origen === 'consignacion');
  return (
    <>
      <BotonCambiar onClick={() => abrir('datos')} />
      {destino && (
        <Boton icono={IconArrowsExchange} tecla="F6" onClick={() => abrir('estado')}>
          Cambiar el estado
        </Boton>
      )}
      {abierto === 'datos' && <FormularioUnidad unidad={unidad} alCerrar={() => abrir(null)} />}
      {abierto === 'estado' && destino && (
        <CambiarEstado unidad={unidad} destinos={[destino, ...otros]} alCerrar={() => abrir(null)} />
      )}
    </>
  );
}

/**
 * Leads either to the operation the unit already has or to a new one, with the unit's id in the
 * query string. Starting one also needs the right to edit operations and a free unit, while
 * looking needs just an operacionId.
 */
function SuOperacion({ unidad: { id, estado, operacionId } }: { unidad: UnidadCompleta }) {
  const { puede, abre } = useSesion();
  const [, ir] = useLocation();
  return (
    <>
      {abre('operaciones') && operacionId !== null && (
        <Boton
          variant="filled"
          icono={IconFileDescription}
          tecla="F4"
          onClick={() => ir(`/operaciones/${operacionId}`)}
        >
          Ver la operación
        </Boton>
      )}
      {abre('operaciones') && puede('operaciones', 'editar') && estaLibre(estado) && (
        <Boton variant="filled" tecla="F4" onClick={() => ir(`/operaciones/nueva?unidad=${id}`)}>
          Reservar
        </Boton>
      )}
    </>
  );
}

function CambiarEstado({
  unidad: { id, moneda, precioCentavos },
  destinos,
  alCerrar,
}: {
  unidad: UnidadCompleta;
  destinos: [EstadoManual, ...EstadoManual[]];
  alCerrar(): void;
}) {
  // The first destination starts out chosen, so the form always holds a valid state to send.
  const f = useFormulario({ estado: destinos[0], detalle: '' });
  // Kept out of the form because f.datos is posted whole with the change of state, and the price
  // goes to another path.
  const [precio, setPrecio] = useState<number | null>(null);
  // One taken in part payment came without.
  const faltaPrecio = f.datos.estado === 'disponible' && !precioCentavos;
  const cambiar = useAccion(
    async (api) => {
      // The price goes first and is waited for, so that the unit has one by the time it is asked
      // to become disponible. Its currency goes along to give the amount its meaning. A stored
      // price of zero counts as missing too.
      if (faltaPrecio) await api.put(`/unidades/${id}`, { moneda, precioCentavos: precio });
      await api.post(`/unidades/${id}/estado`, f.datos);
    },
    {
      aviso: `La unidad quedó ${NOMBRE_ESTADO_UNIDAD[f.datos.estado].toLowerCase()}`,
      deshacer: true,
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );
  return (
    <Dialogo
      titulo="Cambiar el estado"
      ancho={32}
      alCerrar={alCerrar}
      enviar={{ texto: 'Cambiar', ...cambiar }}
    >
      <Eleccion
        titulo="Pasa a"
        opciones={destinos.map((valor) => ({ valor, titulo: NOMBRE_ESTADO_UNIDAD[valor] }))}
        {...f.campo('estado')}
      />
      {faltaPrecio && (
        <CampoDinero
          label="Precio de venta"
          required
          maw="18rem"
          moneda={moneda}
          valor={precio}
          alCambiar={setPrecio}
        />
      )}
      <TextInput
        label="Por qué"
        description="Queda en el historial."
        maxLength={200}
        {...f.texto('detalle')}
      />
    </Dialogo>
  );
}

/**
 * Caja and Cilindrada are checked before they are formatted: without that, an unknown displacement
 * would read 'null cc'.
 */
function Datos(u: UnidadCompleta) {
  return (
    <>
      <SimpleGrid cols={2} spacing="xl">
        <Parte titulo="La unidad">
          <Dato titulo="Tipo">{juntar(nombreTipo(u.tipo), NOMBRE_CONDICION[u.condicion])}</Dato>
          <Dato titulo="Kilómetros">{formatearKm(u.km)}</Dato>
          <Dato titulo="Color">{u.color}</Dato>
          <Dato titulo="Combustible">{u.combustible}</Dato>
          <Dato titulo="Caja">{u.transmision && NOMBRE_TRANSMISION[u.transmision]}</Dato>
          <Dato titulo="Puertas">{u.puertas}</Dato>
          <Dato titulo="Cilindrada">{u.cilindrada !== null && `${u.cilindrada} cc`}</Dato>
          <Dato titulo="Chasis">{u.chasis}</Dato>
          <Dato titulo="Motor">{u.motor}</Dato>
        </Parte>
        <Parte titulo="Cómo entró">
          <Dato titulo="Origen">{NOMBRE_ORIGEN[u.origen]}</Dato>
          <Dato titulo={DE_QUIEN[u.origen]}>{u.origenNombre}</Dato>
          <Dato titulo="DNI o CUIT">{u.origenDocumento}</Dato>
          <Dato titulo="Ingresó el">{formatearDia(u.ingreso)}</Dato>
        </Parte>
      </SimpleGrid>
      <SusPapeles {...u.papeles} />
      <Notas>{u.notas}</Notas>
    </>
  );
}

/**
 * A verification turns red when its expiry is no later than the day dentroDe gives, so it warns
 * before the date and stays red after it. The wording follows another limit: one that expires
 * today still says 'vence', and 'venció' starts the day after. The dates are compared directly, so
 * their format has to sort in time order. Any result of the report other than 'limpio' is red.
 */
function SusPapeles({ informeDominio: informe, verificacion, llaves, ...sueltos }: Papeles) {
  // A paper nobody recorded is undefined, which Boolean turns into false, so each paper lands in
  // exactly one of the two lists.
  const nombres = (estan: boolean) =>
    PAPELES_SUELTOS.filter(({ id }) => Boolean(sueltos[id]) === estan)
      .map(({ nombre }) => nombre)
      .join(', ');
  return (
    <Parte titulo="Papeles">
      <Dato titulo="Informe de dominio">
        {informe ? (
          <EnRojo si={informe.resultado !== 'limpio'}>
            {juntar(NOMBRE_INFORME[informe.resultado], informe.detalle, formatearDia(informe.fecha))}
          </EnRojo>
        ) : (
          'Sin pedir'
        )}
      </Dato>
      <Dato titulo="Verificación policial">
        {verificacion ? (
          <EnRojo si={verificacion.vence <= dentroDe(DIAS_DE_ANTICIPACION.verificacion)}>
            Del {formatearDia(verificacion.fecha)}, {verificacion.vence < hoy() ? 'venció' : 'vence'} el{' '}
            {formatearDia(verificacion.vence)}
          </EnRojo>
        ) : (
          'Sin hacer'
        )}
      </Dato>
      <Dato titulo="Tiene">{nombres(true)}</Dato>
      <Dato titulo="No tiene">{nombres(false)}</Dato>
      <Dato titulo="Llaves">{llaves}</Dato>
    </Parte>
  );
}

/**
 * Without abre('interesados') the people are still listed, but alAbrir is undefined and their rows
 * lead nowhere.
 */
function Interesados({ id }: { id: number }) {
  const consulta = useConsulta<InteresadoEnUnidad[]>(`/unidades/${id}/interesados`);
  const { abre } = useSesion();
  const [, ir] = useLocation();
  return (
    <Lista
      nombre="Interesados a los que les sirve"
      altoMaximo={24}
      consulta={consulta}
      filas={consulta.data}
      clave={(i) => i.id}
      columnas={[
        { titulo: 'Quién', celda: (i) => <Doble detalle={i.telefono}>{i.nombre}</Doble> },
        { titulo: 'Busca', celda: (i) => i.busca },
        {
          titulo: 'Estado',
          ancho: 8,
          celda: (i) => <Insignia estado={NOMBRE_ESTADO_INTERESADO[i.estado]} />,
        },
      ]}
      alAbrir={abre('interesados') ? (i) => ir(`/interesados/${i.id}`) : undefined}
      vacio={
        <Vacio
          titulo="Nadie busca una así por ahora"
          texto="Acá aparecen los interesados a los que les sirve."
        />
      }
    />
  );
}

/**
 * Keys are given in stored order and the rows reversed afterwards, which puts the last entry on
 * top. Three entries show keys 2, 1, 0; a fourth arrives above them as 3 and the others keep
 * theirs. Numbering after the reversal would shift every key at each new entry.
 */
function Historial({ historial }: UnidadCompleta) {
  return (
    <Filas titulo="Por dónde pasó">
      {historial
        .map(({ fecha, estado, detalle, usuario }, lugar) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: rows are only ever added at its end.
          <li key={lugar}>
            <Doble detalle={juntar(cuando(fecha), usuario)}>{detalle ?? 'Cambió de estado'}</Doble>
            <Insignia estado={NOMBRE_ESTADO_UNIDAD[estado]} />
          </li>
        ))
        .reverse()}
    </Filas>
  );
}
