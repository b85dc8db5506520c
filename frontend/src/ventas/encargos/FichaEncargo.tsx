import { Alert, Group, Text, Title } from '@mantine/core';
import { IconPencil } from '@tabler/icons-react';
import { useState } from 'react';
import type { Encargo } from '#servidor/lib/ventas/encargos.ts';
import { formatearDia, formatearDinero } from '#shared/formato.ts';
import { ESTADOS_ENCARGO, type EstadoEncargo } from '#shared/papeles.ts';
import { Adjuntos } from '@/archivos/adjuntos/Adjuntos.tsx';
import { abrirEnVender } from '@/nucleo/alMostrador.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Avisarle } from '@/ventas/papeles/Avisarle.tsx';
import { DialogoCobro } from '@/ventas/papeles/DialogoCobro.tsx';
import { Ficha, Leida, Notas } from '@/ventas/papeles/Ficha.tsx';
import type { PropsFicha } from '@/ventas/papeles/Papeles.tsx';
import { FormularioEncargo } from './FormularioEncargo.tsx';
import { avisoDeLlegada, comprobanteDe, estaAbierto, estadoDe, mensajeDe, quePidio } from './papel.tsx';

interface Props {
  encargo: Encargo;
  alCerrar(): void;
}

export function FichaEncargo({ clave, alCerrar }: PropsFicha) {
  return (
    <Leida consulta={useConsulta<Encargo>(`/encargos/${Number(clave)}`)} titulo="Encargo" alCerrar={alCerrar}>
      {(encargo) => <Detalle encargo={encargo} alCerrar={alCerrar} />}
    </Leida>
  );
}

function Detalle({ encargo, alCerrar }: Props) {
  const { id, cliente, telefono, llega, senaCentavos, senaDisponibleCentavos: disponible } = encargo;
  const { puede, comercio, decir } = useSesion();
  const abierto = estaAbierto(encargo);
  return (
    <Ficha
      titulo={`Encargo de ${cliente}`}
      estado={estadoDe(encargo)}
      detalle={`Anotado: ${cuando(encargo.creado)}`}
      entrega={{
        comprobante: comprobanteDe(encargo),
        mensaje: mensajeDe(encargo, comercio.nombre),
        telefono,
      }}
      cobro={abierto && { texto: 'Cobrar', llevar: () => abrirEnVender('encargo', id) }}
      alCerrar={alCerrar}
    >
      <Text className="tarjeta" p="sm" fz="lg" fw={600} style={{ overflowWrap: 'anywhere' }}>
        {quePidio(encargo)}
      </Text>
      {puede('encargos', 'editar') && <Acciones encargo={encargo} alCerrar={alCerrar} />}
      {!abierto && disponible > 0 && (
        <Alert color="orange" p="xs">
          La seña de <Dinero centavos={disponible} fw={700} /> no se usó en ninguna venta. Si se la devolvés,
          anotalo como retiro en la caja.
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

const PASOS: readonly { valor: EstadoEncargo; titulo: string }[] = [
  { valor: 'pendiente', titulo: 'Falta pedirlo' },
  { valor: 'pedido', titulo: 'Pedido' },
  { valor: 'llego', titulo: 'Llegó' },
  { valor: 'avisado', titulo: 'Avisado' },
  { valor: 'entregado', titulo: 'Entregado' },
  { valor: 'cancelado', titulo: 'Cancelado' },
];

function Acciones({ encargo, alCerrar }: Props) {
  const { id, cliente, telefono, senaCentavos, senaDisponibleCentavos: disponible } = encargo;
  const { comercio } = useSesion();
  const [dialogo, setDialogo] = useState<'cambiar' | 'sena' | null>(null);
  const cerrar = () => setDialogo(null);

  const pasarA = useAccion((api, estado: EstadoEncargo) => api.post(`/encargos/${id}/estado`, { estado }), {
    aviso: (_, estado) => `Encargo de ${cliente}: ${ESTADOS_ENCARGO[estado].nombre}`,
    deshacer: true,
  });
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
    alTerminar: alCerrar,
  });

  return (
    <>
      <Filtros nombre="En qué está" valor={encargo.estado} alCambiar={pasarA.hacer} opciones={PASOS} />
      <Group gap="xs">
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
        <Boton icono={IconPencil} tecla="F3" onClick={() => setDialogo('cambiar')}>
          Cambiar
        </Boton>
        <Boton tecla="Delete" loading={borrar.ocupada} onClick={borrar.hacer}>
          Borrar
        </Boton>
      </Group>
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
