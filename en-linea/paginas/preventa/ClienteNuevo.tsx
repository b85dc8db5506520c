/*
 * Takes down a new customer on the phone and queues it as a message to the shop. The fields write
 * into a draft held by useBorrador, `armar` checks and tidies that draft, and `mandar` receives
 * either the problem as a string or the finished message. The draft's `ref` travels inside the
 * message and becomes the customer's `clave` in clientesDe, which is how the next screen finds
 * them before the shop has given an id.
 */
import { CONSUMIDOR_FINAL, DOC, problemaDocumento } from '#shared/arca.ts';
import { normalizarEspacios, soloDigitos } from '#shared/formato.ts';
import { type ClienteDelCelular, DIAS_DE_VISITA } from '#shared/preventa.ts';
import { Descartar } from '../comun/Anotado.tsx';
import { useBorrador } from '../comun/borrador.ts';
import { Campo, Desplegable } from '../comun/campos.tsx';
import { type DelLocal, FotoYUbicacion } from '../comun/Local.tsx';
import { pasarA } from '../comun/navegacion.ts';
import { Pantalla } from '../comun/Pantalla.tsx';
import { Opciones } from '../comun/piezas.tsx';
import type { Catalogo } from './catalogo.ts';

interface Borrador extends DelLocal {
  nombre: string;
  direccion: string;
  telefono: string;
  documento: string;
  condicionIva: number;
  /**
   * Positions in DIAS_DE_VISITA counted from 1, matched against getDay() in the customer list.
   * They are sorted as text, which keeps the right order for single digits.
   */
  dias: number[];
}

const VACIO: Borrador = {
  nombre: '',
  direccion: '',
  telefono: '',
  documento: '',
  condicionIva: CONSUMIDOR_FINAL,
  dias: [],
};

export function ClienteNuevo({ catalogo }: { catalogo: Catalogo }) {
  const { borrador, cambiar, descartar, mandar, problema } = useBorrador('cliente', VACIO);
  const { ref, nombre, direccion, telefono, documento, condicionIva, dias } = borrador;

  // Returns a string when something stops the message, otherwise the message with the title and
  // lines that describe it.
  function armar() {
    // The whole draft is spread in first, so `ref`, photo and location go along; only name and
    // document are replaced by their tidied forms.
    const cliente: ClienteDelCelular = {
      ...borrador,
      nombre: normalizarEspacios(nombre),
      documento: soloDigitos(documento),
    };
    if (!cliente.nombre) return 'Escribí el nombre del cliente.';
    // Any condition but final consumer calls for a CUIT. A final consumer's number is judged by
    // its digits: "12.345.678" has 8 and is checked as a DNI, while 11 digits are checked as a
    // CUIT.
    const esCuit = condicionIva !== CONSUMIDOR_FINAL || soloDigitos(documento).length > 8;
    // A final consumer may leave the document blank: the left side is then '', nothing is checked
    // and the message goes on. Under any other condition a blank one is still checked as a CUIT.
    const malDocumento =
      (esCuit || documento.trim()) && problemaDocumento(esCuit ? DOC.cuit : DOC.dni, documento);
    return (
      malDocumento || {
        mensaje: { cliente },
        titulo: `Cliente nuevo: ${cliente.nombre}`,
        renglones: [direccion, telefono, documento].filter(Boolean),
      }
    );
  }

  // Replaces this screen with the new customer's, looked up by `ref`.
  const guardar = (
    <button type="button" className="principal" onClick={() => mandar(armar(), () => pasarA('cliente', ref))}>
      Guardar el cliente
    </button>
  );
  return (
    <Pantalla titulo="Cliente nuevo" pie={guardar} problema={problema}>
      <Campo etiqueta="Nombre" maxLength={80} valor={nombre} cambiar={(nombre) => cambiar({ nombre })} />
      <Campo
        etiqueta="Dirección"
        maxLength={120}
        valor={direccion}
        cambiar={(direccion) => cambiar({ direccion })}
      />
      <div className="fila">
        <Campo
          etiqueta="Teléfono"
          type="tel"
          maxLength={30}
          valor={telefono}
          cambiar={(telefono) => cambiar({ telefono })}
        />
        <Campo
          etiqueta="CUIT o DNI"
          inputMode="numeric"
          maxLength={13}
          valor={documento}
          cambiar={(documento) => cambiar({ documento })}
        />
      </div>
      {catalogo.iva.length > 0 && (
        <Desplegable
          etiqueta="Condición frente al IVA"
          opciones={catalogo.iva}
          valor={String(condicionIva)}
          cambiar={(id) => cambiar({ condicionIva: Number(id) })}
        />
      )}
      <b>Días de visita</b>
      <Opciones
        etiqueta="Días de visita"
        opciones={DIAS_DE_VISITA.map((dia, i) => [i + 1, dia] as const)}
        elegidas={dias}
        elegir={(dia) =>
          cambiar({ dias: dias.includes(dia) ? dias.filter((otro) => otro !== dia) : [...dias, dia].sort() })
        }
      />
      <FotoYUbicacion local={borrador} cambiar={cambiar} />
      {(nombre || borrador.foto || borrador.ubicacion) && (
        <Descartar que="Empezar de nuevo" descartar={descartar} />
      )}
    </Pantalla>
  );
}
