/*
 * Opens a vehicle's page from its QR code: takes an id and a key from the address, requests the
 * record by its id and opens it here with the key. Failures end in a card whose advice fits the
 * cause.
 */
import { CALCO_ETIQUETA_CIFRAR, calcoAad, type DatosCalco } from '#shared/calco.ts';
import { mostrar } from '../comun/arranque.tsx';
import { Cartel } from '../comun/piezas.tsx';
import { abrir, leerClave } from '../comun/sello.ts';
import { llamar, Negativa, SinSenal } from '../comun/servicio.ts';
import { Vehiculo } from './Vehiculo.tsx';

// The key stays in the address: that is all that the vehicle's owner has to come back by.
void mostrar(
  async () => {
    // Browsers don't send what follows the # to the server, so the key stays out of the page's
    // request.
    const partes = new URLSearchParams(location.hash.slice(1));
    const [id, clave] = [partes.get('c') ?? '', await leerClave(partes.get('k'))];
    const malLeido = (
      <Cartel titulo="El código no se leyó bien">
        <p>Escaneá de nuevo el código QR del calco.</p>
      </Cartel>
    );
    // Checked before any request, since the id becomes part of its path.
    if (!clave || !/^[0-9a-f]{32}$/.test(id)) return malLeido;
    try {
      const datos = await abrir<DatosCalco>(
        clave,
        CALCO_ETIQUETA_CIFRAR,
        calcoAad(id),
        await llamar(`/calcos/${id}`, 30),
      );
      return <Vehiculo {...datos} />;
    } catch (error) {
      if (error instanceof Negativa) {
        return (
          <Cartel titulo="Este calco no tiene datos">
            <p>
              Si te lo pusieron recién, probá de nuevo en un rato. Si no, se dio de baja: pedí uno nuevo en el
              taller.
            </p>
          </Cartel>
        );
      }
      // Whatever is neither a refusal nor a lost signal, such as data that the key doesn't open,
      // is put down to a misread code.
      if (!(error instanceof SinSenal)) return malLeido;
      return (
        <Cartel titulo="No hay señal">
          <p>Para ver los datos del vehículo hace falta internet.</p>
          <button type="button" className="principal" onClick={() => location.reload()}>
            Probar de nuevo
          </button>
        </Cartel>
      );
    }
  },
  <Cartel titulo="Buscando tu vehículo…" />,
);
