/*
 * Shows the sections of a product sheet for goods sold in a special way: packs, kits, rolls cut to
 * measure and goods sold loose from bags. Each exported section draws its own slice of the
 * product, and two of them also own a dialog. A local flag mounts that dialog, which posts to an
 * address under the product's id and hands its closing callback to the action as alTerminar.
 * Amounts are worded with the product's unit, so the sections need the whole product next to their
 * slice.
 */
import { Alert, Text } from '@mantine/core';
import { useState } from 'react';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import type { DetalleKit } from '#servidor/lib/catalogo/productos/kit.ts';
import type { DetalleRollo } from '#servidor/lib/catalogo/productos/rollo.ts';
import { formatearDinero, formatearNumero } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoDinero, CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { formatearCantidad, formatearCuantos } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Seccion } from '../Seccion.tsx';

/**
 * The pack holds no stock figure here. It only names the product inside and how many each pack
 * takes, since selling one lowers the stock of that other product.
 */
export function Pack({ pack }: { pack: NonNullable<FichaProducto['pack']> }) {
  return (
    <Seccion titulo="Pack">
      <Text size="sm">
        Cada uno trae <b>{formatearNumero(pack.cantidad)}</b> de <b>{pack.nombre}</b>, y al venderlo baja ese
        stock.
      </Text>
    </Seccion>
  );
}

/**
 * Each component keeps its own unit, so a kit can mix pieces with measured goods. Rows are keyed
 * by variant while the link goes by product, because two variants of one product may sit in the
 * same kit. The last row is the price of the parts bought one by one, which arrives already worked
 * out.
 */
export function Kit({ kit }: { kit: DetalleKit }) {
  return (
    <Seccion titulo="Kit">
      <div>
        {kit.componentes.map(({ varianteId, productoId, nombre, cantidad, unidad, stock }) => (
          <Dato key={varianteId} titulo={<AlProducto id={productoId}>{nombre}</AlProducto>}>
            Lleva <b>{formatearCantidad(cantidad, unidad)}</b> · hay {formatearCantidad(stock, unidad)}
          </Dato>
        ))}
        <Dato titulo="Por separado saldría">
          <Dinero centavos={kit.precioPorSeparadoCentavos} />
        </Dato>
      </div>
    </Seccion>
  );
}

/**
 * Shared by the section and its dialog, which adds only the closing callback.
 */
interface PropsRollo {
  producto: FichaProducto;
  rollo: DetalleRollo;
}

export function Rollo({ producto, rollo }: PropsRollo) {
  const { puede } = useSesion();
  const [cortando, setCortando] = useState(false);
  const { largo, rollosEnteros, empezado, esRetazo, retazos } = rollo;
  // Every length of the roll is in the product's own unit, so this keeps the unit out of the calls
  // below.
  const medida = (cuanto: number) => formatearCantidad(cuanto, producto.unidad);
  // Taking the remnant out changes stock, so it needs the right to edit and a product that is not
  // deleted. With empezado at 0 there is no opened roll and nothing to take out, so the button
  // goes away.
  const sePuede = puede('productos', 'editar') && producto.activo && empezado > 0;
  return (
    <Seccion
      titulo="Rollo"
      acciones={
        sePuede && (
          <Boton size="xs" onClick={() => setCortando(true)}>
            Sacar el retazo
          </Boton>
        )
      }
    >
      {esRetazo && (
        <Alert color="orange" p="xs">
          Al rollo empezado le quedan {medida(empezado)}: ya es un retazo.
        </Alert>
      )}
      <div>
        <Dato titulo={`Rollos enteros de ${medida(largo)}`}>{rollosEnteros}</Dato>
        <Dato titulo="En el rollo empezado">{empezado > 0 && medida(empezado)}</Dato>
        {retazos && (
          <Dato titulo={<AlProducto id={retazos.productoId}>En retazos</AlProducto>}>
            {medida(retazos.stock)} a {formatearDinero(retazos.precioCentavos)}
          </Dato>
        )}
      </div>
      {cortando && <SacarRetazo producto={producto} rollo={rollo} alCerrar={() => setCortando(false)} />}
    </Seccion>
  );
}

/**
 * Takes out everything left in the opened roll. The user chooses where it goes, not how much, and
 * the button, the notice and the explanatory text all follow that choice. The price field appears
 * only when the remnant will be sold and the roll has no remnant product yet; otherwise that
 * product already carries a price.
 */
