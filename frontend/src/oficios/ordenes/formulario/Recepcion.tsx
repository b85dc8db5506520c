/*
 * Draws the intake sheet of a vehicle: fuel, warning lights, keys, belongings, what stays inside
 * and one damage note for each zone. It keeps no copy of the sheet: the values come in from the
 * parent, and each edit goes back to it as a whole new sheet. The elements and zones on offer come
 * from the settings, so the fields are drawn by a function that Cargado is given for that answer.
 */
import { Checkbox, Group, TextInput, Title } from '@mantine/core';
import { enMayuscula } from '#shared/formato.ts';
import { type ConfigRecepcion, NIVELES_COMBUSTIBLE, type Recepcion } from '#shared/vehiculos.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { atarCampos } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';

/** What a sheet holds stays on it, also once the settings no longer offer it. */
const conLosSuyos = (ofrecidos: readonly string[], suyos: readonly string[]) => [
  ...new Set([...ofrecidos, ...suyos]),
];

/**
 * A zone that has a note but is no longer on offer still gets its box, after the offered ones.
 * Typing in a zone copies danios and replaces that one key. Clearing the text leaves the key with
 * an empty string, so the box does not vanish while it is being edited.
 */
export function HojaDeRecepcion({
  valor,
  alCambiar,
}: {
  valor: Recepcion;
  alCambiar(valor: Recepcion): void;
}) {
  // The edit is worked out from the valor of this render, so the parent has to pass the new sheet
  // back down before the next edit starts from it.
  const f = atarCampos(valor, (cambio) => alCambiar(cambio(valor)));
  return (
    <Cargado consulta={useConsulta<ConfigRecepcion>('/ordenes/recepcion')}>
      {({ elementos, zonas }) => (
        <>
          <Eleccion
            titulo="Combustible"
            opciones={[
              { valor: null, titulo: 'Sin mirar' },
              ...NIVELES_COMBUSTIBLE.map((nivel) => ({ valor: nivel, titulo: enMayuscula(nivel) })),
            ]}
            {...f.campo('combustible')}
          />
          <Columnas>
            <TextInput label="Testigos prendidos" maxLength={200} {...f.texto('testigos')} />
            <CampoNumero label="Cuántas llaves deja" {...f.campo('llaves')} />
            <TextInput label="Objetos personales" maxLength={300} {...f.texto('objetos')} />
          </Columnas>
          <Checkbox.Group
            label="Queda en el vehículo"
            value={valor.elementos}
            onChange={f.campo('elementos').alCambiar}
          >
            <Group gap="0.5rem 1.25rem" mt="0.375rem">
              {conLosSuyos(elementos, valor.elementos).map((elemento) => (
                <Checkbox key={elemento} value={elemento} label={elemento} />
              ))}
            </Group>
          </Checkbox.Group>
          <Title order={3}>Golpes y rayones que ya trae</Title>
          <Columnas>
            {conLosSuyos(zonas, Object.keys(valor.danios)).map((zona) => (
              <TextInput
                key={zona}
                label={zona}
                maxLength={200}
                value={valor.danios[zona] ?? ''}
                onChange={({ currentTarget }) =>
                  f.cambiar({ danios: { ...valor.danios, [zona]: currentTarget.value } })
                }
              />
            ))}
          </Columnas>
        </>
      )}
    </Cargado>
  );
}
