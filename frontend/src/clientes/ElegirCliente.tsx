/*
 * Searches customers by what is typed and offers the matches as options, followed by up to two
 * extra ones: adding the typed name as a customer, or handing it over as plain text. Choosing a
 * match and adding a customer both end in `elegir`, which clears the search before telling the
 * parent. The parent owns the choice and hands it back in `valor`.
 */
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { nombrePersona } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Elegir, type Opcion, type PropsDelCampo, useHallados } from '@/nucleo/componentes/Elegir.tsx';
import { seLlama, senasDe } from './datos.ts';
import { decirSaldo } from './saldo.ts';

interface Props extends PropsDelCampo {
  valor: { nombre: string } | null;
  alCambiar(cliente: Cliente | null): void;
  /** Offers to add whoever isn't there yet, by the name alone. */
  conAlta?: boolean;
  /** Takes whoever is no customer by the name alone. */
  alAnotar?(nombre: string): void;
}

export function ElegirCliente({ valor, alCambiar, conAlta, alAnotar, ...campo }: Props) {
  const { q, hallados = [], vaciar, busqueda } = useHallados<Cliente[]>('/clientes');
  const elegir = (cliente: Cliente) => {
    vaciar();
    alCambiar(cliente);
  };
  const agregar = useAccion((api) => api.post<Cliente>('/clientes', { nombre: q }), {
    aviso: ({ nombre }) => `Agregaste a ${nombre} a tus clientes`,
    deshacer: true,
    alTerminar: elegir,
    // Undoing takes away the customer just chosen, so the choice goes too.
    alDeshacer: () => alCambiar(null),
  });

  // Shows 20 matches at most, while the check for a known name below goes over all of them.
  const opciones: Opcion[] = hallados.slice(0, 20).map((cliente) => ({
    clave: String(cliente.id),
    titulo: cliente.nombre,
    detalle: senasDe(cliente),
    parecida: cliente.parecido,
    cifra: cliente.saldoCentavos > 0 && decirSaldo(cliente.saldoCentavos),
    elegir: () => elegir(cliente),
  }));
  // Two letters in a row are needed, so a phone or document number doesn't become a name. A match
  // that `seLlama(q)` accepts also withholds the offer.
  if (conAlta && /\p{L}{2}/u.test(q) && !hallados.map((c) => c.nombre).some(seLlama(q))) {
    opciones.push({
      clave: 'nuevo',
      titulo: `Agregar a ${nombrePersona(q)}`,
      detalle: 'Cliente nuevo',
      nueva: 'alta',
      elegir: agregar.hacer,
    });
  }
  // A match doesn't hold this one back, unlike the option above.
  if (alAnotar && /\p{L}{2}/u.test(q)) {
    opciones.push({
      clave: 'nombre',
      titulo: `Anotar a ${nombrePersona(q)}`,
      detalle: 'Sólo su nombre: no es cliente',
      nueva: 'otra',
      elegir() {
        // `q` is a constant of this render, so clearing the search first doesn't lose the name.
        vaciar();
        alAnotar(nombrePersona(q));
      },
    });
  }
  return (
    <Elegir
      label="Cliente"
      placeholder="Nombre, teléfono o documento"
      opciones={opciones}
      consejo="Probá sólo con el apellido, o con su teléfono."
      {...busqueda}
      elegido={valor?.nombre}
      alQuitar={() => alCambiar(null)}
      {...campo}
    />
  );
}
