/*
 * Form that notes a cash movement and then opens the drawer. `entra` sets the starting type: money
 * in is an "ingreso" with no choice to make, while money out starts as "retiro" and can be turned
 * into "gasto". The type picks the wording and the currency picks the amount field.
 */
import { Group, Radio, TextInput } from '@mantine/core';
import type { MovimientoCaja } from '@servicio/caja.ts';
import { useAccion } from '@/api/accion.ts';
import { CampoDolares } from '@/caja/CampoDolares.tsx';
import { CampoDinero } from '@/componentes/Campos.tsx';
import { Dialogo } from '@/componentes/Dialogo.tsx';
import { useFormulario } from '@/componentes/formulario.ts';
import { abrirCajonTras } from '@/venta/cajon.ts';
import { formatearPlata, type Moneda } from './secciones.ts';

export const MOVIMIENTOS = {
  ingreso: { nombre: 'Ingreso', ejemplo: 'Cambio que trajo el dueño' },
  retiro: { nombre: 'Retiro', ejemplo: 'Retiro del dueño' },
  gasto: { nombre: 'Gasto', ejemplo: 'Pago al proveedor de bebidas' },
} as const;

interface Datos {
  tipo: MovimientoCaja['tipo'];
  /**
   * In cents of whichever currency `moneda` names; null until an amount is entered.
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
    tipo: entra ? 'ingreso' : 'retiro',
    importeCentavos: null,
    motivo: '',
    moneda: 'ARS',
  });
  // Read from the form and not from `entra`, so turning a withdrawal into an expense changes the
  // button and the example at once.
  const { nombre, ejemplo } = MOVIMIENTOS[f.datos.tipo];
  const anotar = useAccion((api) => api.post<MovimientoCaja>('/caja/movimiento', f.datos), {
    // Tells the amount and currency that the server answered with, not the ones in the form.
    aviso: (hecho) => `${nombre} de ${formatearPlata(hecho.importeCentavos, hecho.moneda)} anotado`,
    deshacer: true,
    enFormulario: true,
    // Runs once the server has taken the movement, so a refused one neither closes the form nor
    // opens the drawer.
    alTerminar() {
      alCerrar();
      abrirCajonTras(['efectivo']);
    },
  });
  // Ties a radio to one value of a field, with the field's name grouping the radios. The type
  // parameter keeps the pair consistent: `opcion('tipo', 'USD')` doesn't compile.
  const opcion = <Clave extends 'tipo' | 'moneda'>(clave: Clave, valor: Datos[Clave]) => ({
    name: clave,
    checked: f.datos[clave] === valor,
    onChange: () => f.campo(clave).alCambiar(valor),
  });
  // Both edit the same `importeCentavos`, and nothing here converts it when the currency changes.
  const Campo = f.datos.moneda === 'USD' ? CampoDolares : CampoDinero;
  return (
    <Dialogo
      titulo={entra ? 'Entra plata al cajón' : 'Sale plata del cajón'}
      alCerrar={alCerrar}
      enviar={{ texto: `Anotar el ${nombre.toLowerCase()}`, ...anotar }}
    >
      {conDolares && (
        <Group role="radiogroup" aria-label="Moneda">
          <Radio label="Pesos" {...opcion('moneda', 'ARS')} />
          <Radio label="Dólares" {...opcion('moneda', 'USD')} />
        </Group>
      )}
      <Campo label="Importe" size="lg" data-autofocus {...f.campo('importeCentavos')} />
      <TextInput
        label={entra ? 'Motivo (si querés)' : 'Motivo'}
        placeholder={ejemplo}
        maxLength={120}
        {...f.texto('motivo')}
      />
      {!entra && (
        <Group role="radiogroup" aria-label="Qué es">
          <Radio label="Es un retiro" {...opcion('tipo', 'retiro')} />
          <Radio label="Es un gasto del negocio" {...opcion('tipo', 'gasto')} />
        </Group>
      )}
    </Dialogo>
  );
}
