/*
 * Lists the cheques with their filters, totals and export, and opens one over the list. The chosen
 * view and the form fields are joined into one set of parameters, which feeds both the query and
 * the export, so the two ask for the same cheques. The open cheque is not kept in state but read
 * from the address: clicking a row navigates to its path and closing returns to /cheques. Resumen
 * stands apart, with a query of its own that the filters do not touch.
 */
import { NativeSelect, Text } from '@mantine/core';
import { IconCashBanknote, IconSearch } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation, useRoute, useSearchParams } from 'wouter';
import type { Cheque, resumenCheques } from '#servidor/lib/distribucion/cheques.ts';
import { NOMBRE_ESTADO_CHEQUE, TOPE_DE_LISTA } from '#shared/distribuidora.ts';
import { formatearDia, formatearDinero } from '#shared/formato.ts';
import { esClaveDe, sumarPor } from '#shared/tablas.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, Exportar } from '@/nucleo/componentes/Barra.tsx';
import { CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import { Cifra, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { opcionesDe, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Columnas, Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { decirTopeDeLista, formatearCuantos } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { FichaCheque } from './FichaCheque.tsx';
import { decirPlazo } from './plazo.ts';

/** Parts of the portfolio. */
const PLAZOS = { paraDepositar: 'Para depositar', porVencer: 'Por vencer', vencido: 'Vencidos' };

const VISTAS = {
  cartera: 'En cartera',
  ...PLAZOS,
  depositado: 'Depositados',
  cobrado: 'Cobrados',
  entregado: 'Entregados',
  rechazado: 'Rechazados',
  todos: 'Todos',
};

export default function Cheques() {
  const titulo = useSesion().tituloDePantalla('cheques') ?? '';
  const [, ir] = useLocation();
  // The parameters are null while the address has no id, and then no sheet is drawn. The id is
  // also the key of FichaCheque, so going from one cheque to another mounts a new sheet and drops
  // a half-filled form.
  const [, abierto] = useRoute<{ id: string }>('/cheques/:id');
  const pedida = useSearchParams()[0].get('ver');
  // The address only sets the view at the first render; after that the select rules. A missing or
  // unknown value falls back to cartera, which also lets VISTAS[ver] find a label each time.
  const [ver, setVer] = useState(esClaveDe(VISTAS, pedida) ? pedida : 'cartera');
  const f = useFormulario<{ q: string; desde: string | null; hasta: string | null }>({
    q: '',
    desde: null,
    hasta: null,
  });
  // A deadline is not a state, so it is sent as a part of the portfolio: vencido becomes estado
  // cartera with plazo vencido, while depositado is sent as estado alone. The text and dates are
  // added in both cases. The column filter below reads estado from here, so the three deadline
  // views hide the same column as cartera does.
  const parametros = {
    ...(esClaveDe(PLAZOS, ver) ? { estado: 'cartera', plazo: ver } : { estado: ver }),
    ...f.datos,
  };
  const consulta = useConsulta<Cheque[]>('/cheques', parametros, { conservar: true });
  // Undefined until an answer is there, which keeps the footer away. The footer counts and adds up
  // these rows, so its total covers what the server returned for the current filters.
  const filas = consulta.data;
  // Chooses between the two empty messages. The plain portfolio with blank fields says that there
  // are no cheques yet; another view, a search text or a date says that nothing matches.
  const filtra = ver !== 'cartera' || Object.values(f.datos).some(Boolean);
  return (
    <Pagina titulo={titulo}>
      <Resumen />
      <Lista
        nombre={titulo}
        consulta={consulta}
        filas={filas}
        filtro={`${ver} ${JSON.stringify(f.datos)}`}
        clave={(c) => c.id}
        columnas={COLUMNAS.filter(
          ({ titulo }) => parametros.estado !== 'cartera' || titulo !== 'Entregado a',
        )}
        alAbrir={(c) => ir(`/cheques/${c.id}`)}
        barra={
          <>
            <Buscador ayuda="Banco, número o nombre" {...f.campo('q')} />
            <NativeSelect
              aria-label="Mostrar"
              data={opcionesDe(VISTAS)}
              value={ver}
              onChange={({ currentTarget: { value } }) => esClaveDe(VISTAS, value) && setVer(value)}
            />
            <CampoFecha
              cercana
              w="8.75rem"
              aria-label="Se cobran desde"
              placeholder="Cobro desde"
              {...f.campo('desde')}
            />
            <CampoFecha
              cercana
              desde={f.datos.desde}
              w="8.75rem"
              aria-label="Se cobran hasta"
              placeholder="Hasta"
              {...f.campo('hasta')}
            />
          </>
        }
        mas={<Exportar camino="/cheques/exportar" parametros={parametros} />}
        pie={
          filas && (
            <>
              <span>
                {formatearCuantos(filas.length, 'cheque')}
                {decirTopeDeLista(filas.length, TOPE_DE_LISTA.cheques)}
              </span>
              <span>Suman {formatearDinero(sumarPor(filas, (c) => c.importeCentavos))}</span>
            </>
          )
        }
        vacio={
          filtra ? (
            <Vacio icono={IconSearch} titulo="No hay cheques así" texto={`Estás viendo: ${VISTAS[ver]}.`} />
          ) : (
            <Vacio
              icono={IconCashBanknote}
              titulo="No hay cheques en cartera"
              texto="Entran cuando un cliente paga su cuenta con un cheque, en su ficha o en el reparto."
            />
          )
        }
      />
      {abierto && <FichaCheque key={abierto.id} clave={abierto.id} alCerrar={() => ir('/cheques')} />}
    </Pagina>
  );
}

/**
 * Draws nothing until its figures arrive, so the list does not wait for them. The third figure
 * counts the cheques about to expire and mentions the expired ones only if there are some; either
 * kind turns it red. With porVencer 0 and vencidos 2 it shows a count of 0 in red and the 2 as
 * detail.
 */
function Resumen() {
  const resumen = useConsulta<ReturnType<typeof resumenCheques>>('/cheques/resumen').data;
  if (!resumen) return null;
  const { carteraCentavos, paraDepositar, paraDepositarCentavos, porVencer, vencidos } = resumen;
  return (
    <Columnas>
      <Cifra titulo="En cartera">
        <Dinero centavos={carteraCentavos} />
      </Cifra>
      <Cifra titulo="Para depositar" detalle={`${formatearCuantos(paraDepositar, 'cheque')}, ya o en 3 días`}>
        <Dinero centavos={paraDepositarCentavos} />
      </Cifra>
      <Cifra
        titulo="Vencen en 5 días"
        color={porVencer + vencidos > 0 ? 'red' : undefined}
        detalle={vencidos > 0 && `Y ${formatearCuantos(vencidos, 'vencido')}`}
      >
        {formatearCuantos(porVencer, 'cheque')}
      </Cifra>
    </Columnas>
  );
}

/**
 * Declared below the component that uses it, which works because it is read when rendering, after
 * the module has loaded. The title "Entregado a" is also compared as text in Cheques to hide that
 * column for the portfolio, so both places must change together.
 */
const COLUMNAS: Columna<Cheque>[] = [
  {
    titulo: 'Se cobra',
    ancho: 9,
    // The second line is the deadline, which exists only for cheques in the portfolio; the others
    // show just the date.
    celda(c) {
      const plazo = decirPlazo(c);
      return (
        <Doble
          detalle={
            plazo && (
              <Text span inherit c={plazo.color}>
                {plazo.texto}
              </Text>
            )
          }
        >
          {formatearDia(c.pago)}
        </Doble>
      );
    },
  },
  {
    titulo: 'Cheque',
    ancho: 10,
    // Only an echeq is named as such in front of the number; other types show the number alone.
    celda: (c) => <Doble detalle={`${c.tipo === 'echeq' ? 'Echeq ' : ''}N.º ${c.numero}`}>{c.banco}</Doble>,
  },
  {
    titulo: 'Lo trajo',
    minimo: 10,
    // The signer is added only when the name differs from that of the customer, since a customer's
    // own cheque would show the same name twice.
    celda: (c) => <Doble detalle={c.librador !== c.cliente && `Firma ${c.librador}`}>{c.cliente}</Doble>,
  },
  { titulo: 'Entregado a', prescindible: true, celda: (c) => c.proveedor ?? c.destino },
  {
    titulo: 'Importe',
    ancho: 9,
    numero: true,
    celda: (c) => <Dinero centavos={c.importeCentavos} fw={600} />,
  },
  { titulo: 'Estado', ancho: 7.5, celda: (c) => <Insignia estado={NOMBRE_ESTADO_CHEQUE[c.estado]} /> },
];
