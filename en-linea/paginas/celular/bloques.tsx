/*
 * Draws the blocks of a sales summary on a phone, from the day's takings and open registers to
 * debts, stock and the week. Each exported block takes the props of one section of ResumenCelular
 * and passes its amounts through the shared formatters, so nothing is fetched or stored here.
 * Lists are first mapped to props of Dato and then drawn by Filas, which also tells how many were
 * left out. The two rankings reach Filas through PorPeriodo, which holds the only state here: the
 * chosen period.
 */
import { type ComponentProps, useState } from 'react';
import type { HoyYSemana, ResumenCelular } from '#shared/celular.ts';
import {
  cuando,
  diaYMes,
  enMayuscula,
  formatearCuantos,
  formatearDinero,
  formatearFecha,
  formatearImporte,
  formatearNumero,
  juntar,
} from '#shared/formato.ts';
import { formatearCantidad } from '#shared/productos.ts';
import { comparacionSemanal } from '#shared/semanal.ts';
import { decirSinCosto } from '#shared/ventas.ts';
import { Bloque, Dato, Insignia, Opciones, Vacio } from '../comun/piezas.tsx';

/**
 * One section of the summary with null and undefined taken off its type. A caller whose section
 * may be missing has to check that before it renders the block.
 */
type De<Nombre extends keyof ResumenCelular> = NonNullable<ResumenCelular[Nombre]>;

const ventasDe = (ventas: number) => formatearCuantos(ventas, 'venta');

/**
 * The average comes ready made, so a day without sales needs no guard against dividing by zero
 * here. The day's total goes to Comparacion wrapped in an object, because the week hands over its
 * sales in that same shape.
 */
export function Hoy({
  dia,
  ventas,
  totalCentavos,
  mediaCentavos,
  gananciaCentavos,
  sinCostoCentavos,
  anterior,
}: De<'hoy'> & { dia: string }) {
  return (
    <Bloque titulo={dia}>
      <p className="total">{formatearDinero(totalCentavos)}</p>
      <Comparacion vendido={{ totalCentavos }} anterior={anterior} />
      <Dato que="Ventas">{formatearNumero(ventas)}</Dato>
      <Dato que="Ticket promedio">{formatearDinero(mediaCentavos)}</Dato>
      <Dato que="Ganancia" detalle={decirSinCosto(sinCostoCentavos)}>
        {formatearDinero(gananciaCentavos)}
      </Dato>
      <Dato que="Una semana antes" detalle={`${ventasDe(anterior.ventas)} a la misma hora`}>
        {formatearDinero(anterior.totalCentavos)}
      </Dato>
    </Bloque>
  );
}

/**
 * Open registers come first, then the last close if there is one. The key joins name and opening
 * time, so two entries with one name stay apart as long as they were opened at different moments.
 */
export function Cajas({ abiertas, ultimoCierre }: De<'caja'>) {
  // Cash is compared with null and not by truthiness: a drawer with 0 centavos still gets its row,
  // and only an amount that wasn't given leaves it out.
  return (
    <Bloque titulo="Caja">
      {abiertas.length === 0 && <p>No hay ninguna caja abierta.</p>}
      {abiertas.map(({ nombre, usuario, desde, ventas, totalCentavos, efectivoCentavos }) => (
        <div key={nombre + desde} className="pila">
          <Dato que={<b>{nombre}</b>} detalle={`La abrió ${usuario}, ${cuando(desde).toLowerCase()}`} />
          <Dato que={ventasDe(ventas)}>{formatearDinero(totalCentavos)}</Dato>
          {efectivoCentavos !== null && (
            <Dato que="Efectivo en el cajón">{formatearDinero(efectivoCentavos)}</Dato>
          )}
        </div>
      ))}
      {ultimoCierre && (
        <>
          <Dato
            que={<b>Último cierre</b>}
            detalle={juntar(ultimoCierre.nombre, ultimoCierre.usuario, cuando(ultimoCierre.cerrada))}
          />
          <Diferencia centavos={ultimoCierre.diferenciaCentavos} />
        </>
      )}
    </Bloque>
  );
}

/**
 * Units of kind 'u' are written here as a plain number followed by "u."; the other units leave
 * their wording to formatearCantidad.
 */
export function MasVendidos({ dia, periodos }: { dia: string; periodos: De<'masVendidos'> }) {
  return (
    <PorPeriodo
      titulo="Lo más vendido"
      dia={dia}
      periodos={periodos}
      fila={({ nombre, cantidad, unidad, totalCentavos }) => ({
        que: nombre,
        detalle: unidad === 'u' ? `${formatearNumero(cantidad)} u.` : formatearCantidad(cantidad, unidad),
        children: formatearDinero(totalCentavos),
      })}
    />
  );
}

