/*
 * Draws the dialog that books one cash movement, and keeps the wording of the three kinds. `entra`
 * sets the starting kind, and only money going out can switch it, between retiro and gasto. The
 * form's data is posted as it stands; when that is done the dialog closes and the drawer is asked
 * to open. `hechos.tsx` reads MOVIMIENTOS too, to name the rows of a shift.
 */
import { TextInput } from '@mantine/core';
import type { MovimientoCaja } from '#servidor/lib/caja/caja.ts';
import { formatearMoneda, type Moneda } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { abrirCajonTras } from './cajon.ts';

/**
 * Keyed by a movement's `tipo`, so looking one up needs no fallback. `ejemplo` is the placeholder
 * of the reason field.
 */
export const MOVIMIENTOS = {
  ingreso: { nombre: 'Ingreso', ejemplo: 'Cambio que trajo el dueño' },
  retiro: { nombre: 'Retiro', ejemplo: 'Retiro del dueño' },
  gasto: { nombre: 'Gasto', ejemplo: 'Propina del repartidor' },
} as const;

interface Datos {
  /** Sent again because the answer got lost, it is still the same movement. */
  idLocal: string;
  tipo: MovimientoCaja['tipo'];
  /**
   * Null until an amount is entered; a withdrawal is entered as a positive amount too, since
   * `tipo` carries the direction.
   */
  importeCentavos: number | null;
  motivo: string;
  moneda: Moneda;
}

interface Props {
  entra: boolean;
  conDolares: boolean;
  alCerrar(): void;
}

/** Cash that goes into the drawer or out of it without a sale. */
export function Movimiento({ entra, conDolares, alCerrar }: Props) {
  const f = useFormulario<Datos>({
    idLocal: crypto.randomUUID(),
    tipo: entra ? 'ingreso' : 'retiro',
    importeCentavos: null,
    motivo: '',
    moneda: 'ARS',
  });
  // Read from the form, not from `entra`: choosing gasto changes the button, the placeholder and
  // the notice along with it.
  const { nombre, ejemplo } = MOVIMIENTOS[f.datos.tipo];
  const anotar = useAccion((api) => api.post<MovimientoCaja>('/caja/movimiento', f.datos), {
    aviso: (hecho) => `${nombre} de ${formatearMoneda(hecho.importeCentavos, hecho.moneda)} anotado`,
    deshacer: true,
    enFormulario: true,
    // The dialog doesn't wait for the drawer. `abrirCajonTras` catches its own errors, so leaving
    // its promise alone is fine. Dollars count as 'efectivo' here as well.
    alTerminar() {
      alCerrar();
      abrirCajonTras(['efectivo']);
    },
  });
  return (
    <Dialogo
      titulo={entra ? 'Entra plata al cajón' : 'Sale plata del cajón'}
      alCerrar={alCerrar}
      enviar={{ texto: `Anotar el ${nombre.toLowerCase()}`, ...anotar }}
    >
      {conDolares && (
        <Eleccion
          titulo="Moneda"
          opciones={[
            { valor: 'ARS', titulo: 'Pesos' },
            { valor: 'USD', titulo: 'Dólares' },
          ]}
          {...f.campo('moneda')}
        />
      )}
      <CampoDinero
        moneda={f.datos.moneda}
        label="Importe"
        required
        size="lg"
        {...f.campo('importeCentavos')}
      />
      <TextInput
        label={entra ? 'Motivo (si querés)' : 'Motivo'}
        required={!entra}
        placeholder={ejemplo}
        maxLength={120}
        {...f.texto('motivo')}
      />
      {!entra && (
        <Eleccion
          titulo="Qué es"
          opciones={[
            { valor: 'retiro', titulo: 'Un retiro' },
            { valor: 'gasto', titulo: 'Un gasto del negocio' },
          ]}
          {...f.campo('tipo')}
        />
      )}
    </Dialogo>
  );
}
