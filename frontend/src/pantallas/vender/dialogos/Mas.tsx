/*
 * Builds the less common actions of a sale as a list of key, text and function, and shows each one
 * as a button. Which ones appear depends on what the session allows and on what the draft and the
 * last charged sale hold at the moment of rendering. Pressing one closes this dialog and then runs
 * its action, which may open another dialog, go to another screen or change the draft.
 */
import { useLocation } from 'wouter';
import { Boton } from '@/componentes/Boton.tsx';
import { Dialogo } from '@/componentes/Dialogo.tsx';
import { Columnas } from '@/componentes/Pagina.tsx';
import { useSesion } from '@/sesion/sesion.ts';
import { DetalleVenta } from '@/venta/DetalleVenta.tsx';
import { estaEmpezada } from '../cuentas/borrador.ts';
import { vaciar } from '../mostrador/acciones.tsx';
import { abrir, type Cerrable } from '../mostrador/dialogo.ts';
import { borrador, cobrada, guardarCobrada } from '../mostrador/estado.ts';
import { guardarComo, sePuedeGuardar } from '../mostrador/guardarComo.tsx';
import { ArmarTeclas } from './ArmarTeclas.tsx';
import { DatosDeLaVenta } from './DatosDeLaVenta.tsx';

/** The screens that hand their papers to the till. */
const PAPELES = [
  { pantalla: 'presupuestos', tecla: 'P', texto: 'Cobrar un presupuesto' },
  { pantalla: 'apartados', tecla: 'R', texto: 'Entregar una reserva' },
  { pantalla: 'encargos', tecla: 'E', texto: 'Entregar un encargo' },
  { pantalla: 'a-prueba', tecla: 'A', texto: 'Cobrar prendas a prueba' },
] as const;

/** What isn't needed in every sale. */
export function Mas({ alCerrar }: Cerrable) {
  const { tiene, puede, abre } = useSesion();
  const [, ir] = useLocation();
  const guardable = sePuedeGuardar(borrador.leer());
  // Each condition must give a strict boolean: the filter drops `false` alone, and a `null` that
  // got through would break the destructuring in the buttons.
  const opciones = [
    {
      tecla: 'V',
      texto: tiene('listas_por_cliente') ? 'Lista de precios, vendedor y nota' : 'Vendedor y nota',
      hacer: () => abrir(DatosDeLaVenta),
    },
    cobrada.leer() !== null && {
      tecla: 'T',
      texto: 'Última venta: ticket o anulación',
      hacer() {
        // Takes the change of the last sale off the screen. The sale itself stays in `cobrada`,
        // where `UltimaVenta` finds it.
        guardarCobrada();
        abrir(UltimaVenta);
      },
    },
    guardable &&
      abre('presupuestos') &&
      puede('presupuestos', 'editar') && {
        tecla: 'G',
        texto: 'Guardar como presupuesto',
        hacer: () => guardarComo('presupuestos'),
      },
    guardable &&
      abre('apartados') && {
        tecla: 'S',
        texto: 'Reservar con una seña',
        hacer: () => guardarComo('apartados'),
      },
    ...PAPELES.map(
      (papel) =>
        abre(papel.pantalla) && {
          ...papel,
          // `pantalla` is both the name the session checks and the route: 'a-prueba' goes to
          // `/a-prueba`.
          hacer: () => ir(`/${papel.pantalla}`),
        },
    ),
    tiene('teclas_rapidas') &&
      puede('productos', 'editar') && {
        tecla: 'K',
        texto: 'Armar las teclas rápidas',
        hacer: () => abrir(ArmarTeclas),
      },
    estaEmpezada(borrador.leer()) && { tecla: 'X', texto: 'Cancelar la venta', hacer: vaciar },
  ].filter((opcion) => opcion !== false);
  return (
    <Dialogo titulo="Más opciones" ancho={40} alCerrar={alCerrar}>
      <Columnas minimo={17}>
        {opciones.map(({ tecla, texto, hacer }) => (
          <Boton
            key={tecla}
            tecla={tecla}
            justify="space-between"
            h="2.75rem"
            onClick={() => {
              // Closing goes first because `abrir` puts the next dialog in a cell that holds just
              // one; closing afterwards could take the new one away.
              alCerrar();
              hacer();
            }}
          >
            {texto}
          </Boton>
        ))}
      </Columnas>
    </Dialogo>
  );
}

function UltimaVenta({ alCerrar }: Cerrable) {
  const ultima = cobrada.leer();
  return ultima && <DetalleVenta ventaId={ultima.venta.id} alCerrar={alCerrar} />;
}
