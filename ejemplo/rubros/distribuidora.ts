/*
 * Builds the record of a wholesaler by reusing shelves that belong to retail shops. Each borrowed
 * shelf goes through porMayor, which copies it and then writes wholesale figures over the copy, so
 * the retail object stays as it was. Whatever porMayor doesn't name comes through untouched, above
 * all the list text and the vence flag, so an edit to a shared list also changes what is stocked
 * here. The spread has to come first: placed last, it would put the retail figures back. All of
 * this runs once, when the module loads.
 */
import type { Estante } from '../lista.ts';
import { conPermisos, encargado, type Negocio, vendedor } from '../negocio.ts';
import { BEBIDAS, CERVEZAS, GOLOSINAS, SNACKS } from './kiosco.ts';
import { CONGELADOS, LACTEOS, LIMPIEZA, PERFUMERIA, SECOS } from './supermercado.ts';

/** The same shelves as a wholesaler sells them: cheaper, in quantities, and earning little on each. */
const porMayor = (estante: Estante, sale: number, proveedor: string): Estante => ({
  ...estante,
  sale,
  proveedor,
  gana: 16,
  lleva: 24,
  rebaja: 18,
});

/**
 * Tracing one shelf: BEBIDAS arrives with sale 26, gana 38 and lleva 2 and leaves with 22, 16 and
 * 24, while vence stays true. SNACKS gets a second spread so that categoria, written after it,
 * wins over 'Snacks'; two shelves therefore carry 'Golosinas', just as two carry 'Bebidas'. The
 * disposables skip porMayor, so they keep their own gana of 30 and lleva of 10 and have no rebaja.
 * The shares in pagan add up to 100, but the sale figures add up to 109, so don't read those as
 * percentages.
 */
export const DISTRIBUIDORA: Negocio = {
  comercio: 'Distribuidora Tres Arroyos Chico',
  domicilio: 'Parque Industrial, lote 14, Chivilcoy',
  dueno: 'Alberto Marchetti',
  empleados: [
    conPermisos(encargado('Verónica Marchetti'), { pedidos: 'editar', reparto: 'editar', cheques: 'editar' }),
    conPermisos(vendedor('Darío Luna'), { pedidos: 'editar', preventa: 'ver' }),
    conPermisos(vendedor('Emanuel Toledo'), { pedidos: 'editar', preventa: 'ver' }),
    vendedor('Cintia Vargas'),
  ],
  horario: { semana: '7-16', sabado: '7-12' },
  picos: [8, 10, 14],
  ventasPorDia: 32,
  renglones: 8,
  renglonesPedidos: 150,
  pagan: { cuenta: 42, transferencia: 31, efectivo: 24, debito: 3 },
  clientes: 160,
  aComercios: true,
  estantes: [
    porMayor(SECOS, 28, 'Molinos y Granos del Centro'),
    porMayor(BEBIDAS, 22, 'Embotelladora Aguas Claras'),
    porMayor(CERVEZAS, 9, 'Cervecera del Delta'),
    porMayor(GOLOSINAS, 17, 'Fábrica Don Braulio'),
    { ...porMayor(SNACKS, 8, 'Fábrica La Rejilla'), categoria: 'Golosinas' },
    porMayor(LIMPIEZA, 9, 'Laboratorios Blancura'),
    porMayor(PERFUMERIA, 4, 'Laboratorios Blancura'),
    porMayor(LACTEOS, 5, 'Usina Láctea Tambo Viejo'),
    porMayor(CONGELADOS, 2, 'Fríos del Puerto'),
    {
      categoria: 'Descartables',
      proveedor: 'Plásticos Once',
      gana: 30,
      sale: 5,
      lleva: 10,
      lista: `
        Vaso descartable       | Usitira  | 180 cc x 100 4.900 / 300 cc x 50 4.600
        Bandeja de cartón      | Usitira  | N.º 4 x 100 12.900
        Bolsa camiseta         | Usitira  | 40 x 50 x 100 4.900 / 50 x 60 x 100 7.900
        Servilletas            | Nubecita | x 1000 7.400
        Film                   | Usitira  | 38 cm x 600 m 29.900
        Papel de aluminio      | Usitira  | 30 cm x 5 m 2.400
        Cubiertos descartables | Usitira  | x 50 3.900
        Rollo térmico          | Usitira  | 57 x 30 m x 10 9.900 / 80 x 60 m x 10 24.900`,
    },
  ],
};
