/*
 * Lists the people of the business, split into those who work there and those who left, and opens
 * a panel to add or edit one. The whole list is fetched once; the search and the active filter
 * then work on it in the browser. Which person is open is kept here, and the panel does the
 * saving.
 */
import { Badge } from '@mantine/core';
import { IconSearch } from '@tabler/icons-react';
import { useState } from 'react';
import type { Usuario } from '#servidor/lib/nucleo/usuarios.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { formatearFecha } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Persona } from './Persona.tsx';
import { modulosOfrecidos } from './permisos.ts';

export default function Usuarios() {
  const { usuario: yo, funciones, puede, decir } = useSesion();
  const consulta = useConsulta<Usuario[]>('/usuarios');
  const [buscado, setBuscado] = useState('');
  const [activos, setActivos] = useState(true);
  // Null is closed, 'nueva' is an empty panel, and a person is the row that was opened. That row
  // is a snapshot, so the panel looks it up again by id in the latest list, and falls back on the
  // snapshot if it isn't there.
  const [abierta, setAbierta] = useState<Usuario | 'nueva' | null>(null);

  // Undefined until the list has arrived, rather than a zero that would be untrue. It counts
  // everybody in that state, whatever is being searched for.
  const cuantos = (activo: boolean) => consulta.data?.filter((u) => u.activo === activo).length;
  // The line under each name. Owners are settled without looking at their permissions; for the
  // rest it names the modules they can at least see, without telling seeing from editing.
  const queUsa = ({ esDueno, permisos }: Usuario) => {
    // Goes by what the business offers, so a permission kept for a feature that is switched off
    // isn't mentioned.
    const suyos = modulosOfrecidos(funciones).filter(({ id }) => permisos[id]);
    return esDueno ? 'Puede hacer todo' : decir(suyos.map((m) => m.nombre).join(', ')) || 'Sin permisos';
  };
  return (
    <Pagina
      titulo="Usuarios"
      subtitulo="Cada persona entra con su PIN y hace sólo lo que le permitís."
      acciones={
        puede('usuarios', 'editar') && (
          <BotonNuevo onClick={() => setAbierta('nueva')}>Nueva persona</BotonNuevo>
        )
      }
    >
      <Lista<Usuario>
        nombre="Usuarios"
        consulta={consulta}
        filas={consulta.data?.filter((u) => u.activo === activos && coincide(buscado, u.nombre))}
        filtro={`${activos} ${buscado}`}
        clave={(u) => u.id}
        alAbrir={setAbierta}
        barra={
          <>
            <Buscador valor={buscado} alCambiar={setBuscado} ayuda="Buscar por nombre" />
            <Filtros
              nombre="Mostrar"
              valor={activos}
              alCambiar={setActivos}
              opciones={[
                { valor: true, titulo: 'Trabajan acá', cuantos: cuantos(true) },
                { valor: false, titulo: 'De baja', cuantos: cuantos(false) },
              ]}
            />
          </>
        }
        columnas={[
          {
            titulo: 'Persona',
            // Marks the row of whoever is logged in, compared by id because two people may share a
            // name.
            celda: (u) => (
              <Doble detalle={queUsa(u)}>
                {u.nombre}
                {u.id === yo.id && ' (vos)'}
              </Doble>
            ),
          },
          {
            titulo: 'Rol',
            ancho: 7,
            celda: (u) => (u.esDueno ? <Badge>Dueño</Badge> : <Badge color="gray">Empleado</Badge>),
          },
          {
            titulo: 'PIN',
            ancho: 8,
            // Provisional means that the person still has to replace the PIN.
            celda: (u) => (u.debeCambiarPin ? <Badge color="orange">Provisorio</Badge> : 'Propio'),
          },
          { titulo: 'Desde', ancho: 7.5, prescindible: true, celda: (u) => formatearFecha(u.creado) },
        ]}
        vacio={
          buscado ? (
            <Vacio
              icono={IconSearch}
              titulo="No hay nadie con ese nombre"
              texto="Fijate también entre las personas de baja."
            />
          ) : (
            <Vacio
              titulo="No diste de baja a nadie"
              texto="Quien deja de trabajar queda acá, por si vuelve."
            />
          )
        }
      />
      {abierta && (
        <Persona
          persona={
            abierta === 'nueva' ? undefined : (consulta.data?.find((u) => u.id === abierta.id) ?? abierta)
          }
          alCerrar={() => setAbierta(null)}
        />
      )}
    </Pagina>
  );
}
