/*
 * Lists the rows read from a file or a photo, with what importing each would do, and lets the
 * person leave rows out or correct them. What is shown comes from the review in progress that the
 * parent passes in. Ticking a row only edits the set of excluded rows, while a change of options,
 * class or content goes through replanear, which works on the review for the same que. Only the
 * chosen filter and the row open for correction live here as state. seImporta is shared with the
 * page, so its count and the ticks follow the same rule.
 */
import { Badge, Checkbox, Group, Text, TextInput } from '@mantine/core';
import { useMemo, useState } from 'react';
import type { EstadoFila, FilaRevisada } from '#servidor/lib/compras/planillas/revision.ts';
import { aPesos, enMayuscula } from '#shared/formato.ts';
import { DeLaHoja } from '@/archivos/revision/DeLaHoja.tsx';
import { cambiar } from '@/archivos/revision/enCurso.ts';
import { SumarIva } from '@/archivos/revision/SumarIva.tsx';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Tecla } from '@/nucleo/componentes/Boton.tsx';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { IMPORTACIONES, type Que } from './que.ts';
import { EN_CURSO, type EnRevision, elegirHoja, replanear } from './revision.tsx';

/**
 * Rows that are equal or in error have nothing to import, so this also decides which ones admit a
 * tick.
 */
const cambiaAlgo = ({ estado }: FilaRevisada) => estado === 'nuevo' || estado === 'actualiza';

/**
 * Rows are in unless excluded: the review stores the exceptions, so a row that can be imported
 * starts ticked without being listed anywhere.
 */
export const seImporta = (fila: FilaRevisada, { excluidas }: EnRevision) =>
  cambiaAlgo(fila) && !excluidas.has(fila.fila);

