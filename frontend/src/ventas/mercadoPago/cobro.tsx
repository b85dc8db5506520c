import { type CobroMp, sinConfirmar, tipoDeCobro } from '#shared/mercadoPago.ts';
import { api, comoRechazo, ErrorApi, noSeGuardo, sinConexion } from '@/nucleo/api/cliente.ts';
import { refrescar } from '@/nucleo/api/consultas.ts';
import { type Celda, celda } from '@/nucleo/celda.ts';
import type { Pago } from '@/ventas/vender/cuentas/borrador.ts';
import { preguntar } from '@/ventas/vender/mostrador/cola.ts';
import { borrador, cambiar } from '@/ventas/vender/mostrador/estado.ts';
import {
  avisarSinCancelar,
  avisarSuelto,
  conPaciencia,
  darPorTerminado,
  insistirEnCancelar,
  pausa,
} from './cancelar.ts';
import { type Espera, Esperando } from './Esperando.tsx';
import { marcadosAMano, sinTerminar } from './recordados.ts';
import type { EnLaVenta } from './reglas.ts';

/**
 * A charge, from the till's side. It has the turn in the queue, and goes on whether or not its dialog is on show.
 * The cashier can always leave it: what is left behind is cancelled as soon as the service can be reached.
 */

type EnCamino = NonNullable<EnLaVenta['porMercadoPago']>;

const CADA_MS = 1500;

export function empezarCobro(enCamino: EnCamino): Promise<Pago | undefined> {
  const cobro = new CobroEnCamino(enCamino);
  cobro.empezar();
  return cobro.esperar();
}

/** After a reload. One that had no answer yet isn't started again by itself: the customer may be paying it. */
export async function seguirCobro(): Promise<Pago | undefined> {
  const { porMercadoPago } = borrador.leer();
  return porMercadoPago && new CobroEnCamino(porMercadoPago).esperar();
}

class CobroEnCamino {
  private readonly enCamino: EnCamino;
  private readonly tipo: CobroMp['tipo'];
  private readonly espera: Celda<Espera>;
  /** Of the latest try, once the service has answered it. */
  private id: Promise<number | undefined>;
  private desenlace?: { mercadoPago: Pago['mercadoPago'] };
  private cerrarDialogo = () => {};

  constructor({ cobroId, ...enCamino }: EnCamino) {
    this.enCamino = enCamino;
    this.tipo = tipoDeCobro(enCamino.pago.medio) ?? 'qr';
    this.espera = celda<Espera>(cobroId === undefined ? this.sinEmpezar(SIN_NOTICIAS) : { cobroId });
    this.id = Promise.resolve(cobroId);
  }

  empezar(): void {
    const { enCamino, tipo } = this;
    const { importeCentavos } = enCamino;
    this.espera.poner({});
    guardar(enCamino);
    this.id = api.post<CobroMp>('/mercadopago/cobros', { tipo, importeCentavos }).then(
      (cobro) => {
        sinTerminar.poner([...sinTerminar.leer(), cobro.id]);
        if (!this.desenlace) guardar({ ...enCamino, cobroId: cobro.id });
        this.poner({ cobroId: cobro.id });
        this.notar(cobro);
        return cobro.id;
      },
      (error) => void this.poner(this.sinEmpezar(error)),
    );
  }

  /** Without its id nobody can follow or cancel it, and the Point and the printed sign take a payment all the same. */
  private sinEmpezar(error: unknown): Espera {
    const sePagaSinPantalla = this.tipo === 'point' || this.enCamino.conCartel;
    return { problema: comoRechazo(error), pudoEmpezar: sePagaSinPantalla && !noSeGuardo(error) };
  }

  async esperar(): Promise<Pago | undefined> {
    this.seguir();
    await preguntar(({ alCerrar }) => {
      this.cerrarDialogo = alCerrar;
      return (
        <Esperando
          espera={this.espera}
          tipo={this.tipo}
          importeCentavos={this.enCamino.importeCentavos}
          alPreguntar={() => this.consultar(true)}
          alProbar={() => this.empezar()}
          alCancelar={() => this.dejar(undefined)}
          alMarcar={() => this.dejar({ aMano: true })}
        />
      );
    });
    guardar(undefined);
    refrescar();
    return this.desenlace?.mercadoPago && { ...this.enCamino.pago, ...this.desenlace };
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
      // A register's copy would say that there is no such charge.
      const problema = sinConexion.leer() ? SIN_PRINCIPAL : comoRechazo(error);
      if (cobroId === this.espera.leer().cobroId) this.poner({ problema });
    }
  }

  /** The customer may have been quicker than the cashier, and then the charge pays after all. */
  private async dejar(aMano: { aMano: true } | undefined): Promise<void> {
    if (this.espera.leer().saliendo) return;
    this.poner({ saliendo: true });
    const cancelado = await conPaciencia(this.cancelar());
    if (this.desenlace) return;
    if (aMano) this.id.then((id) => id && marcadosAMano.poner([...marcadosAMano.leer().slice(-20), id]));
    else if (!cancelado) avisarSinCancelar();
    this.terminar(aMano);
  }

  private async cancelar(): Promise<boolean> {
    const id = await this.id;
    if (id === undefined) return !this.espera.leer().pudoEmpezar;
    if (this.estaCerrado()) return true;
    const cobro = await insistirEnCancelar(id);
    if (!cobro) return false;
    this.notar(cobro);
    if (cobro.estado === 'pagado' && !this.desenlace?.mercadoPago) avisarSuelto(cobro);
    return true;
  }

  /** An answer may be about an earlier try, or older than the one before it. */
  private notar(cobro: CobroMp): void {
    if (!sinConfirmar(cobro.estado)) darPorTerminado(cobro.id);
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

const SI_YA_PAGO = 'Si el cliente ya pagó, fijate en el celular del comercio y marcalo a mano.';

const SIN_NOTICIAS = new ErrorApi('No se sabe si el cobro llegó a empezar.', SI_YA_PAGO, 0);

const SIN_PRINCIPAL = new ErrorApi(
  'Sin conexión con la PC principal no se sabe si entró el pago.',
  SI_YA_PAGO,
);
