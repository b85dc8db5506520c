/** Keeps the installed program up to date. No update is installed unless the database was copied in the same run. */
import type { Actualizacion } from '#shared/escritorio.ts';
import { atender, type Propio } from './canales.ts';
import { type ClienteActualizaciones, type EventosActualizacion, plataforma } from './plataforma/index.ts';

const PRIMERA_REVISION = 20_000;
const ENTRE_REVISIONES = 6 * 3_600_000;

let estado: Actualizacion = { estado: 'apagada', revisada: null };
/** There while updates are on. */
let cliente: ClienteActualizaciones | undefined;
let copiar = () => true;
let cambiarDireccion = () => false;
/** The copy is made and the installer on its way: it won't wait for a second one. */
let instalando = false;

export function activarActualizaciones(
  propio: Propio,
  urlServicio: string | null | undefined,
  instalacion: string,
  respaldo: readonly string[] = [],
): void {
  atender('tvl:actualizacion', propio, () => estado);
  atender('tvl:buscarActualizacion', propio, buscar);
  atender('tvl:instalarActualizacion', propio, instalar);

  const elegida = process.env.TVL_ACTUALIZACIONES_URL;
  const base = elegida || urlServicio;
  if (!plataforma.programa.instalado || !plataforma.actualizaciones || !base) return;
  const fuentes = (elegida ? [base] : [base, ...respaldo]).flatMap((d) => fuenteDe(d, instalacion) ?? []);
  if (fuentes.length > 0) encender(plataforma.actualizaciones, fuentes);
}

export function usarCopiaAntesDeActualizar(copia: () => boolean): void {
  copiar = copia;
}

export function antesDeCerrar(): void {
  if (instalando) return;
  if (estado.estado === 'lista') prepararInstalacion();
  // A download may still end while the service stops, too late for its copy.
  else cliente?.instalarAlSalir(false);
}

/** A failed check is tried once more, at once, on the next address; that one then stays in use. */
export async function revisar(reintentoConOtra = false): Promise<void> {
  if (estaDescargada()) return;
  try {
    await cliente?.revisar();
  } catch {
    // The client has reported it as an event.
    if (!reintentoConOtra && cambiarDireccion()) await revisar(true);
  }
}

/** A mistyped address must not keep the shop from opening. */
function fuenteDe(direccion: string, instalacion: string): string | undefined {
  const camino = `/descargas/actualizacion/${instalacion.replaceAll('-', '')}/`;
  if (URL.canParse(camino, direccion)) return new URL(camino, direccion).href;
  console.error('Actualizaciones:', `no se entiende la dirección ${direccion}`);
}

function encender(nuevo: ClienteActualizaciones, fuentes: string[]): void {
  let enUso = 0;
  const apuntar = () => nuevo.apuntarA(fuentes[enUso % fuentes.length] ?? '');
  cambiarDireccion = () => {
    if (fuentes.length < 2) return false;
    enUso++;
    apuntar();
    return true;
  };
  cliente = nuevo;
  apuntar();
  cliente.instalarAlSalir(true);
  cliente.escuchar(EVENTOS);
  estado = { estado: 'buscando', revisada: null };
  setTimeout(() => revisar(), PRIMERA_REVISION);
  setInterval(() => revisar(), ENTRE_REVISIONES);
}

const EVENTOS: EventosActualizacion = {
  buscando: () => (estado = { ...estado, estado: 'buscando' }),
  alDia: () => anotar({ estado: 'al-dia' }),
  progreso: (porcentaje) => anotar({ estado: 'descargando', progreso: Math.round(porcentaje) }),
  descargada: () => anotar({ estado: 'lista' }),
  error(error) {
    console.error('Actualizaciones:', error.message);
    instalando = false;
    if (!estaDescargada()) anotar({ estado: 'error' });
  },
};

function anotar(resultado: Omit<Actualizacion, 'revisada'>): void {
  estado = { ...resultado, revisada: new Date().toISOString() };
}

async function buscar(): Promise<Actualizacion> {
  if (estado.estado !== 'descargando') await revisar();
  return estado;
}

function instalar(): Actualizacion {
  if (estaDescargada() && prepararInstalacion()) {
    // The screen gets its answer first.
    setImmediate(() => {
      instalando = true;
      cliente?.salirEInstalar();
    });
  }
  return estado;
}

function prepararInstalacion(): boolean {
  const copiada = copiar();
  estado = { ...estado, estado: copiada ? 'lista' : 'sin-copia' };
  cliente?.instalarAlSalir(copiada);
  return copiada;
}

function estaDescargada(): boolean {
  return estado.estado === 'lista' || estado.estado === 'sin-copia';
}
