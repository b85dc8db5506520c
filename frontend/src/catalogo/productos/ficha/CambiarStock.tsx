/*
 * Holds two dialogs that change a product's stock. AjustarStock reads the typed quantity as a
 * count, an entry or an exit, according to the chosen mode: an entry or exit is sent as a signed
 * difference, while a count is sent as a total worked out from figures read again just before.
 * AgregarLote adds a quantity with its expiry date. In both, the action's own state and handler
 * are spread into the dialog's submit button, and finishing closes the dialog.
 */
import { NativeSelect, Text, TextInput } from '@mantine/core';
import { useRef, useState } from 'react';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import type { LoteQueQueda } from '#servidor/lib/catalogo/vencimientos.ts';
import { dentroDe, formatearDia, redondear } from '#shared/formato.ts';
import { afueraDe, type FueraDelEstante, loQueHay } from '#shared/recuentos.ts';
import { articuloDe, type Variante } from '@/catalogo/articulos.ts';
import { leerFicha } from '@/catalogo/leer.ts';
import { Afuera } from '@/catalogo/recuento/Marcas.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { CampoCantidad, CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCantidad } from '@/nucleo/formato.ts';

interface Props {
  producto: FichaProducto;
  alCerrar(): void;
}

/**
 * More than a label: ajustar compares the reason with this text to decide which lots to send.
 */
const VENCIDO = 'Vencido';

/** What is typed is what there is, what came in or what went out: nobody else can say which. */
const MODOS = {
  hay: { titulo: 'Contar', motivos: ['Lo conté'], campo: 'Cuánto hay', signo: 0 },
  suma: { titulo: 'Sumar', motivos: ['Entró mercadería'], campo: 'Cuánto entra', signo: 1 },
  resta: {
    titulo: 'Restar',
    motivos: ['Rotura', VENCIDO, 'Faltante', 'Consumo propio'],
    campo: 'Cuánto sale',
    signo: -1,
  },
};

