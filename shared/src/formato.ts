export const LOCALE = 'es-AR';

/** The text of a value from outside. Objects and lists have none: nobody is called "[object Object]". */
export function texto(valor: unknown): string {
  return typeof valor === 'string' ? valor : valor == null || typeof valor === 'object' ? '' : String(valor);
}

export function normalizarEspacios(valor: unknown): string {
  return texto(valor).replace(/\s+/g, ' ').trim();
}

/** For searching and comparing: no accents, lower case. */
export function normalizarBusqueda(valor: unknown): string {
  return texto(valor)
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase();
}

/** A phrase with its first letter in capitals: "El usuario". */
export function enMayuscula(frase: string): string {
  return frase.charAt(0).toUpperCase() + frase.slice(1);
}

/** "1 producto", "3 productos" */
export function cuantos(cantidad: number, que: string): string {
  return `${cantidad} ${segunCuantos(cantidad, que)}`;
}

/** The word alone: "producto", "productos"; "renglón", "renglones". */
export function segunCuantos(cantidad: number, que: string): string {
  return cantidad === 1 ? que : `${que.replace(/ón$/, 'one')}s`;
}

/** The parts that there are: "Mitre 120 · Centro". */
export function juntar(...partes: readonly (string | number | null | undefined | false)[]): string {
  return partes.filter(Boolean).join(' · ');
}

export function nombrePersona(valor: unknown): string {
  return normalizarEspacios(valor).toLocaleUpperCase(LOCALE);
}

// JavaScript rounds -0.4 to -0, which would show as "-$ 0,00"; adding 0 makes it 0.

export function aCentavos(pesos: number): number {
  return Math.round(pesos * 100) + 0;
}

export function aPesos(centavos: number): number {
  return centavos / 100 + 0;
}

/** Quantities keep 3 decimals. The epsilon lifts values such as 1.005, stored a hair below the half. */
export function redondear(valor: number, decimales = 3): number {
  const escala = 10 ** decimales;
  return Math.round((valor + Number.EPSILON) * escala) / escala + 0;
}

const dinero2 = new Intl.NumberFormat(LOCALE, { style: 'currency', currency: 'ARS' });
const dinero0 = new Intl.NumberFormat(LOCALE, {
  style: 'currency',
  currency: 'ARS',
  maximumFractionDigits: 0,
});
const numeros = new Map<number, Intl.NumberFormat>();

export function formatearDinero(centavos: number, { sinDecimales = false } = {}): string {
  // The platform puts a no-break space after the "$"; searches and exports need a plain one.
  return normalizarEspacios((sinDecimales ? dinero0 : dinero2).format(aPesos(centavos)));
}

/** "$ 1.235", where centavos would only be in the way. */
export function enPesos(centavos: number): string {
  return formatearDinero(centavos, { sinDecimales: true });
}

export type Moneda = 'ARS' | 'USD';

/** "$ 9,50", "US$ 9,50" */
export function formatearMoneda(
  centavos: number,
  moneda: Moneda = 'ARS',
  { sinDecimales = false } = {},
): string {
  const enPesos = formatearDinero(centavos, { sinDecimales });
  return moneda === 'USD' ? enPesos.replace('$', 'US$') : enPesos;
}

/** An amount inside a sentence that says by itself which way the money goes: without its sign. */
export function formatearImporte(centavos: number): string {
  return formatearDinero(Math.abs(centavos));
}

export function formatearNumero(valor: number, maxDecimales = 3): string {
  let formato = numeros.get(maxDecimales);
  if (!formato) {
    formato = new Intl.NumberFormat(LOCALE, { maximumFractionDigits: maxDecimales });
    numeros.set(maxDecimales, formato);
  }
  return formato.format(valor + 0);
}

/** "1 venta", "1.250 ventas". The service's own sentences have no thousands dots. */
export function formatearCuantos(cantidad: number, que: string): string {
  return `${formatearNumero(cantidad)} ${segunCuantos(cantidad, que)}`;
}

/** As a shop writes a price for its customers: "$ 1.500", and "$ 1.500,50" only when there are centavos. */
export function formatearPrecio(centavos: number): string {
  return formatearDinero(centavos, { sinDecimales: centavos % 100 === 0 });
}

/** 31/03/2026 */
export const fechaCorta = new Intl.DateTimeFormat(LOCALE, {
  day: '2-digit',
  month: '2-digit',
  year: 'numeric',
});
/** 09:05 */
export const hora = new Intl.DateTimeFormat(LOCALE, {
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
});
/** martes, 31 de marzo */
export const fechaLarga = new Intl.DateTimeFormat(LOCALE, { weekday: 'long', day: 'numeric', month: 'long' });

/** "31/03/2026" */
export function formatearFecha(instante: string): string {
  return fechaCorta.format(new Date(instante));
}

/** "31/03/2026 09:05", for paper. */
export function formatearInstante(instante: string): string {
  return `${formatearFecha(instante)} ${hora.format(new Date(instante))}`;
}

/** "Hoy 09:05", "Ayer 18:30", "31/03/2026 09:05" */
export function cuando(instante: string): string {
  const fecha = new Date(instante);
  const cercano = { [dentroDe(0)]: 'Hoy', [dentroDe(-1)]: 'Ayer' }[fechaLocalISO(fecha)];
  return cercano ? `${cercano} ${hora.format(fecha)}` : formatearInstante(instante);
}

/** The calendar day on this PC's clock: 2026-03-31. */
export function fechaLocalISO(instante: Date): string {
  const dos = (n: number) => String(n).padStart(2, '0');
  return `${instante.getFullYear()}-${dos(instante.getMonth() + 1)}-${dos(instante.getDate())}`;
}

