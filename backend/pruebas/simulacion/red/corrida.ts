/** A day of a shop with two registers, on lines, clocks and PCs that fail at random, the same way for every seed. */

import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { leerConfig } from '#en-linea/src/config.ts';
import { iniciarServicio } from '#en-linea/src/servicio.ts';
import type { VentaEnEspera } from '#servidor/lib/ventas/mostrador.ts';
import { crearServidor } from '#servidor/servidor.ts';
import { eleccion } from '../../azar.ts';
import { enClaro, type Falla, pierde, repite, SIN_APURO } from '../../linea.ts';
import { cambiarReloj } from '../../reloj.ts';
import { segunPeso, type Uno, unaDeCada } from '../elegir.ts';
import { DESASTRES } from './desastres.ts';
import {
  ARTICULOS,
  abrirLocal,
  type Caja,
  cobrar,
  descartar,
  type Encender,
  exigir,
  type Local,
  rechazadas,
  revisar,
  vender,
} from './local.ts';
import { cerrarElDia, copiaInfiel, exigirOrden, ventasPerdidas } from './siempre.ts';

/**
 * Milliseconds, as are the `desfase` values of registers and main PC that are built from it.
 */
const MINUTO = 60_000;
const DIA = 24 * 60 * MINUTO;

/** What is wrong with a register just now. */
interface Averias {
  falla: Falla;
  /** How far its clock is off. */
  desfase: number;
}

/**
 * What a step gets to work with. `averias` and `reloj` are the same objects at every step, so what
 * one step changes in them still holds in later ones.
 */
export interface Momento extends Local {
  caja: Caja;
  averias: Averias;
  /** How far the main PC's clock is off. */
  reloj: { desfase: number };
  uno: Uno;
  numero: number;
}

/**
 * The three differ in whether `pasar` is called: `noLlega` fails without calling it, so the
 * request goes no further, while `pasaYMiente` lets it be carried out and then drops the real
 * answer for a made-up 200.
 */
const anda: Falla = ({ pasar }) => pasar();
const noLlega: Falla = () => Promise.reject(new Error('El pedido se perdió'));
const pasaYMiente: Falla = (paso) => paso.pasar().then(() => enClaro(200, { ok: true })(paso));

export interface Paso {
  nombre: string;
  peso: number;
  /** Otherwise at a register. */
  enLaPrincipal?: true;
  hacer(m: Momento): Promise<unknown>;
}

/**
 * A weight is a share of the draw: the main PC is turned off with weight 1 and on with 12, so it
 * seldom stays off for long. Adding, moving or reweighing a step changes what a known seed does.
 */
