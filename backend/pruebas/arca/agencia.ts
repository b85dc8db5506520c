import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { RechazoArca, type SolicitudCae } from '#servidor/lib/arca/tipos.ts';
import { escapar } from '#servidor/lib/archivos/planilla/xml.ts';
import { LibroArca } from './libro.ts';
import { autoridad } from './openssl.ts';

/** The tax agency, played by a server on this PC: both environments, each with its certificates, tickets and books. */

const ESPACIO = 'http://ar.gov.afip.dif.FEV1/';

type Ambiente = 'homologacion' | 'produccion';
export type Operacion =
  'loginCms' | 'FEDummy' | 'FECompUltimoAutorizado' | 'FECAESolicitar' | 'FECompConsultar';

/**
 * `corte` stands for no HTTP answer at all: the connection is dropped.
 */
export type Contestacion = { estado: number; xml: string } | 'corte';

/** What happens to a call in place of the usual. `atender` does the agency's work, and gives its answer. */
export type Guion = (atender: () => Promise<Contestacion>) => Contestacion | Promise<Contestacion>;

/**
 * `atender` is not called, so the books stay as they were.
 */
export const SIN_LLEGAR: Guion = () => 'corte';
/**
 * The work is done first, so a voucher may already be in the books while the client sees the same
 * cut as with `SIN_LLEGAR`.
 */
export const SIN_RESPUESTA: Guion = (atender) => atender().then(() => 'corte');

export type Agencia = Awaited<ReturnType<typeof abrirAgencia>>;

/** Its keys go in `carpeta`. */
export async function abrirAgencia(carpeta: string) {
  // Both authorities write their files into the same folder under these names, so the names must
  // differ.
  const [homologacion, produccion] = await Promise.all([
    abrirAmbiente(carpeta, 'pruebas'),
    abrirAmbiente(carpeta, 'real'),
  ]);
  const guiones: { operacion: Operacion; guion: Guion }[] = [];

  const http = createServer(async (p, res) => {
    const xml = await text(p).catch(() => '');
    const ambiente = p.url?.startsWith('/produccion') ? produccion : homologacion;
    // Without its namespace, SOAPAction gives the name of the operation; an empty header counts as
    // a login.
    const operacion = String(p.headers.soapaction).replace(ESPACIO, '') || 'loginCms';
    // Logged before any script runs, so `cuantas` also counts the calls that end in a cut.
    agencia.llamadas.push({ operacion, xml });
    // Takes the first script waiting for this operation, even if others wait before it for other
    // operations, and removes it so that it serves one call. `siempre` applies only when there is
    // none.
    const turno = guiones.findIndex((g) => g.operacion === operacion);
    const guion = turno < 0 ? agencia.siempre : guiones.splice(turno, 1)[0]?.guion;
    const atender = () => ambiente.atender(operacion, xml);
    const contestacion = await (guion ? guion(atender) : atender());
    if (contestacion === 'corte') p.socket.destroy();
    else
      res.writeHead(contestacion.estado, { 'content-type': 'text/xml; charset=utf-8' }).end(contestacion.xml);
  });
  // Port 0 lets the system pick a free one, which can be read only once the server is listening.
  await once(http.listen(0, '127.0.0.1'), 'listening');
  // A server left open does not keep the process alive.
  http.unref();
  const url = `http://127.0.0.1:${(http.address() as AddressInfo).port}`;
  const urlsDe = (ambiente: Ambiente) => ({
    wsaa: `${url}/${ambiente}/wsaa`,
    wsfe: `${url}/${ambiente}/wsfe`,
  });

  const agencia = {
    urls: { homologacion: urlsDe('homologacion'), produccion: urlsDe('produccion') },
    homologacion,
    produccion,
    llamadas: [] as { operacion: string; xml: string }[],
    /** For every call that has no script of its own. */
    siempre: undefined as Guion | undefined,
    /** For the next calls of that operation, one each. */
    laProxima(operacion: Operacion, ...cuales: Guion[]): void {
      guiones.push(...cuales.map((guion) => ({ operacion, guion })));
    },
    cuantas: (operacion: Operacion): number =>
      agencia.llamadas.filter((l) => l.operacion === operacion).length,
    async cerrar(): Promise<void> {
      // The wait for `close` starts before the connections are dropped; kept-alive ones would
      // otherwise hold that event back.
      const cerrado = once(http.close(), 'close');
      http.closeAllConnections();
      await cerrado;
    },
  };
  return agencia;
}

const sobre = (cuerpo: string) =>
  `<?xml version="1.0" encoding="utf-8"?><soap:Envelope xmlns:soap="http://schemas.xmlsoap.org/soap/envelope/"><soap:Body>${cuerpo}</soap:Body></soap:Envelope>`;

