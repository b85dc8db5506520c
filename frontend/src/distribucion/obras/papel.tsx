/*
 * Turns a delivery note into its title, its printable document and the text message that goes with
 * it. Document and message are built separately from the same data but share the title and the
 * wording of what is still owed, so a change in either helper shows in both. Neither carries
 * prices.
 */
import type { Remito, RenglonDeRemito } from '#servidor/lib/distribucion/remitos.ts';
import { formatearCantidad } from '@/nucleo/formato.ts';
import { Articulo, Bloque, type Comprobante, Destacado, Linea } from '@/nucleo/impresion/Comprobante.tsx';
import { lista, redactar } from '@/nucleo/impresion/mensaje.ts';
import { ESTILO_TABLA, Firmas, Tabla } from '@/nucleo/impresion/Tabla.tsx';
import { decir } from '@/nucleo/sesion/sesion.ts';

/**
 * Asks only for a number, so it accepts full notes and list summaries alike.
 */
export const tituloDe = ({ numero }: { numero: number }) => `Remito N.º ${numero}`;

/**
 * Zero and null both read 'Nada'. That word only reaches the document, because the message checks
 * `faltaDespues` before calling this.
 */
const falta = ({ faltaDespues, unidad }: RenglonDeRemito) =>
  faltaDespues ? formatearCantidad(faltaDespues, unidad) : 'Nada';

/**
 * The column for what is still owed exists only if the note belongs to a work. An annulled note
 * can still be produced, but it is headed 'ANULADO'.
 */
export function comprobanteDe(remito: Remito): Comprobante {
  return {
    titulo: tituloDe(remito),
    fecha: remito.fecha,
    enHoja: true,
    sinSaludo: true,
    estilo: ESTILO_TABLA,
    contenido: (
      <>
        {remito.anulado && <Destacado titulo="ANULADO" />}
        <Bloque>
          <Linea titulo="Cliente">{remito.cliente}</Linea>
          <Linea titulo="Obra">{remito.obra}</Linea>
          <Linea titulo="Se entrega en">{remito.direccion}</Linea>
          <Linea titulo="Recibe">{remito.recibe}</Linea>
          <Linea titulo="Venta">N.º {remito.ventaNumero}</Linea>
          <Linea titulo="Lo hizo">{remito.usuario}</Linea>
        </Bloque>
        <Bloque>
          <Tabla
            filas={remito.renglones}
            columnas={[
              { titulo: decir('{Producto}'), celda: (r) => <Articulo nombre={r.nombre} /> },
              {
                titulo: 'Se entrega',
                cifra: true,
                ancho: 28,
                celda: (r) => <b>{formatearCantidad(r.cantidad, r.unidad)}</b>,
              },
              remito.obra !== null && { titulo: 'Falta entregar', cifra: true, ancho: 32, celda: falta },
            ]}
          />
        </Bloque>
      </>
    ),
    final: (
      <>
        <Bloque>{remito.notas && <p className="texto">{remito.notas}</p>}</Bloque>
        <Firmas de={['Recibí conforme: firma', 'Aclaración', 'DNI']} />
      </>
    ),
  };
}

/**
 * Built in three blocks: heading, goods and delivery details. A line that leaves 3 units owed gets
 * '(falta entregar …)' after its name; one that leaves 0 gets nothing.
 */
export function mensajeDe(remito: Remito, comercio: string): string {
  return redactar(
    [`*${comercio}*`, tituloDe(remito), remito.obra && `Obra: ${remito.obra}`, remito.anulado && '*ANULADO*'],
    lista(
      remito.renglones.map(
        (r) =>
          `• ${formatearCantidad(r.cantidad, r.unidad)} × ${r.nombre}${r.faltaDespues ? ` (falta entregar ${falta(r)})` : ''}`,
      ),
    ),
    [
      remito.direccion && `Se entrega en ${remito.direccion}`,
      remito.recibe && `Recibe ${remito.recibe}`,
      remito.notas,
    ],
  );
}