export function Filas({ que, revision }: { que: Que; revision: EnRevision }) {
  const { leido, opciones, excluidas } = revision;
  const [ver, setVer] = useState<EstadoFila | 'aviso' | null>(null);
  const [abierta, setAbierta] = useState<FilaRevisada | null>(null);
  // 'aviso' is not a state but a note that a row of any state may carry. A new row with a note
  // therefore shows under both Nuevos and Para mirar, and the counts of the filters can add up to
  // more than the total.
  const filas = useMemo(
    () => leido.filas.filter((f) => ver === null || (ver === 'aviso' ? f.aviso : f.estado === ver)),
    [leido, ver],
  );
  const conAviso = useMemo(() => leido.filas.filter((f) => f.aviso).length, [leido]);
  // Tells whether some column was matched to that field. The options about balance, cost or stock
  // are offered only when the file brings the figure they act on.
  const trae = (campo: string) => Object.values(opciones.mapeo).includes(campo);

  // The set holds what is left out, so ticking deletes and unticking adds. It works on a copy: the
  // set in the review may still be in use by the current render.
  function marcar(cuales: readonly FilaRevisada[], marcada: boolean): void {
    const nuevas = new Set(excluidas);
    for (const { fila } of cuales) nuevas[marcada ? 'delete' : 'add'](fila);
    cambiar(EN_CURSO[que], { excluidas: nuevas });
  }

  /** Whoever sells services may have some goods among them, and a workshop's parts some jobs. */
  const hayDeLosDos = leido.quizasServicios && opciones.servicios !== undefined && !leido.lectura;
  // salvo lists the rows that go against the general choice between goods and services. Pressing
  // Enter toggles membership: with [4, 9], row 9 leaves [4] and row 5 gives [4, 9, 5]. Only new
  // rows can switch; on the others it does nothing.
  function cambiarDeClase({ fila, estado }: FilaRevisada): void {
    const otras = opciones.salvo.filter((otra) => otra !== fila);
    const volvia = otras.length < opciones.salvo.length;
    if (estado === 'nuevo') replanear(que, { salvo: volvia ? otras : [...otras, fila] });
  }
  // Changing the general choice of services empties salvo, because those exceptions were made
  // against the previous choice and would now mean the opposite. Opening a row either switches its
  // class or opens the correction, never both: hayDeLosDos requires that there be no lectura, and
  // the correction requires one.
  return (
    <>
      <DeLaHoja
        leido={leido}
        campos={leido.campos}
        opciones={opciones}
        alElegirHoja={(hoja) => elegirHoja(que, hoja)}
        alCambiar={(cambios) => replanear(que, 'servicios' in cambios ? { ...cambios, salvo: [] } : cambios)}
      />
      <Lista
        nombre="Filas del archivo"
        conFoco
        filas={filas}
        filtro={ver ?? ''}
        clave={(f) => f.fila}
        columnas={columnas(IMPORTACIONES[que].codigo, que !== 'productos' && leido.lectura !== undefined)}
        seleccion={{ admite: cambiaAlgo, marcada: (f) => seImporta(f, revision), marcar }}
        alAbrir={hayDeLosDos ? cambiarDeClase : leido.lectura && setAbierta}
        barra={
          <>
            <Filtros<EstadoFila | 'aviso' | null>
              nombre="Mostrar"
              valor={ver}
              alCambiar={setVer}
              opciones={[
                { valor: null, titulo: 'Todas' },
                { valor: 'nuevo', titulo: 'Nuevos', cuantos: leido.resumen.nuevos },
                { valor: 'actualiza', titulo: 'Cambian', cuantos: leido.resumen.actualiza },
                { valor: 'igual', titulo: 'Iguales', cuantos: leido.resumen.iguales },
                { valor: 'error', titulo: 'Quedan afuera', cuantos: leido.resumen.errores },
                { valor: 'aviso', titulo: 'Para mirar', cuantos: conAviso },
              ]}
            />
            {que === 'clientes' && trae('saldo') && (
              <Checkbox
                ml="auto"
                label="Corregir lo que deben los que ya tengo"
                checked={opciones.actualizarSaldo}
                onChange={({ currentTarget }) => replanear(que, { actualizarSaldo: currentTarget.checked })}
              />
            )}
            {que === 'productos' && (
              <Group gap="0.25rem 1rem" ml="auto">
                {trae('costo') && (
                  <SumarIva
                    titulo="Sumar 21 % de IVA a los costos"
                    valor={opciones.sumarIva}
                    alCambiar={(sumarIva) => replanear(que, { sumarIva })}
                  />
                )}
                {trae('stock') && (
                  <Checkbox
                    label="Corregir el stock de los que ya tengo"
                    checked={opciones.actualizarStock}
                    onChange={({ currentTarget }) =>
                      replanear(que, { actualizarStock: currentTarget.checked })
                    }
                  />
                )}
              </Group>
            )}
          </>
        }
        pie={
          <>
            <span>
              <Tecla leida>Espacio</Tecla> deja una fila afuera
              {hayDeLosDos && (
                <>
                  {' · '}
                  <Tecla leida>Enter</Tecla> la pasa a {opciones.servicios ? 'mercadería' : 'servicio'}, o de
                  vuelta
                </>
              )}
            </span>
            <span role="status">
              {revision.atrasado && !revision.error ? 'Revisando…' : 'Las filas en rojo no se importan.'}
            </span>
          </>
        }
        vacio={<Vacio titulo="No hay filas así" />}
      />
      {abierta && (
        <Corregir
          que={que}
          fila={abierta}
          conSaldo={leido.lectura?.conSaldo}
          alCerrar={() => setAbierta(null)}
        />
      )}
    </>
  );
}

/**
 * Text and colour of the badge for each state. columnas indexes it directly, so a state without
 * its pair here would break the column.
 */
const ESTADOS = {
  nuevo: ['Nuevo', 'green'],
  actualiza: ['Cambia', 'indigo'],
  igual: ['Igual', 'gray'],
  error: ['Afuera', 'red'],
} as const;

