/*
 * Shows on a phone the latest summary that the shop's PC has sent, with its age at the top. Each
 * block of figures is drawn only if the summary contains it, and a notice about permissions takes
 * their place when none is there. The age decides the colour of the status button and whether a
 * warning about the PC appears, while a missing signal changes only the button.
 */
import { CELULAR_MINUTOS, CELULAR_MINUTOS_SIN_CAMBIOS, type ResumenCelular } from '#shared/celular.ts';
import { cuando, dentroDe, enMayuscula, fechaLarga, fechaLocalISO, juntar } from '#shared/formato.ts';
import { Nota, Vacio } from '../comun/piezas.tsx';
import { useTelefono } from '../comun/useTelefono.ts';
import { Cajas, Fiado, Hoy, MasVendidos, Reponer, Semana, Vendedores } from './bloques.tsx';

/** A PC that is on sends at least this often. */
const MINUTOS_AL_DIA = CELULAR_MINUTOS_SIN_CAMBIOS + 2 * CELULAR_MINUTOS;

export function Resumen({ comercio, persona, generado, ...bloques }: ResumenCelular) {
  const { telefono, sinSenal } = useTelefono();
  const { hoy, masVendidos, vendedores, semana, caja, reponer, fiado } = bloques;
  const hecho = new Date(generado);
  // If the phone's clock is behind the PC's, the difference is negative and is taken as 0. The age
  // is worked out on render, so it does not advance while the page stays unrendered.
  const minutos = Math.max(0, Math.floor((Date.now() - hecho.getTime()) / 60_000));
  const viejo = minutos > MINUTOS_AL_DIA;
  // With the PC off since last night, its "today" is another day.
  const dia = fechaLocalISO(hecho) === dentroDe(0) ? 'Hoy' : enMayuscula(fechaLarga.format(hecho));
  return (
    <div className="pantalla">
      <header>
        <div className="barra">
          <div>
            <h1>{comercio || 'Mi comercio'}</h1>
            <p>{persona}</p>
          </div>
          <button type="button" onClick={() => telefono.salir()}>
            Salir
          </button>
        </div>
        <button
          type="button"
          className={`estado ${viejo || sinSenal ? 'espera' : 'bien'}`}
          onClick={() => telefono.sincronizar()}
        >
          <b aria-live="polite">{juntar(`Datos de ${antiguedad(minutos)}`, sinSenal && 'Sin señal')}</b>
          <span>Actualizar</span>
        </button>
      </header>
      <main className="pila">
        {viejo && (
          <Nota tono="espera">
            Último envío: {cuando(generado).toLowerCase()}. La PC del comercio está apagada o sin internet.
          </Nota>
        )}
        {hoy && <Hoy dia={dia} {...hoy} />}
        {caja && <Cajas {...caja} />}
        {masVendidos && <MasVendidos dia={dia} periodos={masVendidos} />}
        {vendedores && <Vendedores dia={dia} periodos={vendedores} />}
        {reponer && <Reponer {...reponer} />}
        {fiado && <Fiado {...fiado} />}
        {semana && <Semana {...semana} />}
        {![hoy, masVendidos, vendedores, semana, caja, reponer, fiado].some(Boolean) && (
          <Vacio>Con tus permisos no hay nada para ver acá. El dueño los cambia en Usuarios.</Vacio>
        )}
      </main>
    </div>
  );
}

function antiguedad(minutos: number): string {
  // Hours start at 120 minutes and days at 48 hours, so the number is at least 2 and the plural
  // fits. Fractions are dropped: 119 stays in minutes, 179 gives 2 horas, 2879 gives 47 horas and
  // 2880 gives 2 días.
  if (minutos < 1) return 'recién';
  if (minutos < 120) return `hace ${minutos} min`;
  return minutos < 48 * 60
    ? `hace ${Math.floor(minutos / 60)} horas`
    : `hace ${Math.floor(minutos / (24 * 60))} días`;
}
