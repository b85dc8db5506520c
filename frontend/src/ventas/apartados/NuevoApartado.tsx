/*
 * Shows the form that puts goods aside for a customer against a deposit and posts it to `/senas`.
 * Customer and lines live in the shared draft, while deposit, payment method, days and notes live
 * in the local form; the two are merged only when the request is built. After the server answers,
 * the drawer call comes first and then the new reservation is handed to `alCrear`.
 */
import type { MedioCobro } from '#servidor/lib/caja/cobros.ts';
import type { Sena } from '#servidor/lib/ventas/senas.ts';
import { formatearDinero } from '#shared/formato.ts';
import { CampoMedio } from '@/caja/CampoMedio.tsx';
import { abrirCajonTras } from '@/caja/cajon.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { CampoDias, CampoNotas } from '@/ventas/papeles/Campos.tsx';
import { datosDe } from '@/ventas/papeles/CamposCliente.tsx';
import { type Inicial, type PropsNuevo, Redaccion, useBorrador } from '@/ventas/papeles/Redaccion.tsx';
import { deAUna, subtotalDe } from '@/ventas/papeles/renglones.ts';

interface Datos {
  senaCentavos: number | null;
  medio: MedioCobro;
  dias: number | null;
  notas: string;
}

export function NuevoApartado({ inicial = {}, alCrear, alCerrar }: PropsNuevo<Sena> & { inicial?: Inicial }) {
  const borrador = useBorrador({
    cliente: inicial.cliente,
    // What is put aside keeps its catalogue price, whatever was typed at the till.
    renglones: inicial.renglones?.map(({ escritoCentavos, descuentoCentavos, ...renglon }) => renglon),
  });
  // The deposit starts as null, not 0, so the required field opens empty.
  const f = useFormulario<Datos>({ senaCentavos: null, medio: 'efectivo', dias: 15, notas: '' });
  const { senaCentavos, medio, dias } = f.datos;
  // Recomputed from the draft lines on each render, in centavos. With a total of 10000 and a
  // deposit of 3000 the field hints that 7000 will be missing; an empty, zero or larger deposit
  // gives no hint.
  const total = subtotalDe(borrador.renglones);

  // `dias` is written after the `f.datos` spread on purpose of order: an emptied field is sent as
  // 0 instead of null.
  const guardar = useAccion(
    (api) =>
      api.post<Sena>('/senas', {
        ...f.datos,
        ...datosDe(borrador.cliente),
        dias: dias ?? 0,
        items: deAUna(borrador.renglones),
      }),
    {
      aviso: ({ cliente }) => `Quedó reservado para ${cliente}`,
      deshacer: true,
      enFormulario: true,
      alTerminar(sena) {
        abrirCajonTras([medio]);
        alCrear(sena);
      },
    },
  );

  return (
    <Redaccion
      titulo="Nueva reserva"
      subtitulo="Sale del stock ahora y mantiene el precio de hoy."
      borrador={borrador}
      totalCentavos={total}
      enviar={{ texto: 'Cobrar la seña y reservar', ...guardar }}
      alCerrar={alCerrar}
    >
      <CampoDinero
        label="Seña"
        required
        description={
          senaCentavos && senaCentavos <= total
            ? `Le va a faltar ${formatearDinero(total - senaCentavos)}`
            : null
        }
        {...f.campo('senaCentavos')}
      />
      <CampoMedio conCheque {...f.campo('medio')} />
      <CampoDias label="Se lo guardamos" {...f.campo('dias')} />
      <CampoNotas maxLength={300} {...f.texto('notas')} />
    </Redaccion>
  );
}
