/*
 * Takes a purchase from its lines to being saved. The draft lives in the `compraEnCurso` cell,
 * which the editor fills and the closing step completes with supplier, voucher and payment.
 * Confirming asks the server which prices the new costs touch and which goods may have been
 * counted already; with no answer to either the purchase is saved at once, otherwise the question
 * about counts comes first and the prices after it. The payment shown is a proposal worked out on
 * each render, and only what the person changes is written to the draft.
 */
import { Divider } from '@mantine/core';
import { useRef, useState } from 'react';
import type { MovimientoCaja } from '#servidor/lib/caja/caja.ts';
import type { PrecioARevisar } from '#servidor/lib/compras/sugerido.ts';
import type { YaContadas as Contadas } from '#servidor/lib/compras/yaContadas.ts';
import type { MedioProveedor } from '#shared/compras.ts';
import { dentroDe, formatearDinero } from '#shared/formato.ts';
import { abrirCajonTras } from '@/caja/cajon.ts';
import { useSalidaAnotada } from '@/caja/efectivo.ts';
import { CampoMedioProveedor, CampoNotas, CamposFactura } from '@/compras/Campos.tsx';
import { ElegirProveedor, useProveedores } from '@/compras/proveedores/ElegirProveedor.tsx';
import { decirSaldo } from '@/compras/proveedores/saldo.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { CampoDinero, CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { atarCampos, cambiosDe, type Formulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAntesDeMandar } from '@/nucleo/teclado/enLectura.ts';
import { type Borrador, cambiar, compraEnCurso } from './borrador.ts';
import { Editor } from './Editor.tsx';
import { useGuardar } from './guardar.ts';
import { aceptados, type PreciosNuevos, proponer, RevisarPrecios } from './RevisarPrecios.tsx';
import { comoEntrada, totalDe } from './renglones.ts';
import { YaContadas } from './YaContadas.tsx';

/** Goods arrive: first the lines, then the voucher and the payment, then the prices that their costs move. */
export function CargarCompra() {
  const { tiene } = useSesion();
  const { pedido } = useCelda(compraEnCurso);
  // `Cierre` is mounted only while this is true, so its prices and answers about counts start
  // afresh each time, while the draft survives in the cell.
  const [cerrando, setCerrando] = useState(false);
  return (
    <Editor
      titulo={pedido ? `Recibir el pedido N.º ${pedido.numero}` : 'Cargar una compra'}
      borrador={compraEnCurso}
      conVencimiento={tiene('vencimientos')}
      alSeguir={() => setCerrando(true)}
    >
      {cerrando && <Cierre alCerrar={() => setCerrando(false)} />}
    </Editor>
  );
}

interface APagar extends Borrador {
  medio: MedioProveedor;
}

/**
 * Paid in cash, unless somebody says otherwise or took it out of the till already. They are asked when the till hasn't
 * that much, or when the supplier has money of the shop's already, as after a purchase that was annulled.
 */
function conPropuesta(
  borrador: Borrador,
  salida: ReturnType<typeof useSalidaAnotada>,
  aFavor: boolean,
): APagar {
  const total = totalDe(borrador.renglones);
  const alcanza = salida.alcanza(total) || salida.yaSalio(total);
  // What the person chose wins. Otherwise, a total of 50000 that the till can cover is proposed as
  // paid in full, but with a supplier whose balance is -20000 the choice stays null and has to be
  // made.
  const paga = borrador.paga ?? (alcanza && !aFavor ? 'todo' : null);
  // Uses the `paga` just proposed. With the draft's own, still null, the payment would come out as
  // 0 and the means would be picked for the wrong amount.
  const pago = pagoDe({ ...borrador, paga });
  return { ...borrador, paga, medio: borrador.medio ?? (salida.yaSalio(pago) ? 'otro' : salida.medio(pago)) };
}

