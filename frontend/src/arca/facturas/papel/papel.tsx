/*
 * Builds a voucher's two outputs, the printed paper and the WhatsApp message, from one shared body
 * of lines and amounts, so that both show the same figures. The lines and adjustments come from
 * detalleDe; the body adds a subtotal and, for an A, the VAT by rate. The total is the voucher's
 * own and is not added up here. A B carries the tax transparency section in both outputs, and both
 * end with the CAE and the address that the QR code holds.
 */
import type { Comprobante } from '#servidor/lib/arca/comprobantes.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { nombreAlicuota, nombreCondicionReceptor, numeroComprobante } from '#shared/arca.ts';
import { formatearDia, formatearDinero, juntar } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { codigoDeVenta } from '@/caja/venta/codigo.ts';
import { ajustesDe, type Cuenta } from '@/caja/venta/cuentas.ts';
import type { ConfigVentas, Membrete } from '@/nucleo/comercio.ts';
import { formatearCantidad } from '@/nucleo/formato.ts';
import { CodigoQr } from '@/nucleo/impresion/CodigoQr.tsx';
import {
  Bloque,
  Destacado,
  Importe,
  type Comprobante as Impreso,
  Linea,
  Renglones,
} from '@/nucleo/impresion/Comprobante.tsx';
import { lista, redactar } from '@/nucleo/impresion/mensaje.ts';
import { documentoDe, esDePrueba, tituloDe } from '@/ventas/comprobantes/textos.ts';
import { detalleDe, direccionQr } from './detalle.ts';
import estilo from './papel.css?inline';

/** An authorised voucher as the law wants it printed. */

const MONOTRIBUTISTAS = [6, 13, 16];

/**
 * How the shop's own VAT condition is worded in the header; the keys are the values kept in its
 * settings.
 */
const DEL_EMISOR = {
  Monotributo: 'Responsable Monotributo',
  'Responsable inscripto': 'IVA Responsable Inscripto',
  Exento: 'IVA Exento',
} as const;

/**
 * Means of payment that aren't listed here are printed as "Contado". Two of them share a wording
 * on purpose of the lookup: papelDe collects the wordings in a set, so they print once.
 */
const CONDICIONES_DE_VENTA: Readonly<Record<string, string>> = {
  cuenta: 'Cuenta corriente',
  plan: 'Cuenta corriente',
  debito: 'Tarjeta de débito',
  credito: 'Tarjeta de crédito',
};

/**
 * The customer's data and the lines go in the content, the amounts and the CAE in the closing
 * part, and the header is left as a function to be called with the letterhead. The copy is marked
 * as the original unless `duplicado` is passed.
 */
