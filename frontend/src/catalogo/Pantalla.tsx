/*
 * Puts together a printable catalogue and gets it to a customer on paper, as a PDF or through
 * WhatsApp. What is chosen goes to the server as a query, and the products that come back are
 * combined with the letterhead and the wording options into one paper and one message text. The
 * paper exists only when its products answer the present choice, and the actions at the top depend
 * on it. The preview is built separately from the first products, so it can go on showing the
 * previous answer while the next one loads.
 */
import { Alert, Checkbox, Pill, TextInput } from '@mantine/core';
import { IconBook } from '@tabler/icons-react';
import { useState } from 'react';
import type { ProductoCatalogo } from '#servidor/lib/catalogo/catalogoImpreso.ts';
import { CATALOGO_MAXIMO } from '#shared/limites.ts';
import { comoMensaje } from '@/catalogo/impreso/oferta.ts';
import { papelCatalogo } from '@/catalogo/impreso/papel.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useMembrete } from '@/nucleo/comercio.ts';
import { ConCostado } from '@/nucleo/componentes/ConCostado.tsx';
import { SinDatos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Pagina, Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { VistaPrevia } from '@/nucleo/componentes/VistaPrevia.tsx';
import { escritorio } from '@/nucleo/escritorio.ts';
import { BotonWhatsapp } from '@/nucleo/impresion/botones.tsx';
import { Mandar } from '@/nucleo/impresion/Mandar.tsx';
import { seAbre } from '@/nucleo/impresion/mensaje.ts';
import type { Papel } from '@/nucleo/impresion/papel.tsx';
import { SacarPapel } from '@/nucleo/impresion/SacarPapel.tsx';
import { mandarPdf } from '@/nucleo/impresion/whatsapp.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { CampoCategoria } from './CamposCatalogo.tsx';
import { cuantosProductos } from './catalogos.ts';
import { ElegirProducto } from './ElegirProducto.tsx';

/** What the service gives at most. */
const EN_VISTA_PREVIA = 24;

/**
 * Decides which products are asked for. The name is kept beside the id only to label the removable
 * pills; the query sends just the ids.
 */
interface Eleccion {
  categoriaId: number | null;
  elegidos: readonly { id: number; nombre: string }[];
  soloConStock: boolean;
}

export default function Pantalla() {
  const { comercio, decir } = useSesion();
  // Two forms, because only this one feeds the query. Typing a title or ticking prices changes
  // `como`, which lays the same products out again without asking the server for them.
  const que = useFormulario<Eleccion>({ categoriaId: null, elegidos: [], soloConStock: true });
  const como = useFormulario({ titulo: '', nota: '', conPrecios: true, conCantidades: false });
  const [mandando, setMandando] = useState(false);
  const { categoriaId, elegidos, soloConStock } = que.datos;
  const consulta = useConsulta<ProductoCatalogo[]>(
    '/productos/catalogo',
    { categoriaId, ids: elegidos.map((p) => p.id), soloConStock },
    { conservar: true },
  );
  const membrete = useMembrete();

  // Empty both while the first answer loads and when nothing matches. The body tells them apart by
  // looking at `consulta.data` before it says that there is nothing to show.
  const productos = consulta.data ?? [];
  // A title of blanks counts as none: "  " is trimmed to '' and becomes "Catálogo", the same word
  // the field shows as its placeholder.
  const oferta = { ...como.datos, titulo: como.datos.titulo.trim() || 'Catálogo' };
  // `conservar` keeps the previous products in `data` while a new choice loads. Without the
  // placeholder check, somebody could switch category and at once send out the catalogue of the
  // one before.
  const listo = membrete.data && productos.length > 0 && !consulta.isPlaceholderData;
  const papel = listo ? papelCatalogo(membrete.data, productos, oferta) : undefined;
  const mensaje = comoMensaje(comercio.nombre, productos, oferta);
  const enPdf = useAccion((_, entero: Papel) => mandarPdf(entero));
  // Does nothing without a paper. The WhatsApp button is disabled then, but the dialog calls this
  // too, and it may still be open when the paper goes away during a new load.
  const comoPdf = () => papel && enPdf.hacer(papel);
  // Whether the whole list can travel as text. On the desktop a list that can't goes straight out
  // as a PDF; otherwise the dialog opens, with the list itself or, when it is too long, a greeting
  // plus the note, and the PDF as the other way. The greeting is trimmed because an empty note
  // would leave a space at its end.
  const esCorto = seAbre(mensaje);

  return (
    <Pagina
      titulo="Catálogo"
      porGuardar
      subtitulo={productos.length > 0 && cuantosProductos(productos.length)}
      acciones={
        <>
          <SacarPapel papel={papel} />
          <BotonWhatsapp
            variant="filled"
            disabled={!papel}
            loading={enPdf.ocupada}
            onClick={() => (escritorio && !esCorto ? comoPdf() : setMandando(true))}
          />
        </>
      }
    >
      <ConCostado
        alPrincipio
        costado={
          <Tarjeta>
            <CampoCategoria autoFocus disabled={elegidos.length > 0} {...que.campo('categoriaId')} />
            <ElegirProducto
              conLector
              label="O elegí de a uno"
              alElegir={(producto) =>
                que.cambiar({ elegidos: [...elegidos.filter((p) => p.id !== producto.id), producto] })
              }
            />
            {elegidos.length > 0 && (
              <Pill.Group>
                {elegidos.map(({ id, nombre }) => (
                  <Pill
                    key={id}
                    size="md"
                    withRemoveButton
                    removeButtonProps={{
                      'aria-label': `Quitar ${nombre}`,
                      'aria-hidden': false,
                      tabIndex: 0,
                    }}
                    onRemove={() => que.cambiar({ elegidos: elegidos.filter((p) => p.id !== id) })}
                  >
                    {nombre}
                  </Pill>
                ))}
              </Pill.Group>
            )}
            <Checkbox label="Sólo lo que hay en stock" {...que.marca('soloConStock')} />
            <Checkbox label="Con precios" {...como.marca('conPrecios')} />
            <Checkbox label="Con cuántos quedan" {...como.marca('conCantidades')} />
            <TextInput label="Título" placeholder="Catálogo" maxLength={40} {...como.texto('titulo')} />
            <TextInput
              label="Aclaración"
              placeholder="Envíos, formas de pago…"
              maxLength={160}
              {...como.texto('nota')}
            />
          </Tarjeta>
        }
      >
        {productos.length >= CATALOGO_MAXIMO && (
          <Alert color="orange" p="xs">
            {decir(
              `Entran hasta ${CATALOGO_MAXIMO} {productos}, y puede haber más. Armá un catálogo por cada {categoria}.`,
            )}
          </Alert>
        )}
        {!consulta.data || !membrete.data ? (
          <SinDatos consulta={consulta.data ? membrete : consulta} />
        ) : productos.length === 0 ? (
          <Vacio
            icono={IconBook}
            titulo="No hay nada para mostrar"
            texto={decir('Probá también con lo que no tiene stock, o cargá tus {productos} con su foto.')}
          />
        ) : (
          <VistaPrevia
            papel={papelCatalogo(membrete.data, productos.slice(0, EN_VISTA_PREVIA), oferta)}
            llena
            parcial={productos.length > EN_VISTA_PREVIA}
          />
        )}
      </ConCostado>
      {mandando && (
        <Mandar
          titulo={oferta.titulo}
          mensaje={
            esCorto ? mensaje : `¡Hola! Te paso el catálogo de ${comercio.nombre}. ${oferta.nota}`.trim()
          }
          otraForma={{ texto: escritorio ? 'Como PDF' : 'Guardar el PDF', tecla: 'Ctrl+G', hacer: comoPdf }}
          alCerrar={() => setMandando(false)}
        />
      )}
    </Pagina>
  );
}
