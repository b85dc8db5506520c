import type { Migracion } from '../herramientas.ts';
import { m001 } from './m001-base.ts';
import { m002 } from './m002-productos.ts';
import { m003 } from './m003-adjuntos-importaciones.ts';
import { m004 } from './m004-recuperar-pin.ts';
import { m005 } from './m005-mejoras-rubros.ts';
import { m006 } from './m006-ventas-caja.ts';
import { m007 } from './m007-caja-completa.ts';
import { m008 } from './m008-compras-clientes.ts';
import { m009 } from './m009-red-copias.ts';
import { m010 } from './m010-petshop.ts';
import { m011 } from './m011-facturas.ts';
import { m012 } from './m012-clientes-fiscal.ts';
import { m013 } from './m013-rodados.ts';
import { m014 } from './m014-novedades.ts';
import { m015 } from './m015-compras-factura.ts';
import { m016 } from './m016-equivalencias.ts';
import { m017 } from './m017-vendedores.ts';
import { m018 } from './m018-listas-proveedor.ts';
import { m019 } from './m019-kits-rollos.ts';
import { m020 } from './m020-obras.ts';
import { m021 } from './m021-financiacion.ts';
import { m022 } from './m022-resumen-fiado.ts';
import { m023 } from './m023-recuento-a-mano.ts';
import { m024 } from './m024-gastos.ts';
import { m025 } from './m025-vista-simple.ts';
import { m026 } from './m026-venta-mascota.ts';
import { m027 } from './m027-encargo-llega.ts';
import { m028 } from './m028-cliente-talle.ts';
import { m029 } from './m029-turno-atiende.ts';
import { m030 } from './m030-vehiculos.ts';
import { m031 } from './m031-taller.ts';
import { m032 } from './m032-chapa.ts';
import { m033 } from './m033-estetica.ts';
import { m034 } from './m034-revision.ts';
import { m035 } from './m035-diferencias.ts';
import { m036 } from './m036-reserva-parcial.ts';
import { m037 } from './m037-recepcion.ts';
import { m038 } from './m038-confirmar-caja.ts';
import { m039 } from './m039-precio-sugerido.ts';
import { m040 } from './m040-agencia-c.ts';
import { m041 } from './m041-distribuidora.ts';
import { m042 } from './m042-reparto.ts';
import { m043 } from './m043-clientes-celular.ts';
import { m044 } from './m044-para-completar.ts';
import { m045 } from './m045-distribuidora-envases.ts';
import { m046 } from './m046-pedidos-preparados.ts';
import { m047 } from './m047-codigo-clientes-proveedores.ts';
import { m048 } from './m048-lavadero.ts';
import { m049 } from './m049-mercado-pago.ts';
import { m050 } from './m050-celular-chofer.ts';
import { m051 } from './m051-tiendas-online.ts';
import { m052 } from './m052-bicicleteria.ts';
import { m053 } from './m053-menu-persona.ts';
import { m054 } from './m054-sugerencias.ts';
import { m055 } from './m055-indices.ts';
import { m056 } from './m056-perdidas.ts';
import { m057 } from './m057-copias-de-cajas.ts';
import { m058 } from './m058-orden-del-stock.ts';
import { m059 } from './m059-devoluciones.ts';
import { m060 } from './m060-esperas-de-cajas.ts';
import { m061 } from './m061-sumas.ts';
import { m062 } from './m062-esperas-cobradas.ts';
import { m063 } from './m063-nombres.ts';
import { m064 } from './m064-listas.ts';
import { m065 } from './m065-preventistas.ts';
import { m066 } from './m066-pagos-con.ts';
import { m067 } from './m067-momento-del-stock.ts';
import { m068 } from './m068-precio-acordado.ts';
import { m069 } from './m069-sin-entregar.ts';
import { m070 } from './m070-devuelto-de-cada-venta.ts';
import { m071 } from './m071-quien-anoto-el-service.ts';
import { m072 } from './m072-movimientos-una-vez.ts';
import { m073 } from './m073-sin-stock.ts';
import { m074 } from './m074-sin-talle.ts';
import { m075 } from './m075-costo-de-los-packs.ts';
import { m076 } from './m076-precios-de-antes.ts';
import { m077 } from './m077-descuentos-en-cadena.ts';
import { m078 } from './m078-de-que-lote.ts';
import { m079 } from './m079-formato-por-titulos.ts';
import { m080 } from './m080-medidas-en-la-busqueda.ts';
import { m081 } from './m081-que-bici-volvio.ts';
import { m082 } from './m082-costo-del-precio.ts';
import { m083 } from './m083-cotizacion-de-la-venta.ts';
import { m084 } from './m084-a-quien-se-compra.ts';
import { m085 } from './m085-cuenta-con-el-dueno.ts';
import { m086 } from './m086-lo-que-se-dijo.ts';
import { m087 } from './m087-lo-que-se-tiro.ts';
import { m088 } from './m088-precio-por-kilo.ts';
import { m089 } from './m089-moneda-de-las-listas.ts';
import { m090 } from './m090-formatos-por-archivo.ts';
import { m091 } from './m091-orden-devuelta.ts';
import { m092 } from './m092-de-una-compra.ts';
import { m093 } from './m093-renglones-de-la-orden.ts';

/** In the order in which they are applied. */
export const MIGRACIONES: readonly Migracion[] = [
  m001,
  m002,
  m003,
  m004,
  m005,
  m006,
  m007,
  m008,
  m009,
  m010,
  m011,
  m012,
  m013,
  m014,
  m015,
  m016,
  m017,
  m018,
  m019,
  m020,
  m021,
  m022,
  m023,
  m024,
  m025,
  m026,
  m027,
  m028,
  m029,
  m030,
  m031,
  m032,
  m033,
  m034,
  m035,
  m036,
  m037,
  m038,
  m039,
  m040,
  m041,
  m042,
  m043,
  m044,
  m045,
  m046,
  m047,
  m048,
  m049,
  m050,
  m051,
  m052,
  m053,
  m054,
  m055,
  m056,
  m057,
  m058,
  m059,
  m060,
  m061,
  m062,
  m063,
  m064,
  m065,
  m066,
  m067,
  m068,
  m069,
  m070,
  m071,
  m072,
  m073,
  m074,
  m075,
  m076,
  m077,
  m078,
  m079,
  m080,
  m081,
  m082,
  m083,
  m084,
  m085,
  m086,
  m087,
  m088,
  m089,
  m090,
  m091,
  m092,
  m093,
];
