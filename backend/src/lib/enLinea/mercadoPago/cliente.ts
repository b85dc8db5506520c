/*
 * Sets up the client through which the shop talks to the online service about Mercado Pago, and
 * turns each kind of refusal into a phrase for the person at the till. Each phrase is a message,
 * mostly followed by what to do next.
 */
import { MP_SIN_CUENTA } from '#shared/mercadoPago.ts';
import { clienteDe, type Frase } from '../terceros.ts';

const SE_CONECTA = 'Se conecta en Configuración → Ventas y precios.';

const SE_CORRIGE =
  'Se corrige en Configuración → Ventas y precios → Cobro con Mercado Pago. Mientras, cobrá con otro medio.';

const SIN_CONEXION: Frase = [
  'No hay conexión con Mercado Pago.',
  'Cobrá con otro medio. Si el cliente ya pagó, fijate en el celular del comercio y marcalo a mano.',
];

/** The shop never calls Mercado Pago itself: the online service holds the link to its account. */
export const { pedir } = clienteDe({
  prefijo: '/api/v1/mp',
  segundos: 20,
  dondeSeManeja: 'Mercado Pago se configura en la PC principal del comercio.',
  sinConexion: SIN_CONEXION,
  rechazos: {
    503: () => ['La conexión con Mercado Pago todavía no está habilitada.', 'Escribinos y la activamos.'],
    // The service's own text is shown, except for the code `MP_SIN_CUENTA`, which is compared and
    // replaced by a readable sentence.
    409: (error = 'Mercado Pago no lo aceptó.') => [
      error === MP_SIN_CUENTA ? 'Falta conectar la cuenta de Mercado Pago.' : error,
      SE_CONECTA,
    ],
    // Without a text from the service there is no phrase of its own here, nor for 422.
    400: (error) => (error ? [error] : undefined),
    422: (error) => (error ? [error, SE_CORRIGE] : undefined),
    502: () => ['Mercado Pago no respondió bien.', 'Probá de nuevo en un rato o cobrá con otro medio.'],
  },
  otroFallo: ['No se pudo hacer con Mercado Pago.', 'Probá de nuevo en un rato. Si sigue igual, pedí ayuda.'],
});
