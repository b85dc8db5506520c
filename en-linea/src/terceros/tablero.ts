/*
 * Draws the simulation's current state as HTML and changes nothing itself. The payment account and
 * each store get a section, in which cuenta shows either the way to connect or the contents drawn
 * by cobros or vidriera. Their forms post to paths that must match the table in rutasTablero.
 * Markup is built with the html template, whose Html results can be nested as they are, while
 * plain text is escaped on the way in.
 */
import { formatearDinero } from '#shared/formato.ts';
import { NOMBRE_TIENDA, TIENDAS, type Tienda } from '#shared/tiendas.ts';
import { estaConectada, estadoDeCuenta, type Simulacion, type Tercero } from './cuentas.ts';
import { EN_PALABRAS, ultimosCobros } from './mercadoPago.ts';
import { publicacionesDe, ventasHechas } from './tiendas.ts';

/** The simulation's page: plain forms, without a script. */

export function mostrarTablero(sim: Simulacion, problema?: string): string {
  // Only this outermost template is unwrapped to a string. Inner pieces must stay Html objects, or
  // escribir would escape their tags.
  return html`<!doctype html>
    <html lang="es-AR">
      <meta charset="utf-8">
      <meta name="viewport" content="width=device-width, initial-scale=1">
      <title>Simulación · Torvelo</title>
      <link rel="stylesheet" href="/simulacion/estilo.css">
      <header>
        <h1>Simulación</h1>
        <p>Esto no es Mercado Pago ni una tienda de verdad: acá no se mueve plata ni se vende nada.</p>
        <a href="${sim.tablero}">Actualizar</a>
      </header>
      <main>
        ${problema ? html`<p role="alert">${problema}</p>` : ''}
        ${cuenta(sim, 'mp', 'Mercado Pago', () => cobros(sim))}
        ${TIENDAS.map((tienda) => cuenta(sim, tienda, NOMBRE_TIENDA[tienda], () => vidriera(sim, tienda)))}
      </main>
    </html>`.marcado;
}

/**
 * The contents come as a function, so their queries run only for a linked account.
 */
function cuenta(sim: Simulacion, tercero: Tercero, nombre: string, conectada: () => Html): Html {
  const camino = `${sim.tablero}/cuentas/${tercero}`;
  // A refused request falls into the second branch, as does an account never asked for; the
  // buttons appear only while a request waits.
  const sinConectar =
    estadoDeCuenta(sim, tercero) === 'pedida'
      ? html`<p>El comercio pide conectar una cuenta simulada.</p>
          ${boton(`${camino}/autorizar`, 'Autorizar')} ${boton(`${camino}/negar`, 'No autorizar')}`
      : html`<p>Sin conectar. Se conecta desde la Configuración de Torvelo.</p>`;
  return html`<section aria-label="${nombre}">
    <h2>${nombre} (simulación)</h2>
    ${estaConectada(sim, tercero) ? conectada() : sinConectar}
  </section>`;
}

function cobros(sim: Simulacion): Html {
  const filas = ultimosCobros(sim, 10).map(({ id, tipo, importeCentavos, caja, estado }) => {
    const camino = `${sim.tablero}/cobros/${id}`;
    // The last part of each path is the outcome that resolver reads, so these three words must
    // stay among those it accepts.
    const desenlaces = [
      boton(`${camino}/pagado`, 'Pagar'),
      boton(`${camino}/rechazado`, 'Rechazar'),
      boton(`${camino}/vencido`, 'Dejar vencer'),
    ];
    // The element's id is the target of the charge's qrData, which ends in #cobro- and the number.
    // Changing one without the other breaks the jump from the QR to its row.
    return html`<li id="cobro-${id}">
      <p><b>${formatearDinero(importeCentavos)}</b> con ${tipo === 'qr' ? 'QR' : 'Point'} en ${caja}: ${EN_PALABRAS[estado]}</p>
      ${estado === 'pendiente' ? desenlaces : ''}
    </li>`;
  });
  return html`<p>Cuenta conectada.</p><h3>Cobros</h3>${lista(filas, 'Todavía no hay ninguno.')}`;
}

