/*
 * Edits what backs an instalment plan, a pledge or promissory notes, and records when it was given
 * back. garantiaDe supplies the starting values and CamposGarantia the fields, and ArmarPlan uses
 * both for a plan that doesn't exist yet. CambiarGarantia adds the release date for a stored plan
 * and saves the result.
 */
import { NativeSelect, TextInput } from '@mantine/core';
import type { Plan } from '#servidor/lib/rodados/financiacion/ficha.ts';
import { NOMBRE_GARANTIA } from '#shared/financiacion.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { CampoFecha, CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { type Formulario, opcionesDe, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { hoy } from '@/rodados/comun.tsx';

/**
 * Without a plan it gives the blank form of a new one. With a guarantee waiting to be released it
 * proposes today; otherwise it keeps the recorded date or null.
 */
export const garantiaDe = (plan?: Plan) => ({
  garantia: plan?.garantia ?? 'ninguna',
  prendaInscripcion: plan?.prendaInscripcion ?? null,
  pagaresCantidad: plan?.pagaresCantidad ?? null,
  pagaresNumeracion: plan?.pagaresNumeracion ?? null,
  garantiaLiberada: plan?.garantiaPorLiberar ? hoy() : (plan?.garantiaLiberada ?? null),
});

export function CamposGarantia(f: Formulario<ReturnType<typeof garantiaDe>>) {
  const { garantia } = f.datos;
  return (
    <Columnas minimo={10}>
      <NativeSelect label="Garantía" data={opcionesDe(NOMBRE_GARANTIA)} {...f.texto('garantia')} />
      {garantia === 'prenda' && <CampoFecha label="Inscripta el" {...f.campo('prendaInscripcion')} />}
      {garantia === 'pagares' && (
        <>
          <CampoNumero label="Cuántos pagarés" {...f.campo('pagaresCantidad')} />
          <TextInput label="Numeración" maxLength={80} {...f.texto('pagaresNumeracion')} />
        </>
      )}
    </Columnas>
  );
}

/** Of a plan that is paid, it opens ready to be released today. */
export function CambiarGarantia({ plan, alCerrar }: { plan: Plan; alCerrar(): void }) {
  const f = useFormulario(garantiaDe(plan), plan);
  const { garantia, garantiaLiberada } = f.datos;
  // True just for a first release: a guarantee exists, a date is filled in and the plan had none
  // recorded. Correcting an earlier date is an ordinary save.
  const libera = garantia !== 'ninguna' && garantiaLiberada !== null && plan.garantiaLiberada === null;
  // The proposed date is one of the form's starting values, so accepting it untouched may not
  // register as a change; it is added here so that the release is sent.
  const cuerpo = { ...f.cambios, ...(libera && { garantiaLiberada }) };
  const guardar = useAccion((api) => api.put(`/financiacion/planes/${plan.id}/garantia`, cuerpo), {
    aviso: libera ? 'Garantía liberada' : 'Garantía guardada',
    deshacer: true,
    enFormulario: true,
    alTerminar: alCerrar,
  });
  return (
    <Dialogo
      titulo="Garantía del plan"
      subtitulo={plan.cliente}
      ancho={38}
      alCerrar={alCerrar}
      enviar={{ texto: libera ? 'Liberar' : 'Guardar', ...guardar }}
    >
      <CamposGarantia {...f} />
      {garantia !== 'ninguna' && (
        <CampoFecha
          label={garantia === 'prenda' ? 'La prenda se levantó el' : 'Los pagarés se devolvieron el'}
          description="Vacío mientras la agencia conserva la garantía."
          data-autofocus={plan.garantiaPorLiberar || undefined}
          {...f.campo('garantiaLiberada')}
        />
      )}
    </Dialogo>
  );
}
