/** What may befall the main PC itself while its registers sell: a restore, a failing disk, another PC in its place. */

import assert from 'node:assert/strict';
import { setTimeout as pasar } from 'node:timers/promises';
import Database from 'better-sqlite3';
import type { Copia } from '#servidor/lib/copias/enEstaPc.ts';
import { CELULAR_ETIQUETA_PIN } from '#shared/celular.ts';
import { paginaDe, romperPagina } from '../../danos.ts';
import { telefonoVinculado } from '../../telefono.ts';
import { unaDeCada } from '../elegir.ts';
import type { Momento, Paso } from './corrida.ts';
import { type Caja, configurar, exigir, type Pc, PIN, revisar, sinRespuesta, vender } from './local.ts';

/**
 * Each disaster falls after sales that the backup lacks: the backup is made first, venderAparte
 * sells with the lines cut, and only then is the main PC changed.
 */
export const DESASTRES: readonly Paso[] = [
  {
    nombre: 'volver a una copia, y quizás arrepentirse',
    peso: 1,
    enLaPrincipal: true,
    async hacer(m) {
      const { principal, uno } = m;
      const copia = await copiar(m);
      if (!copia) return;
      await venderAparte(m);
      await restaurar(principal, copia);
      await algunasRevisan(m);
      if (unaDeCada(uno, 2)) return;
      const { copias } = exigir(await principal.pedir((dueno) => dueno.get('/copias')));
      // The copy is found by its motive, not by its place in the list, so this undoes the restore
      // above only while that copy is listed.
      await restaurar(
        principal,
        copias.find(({ motivo }: Copia) => motivo === 'antes-de-restaurar'),
      );
      await algunasRevisan(m);
    },
  },
  {
    nombre: 'dañarse el disco de la principal',
    peso: 1,
    enLaPrincipal: true,
    async hacer(m) {
      const { principal, uno } = m;
      const copia = await copiar(m);
      if (!copia) return;
      await venderAparte(m);
      // It must be off before the file is broken, since romper works on the file directly, behind
      // the service's back.
      await principal.apagar();
      romper(`${principal.carpeta}/tvl.db`, uno(['ajustes', 'usuarios', 'ventas', null]));
      // Somebody works until it shows.
      await sinQuejas(async () => {
        await principal.encender();
        // The answer does not go through exigir, because a sale on a damaged file may well be
        // refused.
        await principal.pedir((dueno) => dueno.post('/ventas', { items: [{ varianteId: 1, cantidad: 1 }] }));
      });
      // From here dueno is used and not pedir, so no sign-in is tried on the damaged data; the PIN
      // travels in the body instead.
      const { copias } = exigir(await principal.dueno.get('/danos'));
      const { ruta } = copias.find(({ archivo }: Copia) => archivo === copia.archivo);
      exigir(await principal.dueno.post('/danos/volver', { ruta, clave: PIN }));
      await algunasRevisan(m);
    },
  },
  {
    nombre: 'reemplazar la principal por otra PC',
    peso: 1,
    enLaPrincipal: true,
    async hacer(m) {
      const { principal } = m;
      if (!principal.encendida) return;
      exigir(await principal.pedir((dueno) => dueno.post('/nube/copia/ahora')));
      const { link } = exigir(await principal.pedir((dueno) => dueno.post('/celular', { pin: PIN })));
      const celular = await telefonoVinculado(link, PIN, CELULAR_ETIQUETA_PIN);
      // The phone has to work before the change, or its rejection at the end would prove nothing.
      await celular.llamar('novedades');
      await venderAparte(m);
      await principal.apagar();
      // Kept now, because estrenar overwrites principal.carpeta and revivir needs the old folder.
      const vieja = principal.carpeta;
      await estrenar(m);
      // The rescue code lives in the Pc object, not in the folder, so it outlasts the change.
      // Calling configurar here would replace it.
      exigir(await principal.dueno.post('/nube/recuperar', { codigo: principal.codigoRescate }));
      exigir(await principal.pedir((dueno) => dueno.post('/nube/copia/ahora')));
      await laRedSeAbre(principal);
      if (unaDeCada(m.uno, 2)) await revivir(m, vieja);
      // This must hold whether or not the old PC was turned on again in between.
      await assert.rejects(celular.llamar('novedades'), /reemplazada/);
      await algunasRevisan(m);
    },
  },
  {
    nombre: 'armar otra principal con una copia de una carpeta',
    peso: 1,
    enLaPrincipal: true,
    async hacer(m) {
      const { principal, uno } = m;
      const copia = await copiar(m);
      if (!copia) return;
      await venderAparte(m);
      await principal.apagar();
      await estrenar(m);
      // It gives the new PC an owner with the same PIN that pedir signs in with, which restaurar
      // depends on.
      await configurar(principal);
      // Joined before the restore, so the copy that comes in knows nothing of this register.
      const otra = unaDeCada(uno, 2) ? await empezarConOtraCaja(m) : undefined;
      await restaurar(principal, copia);
      await laRedSeAbre(principal);
      if (otra) {
        assert.ok(
          !(await revisar(otra)).conectado,
          'La caja que tenía la PC nueva sigue en el lugar de otra',
        );
        // conectarOtra does not add it to cajas, so closing the shop would leave it running.
        await Promise.all([otra.pc.apagar(), otra.linea.cortar()]);
      }
      await algunasRevisan(m);
    },
  },
];

