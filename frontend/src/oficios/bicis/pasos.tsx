/*
 * Asks what a sale with bikes needs to know before it is charged: first which sold bikes are
 * coming back, then the frame number of each one going out. Each answer is written into the draft
 * as soon as it is given, and a dialog closed without an answer makes antesDeCobrar return false,
 * which holds the charge. Sales without such bikes pass through with no question.
 */
import { TextInput } from '@mantine/core';
import { useState } from 'react';
import type { BiciEnVenta } from '#servidor/lib/oficios/bicis/modo.ts';
import type { BiciVendida } from '#servidor/lib/oficios/bicis/vendidas.ts';
import { bicisDelRenglon, numeroDeCuadro } from '#shared/bicis.ts';
import { agruparPor } from '#shared/tablas.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { insistir } from '@/nucleo/api/insistir.ts';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { tiene } from '@/nucleo/sesion/sesion.ts';
import { pasarDeCampo } from '@/nucleo/teclado/campos.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import { type Borrador, vuelve } from '@/ventas/vender/cuentas/borrador.ts';
import { leer, preguntar, type Respuesta } from '@/ventas/vender/mostrador/cola.ts';
import { cambiar } from '@/ventas/vender/mostrador/estado.ts';
import type { Pasos } from '@/ventas/vender/pasos.ts';
import type { Cuadro, Vuelta } from './reglas.ts';

export const bicis: Pasos = {
  async antesDeCobrar(venta) {
    if (!tiene('bicis')) return true;
    // An empty array is truthy, so "nothing to choose" goes on; only undefined, from a dialog that
    // was closed, stops here.
    const bicisQueVuelven = await cualesVuelven(venta);
    if (!bicisQueVuelven) return false;
    // Saved even when empty, which replaces the choices of an earlier attempt. It also happens
    // before the second question, so closing that one does not lose this answer.
    cambiar((b) => ({ ...b, bicisQueVuelven }));
    const unidades = await unidadesConCuadro(venta);
    if (unidades.length === 0) return true;
    const cuadros = await preguntar<Cuadro[]>((r) => (
      <Cuadros unidades={unidades} sinCliente={!venta.cliente} {...r} />
    ));
    // Closing the dialog leaves the numbers already in the draft as they were.
    if (cuadros) cambiar((b) => ({ ...b, cuadros }));
    return cuadros !== undefined;
  },
};

/** Asks for each that comes back out of several in one line, as long as anything tells them apart. */
async function cualesVuelven({ renglones }: Borrador): Promise<Vuelta[] | undefined> {
  const vueltas: Vuelta[] = [];
  for (const { origen, cantidad } of renglones) {
    // Only a line that refers back to a ticket has recorded bikes to choose from.
    if (origen?.tipo !== 'ticket') continue;
    const { itemId } = origen;
    let quedan = (await leer<BiciVendida[]>('/bicis/vendidas', { ventaItemId: itemId })).reverse();
    // Asks only while fewer come back than are left. For 2 out of 3 with different numbers it asks
    // with three options, then with two, and ends with faltan at 0. If all 3 come back, 3 < 3 is
    // false and there is no question.
    for (let faltan = cantidad; faltan > 0 && faltan < quedan.length; faltan--) {
      // Those without a number are alike.
      const bicis = quedan.filter((b, i) => quedan.findIndex((otra) => otra.cuadro === b.cuadro) === i);
      // A single option means that the remaining bikes cannot be told apart, so the loop ends and
      // no biciId is recorded for them.
      if (bicis.length === 1) break;
      const biciId = await preguntar<number>((r) => <CualVuelve bicis={bicis} {...r} />);
      // Gives up the answers collected so far too, so the caller never saves half a choice.
      if (biciId === undefined) return undefined;
      vueltas.push({ itemId, biciId });
      // Removes by id and not by number, so another bike without a number can still be chosen in
      // the next round.
      quedan = quedan.filter((b) => b.id !== biciId);
    }
  }
  return vueltas;
}

/**
 * Asks for one bike and answers with its id. "Seguir" does nothing until one is chosen.
 */