function pagoDe({ paga, pagoCentavos, renglones }: Borrador): number {
  if (paga === 'todo') return totalDe(renglones);
  return paga === 'parte' ? (pagoCentavos ?? 0) : 0;
}

const ELEGI_PROVEEDOR = 'Para dejar algo a pagar, elegí el proveedor.';

/**
 * A null `paga` means undecided, not owed, so it doesn't ask for a supplier yet.
 */
const faltaProveedor = ({ paga, proveedorId }: Borrador) =>
  paga !== null && paga !== 'todo' && proveedorId === null;

function Cierre({ alCerrar }: { alCerrar(): void }) {
  const salida = useSalidaAnotada();
  const proveedores = useProveedores();
  // The proposal needs both the till and the supplier's balance. Shown earlier, it could change
  // under the eyes of whoever is about to confirm.
  const esperando = salida.esperando || proveedores.isLoading;
  useAntesDeMandar(esperando, { trae: true });
  // No supplier, or one that isn't in the list, counts as a balance of 0, which is not in the
  // shop's favour.
  const saldoDe = ({ proveedorId }: Borrador) =>
    proveedores.data?.find(({ id }) => id === proveedorId)?.saldoCentavos ?? 0;
  const proponerPago = (b: Borrador) => conPropuesta(b, salida, saldoDe(b) < 0);
  const f = atarCampos(proponerPago(useCelda(compraEnCurso)), (cambio) =>
    // What is only proposed stays so: it depends on whose purchase it is.
    cambiar(compraEnCurso, (b) => cambiosDe(proponerPago(b), cambio(proponerPago(b)))),
  );
  const { renglones, medio, fecha } = f.datos;
  const total = totalDe(renglones);
  const [precios, setPrecios] = useState<PreciosNuevos>([]);
  const [contadas, setContadas] = useState<readonly Contadas[]>([]);
  // A ref and not state, because the answer is set and `guardar.hacer` called in the same handler,
  // before another render could bring the new value.
  const yaContadas = useRef<string | null>(null);

  const guardar = useGuardar(compraEnCurso, {
    camino: '/compras',
    datos: (borrador) => {
      const { pedido, proveedorId, factura, remito, vence, notas, importacion } = borrador;
      return {
        ...{ pedidoId: pedido?.id, proveedorId, factura, remito, fecha, medio, vence, notas, importacion },
        renglones: comoEntrada(borrador.renglones),
        pagoCentavos: pagoDe(proponerPago(borrador)),
        precios: aceptados(precios),
        yaContadas: yaContadas.current,
      };
    },
    aviso: ({ numero }) => `Compra N.º ${numero} guardada`,
    // The drawer is opened only when cash changes hands, so not for a purchase left entirely to
    // pay.
    alGuardar: () => medio === 'efectivo' && pagoDe(f.datos) > 0 && abrirCajonTras(['efectivo']),
  });

  const seguir = useAccion(
    async (api) => {
      const entrada = { renglones: comoEntrada(renglones) };
      // Both questions go out together, and if either fails nothing below runs: the dialog stays
      // open and no purchase is saved half checked.
      const [aRevisar, quizasContadas] = await Promise.all([
        api.post<PrecioARevisar[]>('/compras/revisar-precios', entrada),
        api.post<Contadas[]>('/compras/ya-contadas', entrada),
      ]);
      // An answer given in an earlier round was about the lines as they were then, so it must not
      // travel with these.
      yaContadas.current = null;
      setContadas(quizasContadas);
      setPrecios(proponer(aRevisar));
      if (aRevisar.length + quizasContadas.length === 0) await guardar.hacer();
    },
    { enFormulario: true },
  );

  // Has to stay below the hooks, which React needs in the same order on every render.
  if (esperando) return null;
  // Emptying both lists brings back the form, as the dialog on screen depends on which of them has
  // something.
  const volver = () => {
    setContadas([]);
    setPrecios([]);
  };
  const [primeras, ...demas] = contadas;
  if (primeras) {
    return (
      <YaContadas
        key={primeras.contado}
        contadas={primeras}
        alDecir={(yaEstaban) => {
          // With two counts, A and B, a yes to A records A and asks about B; a no to B then keeps
          // A. A no to A skips B and leaves null. Once no counts remain, pending prices get their
          // dialog, and without any the purchase is saved.
          if (yaEstaban) yaContadas.current = primeras.contado;
          // What came after one count wasn't there for those before it.
          const faltan = yaEstaban ? demas : [];
          if (faltan.length + precios.length > 0) setContadas(faltan);
          else guardar.hacer();
        }}
        enviar={guardar}
        alCerrar={volver}
      />
    );
  }
  if (precios.length > 0) {
    return (
      <RevisarPrecios
        precios={precios}
        alCambiar={setPrecios}
        enviar={{ texto: 'Guardar la compra', ...guardar }}
        alCerrar={volver}
      />
    );
  }
  // Confirming may end in the save itself, so the dialog shows the error of either action.
  return (
    <Dialogo
      titulo={`Compra por ${formatearDinero(total)}`}
      ancho={44}
      enviar={{
        texto: 'Confirmar',
        ...seguir,
        error: seguir.error ?? guardar.error,
      }}
      alCerrar={alCerrar}
    >
      <Columnas>
        <ElegirProveedor
          required={f.datos.paga === 'parte' || f.datos.paga === 'nada'}
          data-autofocus={f.datos.proveedorId === null || undefined}
          {...f.campo('proveedorId')}
        />
        <CampoFecha
          // An invoice may bear next week's date.
          desde={dentroDe(31 - 365)}
          label="Fecha de la compra"
          placeholder="Hoy"
          description={fecha !== null && fecha > dentroDe(0) && 'Ese día todavía no llegó.'}
          {...f.campo('fecha')}
        />
      </Columnas>
      <CamposFactura f={f} totalCentavos={total} />
      <Divider />
      <Pago f={f} total={total} saldoCentavos={saldoDe(f.datos)} yaSalio={salida.yaSalio(pagoDe(f.datos))} />
      <CampoNotas {...f.texto('notas')} />
    </Dialogo>
  );
}

