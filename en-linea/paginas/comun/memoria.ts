/** The phone has no room for a change. */
export class SinLugar extends Error {}

/** What a page keeps on the phone, by name. Each change is whole against other tabs. */
export class Memoria<Contenido> {
  readonly #base: Promise<IDBDatabase>;
  /** What found no room, and lasts as long as the page. */
  readonly #enElAire: Partial<Contenido> = {};

  constructor(nombre: string) {
    const apertura = indexedDB.open(`tvl-${nombre}`);
    apertura.onupgradeneeded = () => apertura.result.createObjectStore(TABLA);
    this.#base = resultado(apertura);
  }

  get sinLugar(): boolean {
    return Object.keys(this.#enElAire).length > 0;
  }

  async leer<Que extends keyof Contenido & string>(que: Que): Promise<Contenido[Que] | undefined> {
    return this.#leerDe((await this.#base).transaction(TABLA).objectStore(TABLA), que);
  }

  async #leerDe<Que extends keyof Contenido & string>(
    tabla: IDBObjectStore,
    que: Que,
  ): Promise<Contenido[Que] | undefined> {
    return que in this.#enElAire ? this.#enElAire[que] : resultado(tabla.get(que));
  }

  /** For what can be told again, or fetched again: without room on the phone it holds while the page is open. */
  async intentar<Que extends keyof Contenido & string, Nuevo extends Contenido[Que] | undefined>(
    que: Que,
    cambio: (antes: Contenido[Que] | undefined) => Nuevo,
  ): Promise<Nuevo> {
    try {
      return await this.cambiar(que, cambio);
    } catch (error) {
      if (!(error instanceof SinLugar)) throw error;
      const nuevo = cambio(await this.leer(que));
      this.#enElAire[que] = nuevo;
      return nuevo;
    }
  }

  /** Gives what stands afterwards, which is on the disk by then. */
  async cambiar<Que extends keyof Contenido & string, Nuevo extends Contenido[Que] | undefined>(
    que: Que,
    cambio: (antes: Contenido[Que] | undefined) => Nuevo,
  ): Promise<Nuevo> {
    const transaccion = (await this.#base).transaction(TABLA, 'readwrite', { durability: 'strict' });
    const tabla = transaccion.objectStore(TABLA);
    const nuevo = cambio(await this.#leerDe(tabla, que));
    tabla.put(nuevo, que);
    await new Promise<void>((listo, fallo) => {
      transaccion.oncomplete = () => listo();
      transaccion.onabort = () => fallo(new SinLugar(transaccion.error?.message));
    });
    delete this.#enElAire[que];
    return nuevo;
  }
}

const TABLA = 'memoria';

function resultado<T>(peticion: IDBRequest<T>): Promise<T> {
  return new Promise((listo, fallo) => {
    peticion.onsuccess = () => listo(peticion.result);
    peticion.onerror = () => fallo(peticion.error);
  });
}
