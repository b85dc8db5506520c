/*
 * Words a shift as titled sections of lines, with every amount already formatted as text, so that
 * the places that show it can't disagree. `seccionesDe` picks the sections and leaves out what a
 * blind count must not learn; `mensajeDeCierre` builds the message from those same sections plus
 * `lineasDeTurno`. The helpers put `false` where a line doesn't apply, and `seccion` filters it
 * out.
 */
import type { ResumenCaja } from '#servidor/lib/caja/resumenCaja.ts';
import { formatearDinero, formatearMoneda, type Moneda } from '#shared/formato.ts';
import { esClaveDe } from '#shared/tablas.ts';
import { BILLETES, type Conteo, NOMBRE_COBRO } from '#shared/ventas.ts';
import { nombreMedio } from '@/nucleo/comercio.ts';
import { formatearInstante } from '@/nucleo/formato.ts';
import { lista, redactar } from '@/nucleo/impresion/mensaje.ts';
import { diceCuentaCorriente } from '@/nucleo/sesion/sesion.ts';

/** A shift in words and figures: the same for the screen, the paper and the owner's message. */

interface Seccion {
  titulo: string;
  lineas: Linea[];
}

interface Linea {
  titulo: string;
  valor: string;
  /**
   * Marks the figures that matter most: they are bold in the message, and the only ones kept in a
   * section's short form.
   */
  fuerte?: boolean;
}

/** "Faltan $ 500,00" */
export function decirDiferencia(centavos: number, moneda?: Moneda): string {
  // The word carries the sign, so the amount is written without it: -50000 becomes 'Faltan' and
  // 500,00.
  if (centavos === 0) return 'Coincide justo';
  return `${centavos > 0 ? 'Sobran' : 'Faltan'} ${formatearMoneda(Math.abs(centavos), moneda)}`;
}

export const colorDiferencia = (centavos: number) =>
  centavos === 0 ? 'green' : centavos > 0 ? 'orange' : 'red';

/** A customer's account goes by the name that this business gives it. */
export function nombreCobro(tipo: string): string {
  // Has to come before the table, which would give 'fiado' its usual name. A type that the table
  // doesn't know ends up as 'Otros'.
  if (tipo === 'fiado' && diceCuentaCorriente()) return 'Pagos de cuenta corriente';
  return esClaveDe(NOMBRE_COBRO, tipo) ? NOMBRE_COBRO[tipo] : 'Otros';
}

/**
 * `aCiegas` leaves out what should be in the drawer, and every sum that would give it away: the total sold less the
 * cards is the cash, and so is the count less the difference.
 */
export function seccionesDe(caja: ResumenCaja, aCiegas: boolean): Seccion[] {
  const { dolares, porMedio } = caja;
  // Gives the pesos the same shape as `dolares`, so that `lineasDeCajon` serves both. The two
  // fields set here are the ones that the shift keeps under other names.
  const pesos: Cajon = {
    ...caja,
    cobradoCentavos: porMedio.efectivo ?? 0,
    esperadoCentavos: caja.efectivoEsperadoCentavos,
  };
  // By prefix, so that both 'efectivo' and 'efectivo_usd' are left out of a blind count.
  const medios = Object.entries(porMedio).filter(([medio]) => !(aCiegas && medio.startsWith('efectivo')));
  // A section left without lines disappears with its title. That is why no dollars, or a blind
  // count's other collections, can simply be passed as an empty list.
  return [
    seccion('Efectivo', lineasDeCajon(pesos, 'ARS', aCiegas)),
    seccion('Dólares', dolares ? lineasDeCajon(dolares, 'USD', aCiegas) : []),
    seccion('Ventas', [
      { titulo: 'Cobradas', valor: String(caja.ventas) },
      caja.anuladas > 0 && { titulo: 'Anuladas', valor: String(caja.anuladas) },
      !aCiegas && {
        titulo: 'Vendido',
        valor: formatearDinero(caja.totalVendidoCentavos),
        fuerte: true,
      },
    ]),
    seccion('Otros cobros', aCiegas ? [] : sumas(Object.entries(caja.cobrosPorTipo), nombreCobro)),
    seccion('Por medio de pago', sumas(medios, nombreMedio)),
    seccion('Billetes contados', lineasDeConteo(caja.conteo ?? {})),
  ].filter(({ lineas }) => lineas.length > 0);
}

const seccion = (titulo: string, lineas: readonly (Linea | false)[]): Seccion => ({
  titulo,
  lineas: lineas.filter((linea) => linea !== false),
});

/**
 * The dollar drawer's shape, plus what was left in it, which is optional because only the pesos
 * are sure to be given it here.
 */
type Cajon = NonNullable<ResumenCaja['dolares']> & { dejadoCentavos?: number | null };