function SacarRetazo({ producto, rollo, alCerrar }: PropsRollo & { alCerrar(): void }) {
  // Suggests half the product's price. Rounding keeps whole cents: 1999 gives 999.5 and so 1000.
  const f = useFormulario<{ destino: 'retazos' | 'baja'; precioCentavos: number | null }>({
    destino: 'retazos',
    precioCentavos: Math.round(producto.precioCentavos / 2),
  });
  const { destino, precioCentavos } = f.datos;
  const cuanto = formatearCantidad(rollo.empezado, producto.unidad);
  // The body carries both values whatever the choice, also while the price field is hidden. A
  // price left empty is sent as 0, so the request never carries null.
  const sacar = useAccion(
    (api) => api.post(`/productos/${producto.id}/retazo`, { destino, precioCentavos: precioCentavos ?? 0 }),
    {
      aviso: destino === 'baja' ? `Diste de baja ${cuanto}` : `Pasaste ${cuanto} a retazos`,
      deshacer: true,
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );
  return (
    <Dialogo
      titulo={`Sacar el retazo de ${cuanto}`}
      subtitulo={producto.nombre}
      alCerrar={alCerrar}
      enviar={{ texto: destino === 'baja' ? 'Dar de baja' : 'Pasar a retazos', ...sacar }}
    >
      <Filtros
        nombre="Qué se hace con el retazo"
        {...f.campo('destino')}
        opciones={[
          { valor: 'retazos', titulo: 'Se vende como retazo' },
          { valor: 'baja', titulo: 'Se tira' },
        ]}
      />
      <Text size="sm">
        {destino === 'baja' ? 'Sale del stock.' : `Pasa al stock de «Retazos de ${producto.nombre}».`}
      </Text>
      {destino === 'retazos' && !rollo.retazos && (
        <CampoDinero label="Precio de los retazos" {...f.campo('precioCentavos')} />
      )}
    </Dialogo>
  );
}

interface PropsSuelto {
  producto: FichaProducto;
  suelto: NonNullable<FichaProducto['suelto']>;
}

/**
 * Opening bags asks for the right to sell, not the right to edit products, and the product must be
 * active. The dialog is mounted only while abriendo is true, so it starts afresh at one bag each
 * time.
 */
export function Suelto({ producto, suelto }: PropsSuelto) {
  const { puede } = useSesion();
  const [abriendo, setAbriendo] = useState(false);
  return (
    <Seccion
      titulo="Venta suelta"
      acciones={
        puede('ventas') &&
        producto.activo && (
          <Boton size="xs" tecla="F8" onClick={() => setAbriendo(true)}>
            Abrir bolsas
          </Boton>
        )
      }
    >
      <div>
        <Dato titulo="Se llena con">{suelto.nombre}</Dato>
        <Dato titulo="Cada bolsa trae">{formatearCantidad(suelto.cantidad, producto.unidad)}</Dato>
        <Dato titulo="Bolsas cerradas">{formatearNumero(suelto.bolsasEnStock)}</Dato>
      </div>
      {abriendo && <AbrirBolsas producto={producto} suelto={suelto} alCerrar={() => setAbriendo(false)} />}
    </Seccion>
  );
}

function AbrirBolsas({ producto, suelto, alCerrar }: PropsSuelto & { alCerrar(): void }) {
  // Null stands for an emptied field. It is kept apart from the number used below so that the
  // field can stay blank while typing.
  const [escritas, setEscritas] = useState<number | null>(1);
  const bolsas = escritas ?? 0;
  // What the loose stock gains, shown in the dialog and again in the notice. With bags of 15 and 2
  // typed it is 2 × 15 = 30 in the loose product's unit; an empty field counts as 0.
  const suma = formatearCantidad(bolsas * suelto.cantidad, producto.unidad);
  const abrir = useAccion((api) => api.post(`/productos/${producto.id}/abrir-bolsa`, { bolsas }), {
    aviso: `Abriste ${formatearCuantos(bolsas, 'bolsa')}: ${suma} más de suelto`,
    deshacer: true,
    enFormulario: true,
    alTerminar: alCerrar,
  });
  return (
    <Dialogo
      titulo="Abrir bolsas"
      subtitulo={suelto.nombre}
      alCerrar={alCerrar}
      enviar={{ texto: 'Abrir', ...abrir }}
    >
      <CampoNumero
        label="Cuántas abrís"
        description={`Suma ${suma} al suelto.`}
        valor={escritas}
        alCambiar={setEscritas}
      />
    </Dialogo>
  );
}

/**
 * The minimum height and block display make the whole row title a comfortable target, not just the
 * words.
 */
function AlProducto({ id, children }: { id: number; children: string }) {
  return (
    <Enlace a={`/productos/${id}`} display="block" mih="1.5rem">
      {children}
    </Enlace>
  );
}
