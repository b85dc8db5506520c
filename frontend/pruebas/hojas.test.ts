/*
 * Prints long papers from the screens and checks the sheets as text. Each case fills a business
 * through its service, opens the paper, captures the HTML that Control+p would print, and hands it
 * to hojasDe, which turns it into a PDF and then into one string per sheet. The checks are about
 * where the sheets break, so the amounts of data were chosen to need more than one. It needs the
 * pdftotext program on the machine.
 */
import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { producto, unica } from '#pruebas/catalogo.ts';
import type { Comercio } from '#pruebas/servidor.ts';
import { bien } from '#pruebas/talleres.ts';
import type { Rubro } from '#shared/rubros.ts';
import { abrirNavegador } from './navegador.ts';
import { comercioConPantallas, puestoDe } from './puesto.ts';

/** The text on each sheet, as it leaves the printer. */
async function hojasDe(html: string): Promise<string[]> {
  const pagina = await (await abrirNavegador()).newPage();
  try {
    await pagina.setContent(html);
    const pdf = await pagina.pdf({ preferCSSPageSize: true });
    const texto = execFileSync('pdftotext', ['-layout', '-', '-'], { input: pdf, encoding: 'utf8' });
    // pdftotext ends each page with a form feed, so the split leaves an empty piece after the last
    // one, which slice drops. Two sheets give three pieces and two strings.
    return texto.split('\f').slice(0, -1);
  } finally {
    await pagina.close();
  }
}

interface Largo {
  /** As each sheet's foot says it. */
  nombre: string;
  /** On the last sheet, in that order. */
  alFinal: RegExp;
  camino: string;
  /**
   * Pressed first where the paper isn't on show as soon as its address opens.
   */
  tecla?: string;
}

/**
 * The kiosk creates 120 articles but quotes 60 of them: the quote has 60 lines, while the price
 * list has all 120 to fill its sheets.
 */
const CASOS: [Rubro, (comercio: Comercio) => Promise<unknown>, ...Largo[]][] = [
  [
    'kiosco',
    ({ db, dueno }) => bien(dueno.post('/presupuestos', { items: renglones(db, 120).slice(0, 60) })),
    { nombre: 'Presupuesto N.º 1', alFinal: /Yerba.*Total/s, camino: '/presupuestos/1' },
    { nombre: 'Lista de precios', alFinal: /Yerba/, camino: '/productos/lista-precios' },
  ],
  [
    'distribuidora',
    async ({ db, dueno }) => {
      // The first order takes all 50 lines, to be long by itself. The other 19 take one line each,
      // as the route sheet grows with the number of customers.
      const [primero, ...otros] = renglones(db, 50);
      for (let i = 1; i <= 20; i++) {
        const { id: clienteId } = await bien(dueno.post('/clientes', { nombre: `Almacén ${i}` }));
        await bien(dueno.post('/pedidos', { clienteId, items: i === 1 ? [primero, ...otros] : [primero] }));
      }
      // Counts on a new business numbering its orders from 1, in the order in which they were
      // made.
      const pedidos = Array.from({ length: 20 }, (_, i) => i + 1);
      await bien(dueno.post('/pedidos/preparar', { ids: pedidos }));
      await bien(dueno.post('/reparto', { pedidos }));
    },
    { nombre: 'Pedido N.º 1', alFinal: /Yerba.*Total.*Recibí conforme/s, camino: '/pedidos/1' },
    {
      nombre: 'Hoja de ruta N.º 1',
      alFinal: /ALMACÉN 20.*Controló la carga/s,
      camino: '/reparto/1',
      tecla: 'Control+p',
    },
  ],
  [
    'rodados',
    async ({ dueno }) => {
      await bien(
        dueno.put('/rodados/textos', { boleto: 'Las partes acuerdan lo que sigue.\n\n'.repeat(60) }),
      );
      const auto = { marca: 'Fiat', modelo: 'Uno', dominio: 'AAA100', precioCentavos: 100_000 };
      const { id: unidadId } = await bien(dueno.post('/unidades', { ...auto, estado: 'disponible' }));
      const { id: clienteId } = await bien(dueno.post('/clientes', { nombre: 'Marta Ríos' }));
      await bien(dueno.post('/operaciones', { unidadId, clienteId }));
      await bien(dueno.post('/operaciones/1/boleto', { comprador: { documento: '30111222' } }));
    },
    {
      nombre: 'Boleto de compraventa - Operación 1',
      alFinal: /acuerdan.*La parte compradora/s,
      camino: '/operaciones/1',
      tecla: 'b',
    },
  ],
];

