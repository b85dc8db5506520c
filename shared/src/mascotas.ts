/**
 * Label tables for pets and their reminders, whose keys give the types, and a reader that takes
 * how long a bag lasts from a product's free-form attributes.
 */
export const ESPECIES = { perro: 'Perro', gato: 'Gato', otro: 'Otro' } as const;
export type Especie = keyof typeof ESPECIES;

export const SEXOS = { macho: 'Macho', hembra: 'Hembra' } as const;
export type Sexo = keyof typeof SEXOS;

/** `dias`: from one dose to the next. */
export const TIPOS_RECORDATORIO = {
  antiparasitario_externo: { nombre: 'Antiparasitario externo (pulgas y garrapatas)', dias: 30 },
  antiparasitario_interno: { nombre: 'Antiparasitario interno', dias: 90 },
  vacuna: { nombre: 'Vacuna', dias: 365 },
  otro: { nombre: 'Otro', dias: 30 },
} as const;
export type TipoRecordatorio = keyof typeof TIPOS_RECORDATORIO;

export const MASCOTAS_POR_LISTA = 500;

export const DIAS_DE_UNA_BOLSA = 30;

/** How many days one bag lasts, as its product's attributes say: "45 días". */
export function diasQueDura({ Dura, dura }: Readonly<Record<string, unknown>>): number | undefined {
  const escrito = Dura ?? dura;
  if (typeof escrito !== 'string' && typeof escrito !== 'number') return undefined;
  // Dropping all but the digits turns "45 días" into 45 and "30 a 45" into 3045, which the range
  // below rejects. Text without digits becomes 0 and is rejected too.
  const dias = Number(String(escrito).replace(/\D/g, ''));
  return dias > 0 && dias < 400 ? dias : undefined;
}
