/*
 * Takes a supplier's file from choice to saved list in two steps that share the enCurso cell.
 * While the cell is empty, a form asks whose the file is, what it is and for the file itself;
 * reading the file fills the cell, and the same address then shows the rows for review. Saving
 * posts the reading's id and origen with the column options and the kind, refreshes the queries,
 * leaves for the supplier's list and empties the cell last.
 */
import { NativeSelect, Stack } from '@mantine/core';
import { IconCheck } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation, useSearchParams } from 'wouter';
import type { RenglonResuelto } from '#servidor/lib/compras/importacionCompras/analisis.ts';
import type { ResumenLista } from '#servidor/lib/compras/listasProveedor/listas.ts';
import { formatearNumero } from '#shared/formato.ts';
import { LeerArchivo } from '@/archivos/asistente/LeerArchivo.tsx';
import { celdaEnCurso, confirmarSiSonMuchos } from '@/archivos/revision/enCurso.ts';
import {
  type DeProveedor,
  EnSusPalabras,
  LEER,
  type Leido,
  Revision,
  recienLeido,
  SinRenglones,
  UnidoA,
} from '@/compras/planillas/DeProveedor.tsx';
import { ElegirProveedor } from '@/compras/proveedores/ElegirProveedor.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { refrescar } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { comoOpciones, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { type Columna, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina, Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useListas } from './resumen.ts';
import { Variacion } from './Variacion.tsx';

/** A price needs no size. */
const articuloDe = ({ articulo, entero }: RenglonResuelto) => articulo ?? entero;

/**
 * What the user said of the file. It travels in the cell beside the reading because the form that
 * asked for it is gone by the time the list is saved.
 */
type QueEs = Pick<ResumenLista, 'tipo' | 'valeHasta'>;

/**
 * Lives outside the components, so it survives the change of step: Elegir fills it, Cargar picks
 * the step by it, and Revisar empties it after saving.
 */
const enCurso = celdaEnCurso<DeProveedor & { queEs: QueEs }>();
const ANALIZAR = '/listas/analizar';

export function Cargar() {
  const archivo = useCelda(enCurso);
  return archivo ? <Revisar archivo={archivo} /> : <Elegir />;
}

function Elegir() {
  // Whoever may edit suppliers gets the full picker and the reading assistant; the others choose
  // among the suppliers that the lists query brings.
  const compra = useSesion().puede('proveedores', 'editar');
  // The address may bring the supplier, as in ?proveedor=7. A missing value gives 0 and a word
  // gives NaN, and both end as null, which is "none chosen". Read on the first render only.
  const [proveedorId, setProveedorId] = useState(Number(useSearchParams()[0].get('proveedor')) || null);
  const proveedores = (useListas().data ?? []).map((l) => ({ id: l.proveedorId, nombre: l.proveedor }));
  const f = useFormulario<QueEs>({ tipo: 'lista', valeHasta: null });
  return (
    <Pagina titulo="Cargar una lista" volver="/listas">
      <Stack maw="48rem">
        <Tarjeta
          titulo="La lista que te mandó un proveedor"
          ayuda="Pasa a ser la lista vigente de ese proveedor. Tus costos y tus precios no cambian hasta que los revises."
        >
          {compra ? (
            <ElegirProveedor autoFocus ninguno={DE_QUIEN} valor={proveedorId} alCambiar={setProveedorId} />
          ) : (
            <NativeSelect
              autoFocus
              label="Proveedor"
              data={comoOpciones(proveedores, DE_QUIEN)}
              value={proveedorId ?? ''}
              onChange={({ currentTarget }) => setProveedorId(Number(currentTarget.value) || null)}
            />
          )}
          <Eleccion
            titulo="Qué te mandó"
            opciones={[
              { valor: 'lista', titulo: 'Su lista de precios' },
              { valor: 'presupuesto', titulo: 'Un presupuesto' },
            ]}
            {...f.campo('tipo')}
          />
          {f.datos.tipo === 'presupuesto' && (
            <CampoFecha
              porVenir
              label="Vale hasta el"
              description="Después ya no se compara."
              maw="14rem"
              {...f.campo('valeHasta')}
            />
          )}
          <LeerArchivo<Leido>
            texto="Elegir el archivo"
            sinAsistente={!compra}
            estado="/compras/lectura"
            leer={LEER}
            analizar={ANALIZAR}
            datos={() => ({ proveedorId })}
            alLeer={(leido) => enCurso.poner({ ...recienLeido(leido), queEs: f.datos })}
          >
            Tal como te llegó: alcanza con que tenga la descripción o el código, y el precio.
          </LeerArchivo>
        </Tarjeta>
      </Stack>
    </Pagina>
  );
}

