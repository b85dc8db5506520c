/*
 * Lists the trials in two views, open and closed, and connects the list with the sheet, the form
 * for a new one and the dialog for the usual deadline. The list, its search and its filters are
 * handled by Papeles, which receives here the path to read and the functions that pick and
 * describe rows. The page also queries the same path itself, because scanning and the deadline
 * button need data outside the rows.
 */
import { IconClock, IconHanger } from '@tabler/icons-react';
import { useState } from 'react';
import type { Prueba } from '#servidor/lib/catalogo/aPrueba.ts';
import { formatearDinero } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { articuloLeido, suyosEntre } from '@/catalogo/articulos.ts';
import { leerProducto } from '@/catalogo/leer.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { type Columna, Doble } from '@/nucleo/componentes/Lista.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Papeles } from '@/ventas/papeles/Papeles.tsx';
import { enUnaLinea } from '@/ventas/papeles/textos.ts';
import { FichaPrueba } from './FichaPrueba.tsx';
import { NuevaPrueba } from './NuevaPrueba.tsx';
import { PlazoHabitual } from './plazos.tsx';
import { afueraDe, enPalabras, estadoDe, type Pruebas, usePruebas, valorAfuera } from './pruebas.ts';

/**
 * The form for a new trial needs permission to edit trials, while the deadline button needs
 * permission to edit the configuration, so a user may have one without the other.
 */
export default function APrueba() {
  const { puede } = useSesion();
  const { data } = usePruebas();
  const [cambiandoPlazo, setCambiandoPlazo] = useState(false);
  return (
    <>
      <Papeles<Pruebas, Prueba>
        pantalla="a-prueba"
        icono={IconHanger}
        camino="/pruebas"
        vistas={[
          {
            titulo: 'Afuera',
            // The server's answer already separates open from closed, so each view just takes its
            // half.
            filas: ({ abiertas }) => abiertas,
            // Adds up the rows it is given, counting in each only the garments still out: a trial
            // with 3000 centavos out and 2000 returned contributes 3000.
            resumen: (filas) => `Hay ${formatearDinero(sumarPor(filas, valorAfuera))} en prendas afuera`,
            vacio: {
              titulo: 'No hay prendas afuera',
              texto:
                'Cuando alguien se lleva ropa para probarse en casa, anotala acá: sale del stock hasta que vuelve.',
            },
          },
          {
            titulo: 'Cerradas',
            filas: ({ cerradas }) => cerradas,
            // Ignores the rows: closed trials get a fixed period text instead of a sum.
            resumen: () => 'De los últimos 30 días',
            vacio: {
              titulo: 'No se cerró ninguna en los últimos 30 días',
              texto: 'Una salida se cierra sola cuando todas sus prendas volvieron o se vendieron.',
            },
          },
        ]}
        recortes={{ vencidas: ['Sólo las vencidas', (p) => p.vencida] }}
        columnas={COLUMNAS}
        estado={estadoDe}
        que="salida"
        busqueda={{
          ayuda: 'Pasá el lector, o buscá por cliente o prenda',
          // Covers the names of all the garments in the trial, including those returned or sold,
          // so a trial is also found by something no longer out.
          en: (p) => [p.cliente, p.telefono, p.notas, ...p.items.map((i) => i.nombre)],
        }}
        alLeer={(codigo, { abrir, buscar }) =>
          leerProducto(codigo, (leido) => {
            // Prefers the name of the precise article read and falls back to the product's when
            // the code does not lead to one.
            const { nombre } = articuloLeido(leido) ?? leido.producto;
            // Keeps the open trials that still have a matching garment out, and splits off the
            // first to tell none, one and several apart. None gives a failure notice, exactly one
            // opens its sheet, and with two or more the list is searched by the garment's name so
            // the user can choose.
            const [unica, ...otras] =
              data?.abiertas.filter((p) => suyosEntre(leido, afueraDe(p)).length > 0) ?? [];
            if (!unica) avisar(`Nadie tiene a prueba ${nombre}.`, { falla: true });
            else if (otras.length === 0) abrir(unica.id);
            else buscar(nombre);
          })
        }
        Ficha={FichaPrueba}
        nuevo={puede('a_prueba', 'editar') && { texto: 'Nueva salida', Formulario: NuevaPrueba }}
        sinExportar
        acciones={
          data &&
          puede('configuracion', 'editar') && (
            <Boton icono={IconClock} onClick={() => setCambiandoPlazo(true)}>
              Plazo: {enPalabras(data.horas)}
            </Boton>
          )
        }
      />
      {data && cambiandoPlazo && (
        <PlazoHabitual horas={data.horas} alCerrar={() => setCambiandoPlazo(false)} />
      )}
    </>
  );
}

/**
 * Declared below the component that uses it, which works because it is read on render, after the
 * module has finished loading.
 */
const COLUMNAS: Columna<Prueba>[] = [
  {
    titulo: 'Cliente',
    // An open trial lists only what is still out; a closed one lists all its garments, since what
    // matters there is what it held.
    celda: (p) => <Doble detalle={enUnaLinea(p.cerrada ? p.items : afueraDe(p))}>{p.cliente}</Doble>,
  },
  { titulo: 'Salió', ancho: 10, prescindible: true, celda: (p) => cuando(p.sale) },
  { titulo: 'Hasta', ancho: 10, celda: (p) => cuando(p.vence) },
  {
    titulo: 'Valor afuera',
    ancho: 8.5,
    numero: true,
    // Blank for a closed trial instead of showing an amount.
    celda: (p) => !p.cerrada && <Dinero centavos={valorAfuera(p)} fw={600} />,
  },
];
