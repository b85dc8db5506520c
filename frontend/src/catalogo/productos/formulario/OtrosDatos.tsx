/*
 * Edits the remaining data of a product: attributes, tax rate, notes and the quick key mark.
 * Attributes live in a single list in the draft, which is split here at each render into those
 * with a field of their own and the free ones, shown as rows. Both sides write the whole list back
 * with the fixed ones first, so neither loses what the other holds.
 */
import { Checkbox, Textarea, TextInput } from '@mantine/core';
import { soloDigitos } from '#shared/formato.ts';
import { DIAS_DE_UNA_BOLSA, diasQueDura } from '#shared/mascotas.ts';
import { CampoNumero, CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import type { Formulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import type { Borrador } from './borrador.ts';
import { equivalencia } from './medidas.ts';
import { Renglones } from './Renglones.tsx';

/** Attributes like any other, with fields of their own where the business has a use for them. */
const MEDIDA = 'Medida';
const EQUIVALE = 'Equivale a';
const DURA = 'Dura';
/**
 * Counts the fixed attributes too: with Medida, Equivale a and Dura stored, 17 places are left for
 * free ones before the button goes away.
 */
const MAXIMO_ATRIBUTOS = 20;

export function OtrosDatos({ f }: { f: Formulario<Borrador> }) {
  const { tiene } = useSesion();
  const { atributos, categoria, unidad } = f.datos;
  // The category is matched by its text in upper or lower case: "Alimento para gatos" sold by u
  // gets the field, while the same category in kg does not.
  const esBolsa = tiene('aviso_recompra') && unidad === 'u' && /alimento/i.test(categoria);
  const conCampo = [...(tiene('medidas') ? [MEDIDA, EQUIVALE] : []), ...(esBolsa ? [DURA] : [])];
  // Depends on the functions that are on: without medidas, a stored Medida is not lost but appears
  // among the free rows.
  const propios = atributos.filter((a) => conCampo.includes(a.nombre));
  // Compares by identity, which works because propios holds the very objects of atributos.
  const libres = atributos.filter((a) => !propios.includes(a));
  const valorDe = (nombre: string) => propios.find((a) => a.nombre === nombre)?.valor ?? '';
  // Writes every fixed attribute, even an empty one. A value passed in wins, including an empty
  // string, since ?? only falls back when the name is absent: passing just Dura as "30 días"
  // leaves Medida as it was.
  const poner = (valores: Readonly<Record<string, string>>) =>
    f.cambiar({
      atributos: [
        ...conCampo.map((nombre) => ({ nombre, valor: valores[nombre] ?? valorDe(nombre) })),
        ...libres,
      ],
    });
  // The attribute is stored as text with its unit and the field needs a number: 30 is saved as "30
  // días" and read back through its digits.
  const dura = soloDigitos(valorDe(DURA));

  // Typing in Medida recalculates Equivale a each time, or empties it when there is no
  // equivalence, so a hand-written one must come after it. Typing in Equivale a leaves Medida
  // alone.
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
              onChange={({ currentTarget: { value } }) =>
                poner({ [MEDIDA]: value, [EQUIVALE]: equivalencia(value) ?? '' })
              }
            />
            <TextInput
              label={EQUIVALE}
              description="Se encuentra con las dos."
              maxLength={80}
              value={valorDe(EQUIVALE)}
              onChange={({ currentTarget: { value } }) => poner({ [EQUIVALE]: value })}
            />
          </>
        )}
        {esBolsa && (
          <CampoNumero
            label="Cuánto dura una bolsa"
            sufijo="días"
            placeholder={String(DIAS_DE_UNA_BOLSA)}
            error={dura !== '' && !diasQueDura({ dura }) && 'Entre 1 y 399 días.'}
            valor={dura === '' ? null : Number(dura)}
            alCambiar={(dias) => poner({ [DURA]: dias === null ? '' : `${dias} días` })}
          />
        )}
        <CampoPorcentaje label="IVA" maw="13rem" placeholder="0" {...f.campo('ivaAlicuota')} />
      </Columnas>
      <Renglones
        valor={libres}
        alCambiar={(nuevos) => f.cambiar({ atributos: [...propios, ...nuevos] })}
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
