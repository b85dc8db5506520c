import { formatearDinero } from '#shared/formato.ts';
import { type CobroMp, sinConfirmar, tipoDeCobro } from '#shared/mercadoPago.ts';
import { api, comoRechazo, ErrorApi } from '@/api/cliente.ts';
import { refrescar } from '@/api/consultas.ts';
import { type Celda, celda, celdaGuardada } from '@/celda.ts';
import { avisar } from '@/componentes/Avisos.tsx';
import type { Pago } from '@/pantallas/vender/cuentas/borrador.ts';
import { preguntar } from '@/pantallas/vender/mostrador/cola.ts';
import { borrador, cambiar } from '@/pantallas/vender/mostrador/estado.ts';
import { type Espera, Esperando } from './Esperando.tsx';
import type { EnLaVenta } from './reglas.ts';

/**
 * A charge, from the till's side. It has the turn in the queue, and goes on whether or not its dialog is on show.
 * The cashier can always leave it: what is left behind is cancelled as soon as the service can be reached.
 */

type EnCamino = NonNullable<EnLaVenta['porMercadoPago']>;

const CADA_MS = 1500;
/** How long a cashier who leaves waits to hear whether the customer was quicker. */
const PACIENCIA_MS = 3000;

/** Charges whose payment is in a sale already, on the cashier's word: they must not pay for another. */
export const marcadosAMano = celdaGuardada<number[]>('mp-a-mano', [], Array.isArray);

export function empezarCobro(pago: Pago, importeCentavos: number): Promise<Pago | undefined> {
  const cobro = new CobroEnCamino({ pago, importeCentavos });
  cobro.empezar();
  return cobro.esperar();
}

/** After a reload. One that had no answer yet isn't started again by itself: the customer may be paying it. */
export async function seguirCobro(): Promise<Pago | undefined> {
  const { porMercadoPago } = borrador.leer();
  return porMercadoPago && new CobroEnCamino(porMercadoPago).esperar();
}

class CobroEnCamino {
  private readonly pago: Pago;
  private readonly importeCentavos: number;
  private readonly tipo: CobroMp['tipo'];
  private readonly espera: Celda<Espera>;
  /** Of the latest try, once the service has answered it. */
  private id: Promise<number | undefined>;
  private desenlace?: { mercadoPago: Pago['mercadoPago'] };
  private cerrarDialogo = () => {};

  constructor({ pago, importeCentavos, cobroId }: EnCamino) {
    this.pago = pago;
    this.importeCentavos = importeCentavos;
    this.tipo = tipoDeCobro(pago.medio) ?? 'qr';
    this.espera = celda<Espera>(cobroId === undefined ? { problema: SIN_NOTICIAS } : { cobroId });
    this.id = Promise.resolve(cobroId);
  }

  empezar(): void {
    const { pago, importeCentavos, tipo } = this;
    this.espera.poner({});
    guardar({ pago, importeCentavos });
    this.id = api.post<CobroMp>('/mercadopago/cobros', { tipo, importeCentavos }).then(
      (cobro) => {
        if (!this.desenlace) guardar({ pago, importeCentavos, cobroId: cobro.id });
        this.poner({ cobroId: cobro.id });
        this.notar(cobro);
        return cobro.id;
      },
      (error) => void this.poner({ problema: comoRechazo(error) }),
    );
  }

  async esperar(): Promise<Pago | undefined> {
    this.seguir();
    await preguntar(({ alCerrar }) => {
      this.cerrarDialogo = alCerrar;
      return (
        <Esperando
          espera={this.espera}
          tipo={this.tipo}
          importeCentavos={this.importeCentavos}
          alPreguntar={() => this.consultar(true)}
          alProbar={() => this.empezar()}
          alCancelar={() => this.dejar(undefined)}
          alMarcar={() => this.dejar({ aMano: true })}
        />
      );
    });
    guardar(undefined);
    refrescar();
    return this.desenlace?.mercadoPago && { ...this.pago, ...this.desenlace };
  }

