/*
 * Lists what was spent on a unit and lets those who may edit units add or remove expenses. Gastos
 * reads the list from the unit it is given and keeps no copy, so what it shows changes when that
 * unit does. Removing takes one of two paths, depending on whether the money came out of the till,
 * while adding goes through NuevoGasto, which may also open the cash drawer once the expense is
 * stored.
 */
import { Checkbox, Group, TextInput } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import type { UnidadCompleta } from '#servidor/lib/rodados/unidades/ficha.ts';
import type { Gasto } from '#servidor/lib/rodados/unidades/gastos.ts';
import { formatearDia, juntar } from '#shared/formato.ts';
import { type Moneda, nombreUnidad } from '#shared/rodados.ts';
import { sumarPor } from '#shared/tablas.ts';
import { abrirCajonTras } from '@/caja/cajon.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Boton, QuitarFila } from '@/nucleo/componentes/Boton.tsx';
import { CampoDinero, CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Fila, Filas } from '@/nucleo/componentes/Ficha.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { hoy, Nota } from '@/rodados/comun.tsx';
import { CampoMoneda, Equivalente } from '@/rodados/dolar.tsx';

export function Gastos({ unidad }: { unidad: UnidadCompleta }) {
  const { id, gastos, moneda } = unidad;
  const edita = useSesion().puede('unidades', 'editar');
  const [anotando, setAnotando] = useState(false);
  // These are added up as a single amount labelled with the currency of the first, which holds as
  // long as there is just one currency besides the unit's. For a unit in ARS, two expenses of
  // 10000 and 5000 cents in the other currency give 15000 to convert.
  const enLaOtra = gastos.filter((g) => g.moneda !== moneda);
  // This names two constants declared below it, which works because it runs on a click, once the
  // render has set both. Both actions are hooks, so they are created on every render and the
  // choice between them is left to the click.
  const quitar = (g: Gasto) => (g.deCaja ? quitarDeCaja : quitarSuelto).hacer(g);
  const quitarSuelto = useQuitar(id, true);
  // Its undo would bring the expense back, and not the money that left the till.
  const quitarDeCaja = useQuitar(id, false);
  return (
    <>
      <Group justify="space-between">
        <Nota>
          {gastos.length === 0 ? 'Todavía no tiene gastos.' : 'Se suman a lo invertido en la unidad.'}
        </Nota>
        {edita && (
          <Boton icono={IconPlus} tecla="F2" onClick={() => setAnotando(true)}>
            Anotar un gasto
          </Boton>
        )}
      </Group>
      <Filas titulo="Lo que se le hizo">
        {gastos.map((g) => (
          <Fila
            key={g.id}
            titulo={g.detalle}
            detalle={juntar(
              formatearDia(g.fecha),
              g.deCaja && 'Salió de la caja',
              g.descuentaDueno && 'A cargo del dueño',
              g.usuario,
            )}
            centavos={g.importeCentavos}
            moneda={g.moneda}
          >
            {edita && <QuitarFila titulo={`Quitar ${g.detalle}`} onClick={() => quitar(g)} />}
          </Fila>
        ))}
      </Filas>
      {enLaOtra[0] && (
        <Equivalente
          titulo="Los de la otra moneda suman"
          centavos={sumarPor(enLaOtra, (g) => g.importeCentavos)}
          de={enLaOtra[0].moneda}
          a={moneda}
        />
      )}
      {anotando && <NuevoGasto unidad={unidad} alCerrar={() => setAnotando(false)} />}
    </>
  );
}

/**
 * The expense is passed when the action runs, not when the hook is called, so one action serves
 * all the rows and the question can name the one being removed.
 */
function useQuitar(unidadId: number, deshacer: boolean) {
  return useAccion((api, g: Gasto) => api.post(`/unidades/${unidadId}/gastos/${g.id}/quitar`), {
    aviso: 'Gasto quitado',
    deshacer,
    // The question changes with the origin of the money, since removing an expense paid from the
    // till may touch the till as well.
    pregunta: (g) => ({
      titulo: `¿Quitar «${g.detalle}»?`,
      texto: g.deCaja
        ? 'Si su caja sigue abierta, también sale de ahí. Una caja que ya se cerró queda como estaba.'
        : 'Deja de sumar a lo invertido en la unidad.',
      boton: 'Quitar',
      peligro: true,
    }),
  });
}

interface DatosGasto {
  detalle: string;
  importeCentavos: number | null;
  moneda: Moneda;
  fecha: string | null;
  deCaja: boolean;
  descuentaDueno: boolean;
}

/**
 * The currency starts as ARS whatever the unit's is; Equivalente shows what the amount comes to in
 * the unit's. descuentaDueno stays false unless the unit is on consignment, because its box isn't
 * drawn for the others.
 */
function NuevoGasto({ unidad, alCerrar }: { unidad: UnidadCompleta; alCerrar(): void }) {
  const f = useFormulario<DatosGasto>({
    detalle: '',
    importeCentavos: null,
    moneda: 'ARS',
    fecha: hoy(),
    deCaja: false,
    descuentaDueno: false,
  });
  const { moneda, importeCentavos, deCaja } = f.datos;
  const anotar = useAccion((api) => api.post(`/unidades/${unidad.id}/gastos`, f.datos), {
    aviso: 'Gasto anotado',
    deshacer: true,
    enFormulario: true,
    alTerminar() {
      // Runs once the expense has been accepted, so a rejected one doesn't open the drawer. It
      // concerns cash alone, as that is what the box promises.
      if (deCaja) abrirCajonTras(['efectivo']);
      alCerrar();
    },
  });
  return (
    <Dialogo
      titulo="Anotar un gasto"
      subtitulo={nombreUnidad(unidad)}
      ancho={36}
      alCerrar={alCerrar}
      enviar={{ texto: 'Anotar', ...anotar }}
    >
      <TextInput label="En qué se gastó" required maxLength={120} {...f.texto('detalle')} />
      <Columnas minimo={10}>
        <CampoDinero label="Importe" required moneda={moneda} {...f.campo('importeCentavos')} />
        <CampoMoneda {...f.campo('moneda')} />
        <CampoFecha label="Fecha" {...f.campo('fecha')} />
      </Columnas>
      <Equivalente centavos={importeCentavos} de={moneda} a={unidad.moneda} />
      <Checkbox label="Sale en efectivo de la caja" {...f.marca('deCaja')} />
      {unidad.origen === 'consignacion' && (
        <Checkbox label="Se le descuenta al dueño de la unidad" {...f.marca('descuentaDueno')} />
      )}
    </Dialogo>
  );
}