const PASOS: readonly Paso[] = [
  {
    nombre: 'vender',
    peso: 30,
    hacer: ({ caja, uno, numero }) =>
      vender(caja, uno, `v${numero}`, uno(['efectivo', 'credito', 'cuenta', 'usado', 'usado'])),
  },
  {
    nombre: 'mandar otra vez una venta',
    peso: 10,
    async hacer({ caja, uno }) {
      // Sends the same record, with its id and data, through `cobrar` a second time. A Map keeps
      // insertion order, so `slice(-4)` leaves the four that were added last.
      const ultimos = [...caja.cobros.values()].filter(({ estado }) =>
        ['confirmada', 'en duda'].includes(estado),
      );
      if (ultimos.length > 0) await cobrar(caja, uno(ultimos.slice(-4)));
    },
  },
  { nombre: 'revisar la conexión', peso: 22, hacer: ({ caja }) => revisar(caja) },
  { nombre: 'cortar la línea', peso: 3, hacer: ({ caja }) => caja.linea.cortar() },
  {
    nombre: 'averiar la línea',
    peso: 7,
    async hacer({ averias, uno }) {
      const falla = uno([pierde, pierde, noLlega, repite, pasaYMiente, enClaro(201)]);
      // The kind of fault is drawn once, but whether it strikes is drawn again for each request,
      // one time in two. It lasts until `arreglar` puts `anda` back.
      averias.falla = (paso) => (unaDeCada(uno, 2) ? falla : anda)(paso);
    },
  },
  {
    nombre: 'desajustar el reloj',
    peso: 1,
    async hacer({ averias, uno }) {
      // From three minutes up to 600,000, which is some 416 days either way. The shared clock
      // takes it over when the next request on this line ends, or at this register's next turn.
      averias.desfase = uno([-3, 3, -7, 90, -600_000, 600_000]) * MINUTO;
    },
  },
  { nombre: 'arreglar la línea y el reloj', peso: 10, hacer: ({ caja, averias }) => arreglar(caja, averias) },
  {
    nombre: 'comparar su copia con la principal',
    peso: 3,
    async hacer(m) {
      await arreglar(m.caja, m.averias);
      if (m.principal.encendida) exigirOrden(await copiaInfiel(m, m.caja));
    },
  },
  {
    nombre: 'reiniciar una caja',
    peso: 1,
    hacer: ({ caja: { pc } }) => pc.apagar().then(() => pc.encender()),
  },
  {
    nombre: 'apagar la principal',
    peso: 1,
    enLaPrincipal: true,
    hacer: ({ principal }) => principal.apagar(),
  },
  {
    nombre: 'prender la principal',
    peso: 12,
    enLaPrincipal: true,
    hacer: ({ principal }) => principal.encender(),
  },
  {
    nombre: 'cambiar la fecha de la principal',
    peso: 1,
    enLaPrincipal: true,
    async hacer({ reloj, uno }) {
      reloj.desfase = uno([-2000, -1, 1, 400]) * DIA;
    },
  },
  {
    nombre: 'poner en hora la principal',
    peso: 6,
    enLaPrincipal: true,
    async hacer({ reloj }) {
      reloj.desfase = 0;
    },
  },
  {
    nombre: 'dejar una venta en espera',
    peso: 5,
    async hacer({ caja, numero }) {
      const nombre = `e${numero}`;
      const puesta = await caja.pc.pedir((dueno) =>
        dueno.post('/ventas/espera', { nombre, datos: { nombre } }),
      );
      // Only a 201 makes the name one that must be found later. With any other answer nothing is
      // expected of it.
      if (puesta.estado === 201) caja.enEspera.add(nombre);
    },
  },
  {
    nombre: 'retomar una venta en espera',
    peso: 5,
    async hacer({ caja, uno }) {
      const { estado, cuerpo } = await caja.pc.pedir((dueno) => dueno.get('/ventas/espera'));
      const suyas = estado === 200 ? cuerpo.filter((v: VentaEnEspera) => caja.enEspera.has(v.nombre)) : [];
      // The list may hold names this register didn't note, so only its own are counted. If it
      // noted e4 and e9 and the list has e4 and e7, one is found where two are due, and the step
      // fails. Without a 200 nothing can be concluded, and the step ends below.
      if (estado === 200 && suyas.length < caja.enEspera.size) throw new Error('Falta una venta en espera');
      if (suyas.length === 0) return;
      const { id, nombre } = uno<VentaEnEspera>(suyas);
      const retomada = await caja.pc.pedir((dueno) => dueno.post(`/ventas/espera/${id}/retomar`));
      if (retomada.estado === 404) throw new Error(`La venta en espera ${nombre} ya no estaba`);
      if (retomada.estado === 200) caja.enEspera.delete(nombre);
    },
  },
  ...DESASTRES,
  {
    nombre: 'cambiar un precio o un recargo',
    peso: 5,
    hacer({ caja, uno }) {
      const precio = { precioCentavos: uno([100_001, 123_457, 999_999]) };
      const medios = [{ id: uno(['efectivo', 'credito']), recargo: uno([-5, 0, 12.5]) }];
      const camino = uno([`/productos/${uno(ARTICULOS)}`, null]);
      // The null in `camino` leads to the payment methods instead of a product. The answer isn't
      // looked at, so a refusal here is no failure.
      return caja.pc.pedir((dueno) =>
        camino ? dueno.patch(camino, precio) : dueno.put('/ventas/medios', medios),
      );
    },
  },
  {
    nombre: 'tomar bicis usadas, o dejar de hacerlo',
    peso: 10,
    enLaPrincipal: true,
    async hacer({ principal, uno }) {
      const datos = { funcion: 'bici_usada', usar: unaDeCada(uno, 2) };
      if (principal.encendida)
        exigir(await principal.pedir((dueno) => dueno.put('/comercio/funciones', datos)));
    },
  },
  {
    nombre: 'resolver una venta rechazada',
    peso: 12,
    async hacer({ caja, uno }) {
      // Takes the first rejected sale, if there is one that `cobros` knows. Half the time it is
      // discarded; otherwise it is charged again under the same id, from a copy, so that the
      // stored record isn't altered here.
      const [id] = await rechazadas(caja);
      const cobro = caja.cobros.get(id ?? '');
      if (!cobro) return;
      if (unaDeCada(uno, 2)) return descartar(caja, cobro.id);
      // Entered again, it is paid in a way that the main PC takes. Here it costs the same.
      const pagos = cobro.datos.pagos.map((p) => (p.medio === 'usado' ? { ...p, medio: 'debito' } : p));
      return cobrar(caja, { ...cobro, datos: { ...cobro.datos, pagos } });
    },
  },
];

