/*
 * Logs in to the tax agency with a signed request, asks its e-invoice service for numbers,
 * authorizations and issued vouchers, and turns the XML answers into typed results or errors. An
 * operation passes through `#llamarConAcceso`, which puts the access ticket before the content,
 * and then `#llamar`, which checks the answer before its caller reads it. The ticket is the shared
 * state: it is kept sealed in the `arca_acceso` setting and renewed when it is near its end or
 * refused. Requests are built from plain objects whose key order becomes the element order.
 */
import type { Ambiente } from '#shared/arca.ts';
import { aCentavos, soloDigitos, texto } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { escapar } from '../archivos/planilla/xml.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { campos } from '../nucleo/entrada.ts';
import { vigilarBase } from '../nucleo/restaurando.ts';
import { abrirSellado, sellar } from '../nucleo/sellado.ts';
import { firmarCms } from './claves.ts';
import { opcionesFacturacion } from './configuracion.ts';
import { conUnProblema, etiqueta, etiquetas, respondioMal, soap, valor } from './soap.ts';
import {
  type Autorizacion,
  type Emitido,
  ErrorConexionArca,
  RechazoArca,
  type ServicioArca,
  type SolicitudCae,
} from './tipos.ts';

/**
 * The simulator has no addresses, so leaving it out makes the table of URLs need exactly the
 * environments that are called over the network.
 */
type AmbienteReal = Exclude<Ambiente, 'simulador'>;

/** The login service and the e-invoice service of each environment. */
export type UrlsArca = Readonly<Record<AmbienteReal, { wsaa: string; wsfe: string }>>;

const URLS: UrlsArca = {
  homologacion: {
    wsaa: 'https://wsaahomo.afip.gov.ar/ws/services/LoginCms',
    wsfe: 'https://wswhomo.afip.gov.ar/wsfev1/service.asmx',
  },
  produccion: {
    wsaa: 'https://wsaa.afip.gov.ar/ws/services/LoginCms',
    wsfe: 'https://servicios1.afip.gov.ar/wsfev1/service.asmx',
  },
};

const ESPACIO_WSAA = 'http://wsaa.view.sua.dvadac.desein.afip.gov';
/**
 * The closing slash matters: the operation's name is appended directly to form the SOAP action.
 */
const ESPACIO_WSFE = 'http://ar.gov.afip.dif.FEV1/';

/**
 * Serves both as the time a stored ticket must still have left and as the margin on each side of a
 * login request.
 */
const DIEZ_MINUTOS = 600_000;

/** Its own failures, which say nothing of what was asked. */
const FALLAS_DE_ARCA = [500, 501, 502];
/**
 * `consultar` reads this code as an answer, not as a failure: there is no such voucher.
 */
const NO_EXISTE = 602;
/**
 * This code makes `#llamarConAcceso` renew the ticket and repeat the call once.
 */
const SIN_ACCESO = 600;

export interface Credenciales {
  ambiente: AmbienteReal;
  /** Digits only. */
  cuit: string;
  certificadoPem: string;
  clavePem: string;
}

interface Acceso {
  token: string;
  sign: string;
  /**
   * Kept as the text the agency sent; `acceso` parses it when it compares it with the clock.
   */
  vence: string;
}

/** The tax agency itself. */
export class WebServiceArca implements ServicioArca {
  readonly #db: Base;
  readonly #credenciales: Credenciales;

  constructor(db: Base, credenciales: Credenciales) {
    this.#db = db;
    this.#credenciales = credenciales;
  }

