/*
 * Builds the printable document of a statement and shows it in a panel with the means to hand it
 * over. One comprobante feeds both the preview and Entregar, so the A4 checkbox changes the two
 * together. The body comes from Movimientos, which works out the balance after each row, and the
 * foot carries the totals of each kind and the closing balance that the extract brings.
 */
import { Checkbox } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { formatearDia, formatearDinero } from '#shared/formato.ts';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { formatearFecha } from '@/nucleo/formato.ts';
import { Bloque, type Comprobante, Importe, Linea } from '@/nucleo/impresion/Comprobante.tsx';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { VistaComprobante } from '@/nucleo/impresion/VistaComprobante.tsx';
import estilo from './extracto.css?inline';
import { conceptoDe, type Extracto, totalesDe } from './extracto.ts';
import { Saldo } from './Recibo.tsx';

interface Props {
  titulo: string;
  extracto: Extracto;
  telefono: string | null;
  mensaje: string;
  /**
   * Optional: ResumenDeCuenta passes none, while the month's list uses it to mark the statement as
   * sent. Like telefono and mensaje, it goes through envio to Entregar untouched.
   */
  alMandar?(): unknown;
  alCerrar(): void;
  /** Over the paper. */
  children?: ReactNode;
}

/** A statement as it will print, and the ways to hand it over. */
export function VerExtracto({ titulo, extracto, alCerrar, children, ...envio }: Props) {
  const [enHoja, setEnHoja] = useState(false);
  const comprobante: Comprobante = {
    titulo,
    archivo: `${titulo} - ${extracto.nombre}`,
    sinSaludo: true,
    enHoja,
    estilo,
    contenido: <Movimientos {...extracto} />,
    final: (
      <Bloque>
        {totalesDe(extracto.movimientos).map((total) => (
          <Importe key={total.titulo} {...total} siempre />
        ))}
        <Saldo centavos={extracto.saldoCierreCentavos} fuerte />
      </Bloque>
    ),
  };
  return (
    <Panel
      titulo={titulo}
      subtitulo={extracto.nombre}
      ancho={42}
      alCerrar={alCerrar}
      pie={
        <>
          <Checkbox label="En hoja A4" mr="auto" checked={enHoja} onChange={() => setEnHoja(!enHoja)} />
          <Entregar comprobante={comprobante} {...envio} />
        </>
      }
    >
      {children}
      <VistaComprobante comprobante={comprobante} />
    </Panel>
  );
}

function Movimientos({ nombre, hasta, saldoAnteriorCentavos, movimientos }: Extracto) {
  let saldo = saldoAnteriorCentavos;
  // Each row takes the balance as it stands after its own amount: from 300, amounts of 100 and -50
  // give 400 and 350. This needs the movements oldest first, and the last figure matches the
  // closing balance as long as the extract's opening balance and amounts add up to it. lugar, the
  // position, serves as the row's key.
  const renglones = movimientos.map((m, lugar) => ({ ...m, lugar, saldo: (saldo += m.importeCentavos) }));
  return (
    <>
      <Bloque>
        <Linea titulo="Cliente">{nombre}</Linea>
        <Linea titulo="Movimientos hasta el">{formatearDia(hasta)}</Linea>
        <Saldo titulo="Saldo anterior" centavos={saldoAnteriorCentavos} />
      </Bloque>
      <Bloque>
        {renglones.length > 0 && (
          <table className="movimientos">
            <thead>
              <tr>
                <th>Fecha</th>
                <th>Movimiento</th>
                <th className="cifra">Importe</th>
                <th className="cifra">Saldo</th>
              </tr>
            </thead>
            <tbody>
              {renglones.map((m) => (
                <tr key={m.lugar}>
                  <td>{formatearFecha(m.fecha)}</td>
                  <td>{conceptoDe(m)}</td>
                  <td className="cifra">{formatearDinero(m.importeCentavos)}</td>
                  <td className="cifra">{formatearDinero(m.saldo)}</td>
                </tr>
              ))}
            </tbody>
          </table>
        )}
      </Bloque>
    </>
  );
}