async function arreglar({ linea }: Caja, averias: Averias): Promise<void> {
  // Changes the object in place, because the line's handler and the later steps hold that same
  // one. A new object would leave the line with its old fault.
  Object.assign(averias, { falla: anda, desfase: 0 });
  await linea.conectar();
}

const enEsteProceso: Encender = async (opciones) => {
  // All PCs live in this one process, unlike those of the power cuts, so they share its clock and
  // environment.
  const servidor = crearServidor(opciones);
  return { url: (await servidor.iniciar()).url, apagar: servidor.cerrar };
};

/** Simulates, and tells of a failure with the command that repeats it. */
export async function simularRed(semilla: number, pasos: number): Promise<string | undefined> {
  const carpeta = mkdtempSync(join(tmpdir(), 'tvl-'));
  process.env.TVL_DOCUMENTOS = join(carpeta, 'documentos');
  // The PCs share this process's clock and work one at a time: it is off for as long as such a register has the turn.
  let desfase = 0;
  // The function reads `desfase` each time it is called, so assigning the variable is enough to
  // move the clock: 180,000 puts it three minutes ahead.
  const reponerReloj = cambiarReloj((real) => real + desfase);
  const plazos = { ...SIN_APURO, trasUnCorte: 0 };
  const enLinea = await iniciarServicio({
    ...leerConfig({ TVL_DATOS: join(carpeta, 'en-linea') }),
    puerto: 0,
  });
  const local = await abrirLocal(carpeta, enEsteProceso, { sinReloj: true, plazos }, enLinea.url);
  const reloj = { desfase: 0 };
  const puestos = local.cajas.map((caja) => {
    const averias: Averias = { falla: anda, desfase: 0 };
    // A request is handled on the main PC's clock, and the register's comes back afterwards. With
    // the main PC a day behind and the register three minutes ahead, `desfase` goes to -86,400,000
    // and then to 180,000. The `finally` matters because several faults reject, and the register
    // would otherwise go on with the wrong time.
    caja.linea.fallar(async (paso) => {
      desfase = reloj.desfase;
      try {
        const contestacion = await averias.falla(paso);
        // What sends it goes by the machine's own clock.
        if (contestacion.encabezados.date) contestacion.encabezados.date = new Date().toUTCString();
        return contestacion;
      } finally {
        desfase = averias.desfase;
      }
    });
    return { caja, averias };
  });

  let cuando = '';
  try {
    for (let numero = 0; numero < pasos; numero++) {
      // Each step has its own generator: step 5 of seed 2 starts from 2,000,011. How many draws
      // one step makes doesn't shift the choices of the next.
      const uno = eleccion(semilla * 1_000_003 + numero);
      // The register is drawn even for a step at the main PC, which then just ignores it.
      const [paso, puesto] = [segunPeso(uno, PASOS), uno(puestos)];
      cuando = `En el paso ${numero}, al ${paso.nombre}`;
      desfase = paso.enLaPrincipal ? reloj.desfase : puesto.averias.desfase;
      await paso.hacer({ ...local, ...puesto, reloj, uno, numero });
      // Looked at after each step, while `cuando` still names the one that has just run.
      exigirOrden(ventasPerdidas(local));
    }
    cuando = 'Al cerrar el día';
    // The day is closed with the clocks right, the main PC on and the lines repaired, so that
    // whatever is still missing can't be put down to a fault that was left running.
    desfase = reloj.desfase = 0;
    await local.principal.encender();
    for (const { caja, averias } of puestos) await arreglar(caja, averias);
    exigirOrden(await cerrarElDia(local));
    for (const { caja } of puestos) exigirOrden(await copiaInfiel(local, caja));
    return undefined;
  } catch (error) {
    return [
      `Falló la simulación de la red con la semilla ${semilla}.`,
      `${cuando}:`,
      error instanceof Error ? error.stack : error,
      `Para repetirlo: npm run simular -- --red --semilla ${semilla} --pasos ${pasos} --corridas 1`,
    ].join('\n');
  } finally {
    // The real clock returns before anything is closed, and the folder goes last, since the PCs
    // and the online service keep their data in it until they stop.
    reponerReloj();
    await local.cerrar();
    await enLinea.cerrar();
    rmSync(carpeta, { recursive: true, force: true });
  }
}
