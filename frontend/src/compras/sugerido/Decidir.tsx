/*
 * Lets the user set the quantity and the supplier of one suggested line. A form starts from the
 * line's values and hands them over on "Listo"; until then the line isn't touched, so closing
 * drops the edits. The offers and the supplier field write the same `pedirA`, so a choice in one
 * shows in the other.
 */
import { Badge, Radio, Stack } from '@mantine/core';
import { formatearDinero } from '#shared/formato.ts';
import { ElegirProveedor } from '@/compras/proveedores/ElegirProveedor.tsx';
import { CampoCantidad } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { formatearCantidad, formatearFecha } from '@/nucleo/formato.ts';
import type { Decision, Linea } from './pedidos.ts';

interface Props {
  linea: Linea;
  alDecidir(decision: Decision): void;
  alCerrar(): void;
}

/** How much of one article, and from whom. */
export function Decidir({ linea, alDecidir, alCerrar }: Props) {
  // `opciones` may be missing; it then counts as empty and the group of offers is left out.
  const { nombre, unidad, stock, vendido, opciones = [] } = linea;
  const f = useFormulario({ cantidad: linea.cantidad, pedirA: linea.pedirA });
  // The mark follows the quantity: 5 marks the line, 0 or none unmarks it. Radio values are text,
  // so supplier 7 is compared as "7" and turned back into a number when chosen. A null `pedirA`
  // becomes "null", which matches no offer, so none appears picked.
  return (
    <Dialogo
      titulo={nombre}
      subtitulo={`Hay ${formatearCantidad(stock, unidad)} · vendido en 28 días: ${formatearCantidad(vendido, unidad)}`}
      ancho={32}
      enviar={{ texto: 'Listo', hacer: () => alDecidir({ ...f.datos, marcado: Boolean(f.datos.cantidad) }) }}
      alCerrar={alCerrar}
    >
      <CampoCantidad label="Cuánto pedís" unidad={unidad} {...f.campo('cantidad')} />
      {opciones.length > 0 && (
        <Radio.Group
          label="Quién lo ofrece"
          value={String(f.datos.pedirA)}
          onChange={(id) => f.cambiar({ pedirA: Number(id) })}
        >
          <Stack gap="xs" mt="0.375rem">
            {opciones.map(({ proveedorId, proveedor, costoCentavos, descripcion, fecha, masBarato }) => (
              <Radio
                key={proveedorId}
                value={String(proveedorId)}
                label={
                  <>
                    {proveedor}: <b>{formatearDinero(costoCentavos)}</b>{' '}
                    {masBarato && <Badge color="green">Más barato</Badge>}
                  </>
                }
                description={`${descripcion} · lista del ${formatearFecha(fecha)}`}
              />
            ))}
          </Stack>
        </Radio.Group>
      )}
      <ElegirProveedor {...f.campo('pedirA')} />
    </Dialogo>
  );
}
