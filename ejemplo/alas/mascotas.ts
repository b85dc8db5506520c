/*
 * Gives the shop's clients pets, and from these makes health reminders and repeat sales of food.
 * The pets are recorded once during preparation; the daily events then read them and their
 * reminders from the database. A notice and the visit or purchase that follows it happen on
 * separate passes. Sales made elsewhere can also be tied to a pet through `enLaVenta`.
 */
import { columna, dato, filas, sql } from '#servidor/db/sql.ts';
import { idDe } from '#servidor/lib/nucleo/entrada.ts';
import { guardarMascota } from '#servidor/lib/oficios/mascotas/mascotas.ts';
import { avisoRecompra } from '#servidor/lib/oficios/mascotas/recompra.ts';
import {
  aplicarRecordatorio,
  avisoRecordatorio,
  crearRecordatorio,
  recordatoriosProximos,
} from '#servidor/lib/oficios/mascotas/recordatorios.ts';
import { dentroDe } from '#shared/formato.ts';
import { TIPOS_RECORDATORIO } from '#shared/mascotas.ts';
import type { Ala } from '../ala.ts';
import { quienPuede, type Tienda } from '../tienda.ts';
import { cotizar, leerPrecio, registrar } from '../venta.ts';

export const MASCOTAS: Ala = {
  preparar(t) {
    if (!t.funciones.has('mascotas')) return;
    for (const { id } of t.clientes) {
      // One client in five has no pet, three have one and one has two.
      const cuantas = t.azar.elegir([0, 1, 1, 1, 2]);
      // Starting no later than the second to last name leaves room for two, and neighbours in the
      // list give a household two different names.
      const primera = t.azar.entre(0, NOMBRES.length - 2);
      for (const nombre of NOMBRES.slice(primera, primera + cuantas)) anotarMascota(t, id, nombre);
    }
  },
  sucesos: [
    { hacer: seguirLasDosis, porDia: 1, si: 'recordatorios_sanitarios' },
    { hacer: venderLasBolsasDelDia, porDia: 1, si: 'aviso_recompra' },
  ],
  // An empty object leaves the sale as it is, so a pet already chosen isn't replaced.
  enLaVenta({ db, funciones }, { clienteId, mascotaId }) {
    if (!funciones.has('mascotas') || mascotaId) return {};
    return {
      mascotaId: dato(db, sql`SELECT id FROM mascotas WHERE cliente_id = ${idDe(clienteId)} AND activo = 1`),
    };
  },
};

// biome-ignore format: a list of names
const NOMBRES = [
  'Toby', 'Luna', 'Simón', 'Mora', 'Rocco', 'Lola', 'Milo', 'Kira', 'Pancho', 'Olivia', 'Tango', 'Nina', 'Felipe',
  'Frida', 'Chicho', 'Uma', 'Coco', 'Pampa', 'Benito', 'Negrita', 'Ñoqui', 'Canela', 'Apolo', 'Juana',
];

/**
 * `kilos` is a typical weight that `anotarMascota` varies. Mestizo appears twice, which makes it
 * twice as likely as any other breed.
 */
const RAZAS = [
  { especie: 'perro', raza: 'Mestizo', kilos: 16 },
  { especie: 'perro', raza: 'Mestizo', kilos: 9 },
  { especie: 'perro', raza: 'Caniche', kilos: 5 },
  { especie: 'perro', raza: 'Labrador', kilos: 30 },
  { especie: 'perro', raza: 'Salchicha', kilos: 7 },
  { especie: 'perro', raza: 'Border collie', kilos: 19 },
  { especie: 'gato', raza: 'Común europeo', kilos: 4.5 },
  { especie: 'gato', raza: 'Siamés', kilos: 4 },
];

const DOSIS = [
  { tipo: 'antiparasitario_externo', nombre: 'Pipeta' },
  { tipo: 'antiparasitario_interno', nombre: null },
  { tipo: 'vacuna', nombre: 'Antirrábica' },
] as const;

