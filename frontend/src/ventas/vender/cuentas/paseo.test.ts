/*
 * Drives a ticket through thousands of random steps and checks after each one that nothing on it
 * belongs to another customer or was agreed with one. Numbers do the tracing: customers, their
 * papers and their products share small ids, and every person served has a number that goes into
 * whatever is typed for them. Changes to the current draft pass through `soltar`, and what that
 * takes off is kept so that a later step can undo it with `devolver`. `loAjeno` then works out
 * what the ticket may hold and names whatever doesn't fit.
 */
import { expect, test } from 'vitest';
import { eleccion } from '#pruebas/azar.ts';
import { sumarPor } from '#shared/tablas.ts';
import { dePedido } from '@/distribucion/pedidos/reglas.ts';
import { deLaAseguradora, deOrden } from '@/oficios/ordenes/reglas.ts';
import { deTurno, turnosDe } from '@/oficios/turnos/reglas.ts';
import { deSena } from '@/ventas/apartados/reglas.ts';
import { anticipoDeEncargo } from '@/ventas/encargos/reglas.ts';
import { dePresupuesto } from '@/ventas/presupuestos/reglas.ts';
import {
  agregar,
  type Borrador,
  borradorNuevo,
  type Comprador,
  conAnticipo,
  conCliente,
  conPapel,
  conPrecios,
  estaEmpezada,
  moverActual,
  quitarActual,
  sumarAlActual,
} from './borrador.ts';
import { devolver, soltar } from './lazos.ts';
import { dePrendas } from './renglones.ts';
import { sumasDe } from './sumas.ts';

/** A morning at the till, at random: nothing on a ticket is ever somebody else's, nor what somebody else agreed. */

const PRODUCTOS = [1, 2, 3, 4, 5, 6];
const MAYORISTA = 9;
/**
 * The two lists and the papers price one product differently, so a price from the wrong source
 * shows in the total. Product 3 costs 300,000 on the usual list, 210,000 on this one and 270,000
 * on a paper.
 */
const precioEn = (lista: number | null, id: number) => id * (lista === MAYORISTA ? 70_000 : 100_000);
const preciosDe = (lista: number | null) =>
  Object.fromEntries(PRODUCTOS.map((id) => [id, precioEn(lista, id)]));
/**
 * With no surcharges and no promotions, the total depends only on prices and discounts, which
 * `loAjeno` can work out by itself.
 */
const TARIFAS = { medios: [], cuotas: [], promociones: [] };

const CLIENTES: Comprador[] = ['Ana Paz', 'Beto Ruiz', 'Carla Sosa'].map((nombre, i) => ({
  id: i + 1,
  nombre,
  telefono: null,
  saldoCentavos: 0,
  topeCentavos: null,
  listaId: nombre === 'Carla Sosa' ? MAYORISTA : null,
  talle: null,
  notas: null,
  suMascota: { id: i + 1, nombre: `Mascota de ${nombre}` },
}));

const articulo = (id: number, cantidad = 1) => ({
  productoId: id,
  varianteId: id,
  nombre: `Artículo ${id}`,
  unidad: 'u' as const,
  cantidad,
});

/** It has the number of whoever made it, also once it is somebody else's. */
function turnoDelSalon(id: number, { id: clienteId, nombre }: Comprador, servicio: number, precio: number) {
  // The pet's number ends in its owner's: appointment 2 of customer 2 is for pet 2, appointment 12
  // for pet 12. The check takes it modulo 10 to find the owner.
  const turno = {
    clienteId,
    mascotaId: clienteId + (id > 10 ? 10 : 0),
    mascota: nombre,
    productoId: servicio,
  };
  return deTurno(
    { ...turno, id, precioCentavos: precio },
    { ...articulo(servicio), precioCentavos: precioEn(null, servicio) },
  );
}