/** A notebook has no row of titles: its people are counted from 1. */
const columnas = (codigo: string, esCuaderno: boolean): Columna<FilaRevisada>[] => [
  { titulo: esCuaderno ? 'N°' : 'Fila', ancho: 5, numero: true, celda: (f) => f.fila - Number(esCuaderno) },
  {
    titulo: 'Nombre',
    celda: (f) => (
      <Doble entero detalle={f.codigo && `${codigo} ${f.codigo}`}>
        {f.nombre}
      </Doble>
    ),
  },
  {
    titulo: 'Estado',
    ancho: 6,
    celda: (f) => <Badge color={ESTADOS[f.estado][1]}>{ESTADOS[f.estado][0]}</Badge>,
  },
  { titulo: 'Qué pasa', minimo: 18, celda: (f) => <QuePasa fila={f} /> },
];

/** It wraps: a change that is cut off is one that nobody approved. */
function QuePasa({ fila: { mensaje, cambios, aviso } }: { fila: FilaRevisada }) {
  // A message takes the place of the list of changes and turns the text red. The note is
  // independent and goes below either of them.
  return (
    <Text inherit lh={1.25} c={mensaje ? 'red' : undefined} style={{ whiteSpace: 'normal' }}>
      {mensaje ?? enMayuscula(cambios.join(' · '))}
      {aviso && (
        <Text span display="block" size="xs" c="orange">
          {aviso}
        </Text>
      )}
    </Text>
  );
}

interface PropsCorregir {
  que: Que;
  fila: FilaRevisada;
  conSaldo: boolean | undefined;
  alCerrar(): void;
}

function Corregir({ que, fila, conSaldo, alCerrar }: PropsCorregir) {
  // Figures that were not read arrive as undefined and become null, the empty value that corregir
  // checks for.
  const leido = {
    nombre: fila.nombre,
    precio: fila.precioCentavos ?? null,
    costo: fila.costoCentavos ?? null,
    saldo: fila.saldoCentavos ?? null,
  };
  const f = useFormulario(leido);

  function corregir(): void {
    // The form works in centavos and the correction goes out through aPesos. An empty amount stays
    // null and does not become a zero, which would be a price.
    const enPesos = (campo: 'precio' | 'costo' | 'saldo') => {
      const centavos = f.datos[campo];
      return centavos === null ? null : aPesos(centavos);
    };
    const importes = que === 'productos' ? { precio: enPesos('precio'), costo: enPesos('costo') } : {};
    // Only the fields the dialog showed are sent: the prices for products, the balance when
    // conSaldo is true. Spreading false or undefined adds no key, so an amount the person never
    // saw is not sent as if it had been emptied.
    const correccion = { nombre: f.datos.nombre, ...importes, ...(conSaldo && { saldo: enPesos('saldo') }) };
    // The empty object means no option changes; the correction travels apart, under its row
    // number. The dialog closes without waiting for the outcome, and the foot of the list says
    // Revisando… while the review is behind.
    replanear(que, {}, { [fila.fila]: correccion });
    alCerrar();
  }
  return (
    <Dialogo
      titulo="Corregir lo que se leyó"
      alCerrar={alCerrar}
      enviar={{ texto: 'Corregir', hacer: corregir }}
    >
      <TextInput
        label="Nombre"
        required
        onFocus={({ currentTarget }) => currentTarget.select()}
        {...f.texto('nombre')}
      />
      {que === 'productos' && (
        <>
          <CampoDinero label="Precio de venta" {...f.campo('precio')} />
          <CampoDinero label="Precio de compra" {...f.campo('costo')} />
        </>
      )}
      {conSaldo && (
        <CampoDinero
          label="Lo que debe"
          description="Con un menos adelante si tiene a favor."
          negativos
          {...f.campo('saldo')}
        />
      )}
    </Dialogo>
  );
}