export function papelDe(c: Comprobante, venta: Venta, config: ConfigVentas, duplicado = false): Impreso {
  const { receptor } = c;
  const { renglones, cuentas } = cuerpoDe(c, venta);
  // It takes both a missing name and a missing document. The block is then headed "A consumidor
  // final" and the customer's VAT condition is left out, as the heading already says it.
  const anonimo = !receptor.nombre && !documentoDe(receptor);
  // Repeated wordings merge: `cuenta` with `plan` gives one "Cuenta corriente", while `debito`
  // with an unlisted means gives "Tarjeta de débito y Contado". A sale without payments leaves the
  // set empty, and the line below falls back to "Contado".
  const condiciones = new Set(venta.pagos.map(({ medio }) => CONDICIONES_DE_VENTA[medio] ?? 'Contado'));
  return {
    titulo: tituloDe(c),
    codigo: codigoDeVenta(venta.id),
    sinSaludo: c.clase !== 'factura',
    estilo,
    fiscal: {
      // The letterhead is spread first, so the voucher, the tax data and the copy mark given here
      // prevail over anything of the same name in it.
      cabecera: (membrete) => <Cabecera {...membrete} c={c} fiscal={config.fiscal} duplicado={duplicado} />,
    },
    contenido: (
      <>
        {esDePrueba(c) && <Destacado titulo="SIN VALOR FISCAL">Comprobante de prueba</Destacado>}
        <Bloque titulo={anonimo ? 'A consumidor final' : undefined}>
          <Linea titulo="Cliente">{receptor.nombre}</Linea>
          <Linea titulo="Documento">{documentoDe(receptor)}</Linea>
          <Linea titulo="Frente al IVA">{!anonimo && nombreCondicionReceptor(receptor.condicionIva)}</Linea>
          <Linea titulo="Domicilio">{receptor.domicilio}</Linea>
          <Linea titulo="Condición de venta">{[...condiciones].join(' y ') || 'Contado'}</Linea>
          <Linea titulo="Corrige a">{c.asociadoNombre}</Linea>
        </Bloque>
        <Renglones renglones={renglones} />
      </>
    ),
    final: (
      <>
        <Bloque>
          {cuentas.map((cuenta, lugar) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: drawn once, and two promotions may be alike.
            <Importe key={lugar} siempre {...cuenta} />
          ))}
          <Importe fuerte titulo="Total" centavos={c.totalCentavos} />
        </Bloque>
        {c.letra === 'A' && MONOTRIBUTISTAS.includes(receptor.condicionIva) && (
          <Bloque>
            <p className="chico">
              El crédito fiscal discriminado en el presente comprobante solo podrá ser computado a efectos del
              Procedimiento permanente de transición al Régimen General.
            </p>
          </Bloque>
        )}
        {c.letra === 'B' && (
          <section className="transparencia chico">
            <h3>{TRANSPARENCIA}</h3>
            {impuestosDe(c).map((cuenta) => (
              <Importe key={cuenta.titulo} siempre {...cuenta} />
            ))}
          </section>
        )}
        <section className="cae">
          <CodigoQr texto={direccionQr(c, config.comercio?.cuit ?? '')} />
          <div>
            <p>
              <b>CAE {c.cae}</b>
            </p>
            <p>Vencimiento del CAE: {formatearDia(c.caeVence ?? '')}</p>
          </div>
        </section>
      </>
    ),
  };
}

/** For WhatsApp. Its link is the QR code's. */
export function mensajeDe(c: Comprobante, venta: Venta, { comercio, fiscal }: ConfigVentas): string {
  // The same body as the paper's, so the message can't differ from it in lines or adjustments.
  const { renglones, cuentas } = cuerpoDe(c, venta);
  const escribir = ({ titulo, centavos }: Cuenta) => `${titulo}: ${formatearDinero(centavos)}`;
  return redactar(
    [
      `*${comercio?.nombre}*`,
      juntar(fiscal?.razonSocial, `CUIT ${comercio?.cuit}`),
      `${tituloDe(c)} · ${formatearDia(c.fecha ?? '')}`,
      esDePrueba(c) && '*De prueba, sin valor fiscal*',
      juntar(c.receptor.nombre, documentoDe(c.receptor)),
      c.asociadoNombre && `Corrige a ${c.asociadoNombre}`,
    ],
    lista(
      renglones.map((r) =>
        escribir({
          titulo: `${formatearCantidad(r.cantidad, r.unidad)} × ${r.nombre}`,
          centavos: r.totalCentavos,
        }),
      ),
    ),
    [...cuentas.map(escribir), `*Total: ${formatearDinero(c.totalCentavos)}*`],
    c.letra === 'B' ? [TRANSPARENCIA, ...impuestosDe(c).map(escribir)] : [],
    [`CAE ${c.cae}, vence el ${formatearDia(c.caeVence ?? '')}`, direccionQr(c, comercio?.cuit ?? '')],
  );
}

/**
 * Heads the B's tax section on the paper and in the message. It may stand below the functions that
 * use it because they read it when called, after the module has loaded.
 */
const TRANSPARENCIA = 'Régimen de Transparencia Fiscal al Consumidor (Ley 27.743)';

/**
 * The VAT is the amount stored with the voucher, already inside its total, so these rows inform
 * and are not to be added to it. The second row is a fixed zero.
 */
