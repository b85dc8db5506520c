/*
 * Builds a menu of keyed buttons from the sale in progress, the last charged sale and what the
 * session allows. A row that doesn't apply is false or undefined and is filtered out before
 * drawing. Choosing a row closes the menu and then runs that row's action, which opens another
 * dialog, goes to another screen or changes the sale.
 */
import { useLocation } from 'wouter';
import { adelantarRespuesta } from '@/nucleo/api/consultas.ts';
import { useConfigVentas } from '@/nucleo/comercio.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import DetalleVenta, { VentaProvisoria } from '@/ventas/DetalleVenta.tsx';
import { estaEmpezada } from '../cuentas/borrador.ts';
import { vaciar } from '../mostrador/acciones.tsx';
import { hayTarea } from '../mostrador/cola.ts';
import { abrir, type Cerrable } from '../mostrador/dialogo.ts';
import { borrador, cobrada, cobradaALaVista, guardarCobrada } from '../mostrador/estado.ts';
import { PASOS } from '../pasos.ts';
import { ArmarTeclas } from './ArmarTeclas.tsx';
import { DatosDeLaVenta } from './DatosDeLaVenta.tsx';

/** What isn't needed in every sale. */
export function Mas({ alCerrar }: Cerrable) {
  const sesion = useSesion();
  const { tiene, puede, abre } = sesion;
  const [, ir] = useLocation();
  const venta = borrador.leer();
  // Until the settings have loaded this is false, so the text names the seller as well.
  const vendeUnoSolo = useConfigVentas().data?.vendedores.length === 1;
  const datos = vendeUnoSolo ? 'Nombre y nota' : 'Vendedor y nota';
  // Of one that is registered, nothing of this changes any more.
  const deLaVenta =
    cobradaALaVista() && !hayTarea('entrada')
      ? []
      : [
          {
            tecla: 'V',
            texto: tiene('listas_por_cliente') ? 'Lista de precios, vendedor y nota' : datos,
            hacer: () => abrir(DatosDeLaVenta),
          },
          ...PASOS.map(({ opcion }) => opcion?.(venta, sesion)),
        ];
  const ultima = cobrada.leer()?.venta;
  // The order here is the order on screen. Each letter is also the React key of its button, so no
  // two rows shown together may share one.
  const opciones = [
    ultima && {
      tecla: 'T',
      texto: 'Última venta: ticket o anulación',
      hacer() {
        guardarCobrada();
        // The detail is given only the id, so the sale at hand is passed on under its path before
        // that dialog opens.
        adelantarRespuesta(`/ventas/${ultima.id}`, ultima);
        abrir(UltimaVenta);
      },
    },
    ...deLaVenta,
    ...PASOS.map(
      ({ papel }) => papel && abre(papel.pantalla) && { ...papel, hacer: () => ir(`/${papel.pantalla}`) },
    ),
    tiene('teclas_rapidas') &&
      puede('productos', 'editar') && {
        tecla: 'K',
        texto: 'Armar las teclas rápidas',
        hacer: () => abrir(ArmarTeclas),
      },
    estaEmpezada(venta) && { tecla: 'X', texto: 'Cancelar la venta', hacer: vaciar },
  ].filter((opcion) => opcion !== false && opcion !== undefined);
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
              // Closing comes first because several of these actions open a dialog of their own.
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

/**
 * Reads the charged sale anew when drawn. A provisional one is shown from the data at hand, any
 * other by its id, and with none nothing is drawn.
 */
function UltimaVenta({ alCerrar }: Cerrable) {
  const venta = cobrada.leer()?.venta;
  if (venta?.provisoria) return <VentaProvisoria venta={venta} alCerrar={alCerrar} />;
  return venta && <DetalleVenta ventaId={venta.id} alCerrar={alCerrar} />;
}