function CualVuelve({ bicis, alResponder, alCerrar }: Respuesta<number> & { bicis: readonly BiciVendida[] }) {
  const [elegida, elegir] = useState<number | null>(null);
  useLector((codigo) => {
    // The code goes through numeroDeCuadro before it is compared with the recorded numbers. A
    // match only selects the bike, leaving the confirmation to the person, and an unknown code
    // keeps the current choice.
    const suya = bicis.find((b) => b.cuadro === numeroDeCuadro(codigo));
    if (suya) elegir(suya.id);
  });
  return (
    <Dialogo
      titulo="¿Cuál es la que vuelve?"
      alCerrar={alCerrar}
      enviar={{ texto: 'Seguir', hacer: () => elegida !== null && alResponder(elegida) }}
    >
      <Eleccion
        titulo={bicis[0]?.articulo}
        opciones={bicis.map((b) => ({ valor: b.id, titulo: b.cuadro ?? 'Una sin número de cuadro' }))}
        valor={elegida}
        alCambiar={elegir}
      />
    </Dialogo>
  );
}

/**
 * The name serves to label the field and is dropped from the answer.
 */
type Unidad = Cuadro & { nombre: string };

/** Each with the number that was typed before, or else the one that it came in with. */
async function unidadesConCuadro({ renglones, cuadros = [] }: Borrador): Promise<Unidad[]> {
  // Bikes that come back already have their record, so numbers are asked only for the lines that
  // go out.
  const salen = renglones.filter((r) => !vuelve(r));
  const varianteIds = salen.map((r) => r.varianteId);
  const enVenta = await insistir(() => api.post<BiciEnVenta[]>('/bicis/en-venta', { varianteIds }));
  const escritos = agruparPor(cuadros, (c) => c.varianteId);
  return salen.flatMap(({ varianteId, cantidad }) => {
    // Variants in any mode other than 'cuadro' yield no units, and therefore no field.
    const bici = enVenta.find((b) => b.varianteId === varianteId && b.modo === 'cuadro');
    if (!bici) return [];
    // Typed numbers are handed out in order by shift, and lines of the same variant draw from the
    // same queue. With 'A1' typed before and two units now, the first gets 'A1' and the second ''.
    // A number left blank before stays blank, because ?? does not replace ''; the suggestion is
    // only for the first unit of a line when nothing was typed for it.
    return Array.from({ length: bicisDelRenglon(cantidad) }, (_, unidad) => ({
      varianteId,
      nombre: bici.nombre,
      cuadro: escritos.get(varianteId)?.shift()?.cuadro ?? (unidad === 0 ? (bici.cuadroSugerido ?? '') : ''),
    }));
  });
}

function Cuadros({
  unidades,
  sinCliente,
  alResponder,
  alCerrar,
}: Respuesta<Cuadro[]> & { unidades: readonly Unidad[]; sinCliente: boolean }) {
  // A working copy: the draft does not change until "Seguir" answers.
  const [escritas, setEscritas] = useState(unidades);
  // The field that had the focus last, which is where the next scanned code goes.
  const [actual, setActual] = useState(0);
  // Finds the unit by position, since two units may share both variant and name.
  const escribir = (lugar: number, cuadro: string) =>
    setEscritas((antes) => antes.map((unidad, i) => (i === lugar ? { ...unidad, cuadro } : unidad)));
  const alSiguiente = () =>
    document.activeElement instanceof HTMLInputElement && pasarDeCampo(document.activeElement);
  // Many frames carry their number in bars.
  useLector((codigo) => {
    // Writing comes before moving on. The move triggers onFocus in the next field, which updates
    // `actual`, so scanning one frame after another fills the fields in sequence.
    escribir(actual, codigo);
    alSiguiente();
  });
  // Sends one entry per unit, blanks included, which keeps each number in its place if the
  // question is asked again.
  const seguir = () => alResponder(escritas.map(({ varianteId, cuadro }) => ({ varianteId, cuadro })));
  return (
    <Dialogo
      titulo={unidades.length === 1 ? 'Número de cuadro' : 'Números de cuadro'}
      subtitulo={`Suele estar debajo de la caja pedalera. Si no lo tenés ahora, se anota después en Bicis vendidas.${
        sinCliente ? ' Para que quede a nombre de alguien, volvé y elegí el cliente con F3.' : ''
      }`}
      ancho={32}
      alCerrar={alCerrar}
      enviar={{ texto: 'Seguir', hacer: seguir }}
    >
      {escritas.map(({ nombre, cuadro }, lugar) => (
        <TextInput
          // biome-ignore lint/suspicious/noArrayIndexKey: two bikes may be alike, and their order is fixed.
          key={lugar}
          label={nombre}
          data-ofrece
          size="md"
          maxLength={40}
          value={cuadro}
          onFocus={() => setActual(lugar)}
          onChange={(evento) => escribir(lugar, evento.currentTarget.value)}
        />
      ))}
    </Dialogo>
  );
}
