/*
 * Lists the customer statements of one month and tracks which have been handed over. The month
 * picked in the selector becomes the query, the reply is narrowed by the pending filter and then
 * by the search, and a row opens its statement over the list. The panel's alMandar and its own
 * button run the same action, which records customer and month and then closes the panel. The
 * pending filter and the badges both rest on faltaMandar, so they agree on who still waits.
 */
import { Badge, Group, NativeSelect } from '@mantine/core';
import { IconFileText } from '@tabler/icons-react';
import { useState } from 'react';
import type { ResumenMes } from '#servidor/lib/clientes/resumenMes.ts';
import { enMayuscula, fechaLocalISO } from '#shared/formato.ts';
import { Destinatario } from '@/clientes/envios.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { type Columna, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { formatearDiaYMes, formatearMes } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import { mensajeDeExtracto } from './extracto.ts';
import type { Palabras } from './palabras.ts';
import { VerExtracto } from './VerExtracto.tsx';

/**
 * Counts the month in course, so the oldest one offered is 23 months back.
 */
const MESES_OFRECIDOS = 24;

/** { mes: '2026-03', nombre: 'marzo de 2026', hasta: '2026-03-31' }; the month in course goes up to today. */
function haceMeses(meses: number) {
  const hoy = new Date();
  // Day 0 of a month is the last day of the one before, hence the + 1, and Date carries months
  // below January into the year before. In January 2026, 1 gives Date(2026, 0, 0), the 31st of
  // December 2025, and 2 gives Date(2026, -1, 0), the 30th of November.
  const ultimo = meses === 0 ? hoy : new Date(hoy.getFullYear(), hoy.getMonth() - meses + 1, 0);
  const hasta = fechaLocalISO(ultimo);
  const mes = hasta.slice(0, 7);
  return { mes, nombre: formatearMes(mes), hasta };
}

/**
 * The type of campo admits just the keys of ResumenMes that end in Centavos, so a column can't be
 * pointed at a name or a phone by mistake.
 */
function importe(titulo: string, campo: keyof ResumenMes & `${string}Centavos`): Columna<ResumenMes> {
  const esCierre = campo === 'saldoCierreCentavos';
  return {
    titulo,
    ancho: 8.5,
    numero: true,
    prescindible: !esCierre,
    // The other columns stay blank at 0, while the closing balance shows even then. The comparison
    // yields false, which React leaves out, where a bare 0 would be printed in the cell.
    celda: (r) =>
      (esCierre || r[campo] !== 0) && <Dinero centavos={r[campo]} fw={esCierre ? 550 : undefined} />,
  };
}

const COLUMNAS: readonly Columna<ResumenMes>[] = [
  { titulo: 'Cliente', celda: (c) => <Destinatario {...c} /> },
  importe('Saldo anterior', 'saldoAnteriorCentavos'),
  importe('Compras', 'comprasCentavos'),
  importe('Pagos', 'pagosCentavos'),
  importe('Ajustes', 'ajustesCentavos'),
  importe('Saldo al cierre', 'saldoCierreCentavos'),
  { titulo: 'Resumen', ancho: 9, celda: (r) => <Envio {...r} /> },
];

/** Whoever closed the month owing nothing may get a statement, and nobody waits for it. */
const faltaMandar = (r: ResumenMes) => !r.enviado && r.saldoCierreCentavos > 0;