/** Each customer has one paper of each kind. Its lines are numbered after it, and it takes a tenth off. */
function papelesDe(cliente: Comprador) {
  const { id, nombre } = cliente;
  const items = [id, id + 1].map((producto, i) => {
    const precioCentavos = producto * 90_000;
    const renglon = { ...articulo(producto, 4), id: id * 10 + i, precioCentavos, descuentoCentavos: 0 };
    return { ...renglon, totalCentavos: precioCentavos * 4, precioHoyCentavos: precioEn(null, producto) };
  });
  // For customer 1 that is 360,000 + 720,000 = 1,080,000, so 108,000 off. It comes to 9,000 times
  // the product's number for each unit, the figure that `loAjeno` counts with.
  const descuentoCentavos = sumarPor(items, (item) => item.totalCentavos) / 10;
  return {
    presupuesto: dePresupuesto({ id, numero: id, items, descuentoCentavos }),
    pedido: dePedido({
      id,
      numero: id,
      clienteId: id,
      items: items.map((item) => ({ ...item, bulto: null, entregada: null })),
      facturaSiempre: false,
      preventistaId: 100 + id,
    }),
    sena: deSena({
      id,
      cliente: nombre,
      pagadoCentavos: 50_000,
      items: items.map((item) => ({ ...item, foto: null })),
    }),
    orden: {
      renglones: deOrden({
        items: items.map((item) => ({ ...item, ordenItemId: item.id, controlaStock: false, stock: null })),
      }),
      anticipos: deLaAseguradora({
        aseguradora: { clienteId: 50, nombre: 'La Segura', importeCentavos: 70_000, franquiciaCentavos: 0 },
      }),
      campos: () => ({ ordenId: id }),
    },
    prueba: {
      renglones: dePrendas(
        'prueba',
        items.map((item) => ({ ...item, precioCentavos: item.precioHoyCentavos })),
      ),
    },
    turno: turnoDelSalon(id, cliente, id, id * 90_000),
    // Of their other pet.
    otroTurno: turnoDelSalon(id + 10, cliente, id, id * 90_000),
    encargo: {
      renglones: [],
      anticipos: [
        anticipoDeEncargo({
          id,
          cliente: nombre,
          descripcion: 'Canilla',
          productoId: id,
          senaDisponibleCentavos: 30_000,
        }),
      ],
    },
  };
}

type ClaseDePapel = keyof ReturnType<typeof papelesDe>;
/**
 * Typed by hand: the type refuses a wrong name but doesn't notice an absent one, so a new paper in
 * `papelesDe` is drawn only once it is listed here.
 */
const PAPELES: ClaseDePapel[] = [
  'presupuesto',
  'pedido',
  'sena',
  'orden',
  'prueba',
  'turno',
  'otroTurno',
  'encargo',
];

/** A ticket, and whose it is: everybody who comes to the counter has a number, which all that is typed for them bears. */
interface Ticket {
  venta: Borrador;
  persona: number;
  /** The deposits whose goods haven't come yet. */
  porVenir: readonly number[];
}

