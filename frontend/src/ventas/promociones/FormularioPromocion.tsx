/*
 * Creates or changes a promotion in a panel. The fields edit one Borrador held in f, which Regla
 * and Productos receive to draw the rule's numbers and the article list, and Explicacion redraws
 * its example from the same data. Saving posts a new promotion whole, while a change is laid over
 * a copy read again from the server. The choice of type is offered just for a new promotion;
 * switching it loads that type's initial values and sets each article's quantity back to 1.
 */
import { Group, Text, TextInput } from '@mantine/core';
import { useRef } from 'react';
import type { ResumenProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { dentroDe } from '#shared/formato.ts';
import { type ProductoEnPromo, type Promocion, TIPOS_PROMOCION } from '#shared/promociones.ts';
import { ElegirProducto } from '@/catalogo/ElegirProducto.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { QuitarFila } from '@/nucleo/componentes/Boton.tsx';
import { CampoDinero, CampoFecha, CampoNumero, CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { type Formulario, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Explicacion } from './Explicacion.tsx';
import { type Borrador, conProducto, nombreSugerido } from './promocion.ts';
import { TIPOS } from './tipos.ts';

/**
 * The rule's numbers come from TIPOS, as they do when the type is switched, so both paths start
 * alike. Null dates mean from now and until paused.
 */
const NUEVA: Borrador = {
  tipo: 'nxm',
  ...TIPOS.nxm.inicial,
  nombre: '',
  desde: null,
  hasta: null,
  activa: true,
  productos: [],
};

interface Props {
  promo?: Promocion;
  todas: readonly Promocion[];
  alCerrar(): void;
}

/**
 * The last day starts from the later of the first day and today: the two are sorted as text and
 * the second is taken. A missing first day counts as '', which sorts first and leaves today.
 */
export function FormularioPromocion({ promo, todas, alCerrar }: Props) {
  const { decir } = useSesion();
  const f = useFormulario<Borrador>(promo ?? NUEVA, promo);
  const sugerido = nombreSugerido(f.datos);
  const guardar = useAccion(
    async (api) => {
      // A name of blanks counts as none and gives way to the suggested one, which is also the
      // placeholder.
      const nombre = f.datos.nombre.trim() || sugerido;
      if (!promo) return api.post<Promocion>('/promociones', { ...f.datos, nombre });
      // Read again because the promotion may have changed since the form opened, for example
      // paused from elsewhere; sending the old copy would undo that. If it is no longer in the
      // list, the copy the form opened with is used.
      const actual = (await api.get<Promocion[]>('/promociones')).find((p) => p.id === promo.id) ?? promo;
      // Edited fields win over the fresh ones. The name is replaced just when it was touched, so
      // otherwise the server's value stays; a cleared one becomes the suggestion.
      return api.put<Promocion>(`/promociones/${promo.id}`, {
        ...actual,
        ...f.cambios,
        ...('nombre' in f.cambios && { nombre }),
      });
    },
    {
      aviso: ({ bajoCosto }) =>
        `Promoción guardada${bajoCosto.length > 0 ? '. Ojo: vende por debajo del costo' : ''}`,
      // A new one can only be paused.
      deshacer: promo !== undefined,
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );
  return (
    <Panel
      titulo={promo ? 'Cambiar la promoción' : 'Nueva promoción'}
      ancho={40}
      alCerrar={alCerrar}
      enviar={{ texto: 'Guardar', ...guardar }}
    >
      <Eleccion
        ayuda={decir(TIPOS[f.datos.tipo].explicacion)}
        titulo="Tipo de promoción"
        ofrece={!promo}
        opciones={TIPOS_PROMOCION.map((valor) => ({
          valor,
          titulo: TIPOS[valor].titulo,
          detalle: TIPOS[valor].como,
        }))}
        valor={f.datos.tipo}
        alCambiar={(tipo) =>
          f.cambiar({
            tipo,
            ...TIPOS[tipo].inicial,
            productos: f.datos.productos.map((p) => ({ ...p, cantidad: 1 })),
          })
        }
      />

      <Columnas>
        <Regla f={f} />
      </Columnas>
      <Productos f={f} />
      <Explicacion promo={f.datos} todas={todas} />
      <TextInput
        label="Nombre"
        description="Es lo que sale en el ticket."
        placeholder={sugerido}
        maxLength={60}
        {...f.texto('nombre')}
      />
      <Columnas>
        <CampoFecha porVenir label="Primer día" description="Vacío: desde ahora." {...f.campo('desde')} />
        <CampoFecha
          desde={[f.datos.desde ?? '', dentroDe(0)].sort()[1]}
          label="Último día"
          description="Vacío: hasta que la pauses."
          {...f.campo('hasta')}
        />
      </Columnas>
    </Panel>
  );
}

/**
 * Types share fields under different labels: lleva serves nxm and cantidad, and precioCentavos
 * serves cantidad and combo.
 */
function Regla({ f }: { f: Formulario<Borrador> }) {
  switch (f.datos.tipo) {
    case 'nxm':
      return (
        <>
          <CampoNumero label="Lleva" {...f.campo('lleva')} />
          <CampoNumero label="Paga" {...f.campo('paga')} />
        </>
      );
    case 'segunda':
      return <CampoPorcentaje label="Descuento en la segunda" decimales={1} {...f.campo('porcentaje')} />;
    case 'cantidad':
      return (
        <>
          <CampoNumero label="Desde cuántas unidades" {...f.campo('lleva')} />
          <CampoDinero label="Precio de cada una" {...f.campo('precioCentavos')} />
        </>
      );
    case 'combo':
      return <CampoDinero label="Precio del combo" {...f.campo('precioCentavos')} />;
  }
}

function Productos({ f }: { f: Formulario<Borrador> }) {
  const { decir } = useSesion();
  const { productos } = f.datos;
  const esCombo = f.datos.tipo === 'combo';
  const buscador = useRef<HTMLInputElement>(null);
  // Finds the row by object identity, so cual must come from the current productos. An emptied
  // quantity is stored as 0 and shown as blank until the field loses focus, when it becomes 1.
  const poner = (cual: ProductoEnPromo, cantidad: number) =>
    f.cambiar({ productos: productos.map((p) => (p === cual ? { ...p, cantidad } : p)) });

  function agregar(producto: ResumenProducto, _buscado: string, cantidad = 1): void {
    const { id, nombre, precioCentavos, costoCentavos, unidad } = producto;
    // Builds on the state handed in rather than this render's, so articles scanned in quick
    // succession don't overwrite each other.
    f.cambiar((antes) =>
      conProducto(antes, { productoId: id, nombre, precioCentavos, costoCentavos, cantidad }),
    );
    // The article has been added by now; the notice doesn't hold it back.
    if (unidad !== 'u')
      avisar(`${nombre} se vende suelto`, { detalle: 'La promoción vale sólo para cantidades enteras.' });
  }

  function quitar(cual: ProductoEnPromo): void {
    f.cambiar({ productos: productos.filter((otro) => otro !== cual) });
    // The pressed button disappears with its row, so focus goes back to the search box for the
    // next article.
    buscador.current?.focus();
  }

  return (
    <div>
      <ElegirProducto
        conCantidad={esCombo}
        conLector
        ref={buscador}
        label={decir('{Productos}')}
        required={f.datos.productos.length === 0}
        placeholder="Buscalos por nombre o pasalos por el lector"
        alElegir={agregar}
      />
      {productos.map((p) => (
        <Group key={p.productoId} gap="xs" wrap="nowrap" mt="0.375rem" fz="sm">
          {esCombo && (
            <CampoNumero
              size="xs"
              w="3.5rem"
              aria-label={`Unidades de ${p.nombre}`}
              placeholder="1"
              valor={p.cantidad || null}
              alCambiar={(cantidad) => poner(p, cantidad ?? 0)}
              onBlur={({ currentTarget }) => currentTarget.value === '' && poner(p, 1)}
            />
          )}
          <Text inherit flex={1}>
            {p.nombre}
          </Text>
          <Dinero centavos={p.precioCentavos} c="dimmed" />
          <QuitarFila titulo={`Quitar ${p.nombre}`} onClick={() => quitar(p)} />
        </Group>
      ))}
    </div>
  );
}
