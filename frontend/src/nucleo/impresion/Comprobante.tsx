import { Fragment, type ReactNode } from 'react';
import { formatearDia, formatearDinero, formatearMoneda, type Moneda } from '#shared/formato.ts';
import type { Unidad } from '#shared/productos.ts';
import type { Membrete } from '@/nucleo/comercio.ts';
import { formatearCantidad, formatearInstante } from '@/nucleo/formato.ts';
import { decir } from '@/nucleo/sesion/sesion.ts';
import { CodigoBarras } from './CodigoBarras.tsx';
import { CodigoQr } from './CodigoQr.tsx';
import estilo from './comprobante.css?inline';
import type { Papel } from './papel.tsx';

export interface Comprobante {
  /** "Presupuesto N.º 12": its heading, and the name of its PDF. */
  titulo: string;
  /** The name of its PDF, where others have the same heading. */
  archivo?: string;
  /** An instant, or a day; now when absent. */
  fecha?: string;
  /** Made of `Bloque`, `Renglones`, `Linea`, `Importe` and `Destacado`. */
  contenido: ReactNode;
  /** Of the same, what must never stand alone: totals and signatures keep to one sheet, with the last lines before them. */
  final?: ReactNode;
  /** For what those can't draw. */
  estilo?: string;
  /** In bars at the foot, for a scan to find it again. */
  codigo?: string;
  /** Stays in the shop: no greeting, no QR code, no word about invoices. */
  interno?: boolean;
  /** Nothing was bought yet: without the tickets' thanks. */
  sinSaludo?: boolean;
  /** On a sheet of A4, whatever paper the tickets have. */
  enHoja?: boolean;
  /** A tax voucher's heading is the law's, and its own QR code is the only one on it. */
  fiscal?: { cabecera(membrete: Membrete): ReactNode };
}

const DIA = 'AAAA-MM-DD'.length;

/** What `juntar` puts between. */
const SEPARADOR = ' · ';

/** The shop's heading and foot around any receipt, on the paper that this PC prints its tickets on. */
export function comoPapel(membrete: Membrete, comprobante: Comprobante): Papel {
  const { ancho, color, pie, qr } = membrete.ticket;
  const {
    titulo,
    fecha = new Date().toISOString(),
    contenido,
    final,
    codigo,
    interno,
    sinSaludo,
    enHoja,
    fiscal,
  } = comprobante;
  const anchoMm = enHoja || ancho === 'a4' ? undefined : ancho;
  return {
    titulo: comprobante.archivo ?? titulo,
    anchoMm,
    estilo: `${estilo}\n:root { --color: ${color || 'black'} }\n${comprobante.estilo ?? ''}`,
    contenido: (
      <article className={anchoMm ? `rollo de-${anchoMm}` : 'hoja'}>
        {fiscal?.cabecera(membrete) ?? (
          <header>
            <ElComercio {...membrete} />
            <div className="cual">
              <h2>{titulo}</h2>
              <p>{fecha.length === DIA ? formatearDia(fecha) : formatearInstante(fecha)}</p>
              {!interno && <p className="chico">Documento no válido como factura</p>}
            </div>
          </header>
        )}
        {contenido}
        <div className="final">
          {final}
          <footer>
            {!interno && !sinSaludo && pie && <p className="texto">{pie}</p>}
            {!interno && !fiscal && qr && <CodigoQr texto={qr} />}
            {codigo && <CodigoBarras codigo={codigo} sinTexto />}
          </footer>
        </div>
      </article>
    ),
  };
}

function ElComercio({ comercio, logo, ticket }: Membrete) {
  if (!comercio) return null;
  const { nombre, cuit, condicionIva, domicilio, telefono } = comercio;
  const datos = [domicilio, telefono && `Tel. ${telefono}`, cuit && `CUIT ${cuit}`, condicionIva];
  return (
    <div className="comercio">
      {ticket.logo && logo && <img src={logo} alt="" />}
      <div>
        <h1>{nombre}</h1>
        {datos.filter(Boolean).map((dato) => (
          <p key={dato} className="chico">
            {dato}
          </p>
        ))}
      </div>
    </div>
  );
}

