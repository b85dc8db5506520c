/*
 * Shows one work order in full: its work and amounts, its dates, and tabs for reception, claim,
 * parts and photos. The order is read once at the top and handed down, so the pieces below only
 * draw it. The state decides most of what surrounds it: which actions are offered, whether the
 * main button charges or takes the work forward, and which paper is proposed to print or send. The
 * paper in force is worked out in one place and used for the print, the message and the selector
 * alike.
 */
import { Text } from '@mantine/core';
import { useState } from 'react';
import type { Orden } from '#servidor/lib/oficios/ordenes/ficha.ts';
import { dentroDe, enMayuscula, formatearDia, juntar } from '#shared/formato.ts';
import { estaAbierta, estaDemorada } from '#shared/vehiculos.ts';
import { Adjuntos } from '@/archivos/adjuntos/Adjuntos.tsx';
import { direccionCliente } from '@/clientes/direccion.ts';
import { abrirEnVender } from '@/nucleo/alMostrador.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Ficha, Filas, Leida, Notas } from '@/nucleo/componentes/Ficha.tsx';
import { Solapas } from '@/nucleo/componentes/Solapas.tsx';
import { cuando, formatearKm } from '@/nucleo/formato.ts';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { conSuPatente, decirService } from '@/oficios/vehiculos/textos.ts';
import { AlMostrador, EnlaceVenta, FilaArticulo } from '@/ventas/papeles/enFicha.tsx';
import { Acciones, Avanzar, Cancelar } from './Acciones.tsx';
import {
  aCargoDelCliente,
  type CualPapel,
  comoImpreso,
  comprobanteDe,
  datosDeRecepcion,
  datosDeSiniestro,
  mensajeDe,
  PAPELES,
  papelDeHoy,
  suGarantia,
} from './papel.tsx';
import { decirPieza, NOMBRE_ESTADO, tituloOrden } from './textos.ts';

export function FichaOrden({ id, alCerrar }: { id: number; alCerrar(): void }) {
  // Detalle is drawn only once there is an order, so its hooks and the pieces below never have to
  // deal with a missing one.
  return (
    <Leida consulta={useConsulta<Orden>(`/ordenes/${id}`)} titulo="Orden" alCerrar={alCerrar}>
      {(orden) => <Detalle orden={orden} alCerrar={alCerrar} />}
    </Leida>
  );
}

function Detalle({ orden, alCerrar }: { orden: Orden; alCerrar(): void }) {
  const { id, estado, recepcion, piezas, siniestro } = orden;
  const { tiene, puede, comercio } = useSesion();
  // Each state has its own paper, whatever was printed in the one before.
  const [elegido, elegir] = useState<{ papel: CualPapel; estado: string }>();
  // The choice holds only for the state in which it was made. If the estimate is picked while in
  // the workshop and the order is then finished, the states differ and papelDeHoy decides again.
  // No effect has to clear the old choice, which would count again if the order went back to that
  // state.
  const papel = elegido?.estado === estado ? elegido.papel : papelDeHoy(orden);
  // Posted only when what is sent is the paper of the work and the order is finished; sending an
  // estimate or a reception slip doesn't count as telling the customer that it is ready.
  const marcarAviso = useAccion((api) => api.post(`/ordenes/${id}/avisado`));
  const conFotos = tiene('fotos_orden');
  const edita = puede('ordenes', 'editar');
  // The paper of the work can be picked only once the order has a finishing date.
  const papeles: CualPapel[] = orden.terminado
    ? ['presupuesto', 'recepcion', 'trabajo']
    : ['presupuesto', 'recepcion'];
  // A finished order with no sale gets the button to charge, whether or not the user may edit
  // orders; in any other case the main button is the next step, for editors only. Cancelling is
  // offered just while the order is open. Tabs without data are given a falsy value instead of an
  // empty panel: no reception, no claim, no parts, or no photo feature.
  return (
    <Ficha
      titulo={`${tituloOrden(orden)} · ${conSuPatente(orden)}`}
      estado={NOMBRE_ESTADO[estado]}
      detalle={orden.cliente}
      alCerrar={alCerrar}
      acciones={edita && <Acciones orden={orden} />}
      quitar={edita && estaAbierta(estado) && <Cancelar orden={orden} />}
      papel={
        <Entregar
          comprobante={comprobanteDe(orden, papel)}
          mensaje={mensajeDe(orden, papel, comercio.nombre)}
          telefono={orden.telefono}
          alMandar={() => estado === 'terminada' && papel === 'trabajo' && marcarAviso.hacer()}
        />
      }
      principal={
        estado === 'terminada' && orden.ventaId === null ? (
          <AlMostrador onClick={() => abrirEnVender('orden', id)}>Cobrar</AlMostrador>
        ) : (
          edita && <Avanzar orden={orden} />
        )
      }
    >
      <Solapas
        primera="Trabajo"
        solapas={{
          Trabajo: (
            <>
              <Trabajo orden={orden} />
              <div>
                <Datos orden={orden} />
                <Dato titulo="Se imprime y se manda">
                  <Filtros
                    nombre="Se imprime y se manda"
                    valor={papel}
                    alCambiar={(otro) => elegir({ papel: otro, estado })}
                    opciones={papeles.map((valor) => ({ valor, titulo: PAPELES[valor] }))}
                  />
                </Dato>
              </div>
            </>
          ),
          Recepción: recepcion && <Pares pares={datosDeRecepcion(recepcion)} />,
          Siniestro: siniestro && <Pares pares={datosDeSiniestro(orden)} />,
          Piezas: piezas.length > 0 && <Pares pares={piezas.map((p) => [p.pieza, decirPieza(p)])} />,
          'Fotos de antes': conFotos && <Adjuntos entidad="orden_antes" id={id} />,
          'Fotos de después': conFotos && <Adjuntos entidad="orden_despues" id={id} />,
        }}
      />
    </Ficha>
  );
}

