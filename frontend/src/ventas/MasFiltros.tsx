/*
 * Edits the filter of the sales list in a dialog and puts an active filter into words. The edits
 * live in the dialog's form, and the caller hears of them when a whole `Filtro` is handed to
 * `alElegir`; closing drops them. An empty string or null means no restriction, a convention
 * shared by the blank filter, the option lists and `describir`.
 */
import { NativeSelect } from '@mantine/core';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { Vendedor } from '#servidor/lib/ventas/configVentas.ts';
import { formatearDinero } from '#shared/formato.ts';
import { CON_CUENTA, CON_VALES } from '#shared/funciones/grupos.ts';
import { MEDIOS } from '#shared/ventas.ts';
import { ElegirCliente } from '@/clientes/ElegirCliente.tsx';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { nombreMedio } from '@/nucleo/comercio.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { comoOpciones, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/**
 * Seller and customer are kept as whole objects so that `describir` can name them without a
 * lookup; whoever sends the filter takes the ids out.
 */
interface Filtro {
  estado: string;
  factura: string;
  medio: string;
  vendedor: Vendedor | null;
  cliente: Cliente | null;
  minimoCentavos: number | null;
  maximoCentavos: number | null;
}

/**
 * Handed out as it is when filters are removed, so this one object is shared and must not be
 * changed in place.
 */
export const SIN_FILTRO: Filtro = {
  estado: '',
  factura: '',
  medio: '',
  vendedor: null,
  cliente: null,
  minimoCentavos: null,
  maximoCentavos: null,
};

const ESTADOS = [
  { value: '', label: 'Todas' },
  { value: 'cerradas', label: 'Cobradas' },
  { value: 'anuladas', label: 'Anuladas' },
];

const FACTURAS = [
  { value: '', label: 'Con o sin' },
  { value: 'con', label: 'Con factura' },
  { value: 'sin', label: 'Sin factura' },
  { value: 'falta', label: 'Les falta la factura que se pidió' },
];

/** Each filter that is on, in words. */
export function describir({
  estado,
  factura,
  medio,
  vendedor,
  cliente,
  minimoCentavos,
  maximoCentavos,
}: Filtro): string[] {
  // A filter that is off leaves an empty string, null or undefined, and `flatMap` drops it. A
  // value without an option, which a link may bring in `factura`, finds no label and is dropped
  // too. A minimum of 500000 becomes "Desde" with 5000 pesos; a minimum of 0 counts as off.
  return [
    estado && ESTADOS.find((e) => e.value === estado)?.label,
    factura && FACTURAS.find((f) => f.value === factura)?.label,
    medio && nombreMedio(medio),
    vendedor && `Vendió ${vendedor.nombre}`,
    cliente?.nombre,
    minimoCentavos && `Desde ${formatearDinero(minimoCentavos)}`,
    maximoCentavos && `Hasta ${formatearDinero(maximoCentavos)}`,
  ].flatMap((dicho) => dicho || []);
}

interface Props {
  filtro: Filtro;
  alElegir(filtro: Filtro): void;
  alCerrar(): void;
}

export function MasFiltros({ filtro, alElegir, alCerrar }: Props) {
  const { elige, tiene } = useSesion();
  const f = useFormulario(filtro);
  const { data: vendedores = [] } = useConsulta<Vendedor[]>('/ventas/vendedores');
  // The methods in `MEDIOS` are offered in every shop; the others need the function they belong
  // to. Those switched off leave false, which `flatMap` removes before the options are drawn.
  const medios = [
    ...MEDIOS,
    tiene(...CON_CUENTA) && 'cuenta',
    tiene(...CON_VALES) && 'vale',
    tiene('senas_apartados') && 'sena',
    tiene('encargos') && 'sena_encargo',
  ].flatMap((medio) => (medio ? { value: medio, label: nombreMedio(medio) } : []));
  // A select deals in strings, so the seller's id goes through `Number` and is looked up in the
  // list. The blank choice becomes 0, matches no seller unless one has that id, and ends as null.
  // Both "Filtrar" and "Quitar los filtros" report through `alElegir`, and closing the dialog is
  // then up to the caller.
  return (
    <Dialogo
      titulo="Filtrar las ventas"
      ancho={32}
      alCerrar={alCerrar}
      enviar={{ texto: 'Filtrar', hacer: () => alElegir(f.datos) }}
      pie={
        <Boton variant="subtle" mr="auto" onClick={() => alElegir(SIN_FILTRO)}>
          Quitar los filtros
        </Boton>
      }
    >
      <Columnas>
        <CampoDinero label="Total desde" {...f.campo('minimoCentavos')} />
        <CampoDinero label="Total hasta" {...f.campo('maximoCentavos')} />
        <NativeSelect
          label="Medio de pago"
          data={[{ value: '', label: 'Cualquiera' }, ...medios]}
          {...f.texto('medio')}
        />
        <NativeSelect label="Estado" data={ESTADOS} {...f.texto('estado')} />
        {tiene('factura_electronica') && (
          <NativeSelect label="Factura" data={FACTURAS} {...f.texto('factura')} />
        )}
        <NativeSelect
          label="Vendió"
          data={comoOpciones(vendedores, 'Cualquiera')}
          value={f.datos.vendedor?.id ?? ''}
          onChange={({ currentTarget: { value } }) =>
            f.cambiar({ vendedor: vendedores.find((v) => v.id === Number(value)) ?? null })
          }
        />
        {elige('clientes') && <ElegirCliente placeholder="Cualquiera" {...f.campo('cliente')} />}
      </Columnas>
    </Dialogo>
  );
}
