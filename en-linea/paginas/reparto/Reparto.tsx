/*
 * Shows the driver the sheets in the catalogue and opens their stops; the place read from useLugar
 * chooses between the list, one stop, its shop form and its report form. The components keep no
 * state of their own: how a stop stands is worked out on each render from the catalogue's copy and
 * the messages entered on this phone. useAvance does that merge for the list and the single stop
 * alike, so the two agree.
 */
import { RESULTADOS_PARADA } from '#shared/distribuidora.ts';
import {
  formatearDia,
  formatearDinero,
  formatearImporte,
  formatearNumero,
  formatearPrecio,
  juntar,
} from '#shared/formato.ts';
import {
  type CatalogoChofer,
  type HojaDeCatalogo,
  type ParadaDeCatalogo,
  PREFIJO_FOTO,
} from '#shared/preventa.ts';
import { sumarPor } from '#shared/tablas.ts';
import { Anotado } from '../comun/Anotado.tsx';
import { deberiaFigurar, NO_FIGURA, type Situacion, situacionDe } from '../comun/envios.ts';
import { Local } from '../comun/Local.tsx';
import { ir, useLugar } from '../comun/navegacion.ts';
import { Pantalla, YaNoEsta } from '../comun/Pantalla.tsx';
import { Bloque, Dato, Insignia, Llamar, Nota, Vacio } from '../comun/piezas.tsx';
import { useEnviosDelComercio, useTelefono } from '../comun/useTelefono.ts';
import { Informar } from './Informar.tsx';
import { cobrado, conSuCuenta, ultimoInforme } from './informe.ts';

export function Reparto({ comercio, persona, hojas = [], motivos = [] }: CatalogoChofer) {
  const { vista, de } = useLugar();
  const envios = useEnviosDelComercio();
  // The order of these checks matters: the list of messages needs no stop, and without de there is
  // none to look up, so both are dealt with before the search below.
  if (vista === 'envios') return <Anotado />;
  if (de === undefined) {
    return (
      <Pantalla primera titulo={comercio || 'Reparto'} subtitulo={persona}>
        {hojas.length === 0 && (
          <Vacio>
            No tenés ninguna hoja de ruta en la calle. Aparece sola cuando en el comercio le dan salida.
          </Vacio>
        )}
        {hojas.map((hoja) => (
          <Hoja key={hoja.id} {...hoja} />
        ))}
      </Pantalla>
    );
  }
  // de is the id of a stop, not of a sheet, so the sheet is found through its stops. A stop that
  // is no longer in the catalogue ends in YaNoEsta.
  const hoja = hojas.find(({ paradas }) => paradas.some(({ id }) => id === de));
  const cargada = hoja?.paradas.find(({ id }) => id === de);
  if (!hoja || !cargada) return <YaNoEsta que="Esa parada" />;
  // From here on deuda also counts the customer's other stops. With 3000 owed on the first, 10000
  // delivered there and 12000 paid, a second stop whose own deuda is 0 shows 1000.
  const parada = conSuCuenta(cargada, hoja, envios);
  if (vista === 'local') return <Local clienteId={parada.clienteId} nombre={parada.cliente} />;
  // A settled stop takes no more reports, so a request to report on it falls through to the plain
  // view.
  if (vista === 'informar' && !parada.rendida)
    return <Informar hoja={hoja} parada={parada} motivos={motivos} />;
  return <Parada hoja={hoja} parada={parada} />;
}

function Hoja(hoja: HojaDeCatalogo) {
  const { numero, fecha, vehiculo, paradas } = hoja;
  // One call of the hook serves the whole sheet. The function that it returns calls no hooks, so
  // it may run inside the map.
  const avanceDe = useAvance(hoja);
  // Worked out once for each stop, since the count, the sum and the badges all read it. A stop
  // without an outcome has no avance, isn't counted as done and adds 0 to the sum.
  const filas = paradas.map((parada) => ({ parada, avance: avanceDe(parada) }));
  const hechas = filas.filter(({ avance }) => avance).length;
  return (
    <section className="pila" aria-label={`Hoja N.º ${numero}`}>
      <Dato
        que={<h2>Hoja N.º {numero}</h2>}
        detalle={juntar(
          formatearDia(fecha),
          vehiculo,
          `${hechas}\u00a0de\u00a0${paradas.length}\u00a0hechas`,
        )}
      >
        <small>Anotaste</small>
        {formatearPrecio(sumarPor(filas, ({ avance }) => avance?.anotado ?? 0))}
      </Dato>
      <ul className="lista">
        {filas.map(({ parada, avance }, i) => (
          <li key={parada.id} className="toca">
            <button type="button" onClick={() => ir('parada', parada.id)}>
              <Dato
                que={
                  <b>
                    {i + 1}. {parada.cliente}
                  </b>
                }
                detalle={juntar(parada.d, parada.z)}
              >
                {formatearPrecio(parada.total)}
              </Dato>
              {avance && <Insignia {...avance} />}
            </button>
          </li>
        ))}
      </ul>
    </section>
  );
}

