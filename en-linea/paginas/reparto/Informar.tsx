/*
 * Draws the form in which a driver enters what happened at one stop. A single draft, held by
 * useBorrador and started from the last report entered here, is the shared state: the sections get
 * it together with cambiar and send back partial changes. The chosen outcome decides which
 * sections show, and amounts such as what is still owed are worked out from the draft on each
 * render. Guardar passes the draft to armarInforme, whose answer, a message or the text of a
 * problem, goes on to mandar.
 */
import { MEDIOS_REPARTO, NOMBRE_TIPO_CHEQUE, RESULTADOS_PARADA } from '#shared/distribuidora.ts';
import { dentroDe, formatearDinero, formatearNumero } from '#shared/formato.ts';
import {
  type CobroDelChofer,
  type HojaDeCatalogo,
  PARADA_COBROS_MAX,
  type ParadaDeCatalogo,
} from '#shared/preventa.ts';
import { UNIDADES } from '#shared/productos.ts';
import { NOMBRE_MEDIO } from '#shared/ventas.ts';
import { useBorrador } from '../comun/borrador.ts';
import { Campo, Cantidad, Desplegable, Importe } from '../comun/campos.tsx';
import { volverAlInicio } from '../comun/navegacion.ts';
import { Pantalla } from '../comun/Pantalla.tsx';
import { Bloque, Dato, Opciones } from '../comun/piezas.tsx';
import { useEnviosDelComercio } from '../comun/useTelefono.ts';
import {
  armarInforme,
  type Borrador,
  borradorDe,
  cobrado,
  type Motivos,
  ultimoInforme,
  valorEntregado,
} from './informe.ts';

/**
 * The const assertions keep each entry a pair of a literal outcome and its label, so elegir gets a
 * typed outcome rather than a plain string.
 */
const RESULTADOS = (['entregado', 'parcial', 'no_entregado'] as const).map(
  (cual) => [cual, RESULTADOS_PARADA[cual].nombre] as const,
);
/**
 * Stands ahead of the reasons so that a list can show that none is picked yet. While the shop has
 * reasons to offer, armarInforme turns down a draft that lacks a needed one.
 */
const SIN_ELEGIR = { id: '', n: 'Elegí…' };

export function Informar({
  hoja,
  parada,
  motivos,
}: {
  hoja: HojaDeCatalogo;
  parada: ParadaDeCatalogo;
  motivos: Motivos;
}) {
  // Undefined for a first report. For a correction, its creado goes to armarInforme below, which
  // dates the new message after it.
  const anterior = ultimoInforme(useEnviosDelComercio(), hoja, parada.id);
  // Sheet and stop both go into the key, which keeps the drafts of two stops apart.
  const { borrador, cambiar, mandar, problema } = useBorrador(
    `parada:${hoja.id}:${parada.id}`,
    borradorDe(anterior),
  );
  const { resultado, motivo, notas } = borrador;
  const guardar = () =>
    mandar(armarInforme(hoja.id, parada, motivos, borrador, anterior?.creado), volverAlInicio);
  const partes = { parada, borrador, cambiar };
  return (
    <Pantalla
      titulo="Anotar la entrega"
      subtitulo={parada.cliente}
      problema={problema}
      pie={
        <button type="button" className="principal" onClick={guardar}>
          Guardar
        </button>
      }
    >
      <Opciones
        etiqueta="Qué pasó"
        opciones={RESULTADOS}
        elegidas={[resultado]}
        elegir={(resultado) => cambiar({ resultado })}
      />
      {resultado === 'parcial' && <Devoluciones {...partes} motivos={motivos} />}
      {resultado === 'no_entregado' && (
        // All of it comes back whole, so only the reasons that put goods back in stock apply.
        <Desplegable
          etiqueta="Por qué"
          opciones={[SIN_ELEGIR, ...motivos.filter(({ stock }) => stock)]}
          valor={motivo}
          cambiar={(motivo) => cambiar({ motivo })}
        />
      )}
      {resultado && (
        <>
          <Cobros {...partes} />
          <Campo etiqueta="Notas" maxLength={200} valor={notas} cambiar={(notas) => cambiar({ notas })} />
        </>
      )}
    </Pantalla>
  );
}

interface Partes {
  parada: ParadaDeCatalogo;
  borrador: Borrador;
  cambiar(cambios: Partial<Borrador>): void;
}

/**
 * Draws a row for each item of the stop, while vuelven holds entries just for the items that were
 * touched. An untouched row works from a zero entry, which joins the draft with its first change.
 */
function Devoluciones({ parada, borrador: { vuelven }, cambiar, motivos }: Partes & { motivos: Motivos }) {
  return (
    <Bloque titulo="Qué vuelve">
      {parada.items.map(({ id, n, c, u }) => {
        const vuelve = vuelven.find(({ itemId }) => itemId === id) ?? { itemId: id, cantidad: 0, motivo: '' };
        // The filter goes by identity: the entry found above is dropped and its changed copy goes
        // to the end, so an item doesn't get a second entry. The rows don't jump, as they follow
        // parada.items.
        const poner = (cambios: Partial<typeof vuelve>) =>
          cambiar({ vuelven: [...vuelven.filter((otro) => otro !== vuelve), { ...vuelve, ...cambios }] });
        // A count brought back to 0 hides the reason but leaves the entry in the draft;
        // armarInforme drops such entries before it asks for reasons.
        return (
          <fieldset key={id} className="pila" aria-label={n}>
            <div className="renglon">
              <Dato que={n} detalle={`Llevás ${formatearNumero(c)}`} />
              <Cantidad
                etiqueta={n}
                valor={vuelve.cantidad}
                cambiar={(cantidad) => poner({ cantidad })}
                decimales={u ? UNIDADES[u].decimales : 3}
                maximo={c}
              />
            </div>
            {vuelve.cantidad > 0 && (
              <Desplegable
                etiqueta="Por qué vuelve"
                opciones={[SIN_ELEGIR, ...motivos]}
                valor={vuelve.motivo}
                cambiar={(motivo) => poner({ motivo })}
              />
            )}
          </fieldset>
        );
      })}
    </Bloque>
  );
}

