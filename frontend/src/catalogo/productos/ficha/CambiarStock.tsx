import { NativeSelect, Text, TextInput } from '@mantine/core';
import { useRef, useState } from 'react';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { formatearDia, normalizarBusqueda, redondear } from '#shared/formato.ts';
import { afueraDe, loQueHay } from '#shared/recuentos.ts';
import { articuloDe, type Variante } from '@/catalogo/articulos.ts';
import { leerFicha } from '@/catalogo/leer.ts';
import { Afuera } from '@/catalogo/recuento/Marcas.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { CampoCantidad, CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCantidad } from '@/nucleo/formato.ts';

interface Props {
  producto: FichaProducto;
  alCerrar(): void;
}

/** What is typed is what there is, what came in or what went out: the reason says which. */
const MODOS = {
  hay: {
    titulo: 'Contar',
    motivos: ['Lo conté'],
    campo: 'Cuánto hay',
    queda: (sistema: number, contado: number, afuera: number) =>
      loQueHay({ contado, sistema, movido: 0, afuera }),
  },
  suma: {
    titulo: 'Sumar',
    motivos: ['Entró mercadería'],
    campo: 'Cuánto entra',
    queda: (stock: number, cantidad: number) => stock + cantidad,
  },
  resta: {
    titulo: 'Restar',
    motivos: ['Rotura', 'Vencido', 'Faltante', 'Consumo propio'],
    campo: 'Cuánto sale',
    queda: (stock: number, cantidad: number) => stock - cantidad,
  },
};

/** In people's own words. What arrived broken went out. */
const EN_SUS_PALABRAS = [
  [/\b(rot(o|a|os|as|ura|uras)\b|romp|venc|falt|rob|perd|pudr|consum|tir(e|o|amos|aron)\b)/, MODOS.resta],
  [/\b(entro|entraron|lleg|ingres)/, MODOS.suma],
] as const;

/** Also where more is said of it, "Rotura de un estante", or the same otherwise, "Se rompieron". */
function modoDe(motivo: string) {
  const dicho = normalizarBusqueda(motivo);
  const habitual = Object.values(MODOS).find(({ motivos }) =>
    motivos.some((suyo) => dicho.startsWith(normalizarBusqueda(suyo))),
  );
  return habitual ?? EN_SUS_PALABRAS.find(([palabras]) => palabras.test(dicho))?.[1];
}

/** With a `motivo`, it starts as something that went out for that reason. */
export function AjustarStock({
  producto,
  variante,
  motivo: dado,
  alCerrar,
}: Props & { variante: Variante; motivo?: string }) {
  const [modo, setModo] = useState(dado ? MODOS.resta : MODOS.hay);
  const [cantidad, setCantidad] = useState<number | null>(null);
  const [motivo, setMotivo] = useState(dado ?? '');
  function elegirMotivo(nuevo: string): void {
    setMotivo(nuevo);
    setModo(modoDe(nuevo) ?? modo);
  }
  function elegirModo(nuevo: typeof modo): void {
    setModo(nuevo);
    if ((modoDe(motivo) ?? nuevo) !== nuevo) setMotivo('');
  }
  const { nombre } = articuloDe(producto, variante);
  const enUnidad = (cuanto: number) => formatearCantidad(cuanto, producto.unidad);
  const rutaAfuera = `/productos/variantes/${variante.id}/afuera`;
  const { afuera = 0 } = useConsulta<{ afuera: number }>(rutaAfuera).data ?? {};
  const queda = (stock: number, fuera: number) =>
    cantidad === null ? null : redondear(modo.queda(stock, cantidad, fuera));

  const ajustar = useAccion(
    async (api) => {
      // Another till may have sold some while this was being typed.
      const { variantes } = await leerFicha(producto.id);
      const enElMomento = await api.get<{ afuera: number }>(rutaAfuera);
      const stock = queda(
        (variantes.find((v) => v.id === variante.id) ?? variante).stock,
        enElMomento.afuera,
      );
      return api.post<{ stock: number }>(`/productos/variantes/${variante.id}/ajuste`, { stock, motivo });
    },
    {
      aviso: ({ stock }) => `Stock de ${nombre}: ${enUnidad(stock)}`,
      deshacer: true,
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );
  const final = queda(variante.stock, afuera);
  const contado = {
    contado: cantidad,
    sistema: variante.stock,
    movido: 0,
    afuera: cantidad === null ? 0 : afuera,
    unidad: producto.unidad,
  };

  // Back to the quantity after a choice: the next key is a digit, or Enter.
  const campo = useRef<HTMLInputElement>(null);
  const conFoco =
    <T,>(poner: (valor: T) => void) =>
    (valor: T) => {
      poner(valor);
      campo.current?.focus();
    };

  return (
    <Dialogo
      titulo="Ajustar el stock"
      subtitulo={nombre}
      ancho={31}
      alCerrar={alCerrar}
      enviar={{ texto: final === null ? 'Ajustar' : `Ajustar a ${enUnidad(final)}`, ...ajustar }}
    >
      <Filtros
        nombre="Cómo ajustar"
        valor={modo}
        alCambiar={conFoco(elegirModo)}
        opciones={Object.values(MODOS).map((valor) => ({ valor, titulo: valor.titulo }))}
      />
      <Columnas minimo={10}>
        <CampoCantidad
          ref={campo}
          label={modo.campo}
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
          onChange={(evento) => elegirMotivo(evento.currentTarget.value)}
        />
      </Columnas>
      <Filtros
        nombre="Motivos habituales"
        valor={motivo}
        alCambiar={conFoco(elegirMotivo)}
        opciones={Object.values(MODOS).flatMap(({ motivos }) =>
          motivos.map((valor) => ({ valor, titulo: valor })),
        )}
      />
    </Dialogo>
  );
}

export function AgregarLote({ producto, alCerrar }: Props) {
  const { variantes, unidad, nombre } = producto;
  const f = useFormulario<{ varianteId: string; cantidad: number | null; vencimiento: string | null }>({
    varianteId: String(variantes[0]?.id),
    cantidad: null,
    vencimiento: null,
  });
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
