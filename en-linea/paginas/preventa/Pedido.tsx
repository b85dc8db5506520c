/*
 * Builds an order for one customer and sends it. Both steps are the same component over one draft,
 * so quantities carry over between picking and reviewing, and `revisando` only selects what is
 * drawn. Each change goes through `cambiar` into the draft, and calcularPedido works out lines and
 * total again from it on every render. When sending, `armar` turns those lines into the message,
 * or into the reason why it can't go.
 */
import { cuantos, dentroDe, formatearDia, formatearDinero, formatearPrecio } from '#shared/formato.ts';
import { MENSAJE_RENGLONES_MAX, type MensajePedido } from '#shared/preventa.ts';
import { UNIDADES } from '#shared/productos.ts';
import { Descartar } from '../comun/Anotado.tsx';
import { useBorrador } from '../comun/borrador.ts';
import { Campo, Cantidad } from '../comun/campos.tsx';
import { ir, volver, volverAlInicio } from '../comun/navegacion.ts';
import { Pantalla } from '../comun/Pantalla.tsx';
import { Dato, Nota } from '../comun/piezas.tsx';
import { Articulos } from './Articulos.tsx';
import {
  type BorradorDePedido,
  borradorDe,
  type Catalogo,
  type Cliente,
  calcularPedido,
  decirRenglon,
  type Presentacion,
} from './catalogo.ts';

const CANTIDAD_MAXIMA = 100_000;

