/*
 * Draws two parts of the order form: the insurance claim and the body pieces to work on. Neither
 * part owns its data: it gets the current value, and every edit builds a new one and hands it up
 * through alCambiar. atarCampos ties the inputs to the keys of that value. What they keep for
 * themselves is small: whether the dialog for a new insurer is open, and which row was just added.
 */
import { Checkbox, Group, NativeSelect, Text, TextInput } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import type { Aseguradora } from '#servidor/lib/oficios/ordenes/aseguradoras.ts';
import { ACCIONES } from '#shared/vehiculos.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton, QuitarFila, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { CampoConSugerencias } from '@/nucleo/componentes/CampoConSugerencias.tsx';
import { CampoDinero, CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import { atarCampos, comoOpciones } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { NuevaAseguradora } from '../Aseguradoras.tsx';
import { NOMBRE_ACCION } from '../textos.ts';
import { type Borrador, otraClave } from './borrador.ts';

/** What a body shop adds to an order. */

interface Props<Parte extends keyof Borrador> {
  /**
   * The type parameter ties both members to one key of the draft: Props<'piezas'> takes the list
   * of pieces and must give back a list of pieces.
   */
  valor: Borrador[Parte];
  alCambiar(valor: Borrador[Parte]): void;
}

export function Siniestro({ valor, alCambiar }: Props<'siniestro'>) {
  const { puede } = useSesion();
  // atarCampos gives a function from the old value to the new one; it is applied here to the value
  // of this render, and the whole result goes up.
  const f = atarCampos(valor, (cambio) => alCambiar(cambio(valor)));
  const [creando, setCreando] = useState(false);
  const activas = useConsulta<Aseguradora[]>('/ordenes/aseguradoras').data ?? [];
  const { aseguradoraId: id, aseguradora: nombre } = valor;
  // An order may name an insurer that isn't in the list, or the list may not be here yet. With 1
  // and 2 listed and 9 stored, 9 is added at the end; without it the select would have no option
  // for what the order holds.
  const ofrecidas =
    id === null || activas.some((a) => a.id === id) ? activas : [...activas, { id, nombre: nombre ?? '' }];
  // Id and name go in a single change. As two, both would start from the same valor, and the
  // second would undo the first. The empty option matches no insurer, so undefined arrives and
  // both become null. A newly created insurer comes through here too and is chosen at once.
  const elegir = (elegida?: { id: number; nombre: string }) =>
    f.cambiar({ aseguradoraId: elegida?.id ?? null, aseguradora: elegida?.nombre ?? null });
  return (
    <>
      <Group gap="xs" align="end">
        <NativeSelect
          label="Aseguradora"
          flex={1}
          data={comoOpciones(ofrecidas, 'Ninguna: paga el cliente')}
          value={id ?? ''}
          onChange={({ currentTarget }) =>
            elegir(ofrecidas.find((a) => String(a.id) === currentTarget.value))
          }
        />
        {puede('clientes', 'editar') && (
          <Boton tecla="F2" onClick={() => setCreando(true)}>
            Nueva aseguradora
          </Boton>
        )}
      </Group>
      <Columnas minimo={10}>
        <TextInput label="Número de siniestro" maxLength={40} {...f.texto('numero')} />
        <TextInput label="Perito" maxLength={80} {...f.texto('perito')} />
        <CampoFecha porVenir label="Inspección" {...f.campo('inspeccion')} />
        <CampoDinero label="Franquicia" {...f.campo('franquiciaCentavos')} />
      </Columnas>
      <Text size="sm" c="dimmed">
        Al cobrar, el cliente paga la franquicia y el resto va a la cuenta de la aseguradora.
      </Text>
      {creando && <NuevaAseguradora alCrear={elegir} alCerrar={() => setCreando(false)} />}
    </>
  );
}

/**
 * Kept apart from the doors and lights because of the gender: these take «izquierdo» and
 * «derecho», the others «izquierda» and «derecha».
 */
const DE_CADA_LADO = ['Guardabarros delantero', 'Guardabarros trasero', 'Zócalo', 'Espejo'];
/**
 * Six pieces without a side, four that give eight and three that give six: twenty suggestions.
 * They are only offered, as the field takes other text too.
 */
const PIEZAS = [
  ...['Paragolpes delantero', 'Paragolpes trasero', 'Capot', 'Techo', 'Tapa del baúl', 'Parrilla'],
  ...DE_CADA_LADO.flatMap((pieza) => [`${pieza} izquierdo`, `${pieza} derecho`]),
  ...['Puerta delantera', 'Puerta trasera', 'Óptica'].flatMap((pieza) => [
    `${pieza} izquierda`,
    `${pieza} derecha`,
  ]),
];

export function Piezas({ valor, alCambiar }: Props<'piezas'>) {
  // The key of the row added last, which is the one that takes the cursor. It starts undefined, so
  // opening the tab with pieces already there moves nothing.
  const [nueva, setNueva] = useState<number>();
  function agregar(): void {
    // Taken once, because the new row and setNueva must carry the same key. Rows are told apart by
    // it and not by position, so removing one doesn't mix up the inputs of those below.
    const clave = otraClave();
    alCambiar([...valor, { clave, pieza: '', accion: 'reparar', pintar: true }]);
    setNueva(clave);
  }
  return (
    <>
      {valor.map((pieza, lugar) => {
        // The position says which piece to replace; with() copies the list, so the one received is
        // left as it was.
        const f = atarCampos(pieza, (cambio) => alCambiar(valor.with(lugar, cambio(pieza))));
        // For a piece whose action is «pintar» the box is shown ticked and locked. That is just
        // how it looks: the value of pintar in the draft doesn't change with it.
        return (
          <Group key={pieza.clave} gap="xs" wrap="nowrap">
            <CampoConSugerencias
              aria-label="Pieza"
              placeholder="Qué pieza"
              flex={1}
              autoFocus={pieza.clave === nueva}
              maxLength={80}
              sugerencias={PIEZAS}
              {...f.texto('pieza')}
              onKeyDown={(evento) => {
                // Enter in a row with text adds another at the end of the list, whichever row it
                // was pressed in. On an empty row, or with Ctrl, the key is left alone and the
                // form is sent; preventDefault keeps the other case from sending it as well.
                if (evento.key !== 'Enter' || evento.ctrlKey || pieza.pieza.trim() === '') return;
                evento.preventDefault();
                agregar();
              }}
            />
            <NativeSelect
              aria-label="Qué se le hace"
              data={ACCIONES.map((value) => ({ value, label: NOMBRE_ACCION[value] }))}
              {...f.texto('accion')}
            />
            <Checkbox
              label="Se pinta"
              {...f.marca('pintar')}
              {...(pieza.accion === 'pintar' && { checked: true, disabled: true })}
            />
            <QuitarFila titulo="Quitar la pieza" onClick={() => alCambiar(valor.toSpliced(lugar, 1))} />
          </Group>
        );
      })}
      <div>
        <Boton icono={IconPlus} tecla="F2" onClick={agregar}>
          Agregar una pieza
        </Boton>
      </div>
      {valor.length > 0 && (
        <Text size="xs" c="dimmed">
          <Tecla leida>Enter</Tecla> agrega otra, y en una vacía guarda todo.
        </Text>
      )}
    </>
  );
}
