/*
 * Gathers a batch of labels, previews it and prints it. The batch is the shared `lote`, a map from
 * variant id to number of copies: the address can fill it, the list screen reads it, and it is
 * emptied once somebody confirms that the labels came out well. Printing runs in a fixed order:
 * check the limit, create codes where allowed, read the labels again, send them out, and only then
 * ask how it went.
 */
import { Alert, Text } from '@mantine/core';
import { useEffect, useState } from 'react';
import { useLocation, useSearchParams } from 'wouter';
import type { Etiqueta } from '#servidor/lib/catalogo/etiquetas.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { ETIQUETAS_MAXIMO } from '#shared/limites.ts';
import { sumarPor } from '#shared/tablas.ts';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { api, ErrorApi } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { avisarFalla } from '@/nucleo/componentes/Avisos.tsx';
import { CampoNumero, todoLegible } from '@/nucleo/componentes/Campos.tsx';
import { ConCostado } from '@/nucleo/componentes/ConCostado.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Pagina, Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { VistaPrevia } from '@/nucleo/componentes/VistaPrevia.tsx';
import { escritorio } from '@/nucleo/escritorio.ts';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { barrasDe } from '@/nucleo/impresion/barras.ts';
import { BotonImprimir, BotonPdf } from '@/nucleo/impresion/botones.tsx';
import { guardarPdf, imprimir, type Papel } from '@/nucleo/impresion/papel.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { agregarProductos, agregarVariantes, lote, PRECIO_NUEVO, productosAlDia } from './armado.ts';
import { Diseno, useDiseno } from './Diseno.tsx';
import { formatoDe, type Opciones, porPagina, repartir } from './formatos.ts';
import { ListaEtiquetas } from './ListaEtiquetas.tsx';
import { repetidas } from './lote.ts';
import { papelEtiquetas } from './papel.tsx';

const DATOS = '/productos/etiquetas/datos';

/** A screen of its own in some businesses, and a page of the products in all that print labels. */
export default function Etiquetas() {
  const guardadas = useConsulta<Campos>('/productos/etiquetas/config');
  const [busqueda] = useSearchParams();
  const productos = busqueda.get('productos');
  const aumento = busqueda.get('aumento');
  // Arriving with products or a price increase in the address replaces the whole batch; arriving
  // with neither leaves the one already there. When both are given, the products win.
  useEffect(() => {
    if (!productos && !aumento) return;
    lote.poner(new Map());
    const agregar = productos
      ? agregarProductos(productos.split(',').map(Number))
      : api.get<number[]>(PRECIO_NUEVO, { aumento }).then(agregarVariantes);
    agregar.catch(avisarFalla);
  }, [productos, aumento]);
  return <Cargado consulta={guardadas}>{(datos) => <Armado guardadas={datos} />}</Cargado>;
}

/**
 * Mounted only once the settings have loaded, because `useDiseno` takes them as its initial state.
 */
