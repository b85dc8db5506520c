import type { Rubro } from './rubros.ts';

/** What a version brings. A plain text concerns every business. */
export interface NotasDeVersion {
  version: string;
  /** The day of the release. */
  fecha: string;
  cosas: readonly (string | { texto: string; rubros: readonly Rubro[] })[];
}

/** The same, as one business reads it. */
export interface Novedad {
  version: string;
  fecha: string;
  cosas: string[];
}

/** Newest first. A note speaks to the owner: what changed, and where to find it. */
export const NOVEDADES: readonly NotasDeVersion[] = [
  {
    version: '0.1.0',
    fecha: '2026-12-26',
    cosas: [
      'Esta es la primera versión de Torvelo. Con F1 vendés desde cualquier pantalla, y con Ctrl+K buscás lo que sea.',
      'En Inicio ves cómo viene el día, cómo te fue la semana pasada y qué hay para atender. Cada aviso te lleva a su lista.',
      'En Reportes tenés las ventas de cualquier período, qué te deja más ganancia, las comisiones y el archivo para el contador.',
      'Todos los días, y cada vez que cerrás la caja, se hace sola una copia de tus datos. Elegí dónde se guarda en Configuración, Copias de seguridad.',
      {
        texto:
          'En Unidades llevás cada vehículo con sus gastos y sus papeles. La venta, en pesos o en dólares, va en Operaciones, de la reserva a la entrega.',
        rubros: ['rodados'],
      },
      {
        texto:
          'Cargá los pedidos en Pedidos y armá las hojas de ruta en Reparto. Tus preventistas y choferes pueden trabajar desde el celular.',
        rubros: ['distribuidora'],
      },
    ],
  },
];

/** Negative when `a` is older than `b`, positive when it is newer. */
export function compararVersiones(a: string, b: string): number {
  const [deA, deB] = [partesDe(a), partesDe(b)];
  for (let i = 0; i < Math.max(deA.length, deB.length); i++) {
    const diferencia = (deA[i] ?? 0) - (deB[i] ?? 0);
    if (diferencia !== 0) return diferencia;
  }
  return 0;
}

const partesDe = (version: string) => version.split(/[.-]/).map((parte) => Number(/^\d*/.exec(parte)?.[0]));

/** What came after the version whose notes were seen, up to the one that runs. A new installation has seen none. */
export function novedadesNuevas(
  vista: string | null | undefined,
  instalada: string,
  rubro: Rubro | null,
  todas = NOVEDADES,
): Novedad[] {
  if (!vista) return [];
  return todas
    .filter(
      ({ version }) => compararVersiones(version, vista) > 0 && compararVersiones(version, instalada) <= 0,
    )
    .map(({ version, fecha, cosas }) => ({
      version,
      fecha,
      cosas: cosas.flatMap((cosa) => {
        if (typeof cosa === 'string') return [cosa];
        return !rubro || cosa.rubros.includes(rubro) ? [cosa.texto] : [];
      }),
    }))
    .filter(({ cosas }) => cosas.length > 0);
}