function anotarMascota({ db, azar, dueno }: Tienda, clienteId: number, nombre: string): void {
  // `kilos` is split off because the record takes `pesoKg` instead, shifted by a tenth of the
  // draw: 30 kilos with a draw of 0.5 become 31.5.
  const { kilos, ...raza } = azar.elegir(RAZAS);
  const ficha = {
    ...raza,
    clienteId,
    nombre,
    sexo: nombre.endsWith('a') ? 'hembra' : 'macho',
    nacimiento: dentroDe(-azar.entre(370, 4000)),
    pesoKg: kilos * (1 + 0.1 * azar.campana()),
    notas: azar.pasa(0.1) ? azar.elegir(['Alergia al pollo', 'Le tiene miedo al secador']) : null,
  };
  const mascotaId = guardarMascota(db, null, ficha, dueno.id).id;
  for (const dosis of DOSIS.filter(() => azar.pasa(0.4))) {
    // The dose dates back at least a day and at most the `dias` of its type, so reminders start
    // spread over the whole interval.
    const aplicada = dentroDe(-azar.entre(1, TIPOS_RECORDATORIO[dosis.tipo].dias));
    crearRecordatorio(db, { ...dosis, mascotaId, aplicada }, dueno.id);
  }
}

/** People are told a little before, and come within a few days. */
function seguirLasDosis(t: Tienda): void {
  // `avisado` is as it was when the list was read, so a dose is announced in one pass and given in
  // a later one, once its date has come. Each pass acts on four in ten, which spreads the visits
  // over several days.
  for (const { id, avisado, proxima } of recordatoriosProximos(t.db, 2)) {
    if (!t.azar.pasa(0.4)) continue;
    if (!avisado) avisoRecordatorio(t.db, id);
    else if (proxima <= dentroDe(0)) aplicarRecordatorio(t.db, id, {}, quienPuede(t, 'clientes').id);
  }
}

/** Each household keeps to one food and one rhythm, both told by its number. */
function venderLasBolsasDelDia(t: Tienda): void {
  const { db, azar } = t;
  const hogares = filas<{ clienteId: number; especie: string }>(
    db,
    sql`SELECT cliente_id AS clienteId, MAX(especie) AS especie FROM mascotas GROUP BY cliente_id`,
  );
  // Whole days since 1970, so the rhythm needs no stored state.
  const hoy = Date.parse(dentroDe(0)) / 86_400_000;
  for (const { clienteId, especie } of hogares) {
    const cada = 21 + (clienteId % 20);
    // Days left in a cycle of 21 to 40. Client 5 has a cycle of 26: on day 20000, 20035 % 26 is 15
    // and 10 days are left; on day 20009 one is left, and on day 20010 none. The client's number
    // also shifts the start, so households don't all buy together.
    const faltan = cada - 1 - ((hoy + clienteId * 7) % cada);
    if (faltan > 1) continue;
    const bolsas = columna<number>(
      db,
      sql`SELECT v.id FROM variantes v JOIN productos p ON p.id = v.producto_id
          WHERE p.activo = 1 AND p.unidad = 'u' AND p.nombre LIKE ${`Alimento ${especie} % kg`} ORDER BY v.id`,
    );
    // The same client gets the same bag while the list stays the same. With no bags the remainder
    // is NaN, the lookup gives undefined and the household is skipped.
    const varianteId = bolsas[clienteId % bolsas.length];
    if (varianteId === undefined) continue;
    const items = [{ varianteId, cantidad: 1 }];
    // The purchase falls on the last day of the cycle, and the notice, six times in ten, on the
    // day before.
    if (faltan === 0) {
      const pagos = [
        { medio: azar.elegir(['debito', 'transferencia', 'qr']), importeCentavos: cotizar(t, items) },
      ];
      registrar(t, quienPuede(t, 'ventas'), { items, clienteId, pagos });
    } else if (azar.pasa(0.6)) avisoRecompra(db, clienteId, leerPrecio(db, varianteId).productoId);
  }
}
