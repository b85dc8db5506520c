/*
 * Shows the form that writes down a new expense or edits a saved one, with the same fields for
 * both. For a new one, a photo or PDF can fill the fields, and the means of payment is proposed
 * from the amount until the person picks one. Saving posts the expense first and attaches the file
 * after, since the attachment needs the new id. `decirCaja` tells beforehand what saving does to
 * the till, while the notices after saving or removing follow the service's answer.
 */
import { Fieldset, NativeSelect, Stack, TextInput, Title } from '@mantine/core';
import { useState } from 'react';
import type { MovimientoCaja } from '#servidor/lib/caja/caja.ts';
import type { LecturaGasto } from '#servidor/lib/compras/gastos/lectura.ts';
import type { Gasto } from '#servidor/lib/compras/gastos/lista.ts';
import { MEDIOS_GASTO } from '#shared/compras.ts';
import { aCentavos, dentroDe, formatearDia, formatearDinero } from '#shared/formato.ts';
import { Adjuntos } from '@/archivos/adjuntos/Adjuntos.tsx';
import { subir } from '@/archivos/adjuntos/subir.ts';
import { LeerArchivo } from '@/archivos/asistente/LeerArchivo.tsx';
import { abrirCajonTras } from '@/caja/cajon.ts';
import { decirQueYaSalio, useSalidaAnotada } from '@/caja/efectivo.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { cambiarGuardado } from '@/nucleo/api/cliente.ts';
import { avisarFalla } from '@/nucleo/componentes/Avisos.tsx';
import { CampoDinero, CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { BotonQuitar } from '@/nucleo/componentes/Ficha.tsx';
import {
  cambiosDe,
  comoOpciones,
  type Formulario,
  opcionesDe,
  useFormulario,
} from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useCategorias } from './Categorias.tsx';

interface DatosGasto extends Pick<Gasto, 'categoriaId' | 'aQuien' | 'cuit' | 'detalle' | 'comprobante'> {
  /** Only proposed until it is chosen. */
  medio: Gasto['medio'] | null;
  /**
   * Null while the date or the amount is blank, which a saved `Gasto` never is in this form's use
   * of it.
   */
  fecha: string | null;
  importeCentavos: number | null;
}

const nuevo = (): DatosGasto => ({
  fecha: dentroDe(0),
  importeCentavos: null,
  medio: null,
  categoriaId: null,
  aQuien: null,
  cuit: null,
  detalle: null,
  comprobante: null,
});

/**
 * Turns what was read from a file into form values. It leaves `medio` out, so a reading doesn't
 * touch how the expense was paid.
 */
function datosLeidos({ gasto, categoriaId }: LecturaGasto): Partial<DatosGasto> {
  const { fecha, importe, aQuien, cuit, detalle, comprobante } = gasto;
  // An amount of 0 or below counts as not read: it gives null and leaves the field blank for the
  // person to fill, rather than proposing a wrong figure.
  const importeCentavos = importe !== null && importe > 0 ? aCentavos(importe) : null;
  return { fecha: fecha ?? dentroDe(0), importeCentavos, categoriaId, aQuien, cuit, detalle, comprobante };
}

