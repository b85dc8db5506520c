/*
 * Shows one customer's loyalty points: the balance, what it can be redeemed for, the discounts
 * that apply and the list of movements, with a form to adjust the balance. The balance arrives
 * with the customer in the props, while movements, benefits and shop settings come from three
 * separate queries, so each part appears when its own data does. Benefits and settings are asked
 * for just when the session may sell; without them the movements are still listed and the texts
 * that depend on them stay out.
 */
import { Badge, Group } from '@mantine/core';
import { IconStar } from '@tabler/icons-react';
import { useState } from 'react';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { MovimientoPuntos } from '#servidor/lib/clientes/frecuentes.ts';
import { formatearDinero, formatearNumero } from '#shared/formato.ts';
import type { Beneficios } from '#shared/frecuentes.ts';
import { Ajuste } from '@/clientes/ficha/Ajuste.tsx';
import { Resumen } from '@/clientes/ficha/Resumen.tsx';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { cuando, formatearCuantos, formatearPorcentaje } from '@/nucleo/formato.ts';
import { type Sesion, useSesion } from '@/nucleo/sesion/sesion.ts';
import { useConfigFrecuentes } from './config.ts';

const COLUMNAS: readonly Columna<MovimientoPuntos>[] = [
  { titulo: 'Fecha', ancho: 9.5, celda: (m) => cuando(m.fecha) },
  { titulo: 'Movimiento', celda: (m) => <Doble detalle={m.usuario}>{m.detalle}</Doble> },
  {
    titulo: 'Puntos',
    ancho: 7,
    numero: true,
    // A gain gets an explicit plus, so 50 reads as +50; zero gets none, and the sign of a negative
    // is left to the formatter.
    celda: (m) => `${m.puntos > 0 ? '+' : ''}${formatearNumero(m.puntos)}`,
  },
];

/**
 * Needs both the shop's feature and the user's permission over customers; having one of them isn't
 * enough.
 */
export const vePuntos = ({ tiene, puede }: Sesion) => tiene('clientes_frecuentes') && puede('clientes');

export function Puntos({ cliente: { id, nombre, puntos } }: { cliente: Cliente }) {
  const { puede } = useSesion();
  const [ajustando, setAjustando] = useState(false);
  const movimientos = useConsulta<MovimientoPuntos[]>(`/clientes/${id}/puntos`);
  // A null path asks for nothing, so whoever may not sell gets undefined here, and both the
  // redemption text and the badges are skipped.
  const beneficios = useConsulta<Beneficios>(puede('ventas') ? `/clientes/${id}/beneficios` : null).data;
  const config = useConfigFrecuentes()?.puntos;
  // Compared with false on purpose: while the settings are unknown this stays false, so the screen
  // doesn't claim that points are off. Once true, its notice takes the place of the redemption
  // text even if benefits arrived.
  const apagados = config?.activo === false;
  return (
    <>
      <Resumen
        cifra={formatearCuantos(puntos, 'punto')}
        detalle={
          apagados
            ? 'Los puntos están apagados: las ventas no suman ni canjean.'
            : beneficios && decirCanje(beneficios)
        }
      >
        {puede('clientes', 'editar') && (
          <Boton size="xs" tecla="F7" onClick={() => setAjustando(true)}>
            Ajustar
          </Boton>
        )}
      </Resumen>
      {beneficios && <Descuentos {...beneficios} />}
      <Lista
        nombre="Movimientos de los puntos"
        columnas={COLUMNAS}
        consulta={movimientos}
        filas={movimientos.data}
        clave={(m) => m.id}
        vacio={
          <Vacio
            icono={IconStar}
            titulo="Todavía no sumó puntos"
            texto={
              config?.activo
                ? `Elegilo al vender: suma un punto cada ${formatearDinero(config.pesosPorPuntoCentavos)}.`
                : apagados && 'Se prenden en Configuración.'
            }
          />
        }
      />
      {ajustando && (
        <Ajuste
          titulo={`Ajustar los puntos de ${nombre}`}
          subtitulo={`Tiene ${formatearCuantos(puntos, 'punto')}.`}
          sumar="Sumarle"
          restar="Restarle"
          Campo={CampoNumero}
          ejemplo="Los que tenía en la tarjeta de papel"
          camino={`/clientes/${id}/puntos`}
          clave="puntos"
          decirDespues={(cambio) => `Queda con ${formatearCuantos(puntos + cambio, 'punto')}.`}
          alCerrar={() => setAjustando(false)}
        />
      )}
    </>
  );
}

function decirCanje({ puntos, canjesPosibles, valorCanjeCentavos, puntosParaCanje }: Beneficios): string {
  // With 3 possible redemptions of 50000 centavos each it announces 150000 centavos. With none,
  // and 80 points of the 100 needed, it says that 20 more earn a single redemption's value.
  return canjesPosibles > 0
    ? `Puede canjear ${formatearDinero(canjesPosibles * valorCanjeCentavos)} de descuento en su próxima compra.`
    : `Con ${formatearNumero(puntosParaCanje - puntos)} más canjea ${formatearDinero(valorCanjeCentavos)} de descuento.`;
}

function Descuentos({ cumpleanos, descuentoFijo }: Beneficios) {
  // Without either discount nothing is drawn, rather than an empty group.
  if (!cumpleanos && !descuentoFijo) return null;
  return (
    <Group gap="xs">
      {cumpleanos && (
        <Badge color="green">Hoy tiene {formatearPorcentaje(cumpleanos.porcentaje)} por su cumpleaños</Badge>
      )}
      {descuentoFijo && <Badge>Descuento fijo de {formatearPorcentaje(descuentoFijo.porcentaje)}</Badge>}
    </Group>
  );
}
