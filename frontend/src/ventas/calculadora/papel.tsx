/*
 * Builds the voucher that lists a job's materials for printing. It opens with the job, its surface
 * and its measures, then gives each material with its yield, and adds prices only for those with
 * an article chosen. The figures come from the rows already calculated, so the paper matches the
 * screen.
 */
import { formatearNumero } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { formatearPorcentaje } from '@/nucleo/formato.ts';
import { Bloque, type Comprobante, Importe, Linea, Renglones } from '@/nucleo/impresion/Comprobante.tsx';
import { type Planteo, superficieDe } from './calculo.ts';
import type { Compra, Renglon } from './compra.ts';
import { conUnidad, type Trabajo } from './trabajos.ts';

/**
 * Shared by the screen and the paper so that both show the same total, in centavos.
 */
export const totalDe = (compras: readonly Compra[]) => sumarPor(compras, (c) => c.totalCentavos);

/** What the customer takes to the bricklayer. */
export function comprobanteDe(
  trabajo: Trabajo,
  planteo: Planteo,
  renglones: readonly Renglon[],
): Comprobante {
  // Every material is printed under what is needed, but only these are priced. When they are fewer
  // than the rows, say 2 of 3, the sum is headed as a partial total.
  const compras = renglones.flatMap((r) => r.compra ?? []);
  // An empty waste prints as 0 %, which is also how the calculation takes it. An empty extra
  // measure would print as 0, but with one there are no rows and the screen doesn't offer the
  // voucher.
  return {
    titulo: 'Cálculo de materiales',
    sinSaludo: true,
    contenido: (
      <>
        <Bloque titulo={`${trabajo.nombre}: ${trabajo.eleccion.opciones[planteo.opcion]}`}>
          <Linea titulo="Superficie">{conUnidad(superficieDe(planteo), 'm²')}</Linea>
          {trabajo.medidas.map(({ titulo, sufijo }, lugar) => (
            <Linea key={titulo} titulo={titulo}>
              {formatearNumero(planteo.medidas[lugar] ?? 0)} {sufijo}
            </Linea>
          ))}
          <Linea titulo="Desperdicio incluido">{formatearPorcentaje(planteo.desperdicio ?? 0)}</Linea>
        </Bloque>
        <Bloque titulo="Necesitás">
          {renglones.map(({ nombre, cantidad, unidad, criterio }) => (
            <div key={nombre}>
              <Linea titulo={nombre}>
                <b>{conUnidad(cantidad, unidad)}</b>
              </Linea>
              <p className="chico">{criterio}</p>
            </div>
          ))}
        </Bloque>
        {compras.length > 0 && (
          <Renglones
            renglones={compras.map(({ articulo, cantidad, totalCentavos }) => ({
              nombre: articulo.nombre,
              unidad: articulo.producto.unidad,
              precioUnitarioCentavos: articulo.precioCentavos,
              cantidad,
              totalCentavos,
            }))}
          />
        )}
      </>
    ),
    final: (
      <>
        {compras.length > 0 && (
          <Bloque>
            <Importe
              fuerte
              titulo={compras.length < renglones.length ? 'Total parcial' : 'Total'}
              centavos={totalDe(compras)}
            />
          </Bloque>
        )}
        <Bloque>
          <p className="chico">Son cantidades estimadas. {trabajo.consejo}</p>
        </Bloque>
      </>
    ),
  };
}
