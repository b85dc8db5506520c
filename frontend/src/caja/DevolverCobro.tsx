/*
 * Gives back all or part of a collection, or takes out the cheque that it was paid with.
 * `DevolverCobro` first asks the service what can be returned and mounts `Formulario` only with
 * that answer, because the form takes its starting amount and method from it. The default export
 * opens the same dialog for whatever collection the shared cell `devolucion` holds.
 */
import { Text } from '@mantine/core';
import type { MedioCobro } from '#servidor/lib/caja/cobros.ts';
import type { PorDevolver } from '#servidor/lib/caja/devueltos.ts';
import { formatearDinero, formatearMoneda } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { devolucion } from '@/nucleo/api/devolucion.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { SinDatos } from '@/nucleo/componentes/Estados.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { CampoMedio } from './CampoMedio.tsx';
import { abrirCajonTras } from './cajon.ts';
import { useVuelta } from './efectivo.ts';

interface Props {
  cobroId: number;
  /** Why it can't simply be undone. */
  motivo?: string;
  /** Proposes all that is left of the deposit, and not that collection alone. */
  todo?: boolean;
  alCerrar(): void;
}

/** Gives money back out of today's till, and takes it off the paper that it was paid for. */
export function DevolverCobro(props: Props) {
  const consulta = useConsulta<PorDevolver>(`/cobros/${props.cobroId}/devolucion`);
  if (consulta.data) return <Formulario {...props} cobro={consulta.data} />;
  return (
    <Dialogo titulo="Devolver la plata" subtitulo={props.motivo} alCerrar={props.alCerrar}>
      <SinDatos consulta={consulta} />
    </Dialogo>
  );
}

function Formulario({ cobroId, motivo, todo, cobro, alCerrar }: Props & { cobro: PorDevolver }) {
  const { concepto, moneda, disponibleCentavos: disponible, esSuCheque, efecto } = cobro;
  const propuestoCentavos = todo && disponible !== null ? disponible : cobro.importeCentavos;
  // Cash starts as null, no choice made, and leaves the method to `useVuelta`. Any other method
  // starts as it was paid.
  const f = useFormulario<{ importeCentavos: number | null; medio: MedioCobro | null }>({
    importeCentavos: propuestoCentavos,
    medio: cobro.medio === 'efectivo' ? null : cobro.medio,
  });
  // With 10000 proposed, typing 4000 or emptying the field still asks `useVuelta` about 10000,
  // while typing 12000 asks about 12000.
  const { importeCentavos } = f.datos;
  // The way that was proposed for all of it stays when less is given back.
  const vuelta = useVuelta(f.datos.medio, Math.max(propuestoCentavos, importeCentavos ?? 0), moneda);
  // A cheque goes back as itself, whatever `useVuelta` says. This resolved method, and not the one
  // in the form, is what the chips show, what is posted and what the drawer is told.
  const medio = esSuCheque ? cobro.medio : vuelta.medio;
  const plata = formatearMoneda(importeCentavos ?? 0, moneda);
  // The words follow the amount as it is typed, with 0 for an empty field.
  const { titulo, boton, hecho, que } = esSuCheque
    ? {
        titulo: `Sacar el cheque de ${plata}`,
        boton: 'Sacar el cheque',
        hecho: `Sacaste el cheque de ${plata}`,
        que: `${efecto} Después podés anotarle el cheque a quien lo trajo.`,
      }
    : {
        titulo: `Devolver ${plata}`,
        boton: 'Devolver',
        hecho: `Devolviste ${plata}`,
        que: `${motivo ? 'Podés devolver la plata de la caja de hoy.' : 'Sale de la caja de hoy.'} ${efecto}`,
      };
  // What was left is sent back as it was read, so the service learns which figure this form was
  // filled in against.
  const datos = { importeCentavos, medio, disponibleCentavos: disponible };
  const devolver = useAccion((api) => api.post(`/cobros/${cobroId}/devolucion`, datos), {
    aviso: hecho,
    deshacer: true,
    enFormulario: true,
    alTerminar() {
      abrirCajonTras([medio]);
      alCerrar();
    },
  });
  return (
    <Dialogo
      titulo={titulo}
      subtitulo={concepto}
      ancho={32}
      alCerrar={alCerrar}
      enviar={{ texto: boton, esperando: vuelta.esperando, ...devolver }}
    >
      <Text size="sm">
        {motivo} {que}
      </Text>
      {disponible !== null && (
        <CampoDinero
          label="Cuánto le devolvés"
          required
          description={`Le quedan ${formatearDinero(disponible)}.`}
          {...f.campo('importeCentavos')}
        />
      )}
      {!esSuCheque && <CampoMedio label="Cómo se la devolvés" {...f.campo('medio')} valor={medio} />}
    </Dialogo>
  );
}

/** In place of a notice, when what was to be undone is of a till that was counted. */
export default function DevolverEnVezDeDeshacer() {
  const cual = useCelda(devolucion);
  // An empty cell draws nothing. Closing empties it, and that is what takes the dialog away.
  return cual && <DevolverCobro {...cual} alCerrar={() => devolucion.poner(null)} />;
}
