/*
 * Draws the settings screen: a menu of sections and the content of the one named in the address.
 * The address alone records which section is open, so the links and the select merely navigate and
 * the next render works out the rest. SECCIONES is first put through the session, which drops what
 * it isn't offered and words the titles; the result is then grouped for both menus and searched
 * for the current id.
 */
import { NativeSelect, Text } from '@mantine/core';
import { IconLock } from '@tabler/icons-react';
import { Fragment } from 'react';
import { Link, Redirect, useLocation, useRoute } from 'wouter';
import { enMayuscula } from '#shared/formato.ts';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import clases from './Configuracion.module.css';
import { SECCIONES } from './secciones.ts';

const direccionDe = (seccion: string) => `/configuracion/${seccion}`;

export default function Configuracion() {
  const sesion = useSesion();
  const [, ir] = useLocation();
  const [, pedida] = useRoute('/configuracion/:id');
  // With no id there is nothing to look up. Replacing the history entry keeps Back from landing on
  // the bare address and being sent forward again. Hooks have to stay above this early return.
  if (!pedida) return <Redirect replace to={direccionDe('comercio')} />;

  // A section without seOfrece gives undefined, which ?? turns into true, so it is listed; an
  // explicit false still hides it.
  const secciones = SECCIONES.filter(({ seOfrece }) => seOfrece?.(sesion) ?? true).map((seccion) => ({
    ...seccion,
    titulo: enMayuscula(sesion.decir(seccion.titulo)),
  }));
  // The Set keeps first appearance, so groups follow the order of SECCIONES, and a group whose
  // sections were all filtered out gets no heading.
  const grupos = [...new Set(secciones.map(({ grupo }) => grupo))].map((grupo) => ({
    nombre: sesion.decir(grupo),
    suyas: secciones.filter((seccion) => seccion.grupo === grupo),
  }));
  // Searching the filtered list makes an unknown id and a section not offered to this session end
  // alike, in NoDisponible. The section element below is keyed by the id, so going to another one
  // mounts it afresh, with no state carried over.
  const actual = secciones.find(({ id }) => id === pedida.id);
  return (
    <Pagina
      titulo="Configuración"
      subtitulo={
        sesion.puede('configuracion', 'editar')
          ? 'Cada cambio se guarda solo.'
          : 'Podés mirar, pero no cambiar.'
      }
      acciones={
        <NativeSelect
          aria-label="Sección"
          className={clases.selector}
          value={actual?.id ?? ''}
          onChange={({ currentTarget }) => ir(direccionDe(currentTarget.value))}
        >
          {!actual && <option value="">Elegí una sección</option>}
          {grupos.map(({ nombre, suyas }) => (
            <optgroup key={nombre} label={nombre}>
              {suyas.map(({ id, titulo }) => (
                <option key={id} value={id}>
                  {titulo}
                </option>
              ))}
            </optgroup>
          ))}
        </NativeSelect>
      }
    >
      <div className={clases.configuracion}>
        <nav aria-label="Secciones" className={clases.secciones}>
          {grupos.map(({ nombre, suyas }) => (
            <Fragment key={nombre}>
              <Text size="xs" fw={600} c="dimmed">
                {nombre}
              </Text>
              {suyas.map(({ id, titulo, icono: Icono }) => (
                <Link key={id} href={direccionDe(id)} aria-current={id === actual?.id ? 'page' : undefined}>
                  <Icono size="1.125rem" aria-hidden />
                  {titulo}
                </Link>
              ))}
            </Fragment>
          ))}
        </nav>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls also when all its fields are read-only. */}
        <section key={pedida.id} aria-label={actual?.titulo} tabIndex={0} className={clases.contenido}>
          {actual ? <actual.Contenido /> : <NoDisponible />}
        </section>
      </div>
    </Pagina>
  );
}

function NoDisponible() {
  return (
    <Vacio
      icono={IconLock}
      color="gray"
      titulo="Esa sección no está disponible."
      texto="Es de una función que tu comercio no usa, o pide un permiso que no tenés."
    />
  );
}
