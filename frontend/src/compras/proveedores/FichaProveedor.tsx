/*
 * Shows one supplier's card, with the account, purchases, data, attachments and equivalences in
 * tabs. Two sources meet here: the account, fetched by id, without which nothing is drawn, and the
 * list of suppliers, where a deleted one is no longer found. Being found decides which tabs and
 * actions are offered, while an uneven balance alone keeps paying possible. The forms and a
 * purchase's card open on top, driven by state held in the card.
 */
import { Badge } from '@mantine/core';
import { IconCash, IconTruckDelivery } from '@tabler/icons-react';
import { useState } from 'react';
import type { EstadoDeCuenta } from '#servidor/lib/compras/cuentas.ts';
import type { ResumenCompra } from '#servidor/lib/compras/ficha.ts';
import type { ProveedorListado } from '#servidor/lib/compras/proveedores.ts';
import { juntar } from '#shared/formato.ts';
import { Adjuntos } from '@/archivos/adjuntos/Adjuntos.tsx';
import { useCargarCompra } from '@/compras/carga/borrador.ts';
import { columnasDeCompras } from '@/compras/columnas.tsx';
import { FichaCompra } from '@/compras/FichaCompra.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { BotonCambiar, BotonQuitar, Ficha, Leida, Notas } from '@/nucleo/componentes/Ficha.tsx';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { Solapas } from '@/nucleo/componentes/Solapas.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Cuenta, Pagar } from './Cuenta.tsx';
import { useProveedores } from './ElegirProveedor.tsx';
import { Equivalencias } from './Equivalencias.tsx';
import { FormularioProveedor } from './FormularioProveedor.tsx';

/**
 * The account is fetched here and `Detalle` receives it ready, so that none of its hooks or
 * conditions has to deal with a missing account.
 */
export function FichaProveedor({ id, alCerrar }: { id: number; alCerrar(): void }) {
  return (
    <Leida
      consulta={useConsulta<EstadoDeCuenta>(`/compras/cuentas/${id}`)}
      titulo="Proveedor"
      alCerrar={alCerrar}
    >
      {(estado) => <Detalle estado={estado} alCerrar={alCerrar} />}
    </Leida>
  );
}

/** Of a deleted supplier there is still the account, which is paid until nothing is owed. */
function Detalle({ estado, alCerrar }: { estado: EstadoDeCuenta; alCerrar(): void }) {
  // Name and phone are taken from the account, so a supplier that is gone from the list still has
  // a title.
  const { proveedorId: id, nombre, telefono } = estado.cuenta;
  const proveedores = useProveedores().data;
  // Also undefined while the list is loading, so not being found means deleted only once there is
  // a list. That is why the badge checks `proveedores` as well.
  const proveedor = proveedores?.find((p) => p.id === id);
  const puede = useSesion().puede('proveedores', 'editar');
  // Changing, deleting and loading a purchase need the supplier itself, so besides the right they
  // wait for the list.
  const edita = puede && proveedor !== undefined;
  // A balance on either side counts: a deleted supplier with 150000 or -20000 centavos still gets
  // the pay button, one with 0 doesn't.
  const paga = edita || (puede && estado.cuenta.saldoCentavos !== 0);
  const cargarCompra = useCargarCompra();
  // One value for both dialogs, so they can't be open together; undefined closes either.
  const [tarea, setTarea] = useState<'editar' | 'pagar'>();
  // Set from the account tab and from the purchases tab alike, so a single purchase card serves
  // both.
  const [compraId, verCompra] = useState<number | null>(null);
  const terminar = () => setTarea(undefined);
  return (
    <Ficha
      titulo={nombre}
      detalle={
        <>
          {proveedores && !proveedor && <Badge color="red">Borrado</Badge>}
          {juntar(proveedor && `N.º ${proveedor.codigo}`, proveedor?.contacto, telefono)}
        </>
      }
      alCerrar={alCerrar}
      acciones={
        edita && (
          <>
            <BotonCambiar onClick={() => setTarea('editar')} />
            <Boton icono={IconTruckDelivery} tecla="F6" onClick={() => cargarCompra({ proveedorId: id })}>
              Cargar compra
            </Boton>
          </>
        )
      }
      quitar={edita && <Borrar proveedor={proveedor} alBorrar={alCerrar} />}
      principal={
        paga && (
          <Boton variant="filled" icono={IconCash} tecla="F4" onClick={() => setTarea('pagar')}>
            Pagar
          </Boton>
        )
      }
    >
      <Solapas
        conFoco
        primera="Cuenta"
        solapas={{
          Cuenta: <Cuenta estado={estado} edita={paga} verCompra={verCompra} />,
          Compras: <SusCompras proveedorId={id} verCompra={verCompra} />,
          Datos: proveedor && <Datos proveedor={proveedor} />,
          Archivos: proveedor && <Adjuntos entidad="proveedor" id={id} />,
          Equivalencias: <Equivalencias proveedorId={id} />,
        }}
      />
      {tarea === 'editar' && <FormularioProveedor proveedor={proveedor} alCerrar={terminar} />}
      {tarea === 'pagar' && <Pagar cuenta={estado.cuenta} alCerrar={terminar} />}
      {compraId !== null && <FichaCompra id={compraId} alCerrar={() => verCompra(null)} />}
    </Ficha>
  );
}