function Cobros({ parada, borrador, cambiar }: Partes) {
  const { cobros } = borrador;
  const entregado = valorEntregado(parada, borrador);
  // In centavos: 8000 delivered, no earlier debt and payments of 2050 and 5950 leave 0. Below zero
  // the customer is in credit, and the last row changes its label and shows the amount without the
  // sign.
  const resta = entregado + parada.deuda - cobrado(cobros);

  function agregar(medio: CobroDelChofer['medio']) {
    // Built on each call, yet it joins the payment just for a cheque: otherwise the spread below
    // gets false, which adds nothing.
    const cheque = {
      tipo: 'fisico',
      banco: '',
      numero: '',
      pago: dentroDe(0),
      librador: '',
      cuit: null,
    } as const;
    // The new clave is one above the highest listed, so it can't clash with a payment still there;
    // the 0 covers an empty list, which gives 1. The amount starts at what this delivery still
    // lacks: with 8000 delivered and 2050 entered, 5950. A credit of 3000 on a delivery of 10000
    // lowers it to 7000, while an earlier debt doesn't raise it.
    const cobro = {
      clave: Math.max(0, ...cobros.map(({ clave }) => clave)) + 1,
      medio,
      // This delivery, or less when they had some in their favour.
      importeCentavos: Math.max(Math.min(entregado - cobrado(cobros), resta), 0),
      ...(medio === 'cheque' && { cheque }),
    };
    cambiar({ cobros: [...cobros, cobro] });
  }

  return (
    <Bloque titulo="Qué cobraste">
      <Dato que="Esta entrega">{formatearDinero(entregado)}</Dato>
      {cobros.map((cobro) => {
        // Swaps the payment in place, so the cards keep their order, and the copy keeps its clave,
        // so React keeps the same card and the focus in it.
        const poner = (cambios: Partial<CobroDelChofer>) =>
          cambiar({ cobros: cobros.map((uno) => (uno === cobro ? { ...uno, ...cambios } : uno)) });
        const nombre = NOMBRE_MEDIO[cobro.medio];
        return (
          <fieldset key={cobro.clave} className="tarjeta pila" aria-label={nombre}>
            <div className="renglon">
              <b>{nombre}</b>
              <button
                type="button"
                className="peligro"
                onClick={() => cambiar({ cobros: cobros.filter((uno) => uno !== cobro) })}
              >
                Sacar
              </button>
            </div>
            <Importe
              etiqueta="Importe"
              valor={cobro.importeCentavos}
              cambiar={(importeCentavos) => poner({ importeCentavos })}
            />
            {cobro.cheque && <DatosDelCheque cheque={cobro.cheque} cambiar={(cheque) => poner({ cheque })} />}
          </fieldset>
        );
      })}
      {cobros.length < PARADA_COBROS_MAX && (
        <div className="opciones">
          {MEDIOS_REPARTO.map((medio) => (
            <button key={medio} type="button" onClick={() => agregar(medio)}>
              {NOMBRE_MEDIO[medio]}
            </button>
          ))}
        </div>
      )}
      <Dato
        que={resta < 0 ? 'Le queda a favor' : 'Queda debiendo'}
        detalle={parada.deuda !== 0 && 'Con su saldo de antes'}
      >
        {formatearDinero(Math.abs(resta))}
      </Dato>
    </Bloque>
  );
}

type Cheque = NonNullable<CobroDelChofer['cheque']>;

/**
 * Holds no state: each edit sends a whole new cheque up to Cobros, which writes it into its
 * payment.
 */
function DatosDelCheque({ cheque, cambiar }: { cheque: Cheque; cambiar(cheque: Cheque): void }) {
  // Ties one text field of the cheque to its input. tipo is left out because buttons pick it, and
  // a null cuit becomes text, which a controlled input needs.
  const campo = (cual: Exclude<keyof Cheque, 'tipo'>) => ({
    valor: cheque[cual] ?? '',
    cambiar: (valor: string) => cambiar({ ...cheque, [cual]: valor }),
  });
  const tipos = (['fisico', 'echeq'] as const).map((tipo) => [tipo, NOMBRE_TIPO_CHEQUE[tipo]] as const);
  return (
    <>
      <Opciones
        etiqueta="Tipo de cheque"
        opciones={tipos}
        elegidas={[cheque.tipo]}
        elegir={(tipo) => cambiar({ ...cheque, tipo })}
      />
      <div className="fila">
        <Campo etiqueta="Banco" maxLength={60} {...campo('banco')} />
        <Campo etiqueta="Número" inputMode="numeric" maxLength={30} {...campo('numero')} />
      </div>
      <Campo etiqueta="Fecha de cobro" type="date" {...campo('pago')} />
      <Campo etiqueta="Quién lo firma" maxLength={80} {...campo('librador')} />
      <Campo etiqueta="Su CUIT (si figura)" inputMode="numeric" maxLength={13} {...campo('cuit')} />
    </>
  );
}