/**
 * `motivo` goes into the XML as it is, so special characters must come already escaped.
 */
export const falla = (codigo: string, motivo: string, estado = 500): Contestacion => ({
  estado,
  xml: sobre(
    `<soap:Fault><faultcode xmlns:ns1="http://xml.apache.org/axis/">ns1:${codigo}</faultcode><faultstring>${motivo}</faultstring></soap:Fault>`,
  ),
});

/**
 * Refusals by the billing operations travel this way too: status 200, with `errores` as the
 * content.
 */
export const resultado = (operacion: string, contenido: string): Contestacion => ({
  estado: 200,
  xml: sobre(
    `<${operacion}Response xmlns="${ESPACIO}"><${operacion}Result>${contenido}</${operacion}Result></${operacion}Response>`,
  ),
});

export const errores = (codigo: number, mensaje: string) =>
  `<Errors><Err><Code>${codigo}</Code><Msg>${mensaje}</Msg></Err></Errors>`;

async function abrirAmbiente(carpeta: string, nombre: string) {
  const { certificar, verificar } = await autoridad(carpeta, nombre);
  const libro = new LibroArca();
  const tickets = new Set<string>();

  async function ingresar(xml: string): Promise<Contestacion> {
    // The CMS must be signed with a certificate of this environment's authority; one from the
    // other environment fails here.
    const pedido = await verificar(leer(xml, 'in0')).catch(() => undefined);
    if (!pedido) return falla('cms.cert.untrusted', 'Certificado no emitido por AC de confianza');
    const ahora = Date.now();
    // Written as a negated condition so that a missing or unreadable date, which parses to NaN, is
    // refused too: comparisons with NaN are false.
    if (
      !(
        Date.parse(leer(pedido, 'generationTime')) <= ahora &&
        ahora < Date.parse(leer(pedido, 'expirationTime'))
      )
    ) {
      return falla('xml.generationTime.invalid', 'generationTime posee formato o dato inv&#xE1;lido');
    }
    if (leer(pedido, 'service') !== 'wsfe') return falla('wsn.notFound', 'Servicio informado inexistente');
    // One ticket at a time: a second login is refused until the test empties `tickets`. The expiry
    // written in the ticket is for the client; nothing here compares it with the clock.
    if (tickets.size > 0) {
      return falla(
        'coe.alreadyAuthenticated',
        'El CEE ya posee un TA valido para el acceso al WSN solicitado',
      );
    }
    const token = randomUUID();
    tickets.add(token);
    const vence = new Date(ahora + 12 * 3_600_000).toISOString();
    const ticket = `<loginTicketResponse version="1.0"><header><expirationTime>${vence}</expirationTime></header><credentials><token>${token}</token><sign>firma+${token}</sign></credentials></loginTicketResponse>`;
    // The ticket is XML carried as text inside the answer, hence the escaping.
    return {
      estado: 200,
      xml: sobre(`<loginCmsResponse><loginCmsReturn>${escapar(ticket)}</loginCmsReturn></loginCmsResponse>`),
    };
  }

  async function facturar(operacion: string, xml: string): Promise<string> {
    // Answered before the ticket is looked at, so it works without a login.
    if (operacion === 'FEDummy')
      return '<AppServer>OK</AppServer><DbServer>OK</DbServer><AuthServer>OK</AuthServer>';
    const token = leer(xml, 'Token');
    if (!tickets.has(token) || leer(xml, 'Sign') !== `firma+${token}`)
      return errores(600, 'ValidacionDeToken: No validaron las firmas');
    const [puntoVenta, tipo] = [Number(leer(xml, 'PtoVta')), Number(leer(xml, 'CbteTipo'))];
    if (operacion === 'FECompUltimoAutorizado') {
      return `<PtoVta>${puntoVenta}</PtoVta><CbteTipo>${tipo}</CbteTipo><CbteNro>${await libro.ultimoAutorizado(puntoVenta, tipo)}</CbteNro>`;
    }
    if (operacion === 'FECompConsultar')
      return consultar(libro, puntoVenta, tipo, Number(leer(xml, 'CbteNro')));
    // What is none of the operations above is handled as a request for a CAE.
    return autorizar(libro, leerSolicitud(xml, puntoVenta, tipo));
  }

  return {
    libro,
    /** Those that are valid; emptied, they have all expired. */
    tickets,
    certificar,
    atender: async (operacion: string, xml: string): Promise<Contestacion> =>
      operacion === 'loginCms' ? ingresar(xml) : resultado(operacion, await facturar(operacion, xml)),
  };
}

