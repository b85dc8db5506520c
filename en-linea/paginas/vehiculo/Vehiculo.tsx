/*
 * Draws a vehicle's page from one DatosCalco, without state or requests of its own: the vehicle,
 * what is due next, past visits and how to reach the workshop. Blocks for optional data are left
 * out when it is missing. What is due is held against the current day and the last known
 * kilometres to tell the owner that it is time.
 */
import type { DatosCalco } from '#shared/calco.ts';
import {
  dentroDe,
  formatearDia,
  formatearFecha,
  formatearNumero,
  juntar,
  soloDigitos,
} from '#shared/formato.ts';
import { mostrarPatente } from '#shared/vehiculos.ts';
import { Bloque, Dato, Insignia, Llamar, Vacio } from '../comun/piezas.tsx';

/**
 * Gives null for 0 as well as for null, so a missing reading leaves no "0 km" behind.
 */
const enKm = (km: number | null) => (km ? `${formatearNumero(km)} km` : null);

export function Vehiculo({
  comercio,
  vehiculo,
  km,
  proximo,
  proximoNombre,
  visitas = [],
  generado,
}: DatosCalco) {
  const nombre = [vehiculo.marca, vehiculo.modelo].filter(Boolean).join(' ') || 'Tu vehículo';
  const patente = mostrarPatente(vehiculo.patente);
  // Unlike nombre it includes the plate, so the greeting tells the workshop which vehicle is
  // meant.
  const cual = [vehiculo.marca, vehiculo.modelo, patente].filter(Boolean).join(' ') || 'vehículo';
  const saludo = `Hola, quiero pedir un turno para ${proximoNombre === 'service' ? 'el service de ' : ''}mi ${cual}.`;
  // A due point may have kilometres, a date or both, joined as "A los … km o el …". The article
  // takes its capital just when the date stands alone.
  return (
    <div className="pantalla">
      <header className="barra">
        <h1>{comercio.nombre}</h1>
      </header>
      <main className="pila">
        <Bloque titulo={nombre}>
          {patente && <p className="total">{patente}</p>}
          <p>{juntar(vehiculo.anio, vehiculo.color, enKm(km))}</p>
        </Bloque>
        {proximo && (
          <Bloque titulo={`Próximo ${proximoNombre}`}>
            <b>
              {[
                proximo.km && `A los ${enKm(proximo.km)}`,
                proximo.fecha && `${proximo.km ? 'el' : 'El'} ${formatearDia(proximo.fecha)}`,
              ]
                .filter(Boolean)
                .join(' o ')}
            </b>
            {proximo.detalle && <p>{proximo.detalle}</p>}
            {yaToca(proximo, km) && <Insignia texto="Ya te toca" tono="espera" />}
          </Bloque>
        )}
        <Bloque titulo="Visitas">
          {visitas.length === 0 && <Vacio>Todavía no hay visitas anotadas.</Vacio>}
          {visitas.map(({ fecha, km, trabajos }) => (
            <div key={fecha}>
              <Dato que={<b>{formatearFecha(fecha)}</b>}>{enKm(km)}</Dato>
              <ul className="puntos">
                {trabajos.map((trabajo) => (
                  <li key={trabajo}>{trabajo}</li>
                ))}
              </ul>
            </div>
          ))}
        </Bloque>
        {(comercio.domicilio || comercio.telefono) && (
          <Bloque titulo={comercio.nombre}>
            <p>{juntar(comercio.domicilio, comercio.telefono)}</p>
            <Llamar telefono={comercio.telefono} />
          </Bloque>
        )}
        <Vacio>Datos del {formatearFecha(generado)}.</Vacio>
      </main>
      {comercio.whatsapp && (
        <footer>
          <a
            className="boton principal"
            href={`https://wa.me/${soloDigitos(comercio.whatsapp)}?text=${encodeURIComponent(saludo)}`}
          >
            Pedir un turno por WhatsApp
          </a>
        </footer>
      )}
    </div>
  );
}

/**
 * Either limit is enough, and one that is null doesn't count. Due at 60000 with 60000 driven is
 * already true; with recorridos null the date alone decides. The days are compared as text, so
 * they must be written year first.
 */
function yaToca({ km, fecha }: NonNullable<DatosCalco['proximo']>, recorridos: number | null): boolean {
  return (fecha !== null && fecha <= dentroDe(0)) || (km !== null && recorridos !== null && recorridos >= km);
}
