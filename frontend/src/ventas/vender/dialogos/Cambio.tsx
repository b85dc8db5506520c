/*
 * Finds what a customer brings back and passes it on to the sale in progress. With a ticket, the
 * sale is scanned, searched among the latest or looked up by number, and goes to devolverDe or
 * entrar. Without one, SinTicket takes an article and a quantity to devolverSinTicket. Each path
 * closes its dialog before handing over, and nothing here changes the sale directly.
 */
import { IconSearch } from '@tabler/icons-react';
import { useState } from 'react';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { ventaDelCodigo } from '@/caja/venta/codigo.ts';
import { ElegirArticulo } from '@/catalogo/ElegirProducto.tsx';
import { leerProducto } from '@/catalogo/leer.ts';
import { sinConexion } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Buscador, coincide } from '@/nucleo/componentes/Barra.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Rechazo, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import { devolverSinTicket } from '../mostrador/acciones.tsx';
import { enOrden } from '../mostrador/cola.ts';
import { abrir, type Cerrable } from '../mostrador/dialogo.ts';
import { entrar } from '../mostrador/entradas.tsx';
import { devolverDe, SIN_CAMBIOS } from '../mostrador/papeles.tsx';

export function Cambio({ alCerrar }: Cerrable) {
  // The connection is watched while the dialog is open: losing it replaces the search with the
  // refusal, and what was typed is lost with it.
  if (!useCelda(sinConexion)) return <BuscarVenta alCerrar={alCerrar} />;
  return (
    <Dialogo titulo="Cambio o devolución" alCerrar={alCerrar}>
      <Rechazo error={SIN_CAMBIOS} />
    </Dialogo>
  );
}

/** Finds the sale that something comes back from: among the latest, or by its number however old. */
function BuscarVenta({ alCerrar }: Cerrable) {
  const { tiene, decir } = useSesion();
  const [buscado, setBuscado] = useState('');
  // Only digits make a number, with spaces around them allowed: " 123 " looks up sale 123, while
  // "12a" searches by text. A 0 is falsy further down, so it searches by text too.
  const numero = /^\d+$/.test(buscado.trim()) ? Number(buscado) : null;
  const ultimas = useConsulta<Venta[]>('/ventas', { limite: 300 });
  // Sales are never deleted, so a sale's id is its number.
  const numerada = useConsulta<Venta>(numero ? `/ventas/${numero}` : null);
  // Undefined means still loading, an empty list means not found. A number that fails to load
  // gives an empty list, and comparing numero keeps out an answer for any other sale. Text is
  // matched against the customer and the names of the lines, within the latest sales only.
  const halladas = numero
    ? numerada.isPending
      ? undefined
      : [numerada.data ?? []].flat().filter((v) => v.numero === numero)
    : ultimas.data?.filter((v) => coincide(buscado, v.cliente, ...v.renglones.map((r) => r.nombre)));

  // A ticket's code closes this and enters the sale as if scanned at the till. Any other code is
  // read as a product, whose name becomes the search, so the list shows the sales that had it.
  useLector((codigo) => {
    if (!ventaDelCodigo(codigo)) return leerProducto(codigo, ({ producto }) => setBuscado(producto.nombre));
    alCerrar();
    entrar({ codigo });
  });

  // Cancelled sales are left out of the rows, so one looked up by its number shows as not found.
  // The way without a ticket is offered only where tiene allows it.
  return (
    <Dialogo
      titulo="Cambio o devolución"
      subtitulo="Pasá el ticket por el lector, o buscá la venta."
      ancho={42}
      alCerrar={alCerrar}
      pie={
        tiene('cambio_sin_ticket') && (
          <Boton tecla="F6" onClick={() => abrir(SinTicket)}>
            No tiene el ticket
          </Boton>
        )
      }
    >
      <Lista
        nombre="Ventas"
        barra={
          <Buscador
            valor={buscado}
            alCambiar={setBuscado}
            ayuda={decir('Buscar por número, cliente o {producto}')}
          />
        }
        consulta={ultimas}
        filas={halladas?.filter((v) => !v.anulada)}
        filtro={buscado}
        clave={(v) => v.id}
        altoMaximo={17}
        columnas={[
          {
            titulo: 'Venta',
            ancho: 9,
            celda: (v) => <Doble detalle={cuando(v.fecha)}>N.º {v.numero}</Doble>,
          },
          {
            titulo: 'Qué llevó',
            celda: (v) => <Doble detalle={v.cliente}>{v.renglones.map((r) => r.nombre).join(', ')}</Doble>,
          },
          { titulo: 'Total', ancho: 8, numero: true, celda: (v) => <Dinero centavos={v.totalCentavos} /> },
        ]}
        alAbrir={(venta) => {
          alCerrar();
          // Goes through the queue as an 'entrada', so it takes its turn with the others there.
          enOrden(() => devolverDe(venta), 'entrada');
        }}
        vacio={
          <Vacio
            icono={IconSearch}
            titulo="No encontramos esa venta"
            texto="Si es de hace un tiempo, buscala por su número."
          />
        }
      />
    </Dialogo>
  );
}

/**
 * Passes on only the article and how many; the price it is taken at isn't worked out here.
 */
function SinTicket({ alCerrar }: Cerrable) {
  return (
    <Dialogo
      titulo="Cambio sin ticket"
      subtitulo="Se toma al último precio al que se vendió, y nunca a más de lo que vale hoy."
      alCerrar={alCerrar}
    >
      <ElegirArticulo
        label="Qué vuelve"
        conLector
        conCantidad
        alElegir={(articulo, cuantos) => {
          alCerrar();
          devolverSinTicket(articulo, cuantos);
        }}
      />
    </Dialogo>
  );
}