function pasear(semilla: number, pasos: number): void {
  const elegir = eleccion(semilla);
  const enEspera: Ticket[] = [];
  let personas = 0;
  const nuevo = (): Ticket => ({ venta: borradorNuevo(), persona: ++personas, porVenir: [] });
  let actual = nuevo();
  let quitado: { antes: Ticket; despues: Borrador } | undefined;

  function cambiar(cambio: (b: Borrador) => Borrador): void {
    const antes = actual;
    const { venta, sueltos } = soltar(antes.venta, cambio(antes.venta));
    const seVacio = antes.venta.renglones.length > 0 && venta.renglones.length === 0;
    // A ticket that ran out of lines with nothing paid passes to the next person, so a note or a
    // discount that outlives it bears the wrong number. Once there is a payment, `soltar` doesn't
    // start a new draft, and the person stays.
    actual = { ...antes, venta, persona: seVacio && venta.pagos.length === 0 ? ++personas : antes.persona };
    // Only the latest loss is kept. Emptying a ticket line by line can therefore undo no more than
    // the last removal.
    if (sueltos.length > 0 || venta.renglones.length < antes.venta.renglones.length)
      quitado = { antes, despues: venta };
  }
  function atenderAOtro(): void {
    actual = nuevo();
  }
  function dejarEnEspera(): void {
    // The copy shares no objects with the ticket that `quitado` may still hold, as `lazos.ts`
    // compares deposits and fields by identity.
    if (estaEmpezada(actual.venta)) enEspera.push(structuredClone(actual));
    atenderAOtro();
  }
  function ponerPrecios(): void {
    cambiar((b) => conPrecios(b, preciosDe(b.listaId)));
  }
  function ponerCliente(cliente: Comprador | undefined): void {
    // Another customer may bring another price list, so the lines are priced again right after the
    // change.
    cambiar((b) => conCliente(b, cliente));
    expect(actual.venta.cliente).toEqual(cliente);
    ponerPrecios();
  }
  function traer(cliente: Comprador, clase: ClaseDePapel): void {
    const { venta } = actual;
    const deOtro = venta.cliente !== undefined && venta.cliente.id !== cliente.id;
    const unoPorVenta = ['pedido', 'presupuesto', 'orden'].includes(clase);
    const yaTiene = unoPorVenta && venta.renglones.some((r) => r.origen?.tipo === clase);
    // A paper joins a started ticket only if that has the same customer or none, and no second
    // order, quote or work order goes on one. Otherwise the ticket waits and a new one is begun,
    // which is why `actual` is read again below.
    if (estaEmpezada(venta) && (deOtro || yaTiene)) dejarEnEspera();
    else if (!estaEmpezada(venta)) atenderAOtro();
    if (!actual.venta.cliente) ponerCliente(cliente);
    cambiar((b) => conPapel(b, papelesDe(cliente)[clase]));
    ponerPrecios();
    if (clase === 'encargo') actual = { ...actual, porVenir: [...actual.porVenir, cliente.id] };
  }

  // Steps are drawn by their place among these keys, so adding, removing or moving one changes the
  // walk that every seed takes.
  const PASOS: Readonly<Record<string, () => void>> = {
    agregar: () => {
      const id = elegir(PRODUCTOS);
      cambiar((b) => agregar(b, { ...articulo(id), listaCentavos: precioEn(b.listaId, id) }));
    },
    quitar: () => cambiar(quitarActual),
    vaciar: () => {
      while (actual.venta.renglones.length > 0) cambiar(quitarActual);
    },
    otroRenglon: () => cambiar((b) => moverActual(b, elegir([1, -1]))),
    uno: () => cambiar((b) => sumarAlActual(b, elegir([1, -1]))),
    escribir: () => {
      const { persona, venta } = actual;
      if (!estaEmpezada(venta)) return;
      // Person 250 leaves 2.5 percent, seller 1250 and "250" as note and site. Sellers from 1001
      // up can't be mistaken for those of the orders, 101 to 103.
      const escrito = {
        rebaja: { porcentaje: persona / 100 },
        vendedorId: 1000 + persona,
        notas: `${persona}`,
        obra: { nombre: `${persona}`, direccion: '' },
      };
      const campo = elegir(Object.keys(escrito));
      cambiar((b) => ({ ...b, ...Object.fromEntries(Object.entries(escrito).filter(([c]) => c === campo)) }));
    },
    cliente: () => ponerCliente(elegir([null, ...CLIENTES]) ?? undefined),
    traer: () => traer(elegir(CLIENTES), elegir(PAPELES)),
    usarUnVale: () => {
      const codigo = `${actual.persona}`;
      cambiar((b) => conAnticipo(b, { medio: 'vale', codigo, nombre: 'Vale', saldoCentavos: 20_000 }));
    },
    pagarUnaParte: () => {
      if (sumasDe(actual.venta, TARIFAS).faltaCentavos < 1000) return;
      cambiar((b) => ({ ...b, pagos: [...b.pagos, { medio: 'efectivo', importeCentavos: 1000 }] }));
    },
    cobrar: atenderAOtro,
    dejarEnEspera,
    retomar: () => {
      // Taken out before the current ticket is put in, so with nobody waiting the current one
      // stays, and otherwise whoever has waited longest comes back.
      const otro = enEspera.shift();
      if (!otro) return;
      dejarEnEspera();
      actual = otro;
      ponerPrecios();
    },
    recargar: () => {
      actual = structuredClone(actual);
      quitado = undefined;
    },
    entraOtraPersona: () => {
      quitado = undefined;
    },
    /** Another till used part of the deposit. */
    cambiaLaSena: () =>
      cambiar((b) =>
        b.anticipos.reduce((c, a) => conAnticipo(c, { ...a, saldoCentavos: a.saldoCentavos / 2 }), b),
      ),
    /** Somebody gave them another price list, or switched those off. */
    cambiaSuLista: () => {
      const { cliente } = actual.venta;
      if (cliente) ponerCliente({ ...cliente, listaId: elegir([null, MAYORISTA]) });
    },
    /** Another till gave the appointment to somebody else, or made it another service at another price. */
    cambiaElTurno: () => {
      const { turnos, cliente } = actual.venta;
      const id = turnosDe(actual.venta).at(elegir([0, 1]));
      const antes = turnos?.find((turno) => turno.id === id);
      const deQuien = elegir(CLIENTES);
      if (id === undefined) return;
      // The customer goes first: the appointment comes back below under its new owner, and would
      // otherwise land on the ticket of the one who lost it.
      if (antes && cliente?.id === antes.clienteId) ponerCliente(deQuien);
      const servicio = elegir(PRODUCTOS);
      cambiar((b) => conPapel(b, turnoDelSalon(id, deQuien, servicio, servicio * elegir([80_000, 95_000]))));
    },
    deshacer: () => {
      if (!quitado) return;
      const { antes, despues } = quitado;
      const vuelta = devolver(actual.venta, antes.venta, despues);
      // Cleared before the change below, which may record a loss of its own.
      quitado = undefined;
      if (!vuelta && antes.venta.id === despues.id) return;
      // The same sale gets its things back as one more change. Otherwise the old ticket returns
      // whole, with its person, and the current one waits.
      if (vuelta?.id === actual.venta.id) cambiar(() => vuelta);
      else {
        dejarEnEspera();
        actual = antes;
      }
      ponerPrecios();
    },
  };

  const hechos: string[] = [];
  for (let paso = 0; paso < pasos; paso++) {
    const nombre = elegir(Object.keys(PASOS));
    hechos.push(nombre);
    PASOS[nombre]?.();
    const { venta, porVenir } = actual;
    // Once the product is on the ticket its deposit hangs on that line, and has to leave if the
    // line does.
    actual = { ...actual, porVenir: porVenir.filter((id) => !tieneArticulo(venta, id)) };
    const ajeno = loAjeno(actual);
    if (ajeno.length > 0)
      expect.fail(`${ajeno.join(', ')}\n${hechos.slice(-12).join(' → ')}\n${JSON.stringify(actual.venta)}`);
  }
}

