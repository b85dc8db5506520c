/*
 * Sets up a wholesaler joined to the online service within one test, and phones that talk to it in
 * sealed messages. `mayoristaConCelulares` builds the business and returns helpers that share its
 * database and its owner's session. `conTelefono` goes through the whole path: it hires a person,
 * asks for a link, sends the catalogue and gives the link to `telefonoDe`. That one turns link and
 * PIN into an id and a key, which then open catalogues and seal orders. The helpers await
 * `enviarPreventa` themselves, so a test needs no waiting of its own.
 */
import { onTestFinished, vi } from 'vitest';
import { abrir, alAzar, sellar } from '#en-linea/paginas/comun/sello.ts';
import type { Opciones } from '#servidor/config.ts';
import { columna, sql } from '#servidor/db/sql.ts';
import { enviarPreventa } from '#servidor/lib/distribucion/preventa/enviar.ts';
import { cerrarCarga, guardarHoja } from '#servidor/lib/distribucion/reparto/hojas.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { registro } from '#servidor/lib/nucleo/registro.ts';
import { cambiarMiPin } from '#servidor/lib/nucleo/usuarios.ts';
import {
  type CatalogoChofer,
  type CatalogoPreventista,
  CLASES_DE_VINCULO,
  PREFIJO_FOTO,
  PREVENTA_ETIQUETA_CIFRAR,
  PREVENTA_ETIQUETA_PEDIDO,
  PREVENTA_ETIQUETA_PIN,
  preventaAadDatos,
  preventaAadPedido,
  type TipoVinculo,
} from '#shared/preventa.ts';
import { AUTOR, TODAS } from './catalogo.ts';
import { JEFA, mayorista } from './distribucion.ts';
import { servicioEnLineaIntervenido } from './servicioEnLinea.ts';
import { comercioDePrueba } from './servidor.ts';
import { telefonoVinculado } from './telefono.ts';

/** Of everybody who works in the street. */
export const PIN_PROPIO = '2468';

export const TANDIL = { lat: -37.3217, lng: -59.1332, precision: 12 };

/** As a phone sends one. Different `relleno`s make different photos. */
export const fotoDe = (bytes: number, relleno = 1) =>
  PREFIJO_FOTO + Buffer.alloc(bytes, relleno).toString('base64');

/** A wholesaler that reaches the real online service, whose answers a test may replace. */
export async function mayoristaConCelulares(opciones: Opciones = {}) {
  const servicio = await servicioEnLineaIntervenido();
  // `opciones` is spread last, so a test can replace even the service's address.
  const comercio = await comercioDePrueba('distribuidora', {
    urlServicio: servicio.url,
    sinServicioAutomatico: true,
    ...opciones,
  });
  const { db, dueno } = comercio;
  const negocio = mayorista(db);
  // The spy still lets the real `info` run. It starts after the business is set up, so
  // `registrado` leaves out what was logged before.
  const info = vi.spyOn(registro, 'info');
  onTestFinished(() => info.mockRestore());

  async function contratar(nombre: string, permisos: Record<string, 'ver' | 'editar'>) {
    const persona = await comercio.empleado(permisos, nombre);
    // `empleado` signs in with its own PIN. Changing it and signing in again gives a session that
    // began under `PIN_PROPIO`.
    cambiarMiPin(db, persona.id, PIN_PROPIO);
    return comercio.entrar(persona.id, PIN_PROPIO);
  }

  return {
    ...comercio,
    ...negocio,
    servicio,
    contratar,
    /** Hires somebody with that right alone, who links their own phone. Its first catalogue is up. */
    async conTelefono<Tipo extends TipoVinculo>(tipo: Tipo, nombre = 'Beto Ruiz') {
      // The right follows from the kind of link: 'chofer' gets 'ver' on the module that
      // `CLASES_DE_VINCULO.chofer` names.
      const persona = await contratar(nombre, { [CLASES_DE_VINCULO[tipo].modulo]: 'ver' });
      const { cuerpo } = await persona.post('/preventa', { tipo, pin: PIN_PROPIO });
      await enviarPreventa(db);
      return { persona, ...(await telefonoDe<Catalogos[Tipo]>(cuerpo.link)) };
    },
    /** "Traer ahora", and the upload that follows it. */
    async traer() {
      const { cuerpo } = await dueno.post('/preventa/traer');
      await enviarPreventa(db);
      return cuerpo;
    },
    /** A sheet that is out, with a stop for each order. */
    enLaCalle(choferId: number, pedidos: Campos[] = [{}]) {
      const hoja = guardarHoja(db, null, { choferId, pedidos: pedidos.map(negocio.preparado) }, AUTOR);
      // `hoja` was obtained before this call: read the sheet again to see what closing the load
      // changed.
      cerrarCarga(db, hoja.id, JEFA, TODAS);
      return hoja;
    },
    actividad: (entidad: string) =>
      columna<string>(db, sql`SELECT descripcion FROM auditoria WHERE entidad = ${entidad} ORDER BY id`),
    registrado: () => info.mock.calls.map(([linea]) => linea),
  };
}

/**
 * Lets `conTelefono('chofer')` give a `catalogo` typed as `CatalogoChofer`. Nothing is checked
 * when it runs.
 */
interface Catalogos {
  preventista: CatalogoPreventista;
  chofer: CatalogoChofer;
}

/** A preseller's or a driver's. */
export async function telefonoDe<Catalogo>(link: string, pin = PIN_PROPIO) {
  const { id, clave, llamar } = await telefonoVinculado(link, pin, PREVENTA_ETIQUETA_PIN);
  const cerrar = (mensaje: object) => sellar(clave, PREVENTA_ETIQUETA_PEDIDO, preventaAadPedido(id), mensaje);
  return {
    id,
    link,
    sellar: cerrar,
    // Asks again on each call, so it sees what a later `traer` uploaded.
    catalogo: async () =>
      abrir<Catalogo>(clave, PREVENTA_ETIQUETA_CIFRAR, preventaAadDatos(id), await llamar('datos')),
    // Pass the same `ref` twice to send a message under a repeated reference; its contents are
    // sealed anew each time.
    mandar: async (mensaje: object, ref = alAzar(8)) =>
      llamar('mensajes', { ref, datos: await cerrar(mensaje) }),
  };
}