/** An order in its two steps: picking from the catalogue, and looking it over. */
export function Pedido({
  catalogo,
  cliente,
  revisando,
}: {
  catalogo: Catalogo;
  cliente: Cliente;
  revisando: boolean;
}) {
  // The key comes from the customer's `clave`, so each customer has a draft of their own, and the
  // customer list can tell that it was begun.
  const { borrador, cambiar, descartar, mandar, problema } = useBorrador<BorradorDePedido>(
    borradorDe(cliente),
    { items: [], notas: '', entrega: '' },
  );
  const { items, notas, entrega } = borrador;
  const { renglones, total, perdidos } = calcularPedido(catalogo, items, cliente.l);
  // Serves twice: its articles stand first in the catalogue, and its lines are what the repeat
  // button copies.
  const ultimo = cliente.ult?.items.map(({ v, c }) => ({ varianteId: v, cantidad: c })) ?? [];

  // The quantity box for one presentation, used in both steps. Loose and pack have different
  // variant ids, so they are separate lines of the order.
  function cantidadDe({ varianteId, nombre, unidad }: Presentacion) {
    const item = items.find((uno) => uno.varianteId === varianteId);
    // A known line is replaced in its place and a new one goes to the end, so rows don't jump
    // while being edited. A quantity of 0 keeps its line.
    const poner = (cantidad: number) =>
      cambiar({
        items: item
          ? items.map((uno) => (uno === item ? { varianteId, cantidad } : uno))
          : [...items, { varianteId, cantidad }],
      });
    return (
      <Cantidad
        etiqueta={nombre}
        valor={item?.cantidad ?? 0}
        cambiar={poner}
        decimales={UNIDADES[unidad].decimales}
        maximo={CANTIDAD_MAXIMA}
      />
    );
  }

  // React needs the same hooks on every render, so any new hook has to go above this early return.
  if (!revisando) {
    const revisar = () => {
      // The review draws a row for each line whatever its quantity, so those left at 0 are taken
      // out before entering it.
      cambiar({ items: items.filter(({ cantidad }) => cantidad > 0) });
      ir('revisar', cliente.clave);
    };
    // The repeat button replaces all the lines, and so it is offered only while none has a
    // quantity.
    const pie = items.some(({ cantidad }) => cantidad > 0) ? (
      <button type="button" className="principal" onClick={revisar}>
        Revisar ({renglones.length}) · {formatearPrecio(total)}
      </button>
    ) : (
      ultimo.length > 0 && (
        <button type="button" onClick={() => cambiar({ items: ultimo })}>
          Repetir el último pedido
        </button>
      )
    );
    return (
      <Pantalla key="elegir" titulo="Pedido" subtitulo={cliente.n} pie={pie}>
        <Articulos
          catalogo={catalogo}
          lista={cliente.l}
          primeros={new Set(ultimo.map(({ varianteId }) => catalogo.porVariante.get(varianteId)))}
          presentar={(una) => (
            <div key={una.varianteId} className="renglon">
              <Dato que={<b>{formatearPrecio(una.precio)}</b>} detalle={una.como} />
              {cantidadDe(una)}
            </div>
          )}
        />
      </Pantalla>
    );
  }

  function armar() {
    if (renglones.length === 0) return 'El pedido está vacío.';
    // Counts the lines that will be sent, without those at 0 or lost from the catalogue.
    if (renglones.length > MENSAJE_RENGLONES_MAX)
      return `Un pedido lleva hasta ${MENSAJE_RENGLONES_MAX} renglones. Partilo en dos.`;
    // Both are year-month-day text, which sorts like the dates themselves. Today is accepted, and
    // a blank date skips the check.
    if (entrega && entrega < dentroDe(0)) return 'El día de entrega ya pasó.';
    // Carries variants and quantities but no prices. A customer the shop has no id for has `id: 0`
    // here, so their data goes in place of it, and esPedidoDe then matches by `ref`.
    const mensaje: MensajePedido = {
      // Its photo went with the customer's own message.
      ...(cliente.nuevo ? { cliente: { ...cliente.nuevo, foto: undefined } } : { clienteId: cliente.id }),
      items: renglones.map(({ varianteId, cantidad }) => ({ varianteId, cantidad })),
      notas: notas.trim() || undefined,
      entrega: entrega || undefined,
    };
    const dicho = [
      ...renglones.map(decirRenglon),
      entrega && `Entrega: ${formatearDia(entrega)}`,
      notas.trim(),
    ];
    // The total the customer was told stays beside the message, so that Pedidos can compare it
    // with the shop's.
    return {
      mensaje,
      titulo: `Pedido de ${cliente.n}`,
      renglones: dicho.filter(Boolean),
      totalCentavos: total,
    };
  }

  // A line that is being retyped passes through 0, and must not vanish under the finger.
  const aLaVista = calcularPedido(
    catalogo,
    items.map((uno) => ({ ...uno, cantidad: 1 })),
    cliente.l,
  ).renglones;
  // With a debt of 80,000, an order of 30,000 and a limit of 100,000 it gives 10,000 and shows the
  // notice, which doesn't stop the sending. No limit gives 0, and money in favour leaves more
  // room.
  const pasa = cliente.tope === null ? 0 : cliente.deuda + total - cliente.tope;
  const pie = (
    <button type="button" className="principal" onClick={() => mandar(armar(), volverAlInicio)}>
      Mandar · {formatearPrecio(total)}
    </button>
  );
  // The two steps have different keys, so React mounts a new Pantalla instead of reusing the
  // other's state. In the rows, a line at 0 is missing from `renglones` and its total is shown as
  // 0.
  return (
    <Pantalla key="revisar" titulo="Revisar el pedido" subtitulo={cliente.n} pie={pie} problema={problema}>
      {pasa > 0 && (
        <Nota tono="espera">
          Pasa su tope por {formatearDinero(pasa)}: en el comercio lo van a tener que autorizar.
        </Nota>
      )}
      {perdidos > 0 && (
        <Nota tono="espera">Sacamos {cuantos(perdidos, 'artículo')} que el catálogo ya no tiene.</Nota>
      )}
      {aLaVista.length > 0 && (
        <ul className="lista">
          {aLaVista.map((una) => (
            <li key={una.varianteId} className="pila">
              <b>{una.nombre}</b>
              <div className="renglon">
                <Dato
                  que={
                    <b>
                      {formatearPrecio(
                        renglones.find(({ varianteId }) => varianteId === una.varianteId)?.total ?? 0,
                      )}
                    </b>
                  }
                  detalle={`A ${formatearPrecio(una.precio)}`}
                />
                {cantidadDe(una)}
              </div>
            </li>
          ))}
        </ul>
      )}
      <Campo
        etiqueta="Entrega (si no es en el próximo reparto)"
        type="date"
        min={dentroDe(0)}
        valor={entrega}
        cambiar={(entrega) => cambiar({ entrega })}
      />
      <Campo etiqueta="Notas" maxLength={300} valor={notas} cambiar={(notas) => cambiar({ notas })} />
      <Descartar
        que="Descartar el pedido"
        descartar={() => {
          // The draft goes first, then both screens of the order are left behind, since picking
          // again would start from an empty one.
          descartar();
          volver(2);
        }}
      />
    </Pantalla>
  );
}