/**
 * Made once, outside the component. All rows here belong to the same supplier, so its column would
 * only repeat the card's title.
 */
const COLUMNAS = columnasDeCompras({ conProveedor: false });

/**
 * The supplier goes to the server as a parameter and the rows are shown as they come. Opening one
 * only passes its id up to `Detalle`, which draws the purchase's card.
 */
function SusCompras({ proveedorId, verCompra }: { proveedorId: number; verCompra(id: number): void }) {
  const consulta = useConsulta<ResumenCompra[]>('/compras', { proveedorId });
  return (
    <Lista
      nombre="Sus compras y pedidos"
      consulta={consulta}
      filas={consulta.data}
      clave={(c) => c.id}
      columnas={COLUMNAS}
      alAbrir={(c) => verCompra(c.id)}
      vacio={<Vacio icono={IconTruckDelivery} titulo="Todavía no le compraste nada" />}
    />
  );
}

/**
 * Closes the card through `alTerminar` and not on the click, so the card stays while the question
 * is open and the request runs.
 */
function Borrar({ proveedor, alBorrar }: { proveedor: ProveedorListado; alBorrar(): void }) {
  const { id, nombre } = proveedor;
  // The notice speaks of the balance only if there is one: with 0 it ends at the name, with any
  // other amount it adds where the balance remains.
  const borrar = useAccion((api) => api.post(`/proveedores/${id}/borrar`), {
    aviso: `Borraste ${nombre}${proveedor.saldoCentavos === 0 ? '' : '. Su saldo sigue en A pagar.'}`,
    deshacer: true,
    pregunta: {
      titulo: `¿Borrar ${nombre}?`,
      texto: 'Sale de la lista. Sus compras quedan, y lo que le debas se paga desde «A pagar».',
      boton: 'Borrar',
      peligro: true,
    },
    alTerminar: alBorrar,
  });
  return (
    <BotonQuitar loading={borrar.ocupada} onClick={borrar.hacer}>
      Borrar el proveedor
    </BotonQuitar>
  );
}

/**
 * Drawn only for a supplier found in the list, since its fields are read from there and not from
 * the account.
 */
function Datos({ proveedor }: { proveedor: ProveedorListado }) {
  const { decir } = useSesion();
  return (
    <>
      <div>
        <Dato titulo="Número">{proveedor.codigo}</Dato>
        <Dato titulo="CUIT">{proveedor.cuit}</Dato>
        <Dato titulo="Contacto">{proveedor.contacto}</Dato>
        <Dato titulo="Teléfono">{proveedor.telefono}</Dato>
        <Dato titulo={decir('{Productos} que le comprás')}>{proveedor.productos}</Dato>
      </div>
      <Notas>{proveedor.notas}</Notas>
    </>
  );
}
