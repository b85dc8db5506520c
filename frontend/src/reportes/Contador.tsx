/*
 * Shows the accountant's tab: a month to pick and download, a switch for the sales without
 * invoice, and a table of what the file holds. The month lives in this component and travels as a
 * parameter of the export, while the switch is a setting of the service, read with `useConsulta`
 * and written with a PUT. That same setting filters the table.
 */
import { Group, NativeSelect, Switch } from '@mantine/core';
import { useState } from 'react';
import type { AjusteContador } from '#servidor/lib/reportes/contador/index.ts';
import { diaArgentino, enMayuscula } from '#shared/formato.ts';
import { mesesDespues, nombreDeMes } from '#shared/reportes.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Exportar } from '@/nucleo/componentes/Barra.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { Tabla } from '@/nucleo/componentes/Tabla.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/** As far back as the books must be kept. */
const MESES = 120;

/**
 * Both the row in `HOJAS` and the filter of the table use this constant: with two different texts,
 * the sheet would stay listed with the switch off.
 */
const SIN_FACTURA = 'Ventas con y sin factura';

/**
 * Text for the screen only: changing a row here changes what is listed, not what the download
 * holds.
 */
const HOJAS: readonly (readonly [nombre: string, tiene: string])[] = [
  ['Resumen', 'Los totales del mes: ventas, cobros, compras, caja y gastos.'],
  ['IVA ventas', 'Cada factura y nota de crédito que autorizó ARCA. Las de prueba no van.'],
  ['IVA ventas por comprobante', 'Lo mismo, sumado por tipo de comprobante.'],
  [SIN_FACTURA, 'Día por día: cuánto se facturó, cuánto espera a ARCA y cuánto no tiene factura.'],
  ['Cobros por día', 'La plata que entró, por medio de pago.'],
  ['IVA compras', 'Las facturas A y M de tus proveedores, con el neto y el IVA.'],
  ['Compras', 'Todas las compras, qué se pagó al recibirlas y a cuáles les faltan datos.'],
  ['Gastos del negocio', 'Alquiler, luz, sueldos y lo demás que anotaste en Gastos.'],
  ['Gastos y retiros', 'Lo que salió de la caja y lo que se le puso.'],
];

export function Contador() {
  // Without this right the switch still shows the setting, but can't be moved.
  const edita = useSesion().puede('reportes', 'editar');
  // The month in Argentina, whatever the time zone of the PC: at 01:00 UTC on March 1 it is still
  // February there.
  const actual = diaArgentino(new Date()).slice(0, 7);
  // Starts on the last finished month: in January 2025, that is December 2024.
  const [mes, setMes] = useState(mesesDespues(actual, -1));
  // Newest first. With i = 0 the running month is one of the 120, so the oldest is 119 months
  // back.
  const meses = Array.from({ length: MESES }, (_, i) => mesesDespues(actual, -i)).map((value) => ({
    value,
    label: `${enMayuscula(nombreDeMes(value))}${value === actual ? ' (todavía no terminó)' : ''}`,
  }));
  // The switch is drawn from the query's data and not from local state, so it moves once that data
  // changes.
  const ajustar = useAccion((api, sinFactura: boolean) =>
    api.put('/reportes/contador/ajuste', { sinFactura }),
  );
  return (
    <Cargado consulta={useConsulta<AjusteContador>('/reportes/contador/ajuste')}>
      {({ sinFactura }) => (
        <>
          <Tarjeta titulo="El archivo del mes" ayuda="Una planilla con todo lo que tu contador necesita.">
            <Group align="end" gap="xs">
              <NativeSelect
                label="Mes"
                data={meses}
                value={mes}
                onChange={(e) => setMes(e.currentTarget.value)}
              />
              <Exportar camino="/reportes/contador" parametros={{ mes }} texto="Descargar el archivo" />
            </Group>
            <Switch
              label="Incluir las ventas sin factura"
              description="Agrega una hoja que separa lo facturado de lo que no. El total vendido figura siempre."
              checked={sinFactura}
              disabled={!edita}
              onChange={(e) => ajustar.hacer(e.currentTarget.checked)}
            />
          </Tarjeta>
          <Tarjeta titulo="Qué tiene">
            <Tabla
              nombre="Hojas del archivo"
              filas={HOJAS.filter(([nombre]) => sinFactura || nombre !== SIN_FACTURA)}
              columnas={[
                { titulo: 'Hoja', celda: ([nombre]) => <b className="cifra">{nombre}</b> },
                { titulo: 'Contenido', celda: ([, tiene]) => tiene },
              ]}
            />
          </Tarjeta>
        </>
      )}
    </Cargado>
  );
}
