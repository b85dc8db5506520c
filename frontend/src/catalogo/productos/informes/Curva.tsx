/*
 * Shows how sales spread over the sizes and splits a planned order in the same proportions. The
 * chosen category goes into the query; its rows are put in size order, and `repartirPrendas` turns
 * their shares into pieces. Changing the number of pieces only repeats that split on the next
 * render, without a new query parameter.
 */
import { Progress } from '@mantine/core';
import { IconHanger } from '@tabler/icons-react';
import { useState } from 'react';
import type { VentaDeTalle } from '#servidor/lib/catalogo/productos/curva.ts';
import { formatearNumero } from '#shared/formato.ts';
import { ordenarTalles } from '#shared/productos.ts';
import { sumarPor } from '#shared/tablas.ts';
import { CampoCategoria } from '@/catalogo/CamposCatalogo.tsx';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { CampoCantidad } from '@/nucleo/componentes/Campos.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { formatearPorcentaje } from '@/nucleo/formato.ts';
import { repartirPrendas } from './curva.ts';

export default function Curva() {
  const [categoriaId, setCategoriaId] = useState<number | null>(null);
  // Null while the field is empty: the split then works with 0 and the last column stays blank
  // instead of showing zeros.
  const [prendas, setPrendas] = useState<number | null>(24);
  const consulta = useConsulta<VentaDeTalle[]>(
    '/productos/curva-talles',
    { categoriaId },
    { conservar: true },
  );
  const ventas = consulta.data ?? [];
  // `ordenarTalles` orders bare names, so each is exchanged for its row again. The size is also
  // the row's key in the list, so it has to be unique.
  const enOrden = ordenarTalles(ventas.map((v) => v.talle)).flatMap((talle) =>
    ventas.filter((v) => v.talle === talle),
  );
  // The result is matched to the rows by position, so the shares must come from `enOrden` and not
  // from `ventas`.
  const aPedir = repartirPrendas(
    prendas ?? 0,
    enOrden.map((v) => v.proporcion),
  );
  // With no sales this is -Infinity, but it is only used inside a row's cell, and then there are
  // no rows.
  const mayor = Math.max(...ventas.map((v) => v.proporcion));
  return (
    <Pagina
      titulo="Curva de talles"
      subtitulo="Qué talles salieron en los últimos seis meses"
      volver="/productos"
    >
      <Lista
        nombre="Ventas por talle"
        consulta={consulta}
        filas={consulta.data && enOrden.map((venta, lugar) => ({ ...venta, pedir: aPedir[lugar] }))}
        filtro={String(categoriaId)}
        clave={(v) => v.talle}
        barra={
          <>
            <CampoCategoria autoFocus w="16rem" valor={categoriaId} alCambiar={setCategoriaId} />
            <CampoCantidad label="Prendas que vas a pedir" w="12rem" valor={prendas} alCambiar={setPrendas} />
          </>
        }
        columnas={[
          { titulo: 'Talle', ancho: 6, celda: (v) => <b>{v.talle}</b> },
          {
            titulo: 'Cómo sale',
            // Measured against the best seller, not the total: with shares of 0.4 and 0.2 the bars
            // stand at 100 and 50.
            celda: (v) => (
              <Progress size="lg" value={(100 * v.proporcion) / mayor} aria-label={`Talle ${v.talle}`} />
            ),
          },
          {
            titulo: 'Parte',
            ancho: 6,
            numero: true,
            // Here the share is of the total, so that same 0.2 reads as 20 percent.
            celda: (v) => formatearPorcentaje(100 * v.proporcion, 0),
          },
          { titulo: 'Vendidas', ancho: 6, numero: true, celda: (v) => formatearNumero(v.vendidas) },
          { titulo: 'Pedí', ancho: 6, numero: true, celda: (v) => prendas !== null && <b>{v.pedir}</b> },
        ]}
        pie={`${formatearNumero(sumarPor(ventas, (v) => v.vendidas))} prendas vendidas, sin contar las devueltas.`}
        vacio={
          <Vacio
            icono={IconHanger}
            titulo="Todavía hay pocas ventas con talle"
            texto="La curva aparece a partir de cinco prendas vendidas."
          />
        }
      />
    </Pagina>
  );
}
