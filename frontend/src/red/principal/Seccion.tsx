/*
 * Chooses between the two faces of the "Varias cajas" section: a PC with a `puesto` gets the
 * register's view, any other gets the main PC's. The main view polls `/red` and hands the one
 * answer down to its cards, so the code, the PCs waiting for confirmation and the list of
 * registers agree with each other. Turning the feature on or off is done here; pairing and the
 * list live in the imported cards.
 */
import { Alert, Switch } from '@mantine/core';
import type { EstadoRed } from '#servidor/red/principal/index.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { diferido } from '@/nucleo/componentes/diferido.tsx';
import { Cargado, Rechazo } from '@/nucleo/componentes/Estados.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { confirmar } from '@/nucleo/componentes/preguntar.ts';
import { puesto } from '@/nucleo/puesto/estado.ts';
import { Cajas } from './Cajas.tsx';
import { Codigo, PorConfirmar } from './Emparejar.tsx';

/**
 * Loaded on demand, so the main PC doesn't fetch the register's view.
 */
const EsteEquipo = diferido(() => import('@/red/terminal/EsteEquipo.tsx'));

export default function VariasCajas() {
  return useCelda(puesto) ? <EsteEquipo /> : <EnLaPrincipal />;
}

/** The owner waits here for what somebody does at another PC. */
function EnLaPrincipal() {
  // Asks again every 1.5 seconds, which is how a PC that has just typed the code shows up without
  // a reload. The list of registers stays visible with the feature off, as long as it has any.
  const consulta = useConsulta<EstadoRed>('/red', undefined, { cada: 1500 });
  return (
    <Cargado consulta={consulta}>
      {(red) => (
        <>
          {red.porConfirmar.map((caja) => (
            <PorConfirmar key={caja.id} {...caja} />
          ))}
          <EstaPc {...red} />
          {red.activa && red.codigo && <Codigo {...red.codigo} />}
          {(red.activa || red.puestos.length > 0) && <Cajas {...red} />}
        </>
      )}
    </Cargado>
  );
}

const APAGAR = {
  titulo: '¿Apagar varias cajas?',
  texto:
    'Las cajas conectadas van a seguir vendiendo sin conexión, y sus ventas no llegan acá hasta que lo prendas de nuevo.',
  boton: 'Apagar',
  peligro: true,
};

function EstaPc({ activa, equipo, direcciones, puertoOcupado, puestos }: EstadoRed) {
  const prender = useAccion((api, valor: boolean) => api.put('/red', { activa: valor }), {
    enFormulario: true,
  });
  // Only switching off while some register is connected needs a question: turning on, or off with
  // all of them disconnected, short-circuits before `confirmar`. If the owner declines, nothing is
  // sent, and the switch stays as it was because `checked` follows `activa` from the server and
  // not the click.
  const cambiar = async (valor: boolean) => {
    if (valor || !puestos.some((caja) => caja.conectado) || (await confirmar(APAGAR))) prender.hacer(valor);
  };
  return (
    <Tarjeta
      titulo="Esta es la PC principal"
      ayuda="Las otras PC del local venden con sus precios y su stock, cada una con su caja y su impresora. Si se corta la red, siguen vendiendo."
    >
      <Switch
        label="Usar varias cajas en el local"
        checked={activa}
        onChange={({ currentTarget }) => cambiar(currentTarget.checked)}
      />
      <Rechazo error={prender.error} />
      {!activa && puertoOcupado && !prender.error && (
        <Alert color="red" p="sm" role="alert" title="No se pudo abrir la red del local.">
          Hay otro programa usando la conexión de Torvelo. Cerralo o reiniciá la PC y probá de nuevo.
        </Alert>
      )}
      {activa && (
        <div>
          <Dato titulo="Nombre de esta PC">{equipo}</Dato>
          <Dato titulo={direcciones.length > 1 ? 'Direcciones en la red' : 'Dirección en la red'}>
            {direcciones.join(' · ') || 'Ninguna: revisá el cable o el wifi'}
          </Dato>
        </div>
      )}
    </Tarjeta>
  );
}