function Parada({ hoja, parada }: { hoja: HojaDeCatalogo; parada: ParadaDeCatalogo }) {
  const { id, clienteId, cliente, cod, d, z, t, total, deuda, items, ubic, foto, notas, rendida } = parada;
  const avance = useAvance(hoja)(parada);
  // Exact coordinates go before the address; with neither, the map link isn't drawn.
  const destino = ubic ? `${ubic.lat},${ubic.lng}` : d;
  const anotar = !rendida && (
    <button type="button" className="principal" onClick={() => ir('informar', id)}>
      {avance ? 'Corregir lo anotado' : 'Anotar la entrega'}
    </button>
  );
  // To be square with 10000 to pay and 3000 owed takes 13000. A credit larger than the order would
  // make that sum negative, so it is held at 0. The photo is drawn just when it begins with
  // PREFIJO_FOTO.
  return (
    <Pantalla titulo={cliente} subtitulo={juntar(cod && `Cliente ${cod}`, z)} pie={anotar}>
      {avance && <Nota tono={avance.tono}>{juntar(avance.texto, decirCobro(avance))}</Nota>}
      {notas && <Nota tono="neutro">{notas}</Nota>}
      <Bloque titulo={d || 'Sin dirección'}>
        {foto?.startsWith(PREFIJO_FOTO) && <img src={foto} alt="El frente del local" />}
        <div className="fila">
          {destino && (
            <a
              className="boton"
              target="_blank"
              rel="noreferrer"
              href={`https://www.google.com/maps/search/?api=1&query=${encodeURIComponent(destino)}`}
            >
              Cómo llegar
            </a>
          )}
          <Llamar telefono={t} />
        </div>
      </Bloque>
      <Bloque titulo={rendida ? 'El pedido' : 'A cobrar'}>
        <p className="total">{formatearDinero(total)}</p>
        {deuda !== 0 && !rendida && (
          <>
            <Dato que={deuda > 0 ? 'Debía de antes' : 'Tenía a favor'}>{formatearImporte(deuda)}</Dato>
            <Dato que="Para quedar al día">{formatearDinero(Math.max(total + deuda, 0))}</Dato>
          </>
        )}
      </Bloque>
      <Bloque titulo="Para bajar">
        {items.map(({ id, n, c, p }) => (
          <Dato key={id} que={n} detalle={`A ${formatearPrecio(p)}`}>
            × {formatearNumero(c)}
          </Dato>
        ))}
      </Bloque>
      {clienteId && (
        <button type="button" onClick={() => ir('local', id)}>
          {foto && ubic ? 'Cambiar la foto o la ubicación' : 'Cargar la foto y la ubicación'}
        </button>
      )}
    </Pantalla>
  );
}

/** Told apart at a glance, also while all of them wait for a signal. */
const MARCAS = { entregado: '✓', parcial: '½', no_entregado: '✕' } as const;

interface Avance extends Situacion {
  /** By the office's word, and by the driver's. */
  cobrado: number;
  /**
   * Falls back to the settled amount when no report is known, so the lack of one doesn't read as a
   * difference.
   */
  anotado: number;
}

/**
 * Names both amounts when they differ: 12000 entered and 0 settled read "Cobraste $ 120,00 y se
 * rindieron $ 0,00". Equal amounts are named once, and two zeros give false instead of a text.
 */
function decirCobro({ cobrado, anotado }: Avance) {
  if (cobrado !== anotado)
    return `Cobraste ${formatearDinero(anotado)} y se rindieron ${formatearDinero(cobrado)}`;
  return cobrado > 0 && `Cobraste ${formatearDinero(cobrado)}`;
}

/** How a stop stands: by the office's word, else by the last that was entered here, else by the shop's copy of it. */
function useAvance(hoja: HojaDeCatalogo) {
  const { vinculoId, datos, subido } = useTelefono();
  const envios = useEnviosDelComercio();
  return ({ id, rendida, informe, ...parada }: ParadaDeCatalogo): Avance | undefined => {
    const propio = ultimoInforme(envios, hoja, id);
    const anotado = propio ? cobrado(propio.cobros) : informe?.cobrado;
    // While the stop isn't settled, ?? moves on to what was entered. Once it is, the office's
    // amount wins even when it is 0, which || would have skipped.
    const rendido = (rendida && parada.cobrado) ?? anotado ?? 0;
    const resultado = rendida ?? propio?.resultado ?? informe?.resultado;
    // No source knows an outcome, which callers take as a stop still to be done.
    if (!resultado) return undefined;
    let situacion: Situacion = { texto: rendida ? 'Rendida' : 'Llegó al comercio', tono: 'bien' };
    // An own report that isn't settled yet shows how its sending stands. NO_FIGURA takes over when
    // the catalogue carries no informe although deberiaFigurar expects one.
    if (propio && !rendida) {
      const falta = !informe && deberiaFigurar(propio.envio, datos?.generado ?? '', subido);
      situacion = falta ? NO_FIGURA : situacionDe(propio.envio, vinculoId);
    }
    // Either a different outcome or a different amount is enough. This comes last because it must
    // replace the plain "Rendida", and it needs an own report to compare with.
    if (propio && rendida && (propio.resultado !== rendida || anotado !== rendido)) {
      situacion = { texto: 'Rendida distinta de lo que anotaste', tono: 'espera' };
    }
    // A failed delivery turns a good tone neutral, but a tone that already asks for attention
    // stays.
    return {
      tono: resultado === 'no_entregado' && situacion.tono === 'bien' ? 'neutro' : situacion.tono,
      texto: juntar(`${MARCAS[resultado]} ${RESULTADOS_PARADA[resultado].nombre}`, situacion.texto),
      cobrado: rendido,
      anotado: anotado ?? rendido,
    };
  };
}
