/*
 * Shows one customer order in full, with what can be done to it. FichaEncargo loads the order by
 * its key and hands it to Detalle, which lays out the data, the printable copy and the
 * attachments. Acciones moves the order between states, takes or returns deposits and opens the
 * edit form; Borrar deletes the order and then closes the sheet. Both need the right to edit
 * orders, while the open or closed state decides whether the order can be charged or take a
 * deposit.
 */
import { Alert, Text, Title } from '@mantine/core';
import { IconArrowRight } from '@tabler/icons-react';
import { useState } from 'react';
import type { Encargo } from '#servidor/lib/ventas/encargos.ts';
import { formatearDia, formatearDinero } from '#shared/formato.ts';
import { ESTADOS_ENCARGO, type EstadoEncargo } from '#shared/papeles.ts';
import { Adjuntos } from '@/archivos/adjuntos/Adjuntos.tsx';
import { DevolverCobro } from '@/caja/DevolverCobro.tsx';
import { abrirEnVender } from '@/nucleo/alMostrador.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { BotonCambiar, BotonQuitar, Ficha, Leida, Notas } from '@/nucleo/componentes/Ficha.tsx';
import { MenuDeAcciones } from '@/nucleo/componentes/MenuDeAcciones.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Avisarle } from '@/ventas/papeles/Avisarle.tsx';
import { DialogoCobro } from '@/ventas/papeles/DialogoCobro.tsx';
import { AlMostrador } from '@/ventas/papeles/enFicha.tsx';
import type { PropsFicha } from '@/ventas/papeles/Papeles.tsx';
import { FormularioEncargo } from './FormularioEncargo.tsx';
import { avisoDeLlegada, comprobanteDe, estaAbierto, estadoDe, mensajeDe, quePidio } from './papel.tsx';

/**
 * Detalle is a component of its own so that its hooks and its markup work with an order that is
 * already loaded.
 */
export function FichaEncargo({ clave, alCerrar }: PropsFicha) {
  return (
    <Leida consulta={useConsulta<Encargo>(`/encargos/${Number(clave)}`)} titulo="Encargo" alCerrar={alCerrar}>
      {(encargo) => <Detalle encargo={encargo} alCerrar={alCerrar} />}
    </Leida>
  );
}

function Detalle({ encargo, alCerrar }: { encargo: Encargo; alCerrar(): void }) {
  // senaCentavos is the deposit as a whole and disponible the part that no sale has used. With
  // 5000 and 2000, the sheet gives 3000 as already used; when both are equal, that row has no
  // amount.
  const { id, cliente, telefono, llega, senaCentavos, senaDisponibleCentavos: disponible } = encargo;
  const { puede, comercio, decir } = useSesion();
  // An open order offers Cobrar, which takes it to the sales screen. A closed one loses that
  // button and, if some of its deposit is left, warns about it, because no later sale would be
  // expected to use that money.
  const abierto = estaAbierto(encargo);
  // Without this right neither Acciones nor Borrar is mounted, but the sheet can still be read,
  // printed and sent.
  const edita = puede('encargos', 'editar');
  return (
    <Ficha
      titulo={`Encargo de ${cliente}`}
      estado={estadoDe(encargo)}
      detalle={`Anotado: ${cuando(encargo.creado)}`}
      alCerrar={alCerrar}
      acciones={edita && <Acciones encargo={encargo} />}
      quitar={edita && <Borrar encargo={encargo} alBorrar={alCerrar} />}
      papel={
        <Entregar
          comprobante={comprobanteDe(encargo)}
          mensaje={mensajeDe(encargo, comercio.nombre)}
          telefono={telefono}
        />
      }
      principal={abierto && <AlMostrador onClick={() => abrirEnVender('encargo', id)}>Cobrar</AlMostrador>}
    >
      <Text className="tarjeta" p="sm" fz="lg" fw={600} style={{ overflowWrap: 'anywhere' }}>
        {quePidio(encargo)}
      </Text>
      {!abierto && disponible > 0 && (
        <Alert color="orange" p="xs">
          La seña de <Dinero centavos={disponible} fw={700} /> no se usó en ninguna venta.
        </Alert>
      )}
      <div>
        <Dato fuerte titulo="Seña">
          {senaCentavos > 0 && <Dinero centavos={senaCentavos} />}
        </Dato>
        <Dato titulo="Ya se usó en ventas">
          {disponible < senaCentavos && <Dinero centavos={senaCentavos - disponible} />}
        </Dato>
        <Dato titulo="Celular">{telefono}</Dato>
        <Dato titulo={decir('En tus {productos}')}>{encargo.producto}</Dato>
        <Dato titulo="Proveedor">{encargo.proveedor}</Dato>
        <Dato titulo="Llega">{llega && formatearDia(llega)}</Dato>
        <Dato titulo="Último cambio">{cuando(encargo.actualizado)}</Dato>
      </div>
      <Notas>{encargo.notas}</Notas>
      <Title order={3}>Fotos y archivos</Title>
      <Adjuntos entidad="encargo" id={id} conPrincipal />
    </Ficha>
  );
}

/**
 * Texts of the buttons that move an order to each state. The Record type stops the build when a
 * state has no text here, and the order of the keys is the order in which the "Pasar a" menu lists
 * them.
 */