/** With a lot, it starts as what is written off for its day. */
export function AjustarStock({
  producto,
  variante,
  vencido,
  alCerrar,
}: Props & { variante: Variante; vencido?: LoteQueQueda }) {
  // With a lot given, the dialog opens in "Restar" with a reason such as "Vencido (day)". That
  // text isn't one of the usual reasons, so changing the mode doesn't clear it.
  const dado = vencido && `${VENCIDO} (${formatearDia(vencido.vencimiento)})`;
  const [elegido, setElegido] = useState<keyof typeof MODOS | null>(dado ? 'resta' : null);
  const modo = elegido && MODOS[elegido];
  const [cantidad, setCantidad] = useState<number | null>(null);
  const [motivo, setMotivo] = useState(dado ?? '');
  function elegirModo(nuevo: typeof elegido): void {
    setElegido(nuevo);
    // modo is still the mode being left, since the new state shows only in the next render. A
    // usual reason of that mode goes with it: "Rotura" is cleared on moving to "Sumar", but a
    // reason typed by hand stays.
    if (modo?.motivos.includes(motivo)) setMotivo('');
  }
  const { nombre } = articuloDe(producto, variante);
  const enUnidad = (cuanto: number) => formatearCantidad(cuanto, producto.unidad);
  const rutaAfuera = `/productos/variantes/${variante.id}/afuera`;
  // Shapes a count the way loQueHay and afueraDe take it. It is called twice, with the stock on
  // screen and later with the stock just read, so that the preview and the value sent follow the
  // same rule. With nothing typed, what lies off the shelf counts as 0.
  const alContar = (sistema: number, fuera: FueraDelEstante = { afuera: 0 }) => ({
    ...{ contado: cantidad, sistema, movido: 0, unidad: producto.unidad },
    ...(cantidad === null ? { afuera: 0 } : fuera),
  });
  // Until the query answers its data is undefined, and the default of alContar puts 0 off the
  // shelf.
  const contado = alContar(variante.stock, useConsulta<FueraDelEstante>(rutaAfuera).data);
  // A signo of 0 is falsy, which sends a count to loQueHay. The others are added to the stock:
  // with 10 in stock, 3 typed and signo -1, it is 10 + (-1 × 3) = 7. Rounding removes the
  // remainder that decimal sums leave, as in 0.1 + 0.2.
  const queda = modo?.signo ? redondear(variante.stock + modo.signo * (cantidad ?? 0)) : loQueHay(contado);
  // Null until there is both a mode and a quantity, so neither the button nor the description
  // announces a result too early.
  const final = cantidad === null || !modo ? null : queda;

  const ajustar = useAccion(
    async (api) => {
      const ruta = `/productos/variantes/${variante.id}/ajuste`;
      if (modo?.signo) {
        // Lots of this variant alone, and strictly earlier than dentroDe(0): one that falls on
        // that very day is left out.
        const vencidos = producto.lotes.filter(
          (l) => l.varianteId === variante.id && l.vencimiento < dentroDe(0),
        );
        // A lot given by the caller goes alone. Otherwise the exact reason "Vencido" takes all the
        // expired lots of the variant, and any other text, even "Vencido ayer", takes none.
        const lotes = vencido ? [vencido] : motivo === VENCIDO ? vencidos : [];
        // Sent as a difference, 3 going out as -3, so it doesn't depend on the stock shown here
        // being up to date, and nothing is read again first.
        const entra = (cantidad ?? 0) * modo.signo;
        return api.post<{ stock: number }>(ruta, { entra, motivo, lotes: lotes.map((l) => l.id) });
      }
      // Another till may have sold some while this was being typed.
      const { variantes } = await leerFicha(producto.id);
      // If the fresh record no longer lists the variant, the stock already on screen is used.
      const { stock: sistema } = variantes.find((v) => v.id === variante.id) ?? variante;
      // final serves only as a test here, because it comes from the stock on screen. The total is
      // worked out anew from the stock and the off-shelf quantity just read.
      const stock =
        final === null ? null : loQueHay(alContar(sistema, await api.get<FueraDelEstante>(rutaAfuera)));
      return api.post<{ stock: number }>(ruta, { stock, motivo });
    },
    {
      aviso: ({ stock }) => `Stock de ${nombre}: ${enUnidad(stock)}`,
      deshacer: true,
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );

  // Back to the quantity after a choice: the next key is a digit, or Enter.
  const campo = useRef<HTMLInputElement>(null);
  // Only the ready-made reasons come through here. Typing in the reason field sets the text
  // directly, or the focus would jump away at the first letter.
  function elegirMotivo(nuevo: string): void {
    setMotivo(nuevo);
    campo.current?.focus();
  }

  return (
    <Dialogo
      titulo="Ajustar el stock"
      subtitulo={nombre}
      ancho={31}
      alCerrar={alCerrar}
      enviar={{ texto: final === null ? 'Ajustar' : `Ajustar a ${enUnidad(final)}`, ...ajustar }}
    >
      <Eleccion
        titulo="Qué vas a escribir"
        opciones={[
          { valor: 'hay', titulo: MODOS.hay.titulo, detalle: MODOS.hay.campo },
          { valor: 'suma', titulo: MODOS.suma.titulo, detalle: MODOS.suma.campo },
          { valor: 'resta', titulo: MODOS.resta.titulo, detalle: MODOS.resta.campo },
        ]}
        valor={elegido}
        alCambiar={elegirModo}
      />
      <Columnas minimo={10}>
        <CampoCantidad
          ref={campo}
          label={modo?.campo ?? 'Cantidad'}
          required
          description={
            <>
              Figura {enUnidad(variante.stock)}
              {final !== null && ` y queda en ${enUnidad(final)}`}
              {modo === MODOS.hay && afueraDe(contado) > 0 && (
                <>
                  : lo que hay <Afuera item={contado} />
                </>
              )}
              .
            </>
          }
          unidad={producto.unidad}
          negativos={modo === MODOS.hay}
          valor={cantidad}
          alCambiar={setCantidad}
        />
        <TextInput
          label="Motivo"
          maxLength={120}
          value={motivo}
          onChange={(evento) => setMotivo(evento.currentTarget.value)}
        />
      </Columnas>
      {modo && (
        <Filtros
          nombre="Motivos habituales"
          valor={motivo}
          alCambiar={elegirMotivo}
          opciones={modo.motivos.map((valor) => ({ valor, titulo: valor }))}
        />
      )}
    </Dialogo>
  );
}

export function AgregarLote({ producto, alCerrar }: Props) {
  const { variantes, unidad, nombre } = producto;
  // The variant's id is kept as text because the options of a select are strings. It starts at the
  // first variant, so a product with just one needs no choice and the select isn't drawn.
  const f = useFormulario<{ varianteId: string; cantidad: number | null; vencimiento: string | null }>({
    varianteId: String(variantes[0]?.id),
    cantidad: null,
    vencimiento: null,
  });
  // Read on every render, so the request and its notice both use the values currently in the form.
  // The fallbacks to 0 and '' keep the notice printable while the fields are empty.
  const { varianteId, cantidad, vencimiento } = f.datos;
  const agregar = useAccion(
    (api) => api.post(`/productos/variantes/${varianteId}/lotes`, { cantidad: cantidad ?? 0, vencimiento }),
    {
      aviso: `Sumaste ${formatearCantidad(cantidad ?? 0, unidad)} con vencimiento el ${formatearDia(vencimiento ?? '')}`,
      deshacer: true,
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );
  return (
    <Dialogo
      titulo="Sumar con vencimiento"
      subtitulo={nombre}
      alCerrar={alCerrar}
      enviar={{ texto: 'Sumar', ...agregar }}
    >
      {variantes.length > 1 && (
        <NativeSelect
          label="Talle y color"
          data={variantes.map((v) => ({ value: String(v.id), label: articuloDe(producto, v).nombre }))}
          {...f.texto('varianteId')}
        />
      )}
      <Columnas minimo={10}>
        <CampoCantidad label="Cuánto entra" required unidad={unidad} {...f.campo('cantidad')} />
        <CampoFecha porVenir label="Vence el" required {...f.campo('vencimiento')} />
      </Columnas>
      <Text size="sm" c="dimmed">
        Se suma al stock, y te avisamos una semana antes de que venza.
      </Text>
    </Dialogo>
  );
}