function vidriera(sim: Simulacion, tienda: Tienda): Html {
  // Starting after id 0 lists from the oldest, up to 1000 listings. The buy form carries the store
  // in a hidden field because its path holds only the listing's id, and comprar needs both.
  const publicaciones = publicacionesDe(sim, tienda, 0, 1000).map(
    ({ id, nombre, sku, precioCentavos, stock }) => html`<li>
      <p><b>${nombre}</b> ${sku ?? ''} · ${formatearDinero(precioCentavos)} · stock ${stock ?? 'sin límite'}</p>
      <form method="post" action="${sim.tablero}/publicaciones/${id}/comprar">
        <input type="hidden" name="tienda" value="${tienda}">
        <label>Cantidad <input name="cantidad" type="number" min="1" value="1"></label>
        <button>Comprar</button>
      </form>
    </li>`,
  );
  // ventasHechas gives the orders of both stores together, so each section keeps its own.
  const ventas = ventasHechas(sim)
    .filter((venta) => venta.tienda === tienda)
    .map(
      ({ numero, totalCentavos, estado }) => html`<li>
        <p><b>${numero}</b> · ${formatearDinero(totalCentavos)} · ${estado}</p>
        ${estado === 'pagada' ? boton(`${sim.tablero}/ventas/${numero}/cancelar`, 'Cancelar') : ''}
      </li>`,
    );
  // Precio is a text field so that it can take an amount written as 1.500,50, which publicarAMano
  // turns into cents.
  return html`<p>Cuenta conectada.</p>
    <h3>Ventas</h3>${lista(ventas, 'Todavía no hay ninguna.')}
    <h3>Publicaciones</h3>${lista(publicaciones, 'No hay ninguna.')}
    <form method="post" action="${sim.tablero}/tiendas/${tienda}/publicaciones">
      <label>Nombre <input name="nombre" required></label>
      <label>SKU <input name="sku"></label>
      <label>Precio <input name="precio" inputmode="decimal" required></label>
      <label>Stock <input name="stock" type="number" min="0" value="10"></label>
      <button>Agregar una publicación</button>
    </form>`;
}

const lista = (filas: Html[], vacia: string) =>
  filas.length > 0 ? html`<ul>${filas}</ul>` : html`<p>${vacia}</p>`;

/**
 * The form has no fields, so everything the action needs must be in its path.
 */
const boton = (camino: string, que: string) =>
  html`<form method="post" action="${camino}"><button>${que}</button></form>`;

/**
 * This wrapper is what tells markup from text: a bare string is escaped even when it holds tags,
 * so markup should come from html alone.
 */
interface Html {
  marcado: string;
}

type Hueco = string | number | Html | Html[];

/** Only what this template made is markup; any other value is escaped. */
function html(partes: TemplateStringsArray, ...huecos: Hueco[]): Html {
  // String.raw interleaves the fixed parts with the written values. It is given the processed
  // parts, so escape sequences in a template keep their usual meaning.
  return { marcado: String.raw({ raw: partes }, ...huecos.map(escribir)) };
}

function escribir(hueco: Hueco): string {
  // Arrays are handled first because typeof calls them objects too, and they have no marcado.
  if (Array.isArray(hueco)) return hueco.map(escribir).join('');
  if (typeof hueco === 'object') return hueco.marcado;
  // Each of the five characters becomes its numeric code: the less-than sign, code 60, comes out
  // as &#60;. Quotes are included because values also go inside quoted attributes.
  return String(hueco).replace(/[&<>"']/g, (signo) => `&#${signo.charCodeAt(0)};`);
}

/**
 * Served by rutasTablero as /estilo.css, while the page links to it under /simulacion, so those
 * routes must be mounted there.
 */
export const ESTILO_DEL_TABLERO = `
  body { margin: 0; font: 16px/1.4 system-ui, sans-serif; background: #f5f6fb; color: #1a1c2e }
  header { padding: 12px 16px; background: #fedf89 }
  main { max-width: 48rem; margin: auto; padding: 0 16px }
  h1, h2, p { margin: 4px 0 }
  a { color: #2b2896 }
  section { margin: 16px 0; padding: 16px; border: 1px solid #e3e5f0; border-radius: 12px; background: #fff }
  ul { padding: 0; list-style: none }
  li { padding: 8px 0; border-top: 1px solid #e3e5f0 }
  form { display: inline-flex; flex-wrap: wrap; align-items: end; gap: 8px; margin: 4px 8px 4px 0 }
  label { display: grid }
  input, button { box-sizing: border-box; min-height: 44px; padding: 0 12px; border-radius: 8px; font: inherit }
  input { width: 8rem; border: 1px solid #666a85 }
  button { border: 0; background: #3f3bd9; color: #fff; cursor: pointer }
  [role=alert] { margin-top: 16px; padding: 12px; border-radius: 8px; background: #fee4e2; color: #8a1c15 }
`;
