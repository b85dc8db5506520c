import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { abrirCajonTras } from '@/caja/cajon.ts';
import { nombrarVenta } from '@/caja/venta/cuentas.ts';
import { api, comoRechazo, datosDanados, ErrorApi, noSeGuardo, quedoEnDuda } from '@/nucleo/api/cliente.ts';
import { refrescar } from '@/nucleo/api/consultas.ts';
import { esPasajero, insistir } from '@/nucleo/api/insistir.ts';
import { celda } from '@/nucleo/celda.ts';
import type { ConfigVentas } from '@/nucleo/comercio.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { imprimirComprobante } from '@/nucleo/impresion/Entregar.tsx';
import { puesto } from '@/nucleo/puesto/estado.ts';
import { contexto, puede, releerContexto } from '@/nucleo/sesion/sesion.ts';
import { noTomar } from '@/nucleo/teclado/enLectura.ts';
import { hayQueLeer } from '@/nucleo/teclado/gesto.ts';
import { ticketDe } from '@/ventas/ticket.tsx';
import { borradorNuevo, type Pago } from '../cuentas/borrador.ts';
import { type Cierre, entradaDe, esLaEnviada, type PagoEnCamino, paraAutorizar } from '../cuentas/entrada.ts';
import { calcularPago, sumasDe, type Tarifas } from '../cuentas/sumas.ts';
import { cambioDe, rechazoDe } from '../cuentas/textos.ts';
import { Autorizar, type Consentimiento } from '../dialogos/Autorizar.tsx';
import { Cobro, type PropsCobro } from '../dialogos/Cobro.tsx';
import { entregaDe, PASOS } from '../pasos.ts';
import { nombraAlgo, ponerAlDia, ponerCliente } from './alDia.ts';
import { enOrden, hayTarea, pregunta, preguntar, tareas } from './cola.ts';
import { borrador, cambiar, cobrada, multiplo } from './estado.ts';
import { dejarSinConfirmar } from './sinConfirmar.ts';
import { configALaVista, leerConfig } from './tarifas.ts';

/** From "Cobrar" to the registered sale. It holds the queue, so whatever is scanned meanwhile is the next sale's. */

export const registro = celda<'enviando' | 'comprobando' | null>(null);

/** With `justo`, in cash and without a question. */
export function cobrar({ justo = false } = {}): void {
  // Another tap of the key, unless something was scanned since: that is the next sale's.
  if (tareas.leer().findLast(({ tipo }) => tipo)?.tipo === 'cobro') return;
  // What is typed from here on is the next sale's, however long this one takes.
  multiplo.poner(undefined);
  const { numero } = pregunta.leer();
  const aSuTurno = async () => {
    // If a scan before it needed an answer, the total isn't the one that the cashier had in mind.
    if (justo && pregunta.leer().numero === numero) return cerrarVenta(true);
    if (hayTarea('entrada')) return enOrden(aSuTurno, 'cobro');
    return cerrarVenta(false);
  };
  enOrden(aSuTurno, 'cobro');
}

/** After a reload in the middle of a charge. */
export function retomarCobro(): void {
  if (borrador.leer().envio) enOrden(yaSeRegistro, 'cobro');
  else if (pagoEnCamino()) cobrar();
}

const pagoEnCamino = () => PASOS.map((area) => area.pagoEnCamino?.(borrador.leer())).find(Boolean);

async function yaSeRegistro(): Promise<boolean> {
  const { envio } = borrador.leer();
  const desenlace = envio && (await (envio.cuerpo ? repetirEnvio(envio.cuerpo) : buscarEnviada()));
  if (desenlace) await terminar(desenlace, await leerConfig());
  return desenlace !== undefined;
}

async function cerrarVenta(justo: boolean): Promise<void> {
  if (borrador.leer().renglones.length === 0 || (await yaSeRegistro())) return;
  const { numero } = pregunta.leer();
  const retoma = pagoEnCamino() !== undefined;
  const cambio = retoma ? undefined : await queCambio();
  let config = await leerConfig();
  const antes = sumasDe(borrador.leer(), config);
  for (const { antesDeCobrar } of retoma ? [] : PASOS) {
    if (antesDeCobrar && !(await antesDeCobrar(borrador.leer(), ponerCliente))) return;
  }
  config = configALaVista() ?? config;
  const sumas = sumasDe(borrador.leer(), config);
  // Whoever was named on the way may pay another price.
  const rechazo = cambio ?? cambioDe(antes, sumas, config, 0);
  let rechazado: PropsCobro['rechazado'] = rechazo && { cierre: {}, rechazo };
  const { faltaCentavos: importeCentavos } = sumas;
  // A sale that is entered again was paid in its own way.
  const enEfectivo = justo && !retoma && !rechazado && !borrador.leer().deNuevo && importeCentavos > 0;
  let cierre: Cierre | undefined = enEfectivo ? { pago: { medio: 'efectivo', importeCentavos } } : undefined;

  // A scan that came before the question is something that was forgotten.
  const nadiePregunto = !justo && !retoma && pregunta.leer().numero === numero;
  if (nadiePregunto && !rechazado && hayTarea('entrada')) return;
  // What was on it may all have left meanwhile.
  while (borrador.leer().renglones.length > 0) {
    cierre ??= await preguntarCierre(config, rechazado);
    if (!cierre) return;
    // Those that it was answered under.
    config = configALaVista() ?? config;
    try {
      const desenlace = await autorizarYEnviar(cierre, config);
      if (desenlace) return terminar(desenlace, config);
    } catch (error) {
      // To pay in another way is no help, and the way to the backups lies outside the question.
      if (porDanos(error)) throw error;
      const antes = sumasDe(borrador.leer(), config);
      const recargo = recargoDe(cierre.pago, config);
      config = await leerConfig({ deNuevo: true });
      await ponerAlDia();
      const cambio = rechazoDe(antes, sumasDe(borrador.leer(), config), config, recargo);
      rechazado = { cierre, rechazo: cambio ?? comoRechazo(error) };
    }
    cierre = undefined;
  }
}