const PASOS: Readonly<Record<EstadoEncargo, string>> = {
  pendiente: 'Falta pedirlo',
  pedido: 'Pedido',
  llego: 'Llegó',
  avisado: 'Avisado',
  entregado: 'Entregado',
  cancelado: 'Cancelado',
};

/** What mostly comes next. */
const SIGUIENTE: Partial<Record<EstadoEncargo, EstadoEncargo>> = {
  pendiente: 'pedido',
  pedido: 'llego',
  llego: 'entregado',
  avisado: 'entregado',
};

function Acciones({ encargo }: { encargo: Encargo }) {
  const { id, cliente, estado, telefono, senaCentavos, senaDisponibleCentavos, cobroId } = encargo;
  const { comercio, puede } = useSesion();
  // One value for the three dialogs, so opening one closes whichever was open before.
  const [dialogo, setDialogo] = useState<'cambiar' | 'sena' | 'devolver' | null>(null);
  const cerrar = () => setDialogo(null);

  // The inner estado is the state to move to and hides the current one of the same name. The main
  // button, the menu and Avisarle share this action; Avisarle uses it to mark the order as
  // 'avisado' once the message is sent.
  const pasarA = useAccion((api, estado: EstadoEncargo) => api.post(`/encargos/${id}/estado`, { estado }), {
    aviso: (_, estado) => `Encargo de ${cliente}: ${ESTADOS_ENCARGO[estado].nombre}`,
    deshacer: true,
  });
  const siguiente = SIGUIENTE[estado];
  // For an order in 'pedido' the button offers 'llego', and the menu keeps pendiente, avisado,
  // entregado and cancelado. A closed order has no usual next step, so it gets no button and its
  // menu offers all five other states, the open ones included.
  const otros = (Object.keys(PASOS) as EstadoEncargo[]).filter((e) => e !== estado && e !== siguiente);

  return (
    <>
      <BotonCambiar onClick={() => setDialogo('cambiar')} />
      {siguiente && (
        <Boton icono={IconArrowRight} loading={pasarA.ocupada} onClick={() => pasarA.hacer(siguiente)}>
          {PASOS[siguiente]}
        </Boton>
      )}
      <MenuDeAcciones
        titulo="Pasar a"
        opciones={otros.map((otro) => ({ texto: PASOS[otro], hacer: () => pasarA.hacer(otro) }))}
      />
      {estaAbierto(encargo) && (
        <>
          <Avisarle
            texto="Avisarle que llegó"
            telefono={telefono}
            mensaje={avisoDeLlegada(encargo, comercio.nombre)}
            alMandar={() => pasarA.hacer('avisado')}
          />
          <Boton tecla="S" onClick={() => setDialogo('sena')}>
            Deja seña
          </Boton>
        </>
      )}
      {senaDisponibleCentavos > 0 && puede('ventas', 'editar') && (
        <Boton tecla="D" onClick={() => setDialogo('devolver')}>
          Devolver la seña
        </Boton>
      )}
      {dialogo === 'devolver' && cobroId && (
        <DevolverCobro todo={!estaAbierto(encargo)} cobroId={cobroId} alCerrar={cerrar} />
      )}
      {dialogo === 'cambiar' && <FormularioEncargo encargo={encargo} alCrear={cerrar} alCerrar={cerrar} />}
      {dialogo === 'sena' && (
        <DialogoCobro
          titulo={`Seña de ${cliente}`}
          subtitulo={
            senaCentavos > 0
              ? `Se suma a los ${formatearDinero(senaCentavos)} que ya dejó.`
              : 'Se le descuenta cuando lo retira.'
          }
          cobrar={async (api, { importeCentavos, medio }) => {
            // The service takes the whole deposit and collects what it grows by: from what it holds right now.
            const actual = await api.get<Encargo>(`/encargos/${id}`);
            // If the sheet still shows 5000 but the order by now holds 8000, a further 2000 is
            // sent as 10000. Counting from the sheet's own figure would send 7000, less than the
            // order already has.
            await api.patch(`/encargos/${id}`, {
              sena_centavos: actual.senaCentavos + importeCentavos,
              medio,
            });
          }}
          alCerrar={cerrar}
        />
      )}
    </>
  );
}

/**
 * The unused deposit isn't paid back by deleting: both the question and the closing notice say how
 * much of it stays in the till.
 */
function Borrar({ encargo, alBorrar }: { encargo: Encargo; alBorrar(): void }) {
  const { id, cliente, senaDisponibleCentavos: disponible } = encargo;
  // Starts with a space because it is appended to a finished sentence. With nothing left of the
  // deposit it is empty, and both texts end at their own full stop.
  const laSena = disponible > 0 ? ` La seña de ${formatearDinero(disponible)} queda en la caja.` : '';
  const borrar = useAccion((api) => api.post(`/encargos/${id}/borrar`), {
    aviso: `Encargo borrado.${laSena}`,
    deshacer: true,
    pregunta: {
      titulo: `¿Borrar el encargo de ${cliente}?`,
      texto: `Sale de todas las listas.${laSena}`,
      boton: 'Borrar',
      peligro: true,
    },
    alTerminar: alBorrar,
  });
  return (
    <BotonQuitar tecla="Delete" loading={borrar.ocupada} onClick={borrar.hacer}>
      Borrar
    </BotonQuitar>
  );
}