const impuestosDe = (c: Comprobante): Cuenta[] => [
  { titulo: 'IVA Contenido', centavos: c.ivaCentavos },
  { titulo: 'Otros Impuestos Nacionales Indirectos', centavos: 0 },
];

/** Its lines, and all that comes between them and its total. */
function cuerpoDe(c: Comprobante, venta: Venta) {
  // The first is the whole sale's subtotal.
  const { renglones, ajustes } = detalleDe(c, venta, ajustesDe(venta).slice(1));
  // Summed after detalleDe has done its work, so for an A it is without VAT: lines of 100_000 and
  // 100_000 with a discount of -20_000 give 200_000 here and a net of 180_000.
  const subtotal = { titulo: 'Subtotal', centavos: sumarPor(renglones, (r) => r.totalCentavos) };
  // Two rows for each VAT rate in the voucher, its net and its tax. They are used for an A alone,
  // whose lines don't include the tax.
  const discriminado = c.iva.flatMap(({ alicuota, netoCentavos, ivaCentavos }) => [
    { titulo: `Neto gravado ${nombreAlicuota(alicuota)}`, centavos: netoCentavos },
    { titulo: `IVA ${nombreAlicuota(alicuota)}`, centavos: ivaCentavos },
  ]);
  // Without adjustments the subtotal would only repeat the sum of the lines, so it is dropped. For
  // an A the order matters to the reader: subtotal and adjustments lead to the net, 180_000, and
  // the VAT rows then explain the step to the total, 208_350 with 28_350 of VAT.
  return {
    renglones,
    cuentas: [
      ...(ajustes.length > 0 ? [subtotal, ...ajustes] : []),
      ...(c.letra === 'A' ? discriminado : []),
    ],
  };
}

/**
 * The letterhead's fields come from whoever prints; the rest is bound by papelDe.
 */
interface PropsCabecera extends Membrete, Pick<ConfigVentas, 'fiscal'> {
  c: Comprobante;
  duplicado: boolean;
}

/**
 * Three parts: who issues it, the letter with its type code padded to two digits (6 is "06"), and
 * which voucher it is. The logo needs both an image and the ticket setting that turns it on.
 */
function Cabecera({ c, comercio, logo, ticket, fiscal, duplicado }: PropsCabecera) {
  // The tax data may be missing; the empty object then leaves the three fields undefined instead
  // of throwing.
  const { razonSocial, iibb, inicioActividades } = fiscal ?? {};
  // Whatever the shop hasn't filled in is falsy and is filtered out below, so it leaves no blank
  // paragraph. The CUIT is a plain template and always stays.
  const datos = [
    razonSocial,
    comercio?.domicilio,
    comercio?.telefono && `Tel. ${comercio.telefono}`,
    comercio?.condicionIva && DEL_EMISOR[comercio.condicionIva],
    `CUIT ${comercio?.cuit}`,
    iibb && `Ingresos Brutos: ${iibb}`,
    inicioActividades && `Inicio de actividades: ${formatearDia(inicioActividades)}`,
  ];
  return (
    <header className="fiscal">
      <div className="emisor">
        {ticket.logo && logo && <img src={logo} alt="" />}
        <h1>{comercio?.nombre}</h1>
        {datos.filter(Boolean).map((dato) => (
          <p key={dato} className="chico">
            {dato}
          </p>
        ))}
      </div>
      <div className="letra">
        <b>{c.letra}</b>
        <span>Cód. {String(c.tipo).padStart(2, '0')}</span>
      </div>
      <div className="cual">
        <h2>{c.clase === 'factura' ? 'Factura' : 'Nota de crédito'}</h2>
        <p>
          <b>N.º {numeroComprobante(c.puntoVenta, c.numero)}</b>
        </p>
        <p>Fecha: {formatearDia(c.fecha ?? '')}</p>
        <p>{duplicado ? 'Duplicado' : 'Original'}</p>
      </div>
    </header>
  );
}
