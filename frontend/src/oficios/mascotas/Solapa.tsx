/*
 * The pets in a customer's card: how many there are, the list, and the dialogs to add one or open
 * one. The list comes from the pets query while the count comes from the customer, so the two can
 * be briefly apart. Adding takes an active customer and permission to edit.
 */
import { IconPaw } from '@tabler/icons-react';
import { useState } from 'react';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { Resumen } from '@/clientes/ficha/Resumen.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { MASCOTA, PROXIMA_DOSIS } from './columnas.tsx';
import { useMascotasDe } from './datos.ts';
import { FichaMascota } from './FichaMascota.tsx';
import { FormularioMascota } from './FormularioMascota.tsx';

export default function SusMascotas({ cliente }: { cliente: Cliente }) {
  const { puede, tiene } = useSesion();
  const consulta = useMascotasDe(cliente.id);
  // One state for both dialogs, so they can't be open at once: a number is the pet whose card is
  // shown, 'nueva' is the form, and undefined is neither.
  const [abierta, abrir] = useState<number | 'nueva'>();
  const cerrar = () => abrir(undefined);
  return (
    <>
      <Resumen cifra={formatearCuantos(cliente.mascotas.length, 'mascota')} detalle={null}>
        {cliente.activo && puede('clientes', 'editar') && (
          <Boton size="xs" tecla="F7" onClick={() => abrir('nueva')}>
            Agregar
          </Boton>
        )}
      </Resumen>
      <Lista
        nombre="Sus mascotas"
        consulta={consulta}
        filas={consulta.data}
        clave={(m) => m.id}
        columnas={[MASCOTA, tiene('recordatorios_sanitarios') && PROXIMA_DOSIS]}
        alAbrir={(m) => abrir(m.id)}
        vacio={<Vacio icono={IconPaw} titulo="No tiene mascotas anotadas" />}
      />
      {abierta === 'nueva' && <FormularioMascota de={cliente} alCerrar={cerrar} />}
      {typeof abierta === 'number' && <FichaMascota id={abierta} clienteId={cliente.id} alCerrar={cerrar} />}
    </>
  );
}