/** A payment that had to be waited for goes into the sale itself: should that be refused, it isn't charged again. */
async function preguntarCierre(
  config: ConfigVentas,
  rechazado: PropsCobro['rechazado'],
): Promise<Cierre | undefined> {
  for (let esperar = pagoEnCamino(); ; ) {
    const pago = await esperar?.();
    if (pago) {
      cambiar((b) => ({ ...b, pagos: [...b.pagos, pago] }));
      if (sumasDe(borrador.leer(), configALaVista() ?? config).faltaCentavos === 0) return {};
    }
    if (rechazado) hayQueLeer();
    // Until it is sent, a scan is something that was forgotten: it goes back to the sale.
    const respuesta = await preguntar<Cierre & { esperar?: PagoEnCamino }>(
      (r) => <Cobro tarifas={config} rechazado={rechazado} {...r} />,
      { cede: !rechazado && !hayTarea('entrada') },
    );
    if (!respuesta?.esperar) return respuesta;
    // Nobody gives that money back if the sale turns out to be another.
    const cambio = respuesta.pago && (await queCambio(respuesta.pago));
    config = configALaVista() ?? config;
    if (borrador.leer().renglones.length === 0) return undefined;
    if (cambio) rechazado = { cierre: respuesta, rechazo: cambio };
    esperar = cambio ? undefined : respuesta.esperar;
  }
}

/**
 * The customer was told what is on show, which another till or another day may have changed since. Gives what to say of
 * that. Where there are only prices to read, the service checks them by itself: too late for `porPedir`, a payment that
 * the customer makes before the sale is sent.
 */
async function queCambio(porPedir?: Pago): Promise<ErrorApi | undefined> {
  const aLaVista = configALaVista();
  const antes = aLaVista && sumasDe(borrador.leer(), aLaVista);
  const recargo = aLaVista ? recargoDe(porPedir, aLaVista) : 0;
  let noSeCobra: ErrorApi | undefined;
  if (porPedir || nombraAlgo(borrador.leer())) {
    registro.poner('enviando');
    noSeCobra = await ponerAlDia().finally(() => registro.poner(null));
  }
  const config = await leerConfig({ deNuevo: porPedir !== undefined });
  const cambio = noSeCobra ?? (antes && cambioDe(antes, sumasDe(borrador.leer(), config), config, recargo));
  if (cambio) noTomar();
  return cambio;
}

const recargoDe = (pago: Pago | undefined, tarifas: Tarifas) =>
  pago ? calcularPago(pago, tarifas).recargoCentavos : 0;

/** The PIN is asked last, for the sale as it is charged, and goes nowhere but into that request. */
async function autorizarYEnviar(cierre: Cierre, config: ConfigVentas): Promise<Desenlace | undefined> {
  const sumas = sumasDe(borrador.leer(), config);
  const cuerpo = entradaDe(borrador.leer(), config, cierre);
  const motivos = paraAutorizar(borrador.leer(), sumas);
  if (motivos.length === 0) return enviar(cuerpo);
  if (puede('ventas', 'editar')) {
    try {
      return await enviar(cuerpo);
    } catch (error) {
      if (!(error instanceof ErrorApi && error.estado === 403)) throw error;
      // The right may have been taken away since this person signed in.
      await releerContexto();
      if (puede('ventas', 'editar')) throw error;
    }
  }

  let anterior: { usuarioId: number; rechazo: ErrorApi } | undefined;
  for (;;) {
    const autorizacion = await preguntar<Consentimiento>((r) => (
      <Autorizar motivos={motivos} totalCentavos={sumas.totalCentavos} anterior={anterior} {...r} />
    ));
    if (!autorizacion) return undefined;
    try {
      return await enviar(cuerpo, autorizacion);
    } catch (error) {
      if (!(error instanceof ErrorApi && [403, 429].includes(error.estado))) throw error;
      anterior = { usuarioId: autorizacion.usuarioId, rechazo: error };
    }
  }
}