function Armado({ guardadas }: { guardadas: Campos }) {
  const { comercio, puede } = useSesion();
  const [lugar] = useLocation();
  const diseno = useDiseno(guardadas);
  const { opciones } = diseno;
  const [primera, setPrimera] = useState<number | null>(null);
  const [impresas, setImpresas] = useState<readonly Etiqueta[] | null>(null);

  const copias = useCelda(lote);
  const variantes = [...copias.keys()];
  const consulta = useConsulta<Etiqueta[]>(DATOS, { variantes }, { conservar: true });
  // The query keeps its previous answer while a new one loads, so a variant just taken out of the
  // batch may still be in it. This hides it at once.
  const etiquetas = consulta.data?.filter((e) => copias.has(e.varianteId));
  // A variant with 0 copies stays in the list, where its number can be changed, but is neither
  // previewed nor counted.
  const pedidas = etiquetas?.filter((e) => copias.get(e.varianteId)) ?? [];
  const total = sumarPor(pedidas, (e) => copias.get(e.varianteId) ?? 0);

  const formato = formatoDe(opciones);
  const lugares = porPagina(formato);
  // How many places of the first sheet are already gone, held between 0 and one less than the
  // sheet has. With 24 places, starting at 5 gives 4, starting at 0 gives 0, and starting at 99
  // gives 23, so at least one place is left to print on.
  const usadas = Math.min(Math.max(primera ?? 1, 1), lugares) - 1;
  const papel = (cuales: readonly Etiqueta[]) =>
    papelEtiquetas({ etiquetas: cuales, opciones, usadas, comercio: comercio.nombre });

  const sacar = useAccion(async (api, salida: (papel: Papel) => Promise<unknown>) => {
    // Checked before any request, so a batch that is too large creates no codes.
    if (total > ETIQUETAS_MAXIMO) {
      throw new ErrorApi(`Entran hasta ${ETIQUETAS_MAXIMO} etiquetas por vez.`, 'Revisá las cantidades.');
    }
    const conCopias = variantes.filter((id) => copias.get(id));
    // Has to come before the labels are read, or the new codes would be missing from the print.
    // Whoever can't edit products prints without creating any.
    if (opciones.conCodigo && puede('productos', 'editar')) {
      await api.post('/productos/etiquetas/codigos', { variantes: conCopias });
    }
    // Read again: with their new codes, and with the price of this very moment.
    const alDia = await api.get<Etiqueta[]>(DATOS, { variantes: conCopias });
    // The question appears only if the output reports that it went ahead. It keeps the labels as
    // read just now, not those on screen, so that what gets marked is what was printed.
    if (await salida(papel(repetidas(alDia, copias, ETIQUETAS_MAXIMO)))) setImpresas(alDia);
  });

  // With an unreadable number somewhere on the page nothing is sent, since the batch would not
  // match what the person sees typed.
  const mandar = (salida: (papel: Papel) => Promise<unknown>) =>
    todoLegible(document.body) && sacar.hacer(salida);

  // The used places count towards the sheets: 30 labels starting at the fifth of 24 places take up
  // 34, which is 2 sheets.
  const hojas = formato.hoja ? ` en ${formatearCuantos(Math.ceil((total + usadas) / lugares), 'hoja')}` : '';
  return (
    <Pagina
      titulo="Etiquetas"
      subtitulo={total > 0 ? formatearCuantos(total, 'etiqueta') + hojas : 'Para pegar o para la góndola'}
      volver={lugar.startsWith('/productos') ? '/productos' : undefined}
      acciones={
        <>
          {escritorio && formato.hoja && (
            <BotonPdf disabled={total === 0 || sacar.ocupada} onClick={() => mandar(guardarPdf)} />
          )}
          <BotonImprimir
            variant="filled"
            disabled={total === 0}
            loading={sacar.ocupada}
            onClick={() => mandar((listo) => imprimir(listo, opciones.impresora ?? undefined))}
          />
        </>
      }
    >
      <ConCostado
        costado={
          <Tarjeta>
            <Diseno {...diseno} />
            {formato.hoja && !formato.hoja.paraRecortar && (
              <CampoNumero
                label="Empezar en la etiqueta"
                description="Para aprovechar una hoja empezada."
                placeholder="1"
                valor={primera}
                alCambiar={setPrimera}
              />
            )}
            {total > 0 && (
              <VistaPrevia papel={papel(repetidas(pedidas, copias, lugares - usadas))} aumento={1.5} />
            )}
          </Tarjeta>
        }
      >
        <ListaEtiquetas etiquetas={etiquetas} consulta={consulta} />
        {opciones.conCodigo && <AvisoDeCodigos etiquetas={pedidas} opciones={opciones} />}
      </ConCostado>
      {impresas && (
        <Salieron impresas={impresas} conPrecio={opciones.conPrecio} alCerrar={() => setImpresas(null)} />
      )}
    </Pagina>
  );
}

/**
 * Warns before printing about labels that will lack bars, either because they have no code or
 * because the code doesn't fit. Only labels with copies are looked at.
 */
function AvisoDeCodigos({ etiquetas, opciones }: { etiquetas: readonly Etiqueta[]; opciones: Opciones }) {
  const { puede } = useSesion();
  const { anchoUtil } = repartir(formatoDe(opciones), opciones);
  const sinCodigo = etiquetas.filter((e) => !e.codigo).length;
  // The first label whose code yields no bars in the usable width. One is enough, as the advice to
  // choose a wider label is the same for the others.
  const largo = etiquetas.find((e) => e.codigo && !barrasDe(e.codigo, anchoUtil));
  const queHacer = puede('productos', 'editar')
    ? 'Al imprimir se crea uno interno, que la caja ya reconoce.'
    : 'Sale sin barras: pedile al dueño que le dé uno.';
  return (
    <>
      {sinCodigo > 0 && (
        <Alert p="xs" role="status">
          Hay {cuantosProductos(sinCodigo)} sin código. {queHacer}
        </Alert>
      )}
      {largo && (
        <Alert p="xs" color="orange">
          El código de {largo.nombre} es muy largo para esta etiqueta y sale sin barras. Elegí una más ancha.
        </Alert>
      )}
    </>
  );
}

interface PropsSalieron {
  impresas: readonly Etiqueta[];
  conPrecio: boolean;
  alCerrar(): void;
}

/** Only the person sees a jam or a cancelled print, and a price marked as printed is never asked for again. */
function Salieron({ impresas, conPrecio, alCerrar }: PropsSalieron) {
  // Labels without a price leave nothing to mark, so the server is not told, yet the batch is
  // still emptied. Closing the dialog instead doesn't touch `lote`, which is what allows printing
  // the same list again.
  const marcar = useAccion(
    async (api) => {
      if (conPrecio)
        await api.post('/productos/etiquetas-impresas', { ids: await productosAlDia(impresas), impresas });
    },
    {
      aviso: 'Etiquetas impresas',
      enFormulario: true,
      alTerminar() {
        lote.poner(new Map());
        alCerrar();
      },
    },
  );
  return (
    <Dialogo
      titulo="¿Salieron bien las etiquetas?"
      alCerrar={alCerrar}
      enviar={{ texto: 'Salieron bien', ...marcar }}
    >
      <Text size="sm">
        {conPrecio && 'Si salieron bien, dejan de figurar entre los precios nuevos. '}
        Si algo falló, volvé: la lista sigue armada para imprimir de nuevo.
      </Text>
    </Dialogo>
  );
}