/** Under a rule of its own; nothing when all that it holds is empty. */
export function Bloque({ titulo, children }: { titulo?: string; children: ReactNode }) {
  return (
    <section>
      {titulo && <h3>{titulo}</h3>}
      {children}
    </section>
  );
}

interface PropsLinea {
  titulo: string;
  /** The total. */
  fuerte?: boolean;
}

/** A name and its value; nothing when there is no value. */
export function Linea({ titulo, fuerte, children }: PropsLinea & { children: ReactNode }) {
  if (children == null || children === '' || children === false) return null;
  return (
    <p className={fuerte ? 'linea fuerte' : 'linea'}>
      <span>{titulo}</span>{' '}
      <span>{typeof children === 'string' ? <EnPartes texto={children} /> : children}</span>
    </p>
  );
}

/** "Rosa Díaz · 27-12345678-9": it goes on in the next line after a dot, and not after a hyphen. */
export function EnPartes({ texto }: { texto: string }) {
  const partes = texto.split(SEPARADOR);
  return partes.map((parte, lugar) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: drawn once, and two parts may be alike.
    <Fragment key={lugar}>
      <span className="junto">{lugar < partes.length - 1 ? `${parte} ·` : parte}</span>{' '}
    </Fragment>
  ));
}

/** Nothing for 0, unless it is the total or `siempre`. */
export function Importe({
  centavos,
  moneda,
  siempre,
  ...linea
}: PropsLinea & { centavos: number; moneda?: Moneda; siempre?: boolean }) {
  if (centavos === 0 && !siempre && !linea.fuerte) return null;
  return (
    <Linea {...linea}>
      <span className="cifra">{formatearMoneda(centavos, moneda)}</span>
    </Linea>
  );
}

/** In a frame, for what must not be missed: a voucher's code, "ANULADA". */
export function Destacado({ titulo, children }: { titulo: string; children?: ReactNode }) {
  return (
    <div className="destacado">
      <strong>{titulo}</strong>
      {children}
    </div>
  );
}

/** Room to sign, over a line that says who or what. */
export function Firma({ children }: { children: string }) {
  return <p className="firma chico">{children}</p>;
}

export interface RenglonImpreso {
  nombre: string;
  cantidad: number;
  unidad?: Unidad;
  precioUnitarioCentavos: number;
  descuentoCentavos?: number;
  totalCentavos: number;
}

/** Four columns on a sheet; on a roll the name takes a line of its own. */
export function Renglones({ renglones }: { renglones: readonly RenglonImpreso[] }) {
  return (
    <section>
      <table className="renglones">
        <thead>
          <tr>
            <th>{decir('{Producto}')}</th>
            <th className="cifra">Cantidad</th>
            <th className="cifra">Precio</th>
            <th className="cifra">Importe</th>
          </tr>
        </thead>
        <tbody>
          {renglones.map((renglon, lugar) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: drawn once, and two lines may be alike.
            <tr key={lugar}>
              <td>
                <Articulo nombre={renglon.nombre} />
                {renglon.descuentoCentavos ? (
                  <p className="chico">Con {formatearDinero(renglon.descuentoCentavos)} de descuento</p>
                ) : null}
              </td>
              <td className="cifra">{formatearCantidad(renglon.cantidad, renglon.unidad)}</td>
              <td className="cifra">{formatearDinero(renglon.precioUnitarioCentavos)}</td>
              <td className="cifra">{formatearDinero(renglon.totalCentavos)}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </section>
  );
}

/** "Remera lisa · M · Negro": what comes after its name stays together. */
export function Articulo({ nombre }: { nombre: string }) {
  const [producto, ...variante] = nombre.split(SEPARADOR);
  if (variante.length === 0) return nombre;
  return (
    <>
      {producto}
      {'\u00a0· '}
      <span className="junto">{variante.join(SEPARADOR)}</span>
    </>
  );
}