const tieneArticulo = ({ renglones }: Borrador, id: number | undefined) =>
  renglones.some((r) => r.productoId === id);

function loAjeno({ venta, persona, porVenir }: Ticket): string[] {
  const { renglones, cliente, anticipos, rebaja, vendedorId, notas, obra, listaId } = venta;
  const hay = (tipo: string) => renglones.some((r) => r.origen?.tipo === tipo);
  // An order's own seller is allowed only while a line of that order is there.
  const delPedido = hay('pedido') ? [100 + (cliente?.id ?? 0)] : [];
  const descuento = rebaja && 'porcentaje' in rebaja ? rebaja.porcentaje : 0;
  const bruto = sumarPor(renglones, ({ productoId, cantidad, origen }) => {
    if (!origen || origen.tipo === 'prueba') return precioEn(listaId, productoId) * cantidad;
    if (origen.tipo === 'turno')
      return (venta.turnos?.find(({ id }) => id === origen.itemId)?.precioCentavos ?? 0) * cantidad;
    // Only the four units quoted carry the tenth off. Five of product 2 come to 2 × (450,000 −
    // 36,000) = 828,000.
    const rebajados = origen.tipo === 'presupuesto' ? Math.min(cantidad, 4) : 0;
    return productoId * (90_000 * cantidad - 9000 * rebajados);
  });
  const { totalCentavos } = sumasDe(venta, TARIFAS);
  // Each entry is true when something is wrong. The deposit of an `encargo` uses `refId` as both
  // customer and product, since `papelesDe` gives them one number. The price may differ by 10
  // centavos, which leaves room for rounding.
  const deOtros = {
    'el descuento': descuento !== 0 && descuento !== persona / 100,
    'quien vende': ![undefined, 1000 + persona, ...delPedido].includes(vendedorId),
    'la nota': notas !== undefined && notas !== `${persona}`,
    'la obra': obra !== undefined && obra.nombre !== `${persona}`,
    'la orden': venta.ordenId !== undefined && !hay('orden'),
    'el turno': (venta.turnos ?? []).length !== turnosDe(venta).length,
    'la mascota': Boolean(venta.mascota) && (venta.mascota?.id ?? 0) % 10 !== cliente?.id,
    'la lista': listaId !== (cliente?.listaId ?? null),
    'el pedido': hay('pedido') && venta.pedido?.clienteId !== cliente?.id,
    'un vale': anticipos.some((a) => a.medio === 'vale' && a.codigo !== `${persona}`),
    'la parte del seguro': anticipos.some((a) => a.medio === 'cuenta') && !hay('orden'),
    'la seña de una reserva': anticipos.some((a) => a.medio === 'sena') && !hay('sena'),
    'la seña de un encargo': anticipos.some(
      ({ medio, refId }) =>
        medio === 'sena_encargo' &&
        ((cliente && cliente.id !== refId) ||
          !(porVenir.some((id) => id === refId) || tieneArticulo(venta, refId))),
    ),
    'el precio': Math.abs(totalCentavos - bruto * (1 - descuento / 100)) > 10,
  };
  return Object.entries(deOtros).flatMap(([que, es]) => (es ? que : []));
}

// The seed is in the test's name, and `pasear` keeps its state to itself, so one failing walk can
// be run alone.
test.each([1, 2, 3, 4, 5, 6, 7, 8])(
  'with seed %i, nothing on a ticket belongs to somebody else',
  (semilla) => {
    pasear(semilla, 4000);
  },
);
