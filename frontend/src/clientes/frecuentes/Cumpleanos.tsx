/*
 * Lists the customers with a birthday coming up and prepares a WhatsApp greeting for the one
 * chosen. The year of birth is of no use here, so proximo turns each date into its next
 * occurrence, which then serves the filter, the order and the day shown. Opening a row or pressing
 * its button sets elegido, and that opens Mandar with the text from saludo.
 */
import { Badge } from '@mantine/core';
import { IconCake } from '@tabler/icons-react';
import { useState } from 'react';
import type { Cumpleanero } from '#servidor/lib/clientes/frecuentes.ts';
import { dentroDe, enMayuscula, fechaLarga } from '#shared/formato.ts';
import { type ConfigFrecuentes, FRECUENTES_POR_DEFECTO } from '#shared/frecuentes.ts';
import { BotonMandar, Destinatario } from '@/clientes/envios.tsx';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { type Recortes, useRecorte } from '@/nucleo/componentes/vistas.ts';
import { formatearPorcentaje, nombreAmable } from '@/nucleo/formato.ts';
import { Mandar } from '@/nucleo/impresion/Mandar.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useConfigFrecuentes } from './config.ts';

/** The service lists no more than these. */
const MAXIMO = 20;

/**
 * Exported because the customer list also uses it, to put the count on its button.
 */
export const useCumpleanos = () => useConsulta<Cumpleanero[]>('/clientes/cumpleanos');

/**
 * Both sides are text in year, month, day order, so comparing them as strings compares the dates.
 */
const RECORTES: Recortes<Cumpleanero> = {
  pronto: ['Hasta dentro de 3 días', (c) => proximo(c) <= dentroDe(3)],
};

export function Cumpleanos() {
  const { comercio } = useSesion();
  const consulta = useCumpleanos();
  // The default settings fill in while the shop's own are not there, so the page does not have to
  // wait for them.
  const { cumpleanos } = useConfigFrecuentes() ?? FRECUENTES_POR_DEFECTO;
  const [elegido, setElegido] = useState<Cumpleanero>();
  const recorte = useRecorte(RECORTES, null);
  // Rows are sorted by proximo because with the birth date the oldest person would come first.
  // Since toSorted makes a new array, the query's data keeps its order. The footer looks at the
  // data before filtering: receiving exactly MAXIMO suggests that the list was cut.
  return (
    <Pagina
      titulo="Cumpleaños"
      subtitulo={`Hoy y los próximos 7 días${cumpleanos.activo ? `. La caja les ofrece ${formatearPorcentaje(cumpleanos.porcentaje)} de descuento` : ''}`}
      volver="/frecuentes"
    >
      <Lista
        nombre="Clientes que cumplen años"
        conFoco
        consulta={consulta}
        recorte={recorte}
        filas={recorte.recortar(consulta.data)?.toSorted((a, b) => proximo(a).localeCompare(proximo(b)))}
        clave={(c) => c.id}
        alAbrir={setElegido}
        pie={consulta.data?.length === MAXIMO && `Se muestran hasta ${MAXIMO}: puede haber más.`}
        columnas={[
          { titulo: 'Cliente', celda: (c) => <Destinatario {...c} /> },
          { titulo: 'Cumple', ancho: 14, celda: (c) => <Dia dia={proximo(c)} /> },
          {
            titulo: 'WhatsApp',
            ancho: 9,
            numero: true,
            celda: (c) => <BotonMandar onClick={() => setElegido(c)}>Saludar</BotonMandar>,
          },
        ]}
        vacio={
          <Vacio
            icono={IconCake}
            titulo="Nadie cumple años esta semana"
            texto="Anotá el cumpleaños en los datos de cada cliente y va a aparecer acá unos días antes."
          />
        }
      />
      {elegido && (
        <Mandar
          titulo={`Saludar a ${elegido.nombre}`}
          telefono={elegido.telefono}
          mensaje={saludo(cumpleanos, nombreAmable(elegido.nombre), comercio.nombre)}
          alCerrar={() => setElegido(undefined)}
        />
      )}
    </Pagina>
  );
}

function saludo(
  { activo, porcentaje, mensaje }: ConfigFrecuentes['cumpleanos'],
  nombre: string,
  comercio: string,
) {
  // The shop's own message is used whole, with no discount sentence added. Splitting and joining
  // replaces each {nombre}, not just the first, and takes the name literally even if it contains a
  // $.
  if (mensaje) return mensaje.split('{nombre}').join(nombre);
  const regalo = activo
    ? ` De regalo tenés ${formatearPorcentaje(porcentaje)} de descuento en una compra de estos días.`
    : '';
  return `¡Feliz cumpleaños, ${nombre}! Te saludamos desde ${comercio}.${regalo}`;
}

/** In the last week of December, some fall in the next year. */
function proximo({ nacimiento }: Cumpleanero): string {
  // Seen on 30 December, a birthday ending in 01-02 first gets this year, which is already past,
  // and so moves to anio + 1. One ending in 12-31 keeps anio.
  const anio = new Date().getFullYear();
  const dia = `${anio}-${nacimiento.slice(-5)}`;
  // The comparison includes equality so that a birthday today stays today instead of moving a year
  // ahead.
  return dia >= dentroDe(0) ? dia : `${anio + 1}${dia.slice(4)}`;
}

function Dia({ dia }: { dia: string }) {
  if (dia === dentroDe(0)) return <Badge color="green">Hoy</Badge>;
  // Noon is added because a date alone is read as midnight UTC, which in time zones behind it
  // would be shown as the day before.
  return dia === dentroDe(1) ? 'Mañana' : enMayuscula(fechaLarga.format(new Date(`${dia}T12:00`)));
}
