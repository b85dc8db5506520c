/*
 * Adds a supplier or changes one in the same dialog. Whether `proveedor` was given decides the
 * title, the starting values and the request: a PATCH with the form's changes, or a POST with all
 * its data. Either answer carries an id, which is handed to whoever opened the dialog.
 */
import { TextInput } from '@mantine/core';
import type { Proveedor } from '#servidor/lib/compras/proveedores.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { CampoCelular } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';

interface Props {
  /** Without it, a new one. */
  proveedor?: Proveedor;
  /**
   * Only the starting name of a new one; when there is a `proveedor` its own name is used.
   */
  nombre?: string;
  alGuardar?(id: number): void;
  alCerrar(): void;
}

/**
 * What a new supplier may lack. The name is added apart, as it can come from the caller.
 */
const NUEVO = { codigo: null, cuit: null, telefono: null, contacto: null, notas: null };

export function FormularioProveedor({ proveedor, nombre = '', alGuardar, alCerrar }: Props) {
  const f = useFormulario<Omit<Proveedor, 'id'>>(proveedor ?? { ...NUEVO, nombre }, proveedor);
  const guardar = useAccion(
    (api) =>
      proveedor
        ? api.patch<{ id: number }>(`/proveedores/${proveedor.id}`, f.cambios)
        : api.post<{ id: number }>('/proveedores', f.datos),
    {
      aviso: `Guardaste ${f.datos.nombre.trim()}`,
      deshacer: true,
      enFormulario: true,
      // Closes first, so that `alGuardar` has the last word: `ElegirProveedor` moves the focus
      // there, to where the work goes on.
      alTerminar({ id }) {
        alCerrar();
        alGuardar?.(id);
      },
    },
  );
  return (
    <Dialogo
      titulo={proveedor ? `Cambiar ${proveedor.nombre}` : 'Nuevo proveedor'}
      ancho={34}
      enviar={{ texto: 'Guardar', ...guardar }}
      alCerrar={alCerrar}
    >
      <TextInput label="Nombre" required maxLength={60} {...f.texto('nombre')} />
      <Columnas>
        <CampoCelular label="Teléfono" maxLength={40} {...f.texto('telefono')} />
        <TextInput label="Contacto" placeholder="Quién te atiende" maxLength={80} {...f.texto('contacto')} />
        <TextInput label="CUIT" inputMode="numeric" placeholder="30-71234567-1" {...f.texto('cuit')} />
        <TextInput label="Número" placeholder="Se asigna solo" maxLength={20} {...f.texto('codigo')} />
      </Columnas>
      <TextInput label="Notas" placeholder="Pasa los martes" maxLength={500} {...f.texto('notas')} />
    </Dialogo>
  );
}