/**
 * Takes the same path as MasVendidos, with the number of sales as the detail under each name.
 */
export function Vendedores({ dia, periodos }: { dia: string; periodos: De<'vendedores'> }) {
  return (
    <PorPeriodo
      titulo="Por vendedor"
      dia={dia}
      periodos={periodos}
      fila={({ nombre, ventas, totalCentavos }) => ({
        que: nombre,
        detalle: ventasDe(ventas),
        children: formatearDinero(totalCentavos),
      })}
    />
  );
}

/**
 * Whether there is anything to refill is decided by `total`, not by the list, which may hold just
 * the first few. With 10 articles and a total of 12, Filas ends with "Y 2 más."
 */
export function Reponer({ total, articulos }: De<'reponer'>) {
  const filas = articulos.map(({ nombre, stock, minimo, unidad }) => ({
    que: nombre,
    detalle: `Mínimo: ${formatearCantidad(minimo, unidad)}`,
    children: `Hay ${formatearCantidad(stock, unidad)}`,
  }));
  return (
    <Bloque titulo="Para reponer">
      {total === 0 ? <p>No hay nada por debajo de su mínimo.</p> : <Filas filas={filas} total={total} />}
    </Bloque>
  );
}

/**
 * `clientes` counts all the debtors and goes to Filas as the total, while `deudores` may be a
 * shorter list. A debtor without a date passes the empty value on as the detail, so no sentence is
 * built around a missing date.
 */
export function Fiado({ clientes, totalCentavos, pasados, deudores }: De<'fiado'>) {
  const filas = deudores.map(({ nombre, saldoCentavos, desde }) => ({
    que: nombre,
    detalle: desde && `Desde el ${formatearFecha(desde)}`,
    children: formatearDinero(saldoCentavos),
  }));
  return (
    <Bloque titulo="Te deben">
      {clientes === 0 ? (
        <p>Nadie te debe nada.</p>
      ) : (
        <Dato que={<b>{formatearCuantos(clientes, 'cliente')}</b>}>{formatearDinero(totalCentavos)}</Dato>
      )}
      {pasados > 0 && (
        <Insignia texto={`${pasados} ${pasados === 1 ? 'pasó' : 'pasaron'} su tope`} tono="espera" />
      )}
      <Filas filas={filas} total={clientes} />
    </Bloque>
  );
}

/**
 * Parts of the week may be absent, and each drops out by itself: `masGanancia` falls back to an
 * empty list, `dejaron` and `reponer` are tested before use, and a null profit hides its row while
 * a profit of 0 shows.
 */
export function Semana({
  desde,
  hasta,
  vendido,
  anterior,
  masGanancia = [],
  dejaron,
  reponer,
  mensaje,
}: De<'semana'>) {
  // The average is hidden in a week without sales. The message arrives already written and is only
  // encoded for the link, since a raw "&" or "#" in it would cut the text short.
  return (
    <Bloque titulo={`Semana del ${diaYMes(desde)} al ${diaYMes(hasta)}`}>
      <Dato que={ventasDe(vendido.ventas)}>{formatearDinero(vendido.totalCentavos)}</Dato>
      <Comparacion vendido={vendido} anterior={anterior} />
      {vendido.ventas > 0 && <Dato que="Ticket promedio">{formatearDinero(vendido.mediaCentavos)}</Dato>}
      {vendido.gananciaCentavos !== null && (
        <Dato que="Ganancia" detalle={decirSinCosto(vendido.sinCostoCentavos)}>
          {formatearDinero(vendido.gananciaCentavos)}
        </Dato>
      )}
      <Dato que="La semana anterior" detalle={ventasDe(anterior.ventas)}>
        {formatearDinero(anterior.totalCentavos)}
      </Dato>
      <Filas
        titulo="Lo que más ganancia dejó"
        filas={masGanancia.map(({ nombre, gananciaCentavos }) => ({
          que: nombre,
          children: formatearDinero(gananciaCentavos),
        }))}
      />
      {dejaron && (
        <Filas
          titulo="Dejaron de comprar"
          ayuda={`Habían comprado dos veces o más en las cuatro semanas anteriores, y nada desde el ${diaYMes(desde)}.`}
          total={dejaron.total}
          filas={dejaron.clientes.map(({ nombre, ultima }) => ({
            que: nombre,
            detalle: `Última compra el ${formatearFecha(ultima)}`,
          }))}
        />
      )}
      {reponer && (
        <Filas
          titulo="Para reponer"
          total={reponer.total}
          filas={reponer.articulos.map(({ nombre, stock, unidad }) => ({
            que: nombre,
            children: `Hay ${formatearCantidad(stock, unidad)}`,
          }))}
        />
      )}
      <a className="boton" href={`https://wa.me/?text=${encodeURIComponent(mensaje)}`}>
        Mandar por WhatsApp
      </a>
    </Bloque>
  );
}