interface PropsPago {
  f: Formulario<APagar>;
  total: number;
  /** The supplier's, before this purchase. */
  saldoCentavos: number;
  yaSalio: MovimientoCaja | undefined;
}

function Pago({ f, total, saldoCentavos, yaSalio }: PropsPago) {
  const { paga } = f.datos;
  const aFavor =
    saldoCentavos < 0 ? `${decirSaldo(saldoCentavos)}: se usa para lo que quede a pagar.` : undefined;
  // Paying 20000 of 50000 leaves 30000, told beside the due date. Paying 60000 gives -10000, which
  // marks the amount as wrong and hides that text.
  const resto = total - pagoDe(f.datos);
  return (
    <>
      <Eleccion
        titulo="Qué pagás ahora"
        ayuda={faltaProveedor(f.datos) ? ELEGI_PROVEEDOR : aFavor}
        opciones={[
          { valor: 'todo', titulo: 'Todo' },
          { valor: 'parte', titulo: 'Una parte' },
          { valor: 'nada', titulo: 'Nada: queda a pagar' },
        ]}
        {...f.campo('paga')}
      />
      <Columnas>
        {paga === 'parte' && (
          <CampoDinero
            label="Cuánto pagás"
            required
            error={resto < 0 && 'Es más que el total.'}
            {...f.campo('pagoCentavos')}
          />
        )}
        {paga !== null && paga !== 'nada' && <CampoMedioProveedor {...f.campo('medio')} yaSalio={yaSalio} />}
        {paga !== null && paga !== 'todo' && (
          <CampoFecha
            porVenir
            desde={f.datos.fecha}
            label="Vence el"
            description={resto > 0 && `Quedan ${formatearDinero(resto)} a pagar.`}
            {...f.campo('vence')}
          />
        )}
      </Columnas>
    </>
  );
}
