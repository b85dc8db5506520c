/*
 * Shows what a customer usually buys, their orders and their quotes, all from a single request.
 * Each list goes through Seccion, which vanishes when it has no rows, and each row through
 * Renglon, which gives the three lists the same layout. The notice of an empty history needs all
 * three to be empty. Whether a title gets an address depends on the screens the session can open.
 */
import { Group, Text, Title } from '@mantine/core';
import { IconShoppingBag } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { HistorialCliente } from '#servidor/lib/clientes/historialCliente.ts';
import { formatearDinero } from '#shared/formato.ts';
import { ESTADOS_ENCARGO, estadoDePresupuesto } from '#shared/papeles.ts';
import { direccion } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Cargado, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { formatearCantidad, formatearCuantos, formatearFecha, haceCuanto } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import clases from './Ficha.module.css';

/**
 * The title of an order joins quantity and description and skips whichever is missing: 2 and
 * "Torta" give "2 × Torta", and without a quantity it is just "Torta".
 */
export function Historial({ cliente }: { cliente: Cliente }) {
  const { abre } = useSesion();
  const consulta = useConsulta<HistorialCliente>(`/clientes/${cliente.id}/historial`);
  // With access, en('productos', 7) gives /productos/7 and en('ventas') gives /ventas; without it,
  // both give undefined. An id of 0 would count as no id.
  const en = (pantalla: string, id?: number) =>
    abre(pantalla) ? `/${pantalla}${id ? `/${id}` : ''}` : undefined;
  // Serves as both the permission and the address of the link to the sales. That link also asks
  // for cliente.compras above 0, a count that comes from the record and not from this history, so
  // it can appear next to the empty notice when the purchases are older than a year. It searches
  // by the customer's name, not by id.
  const ventas = en('ventas');
  return (
    <Cargado consulta={consulta}>
      {({ masComprados, encargos, presupuestos }) => (
        <>
          {masComprados.length + encargos.length + presupuestos.length === 0 && (
            <Vacio
              icono={IconShoppingBag}
              titulo="No tiene compras en el último año"
              texto="Elegilo al vender y acá vas a ver lo que suele llevar."
            />
          )}
          <Seccion titulo="Lo que más compró en el último año">
            {masComprados.map((p) => (
              <Renglon
                key={p.productoId}
                titulo={p.nombre}
                destino={en('productos', p.productoId)}
                cuando={haceCuanto(p.ultima)}
              >
                {formatearCantidad(p.cantidad, p.unidad)} en {formatearCuantos(p.veces, 'compra')}
              </Renglon>
            ))}
          </Seccion>
          {ventas && cliente.compras > 0 && (
            <Enlace fz="sm" a={direccion(ventas, { q: cliente.nombre })}>
              Ver sus compras una por una
            </Enlace>
          )}
          <Seccion titulo="Encargos">
            {encargos.map((e) => (
              <Renglon
                key={e.id}
                titulo={[e.cantidad, e.descripcion].filter(Boolean).join(' × ')}
                destino={en('encargos', e.id)}
                cuando={formatearFecha(e.creado)}
              >
                <Insignia estado={ESTADOS_ENCARGO[e.estado].visible} />
              </Renglon>
            ))}
          </Seccion>
          <Seccion titulo="Presupuestos">
            {presupuestos.map((p) => (
              <Renglon
                key={p.id}
                titulo={`N.º ${p.numero} por ${formatearDinero(p.totalCentavos)}`}
                destino={en('presupuestos', p.id)}
                cuando={formatearFecha(p.fecha)}
              >
                <Insignia estado={estadoDePresupuesto(p)} />
              </Renglon>
            ))}
          </Seccion>
        </>
      )}
    </Cargado>
  );
}

function Seccion({ titulo, children }: { titulo: string; children: readonly ReactNode[] }) {
  // The heading depends on the length of children, so they have to come as an array, as map
  // returns them. Mapping an empty list gives [], and then neither the heading nor the section is
  // drawn.
  if (children.length === 0) return null;
  return (
    <section>
      <Title order={3}>{titulo}</Title>
      {children}
    </section>
  );
}

interface PropsRenglon {
  titulo: string;
  /**
   * Undefined when the user can't open that screen; the title is still shown, with no address to
   * go to.
   */
  destino: string | undefined;
  /**
   * Comes already written: time elapsed for products, a date for orders and quotes.
   */
  cuando: string;
  children: ReactNode;
}

/**
 * The title takes the room left over and the last column has a fixed width, so the dates line up
 * from one row to the next.
 */
function Renglon({ titulo, destino, cuando, children }: PropsRenglon) {
  return (
    <Group wrap="nowrap" className={clases.renglon}>
      <Text inherit flex={1}>
        <Enlace a={destino} c="inherit" underline="hover">
          {titulo}
        </Enlace>
      </Text>
      <span className="cifra">{children}</span>
      <Text inherit c="dimmed" w="6.5rem" ta="right">
        {cuando}
      </Text>
    </Group>
  );
}