/** The business day: the day in Argentina (UTC-3 all year), whatever this PC's clock is set to. */
export function diaArgentino(instante: Date): string {
  return new Date(instante.getTime() - 3 * 3_600_000).toISOString().slice(0, 10);
}

/** The first instant of a business day. */
export function inicioDia(dia: string): string {
  return `${dia}T03:00:00.000Z`;
}

/** The first instant of the next one. */
export function finDia(dia: string): string {
  return inicioDia(sumarDias(dia, 1));
}

/** The first instant of a calendar day on this PC's clock. */
export function inicioDiaLocal(dia: string): string {
  return new Date(`${dia}T00:00:00`).toISOString();
}

/** The calendar day that many days after another. */
export function sumarDias(dia: string, dias: number): string {
  return new Date(Date.parse(dia) + dias * 86_400_000).toISOString().slice(0, 10);
}

/** Negative when `hasta` comes first. Of an instant, only its first ten characters count. */
export function diasEntreFechas(desde: string, hasta: string): number {
  return (Date.parse(hasta.slice(0, 10)) - Date.parse(desde.slice(0, 10))) / 86_400_000;
}

/** The instant that many days ago, as the tables keep it. */
export function haceDias(dias: number): string {
  return new Date(Date.now() - dias * 86_400_000).toISOString();
}

/** The calendar day that many days from now. */
export function dentroDe(dias: number, desde = new Date()): string {
  return fechaLocalISO(new Date(desde.getTime() + dias * 86_400_000));
}

/** Whether the text is a day that exists: 2026-02-29 is none. */
export function esDia(valor: unknown): valor is string {
  if (typeof valor !== 'string' || !/^\d{4}-\d\d-\d\d$/.test(valor)) return false;
  const instante = new Date(`${valor}T00:00:00Z`);
  return !Number.isNaN(instante.getTime()) && instante.toISOString().startsWith(valor);
}

/** 31/03/2026 from 2026-03-31 */
export function formatearDia(dia: string): string {
  return dia.split('-').reverse().join('/');
}

/** 31/03 from 2026-03-31 */
export function diaYMes(dia: string): string {
  return formatearDia(dia).slice(0, 5);
}

/** A number as people type it: "$ 1.234,50", "1.234" (a thousand and something), "1.5". NaN when it is none. */
export function leerNumero(valor: unknown): number {
  // A value that is a number already has no thousands dots: 1.234 kilos must not become 1234.
  if (typeof valor === 'number') return Number.isFinite(valor) ? valor : Number.NaN;
  let escrito = texto(valor).replace(/[$\s]/g, '');
  // A dot after a comma can only be the decimal one: many programs write 1,234.56, and 1,234,567.
  if (/^-?\d{1,3}(,\d{3}(,\d{3})+|(,\d{3})+\.\d+)$/.test(escrito)) escrito = escrito.replaceAll(',', '');
  else if (/,.*\./.test(escrito)) return Number.NaN;
  else if (escrito.includes(',')) escrito = escrito.replaceAll('.', '').replace(',', '.');
  else if (/^-?\d{1,3}(\.\d{3})+$/.test(escrito)) escrito = escrito.replaceAll('.', '');
  return /^-?\d+(\.\d+)?$/.test(escrito) ? Number(escrito) : Number.NaN;
}

/** Money keeps its thousands dots. A measure has none, since a point typed into it is its comma. */
export function escribirNumero(numero: number, decimales: number, fijos: boolean): string {
  return numero.toLocaleString(LOCALE, {
    useGrouping: fijos,
    minimumFractionDigits: fijos && !Number.isInteger(numero) ? decimales : 0,
    maximumFractionDigits: Math.max(decimales, 3),
  });
}

/** 1.500, 1500,5 or 1500.5. With more decimals than there are, 1,500 may be either of two amounts, and is neither. */
export function leerCifra(escrito: string, decimales: number): number | null {
  const cifra = escrito.replace(/[.,]$/, '').replace(/^(-?)(?=[.,])/, '$10');
  const partes = /^-?(?:\d{1,3}(?:\.\d{3})+(?:,(\d+))?|\d+(?:[.,](\d+))?)$/.exec(cifra);
  return partes && (partes[1] ?? partes[2] ?? '').length <= decimales ? leerNumero(cifra) : null;
}

/** Nobody weighs thousands of kilos at a counter: in a measure or a rate, a lone point is the comma. */
export function conComaDecimal(escrito: string): string {
  return escrito.replace(/^([^.,]*)\.([^.,]*)$/, '$1,$2');
}

/** A number in which 0.500 is a half, and not five hundred. */
export function leerMedida(valor: unknown): number {
  return leerNumero(typeof valor === 'string' ? conComaDecimal(valor) : valor);
}

const PESOS_CUIT = [5, 4, 3, 2, 7, 6, 5, 4, 3, 2];

export function cuitValido(cuit: string): boolean {
  const digitos = soloDigitos(cuit);
  if (digitos.length !== 11) return false;
  const suma = PESOS_CUIT.reduce((total, peso, i) => total + peso * Number(digitos[i]), 0);
  const control = 11 - (suma % 11);
  // 11 stands for 0; where 10 comes out, CUITs exist that end in 9.
  const esperado = control === 11 ? 0 : control === 10 ? 9 : control;
  return Number(digitos[10]) === esperado;
}

/** 20-12345678-6. What doesn't have the 11 digits comes back as it was written. */
export function formatearCuit(cuit: string): string {
  const digitos = soloDigitos(cuit);
  if (digitos.length !== 11) return cuit;
  return `${digitos.slice(0, 2)}-${digitos.slice(2, 10)}-${digitos.slice(10)}`;
}

export function soloDigitos(valor: string): string {
  return valor.replace(/\D/g, '');
}