/** Without `gasto`, a new one. Whoever may only look gets the same, locked. */
export function FormularioGasto({ gasto, alCerrar }: { gasto?: Gasto; alCerrar(): void }) {
  const anota = useSesion().puede('gastos', 'editar');
  const f = useFormulario<DatosGasto>(gasto ?? nuevo, gasto);
  const salida = useSalidaAnotada();
  // A movement already noted in the till that may be this same payment. It is looked up for new
  // expenses alone, because a saved one has its own `enCaja` to go by.
  const yaSalio = gasto ? undefined : salida.yaSalio(f.datos.importeCentavos);
  // Three sources in order: what the person chose, then 'otro' if the money already left the till,
  // so that it isn't taken out twice, then the proposal for this amount. The result stays out of
  // `f.datos`, where `medio` remains null, so the proposal keeps following the amount as it is
  // typed.
  const medio = f.datos.medio ?? (yaSalio ? 'otro' : salida.medio(f.datos.importeCentavos));
  const [leido, setLeido] = useState<File | null>(null);
  const [enLectura, setEnLectura] = useState<File | null>(null);
  // The file being read right now goes before the last one read, so saving without waiting for the
  // reading still attaches it.
  const archivo = enLectura ?? leido;
  const guardar = useAccion(
    async (api) => {
      // An edit sends just the changed fields. The `medio` worked out above is not among them
      // unless the person changed it.
      if (gasto) return cambiarGuardado<Gasto>(api, `/gastos/${gasto.id}`, f.cambios);
      // `f.datos.medio` may still be null here, so the proposed `medio` has to be spread after it.
      const anotado = await api.post<Gasto>('/gastos', { ...f.datos, medio });
      // The expense stands without its file: sending the form again would write it down twice.
      if (archivo) await subir(api, { entidad: 'gasto', entidadId: anotado.id }, archivo).catch(avisarFalla);
      return anotado;
    },
    {
      // Worded from the saved expense that the service returns, not from the form. A date other
      // than today is told first, and then the till is not mentioned.
      aviso({ importeCentavos, enCaja, fecha }) {
        const hecho = `Gasto de ${formatearDinero(importeCentavos)} ${gasto ? 'guardado' : 'anotado'}`;
        // A mistyped date takes it out of the list, where nobody would look at it again.
        if (fecha !== dentroDe(0)) return `${hecho} con fecha ${formatearDia(fecha)}`;
        // Speaks of the till when this save is what took the money out. An expense that was in the
        // till before the edit just reads 'guardado'.
        return enCaja && !gasto?.enCaja ? `${hecho}: salió de la caja` : hecho;
      },
      deshacer: true,
      enFormulario: true,
      // The drawer opens for a new expense that the service counted in the till. Editing one
      // doesn't open it, even if the edit moves it into the till.
      alTerminar({ enCaja }) {
        alCerrar();
        if (enCaja && !gasto) abrirCajonTras(['efectivo']);
      },
    },
  );
  return (
    <Panel
      titulo={gasto ? `Gasto de ${formatearDinero(gasto.importeCentavos)}` : 'Anotar un gasto'}
      subtitulo={gasto && `Lo anotó ${gasto.usuario}`}
      ancho={38}
      enviar={anota ? { texto: 'Guardar', esperando: salida.esperando, ...guardar } : undefined}
      pie={anota && gasto && <Quitar gasto={gasto} alQuitar={alCerrar} />}
      alCerrar={alCerrar}
    >
      {!gasto && (
        <LeerArchivo<LecturaGasto>
          texto="Leer una foto o un PDF"
          estado="/gastos/lectura"
          leer="/gastos/leer"
          alEsperar={setEnLectura}
          alLeer={(lectura, archivo) => {
            // `f.datos` are those that it began with: what was typed since stays.
            f.cambiar((ahora) => ({ ...datosLeidos(lectura), ...cambiosDe(f.datos, ahora) }));
            // Kept until saving, when it is attached to the new expense. It also switches the text
            // under the button to the one that asks to check what was read.
            setLeido(archivo);
          }}
        >
          {leido
            ? `Revisá lo que leímos de ${leido.name}. El archivo se guarda con el gasto.`
            : 'Con la foto de la boleta, el formulario se llena solo.'}
        </LeerArchivo>
      )}
      <Fieldset variant="unstyled" disabled={!anota}>
        <Campos f={f} medio={medio} yaSalio={yaSalio} gasto={gasto} />
      </Fieldset>
      {gasto && (
        <>
          <Title order={3}>Fotos y archivos</Title>
          <Adjuntos entidad="gasto" id={gasto.id} />
        </>
      )}
    </Panel>
  );
}

interface PropsCampos {
  f: Formulario<DatosGasto>;
  medio: Gasto['medio'];
  yaSalio: MovimientoCaja | undefined;
  gasto?: Gasto;
}

