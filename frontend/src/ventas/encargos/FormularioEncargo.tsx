/*
 * Form for writing down a customer order or changing an existing one. The fields live in
 * useFormulario as Datos, and cuerpoDe turns them into the body to send: all of them for a new
 * order, only the changes for an existing one. A deposit can be entered only with a new order, and
 * it changes the button's text, rules out undoing and opens the cash drawer after saving.
 */
import { TextInput } from '@mantine/core';
import type { MedioCobro } from '#servidor/lib/caja/cobros.ts';
import type { Encargo } from '#servidor/lib/ventas/encargos.ts';
import { CampoMedio } from '@/caja/CampoMedio.tsx';
import { abrirCajonTras } from '@/caja/cajon.ts';
import type { Articulo } from '@/catalogo/articulos.ts';
import { CampoProveedorConAlta } from '@/catalogo/CamposCatalogo.tsx';
import { ElegirArticulo } from '@/catalogo/ElegirProducto.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { CampoDinero, CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { ANCHO_FICHA } from '@/nucleo/componentes/Ficha.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCantidad } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { CampoNotas } from '@/ventas/papeles/Campos.tsx';
import { CamposCliente, datosDe, NADIE, type Persona } from '@/ventas/papeles/CamposCliente.tsx';
import type { PropsNuevo } from '@/ventas/papeles/Redaccion.tsx';

/**
 * Fields that keep the types of the stored order. producto is only the name to show for
 * productoId, and cuerpoDe doesn't send it.
 */
type DelEncargo = 'descripcion' | 'cantidad' | 'productoId' | 'producto' | 'proveedorId' | 'llega' | 'notas';

interface Datos extends Pick<Encargo, DelEncargo> {
  persona: Persona;
  /** Of a new one only: a deposit grows by a collection of its own. */
  sena: number | null;
  medio: MedioCobro;
}

/**
 * medio starts as cash, so a deposit entered without touching that field is collected as cash.
 */
const VACIO: Datos = {
  persona: NADIE,
  descripcion: '',
  cantidad: null,
  productoId: null,
  producto: null,
  proveedorId: null,
  llega: null,
  notas: null,
  sena: null,
  medio: 'efectivo',
};

/**
 * Serves whole data and partial changes alike. A field that didn't change comes out undefined,
 * which JSON leaves out, whereas null is kept and tells the service that the field was emptied.
 * sena and medio are left to the caller, since only a new order sends them.
 */
const cuerpoDe = ({ persona, productoId, proveedorId, ...datos }: Partial<Datos>) => ({
  ...(persona && datosDe(persona)),
  descripcion: datos.descripcion,
  cantidad: datos.cantidad,
  producto_id: productoId,
  proveedor_id: proveedorId,
  llega: datos.llega,
  notas: datos.notas,
});

/** A new order, or a change to `encargo`. */
export function FormularioEncargo({
  encargo,
  alCrear,
  alCerrar,
}: PropsNuevo<Encargo> & { encargo?: Encargo }) {
  const { elige, decir } = useSesion();
  // An order stores its customer as two separate fields, cliente and telefono, while the form
  // edits them as one persona; cuerpoDe takes them apart again through datosDe.
  const f = useFormulario<Datos>(
    encargo
      ? { ...VACIO, ...encargo, persona: { nombre: encargo.cliente, telefono: encargo.telefono } }
      : VACIO,
    encargo,
  );
  const { sena, medio } = f.datos;

  const guardar = useAccion(
    (api) =>
      encargo
        ? api.patch<Encargo>(`/encargos/${encargo.id}`, cuerpoDe(f.cambios))
        : api.post<Encargo>('/encargos', { ...cuerpoDe(f.datos), sena_centavos: sena, medio }),
    {
      aviso: encargo ? 'Encargo guardado' : 'Encargo anotado',
      // The service keeps an order that took money.
      deshacer: !sena,
      enFormulario: true,
      alTerminar(guardado) {
        // Neither null nor 0 opens the drawer. It gets the means of payment because the deposit
        // may have been paid with something other than cash.
        if (sena) abrirCajonTras([medio]);
        alCrear(guardado);
      },
    },
  );

  // The chosen article always replaces the product, but respects what was already filled in: the
  // description changes only if it is empty and the supplier only if it is null. The quantity is
  // replaced when cuantos comes with a value other than 0, written in the product's unit.
  const elegir = ({ producto, nombre }: Articulo, cuantos?: number) =>
    f.cambiar(({ descripcion, proveedorId }) => ({
      ...(cuantos && { cantidad: formatearCantidad(cuantos, producto.unidad) }),
      productoId: producto.id,
      producto: producto.nombre,
      descripcion: descripcion || nombre,
      proveedorId: proveedorId ?? producto.proveedorId,
    }));

  return (
    <Panel
      titulo={encargo ? 'Cambiar el encargo' : 'Nuevo encargo'}
      ancho={ANCHO_FICHA}
      alCerrar={alCerrar}
      enviar={{ texto: sena ? 'Cobrar la seña y anotar' : encargo ? 'Guardar' : 'Anotar', ...guardar }}
    >
      <Columnas>
        <CamposCliente {...f.campo('persona')} />
      </Columnas>
      <TextInput
        label="Qué encargó"
        required
        placeholder="Canilla monocomando para cocina, como la de la foto"
        maxLength={300}
        {...f.texto('descripcion')}
      />
      <Columnas>
        <TextInput label="Cuánto" placeholder="2 cajas, 10 m" maxLength={40} {...f.texto('cantidad')} />
        <CampoFecha porVenir label="Cuándo llega" {...f.campo('llega')} />
      </Columnas>
      {elige('productos') && (
        <Columnas>
          <ElegirArticulo
            conCantidad
            conLector
            label={decir('Si es uno de tus {productos}')}
            elegido={f.datos.producto ?? undefined}
            alElegir={elegir}
            alQuitar={() => f.cambiar({ productoId: null, producto: null })}
          />
          <CampoProveedorConAlta ninguno="Todavía no sé" {...f.campo('proveedorId')} />
        </Columnas>
      )}
      {!encargo && <CampoDinero label="Seña" placeholder="Si deja" maw="14rem" {...f.campo('sena')} />}
      {sena ? <CampoMedio conCheque {...f.campo('medio')} /> : null}
      <CampoNotas
        maxLength={500}
        description={!encargo && 'Las fotos se agregan después de anotarlo.'}
        {...f.texto('notas')}
      />
    </Panel>
  );
}
