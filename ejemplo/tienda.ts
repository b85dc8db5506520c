import type { Base } from '#servidor/db/conexion.ts';
import { filas, sql } from '#servidor/db/sql.ts';
import { guardarRecargas, leerRecargas } from '#servidor/lib/caja/cobros.ts';
import { guardarCuotas } from '#servidor/lib/caja/cuotas.ts';
import { guardarMediosPago } from '#servidor/lib/caja/medios.ts';
import { guardarCliente } from '#servidor/lib/clientes/guardar.ts';
import { guardarComercio } from '#servidor/lib/nucleo/comercio.ts';
import { funcionesActivas } from '#servidor/lib/nucleo/funciones.ts';
import { configurar } from '#servidor/lib/nucleo/sistema.ts';
import { cambiarMiPin, crearUsuario, type Usuario } from '#servidor/lib/nucleo/usuarios.ts';
import { guardarPromocion } from '#servidor/lib/ventas/promociones.ts';
import type { Funcion } from '#shared/funciones.ts';
import type { Modulo } from '#shared/permisos.ts';
import type { Rubro } from '#shared/rubros.ts';
import type { Azar } from './azar.ts';
import { cargarCatalogo, type EnVenta } from './catalogo.ts';
import { comercio, persona, telefono } from './gente.ts';
import { precioRedondo } from './lista.ts';
import type { Negocio } from './negocio.ts';

/** A shop that has opened, as its days see it. */
export interface Tienda {
  db: Base;
  azar: Azar;
  negocio: Negocio;
  funciones: ReadonlySet<Funcion>;
  dueno: Usuario;
  empleados: readonly Usuario[];
  clientes: readonly ClienteConocido[];
  articulos: readonly EnVenta[];
  /** For each article, the part of all sales that it and those before it have. */
  acumulado: Float64Array;
}

export interface ClienteConocido {
  id: number;
  nombre: string;
  telefono: string;
}

export const PIN_DUENO = '1234';
export const PIN_EMPLEADOS = '4321';
const PIN_PROVISORIO = '9080';

/** The first day: who works there, what it sells and to whom. */
export function abrirTienda(
  db: Base,
  rubro: Rubro,
  negocio: Negocio,
  azar: Azar,
  productos: number | undefined,
): Tienda {
  const { dueno } = configurar(db, {
    comercio: negocio.comercio,
    rubro,
    dueno: negocio.dueno,
    pin: PIN_DUENO,
  });
  guardarComercio(db, { domicilio: negocio.domicilio, telefono: telefono(azar) }, dueno.id);
  const funciones = funcionesActivas(db);
  configurarCobros(db, funciones);
  const empleados = negocio.empleados.map((empleado) => {
    const { id } = crearUsuario(db, { ...empleado, pin: PIN_PROVISORIO }, dueno.id);
    return cambiarMiPin(db, id, PIN_EMPLEADOS);
  });
  const articulos = cargarCatalogo(db, negocio, productos, dueno.id, funciones, azar);
  if (funciones.has('promociones')) armarPromociones(db, articulos, dueno.id);
  let suma = 0;
  return {
    db,
    azar,
    negocio,
    funciones,
    dueno,
    empleados,
    clientes: cargarClientes(db, negocio, azar, dueno.id),
    articulos,
    acumulado: Float64Array.from(articulos, ({ peso }) => (suma += peso)),
  };
}

/** Somebody who may change things of that module. */
export function quienPuede({ azar, dueno, empleados }: Tienda, modulo: Modulo): Usuario {
  return azar.elegir([dueno, ...empleados].filter((u) => u.permisos[modulo] === 'editar'));
}

/** An article, those that sell most more often. */
export function elegirArticulo({ azar, articulos, acumulado }: Tienda): EnVenta {
  const punto = azar.numero() * (acumulado.at(-1) ?? 0);
  let desde = 0;
  let hasta = acumulado.length - 1;
  while (desde < hasta) {
    const medio = (desde + hasta) >> 1;
    if ((acumulado[medio] ?? 0) > punto) hasta = medio;
    else desde = medio + 1;
  }
  return articulos[desde] ?? azar.elegir(articulos);
}

function configurarCobros(db: Base, funciones: ReadonlySet<Funcion>): void {
  if (funciones.has('recargo_medio_pago')) guardarMediosPago(db, [{ id: 'credito', recargo: 10 }], funciones);
  if (funciones.has('precio_cuotas')) {
    guardarCuotas(db, [
      { cuotas: 3, recargo: 12 },
      { cuotas: 6, recargo: 25 },
    ]);
  }
  if (funciones.has('recargas_servicios')) guardarRecargas(db, { ...leerRecargas(db), comision: 3 });
}

function cargarClientes(db: Base, negocio: Negocio, azar: Azar, autorId: number): ClienteConocido[] {
  return Array.from({ length: negocio.clientes }, (_, i) => {
    const datos = negocio.aComercios ? comercio(azar, i) : persona(azar, i);
    const tope = negocio.aComercios ? azar.entre(3, 15) * 1_000_000 : azar.entre(5, 30) * 10_000;
    const { id, nombre } = guardarCliente(
      db,
      null,
      { ...datos, ...(azar.pasa(0.5) && { topeCentavos: tope * 100 }) },
      autorId,
    );
    return { id, nombre, telefono: datos.telefono };
  });
}

/** With what sells most and earns enough, so that they show in the tickets. */
function armarPromociones(db: Base, articulos: readonly EnVenta[], autorId: number): void {
  const masVendidos = articulos.toSorted((a, b) => b.peso - a.peso).map((a) => a.varianteId);
  const [uno, dos, tres, cuatro] = filas<{ id: number; precio: number }>(
    db,
    sql`SELECT DISTINCT p.id, p.precio_centavos / 100 AS precio
        FROM json_each(${JSON.stringify(masVendidos.slice(0, 80))}) elegida
        JOIN variantes v ON v.id = elegida.value JOIN productos p ON p.id = v.producto_id
        WHERE p.unidad = 'u' AND p.pack_variante_id IS NULL
          AND p.precio_centavos > p.costo_centavos * 1.25 AND p.controla_stock = 1
        ORDER BY elegida.key LIMIT 4`,
  );
  if (!uno || !dos || !tres || !cuatro) return;
  const promociones = [
    {
      nombre: 'La segunda, 20 % menos',
      tipo: 'segunda',
      porcentaje: 20,
      productos: [{ productoId: uno.id }],
    },
    {
      nombre: 'Llevando 3 sale menos',
      tipo: 'cantidad',
      lleva: 3,
      precioCentavos: precioRedondo(dos.precio * 0.9) * 100,
      productos: [{ productoId: dos.id }],
    },
    {
      nombre: 'Combo de la semana',
      tipo: 'combo',
      precioCentavos: precioRedondo((tres.precio + cuatro.precio) * 0.9) * 100,
      productos: [{ productoId: tres.id }, { productoId: cuatro.id }],
    },
  ];
  for (const promocion of promociones) guardarPromocion(db, null, promocion, autorId);
}
