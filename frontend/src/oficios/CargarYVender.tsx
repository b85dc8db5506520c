/*
 * Offers two ways out of an empty list: load a new product of that kind, or go to the counter and
 * sell one. Loading opens the product form in place, and a product saved there is handed on to the
 * sale by its id. The load button depends on the permission to edit products.
 */
import { Group } from '@mantine/core';
import { type ComponentProps, useState } from 'react';
import { useLocation } from 'wouter';
import { CargarProducto } from '@/catalogo/CargarProducto.tsx';
import { llevarAVender } from '@/nucleo/alMostrador.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { AlMostrador } from '@/ventas/papeles/enFicha.tsx';

interface Props extends Pick<ComponentProps<typeof CargarProducto>, 'inicial'> {
  /** "Cargar un abono" */
  cargar: string;
  /** "Vender uno" */
  vender: string;
}

/** What fills a list of things of one kind that were sold, while it is empty. */
export function CargarYVender({ cargar, vender, inicial }: Props) {
  const [, ir] = useLocation();
  const { puede } = useSesion();
  const [cargando, setCargando] = useState(false);
  return (
    <>
      <Group gap="xs" justify="center">
        {puede('productos', 'editar') && (
          <Boton tecla="F2" onClick={() => setCargando(true)}>
            {cargar}
          </Boton>
        )}
        <AlMostrador onClick={() => ir('/vender')}>{vender}</AlMostrador>
      </Group>
      {cargando && (
        <CargarProducto
          inicial={inicial}
          desde={{
            aviso: 'Cuando lo guardes pasa a la caja, para venderlo.',
            // Just the id and a quantity of 1 go along; the rest of the saved product is left out.
            alCargar: ({ id }) => llevarAVender([{ productoId: id, cantidad: 1 }]),
            alCerrar: () => setCargando(false),
          }}
        />
      )}
    </>
  );
}