function Campos({ f, medio, yaSalio, gasto }: PropsCampos) {
  // Empty while the categories load, so the expense's own category is then added by the check
  // below and the select can show it from the start.
  const enUso = useCategorias().data ?? [];
  const { categoriaId = null, categoria = null } = gasto ?? {};
  // A retired category is missing from the list in use. Without adding it back, the select would
  // have no option for the value that the expense holds.
  const fueraDeUso = categoriaId && categoria && !enUso.some((c) => c.id === categoriaId);
  // "No category" is '' in the select and null in the form: `Number('')` is 0, and `|| null` turns
  // it back. The detail is required just while there is no category, so that an expense always
  // says something of what it was for.
  return (
    <Stack>
      <Columnas>
        <CampoDinero label="Importe" required {...f.campo('importeCentavos')} />
        <NativeSelect
          label="Categoría"
          data={comoOpciones(
            fueraDeUso ? [...enUso, { id: categoriaId, nombre: categoria }] : enUso,
            'Sin categoría',
          )}
          value={f.datos.categoriaId ?? ''}
          onChange={({ currentTarget }) => f.cambiar({ categoriaId: Number(currentTarget.value) || null })}
        />
      </Columnas>
      <TextInput
        label="Qué se pagó"
        required={f.datos.categoriaId === null}
        placeholder="Factura de marzo"
        maxLength={200}
        {...f.texto('detalle')}
      />
      <Columnas>
        <NativeSelect
          label="Cómo se pagó"
          description={
            yaSalio
              ? decirQueYaSalio(yaSalio, medio === 'efectivo' && f.datos.fecha === dentroDe(0))
              : decirCaja(medio, f.datos.fecha, gasto)
          }
          data={opcionesDe(MEDIOS_GASTO)}
          {...f.texto('medio')}
          value={medio}
        />
        <CampoFecha label="Fecha" required {...f.campo('fecha')} />
      </Columnas>
      <TextInput label="A quién" maxLength={120} {...f.texto('aQuien')} />
      <Columnas>
        <TextInput label="CUIT" inputMode="numeric" {...f.texto('cuit')} />
        <TextInput
          label="Comprobante"
          placeholder="Factura B 0001-00001234"
          maxLength={60}
          {...f.texto('comprobante')}
        />
      </Columnas>
    </Stack>
  );
}

/** What saving it does to the till. */
function decirCaja(medio: Gasto['medio'], fecha: string | null, antes?: Gasto): string {
  // An expense that already left the till: with the same means and date it stays there, and
  // changing either one gives the money back. From 'efectivo' today to 'efectivo' yesterday, for
  // instance, the text says that the money returns.
  if (antes?.enCaja) {
    return medio === antes.medio && fecha === antes.fecha
      ? 'Salió de la caja. Si ya se cerró, el importe no se puede cambiar.'
      : 'La plata vuelve a la caja, si sigue abierta.';
  }
  // From here on the expense is new or was not in the till. Two conditions keep it out: a means
  // other than cash, and a date other than today.
  if (medio !== 'efectivo') return 'No toca la caja.';
  if (fecha !== dentroDe(0)) return 'Es de otro día: no sale de la caja de hoy.';
  // A saved cash expense that stayed out of the till stays out if neither means nor date change.
  // One saved as 'otro' today and now switched to 'efectivo' does take the money out.
  return antes?.medio === 'efectivo' && antes.fecha === fecha
    ? 'No salió de la caja, y no sale ahora.'
    : 'La plata sale de la caja.';
}

/**
 * Takes `gasto` as it was before removing, since both the question and the final notice depend on
 * whether it was in the till.
 */
function Quitar({ gasto, alQuitar }: { gasto: Gasto; alQuitar(): void }) {
  const quitar = useAccion((api) => api.delete<{ cajaCerrada: boolean }>(`/gastos/${gasto.id}`), {
    aviso({ cajaCerrada }) {
      // A closed till keeps the figures it was counted with, so this case goes first and hides the
      // one about money returning. The advice to choose "Otro" keeps a rewritten expense from
      // leaving the till again.
      if (cajaCerrada) {
        return 'Gasto quitado. Su caja ya se cerró y queda como se contó. Si lo anotás de nuevo, elegí "Otro" en cómo se pagó.';
      }
      return gasto.enCaja ? 'Gasto quitado: la plata volvió a la caja' : 'Gasto quitado';
    },
    deshacer: true,
    pregunta: {
      titulo: '¿Quitar este gasto?',
      texto: gasto.enCaja
        ? 'Si su caja sigue abierta, la plata vuelve a contar en ella.'
        : 'Deja de sumar en los gastos.',
      boton: 'Quitar',
      peligro: true,
    },
    alTerminar: alQuitar,
  });
  return (
    <BotonQuitar tecla="F8" loading={quitar.ocupada} onClick={quitar.hacer}>
      Quitar
    </BotonQuitar>
  );
}