async function autorizar(libro: LibroArca, solicitud: SolicitudCae): Promise<string> {
  const observar = (mensajes: readonly string[], codigos: readonly number[]) =>
    `<Observaciones>${mensajes.map((m, i) => `<Obs><Code>${codigos[i]}</Code><Msg>${m}</Msg></Obs>`).join('')}</Observaciones>`;
  // The request is taken to hold one voucher, so header and detail carry the same result.
  const conResultado = (cual: string, resto: string) =>
    `<FeCabResp><CantReg>1</CantReg><Resultado>${cual}</Resultado></FeCabResp><FeDetResp><FECAEDetResponse><Resultado>${cual}</Resultado>${resto}</FECAEDetResponse></FeDetResp>`;
  try {
    const { cae, caeVence } = await libro.solicitarCae(solicitud);
    // An observation does not prevent approval: the voucher gets its CAE and the notice together.
    const aviso =
      solicitud.condicionIvaReceptor === 6 ? observar(['El credito fiscal discriminado...'], [10217]) : '';
    return conResultado('A', `${aviso}<CAE>${cae}</CAE><CAEFchVto>${compacto(caeVence)}</CAEFchVto>`);
  } catch (error) {
    // Only a refusal by the books' rules becomes an `R`; other errors go on to the caller.
    if (!(error instanceof RechazoArca)) throw error;
    return conResultado('R', `${observar(error.mensajes, error.codigos)}<CAE /><CAEFchVto />`);
  }
}

function consultar(libro: LibroArca, puntoVenta: number, tipo: number, numero: number): string {
  const a = libro.buscar(puntoVenta, tipo, numero);
  if (!a) return errores(602, 'No existen datos en nuestros registros para los parametros ingresados.');
  const asociado = a.asociado
    ? `<CbtesAsoc><CbteAsoc><Tipo>${a.asociado.tipo}</Tipo><PtoVta>${a.asociado.puntoVenta}</PtoVta><Nro>${a.asociado.numero}</Nro></CbteAsoc></CbtesAsoc>`
    : '';
  // Centavos go out as pesos (121000 becomes 1210) and days without hyphens.
  return `<ResultGet><DocTipo>${a.docTipo}</DocTipo><DocNro>${Number(a.docNro)}</DocNro><CbteDesde>${numero}</CbteDesde><CbteHasta>${numero}</CbteHasta><CbteFch>${compacto(a.fecha)}</CbteFch><ImpTotal>${a.totalCentavos / 100}</ImpTotal><ImpNeto>${a.netoCentavos / 100}</ImpNeto><FchVtoPago />${asociado}<Resultado>A</Resultado><CodAutorizacion>${a.cae}</CodAutorizacion><FchVto>${compacto(a.caeVence)}</FchVto></ResultGet>`;
}

function leerSolicitud(xml: string, puntoVenta: number, tipo: number): SolicitudCae {
  const numero = (nombre: string, de = xml) => Number(leer(de, nombre));
  // Rounding undoes floating point error: 1.15 * 100 gives 114.99999999999999, which must become
  // 115.
  const centavos = (nombre: string, de = xml) => Math.round(numero(nombre, de) * 100);
  // Turns 20240315 into 2024-03-15. On the whole request it takes the first `CbteFch`, so the
  // voucher's own must come before that of its associated voucher.
  const dia = (de: string) => leer(de, 'CbteFch').replace(/(....)(..)(..)/, '$1-$2-$3');
  const asociado = leer(xml, 'CbteAsoc');
  return {
    puntoVenta,
    tipo,
    numero: numero('CbteDesde'),
    concepto: numero('Concepto'),
    docTipo: numero('DocTipo'),
    docNro: leer(xml, 'DocNro'),
    fecha: dia(xml),
    totalCentavos: centavos('ImpTotal'),
    netoCentavos: centavos('ImpNeto'),
    ivaCentavos: centavos('ImpIVA'),
    exentoCentavos: centavos('ImpOpEx'),
    condicionIvaReceptor: numero('CondicionIVAReceptorId'),
    iva: xml
      .split('<AlicIva>')
      .slice(1)
      .map((a) => ({
        id: numero('Id', a),
        baseCentavos: centavos('BaseImp', a),
        importeCentavos: centavos('Importe', a),
      })),
    asociado: asociado
      ? {
          tipo: numero('Tipo', asociado),
          puntoVenta: numero('PtoVta', asociado),
          numero: numero('Nro', asociado),
          fecha: dia(asociado),
        }
      : undefined,
  };
}

/**
 * Text of the first element with that name, or an empty string if there is none. The opening tag
 * must have no attributes, and entities are not decoded.
 */
const leer = (xml: string, nombre: string) => xml.split(`<${nombre}>`)[1]?.split(`</${nombre}>`)[0] ?? '';
const compacto = (dia: string) => dia.replaceAll('-', '');
