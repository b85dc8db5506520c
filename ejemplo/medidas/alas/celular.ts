/*
 * Links employees' phones up to CELULAR_VINCULOS_MAX and describes one task that sends their
 * summaries. The service given to servicioLiviano numbers the links and notes how many arrive in
 * each delivery, which is the count the task hands back.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { enviarCelular } from '#servidor/lib/enLinea/celular/enviar.ts';
import { vincularCelular } from '#servidor/lib/enLinea/celular/telefonos.ts';
import { cambiarMiPin, crearUsuario } from '#servidor/lib/nucleo/usuarios.ts';
import { CELULAR_VINCULOS_MAX } from '#shared/celular.ts';
import { PIN_EMPLEADOS, PIN_PROVISORIO } from '../../tienda.ts';
import type { Ala, Tarea } from '../ala.ts';
import { servicioLiviano } from '../banco/servicioLiviano.ts';
import { duenoDe, supermercado } from '../comun.ts';

export const CELULAR: Ala = { local: supermercado, tiempos: () => [], tareas };

async function tareas(db: Base): Promise<Tarea[]> {
  let [vinculos, resumenes] = [0, 0];
  await servicioLiviano(db, {
    // A request with a body creates a link with the next number, 1, 2, 3 and so on; one without a
    // body gets an empty list.
    vinculos: (_, escrito) => (escrito ? { id: ++vinculos, codigo: 'medir' } : { vinculos: [] }),
    datos(_, escrito) {
      resumenes = JSON.parse(escrito).vinculos.length;
      return { borrados: [] };
    },
  });
  for (let i = 0; i < CELULAR_VINCULOS_MAX; i++)
    await vincularCelular(db, contratar(db, i), { pin: PIN_EMPLEADOS });
  // A first delivery happens here, before the task, so the one in hacer is not the first.
  await enviarCelular(db, true);
  return [
    {
      que: 'Mandar el resumen a 10 celulares',
      async hacer() {
        // Back to zero, so that the result cannot come from an earlier delivery.
        resumenes = 0;
        await enviarCelular(db, true);
        return () => resumenes;
      },
    },
  ];
}

/** With permissions that differ, so that their summaries share as little as they can. */
function contratar(db: Base, cual: number) {
  // The two low bits of cual give four mixtures: 0 sees neither clientes nor productos, 1 only
  // clientes, 2 only productos, 3 both; then they repeat.
  const permisos = {
    celular: 'ver',
    reportes: 'ver',
    caja: 'ver',
    clientes: cual & 1 ? 'ver' : 'nada',
    productos: cual & 2 ? 'ver' : 'nada',
  };
  const datos = { nombre: `Socio ${'ABCDEFGHIJ'[cual]}`, pin: PIN_PROVISORIO, permisos, esDueno: cual === 0 };
  // The PIN changes from the provisional one to PIN_EMPLEADOS, the one vincularCelular is given
  // afterwards.
  return cambiarMiPin(db, crearUsuario(db, datos, duenoDe(db).id).id, PIN_EMPLEADOS);
}
