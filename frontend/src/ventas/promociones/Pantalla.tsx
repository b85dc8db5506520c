/*
 * Shows the promotions as a searchable list and opens whatever goes over it. One query feeds
 * everything: the rows, the counts on the filter, the promotion that is open, and the lists handed
 * to the form and to the printed sheet. Which promotion is open lives in the address, so opening
 * and closing it are navigations, while the form and the print preview hang from local state and
 * exclude each other. The rows go through three sieves in turn: in force today or not, the list's
 * own cut, and the text typed.
 */
import { Badge } from '@mantine/core';
import { IconDiscount, IconSearch } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation, useRoute } from 'wouter';
import { dentroDe } from '#shared/formato.ts';
import { type Promocion, promoVigente } from '#shared/promociones.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide, Exportar, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { type Recortes, useRecorte } from '@/nucleo/componentes/vistas.ts';
import { BotonImprimir } from '@/nucleo/impresion/botones.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { EstadoPromocion, FichaPromocion } from './FichaPromocion.tsx';
import { FormularioPromocion } from './FormularioPromocion.tsx';
import { ListaImpresa } from './papel.tsx';
import { comoEs, decirProducto, decirVigencia } from './promocion.ts';

/**
 * Keeps a promotion only when something in it is below cost and it is also in force today. The
 * date is asked for inside the function, so each time it runs it uses the day it runs on and not
 * the day the module was loaded.
 */
const RECORTES: Recortes<Promocion> = {
  bajoCosto: ['Sólo las de bajo costo', (p) => p.bajoCosto.length > 0 && promoVigente(p, dentroDe(0))],
};

export default function Promociones() {
  const { puede, decir } = useSesion();
  const [, ir] = useLocation();
  const [, ruta] = useRoute('/promociones/:id');
  const consulta = useConsulta<Promocion[]>('/promociones');
  const [buscado, setBuscado] = useState('');
  const [soloVigentes, setSoloVigentes] = useState(false);
  const [tarea, setTarea] = useState<'nueva' | 'imprimir'>();
  // Text and switch are joined into one string, such as "aguafalse" or "aguatrue", so that a
  // change in either gives a different value. The list receives the same string as its filter.
  const recorte = useRecorte(RECORTES, buscado + soloVigentes);
  const terminar = () => setTarea(undefined);
  const abrir = ({ id }: Promocion) => ir(`/promociones/${id}`);

  // Falls back to an empty list so that the counts and the lookup by id work before the answer
  // arrives.
  const todas = consulta.data ?? [];
  const vigentes = todas.filter((p) => promoVigente(p, dentroDe(0)));
  // Without the switch the rows start from the query's own data, which stays undefined until it
  // loads, hence the optional call. The search also looks in the description and in the product
  // names, so typing a product finds the promotions that include it.
  const filas = recorte
    .recortar(soloVigentes ? vigentes : consulta.data)
    ?.filter((p) => coincide(buscado, p.nombre, comoEs(p), ...p.productos.map((a) => a.nombre)));
  // With no id in the address this compares against NaN, which equals nothing, so nothing opens.
  // The same happens with an id that is not in the list, or while the list is still loading.
  const abierta = todas.find((p) => p.id === Number(ruta?.id));
  // The permission asked for is the one to edit products. It decides both the button for a new one
  // and the wording of the empty list.
  const arma = puede('productos', 'editar');

  return (
    <Pagina
      titulo="Promociones"
      acciones={
        <>
          <BotonImprimir disabled={vigentes.length === 0} onClick={() => setTarea('imprimir')} />
          {arma && <BotonNuevo onClick={() => setTarea('nueva')}>Nueva promoción</BotonNuevo>}
        </>
      }
    >
      <Lista
        nombre="Promociones"
        consulta={consulta}
        filas={filas}
        recorte={recorte}
        clave={(p) => p.id}
        filtro={buscado + soloVigentes}
        alAbrir={abrir}
        barra={
          <>
            <Buscador
              valor={buscado}
              alCambiar={setBuscado}
              ayuda={decir('Buscar por promoción o {producto}')}
            />
            <Filtros
              nombre="Mostrar"
              valor={soloVigentes}
              alCambiar={setSoloVigentes}
              opciones={[
                { valor: false, titulo: 'Todas', cuantos: todas.length },
                { valor: true, titulo: 'Vigentes hoy', cuantos: vigentes.length },
              ]}
            />
          </>
        }
        mas={<Exportar camino="/promociones/exportar" solo={recorte.ids(filas, (p) => p.id, todas)} />}
        columnas={[
          { titulo: 'Promoción', celda: (p) => <Doble detalle={comoEs(p)}>{p.nombre}</Doble> },
          { titulo: decir('{Productos}'), celda: (p) => p.productos.map(decirProducto).join(', ') },
          { titulo: 'Cuándo', ancho: 14.5, prescindible: true, celda: (p) => decirVigencia(p) ?? 'Siempre' },
          {
            titulo: 'Estado',
            ancho: 13,
            // The badge depends on the below-cost products alone, so a paused or finished
            // promotion carries it too, unlike the cut above, which also wants it in force.
            celda: (p) => (
              <>
                <EstadoPromocion promo={p} />{' '}
                {p.bajoCosto.length > 0 && <Badge color="red">Bajo costo</Badge>}
              </>
            ),
          },
        ]}
        vacio={
          todas.length > 0 ? (
            <Vacio
              icono={IconSearch}
              titulo={buscado ? 'No hay ninguna promoción así' : 'Hoy no hay ninguna vigente'}
              texto={buscado && 'Probá con menos letras.'}
            />
          ) : (
            <Vacio
              icono={IconDiscount}
              titulo="Todavía no hay promociones"
              texto={`${arma ? 'Con F2 armás' : 'Acá vas a ver'} un 2x1, un descuento en la segunda unidad, un precio por cantidad o un combo. La caja los aplica sola.`}
            />
          )
        }
      />
      {abierta && <FichaPromocion promo={abierta} todas={todas} alCerrar={() => ir('/promociones')} />}
      {tarea === 'nueva' && <FormularioPromocion todas={todas} alCerrar={terminar} />}
      {tarea === 'imprimir' && <ListaImpresa vigentes={vigentes} alCerrar={terminar} />}
    </Pagina>
  );
}