type Desenlace = Venta | 'enDuda';

const mandar = (cuerpo: object) => api.post<Venta>('/ventas', cuerpo, { 'tvl-id-venta': borrador.leer().id });

async function enviar(cuerpo: object, autorizacion?: Consentimiento): Promise<Desenlace> {
  const envio = {
    instante: new Date().toISOString(),
    usuario: contexto.leer()?.usuario.nombre ?? '',
    cuerpo: puesto.leer() ? cuerpo : undefined,
  };
  cambiar((b) => ({ ...b, envio }));
  registro.poner('enviando');
  try {
    return await mandar({ ...cuerpo, autorizacion });
  } catch (error) {
    if (envio.cuerpo)
      return await (esPasajero(error) ? repetirEnvio({ ...cuerpo, autorizacion }) : dudar(error));
    if (noSeGuardo(error)) {
      cambiar((b) => ({ ...b, envio: undefined }));
      throw error;
    }
    const venta = await buscarEnviada();
    if (venta) return venta;
    throw new ErrorApi('La venta no llegó a registrarse.', 'Está todo como lo dejaste: cobrala de nuevo.');
  } finally {
    registro.poner(null);
  }
}

const porDanos = (error: unknown) => datosDanados.leer() && comoRechazo(error).estado === 500;

/** A register knows a sale by its id, with connection or without: sending it again is how to ask about it. */
function repetirEnvio(cuerpo: object): Promise<Desenlace> {
  registro.poner('comprobando');
  return insistir(() => mandar(cuerpo))
    .catch(dudar)
    .finally(() => registro.poner(null));
}

/** After any other failure the sale stays on the counter under its id, which can't be registered twice. */
function dudar(error: unknown): Desenlace {
  if (quedoEnDuda(error)) return 'enDuda';
  cambiar((b) => ({ ...b, envio: undefined }));
  throw error;
}

/**
 * No answer doesn't mean no sale. The service knows a repeated `tvl-id-venta` only from a connected register: from
 * its own PC it would register the sale twice. So nothing goes on until its latest sales say what happened.
 */
async function buscarEnviada(): Promise<Venta | undefined> {
  registro.poner('comprobando');
  const ultimas = await insistir(
    () => api.get<Venta[]>('/ventas', { limite: 50 }),
    // A failure says nothing about the sale either. Only where the data are damaged would it go on for ever.
    (error) => !porDanos(error),
  )
    .catch((error) => {
      cambiar((b) => ({ ...b, envio: undefined }));
      throw error;
    })
    .finally(() => registro.poner(null));
  const anterior = cobrada.leer()?.venta.id;
  const venta = ultimas.find((v) => v.id !== anterior && esLaEnviada(borrador.leer(), v));
  if (!venta) cambiar((b) => ({ ...b, envio: undefined }));
  return venta;
}

async function terminar(desenlace: Desenlace, config: ConfigVentas): Promise<void> {
  if (desenlace === 'enDuda') await dejarEnDuda(sumasDe(borrador.leer(), config).totalCentavos < 0);
  else entregar(desenlace, config);
}

async function dejarEnDuda(devuelve: boolean): Promise<void> {
  await dejarSinConfirmar(borrador.leer());
  cambiar(borradorNuevo);
  const que = devuelve ? 'la devolución' : 'la venta';
  avisar(`Se cortó la conexión y no sabemos si ${que} se registró.`, {
    detalle: devuelve
      ? 'Todavía no le des nada: cuando se confirme, acá te decimos qué darle. Podés seguir vendiendo.'
      : 'No la cobres de nuevo: quedó apartada, y se confirma sola cuando vuelva. Podés seguir vendiendo.',
    falla: true,
  });
}

function entregar(venta: Venta, config: ConfigVentas): void {
  const { cliente, telefono } = borrador.leer();
  borrador.poner(borradorNuevo());
  cobrada.poner({ venta, telefono: cliente?.telefono ?? telefono, aLaVista: true });
  refrescar();
  abrirCajonTras(venta.pagos.map((pago) => pago.medio));
  imprimir(venta, config).catch((error) => {
    const detalle = comoRechazo(error).comoSeguir;
    avisar(`La ${nombrarVenta(venta)} quedó cobrada, pero el ticket no salió.`, { detalle, falla: true });
  });
}

async function imprimir(venta: Venta, config: ConfigVentas): Promise<void> {
  const entrega = entregaDe(venta);
  // The bars of a voucher that the customer takes away are on the ticket alone.
  const vaElTicket = !entrega || venta.valeEmitido !== null;
  if (vaElTicket && config.ticket.imprimir === 'siempre') await imprimirComprobante(ticketDe(venta));
  await entrega?.imprimir(config);
}
