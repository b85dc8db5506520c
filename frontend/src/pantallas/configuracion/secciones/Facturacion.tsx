/*
 * Settings card that chooses which sales are to be invoiced. `Cargado` waits for the sales
 * settings, `Ajustes` takes the saved choice as a form with a single field and sends it with a
 * PUT, and `Eleccion` edits it. The notice above says that invoices aren't issued yet, and the
 * title presents the choice as one for when they can be.
 */
import { Alert } from '@mantine/core';
import { IconInfoCircle } from '@tabler/icons-react';
import { Ajustes } from '@/componentes/Ajustes.tsx';
import { Eleccion } from '@/componentes/Eleccion.tsx';
import { Cargado } from '@/componentes/Estados.tsx';
import { Tarjeta } from '@/componentes/Pagina.tsx';
import { useConfigVentas } from '@/venta/config.ts';

/**
 * The setting is read as `facturacion` but edited as `modo`, the name that the form's field has to
 * match.
 */
export function Facturacion() {
  return (
    <Cargado consulta={useConfigVentas()}>
      {({ facturacion: modo }) => (
        <Ajustes guardado={{ modo }} guardar={(api, datos) => api.put('/ventas/facturacion', datos)}>
          {(f) => (
            <Tarjeta titulo="Facturación">
              <Alert color="orange" role="note" icon={<IconInfoCircle aria-hidden />}>
                <b>Esta versión todavía no emite facturas.</b> El ticket no vale como factura: seguí
                haciéndolas como hasta ahora.
              </Alert>
              <Eleccion
                titulo="Cuando se pueda facturar desde acá"
                opciones={[
                  { valor: 'siempre', titulo: 'Facturar todas las ventas' },
                  { valor: 'preguntar', titulo: 'Elegir en cada venta' },
                  { valor: 'nunca', titulo: 'No facturar' },
                ]}
                {...f.campo('modo')}
              />
            </Tarjeta>
          )}
        </Ajustes>
      )}
    </Cargado>
  );
}
