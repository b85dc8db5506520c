/*
 * The secondary part of the product form: measures, VAT, free attributes, notes and the quick key.
 * A measure and its equivalent have inputs of their own but live in the same atributos list as the
 * free rows. The list is therefore split on each render and joined again on each change, with the
 * pair in front. Every write must include both halves, or the other would be lost.
 */
import { Checkbox, Textarea, TextInput } from '@mantine/core';
import { CampoPorcentaje } from '@/componentes/Campos.tsx';
import type { Formulario } from '@/componentes/formulario.ts';
import { Columnas } from '@/componentes/Pagina.tsx';
import { useSesion } from '@/sesion/sesion.ts';
import type { Borrador } from './borrador.ts';
import { equivalencia } from './medidas.ts';
import { Renglones } from './Renglones.tsx';

/** Attributes like any other, so that the search finds the product by either. */
const MEDIDA = 'Medida';
/**
 * These two names are stored with the product and also serve as labels. Changing one would turn
 * the attributes already saved under it into ordinary free rows.
 */
const EQUIVALE = 'Equivale a';
/**
 * The measure pair counts too: once it is present, the add button goes away at 18 free rows.
 */
const MAXIMO_ATRIBUTOS = 20;

/**
 * Compares the exact name, so "medida" in lower case is a free attribute.
 */
const esDeMedida = ({ nombre }: { nombre: string }) => nombre === MEDIDA || nombre === EQUIVALE;

export function OtrosDatos({ f }: { f: Formulario<Borrador> }) {
  const { tiene } = useSesion();
  const { atributos } = f.datos;
  // Without the measures function nothing is set apart, so a saved measure appears among the free
  // rows and can still be edited.
  const deMedida = tiene('medidas') ? atributos.filter(esDeMedida) : [];
  // Compares by identity, which works because deMedida holds the very objects of atributos.
  const libres = atributos.filter((a) => !deMedida.includes(a));
  // Gives an empty string when there is no such attribute, which keeps the input controlled.
  const valorDe = (nombre: string) => deMedida.find((a) => a.nombre === nombre)?.valor ?? '';
  // Writes both attributes every time, even if one is empty, and replaces any measure attribute
  // there was.
  const medir = (medida: string, equivale: string) =>
    f.cambiar({
      atributos: [{ nombre: MEDIDA, valor: medida }, { nombre: EQUIVALE, valor: equivale }, ...libres],
    });

  // Typing a measure recalculates its equivalent, overwriting one typed by hand, and clears it
  // when none is known. Typing the equivalent leaves the measure alone, so a correction has to
  // come after the measure.
  return (
    <>
      <Columnas minimo={10}>
        {tiene('medidas') && (
          <>
            <TextInput
              label={MEDIDA}
              placeholder='1/2" o 6 mm'
              maxLength={80}
              value={valorDe(MEDIDA)}
              onChange={({ currentTarget: { value } }) => medir(value, equivalencia(value) ?? '')}
            />
            <TextInput
              label={EQUIVALE}
              description="Se encuentra con las dos."
              maxLength={80}
              value={valorDe(EQUIVALE)}
              onChange={({ currentTarget: { value } }) => medir(valorDe(MEDIDA), value)}
            />
          </>
        )}
        <CampoPorcentaje label="IVA" maw="13rem" placeholder="0" {...f.campo('ivaAlicuota')} />
      </Columnas>
      <Renglones
        valor={libres}
        alCambiar={(nuevos) => f.cambiar({ atributos: [...deMedida, ...nuevos] })}
        agregar={
          atributos.length < MAXIMO_ATRIBUTOS && {
            texto: 'Agregar una característica',
            nuevo: { nombre: '', valor: '' },
          }
        }
      >
        {({ nombre, valor }, cambiar) => (
          <>
            <TextInput
              flex={1}
              aria-label="Característica"
              placeholder="Material, sabor, modelo…"
              maxLength={40}
              value={nombre}
              onChange={(evento) => cambiar({ nombre: evento.currentTarget.value })}
            />
            <TextInput
              flex={1}
              aria-label={`Valor de ${nombre || 'la característica'}`}
              maxLength={80}
              value={valor}
              onChange={(evento) => cambiar({ valor: evento.currentTarget.value })}
            />
          </>
        )}
      </Renglones>
      <Textarea label="Notas" rows={2} maxLength={500} {...f.texto('notas')} />
      {tiene('teclas_rapidas') && (
        <Checkbox label="Ponerlo en las teclas rápidas de la caja" {...f.marca('teclaRapida')} />
      )}
    </>
  );
}
