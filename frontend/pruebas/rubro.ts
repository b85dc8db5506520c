import { expect, test } from 'vitest';
import type { Persona, ServidorDePrueba } from '#pruebas/servidor.ts';
import type { Rubro } from '#shared/rubros.ts';
import { recorrerFormularios } from './formularios.ts';
import { cargar } from './mostrador.ts';
import { vaciosSinSalida } from './pantallas.ts';
import { comercioConPantallas, puestoDe } from './puesto.ts';
import { corrector, negocio, recorrer } from './recorrido.ts';
import { reglasDe } from './reglas.ts';

/**
 * The screens that several businesses have, each with the one that tries its forms and looks for its barriers: once is
 * enough, and so their files take about as long. One that isn't here is tried wherever it is.
 */
const DE_VARIOS = {
  kiosco: '/fiado /gastos /etiquetas /reportes',
  ropa: '/ventas /promociones /facturas',
  ferreteria: '/cuenta-corriente /actividad',
  general: '/inicio /usuarios /caja',
  petshop: '/listas /presupuestos',
  lubricentro: '/compras /frecuentes',
  taller: '/vender /vehiculos /agenda',
  chapa: '/ordenes',
  estetica: '/abonos /recuento /proveedores',
  supermercado: '/productos',
  bicicleteria: `/encargos /configuracion /configuracion/comercio /configuracion/rubro /configuracion/funciones
    /configuracion/copias /configuracion/rescate /configuracion/cajas /configuracion/tiendas /configuracion/asistente
    /configuracion/medios /configuracion/mercado-pago /configuracion/ticket /configuracion/facturacion
    /configuracion/frecuentes /configuracion/taller /configuracion/comisiones /configuracion/pantalla-cliente
    /configuracion/precios /configuracion/listas /configuracion/categorias`,
} satisfies { readonly [R in Rubro]?: string };

function ajenasA(rubro: Rubro): Set<string> {
  const otras = Object.entries(DE_VARIOS).filter(([otro]) => otro !== rubro);
  return new Set(otras.flatMap(([, pantallas]) => pantallas.split(/\s+/)));
}

/** What holds of every screen of a business, whichever it is. */
export function probarRubro(rubro: Rubro): void {
  const ajenas = ajenasA(rubro);

  test('everything in the menu opens, for the owner and for an employee, and nothing is cut', async () => {
    const { servidor, dueno, empleado } = await negocio(rubro);
    const todo = await recorrer(servidor, dueno, (camino) => !ajenas.has(camino));
    const suyo = await recorrer(servidor, empleado, (camino) => !todo.vistos.has(camino));
    expect([...todo.mal, ...suyo.mal]).toEqual([]);
    expect(todo.vistos.size).toBeGreaterThan(15);
    expect(suyo.vistos.size).toBeGreaterThan(4);
  });

  test('every form that the screens can open keeps the rules', async () => {
    const { servidor, dueno } = await negocio(rubro);
    // Not every trade has an article that is found with what the rules look for.
    await cargar(dueno, 'Martillo', 1000, '7790000000017');
    expect(await loQueNoCumple(servidor, dueno, ajenas)).toEqual([]);
  });

  test('the button of an empty screen fills it', async () => {
    const comercio = await comercioConPantallas(rubro);
    const { dueno } = comercio;
    await cargar(dueno, 'Martillo', 1000, '7790000000017');
    for (const nombre of ['Mario Paz', 'Marta Ríos']) await dueno.post('/clientes', { nombre });
    // A dealership's; the others refuse it.
    await dueno.post('/unidades', {
      marca: 'Mazda',
      modelo: 'Dos',
      dominio: 'AB123CD',
      precioCentavos: 100_000,
    });
    expect(await vaciosSinSalida(comercio, dueno)).toEqual([]);
  });
}

/** Which forms break which rules, but for what is in `vistos`. */
export async function loQueNoCumple(
  servidor: ServidorDePrueba,
  quien: Persona,
  vistos: Set<string>,
): Promise<string[]> {
  const mal: string[] = [];
  const puesto = await puestoDe(servidor, quien);
  const malEscrito = quien.token ? await corrector(puesto.pagina, quien) : async () => [];
  await recorrerFormularios(puesto, servidor.db, vistos, async (formulario) => {
    mal.push(...(await malEscrito()).map((renglon) => `${formulario.nombre}: ${renglon}`));
    for (const [i, regla] of reglasDe(formulario).entries()) {
      const probar = async () => ((await formulario.abrir()) ? regla(formulario) : undefined);
      // Twice: an invoice that is authorised meanwhile takes its form away.
      const que = (await (i > 0 ? probar() : regla(formulario))) && (await probar());
      if (que) mal.push(`${formulario.nombre}: ${que}`);
    }
  });
  return mal;
}
