/*
 * Keeps what the shop remembers about its online stores in one settings entry, 'tiendas': the
 * service's last word on each store, the times of the last sync and readings, and the price and
 * stock configuration. Each read rebuilds a complete object, filling what the saved entry lacks,
 * and each write lays a partial change over such a read and saves the whole again. Changes to the
 * configuration are also validated and logged, in one transaction.
 */
import { redondear } from '#shared/formato.ts';
import { esRegistro } from '#shared/tablas.ts';
import {
  CONFIG_TIENDAS_INICIAL,
  type ConfigTiendas,
  type EstadoDeTienda,
  type PrecioDeTienda,
  porTienda,
  REDONDEOS_TIENDA,
  TIENDAS,
  type Tienda,
} from '#shared/tiendas.ts';
import type { Base } from '../../../db/conexion.ts';
import { transaccion } from '../../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../../nucleo/ajustes.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import { type Campos, campos, decimalDe, loEscrito, textoONulo } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';

/** As the service told it, with whatever else it said. */
type EstadoDeTiendas = Record<Tienda, Campos & Pick<EstadoDeTienda, 'conectada' | 'cuenta'>>;

interface AjustesTiendas {
  ultimo: EstadoDeTiendas | null;
  /** When it ended. */
  ultimaSincronizacion: string | null;
  /** When it started. */
  ultimaLectura: Record<Tienda, string | null>;
  config: ConfigTiendas;
}

export function leerAjustes(db: Base): AjustesTiendas {
  const { ultimo, ultimaSincronizacion, ultimaLectura, config } = campos(leerAjuste(db, 'tiendas'));
  return {
    ultimo: esRegistro(ultimo) ? comoEstado(ultimo) : null,
    ultimaSincronizacion: textoONulo(ultimaSincronizacion),
    ultimaLectura: porTienda((tienda) => textoONulo(campos(ultimaLectura)[tienda])),
    config: sobre(CONFIG_TIENDAS_INICIAL, campos(config)),
  };
}

/**
 * Pass only the parts that change. The whole entry is rewritten, so an old copy of another part in
 * `cambios` would replace a newer one.
 */
export function guardarAjustes(db: Base, cambios: Partial<AjustesTiendas>): void {
  guardarAjuste(db, 'tiendas', { ...leerAjustes(db), ...cambios });
}

/**
 * Only a literal true counts as connected; a missing store comes out as not connected and without
 * an account. The cleaned stores are spread last so that they win over the raw ones.
 */
export function comoEstado(dicho: Campos): EstadoDeTiendas {
  const deCadaUna = porTienda((tienda) => {
    const estado = campos(dicho[tienda]);
    return { ...estado, conectada: estado.conectada === true, cuenta: textoONulo(estado.cuenta) };
  });
  return { ...dicho, ...deCadaUna };
}

/** By what the service said last. */
export function tiendasConectadas(db: Base): Tienda[] {
  const { ultimo } = leerAjustes(db);
  return TIENDAS.filter((tienda) => ultimo?.[tienda].conectada);
}

/** The stores get it with the next sync, which compares every listing again. */
export function guardarConfigTiendas(db: Base, cambios: Campos, usuarioId: number): ConfigTiendas {
  return transaccion(db, () => {
    const pedida = sobre(leerAjustes(db).config, cambios);
    // Validated after merging, so stored values are checked along with the new ones. An error here
    // leaves the transaction with nothing saved or logged.
    const config = { ...pedida, ...porTienda((tienda) => precioValido(pedida[tienda])) };
    const { tiendanube, mercadolibre, reserva } = config;
    // `Number.isInteger` turns away NaN and fractions too: 2.5 units is refused, not rounded.
    if (!(Number.isInteger(reserva) && reserva >= 0 && reserva <= 1000))
      throw new ErrorUsuario('La reserva tiene que ser un número entero de unidades.');
    guardarAjustes(db, { config });
    registrar(db, {
      usuarioId,
      accion: 'modificar',
      entidad: 'tiendas_online',
      descripcion: `Cambió la configuración de las tiendas online (Tiendanube +${tiendanube.recargo} %, Mercado Libre +${mercadolibre.recargo} %, reserva ${reserva})`,
    });
    return config;
  });
}

/** What `cambios` doesn't say stays as it is. */
function sobre(config: ConfigTiendas, cambios: Campos): ConfigTiendas {
  // Serves both for a user's changes over the current values and for the saved entry over the
  // defaults. {tiendanube: {recargo: 10}} changes that surcharge and leaves its rounding, the
  // other store and the reserve alone.
  const numero = (valor: unknown, actual: number) => decimalDe(loEscrito(valor) ?? actual);
  return {
    ...porTienda((tienda) => ({
      recargo: numero(campos(cambios[tienda]).recargo, config[tienda].recargo),
      redondeo: numero(campos(cambios[tienda]).redondeo, config[tienda].redondeo),
    })),
    reserva: numero(cambios.reserva, config.reserva),
    soloMarcados: Boolean(cambios.soloMarcados ?? config.soloMarcados),
  };
}

function precioValido({ recargo, redondeo }: PrecioDeTienda): PrecioDeTienda {
  // Written as a negated range so that NaN fails it as well. The check comes before the rounding:
  // 300.001 is refused although it would round to 300.
  if (!(recargo >= 0 && recargo <= 300))
    throw new ErrorUsuario('El recargo tiene que ser entre 0 % y 300 %.');
  if (!REDONDEOS_TIENDA.some((paso) => paso === redondeo))
    throw new ErrorUsuario('Elegí cómo redondear el precio.');
  return { recargo: redondear(recargo, 2), redondeo };
}