/** A new PC, in the place of the one that was turned off. */
async function estrenar({ principal, numero }: Momento): Promise<void> {
  // Pc reads carpeta each time it starts, so a new path is enough, but only with the service off:
  // encender keeps one that is running. In step 12 "principal" becomes "principal-12", and a later
  // replacement in step 40 makes "principal-12-40".
  principal.carpeta = `${principal.carpeta}-${numero}`;
  await principal.encender();
}

/** By itself, soon after the restore. */
async function laRedSeAbre(principal: Pc): Promise<void> {
  // It asks up to 500 times with 10 ms between, so it waits some five seconds at least before
  // giving up.
  for (let intento = 0; intento < 500; intento++) {
    if (exigir(await principal.pedir((dueno) => dueno.get('/red'))).activa) return;
    await pasar(10);
  }
  throw new Error('La principal nueva no abrió la red');
}

/** Before anybody thinks of the backup. */
async function empezarConOtraCaja({ principal, conectarOtra, numero }: Momento): Promise<Caja> {
  exigir(await principal.pedir((dueno) => dueno.put('/red', { activa: true })));
  return conectarOtra(`otra-${numero}`);
}

/** Somebody turns the old PC on again. It goes on by itself, and the online service takes it for nobody. */
async function revivir({ principal, cajas }: Momento, vieja: string): Promise<void> {
  const nueva = principal.carpeta;
  // With the lines cut no register reaches the old PC. They stay cut on return, and algunasRevisan
  // connects them again.
  for (const { linea } of cajas) await linea.cortar();
  // Both PCs share one Pc object, so one has to be off before the other starts.
  await principal.apagar();
  principal.carpeta = vieja;
  await principal.encender();
  for (const [camino, datos] of [['/nube/copia/ahora'], ['/celular', { pin: PIN }]] as const) {
    const { estado } = await principal.pedir((dueno) => dueno.post(camino, datos));
    assert.equal(estado, 400, `El servicio atendió ${camino} de la PC vieja`);
  }
  await principal.apagar();
  principal.carpeta = nueva;
  await principal.encender();
}

async function copiar({ principal }: Momento): Promise<Copia | undefined> {
  if (!principal.encendida) return undefined;
  // The first of the list is taken for the backup just made, which relies on the newest coming
  // first.
  return exigir(await principal.pedir((dueno) => dueno.post('/copias/ahora'))).copias[0];
}

const restaurar = async (principal: Pc, copia: Copia) =>
  exigir(await principal.pedir((dueno) => dueno.post('/copias/restaurar', copia)));

/** What the copy lacks is known to the registers alone, whether or not it reached the main PC. */
async function venderAparte(m: Momento): Promise<void> {
  for (const [i, caja] of m.cajas.entries()) {
    await caja.linea.cortar();
    // In step 12 the first register sells v12-0-1 and v12-0-2 and the second v12-1-1 and v12-1-2,
    // so no id repeats between steps.
    for (const vez of [1, 2])
      await vender(caja, m.uno, `v${m.numero}-${i}-${vez}`, m.uno(['efectivo', 'credito']));
  }
  await algunasRevisan(m);
}

async function algunasRevisan({ cajas, uno }: Momento): Promise<void> {
  for (const caja of cajas) {
    // Every line comes back, but only some registers ask at once. A failed connection is forgiven;
    // an error status still throws.
    await caja.linea.conectar();
    if (unaDeCada(uno, 2)) await revisar(caja).catch(sinRespuesta);
  }
}

/** Null is the first page, without which there is nothing. */
function romper(archivo: string, tabla: string | null): void {
  const db = new Database(archivo, { readonly: true });
  const pagina = tabla ? paginaDe(db, tabla) : 1;
  db.close();
  romperPagina(archivo, pagina);
}

/** The service writes down every damage that it meets, as it should. */
async function sinQuejas(hacer: () => Promise<void>): Promise<void> {
  const { error } = console;
  console.error = () => {};
  // The real console.error returns even if the work fails, and that failure still reaches the
  // caller.
  await hacer().finally(() => {
    console.error = error;
  });
}