function Trabajo({ orden }: { orden: Orden }) {
  const { renglones, totalCentavos } = orden;
  // The share is split only when the customer pays less than the total. Of 100000 centavos with
  // 30000 on the customer, the insurer's row shows 70000 and the customer's 30000. If the customer
  // pays it all, both rows get no content, which also covers orders without an insurer, whose name
  // would be undefined in the title.
  const suyo = aCargoDelCliente(orden);
  return (
    <>
      <Notas titulo="Qué pidió">{orden.pedido}</Notas>
      <Notas titulo="Diagnóstico">{orden.diagnostico}</Notas>
      <div>
        <Filas titulo="Trabajos y repuestos">
          {renglones.map((r) => (
            <FilaArticulo key={r.id} renglon={comoImpreso(r)} mas={r.mecanico} />
          ))}
        </Filas>
        <Dato titulo="Total" fuerte>
          {renglones.length > 0 ? <Dinero centavos={totalCentavos} /> : 'Sin trabajos todavía'}
        </Dato>
        <Dato titulo={`Paga ${orden.siniestro?.aseguradora}`}>
          {suyo < totalCentavos && <Dinero centavos={totalCentavos - suyo} />}
        </Dato>
        <Dato titulo="Paga el cliente">{suyo < totalCentavos && <Dinero centavos={suyo} />}</Dato>
      </div>
      <Notas titulo="Observaciones">{orden.observaciones}</Notas>
    </>
  );
}

function Datos({ orden }: { orden: Orden }) {
  const sesion = useSesion();
  // These may be missing, and each row is then given an empty value. The kilometres and the sale
  // number are compared with null and not just tested for truth, so that a vehicle with 0 km still
  // shows its reading.
  const { km, prometido, aprobado, terminado, avisadoListo, ventaNumero } = orden;
  // The promised day turns red when the order counts as late today. The links to the customer and
  // the vehicle take their address from what the session can open, and the texts are shown either
  // way.
  return (
    <>
      <Dato titulo="Prometida para el">
        {prometido && (
          <Text span inherit {...(estaDemorada(orden, dentroDe(0)) && { c: 'red', fw: 600 })}>
            {formatearDia(prometido)}
          </Text>
        )}
      </Dato>
      <Dato titulo="Garantía">{suGarantia(orden)}</Dato>
      <Dato titulo="Próximo service">{enMayuscula(decirService(orden))}</Dato>
      <Dato titulo="Cliente">
        <Enlace a={direccionCliente(sesion, orden.clienteId)}>{orden.cliente}</Enlace>
        {orden.telefono && ` · ${orden.telefono}`}
      </Dato>
      <Dato titulo={sesion.tiene('taller_bicis') ? 'Trajo' : 'Vehículo'}>
        <Enlace a={sesion.abre('vehiculos') && `/vehiculos/${orden.vehiculoId}`}>
          {conSuPatente(orden)}
        </Enlace>
        {km !== null && ` · ${formatearKm(km)}`}
      </Dato>
      <Dato titulo="Entró">{juntar(cuando(orden.ingreso), orden.usuario)}</Dato>
      <Dato titulo="Aprobada">{aprobado && `${cuando(aprobado)} · ${orden.aprobadoComo}`}</Dato>
      <Dato titulo="Terminada">{terminado && cuando(terminado)}</Dato>
      <Dato titulo="Se le avisó">{avisadoListo && cuando(avisadoListo)}</Dato>
      <Dato titulo="Entregada">{orden.entregado && cuando(orden.entregado)}</Dato>
      <Dato titulo="Se cobró en">
        {ventaNumero !== null && <EnlaceVenta numero={ventaNumero} id={orden.ventaId} />}
      </Dato>
    </>
  );
}

/**
 * The key joins title and value because titles can repeat: the same part may be listed twice with
 * different details, and the title alone would give React two equal keys.
 */
function Pares({ pares }: { pares: readonly (readonly [string, string | null])[] }) {
  return (
    <div>
      {pares.map(([titulo, valor]) => (
        <Dato key={`${titulo} ${valor}`} titulo={titulo}>
          {valor}
        </Dato>
      ))}
    </div>
  );
}
