/*
 * Gathers this wing's functions into the sets that sales and customer accounts expect from their
 * neighbours. Each set is typed with the receiver's own type, so a hook that is missing or has
 * another signature fails to compile here.
 */
import type { VecinosDeCuenta } from '../clientes/vecinos.ts';
import type { Vecinos } from '../ventas/vecinos.ts';
import { anotarCheque, quitarChequeDeCobro, reponerChequeDeCobro, validarCheque } from './cheques.ts';
import { envasesAlAnular, envasesDeVenta } from './envases.ts';
import {
  actualizarObras,
  controlarSinEntregas,
  crearObra,
  obrasDeVentas,
  salidasEntregadas,
  validarObra,
} from './obras.ts';
import { marcarPedidoVendido, reabrirPedidoDeVenta, reponerPedidoDeVenta } from './pedidos/entregar.ts';
import { controlarPagoDelReparto, controlarVentaDelReparto } from './reparto/rendicion.ts';

/** What this wing does inside a sale and inside a customer's payment. */

export const OBRAS: Vecinos['obras'] = {
  validarObra,
  crearObra,
  controlarSinEntregas,
  actualizarObras,
  salidasEntregadas,
  obrasDeVentas,
};

export const ENVASES: Vecinos['envases'] = { envasesDeVenta, envasesAlAnular };

export const PEDIDOS: Vecinos['pedidos'] = {
  marcarPedidoVendido,
  reabrirPedidoDeVenta,
  reponerPedidoDeVenta,
  controlarVentaDelReparto,
};

/**
 * deudasAparte is left out of the type, so whoever builds the full VecinosDeCuenta has to add it
 * from elsewhere.
 */
export const CHEQUES_Y_REPARTO: Omit<VecinosDeCuenta, 'deudasAparte'> = {
  validarCheque,
  anotarCheque,
  quitarChequeDeCobro,
  reponerChequeDeCobro,
  controlarPagoDelReparto,
};
