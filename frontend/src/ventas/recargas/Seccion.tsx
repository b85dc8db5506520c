/*
 * Edits the settings for top-ups and bill payments: the commission and the list of companies. The
 * two are shown as separate controls but are stored together, so saving either one reads the
 * stored settings first and puts the change on top. Changes to the companies are expressed as
 * functions over the stored list, not as a finished list drawn from the screen.
 */
import type { Recargas as Datos } from '#servidor/lib/caja/cobros.ts';
import { EMPRESAS_MAXIMO } from '#shared/ventas.ts';
import { type Api, ErrorApi } from '@/nucleo/api/cliente.ts';
import { type ConfigVentas, useConfigVentas } from '@/nucleo/comercio.ts';
import { Ajustes } from '@/nucleo/componentes/Ajustes.tsx';
import { CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Cargado, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Nombres } from '@/nucleo/componentes/Nombres.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/** The service takes both at once. */
async function guardar(api: Api, cambios: object) {
  // Sending the commission alone would leave out the companies, and the other way round. The
  // changes are spread last, so they win over what was just read.
  return api.put('/cobros/recargas/config', { ...(await leerRecargas(api)), ...cambios });
}

const leerRecargas = async (api: Api) => (await api.get<ConfigVentas>('/ventas/config')).recargas;

export function Recargas() {
  const consulta = useConfigVentas();
  return (
    <Cargado consulta={consulta}>{({ recargas }) => recargas && <ComisionYEmpresas {...recargas} />}</Cargado>
  );
}

function ComisionYEmpresas({ empresas, comision }: Datos) {
  const { puede } = useSesion();
  // The change is applied to the list just read from the server, so a company added meanwhile from
  // another place is kept.
  const guardarEmpresas = async (api: Api, cambiar: (guardadas: string[]) => string[]) => {
    const nuevas = cambiar((await leerRecargas(api))?.empresas ?? []);
    // Exactly the maximum is still accepted. Throwing here happens before anything is sent, so the
    // stored list stays untouched.
    if (nuevas.length > EMPRESAS_MAXIMO) {
      throw new ErrorApi(`Entran hasta ${EMPRESAS_MAXIMO} empresas.`, 'Borrá alguna que ya no uses.');
    }
    return guardar(api, { empresas: nuevas });
  };
  // Companies are plain names without an id, so their position serves as one for the rows. The
  // saving functions look them up by name, because positions in the fresh list may differ.
  return (
    <>
      <Ajustes<{ comision: number | null }> guardado={{ comision }} guardar={guardar}>
        {(f) => (
          <Tarjeta
            titulo="Recargas y pago de servicios"
            ayuda="La comisión es la parte de cada cobro que queda para vos. El cliente no paga de más."
            acciones={<CampoPorcentaje label="Tu comisión" w="7rem" decimales={1} {...f.campo('comision')} />}
          />
        )}
      </Ajustes>
      <Nombres
        titulo="Empresas y servicios"
        agregar="Agregar una empresa"
        filas={empresas.map((nombre, id) => ({ id, nombre }))}
        edita={puede('configuracion', 'editar')}
        largo={40}
        guardar={(api, nombre, fila) =>
          guardarEmpresas(api, (todas) => {
            // A name that is found is replaced in its place, which keeps the order. One that is
            // not found gives -1 and goes to the end: with two companies stored, the splice starts
            // at 2, has nothing to remove and just adds.
            const lugar = todas.indexOf(fila?.nombre ?? '');
            return todas.toSpliced(lugar < 0 ? todas.length : lugar, 1, nombre);
          })
        }
        borrar={(api, { nombre }) => guardarEmpresas(api, (todas) => todas.filter((otra) => otra !== nombre))}
        alBorrar="Deja de ofrecerse al cobrar. Lo que ya cobraste queda como está."
        vacio={
          <Vacio titulo="No hay empresas" texto="Agregá las que más cobrás, para elegirlas con un toque." />
        }
      />
    </>
  );
}
