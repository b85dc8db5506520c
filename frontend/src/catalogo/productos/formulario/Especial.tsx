/*
 * Chooses the shape in which a product is sold and shows the fields which that shape needs. The
 * FORMAS table drives it: a row ties a shape to the function it depends on, its usual unit and its
 * fields component. Choosing another shape resets what the former one held in contenido and trae,
 * and the fields then fill the draft again. Pack and Suelto hold a single article through
 * Contenido, Kit holds a list of them, and Rollo only quantities.
 */
import { Text } from '@mantine/core';
import { formatearDinero } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { ElegirArticulo } from '@/catalogo/ElegirProducto.tsx';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { CampoCantidad, CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import type { Formulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { type Borrador, conComponente, type Forma, sumarKit } from './borrador.ts';
import { Renglones } from './Renglones.tsx';

/**
 * Shared by the four field components, so that Especial can render whichever one is chosen with
 * the same props.
 */
interface Props {
  f: Formulario<Borrador>;
  /** A scan chooses the article that goes inside. */
  conLector: boolean;
}

// biome-ignore format: one kind to a line
const FORMAS = [
  { valor: 'pack', titulo: 'Pack', funcion: 'packs', unidad: 'u', Campos: Pack },
  { valor: 'kit', titulo: 'Kit', funcion: 'fracciones_kits', unidad: 'u', Campos: Kit },
  { valor: 'rollo', titulo: 'Rollo', funcion: 'fracciones_kits', unidad: 'm', Campos: Rollo },
  { valor: 'suelto', titulo: 'Venta suelta', funcion: 'alimento_suelto', unidad: 'kg', Campos: Suelto },
] as const;

/**
 * Follows the rows of FORMAS, so fracciones_kits comes twice, for kit and for rollo. Campos uses
 * it to decide on the whole section.
 */
export const FUNCIONES_ESPECIALES: readonly Funcion[] = FORMAS.map((forma) => forma.funcion);

/** Products whose stock is counted elsewhere, or in a shape of its own. */
export function Especial({ f, conLector }: Props) {
  const { tiene } = useSesion();
  const { forma, unidad } = f.datos;
  const formas = FORMAS.filter(({ funcion }) => tiene(funcion));
  // Undefined for comun, which has no row, and for a shape whose function the business lacks; no
  // extra fields show then.
  const Campos = formas.find(({ valor }) => valor === forma)?.Campos;

  function elegir(nueva: Forma): void {
    // Choosing the current shape again must not wipe the contents already entered.
    if (nueva === forma) return;
    const habitual = formas.find(({ valor }) => valor === nueva)?.unidad ?? unidad;
    // Only the default unit u gives way to the usual one: from u, Rollo sets m, but a product in
    // kg stays in kg. Going back to comun finds no row and keeps the unit. The parts of a kit are
    // not cleared, so they are there on returning to Kit.
    f.cambiar({ forma: nueva, contenido: null, trae: null, unidad: unidad === 'u' ? habitual : unidad });
  }

  return (
    <>
      <Filtros<Forma>
        nombre="Presentación"
        valor={forma}
        alCambiar={elegir}
        opciones={[{ valor: 'comun', titulo: 'Común' }, ...formas]}
      />
      {Campos && <Campos f={f} conLector={conLector} />}
    </>
  );
}

function Pack({ f, conLector }: Props) {
  return (
    <Columnas>
      <Contenido
        f={f}
        conLector={conLector}
        label="Qué trae el pack"
        description="Al vender el pack baja el stock de esto."
      />
      <CampoNumero label="Cuántas unidades trae" required decimales={3} {...f.campo('trae')} />
    </Columnas>
  );
}

/**
 * The amount is measured in the unit of this product, the loose one, and not in that of the bag.
 */
function Suelto({ f, conLector }: Props) {
  return (
    <Columnas>
      <Contenido
        f={f}
        conLector={conLector}
        label="Qué bolsa se abre"
        description="Cada bolsa que abras pasa al stock del suelto."
      />
      <CampoCantidad label="Cuánto trae cada bolsa" required unidad={f.datos.unidad} {...f.campo('trae')} />
    </Columnas>
  );
}

/**
 * Keeps the id of the variant, which identifies the article, and its name, which is only there to
 * be shown. The props other than f go straight to the picker, conLector among them.
 */
function Contenido({ f, ...campo }: Props & { label: string; description: string }) {
  return (
    <ElegirArticulo
      required
      {...campo}
      elegido={f.datos.contenido?.nombre}
      alElegir={({ variante, nombre }) => f.cambiar({ contenido: { varianteId: variante.id, nombre } })}
      alQuitar={() => f.cambiar({ contenido: null })}
    />
  );
}

/**
 * Leaves conLector unused, since a roll has no article inside; Campos keeps the reader for codes
 * in this shape.
 */
function Rollo({ f }: Props) {
  const { unidad } = f.datos;
  return (
    <Columnas>
      <CampoCantidad label="Cuánto trae cada rollo" required unidad={unidad} {...f.campo('trae')} />
      <CampoCantidad
        label="Es un retazo con menos de"
        description="Te avisamos cuando al rollo empezado le quede menos."
        unidad={unidad}
        {...f.campo('retazoMinimo')}
      />
    </Columnas>
  );
}

/**
 * Rows come only from the picker, through conComponente, so Renglones gets no button to add a
 * blank one. In a row only the quantity can be edited.
 */
function Kit({ f, conLector }: Props) {
  const { kit } = f.datos;

  return (
    <>
      <ElegirArticulo
        label="Agregar al kit"
        description={
          kit.length > 0
            ? `Por separado saldría ${formatearDinero(sumarKit(kit, 'precioCentavos'))}.`
            : 'Al vender el kit baja el stock de cada parte.'
        }
        alElegir={(articulo, cuantos) => f.cambiar((actual) => conComponente(actual, articulo, cuantos))}
        conCantidad
        conLector={conLector}
      />
      {kit.length > 0 && (
        <Renglones {...f.campo('kit')}>
          {({ nombre, unidad, cantidad }, cambiar) => (
            <>
              <Text size="sm" flex={1}>
                {nombre}
              </Text>
              <CampoCantidad
                w="7rem"
                aria-label={`Cuánto lleva de ${nombre}`}
                unidad={unidad}
                valor={cantidad}
                alCambiar={(nueva) => cambiar({ cantidad: nueva })}
              />
            </>
          )}
        </Renglones>
      )}
    </>
  );
}