  private async seguir(): Promise<void> {
    while (!this.desenlace) {
      await this.consultar(false);
      await pausa(CADA_MS);
    }
  }

  private async consultar(ahora: boolean): Promise<void> {
    const { cobroId } = this.espera.leer();
    if (cobroId === undefined || this.estaCerrado()) return;
    try {
      this.notar(await api.get<CobroMp>(`/mercadopago/cobros/${cobroId}`, { ahora }));
    } catch (error) {
      if (cobroId === this.espera.leer().cobroId) this.poner({ problema: comoRechazo(error) });
    }
  }

  /** The customer may have been quicker than the cashier, and then the charge pays after all. */
  private async dejar(aMano: { aMano: true } | undefined): Promise<void> {
    if (this.espera.leer().saliendo) return;
    this.poner({ saliendo: true });
    const cancelado = await Promise.race([this.cancelar(), pausa(PACIENCIA_MS)]);
    if (this.desenlace) return;
    if (aMano) this.id.then((id) => id && marcadosAMano.poner([...marcadosAMano.leer().slice(-20), id]));
    else if (!cancelado) avisarSinCancelar();
    this.terminar(aMano);
  }

  private async cancelar(): Promise<boolean> {
    const id = await this.id;
    if (id === undefined || this.estaCerrado()) return true;
    const cobro = await insistirEnCancelar(id);
    if (!cobro) return false;
    this.notar(cobro);
    if (cobro.estado === 'pagado' && !this.desenlace?.mercadoPago) avisarSuelto(cobro);
    return true;
  }

  /** An answer may be about an earlier try, or older than the one before it. */
  private notar(cobro: CobroMp): void {
    if (cobro.id !== this.espera.leer().cobroId || (this.estaCerrado() && sinConfirmar(cobro.estado))) return;
    this.poner({ cobro, problema: undefined });
    if (cobro.estado === 'pagado') this.terminar({ cobroId: cobro.id });
  }

  private terminar(mercadoPago: Pago['mercadoPago']): void {
    this.desenlace ??= { mercadoPago };
    this.cerrarDialogo();
  }

  private estaCerrado(): boolean {
    const { cobro } = this.espera.leer();
    return cobro !== undefined && !sinConfirmar(cobro.estado);
  }

  private poner(cambios: Espera): void {
    this.espera.poner({ ...this.espera.leer(), ...cambios });
  }
}

const guardar = (porMercadoPago: EnCamino | undefined) => cambiar((b) => ({ ...b, porMercadoPago }));

const pausa = (ms: number) => new Promise<void>((listo) => setTimeout(listo, ms));

const SIN_NOTICIAS = new ErrorApi(
  'No se sabe si el cobro llegó a empezar.',
  'Si el cliente ya pagó, fijate en el celular del comercio y marcalo a mano.',
);

/** About a quarter of an hour, by when a charge has lapsed. */
const INTENTOS = 90;

/** Until the service says how the charge ended: the customer may still pay one that stays open. */
async function insistirEnCancelar(id: number): Promise<CobroMp | undefined> {
  for (let intento = 0; intento < INTENTOS; intento++) {
    const cobro = await api.post<CobroMp>(`/mercadopago/cobros/${id}/cancelar`).catch(() => undefined);
    if (cobro && !sinConfirmar(cobro.estado)) return cobro;
    await pausa(intento < 3 ? CADA_MS : 10_000);
  }
  return undefined;
}

function avisarSinCancelar(): void {
  avisar('Todavía no se pudo cancelar el cobro de Mercado Pago.', {
    detalle: 'Se sigue probando. Antes de cobrar de otra forma, fijate que el cliente no lo haya pagado.',
    falla: true,
  });
}

function avisarSuelto({ importeCentavos }: CobroMp): void {
  avisar(`Entró el pago de ${formatearDinero(importeCentavos)} por Mercado Pago que habías cancelado.`, {
    detalle: 'Quedó sin venta: se ofrece al cobrar con el mismo medio.',
    falla: true,
  });
  refrescar();
}