  get urls() {
    // Configured addresses replace the whole table, not single entries, and are looked up at each
    // use.
    return (opcionesFacturacion(this.#db).urls ?? URLS)[this.#credenciales.ambiente];
  }

  /** A ticket lasts hours, during which the agency gives no other: so it is stored. */
  async acceso(): Promise<Acceso> {
    const db = this.#db;
    const { ambiente, cuit } = this.#credenciales;
    const { secreto } = opcionesFacturacion(db);
    const guardado = campos(leerAjuste(db, 'arca_acceso'));
    const token = abrirSellado(secreto, 'acceso', guardado.token);
    const sign = abrirSellado(secreto, 'acceso', guardado.sign);
    const vence = texto(guardado.vence);
    // There is one stored ticket for the whole database, so one obtained for another environment
    // or CUIT must not be reused.
    const esSuyo = guardado.ambiente === ambiente && guardado.cuit === cuit;
    // With eleven minutes left the ticket is reused, with nine it is renewed. An expiry that can't
    // be parsed gives NaN, the comparison fails, and it is renewed too.
    if (token && sign && esSuyo && Date.parse(vence) - Date.now() > DIEZ_MINUTOS)
      return { token, sign, vence };
    return this.#renovarAcceso();
  }

  async #renovarAcceso(): Promise<Acceso> {
    const db = this.#db;
    const { ambiente, cuit } = this.#credenciales;
    const { secreto } = opcionesFacturacion(db);
    // Taken before the wait for the network and asked after it: the ticket is stored only if
    // `sigue()` still holds by then. The caller gets the new ticket either way.
    const sigue = vigilarBase(db);
    const nuevo = await this.#ingresar();
    if (sigue()) {
      guardarAjuste(db, 'arca_acceso', {
        token: sellar(secreto, 'acceso', nuevo.token),
        sign: sellar(secreto, 'acceso', nuevo.sign),
        vence: nuevo.vence,
        ambiente,
        cuit,
      });
    }
    return nuevo;
  }

  async auth(): Promise<string> {
    const { token, sign } = await this.acceso();
    return elementos({ Auth: { Token: token, Sign: sign, Cuit: this.#credenciales.cuit } });
  }

  static errores(xml: string): { codigos: number[]; mensajes: string[] } {
    // Without an `Errors` block both lists are empty, which the callers take as "no error". Code
    // and message of one error share the same index.
    const errores = etiquetas(etiqueta(xml, 'Errors') ?? '', 'Err');
    return {
      codigos: errores.map((error) => Number(valor(error, 'Code'))),
      mensajes: errores.map((error) => valor(error, 'Msg') ?? ''),
    };
  }

  async probar(): Promise<void> {
    // This operation carries no ticket, so the state of the servers is known before access is
    // tried.
    const xml = await this.#llamar('FEDummy', '');
    if (['AppServer', 'DbServer', 'AuthServer'].some((servidor) => etiqueta(xml, servidor) !== 'OK')) {
      throw new ErrorConexionArca('Los servidores de ARCA no están funcionando en este momento.');
    }
    // A stored ticket with enough time left satisfies this without a new login.
    await this.acceso();
  }

  async ultimoAutorizado(puntoVenta: number, tipo: number): Promise<number> {
    const cuerpo = elementos({ PtoVta: puntoVenta, CbteTipo: tipo });
    const xml = await this.#llamarConAcceso('FECompUltimoAutorizado', cuerpo);
    const { codigos, mensajes } = WebServiceArca.errores(xml);
    if (codigos.length > 0) throw new RechazoArca(mensajes, codigos);
    const numero = valor(xml, 'CbteNro') ?? '';
    // Without this check a missing number would become `Number('')`, which is 0, and pass for a
    // real last number.
    if (!/^\d{1,9}$/.test(numero)) throw respondioMal(200);
    return Number(numero);
  }

  async solicitarCae(solicitud: SolicitudCae): Promise<Autorizacion> {
    // One voucher per request: the count is 1, and `detalleDe` sends the same number as first and
    // last.
    const FeCAEReq = {
      FeCabReq: { CantReg: 1, PtoVta: solicitud.puntoVenta, CbteTipo: solicitud.tipo },
      FeDetReq: { FECAEDetRequest: detalleDe(solicitud, this.#credenciales.cuit) },
    };
    const xml = await this.#llamarConAcceso('FECAESolicitar', elementos({ FeCAEReq }));
    const detalle = etiqueta(xml, 'FECAEDetResponse') ?? '';
    // Observations can come with an approval as well as with a refusal, so they are read before
    // the outcome is known. Those without a message are dropped.
    const observaciones = etiquetas(etiqueta(detalle, 'Observaciones') ?? '', 'Obs').flatMap(
      (observacion) => valor(observacion, 'Msg') ?? [],
    );
    const cae = valor(detalle, 'CAE');
    // An approval without a CAE is not accepted as one; it goes on to the refusal below.
    if (valor(detalle, 'Resultado') === 'A' && cae) {
      return { cae, caeVence: leerDia(valor(detalle, 'CAEFchVto')), observaciones };
    }
    const { codigos, mensajes } = WebServiceArca.errores(xml);
    const motivos = [...mensajes, ...observaciones].filter(Boolean);
    throw new RechazoArca(
      motivos.length > 0 ? motivos : ['ARCA rechazó el comprobante sin explicar el motivo.'],
      codigos,
    );
  }

  async consultar(puntoVenta: number, tipo: number, numero: number): Promise<Emitido | undefined> {
    const FeCompConsReq = { CbteTipo: tipo, CbteNro: numero, PtoVta: puntoVenta };
    const xml = await this.#llamarConAcceso('FECompConsultar', elementos({ FeCompConsReq }));
    const hallado = etiqueta(xml, 'ResultGet');
    if (hallado) return leerEmitido(hallado, numero);
    const { codigos, mensajes } = WebServiceArca.errores(xml);
    // Neither a voucher nor an error is an unreadable answer. Returning undefined here would claim
    // that the number was never issued.
    if (codigos.length === 0) throw respondioMal(200);
    // Each code must say so: 602 alone gives undefined, but 602 along with another code is thrown
    // as a refusal.
    if (codigos.every((codigo) => codigo === NO_EXISTE)) return undefined;
    throw new RechazoArca(mensajes, codigos);
  }

  async #ingresar(): Promise<Acceso> {
    const { certificadoPem, clavePem } = this.#credenciales;
    const in0 = await firmarCms(pedidoDeAcceso(Date.now()), certificadoPem, clavePem);
    const cuerpo = `<loginCms xmlns="${ESPACIO_WSAA}">${elementos({ in0 })}</loginCms>`;
    // Only a refusal is reworded as a problem with the certificate; other errors, such as a failed
    // connection, pass through unchanged.
    const xml = await soap(this.urls.wsaa, '', cuerpo).catch((error) => {
      if (!(error instanceof RechazoArca)) throw error;
      throw new RechazoArca([`ARCA no aceptó el certificado: ${error.message}`]);
    });
    // The login answer carries a second document as the text of this element, so the ticket's
    // fields are read from that text and not from the outer XML.
    const ticket = valor(xml, 'loginCmsReturn') ?? '';
    const [token, sign, vence] = ['token', 'sign', 'expirationTime'].map((campo) => valor(ticket, campo));
    if (!token || !sign || !vence) throw new ErrorConexionArca('ARCA no devolvió el acceso.');
    return { token, sign, vence };
  }

  /** The agency may end a ticket before its time. Unless it gives another, its refusal stands. */
  async #llamarConAcceso(operacion: string, contenido: string): Promise<string> {
    // A function, so that the second call asks `auth` again instead of repeating the refused
    // ticket.
    const llamar = async () => this.#llamar(operacion, (await this.auth()) + contenido);
    const xml = await llamar();
    if (!WebServiceArca.errores(xml).codigos.includes(SIN_ACCESO)) return xml;
    // A failed renewal is swallowed on purpose: the first answer is returned with its error code,
    // and the caller reports that refusal.
    const hayOtro = await this.#renovarAcceso().then(
      () => true,
      () => false,
    );
    return hayOtro ? llamar() : xml;
  }

  /** The operation's own result. A page of a proxy, or half an answer, must never pass for a "no". */
  async #llamar(operacion: string, contenido: string): Promise<string> {
    const cuerpo = `<${operacion} xmlns="${ESPACIO_WSFE}">${contenido}</${operacion}>`;
    const resultado = etiqueta(
      await soap(this.urls.wsfe, ESPACIO_WSFE + operacion, cuerpo),
      `${operacion}Result`,
    );
    if (!resultado?.trim()) throw respondioMal(200);
    const { codigos, mensajes } = WebServiceArca.errores(resultado);
    // Thrown before any caller sees the codes, so that an outage isn't taken for a refusal of the
    // voucher. One such code is enough, even among others.
    if (codigos.some((codigo) => FALLAS_DE_ARCA.includes(codigo))) throw conUnProblema(mensajes.join(' · '));
    return resultado;
  }
}

function pedidoDeAcceso(ahora: number): string {
  // Moves the instant back three hours, prints it as UTC and replaces the ending with the offset:
  // 15:00:00 UTC becomes 12:00:00-03:00, the same instant.
  const enArgentina = (instante: number) =>
    `${new Date(instante - 3 * 3_600_000).toISOString().slice(0, 19)}-03:00`;
  // The window opens ten minutes ago and closes in ten, which leaves room for a clock that differs
  // from the agency's. The id counts whole seconds, so two requests within one second share it.
  const header = {
    uniqueId: Math.floor(ahora / 1000),
    generationTime: enArgentina(ahora - DIEZ_MINUTOS),
    expirationTime: enArgentina(ahora + DIEZ_MINUTOS),
  };
  return `<?xml version="1.0" encoding="UTF-8"?><loginTicketRequest version="1.0">${elementos({ header, service: 'wsfe' })}</loginTicketRequest>`;
}

/** In the order of the agency's schema. */
function detalleDe(s: SolicitudCae, cuit: string): Elementos {
  const { asociado, servicio } = s;
  // Spreading `false` or `undefined` adds no key, so the optional blocks are absent rather than
  // empty: service dates for concept 1, the associated voucher when there is none, and VAT when
  // the list is empty. A document number without digits is sent as 0.
  return {
    Concepto: s.concepto,
    DocTipo: s.docTipo,
    DocNro: soloDigitos(s.docNro) || '0',
    CbteDesde: s.numero,
    CbteHasta: s.numero,
    CbteFch: escribirDia(s.fecha),
    ImpTotal: importe(s.totalCentavos),
    ImpTotConc: importe(0),
    ImpNeto: importe(s.netoCentavos),
    ImpOpEx: importe(s.exentoCentavos),
    ImpTrib: importe(0),
    ImpIVA: importe(s.ivaCentavos),
    ...(s.concepto !== 1 &&
      servicio && {
        FchServDesde: escribirDia(servicio.desde),
        FchServHasta: escribirDia(servicio.hasta),
        FchVtoPago: escribirDia(servicio.vencePago),
      }),
    MonId: 'PES',
    MonCotiz: 1,
    CondicionIVAReceptorId: s.condicionIvaReceptor,
    ...(asociado && {
      CbtesAsoc: {
        CbteAsoc: {
          Tipo: asociado.tipo,
          PtoVta: asociado.puntoVenta,
          Nro: asociado.numero,
          Cuit: cuit,
          CbteFch: escribirDia(asociado.fecha),
        },
      },
    }),
    ...(s.iva.length > 0 && {
      Iva: {
        AlicIva: s.iva.map((a) => ({
          Id: a.id,
          BaseImp: importe(a.baseCentavos),
          Importe: importe(a.importeCentavos),
        })),
      },
    }),
  };
}

function leerEmitido(xml: string, pedido: number): Emitido {
  const asociados = etiqueta(xml, 'CbtesAsoc') ?? '';
  // The invoice that a note names has a `CbteFch` too.
  const propio = xml.replace(asociados, '');
  // Kept apart from zero: an answer without a net amount gives undefined, not 0 centavos.
  const neto = valor(propio, 'ImpNeto');
  // A missing number counts as the requested one and a missing total as 0. A number that is
  // present but unreadable becomes NaN, which never equals `pedido`, so the check below refuses
  // it.
  const emitido = {
    numero: Number(valor(propio, 'CbteDesde') ?? pedido),
    fecha: leerDia(valor(propio, 'CbteFch')),
    totalCentavos: aCentavos(Number(valor(propio, 'ImpTotal') ?? 0)),
    docNro: valor(propio, 'DocNro') ?? '0',
    cae: valor(propio, 'CodAutorizacion') ?? '',
    caeVence: leerDia(valor(propio, 'FchVto')),
    netoCentavos: neto === undefined ? undefined : aCentavos(Number(neto)),
    numeroAsociado: Number(valor(asociados, 'Nro')) || undefined,
  };
  // What can't be read must not pass for somebody else's voucher.
  if (emitido.numero !== pedido || Number.isNaN(emitido.totalCentavos)) throw respondioMal(200);
  return emitido;
}

interface Elementos {
  readonly [nombre: string]: string | number | Elementos | Elementos[];
}

/** In the order of the keys; a list repeats its element. */
function elementos(cuales: Elementos): string {
  // Wrapping and flattening treats a single value like a list of one; a list of three gives three
  // elements of the same name, an empty list none. Text is escaped but names are not, so keys must
  // be valid element names.
  return Object.entries(cuales)
    .flatMap(([nombre, contenido]) =>
      [contenido]
        .flat()
        .map(
          (uno) =>
            `<${nombre}>${typeof uno === 'object' ? elementos(uno) : escapar(String(uno))}</${nombre}>`,
        ),
    )
    .join('');
}

/**
 * Centavos to a decimal amount with two places: 123456 gives 1234.56, and 5 gives 0.05.
 */
const importe = (centavos: number) => (Math.round(centavos) / 100).toFixed(2);
const escribirDia = (dia: string) => dia.replaceAll('-', '');
/**
 * Regroups exactly eight digits as year, month and day. Other text comes back unchanged, and a
 * missing value becomes an empty string.
 */
const leerDia = (escrito = '') => escrito.replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3');
