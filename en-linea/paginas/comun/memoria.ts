/** What a page keeps on the phone, by name. Each change is on the disk when it ends, and whole against other tabs. */
export class Memoria<Contenido> {
  readonly #base: Promise<IDBDatabase>;

  constructor(nombre: string) {
    const apertura = indexedDB.open(`tvl-${nombre}`);
    apertura.onupgradeneeded = () => apertura.result.createObjectStore(TABLA);
    this.#base = resultado(apertura);
  }

  async leer<Que extends keyof Contenido & string>(que: Que): Promise<Contenido[Que] | undefined> {
    return resultado((await this.#base).transaction(TABLA).objectStore(TABLA).get(que));
  }

  /** Gives what stands afterwards. */
  async cambiar<Que extends keyof Contenido & string, Nuevo extends Contenido[Que] | undefined>(
    que: Que,
    cambio: (antes: Contenido[Que] | undefined) => Nuevo,
  ): Promise<Nuevo> {
    const transaccion = (await this.#base).transaction(TABLA, 'readwrite', { durability: 'strict' });
    const tabla = transaccion.objectStore(TABLA);
    const nuevo = cambio(await resultado(tabla.get(que)));
    tabla.put(nuevo, que);
    return new Promise((listo, fallo) => {
      transaccion.oncomplete = () => listo(nuevo);
      transaccion.onabort = () => fallo(transaccion.error);
    });
  }
}

const TABLA = 'memoria';

function resultado<T>(peticion: IDBRequest<T>): Promise<T> {
  return new Promise((listo, fallo) => {
    peticion.onsuccess = () => listo(peticion.result);
    peticion.onerror = () => fallo(peticion.error);
  });
}
