/*
 * Home screen: a greeting, the day's figures, what is waiting to be attended to, and links to the
 * screens that have a key. Each part reads its own data, so one that is still loading doesn't hold
 * back the others. What is asked for and shown depends on the permissions in the session.
 */
import { Text, ThemeIcon } from '@mantine/core';
import { IconCircleCheck, IconPackage, IconShoppingCart } from '@tabler/icons-react';
import { Link, useLocation } from 'wouter';
import type { EstadoCaja } from '#servidor/lib/caja/caja.ts';
import type { ListaProductos } from '#servidor/lib/catalogo/productos/lista.ts';
import { enMayuscula, fechaLarga, formatearDinero } from '#shared/formato.ts';
import { useConsulta } from '@/api/consultas.ts';
import { Boton, Tecla } from '@/componentes/Boton.tsx';
import { Cifra } from '@/componentes/Cifras.tsx';
import { Cargado, Cargando, Falla, Vacio } from '@/componentes/Estados.tsx';
import { Columnas, Pagina, Tarjeta } from '@/componentes/Pagina.tsx';
import { cuando, formatearCuantos, nombreAmable } from '@/formato.ts';
import { iconoDe } from '@/marco/iconos.ts';
import { armarMenu } from '@/marco/menu.ts';
import { construidas } from '@/marco/pantallas.ts';
import { useSesion } from '@/sesion/sesion.ts';
import { useVentasDeHoy } from '@/venta/hoy.ts';
import clases from './Inicio.module.css';
import { usePendientes } from './pendientes.ts';

const UN_MINUTO = 60_000;

export default function Inicio() {
  const { usuario, puede } = useSesion();
  const [, ir] = useLocation();
  // Keeps the first word: "Ana Pérez" is greeted as "Ana".
  const [nombre] = nombreAmable(usuario.nombre).split(' ');
  return (
    <Pagina
      titulo={`Hola, ${nombre}`}
      subtitulo={enMayuscula(fechaLarga.format(new Date()))}
      acciones={
        puede('ventas') && (
          <Boton variant="filled" size="md" icono={IconShoppingCart} tecla="F1" onClick={() => ir('/vender')}>
            Vender
          </Boton>
        )
      }
    >
      <ElDia />
      <div className={clases.partes}>
        <Tarjeta titulo="Para atender">
          <ParaAtender />
        </Tarjeta>
        <Tarjeta titulo="A mano">
          <AMano />
        </Tarjeta>
      </div>
    </Pagina>
  );
}

function ElDia() {
  const { usuario, puede, tiene } = useSesion();
  const hoy = useVentasDeHoy(UN_MINUTO);
  // Without the permission the address is null and nothing is asked, so `caja` stays undefined and
  // its figure is left out, as it is while loading.
  const caja = useConsulta<EstadoCaja>(puede('caja') ? '/caja' : null, {}, { cada: UN_MINUTO }).data;
  // Whoever counts the drawer blind isn't told what was sold either.
  const conImportes = usuario.esDueno || puede('reportes') || !tiene('cierre_ciego');
  // The average is hidden along with the total, since multiplying it by the number of sales would
  // give the total away. `ventas > 0` avoids a division by zero on a day with no sales; 1,000,000
  // cents in 4 sales gives 250,000.
  return (
    <Cargado consulta={hoy}>
      {({ ventas, totalCentavos }) => (
        <Columnas minimo={10}>
          {conImportes && <Cifra titulo="Vendido hoy">{formatearDinero(totalCentavos)}</Cifra>}
          <Cifra
            titulo="Ventas de hoy"
            detalle={
              conImportes &&
              ventas > 0 &&
              `${formatearDinero(totalCentavos / ventas, { sinDecimales: true })} en promedio`
            }
          >
            {ventas}
          </Cifra>
          {caja && <LaCaja caja={caja.actual} />}
        </Columnas>
      )}
    </Cargado>
  );
}

/**
 * Three states: closed, open with the expected cash withheld, and open with its amount.
 */
function LaCaja({ caja }: { caja: EstadoCaja['actual'] }) {
  if (!caja)
    return (
      <Cifra titulo="Caja" detalle="Abrila con el cambio antes de vender">
        Cerrada
      </Cifra>
    );
  const detalle = `${cuando(caja.abierta)} · ${formatearCuantos(caja.ventas, 'venta')}`;
  // When the expected cash is to stay hidden, the title changes too, so that no amount is
  // announced and then missing.
  return caja.esperadoOculto ? (
    <Cifra titulo="Caja" detalle={detalle}>
      Abierta
    </Cifra>
  ) : (
    <Cifra titulo="Efectivo en la caja" detalle={detalle}>
      {formatearDinero(caja.efectivoEsperadoCentavos)}
    </Cifra>
  );
}

function ParaAtender() {
  const { puede, decir } = useSesion();
  const [, ir] = useLocation();
  const { pendientes, cargando, falla, reintentar } = usePendientes();
  // `total` is the one thing read from the answer, so a single row is enough.
  const catalogo = useConsulta<ListaProductos>(puede('productos', 'editar') ? '/productos' : null, {
    limite: 1,
  });

  // While loading, or without the permission, the total is undefined and not 0, so a full
  // catalogue never flashes this invitation. Anything pending also takes precedence over it.
  if (catalogo.data?.total === 0 && pendientes.length === 0) {
    return (
      <Vacio
        icono={IconPackage}
        titulo={decir('Empezá por tus {productos}')}
        texto="Con el nombre y el precio alcanza para vender."
      >
        <Boton variant="filled" tecla="F2" onClick={() => ir('/productos/nuevo')}>
          Cargar el primero
        </Boton>
      </Vacio>
    );
  }
  if (pendientes.length === 0 && !falla) {
    return cargando ? (
      <Cargando />
    ) : (
      <Vacio icono={IconCircleCheck} color="green" titulo="Todo al día" texto="No hay nada esperando." />
    );
  }
  return (
    <div>
      {pendientes.map(({ direccion, texto, cantidad, urgente }) => (
        <Link key={texto} href={direccion} className={clases.linea}>
          <ThemeIcon
            variant="light"
            color={urgente ? 'orange' : 'indigo'}
            w="2.75rem"
            fz="sm"
            fw={700}
            className="cifra"
          >
            {cantidad}
          </ThemeIcon>
          {texto}
        </Link>
      ))}
      {falla && <Falla error={falla} reintentar={reintentar} />}
    </div>
  );
}

function AMano() {
  const { usuario, pantallas } = useSesion();
  // The menu is built for this user first and then narrowed to the screens with a key, leaving out
  // the one already open.
  const conTecla = armarMenu(construidas(pantallas), usuario).filter((p) => p.tecla && p.id !== 'inicio');
  return (
    <div>
      {conTecla.map((p) => {
        // Capitalised because JSX would take a lowercase name for an HTML tag.
        const Icono = iconoDe(p);
        return (
          <Link key={p.id} href={`/${p.id}`} className={clases.linea}>
            <Icono size="1.25rem" stroke={1.75} aria-hidden />
            <Text span inherit flex={1}>
              {p.tituloVisible}
            </Text>
            <Tecla leida>{p.tecla ?? ''}</Tecla>
          </Link>
        );
      })}
    </div>
  );
}