const DE_QUIEN = 'Elegí de quién es';

/**
 * The second step. Its rows come from the reading in the cell, while the supplier's name comes
 * from the lists query and is undefined until that has data.
 */
function Revisar({ archivo }: { archivo: DeProveedor & { queEs: QueEs } }) {
  const { decir } = useSesion();
  const [, ir] = useLocation();
  const { leido, opciones, queEs, atrasado } = archivo;
  const { id, origen, renglones } = leido;
  // A part of renglones, not a set apart: 120 rows of which 5 carry an aviso show as 120 and 5,
  // not 115 and 5.
  const paraMirar = renglones.filter((r) => r.aviso);
  const proveedor = useListas().data?.find((l) => l.proveedorId === leido.proveedorId)?.proveedor;
  const [ver, setVer] = useState<'leidos' | 'paraMirar' | 'omitidas'>('leidos');

  // Saying no to the question about many prices returns before the post, so the cell and the
  // review stay as they were.
  const guardar = useAccion(async (api) => {
    if (!(await confirmarSiSonMuchos(renglones.length, 'precio', 'Guardar'))) return;
    const lista = await api.post<ResumenLista>('/listas/guardar', { id, origen, ...opciones, ...queEs });
    // Goes before the change of address because ConLista looks the supplier up in the lists query,
    // which must know of the new list by then.
    await refrescar();
    // Replaces the entry in the history, so that going back does not land on the loading page.
    ir(`/listas/${lista.proveedorId}`, { replace: true });
    // Emptied after leaving: with an empty cell Cargar would go back to the file form.
    enCurso.poner(null);
    avisar(queEs.tipo === 'lista' ? 'Lista guardada' : 'Presupuesto guardado');
  });

  // The public price has a column only when the mapping gives some column of the file the role
  // 'sugerido'; otherwise its entry is false, which the type allows for.
  const columnas: (Columna<RenglonResuelto> | false)[] = [
    { titulo: 'Dice el proveedor', celda: (r) => <EnSusPalabras renglon={r} /> },
    {
      titulo: 'Precio',
      ancho: 8.5,
      numero: true,
      celda: (r) => <Variacion antes={null} ahora={r.costoCentavos} />,
    },
    Object.values(opciones.mapeo).includes('sugerido') && {
      titulo: 'Al público',
      ancho: 8.5,
      numero: true,
      celda: (r) => r.sugeridoCentavos && <Dinero centavos={r.sugeridoCentavos} />,
    },
    {
      titulo: decir('Es tu {producto}'),
      celda: (r) => <UnidoA nombre={articuloDe(r)?.nombre} como={articuloDe(r)?.como} />,
    },
  ];
  // Saving is off with no rows or while atrasado holds. The count in the foot runs over all the
  // rows, whichever view is open, and any view but 'paraMirar' shows them all.
  return (
    <Revision
      titulo={queEs.tipo === 'lista' ? 'Cargar una lista' : 'Cargar un presupuesto'}
      volver="/listas"
      proveedor={proveedor}
      archivo={archivo}
      enCurso={enCurso}
      analizar={ANALIZAR}
      vistas={[
        { valor: 'leidos', titulo: 'Se leyeron', cuantos: renglones.length },
        { valor: 'paraMirar', titulo: 'Para mirar', cuantos: paraMirar.length },
      ]}
      ver={ver}
      alVer={setVer}
      seguir={{
        children: 'Guardar',
        icono: IconCheck,
        disabled: renglones.length === 0 || atrasado,
        loading: guardar.ocupada,
        onClick: guardar.hacer,
      }}
    >
      {(barra) => (
        <Lista
          nombre="Renglones del archivo"
          conFoco
          barra={barra}
          filas={ver === 'paraMirar' ? paraMirar : renglones}
          filtro={ver}
          clave={(r) => r.fila}
          columnas={columnas}
          vacio={<SinRenglones leido={leido} />}
          pie={`Reconocidos: ${formatearNumero(renglones.filter(articuloDe).length)}. Los demás los unís o los creás después de guardar.`}
        />
      )}
    </Revision>
  );
}
