import type { Unidad } from '#servidor/lib/rodados/unidades/ficha.ts';
import { juntar } from '#shared/formato.ts';
import {
  estaLibre,
  formatearDominio,
  formatearMoneda,
  NOMBRE_ESTADO_UNIDAD,
  nombreUnidad,
} from '#shared/rodados.ts';
import { Elegir, useHallados } from '@/nucleo/componentes/Elegir.tsx';

/** Among those that can be reserved. */
export function ElegirUnidad({
  valor,
  alCambiar,
}: {
  valor: Unidad | null;
  alCambiar(unidad: Unidad | null): void;
}) {
  const { hallados = [], vaciar, busqueda } = useHallados<Unidad[]>('/unidades');
  const libres = hallados.filter((u) => estaLibre(u.estado)).slice(0, 20);
  return (
    <Elegir
      label="Unidad"
      required
      placeholder="Marca, modelo o dominio"
      opciones={libres.map((u) => ({
        clave: String(u.id),
        titulo: nombreUnidad(u),
        detalle: juntar(formatearDominio(u.dominio), u.color, NOMBRE_ESTADO_UNIDAD[u.estado]),
        cifra: u.precioCentavos > 0 && formatearMoneda(u.precioCentavos, u.moneda),
        elegir() {
          vaciar();
          alCambiar(u);
        },
      }))}
      consejo="Acá están las que se pueden reservar. Si es nueva, cargala antes en Unidades."
      {...busqueda}
      elegido={valor ? juntar(nombreUnidad(valor), formatearDominio(valor.dominio)) : undefined}
      alQuitar={() => alCambiar(null)}
    />
  );
}
