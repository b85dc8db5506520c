/*
 * Edits the draft's price list, seller, note and ticket name in a form that works on its own copy
 * until it is saved. Saving closes the dialog, writes the plain fields to the draft at once, and
 * then queues the step that deals with the prices or the name. That order matters, as the queued
 * step comes after the new list is in the draft.
 */
import { NativeSelect, TextInput } from '@mantine/core';
import { NOMBRE_DE_CLIENTE_MAXIMO } from '#shared/limites.ts';
import { useConfigVentas } from '@/nucleo/comercio.ts';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { comoOpciones, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { ponerClienteDe, ponerPrecios } from '../mostrador/alDia.ts';
import { editar, enOrden } from '../mostrador/cola.ts';
import type { Cerrable } from '../mostrador/dialogo.ts';
import { borrador } from '../mostrador/estado.ts';
import { AvisoDePin } from './Autorizar.tsx';

/** What a sale says besides its lines: price list, seller, name on the ticket and note. */
export function DatosDeLaVenta({ alCerrar }: Cerrable) {
  const { usuario } = useSesion();
  const { listas = [], vendedores = [] } = useConfigVentas().data ?? {};
  // Read once per render without subscribing; the form holds what is being typed.
  const venta = borrador.leer();
  const f = useFormulario({
    lista: String(venta.listaId ?? ''),
    vendedor: String(venta.vendedorId ?? usuario.id),
    nombre: venta.nombre ?? '',
    notas: venta.notas ?? '',
  });
  // The main list has the value '', and Number('') is 0, which becomes null; '3' becomes 3.
  const listaId = Number(f.datos.lista) || null;
  const vendedorId = Number(f.datos.vendedor);

  function guardar(): void {
    alCerrar();
    // The signed-in user is stored as undefined rather than by id, and a blank note also as
    // undefined.
    editar((b) => ({
      ...b,
      listaId,
      vendedorId: vendedorId === usuario.id ? undefined : vendedorId,
      notas: f.datos.notas.trim() || undefined,
    }));
    // Undefined means that the name wasn't touched, so just the prices are set; a name that was
    // cleared arrives as '' and is passed on as null.
    const { nombre } = f.cambios;
    enOrden(() =>
      nombre === undefined ? ponerPrecios() : ponerClienteDe({ cliente: nombre.trim() || null }),
    );
  }

  return (
    <Dialogo titulo="Datos de la venta" alCerrar={alCerrar} enviar={{ texto: 'Guardar', hacer: guardar }}>
      <Columnas minimo={10}>
        {listas.length > 1 && (
          <NativeSelect
            label="Lista de precios"
            data={listas.map(({ id, nombre, principal }) => ({
              value: principal ? '' : String(id),
              label: nombre,
            }))}
            {...f.texto('lista')}
          />
        )}
        {vendedores.length > 1 && (
          <NativeSelect label="Quién vende" data={comoOpciones(vendedores)} {...f.texto('vendedor')} />
        )}
      </Columnas>
      {![null, venta.listaId, venta.cliente?.listaId].includes(listaId) && <AvisoDePin />}
      {!venta.cliente && (
        <TextInput label="Nombre en el ticket" maxLength={NOMBRE_DE_CLIENTE_MAXIMO} {...f.texto('nombre')} />
      )}
      <TextInput label="Nota" maxLength={300} {...f.texto('notas')} />
    </Dialogo>
  );
}