/**
 * A row is just the props of Dato, so the blocks can prepare their lists as data and leave the
 * drawing to Filas.
 */
type Fila = ComponentProps<typeof Dato>;

/** The first of `total`. */
interface PropsFilas {
  /**
   * Shown only when there are rows, so callers can pass it without checking for an empty list.
   */
  titulo?: string;
  ayuda?: string;
  filas: Fila[];
  /**
   * How many there are in all, when `filas` holds just the first. Left out, the rows are taken to
   * be the whole list.
   */
  total?: number;
}

/**
 * The default of `total` reads `filas`, so it has to come after it in the pattern. With 5 rows and
 * a total of 8 the last line says "Y 3 más."; without a total the difference is 0 and the line is
 * left out.
 */
function Filas({ titulo, ayuda, filas, total = filas.length }: PropsFilas) {
  return (
    <>
      {titulo && filas.length > 0 && <h3>{titulo}</h3>}
      {ayuda && filas.length > 0 && <small>{ayuda}</small>}
      {filas.map((fila, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a place in a ranking; two may have one name.
        <Dato key={i} {...fila} />
      ))}
      {total > filas.length && <small>Y {formatearNumero(total - filas.length)} más.</small>}
    </>
  );
}

/**
 * T is inferred from `periodos`, so each caller's `fila` gets its own kind of entry without a
 * cast. Both periods arrive together, and switching between them only picks the other list.
 */
function PorPeriodo<T>({
  titulo,
  dia,
  periodos,
  fila,
}: {
  titulo: string;
  dia: string;
  periodos: HoyYSemana<T>;
  /**
   * Handed straight to map, which also passes an index and the array: a function with an optional
   * second parameter would receive them.
   */
  fila: (una: T) => Fila;
}) {
  // The values are also the keys of `periodos`, so a new option needs a list under the same name.
  // A block that is mounted again starts at 'hoy'.
  const [periodo, setPeriodo] = useState<'hoy' | 'semana'>('hoy');
  return (
    <Bloque titulo={titulo}>
      <Opciones
        etiqueta="Período"
        opciones={[
          ['hoy', dia === 'Hoy' ? dia : 'Ese día'],
          ['semana', 'Últimos 7 días'],
        ]}
        elegidas={[periodo]}
        elegir={(otro) => setPeriodo(otro)}
      />
      {periodos[periodo].length === 0 ? (
        <Vacio>Sin ventas.</Vacio>
      ) : (
        <Filas filas={periodos[periodo].map(fila)} />
      )}
    </Bloque>
  );
}

/**
 * The parameter type is borrowed from comparacionSemanal, so a change there is checked here too.
 * When it returns nothing, no badge is drawn.
 */
function Comparacion(periodos: Parameters<typeof comparacionSemanal>[0]) {
  const comparacion = comparacionSemanal(periodos);
  if (!comparacion) return null;
  const { texto, cambio } = comparacion;
  // The tone follows the sign alone: a `cambio` of 12 is 'bien', -12 is 'espera' and 0 is
  // 'neutro'.
  return (
    <Insignia texto={enMayuscula(texto)} tono={cambio > 0 ? 'bien' : cambio < 0 ? 'espera' : 'neutro'} />
  );
}

/**
 * Null and 0 mean different things: the first is a close without a count, the second a count that
 * matched. Null has to be ruled out first, since `null < 0` is false and it would end up as
 * "Sobraron".
 */
function Diferencia({ centavos }: { centavos: number | null }) {
  if (centavos === null) return <Insignia texto="Se cerró sin contar" tono="neutro" />;
  if (centavos === 0) return <Insignia texto="Coincide justo" tono="bien" />;
  // A shortage of -1500 centavos gives "Faltaron" in the tone 'mal'; a surplus of 1500 gives
  // "Sobraron" in the milder 'espera'.
  return (
    <Insignia
      texto={`${centavos < 0 ? 'Faltaron' : 'Sobraron'} ${formatearImporte(centavos)}`}
      tono={centavos < 0 ? 'mal' : 'espera'}
    />
  );
}