/**
 * Creates the articles as well as the lines, so calling it twice for one business would create
 * them twice.
 */
const renglones = (db: Comercio['db'], cuantos: number) =>
  Array.from({ length: cuantos }, (_, i) => {
    const yerba = producto(db, `Yerba de ${i + 1} kg`, { precioCentavos: 100_000, stockInicial: 30 });
    return { varianteId: unica(yerba), cantidad: 1, precioUnitarioCentavos: 100_000 };
  });

test.each(CASOS)(
  'every sheet of the long papers of a %s says whose it is, which and how many, and none has only its end',
  async (rubro, preparar, ...largos) => {
    const comercio = await comercioConPantallas(rubro);
    await preparar(comercio);
    const { pagina, pulsar, impreso } = await puestoDe(comercio, comercio.dueno);
    for (const { nombre, alFinal, camino, tecla } of largos) {
      await pagina.goto(comercio.url + camino);
      if (tecla) {
        // The button shows that the record has been drawn; a key pressed sooner could find nothing
        // to act on.
        await pagina
          .getByRole('button', { name: /^(Imprimir|Boleto)/ })
          .first()
          .waitFor();
        await pulsar(tecla);
      }
      const aLaVista = pagina.getByRole('region', { name: 'Vista previa' });
      await aLaVista
        .or(pagina.getByRole('dialog', { name: nombre }))
        .first()
        .waitFor();
      const hojas = await hojasDe(await impreso(() => pulsar('Control+p')));
      expect(hojas.length, nombre).toBeGreaterThan(1);
      // One that fits a single sheet has no foot to tell whose it is.
      expect(hojas[0]?.split('\n', 8).join('\n')).toContain('Kiosco La Esquina');
      for (const [i, hoja] of hojas.entries()) {
        // The count is anchored to the end of the sheet, so nothing may be printed below the foot.
        // The second of three must end in "2 de 3".
        const pie = `Kiosco La Esquina · ${nombre}.* ${i + 1} de ${hojas.length}\\s*$`;
        expect(hoja).toMatch(new RegExp(pie));
      }
      expect(hojas.at(-1)).toMatch(alFinal);
    }
  },
);

test('wherever the second sheet ends, the totals have a line before them', async () => {
  const comercio = await comercioConPantallas();
  await bien(comercio.dueno.post('/presupuestos', { items: renglones(comercio.db, 150) }));
  const { pulsar, impreso, pagina } = await puestoDe(comercio, comercio.dueno, '/presupuestos/1');
  await pagina.getByRole('dialog', { name: 'Presupuesto N.º 1' }).waitFor();
  const html = await impreso(() => pulsar('Control+p'));
  for (let menos = 2; menos < 6; menos++) {
    // The lookbehind ties the match to the start of the table body, so 2 to 5 rows go from the top
    // and the end moves up line by line. At some of these lengths the totals could land alone on a
    // sheet, which the pattern refuses by asking for a Yerba before them.
    const hojas = await hojasDe(html.replace(new RegExp(`(?<=<tbody>)(<tr>.*?</tr>){${menos}}`, 's'), ''));
    expect(hojas.at(-1), `${menos} lines less`).toMatch(/Yerba.*Total.*válidos hasta/s);
  }
});