export function ResumenesDelMes({ palabras }: { palabras: Palabras }) {
  const { comercio } = useSesion();
  // Months back from today: 1 is the last complete one, 0 the one in course.
  const [atras, setAtras] = useState(1);
  const [buscado, setBuscado] = useState('');
  const [soloFaltan, setSoloFaltan] = useState(true);
  // The id instead of the row, so abierto is looked up in the latest data at each render.
  const [abiertoId, setAbiertoId] = useState<number>();
  useLector(setBuscado);
  const { mes, nombre, hasta } = haceMeses(atras);
  const consulta = useConsulta<ResumenMes[]>('/clientes/resumen-mes', { mes });
  // Takes the whole row because the notice needs its nombre, and posts just the clienteId with the
  // month on screen.
  const marcar = useAccion(
    (api, { clienteId }: ResumenMes) => api.post('/clientes/resumen-mes/enviado', { clienteId, mes }),
    {
      aviso: (_, resumen) => `El resumen de ${resumen.nombre} quedó como mandado`,
      alTerminar: () => setAbiertoId(undefined),
    },
  );
  const todos = consulta.data;
  // Counted before the search applies, so the figures on the filter don't change while typing.
  // Undefined until the data arrives.
  const faltan = todos?.filter(faltaMandar);
  const filas = (soloFaltan ? faltan : todos)?.filter((r) => coincide(buscado, r.nombre, r.telefono));
  const abierto = todos?.find((r) => r.clienteId === abiertoId);

  return (
    <Pagina
      titulo="Resúmenes del mes"
      subtitulo="Abrí cada uno para mandarlo por WhatsApp o imprimirlo"
      volver={palabras.base}
      acciones={
        <NativeSelect
          aria-label="Mes"
          value={atras}
          onChange={(evento) => setAtras(Number(evento.currentTarget.value))}
        >
          {Array.from({ length: MESES_OFRECIDOS }, (_, meses) => (
            <option key={haceMeses(meses).mes} value={meses}>
              {enMayuscula(haceMeses(meses).nombre)}
              {meses === 0 && ' (en curso)'}
            </option>
          ))}
        </NativeSelect>
      }
    >
      <Lista
        nombre={`Resúmenes de ${nombre}`}
        columnas={COLUMNAS}
        consulta={consulta}
        filas={filas}
        clave={(r) => r.clienteId}
        filtro={[mes, soloFaltan, buscado].join()}
        alAbrir={(r) => setAbiertoId(r.clienteId)}
        barra={
          <>
            <Buscador valor={buscado} alCambiar={setBuscado} ayuda="Buscar por nombre o teléfono" />
            <Filtros
              nombre="Mostrar"
              valor={soloFaltan}
              alCambiar={setSoloFaltan}
              opciones={[
                { valor: true, titulo: 'Falta mandar', cuantos: faltan?.length },
                { valor: false, titulo: 'Todos', cuantos: todos?.length },
              ]}
            />
          </>
        }
        vacio={
          todos?.length ? (
            <Vacio
              icono={IconFileText}
              titulo={buscado ? 'No está en esta lista' : 'No falta mandar ninguno'}
              texto={soloFaltan && 'Los que ya mandaste y los que no debían nada están en «Todos».'}
            />
          ) : (
            <Vacio
              icono={IconFileText}
              titulo={`No hay resúmenes de ${nombre}`}
              texto="Ese mes nadie debía ni movió su cuenta. Elegí otro mes."
            />
          )
        }
      />
      {abierto && (
        <VerExtracto
          titulo={`Resumen de ${nombre}`}
          extracto={{ ...abierto, hasta }}
          telefono={abierto.telefono}
          mensaje={mensajeDeExtracto(
            { ...abierto, hasta },
            `el resumen de ${nombre} de ${palabras.tuCuenta} en ${comercio.nombre}`,
          )}
          alMandar={() => marcar.hacer(abierto)}
          alCerrar={() => setAbiertoId(undefined)}
        >
          <Group justify="space-between">
            <Envio {...abierto} />
            <Boton size="xs" tecla="F7" ml="auto" onClick={() => marcar.hacer(abierto)}>
              Ya se lo di
            </Boton>
          </Group>
        </VerExtracto>
      )}
    </Pagina>
  );
}

/**
 * A sent mark wins over the balance. Unsent, a close of 15000 reads as pending, and one of 0, or
 * of -5000 in the customer's favour, as owing nothing.
 */
function Envio(resumen: ResumenMes) {
  if (resumen.enviado) return <Badge color="green">Mandado {formatearDiaYMes(resumen.enviado)}</Badge>;
  return faltaMandar(resumen) ? (
    <Badge color="orange">Falta mandar</Badge>
  ) : (
    <Badge color="gray">No debía</Badge>
  );
}
