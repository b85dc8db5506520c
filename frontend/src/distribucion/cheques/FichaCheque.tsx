/*
 * Shows one cheque and records its changes of state. FichaCheque reads the cheque by its key and
 * hands it to Detalle, which draws the data and one button for each change that POSIBLES allows
 * from the current state. The chosen change is kept in Detalle's state and opens Cambiar, a form
 * whose fields depend on that change and which posts it to the server. A rejected cheque that had
 * gone to a supplier brings a note about that supplier's account, both in the sheet and in the
 * form.
 */
import { Alert, Checkbox, NativeSelect, TextInput } from '@mantine/core';
import { IconBuildingBank, IconCash, IconCircleX, IconTruckDelivery } from '@tabler/icons-react';
import { useState } from 'react';
import type { Cheque } from '#servidor/lib/distribucion/cheques.ts';
import { cualCheque, NOMBRE_ESTADO_CHEQUE, NOMBRE_TIPO_CHEQUE } from '#shared/distribuidora.ts';
import { dentroDe, formatearCuit, formatearDia, formatearDinero, juntar } from '#shared/formato.ts';
import { useCatalogos } from '@/catalogo/catalogos.ts';
import { direccionCliente } from '@/clientes/direccion.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoDinero, CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import { Cifra, Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Ficha, Leida } from '@/nucleo/componentes/Ficha.tsx';
import { comoOpciones, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { cuando } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import type { PropsFicha } from '@/ventas/papeles/Papeles.tsx';
import { decirPlazo } from './plazo.ts';

/**
 * The keys are the states sent to the server, so renaming one changes the request as well as its
 * button. There is no entry for cartera, because no button here puts a cheque back into the
 * portfolio.
 */
const CAMBIOS = {
  depositado: { texto: 'Depositar', tecla: 'D', icono: IconBuildingBank },
  cobrado: { texto: 'Cobrar', tecla: 'C', icono: IconCash },
  entregado: { texto: 'Entregar', tecla: 'E', icono: IconTruckDelivery },
  rechazado: { texto: 'Vino rechazado', tecla: 'R', icono: IconCircleX },
} as const;

type Cambio = keyof typeof CAMBIOS;

/**
 * The Record covers the states of Cheque, so a state added to that type does not compile until its
 * exits are listed here. A cheque in cartera can take any of the four changes, one that was
 * deposited, cashed or handed over can only be rejected, and a rejected one has an empty list and
 * so shows no buttons.
 */
const POSIBLES: Record<Cheque['estado'], readonly Cambio[]> = {
  cartera: ['depositado', 'cobrado', 'entregado', 'rechazado'],
  depositado: ['rechazado'],
  cobrado: ['rechazado'],
  entregado: ['rechazado'],
  rechazado: [],
};

/**
 * The key comes as text and goes through Number, so "12" asks for /cheques/12. Detalle is drawn by
 * the callback of Leida, which is why it can take a cheque as given and not handle its absence.
 */
export function FichaCheque({ clave, alCerrar }: PropsFicha) {
  return (
    <Leida consulta={useConsulta<Cheque>(`/cheques/${Number(clave)}`)} titulo="Cheque" alCerrar={alCerrar}>
      {(cheque) => <Detalle cheque={cheque} alCerrar={alCerrar} />}
    </Leida>
  );
}

/**
 * Buttons need the permission to edit cheques as well as an entry in POSIBLES. Empty data is
 * passed on as null or an empty value to Dato, so the rows need no conditions of their own around
 * them.
 */
function Detalle({ cheque, alCerrar }: { cheque: Cheque; alCerrar(): void }) {
  const sesion = useSesion();
  // Holds both whether the form is open and which state it is for: null means closed.
  const [cambio, setCambio] = useState<Cambio | null>(null);
  const { estado, estadoFecha, clienteId, emision, cuit } = cheque;
  // Undefined once the cheque has left the portfolio, and the collection date then carries no
  // colour or remark.
  const plazo = decirPlazo(cheque);
  return (
    <Ficha
      titulo={`Cheque ${cualCheque(cheque)}`}
      estado={NOMBRE_ESTADO_CHEQUE[estado]}
      detalle={estadoFecha && `El ${formatearDia(estadoFecha)}`}
      alCerrar={alCerrar}
      cifras={
        <>
          <Cifra titulo="Importe">
            <Dinero centavos={cheque.importeCentavos} />
          </Cifra>
          <Cifra titulo="Fecha de cobro" color={plazo?.color} detalle={plazo?.texto}>
            {formatearDia(cheque.pago)}
          </Cifra>
        </>
      }
      acciones={
        sesion.puede('cheques', 'editar') &&
        POSIBLES[estado].map((a) => (
          <Boton key={a} tecla={CAMBIOS[a].tecla} icono={CAMBIOS[a].icono} onClick={() => setCambio(a)}>
            {CAMBIOS[a].texto}
          </Boton>
        ))
      }
    >
      {estado === 'rechazado' && <LoTeniaUnProveedor cheque={cheque} />}
      <div>
        <Dato titulo="Lo trajo">
          {clienteId !== null && <Enlace a={direccionCliente(sesion, clienteId)}>{cheque.cliente}</Enlace>}
        </Dato>
        <Dato titulo="Lo firma">{cheque.librador}</Dato>
        <Dato titulo="CUIT">{cuit && formatearCuit(cuit)}</Dato>
        <Dato titulo="Tipo">{NOMBRE_TIPO_CHEQUE[cheque.tipo]}</Dato>
        <Dato titulo="Emisión">{emision && formatearDia(emision)}</Dato>
        <Dato titulo="Recibido">{cuando(cheque.recibido)}</Dato>
        <Dato titulo="Entregado a">{juntar(cheque.proveedor, cheque.destino)}</Dato>
        <Dato titulo="Motivo del rechazo">{cheque.motivo}</Dato>
      </div>
      {cambio && <Cambiar cheque={cheque} estado={cambio} alCerrar={() => setCambio(null)} />}
    </Ficha>
  );
}

/**
 * Draws nothing unless the cheque has a supplier; one given to some other person, with only a
 * destino, gets no note. It is advice and changes no balance: the user has to make the adjustment
 * by hand, for the full amount of the cheque.
 */
function LoTeniaUnProveedor({ cheque: { proveedor, importeCentavos } }: { cheque: Cheque }) {
  if (!proveedor) return null;
  return (
    <Alert color="orange" p="xs" role="note">
      Se lo habías dado a {proveedor}, y su cuenta no cambia sola: si se lo restaste, hacele un ajuste por{' '}
      {formatearDinero(importeCentavos)} para volver a debérselo.
    </Alert>
  );
}

/**
 * One shape serves the four changes. Fields that the current change does not show keep their
 * values and are posted with the rest.
 */
interface Datos {
  fecha: string | null;
  proveedorId: string;
  destino: string;
  restarCuenta: boolean;
  motivo: string;
  gastosCentavos: number | null;
}

/**
 * The target state is fixed while the form is open and selects the wording and the fields. For a
 * delivery, an empty proveedorId stands for another person and asks for a name; a chosen supplier
 * swaps that for the box about the account, which starts ticked.
 */
function Cambiar({ cheque, estado, alCerrar }: { cheque: Cheque; estado: Cambio; alCerrar(): void }) {
  const { proveedores } = useCatalogos();
  const f = useFormulario<Datos>({
    fecha: dentroDe(0),
    proveedorId: '',
    destino: '',
    restarCuenta: true,
    motivo: '',
    gastosCentavos: null,
  });
  // Datos has no estado field, so spreading the form after it cannot overwrite the target state.
  const cambiar = useAccion((api) => api.post(`/cheques/${cheque.id}/estado`, { estado, ...f.datos }), {
    aviso: `Cheque N.º ${cheque.numero} ${estado}`,
    deshacer: true,
    enFormulario: true,
    alTerminar: alCerrar,
  });
  // Only the subtitle of a rejection uses this sum. A cheque of 150000 centavos with 2500 of bank
  // charges gives 152500, and charges left blank count as 0. It follows the field as the user
  // types.
  const debe = formatearDinero(cheque.importeCentavos + (f.datos.gastosCentavos ?? 0));
  return (
    <Dialogo
      titulo={`Anotar ${estado} el cheque N.º ${cheque.numero}`}
      subtitulo={
        estado === 'rechazado'
          ? cheque.cliente && `${cheque.cliente} vuelve a deber ${debe}.`
          : estado === 'cobrado' && 'No entra a la caja: si ponés la plata ahí, anotá un ingreso.'
      }
      ancho={32}
      alCerrar={alCerrar}
      enviar={{ texto: 'Anotar', peligro: estado === 'rechazado', ...cambiar }}
    >
      {estado === 'entregado' && (
        <>
          <NativeSelect
            label="A qué proveedor"
            data-ofrece
            data={comoOpciones(proveedores, 'A otra persona')}
            {...f.texto('proveedorId')}
          />
          {f.datos.proveedorId ? (
            <Checkbox label="Restarlo de lo que le debés" {...f.marca('restarCuenta')} />
          ) : (
            <TextInput label="A quién" required maxLength={80} {...f.texto('destino')} />
          )}
        </>
      )}
      {estado === 'rechazado' && (
        <>
          <TextInput
            label="Motivo"
            placeholder="Sin fondos, firma, fecha…"
            maxLength={120}
            {...f.texto('motivo')}
          />
          <CampoDinero label="Gastos del banco" {...f.campo('gastosCentavos')} />
        </>
      )}
      <CampoFecha label="Qué día" {...f.campo('fecha')} />
      {estado === 'rechazado' && <LoTeniaUnProveedor cheque={cheque} />}
    </Dialogo>
  );
}