function lineasDeCajon(cajon: Cajon, moneda: Moneda, aCiegas: boolean): (Linea | false)[] {
  const {
    ingresosCentavos,
    retirosCentavos,
    contadoCentavos: contado,
    diferenciaCentavos,
    dejadoCentavos: dejado,
  } = cajon;
  const linea = (titulo: string, centavos: number) => ({ titulo, valor: formatearMoneda(centavos, moneda) });
  // A null count means that nobody has counted yet: the expected amount is then the strong line,
  // and gives way to the difference afterwards. Expected 500000, counted 480000 and left 100000
  // read as 'Debía haber' 5.000,00, 'Contado' 4.800,00, 'Faltan' 200,00, 'Quedó en el cajón'
  // 1.000,00 and 'Se retiró' 3.800,00. In a blind count no difference is shown, so the count
  // itself is strong.
  return [
    linea('Al abrir', cajon.inicialCentavos),
    !aCiegas && linea('Cobrado', cajon.cobradoCentavos),
    ingresosCentavos > 0 && linea('Ingresos', ingresosCentavos),
    retirosCentavos > 0 && linea('Retiros y gastos', -retirosCentavos),
    !aCiegas && {
      ...linea(contado === null ? 'Debería haber' : 'Debía haber', cajon.esperadoCentavos),
      fuerte: contado === null,
    },
    contado !== null && { ...linea('Contado', contado), fuerte: aCiegas },
    !aCiegas &&
      diferenciaCentavos !== null && {
        ...linea(
          diferenciaCentavos === 0 ? 'Diferencia' : diferenciaCentavos > 0 ? 'Sobran' : 'Faltan',
          Math.abs(diferenciaCentavos),
        ),
        fuerte: true,
      },
    dejado != null && linea('Quedó en el cajón', dejado),
    dejado != null && contado !== null && linea('Se retiró', contado - dejado),
  ];
}

/**
 * Largest amount first. `toSorted` returns a new array, so the readonly one passed in stays as it
 * was.
 */
function sumas(partes: readonly [string, number][], nombrar: (clave: string) => string): Linea[] {
  return partes
    .toSorted(([, una], [, otra]) => otra - una)
    .map(([clave, centavos]) => ({ titulo: nombrar(clave), valor: formatearDinero(centavos) }));
}

export const nombreBillete = (pesos: number) => formatearDinero(pesos * 100, { sinDecimales: true });

function lineasDeConteo(conteo: Conteo): (Linea | false)[] {
  return [
    ...BILLETES.map((billete) => {
      // Notes are counted in pieces and valued in whole pesos, hence the 100: three of 1000 make
      // 300000 centavos. Coins come as an amount in centavos already and are not multiplied.
      const cuantos = conteo[billete] ?? 0;
      return (
        cuantos > 0 && {
          titulo: `${cuantos} × ${nombreBillete(billete)}`,
          valor: formatearDinero(cuantos * billete * 100),
        }
      );
    }),
    conteo.monedas ? { titulo: 'Monedas', valor: formatearDinero(conteo.monedas) } : false,
  ];
}

/** Who and when. */
export function lineasDeTurno({
  puesto,
  abierta,
  usuarioApertura,
  cerrada,
  usuarioCierre,
}: ResumenCaja): string[] {
  // `flatMap` drops the empty entries, so a shift without a `puesto`, or one still open, just has
  // fewer lines.
  return [
    puesto,
    `Abrió ${usuarioApertura}, ${formatearInstante(abierta)}`,
    cerrada && `Cerró ${usuarioCierre}, ${formatearInstante(cerrada)}`,
  ].flatMap((linea) => linea || []);
}

export function mensajeDeCierre(caja: ResumenCaja, aCiegas: boolean, comercio: string): string {
  // Asterisks and underscores are the message's own marks for emphasis, which is why they are
  // written into the text.
  const escribir = ({ titulo, valor, fuerte }: Linea) =>
    fuerte ? `*${titulo}: ${valor}*` : `${titulo}: ${valor}`;
  return redactar(
    [`*Cierre de caja · ${comercio}*`, ...lineasDeTurno(caja)],
    ...seccionesDe(caja, aCiegas).map(({ titulo, lineas }) => {
      // Goes to `lista` as a second, shorter version of the section: its title and strong lines
      // only. A section without strong lines, such as the payment methods, passes an empty list
      // instead of a lone title.
      const loPrincipal = lineas.filter((linea) => linea.fuerte);
      return lista(
        [`_${titulo}_`, ...lineas.map(escribir)],
        loPrincipal.length > 0 ? [`_${titulo}_`, ...loPrincipal.map(escribir)] : [],
      );
    }),
    [caja.notas && `Nota: ${caja.notas}`],
  );
}
