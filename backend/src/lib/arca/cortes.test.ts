/*
 * Kills the running service at chosen points of its talk with a simulated agency, starts it again
 * on the same folder and goes on selling. The agency lives outside the service, so its books
 * outlast each cut and can be compared at the end with the shop's database.
 */
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { Operacion } from '#pruebas/arca/agencia.ts';
import { agenciaDePrueba } from '#pruebas/arca/comercio.ts';
import { descuadres } from '#pruebas/arca/cuadre.ts';
import { INSCRIPTO } from '#pruebas/arca/datos.ts';
import { arrancar, comercioDePrueba } from '#pruebas/servidor.ts';
import { desordenes } from '#pruebas/simulacion/orden.ts';
import { abrirBase } from '../../db/conexion.ts';
import { columna, sql } from '../../db/sql.ts';

test('killed at each point of invoicing, the service invoices every sale once', async () => {
  const agencia = await agenciaDePrueba();
  const { dueno, carpeta, cerrar } = await comercioDePrueba('kiosco', { urlsArca: agencia.urls });
  await dueno.patch('/comercio', INSCRIPTO);
  await dueno.put('/arca/datos', { ambiente: 'produccion', puntoVenta: 3 });
  const { csr } = (await dueno.post('/arca/pedido')).cuerpo;
  await dueno.post('/arca/certificado', { contenido: await agencia.produccion.certificar(csr) });
  await dueno.post('/productos', { nombre: 'Alfajor', precioCentavos: 100_000 });
  await cerrar();

  // Each start logs in and wraps `pedir`, so that later calls carry that start's token.
  const abrir = async () => {
    const servicio = await arrancar(carpeta, '', { urlsArca: agencia.urls });
    const { token } = await servicio.pedir('/ingresar', { usuarioId: dueno.id, pin: '1234' });
    return { ...servicio, pedir: (camino: string, datos = {}) => servicio.pedir(camino, datos, token) };
  };
  // Each start finds what the one before left half done.
  const cortes: [Operacion, cuando: 'antes' | 'después'][] = [
    ['FECAESolicitar', 'después'],
    ['FECompConsultar', 'después'],
    ['FECAESolicitar', 'antes'],
    ['FECAESolicitar', 'después'],
  ];
  for (const [operacion, cuando] of cortes) {
    const { pedir, matar } = await abrir();
    const muerto = new Promise((listo) =>
      agencia.laProxima(operacion, async (atender) => {
        // With 'después' the agency does its part and the answer is lost; with 'antes' it never
        // attends the request.
        if (cuando === 'después') await atender();
        listo(await matar());
        return 'corte' as const;
      }),
    );
    // All alike, so that the agency's books can't tell them apart.
    const vender = () => pedir('/ventas', { items: [{ varianteId: 1, cantidad: 1 }], facturar: true });
    // The requests in flight fail when the service dies, which is expected here.
    await Promise.allSettled([vender(), vender(), vender()]);
    // The next start uses the same folder, so this one has to be dead first.
    await muerto;
  }
  const { pedir, matar } = await abrir();
  expect(await pedir('/facturas/procesar')).toMatchObject({ pendientes: 0 });
  await matar();

  const db = abrirBase(join(carpeta, 'tvl.db'));
  onTestFinished(() => void db.close());
  const { libro } = agencia.produccion;
  // Counted against the sales that were saved, since a cut may keep one from being so.
  expect(libro.asientos).toHaveLength(columna(db, sql`SELECT id FROM ventas`).length);
  expect([...descuadres(db, 'produccion', libro), ...desordenes(db)]).toEqual([]);
});
